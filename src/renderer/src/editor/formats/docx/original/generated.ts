// Lists made from the text, such as a bibliography: a field of the file holds all rows of one. Where a row is another one
// now, the whole list is written anew.
import { elementsIn, type XmlElement } from '../../../../office'
import { tableSpecOf } from '../../../references/model/tables'
import { elementsFrom } from '../elementOrder'
import { child } from '../read/elements'
import type { FieldEdges } from '../write/blocks'
import { tableInstruction } from '../write/fields'
import { without } from './changedLooks'
import { haveSameKeys, type Line } from './compare'
import type { Block } from './fileBlocks'

/** The list whose field holds the line. The title of a bibliography stands before it. */
function tableOf({ node }: Line): string | undefined {
  const spec = tableSpecOf(node.attrs ?? {})
  const isTitle = spec?.kind === 'bibliography' && node.type === 'heading'
  return spec && !isTitle && tableInstruction(spec) ? spec.id : undefined
}

/** Whether lines of the file were such a list or are one now, and not the same. */
export function isOtherTable(was: readonly Line[], now: readonly Line[], all: readonly Line[]): boolean {
  const table = now.map(tableOf).find(id => id)
  if (!table && !was.some(tableOf)) return false
  // The last row of an index in columns also ends their section.
  return !(table
    ? haveSameKeys(
        was.filter(tableOf),
        all.filter(line => tableOf(line) === table),
      )
    : haveSameKeys(was, now))
}

/** Its first line, for new rows to be like. */
export const rowOf = ({ unit, lines }: Block): Block => ({
  unit: { ...unit, elements: unit.elements.slice(0, 1) },
  lines: lines.slice(0, 1),
})

/** A row with what begins and ends the field there. */
export function inField([row, ...others]: XmlElement[], edges: FieldEdges | undefined): XmlElement[] {
  if (!edges) return [row, ...others]
  const settings = child(row, 'pPr')
  const [before, after] = [edges.before, edges.after].map(xml => elementsFrom(xml ?? ''))
  const content = [...before, ...elementsIn(without(row, 'pPr')), ...after]
  return [{ ...row, children: [...(settings ? [settings] : []), ...content] }, ...others]
}

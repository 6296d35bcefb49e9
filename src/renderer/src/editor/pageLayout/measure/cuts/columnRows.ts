// Cuts between the rows of a table that goes on in the next column.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Cut, CutInfo } from '../../model/cut'
import type { MeasuredNote } from '../../model/flow'
import { nearest64th } from '../../model/lengths'
import { classOfTable, LEANING_ROWS, MOST_TABLE_COLUMNS, ROW_LED, stylesOfRows } from '../../model/rowsApart'
import { isShown } from '../elements'
import type { Block } from './block'
import { notesAt } from './notes'
import { headerCount, heldRows, rowCuts, rowSplit, rowsOf, staysWithNext, widthsOf } from './rows'

const SHARED_LINE = 1 // px: between two rows of a table in columns

/** Between the rows of a copied table, as they stand in columns; its header rows stand again in each. */
export function rowCutsInColumns(block: Block, notes: readonly MeasuredNote[]): CutInfo | null {
  const { node, element, zoom, copy } = block
  const found = rowsOf(element, node)
  if (!found) return null
  const { table } = found
  const columns = widthsOf(table, zoom)
  if (columns.length > MOST_TABLE_COLUMNS || table.offsetWidth > element.clientWidth + 1) return null
  const split = rowSplit(block, node, found)
  const { offset, inset, headHeight, headers } = split
  const head = headers
    ? { html: `${split.table}<tbody>${headers}</tbody></table>`, height: headHeight }
    : undefined
  const rows = {
    width: table.getBoundingClientRect().width / zoom,
    columns,
    head,
    isTogether: heldRows(node).size > 0,
    isRightToLeft: getComputedStyle(table).direction === 'rtl',
  }

  const styles = stylesOfRows(node, rows)
  element.classList.remove(LEANING_ROWS)
  element.classList.add(...classOfTable(rows).split(' '))
  element.style.cssText += `; ${styles.get(0)}`
  node.forEach((_row, offset) => {
    const shown = copy!.elementAt.get(1 + offset) as HTMLElement
    shown.classList.remove(ROW_LED) // it may have stood elsewhere, and among other rows
    shown.style.cssText = styles.get(1 + offset) ?? ''
  })
  const info = rowCuts(block, true)
  if (!info) return null
  const line = rows.isTogether ? SHARED_LINE / 2 : 0 // others have all of it on both sides
  return {
    ...info,
    cuts: info.cuts.map(cut => ({
      ...cut,
      before: cut.before + line,
      after: cut.after - line,
      repeat: headHeight,
      whole: info.height,
    })),
    notes: notesAt(block, notes),
    split: { kind: 'block', offset, inset, margins: { above: 0, below: 0 }, rows },
  }
}

/** A table that stands in columns, as it was read last. */
export interface TableApart {
  node: PmNode
  info: CutInfo
  width: number // of its element
}

/**
 * The same after an edit, from the rows on screen: each is as high there as in a copy, if all that says how wide they are
 * has stayed. Long tables would else be laid out anew for every letter.
 */
export function rowCutsInPlace({ node, element, zoom }: Block, before?: TableApart): CutInfo | null {
  if (!before || before.width !== element.clientWidth || !hasSameFrame(node, before.node)) return null
  if (element.querySelector('.img-wrap-left, .img-wrap-right')) return null
  const found = rowsOf(element, node)
  const { info } = before
  const rows = info.split.kind === 'block' && info.split.rows
  const held = heldRows(node)
  if (!found || !rows || rows.isTogether !== held.size > 0 || node.children.some(staysWithNext)) return null
  // Rows with merged cells have widths of their own, once they are drawn.
  const styles = stylesOfRows(node, rows)
  const isDrawn = ({ style }: HTMLElement, own?: string) =>
    style.cssText.match(/--cell-width-[^;]+/g)?.join('; ') === own
  const { repeat } = info.cuts[0]
  const cuts: Cut[] = []
  let height = rows.isTogether ? SHARED_LINE : 0
  let pieces = 0
  let start = 1 // of the row
  for (const [i, row] of found.rows.entries()) {
    const at = start
    if (!isDrawn(row, styles.get(at))) return null
    start += node.child(i).nodeSize
    if (!isShown(row)) continue
    if (pieces && !held.has(i))
      cuts.push({ index: pieces, before: height, after: height - SHARED_LINE, repeat, pos: () => at })
    height +=
      nearest64th(row.getBoundingClientRect().height / zoom) - (pieces && !rows.isTogether ? SHARED_LINE : 0)
    pieces++
  }
  if (!cuts.length) return null
  return { ...info, height, cuts: cuts.map(cut => ({ ...cut, whole: height })), pieces }
}

/** Header rows and the widths of columns. */
function hasSameFrame(node: PmNode, before: PmNode): boolean {
  const headers = headerCount(node)
  const widths = (table: PmNode) =>
    JSON.stringify(table.firstChild?.children.map(({ attrs }) => attrs.colwidth))
  const isSame = node.hasMarkup(before.type, before.attrs) && node.attrs.fit !== 'contents'
  if (!isSame || headers !== headerCount(before) || widths(node) !== widths(before)) return false
  if (node.firstChild?.childCount !== before.firstChild?.childCount) return false
  return node.children.slice(0, headers).every((row, i) => row === before.child(i))
}

// Lists of a sheet whose entries stand on areas, such as data validation. One element of the file may stand on several, and
// is a record for each here. It stays as long as all of them are there.

import { elementsIn, isSameRecord, parseXml, type XmlElement } from '../../../../office'
import { cellName } from '../../../model/address'
import type { CellRange, EditRange, ValidationRule } from '../../../model/records'
import { readSheetProtection } from '../protection'
import { newerLists, readValidations } from '../rules'
import { editRangesXml } from '../write/protection'
import { validationsXml } from '../write/validations'
import type { PartElements } from './around'
import type { PatchContext } from './cells'
import { named } from './merge'
import { prefixOf } from './xml'

interface Changes<R> {
  /** Of the file, those that say what is no longer so. */
  gone: ReadonlySet<XmlElement>
  /** What no element of the file says. */
  added: readonly R[]
}

/** `before` are the records that the elements were read as, in their order; `count` tells how many each one gives. */
function changesOf<R extends { range: CellRange }>(
  elements: readonly XmlElement[],
  before: readonly R[],
  now: readonly R[],
  count: (element: XmlElement) => number,
): Changes<R> {
  const counts = elements.map(count)
  const isKnown = counts.reduce((sum, each) => sum + each, 0) === before.length
  const left = new Map<string, R[]>()
  const placeOf = ({ range }: R) => cellName(range.top, range.left)
  for (const record of now) left.set(placeOf(record), [...(left.get(placeOf(record)) ?? []), record])
  const gone = new Set<XmlElement>()
  let next = 0
  elements.forEach((element, i) => {
    const records = before.slice(next, (next += counts[i]))
    const same = records.map(record => left.get(placeOf(record))?.find(each => isSameRecord(each, record)))
    if (!counts[i]) return
    if (!isKnown || same.includes(undefined) || new Set(same).size < same.length) gone.add(element)
    else
      for (const record of same)
        left.set(
          placeOf(record!),
          left.get(placeOf(record!))!.filter(each => each !== record),
        )
  })
  const others = new Set([...left.values()].flat())
  return { gone, added: now.filter(record => others.has(record)) }
}

/** Nothing where all that the element held is gone. */
function without(element: XmlElement, gone: ReadonlySet<XmlElement>): XmlElement[] {
  if (gone.has(element)) return []
  const own = elementsIn(element)
  const left = own.flatMap(child => without(child, gone))
  if (left.length === own.length && left.every((child, i) => child === own[i])) return [element]
  return left.length ? [{ ...element, attributes: counted(element, left.length), children: left }] : []
}

const counted = ({ attributes }: XmlElement, count: number) =>
  'count' in attributes ? { ...attributes, count: String(count) } : attributes

interface List<R> {
  /** Its element, and those in it. */
  name: string
  item: string
  /** Newer programs keep some in a list of their own, which is read as well. */
  hasNewer?: true
  count(element: XmlElement): number
  write(records: readonly R[], context: PatchContext): string
}

export const VALIDATIONS: List<ValidationRule> = {
  name: 'dataValidations',
  item: 'dataValidation',
  hasNewer: true,
  count: element => readValidations([element], 0).length,
  write: validationsXml,
}

export const EDIT_RANGES: List<EditRange> = {
  name: 'protectedRanges',
  item: 'protectedRange',
  count: element => readSheetProtection(undefined, [element], () => undefined).editRanges?.length ?? 0,
  write: editRangesXml,
}

export function changeList<R extends { range: CellRange }>(
  around: PartElements,
  { name, item, hasNewer, count, write }: List<R>,
  before: readonly R[],
  now: readonly R[],
  context: PatchContext,
): void {
  const [lists, extensions] = [around.read(name), around.read('extLst')]
  const newer = hasNewer ? newerLists(extensions, item) : []
  const { gone, added } = changesOf([...lists.flatMap(elementsIn), ...newer], before, now, count)
  const written = write(added, context)
  around.change(name, () => {
    const [list] = lists.flatMap(each => without(each, gone))
    if (!list || !written) return list ? [list] : [written]
    const news = elementsIn(parseXml(written)).map(each => named(each, prefixOf(list.name)))
    const children = [...elementsIn(list), ...news]
    return [{ ...list, attributes: counted(list, children.length), children }]
  })
  if (newer.some(element => gone.has(element)))
    around.change('extLst', () => extensions.flatMap(list => without(list, gone)))
}

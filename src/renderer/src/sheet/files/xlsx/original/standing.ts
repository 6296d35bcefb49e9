// What stands on cells without being in their rows, such as rules, notes and sparklines, after rows or columns came or
// went: each follows its cells, and goes with the last of them.

import { cellCount, parseRange } from '../../../model/address'
import type { CellPosition, CellRange } from '../../../model/records'
import { changeNamed, countedFrom, reachesAround } from '../../../model/references'
import { placeAfter, type Shift, shiftIndex, shiftRange } from '../../../model/shift'
import { areaName } from '../write/context'
import { BOX, placeOfNote } from './notes'

/** Takes a formula with its "=". */
export type ChangeFormula = (formula: string) => string
/** Rewrites what names cells in a piece of XML. Without `areas`, they are moved as they stand. */
export type MoveXml = (xml: string, formula: ChangeFormula, areas?: string) => string

/** Elements that name their cells in an attribute or in `sqref`. What is inside of others comes first. */
const ON_CELLS = [
  'sortCondition',
  'inputCells',
  'sparkline',
  'autoFilter',
  'mergeCell',
  'hyperlink',
  'comment',
  'threadedComment',
  'selection',
  'cellWatch',
  'conditionalFormatting',
  'dataValidation',
  'protectedRange',
  'ignoredError',
]

/** Lists that must not be empty, and may say how many they hold. */
const LISTS: readonly (readonly [list: string, item: string])[] = [
  ['sortState', 'sortCondition'],
  ['scenario', 'inputCells'],
  ['scenarios', 'scenario'],
  ['mergeCells', 'mergeCell'],
  ['hyperlinks', 'hyperlink'],
  ['dataValidations', 'dataValidation'],
  ['protectedRanges', 'protectedRange'],
  ['ignoredErrors', 'ignoredError'],
  ['cellWatches', 'cellWatch'],
  ['rowBreaks', 'brk'],
  ['colBreaks', 'brk'],
  ['conditionalFormattings', 'conditionalFormatting'],
  ['sparklineGroup', 'sparkline'],
  ['sparklineGroups', 'sparklineGroup'],
  ['ext', '[\\w.-]+'],
  ['extLst', 'ext'],
]

const ATTRIBUTES = `(?:\\s+[\\w:.-]+\\s*=\\s*(?:"[^"]*"|'[^']*'))*\\s*`
const elementsNamed = (name: string) =>
  new RegExp(`<((?:[\\w.-]+:)?)${name}(?=[\\s/>])${ATTRIBUTES}(?:/>|>[\\s\\S]*?</\\1${name}\\s*>)`, 'g')
const CELLS = new Map(ON_CELLS.map(name => [name, elementsNamed(name)]))
const ITEMS = LISTS.map(([list, item]) => ({
  list,
  lists: elementsNamed(list),
  items: new RegExp(`(?!^)<(?:[\\w.-]+:)?${item}(?=[\\s/>])`, 'g'),
}))
const RULES = elementsNamed('(?:conditionalFormatting|dataValidation)')
const FILTERS = CELLS.get('autoFilter')!
const FILTER_COLUMNS = elementsNamed('filterColumn')

function areasOf(element: string): CellRange[] {
  const [tag] = /^[^>]*/.exec(element)!
  const [, text = ''] = / (?:ref|r|sqref)="([^"]+)"/.exec(tag) ?? /<\w+:sqref>([^<]*)/.exec(element) ?? []
  return text
    .trim()
    .split(/\s+/)
    .flatMap(each => parseRange(each) ?? [])
}

/** `after` gives a formula as it reads after the shift. */
export function movedStanding(source: string, shift: Shift, after: ChangeFormula, move: MoveXml): string {
  const left = withoutGone(source, shift)
  const filtered = shift.axis === 'cols' ? left.replace(FILTERS, whole => movedFilter(whole, shift)) : left
  let [xml, from] = ['', 0]
  for (const { 0: rule, index } of filtered.matchAll(RULES)) {
    xml += move(filtered.slice(from, index), after) + movedRule(rule, shift, after, move)
    from = index + rule.length
  }
  const moved = xml + move(filtered.slice(from), after)
  return moved === source ? source : withLists(moved, source)
}

function withoutGone(source: string, shift: Shift): string {
  let xml = source
  for (const [name, elements] of CELLS) {
    if (!xml.includes(name)) continue
    // A file with a merged area of one cell counts as damaged.
    const least = name === 'mergeCell' ? 2 : 1
    const isGone = (area: CellRange) => {
      const next = shiftRange(area, shift)
      return !next || cellCount(next) < least
    }
    xml = xml.replace(elements, whole => {
      const areas = areasOf(whole)
      return areas.length && areas.every(isGone) ? '' : whole
    })
  }
  if (xml.includes('ObjectType="Note"'))
    xml = xml.replace(BOX, box => {
      const place = placeOfNote(box)
      return place && shiftIndex(shift.axis === 'rows' ? place.r : place.c, shift) === null ? '' : box
    })
  // A break goes with the row or column that it stands before.
  const breaks = shift.axis === 'rows' ? 'rowBreaks' : 'colBreaks'
  if (!xml.includes(breaks)) return xml
  return xml.replace(elementsNamed(breaks), list =>
    list.replace(elementsNamed('brk'), whole => {
      const line = / id="(\d+)"/.exec(whole)?.[1]
      return line && shiftIndex(Number(line), shift) === null ? '' : whole
    }),
  )
}

/** Lists that held something before and are empty now go; others say how many are left. */
function withLists(moved: string, before: string): string {
  let xml = moved
  for (const { list, lists, items } of ITEMS) {
    if (!xml.includes(list) || before.match(items)?.length === xml.match(items)?.length) continue
    xml = xml.replace(lists, whole => {
      const count = whole.match(items)?.length ?? 0
      if (!count) return whole.endsWith('/>') ? whole : ''
      return whole.replace(/^[^>]*/, tag => tag.replace(/( (?:count|manualBreakCount)=")\d+/g, `$1${count}`))
    })
  }
  return xml
}

/** A filter counts its columns from the first of its area. */
function movedFilter(filter: string, shift: Shift): string {
  const [area] = areasOf(filter)
  const next = area && shiftRange(area, shift)
  if (!next) return filter
  return filter.replace(FILTER_COLUMNS, whole => {
    const column = shiftIndex(area.left + Number(/ colId="(\d+)"/.exec(whole)?.[1] ?? 0), shift)
    return column === null ? '' : whole.replace(/ colId="\d+"/, ` colId="${column - next.left}"`)
  })
}

const cornerOf = (areas: readonly CellRange[]): CellPosition => ({
  r: Math.min(...areas.map(({ top }) => top)),
  c: Math.min(...areas.map(({ left }) => left)),
})

const restated = (formula: string, from: CellPosition, to: CellPosition) =>
  countedFrom(formula, to.r - from.r, to.c - from.c)

/**
 * Formulas of a rule count from the first cell of all its areas. They are moved as they read for the first cell of each
 * that is left. Areas for which they say something else afterwards get a rule of their own.
 */
function movedRule(rule: string, shift: Shift, after: ChangeFormula, move: MoveXml): string {
  const old = areasOf(rule)
  const corner = cornerOf(old)
  const areas = old.flatMap(area => {
    const next = shiftRange(area, shift)
    if (!next) return []
    const [line, last] = shift.axis === 'rows' ? [area.top, area.bottom] : [area.left, area.right]
    let first = line
    while (first < last && shiftIndex(first, shift) === null) first++
    const place = placeAfter(first, shift)
    const [from, to] =
      shift.axis === 'rows'
        ? [
            { r: first, c: area.left },
            { r: place, c: area.left },
          ]
        : [
            { r: area.top, c: first },
            { r: area.top, c: place },
          ]
    const at = (target: CellPosition) => (formula: string) =>
      reachesAround(formula, corner)
        ? changeNamed(restated(formula, corner, target), after)
        : restated(after(restated(formula, corner, from)), to, target)
    return [{ next, at }]
  })
  const first = cornerOf(areas.map(({ next }) => next))
  const groups = new Map<string, typeof areas>()
  areas.forEach(area => {
    const text = move(rule, area.at(first), '')
    groups.set(text, [...(groups.get(text) ?? []), area])
  })
  return [...groups.values()]
    .map((group, i) => {
      const ranges = group.map(({ next }) => next)
      const xml = move(rule, group[0].at(cornerOf(ranges)), ranges.map(areaName).join(' '))
      return i ? xml.replace(/ id="\{[^"]*"/g, () => ` id="{${crypto.randomUUID().toUpperCase()}}"`) : xml
    })
    .join('')
}

// Carried formulas: what a formula says after rows, columns or whole blocks moved.
//
// One that names deleted rows or columns reads #REF!, or a range that is too short. Beside that it remembers the whole
// formula with the names of what this lacks. Rows and columns keep their names while they are gone (`Shift.deletion`). So it
// names them again once they come in, whoever brings them back, and wherever the formula itself has gone or lain meanwhile.
// Where a list was sorted since, rows have two places (`besideLists.ts`): what it names in the list and beside it is followed
// apart, and put together again.

import { inRange, unkey } from '../address'
import { sameValue } from '../plain'
import { type CellKey, type CellPosition, type CellRange, type CellRecord, MAX_COLS } from '../records'
import {
  type BlockMove,
  bothWays,
  concerns,
  type FormulaReference,
  followMove,
  moveFormula,
  neighboursRead,
  orderFormula,
  placeSpans,
  rewriteRefs,
  shiftFormula,
  turnFormula,
} from '../references'
import { hasRuns, joinRuns, partRuns, tabsOf } from '../runs'
import { type Axis, besideOf, limitOf, placeAfter, type Shift, scattered, shiftIndex } from '../shift'
import { showsDay } from '../text/cellText'
import type { Sheet } from '../workbook'
import { columnsAfter } from './besideLists'
import { hasGoneRows, rowParts } from './goneRows'
import { type Columns, linesOf, partOf } from './lines'
import { forward, inverse, type Move, type OrderMove, placeIn, type ShiftMove } from './moves'
import { renamed as renamedMove, type SharedLines } from './oneDeletion'
import { behindAll, partsAround } from './transpose'

/** Rows or columns that stood together on a sheet, and are deleted. */
type Lack = ShiftMove & { on: string }

export interface WholeFormula {
  f: string
  /** Deleted one after the other, they leave of `f` what the cell says. */
  lacks: readonly Lack[]
  /** The same for what it names beside a list that was sorted since. */
  beside?: List & { lacks: readonly Lack[] }
}

/** The columns of a list on a sheet. */
interface List extends Columns {
  on: string
}

const nameOf = (sheet: Sheet, id: string): string => {
  const sheets = sheet.map.parent as Sheet['map'] | null
  return String((sheets?.get(id) as Sheet['map'] | undefined)?.get('name') ?? '')
}

/** What a formula on the sheet says without the lines that it lacks. */
function partLeft({ f, lacks, beside }: WholeFormula, on: Sheet): string | null {
  const without = (all: readonly Lack[]) =>
    all.reduce((left, lack) => shiftFormula(left, nameOf(on, lack.on), lack.on === on.id, lack), f)
  const left = without(lacks)
  return beside ? together({ f, lacks }, on, beside, [left, without(beside.lacks)]) : left
}

/** What has become of a formula in the list and beside it, as one. */
const together = (whole: WholeFormula, on: Sheet, list: List, ways: readonly [string, string]) =>
  bothWays(whole.f, nameOf(on, list.on), list.on === on.id, columnsWith(list, whole, list.on), ways)

/** The columns of a list on a sheet, among those that a formula lacks. */
const columnsWith = (list: Columns, { lacks }: WholeFormula, sheet: string): Columns =>
  lacks
    .filter(lack => lack.on === sheet && lack.axis === 'cols')
    .reduceRight<Columns>((columns, lack) => columnsAfter(columns, inverse(lack)) ?? columns, list)

/** A formula that was typed over has no more to do with what it once named. */
const wholeOf = ({ f, whole }: CellRecord, on: Sheet): WholeFormula | undefined =>
  whole && partLeft(whole, on) === f ? whole : undefined

/** The sorted list of which a formula lacks other rows than beside it. */
function listOf(record: CellRecord, on: Sheet): List | undefined {
  const beside = record.whole?.beside && wholeOf(record, on)?.beside
  return beside && { on: beside.on, left: beside.left, right: beside.right }
}

function withFormula(record: CellRecord, f: string, whole: WholeFormula | undefined, on: Sheet): CellRecord {
  const { whole: was, ...rest } = record
  const isLeft = whole && (whole.lacks.length || whole.beside) && partLeft(whole, on) === f
  if (f === record.f && (isLeft ? sameValue(was, whole) : !was)) return record
  return isLeft ? { ...rest, f, whole } : { ...rest, f }
}

/** References to whole rows or columns stay so. */
const isWhole = (lo: number, hi: number, axis: Axis) => lo === 0 && hi >= limitOf(axis) - 1

type Run = readonly [first: number, last: number]

/** What leads from a sheet to one that still had what a formula lacks. */
const returning = (lacks: readonly Lack[], sheet?: Sheet): Shift[] =>
  lacks.toReversed().flatMap(lack => (!sheet || lack.on === sheet.id ? [inverse(lack) as ShiftMove] : []))

/** The rows or columns that a formula lacks, by their places in the whole one. */
function lackedIn({ lacks }: WholeFormula, { id }: Sheet, axis: Axis): ReadonlySet<number> {
  const here = lacks.filter(lack => lack.on === id && lack.axis === axis)
  const lines = here.flatMap((lack, i) =>
    linesOf(lack).map(line => returning(here.slice(0, i)).reduce(placeAfter, line)),
  )
  return new Set(lines)
}

/** The deleted lines without which references of the formula end elsewhere, with those beside them, in runs. */
function lostEnds(whole: WholeFormula, sheet: Sheet, isHere: boolean, deletion: ShiftMove): Run[] {
  const { axis, at } = deletion
  const lacked = lackedIn(whole, sheet, axis)
  const isGone = (line: number) => line >= at && shiftIndex(line, deletion) === null
  const lost = new Set<number>()
  const follow = (end: number, step: 1 | -1) => {
    for (let line = end; isGone(line) || lacked.has(line); line += step) if (isGone(line)) lost.add(line)
  }
  placeSpans(whole.f, sheet.name, isHere, axis, (lo, hi) => {
    if (!isWhole(lo, hi, axis))
      for (const end of new Set([lo, hi])) {
        follow(end, 1)
        follow(end, -1)
      }
    return undefined
  })
  const runs: [number, number][] = []
  for (const line of [...lost].sort((a, b) => a - b)) {
    const last = runs.at(-1)
    if (last?.[1] === line - 1) last[1] = line
    else runs.push([line, line])
  }
  return runs
}

/** A formula without what a deletion leaves of it: that it has to remember. */
function remembered(
  formula: string,
  sheet: Sheet,
  isHere: boolean,
  deletion: ShiftMove,
  runs: readonly Run[],
) {
  const keptBefore = (line: number) =>
    runs.reduce((sum, [first, last]) => sum + Math.max(0, Math.min(line, last + 1) - first), 0)
  const place = (line: number) => placeAfter(line, deletion) + keptBefore(line)
  const f = placeSpans(formula, sheet.name, isHere, deletion.axis, (lo, hi) =>
    isWhole(lo, hi, deletion.axis) ? undefined : [place(lo), place(hi)],
  )
  const lacks = runs.map(([first, last]): Lack => {
    const { lines: _, ...run } = partOf(deletion, line => line >= first && line <= last)
    return { ...run, at: place(first), on: sheet.id }
  })
  return { f, lacks: lacks.toReversed() }
}

/** A link to cells, rewritten as the formula that names them; to deleted ones it stays as it was. */
export function withLink(record: CellRecord, rewrite: (formula: string) => string): CellRecord {
  if (!record.link?.startsWith('#')) return record
  const formula = `=${record.link.slice(1)}`
  const next = rewrite(formula)
  return next === formula || next.includes('#REF!') ? record : { ...record, link: `#${next.slice(1)}` }
}

/** Whether a formula names cells in the columns of a list, beside it or both. */
function sidesOf(
  { f, whole }: CellRecord,
  { id, name }: Sheet,
  isHere: boolean,
  list: Columns,
): 'list' | 'beside' | 'both' {
  const isIn: boolean[] = []
  const { left, right } = whole ? columnsWith(list, whole, id) : list
  placeSpans(whole?.f ?? f!, name, isHere, 'rows', (_lo, _hi, { range }) => {
    isIn.push((range.left ?? 0) <= right && (range.right ?? MAX_COLS) >= left)
    return undefined
  })
  if (!isIn.includes(false)) return 'list'
  return isIn.includes(true) ? 'both' : 'beside'
}

/** When more rows come or go at once, formulas forget what they lack: all of them would be compared with each formula. */
const MOST_LINES = 1000

/**
 * A record after a move that has other rows in a list than beside it, where `list` stands by then; `follow` tells what becomes of one
 * that names cells of one side alone. Null where both can't be put together.
 */
function onBothSides(
  record: CellRecord,
  on: Sheet,
  list: List,
  follow: (record: CellRecord, isBeside: boolean) => CellRecord,
): CellRecord | null {
  const known = wholeOf(record, on) ?? { f: record.f!, lacks: [] }
  const [own, beside] = [known.lacks, known.beside?.lacks ?? known.lacks].map((lacks, i): WholeFormula => {
    const whole = { f: known.f, lacks }
    const { f, whole: next } = follow(withFormula(record, partLeft(whole, on)!, whole, on), i > 0)
    return next ?? { f: f!, lacks: [] }
  })
  const f = together(own, on, list, [own.f, beside.f])
  if (f === null) return null
  const isOne = sameValue(own.lacks, beside.lacks)
  const whole = { f, lacks: own.lacks, ...(!isOne && { beside: { ...list, lacks: beside.lacks } }) }
  const now = partLeft(whole, on)
  return now === null ? null : withFormula(record, now, whole, on)
}

/** What a formula remembers of another list than that in these columns tells nothing of their sides. */
const isOther = (known: List | undefined, { id }: Sheet, { left, right }: Columns): boolean =>
  !!known && (known.on !== id || known.left !== left || known.right !== right)

/** The same for rows that come or go; `f` is what the formula says then if it has forgotten what it lacks. */
function shiftedApart(record: CellRecord, f: string, sheet: Sheet, on: Sheet, shift: Shift): CellRecord {
  const { beside: columns, ...listed } = shift
  const follow = (each: CellRecord, isBeside: boolean) =>
    shifted(each, sheet, on, isBeside ? besideOf(shift) : listed)
  const known = listOf(record, on)
  const sides = known || !columns ? 'both' : sidesOf(record, sheet, on === sheet, columns)
  if (sides !== 'both') {
    const now = follow(record, sides === 'beside')
    return withFormula(record, now.f!, now.whole, on)
  }
  const list = known ?? { on: sheet.id, left: columns!.left, right: columns!.right }
  const next = list.on === sheet.id ? columnsAfter(list, { kind: 'shift', ...shift }) : list
  const isKnown = next && !(columns && isOther(known, sheet, columns))
  const now = isKnown ? onBothSides(record, on, { on: list.on, ...next }, follow) : null
  return now ?? withFormula(record, f, undefined, on)
}

/** A record on the same sheet or another after rows or columns of `sheet` came or went. */
export function shifted(record: CellRecord, sheet: Sheet, on: Sheet, shift: Shift): CellRecord {
  if (!record.f || !hasRuns(record.f)) return shiftedAlone(record, sheet, on, shift)
  const tabs = tabsOf(sheet)
  const change = (formula: string) => shiftFormula(formula, sheet.name, on === sheet, shift)
  const parted = renamed(record, formula => partRuns(formula, tabs, change))
  const next = shiftedAlone(parted, sheet, on, shift)
  return next === record ? record : renamed(next, formula => joinRuns(formula, tabs, parted !== record))
}

/** The same for one that names no cells of the sheet together with those of others. */
function shiftedAlone(before: CellRecord, sheet: Sheet, on: Sheet, shift: Shift): CellRecord {
  const isHere = on === sheet
  const record = withLink(before, link => shiftFormula(link, sheet.name, isHere, shift))
  if (!record.f) return record
  const f = shiftFormula(record.f, sheet.name, isHere, shift)
  if (!record.whole && (f === record.f || !shift.deletion || shift.count > 0))
    return f === record.f ? record : { ...record, f }
  if (shift.beside || listOf(record, on)) return shiftedApart(record, f, sheet, on, shift)
  if (Math.abs(shift.count) > MOST_LINES) return withFormula(record, f, undefined, on)

  const known = wholeOf(record, on) ?? { f: record.f, lacks: [] }
  const here = known.lacks.filter(lack => lack.on === sheet.id)
  const away = known.lacks.filter(lack => lack.on !== sheet.id)
  const { deletions, later: move } = behindAll(here, { kind: 'shift', ...shift })
  const runs = move.count < 0 ? lostEnds(known, sheet, isHere, move) : []
  const whole = runs.length
    ? remembered(known.f, sheet, isHere, move, runs)
    : { f: shiftFormula(known.f, sheet.name, isHere, move), lacks: [] }
  whole.lacks.push(...deletions.map(each => ({ ...each, on: sheet.id })), ...away)
  // Whatever comes back does so between what the formula lacks, and not at the end of what is left of it. So does what was put in by
  // somebody for whom that stood there.
  const hasReturned =
    shift.count > 0 &&
    (!!shift.deletion || here.some(({ deletion }) => !!deletion && !!shift.unheard?.includes(deletion)))
  return withFormula(record, hasReturned ? partLeft(whole, on)! : f, whole, on)
}

const placeWith = (back: readonly Shift[], { r, c }: CellPosition): CellPosition => {
  const place = (line: number, axis: Axis) =>
    back.reduce((at, shift) => (shift.axis === axis ? placeAfter(at, shift) : at), line)
  return { r: place(r, 'rows'), c: place(c, 'cols') }
}

const rangeWith = (back: readonly Shift[], { top, left, bottom, right }: CellRange): CellRange => {
  const [first, last] = [placeWith(back, { r: top, c: left }), placeWith(back, { r: bottom, c: right })]
  return { top: first.r, left: first.c, bottom: last.r, right: last.c }
}

/** A record with another formula, for a cell of `to`; `rewrite` gets the whole one too, with what that lacks. */
function rewritten(
  record: CellRecord,
  on: Sheet,
  to: Sheet,
  rewrite: (formula: string, lacks: readonly Lack[]) => string,
): CellRecord {
  if (!record.f) return record
  const known = wholeOf(record, on)
  const whole = known && { ...known, f: rewrite(known.f, known.lacks) }
  // What it names in a sorted list and beside it may change sides.
  const isLost = !!known?.beside && [whole!.f, rewrite(known.f, known.beside.lacks)].some(f => f !== known.f)
  return withFormula(record, rewrite(record.f, []), isLost ? undefined : whole, to)
}

/** A record whose formula calls something by another name now; what it lacks as well, whichever name a sheet has by then. */
export function renamed(record: CellRecord, rewrite: (formula: string) => string): CellRecord {
  const { f, whole } = record
  if (!f) return record
  const now = { f: rewrite(f), ...(whole && { whole: { ...whole, f: rewrite(whole.f) } }) }
  return now.f === f && now.whole?.f === whole?.f ? record : { ...record, ...now }
}

const rangesIn = (formula: string): FormulaReference['range'][] => {
  const ranges: FormulaReference['range'][] = []
  rewriteRefs(formula, reference => {
    ranges.push(reference.range)
    return reference
  })
  return ranges
}

/** The whole formula with other rows at the ends of its ranges, where what is left of it has got such. */
function withEnds({ f, lacks }: WholeFormula, on: Sheet, left: string, next: string): string {
  const [was, now] = [left, next].map(rangesIn)
  let i = -1
  return rewriteRefs(f, reference => {
    i++
    const isOfSheet = (lack: Lack) => concerns(reference, nameOf(on, lack.on), lack.on === on.id)
    const range = { ...reference.range }
    for (const end of ['top', 'bottom'] as const) {
      const line = now[i]?.[end]
      if (typeof line === 'number' && line !== was[i]?.[end])
        range[end] = placeWith(returning(lacks.filter(isOfSheet)), { r: line, c: 0 }).r
    }
    return { ...reference, range }
  })
}

/** A record whose formula has more or fewer rows at the ends of its ranges now: it goes on lacking what is deleted among them. */
export function reaching(record: CellRecord, on: Sheet, rewrite: (formula: string) => string): CellRecord {
  const { f } = record
  const next = f && rewrite(f)
  if (!next || next === f) return record
  const known = wholeOf(record, on)
  return withFormula(record, next, known && { ...known, f: withEnds(known, on, f, next) }, on)
}

/** A record that names what it lacks of a sheet as everybody does. */
export const withNames = (record: CellRecord, { id }: Sheet, shared: SharedLines): CellRecord => {
  const { whole } = record
  if (!whole) return record
  const rename = (lacks: readonly Lack[]) =>
    lacks.flatMap(lack =>
      lack.on === id ? renamedMove(lack, shared).map(each => ({ ...each, on: id }) as Lack) : lack,
    )
  const { beside } = whole
  const now: WholeFormula = { ...whole, lacks: rename(whole.lacks) }
  if (beside) now.beside = { ...beside, lacks: rename(beside.lacks) }
  return sameValue(now, whole) ? record : { ...record, whole: now }
}

/** A copy of the record, so many rows down and columns across, on the same sheet or another. */
export const copied = (record: CellRecord, on: Sheet, rows: number, cols: number, to = on): CellRecord =>
  rewritten(record, on, to, formula => moveFormula(formula, rows, cols))

/** The same for a copy that has rows in place of columns; `placeOf` tells where the cells copied with it stand there. */
export function turned(
  { whole: _whole, ...record }: CellRecord,
  on: Sheet,
  to: Sheet,
  placeOf: (r: number, c: number) => CellPosition | null,
): CellRecord {
  return record.f ? { ...record, f: turnFormula(record.f, on.name, to.name, placeOf) } : record
}

/**
 * A record that went from row `from` to row `to` of a list on its sheet; `placeOf` tells the same of the others. Where nothing is
 * known of its column, a formula that reads the row beside counts on from there, unless it shows a day.
 */
export const ordered = (
  record: CellRecord,
  sheet: Sheet,
  list: CellRange,
  from: number,
  to: number,
  placeOf: (row: number) => number | undefined,
  countsOn = !!record.f && !showsDay(record) && !!neighboursRead(record.f, sheet.name, list, from),
) =>
  rewritten(record, sheet, sheet, (formula, lacks) => {
    const back = returning(lacks, sheet)
    const whole = (r: number) => placeWith(back, { r, c: 0 }).r
    const wholePlaceOf = (row: number) => {
      const isOfRows = (lack: Lack) => lack.on === sheet.id && lack.axis === 'rows'
      const left = lacks
        .filter(isOfRows)
        .reduce<number | null>((line, lack) => (line === null ? null : shiftIndex(line, lack)), row)
      const place = left === null ? undefined : placeOf(left)
      return place === undefined ? undefined : whole(place)
    }
    const block = rangeWith(back, list)
    return orderFormula(
      formula,
      sheet.name,
      block,
      whole(from),
      whole(to),
      countsOn ? undefined : wholePlaceOf,
    )
  })

/**
 * A record after a block of cells moved from one sheet to the same or another; it went along from `on` to `to`. What is
 * deleted comes back to its old place, and so is named there.
 */
export const blockMoved = (
  record: CellRecord,
  [from, target]: readonly [Sheet, Sheet],
  move: BlockMove,
  on: Sheet,
  to = on,
): CellRecord =>
  rewritten(record, on, to, (formula, lacks) => {
    const { top, left } = move.block
    const block = rangeWith(returning(lacks, from), move.block)
    const place = placeWith(returning(lacks, target), { r: top + move.rows, c: left + move.cols })
    const whole = { ...move, block, rows: place.r - block.top, cols: place.c - block.left }
    const [rows, cols] = (['rows', 'cols'] as const).map(axis => lackedIn({ f: formula, lacks }, from, axis))
    const isLacking = ({ range: { top, bottom, left, right } }: FormulaReference) =>
      [top, bottom].some(r => rows.has(r!)) || [left, right].some(c => cols.has(c!))
    return followMove(formula, on.name, to.name, whole, undefined, isLacking)
  })

/**
 * What a formula names by its place in a list from which rows are gone, once these have come in at `returns` and the list was
 * put in order: as if they had never been gone. Beside the list nothing was ordered.
 */
export function placedInOrder(formula: string, sheet: Sheet, isHere: boolean, move: OrderMove): string {
  const { returns, whole, deletions } = rowParts(move)
  const backOf = (all: readonly Shift[]) => all.toReversed().map(each => ({ ...each, count: -each.count }))
  const { top, bottom, left, right } = whole.range
  const [first, last] = [move.range.top, move.range.bottom].map(r => returns.reduce(placeAfter, r))
  const path = [...backOf(returns), ...backOf(deletions)]
  const beside = (line: number) => path.reduce(placeAfter, line)
  return placeSpans(formula, sheet.name, isHere, 'rows', (lo, hi, { range }) => {
    if (isWhole(lo, hi, 'rows')) return undefined
    if ((range.left ?? 0) > right || (range.right ?? MAX_COLS) < left) return [beside(lo), beside(hi)]
    const isAll = lo < hi && lo <= first && hi >= last
    return isAll ? [Math.min(lo, top), Math.max(hi, bottom)] : undefined
  })
}

/**
 * A record beside a list that others have put in order without `rows`, which are new: what it names by its place in the list is
 * the same as if these had come in afterwards.
 */
export function besideNewRows(
  record: CellRecord,
  sheet: Sheet,
  { range, order }: OrderMove,
  rows: readonly number[],
): CellRecord {
  const places = rows.map(r => range.top + order.indexOf(r - range.top))
  const path = [
    scattered('rows', rows, -1),
    scattered(
      'rows',
      [...places].sort((a, b) => a - b),
      1,
    ),
  ]
  const placeOf = (line: number) => path.reduce(placeAfter, line)
  return rewritten(record, sheet, sheet, formula =>
    placeSpans(formula, sheet.name, true, 'rows', (lo, hi, { range: { left, right } }) => {
      const isBeside = (left ?? 0) > range.right || (right ?? MAX_COLS) < range.left
      if (isBeside || (lo <= range.top && hi >= range.bottom)) return undefined
      const own = lo === hi ? rows.indexOf(lo) : -1
      if (own >= 0) return [places[own], places[own]]
      const isNew = (line: number) => rows.includes(line)
      let [first, last] = [lo, hi]
      while (first < last && isNew(first)) first++
      while (last > first && isNew(last)) last--
      return isNew(first) ? undefined : [placeOf(first), placeOf(last)]
    }),
  )
}

/** A record after rows of `sheet` were put in order; it went from one place there to another, or stands elsewhere. */
function reordered(
  record: CellRecord,
  move: OrderMove,
  sheet: Sheet,
  on: Sheet,
  places: readonly [CellKey, CellKey] | null,
): CellRecord {
  const known = listOf(record, on)
  const follow = (each: CellRecord) => reorderedAlike(each, move, sheet, on, places)
  if (!known && !hasGoneRows(move)) return follow(record)
  const { left, right } = move.gone ?? move.range
  if (isOther(known, sheet, { left, right })) {
    const { whole: _, ...forgetful } = record
    return follow(forgetful)
  }
  const sides = known ? 'both' : sidesOf(record, sheet, on === sheet, { left, right })
  if (sides === 'beside') return record
  const list = { on: sheet.id, left, right }
  const both =
    sides === 'both'
      ? onBothSides(record, on, list, (each, isBeside) => (isBeside ? each : follow(each)))
      : null
  return both ?? follow(record)
}

/** The same for one that names nothing beside the list. */
function reorderedAlike(
  record: CellRecord,
  move: OrderMove,
  sheet: Sheet,
  on: Sheet,
  places: readonly [CellKey, CellKey] | null,
): CellRecord {
  const isListed = places && inRange(move.range, ...unkey(places[0]))
  const rows = isListed && places.map(k => unkey(k)[0])
  const orderedBy = (each: CellRecord, order: OrderMove, from: number, to: number) =>
    ordered(each, sheet, order.range, from, to, row => placeIn(order, row))
  if (!hasGoneRows(move)) return rows ? orderedBy(record, move, rows[0], rows[1]) : record
  const lacked = new Set(record.whole?.lacks.flatMap(({ deletion }) => deletion ?? []))
  const { returns, whole, deletions } = [...lacked].reduce(partsAround, rowParts(move))
  let now = returns.reduce((each, shift) => shifted(each, sheet, on, shift), record)
  now = rewritten(now, on, on, formula => placedInOrder(formula, sheet, on === sheet, move))
  if (rows) {
    const from = returns.reduce(placeAfter, rows[0])
    const to = deletions.toReversed().map(inverse).reduce<number>(placeAfter, rows[1])
    now = orderedBy(now, whole, from, to)
  }
  now = deletions.reduce((each, shift) => shifted(each, sheet, on, shift), now)
  return sameValue(now, record) ? record : now
}

/** What a record says after moves on `sheet` that it did not take part in; it stands on the same sheet or another. */
export function carried(
  record: CellRecord | null,
  moves: readonly Move[],
  sheet: Sheet,
  on: Sheet,
  from: CellKey,
): CellRecord | null {
  if (!record?.f) return record
  let now = record
  let at: CellKey | null = from
  for (const move of moves) {
    const next: CellKey | null = on === sheet && at !== null ? forward(move, at) : at
    if (move.kind === 'shift') now = shifted(now, sheet, on, move)
    else now = reordered(now, move, sheet, on, on === sheet && next !== null ? [at!, next] : null)
    at = next
  }
  return now
}

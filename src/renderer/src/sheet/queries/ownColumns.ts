// What the user added to a loaded table: own columns, notes, comments and looks. A refresh writes the query's columns where
// they are now, and all else goes with its records.

import { tr, trWith } from '../../i18n/words'
import { inRange, key, unkey } from '../model/address'
import { sharedFormula, sharedStyle } from '../model/continuing'
import type { Evaluator } from '../model/evaluator'
import type { CellKey, CellRange, CellRecord, CellValue, QueryDef } from '../model/records'
import { moveFormula, titleKey } from '../model/references'
import { storedIn } from '../model/regions'
import type { Manner } from '../model/text/entry'
import { threadCells } from '../model/threads'
import { ordered } from '../model/together/carried'
import type { Sheet, Workbook } from '../model/workbook'
import { recordReader } from './codes'
import { namedColumns } from './namedColumns'
import type { TextRows } from './readers'

/** For each column of a block, the query's column that stands there; `EMPTY` where none does any more. */
type Layout = (number | typeof OWN | typeof EMPTY)[]
const OWN = 'own'
const EMPTY = 'empty'

export interface Loading {
  rows: TextRows
  manners: readonly Manner[]
}

/** A result in the columns of its table, with the cells that are none of the query's. */
export interface Laid extends Loading {
  /** Where each of the query's columns stands, counted from the first of the block. */
  columns: number[]
  own?: OwnCells
  /** The row to which each record goes; absent where all that is beside them stays. */
  places?: Places
}

export type Places = ReadonlyMap<number, number>

export interface OwnCells {
  columns: ReadonlySet<number>
  cells: ReadonlyMap<CellKey, CellRecord>
}

/** The query's columns by the last load. Workbooks of before do not say, so there their headings tell. */
function knownColumns(sheet: Sheet, last: CellRange, titles: readonly string[], stored?: number[]): number[] {
  if (stored) return stored
  const width = last.right - last.left + 1
  const all = Array.from({ length: width }, (_, i) => i)
  if (width <= titles.length) return all
  const headings = all.map(i => String(sheet.cell(last.top, last.left + i)?.v ?? ''))
  return titles.map(title => headings.indexOf(title)).filter(i => i >= 0)
}

/** What the load before left: its block with the table that has grown from it, and how its columns are known. */
interface Before {
  area: CellRange
  /** Where each of its columns stood. */
  columns: readonly number[]
  /** What the source called them. Workbooks of before do not say. */
  titles?: readonly string[]
  /** Without headings, columns are known by their order. */
  isNamed: boolean
}

/** A column keeps its place wherever the source has it by now, so that formulas, looks and filters stay with it. */
function layoutOf(
  book: Workbook,
  calc: Evaluator,
  sheet: Sheet,
  before: Before,
  titles: readonly string[],
): Layout {
  const { area, columns } = before
  const width = area.right - area.left + 1
  const places = new Set(columns.filter(i => i >= 0 && i < width))
  const layout: Layout = Array.from({ length: width }, (_, i) => (places.has(i) ? EMPTY : OWN))
  const headingAt = (i: number) => String(sheet.cell(area.top, area.left + i)?.v ?? '')
  let others = [...titles.keys()]
  const place = (placeOf: (column: number) => number | undefined) => {
    others = others.filter(column => {
      const i = placeOf(column) ?? -1
      if (layout[i] !== EMPTY) return true
      layout[i] = column
      return false
    })
  }
  if (before.isNamed) {
    const isCalled = (name: string, column: number) => titleKey(name) === titleKey(titles[column])
    const findPlace = (nameAt: (i: number, j: number) => string | undefined) => (column: number) =>
      columns.find((i, j) => layout[i] === EMPTY && isCalled(nameAt(i, j) ?? '', column))
    if (before.titles) place(findPlace((_, j) => before.titles?.[j]))
    place(findPlace(headingAt))
  } else place(column => columns[column])
  const gone = [...layout.keys()].filter(i => layout[i] === EMPTY)
  if (gone.length) {
    const loaded = new Set([...places].map(i => area.left + i))
    const named = namedColumns(book, calc, sheet, area, loaded)
    const missed = gone.filter(i => named.has(area.left + i))
    if (missed.length) throw new Error(trWith(COLUMN_GONE, missed.map(headingAt).join(', ')))
    if (!named.size && !layout.includes(OWN)) return [...titles.keys()]
  }
  for (const column of others) {
    const free = layout.indexOf(EMPTY)
    if (free >= 0) layout[free] = column
    else layout.push(column)
  }
  while (layout.at(-1) === EMPTY) layout.pop()
  return layout
}

/**
 * `last` is what the load before wrote, `right` where its table ends now. Fails where own entries would be lost, or own
 * formulas, PivotTables or charts would read another column.
 */
export function layOut(
  book: Workbook,
  calc: Evaluator,
  sheet: Sheet,
  { rows, manners }: Loading,
  { target, isNamed }: { target: QueryDef['target']; isNamed: boolean },
  last: CellRange | null,
  right: number,
): Laid {
  const identity = [...rows[0].keys()]
  if (!last) return { rows, manners, columns: identity }
  const area = { ...last, right: Math.max(last.right, right) }
  const known = knownColumns(sheet, last, rows[0], target.columns)
  const titles = target.columns && target.titles
  const layout = layoutOf(book, calc, sheet, { area, columns: known, titles, isNamed }, rows[0])
  const hasOwn = layout.includes(OWN)
  const columns = identity.map(column => layout.indexOf(column))
  const result = { rows, manners }
  const records = { ...area, top: area.top + 1 }
  const own = layout.flatMap((column, i) => (column === OWN ? [area.left + i] : []))
  const added = addedIn(sheet, records, own)
  const isSame = columns.every((i, j) => String(sheet.cell(area.top, area.left + i)?.v ?? '') === rows[0][j])
  const asked = [added.typed, added.noted, added.dressed].find(rows => rows.size)
  const mayTell = hasOwn || (!!asked && isSame)
  const places = mayTell ? placesOf(sheet, records, columns, result, asked ?? new Set()) : null
  if (!places && added.typed.size) throw new Error(tr(UNKNOWN))
  const end = area.top + rows.length - 1
  // A note may stay under the last record, but not come to another one.
  const isLost = (r: number) => !!places && !places.has(r) && (added.typed.has(r) || r <= end)
  const lost = [...new Set([...added.typed, ...added.noted])].filter(isLost).sort((a, b) => a - b)
  if (lost.length) throw new Error(trWith(GONE, lost.map(r => r + 1).join(', ')))
  const isAsRead = layout.every((column, i) => column === i)
  if (isAsRead) return { ...result, columns, ...(places && { places }) }
  const at = (i: number) => layout[i] as number
  return {
    rows: rows.map(row => layout.map((_, i) => row[at(i)] ?? '')),
    manners: layout.map((_, i) => manners[at(i)] ?? {}),
    columns,
    ...(hasOwn && { own: ownCells(sheet, records, own, end, places) }),
    ...(places && { places }),
  }
}

/** Rows in which the user typed into own columns, wrote notes or comments, or gave cells a look. */
type Added = Record<'typed' | 'noted' | 'dressed', ReadonlySet<number>>

function addedIn(sheet: Sheet, records: CellRange, own: readonly number[]): Added {
  const [typed, noted, dressed] = [new Set<number>(), new Set<number>(), new Set<number>()]
  for (const [r, c, { f, v, s, note }] of storedIn(sheet, records)) {
    if (!f && v !== undefined && v !== '' && own.includes(c)) typed.add(r)
    if (note) noted.add(r)
    if (s && Object.keys(s).some(name => name !== 'fmt')) dressed.add(r)
  }
  for (const k of threadCells(sheet)) {
    const [r, c] = unkey(k)
    if (inRange(records, r, c)) noted.add(r)
  }
  return { typed, noted, dressed }
}

function ownCells(
  sheet: Sheet,
  records: CellRange,
  own: readonly number[],
  end: number,
  places: Places | null,
): OwnCells {
  const { top, bottom } = records
  const placeOf = (r: number) => (places ? places.get(r) : r <= end ? r : undefined)
  const cells = new Map<CellKey, CellRecord>()
  const old = new Set(places?.values() ?? Array.from({ length: bottom - top + 1 }, (_, i) => top + i))
  for (const c of own) {
    const heading = sheet.cell(top - 1, c)
    if (heading) cells.set(key(top - 1, c), heading)
    if (bottom < top) continue
    const f = sharedFormula(sheet, records, c, bottom + 1, bottom + 1)
    const s = sharedStyle(sheet, records, c, bottom + 1, bottom + 1)
    for (let r = top; (f || s) && r <= end; r++) {
      if (!old.has(r))
        cells.set(key(r, c), { ...(f && { f: moveFormula(f, r - bottom - 1, 0) }), ...(s && { s }) })
    }
  }
  for (const [r, c, cell] of storedIn(sheet, records)) {
    const to = own.includes(c) ? placeOf(r) : undefined
    if (to !== undefined) cells.set(key(to, c), ordered(cell, sheet, records, r, to, placeOf))
  }
  return { columns: new Set(own), cells }
}

const COLUMN_GONE =
  'صيغ أو جداول PivotTable أو مخططات لك تقرأ أعمدة لم تعد تصل من المصدر: {0}. لم يتغيّر شيء. إذا تغيّر اسم العمود هناك فاكتب الاسم الجديد في عنوانه هنا، وإذا لم تعد تحتاج إليه فاحذفه، ثم حدّث.'
const UNKNOWN =
  'في الجدول أعمدة أضفتها أنت، ولا يمكن معرفة السجل الجديد الذي يخص كل قيمة فيها. لم يتغيّر شيء. إذا نقلت هذه الأعمدة خارج الجدول ثم حدّثت، بقيت قيمها في صفوفها الحالية.'
const GONE =
  'سجلات لم تعد في المصدر وبجانبها قيم أو ملاحظات كتبتها أنت، في الصفوف: {0}. لم يتغيّر شيء. احذف هذه الصفوف أو انقل ما كتبته ثم حدّث.'

type Values = (CellValue | undefined)[]

/** In a list as short as this, the kinds of things may all differ by chance, as their names do. */
const SHORT = 5

/** The row to which each record goes. Null when it cannot be told; what was added to those in `asked` would be lost. */
function placesOf(
  sheet: Sheet,
  records: CellRange,
  columns: readonly number[],
  { rows, manners }: Loading,
  asked: ReadonlySet<number>,
): Places | null {
  const { top, left, bottom } = records
  const stood = columns.map(i => left + i)
  const typedCell = recordReader(sheet, { ...records, top: top - 1 }, stood, manners)
  const isText = columns.map(i => sheet.cell(top, left + i)?.s?.fmt === '@')
  const next = rows.slice(1).map(row => row.map((text, j) => (isText[j] ? text : typedCell(text, j).v)))
  const old: [number, Values][] = []
  for (let r = top; r <= bottom; r++) {
    const values = columns.map(i => sheet.cell(r, left + i)?.v)
    if (!values.every(isBlank)) old.push([r, values])
  }
  const before = old.map(([, values]) => values)
  const keys = keyColumns(before, next)
  const names = keys.next().value
  if (!names) {
    const found = unchangedIn(old, next, top)
    const isSame = old.every(([r], i) => found.get(r) === top + i)
    const isSure = old.length > SHORT && asked.size > 0 && [...asked].every(r => found.has(r))
    return isSame || isSure ? found : null
  }
  const places = new Map(next.map((values, i) => [nameOf(values, names), i]))
  const isSure = old.length > SHORT || keys.next().value?.length !== 1
  const found = new Map<number, number>()
  for (const [r, values] of old) {
    const place = places.get(nameOf(values, names))
    if (place === undefined) continue
    const hasMore = values.some((value, j) => !names.includes(j) && value === next[place][j])
    if (!isSure && !hasMore && asked.has(r)) return null
    found.set(r, top + place)
  }
  return found
}

/** The rows of the records that stand in the result as they were. Equal ones keep their order. */
function unchangedIn(
  old: readonly [number, Values][],
  next: readonly Values[],
  top: number,
): Map<number, number> {
  const rows = new Map<string, number[]>()
  next.forEach((values, i) => {
    const name = nameOf(values)
    const equal = rows.get(name)
    if (equal) equal.push(top + i)
    else rows.set(name, [top + i])
  })
  return new Map(
    old.flatMap(([r, values]): [number, number][] => {
      const row = rows.get(nameOf(values))?.shift()
      return row === undefined ? [] : [[r, row]]
    }),
  )
}

const isBlank = (value: unknown) => value === undefined || value === null || value === ''

const nameOf = (values: Values, columns: readonly number[] = [...values.keys()]): string =>
  JSON.stringify(columns.map(j => (isBlank(values[j]) ? null : values[j])))

/**
 * The columns by which each record differs from all others, before and after, the likeliest first: one of texts, all of them, or those with one
 * of whole numbers, as sizes have theirs. Figures alone tell nothing, but for a first column that does not just count.
 */
function* keyColumns(before: readonly Values[], after: readonly Values[]): Generator<number[], undefined> {
  const columns = [...(after[0] ?? []).keys()]
  const isText = (j: number) => after.some(values => typeof values[j] === 'string' && values[j])
  const isCode = (j: number) =>
    after.every(values => Number.isInteger(values[j])) && !after.every((values, i) => values[j] === i + 1)
  const texts = columns.filter(isText)
  const codes = columns.filter(j => !isText(j) && isCode(j))
  const tried = texts.length
    ? [...texts.map(j => [j]), ...(texts.length > 1 ? [texts] : []), ...codes.map(j => [...texts, j])]
    : codes.filter(j => j === 0).map(j => [j])
  const isKey = (names: number[]) =>
    [before, after].every(
      records =>
        new Set(records.map(values => nameOf(values, names))).size === records.length &&
        records.every(values => names.some(j => !isBlank(values[j]))),
    )
  for (const names of tried) if (isKey(names)) yield names
}

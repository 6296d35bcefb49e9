// Taking back: an edit that came last is undone by writing what stood there before, and by moving rows and columns back.
// What others have written since stays, in its row.

import * as Y from 'yjs'
import { withChanges } from '../../../../../common/bothChanges'
import { isRecord } from '../../../../../common/cleaning'
import { inRange, key, rangeName, unkey } from '../address'
import { CellSet } from '../cellSet'
import { runningTest } from '../lists/keptRunning'
import { sameValue } from '../plain'
import { followAround, named } from '../positions'
import { type CellKey, type CellRange, type CellRecord, MAX_COLS, MAX_ROWS, type TableDef } from '../records'
import { rewriteRefs } from '../references'
import { currentRegion, isFilled, type StoredCell, storedIn } from '../regions'
import { moveEntries } from '../shift'
import { finish, STEP, type Steps } from '../slices'
import { type Birth, Births } from '../together/births'
import { carried } from '../together/carried'
import { together } from '../together/contested'
import { linesOf } from '../together/lines'
import { isOfColumn } from '../together/listRows'
import { followAll, inverse, logMove, type Move, type OrderMove, ownClock, touches } from '../together/moves'
import { reachesFurther } from '../together/reach'
import { putMoved, recordIn } from '../together/renewal'
import { isOwnContent } from '../together/replaced'
import { ReturnedList, wordNames } from '../together/returned'
import type { MovedCells, Sheet, Workbook } from '../workbook'
import {
  type Edit,
  followKey,
  isAsLeft,
  MAP,
  MapCopy,
  type MapWrites,
  mapAt,
  movesOn,
  PLACED,
  type SheetMove,
  type Write,
} from './edits'
import { placeIn } from './movedBlocks'

/** Whether taking the move back takes rows or columns away, or empties them. */
const removes = (move: Move) =>
  move.kind === 'shift' ? move.count > 0 : move.order.length <= move.range.bottom - move.range.top

const isWritten = ({ s: _, ...content }: CellRecord) => Object.keys(content).length > 0

const isCellsOf =
  ({ id }: Sheet) =>
  ({ path }: MapWrites) =>
    path[0] === id && path[1] === 'cells'

/** Whether others have written in rows, columns or sheets that the edit had brought, and that would go with it. */
export const isHeld = (book: Workbook, edit: Edit): boolean =>
  hasOthersInSheets(book, edit) || book.sheets().some(sheet => hasOthersInLines(book, sheet, edit))

function hasOthersInSheets(book: Workbook, { maps }: Edit): boolean {
  const added = maps.flatMap(({ path, writes }) =>
    path.length ? [] : writes.flatMap(({ to, before }) => (before === null && to ? [to] : [])),
  )
  for (const id of added)
    for (const item of book.sheet(id)?.cells._map.values() ?? [])
      if (!item.deleted && item.id.client !== book.ydoc.clientID) return true
  return false
}

function hasOthersInLines(book: Workbook, sheet: Sheet, { moves, maps }: Edit): boolean {
  const back = movesOn(moves, sheet.id).toReversed()
  if (!back.some(removes)) return false
  const backwards = back.map(inverse)
  const cells = maps.find(isCellsOf(sheet))
  const own = new Map(cells?.writes.map(write => [write.to, write]))
  const isRunning = runningTest(sheet)
  const isOthers = (k: CellKey, record: CellRecord) => {
    const write = own.get(k)
    if (write && isLeft(cells!.path, write, record)) return false
    return !isRunning(k, record) && !isOfColumn(book, sheet, [...unkey(k), record])
  }
  for (const [k, record] of sheet.cells.entries())
    if (isWritten(record) && followAll(backwards, k) === null && isOthers(k, record)) return true
  return false
}

function backOn(
  book: Workbook,
  { moves, known }: Pick<Edit, 'moves' | 'known'>,
  sheet: Sheet,
  isAlone: boolean,
): Move[] {
  // Others may be writing in rows that the edit had put in: these come back as deleted ones do.
  const back = movesOn(moves, sheet.id)
    .toReversed()
    .map(inverse)
    .map(move => (move.kind === 'shift' ? named(move) : move))
  if (isAlone || !known || !back.some(listOf)) return back
  const births = new Births(sheet.map.doc!, sheet.id)
  const isSince = (cells: readonly StoredCell[]) =>
    cells.every(([r, c]) => {
      const { client, clock } = births.find(sheet.cells._map.get(key(r, c))!.lastId)
      return clock >= (known.get(client) ?? 0)
    })
  // Where each formula reads its own record, the column goes with these, whoever has sorted them without knowing it.
  const isWorkedOut = (cells: readonly StoredCell[]) => {
    const formulas = cells.filter(([, , { f }]) => f)
    const isColumn = formulas.length > 1 && formulas.length >= cells.length - 1
    return isColumn && formulas.every(cell => isOfColumn(book, sheet, cell))
  }
  return back.map(move => {
    if (move.kind === 'order') return withBeside(sheet, move, isSince)
    const { beside } = move
    if (!beside) return move
    const { top, bottom } = currentRegion(sheet, Math.max(0, linesOf(move)[0] - 1), beside.left)
    const isOfList = (cells: readonly StoredCell[]) => isSince(cells) || isWorkedOut(cells)
    return { ...move, beside: { ...beside, ...withBegun(sheet, { ...beside, top, bottom }, isOfList) } }
  })
}

/** The columns of the list that a move puts in order, or beside which its rows have other places. */
const listOf = (move: Move) => (move.kind === 'order' ? move.range : move.beside)

/** The columns of a list with those right at it whose cells are of its records. */
function withBegun(
  sheet: Sheet,
  { top, bottom, left, right }: CellRange,
  isOfList: (cells: readonly StoredCell[]) => boolean,
): Pick<CellRange, 'left' | 'right'> {
  const isOfOtherTable = ([r, c]: StoredCell) => {
    const table = sheet.tableAt(r, c)
    return !!table && !inRange(table[1].range, r, left)
  }
  const isBegun = (c: number) => {
    const cells = c < 0 ? [] : storedIn(sheet, { top, bottom, left: c, right: c })
    return cells.length > 0 && !cells.some(isOfOtherTable) && isOfList(cells)
  }
  const columns = { left, right }
  while (isBegun(columns.left - 1)) columns.left--
  while (isBegun(columns.right + 1)) columns.right++
  return columns
}

/** Columns that others have begun beside a list since it was put in order belong to its records as they stand now. */
function withBeside(
  sheet: Sheet,
  move: OrderMove,
  isSince: (cells: readonly StoredCell[]) => boolean,
): OrderMove {
  const { range, gone } = move
  const { left, right } = withBegun(sheet, range, isSince)
  if (left === range.left && right === range.right) return move
  const whole = gone && {
    ...gone,
    left: gone.left + left - range.left,
    right: gone.right + right - range.right,
  }
  return { ...move, range: { ...range, left, right }, ...(whole && { gone: whole }) }
}

/** What a cell that others have changed since is without the change of the edit: of its contents, its look and its note. */
function cellWithoutChange(write: Write, now: CellRecord, isMoved: boolean): Write[] {
  const [before, after] = [write.before, write.after].map(record => (record ?? {}) as CellRecord)
  const left = together(after, before, now)
  // A formula that names deleted cells has followed what others did to these.
  if (!sameValue(after.whole, now.whole) && isOwnContent(now, left)) return []
  // Their formula names cells where they stand now.
  if (sameValue(left, now) || (isMoved && now.f && left.f === now.f)) return []
  // A word that comes back is still the one that it was, whatever look others have given to its cell since.
  const isBack = isFilled(before) && isOwnContent(now, left) && !isOwnContent(before, left)
  const born = isBack ? write.born : undefined
  return [{ ...write, before: Object.keys(left).length ? left : null, after: now, born }]
}

/** What a record that others have changed since is without the change of the edit: their rules and names stay. */
function withoutChange([, part]: readonly string[], write: Write, now: unknown, isMoved: boolean): Write[] {
  const { before, after } = write
  if (now instanceof Y.Map || after === MAP) return []
  // Where the edit had left only a look, others have taken no word away with that.
  if (part === 'cells' && (now || (after && !isFilled(after as CellRecord))))
    return cellWithoutChange(write, (now ?? {}) as CellRecord, isMoved)
  if (!now) return []
  const empty = part === 'rows' || part === 'cols' ? {} : Array.isArray(now) ? [] : null
  const was = before ?? empty
  const left = was && withChanges(after, was, now)
  if (!left || sameValue(left, now)) return []
  return [{ ...write, before: Object.keys(left).length ? left : null, after: now }]
}

/** Whether a formula is as the edit left it, whatever deleted cells it remembers by now. */
function saysSame([, part]: readonly string[], { after }: Write, now: unknown): boolean {
  if (part !== 'cells' || !(after as CellRecord | null)?.f || !now) return false
  const [left, stands] = [after, now].map(record => ({ ...(record as CellRecord), whole: undefined }))
  return sameValue(left, stands)
}

/** Whether a list or a formula that the edit had made only reaches further by now, over records that others have added. */
function hasGrown([, part]: readonly string[], { before, after }: Write, now: unknown): boolean {
  const isMade = part === 'cells' ? !isFilled((before as CellRecord | null) ?? undefined) : before === null
  if (!isMade || !isRecord(now) || !isRecord(after)) return false
  const { f, range, ...rest } = now as Reaching
  const { f: madeFormula, range: madeRange, ...made } = after as Reaching
  const isFurther = f && madeFormula ? reachesFurther(f, madeFormula) : f === madeFormula
  const isLonger = range && madeRange ? sameValue({ ...range, bottom: 0 }, { ...madeRange, bottom: 0 }) : true
  return isFurther && isLonger && (range?.bottom ?? 0) >= (madeRange?.bottom ?? 0) && sameValue(rest, made)
}

/** Whether something stands as the edit left it, whatever others have deleted or added of what it reads. */
const isLeft = (path: readonly string[], write: Write, now: unknown): boolean =>
  isAsLeft(now, write.after) || saysSame(path, write, now) || hasGrown(path, write, now)

/** A formula, a table or a filter. */
interface Reaching {
  f?: string
  range?: CellRange
}

/** The blocks that a formula reads, in their order. */
function blocksIn(book: Workbook, on: Sheet, formula: string): { sheet: Sheet | null; range: CellRange }[] {
  const blocks: { sheet: Sheet | null; range: CellRange }[] = []
  rewriteRefs(formula, reference => {
    const { context = [], range } = reference
    const { top = 0, left = 0, bottom = MAX_ROWS - 1, right = MAX_COLS - 1 } = range as Partial<CellRange>
    const sheet = context.length ? book.sheetByName(context[0]) : on
    blocks.push({ sheet, range: { top, left, bottom, right } })
    return reference
  })
  return blocks
}

type RangeTest = (sheet: Sheet, range: CellRange) => boolean

/**
 * Tells whether the edit has begun cells in a range where somebody else's stand too by now; null when it has begun none at all. The
 * formulas of a long list all ask for the same range.
 */
function sharedTest({ ydoc }: Workbook, maps: readonly MapWrites[]): RangeTest | null {
  const begun = new Map<string, CellKey[]>()
  for (const { path, writes } of maps) {
    const cells = writes.flatMap(({ to, before, after }) => (to !== null && !before && after ? to : []))
    if (path[1] === 'cells' && cells.length) begun.set(path[0], cells)
  }
  if (!begun.size) return null
  const births = new Map<string, Births>()
  const isShared: RangeTest = (sheet, range) => {
    const { id, cells } = sheet
    if (!begun.get(id)?.some(k => inRange(range, ...unkey(k)))) return false
    const born = births.get(id) ?? new Births(ydoc, id)
    births.set(id, born)
    const isOthers = ([r, c, record]: StoredCell) =>
      isFilled(record) && born.find(cells._map.get(key(r, c))!.lastId).client !== ydoc.clientID
    return storedIn(sheet, range).some(isOthers)
  }
  const known = new Map<string, boolean>()
  return (sheet, range) => {
    const name = `${sheet.id} ${rangeName(range)}`
    const answer = known.get(name) ?? isShared(sheet, range)
    known.set(name, answer)
    return answer
  }
}

/**
 * Whether a list or a formula reaches further since the edit began a record there, and somebody else's is among the further ones by
 * now.
 */
function reachesOthers(
  book: Workbook,
  isShared: RangeTest,
  [id]: readonly string[],
  { before }: Write,
  now: unknown,
): boolean {
  const on = book.sheet(id)
  if (!on || !isRecord(now) || !isRecord(before) || (now.f && now.f === before.f)) return false
  const [last, next] = [before, now].map(({ f, range }: Reaching) =>
    range ? [{ sheet: on, range }] : f ? blocksIn(book, on, f) : [],
  )
  if (next.length !== last.length) return false
  const { f } = now as Reaching
  if (f && !reachesFurther(f, (before as Reaching).f ?? '')) return false
  return next.some(({ sheet, range }, i) => {
    const { bottom } = last[i].range
    return (
      !!sheet && range.bottom > bottom && isShared(sheet, { ...range, top: Math.max(range.top, bottom + 1) })
    )
  })
}

/** A table whose totals go again keeps the records that others have added above them. Null where the edit gave it none. */
function withoutTotals([, part]: readonly string[], { before, after }: Write, now: unknown): TableDef | null {
  if (part !== 'tables') return null
  const [was, made, table] = [before, after, now] as (TableDef | null)[]
  if (was?.totals !== false || !made?.totals || !table?.totals) return null
  return { ...table, totals: false, range: { ...table.range, bottom: table.range.bottom - 1 } }
}

/** What is still there of an edit's writes. */
const standing = (
  book: Workbook,
  maps: readonly MapWrites[],
  moves: readonly SheetMove[],
  isAlone: boolean,
): MapWrites[] => {
  const isShared = isAlone ? null : sharedTest(book, maps)
  return maps.flatMap(({ path, writes }) => {
    const map = path.length ? mapAt(book, path) : null
    const isMoved = movesOn(moves, path[0]).length > 0
    const left = (write: Write) => {
      const now = write.to === null ? null : map!.get(write.to)
      const table = isAlone ? null : withoutTotals(path, write, now)
      if (table) return [{ ...write, before: table, after: now }]
      if (isShared && reachesOthers(book, isShared, path, write, now)) return []
      return write.to === null || isLeft(path, write, now)
        ? [write]
        : withoutChange(path, write, now, isMoved)
    }
    return map ? [{ path, writes: writes.flatMap(left) }] : []
  })
}

/**
 * What stood in a cell before the edit may stand in another row by now, where two had begun records in the same one at once, or had
 * deleted the same row beside different records. It does not come back a second time.
 */
function withoutParted(
  book: Workbook,
  each: MapWrites,
  { moves, blocks = [] }: Pick<Edit, 'moves' | 'blocks'>,
): MapWrites {
  const { path, writes } = each
  const sheet = path[1] === 'cells' ? book.sheet(path[0]) : null
  const isBack = ({ from, to, before, born }: Write) =>
    !!born && !!before && from !== null && (to === null) === moves.length > 0
  if (!sheet || !writes.some(isBack)) return each
  const births = new Births(book.ydoc, sheet.id)
  const wordOf = wordNames(book.ydoc, sheet.id)
  const sought = new Map<string, Write>()
  for (const write of writes.filter(isBack)) sought.set(wordOf(write.born!), write)
  // What the edit has moved itself stands elsewhere until it is back.
  const isMoved = ({ from }: Write, k: CellKey) => placeIn(blocks, sheet.id, from as CellKey)?.k === k
  const parted = new Set<Write>()
  for (const [k, item] of sheet.cells._map) {
    if (item.deleted) continue
    const write = sought.get(wordOf(births.find(item.lastId)))
    if (write && write.to !== k && !isMoved(write, k as CellKey)) parted.add(write)
  }
  const left = (write: Write): Write =>
    parted.has(write) ? { ...write, before: null, born: undefined } : write
  return parted.size ? { path, writes: writes.map(left) } : each
}

/** The reading half, of an edit that moved cells on one sheet; null for others, which take less time. */
export function* planBack(book: Workbook, edit: Edit, isAlone: boolean): Steps<MovedCells | null> {
  const { moves, maps } = edit
  const [sheet, other] = book.sheets().filter(({ id }) => movesOn(moves, id).length)
  if (!sheet || other) return null
  const [cells] = standing(book, maps.filter(isCellsOf(sheet)), moves, isAlone)
  return yield* cellsBack(sheet, backOn(book, edit, sheet, isAlone), cells?.writes ?? [], edit.told, isAlone)
}

/**
 * To be called within a transaction. `isAlone` says that nobody else has written since: then all that the edit did not write
 * down stays to the letter. Answers the moves that it made; null when nothing was left to take back.
 */
export function takeBack(
  book: Workbook,
  edit: Pick<Edit, 'moves' | 'blocks' | 'maps' | 'order' | 'known' | 'told' | 'hasFollowed'>,
  isAlone: boolean,
  planned?: MovedCells | null,
): [Sheet, Move][] | null {
  const { ydoc } = book
  const { moves, maps, order, told } = edit
  const from = ownClock(ydoc)
  let isChanged = putBackSheets(book, maps.find(({ path }) => !path.length)?.writes ?? [])
  if (order) isChanged = putBackOrder(book, order) || isChanged

  const own = planned ? maps.filter(each => !isCellsOf(planned.sheet)(each)) : maps
  const stands = standing(book, own, moves, isAlone)
  const mayBeParted = !isAlone && (edit.hasFollowed || !!edit.blocks?.length)
  const left = mayBeParted ? stands.map(each => withoutParted(book, each, edit)) : stands
  const made: [Sheet, Move][] = []
  for (const sheet of book.sheets()) {
    const back = backOn(book, edit, sheet, isAlone)
    if (!back.length) continue
    for (const move of back) made.push([sheet, move])
    if (isAlone) moveAlike(sheet, back)
    else for (const move of back) followAround(book, sheet, move)
    const cells = left.find(isCellsOf(sheet))
    putMoved(
      planned ?? finish(cellsBack(sheet, back, cells?.writes ?? [], edit.told, isAlone)),
      book.mostReplaced,
    )
    if (cells) left.splice(left.indexOf(cells), 1)
  }
  for (const { path, writes } of left) {
    const map = mapAt(book, path)!
    const returned = new ReturnedList()
    const start = ownClock(ydoc)
    for (const { from: k, before, after, born } of writes) {
      // Under a cut cell stood another one with the same contents.
      const isCovered = !!born && sameValue(before, after)
      if (k === null || (!isCovered && isAsLeft(map.get(k), before))) continue
      // What only saving asks for is nothing that the user sees taken back.
      isChanged ||= path.length > 1 || k !== 'fromFile'
      if (born) returned.add(ownClock(ydoc) - start, born)
      if (before === null) map.delete(k)
      else map.set(k, before instanceof MapCopy ? before.make() : before)
    }
    if (told !== undefined) returned.write(ydoc, path[0], start, told)
  }
  for (const [sheet, move] of made) logMove(ydoc, sheet.id, move, from)
  return isChanged || made.length ? made : null
}

/** What lies in the rows and columns goes with them as it is. */
function moveAlike(sheet: Sheet, back: readonly Move[]): void {
  for (const part of PLACED) {
    const map = part === 'cells' ? null : (sheet.map.get(part) as Y.Map<unknown> | undefined)
    if (!map?.size) continue
    moveEntries(map, (k, value) => {
      const to = followKey(part, back, k)
      return to === null ? null : [to, value]
    })
  }
}

function* cellsBack(
  sheet: Sheet,
  back: readonly Move[],
  writes: readonly Write[],
  told: number | undefined,
  isAlone: boolean,
): Steps<MovedCells> {
  const restored = new Map<CellKey, CellRecord | null>()
  const births = new Map<CellKey, Birth>()
  for (const { from, before, born } of writes) {
    if (from === null) continue
    restored.set(from, before as CellRecord | null)
    if (born) births.set(from, born)
  }
  const items: (Y.Item | undefined)[] = []
  const returned = told === undefined ? undefined : { births, told }
  const moved: MovedCells = { sheet, keys: [], records: [], from: [], items, returned }
  const left: Y.Item[] = []
  const filled = new CellSet()
  const put = (k: CellKey, record: CellRecord | null, item?: Y.Item) => {
    moved.keys.push(k)
    moved.records.push(record)
    moved.from.push(item?.parentSub ?? '')
    items.push(item)
    if (record) filled.add(k)
  }
  const entries = sheet.cells._map
  let read = 0
  for (const [k, item] of entries) {
    if (++read % STEP === 0) yield read / entries.size
    if (item.deleted) continue
    const record = recordIn(item)
    const to = followAll(back, k)
    if (to !== null) {
      const was = restored.size ? restored.get(to) : undefined
      if (was !== undefined) restored.delete(to)
      const next = was === undefined ? (isAlone ? record : carried(record, back, sheet, sheet, k)) : was
      // All cells of a sorted block are written, so that other devices can tell what the step knew.
      if (to === k && next === record && !back.some(move => touches(move, k))) continue
      // Another word that comes back there is not the one that it replaces: it is put with those that had gone, below.
      const isOther = !!was && births.has(to) && isOwnContent(record, was)
      if (isOther) restored.set(to, was)
      else if (next) put(to, next, item)
    }
    left.push(item)
  }
  // Side by side: what cells were is noted for each row of them, and of such notes only the latest are kept.
  for (const [k, record] of restored) {
    if (++read % STEP === 0) yield
    if (record) put(k, record)
  }
  for (const [i, item] of left.entries()) {
    if (i % STEP === STEP - 1) yield
    if (!filled.has(item.parentSub!)) put(item.parentSub!, null, item)
  }
  return moved
}

function putBackSheets({ sheetsMap }: Workbook, writes: readonly Write[]): boolean {
  let isChanged = false
  for (const { from: id, before, after } of writes) {
    if (id === null || sheetsMap.has(id) !== (after === MAP)) continue
    if (before instanceof MapCopy) sheetsMap.set(id, before.make() as Y.Map<unknown>)
    else sheetsMap.delete(id)
    isChanged = true
  }
  return isChanged
}

/** Sheets that others brought, took away or moved since stay so. */
function putBackOrder({ order }: Workbook, { before, after }: NonNullable<Edit['order']>): boolean {
  const now = [...new Set(order.toArray())]
  const next = now.filter(id => before.includes(id) || !after.includes(id))
  const isShared = (id: string) => before.includes(id) && after.includes(id) && now.includes(id)
  if (sameValue(next.filter(isShared), after.filter(isShared))) {
    const earlier = before.filter(isShared)
    next.forEach((id, i) => {
      if (isShared(id)) next[i] = earlier.shift()!
    })
  }
  before.forEach((id, i) => {
    if (next.includes(id) || after.includes(id)) return
    const last = before.slice(0, i).findLast(other => next.includes(other))
    next.splice(last === undefined ? 0 : next.indexOf(last) + 1, 0, id)
  })
  if (sameValue(next, order.toArray())) return false
  next.forEach((id, i) => {
    if (order.get(i) === id) return
    const at = order.toArray().indexOf(id, i)
    if (at >= 0) order.delete(at)
    order.insert(i, [id])
  })
  if (order.length > next.length) order.delete(next.length, order.length - next.length)
  return true
}

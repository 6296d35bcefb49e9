// Edits: what one transaction changed in the sheets, noted when it ends, as the writes that it made and the moves of rows
// and columns. Undo, leaving without saving and following what others move all read these notes.

import * as Y from 'yjs'
import { writtenSince } from '../../../lib/yjs'
import { sameValue } from '../plain'
import { besideOf, type Shift, shiftIndex } from '../shift'
import { type Birth, Births } from '../together/births'
import { followAll, type Move, moveLog, traceAll } from '../together/moves'
import { renewedBy, replacedCells } from '../together/renewal'
import type { Workbook } from '../workbook'
import type { MovedBlock } from './movedBlocks'

export interface SheetMove {
  sheetId: string
  move: Move
}

/** One entry of a shared map. */
export interface Write {
  /** Its key before the edit, and after it; null where its row or column is not there. */
  from: string | null
  to: string | null
  /** Null for none. */
  before: unknown
  after: unknown
  /** Of a cell: the birth of what stood there before. */
  born?: Birth
  /** Of a cell that was emptied: nothing of its record was left, so others may begin theirs in that row. */
  isFreed?: boolean
}

export interface MapWrites {
  /** From the map of all sheets down: none for that itself, a sheet's id, and the name of a map in it. */
  path: readonly string[]
  writes: readonly Write[]
}

/** Something outside the sheets that an edit changed along with them, such as defined names. */
export interface SideChange {
  /** `since` are the moves of others after the step. */
  undo(since?: readonly SheetMove[]): void
  redo(since?: readonly SheetMove[]): void
}

export interface Edit {
  moves: readonly SheetMove[]
  /** What had been moved before them, by the sheets on which they were made. */
  earlier?: Readonly<Record<string, readonly Move[]>>
  maps: readonly MapWrites[]
  /** The ids of the sheets in their order, where that changed. */
  order: { before: readonly string[]; after: readonly string[] } | null
  side: readonly SideChange[]
  /** How many changes of others this window had heard of by then. */
  heard: number
  /** Cells that it moved on their own, without their rows and columns. */
  blocks?: readonly MovedBlock[]
  /** What this window knew when it put rows in order, deleted some or moved blocks, by its writers. */
  known?: ReadonlyMap<number, number>
  /** Others have moved rows or columns since. */
  hasFollowed?: boolean
  /** Its last write: whoever has heard of it knows the edit. */
  told?: number
  /** How many entries it wrote, moved ones included. */
  size: number
}

/** A map within a map, which the document forgets once it is deleted. */
export class MapCopy {
  constructor(readonly entries: readonly (readonly [string, unknown])[]) {}

  make(): Y.Map<unknown> {
    return new Y.Map(this.entries.map(([k, value]) => [k, value instanceof MapCopy ? value.make() : value]))
  }
}

/** In place of a map that stands in the document. */
export const MAP = Symbol('map')

/** Whether something is as an edit left it. */
export const isAsLeft = (now: unknown, after: unknown): boolean =>
  now instanceof Y.Map ? after === MAP : sameValue(now ?? null, after)

export const isEmpty = ({ moves, maps, order, side }: Edit): boolean =>
  !moves.length && !maps.length && !order && !side.length

/** Whether any of them has moved cells, with their rows and columns or without. */
export const hasMoved = (edits: readonly Edit[] = []): boolean =>
  edits.some(({ moves, blocks }) => moves.length > 0 || !!blocks?.length)

/** What memory it holds: an entry, or a row in an order, counts as one. */
export const weightOf = ({ moves, maps }: Edit): number =>
  moves.reduce((sum, { move }) => sum + (move.kind === 'order' ? move.order.length : 1), 0) +
  maps.reduce((sum, { writes }) => sum + writes.length, 0)

const isNewIn = ({ beforeState }: Y.Transaction, { id }: Y.Item) =>
  id.clock >= (beforeState.get(id.client) ?? 0)

function contentBefore(map: Y.Map<any>, name: string, change: Y.Transaction): unknown {
  let item = map._map.get(name) ?? null
  while (item && isNewIn(change, item)) item = item.left
  if (!item || (item.deleted && !Y.isDeleted(change.deleteSet, item.lastId))) return null
  return item.content.getContent().at(-1) ?? null
}

/** What stood at a key before the transaction. */
export const valueBefore = <T>(map: Y.Map<T>, name: string, change: Y.Transaction): T | null =>
  contentBefore(map, name, change) as T | null

export const changedIn = (change: Y.Transaction, map: Y.Map<any>) =>
  [...(change.changed.get(map as Y.AbstractType<any>) ?? [])] as string[]

/** Another transaction may have followed by now. */
function valueAfter(map: Y.Map<any>, name: string, change: Y.Transaction): unknown {
  const { afterState, deleteSet } = change
  let item = map._map.get(name) ?? null
  while (item && item.id.clock >= (afterState.get(item.id.client) ?? 0)) item = item.left
  if (!item || Y.isDeleted(deleteSet, item.lastId) || (item.deleted && !isNewIn(change, item))) return null
  return item.content.getContent().at(-1) ?? null
}

/** A map as it was before the transaction that deletes it. To be called before the transaction ends. */
export function copyBefore(map: Y.Map<any>, change: Y.Transaction): MapCopy {
  const entries: [string, unknown][] = []
  for (const k of map._map.keys()) {
    const value = contentBefore(map, k, change)
    if (value !== null) entries.push([k, value instanceof Y.Map ? copyBefore(value, change) : value])
  }
  return new MapCopy(entries)
}

export function listBefore(list: Y.Array<string>, change: Y.Transaction): string[] {
  const ids: string[] = []
  for (let item = list._start; item; item = item.right) {
    const stood = !isNewIn(change, item) && (!item.deleted || Y.isDeleted(change.deleteSet, item.id))
    if (stood) ids.push(...(item.content.getContent() as string[]))
  }
  return ids
}

function pathIn(root: Y.Map<any>, map: Y.AbstractType<any>): string[] | null {
  const path: string[] = []
  for (let at = map; at !== root; at = at._item.parent as Y.AbstractType<any>) {
    if (!at._item) return null
    path.unshift(at._item.parentSub!)
  }
  return path
}

export const mapAt = (book: Workbook, path: readonly string[]): Y.Map<any> | null =>
  path.reduce<Y.Map<any> | null>((map, name) => (map?.get(name) as Y.Map<any>) ?? null, book.sheetsMap)

/** The maps of a sheet whose entries stand in a row, a column or a cell, and go with it. */
export const PLACED = ['cells', 'rows', 'cols', 'merges', 'comments', 'sparks'] as const
type Placed = (typeof PLACED)[number]

/** Where entries of such a map go. */
export function followKey(part: string | undefined, moves: readonly Move[], k: string): string | null {
  if (part === 'rows' || part === 'cols') {
    let at: number | null = Number(k)
    for (const move of moves)
      if (at !== null && move.kind === 'shift' && move.axis === part) at = shiftIndex(at, besideOf(move))
    return at === null ? null : String(at)
  }
  if (part === 'merges')
    return followAll(
      moves.filter(({ kind }) => kind === 'shift'),
      k,
    )
  return PLACED.includes(part as Placed) ? followAll(moves, k) : k
}

const backShift = (shift: Shift): Shift => ({ ...shift, count: -shift.count })

export function traceKey(part: string | undefined, moves: readonly Move[], k: string): string | null {
  if (part === 'rows' || part === 'cols') {
    let at: number | null = Number(k)
    for (const move of moves.toReversed())
      if (at !== null && move.kind === 'shift' && move.axis === part)
        at = shiftIndex(at, backShift(besideOf(move)))
    return at === null ? null : String(at)
  }
  if (part === 'merges')
    return traceAll(
      moves.filter(({ kind }) => kind === 'shift'),
      k,
    )
  return PLACED.includes(part as Placed) ? traceAll(moves, k) : k
}

export const movesOn = (moves: readonly SheetMove[], sheetId: string): Move[] =>
  moves.flatMap(each => (each.sheetId === sheetId ? [each.move] : []))

/** The writes to a map whose entries were moved as well: what merely moved is none. `old` is the map of before. */
function writesBesideMoves(
  map: Y.Map<any>,
  old: Y.Map<any>,
  part: string,
  moves: readonly Move[],
  change: Y.Transaction,
  [now, stood]: [Iterable<string>, Iterable<string>],
): Write[] {
  const writes: Write[] = []
  for (const to of now) {
    const after = valueAfter(map, to, change)
    if (after === null) continue
    const from = traceKey(part, moves, to)
    const before = from === null ? null : contentBefore(old, from, change)
    if (!sameValue(before, after)) writes.push({ from, to, before, after })
  }
  for (const from of stood) {
    const before = contentBefore(old, from, change)
    const to = before === null ? null : followKey(part, moves, from)
    if (before !== null && (to === null || valueAfter(map, to, change) === null))
      writes.push({ from, to, before, after: null })
  }
  return writes
}

/** The same where the step put the cells into a new map: there may be a million, so what is known of them is taken. */
function writesInNewMap(
  map: Y.Map<any>,
  old: Y.Map<any>,
  moves: readonly Move[],
  change: Y.Transaction,
): Write[] {
  const known = renewedBy(change, map)
  if (known?.old !== old)
    return writesBesideMoves(map, old, 'cells', moves, change, [map._map.keys(), old._map.keys()])
  const later = writtenSince(map, change)
  const isLater = new Set(later)
  const gone = new Map(known.gone)
  const writes: Write[] = known.written.flatMap(write => {
    if (isLater.has(write.to)) return []
    const from = write.from ?? traceAll(moves, write.to)
    // Where one cell took the place of another, that is one write: as two, each would deny the other when it is taken back.
    const stood = write.from === null && from !== null ? gone.get(from) : undefined
    if (from !== null && stood) gone.delete(from)
    const before = stood ?? write.before
    return sameValue(before, write.after) ? [] : [{ ...write, from, before }]
  })
  for (const [from, before] of gone) {
    const to = followAll(moves, from)
    if (to === null || !isLater.has(to)) writes.push({ from, to, before, after: null })
  }
  const was = later.flatMap(k => traceAll(moves, k) ?? [])
  return [...writes, ...writesBesideMoves(map, old, 'cells', moves, change, [later, was])]
}

function withBirths(book: Workbook, { path, writes }: MapWrites, change: Y.Transaction): MapWrites {
  const sheet = path.length === 2 && path[1] === 'cells' && book.sheet(path[0])
  if (!sheet || !writes.some(({ from, before }) => from !== null && before)) return { path, writes }
  const cells = replacedCells(sheet, change) ?? sheet.cells
  const births = new Births(change.doc, path[0], change)
  const named = writes.map((write): Write => {
    let item = write.from !== null && write.before ? cells._map.get(write.from) : undefined
    while (item && isNewIn(change, item)) item = item.left ?? undefined
    if (!item) return write
    const { client, clock } = births.find(item.lastId)
    return { ...write, born: { client, clock } }
  })
  return { path, writes: named }
}

function movedBefore(change: Y.Transaction, moves: readonly SheetMove[]): NonNullable<Edit['earlier']> {
  const known = (sheetId: string) => {
    const log = valueBefore(moveLog(change.doc), sheetId, change) ?? []
    return log.slice(log.findLastIndex(({ isCut }) => isCut) + 1)
  }
  return Object.fromEntries(moves.map(({ sheetId }) => [sheetId, known(sheetId)]))
}

/**
 * To be called in `afterTransaction`: later the document has forgotten what the change replaced. Where it `hasCut` cells and pasted
 * them over others, these are written down also if they had the same contents: they are not the same cells.
 */
export function editOf(
  book: Workbook,
  change: Y.Transaction,
  moves: readonly SheetMove[],
  hasCut = false,
): Pick<Edit, 'moves' | 'earlier' | 'maps' | 'order' | 'size' | 'told'> {
  const maps: MapWrites[] = []
  const add = (path: readonly string[], writes: readonly Write[]) => {
    if (writes.length) maps.push({ path, writes })
  }
  /** Sheets that came or went: all that happened within them goes with that. */
  const whole = new Set<string>()
  const replaced = new Map<string, Y.Map<any>>()

  const addPlain = (path: readonly string[], map: Y.Map<any>) => {
    const writes: Write[] = []
    for (const k of changedIn(change, map)) {
      const [was, now] = [contentBefore(map, k, change), valueAfter(map, k, change)]
      if (now instanceof Y.Map && path.length === 1) {
        // A sheet's maps stay: others may write in them too.
        if (was instanceof Y.Map) replaced.set(path[0], was)
        else
          add(
            [...path, k],
            [...now.entries()].map(([name, after]) => ({ from: name, to: name, before: null, after })),
          )
        continue
      }
      const before = was instanceof Y.Map ? copyBefore(was, change) : was
      const after = now instanceof Y.Map ? MAP : now
      if (!path.length && (before !== null || after !== null)) whole.add(k)
      const isCovered = hasCut && path[1] === 'cells' && before !== null
      if (isCovered || !sameValue(before, after)) writes.push({ from: k, to: k, before, after })
    }
    add(path, writes)
  }

  const changed = [...change.changed.keys()].flatMap(type => {
    const path = type instanceof Y.Map ? pathIn(book.sheetsMap, type) : null
    return path ? [{ map: type as unknown as Y.Map<any>, path }] : []
  })
  changed.sort((a, b) => a.path.length - b.path.length)
  const placed: typeof changed = []
  for (const { map, path } of changed) {
    if (whole.has(path[0])) continue
    const isMoved = path.length === 2 && moves.some(({ sheetId }) => sheetId === path[0])
    if (isMoved && PLACED.includes(path[1] as Placed)) placed.push({ map, path })
    else addPlain(path, map)
  }
  for (const [id, old] of replaced) {
    const map = mapAt(book, [id, 'cells'])
    if (map) add([id, 'cells'], writesInNewMap(map, old, movesOn(moves, id), change))
  }
  for (const { map, path } of placed) {
    const changed = changedIn(change, map)
    // Cells are written wherever they move. Another entry is not where it came to stand in place of its like: what is gone
    // shows in no key then, nor that areas and ranges, which name places themselves, say something else.
    const all = path[1] === 'cells' ? changed : [...map._map.keys()]
    const now = path[1] === 'merges' || path[1] === 'sparks' ? all : changed
    add(path, writesBesideMoves(map, map, path[1], movesOn(moves, path[0]), change, [now, all]))
  }

  const own = change.doc.clientID
  const written = (change.afterState.get(own) ?? 0) - (change.beforeState.get(own) ?? 0)
  const isReordered = change.changed.has(book.order as Y.AbstractType<any>)
  const order = isReordered ? { before: listBefore(book.order, change), after: book.order.toArray() } : null
  const isOfList = moves.some(({ move }) => move.kind === 'order' || (move.axis === 'rows' && move.count < 0))
  return {
    ...(isOfList && { known: change.afterState }),
    moves: moves.filter(({ sheetId }) => !whole.has(sheetId)),
    ...(moves.length && { earlier: movedBefore(change, moves) }),
    maps: maps.map(each => withBirths(book, each, change)),
    told: (change.afterState.get(own) ?? 0) - 1,
    order: order && !sameValue(order.before, order.after) ? order : null,
    size: maps.reduce((most, { writes }) => Math.max(most, writes.length), written),
  }
}

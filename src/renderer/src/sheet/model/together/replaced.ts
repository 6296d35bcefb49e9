// What this device's writes replaced in cells, and what went with rows and columns that it deleted, for as long as the server
// has not confirmed them. When another device has changed the same cell, that tells which of the two changed what: its
// contents, or only its look.

import type * as Y from 'yjs'
import { isRecord } from '../../../../../common/cleaning'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { isFilled } from '../regions'
import { changedIn, type Edit, movesOn } from '../undo/edits'
import { withBlocks } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, nameOf } from './births'
import { carried } from './carried'
import { followAll, MERGE, type Move } from './moves'
import { type Cells, replacedCells } from './renewal'
import { writeLooks } from './returned'
import { isUntypedIn } from './untyped'

const CONTENT = ['f', 'v', 'dt', 'pic'] as const

/** Whether a change gave a cell other contents, and not only another look. */
export const isOwnContent = (before: CellRecord | null, after: CellRecord): boolean =>
  CONTENT.some(field => !sameValue(before?.[field], after[field]))

/** Whether two records differ in their look alone. */
export const isRestyled = ({ s: _, ...before }: CellRecord, { s: __, ...after }: CellRecord): boolean =>
  sameValue(before, after)

/** A record with the contents of another one. */
export const withContent = (record: CellRecord | null, { f, whole, v, dt, pic }: CellRecord): CellRecord => ({
  ...record,
  f,
  whole,
  v,
  dt,
  pic,
})

/** Of the writes of one client: lists of the same length, as there may be a million. */
interface Replaced {
  client: number
  clocks: number[]
  before: (CellRecord | null)[]
  isLook: boolean[]
  /** Whether a formula has only gone along with cells that it names; earlier versions did not note it. */
  isAlong?: boolean[]
  /** Whether nobody typed it: what it names has changed (`untyped.ts`); not noted by earlier versions either. */
  isUntyped?: boolean[]
  /** Which writes had put it there. */
  clients: number[]
  since: number[]
  /** Of what was put together here, what stood here before; earlier versions did not note it. */
  joined?: Stood[]
  gone?: Gone
  /** Cells that were emptied where they stood. */
  emptied?: Gone
}

/** Cells whose rows or columns were deleted, by the writes that had put them there. */
interface Gone {
  clients: number[]
  clocks: number[]
  records: CellRecord[]
  /** Where they stood, and what was moved then. */
  keys?: CellKey[]
  moves?: readonly Move[]
}

/** A cell as it was right before a deletion took it. */
export interface GoneCell {
  k: CellKey
  record: CellRecord
  birth: Birth
}

interface Note {
  before: CellRecord | null
  isLook: boolean
  isAlong: boolean
  isUntyped?: boolean
  by: Birth
  joined?: Stood
}

/** What stood in a cell, and which write had put it there. */
interface Stood {
  before: CellRecord
  by: Birth
  /** Whether the cell has its contents from there. */
  isLook: boolean
}

const emptyNotes = (client: number): Replaced => ({
  client,
  clocks: [],
  before: [],
  isLook: [],
  clients: [],
  since: [],
})

/** So many writes of this window are remembered for good. */
const MOST_OWN = 10_000

/**
 * What the latest writes of this window replaced, and those of others that it has put together with its own. Nothing tells when all
 * have heard of them, and a change whose writer had not may come in long after the server has confirmed them.
 */
const remembered = new WeakMap<Y.Doc, Map<string, Note>>()

function remember(doc: Y.Doc, notes: Replaced): void {
  const { client, clocks } = notes
  const known = remembered.get(doc) ?? new Map<string, Note>()
  remembered.set(doc, known)
  for (let i = Math.max(0, clocks.length - MOST_OWN); i < clocks.length; i++)
    known.set(nameOf({ client, clock: clocks[i] }), noteIn(notes, i))
  for (const name of known.keys()) {
    if (known.size <= MOST_OWN) break
    known.delete(name)
  }
}

const noteIn = (
  { before, isLook, isAlong, isUntyped, clients, since, joined }: Replaced,
  i: number,
): Note => ({
  ...{
    before: before[i],
    isLook: isLook[i],
    isAlong: !!isAlong?.[i],
    isUntyped: isUntyped?.[i],
    joined: joined?.[i],
  },
  by: { client: clients[i], clock: since[i] },
})

const addNotes = (doc: Y.Doc, notes: Replaced): void => {
  unconfirmedOf(doc).add([notes])
  remember(doc, notes)
}

export function watchReplaced(book: Workbook): void {
  book.undo.onEdit((edit, change) => noteReplaced(book, edit, change))
}

/** What stood in free cells is not noted: there was nothing. */
function noteReplaced(book: Workbook, { maps, moves, blocks = [] }: Edit, change: Y.Transaction): void {
  const { doc, beforeState, afterState } = change
  const client = doc.clientID
  const [start, end] = [beforeState.get(client) ?? 0, afterState.get(client) ?? 0]
  /** Another transaction may have followed by now. */
  const lastBefore = (cells: Cells, k: CellKey, clock: number): Y.ID | null => {
    let item = cells._map.get(k) ?? null
    while (item && item.id.client === client && item.id.clock >= clock) item = item.left
    return item?.lastId ?? null
  }
  const hasFollowed = (id: string, k: CellKey, before: CellRecord, after: CellRecord): boolean => {
    if (!before.f || !after.f) return false
    if (blocks.length) return withBlocks(book, blocks, id, k, before)?.f === after.f
    return moves.length > 0 && moves.every(({ sheetId }) => sheetId !== id)
  }
  let noteOf: ReturnType<typeof noteFinder> | undefined
  /** Whoever takes back or repeats a step types none of its formulas either. */
  const isTakenBack = (by: Birth) => {
    if (!book.undo.isReplay) return false
    noteOf ??= noteFinder(doc) // reads all notes
    return !!noteOf(by)?.isUntyped
  }
  const isAlong: boolean[] = []
  const isUntyped: boolean[] = []
  const notes = { ...emptyNotes(client), isAlong, isUntyped }
  for (const { path, writes } of maps) {
    const sheet = path.length === 2 && path[1] === 'cells' && book.sheet(path[0])
    if (!sheet) continue
    const earlier = replacedCells(sheet, change) ?? sheet.cells
    let births: Births | null = null
    const keys: CellKey[] = []
    const gone: Gone = { clients: [], clocks: [], records: [], keys, moves: movesOn(moves, path[0]) }
    const emptied: Gone = { clients: [], clocks: [], records: [] }
    const looks: [number, Birth][] = []
    for (const { from, to, before, after } of writes) {
      const old = from !== null && before ? lastBefore(earlier, from, start) : null
      if (!old) continue
      births ??= new Births(doc, path[0], change)
      if (to === null || !after) {
        const by = births.find(old)
        const list = to === null ? gone : emptied
        list.clients.push(by.client)
        list.clocks.push(by.clock)
        list.records.push(before as CellRecord)
        if (to === null) keys.push(from!)
        continue
      }
      const write = lastBefore(sheet.cells, to, end)
      // What was only moved is still what it was.
      if (!write || !births.isBorn(write)) continue
      const by = births.find(old)
      const [was, now] = [before, after] as CellRecord[]
      // A cut cell is another word than the one that it covers.
      const isLook = !blocks.length && !isOwnContent(was, now)
      if (isLook && isFilled(now)) looks.push([write.clock, { client: by.client, clock: by.clock }])
      notes.clocks.push(write.clock)
      notes.before.push(was)
      notes.isLook.push(isLook)
      isAlong.push(hasFollowed(path[0], to, was, now))
      isUntyped.push(!!now.f && (isUntypedIn(change, sheet.cells, to) || isTakenBack(by)))
      notes.clients.push(by.client)
      notes.since.push(by.clock)
    }
    if (looks.length) doc.transact(() => writeLooks(doc, path[0], looks), MERGE)
    if (gone.clocks.length) unconfirmedOf(doc).add([{ ...emptyNotes(client), gone } satisfies Replaced])
    if (emptied.clocks.length) unconfirmedOf(doc).add([{ ...emptyNotes(client), emptied } satisfies Replaced])
  }
  if (!notes.clocks.length) return
  addNotes(doc, notes)
}

/** A change that fills more cells than this is one of whole columns, which nobody corrects one by one. */
const MOST_SEEN = 1000

/** What others have written over here, as this device's user saw it: his next word there stands on both. */
export function noteSeen({ id, cells }: Sheet, arrival: Arrival): void {
  const { change } = arrival
  const { doc } = change
  const changed = changedIn(change, cells)
  if (changed.length > MOST_SEEN) return
  const births = new Births(doc, id, change)
  const bornAt = (write: Y.ID): Birth => {
    const { client, clock } = births.find(write)
    return { client, clock }
  }
  for (const k of changed) {
    const last = cells._map.get(k)!
    const [here, now] = [arrival.before(last), arrival.newest(last)]
    const [before, after] = [here, now].map(item => arrival.content(item))
    if (!here || !now || !before || !after || !arrival.knew(here, now)) continue
    const [{ client, clock }, by] = [now, here].map(({ lastId }) => bornAt(lastId))
    if (isOfDevice(doc, { client, clock }) || (client === by.client && clock === by.clock)) continue
    const isLook = [!isOwnContent(before, after)]
    remember(doc, {
      client,
      clocks: [clock],
      before: [before],
      isLook,
      clients: [by.client],
      since: [by.clock],
    })
  }
}

/** What one device has put together out of its own cell and that of another device, and what both had known. */
export interface Joined {
  theirs: CellRecord
  born: Birth
  before: CellRecord | null
  since: Birth | null
  mine?: CellRecord | null
  own?: Birth
}

/** Whose word stands in what was put together. */
export const wordIn = ({ theirs, born, own }: Joined, now: CellRecord): Birth | undefined =>
  isOwnContent(theirs, now) ? own : born

/** It stands on what both had written, and what the other had written on what both had known. */
export function noteJoined(
  doc: Y.Doc,
  written: Y.ID,
  now: CellRecord,
  { theirs, born, before, since, mine, own }: Joined,
): void {
  const add = ({ client, clock }: Birth, by: Birth, was: CellRecord, after: CellRecord, joined?: Stood[]) => {
    const isLook = [!isOwnContent(was, after)]
    const notes = { client, clocks: [clock], before: [was], isLook, clients: [by.client], since: [by.clock] }
    addNotes(doc, { ...notes, joined })
  }
  // What the other has only moved stands on itself.
  const isNews = !isOfDevice(doc, born) && since && nameOf(since) !== nameOf(born)
  if (before && isNews) add(born, since, before, theirs)
  const stood = mine && own && { before: mine, by: own, isLook: !isOwnContent(mine, now) }
  add(written, born, theirs, now, stood ? [stood] : undefined)
}

/** Made when it is first asked, and again when there are more notes. */
const indexes = new WeakMap<Y.Doc, Index>()

type ByWrite<T> = Map<number, Map<number, T>>

interface Index {
  size: number
  last: unknown
  notes: ByWrite<Note>
  gone: ByWrite<CellRecord>
}

const isReplaced = (note: unknown): note is Replaced => isRecord(note) && 'clocks' in note

function indexOf(doc: Y.Doc): Index {
  const { notes: all } = unconfirmedOf(doc)
  const known = indexes.get(doc)
  if (known && known.size === all.length && known.last === all.at(-1)) return known
  const notes: Index['notes'] = new Map()
  const gone: Index['gone'] = new Map()
  for (const replaced of all.filter(isReplaced)) {
    const { client, clocks } = replaced
    for (const { records, ...by } of [replaced.gone ?? [], replaced.emptied ?? []].flat())
      records.forEach((record, i) => {
        const own = gone.get(by.clients[i]) ?? new Map<number, CellRecord>()
        gone.set(by.clients[i], own.set(by.clocks[i], record))
      })
    const own = notes.get(client) ?? new Map<number, Note>()
    notes.set(client, own)
    for (const [i, clock] of clocks.entries()) own.set(clock, noteIn(replaced, i))
  }
  const index = { size: all.length, last: all.at(-1), notes, gone }
  indexes.set(doc, index)
  return index
}

/** What a write has replaced, first that from which the cell has its contents. */
function standsOn({ joined, ...note }: Note): Omit<Note, 'joined'>[] {
  const stood = joined && { ...joined, isAlong: false }
  return stood ? (stood.isLook && !note.isLook ? [stood, note] : [note, stood]) : [note]
}

function noteFinder(doc: Y.Doc): (write: Birth) => Note | undefined {
  const { notes } = indexOf(doc)
  const own = remembered.get(doc)
  return ({ client, clock }) => notes.get(client)?.get(clock) ?? own?.get(nameOf({ client, clock }))
}

/** Whether this device has made a write, as far as others may not have heard of it: also before the program was started again. */
export const isOfDevice = (doc: Y.Doc, write: Birth): boolean =>
  write.client === doc.clientID || unconfirmedOf(doc).has(write)

/**
 * From a write of a cell back to the one that gave it its contents: a look, or a move, gives it none. `isOwn` tells whether that is
 * one of this device's user, which the server may lack.
 */
export function backToContents(doc: Y.Doc, write: Birth): { writes: Birth[]; isOwn: boolean } {
  const noteOf = noteFinder(doc)
  const writes = [write]
  for (let at = write; ; writes.push(at)) {
    const note = noteOf(at)
    if (!note?.isLook && !note?.isAlong) return { writes, isOwn: isOfDevice(doc, at) }
    at = note.by
  }
}

/** The same back to whoever typed it: what this device has put together may have its contents from either side. */
export function backToWord(doc: Y.Doc, write: Birth): Birth[] {
  const noteOf = noteFinder(doc)
  const writes = [write]
  for (let at: Birth | undefined = write; at; ) {
    const note = noteOf(at)
    at = note && standsOn(note).find(({ isLook, isAlong }) => isLook || isAlong)?.by
    if (at) writes.push(at)
  }
  return writes
}

/** Whether this device's user has written over a word himself, or deleted it. */
export function hasReplaced(doc: Y.Doc, { client, clock }: Birth): boolean {
  const own = `${doc.clientID} `
  return (
    !!deletedHere(doc)?.({ client, clock }) ||
    [...(remembered.get(doc) ?? [])].some(
      ([name, { by, isLook, isAlong }]) =>
        name.startsWith(own) && by.client === client && by.clock === clock && !isLook && !isAlong,
    )
  )
}

/** Tells what stood in a cell when this device emptied it, or deleted its row or column; null where it did neither. */
export function deletedHere(doc: Y.Doc): ((birth: Birth) => CellRecord | undefined) | null {
  const { gone } = indexOf(doc)
  return gone.size ? ({ client, clock }) => gone.get(client)?.get(clock) : null
}

/** What went with a deletion that this device has made, when it did so for the last time. */
export function goneWith(doc: Y.Doc, sheet: Sheet, deletion: string): GoneCell[] {
  const isIt = (move: Move) => move.kind === 'shift' && move.count < 0 && move.deletion === deletion
  const gone = unconfirmedOf(doc)
    .notes.filter(isReplaced)
    .findLast(note => note.gone?.moves?.some(isIt))?.gone
  const moves = gone?.moves ?? []
  const earlier = moves.slice(0, moves.findIndex(isIt))
  return (gone?.keys ?? []).flatMap((from, i): GoneCell[] => {
    const k = followAll(earlier, from)
    const record = carried(gone!.records[i], earlier, sheet, sheet, from)!
    return k === null ? [] : [{ k, record, birth: { client: gone!.clients[i], clock: gone!.clocks[i] } }]
  })
}

/**
 * What stood in a cell before this device wrote there, as the others know it, and which write had put it there. Where only its
 * look was changed, it has the contents of `now`: moves may have changed a formula since. `isKnown` tells of an earlier write
 * whether the others know it, given the one that followed here.
 */
export function replacedBy(
  doc: Y.Doc,
  write: Birth,
  now: CellRecord | null,
  isKnown: (earlier: Birth, next: Birth) => boolean,
): (Pick<Note, 'before' | 'by' | 'isAlong'> & { isUntyped: boolean }) | null {
  const noteOf = noteFinder(doc)
  let isLook = true
  let isAlong = true
  let isUntyped = true
  let next = write
  for (let note = noteOf(write); note; note = noteOf(next)) {
    const { before, by } = note
    isLook &&= note.isLook
    isAlong &&= note.isAlong
    isUntyped &&= note.isAlong || !!note.isUntyped
    if (isKnown(by, next))
      return { before: now && isLook ? withContent(before, now) : before, by, isAlong, isUntyped }
    next = by
  }
  return null
}

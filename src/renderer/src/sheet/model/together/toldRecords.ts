// Told records: who writes in a record means that one. Where others empty it before they hear of his word, this stands there alone,
// as if somebody had begun another record, and theirs may come back. Only its writer knows better, so his device tells.

import type * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { key, unkey } from '../address'
import type { CellKey, CellPosition } from '../records'
import { filledIn, isFilled } from '../regions'
import { changedIn } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, nameOf } from './births'
import type { Cell } from './copies'
import { MERGE } from './moves'
import { markRecord } from './recordMark'
import { Returned } from './returned'

/** How many words are remembered of each window, and of how many windows. */
const MOST_TOLD = 50
const MOST_WINDOWS = 20

/** A step that empties more rows than this needs no ties. */
const MOST_ROWS = 1000

/** Earlier versions did not tell the time. */
type Told = [client: number, clock: number, besideClient: number, besideClock: number, time?: number]

interface Word extends Birth {
  c: number
}

/** A word of this device, and one that others have removed from its record. */
export type Pair = readonly [word: Birth, beside: Birth]

/** By the client that told it. Earlier versions told only what a word was written over. */
const toldIn = (doc: Y.Doc): Y.Map<Told[]> => doc.getMap('typedOver')

export function tellRecords(doc: Y.Doc, pairs: readonly Pair[]): void {
  if (!pairs.length) return
  const { clientID } = doc
  const time = Date.now()
  const told = pairs.map(
    ([word, beside]): Told => [word.client, word.clock, beside.client, beside.clock, time],
  )
  // The others have long heard of the older words.
  const age = ([client, clock]: Told) => (client === clientID ? clock : -1)
  const own = String(clientID)
  const all = [...(toldIn(doc).get(own) ?? []), ...told].sort((a, b) => age(a) - age(b))
  doc.transact(() => {
    toldIn(doc).set(own, all.slice(-MOST_TOLD))
    const timeOf = (list: readonly Told[]) => Math.max(...list.map(([, , , , at = 0]) => at))
    const windows = [...toldIn(doc)].sort(([, a], [, b]) => timeOf(b) - timeOf(a))
    for (const [other] of windows.slice(MOST_WINDOWS)) toldIn(doc).delete(other)
  }, MERGE)
}

/** Of several words that went together one is enough: the nearest, as there may be another list beside. */
const besideOf = ({ c }: Word, gone: readonly Word[]): Birth =>
  gone.reduce((one, other) => (Math.abs(other.c - c) < Math.abs(one.c - c) ? other : one))

/** Given what others have removed from rows, and what is left there, tells in which records this device's user had written. */
function ownBeside(
  doc: Y.Doc,
  gone: ReadonlyMap<number, readonly Word[]>,
  leftIn: (r: number) => readonly Word[],
): Pair[] {
  const unconfirmed = unconfirmedOf(doc)
  const isOwn = (word: Birth) => word.client === doc.clientID || unconfirmed.has(word)
  return [...gone].flatMap(([r, words]) =>
    leftIn(r)
      .filter(isOwn)
      .map((word): Pair => [word, besideOf(word, words)]),
  )
}

/** To be called where others have changed cells: they may have emptied records in which this device's user had written. */
export function tellEmptied(sheet: Sheet, arrival: Arrival): void {
  const { id, cells } = sheet
  const { change } = arrival
  const { doc } = change
  const emptied = new Map<number, [c: number, Y.Item][]>()
  for (const k of changedIn(change, cells)) {
    const last = cells._map.get(k)!
    const before = last.deleted ? arrival.before(last) : null
    if (!before || !isFilled(arrival.content(before) ?? undefined)) continue
    const [r, c] = unkey(k)
    emptied.set(r, [...(emptied.get(r) ?? []), [c, before]])
    if (emptied.size > MOST_ROWS) return
  }
  if (!emptied.size) return
  const births = new Births(doc, id, change)
  const wordAt = (c: number, { lastId }: Y.Item): Word => {
    const { client, clock } = births.find(lastId)
    return { c, client, clock }
  }
  const gone = new Map([...emptied].map(([r, items]) => [r, items.map(item => wordAt(...item))]))
  const right = sheet.usedEnd().col // asked once: in the midst of a change that takes as long as the change is large
  const leftIn = (r: number) =>
    filledIn(sheet, { top: r, bottom: r, left: 0, right }).map(([, c]) =>
      wordAt(c, cells._map.get(key(r, c))!),
    )
  tellRecords(doc, ownBeside(doc, gone, leftIn))
}

/** The same where this device's copy of a sheet is merged with another one: `isGone` tells what that has dropped. */
export function ownInEmptied(
  doc: Y.Doc,
  cells: ReadonlyMap<CellKey, Cell>,
  isGone: (cell: Cell) => boolean,
): Pair[] {
  const [gone, left] = [new Map<number, Word[]>(), new Map<number, Word[]>()]
  const add = (rows: Map<number, Word[]>, k: CellKey, cell: Cell) => {
    if (!cell.record || !isFilled(cell.record)) return
    const [r, c] = unkey(k)
    const { client, clock } = cell.own ?? cell
    const words = rows.get(r)
    if (words) words.push({ c, client, clock })
    else rows.set(r, [{ c, client, clock }])
  }
  for (const [k, cell] of cells) {
    if (isGone(cell)) add(gone, k, cell)
    if (gone.size > MOST_ROWS) return []
  }
  for (const [k, cell] of gone.size ? cells : [])
    if (gone.has(unkey(k)[0]) && !isGone(cell)) add(left, k, cell)
  return ownBeside(doc, gone, r => left.get(r) ?? [])
}

/**
 * To be called before an entry is written in a row, with the record in which it was begun. Others may have removed words of that:
 * the answer is to be called once the entry stands.
 */
export function begunIn(
  book: Workbook,
  sheet: Sheet,
  { r, c }: CellPosition,
  record: readonly Word[],
): () => void {
  const names = new Set(record.length ? markRecord(book, sheet, r).map(nameOf) : [])
  const gone = record.filter(each => !names.has(nameOf(each)))
  return () => {
    const word = gone.length ? markRecord(book, sheet, r).find(cell => cell.c === c) : undefined
    if (word) tellRecords(book.ydoc, [[word, besideOf(word, gone)]])
  }
}

/** Tells whether a word was written in the record of others. */
export function toldRecordTest(doc: Y.Doc, sheet: Sheet): (word: Birth, record: readonly Birth[]) => boolean {
  const returned = new Returned(doc, sheet.id)
  const known = (birth: Birth) => nameOf(returned.known(birth, () => false))
  const told = new Map<string, Set<string>>()
  for (const [client, clock, besideClient, besideClock] of [...toldIn(doc).values()].flat()) {
    const word = known({ client, clock })
    told.set(word, (told.get(word) ?? new Set()).add(known({ client: besideClient, clock: besideClock })))
  }
  return (word, record) => {
    const beside = told.size ? told.get(known(word)) : undefined
    return !!beside && record.some(each => beside.has(known(each)))
  }
}

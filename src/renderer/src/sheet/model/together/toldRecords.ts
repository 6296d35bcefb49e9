// Told records: who writes in a record means that one. Where others empty it before they hear of his word, this stands there alone,
// as if somebody had begun another record, and theirs may come back. Only its writer knows better, so his device tells.

import type * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { key, unkey } from '../address'
import type { CellKey, CellPosition } from '../records'
import { filledIn } from '../regions'
import { changedIn } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, nameOf } from './births'
import { isListed, listFinder, NEAR } from './listRows'
import { MERGE } from './moves'
import { markRecord } from './recordMark'
import { Returned } from './returned'

/** How many of each window are remembered. */
export const MOST_TOLD = 50

type Told = [client: number, clock: number, besideClient: number, besideClock: number]

/** A word of this device, and one that stood in its record. */
export type Pair = readonly [word: Birth, beside: Birth]

/** By the client that told it. Earlier versions told only what a word was written over. */
const toldIn = (doc: Y.Doc): Y.Map<Told[]> => doc.getMap('typedOver')

export function tellRecords(doc: Y.Doc, pairs: readonly Pair[]): void {
  if (!pairs.length) return
  const told = pairs.map(([word, beside]): Told => [word.client, word.clock, beside.client, beside.clock])
  const own = String(doc.clientID)
  const known = toldIn(doc).get(own) ?? []
  doc.transact(() => toldIn(doc).set(own, [...known, ...told].slice(-MOST_TOLD)), MERGE)
}

/** To be called where others have changed cells: they may have emptied records in which this device's user had written. */
export function tellEmptied(sheet: Sheet, arrival: Arrival): void {
  const { id, cells } = sheet
  const { change } = arrival
  const { doc } = change
  const emptied = changedIn(change, cells).flatMap((k): [CellKey, Y.Item][] => {
    const last = cells._map.get(k)!
    const before = last.deleted ? arrival.before(last) : null
    return before ? [[k, before]] : []
  })
  if (!emptied.length) return
  const births = new Births(doc, id, change)
  const bornAt = ({ lastId }: Y.Item): Birth => {
    const { client, clock } = births.find(lastId)
    return { client, clock }
  }
  const unconfirmed = unconfirmedOf(doc)
  const right = sheet.usedEnd().col
  const listAt = listFinder(
    sheet,
    emptied.map(([k]) => k),
    NEAR,
  )
  const rows = new Map<number, [c: number, word: Birth][]>()
  const wordsIn = (r: number) => {
    const known = rows.get(r)
    if (known) return known
    const all = filledIn(sheet, { top: r, bottom: r, left: 0, right })
    const words = all.map(([, c]): [number, Birth] => [c, bornAt(cells._map.get(key(r, c))!)])
    const own = words.filter(([, word]) => word.client === doc.clientID || unconfirmed.has(word))
    rows.set(r, own)
    return own
  }
  const pairs: Pair[] = []
  for (const [k, before] of emptied) {
    if (pairs.length >= MOST_TOLD) break
    const own = wordsIn(unkey(k)[0])
    const list = own.length ? listAt(k) : null
    for (const [c, word] of own) if (isListed(list, c)) pairs.push([word, bornAt(before)])
  }
  tellRecords(doc, pairs)
}

/** An entry was written in a row of which others have removed words of the record in which it was begun. */
export function tellBegunIn(
  book: Workbook,
  sheet: Sheet,
  { r, c }: CellPosition,
  record: readonly Birth[],
): void {
  const now = record.length ? markRecord(book, sheet, r) : []
  const names = new Set(now.map(nameOf))
  const gone = record.filter(each => !names.has(nameOf(each)))
  const word = now.find(cell => cell.c === c)
  if (word)
    tellRecords(
      book.ydoc,
      gone.map(each => [word, each]),
    )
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

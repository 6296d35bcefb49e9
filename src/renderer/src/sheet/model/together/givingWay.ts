// Giving way: of two words that met in a cell, one stands. Whoever puts both together knows whose the other one was. His own user is
// told at once; of anybody else's word the document is told, and so its writer hears of it, whoever has coloured or moved it since.

import type * as Y from 'yjs'
import type { CellKey, CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, beforeCuts, nameOf } from './births'
import type { Overruled } from './contested'
import { followAll, MERGE, movesOf, nameOfMove } from './moves'
import { backToContents, hasReplaced, isOfDevice, isOwnContent } from './replaced'
import { Returned } from './returned'
import { recordsBefore } from './wholeRecords'

/** How many words are remembered of each window, and of how many windows. */
const MOST_TOLD = 20
const MOST_WINDOWS = 20

/** A value that gave way, with the writes from its cell back to the one that had given it that value. */
export interface GaveWay extends Overruled {
  writes: readonly Birth[]
}

interface Told extends Omit<Overruled, 'gone'> {
  writes: readonly Birth[]
  /** Its row or column went with it. */
  isGone?: true
  /** The last move of cells by then, by its name. */
  last: string | null
  time: number
}

/** By the client of the window that has put both together. */
const toldIn = (doc: Y.Doc): Y.Map<Told[]> => doc.getMap('gaveWay')

/** The words of which this window's user has been told. */
const known = new WeakMap<Y.Doc, Set<string>>()

const isKnown = (doc: Y.Doc, { writes }: Pick<GaveWay, 'writes'>): boolean =>
  !!known.get(doc)?.has(nameOf(writes.at(-1)!))

const noteKnown = (doc: Y.Doc, { writes }: Pick<GaveWay, 'writes'>): void =>
  void known.set(doc, (known.get(doc) ?? new Set()).add(nameOf(writes.at(-1)!)))

/** Tells the writers of all values that gave way. */
export function tellGivenWay(book: Workbook, all: readonly (Overruled | GaveWay)[]): void {
  const { ydoc } = book
  const own: Overruled[] = []
  const others: Told[] = []
  for (const each of all) {
    if (!('writes' in each)) own.push(each)
    else if (isOfDevice(ydoc, each.writes.at(-1)!)) {
      if (!isKnown(ydoc, each)) own.push(each)
      noteKnown(ydoc, each)
    } else {
      // A picture would lie in the document once more.
      const { sheetId, k, gone, writes } = each
      const { pic: _, ...record } = each.record
      const last = movesOf(ydoc, sheetId).at(-1)
      others.push({
        ...{ sheetId, k, record, last: last ? nameOfMove(last) : null, time: Date.now() },
        ...(gone && { isGone: true }),
        writes: writes.map(({ client, clock }) => ({ client, clock })),
      })
    }
  }
  if (others.length) ydoc.transact(() => remember(ydoc, others), MERGE)
  if (own.length) book.onOverruled?.(own)
}

function remember(doc: Y.Doc, others: readonly Told[]): void {
  const told = toldIn(doc)
  const own = String(doc.clientID)
  told.set(own, [...(told.get(own) ?? []), ...others].slice(-MOST_TOLD))
  const windows = [...told].sort(([, a], [, b]) => b.at(-1)!.time - a.at(-1)!.time)
  for (const [other] of windows.slice(MOST_WINDOWS)) told.delete(other)
}

/** To be called once all stands as it is to: others may tell of words of this device's user. */
export function hearGivenWay(book: Workbook, arrival: Arrival): void {
  const { ydoc } = book
  const heard: Told[] = []
  const lost = [...toldIn(ydoc)._map.values()].flatMap(last => {
    const news = arrival.content<Told[]>(arrival.newest(last)) ?? []
    return news.flatMap((each): GaveWay[] => {
      const sheet = book.sheet(each.sheetId)
      const word = each.writes.at(-1)!
      // Whoever has written over his word himself, or deleted it, lacks nothing.
      const isHis = !!sheet && isOfDevice(ydoc, word) && !hasReplaced(ydoc, word)
      if (!isHis || isKnown(ydoc, each) || stands(sheet, each)) return []
      heard.push(each)
      // Where he has only coloured it, his device knows whose word it was.
      return [{ ...placed(book, sheet, each, arrival), writes: backToContents(ydoc, word).writes }]
    })
  })
  if (lost.length) tellGivenWay(book, lost)
  for (const each of heard) noteKnown(ydoc, each)
}

/** Whether a word has come back, or was only on its way. */
function stands(sheet: Sheet, { k, record, writes }: Told): boolean {
  const { id, cells } = sheet
  const doc = cells.doc!
  const there = cells.get(k)
  if (there && !isOwnContent(record, there)) return true
  const [births, returned, former] = [new Births(doc, id), new Returned(doc, id), beforeCuts(doc, id)]
  const nameAs = (birth: Birth) => nameOf(returned.known(former(birth), () => false))
  const names = new Set(writes.map(nameAs))
  return [...cells._map.values()].some(
    ({ deleted, lastId }) => !deleted && names.has(nameAs(births.find(lastId))),
  )
}

/** Where it would stand by now, or what went with it. */
function placed(
  book: Workbook,
  sheet: Sheet,
  { sheetId, k, record, isGone, last, writes }: Told,
  arrival: Arrival,
): Overruled {
  if (!isGone) {
    const all = movesOf(sheet.cells.doc!, sheetId)
    const since = all.slice(all.findLastIndex(move => nameOfMove(move) === last) + 1)
    return { sheetId, k: followAll(since, k) ?? k, record }
  }
  const map = arrival.before(sheet.map._map.get('cells'))
  const cells = map ? cellsBefore(map, arrival) : []
  const births = new Births(sheet.cells.doc!, sheetId, arrival.change)
  const names = new Set(writes.map(nameOf))
  const at = cells.find(([, , id]) => names.has(nameOf(births.find(id))))
  const stood = cells.map(([from, each]): [CellKey, CellRecord] => [from, each])
  const moves = (at && arrival.movedOn(sheet)) ?? []
  const around = recordsBefore(book, sheet, arrival)
  return { sheetId, k, record, gone: { k: at?.[0] ?? k, cells: stood, moves, around } }
}

const cellsBefore = (map: Y.Item, arrival: Arrival): [CellKey, CellRecord, Y.ID][] =>
  [...(map.content as Y.ContentType).type._map].flatMap(([k, last]): [CellKey, CellRecord, Y.ID][] => {
    const item = arrival.before(last)
    const record = arrival.content(item)
    return item && record ? [[k, record, item.lastId]] : []
  })

// Giving way: of two words that met in a cell, one stands. Both writers are told of the one that gave way, and may have it. Whoever puts
// both together knows whose they were. His own user is told at once; anybody else hears of it through the document, whoever has
// coloured or moved these words since.

import type * as Y from 'yjs'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births, nameOf } from './births'
import { hasContent, type Overruled } from './contested'
import { hasReplacedWord } from './lineage'
import { followAll, MERGE, movesOf, nameOfMove, ownClock } from './moves'
import { backToWord, hasReplaced, isOfDevice, isOwnContent } from './replaced'
import { Returned, wordNames } from './returned'
import { recordsBefore } from './wholeRecords'

/** How many words are remembered of each window, of how many windows, and how many are told at once. */
const MOST_TOLD = 20
const MOST_AT_ONCE = 500
const MOST_WINDOWS = 20

/** A value that gave way, with the writes from its cell back to the one that had given it that value. */
export interface GaveWay extends Overruled {
  writes: readonly Birth[]
  /** One of both words had been deleted: it is that of whoever has brought it back. */
  isBack?: true
}

interface Told extends Omit<Overruled, 'gone' | 'isTheirs' | 'stands'> {
  writes: readonly Birth[]
  /** What stands in its place; earlier versions told only the writer of the other one. */
  over?: Word
  isBack?: true
  /** It was never written, as others had come before: the write that tells of it stands for it. */
  isEntry?: true
  /** Its row or column went with it. */
  isGone?: true
  /** The last move of cells by then, by its name. */
  last: string | null
  time: number
}

/** What stands in a cell, with the writes from there back to the one that had given it that. */
interface Word {
  record: CellRecord
  writes: readonly Birth[]
}

/** By the client of the window that has put both together. */
const toldIn = (doc: Y.Doc): Y.Map<Told[]> => doc.getMap('gaveWay')

/** The writes of all words of which this window's user has been told. */
const known = new WeakMap<Y.Doc, Set<string>>()

/** Whether he is told of a word for the first time. */
function isFirst(doc: Y.Doc, writes: readonly Birth[]): boolean {
  const names = known.get(doc) ?? new Set()
  const own = writes.map(nameOf)
  const isNew = !own.some(name => names.has(name))
  known.set(doc, names)
  for (const name of own) names.add(name)
  return isNew
}

/** Goes on to the write that gave a cell its word, whoever has coloured it, or brought it back unless that `isBack`. */
function wordBehind(doc: Y.Doc, sheetId: string, writes: readonly Birth[], isBack?: boolean): Birth[] {
  const all = [...writes.slice(0, -1), ...backToWord(doc, writes.at(-1)!)]
  const word = isBack ? all.at(-1)! : new Returned(doc, sheetId).word(all.at(-1)!)
  if (nameOf(word) !== nameOf(all.at(-1)!)) all.push(word)
  return all.map(({ client, clock }) => ({ client, clock }))
}

function wordIn({ ydoc }: Workbook, sheet: Sheet | null, k: CellKey, isBack?: boolean): Word | undefined {
  const record = sheet?.cells.get(k)
  if (!sheet || !record || !hasContent(record)) return undefined
  const birth = new Births(ydoc, sheet.id).find(sheet.cells._map.get(k)!.lastId)
  return { record, writes: wordBehind(ydoc, sheet.id, [birth], isBack) }
}

const isReplaced = (doc: Y.Doc, sheetId: string, writes: readonly Birth[], over: Word): boolean => {
  const [word, other] = [over.writes, writes].map(all => all.at(-1)!)
  return hasReplacedWord(doc, new Births(doc, sheetId), new Returned(doc, sheetId), word, other)
}

/** A picture would lie in the document once more. */
const withoutPicture = ({ pic: _, ...record }: CellRecord): CellRecord => record

/** Tells the writers of all values that gave way, and those of what stands in their place. */
export function tellGivenWay(book: Workbook, all: readonly (Overruled | GaveWay)[]): void {
  const { ydoc } = book
  const own: Overruled[] = []
  const others: Told[] = []
  const isHis = (word?: Pick<Word, 'writes'>) => !!word && isOfDevice(ydoc, word.writes.at(-1)!)
  for (const each of all) {
    const { sheetId, k, record, gone } = each
    const isWritten = 'writes' in each
    const isBack = isWritten && each.isBack
    const over = gone ? undefined : wordIn(book, book.sheet(sheetId), k, isBack)
    const writes = isWritten
      ? wordBehind(ydoc, sheetId, each.writes, isBack)
      : [{ client: ydoc.clientID, clock: ownClock(ydoc) }]
    // Whoever wrote over a word that he knew has lost none, nor has its writer.
    if (over && isWritten && !isBack && isReplaced(ydoc, sheetId, writes, over)) continue
    const isOwn = isHis({ writes })
    if ((isOwn || isHis(over)) && (!isWritten || isFirst(ydoc, writes)))
      own.push({ ...each, stands: over?.record, isTheirs: !isOwn })
    if (isOwn && (!over || isHis(over))) continue
    const last = movesOf(ydoc, sheetId).at(-1)
    others.push({
      ...{ sheetId, k, record: withoutPicture(record), writes },
      ...(over && { over: { ...over, record: withoutPicture(over.record) } }),
      ...(gone && { isGone: true }),
      ...(isBack && { isBack }),
      ...(!isWritten && { isEntry: true }),
      ...{ last: last ? nameOfMove(last) : null, time: Date.now() },
    })
  }
  if (others.length) ydoc.transact(() => remember(ydoc, others), MERGE)
  if (own.length) book.onOverruled?.(own)
}

function remember(doc: Y.Doc, others: readonly Told[]): void {
  const told = toldIn(doc)
  const own = String(doc.clientID)
  const all = [...(told.get(own) ?? []), ...others.slice(-MOST_AT_ONCE)]
  told.set(own, all.slice(-Math.max(MOST_TOLD, Math.min(others.length, MOST_AT_ONCE))))
  const windows = [...told].sort(([, a], [, b]) => b.at(-1)!.time - a.at(-1)!.time)
  for (const [other] of windows.slice(MOST_WINDOWS)) told.delete(other)
}

/** What this device has heard of words of which a later write was still on its way, such as another look: it may give way as well. */
const early = new WeakMap<Y.Doc, Told[]>()

/** To be called once all stands as it is to: others may tell of words of this device's user. */
export function hearGivenWay(book: Workbook, arrival: Arrival): void {
  const { ydoc } = book
  const own: Overruled[] = []
  const others: Told[] = []
  const isHis = (word?: Pick<Word, 'writes'>) => !!word && isOfDevice(ydoc, word.writes.at(-1)!)
  const finders = new Map<Sheet, ReturnType<typeof wordFinder>>()
  const placeOf = (sheet: Sheet, writes: readonly Birth[]) => {
    const find = finders.get(sheet) ?? wordFinder(sheet)
    finders.set(sheet, find)
    return find(writes)
  }
  const isUnconfirmed = ({ cells }: Sheet, k: CellKey) => unconfirmedOf(ydoc).has(cells._map.get(k)!.lastId)
  const all = [...(early.get(ydoc) ?? [])]
  for (const last of toldIn(ydoc)._map.values()) {
    const heard = arrival.content<Told[]>(arrival.before(last)) ?? []
    const news = arrival.content<Told[]>(arrival.newest(last)) ?? []
    all.push(...news.filter(told => !heard.some(each => sameValue(each, told))))
  }
  early.delete(ydoc)
  for (const told of all) {
    const sheet = book.sheet(told.sheetId)
    if (!sheet || !(isHis(told) || isHis(told.over))) continue
    // It has come back, or was only on its way.
    const there = sheet.cells.get(told.k)
    const place = there && !isOwnContent(told.record, there) ? told.k : placeOf(sheet, told.writes)
    if (place) {
      if (isUnconfirmed(sheet, place)) early.set(ydoc, [...(early.get(ydoc) ?? []), told])
      continue
    }
    // Where he has only coloured it, his device knows whose word it was.
    const known = <W extends Pick<Word, 'writes'>>(word: W): W =>
      isHis(word) ? { ...word, writes: wordBehind(ydoc, sheet.id, word.writes, told.isBack) } : word
    const next: Told = { ...known(told), ...(told.over && { over: known(told.over) }) }
    if (next.over && !told.isEntry && !told.isBack && isReplaced(ydoc, sheet.id, next.writes, next.over))
      continue
    const lost = placed(book, sheet, told, arrival)
    if (told.over) lost.k = placeOf(sheet, told.over.writes) ?? lost.k
    const now = wordIn(book, sheet, lost.k, told.isBack)
    // Whoever has written over his word himself, or deleted it, lacks nothing.
    const isLost = isHis(next) && !hasReplaced(ydoc, next.writes.at(-1)!)
    const isTheirs = !isHis(next) && isHis(next.over) && !!now && (isHis(now) || isSame(now, next.over))
    if ((isLost || isTheirs) && (told.isEntry || isFirst(ydoc, next.writes)))
      own.push({ ...lost, stands: now?.record, isTheirs })
    if (isHis(told) !== isHis(next) || isHis(told.over) !== isHis(next.over))
      others.push({ ...next, time: Date.now() })
  }
  if (others.length) ydoc.transact(() => remember(ydoc, others), MERGE)
  if (own.length) book.onOverruled?.(own)
}

const isSame = (now: Word, then?: Word): boolean =>
  !!then && !isOwnContent(then.record, withoutPicture(now.record))

/** Tells where a word stands that one of some writes had put somewhere, whoever has cut it or brought it back since. */
function wordFinder({ id, cells }: Sheet): (writes: readonly Birth[]) => CellKey | undefined {
  const doc = cells.doc!
  const [births, nameAs] = [new Births(doc, id), wordNames(doc, id)]
  const places = new Map<string, CellKey>()
  for (const [k, { deleted, lastId }] of cells._map)
    if (!deleted) places.set(nameAs(births.find(lastId)), k as CellKey)
  return writes => writes.map(write => places.get(nameAs(write))).find(k => k)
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

// What two have corrected in the same way in a text, without having heard of each other, stands once. The document tells which letters are the
// same, so that whoever takes the correction back does so for both.
import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { type Delivery, deletedThere, deliveryOf, unsentTest } from '../../../../common/sync'
import { doubled, isOfGap, type Written } from '../../lib/sameWords'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { claim, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { removeLetters } from './movedLetters'
import { CELL_END } from './runs'

type Letters = Step['deletions']
/** Two letters, and how many behind them are the same as well. */
type Pair = [client: number, clock: number, client: number, clock: number, length: number]

/** The pairs are its keys: whoever finds the same writes the same. */
const RECORDS = 'sameLetters'
const MOST_RECORDS = 400
/** The origin of what puts it right: no step of undo. */
const ONCE = 'sameWords'
const LINE_END = new RegExp(`[\n${CELL_END}]`)

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`

const recordsOf = (ydoc: Y.Doc) => ydoc.getMap<true>(RECORDS)

function tell(ydoc: Y.Doc, letters: readonly (readonly [Y.ID, Y.ID])[]): void {
  const records = recordsOf(ydoc)
  const pairs: Pair[] = []
  for (const [one, other] of letters) {
    const last = pairs.at(-1)
    const isNext =
      last?.[0] === one.client &&
      last[1] + last[4] === one.clock &&
      last[2] === other.client &&
      last[3] + last[4] === other.clock
    if (isNext) last[4]++
    else pairs.push([one.client, one.clock, other.client, other.clock, 1])
  }
  for (const pair of pairs) records.set(pair.join(' '), true)
  for (const old of [...records.keys()].slice(0, Math.max(0, records.size - MOST_RECORDS)))
    records.delete(old)
}

/** By each letter that two have corrected, or have written for it: all that are the same. */
function sameLetters(ydoc: Y.Doc): Map<string, readonly Y.ID[]> {
  const same = new Map<string, readonly Y.ID[]>()
  const of = (id: Y.ID) => same.get(nameOf(id)) ?? [id]
  for (const pair of recordsOf(ydoc).keys()) {
    const [client, clock, other, otherClock, length] = pair.split(' ').map(Number)
    for (let i = 0; i < length; i++) {
      const [one, two] = [Y.createID(client, clock + i), Y.createID(other, otherClock + i)]
      const all = Y.compareIDs(one, two) || of(one) === of(two) ? of(one) : [...of(one), ...of(two)]
      for (const id of all) same.set(nameOf(id), all)
    }
  }
  return same
}

function stands({ store }: Y.Doc, id: Y.ID): boolean {
  const item = id.clock < Y.getState(store, id.client) && Y.getItem(store, id)
  return item instanceof Y.Item && !item.deleted
}

/** Before a step is taken back: what others have written for its letters goes with them. */
export function joinSame(ydoc: Y.Doc, step: Step): void {
  const { insertions } = step
  const others: Y.ID[] = []
  for (const all of new Set(sameLetters(ydoc).values()))
    if (all.some(id => Y.isDeleted(insertions, id)))
      others.push(...all.filter(id => !Y.isDeleted(insertions, id) && stands(ydoc, id)))
  if (others.length)
    claim(
      step,
      others.map(id => ({ id, length: 1 })),
    )
}

/** What stays deleted, for somebody else has brought it back. */
export function broughtBack(ydoc: Y.Doc, { insertions, deletions }: Step): Letters {
  const back: Y.ID[] = []
  for (const all of new Set(sameLetters(ydoc).values()))
    if (all.some(id => stands(ydoc, id) && !Y.isDeleted(insertions, id)))
      back.push(...all.filter(id => Y.isDeleted(deletions, id)))
  return rangesOf(back.map(id => ({ id, length: 1 })))
}

/** When a step was taken back: others may have deleted the same letters, and are not to bring them back, too. */
export function tellBack(ydoc: Y.Doc, steps: readonly Step[]): void {
  const back: [Y.ID, Y.ID][] = []
  const same = sameLetters(ydoc)
  for (const all of new Set(same.values()))
    for (const id of all) {
      if (!steps.some(({ deletions }) => Y.isDeleted(deletions, id))) continue
      const item = Y.getItem(ydoc.store, id)
      const copy = item instanceof Y.Item && item.redone && shifted(item.redone, id.clock - item.id.clock)
      if (copy && !same.get(nameOf(copy))?.includes(id)) back.push([id, copy])
    }
  tell(ydoc, back)
}

interface Place {
  /** Letters that both have deleted. */
  gone: Y.ID[]
  isGap: boolean
  /** By each in turn; undefined for this device. */
  written: (Written & { by: number | undefined })[]
}

/** Between letters that stand for both. */
function placesIn(
  text: Y.Text,
  isGone: (id: Y.ID) => boolean,
  isOurs: (id: Y.ID) => boolean,
  isTheirs: (id: Y.ID) => boolean,
): Place[] {
  const begun = (): Place => ({ gone: [], isGap: true, written: [] })
  const places = [begun()]
  const looks = new Map<string, string>()
  for (let item = text._start; item; item = item.right) {
    const { content, deleted, length } = item
    if (content instanceof Y.ContentFormat && !deleted) {
      if (content.value === null) looks.delete(content.key)
      else looks.set(content.key, `${content.key} ${JSON.stringify(content.value)}`)
    }
    if (!item.countable && !(content instanceof Y.ContentDeleted)) continue
    for (let i = 0; i < length; i++) {
      const id = shifted(item.id, i)
      const sign = content instanceof Y.ContentString ? content.str[i] : ''
      const place = places.at(-1)!
      if (deleted) {
        if (!isGone(id)) continue
        place.gone.push(id)
        place.isGap &&= isOfGap(sign)
        continue
      }
      const isOwn = isOurs(id)
      if (!sign || LINE_END.test(sign) || !(isOwn || isTheirs(id))) {
        places.push(begun())
        continue
      }
      const by = isOwn ? undefined : id.client
      if (!place.written.length || place.written.at(-1)!.by !== by)
        place.written.push({ by, text: '', letters: [], looks: new Set() })
      const last = place.written.at(-1)!
      last.text += sign
      last.letters.push(id)
      for (const look of looks.values()) last.looks.add(look)
    }
  }
  return places
}

interface Note {
  gone: [client: number, clock: number, length: number][]
}

const isNote = (note: unknown): note is Note => isRecord(note) && Array.isArray(note.gone)

/** Answers the pairs of letters that are the same, of which the second goes. */
function doubledAt({ gone, isGap, written }: Place): [Y.ID, Y.ID][] {
  const at = written.findIndex(({ by }) => by === undefined)
  if (!gone.length || at < 0) return []
  const pairs: [Y.ID, Y.ID][] = []
  for (const [i, other] of written.entries()) {
    if (other.by === undefined) continue
    const both = i < at ? [other, written[at]] : [written[at], other]
    const letters = doubled(both, isGap)
    const stays = letters[0] === both[0].letters[0] ? both[1] : both[0]
    pairs.push(...letters.map((id, n): [Y.ID, Y.ID] => [stays.letters[n], id]))
    if (letters[0] === written[at].letters[0]) break
  }
  return pairs
}

/** What was done here without connection: others may have done the same, and come back later. */
interface Apart {
  notes: readonly Note[]
  deleted: Letters
  isWritten: (id: Y.ID) => boolean
  /** Tell what others have deleted meanwhile. The server tells of each letter once. */
  others: ((id: Y.ID) => boolean)[]
}

const apart = new WeakMap<Y.Doc, Apart>()

function begin(doc: Y.Doc, delivery: Delivery, isOld: (id: Y.ID) => boolean): void {
  const notes = unconfirmedOf(doc).notes.filter(isNote)
  const ranges = notes.flatMap(({ gone }) => gone)
  const isUnsent = unsentTest(delivery)
  apart.set(doc, {
    notes,
    deleted: rangesOf(ranges.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length }))),
    isWritten: id => !isCommon(id.client) && isUnsent(id) && isOld(id),
    others: [],
  })
}

function keepOnce({ doc, beforeState, changed }: Y.Transaction, delivery: Delivery): void {
  const isOld = ({ client, clock }: Y.ID) => clock < (beforeState.get(client) ?? 0)
  if (delivery.stateVector) begin(doc, delivery, isOld)
  const own = apart.get(doc)
  if (!own) return
  if (!unconfirmedOf(doc).notes.includes(own.notes.at(-1))) {
    apart.delete(doc)
    return
  }
  own.others.push(deletedThere(delivery))
  const isTheirs = (id: Y.ID) => !isCommon(id.client) && !isOld(id)
  const isGone = (id: Y.ID) => Y.isDeleted(own.deleted, id) && own.others.some(isDeleted => isDeleted(id))
  for (const type of changed.keys()) {
    const text = type as unknown
    if (!(text instanceof Y.Text)) continue
    const going: Y.ID[] = []
    const same: [Y.ID, Y.ID][] = []
    for (const place of placesIn(text, isGone, own.isWritten, isTheirs)) {
      const pairs = doubledAt(place)
      if (!pairs.length) continue
      going.push(...pairs.map(([, id]) => id))
      same.push(...place.gone.map((id): [Y.ID, Y.ID] => [id, id]), ...pairs)
    }
    if (!going.length) continue
    doc.transact(() => {
      removeLetters(text, going)
      tell(doc, same)
    }, ONCE)
  }
}

/** Answers the function that stops it. */
export function keepSameWordsOnce({ doc }: UndoManager): () => void {
  const look = (change: Y.Transaction) => {
    const delivery = deliveryOf(change)
    if (delivery) keepOnce(change, delivery)
    if (!change.local) return
    const gone: Note['gone'] = []
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      if (item instanceof Y.Item && item.parent instanceof Y.Text)
        gone.push([item.id.client, item.id.clock, item.length])
    })
    if (gone.length) unconfirmedOf(doc).add([{ gone } satisfies Note])
  }
  doc.on('afterTransaction', look)
  return () => doc.off('afterTransaction', look)
}

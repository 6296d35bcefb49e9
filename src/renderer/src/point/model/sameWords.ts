// What two have corrected in the same way in a text, without having heard of each other, stands once. Whoever takes it back does so for both.
import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import { type Delivery, deletedThere, deliveryOf, unsentTest } from '../../../../common/sync'
import { doubled, isOfGap, type Written } from '../../lib/sameWords'
import { unconfirmedOf } from '../../lib/unconfirmed'
import { rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { isCommon } from '../../lib/yjs'
import { removeLetters } from './movedLetters'
import { CELL_END } from './runs'
import { leaveOne, ONCE, tellSame } from './sameLetters'

type Letters = Step['deletions']

const LINE_END = new RegExp(`[\n${CELL_END}]`)

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)

/** Of a stretch in which two have worked while they were apart. */
interface Letter {
  id: Y.ID
  /** Empty where nothing is kept of it. */
  sign: string
  /** Who has written it meanwhile, if anybody: this device or another client. All others are gone by now. */
  by?: 'here' | number
  looks: readonly string[]
  isGoneHere: boolean
  isGoneThere: boolean
}

type About = Pick<Letter, 'by' | 'isGoneHere' | 'isGoneThere'>

/** What stands or stood between letters that both have left alone. */
function stretchesIn(text: Y.Text, about: (id: Y.ID, isDeleted: boolean) => About): Letter[][] {
  const stretches: Letter[][] = [[]]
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
      const letter = { id, sign, looks: [...looks.values()], ...about(id, deleted) }
      const isWritten = letter.by !== undefined && sign && !LINE_END.test(sign)
      if (deleted ? letter.isGoneHere || letter.isGoneThere : isWritten) stretches.at(-1)!.push(letter)
      else if (!deleted) stretches.push([])
    }
  }
  return stretches.filter(({ length }) => length)
}

/** What becomes of a stretch that both have made the same. */
interface Agreement {
  going: Y.ID[]
  /** Letters that one has left standing, and the other has written anew. */
  returning: Y.ID[]
  same: [Y.ID, Y.ID][]
}

/** Both have taken the same letters away, and each has written his own in their place. */
function doubledIn(letters: readonly Letter[]): Agreement | null {
  const gone = letters.filter(({ isGoneHere, isGoneThere }) => isGoneHere && isGoneThere)
  const written: (Written & Pick<Letter, 'by'>)[] = []
  for (const { id, sign, by, looks } of letters) {
    if (by === undefined) continue
    if (written.at(-1)?.by !== by) written.push({ by, text: '', letters: [], looks: new Set() })
    const last = written.at(-1)!
    last.text += sign
    last.letters.push(id)
    for (const look of looks) last.looks.add(look)
  }
  const at = written.findIndex(({ by }) => by === 'here')
  if (!gone.length || at < 0) return null
  const isGap = gone.every(({ sign }) => isOfGap(sign))
  const pairs: [Y.ID, Y.ID][] = []
  for (const [i, other] of written.entries()) {
    if (other.by === 'here') continue
    const both = i < at ? [other, written[at]] : [written[at], other]
    const going = doubled(both, isGap)
    const stays = going[0] === both[0].letters[0] ? both[1] : both[0]
    pairs.push(...going.map((id, n): [Y.ID, Y.ID] => [stays.letters[n], id]))
    if (going[0] === written[at].letters[0]) break
  }
  if (!pairs.length) return null
  const same = [...gone.map(({ id }): [Y.ID, Y.ID] => [id, id]), ...pairs]
  return { going: pairs.map(([, id]) => id), returning: [], same }
}

/** One has written a word anew, and the other only some letters of it: what he has left standing comes back. */
function rewrittenIn(letters: readonly Letter[]): Agreement | null {
  const isOurs = ({ by, isGoneHere }: Letter) => (by === undefined ? !isGoneHere : by === 'here')
  const isTheirs = ({ by, isGoneThere }: Letter) => (by === undefined ? !isGoneThere : by !== 'here')
  const [ours, theirs] = [letters.filter(isOurs), letters.filter(isTheirs)]
  const textOf = (version: readonly Letter[]) => version.map(({ sign }) => sign).join('')
  const written = letters.filter(({ by }) => by !== undefined)
  const gone = letters.filter(({ by }) => by === undefined)
  const writers = new Set(written.map(({ by }) => by === 'here'))
  const looks = new Set(written.map(each => each.looks.join()))
  if (!gone.length || writers.size !== 2 || looks.size > 1) return null
  if (ours.length !== theirs.length || textOf(ours) !== textOf(theirs)) return null
  if ([...ours, ...theirs].some(({ sign }) => !sign) || gone.every(({ sign }) => isOfGap(sign))) return null
  // Of each letter, the first that stands or stood behind the one before it.
  const placeOf = new Map(letters.map((letter, place) => [letter, place]))
  const kept = new Set<Letter>()
  let last = -1
  for (const [i, one] of ours.entries()) {
    const places = [one, theirs[i]].map(letter => placeOf.get(letter)!).filter(place => place > last)
    if (!places.length || (one.by === undefined && theirs[i].by === undefined)) return null
    last = Math.min(...places)
    kept.add(letters[last])
  }
  return {
    going: written.filter(letter => !kept.has(letter)).map(({ id }) => id),
    returning: [...kept].filter(({ by }) => by === undefined).map(({ id }) => id),
    same: [
      ...gone.map(({ id }): [Y.ID, Y.ID] => [id, id]),
      ...ours.map(({ id }, i): [Y.ID, Y.ID] => [id, theirs[i].id]),
    ],
  }
}

interface Note {
  gone: [client: number, clock: number, length: number][]
}

const isNote = (note: unknown): note is Note => isRecord(note) && Array.isArray(note.gone)

/** What was done here without connection: others may have done the same, and come back later. */
interface Apart {
  notes: readonly Note[]
  deleted: Letters
  isWritten: (id: Y.ID) => boolean
  /** What others have deleted meanwhile. The server tells of each letter once. */
  others: { isDeleted: (id: Y.ID) => boolean; news: Letters }[]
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

function keepOnce(undo: UndoManager, change: Y.Transaction, delivery: Delivery): void {
  const { doc, beforeState, changed, deleteSet } = change
  const isOld = ({ client, clock }: Y.ID) => clock < (beforeState.get(client) ?? 0)
  const isJoining = !!delivery.stateVector
  if (isJoining) begin(doc, delivery, isOld)
  const own = apart.get(doc)
  if (!own) return
  if (!unconfirmedOf(doc).notes.includes(own.notes.at(-1))) {
    apart.delete(doc)
    return
  }
  own.others.push({ isDeleted: deletedThere(delivery), news: Y.mergeDeleteSets([deleteSet]) })
  const about = (id: Y.ID, isDeleted: boolean): About => {
    const by = own.isWritten(id) ? 'here' : isCommon(id.client) || isOld(id) ? undefined : id.client
    if (!isDeleted || by !== undefined)
      return { by: isDeleted ? undefined : by, isGoneHere: false, isGoneThere: false }
    const isGoneHere = Y.isDeleted(own.deleted, id)
    const isGoneThere = own.others.some(({ isDeleted, news }) =>
      isGoneHere ? isDeleted(id) : Y.isDeleted(news, id),
    )
    return { isGoneHere, isGoneThere }
  }
  for (const type of changed.keys()) {
    const text = type as unknown
    if (!(text instanceof Y.Text)) continue
    const agreed = stretchesIn(text, about).flatMap(
      letters => doubledIn(letters) ?? rewrittenIn(letters) ?? [],
    )
    if (!agreed.length) continue
    doc.transact(() => {
      const returning = agreed.flatMap(each => each.returning)
      const back = returning.length ? undo.bringBack(rangesOf(returning.map(id => ({ id, length: 1 })))) : []
      removeLetters(
        text,
        agreed.flatMap(({ going }) => going),
      )
      tellSame(doc, [...agreed.flatMap(({ same }) => same), ...back])
    }, ONCE)
  }
}

/** Answers the function that stops it. */
export function keepSameWordsOnce(undo: UndoManager): () => void {
  const { doc } = undo
  const look = (change: Y.Transaction) => {
    const delivery = deliveryOf(change)
    if (delivery) {
      leaveOne(change)
      keepOnce(undo, change, delivery)
    }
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

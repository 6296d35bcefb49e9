// What two have corrected in the same way, without having heard of each other, stands once. It belongs to the steps of undo of both, and
// whoever takes it back does so for both.
import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync'
import { doubled, isOfGap, type Written } from '../../../lib/sameWords'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { keyOf, type Lineage, lineageOf, logRemade } from '../../undo/copies'
import { asStretches, lettersIn } from '../../undo/told'
import { tellAtOne, unwantedBy, Wishes, wishesOf } from '../../undo/wishes'
import { followInHistory } from './history'

/** Where words stood that both have taken away. */
interface Place {
  gone: Y.ID[]
  /** Whether only a gap to be filled stood there. */
  isGap: boolean
  /** The letter before them; none at the start of a line. */
  behind?: Y.ID
  start: Y.Item
}

type Side = 'ours' | 'theirs'

export interface Corrections {
  places: readonly Place[]
  /** Who has written a letter that the other side had not heard of. */
  sideOf: (root: Y.ID) => Side | undefined
  writers: ReadonlySet<number>
  /** Whoever is only beginning to write over words has more to come. */
  least: number
}

function hasWishes(ydoc: Y.Doc, isAsked: (id: Y.ID) => boolean): boolean {
  for (let item = wishesOf(ydoc)._start; item; item = item.right)
    if (!item.deleted && isAsked(item.lastId)) return true
  return false
}

/** Letters of long ago are no longer known: those were words. */
function stoodInGap({ store }: Y.Doc, letter: Y.ID): boolean {
  const { content, id }: Y.Item = Y.getItem(store, letter)
  return content instanceof Y.ContentString && isOfGap(content.str[letter.clock - id.clock])
}

/** Gives the place of a letter that is gone. */
function placeFinder({ store }: Y.Doc, lineage: Lineage, sideOf: Corrections['sideOf']) {
  const known = new Map<string, Place>()
  /** Whether it was there before, and still is: its line may have been written anew. */
  const stands = (id: Y.ID) => {
    const heir = sideOf(lineage.rootOf(id)) ? undefined : lineage.heirOf(id)
    return !!heir && (Y.compareIDs(heir, id) || !!sideOf(heir))
  }
  return (letter: Y.ID): Place | null => {
    const start: Y.Item | Y.GC = Y.getItem(store, letter)
    if (!(start instanceof Y.Item)) return null
    const passed = [keyOf(letter)]
    const read = (): Place => {
      let first = start
      for (let item: Y.Item | null = start; item; item = item.left) {
        first = item
        const { client, clock } = item.id
        for (let at = item === start ? letter.clock : item.lastId.clock; at >= clock; at--) {
          const id = Y.createID(client, at)
          const place = known.get(keyOf(id))
          if (place) return place
          passed.push(keyOf(id))
          if (item.countable && stands(id)) return { gone: [], isGap: true, behind: id, start }
        }
      }
      passed.push(keyOf(first.id))
      return { gone: [], isGap: true, start }
    }
    const place = read()
    for (const each of passed) known.set(each, place)
    return place
  }
}

/**
 * What a delivery and this device have both corrected. Only one device puts that right: the one that was without connection, or else that of
 * the later writer. Ask in `afterTransaction`.
 */
export function correctedTwice(change: Y.Transaction): Corrections | null {
  const { doc, beforeState } = change
  const delivery = deliveryOf(change)
  const gone = delivery ? unwantedBy(change) : []
  if (!delivery || !gone.length) return null
  const isJoining = !!delivery.stateVector
  const unconfirmed = unconfirmedOf(doc)
  const isOurs = isJoining
    ? unsentTest(delivery)
    : (id: Y.ID) => id.client === doc.clientID && unconfirmed.has(id)
  const isTheirs = ({ client, clock }: Y.ID) =>
    clock >= (beforeState.get(client) ?? 0) && (isJoining || client < doc.clientID)
  if (!hasWishes(doc, isOurs)) return null
  const sideOf = (id: Y.ID) => (isOurs(id) ? 'ours' : isTheirs(id) ? 'theirs' : undefined)
  const lineage = lineageOf(doc)
  const wishes = new Wishes(doc, lineage)
  const placeOf = placeFinder(doc, lineage, sideOf)
  const places = new Set<Place>()
  const writers = new Set<number>()
  for (const letter of lettersIn(gone)) {
    const open = wishes.against(letter).filter(({ kind }) => kind === 'gone')
    if (!['ours', 'theirs'].every(side => open.some(({ id }) => sideOf(id) === side))) continue
    const place = placeOf(letter)
    if (!place) continue
    place.gone.push(letter)
    place.isGap &&= stoodInGap(doc, letter)
    places.add(place)
    for (const { id } of open) writers.add(id.client)
  }
  return places.size ? { places: [...places], sideOf, writers, least: isJoining ? 1 : 2 } : null
}

interface SideWritten extends Written {
  side: Side
}

/** What stands at a place by now, up to the first letter that was there before. */
function writtenAt(
  { behind, start }: Place,
  lineage: Lineage,
  { store }: Y.Doc,
  sideOf: Corrections['sideOf'],
) {
  const written: SideWritten[] = []
  const heir = behind && lineage.heirOf(behind)
  if (behind && !heir) return written
  const { parent } = heir ? (Y.getItem(store, heir) as Y.Item) : start
  const looks = new Map<string, string>()
  let isThere = !heir
  for (let item = (parent as Y.AbstractType<unknown>)._start; item; item = item.right) {
    const { content, deleted, id, length } = item
    if (deleted) continue
    if (content instanceof Y.ContentFormat) {
      if (content.value === null) looks.delete(content.key)
      else looks.set(content.key, `${content.key} ${JSON.stringify(content.value)}`)
      continue
    }
    let at = 0
    if (heir && !isThere) {
      at = heir.client === id.client ? heir.clock - id.clock + 1 : 0
      isThere = at > 0 && at <= length
    }
    for (; isThere && at < length; at++) {
      const letter = Y.createID(id.client, id.clock + at)
      const side = content instanceof Y.ContentString ? sideOf(lineage.rootOf(letter)) : undefined
      if (!side) return written
      if (written.at(-1)?.side !== side) written.push({ side, text: '', letters: [], looks: new Set() })
      const last = written.at(-1)!
      last.text += (content as Y.ContentString).str[at]
      last.letters.push(letter)
      for (const look of looks.values()) last.looks.add(look)
    }
  }
  return written
}

/** To be called when all else is put right. Answers the letters that have to go. */
export function keepOnce(
  { places, sideOf, writers, least }: Corrections,
  ydoc: Y.Doc,
  manager: Y.UndoManager | undefined,
): Y.ID[] {
  const lineage = lineageOf(ydoc)
  const going: Y.ID[] = []
  const corrected: Y.ID[] = []
  const same: Record<Side, Y.ID>[] = []
  for (const place of places) {
    const written = writtenAt(place, lineage, ydoc, sideOf)
    const [first, second] = written
    const gone = doubled(written, place.isGap, least)
    if (!gone.length) continue
    going.push(...gone)
    corrected.push(...place.gone)
    for (let i = 0; i < gone.length; i++)
      same.push({ [first.side]: first.letters[i], [second.side]: second.letters[i] } as Record<Side, Y.ID>)
  }
  if (!going.length) return going
  const roots = same.map(({ ours, theirs }) => ({
    ours: lineage.rootOf(ours),
    theirs: lineage.rootOf(theirs),
  }))
  // Without a connection, the program may have been started several times.
  for (const client of new Set(roots.map(({ ours }) => ours.client)))
    logRemade(
      ydoc,
      roots.flatMap(({ ours, theirs }): [Y.ID, Y.ID][] => (ours.client === client ? [[theirs, ours]] : [])),
    )
  followInHistory(
    manager,
    [...same, ...roots].map(({ ours, theirs }) => [ours, theirs]),
  )
  tellAtOne(ydoc, writers, asStretches(corrected))
  return going
}

// What is struck out while changes are tracked stays where it was. Who strikes letters tells which ones he had seen, and where he moves
// lines also which letter of the new lines is which of the old ones: so others can do there what they did in the old ones.
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../lib/undo'
import { addEntry, holderOf, keyOf, type Lineage } from './copies'
import { Index } from './stretches'

/** Stretches of letters, the latest last: client, clock and length of each, and the clock of their copies by the same client. */
const LOG = 'struck'
const STRETCH = 4
const NO_COPY = -1
const MOST_NUMBERS = 60_000

interface Stretch {
  id: Y.ID
  length: number
  copy: Y.ID | null
}

/** To be asked before anything arrives, like the log of copies. */
export const struckLog = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

/** Takes struck letters, each with its copy where it was moved. */
export function tellStruck(ydoc: Y.Doc, letters: Iterable<readonly [Y.ID, Y.ID | null]>): void {
  const entry: number[] = []
  for (const [{ client, clock }, copy] of letters) {
    const [lastClient, start, length, to] = entry.slice(-STRETCH)
    const isNext = client === lastClient && clock === start + length
    const isSameWay = copy ? to !== NO_COPY && copy.clock === to + length : to === NO_COPY
    if (isNext && isSameWay) entry[entry.length - 2]++
    else entry.push(client, clock, 1, copy?.clock ?? NO_COPY)
  }
  if (entry.length) addEntry(struckLog(ydoc), entry, MOST_NUMBERS)
}

/** Those of which `isAsked` is true for the entry that tells of them. */
function* stretchesIn(ydoc: Y.Doc, isAsked: (entry: Y.ID) => boolean): Generator<Stretch> {
  for (let item = struckLog(ydoc)._start; item; item = item.right) {
    const { client, clock } = item.id
    if (item.deleted || !isAsked(item.lastId)) continue
    for (const [i, entry] of item.content.getContent().entries()) {
      if (!Array.isArray(entry) || !entry.every(Number.isSafeInteger)) continue
      if (!isAsked(Y.createID(client, clock + i))) continue
      for (let at = 0; at + STRETCH <= entry.length; at += STRETCH) {
        const [writer, start, length, to] = entry.slice(at, at + STRETCH)
        yield { id: Y.createID(writer, start), length, copy: to < 0 ? null : Y.createID(client, to) }
      }
    }
  }
}

/** Tells of a letter whether anybody has struck it out, and so had seen it. */
export function struckTest(ydoc: Y.Doc): (id: Y.ID) => boolean {
  const all = rangesOf([...stretchesIn(ydoc, () => true)])
  return id => Y.isDeleted(all, id)
}

/** What was struck out, with its copy where it was moved. */
export function struckIn(ydoc: Y.Doc, isAsked: (entry: Y.ID) => boolean): [Y.ID, Y.ID | null][] {
  const found: [Y.ID, Y.ID | null][] = []
  for (const { id, length, copy } of stretchesIn(ydoc, isAsked))
    for (let i = 0; i < length; i++)
      found.push([Y.createID(id.client, id.clock + i), copy && Y.createID(copy.client, copy.clock + i)])
  return found
}

/** Whether any of these letters is in a line that was moved, or in its copy, or has become one of theirs. */
export function touchesMoved(ydoc: Y.Doc, lineage: Lineage, letters: Iterable<Y.ID>): boolean {
  const moved = [...stretchesIn(ydoc, () => true)].flatMap(({ id, length, copy }) =>
    copy ? [id, copy].map(half => ({ id: half, length })) : [],
  )
  if (!moved.length) return false
  const ranges = rangesOf(moved)
  for (const letter of letters)
    for (const id of lineage.familyOf(lineage.rootOf(letter))) if (Y.isDeleted(ranges, id)) return true
  return false
}

/** Tells of a letter or line that was moved, or came so, whether another half of it stands: several people may have moved it at once. */
export function otherHalfTest(ydoc: Y.Doc, lineage: Lineage): (id: Y.ID) => boolean {
  const halves = new Map<string, Y.ID[]>()
  const add = (id: Y.ID, half: Y.ID) => void halves.set(keyOf(id), [...(halves.get(keyOf(id)) ?? []), half])
  for (const [old, copy] of struckIn(ydoc, () => true))
    if (copy) {
      add(old, copy)
      add(copy, old)
    }
  const halvesOf = (id: Y.ID) => halves.get(keyOf(id)) ?? []
  return letter => {
    for (let id: Y.ID | undefined = letter; id; id = lineage.sourceOf(id)) {
      const others = halvesOf(id).flatMap(half => [half, ...halvesOf(half)])
      if (others.some(other => !Y.compareIDs(other, id!) && lineage.heirOf(other))) return true
    }
    return false
  }
}

/** Tells of a letter that was written where something was moved which old one it is. */
export function movedFrom(ydoc: Y.Doc): (copy: Y.ID) => Y.ID | undefined {
  const moved = [...stretchesIn(ydoc, () => true)].flatMap(({ copy, ...old }) =>
    copy ? [{ ...old, copy }] : [],
  )
  const index = new Index(moved, ({ copy }) => copy)
  return copy => {
    const [found] = index.at(copy)
    return found && Y.createID(found.span.id.client, found.span.id.clock + found.offset)
  }
}

/** Tells of a letter of a new line whether the old one is gone as well: whoever had deleted that did so to the copy when he heard of it. */
export function bothGoneTest(ydoc: Y.Doc, lineage: Lineage): (copy: Y.ID) => boolean {
  let oldOf: ReturnType<typeof movedFrom> | undefined
  return copy => {
    oldOf ??= movedFrom(ydoc)
    for (let id: Y.ID | undefined = copy; id; id = lineage.sourceOf(id)) {
      const old = oldOf(id)
      if (old) return !lineage.heirOf(old)
    }
    return false
  }
}

/** The moved letters that a step has deleted in new lines which are gone since, each with the old one and its line. */
function* deletedInGone(ydoc: Y.Doc, deletions: Step['deletions'], lineage: Lineage) {
  for (const [old, first] of struckIn(ydoc, () => true)) {
    // Whoever takes a move back and does it again writes the copies anew.
    const copy = first && [...lineage.familyOf(first)].find(each => Y.isDeleted(deletions, each))
    if (!copy) continue
    const item: Y.Item | Y.GC = Y.getItem(ydoc.store, copy)
    const text = item instanceof Y.Item ? holderOf(item) : null
    const line = text && holderOf(text)
    // Whoever has taken the move back may have done it again.
    if (!text || (text.deleted && !(line && lineage.heirOf(line.id)))) yield { old, copy, text, line }
  }
}

const lettersIn = (ids: readonly Y.ID[]) => rangesOf(ids.map(id => ({ id, length: 1 })))

/** Letters that a step had deleted in lines that were moved, where these have gone since: there are only the old ones then. */
export function goneWithMove({ deletions }: Step, ydoc: Y.Doc, lineage: Lineage): Step['deletions'] {
  const gone: Y.ID[] = []
  for (const { old, copy, text } of deletedInGone(ydoc, deletions, lineage)) {
    // What the step had taken away with its line comes back with that.
    const stands = !Y.getItem(ydoc.store, old).deleted && !!text && !Y.isDeleted(deletions, text.id)
    if (Y.isDeleted(deletions, old) || stands) gone.push(copy)
  }
  return lettersIn(gone)
}

/** Those of them that come back with their lines, once the move is done again. */
export function waitingForMove(
  ydoc: Y.Doc,
  deletions: Step['deletions'],
  lineage: Lineage,
): Step['deletions'] {
  const waiting: Y.ID[] = []
  for (const { copy, line } of deletedInGone(ydoc, deletions, lineage))
    if (line && !Y.isDeleted(deletions, line.id)) waiting.push(copy)
  return lettersIn(waiting)
}

// Letters that are the same, though several have written them, or have brought them back: two who had corrected a word alike, or deleted it.
// The document tells of them. So whoever takes his step back does so for both, and nobody brings them back a second time.
import * as Y from 'yjs'
import { claim, isOthersStep, rangesOf, type Step } from '../../lib/undo'
import { removeLetters, standing } from './movedLetters'

type Letters = Step['deletions']
/** Two letters, and how many behind them are the same as well. */
type Pair = [client: number, clock: number, client: number, clock: number, length: number]

/** The pairs are its keys: whoever finds the same writes the same. */
const RECORDS = 'sameLetters'
const MOST_RECORDS = 400
/** The origin of what puts it right: no step of undo. */
export const ONCE = 'sameLetters'

const shifted = ({ client, clock }: Y.ID, by: number) => Y.createID(client, clock + by)
const nameOf = ({ client, clock }: Y.ID) => `${client} ${clock}`

const recordsOf = (ydoc: Y.Doc) => ydoc.getMap<true>(RECORDS)

export function tellSame(ydoc: Y.Doc, letters: readonly (readonly [Y.ID, Y.ID])[]): void {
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

/**
 * Before a step is taken back: what others have written for its letters goes with them. A letter that the step has only written anew
 * stays where others have left it.
 */
export function joinSame(ydoc: Y.Doc, step: Step): void {
  const { insertions, deletions } = step
  const others: Y.ID[] = []
  for (const all of new Set(sameLetters(ydoc).values())) {
    const isIn = (letters: Letters) => all.some(id => Y.isDeleted(letters, id))
    if (!isIn(insertions) || isIn(deletions)) continue
    others.push(...all.filter(id => !Y.isDeleted(insertions, id) && stands(ydoc, id)))
  }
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

function* lettersIn({ store }: Y.Doc, { clients }: Letters): Generator<Y.ID> {
  for (const [client, ranges] of clients)
    for (const { clock, len } of ranges)
      for (let i = 0; i < len; i++) {
        const id = Y.createID(client, clock + i)
        const item = Y.getItem(store, id)
        if (item instanceof Y.Item && item.content instanceof Y.ContentString) yield id
      }
}

/**
 * When a step was taken back: others may have deleted the same letters, and are not to bring them back, too. What somebody else has
 * taken away, each of them is offered.
 */
export function tellBack(ydoc: Y.Doc, steps: readonly Step[]): void {
  const back: [Y.ID, Y.ID][] = []
  const same = sameLetters(ydoc)
  const tell = (id: Y.ID) => {
    const item = Y.getItem(ydoc.store, id)
    const copy = item instanceof Y.Item && item.redone && shifted(item.redone, id.clock - item.id.clock)
    if (copy && !same.get(nameOf(copy))?.includes(id)) back.push([id, copy])
  }
  for (const all of new Set(same.values()))
    for (const id of all) if (steps.some(({ deletions }) => Y.isDeleted(deletions, id))) tell(id)
  for (const { deletions } of steps.filter(isOthersStep))
    for (const id of lettersIn(ydoc, deletions)) if (!same.has(nameOf(id))) tell(id)
  tellSame(ydoc, back)
}

/** Two may have brought the same letter back at once: the first one stays. */
export function leaveOne({ doc, changed }: Y.Transaction): void {
  if (!changed.has(recordsOf(doc) as Y.AbstractType<any>)) return
  const same = sameLetters(doc)
  const texts = new Set<Y.Text>()
  for (const all of new Set(same.values())) {
    const [first, second] = all.filter(id => stands(doc, id))
    const text = second && (Y.getItem(doc.store, first) as Y.Item).parent
    if (text instanceof Y.Text) texts.add(text)
  }
  for (const text of texts) {
    const met = new Set<readonly Y.ID[]>()
    const isDouble = (id: Y.ID) => {
      const all = same.get(nameOf(id))
      const isMet = !!all && met.has(all)
      if (all) met.add(all)
      return isMet
    }
    doc.transact(() => removeLetters(text, standing(text).filter(isDouble)), ONCE)
  }
}

// Lists in which each device tells what its user wants of letters, such as decisions on tracked changes (`decisions.ts`) and wishes that
// letters shall be gone (`wishes.ts`). Whoever takes one back names it: no clocks are compared.
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../lib/undo'
import { addEntry, type Lineage } from './copies'
import type { IdRange } from './looks'

export type Ranges = Step['deletions']

/** An entry is its kind, a length and so many numbers, and then stretches of letters: client, clock and length. */
export interface Entry<Kind> {
  id: Y.ID
  kind: Kind
  first: readonly number[]
  letters: readonly number[]
}

/** Those that a change has brought, or all. */
export function* entriesIn<Kind extends string>(
  log: Y.Array<number[]>,
  kinds: readonly Kind[],
  since: Y.Transaction['beforeState'] = new Map(),
): Generator<Entry<Kind>> {
  for (let item = log._start; item; item = item.right) {
    const { client, clock } = item.id
    if (item.deleted || clock < (since.get(client) ?? 0)) continue
    for (const [i, entry] of item.content.getContent().entries()) {
      if (!Array.isArray(entry) || !entry.every(Number.isSafeInteger)) continue
      const [kind, length, ...numbers] = entry
      const [first, letters] = [numbers.slice(0, length), numbers.slice(length)]
      if (kinds[kind]) yield { id: Y.createID(client, clock + i), kind: kinds[kind], first, letters }
    }
  }
}

/** `most` numbers stay in the list behind an entry. Answers how others name it. */
export function tellEntry(
  log: Y.Array<number[]>,
  kind: number,
  first: readonly number[],
  letters: readonly IdRange[],
  most: number,
): Y.ID {
  const { clientID, store } = log.doc!
  const id = Y.createID(clientID, Y.getState(store, clientID))
  addEntry(log, [kind, first.length, ...first, ...letters.flat()], most)
  return id
}

/** The entries that another one takes back. */
export const namedIn = ({ first }: Pick<Entry<unknown>, 'first'>): Y.ID[] =>
  Array.from({ length: Math.floor(first.length / 2) }, (_, i) => Y.createID(first[2 * i], first[2 * i + 1]))

export const stretchesOf = (numbers: readonly number[]): IdRange[] =>
  Array.from({ length: Math.floor(numbers.length / 3) }, (_, i) => numbers.slice(3 * i, 3 * i + 3) as IdRange)

export const asRanges = (letters: readonly IdRange[]): Ranges =>
  rangesOf(letters.map(([client, clock, length]) => ({ id: Y.createID(client, clock), length })))

export function* lettersIn(ranges: readonly IdRange[]): Generator<Y.ID> {
  for (const [client, clock, length] of ranges)
    for (let i = 0; i < length; i++) yield Y.createID(client, clock + i)
}

export const rangesIn = ({ clients }: Ranges): IdRange[] =>
  [...clients].flatMap(([client, ranges]) => ranges.map(({ clock, len }): IdRange => [client, clock, len]))

/** The letters of the first that are not among the others, both in order. */
export const lettersBut = ({ clients }: Ranges, others: Ranges): IdRange[] =>
  [...clients].flatMap(([client, ranges]) => {
    const taken = others.clients.get(client) ?? []
    const left: IdRange[] = []
    let next = 0
    for (const { clock, len } of ranges) {
      const end = clock + len
      let from = clock
      while (next < taken.length && taken[next].clock + taken[next].len <= from) next++
      for (let i = next; i < taken.length && taken[i].clock < end; i++) {
        if (taken[i].clock > from) left.push([client, from, taken[i].clock - from])
        from = taken[i].clock + taken[i].len
      }
      if (from < end) left.push([client, from, end - from])
    }
    return left
  })

/** Letters that follow each other are one stretch. */
export function asStretches(letters: Iterable<Y.ID>): IdRange[] {
  const found: IdRange[] = []
  for (const { client, clock } of letters) {
    const last = found.at(-1)
    if (last?.[0] === client && last[1] + last[2] === clock) last[2]++
    else found.push([client, clock, 1])
  }
  return found
}

/** The letters that somebody wrote, of which these may be copies. */
export function rootsOf(letters: readonly IdRange[], lineage: Lineage): IdRange[] {
  return letters.flatMap((range): IdRange[] =>
    lineage.hasKin(Y.createID(range[0], range[1]), range[2])
      ? asStretches([...lettersIn([range])].map(letter => lineage.rootOf(letter)))
      : [range],
  )
}

/*
 * Builds random histories of copied and deleted letters and checks that `Lineage` answers for them
 * as a plain search through all pairs does. `copiedText` gives the same facts twice, as entries in
 * the log and as `pairs`. The first test compares the two letter by letter, and the second feeds
 * in entries that contradict each other.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { randomNumbers } from '../testing/clients'
import { keyOf, Lineage, logOf, RANKS } from './copies'

const names = (ids: readonly (Y.ID | undefined)[]) => ids.map(id => (id ? keyOf(id) : '')).sort()

/** Letters of three writers, each copied several times in pieces, with what the log tells of them. */
function copiedText(seed: number) {
  const random = randomNumbers(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const ydoc = new Y.Doc()
  const text = ydoc.getText('text')
  const letters: Y.ID[] = []
  const pairs: [Y.ID, Y.ID][] = []
  const write = (length: number) => {
    ydoc.clientID = 1 + below(3)
    // Read before the insert: the new letters take the clocks from here on, one each.
    const clock = Y.getState(ydoc.store, ydoc.clientID)
    text.insert(below(text.length + 1), 'x'.repeat(length))
    return Array.from({ length }, (_, i) => Y.createID(ydoc.clientID, clock + i))
  }
  for (let i = 0; i < 4; i++) letters.push(...write(10))
  for (let i = 0; i < 25; i++) {
    const from = letters[below(letters.length)]
    // Keeps a copy from reaching past what its client has written so far: with 3 letters left from
    // `from` on, at most 3 are copied.
    const old = letters.filter(({ client, clock }) => client === from.client && clock >= from.clock)
    const made = write(Math.min(1 + below(6), old.length))
    // Client 2 copying three letters from 1.4 to its own clock 10 gives [2, 1, 4, 3, 10, 1].
    logOf(ydoc).push([[ydoc.clientID, from.client, from.clock, made.length, made[0].clock, RANKS.remade]])
    pairs.push(...made.map((copy, at): [Y.ID, Y.ID] => [Y.createID(from.client, from.clock + at), copy]))
    letters.push(...made)
    text.delete(below(text.length - 5), below(5))
  }
  return { ydoc, letters, pairs }
}

test('what is known of one letter is told of those beside it only as far as it is true of them', () => {
  for (let seed = 1; seed <= 40; seed++) {
    const { ydoc, letters, pairs } = copiedText(seed)
    const lineage = new Lineage({ doc: ydoc, beforeState: new Map() })
    const heirOf = lineage.heirs()
    const copiesOf = (id: Y.ID) => pairs.flatMap(([old, copy]) => (Y.compareIDs(old, id) ? [copy] : []))
    const familyOf = (id: Y.ID): Y.ID[] => [id, ...copiesOf(id).flatMap(familyOf)]
    const rootOf = (id: Y.ID): Y.ID => {
      const source = pairs.find(([, copy]) => Y.compareIDs(copy, id))?.[0]
      return source ? rootOf(source) : id
    }
    for (const id of letters) {
      const family = familyOf(rootOf(id))
      expect(keyOf(lineage.rootOf(id)), `${seed}`).toBe(keyOf(rootOf(id)))
      expect(names(lineage.familyOf(id)), `${seed}`).toEqual(names(familyOf(id)))
      expect(names(lineage.endsOf(id))).toEqual(
        names(familyOf(id).filter(each => each !== id && !copiesOf(each).length)),
      )
      const standing = family.filter(each => lineage.isLive(each))
      expect(!!lineage.heirOf(id), `${seed}`).toBe(standing.length > 0)
      // `heirs` answers from stretches it has already looked up, so it must agree with a fresh
      // question for each letter.
      expect(names([heirOf(id)])).toEqual(names([lineage.heirOf(id)]))
    }
    const isGone = (id: Y.ID) => !lineage.heirOf(id)
    for (const client of [1, 2, 3]) {
      const own = letters.filter(id => id.client === client && isGone(id))
      const size = Y.getState(ydoc.store, client)
      // The range also covers clocks that log entries have taken, which are not in `letters`. So a
      // lower bound is asked for, and that each gone letter is covered.
      const found = lineage.among([client, 0, size], isGone)
      expect(found.reduce((sum, [, , length]) => sum + length, 0)).toBeGreaterThanOrEqual(own.length)
      for (const { clock } of own)
        expect(found.some(([, start, length]) => clock >= start && clock < start + length)).toBe(true)
    }
  }
})

test('a damaged entry by which a letter would be its own copy tells nothing', () => {
  const ydoc = new Y.Doc()
  ydoc.clientID = 1
  ydoc.getText('text').insert(0, 'abcdef')
  const copy = (from: number, to: number, length = 2) => [1, 1, from, length, to, RANKS.remade]
  // The second entry leads back to the first, and the third to itself: both are dropped. What
  // stays is 0 to 2 and 2 to 4.
  logOf(ydoc).push([copy(2, 4), copy(4, 2), copy(0, 0), copy(0, 2)])
  const lineage = new Lineage({ doc: ydoc, beforeState: new Map() })
  // 1.5 was made of 1.3, and that of 1.1.
  expect(keyOf(lineage.rootOf(Y.createID(1, 5)))).toBe('1.1')
  expect(names(lineage.familyOf(Y.createID(1, 0)))).toEqual(['1.0', '1.2', '1.4'])
})

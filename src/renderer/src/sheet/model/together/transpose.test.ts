// Two moves made the other way round take every cell to the same place.

import { expect, test } from 'vitest'
import { randomFrom } from '../../testing/random'
import { key } from '../address'
import { scattered } from '../shift'
import { followAll, type Move } from './moves'
import { joined, transpose } from './transpose'

const ROWS = 9
const COLS = 4

function randomMove({ int, pick }: ReturnType<typeof randomFrom>): Move {
  const axis = pick(['rows', 'rows', 'cols'] as const)
  const last = axis === 'rows' ? ROWS - 1 : COLS - 1
  const kind = int(0, 3)
  if (kind === 0) {
    // This may pick no line at all: then the move becomes a plain shift below.
    const lines = Array.from({ length: last + 1 }, (_, i) => i).filter(() => !int(0, 3))
    if (lines.length) return { kind: 'shift', ...scattered(axis, lines, pick([1, -1])) }
  }
  if (kind < 3) return { kind: 'shift', axis, at: int(0, last), count: pick([1, 2, -1]) }
  const top = int(0, 4)
  // The block ends within the sheet: from top 4 it has at most 5 rows, so its bottom is 8 at most.
  const order = Array.from({ length: int(2, ROWS - top) }, (_, i) => i)
  for (const i of order.keys()) {
    const j = int(i, order.length - 1)
    ;[order[i], order[j]] = [order[j], order[i]]
  }
  // Removing duplicates leaves fewer rows.
  const kept = int(0, 3) ? order : order.filter(() => int(0, 2)).sort((a, b) => a - b)
  // The range keeps its full height though `kept` may be shorter: the places left over at its end
  // have no source.
  return { kind: 'order', range: { top, bottom: top + order.length - 1, left: 0, right: 9 }, order: kept }
}

/**
 * Looks at 20 rows, more than ROWS, so that cells below the moved ones are compared too. Index 6
 * is row 1, column 2.
 */
const placesAfter = (moves: readonly Move[]) =>
  Array.from({ length: 20 * COLS }, (_, i) => followAll(moves, key(Math.floor(i / COLS), i % COLS)))

test('in either order', () => {
  let count = 0
  for (let seed = 1; seed <= 4000; seed++) {
    const random = randomFrom(seed)
    const [first, second] = [randomMove(random), randomMove(random)]
    const turned = transpose(first, second)
    // Two orders of the same rows have no other way round, so such pairs are passed over.
    if (!turned) continue
    count++
    expect(
      placesAfter([turned.later, turned.earlier]),
      `${seed}: ${JSON.stringify([first, second, turned])}`,
    ).toEqual(placesAfter([first, second]))
  }
  // Keeps the test from passing on skipped pairs: over 3000 of the 4000 must have been turned.
  expect(count).toBeGreaterThan(3000)
})

test('as one', () => {
  for (let seed = 1; seed <= 4000; seed++) {
    const random = randomFrom(seed)
    const [first, second] = [randomMove(random), randomMove(random)]
    const both = joined(first, second)
    const isBack = first.kind === 'shift' && first.count < 0
    // Where the two moves lose a cell, the joined move's own place is put in, so only cells that
    // outlive both are compared.
    if (both && !isBack)
      expect(placesAfter([both]), `${seed}`).toEqual(
        placesAfter([first, second]).map((place, i) => place ?? placesAfter([both])[i]),
      )
  }
})

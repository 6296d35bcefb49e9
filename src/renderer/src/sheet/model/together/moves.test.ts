import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { isIdle, logMove, type Move, moveLog } from './moves'

test('the log keeps the latest sort whatever its length, and drops earlier ones for it', () => {
  const sortOf = (rows: number): Move => ({
    kind: 'order',
    range: { top: 0, left: 0, bottom: rows - 1, right: 0 },
    order: Array.from({ length: rows }, (_, i) => rows - 1 - i),
  })
  const doc = new Y.Doc()
  for (const move of [
    sortOf(9),
    sortOf(300_000),
    { kind: 'shift', axis: 'rows', at: 0, count: 1 } as const,
  ]) {
    logMove(doc, 'sheet', move, 0)
  }
  const kept = moveLog(doc)
    .get('sheet')!
    .filter(move => !isIdle(move))
  expect(kept.map(move => (move.kind === 'order' ? move.order.length : move.kind))).toEqual([
    300_000,
    'shift',
  ])
})

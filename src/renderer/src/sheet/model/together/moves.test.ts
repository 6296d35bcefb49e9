/*
 * Writes moves into a fresh Yjs document and reads back what the log keeps, once limited by the
 * rows in its orders and once by its number of entries.
 */
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { isFromStart, isIdle, LOG_LENGTH, logMove, type Move, moveLog } from './moves'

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
  // The latest order raises the limit to 300,000 rows; 9 more exceed it, so the earlier sort is
  // now only an idle mark.
  const kept = moveLog(doc)
    .get('sheet')!
    .filter(move => !isIdle(move))
  expect(kept.map(move => (move.kind === 'order' ? move.order.length : move.kind))).toEqual([
    300_000,
    'shift',
  ])
})

test('a log tells whether it reaches back to the first move, also one that an earlier version has shortened', () => {
  const insertion = { kind: 'shift', axis: 'rows', at: 0, count: 1 } as const
  const doc = new Y.Doc()
  const log = () => moveLog(doc).get('sheet')!
  for (let i = 0; i < LOG_LENGTH; i++) logMove(doc, 'sheet', insertion, i)
  expect(isFromStart(log())).toBe(true)
  // Entry 201 pushes out the one that carried `isFirst`.
  logMove(doc, 'sheet', insertion, 0)
  expect(isFromStart(log())).toBe(false)
  // Twenty unmarked entries are the fewest that count as shortened: 19 would pass for a whole log.
  const old = log()
    .slice(-20)
    .map(({ isFirst, ...move }) => move)
  moveLog(doc).set('sheet', old)
  logMove(doc, 'sheet', insertion, 0)
  expect([log().length, isFromStart(log())]).toEqual([21, false])
})

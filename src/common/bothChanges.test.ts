/*
 * Runs `dialogResult` on a table of cases: the value a dialog was opened on, what it made of it,
 * the value by now, and the expected outcome. Each row also tries a dialog that changed nothing.
 */
import { expect, test } from 'vitest'
import { dialogResult } from './bothChanges'

const rule = (id: string, fill = 'red') => ({ id, fill })

test.each<[string, unknown, unknown, unknown, unknown]>([
  [
    'what was left alone in it stays as others have made it',
    { title: 'Nests', size: 'A4', margins: { top: 2, left: 2 } },
    { title: 'All nests', size: 'A4', margins: { top: 3, left: 2 } },
    { title: 'Nests', size: 'A5', margins: { top: 2, left: 1 } },
    { title: 'All nests', size: 'A5', margins: { top: 3, left: 1 } },
  ],
  ['of what both changed, its own stands', { size: 'A4' }, { size: 'A3' }, { size: 'A5' }, { size: 'A3' }],
  ['what was emptied in it stays empty', { a: 1, b: 1 }, { b: 1 }, { a: 2, b: 2 }, { b: 2 }],
  [
    'entries of a list are known by their names, wherever they stand',
    [rule('a'), rule('b'), rule('c')],
    [rule('a'), rule('b', 'blue'), rule('c')],
    [rule('new'), rule('b'), rule('c', 'green')],
    [rule('new'), rule('b', 'blue'), rule('c', 'green')],
  ],
])('a dialog that was open while others changed the same: %s', (_what, seen, made, now, result) => {
  expect(dialogResult(seen, made, now)).toEqual(result)
  // `toBe` asks for the very object, not a copy. It holds because `now` differs from `seen` in
  // every row; were they equal, `seen` would come back.
  expect(dialogResult(seen, seen, now)).toBe(now)
})

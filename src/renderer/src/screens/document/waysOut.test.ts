/*
 * Checks which way out `wayOut` picks for a given finding. Each row names only what differs from a
 * document with no finding at all, and the test body fills in the rest.
 */
import { expect, test } from 'vitest'
import { type Found, type WayOut, wayOut } from './waysOut'

// The rows with `isShownElsewhere` fix the precedence: it outranks both `isChanged` and a file
// that is behind.
test.each<[string, Partial<Found>, WayOut]>([
  ['a new document that nobody touched', { isUntouched: true }, 'delete'],
  ['changes', { isChanged: true }, 'changes'],
  ['changes, in one of several windows', { isChanged: true, isShownElsewhere: true }, 'keep'],
  ['changes, where the file was left alone before', { isChanged: true, behind: 'declined' }, 'changes'],
  ['nothing', {}, 'keep'],
  ['changes of other devices', { behind: 'others' }, 'keep'],
  ['changes from before a power cut', { behind: 'here' }, 'file'],
  ['changes of a window that was closed', { behind: 'left' }, 'file'],
  ['the same, while another window shows them', { behind: 'left', isShownElsewhere: true }, 'keep'],
  ['changes that were kept out of the file on purpose', { behind: 'declined' }, 'keep'],
])('leaving %s', (_name, found, way) => {
  // `found` is spread last so that a row overrides the defaults; `{}` leaves all three false and
  // `behind` undefined.
  expect(wayOut({ isUntouched: false, isChanged: false, isShownElsewhere: false, ...found })).toBe(way)
})

/*
 * Plays random steps on devices, seed after seed, and logs each seed whose outcome is not equal or
 * leaves a non-empty list beside it; nothing is asserted, so findings stand only in the console.
 */
import { test } from 'vitest'
import { type Acts, MOVING, play, TYPING } from '../../testing/devices'

const { undo: _undo, redo: _redo, ...FORWARD } = { ...TYPING, ...MOVING }
const all: Acts = {
  ...FORWARD,
  'restyle all': ({ book }, _w, random) =>
    book.styleCells(
      book.sheets()[0],
      { top: 0, left: 0, bottom: 400, right: 2 },
      random.pick([{ b: true }, { fill: '#ff0000' }]),
    ),
}
const { write, restyle } = TYPING
for (const [name, acts, c] of [
  ['long', all, { steps: 16 }],
  ['records', { write, restyle, all: all['restyle all'] }, { restarts: true, steps: 16 }],
] as const)
  test(name, () => {
    const t = Date.now()
    let n = 0,
      bad = 0
    // Setting S to a logged seed begins with that one. The 40 seconds are checked between plays,
    // well within the test's own 90.
    for (let s = +(process.env.S ?? 1); Date.now() - t < 40000 && n < 400; s++, n++) {
      const r = play(s, acts, { rows: 350, cols: 3, ...c })
      const { isEqual, log, ...f } = r
      if (!isEqual || Object.values(f).some(x => x.length)) {
        bad++
        console.log('BAD', name, s, isEqual, JSON.stringify(f).slice(0, 300))
      }
    }
    console.log('BAD', name, 'of', n, bad)
  }, 90000)

// The keys of a running show: the first row that fits a press takes it.

import { chordsOf } from '../../lib/chords'
import type { PointerTool } from './records'
import type { Show, ShowState } from './show'

/**
 * Maps key presses to actions on a running show. `pressKey` reduces a press to one known name,
 * gathers digits into `typed`, leaves the choosing keys to the grid while it is open, and
 * otherwise runs the first row of `SHOW_KEYS` whose `keys` and `when` both fit. Its answer tells
 * the caller whether the press was used up.
 */
interface ShowKey {
  /** Without any, the row fits every key. */
  keys?: readonly string[]
  when?: (state: ShowState, key: string) => boolean
  run: (show: Show, state: ShowState) => void
}

const DIGITS = [...'0123456789']
/**
 * Pressed alone, these would otherwise fit the row without keys and clear the screen before a
 * chord is complete.
 */
const MODIFIERS = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|NumLock|GroupNext|GroupPrevious)$/

/** Among all the slides these choose one, as among all buttons. */
const CHOOSING = ['ArrowRight', 'ArrowLeft', 'ArrowDown', 'ArrowUp', 'Home', 'End', 'Enter', 'Space']

const toolKey = (key: string, tool: PointerTool): ShowKey => ({
  keys: [key],
  run: show => show.set({ tool }),
})

/**
 * Order decides: Escape closes the grid, then the menu, before it reaches the last row, and Enter
 * goes to a typed number before it can mean the next slide.
 */
const SHOW_KEYS: readonly ShowKey[] = [
  { keys: ['Escape'], when: ({ grid }) => grid, run: show => show.set({ grid: false }) },
  { keys: ['Escape'], when: ({ menu }) => menu, run: show => show.set({ menu: false }) },
  { keys: ['Enter'], when: ({ typed }) => !!typed, run: (show, { typed }) => show.goToNumber(Number(typed)) },
  { keys: ['Ctrl+L'], run: (show, { tool }) => show.set({ tool: tool === 'laser' ? 'arrow' : 'laser' }) },
  toolKey('Ctrl+P', 'pen'),
  toolKey('Ctrl+I', 'highlighter'),
  toolKey('Ctrl+E', 'eraser'),
  toolKey('Ctrl+A', 'arrow'),
  { keys: ['E'], run: show => show.setStrokes([]) },
  { keys: ['B', '.'], run: show => show.toggleCover('black') },
  { keys: ['W', ','], run: show => show.toggleCover('white') },
  { keys: ['G', '-'], run: (show, { grid }) => show.set({ grid: !grid }) },
  {
    // Stands above the moving keys, so that an arrow only brings the slide back. Escape passes on
    // to the last row.
    when: ({ screen }, key) => screen !== 'none' && key !== 'Escape',
    run: show => show.set({ screen: 'none' }),
  },
  { keys: ['ArrowRight', 'ArrowDown', 'PageDown', 'Space', 'Enter', 'N'], run: show => show.next() },
  { keys: ['ArrowLeft', 'ArrowUp', 'PageUp', 'Backspace', 'P'], run: show => show.previous() },
  { keys: ['Home'], run: show => show.goToFirst(false) },
  { keys: ['End'], run: show => show.goToLast(false) },
  {
    keys: ['Escape'],
    run: (show, { tool }) => (tool === 'arrow' ? show.end() : show.set({ tool: 'arrow' })),
  },
]

const KNOWN = new Set([...DIGITS, ...SHOW_KEYS.flatMap(({ keys = [] }) => keys)])

/** True when the key is used up. A digit never is. */
export function pressKey(show: Show, press: Parameters<typeof chordsOf>[0]): boolean {
  if (MODIFIERS.test(press.key)) return false
  const names = chordsOf(press).map(chord => chord.replace('Shift+', ''))
  // An unknown key becomes an empty name, which only a row without keys can fit.
  const key = names.find(name => KNOWN.has(name)) ?? ''
  const { state } = show
  if (DIGITS.includes(key)) {
    show.set({ typed: state.typed + key })
    return false
  }
  // With 1 and 2 typed, Enter goes to slide number 12 even over the grid; without a number it is
  // left to the grid.
  const isNumber = key === 'Enter' && !!state.typed
  if (state.grid && CHOOSING.includes(key) && !isNumber) {
    show.set({ typed: '' })
    return false
  }
  const row = SHOW_KEYS.find(({ keys, when }) => (!keys || keys.includes(key)) && (!when || when(state, key)))
  if (!row) return false
  if (state.typed) show.set({ typed: '' })
  // `state` was read before `typed` was cleared, and the Enter row takes its number from there.
  // This needs `set` to replace the state object, not alter it.
  row.run(show, state)
  return true
}

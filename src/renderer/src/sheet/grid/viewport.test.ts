/*
 * Checks which rows a viewport shows after rows above or around them are hidden or come back, by a
 * filter or by folding. Each test opens a view on a sheet with one frozen row, passes changed
 * properties to `update` and reads the last region's range. The elements are plain objects with
 * sizes only, so the position is read from the viewport and not from a scrollbar.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { bookOf } from '../testing/books'
import type { GridProps } from './props'
import { single } from './selections'
import { Viewport } from './viewport'

// The viewport reads `devicePixelRatio` to limit the spacer's length.
beforeEach(() => void vi.stubGlobal('window', { devicePixelRatio: 1 }))
afterEach(() => void vi.unstubAllGlobals())

function openView() {
  const { book, sheet } = bookOf()
  book.setSheet(sheet.id, { freezeRows: 1 })
  book.setCell(sheet, 2999, 0, { v: 'last' })
  const layer = { offsetWidth: 800, offsetHeight: 600, clientWidth: 800, clientHeight: 600 }
  const props = { sheet, zoom: 1, filtered: new Set(), sel: single(sheet, 0, 0) } as unknown as GridProps
  const view = new Viewport(layer as HTMLElement, { style: {} } as HTMLElement, props, () => undefined)
  view.measure()
  return { book, sheet, props, view }
}

test('a filter that others set leaves the list in sight', () => {
  const { book, sheet, props, view } = openView()
  const inView = () => view.geometry.regions().at(-1)!.range
  /** One row in ten is left, up to a row. */
  const filter = (last: number) => {
    // With `last` at 600, rows 10, 20 and so on up to 600 stay, and all others from 1 to 2999 are
    // hidden.
    const hidden = Array.from({ length: 2999 }, (_, i) => i + 1).filter(r => r % 10 || r > last)
    view.update({ ...props, filtered: new Set(hidden) })
  }
  // The frozen row covers the top of the pane, so its size is taken off to put row 1501 right
  // below it.
  view.scrollTo(0, view.geometry.rows.offset(1501) - view.geometry.rows.frozenSize)
  expect(inView().top).toBe(1501)
  filter(3000)
  // Rows 1501 to 1509 are hidden, which leaves 1510 as the first one shown.
  expect(inView().top).toBe(1510)
  view.update(props)
  expect(inView().top).toBe(1510)
  filter(600)
  // Nothing is left at the old place, so the view is drawn back until the list's last row is at
  // its bottom.
  expect(inView().bottom).toBe(600)
  view.update(props)
  view.scrollTo(0, view.geometry.rows.offset(1501) - view.geometry.rows.frozenSize)
  /** Folds groups of nine rows above their sums, all but the last 1,000 rows or all of them. */
  const fold = (last: number) => {
    book.transact(() => {
      for (let r = 1; r < last; r++) if (r % 10) sheet.rows.set(String(r), { hidden: true })
    })
    // `filtered` is the same object as before, so the viewport takes this for folding, not for a
    // filter.
    view.update({ ...props })
  }
  fold(2000)
  expect(inView().top).toBe(1510)
  fold(3000)
  expect(inView().top).toBe(1510)
})

// Two returning rows are less than half the view's height, so it stays at the start; 1,499 would
// push everything seen away, so row 1500 is kept.
test.each([
  ['the start of a list stays in sight when its first rows come back', 3, 1],
  ['what is left of a list stays in sight when many rows above it come back', 1500, 1500],
])('%s', (_, first, top) => {
  const { props, view } = openView()
  view.update({ ...props, filtered: new Set(Array.from({ length: first - 1 }, (_, i) => i + 1)) })
  view.update(props)
  expect(view.geometry.regions().at(-1)!.range.top).toBe(top)
})

test('the open cell stays in sight when others take the filter off, unless its user has scrolled away', () => {
  const { sheet, props, view } = openView()
  // Hides rows 2 to 2991, which brings the open row 3002 close to the top.
  const filtered = new Set(Array.from({ length: 2990 }, (_, i) => i + 2))
  const open = { r: 3002, c: 0 }
  const writing = { ...props, sel: single(sheet, open.r, open.c), open }
  const isSeen = () => {
    const { top, bottom } = view.geometry.regions().at(-1)!.range
    return top <= open.r && open.r <= bottom
  }
  view.update({ ...writing, filtered })
  expect(isSeen()).toBe(true)
  view.update(writing)
  expect(isSeen()).toBe(true)
  // Scrolling away clears the note that the open cell was seen, so the next update does not reveal
  // it.
  view.scrollTo(0, 0)
  view.update({ ...writing })
  expect(isSeen()).toBe(false)
})

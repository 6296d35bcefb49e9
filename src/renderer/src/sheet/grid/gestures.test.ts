/*
 * Plays presses and drags through Gestures over a real sheet and a real Geometry, in both reading
 * directions and at several zooms, and compares the resulting selections and reported callbacks.
 * gridOf holds the state: selections are written back into its props and scrolling into its scroll
 * object, and the geometry is built anew from both at each access, so every step sees what the one
 * before it did. A clock kept by hand separates single from double presses. Steps within a test
 * therefore build on each other, and their order matters.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { parseRange, rangeName } from '../model/address'
import type { SheetFields } from '../model/records'
import { bookOf } from '../testing/books'
import { Geometry } from './geometry'
import { Gestures, type Pointer } from './gestures'
import type { GridProps } from './props'
import { single } from './selections'

const range = (text: string) => parseRange(text)!
type Keys = Partial<Pick<Pointer, 'shift' | 'ctrl'>>
type Point = [x: number, y: number]

/** A grid of 800 by 600 without a page. `told` gathers what it reports beside selections. */
function gridOf(fields: Partial<SheetFields> = {}, zoom = 1, filtered = new Set<number>()) {
  const { book, sheet } = bookOf()
  book.setSheet(sheet.id, fields)
  const told: unknown[][] = []
  const scroll = { x: 0, y: 0 }
  const props = {
    sheet,
    zoom,
    filtered,
    sel: single(sheet, 0, 0),
    // Gestures reads the selection from the props at each press. Without this write, Shift and
    // Ctrl would have nothing to extend or add to.
    onSelect: sel => Object.assign(props, { sel }),
    onEdit: () => told.push(['edit']),
    onFill: (from, to) => told.push(['fill', rangeName(from), rangeName(to)]),
    onResize: (...args) => told.push(args),
    onFilterButton: col => told.push(['filter', col]),
  } as Partial<GridProps> as GridProps
  const view = {
    props,
    get geometry() {
      // With fewer than 10,000 rows the row header is 44 px wide at zoom 1 and the column header
      // 22 px high, so a 10 for x or y in the tests below lies within a header.
      return new Geometry(props, { w: 800, h: 600 }, scroll, { rows: 200, cols: 40 })
    },
    scrollBy: (x: number, y: number) => Object.assign(scroll, { x: scroll.x + x, y: scroll.y + y }),
  }
  const gestures = new Gestures(view, { showResizeLine: () => null, toClient: (x, y) => [x, y] })
  let time = 0
  const pointer = ([x, y]: Point, keys: Keys = {}) => ({ x, y, time, shift: false, ctrl: false, ...keys })
  const drag = (from: Point, to = from, keys?: Keys, after = 1000) => {
    // A second between presses keeps them single; tests pass 100 to make a double press.
    time += after
    gestures.press(pointer(from, keys))
    // Some presses act at once and start no drag, such as the one on a filter button.
    if (gestures.isDragging) gestures.move(pointer(to, keys))
    gestures.release()
  }
  /** By shares of the cell's width, from its leading side, and of its height. */
  const at = (cell: string, across = 0.5, down = 0.5): Point => {
    const { x, y, w, h } = view.geometry.box(range(cell).top, range(cell).left)
    // The share is mirrored from right to left, so 1 means the trailing edge in both directions.
    return [x + w * (fields.rtl ? 1 - across : across), y + h * down]
  }
  const selected = () => [props.sel.range, ...(props.sel.areas ?? [])].map(rangeName).join(' ')
  return { book, sheet, view, scroll, gestures, pointer, drag, at, selected, told }
}

afterEach(() => vi.useRealTimers())

const VIEWS = [false, true].flatMap(rtl => [0.5, 1, 1.1, 2].map(zoom => [rtl, zoom] as const))

test.each(VIEWS)('every drawn cell is hit where it is drawn (right to left %s, zoom %d)', (rtl, zoom) => {
  // Rows 30 to 400,029 are hidden, so the row after 29 in view has to be 400,030.
  const filtered = new Set(Array.from({ length: 400_000 }, (_, i) => 30 + i))
  const { book, sheet, view, scroll } = gridOf({ rtl, freezeRows: 2, freezeCols: 1 }, zoom, filtered)
  book.setHidden(sheet, 'cols', [5], true)
  Object.assign(scroll, { x: 200 * zoom, y: 22 * 25 * zoom })
  const geo = view.geometry
  const regions = geo.regions()
  expect(regions).toHaveLength(4)
  expect(regions[3].rows.lines.slice(0, 5)).toEqual([27, 28, 29, 400_030, 400_031])
  expect(regions[3].cols.lines.slice(0, 3)).toEqual([3, 4, 6])
  for (const region of regions) {
    for (const r of region.rows.lines) {
      for (const c of region.cols.lines) {
        const [a, b] = [region.box(r, c), region.clip]
        // The middle of the part that shows. The middle of the whole cell may lie under a header
        // or a frozen band when the cell is cut.
        const x = (Math.max(a.x, b.x) + Math.min(a.x + a.w, b.x + b.w)) / 2
        const y = (Math.max(a.y, b.y) + Math.min(a.y + a.h, b.y + b.h)) / 2
        expect(geo.hit(x, y)).toMatchObject({ r, c, inHeadX: false, inHeadY: false })
      }
    }
  }
})

test.each([false, true])('selecting, filling and the filter button (right to left %s)', rtl => {
  const { book, sheet, drag, at, selected, told } = gridOf({
    rtl,
    filter: { range: range('G1:H9'), criteria: {} },
  })
  book.merge(sheet, range('C3:D4'))
  book.merge(sheet, range('B4:B6'))
  drag(at('D4'))
  expect(selected()).toBe('C3:D4')
  // Growing goes on until no merged block is cut: C3 brings in C3:D4, the range A1:D4 then cuts
  // B4:B6, and that makes it A1:D6.
  drag(at('A1'), at('C3'))
  expect(selected()).toBe('A1:D6')
  drag(at('F8'), undefined, { ctrl: true })
  drag(at('G9'), undefined, { shift: true })
  expect(selected()).toBe('F8:G9 A1:D6')
  // The handle is dragged back into the selection, which changes nothing, so no fill is reported.
  drag(at('G9', 1, 1), at('F8'))
  // H12 lies three rows below the selection but only one column beside it, and the fill goes down.
  drag(at('G9', 1, 1), at('H12'))
  drag(at('H1', 0.9))
  drag(at('E2'))
  drag(at('E2'), undefined, {}, 100)
  expect(told).toEqual([['fill', 'F8:G9', 'F8:G12'], ['filter', 7], ['edit']])
})

test.each([false, true])('the edges of headers at 200 %% (right to left %s)', rtl => {
  const { book, sheet, drag, at, selected, told } = gridOf({ rtl }, 2)
  const header = (cell: string, across: number, by = 0): Point => [at(cell, across)[0] + (rtl ? -by : by), 10]
  // Ten pixels at 200 % are five in the sheet: column B goes from 72 to 77.
  drag(header('B1', 1, -3), header('B1', 1, 7))
  // The edge of B is also caught from the side of C. One pixel here is half a pixel of width, too
  // little to be reported.
  drag(header('C1', 0, 3), header('C1', 0, 4))
  drag(header('B1', 0.5), header('D1', 0.5))
  expect(selected()).toBe('B:D')
  drag(header('C1', 1))
  // The second quick press on C's edge fits all selected columns, B to D, not just C.
  drag(header('C1', 1), undefined, {}, 100)
  book.setHidden(sheet, 'cols', [1, 2], true)
  // With B and C hidden, the edge before D belongs to A, the last column that shows before it. A
  // is not selected, so it is sized alone, from 72 to 82.
  drag(header('D1', 0, 2), header('D1', 0, 22))
  expect(told).toEqual([
    ['cols', [1], 77],
    ['cols', [1, 2, 3], 'auto'],
    ['cols', [0], 82],
  ])
})

test('what is given up leaves the selection and the cells as they were', () => {
  const { gestures, pointer, drag, at, selected, told } = gridOf()
  drag(at('B2'), at('C3'))
  const ways: [Point, Point, Keys?][] = [
    [at('E5'), at('F9')],
    [at('E5'), at('F9'), { ctrl: true }],
    [at('C3', 1, 1), at('C9')],
    [[at('E1', 1)[0], 10], at('H1')],
  ]
  for (const [i, [from, to, keys]] of ways.entries()) {
    gestures.press({ ...pointer(from, keys), time: 1000 * (i + 2) }) // or it would be a double press
    gestures.move(pointer(to, keys))
    gestures.giveUp()
    expect([selected(), told, gestures.isDragging]).toEqual(['B2:C3', [], false])
  }
})

test('Ctrl adds whole rows and columns to what is selected, which are sized together', () => {
  const { drag, at, selected, told } = gridOf()
  const column = (cell: string, across = 0.5): Point => [at(cell, across)[0], 10]
  drag(column('B1'))
  drag(column('D1'), column('E1'), { ctrl: true })
  expect(selected()).toBe('D:E B:B')
  drag(column('B1', 1), undefined, {}, 1000)
  drag(column('B1', 1), undefined, {}, 100)
  drag([10, at('A3')[1]], undefined, { ctrl: true })
  // The indexes come in the order of the ranges, the newest first, and are not sorted.
  expect([selected(), told]).toEqual(['3:3 B:B D:E', [['cols', [3, 4, 1], 'auto']]])
})

test('a drag past the far edge scrolls on and the selection follows; along a header only sideways', () => {
  vi.useFakeTimers()
  const { gestures, pointer, at, scroll, selected } = gridOf({ rtl: true })
  scroll.y = 220
  gestures.press(pointer([at('B1')[0], 10]))
  gestures.move(pointer([2, 10]))
  // Ten steps of 40 px. The half second after the release must add nothing to them.
  vi.advanceTimersByTime(500)
  gestures.release()
  vi.advanceTimersByTime(500)
  expect([scroll, selected()]).toEqual([{ x: 400, y: 220 }, 'B:Q'])
})

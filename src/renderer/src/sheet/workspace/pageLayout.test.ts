/*
 * Runs the page layout commands on a small book: print area and page breaks first, then the
 * arranging of objects. The commands act on the current selection, so each test selects cells or
 * objects before it calls them. `threeObjects` places three drawings of known size and returns
 * readers for their state.
 */
import { expect, test } from 'vitest'
import { rangeName } from '../model/address'
import { bookOf } from '../testing/books'
import { screenOf } from '../testing/screen'
import { objectSelection } from '../tools/objects'

test('the print area grows to one rectangle, and breaks come and go at the active cell', () => {
  const { cmd, select } = screenOf(bookOf().book)
  const at = (reference: string) => {
    select(reference)
    return cmd.layout
  }
  at('B2:D5').printArea('add')
  at('F10:G12').printArea('add')
  expect(rangeName(cmd.layout.page.area!)).toBe('B2:G12')
  cmd.layout.printArea('clear')
  // A11 lies in the first column and gives only a row break, at index 10. C5 gives row 4 and
  // column 2, A1 gives none, and the second C5 adds no duplicate.
  for (const cell of ['A11', 'C5', 'A1', 'C5']) at(cell).breaks('insert')
  expect(cmd.layout.page).toStrictEqual({ rowBreaks: [4, 10], colBreaks: [2] })
  cmd.layout.breaks('remove')
  // C5 is still active, so both of its breaks go. The strict comparison also demands that the
  // emptied `colBreaks` is absent, not undefined.
  expect(cmd.layout.page).toStrictEqual({ rowBreaks: [10] })
  cmd.undo()
  expect(cmd.layout.page.colBreaks).toEqual([2])
})

function threeObjects(...selected: string[]) {
  const { book, sheet } = bookOf()
  for (const [i, [id, dx, w]] of (
    [
      ['a', 0, 100],
      ['b', 50, 20],
      ['c', 300, 100],
    ] as const
  ).entries()) {
    const anchor = { r: i, c: 0, dx, dy: 0 }
    sheet.objects.set(id, { kind: 'drawing', spec: {}, anchor, w, h: 10, z: i + 1 })
  }
  const screen = screenOf(book)
  const choose = (...group: string[]) => objectSelection.set(screen.ctl, { group })
  choose(...selected)
  const all = () => [...sheet.objects.values()]
  // Distance from the sheet's edge, with 72 for each column before the anchor.
  const starts = () => all().map(({ anchor }) => anchor.c * 72 + anchor.dx)
  return { ...screen, book, sheet, choose, all, starts }
}

test('objects are spread and aligned by the sides on screen, past hidden rows', () => {
  const { cmd, book, sheet, all, starts, choose, told } = threeObjects('a', 'b', 'c')
  cmd.layout.align('distH')
  // The outer sides are 0 and 400 and the widths add up to 220. That leaves 180 for two gaps of
  // 90, so "b" starts at 100 + 90 = 190.
  expect(starts()).toEqual([0, 190, 300])
  book.setSheet(sheet.id, { rtl: true })
  cmd.layout.align('left')
  // From right to left, the left side on screen is the far end, 400: each start is 400 less the
  // width.
  expect(starts()).toEqual([300, 380, 300])
  book.setHidden(sheet, 'rows', [0], true)
  cmd.layout.align('top')
  // Row 0 is hidden, so the topmost place is row 1.
  expect(all().map(({ anchor }) => anchor.r)).toEqual([1, 1, 1])
  // Only one of the chosen objects exists, which is too few to align: a notice, and no move.
  choose('a', 'gone')
  cmd.layout.align('right')
  expect([told, starts()]).toEqual([['محاذاة'], [300, 380, 300]])
})

test('objects are stacked, turned and grouped, unless the sheet is protected', () => {
  const { cmd, book, sheet, all, choose } = threeObjects('a')
  cmd.layout.order('forward')
  expect(all().map(({ z }) => z)).toEqual([2, 1, 3])
  cmd.layout.rotate('left')
  expect(all()[0].rot).toBe(270)
  cmd.layout.rotate('right')
  // 270 and another 90 make a full turn, which is stored as no rotation at all.
  expect(all()[0]).not.toHaveProperty('rot')
  choose('a', 'b', 'c')
  cmd.layout.group(true)
  expect(all().filter(({ group }) => group && group === all()[0].group)).toHaveLength(3)
  // Choosing one member is enough to dissolve the whole group.
  choose('b')
  cmd.layout.group(false)
  expect(all().filter(({ group }) => group)).toEqual([])
  choose('c')
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  cmd.layout.order('back')
  expect(all().map(({ z }) => z)).toEqual([2, 1, 3])
})

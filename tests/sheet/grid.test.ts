// The grid and its dialogs in the real program: what is painted, where presses land, and what the dialogs write.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { BookSheetData } from '../../src/renderer/src/sheet/model/records'
import { type Program, startProgram } from '../program'
import { ask, openBook, pointOf, poll, ready, shown } from './workbooks'

/**
 * The tests share one workbook with the sheets Left and Right, until the test of long steps opens
 * its own. The paint and filter tests undo their edits for that reason.
 */
let program: Program
let page: Page

/**
 * Rows and columns count from zero and both ends belong to the range, so this is A1:B4.
 */
const LIST = { top: 0, left: 0, bottom: 3, right: 1 }

/**
 * Both directions get the same content, so one set of checks serves for both. The long text is
 * aligned to the side where its row starts, and so it runs on into B6 either way. Borders are
 * stored by the side in reading order: `bl` is painted at the right of the cell in a right-to-left
 * sheet. The scale covers B2:B4, the prices without their heading.
 */
const sheetOf = (name: string, rtl: boolean): BookSheetData => ({
  name,
  rtl,
  freezeRows: 1,
  freezeCols: 1,
  cells: {
    '0,0': { v: 'item' },
    '0,1': { v: 'price' },
    '1,0': { v: 'pen' },
    '1,1': { v: 3 },
    '2,0': { v: 'ink' },
    '2,1': { v: 1 },
    '3,0': { v: 'قلم' },
    '3,1': { v: 2 },
    '5,0': {
      v: 'MMMMMMMMMMMMMMMM',
      s: { color: '#0000ff', b: true, ha: rtl ? 'right' : 'left', bl: { style: 'thin', color: '#ff00ff' } },
    },
    '7,2': { s: { fill: '#00ff00', bl: { style: 'thick', color: '#ff00ff' } } },
  },
  merges: { '7,2': { bottom: 8, right: 3 } },
  filter: { range: LIST, criteria: {} },
  cond: [{ id: 'a', kind: 'scale', range: { ...LIST, top: 1, left: 1 }, colors: ['#ff0000', '#ffff00'] }],
})

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  await openBook(program, page, 'list', { sheets: [sheetOf('Left', false), sheetOf('Right', true)] })
})
afterAll(() => program?.stop())

/**
 * The click alone is not enough: until the program itself names the new sheet, a check could still
 * read the old one.
 */
const showSheet = async (name: string) => {
  await page.getByText(name, { exact: true }).click()
  await poll(() => ask(page, 'sheetName')).toBe(name)
}
const button = (name: string) => page.getByRole('button', { name, exact: true })

/** The colours that the canvas has in a cell, or along one of its sides on screen. */
function colorsIn(cell: string, side?: 'left' | 'right'): Promise<string[]> {
  // The function runs inside the page and cannot see variables of the test, so the cell and side
  // go in as an argument.
  return page.evaluate(
    ([cell, side]) => {
      const { x, y, w, h } = globalThis.__gridmont!.cellBox(cell)
      // A side is a strip two pixels wide that covers the edge. Without a side, four pixels are
      // left out at each end, so that borders do not count as the colour of the cell.
      const [left, width] = side ? [side === 'left' ? x : x + w - 1, 2] : [x + 4, w - 8]
      const canvas = document.querySelector<HTMLCanvasElement>('[data-pane="main"] canvas')!
      const { data } = canvas.getContext('2d')!.getImageData(left, y + 4, width, h - 8)
      const colors = new Set<string>()
      for (let i = 0; i < data.length; i += 4) {
        // The canvas gives four bytes for each pixel, and the fourth, the opacity, is left out.
        // The padding keeps leading zeros: red 0, green 0, blue 255 gives "ff" and becomes
        // "#0000ff".
        colors.add(`#${((data[i] << 16) | (data[i + 1] << 8) | data[i + 2]).toString(16).padStart(6, '0')}`)
      }
      return [...colors]
    },
    [cell, side],
  )
}

test.each([
  ['Left', 'left'],
  ['Right', 'right'],
] as const)('fills, borders, merges, colour scales and long texts are painted: %s', async (name, start) => {
  await showSheet(name)
  // The comparison is with the whole list: a single other colour inside the cell, such as a grid
  // line, fails it. Polling here also waits for the painting, so the checks after it can look
  // once.
  await poll(() => colorsIn('C8')).toEqual(['#00ff00'])
  await poll(() => colorsIn('C8', start)).toEqual(['#ff00ff'])
  expect(await colorsIn('A6', start), 'no header covers the border beside it').toContain('#ff00ff')
  // B6 itself is empty, so blue there can only come from the text of A6, which has to cross the
  // edge of the frozen column.
  expect(await colorsIn('B6'), 'the text of a frozen cell runs on').toContain('#0000ff')
  expect(await colorsIn('B2')).toContain('#ffff00')
  // B2 holds 3, at first the highest of 3, 1 and 2, hence pure yellow. With 5 in B4 the scale goes
  // from 1 to 5 and 3 lies halfway: green is half of 255, rounded to 128, which gives #ff8000.
  await ask(page, 'set', 'B4', '5')
  await poll(() => colorsIn('B2')).toContain('#ff8000')
  await ask(page, 'cmd', 'undo')
})

test('numbers copied from another program are the same ones, pasted by the menu as by keys', async () => {
  await showSheet('Left')
  await page.evaluate(() => {
    // The listener catches the event before the program's own handlers and stops it there, so the
    // clipboard holds just this data, as if another program had copied it. It works once, and
    // later copies are untouched.
    const put = (event: ClipboardEvent) => {
      event.preventDefault()
      event.stopImmediatePropagation()
      event.clipboardData!.setData('text/plain', '5\t7')
      event.clipboardData!.setData(
        'text/html',
        '<html><head><meta name=ProgId content=Excel.Sheet></head><body><table><tr><td>5</td><td>7</td></tr></table></body></html>',
      )
    }
    window.addEventListener('copy', put, { capture: true, once: true })
    document.execCommand('copy')
  })
  for (const row of [11, 12]) {
    await ask(page, 'select', `F${row}:G${row}`)
    // The cells are percentages beforehand. If the paste kept that format, the 5 would be shown as
    // 500%.
    await ask(page, 'cmd', 'setStyle', { fmt: '0%' })
    if (row === 11) await page.keyboard.press('Control+v')
    else await ask(page, 'cmd', 'paste', 'all')
    await poll(() => shown(page, `F${row}`, `G${row}`)).toEqual(['5', '7'])
  }
})

test('the filter menu, Format Cells and Replace, by pointer and keys', async () => {
  await showSheet('Right')
  await page.mouse.click(...(await pointOf(page, 'A1', 0.1)))
  await page.getByRole('checkbox', { name: 'ink' }).click()
  await button('موافق').click()
  // Rows count from zero here, so 2 is row 3, the one with "ink".
  await poll(() => ask(page, 'hiddenRows')).toEqual([2])
  await poll(async () => (await ask(page, 'cellBox', 'A3')).h).toBe(0)

  await ask(page, 'select', 'A2:B2')
  await page.keyboard.press('Control+1')
  await page.getByRole('listbox', { name: 'الفئة' }).waitFor()
  await page.keyboard.press('ArrowDown')
  await page.getByRole('tab', { name: 'الحدود' }).click()
  await button('حد أيسر').click()
  await button('موافق').click()
  // In this right-to-left sheet column B is the left end of A2:B2 on screen. The button for the
  // left border therefore writes to B2, and there to `br`.
  await poll(() => ask(page, 'style', 'B2')).toEqual({ fmt: '0.00', br: { style: 'thin' } })
  await poll(() => colorsIn('B2', 'left')).not.toContain('#e2e4e7')

  await page.keyboard.press('Control+h')
  await page.getByLabel('البحث عن').fill('pen')
  await page.getByLabel('الاستبدال بـ').fill('ريشة')
  // The selection is still A2:B2, so the search is confined to it, and the message has to say so.
  await button('استبدال الكل').click()
  await page.getByText('تم استبدال 1 في التحديد.').waitFor()
  await page.keyboard.press('Escape')
  expect(await shown(page, 'A2', 'B2')).toEqual(['ريشة', '3.00'])
  // Three steps go back: the replacement, the format and the filter. Number format and border came
  // from one dialog and must count as one step, otherwise a row would still be hidden.
  for (let step = 0; step < 3; step++) await page.keyboard.press('Control+z')
  await poll(async () => [await shown(page, 'A2', 'B2'), await ask(page, 'hiddenRows')]).toEqual([
    ['pen', '3'],
    [],
  ])
})

test.each([
  ['Left', 0.5],
  ['Left', 2],
  ['Right', 1],
  ['Right', 2],
])('the last cell of the sheet is reached, pressed and edited: %s at %d', async (name, zoom) => {
  await showSheet(name)
  await ask(page, 'cmd', 'setZoom', zoom)
  await page.keyboard.press('Control+g')
  await page.getByLabel('المرجع').fill('XFD1048576')
  await page.keyboard.press('Enter')
  const pane = (await page.locator('[data-pane="main"]').boundingBox())!
  // The jump scrolls the grid some time after Enter. Only when the last cell lies above the lower
  // edge of the pane can it be pressed.
  await poll(async () => (await pointOf(page, 'XFD1048576'))[1]).toBeLessThan(pane.y + pane.height)
  // A1048575 lies in the frozen column, which has to show the same far rows as the main pane. The
  // last cell comes last because the typing below goes to whatever is selected.
  for (const cell of ['XFC1048574', 'A1048575', 'XFD1048576']) {
    await page.mouse.click(...(await pointOf(page, cell)))
    await poll(() => ask(page, 'selection')).toEqual([cell])
  }
  // The zoom serves as the value because it differs between the two runs on the same sheet, so the
  // second cannot pass on what the first left behind.
  await page.keyboard.type(`${zoom}\n`)
  await poll(() => shown(page, 'XFD1048576')).toEqual([String(zoom)])

  // The wheel moves by its own steps, however long the sheet is.
  const { y } = await ask(page, 'cellBox', 'XFD1048576')
  await page.mouse.wheel(0, -100)
  // Turning the wheel up moves the cell down by the same distance. A precision of -1 allows a
  // difference of less than 5 pixels.
  await poll(async () => (await ask(page, 'cellBox', 'XFD1048576')).y - y).toBeCloseTo(100, -1)
})

test('what is typed and pressed during a long step comes after it, in its order', async () => {
  // Each row yields two entries, a number in A and its double in B, and `flat` puts all of them in
  // one list. With 40,000 formulas a row insertion takes long enough for keys to arrive during it.
  const cells = Object.fromEntries(
    Array.from({ length: 40_000 }, (_, r) => [
      [`${r},0`, { v: r + 1 }],
      [`${r},1`, { f: `=A${r + 1}*2` }],
    ]).flat(),
  )
  cells['1,2'] = { v: 'Café Nil' }
  await openBook(program, page, 'long', { sheets: [{ name: 'Long', cells }] })
  await ask(page, 'select', 'A3')
  // `void` drops the promise, so the call returns while the insertion is still going on. Awaiting
  // it would leave nothing for the keys to overtake.
  await page.evaluate(() => void globalThis.__gridmont!.cmd('insert', 'rows'))
  await page.keyboard.type('new')
  await page.keyboard.press('Tab')
  await page.keyboard.type('notes')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Tab')
  // The column knows the rest.
  await page.keyboard.type('caf\n')
  await page.keyboard.type('4')
  await page.keyboard.press('Control+Enter')
  // The inserted row 3 takes the first three entries, and Enter after Tab returns to column A. The
  // old row 3 is now row 4, where 4 typed over 3 makes its formula 8. A5 holds the 4 of the old
  // row 4. Keys handled too early would have been moved down with the old rows.
  await poll(() => shown(page, 'A3', 'B3', 'C3', 'A4', 'B4', 'A5')).toEqual([
    ...['new', 'note', 'café Nil'],
    ...['4', '8', '4'],
  ])

  // The next step begins as soon as this one has ended, and comes before what waits.
  const sorted = page.evaluate(async () => {
    const { cmd, select, shown } = globalThis.__gridmont!
    await cmd('sort', true)
    const cells = [shown('A2'), shown('C9')]
    select('A2')
    void cmd('insert', 'rows')
    return cells
  })
  // The press has to wait for the insertion too. Written before it, "pressed" would have been
  // pushed down from C9 to C10.
  await page.mouse.click(...(await pointOf(page, 'C9')))
  await page.keyboard.type('pressed\n')
  await page.locator('.name-box').click()
  await page.keyboard.type('C12\n')
  await page.keyboard.type('named\n')
  expect(await sorted).toEqual(['40000', ''])
  await page.keyboard.press('Control+g')
  await page.keyboard.type('D9\n')
  await page.keyboard.type('far\n')
  await poll(() => shown(page, 'A2', 'A3', 'C9', 'C12', 'D9')).toEqual([
    ...['', '40000'],
    ...['pressed', 'named', 'far'],
  ])

  // A menu that a key asked for opens then, and takes the keys after it.
  await ask(page, 'select', 'A2')
  await page.evaluate(() => void globalThis.__gridmont!.cmd('insert', 'rows'))
  for (const key of ['ContextMenu', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key)
  const entryWithFocus = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('[role="menu"] .menu-item')].indexOf(document.activeElement!),
    )
  // The first arrow goes to entry 0 and the second to entry 1. While no menu has the focus the
  // search gives -1, so the poll cannot succeed early.
  await poll(entryWithFocus).toBe(1)
  await page.keyboard.press('Escape')
  await ask(page, 'select', 'A2')
  await page.evaluate(() => void globalThis.__gridmont!.cmd('insert', 'rows'))
  await page.keyboard.press('ContextMenu')
  await page.keyboard.type('حذف')
  await poll(() => page.evaluate(() => document.activeElement!.textContent)).toBe('حذف صفوف')
  await page.keyboard.press('Escape')

  // The way to the button for new sheets is gone in the same order.
  await ask(page, 'select', 'A2')
  await page.evaluate(() => void globalThis.__gridmont!.cmd('insert', 'rows'))
  // These keys walk to the button for new sheets and press it, all while the rows are being
  // inserted. Once another sheet is active, the text typed next must arrive in its A1.
  for (const key of ['F6', 'F6', 'Shift+Tab', 'Shift+Tab', 'Enter']) await page.keyboard.press(key)
  await poll(() => ask(page, 'sheetName')).not.toBe('Long')
  await page.keyboard.type('there\n')
  await poll(() => shown(page, 'A1')).toEqual(['there'])
})

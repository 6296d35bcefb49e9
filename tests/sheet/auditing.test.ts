// A wrong total is traced, watched and put right from the Formulas tab of the real window.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from '../program'
import { ask, openBook, poll, ready, shown } from './workbooks'

/**
 * Both tests run in this one window. Each opens its own book, but the watch pane may still be open
 * from the first test when the second begins.
 */
let program: Program
let page: Page

/**
 * Dialogs can stand one over another, so the last one is taken as the upper. In the second test
 * this sends the first Close to the calculation steps and the press after it to the error dialog
 * beneath.
 */
const dialog = () => page.getByRole('dialog').last()
const press = (name: string) => dialog().getByRole('button', { name, exact: true }).click()
const closed = () => poll(() => page.getByRole('dialog').count()).toBe(0)
const watchWindow = () => page.getByRole('region', { name: 'نافذة المراقبة' })
/**
 * The cell texts come as one flat list, six to a watched cell: book and sheet first, then address,
 * value and formula at the end. One watch therefore compares as a single array of six strings.
 */
const watched = () => watchWindow().getByRole('cell').allInnerTexts()

async function command(label: string): Promise<void> {
  await page.locator('[role="tab"][data-ar="صيغ"]').click()
  await page.locator(`button[data-ar="${label}"]`).first().click()
}

/**
 * Goes to the cell first and then types through the page, so the text lands wherever the jump left
 * the focus. The newline commits the entry. The target may be a name such as Rent or an address
 * with its sheet.
 */
async function enter(cell: string, text: string): Promise<void> {
  await ask(page, 'cmd', 'goToText', cell)
  await page.keyboard.type(`${text}\n`)
}

/**
 * The dialog is accepted without typing an address, so the cell has to be selected beforehand. The
 * command is pressed only if the pane is absent, which lets a later call reuse an open one.
 */
async function watch(cell: string): Promise<void> {
  await ask(page, 'cmd', 'goToText', cell)
  if (!(await watchWindow().count())) await command('نافذة المراقبة')
  await watchWindow().getByText('إضافة مراقبة…').click()
  await press('إضافة')
  await closed()
}

/**
 * Keys are zero-based "row,column" pairs. ['Rent', 9000] as the first row gives '0,0' with the
 * text and '0,1' with the number still a number, while a string that starts with "=" becomes a
 * formula.
 */
const cellsOf = (rows: (string | number)[][]) =>
  Object.fromEntries(
    rows.flatMap((row, r) =>
      row.map((v, c) => [`${r},${c}`, String(v).startsWith('=') ? { f: String(v) } : { v }]),
    ),
  )

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
// The optional call covers a start that failed before the variable was set.
afterAll(() => program?.stop())

test('a budget over three sheets: names, a trace to the wrong input, a watch, and a circle', async () => {
  // With the names in place the total is 9000 × 12 + 200 = 108200. Rent and Months are still
  // undefined here, so Costs!A1 depends on the step that makes names from the selection.
  await openBook(program, page, 'budget', {
    sheets: [
      {
        name: 'Inputs',
        cells: cellsOf([
          ['Rent', 9000],
          ['Months', 12],
        ]),
      },
      { name: 'Costs', cells: cellsOf([['=Rent*Months'], [200], ['=SUM(A1:A2)']]) },
      { name: 'Total', cells: cellsOf([['=Costs!A3']]) },
    ],
  })
  await ask(page, 'select', 'A1:B2')
  await command('إنشاء من التحديد')
  await press('موافق')
  await closed()
  await page.keyboard.press('Control+F3')
  await poll(() => dialog().innerText()).toContain('{9000}')
  await press('إغلاق')

  await ask(page, 'cmd', 'goToText', 'Costs!A3')
  // Each press goes one level further back. The first arrow ends in A3 (row index 2) and starts on
  // this sheet; the second ends in A1 (row index 0) and has no start here, because its inputs lie
  // on Inputs.
  await command('تتبع السابقات')
  await command('تتبع السابقات')
  const arrows: { from: object | null; to: { r: number } }[] = await ask(page, 'arrows')
  expect(arrows.map(({ from, to }) => [!!from, to.r])).toEqual([
    [true, 2],
    [false, 0],
  ])
  // Costs is still the active sheet, so this A1 holds =Rent*Months. One evaluation step replaces
  // the first name and leaves the second.
  await ask(page, 'select', 'A1')
  await command('تقييم الصيغة')
  await press('تقييم')
  await poll(() => dialog().innerText()).toContain('=9000*Months')
  await press('إغلاق')

  await watch('Total!A1')
  await poll(watched).toEqual(['budget', 'Total', '', 'A1', '108200', '=Costs!A3'])
  // 900 × 12 + 200 = 11000, carried through two sheets to the watched cell.
  await enter('Rent', '900')
  await poll(watched).toContain('11000')

  // This closes the circle Total!A1 → Costs!A3 → Costs!A2 → Total!A1. The status bar names the
  // cell on the current sheet, and the menu can lead to a member on another.
  await enter('Costs!A2', '=Total!A1')
  await poll(() => page.locator('.status-bar').innerText()).toContain('مراجع دائرية: A2')
  await command('خيارات تدقيق الأخطاء')
  await page.locator('.popover').getByText('Total!A1').click()
  expect(await ask(page, 'sheetName')).toBe('Total')
})

test('errors are walked across sheets, and no view shows a formula that its sheet hides', async () => {
  // The digits 4711 occur nowhere else in the book, so finding them in the page's markup would
  // mean that the hidden formula was shown.
  const hidden = { '0,0': { f: '=4711/0', s: { hiddenF: true } } }
  await openBook(program, page, 'errors', {
    sheets: [
      { name: 'Open', cells: cellsOf([['=NA()']]) },
      { name: 'Locked', cells: hidden, protect: { hash: '', salt: '', allow: [] } },
    ],
  })
  await watch('Locked!A1')
  // The value is shown, but the last column stays blank where the first test has its formula.
  await poll(watched).toEqual(['errors', 'Locked', '', 'A1', '#DIV/0!', ''])
  await ask(page, 'cmd', 'goToText', 'Open!B2')
  await command('تدقيق الأخطاء')
  await poll(() => dialog().innerText()).toContain('=NA()')
  await press('التالي')
  expect([await ask(page, 'sheetName'), ...(await shown(page, 'A1'))]).toEqual(['Locked', '#DIV/0!'])
  await press('إظهار خطوات الحساب…')
  // The steps open over the error dialog, so both are in the page when its markup is searched.
  await poll(() => page.getByRole('dialog').count()).toBe(2)
  expect(await page.locator('body').innerHTML()).not.toContain('4711/0')
  await press('إغلاق')
  // Of the two errors one is now ignored, which leaves the count at one of one.
  await press('تجاهل الخطأ')
  await poll(() => dialog().innerText()).toContain('1 من 1')
})

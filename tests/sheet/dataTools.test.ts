// Validation, subtotals and the list tools in the real program, from the ribbon and the keyboard.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../src/renderer/src/office'
import type { BookSheetData } from '../../src/renderer/src/sheet/model/records'
import { run } from '../outside'
import { type Program, startProgram } from '../program'
import { ask, chooseFile, notice, openBook, pointOf, poll, ready, shown } from './workbooks'

/**
 * Works the sheet window as a user does, through ribbon buttons, dialogs and keys, and compares
 * what the cells then show with results worked out beforehand. One program and one page are
 * started before the tests and shared by them, so a test begins by opening a book of its own.
 * Results are polled where they may reach the grid after the click has returned. The subtotals are
 * also calculated by LibreOffice from the saved file, as a second opinion.
 */
const SHARED = resolve(import.meta.dirname, '../../../shared/files/xlsx')

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
// If the start failed, `program` is still undefined, and without `?.` the clean-up would add an
// error of its own.
afterAll(() => program?.stop())

/**
 * The two Amman rows stand together, so subtotals by city make one group of them: 10 + 250 = 260.
 */
const SALES = [
  ['city', 'seller', 'sum'],
  ['Amman', 'Sara Haddad', 10],
  ['Amman', 'Omar Nasser', 250],
  ['Irbid', 'Lina Qasem', 7.5],
]

const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
const dialog = () => page.getByRole('dialog')
/**
 * Looks only inside the dialog, which has to be open by then.
 */
const field = (name: string) => dialog().getByLabel(name, { exact: true })

/**
 * Cells are keyed by row and column from zero, so 250 at `2,2` is C3. `sheet` is spread last and
 * can replace the name or the cells.
 */
async function open(title: string, sheet: BookSheetData = {}): Promise<void> {
  const cells = Object.fromEntries(SALES.flatMap((row, r) => row.map((v, c) => [`${r},${c}`, { v }])))
  await openBook(program, page, title, { sheets: [{ name: 'ورقة', cells, ...sheet }] })
  await page.getByText('بيانات', { exact: true }).click()
}

async function enter(title: string, cell: string, text: string): Promise<void> {
  await ready(page, title)
  await ask(page, 'select', cell)
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}

test('a new rule refuses, then only warns, and then says nothing', async () => {
  await open('rule')
  await ask(page, 'select', 'C2:C4')
  await button('التحقق من صحة البيانات').click()
  await field('السماح').selectOption('whole')
  await field('الحد الأدنى').fill('1')
  await field('الحد الأقصى').fill('100')
  await button('موافق').click()
  await enter('rule', 'C2', '500')
  expect(await notice(page)).toContain('المسموح: عدد صحيح بين 1 و 100')
  // The refused entry leaves the editor open, and typing before it has the focus could go
  // elsewhere. C2 must end as 50 and not 50050, so the new text has to replace the old.
  await page.locator('.cell-editor:focus').waitFor()
  await page.keyboard.type('50\n')
  await poll(() => shown(page, 'C2')).toEqual(['50'])

  await button('التحقق من صحة البيانات').click()
  await page.getByRole('tab', { name: 'تنبيه الخطأ' }).click()
  await field('النمط').selectOption('warning')
  await button('موافق').click()
  // The formula gives 50 * 3 = 150, above the limit of 100, so the warning comes only if the
  // result is checked and not the text.
  await enter('rule', 'C3', '=C2*3')
  expect(await notice(page)).toContain('هل تريد المتابعة؟')
  await poll(() => shown(page, 'C3')).toEqual(['150'])

  await button('التحقق من صحة البيانات').click()
  await page.getByRole('tab', { name: 'تنبيه الخطأ' }).click()
  await field('النمط').selectOption('off')
  await button('موافق').click()
  await enter('rule', 'C4', '7000')
  await poll(() => shown(page, 'C4')).toEqual(['7000'])
})

test.each([false, true])(
  'arrow, circles and strip stand by their cells at double size (right to left %s)',
  async rtl => {
    // Counted from zero, this is A2:A4. Only A4, with Irbid, is not in the list and gets a circle.
    const range = { top: 1, left: 0, bottom: 3, right: 0 }
    await open(`layers ${rtl}`, { rtl, validations: [{ range, type: 'list', a: 'Amman,Zarqa' }] })
    await ask(page, 'cmd', 'setZoom', 2)
    await ask(page, 'select', 'A2:A3')
    await page.keyboard.press(rtl ? 'Alt+Shift+ArrowLeft' : 'Alt+Shift+ArrowRight')
    await ask(page, 'data', 'circleInvalid')
    await page.locator('.outline-bracket').waitFor()
    const middle = async (selector: string) => {
      const { x, y, width, height } = (await page.locator(selector).boundingBox())!
      return [x + width / 2, y + height / 2]
    }
    // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.6 pixels.
    const near = (point: number[]) => point.map(at => expect.closeTo(at, -0.5))
    // The lower corner of A2 on the side where the columns go on: right, or left in a sheet from
    // right to left. The arrow lies just outside it.
    const [x, y] = await pointOf(page, 'A2', rtl ? 0 : 1, 1)
    await poll(() => middle('.validation-arrow')).toEqual(near([x + (rtl ? -9.5 : 9.5), y - 9.5]))
    const fourth = await pointOf(page, 'A4')
    expect(await middle('.validation-circle')).toEqual(near(fourth))
    const pane = (await page.locator('[data-pane="main"]').boundingBox())!
    const fold = '.outline-gutter [aria-label]'
    expect(await middle(fold)).toEqual(near([pane.x + (rtl ? pane.width - 9.5 : 9.5), fourth[1]]))

    await page.locator(fold).click()
    await poll(() => ask(page, 'rowsMeta')).toEqual({
      1: { lvl: 1, hidden: true },
      2: { lvl: 1, hidden: true },
    })
    await ask(page, 'select', 'A4')
    await page.keyboard.press('Alt+ArrowDown')
    await page.getByRole('option', { name: 'Zarqa' }).click()
    await poll(() => page.locator('.validation-circle').count()).toBe(0)
    expect(await shown(page, 'A4')).toEqual(['Zarqa'])
  },
)

test('subtotals are one step, and LibreOffice works out the same', async () => {
  await open('totals')
  await button('الإجمالي الفرعي').click()
  await button('موافق').click()
  // The new rows push the data down: Amman's total lands in row 4, Irbid's in row 6 and the grand
  // total in row 7.
  const totals = ['260', '7.5', '267.5']
  await poll(() => shown(page, 'C4', 'C6', 'C7')).toEqual(totals)
  await button('الإجمالي الفرعي').click()
  await field('استخدام الدالة').selectOption('4')
  await button('موافق').click()
  // The largest values stand in the same three cells, so the second run replaced the rows of the
  // first and did not add to them.
  await poll(() => shown(page, 'C4', 'C6', 'C7')).toEqual(['250', '7.5', '250'])
  await ready(page, 'totals')
  await page.keyboard.press('Control+Z')
  await poll(() => shown(page, 'C4', 'C6', 'C7')).toEqual(totals)

  const path = (name: string) => join(program.folder, name)
  // The answer must be ready before F12 asks for a path.
  program.answer({ kind: 'save', answer: path('totals.xlsx') })
  await page.keyboard.press('F12')
  await poll(() => existsSync(path('totals.xlsx'))).toBe(true)
  // Without the stored results it has to calculate.
  const file = openArchive(readFileSync(path('totals.xlsx')))
  // Only a value right after a formula goes. A typed number has no `</f>` before it and stays.
  const parts = file.names.map(name => ({
    name,
    content: file.text(name)!.replace(/<\/f><v>[^<]*<\/v>/g, '</f>'),
  }))
  writeFileSync(path('bare.xlsx'), writeArchive(parts))
  // With a profile of its own, the run does not meet a LibreOffice that is already open.
  const profile = `-env:UserInstallation=file://${path('profile')}`
  await run('soffice', [
    profile,
    '--headless',
    '--convert-to',
    'csv',
    '--outdir',
    program.folder,
    path('bare.xlsx'),
  ])
  const sums = readFileSync(path('bare.csv'), 'utf8')
    .split('\n')
    .map(line => line.split(',')[2])
  // Lines count from zero, so 3, 5 and 6 are rows 4, 6 and 7.
  expect([sums[3], sums[5], sums[6]]).toEqual(totals)
})

test('Flash Fill, the advanced filter and consolidation', async () => {
  await open('tools')
  // Enter moves on to D3, and Flash Fill starts from there with D2 as its example.
  await enter('tools', 'D2', 'Haddad')
  await page.keyboard.press('Control+E')
  await poll(() => shown(page, 'D3', 'D4')).toEqual(['Nasser', 'Qasem'])

  await ask(page, 'set', 'G1', 'sum')
  await ask(page, 'set', 'G2', '<100')
  await ask(page, 'select', 'A1')
  await button('خيارات متقدمة').click()
  await field('نطاق المعايير').fill('nowhere')
  await button('موافق').click()
  await page.getByText('نطاق القائمة أو نطاق المعايير غير صالح.').waitFor()
  await button('حسنًا').click()
  await field('نطاق المعايير').fill('G1:G2')
  await button('موافق').click()
  // Row 2 from zero is the one with 250, which fails `<100`.
  await poll(() => ask(page, 'hiddenRows')).toEqual([2])

  await ask(page, 'select', 'A8')
  await button('دمج').click()
  await field('المرجع').fill('A1:C4')
  await button('موافق').click()
  // Both Amman rows are added up, 10 + 250, although the filter has hidden the second.
  await poll(() => shown(page, 'C8', 'A9', 'C9', 'C10')).toEqual(['sum', 'Amman', '260', '7.5'])
})

test.skipIf(!existsSync(SHARED))('the outline and the lists of other programs’ files work', async () => {
  const choose = (name: string) => chooseFile(program, page, name, readFileSync(join(SHARED, name)))
  await choose('GroupTest.xlsx')
  await ready(page, 'GroupTest')
  expect(await page.locator('.outline-gutter').getByText('+').count()).toBeGreaterThan(0)
  await page.locator('.outline-gutter').getByText('4').click()
  // Even `hidden: false` would fail here, as the text is searched for the key.
  await poll(async () => JSON.stringify(await ask(page, 'rowsMeta'))).not.toContain('hidden')

  await choose('dataValidationTableRange.xlsx')
  await notice(page)
  await ready(page, 'dataValidation')
  await ask(page, 'select', 'B5')
  await button('القائمة').click()
  await page.getByRole('option', { name: 'Oregon' }).click()
  await poll(() => shown(page, 'B5')).toEqual(['Oregon'])
})

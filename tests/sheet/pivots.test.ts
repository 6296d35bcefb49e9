// From a sales file to a PivotChart, and the data form, in the real window.

import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { cellName } from '../../src/renderer/src/sheet/model/address'
import { runSync } from '../outside'
import { type Program, startProgram } from '../program'
import { ask, openBook, poll, ready, shown } from './workbooks'

/**
 * Both tests run in this one program and page. beforeAll opens a blank workbook, and the second
 * test loads its own book into the same page, so a dialog left open by the first would block it.
 */
let program: Program
let page: Page

/**
 * Tabs are excluded because one may carry the same label as a button, and the click would then
 * switch tabs.
 */
const control = (label: string) => page.locator(`button[data-ar="${label}"]:not([role="tab"])`).first()
const tab = (label: string) => page.locator(`[role="tab"][data-ar="${label}"]`).click()
const dialog = () => page.getByRole('dialog')

/**
 * Returns once no dialog is left, so the next step cannot act while the old one still covers the
 * sheet.
 */
async function submit(): Promise<void> {
  await dialog().locator('.primary').click()
  await poll(() => dialog().count()).toBe(0)
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

/**
 * The count is also the random seed, so equal arguments give an equal file. Amounts are quarters,
 * which binary fractions hold exactly, so the sums can be compared without rounding. A Riyadh row
 * is added under four keys: month and product, month total, product total and grand total. Rows of
 * the other city reach the file but not the sums, which is why the test filters by city.
 */
const SALES = `
import csv, json, random, sys
from collections import Counter
path, count, months = sys.argv[1], int(sys.argv[2]), int(sys.argv[3])
random.seed(count)
items = ['تمر', 'شاي', 'قهوة']
sums = Counter()
with open(path, 'w', encoding='cp1256', newline='') as file:
    out = csv.writer(file)
    out.writerow(['التاريخ', 'المنتج', 'المدينة', 'المبلغ'])
    for _ in range(count):
        month, item, city = random.randrange(months), random.choice(items), random.choice(['الرياض', 'جدة'])
        amount = random.randrange(1, 4000) / 4
        out.writerow([f'2026-{month + 1:02}-{random.randrange(1, 29):02}', item, city, amount])
        if city == 'الرياض':
            sums.update({(m, i): amount for m in (month, 'all') for i in (item, 'all')})
print(json.dumps([[sums[m, i] for i in [*items, 'all']] for m in [*range(months), 'all']]))
`

/** Writes the file in Windows-1256, and gives one city's sums by month and product, with their totals. */
const writeSales = (path: string, count: number, months: number): number[][] =>
  JSON.parse(runSync('python3', ['-c', SALES, path, String(count), String(months)]))

/** The numbers of the sheet's PivotTable, without its labels. */
async function figures(): Promise<number[][]> {
  const [{ out }] = await ask(page, 'pivots')
  const rows: number[][] = []
  // The heading row and the label column are skipped, while the totals at the bottom and right are
  // kept. Six months give B4:E10, seven rows of four numbers, the shape writeSales returns.
  for (let r = out.top + 1; r <= out.bottom; r++) {
    const names = Array.from({ length: out.right - out.left }, (_, i) => cellName(r, out.left + 1 + i))
    // A blank cell becomes 0, as a missing month and product does in the Python Counter.
    rows.push((await shown(page, ...names)).map(Number))
  }
  return rows
}

test('a filtered sales file is summed by month and product, and follows the file at Refresh All', async () => {
  const path = join(program.folder, 'sales.csv')
  const expected = writeSales(path, 300, 6)
  program.answer({ kind: 'open', answer: path })
  await ask(page, 'data', 'getData', 'csv')
  // The heading is found only if the Windows-1256 bytes were decoded correctly.
  await dialog().getByText('المدينة').first().waitFor()
  await dialog().getByText('إضافة شرط').click()
  await dialog().locator('select[data-ar="العمود"]').selectOption({ label: 'المدينة' })
  await dialog().getByLabel('القيمة').fill('الرياض')
  await submit()
  await poll(() => ask(page, 'sheetName')).toBe('sales')

  await tab('إدراج')
  await control('PivotChart').click()
  for (const role of ['التاريخ: صفوف', 'المنتج: أعمدة', 'المبلغ: قيم'])
    await dialog().getByLabel(role).click()
  await submit()
  await tab('تحليل PivotTable')
  await control('تجميع').click()
  await submit()
  await poll(figures).toEqual(expected)
  expect(await shown(page, 'B3', 'D3', 'A4', 'A9')).toEqual(['تمر', 'قهوة', 'يناير', 'يونيو'])
  await page.locator('.sheet-object[data-kind="chart"] img').waitFor()

  // With six months the total is in row 10, so these cells sit directly below the table.
  await ask(page, 'set', 'A11', 'ملاحظتي')
  await ask(page, 'set', 'B11', '=GETPIVOTDATA("المبلغ",A3,"المنتج","شاي","التاريخ","فبراير")')
  await ask(page, 'set', 'C11', '=GETPIVOTDATA("المبلغ",A3,"التاريخ","يونيو")')
  for (const [reference, sheet] of [
    ['sales!5:6', 'sales'],
    ["'ورقة PivotTable1'!5:5", 'ورقة PivotTable1'],
  ]) {
    await ask(page, 'cmd', 'goToText', reference)
    // The insert acts on the sheet in view, so the jump must have landed first.
    await poll(() => ask(page, 'sheetName')).toBe(sheet)
    await ask(page, 'cmd', 'insert', 'rows')
  }
  const shrunk = writeSales(path, 120, 3)
  await page.keyboard.press('Control+Alt+F5')
  await poll(figures).toEqual(shrunk)
  // The inserted row moved the note from A11 to A12. Three months now end with the total in row 7,
  // so the old rows below must be blank. February's tea is shrunk[1][1], and June no longer
  // exists, hence the error.
  expect(await shown(page, 'A8', 'E9', 'A11', 'A12', 'B12', 'C12')).toEqual([
    '',
    '',
    '',
    'ملاحظتي',
    String(shrunk[1][1]),
    '#REF!',
  ])
  const [{ chart }] = await ask(page, 'objectsFull')
  // Three months and three products under their headings: the total row and column stay out of the
  // chart.
  expect(chart.range).toBe('A3:D6')

  const grown = writeSales(path, 900, 4)
  await page.keyboard.press('Control+Alt+F5')
  await poll(figures).toEqual(grown)
})

test('the data form changes, adds and deletes records, and Escape keeps what was typed', async () => {
  const rows = [
    ['الاسم', 'العدد'],
    ['أمل', 1],
    ['بدر', 2],
  ]
  const cells = Object.fromEntries(rows.flatMap((row, r) => row.map((v, c) => [`${r},${c}`, { v }])))
  await openBook(program, page, 'people', { sheets: [{ name: 'People', cells }] })
  await tab('إدراج')
  await control('نموذج إدخال').click()
  await dialog().getByRole('button', { name: 'حذف' }).click()
  // Until the deletion shows, the 20 below could go into the record being removed.
  await dialog().getByText('1 من 1').waitFor()
  await dialog().getByLabel('العدد').fill('20')
  await dialog().getByRole('button', { name: 'التالي' }).click()
  await dialog().getByText('سجل جديد').waitFor()
  // Nothing is clicked first, so a new record must put the keyboard in its first box.
  await page.keyboard.type('Sara')
  await page.keyboard.press('Tab')
  await page.keyboard.type('30')
  await page.keyboard.press('Escape')
  await ready(page, 'people')
  expect(await shown(page, 'A2', 'B2', 'A3', 'B3')).toEqual(['بدر', '20', 'Sara', '30'])
})

// Data Analysis, Solver and the what-if tools, reached from the ribbon in the real window.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from '../program'
import { ask, openBook, poll, ready, shown } from './workbooks'

let program: Program
let page: Page

/**
 * Dialogs can stand on top of one another; the last is the one in front.
 */
const dialog = () => page.getByRole('dialog').last()
const press = (name: string) => dialog().getByRole('button', { name, exact: true }).click()
const closed = () => poll(() => page.getByRole('dialog').count()).toBe(0)

/**
 * The labels are clicked in order, so a menu comes first and its entry second.
 */
async function command(...labels: string[]): Promise<void> {
  await page.locator('[role="tab"][data-ar="بيانات"]').click()
  for (const label of labels) await page.locator(`button[data-ar="${label}"]`).first().click()
}

/**
 * Fields are filled in the order they are written, which matters where one field brings up others,
 * as the changing cells of a scenario do.
 */
async function fill(fields: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(fields))
    await dialog().getByLabel(label, { exact: true }).fill(text)
}

function open(title: string, rows: (string | number)[][]): Promise<void> {
  const cells = Object.fromEntries(
    rows.flatMap((row, r) =>
      row.map((v, c) => [`${r},${c}`, String(v).startsWith('=') ? { f: String(v) } : { v }]),
    ),
  )
  return openBook(program, page, title, { sheets: [{ name: 'Data', rtl: true, cells }] })
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

test('Solver, Goal Seek, a data table and a scenario summary work on one model', async () => {
  // The target is 3x + 5y, with x in A1 and y in B1. A3:C5 is laid out for the data table: the
  // formula in its corner, values for y along the top and values for x down the side.
  await open('mix', [[0, 0, '=3*A1+5*B1', '=2*B1', '=3*A1+2*B1'], [], ['=C1', 1, 2], [10], [20]])
  await ask(page, 'select', 'A1:B1')
  await command('Solver')
  await fill({ 'تعيين الهدف': 'C1' })
  // The limits are x ≤ 4, 2y ≤ 12 and 3x + 2y ≤ 18. The best point is x = 2, y = 6, where the last
  // two are met exactly and the target is 6 + 30 = 36.
  for (const [left, right] of Object.entries({ A1: '4', D1: '12', E1: '18' })) {
    await fill({ 'مرجع الخلية': left, القيمة: right })
    await press('إضافة')
  }
  await press('حل')
  await press('موافق')
  await closed()
  expect(await shown(page, 'A1', 'B1', 'C1')).toEqual(['2', '6', '36'])

  await command('تحليل ماذا لو', 'الاستهداف…')
  // With B1 at 6, 3 × A1 + 30 = 60 gives A1 = 10. Cancelling must bring back the 2 that Solver
  // found, on which the steps below build.
  await fill({ 'تعيين الخلية': 'C1', 'إلى القيمة': '60', 'بتغيير الخلية': 'A1' })
  await press('موافق')
  await poll(() => shown(page, 'A1')).toEqual(['10'])
  await press('إلغاء')
  await poll(() => shown(page, 'A1')).toEqual(['2'])

  await ask(page, 'select', 'A3:C5')
  await command('تحليل ماذا لو', 'جدول البيانات…')
  // The top row goes into B1 and the left column into A1: B4 is 3 × 10 + 5 × 1 = 35, and C5 is 3 ×
  // 20 + 5 × 2 = 70.
  await fill({ 'خلية إدخال الصف': 'B1', 'خلية إدخال العمود': 'A1' })
  await press('موافق')
  await poll(() => shown(page, 'B4', 'C5')).toEqual(['35', '70'])

  await command('تحليل ماذا لو', 'إدارة السيناريوهات…')
  await press('إضافة…')
  // The fields for A1 and B1 are named after the changing cells. The formula must use the
  // scenario's own A1: 1 × 4 = 4, so the result is 3 + 20 = 23. With the sheet's A1 of 2 it would
  // be 43.
  await fill({ 'الخلايا المتغيرة': 'A1:B1', A1: '1', B1: '=A1*4' })
  await press('موافق')
  await fill({ 'خلايا النتائج، مثل C10': 'C1' })
  await press('ملخص…')
  await closed()
  // The summary sets the present result, 36, beside that of the scenario, 23.
  expect(await shown(page, 'C3', 'B8', 'C8')).toEqual(['سيناريو 1', '36', '23'])
})

test('a regression and a forecast sheet are made from a list', async () => {
  const rows = [['t', 'y'], ...[3, 5, 8, 9, 10].map((y, i) => [i + 1, y])]
  await open('trend', rows)
  await command('تحليل البيانات', 'انحدار')
  await fill({ 'نطاق Y': 'B:B' })
  await press('موافق')
  // Without an X range the dialog stays open and keeps the Y range, so only the missing field is
  // filled afterwards.
  expect(await dialog().innerText()).toContain('راجع نطاق X.')
  await press('حسنًا')
  await fill({ 'نطاق X': 'A:A' })
  await press('موافق')
  await closed()
  // The means are 3 and 7, so the slope is 18 / 10 = 1.8 and the intercept 7 − 1.8 × 3 = 1.6.
  expect(await shown(page, 'B17', 'B18')).toEqual(['1.6', '1.8'])

  await page.getByText('Data', { exact: true }).click()
  await command('ورقة التوقعات')
  // The list ends at 5, so the forecast adds 6 and 7, which puts the last one in A8 and leaves A9
  // empty. A confidence of 150 % is out of range and is brought down to 0.99 in the formula.
  await fill({ 'نهاية التوقع': '7', 'فاصل الثقة %': '150' })
  await press('إنشاء')
  await page.locator('.sheet-object[data-kind="chart"] img').waitFor()
  expect(await shown(page, 'A8', 'A9')).toEqual(['7', ''])
  expect(await ask(page, 'formula', 'E8')).toContain(',0.99,')
})

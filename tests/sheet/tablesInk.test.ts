// Tables with slicers and a timeline, and ink under the pointer, in the real window.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { SheetObject } from '../../src/renderer/src/sheet/model/records'
import { type Program, startProgram } from '../program'
import { ask, drag, openBook, poll, ready, shown } from './workbooks'

let program: Program
let page: Page

/**
 * A label can stand on a ribbon tab as well as on a tool, so tabs are left out here and reached
 * through `tab`.
 */
const control = (label: string) =>
  page.locator(`[data-ar="${label}"]:is(button, input):not([role="tab"])`).first()
const tab = (label: string) => page.locator(`[role="tab"][data-ar="${label}"]`).click()

/**
 * Waits until no dialog is left, so that the keys and clicks that follow reach the grid and not a
 * closing dialog.
 */
async function submit(): Promise<void> {
  await page.getByRole('dialog').locator('[type="submit"]').click()
  await poll(() => page.getByRole('dialog').count()).toBe(0)
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
})
afterAll(() => program?.stop())

/**
 * Each amount fills its own decimal place, so a sum tells which rows went into it: 4300 is the
 * last two rows, 4321 is all four.
 */
const SALES = [
  ['المدينة', 'الصنف', 'التاريخ', 'المبلغ'],
  ['الرياض', 'تمر', '=DATE(2025,12,3)', 1],
  ['جدة', 'قهوة', '=DATE(2026,1,3)', 20],
  ['الرياض', 'قهوة', '=DATE(2026,1,9)', 300],
  ['الرياض', 'قهوة', '=DATE(2026,3,3)', 4000],
]

test('a table gets totals, a name, two slicers and a timeline; picks combine, and undo clears them', async () => {
  // Cells are keyed by row and column from zero. Text that starts with an equals sign becomes a
  // formula, so `1,2` holds `{ f: '=DATE(2025,12,3)' }` while `1,3` holds `{ v: 1 }`.
  const cells = Object.fromEntries(
    SALES.flatMap((row, r) =>
      row.map((v, c) => [`${r},${c}`, String(v).startsWith('=') ? { f: String(v) } : { v }]),
    ),
  )
  await openBook(program, page, 'sales', { sheets: [{ name: 'Sales', rtl: true, cells }] })
  await page.keyboard.press('Control+T')
  await submit()
  // Stands below the table and names it, so the rename further down has a formula outside the
  // table to rewrite.
  await ask(page, 'set', 'A10', '=SUM(Table1[المبلغ])')
  await tab('تصميم الجدول')
  await control('صف الإجمالي').click()
  await control('إعادة تسمية الجدول').click()
  await page.getByRole('dialog').getByRole('textbox').fill('مبيعات')
  await submit()
  await poll(() => ask(page, 'formula', 'A10')).toBe('=SUM(مبيعات[المبلغ])')

  // `across` is how far each new object is dragged aside. The first stays where it was put, so the
  // second and the third both find that place taken and land 32 lower; the third is not pushed
  // further, because the second has already been moved away.
  for (const [timeline, label, across] of [
    [false, 'المدينة', 0],
    [false, 'الصنف', -200],
    [true, 'التاريخ', -400],
  ] as const) {
    // The insert command works from the selection, so it is put back into the table before each
    // round.
    await ask(page, 'select', 'A1')
    await ask(page, 'ins', 'slicer', timeline)
    await page.getByRole('dialog').getByRole('combobox').selectOption({ label })
    await submit()
    const objects: SheetObject[] = await ask(page, 'objectsFull')
    // The object with the highest `z` is the one just inserted.
    expect(objects.sort((a, b) => b.z! - a.z!)[0].anchor).toMatchObject({ r: 0, dy: across ? 32 : 0 })
    const { x, y } = (await page.locator('.object-grip').boundingBox())!
    await drag(page, [x + 30, y + 8], [x + 30 + across, y + 8])
  }
  const value = (text: string) => page.locator('.slicer-button', { hasText: text })
  await value('الرياض').click()
  await value('قهوة').click()
  // D6 is the total row and counts only what the slicers leave: 300 + 4000. A10 sums the whole
  // column, hidden rows included: 1 + 20 + 300 + 4000.
  await poll(() => shown(page, 'D6', 'A10')).toEqual(['4300', '4321'])
  // A click and a Shift click choose a range from the first to the third button. It leaves out the
  // row of 3 March, so row 4 (from zero) joins rows 1 and 2, which the slicers had already hidden.
  await page.locator('.timeline-strip button').nth(0).click()
  await page
    .locator('.timeline-strip button')
    .nth(2)
    .click({ modifiers: ['Shift'] })
  await poll(() => ask(page, 'hiddenRows')).toEqual([1, 2, 4])

  // One undo for each pick: two slicer buttons, the click on the strip and the Shift click. A
  // cleared slicer has its buttons pressed, while a cleared timeline has none pressed, which is
  // why the selector looks for opposite values.
  for (let i = 0; i < 4; i++) await page.keyboard.press('Control+Z')
  await poll(() =>
    page.locator('.slicer-button[aria-pressed="false"], .timeline-strip [aria-pressed="true"]').count(),
  ).toBe(0)
  // The city in A3 becomes a formula on B2, so the later change of B2 alters a slicer value only
  // through recalculation. The button must follow the result, not what was typed in the column.
  await ask(page, 'set', 'A3', '=B2&"!"')
  await ask(page, 'set', 'B2', 'شاي')
  await value('شاي!').waitFor()

  await ask(page, 'select', 'A1')
  await control('تحويل إلى نطاق').click()
  // Both slicers and the timeline stay on the sheet and say that their table is gone, while the
  // sum in A10 must survive the loss of the name it used.
  await poll(() => page.getByText('الجدول غير موجود').count()).toBe(3)
  expect(await shown(page, 'A10')).toEqual(['4321'])
})

test.each([
  [true, 2],
  [false, 0.5],
])('ink stays under the pointer (right to left: %s, zoom %d, frozen panes)', async (rtl, zoom) => {
  await openBook(program, page, `ink${zoom}`, {
    sheets: [{ name: 'Ink', rtl, freezeRows: 1, freezeCols: 1 }],
  })
  await ask(page, 'cmd', 'setZoom', zoom)
  // Scrolls far from the origin, so that scroll offset, zoom, direction and frozen panes all take
  // part in turning a pointer position into a place on the sheet.
  await ask(page, 'cmd', 'goToText', 'BA200')
  await tab('رسم')
  await control('قلم').click()
  const strokes = page.locator('.sheet-object[data-kind="ink"]')
  // Allows 3 pixels between the centre of the first match and the point (500, y).
  const expectCentre = async (selector: string, y: number) => {
    const box = (await page.locator(selector).first().boundingBox())!
    expect(Math.hypot(box.x + box.width / 2 - 500, box.y + box.height / 2 - y)).toBeLessThan(3)
  }
  // Each stroke slants evenly around x = 500: the first runs from (400, 380) to (600, 420), so its
  // box is centred on (500, 400).
  for (const y of [400, 480, 560]) await drag(page, [400, y - 20], [600, y + 20])
  await poll(() => strokes.count()).toBe(3)
  await expectCentre('.sheet-object', 400)

  await control('ممحاة').click()
  // Crosses the first stroke at y = 400 and ends at 440, short of the second, which passes x = 500
  // at 480.
  await drag(page, [500, 340], [500, 440])
  await poll(() => strokes.count()).toBe(2)

  // The loop spans x 450 to 550 and y 520 to 600, so it holds only the middle half of the third
  // stroke and nothing of the second. The pointer is let go at the fourth corner without returning
  // to the start.
  await control('تحديد حر').click()
  await page.mouse.move(450, 520)
  await page.mouse.down()
  for (const [x, y] of [
    [550, 520],
    [550, 600],
    [450, 600],
  ])
    await page.mouse.move(x, y)
  await page.mouse.up()
  await expectCentre('.sheet-object[data-mark="selected"]', 560)
  await page.keyboard.press('Delete')
  // The stroke left is the middle one, which is why the replay is measured against y = 480.
  await poll(() => strokes.count()).toBe(1)

  // Measured by the page as it appears: a slow machine may miss the whole replay.
  await page.evaluate(() =>
    new MutationObserver(() => {
      // Keeps the distance on the body, where it can still be read after the replayed path has
      // gone.
      const line = document.querySelector('.sheet-replay path')?.getBoundingClientRect()
      if (line)
        document.body.dataset.away = String(
          Math.hypot(line.x + line.width / 2 - 500, line.y + line.height / 2 - 480),
        )
    }).observe(document.querySelector('.sheet-area')!, { childList: true, subtree: true }),
  )
  // The page is shared by both runs, so a distance from the earlier one could satisfy the poll at
  // once. With the value gone, `Number(undefined)` is NaN, which is not less than 3, and the poll
  // goes on waiting.
  await page.evaluate(() => delete document.body.dataset.away)
  await control('إعادة تشغيل الحبر').click()
  await poll(() => page.evaluate(() => Number(document.body.dataset.away))).toBeLessThan(3)
  await strokes.waitFor({ state: 'visible' })
})

// Views that outlast the program, two windows side by side, and help that rings the real controls.

import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { INTERFACE_TABLE } from '../../src/common/interface/table'
import { labelled } from '../../src/renderer/src/help/findTarget'
import { SHEET_ARTICLES } from '../../src/renderer/src/sheet/tools/help/articles'
import { SHEET_LESSONS } from '../../src/renderer/src/sheet/tools/help/lessons'
import { type Program, startProgram } from '../program'
import { reveal } from '../suite/documents'
import { ask, openBook, poll, ready } from './workbooks'

const TITLE = 'المخزون'

let program: Program
let page: Page

/**
 * The label is matched by `labelled` and not by the words on screen, so the Arabic names also work
 * while the interface is in English.
 */
const tab = (label: string, at = page) => at.locator(`[role="tab"]${labelled(label)}`).click()
const control = (label: string, at = page) => at.locator(`button${labelled(label)}:not([role="tab"])`).last()
const answer = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
/**
 * Row keys count from zero: hiding `2:3` gives `['1', '2']`.
 */
const hiddenRows = async () => Object.keys(await ask(page, 'rowsMeta'))
/** How far the grid is scrolled down. */
const scrolled = (at: Page) => at.locator('[data-pane="main"] .grid-scroll').evaluate(grid => grid.scrollTop)

/**
 * The command hides what is selected, so the selection has to come first.
 */
async function hideRows(rows: string): Promise<void> {
  await ask(page, 'select', rows)
  await ask(page, 'cmd', 'hide', 'rows', true)
}

/**
 * Brings the control into reach before clicking, for windows too narrow to show the whole ribbon.
 */
async function press(label: string, on = page) {
  await reveal(control(label, on))
  await control(label, on).click()
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  await page.getByText('مصنف فارغ').click()
  await ready(page, 'مصنف')
  const cells = Object.fromEntries(Array.from({ length: 300 }, (_, r) => [`${r},0`, { v: r }]))
  await openBook(program, page, TITLE, { sheets: [{ name: 'Data', rtl: true, cells }] })
})
afterAll(() => program?.stop())

test('sheet views and custom views come back after a restart', async () => {
  await tab('عرض')
  await control('جديد').click()
  // Hidden while a sheet view is active, so it belongs to that view. Row 5 is hidden only after
  // leaving it, which gives the two states different rows to be told apart by.
  await hideRows('2:3')
  await control('احتفاظ').click()
  await answer('موافق')
  await poll(() => page.locator('.status-bar').innerText()).toContain('عرض1')
  await control('خروج').click()
  await hideRows('5:5')
  await ask(page, 'select', 'B7')
  await ask(page, 'cmd', 'setZoom', 1.5)
  await control('طرق عرض مخصصة').click()
  await answer('إضافة…')
  await page.getByRole('dialog').getByLabel('الاسم').fill('للطباعة')
  await answer('موافق')
  await answer('إغلاق')
  await page.waitForTimeout(1000) // what is promised to outlast a crash is all but the last second

  // Ends the program without the orderly `stop`, so only what was already written can come back.
  // The old `page` dies with it and is replaced for the tests that follow.
  await program.kill()
  await program.run(['--app=sheet'])
  page = await program.window('sheet')
  await page.getByText(`${TITLE}.veltgrid`).click()
  await ready(page, TITLE)
  await tab('عرض')
  await page.getByRole('combobox', { name: 'عرض الورقة' }).selectOption('عرض1')
  // Rows 2 and 3 only: row 5 was hidden outside the view and must not show through.
  expect(await hiddenRows()).toEqual(['1', '2'])
  await control('طرق عرض مخصصة').click()
  await answer('إظهار')
  // The custom view was added outside the sheet view, so showing it swaps rows 2 and 3 for row 5
  // and brings back the zoom and the selected cell.
  expect([await hiddenRows(), await ask(page, 'zoom'), await ask(page, 'selection')]).toEqual([
    ['4'],
    1.5,
    ['B7'],
  ])
  // Later tests use the same window, so the zoom is put back.
  await control('100%').click()
})

test('two windows scroll together until that is turned off, and one is hidden and shown', async () => {
  await control('نافذة جديدة').click()
  const other = await program.window('sheet', 1)
  await ready(other, TITLE)
  await tab('عرض', other)
  await control('عرض جنبًا إلى جنب').click()
  // The choice is made in one window and must show in both.
  await poll(() => control('تمرير متزامن', other).getAttribute('aria-pressed')).toBe('true')
  await poll(() => control('تمرير متزامن').getAttribute('aria-pressed')).toBe('true')
  // Each window leads once, and the second target differs from the first, so neither passes by
  // standing still.
  for (const [leader, follower, top] of [
    [page, other, 3000],
    [other, page, 1000],
  ] as const) {
    await leader.locator('.grid-scroll').evaluate((grid, top) => grid.scrollTo({ top }), top)
    await poll(async () => Math.abs((await scrolled(follower)) - top)).toBeLessThan(100)
    // The follower may be off by less than 100, but the leader must stay exactly where it was put:
    // the follower's own scrolling must not push it back.
    expect(await scrolled(leader)).toBe(top)
  }
  await press('تمرير متزامن')
  await poll(() => control('تمرير متزامن', other).getAttribute('aria-pressed')).toBe('false')
  await press('عرض جنبًا إلى جنب')
  // Hides the second window from within itself. The first then lists it under its workbook's
  // title, and once it is back there is nothing left to show, so the button is disabled.
  await press('إخفاء', other)
  await press('إظهار')
  await page.locator('.menu-item', { hasText: TITLE }).click()
  await poll(() => control('إظهار').isDisabled()).toBe(true)
  await other.close()
})

test.each(['ar', 'en'])('every article and lesson step rings its control: %s', async language => {
  // The Arabic text is itself the key of the English one in the table.
  const say = (text: string) => (language === 'ar' ? text : INTERFACE_TABLE[text])
  const pane = (name: string) =>
    page
      .locator('.help-pane')
      .getByRole('button', { name: say(name) })
      .first()
  // Waits until the ring starts 5 pixels outside the control, give or take 2: for a control at x =
  // 100 the ring must begin between 93 and 97. A control without width counts as not shown, so a
  // ring around a hidden one does not pass.
  const rings = (selector: string) =>
    page.waitForFunction(selector => {
      const [ring, box] = ['.spotlight', selector].map(one =>
        document.querySelector(one)?.getBoundingClientRect(),
      )
      return ring && box?.width && Math.abs(ring.x + 5 - box.x) < 2 && Math.abs(ring.y + 5 - box.y) < 2
    }, selector)
  const button = (label = '') => `.rb-panel button${labelled(label)}`
  // Both keys are set before the reload, so the page starts with them. Progress in the lessons is
  // removed because the second language would otherwise begin with the marks earned in the first,
  // and the count at the end would prove nothing.
  await page.evaluate(language => {
    localStorage.setItem('quorvel.lang', language)
    localStorage.removeItem('gridmont:lessons')
  }, language)
  await program.reload(page)
  await ready(page, TITLE)
  await page.setViewportSize({ width: 1900, height: 900 }) // room for every group of the ribbon

  await page.keyboard.press('F1')
  await poll(() => page.locator('.help-pane .pane-row').count()).toBe(SHEET_ARTICLES.length)
  for (const { title, show } of SHEET_ARTICLES) {
    // An article without `show` points at no control.
    if (!show) continue
    await pane(title).click()
    await pane('أرني أين').click()
    await rings(button(show.button))
    await pane('إخفاء').click()
    // Back to the list, where the next title is looked for.
    await pane('رجوع').click()
  }
  await tab('مساعدة')
  await control('إظهار التدريب').click()
  for (const { title, steps } of SHEET_LESSONS) {
    await pane(title).click()
    for (const step of steps) {
      // A step names its target by a selector of its own or by the label of a ribbon button.
      await rings(step.target.selector ?? button(step.target.button))
      // The last step offers a button to finish in place of the one to go on.
      await pane(step === steps.at(-1) ? 'إنهاء' : 'التالي').click()
    }
  }
  // One mark for each finished lesson.
  expect(await page.locator('.help-lesson [role="img"]').count()).toBe(SHEET_LESSONS.length)
})

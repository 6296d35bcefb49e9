// What is short of room gives way and stays within reach: the ribbon, its tabs, panes and dialogs.

import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { type Program, startProgram } from '../program'
import { poll } from '../sheet/workbooks'
import { go } from './documents'

/**
 * The tests share one page, so each sets the window's size before it looks at anything.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram({ args: ['--app=sheet'] })
  page = await program.window('sheet')
  // The language is read on loading, hence the reload; `go` finds tabs and buttons by their
  // English names.
  await page.evaluate(() => localStorage.setItem('quorvel.lang', 'en'))
  await program.reload(page)
  await page.locator('.tile').first().click()
})
afterAll(() => program?.stop())

/** Without scrolling, the pointer at its middle is on it. */
const isInSight = (control: Locator) =>
  control.evaluate(element => {
    // A middle outside the window gives null, which no element contains. A button 60 wide at x 780
    // in a window of 800 has its middle at 810 and so counts as hidden, as does one that something
    // else covers.
    const { x, y, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })

test('at the usual width the small buttons of a full tab keep their names', async () => {
  await page.setViewportSize({ width: 1360, height: 880 })
  await go(page, 'Formulas')
  await poll(() => page.locator('.rb-label', { hasText: 'Trace Precedents' }).isVisible()).toBe(true)
})

test('in the smallest window no scroll bar of the grid, button of the strip or answer of a dialog is hidden', async () => {
  await page.setViewportSize({ width: 800, height: 600 })
  await go(page, 'Page Layout', 'Selection Pane')
  await poll(async () => {
    const [grid, pane] = await Promise.all(
      ['.sheet-area', '.side-pane'].map(at => page.locator(at).boundingBox()),
    )
    // The grid must end where the pane begins, with one pixel to spare for fractions.
    return grid!.x + grid!.width <= pane!.x + 1
  }).toBe(true)
  // The last button of the strip is the first to be pushed out.
  await poll(() => isInSight(page.locator('.rb-tabs-end > :last-child'))).toBe(true)
  await go(page, 'Review', 'Protect Sheet')
  await poll(() => isInSight(page.locator('.modal .primary'))).toBe(true)
})

test('a menu that has to scroll stays inside the window with its scroll bar', async () => {
  // The dialog of the test before is still open and would take the presses.
  await page.keyboard.press('Escape')
  await page.setViewportSize({ width: 800, height: 600 })
  await go(page, 'Home', 'Cell Styles')
  await poll(() =>
    page.locator('.popover').evaluate(menu => menu.getBoundingClientRect().right <= innerWidth),
  ).toBe(true)
})

// What a new user meets first: a real Arabic keyboard, a view that follows the work, and the empty page under the text.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { run } from '../outside'
import { type Program, startProgram } from '../program'

/**
 * All tests write in the same blank document, and each relies on the text, the layout of the
 * keyboard and the place that the one before left behind.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
  await page.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
  await page.locator('.doc-content .pw-header').waitFor()
})
afterAll(() => program?.stop())

/**
 * The keys go through the X server of the program's own display, not through the browser, so that
 * the keyboard layout takes part. Arguments are split at each blank and cannot contain one.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })
const paragraphs = () => page.locator('.workspace .doc-content > p')

/**
 * Looks at the last match only, and wants it whole: both its top and its bottom must lie within
 * the workspace.
 */
const isInSight = (selector: string) =>
  page.evaluate(selector => {
    const { top, bottom } = [...document.querySelectorAll(selector)].at(-1)!.getBoundingClientRect()
    const view = document.querySelector('.workspace')!.getBoundingClientRect()
    return top >= view.top && bottom <= view.bottom
  }, selector)

const PEACE = 'key 43 42 39 56 46' // the keys of H, G, S, B and L

test('the lam-alef key writes two letters, and bold outlasts a Backspace', async () => {
  await outside('setxkbmap', 'ara')
  await page.keyboard.press('Control+B')
  // The paragraph is empty again after the Backspace, and bold has to hold for what comes next.
  await page.keyboard.type('x')
  await page.keyboard.press('Backspace')
  await outside('xdotool', PEACE)
  // Five keys give six letters, since the B key writes both ل and ا.
  await expect.poll(() => paragraphs().locator('strong').allTextContents()).toEqual(['السلام'])
})

test('while somebody writes, with pauses, the words of the title bar stay as they are', async () => {
  // The first save has to be over, or its own change would be counted against the typing.
  await expect.poll(() => page.locator('.save-state').getAttribute('data-state')).toBe('saved')
  await page.locator('.title-bar').evaluate(bar => {
    // The mark stays once it is set, so even a change that lasts a moment is caught. Attributes
    // are not observed, and so setting the mark does not call the observer again.
    new MutationObserver(() => bar.toggleAttribute('data-moved', true)).observe(bar, {
      childList: true,
      characterData: true,
      subtree: true,
    })
  })
  for (const pause of [50, 700, 50]) {
    await page.keyboard.type('aaa', { delay: 60 })
    await page.waitForTimeout(pause)
  }
  expect(await page.locator('.title-bar').getAttribute('data-moved')).toBe(null)
  // Three times three letters were typed; nine Backspaces leave السلام for the next test.
  for (let i = 0; i < 9; i++) await page.keyboard.press('Backspace')
})

test('a click below the text ends the selection, and the view follows to a new page', async () => {
  await page.keyboard.press('Shift+Home')
  // If the selection survived this click, the '!' would replace the word instead of following it.
  await page.locator('.pw-fill').click({ position: { x: 100, y: 100 } })
  await page.keyboard.type('!')
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => page.locator('.pw-header').count()).toBe(2)
  await expect.poll(() => isInSight('.doc-content > p')).toBe(true)
  expect(await paragraphs().first().textContent()).toBe('السلام!')
})

test('a hit is shown while the search is typed, and undo follows Replace All', async () => {
  await page.keyboard.press('Control+H')
  const query = page.getByRole('searchbox', { name: 'بحث', exact: true }).last()
  // xdotool types into whatever has the focus, here still with the Arabic layout of the first
  // test.
  await query.focus()
  await outside('xdotool', PEACE)
  await expect.poll(() => query.inputValue()).toBe('السلام')
  // The word is on the first page while the view was on the second, so the view has to move.
  await expect.poll(() => isInSight('.search-hit')).toBe(true)
  await page.getByRole('button', { name: 'استبدال الكل' }).click()
  // The replacement was left empty, so only the '!' remains.
  await expect.poll(() => paragraphs().first().textContent()).toBe('!')
  await page.keyboard.press('Control+Z')
  await expect.poll(() => paragraphs().first().textContent()).toBe('السلام!')
})

test('typing, cutting and pasting within a moment are undone one by one', async () => {
  await page
    .locator('.pw-fill')
    .last()
    .click({ position: { x: 100, y: 100 } })
  const line = () => paragraphs().last().textContent()
  // No pause between the keys: grouping by time alone would join them into one step. The first
  // undo takes back the paste, the second the cut.
  for (const key of ['O', 'n', 'e', 'Shift+Home', 'Control+X', 'Control+V']) await page.keyboard.press(key)
  await expect.poll(line).toBe('One')
  await page.keyboard.press('Control+Z')
  await expect.poll(line).toBe('')
  await page.keyboard.press('Control+Z')
  await expect.poll(line).toBe('One')
})

// Reviewing a presentation in the real program: replacing, spelling, synonyms, translation, comments and changes.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { Deck, plainText, type SlideData, textOf } from '../../src/renderer/src/point/model'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'
import { type Program, startProgram } from '../program'
import { device, sessionOf } from '../wordDocuments'
import { addDeck, command, deckOf, leaveDeck, openDeck, openTextAt } from './decks'

/**
 * The tags and the line break must reach the text box exactly as they stand here. If the answer
 * were read as markup, the tags would vanish and the comparison would fail.
 */
const TRANSLATION = '<b>كبير</b>\nسطر'
const PATIENT = { timeout: 20_000 }

let program: Program
let page: Page
let decks = 0

/**
 * Answers the program's translation requests. The source text travels in the request's URL, so
 * translating the word "broken" yields status 500 with an empty body, and other text yields
 * TRANSLATION.
 */
const service = createServer((request, response) => {
  const isDown = request.url!.includes('broken')
  response.writeHead(isDown ? 500 : 200, { 'content-type': 'application/json' })
  response.end(
    isDown ? '' : JSON.stringify({ responseStatus: 200, responseData: { translatedText: TRANSLATION } }),
  )
})

const slide = (id: string, text: string, fields?: Partial<SlideData>) =>
  slideOf(id, [el('t', { ph: 'title', x: 80, y: 40, w: 1100, h: 200, text: textOf([text]) })], fields)

/**
 * One program serves all the tests here, so the counter gives each deck its own title for openDeck
 * to find: review-1, review-2 and so on.
 */
async function open(...slides: SlideData[]) {
  const title = `review-${++decks}`
  const docId = await addDeck(page, title, { theme: 'plain', slides })
  await openDeck(page, title)
  return { title, docId }
}

/**
 * Exact matching keeps "إدراج" from also finding "إدراج large". Where several buttons share a
 * name, the last one in the page is taken.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
const field = (name: string) => page.getByRole('textbox', { name, exact: true })
/**
 * Flattens the deck in slide order: the texts of a slide's boxes, then its notes if it has some.
 * Two slides, the second with notes, give three strings.
 */
const texts = async () =>
  (await deckOf(page)).slides.flatMap(({ els, notes }) => [
    ...els.map(({ text }) => plainText(text)),
    ...(notes ? [notes] : []),
  ])
const expectTexts = (...expected: unknown[]) => expect.poll(texts, PATIENT).toEqual(expected)

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known only once the server listens. The
  // program gets the address through its environment, so it has to start after this.
  await new Promise<void>(resolve => service.listen(0, '127.0.0.1', resolve))
  const QUORVEL_TRANSLATE_URL = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  program = await startProgram({ args: ['--app=point'], env: { QUORVEL_TRANSLATE_URL } })
  page = await program.window('point')
})
afterEach(() => leaveDeck(page))
afterAll(async () => {
  await program?.stop()
  service.close()
})

test('the keys find and replace, and undo takes Replace All back', async () => {
  await open(slide('a', 'قطة'), slide('b', 'قطة وقطة'))
  await page.keyboard.press('Control+h')
  await page.keyboard.type('كلب')
  await page.keyboard.press('Tab')
  await page.keyboard.type('جرو')
  // Going back has to select the old search word; otherwise the next word would be added to it and
  // match nothing.
  await page.keyboard.press('Shift+Tab')
  await page.keyboard.type('قطة')
  // Searching backwards lands in the second slide's box, so the single replacement below changes
  // the first word there and leaves slide a alone.
  await page.keyboard.press('Shift+Enter')
  await page.locator('.find-count', { hasText: '2 / 2' }).waitFor()
  await page.keyboard.press('Tab')
  await page.keyboard.type('هرة')
  await page.keyboard.press('Enter')
  await expectTexts('قطة', 'هرة وقطة')
  await button('استبدال الكل').click()
  await expectTexts('هرة', 'هرة وهرة')
  // One undo reverts both changes of Replace All, but not the single replacement made before it.
  await page.keyboard.press('Control+z')
  await expectTexts('قطة', 'هرة وقطة')
  await page.keyboard.press('Escape')
  await expect.poll(() => page.locator('.find-bar').count()).toBe(0)
})

test('F7 corrects Arabic and English words in boxes and notes', async () => {
  await open(slide('a', 'speling one'), slide('b', 'في مدرسسة', { notes: 'more speling' }))
  await page.keyboard.press('F7')
  await page.getByRole('option', { name: 'spelling', exact: true }).click()
  // This must correct the notes of slide b together with the title of slide a, so that the next
  // marked word is the Arabic one.
  await button('تغيير الكل').click()
  await page.locator('mark', { hasText: 'مدرسسة' }).waitFor()
  await expect.poll(() => field('تغيير إلى').inputValue(), PATIENT).not.toBe('') // the first suggestion
  await field('تغيير إلى').fill('مدرسة')
  await page.keyboard.press('Enter')
  await page.getByText('اكتمل التدقيق الإملائي').waitFor()
  await page.keyboard.press('Escape')
  await expectTexts('spelling one', 'في مدرسة', 'more spelling')
})

test('a synonym takes the place of the word at the caret, and a translation goes in as plain text', async () => {
  await open(slide('a', 'very big'))
  await openTextAt(page, 600, 220)
  await page.keyboard.press('Shift+F7')
  await button('إدراج large').click()
  await expectTexts('very large')

  await page.keyboard.press('Control+a')
  await command(page, 'translate')
  await button('ترجمة').click()
  await button('إدراج').click()
  await expectTexts(TRANSLATION)
  await field('النص الأصلي').fill('broken')
  await button('ترجمة').click()
  await page.locator('.translator [role="alert"]').waitFor()
  // A failed request must leave no step in the undo history: a single undo still takes back the
  // translation inserted before it.
  await command(page, 'undo')
  await expectTexts('very large')
})

test('what another device did is listed, also after reopening, until it is marked as read', async () => {
  const { title, docId } = await open(slide('a', 'one'), slide('b', 'two'), slide('c', 'three'))
  const other = device(await sessionOf(page), docId, title)
  await other.synced
  const theirs = new Deck(other.ydoc)
  await command(page, 'newComment')
  await field('تعليق جديد').fill(' راجع الأرقام ')
  await page.keyboard.press('Control+Enter')
  await expect.poll(() => theirs.slide('a')?.comments?.[0].text, PATIENT).toBe('راجع الأرقام')
  theirs.setSlide('b', { comments: [{ id: 'x', author: 'سارة', text: 'جميل', at: 1 }] })
  theirs.updateEl('c', 't', { text: textOf(['الخاتمة']) })
  // The two dots belong to slides b and c, which the other device changed. The comment written
  // here on slide a earns none.
  await expect.poll(() => page.locator('.change-dot').count(), PATIENT).toBe(2)
  other.close()

  await leaveDeck(page)
  await openDeck(page, title)
  await command(page, 'showPanel', 'changes')
  const rows = page.locator('.review-row > b')
  // A row shows the slide's number and its present title, so slide c appears under the text it has
  // just been given.
  await expect.poll(() => rows.allTextContents(), PATIENT).toEqual(['2. two', '3. الخاتمة'])
  await rows.first().click()
  await page.locator('.comments-marker').click()
  await page.locator('.comment-card', { hasText: 'جميل' }).waitFor()
  await command(page, 'showPanel', 'changes')
  await button('وضع علامة على الكل كمقروء').click()
  await page.getByText('لا توجد تغييرات جديدة.').waitFor()
  expect(await page.locator('.change-dot').count()).toBe(0)
})

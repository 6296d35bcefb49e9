// Ink, the selection pane and the outline in the real program, with the pointer.
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { plainText, textOf } from '../../src/renderer/src/point/model'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'
import { type Program, startProgram, until } from '../program'
import { addDeck, command, deckOf, onStage, openDeck } from './decks'

/**
 * The tests share one program and one deck and must run in the order written: the two pieces of
 * ink cut in the first are counted in the second, the diamond drawn there is renamed in the third,
 * and its new place in the stack shifts the index that the fourth reads.
 */
let program: Program
let page: Page

/**
 * Takes the last match, since Playwright refuses to click a locator that finds several buttons
 * with the same label.
 */
const press = (label: string) => page.locator(`button[data-ar="${label}"]`).last().click()
const pickPen = (index: number) => page.locator('[data-pen] button').nth(index).click()
const elements = async (slide = 0) => (await deckOf(page)).slides[slide].els

/**
 * Takes x and y by turns, in stage units, and leaves the button down, so that something can happen
 * in mid-stroke. The caller must release it.
 */
async function hold(...flat: number[]): Promise<void> {
  for (let i = 0; i < flat.length; i += 2) {
    await page.mouse.move(...(await onStage(page, flat[i], flat[i + 1])), { steps: i ? 6 : 1 })
    if (!i) await page.mouse.down()
  }
}

async function draw(...flat: number[]): Promise<void> {
  await hold(...flat)
  await page.mouse.up()
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
  const words = [
    el('title', { ph: 'title', w: 900, text: textOf(['عنوان']) }),
    el('body', { ph: 'body', y: 200, w: 900, text: textOf(['أولًا'], true) }),
  ]
  const second = slideOf('b', words, { layout: 'titleContent' })
  await addDeck(page, 'حبر', { theme: 'plain', slides: [slideOf('a'), second, slideOf('c')] })
  await openDeck(page, 'حبر')
})
afterAll(() => program.stop())

test('a line along the turned ruler is cut, lassoed, moved and replayed', async () => {
  await press('رسم')
  await press('مسطرة')
  await page.locator('.ink-ruler').hover()
  await page.keyboard.down('Shift')
  await page.mouse.wheel(0, 100)
  await page.keyboard.up('Shift')
  await page.locator('.ink-ruler', { hasText: '15°' }).waitFor()
  await pickPen(1)
  await draw(380, 345, 600, 600, 900, 490)
  await press('مسطرة')
  const [line] = await elements()
  // The pointer strays to 600, 600 on its way, so only a stroke held to the ruler comes out as a
  // single straight piece.
  expect(line.path).toMatch(/^M \S+ \S+ L \S+ \S+$/)
  // Math.PI / 12 is 15°, so the ratio should be near 0.268; one digit allows 0.05 either way.
  expect((line.h - 8) / (line.w - 8)).toBeCloseTo(Math.tan(Math.PI / 12), 1)

  await press('خيارات الممحاة')
  await press('ممحاة النقاط')
  await draw(640, 300, 640, 500)
  // Sorted by x so that pieces[0] is the left piece, the one the lasso goes round next.
  const pieces = (await elements()).toSorted((a, b) => a.x - b.x)
  expect(pieces).toMatchObject([{ line: '#e81123' }, { line: '#e81123' }])

  await press('تحديد بالحبل')
  // The loop reaches from x 300 to the cut at 640, so the left piece lies inside it and the right
  // one does not.
  await draw(300, 250, 640, 250, 640, 500, 300, 500)
  expect(await page.evaluate(() => __slidmere!.selected())).toEqual([pieces[0].id])
  // The press lands close to the lassoed line and drags it up by 200; the check asks for 150,
  // which leaves some play.
  await draw(500, 368, 500, 168)
  expect((await elements()).find(({ id }) => id === pieces[0].id)!.y).toBeLessThan(pieces[0].y - 150)

  await press('إعادة تشغيل الحبر')
  await until(async () => !(await command(page, 'replaying')))
  await page.locator('.hit path').first().waitFor()
})

test('a stroke whose slide goes is dropped, and the pen writes on', async () => {
  await page.evaluate(() => __slidmere!.goTo(2))
  await pickPen(0)
  await press('حبر إلى شكل')
  await hold(100, 100, 300, 200)
  await command(page, 'deleteSlide')
  await page.mouse.up()
  // Slide a holds its two pieces of ink, b its title and body. A stroke that fell onto the slide
  // shown next would give 2 and 3.
  expect((await deckOf(page)).slides.map(({ els }) => els.length)).toEqual([2, 2])
  await draw(600, 400, 700, 480, 602, 560, 500, 478, 597, 403)
  expect((await elements(1)).at(-1)).toMatchObject({ shape: 'diamond', fill: 'none' })
  await page.keyboard.press('Escape')
  expect(await command(page, 'ink')).toBeNull()
})

test('the selection pane renames, reorders and hides', async () => {
  await command(page, 'showPanel', 'selection')
  const pane = page.locator('.side-pane')
  // Escape must drop the new name, or the second round would not find the old one to double-click.
  // Enter keeps it, without the spaces around it.
  for (const key of ['Escape', 'Enter']) {
    await pane.getByRole('button', { name: 'شكل 1', exact: true }).dblclick()
    await pane.getByLabel('اسم العنصر').fill(' معيّن ')
    await page.keyboard.press(key)
  }
  await press('إرسال للخلف خطوة')
  await pane.getByRole('button', { name: 'إخفاء معيّن' }).click()
  expect(await elements(1)).toMatchObject([{ id: 'title' }, { name: 'معيّن', hide: true }, { id: 'body' }])
  expect(await command(page, 'hasSelection')).toBe(false)
})

test('typing in the outline goes to that slide and keeps its list', async () => {
  await page.evaluate(() => __slidmere!.goTo(0))
  await command(page, 'setView', 'outline')
  await page.getByLabel('نص الشريحة 2').click()
  await page.keyboard.press('Control+End')
  await page.keyboard.type('\nثانيًا')
  // The body is at index 2, no longer 1, because the diamond was sent behind it in the test
  // before.
  const { text } = (await elements(1))[2]
  expect([plainText(text), text?.content?.[0].type]).toEqual(['أولًا\nثانيًا', 'bulletList'])
  expect(await page.evaluate(() => __slidmere!.slideIndex())).toBe(1)

  await page.keyboard.press('Control+m')
  await page.locator('.outline-entry:nth-child(3) input:focus').waitFor()
  await page.keyboard.type('فصل')
  expect(plainText((await elements(2))[0].text)).toBe('فصل')
})

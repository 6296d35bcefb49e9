// A letter from the first word to the PDF, as a person writes it: with keys, pointer and ribbon.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'

/**
 * One letter is carried through all the tests in order: later ones rely on its heading, list,
 * table and sentence count, and undo what would disturb the next.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
  await page.getByRole('button', { name: 'مستند فارغ', exact: true }).click()
  // text is declared further down, which works because the hook runs only after the whole module
  // has been evaluated.
  await text().waitFor()
})
afterAll(() => program?.stop())

const text = () => page.locator('.doc-content')
/**
 * Without exact, Playwright would also accept names that merely contain this one.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const tab = (name: string) => page.getByRole('tab', { name, exact: true })
const write = (words: string) => page.keyboard.type(words)
/**
 * Chains the keys so that each is pressed only after the one before has finished; calls started
 * together could overlap.
 */
const press = (...keys: string[]) =>
  keys.reduce((done, key) => done.then(() => page.keyboard.press(key)), Promise.resolve())

/**
 * Has to be a multiple of 4, because the letter grows by four sentences a paste; the search test
 * expects the same number of matches.
 */
const SENTENCES = 40
const SENTENCE =
  'نشكر لكم حسن تعاونكم معنا طوال السنة الماضية، ونرجو أن يستمر هذا العمل المشترك لما فيه خير المؤسستين. '

/** The paragraph with the caret, which then stands at its end. */
async function copyParagraph() {
  await button('تحديد').click()
  await button('تحديد الفقرة').click()
  await button('نسخ').click()
  // In right-to-left text the left arrow collapses the selection to its end, so the next paste
  // adds to the paragraph instead of replacing it.
  await press('ArrowLeft')
}

/**
 * The sentence holds this word once, and splitting gives one piece more than there are matches.
 * After the replacing test the count would be 0.
 */
const sentences = async () => (await text().innerText()).split('المؤسستين').length - 1

/**
 * Waits for the new total, so that no paste starts before the last one has landed.
 */
async function paste(expected: number) {
  await button('لصق').click()
  await expect.poll(sentences).toBe(expected)
}

test('the letter is written: heading, paragraphs, quotation, list and table', async () => {
  await button('عنوان 1').click()
  await write('خطاب شكر')
  await press('Enter')
  await expect.poll(() => button('عادي').getAttribute('aria-pressed')).toBe('true')
  await write(SENTENCE)
  await copyParagraph()
  // The single sentence is pasted three times to make a paragraph of four. That paragraph is then
  // copied and pasted nine times, with totals 8, 12 and so on up to 40.
  for (let i = 2; i <= 4; i++) await paste(i)
  await copyParagraph()
  for (let i = 8; i <= SENTENCES; i += 4) {
    await press('Enter')
    await paste(i)
  }
  await press('Enter')

  await button('أنماط أخرى').click()
  await button('اقتباس').click()
  await write('Well begun is half done.')
  // The first Enter opens an empty line in the quotation and the second leaves it; the list below
  // is left the same way.
  await press('Enter', 'Enter')

  await button('تعداد نقطي').click()
  await write('البند الأول')
  await press('Enter')
  await write('البند الثاني')
  await press('Enter', 'Enter')

  await tab('إدراج').click()
  await button('جدول').click()
  // Three columns by two rows, hence the 2 rows and 6 cells counted below.
  await button('3 × 2').click()
  await write('الصنف')
  await press('Tab')
  await write('الكمية')
  await press('Control+End')

  await expect.poll(() => text().locator('h1').textContent()).toBe('خطاب شكر')
  expect(await text().locator('blockquote').innerText()).toContain('Well begun is half done.')
  expect(await text().locator('ul li').count()).toBe(2)
  expect(await text().locator('tr').count()).toBe(2)
  expect(await text().locator('td, th').count()).toBe(6)
  // The caret went to the end with Control+End, so it is on the last page; the PDF test counts the
  // same two pages.
  await page.getByText('صفحة 2 من 2').waitFor()
  // The quotation runs from the left, the letter around it from the right.
  const directions = await text().evaluate(letter =>
    ['h1', 'blockquote p'].map(part => getComputedStyle(letter.querySelector(part)!).direction),
  )
  expect(directions).toEqual(['rtl', 'ltr'])
})

test('the ribbon shows what stands at the caret, and formats what is selected', async () => {
  await tab('الرئيسية').click()
  await text().locator('h1').click()
  await expect.poll(() => button('عنوان 1').getAttribute('aria-pressed')).toBe('true')
  await text().locator('li').first().click()
  await expect.poll(() => button('تعداد نقطي').getAttribute('aria-pressed')).toBe('true')

  await press('Home', 'Shift+End')
  await button('عريض').click()
  await page.getByRole('combobox', { name: 'حجم الخط' }).selectOption('16')
  // Typed in small letters on purpose: the look read below must name the font 'Tahoma'.
  await page.getByRole('combobox', { name: 'نوع الخط' }).fill('tahoma')
  await press('Enter')
  await button('لون الخط').click()
  await button('#c00000').click()
  const look = await text()
    .locator('li')
    .first()
    .evaluate(item => {
      // The formatting sits on elements inside the list item, so the style is read from the parent
      // of its first piece of text; the item itself would not show it.
      const words = document.createTreeWalker(item, NodeFilter.SHOW_TEXT).nextNode()!.parentElement!
      const { fontWeight, fontFamily, fontSize, color } = getComputedStyle(words)
      return { fontWeight, fontFamily, fontSize, color }
    })
  expect(look).toMatchObject({ fontWeight: '700', color: 'rgb(192, 0, 0)' })
  expect(look.fontFamily).toContain('Tahoma')
  // The size is chosen in points and computed in pixels, at 0.75 points each: 16 becomes about
  // 21.33.
  expect(Number.parseFloat(look.fontSize)).toBeCloseTo(16 / 0.75, 1)
  // An Arabic keyboard writes its own letter with the key of B.
  await text().evaluate(letter =>
    letter.dispatchEvent(
      new KeyboardEvent('keydown', {
        key: 'لا',
        code: 'KeyB',
        ctrlKey: true,
        bubbles: true,
        cancelable: true,
      }),
    ),
  )
  // Bold was switched on above, so its going off shows that the shortcut follows the physical key
  // and not the letter.
  await expect.poll(() => button('عريض').getAttribute('aria-pressed')).toBe('false')
})

test('the right button keeps the selected cells, and the zoom keeps the caret in view', async () => {
  const cells = text().locator('td, th')
  // Cells are counted along the rows, three to a row, so index 4 is the middle of the second row.
  // The drag spans a rectangle of two by two, indexes 0, 1, 3 and 4.
  await cells.first().dragTo(cells.nth(4))
  await expect.poll(() => text().locator('.selectedCell').count()).toBe(4)
  await cells.first().click({ button: 'right' })
  expect(await page.getByRole('menuitem', { name: 'نسخ' }).isEnabled()).toBe(true)
  expect(await text().locator('.selectedCell').count()).toBe(4)
  await press('Escape')

  await text().locator('li').last().click()
  // Measured from the window's edge, so it stays put only if the view scrolls along with the zoom.
  const place = async () => (await text().locator('li').last().boundingBox())!.y
  const before = await place()
  // Ends at 1, so that the widths measured in the next test are at normal size.
  for (const zoom of ['0.75', '2', '1']) {
    await page.getByRole('slider', { name: 'التكبير' }).fill(zoom)
    await expect.poll(async () => Math.abs((await place()) - before)).toBeLessThan(40)
  }
})

test('the margins change from the Layout tab, and undo brings them back', async () => {
  const width = () =>
    text()
      .locator('h1')
      .evaluate(heading => heading.getBoundingClientRect().width)
  const before = await width()
  await tab('تخطيط').click()
  await button('الهوامش').click()
  await button('هوامش عريضة').click()
  await expect.poll(width).toBeLessThan(before - 100)
  // The click gives the keyboard back to the text after the ribbon menu, before the undo key is
  // pressed.
  await text().locator('h1').click()
  await press('Control+z')
  await expect.poll(width).toBe(before)
  await button('الهوامش').click()
  await button('هوامش ضيقة').click()
  await expect.poll(width).toBeGreaterThan(before + 50)
})

test('a word is found and replaced everywhere', async () => {
  await press('Control+h')
  // Typed without a click, so the search field must have the focus as soon as the bar opens.
  await write('المؤسستين')
  await page.getByText(`1 من ${SENTENCES}`).waitFor()
  await page.getByRole('textbox', { name: 'استبدال بـ' }).fill('الشركتين')
  await button('استبدال الكل').click()
  await page.getByText(`تم استبدال ${SENTENCES} نتيجة`).waitFor()
  expect(await text().innerText()).not.toContain('المؤسستين')
  await press('Escape')
  await expect.poll(() => page.locator('.find-bar').count()).toBe(0)
})

test('Home is heard at once after the text has got the keyboard', async () => {
  await text().locator('h1').click()
  await text().evaluate(element => {
    const focusAnew = () => {
      element.blur()
      element.focus()
    }
    // Capturing on the window runs before the text sees the key, so Home arrives just after focus
    // has been lost and regained. With once, only that key is affected.
    addEventListener('keydown', focusAnew, { capture: true, once: true })
  })
  await press('Home')
  await write('A ') // a letter of the test keyboard: others come without a key
  await expect.poll(() => text().locator('h1').innerText()).toBe('A خطاب شكر')
})

test('clearing from the styles menu is one step, which the title bar takes back', async () => {
  await tab('الرئيسية').click()
  const heading = text().locator('h1')
  await heading.click()
  await press('Home', 'Shift+End')
  await button('مائل').click()
  // The italic has to be in place before it is cleared, or there would be nothing for the undo to
  // bring back.
  await heading.locator('em').waitFor()
  await button('أنماط أخرى').click()
  await page.locator('.popover').getByText('مسح التنسيق').click()
  await heading.waitFor({ state: 'detached' })
  expect(await text().locator('em').count()).toBe(0)
  expect(await button('تراجع سريع').getAttribute('title')).toBe('تراجع (Ctrl+Z)')
  await button('تراجع سريع').click()
  // Clearing removed both heading and italic. An em inside an h1 after a single undo shows that
  // both went in one step; the second undo takes back the italic itself.
  await heading.locator('em').waitFor()
  await button('تراجع سريع').click()
  await heading.locator('em').waitFor({ state: 'detached' })
})

test('a line that becomes the title is written on where the caret stood', async () => {
  const heading = text().locator('h1')
  const before = await heading.innerText()
  await heading.click()
  await press('End')
  await button('أنماط أخرى').click()
  await page.locator('.popover').getByText('العنوان الرئيسي').click()
  await write('A')
  await expect.poll(() => heading.innerText()).toBe(`${before}A`)
  // Exactly one span means that the typed letter took on the title's size together with the rest,
  // not a look of its own.
  expect(await heading.locator('span').evaluateAll(all => all.map(each => each.style.fontSize))).toEqual([
    '28pt',
  ])
  // One undo for the letter and one for the style.
  await press('Control+z', 'Control+z')
  await expect.poll(() => heading.innerText()).toBe(before)
  await expect.poll(() => heading.locator('span').count()).toBe(0)
})

test('undo takes a page break back that came by its keys, leaves the words typed just before, and shows them', async () => {
  await press('Control+End', 'Enter')
  await write('كلمات أخيرة')
  const breaks = text().locator('.page-break-node')
  const before = await breaks.count()
  await press('Control+Enter')
  await expect.poll(() => breaks.count()).toBe(before + 1)
  const view = page.locator('.workspace')
  // Scrolled to the top so that the undo has to bring the caret's place back into view; without
  // this the last check would prove nothing.
  await view.evaluate(each => each.scrollTo(0, 0))
  await press('Control+z')
  await expect.poll(() => breaks.count()).toBe(before)
  expect(await text().innerText()).toContain('كلمات أخيرة')
  await expect.poll(() => view.evaluate(each => each.scrollTop)).toBeGreaterThan(0)
  // Takes back the words and the new line, so the letter ends as it was.
  await press('Control+z', 'Control+z')
})

test('undo of a ticked task leaves the view on it, however far away the caret is', async () => {
  await press('Control+End', 'Enter')
  // Typing the brackets and a space turns the line into a task with a checkbox.
  await write('[ ] مهمة')
  const task = text().locator('li input[type="checkbox"]').last()
  await task.waitFor()
  await press('Control+Home')
  // Playwright scrolls the box into view to click it, while the caret stays at the top of the
  // letter.
  await task.click()
  await expect.poll(() => task.isChecked()).toBe(true)
  const view = page.locator('.workspace')
  const shown = await view.evaluate(each => each.scrollTop)
  expect(shown).toBeGreaterThan(0)
  await press('Control+z')
  await expect.poll(() => task.isChecked()).toBe(false)
  // A scroll caused by the undo could come a frame later, and a comparison made at once would miss
  // it.
  await page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await view.evaluate(each => each.scrollTop)).toBe(shown)
  await press('Control+z', 'Control+z', 'Control+z')
})

test('the letter becomes a PDF of its pages, and closing leads to the list', async () => {
  const path = join(program.folder, 'letter.pdf')
  program.answer({ kind: 'save', answer: path })
  await tab('ملف').click()
  await button('حفظ باسم').click()
  await until(() => existsSync(path), 'the PDF')
  await page.getByText('تم حفظ letter.pdf').waitFor()
  const facts = runSync('pdfinfo', [path])
  // The word boundary keeps 20 or more pages from passing as 2.
  expect(facts).toMatch(/Pages:\s+2\b/)
  await page.getByText('من 2').waitFor()
  expect(facts).toContain('A4')
  expect(runSync('pdftotext', [path, '-'])).toContain('Well begun is half done.')

  // Puts other content in place of the exported file, to show at the end that leaving the letter
  // does not write over it.
  writeFileSync(path, 'signed since')
  await button('مستنداتي').click()
  const answer = page.getByRole('dialog').getByRole('button', { name: 'حفظ', exact: true })
  const list = page.getByRole('button', { name: 'مستند فارغ', exact: true })
  // Leaving may first ask whether to save or may go straight to the list, so it waits for
  // whichever comes and answers only if asked.
  await answer.or(list).first().waitFor()
  if (await answer.isVisible()) await answer.click()
  await list.waitFor()
  expect(readFileSync(path, 'utf8')).toBe('signed since')
})

// A document under review beside another device: its comments, its protection, and what another program reads of both.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type * as Y from 'yjs'
import { readDocx } from '../../src/renderer/src/editor/formats/docx/read'
import { paragraph } from '../../src/renderer/src/editor/testing/pages/samples'
import { openOffice } from '../files/office'
import { type Program, startProgram, until } from '../program'
import { addDocument, device, sessionOf } from '../wordDocuments'

/**
 * Set once in beforeAll and shared by the tests below, which run in order on one document: each
 * starts from the words, display mode and tracking state that the one before left behind.
 */
let program: Program
let page: Page
let other: ReturnType<typeof device>

const surface = () => page.locator('.doc-content.ProseMirror')
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })
/**
 * Several buttons may carry the same exact name, and Playwright refuses to click an ambiguous
 * match, so the last in document order is taken.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last().click()

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
  const session = await sessionOf(page)
  const content = [paragraph('تعد الكتابة بالعربية رحلة طويلة'), paragraph('فقرة مفتوحة')]
  other = device(session, await addDocument(session, 'مسودة', { content: { type: 'doc', content } }))
  // The tests reach into other.ydoc by position, where get(0) is the first paragraph, so its
  // content has to have arrived first.
  await other.synced
  await page.getByRole('listitem').filter({ hasText: 'مسودة' }).getByRole('button').first().click()
  await page.locator('.rb-tabs [role="tab"][data-ar="مراجعة"]').click()
})
// If beforeAll fails half way, either may still be unset, hence the optional calls.
afterAll(() => {
  other?.close()
  return program?.stop()
})

async function press(...labels: string[]): Promise<void> {
  for (const label of labels) await page.locator(`.rb-panel button[data-ar="${label}"]`).last().click()
}

/**
 * The value at index i goes into field i of the open dialog, then the primary button confirms. Two
 * equal values fill two fields, as when a password is set.
 */
async function answer(...values: string[]): Promise<void> {
  for (const [i, value] of values.entries())
    await page.locator('.modal :is(input, textarea)').nth(i).fill(value)
  await page.locator('.modal .btn.primary').click()
}

/**
 * Runs inside the page, on the editor object that hangs on the ProseMirror element. If several
 * paragraphs hold the words, the last one wins.
 */
const select = (words: string) =>
  surface().evaluate((element, words) => {
    const { editor } = element as unknown as { editor: Editor }
    editor.state.doc.forEach((block, pos) => {
      // The 1 steps over the paragraph's opening token. In the first paragraph (pos 0) 'الكتابة
      // بالعربية' is at index 4 with 16 characters, giving 5 to 21. A missing word has index -1,
      // so from equals pos and the block is passed over.
      const from = pos + 1 + block.textContent.indexOf(words)
      if (from > pos) editor.commands.setTextSelection({ from, to: from + words.length })
    })
    // The keys pressed after a selection go to whatever has focus, so the text must take it back
    // from the ribbon.
    editor.view.focus()
  }, words)

/**
 * The ribbon button is found by the mode now in force, so from must be the current mode; each
 * caller puts back 'كل العلامات' or hands its mode on.
 */
async function show(from: string, to: string): Promise<void> {
  await press(from)
  await page.locator(`.popover [data-ar="${to}"]`).click()
}

/**
 * The answer to the save dialog is laid ready before F12 opens it. Give each call a new name: a
 * file already there would end the wait at once and old bytes would be read.
 */
async function saveAs(name: string): Promise<Buffer> {
  const path = join(program.folder, name)
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await until(() => existsSync(path), name)
  return readFileSync(path)
}

test('comments keep their words while another device writes, stand level with them, and reach a file', async () => {
  await select('الكتابة بالعربية')
  await press('تعليق جديد')
  await answer('الأول')
  await select('بالعربية رحلة')
  await press('تعليق جديد')
  // The second comment's dialog is still open while the other device writes. Its words began at
  // index 12, and the six characters put in front move them to 18, so a range kept as plain
  // numbers would quote the wrong words.
  const line = other.ydoc.getXmlFragment('default').get(0) as Y.XmlElement
  ;(line.get(0) as Y.XmlText).insert(0, 'اليوم ')
  // A bare number among the comments: the list must still show exactly the two real quotes.
  other.ydoc.getMap('comments').set('damaged', 7)
  // Confirming before the remote words are on the page would not put the moved range to the test.
  await surface().getByText('اليوم').waitFor()
  await answer('الثاني')
  await poll(() => page.locator('.comment-quote').allTextContents()).toEqual([
    'الكتابة بالعربية',
    'بالعربية رحلة',
  ])
  await page.getByLabel('رد على التعليق').first().fill('موافق')
  await page.keyboard.press('Enter')
  await poll(() => JSON.stringify(other.ydoc.getMap('comments').toJSON())).toContain('موافق')

  await press('خيارات إظهار التعليقات', 'عرض بجانب النص')
  for (const zoom of ['0.5', '2']) {
    await page.locator('.status-zoom input').fill(zoom)
    await page.locator('.comment-mark').first().scrollIntoViewIfNeeded()
    // With fewer than two cards this gives undefined, which fails the comparison and lets the poll
    // look again. Both rectangles are in window coordinates, so scrolling does not disturb them;
    // level means less than 3 pixels apart.
    const standing = () =>
      page.evaluate(() => {
        const text = document.querySelector('.comment-mark')!.getBoundingClientRect()
        const [first, second] = [...document.querySelectorAll('.margin-cards > *')].map(card =>
          card.getBoundingClientRect(),
        )
        return second && { isLevel: Math.abs(first.top - text.top) < 3, isApart: second.top > first.bottom }
      })
    await poll(standing).toEqual({ isLevel: true, isApart: true })
  }

  const office = openOffice()
  // Registered before the first assertion, so the office is closed even when the test fails.
  onTestFinished(office.close)
  const read = await office.read('comments.docx', await saveAs('comments.docx'), 'fodt')
  // Reduces the body to plain text with brackets: a note becomes its own word and '[', its end
  // becomes ']'. The remaining tags go last, since the first two steps need them to find the
  // notes.
  const marked = read
    .slice(read.indexOf('<office:body'))
    .replace(
      /<office:annotation [\s\S]*?<\/office:annotation>/g,
      note => /الأول|الثاني/.exec(note)?.[0].concat('[') ?? '',
    )
    .replace(/<office:annotation-end[^>]*>/g, ']')
    .replace(/<[^>]*>/g, '')
  // The two ranges overlap on one word, so the second opens before the first closes.
  expect(marked).toMatch(/اليوم تعد الأول\[الكتابة الثاني\[بالعربية\]+ رحلة\] طويلة/)
})

test('a view without markup leaves out the notes of deleted words, and the original those of new ones', async () => {
  const notes = () => page.locator('.pw-note-row').allTextContents()
  // Leaves the caret right behind the new note's mark: in right-to-left text ArrowLeft collapses
  // the selection to its end, and Escape returns from the note to the text.
  const addNote = async (text: string) => {
    await select('مفتوحة')
    await page.keyboard.press('ArrowLeft')
    await page.keyboard.press('Control+Alt+f')
    await page.keyboard.type(text)
    await page.keyboard.press('Escape')
    await poll(async () => (await notes()).join()).toContain(text)
  }
  await addNote('قديمة')
  // The first note is written before tracking starts and so belongs to the original; its deletion
  // and the second note are tracked.
  await press('تعقب التغييرات')
  // ArrowRight goes backwards here, so this selects the mark of the note just added.
  await page.keyboard.press('Shift+ArrowRight')
  await page.keyboard.press('Delete')
  await addNote('جديدة')
  await show('كل العلامات', 'بلا علامات')
  await poll(notes).toEqual([expect.stringContaining('جديدة')])
  await show('بلا علامات', 'الأصلي')
  await poll(notes).toEqual([expect.stringContaining('قديمة')])
  await show('الأصلي', 'كل العلامات')
  await poll(notes).toHaveLength(2)
  await press('تعقب التغييرات')
})

test('the original view shows words as they were before a tracked change of their look', async () => {
  const looks = () =>
    surface()
      .getByText('رحلة', { exact: true })
      .evaluate(word => {
        const { fontWeight, fontStyle } = getComputedStyle(word)
        return `${fontWeight} ${fontStyle}`
      })
  await select('رحلة')
  // Italic is set untracked and is thus the original look. Tracking then records bold on and
  // italic off, so the word is '700 normal' with all markup and '400 italic' in the original.
  await page.keyboard.press('Control+i')
  await press('تعقب التغييرات')
  await page.keyboard.press('Control+b')
  await page.keyboard.press('Control+i')
  await press('تعقب التغييرات')
  await poll(looks).toBe('700 normal')
  await show('كل العلامات', 'الأصلي')
  await poll(looks).toBe('400 italic')
  await show('الأصلي', 'كل العلامات')
  // One undo for each of the three formatting keys, leaving the word plain for the next test.
  for (let i = 0; i < 3; i++) await page.keyboard.press('Control+z')
  await poll(() => surface().locator('.rev-format, em, strong').count()).toBe(0)
})

test('without markup, Backspace deletes the letter that is seen and leaves deleted words to be decided on', async () => {
  const text = () => surface().textContent()
  await press('تعقب التغييرات')
  await select('قرة')
  await page.keyboard.press('Delete')
  // Tracking is off again so that the Backspace below really removes a letter instead of marking
  // it.
  await press('تعقب التغييرات')
  await show('كل العلامات', 'بلا علامات')
  // The leading space matters: collapsing to the start puts the caret directly behind the hidden
  // 'قرة', where the nearest visible letter is 'ف'.
  await select(' مفتوحة')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.press('Backspace')
  await poll(text).not.toContain('فقرة')
  // textContent includes hidden words, so this shows that 'ف' went while the tracked deletion
  // stayed in the document.
  expect(await text()).toContain('قرة مفتوحة')
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await poll(() => surface().locator('.rev-del', { hasText: 'قرة' }).count()).toBe(0)
  await show('بلا علامات', 'كل العلامات')
})

test('a protected document takes typing in its exception alone, until the right password frees it', async () => {
  await press('تقييد التحرير')
  await page.getByLabel('السماح بهذا النوع من التحرير فقط').check()
  // The exception is made from the current selection, here all the words of the second paragraph;
  // the first stays locked.
  await select('فقرة مفتوحة')
  await button('استثناء التحديد')
  await button('نعم، ابدأ فرض الحماية')
  await answer('سر', 'سر')
  await page.locator('.protection-state').waitFor()
  const typeOver = async (words: string, text: string) => {
    await select(words)
    await page.keyboard.type(text)
  }
  // The refused typing comes first, so once the '2' is seen the '1' has already had its chance to
  // appear.
  await typeOver('طويلة', '1')
  await typeOver('مفتوحة', '2')
  await poll(() => surface().textContent()).toMatch(/طويلة.*فقرة 2/)
  const { layout, content } = await readDocx(await saveAs('protected.docx'))
  expect(layout.protection).toMatchObject({ mode: 'readOnly', hash: expect.stringMatching(/./) })
  expect(JSON.stringify(content.content[1])).toContain('editException')

  await button('إيقاف الحماية')
  // A wrong password ends in a message to dismiss, after which the protection must still be there
  // to be stopped again.
  await answer('خطأ')
  await button('حسنًا')
  await button('إيقاف الحماية')
  await answer('سر')
  await page.getByLabel('منع تغيير التنسيق').waitFor()
  // The same typing that was refused above.
  await typeOver('طويلة', '1')
  await poll(() => surface().textContent()).toContain('رحلة 1')
})

test('a view that hides changes says so, also when they come from another device, and comparing shows them', async () => {
  await show('كل العلامات', 'بلا علامات')
  const hidden = page.locator('.status-hidden-changes')
  // The notice is compared with its own earlier text, so the test depends on its changing, not on
  // its wording.
  const told = await hidden.textContent()
  const line = other.ydoc.getXmlFragment('default').get(0) as Y.XmlElement
  ;(line.get(0) as Y.XmlText).insert(0, 'غدًا ', { insertion: { author: 'ليلى', date: '' } })
  await poll(() => hidden.textContent()).not.toBe(told)

  const revised = join(program.folder, 'revised.txt')
  writeFileSync(revised, 'مختلف')
  program.answer({ kind: 'open', answer: revised })
  await press('مقارنة')
  await page.locator('.popover [data-ar="مقارنة…"]').click()
  await page.locator('.compare-side').last().locator('.btn').click()
  await page.locator('.modal .btn.primary:enabled').click()
  // The hiding mode was still chosen when the comparison began, so the class shows that comparing
  // switches to all markup.
  await page.locator('.doc-content.rev-display-all .rev-ins', { hasText: 'مختلف' }).first().waitFor()
  expect(await hidden.count()).toBe(0)
})

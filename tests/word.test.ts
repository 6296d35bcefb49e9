// The word processor's screen: opening, saving by itself, leaving, versions and notes, with other devices on the line.
import { existsSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type * as Y from 'yjs'
import type { Session } from '../src/bridge'
import type { WordSeed } from '../src/renderer/src/editor/formats/seed'
import { presetColumns } from '../src/renderer/src/editor/pageLayout/model/columns'
import { inDialog, type Program, startProgram, until } from './program'
import { ServerProcess } from './sync/serverProcess'
import { addDocument, device, recentRow, sessionOf } from './wordDocuments'

/**
 * One program serves all tests in order, and documents outlive the test that adds them: the one
 * titled مشترك is used again for printing and for the power cut. Each test therefore ends on the
 * start screen, where the next one begins.
 */
let program: Program
let page: Page
let session: Session

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
  session = await sessionOf(page)
})
afterAll(() => program?.stop())

const text = (...paragraphs: string[]): WordSeed => ({
  content: {
    type: 'doc',
    content: paragraphs.map(words => ({ type: 'paragraph', content: [{ type: 'text', text: words }] })),
  },
})

/**
 * The exact match matters where one name is part of another: استعادة alone would also find استعادة
 * هذه النسخة. The default page is looked up at each call, so the helpers follow when the variable
 * gets a new window.
 */
const button = (name: string, at = page) => at.getByRole('button', { name, exact: true })
const pageText = (at = page) => at.locator('.doc-content').first()
/**
 * Takes direct children of the page text, so paragraphs inside lists, text boxes or notes are left
 * out.
 */
const words = (at = page) => pageText(at).locator(':scope > p, :scope > h1').allInnerTexts()
const saveState = (at = page) => at.locator('.save-state').getAttribute('data-state')

async function open(title: string, at = page): Promise<void> {
  await recentRow(at, title).click()
  await pageText(at).waitFor()
}

const leave = () => button('الرجوع إلى المستندات').click()
/**
 * The greeting depends on the time of day, so either one counts as the start screen.
 */
const onStart = () => page.getByText('صباح الخير').or(page.getByText('مساء الخير')).waitFor()

/**
 * Gives the shared text as XML, tags included, so callers look for a part of it instead of
 * comparing the whole.
 */
const mapText = (ydoc: import('yjs').Doc) => ydoc.getXmlFragment('default').toString()

test('a document of another device opens ready for typing, and undo leaves what it came with', async () => {
  await addDocument(session, 'من جهاز آخر', text('الفقرة الأولى', 'الفقرة الثانية'))
  await open('من جهاز آخر')
  // There is nothing of this user's to undo yet. If loading the content had counted as a step,
  // these presses would empty the page.
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  expect(await words()).toEqual(['الفقرة الأولى', 'الفقرة الثانية'])
  await page.keyboard.insertText('، وزيادة')
  expect((await words()).at(-1)).toBe('الفقرة الثانية، وزيادة')
  await page.keyboard.press('Control+z')
  await until(async () => (await words()).at(-1) === 'الفقرة الثانية', 'undo')
  await until(async () => (await saveState()) === 'saved', 'saving')
  await leave() // nothing is left of the change, so nothing is asked
  await onStart()
})

test('whoever gives all paragraphs another look goes on reading where he was', async () => {
  // Two hundred paragraphs make the text far longer than the window, so a view that followed the
  // selection to its end would show in scrollTop.
  await addDocument(session, 'كتاب طويل', text(...Array.from({ length: 200 }, (_, i) => `السطر ${i}`)))
  await open('كتاب طويل')
  for (const key of ['Control+Home', 'Control+a']) await page.keyboard.press(key)
  await button('خيارات فقرة').click()
  await inDialog(page, 'تطبيق').click()
  await page.locator('.modal').waitFor({ state: 'detached' })
  await page.waitForTimeout(500) // the view would move with the next frames
  expect(await page.locator('.workspace').evaluate(view => view.scrollTop)).toBe(0)
  await page.keyboard.press('Control+z')
  await leave()
  // After the undo, leaving may ask or go straight to the start screen. Whichever shows is
  // clicked, and first() keeps the click valid if both are there.
  await button('عدم الحفظ')
    .or(page.getByText(/صباح الخير|مساء الخير/))
    .first()
    .click()
  await onStart()
})

test('declining to save takes back what was written here, keeps what others wrote, and a version', async () => {
  const id = await addDocument(session, 'مشترك', text('أصل النص'))
  await open('مشترك')
  await page.keyboard.type(' وهذا لي')
  const other = device(session, id)
  // Before the first sync the fragment may still be empty, and get(0) would find no paragraph.
  await other.synced
  const paragraph = other.ydoc.getXmlFragment('default').get(0) as import('yjs').XmlElement
  // The other device writes once it has this user's words, so both edits stand in one paragraph:
  // its own at the front, the original in the middle, this user's at the end. Declining must cut
  // out the end alone.
  await until(() => mapText(other.ydoc).includes('وهذا لي'), 'the other device')
  ;(paragraph.get(0) as import('yjs').XmlText).insert(0, 'وهذا لغيري ')
  await until(async () => (await words())[0].startsWith('وهذا لغيري'), 'the edit from elsewhere')

  await leave()
  await button('عدم الحفظ').click()
  await onStart()
  await until(() => !mapText(other.ydoc).includes('وهذا لي'), 'taking back')
  expect(mapText(other.ydoc)).toContain('وهذا لغيري أصل النص')
  other.close()

  await open('مشترك')
  await button('معلومات الملف').click()
  await page.getByText('سجل النسخ').click()
  // The version kept before the taking back holds both edits, so what was declined can still be
  // recovered from it.
  await page.getByText('قبل التراجع عن التغييرات').click()
  await page.locator('.version-page').getByText('وهذا لغيري أصل النص وهذا لي').waitFor()
  await button('استعادة هذه النسخة').click()
  await button('استعادة').click()
  await until(async () => (await words())[0].endsWith('وهذا لي'), 'the version')
  // Restoring keeps a version of its own first, so this step can be reversed too.
  await page.getByText('قبل الاستعادة').waitFor()
  await leave()
  // The restored text is a change made here, so leaving asks again; this time it is saved.
  await inDialog(page, 'حفظ').click()
  await onStart()
})

test('a new document that nobody wants is gone, without a message', async () => {
  await button('مستند فارغ').click()
  await pageText().waitFor()
  await page.locator('#doc-title-input').fill('مسودة عابرة')
  await page.keyboard.press('Enter')
  await page.keyboard.type('كلام')
  await leave()
  await page.getByText('يُحذف هذا المستند الجديد').waitFor()
  await page.keyboard.press('Escape') // means staying
  await page.locator('.modal').waitFor({ state: 'detached' })
  await page.keyboard.type(' آخر')
  // Typing went on right after the dialog closed, so staying must have returned the keyboard to
  // the same place in the text.
  expect(await words()).toEqual(['كلام آخر'])
  await leave()
  await button('عدم الحفظ').click()
  await onStart()
  expect(await page.getByText('مسودة عابرة').count()).toBe(0)
  expect(await page.locator('.modal').count()).toBe(0)
})

test('a protected document refuses an old version, and says so', async () => {
  const id = await addDocument(session, 'محمي', text('كما هو'))
  const other = device(session, id)
  await other.synced
  await open('محمي')
  await button('معلومات الملف').click()
  await page.getByText('سجل النسخ').click()
  await button('حفظ نسخة الآن').click()
  await inDialog(page, 'حفظ').click()
  await page.locator('.version').first().waitFor()
  // The edit comes after the version was saved, so that version and the present text differ.
  // Without it, a refused restore would look the same as a successful one.
  const line = other.ydoc.getXmlFragment('default').get(0) as Y.XmlElement
  ;(line.get(0) as Y.XmlText).insert('كما هو'.length, ' وتغيير')
  await until(async () => (await words())[0] === 'كما هو وتغيير', 'the change')
  await page.locator('.version').first().click()
  const protection = { mode: 'readOnly', formatting: false, hash: '', salt: '' }
  other.ydoc.getMap('settings').set('protection', protection)
  // The protection comes from the other device. Restoring before it has arrived here would test an
  // unprotected document.
  await page.locator('.doc-content.protected').waitFor()
  await button('استعادة هذه النسخة').click()
  await button('استعادة').click()
  await page.getByRole('alert').getByText('لم تُستعد النسخة').waitFor()
  expect(await words()).toEqual(['كما هو وتغيير'])
  // Lifted again through the same shared map, before the other device closes, so the document is
  // left without protection.
  other.ydoc.getMap('settings').delete('protection')
  other.close()
  await leave()
  await onStart()
})

test('a footnote is typed on its page and is one history with the text', async () => {
  await button('مستند فارغ').click()
  await pageText().waitFor()
  await page.keyboard.type('قول منقول')
  await page.keyboard.press('Control+Alt+f')
  await page.keyboard.type('المصدر') // at once: no letter goes elsewhere
  await page.keyboard.press('Escape')
  await page.locator('.pw-note-row').getByText('المصدر').waitFor()
  await page.keyboard.type('، ثم تعليق')
  await until(async () => (await words())[0].includes('تعليق'), 'the keyboard back in the text')
  await page.waitForTimeout(600) // steps closer together are one
  await page.locator('.pw-note-row').click()
  await page.keyboard.insertText(' ص 12') // in one go: a slow computer's pauses between letters would make several steps
  await page.locator('.pw-note-row').getByText('المصدر ص 12').waitFor()
  await page.keyboard.press('Control+z')
  // Undo takes back the last step, which was made in the note: the inserted part goes and the
  // first word stays, although text was typed in the body between the two.
  await until(async () => (await page.locator('.note-text').innerText()) === 'المصدر', 'undo in the note')

  const path = join(program.folder, 'حاشية.docx')
  program.answer({ kind: 'save', answer: path })
  // From the second round on the file already exists, so its presence proves nothing; the wait is
  // for the new words in the footnotes part of the zipped docx.
  for (const last of [' أولى', ' ثانية']) {
    await page.keyboard.insertText(last)
    await page.keyboard.press('Control+s') // at once, before the typing pauses
    await until(
      () => existsSync(path) && strFromU8(unzipSync(readFileSync(path))['word/footnotes.xml']).includes(last),
      'the last words in the file',
    )
  }
  await button('من اليسار لليمين').click()
  await page.locator('.note-text > p[dir="ltr"]').waitFor()

  await page.getByRole('tab', { name: 'إدراج', exact: true }).click()
  // With the cursor in a note, pictures and tables are not on offer, while the symbol, equation
  // and link below are.
  expect([await button('صور').isEnabled(), await button('جدول').isEnabled()]).toEqual([false, false])
  await button('رمز').click()
  await inDialog(page, '≈').click()
  await button('معادلة').click()
  await inDialog(page, 'إدراج').click()
  await page.keyboard.type('أي')
  // The note is now its first word, the two saved additions, the symbol, the equation and the last
  // word. The equation is drawn as an image and adds no letters, so the pattern allows just white
  // space in its place, and the image is counted separately.
  await until(
    async () => /^المصدر أولى ثانية≈\s*أي$/.test(await page.locator('.note-text').innerText()),
    'all in the note',
  )
  expect(await page.locator('.note-text img').count()).toBeGreaterThan(0)
  // The body holds neither of these characters by itself, so finding one would mean that an
  // insertion or a keystroke had landed outside the note.
  expect((await words())[0]).not.toMatch(/[≈أ]/)
  await page.keyboard.press('Control+k')
  await inDialog(page, 'إدراج').waitFor()
  await page.keyboard.type('example.org')
  await page.keyboard.press('Enter')
  await page.locator('.note-text a[href="https://example.org"]').waitFor()
  await page.keyboard.press('Escape')
  await leave()
  await button('عدم الحفظ').click()
  await onStart()
})

test('a text box beside the text stands between the lines of its column, on a page of full height', async () => {
  const line = text('سطر').content!.content![0]
  const box = { type: 'textBox', attrs: { float: 'left' }, content: [line, line, line] }
  const columns = presetColumns('two', 602)
  await addDocument(session, 'أعمدة', { content: { type: 'doc', content: [line, box] }, layout: { columns } })
  await open('أعمدة')
  const paper = page.locator('.doc-content > .page-widget')
  // Measures from the top of the first page's header to the bottom of the last page widget. A box
  // that pushed the text onto another page, or left the page short, would change the sum.
  const heightOf = async () => {
    const [first, last] = [await page.locator('.pw-header').boundingBox(), await paper.last().boundingBox()]
    return Math.round(last!.y + last!.height - first!.y)
  }
  // The height is measured once the box has its place in the column, as placing it can still move
  // the lines.
  await page.locator('.text-box[data-placed="column"]').waitFor()
  await until(async () => Math.abs((await heightOf()) - 1123) < 2, 'the height of the paper')
  await leave()
  await onStart()
})

test('letters of clauses, tabs of each line and the bars beside numbers', async () => {
  // Each line break in the words becomes a hardBreak node between two text nodes: Name, tab, Anna,
  // then the break, then Telephone, tab, 0117, all in one paragraph. Without marks the key is left
  // out altogether.
  const p = (words: string, attrs = {}, marks?: object[]) => ({
    type: 'paragraph',
    attrs,
    content: words
      .split('\n')
      .flatMap((line, i) => [
        ...(i ? [{ type: 'hardBreak' }] : []),
        { type: 'text', text: line, ...(marks && { marks }) },
      ]),
  })
  // All content goes into a single list item, so a list passed after a paragraph becomes the
  // nested level of that item.
  const list = (listStyle: string | null, ...content: object[]) => ({
    type: 'orderedList',
    attrs: { listStyle },
    content: [{ type: 'listItem', content }],
  })
  const inserted = [{ type: 'insertion', attrs: { author: 'A', date: '2027-01-08' } }]
  const clauses = list('multilevel', p('One'), list('alpha', p('euro', {}, inserted)))
  const numbered = { numbered: '1|decimal|%1.', indent: 48, textIndent: -48 }
  const content = [
    clauses,
    p('Name\tAnna\nTelephone\t0117', { tabStops: '200 left' }),
    p('Late', numbered, inserted),
  ]
  await addDocument(session, 'عقد', { content: { type: 'doc', content } } as WordSeed)
  await open('عقد')
  // Pseudo-elements can't be reached by a locator, so the style is read through their parent. The
  // function runs in the page and sees none of the variables here; part and key travel as one
  // array because evaluate passes a single argument.
  const styleOf = (selector: string, pseudo: string, name: string) =>
    page
      .locator(selector)
      .evaluate((one, [part, key]) => getComputedStyle(one, part).getPropertyValue(key), [pseudo, name])
  expect(await styleOf('li li', '', 'list-style-type')).toBe('lower-alpha')
  expect(await styleOf('[data-numbered]', '::before', 'position')).toBe('static')
  // The bar of an inserted paragraph has to clear the number. The two kinds of numbering need
  // different distances: 66px for the numbered paragraph, 50px for the list item.
  expect(await styleOf('[data-numbered]', '::after', 'inset-inline-start')).toBe('-66px')
  expect(await styleOf('li li > p', '::after', 'inset-inline-start')).toBe('-50px')
  // Finds where the word after each tab begins, measured from the paragraph's left edge. The
  // pattern accepts a word at the start of a text node or after a tab, so it works whether or not
  // the tab shares the node.
  const places = () =>
    page.locator('.doc-content > p', { hasText: 'Anna' }).evaluate(line => {
      const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
      const lefts: number[] = []
      while (texts.nextNode()) {
        const at = /(?<=^|\t)(Anna|0117)/.exec((texts.currentNode as Text).data)?.index
        // Compared with undefined because 0 is a valid position, namely when the word opens its
        // node.
        if (at === undefined) continue
        const range = document.createRange()
        range.setStart(texts.currentNode, at)
        range.setEnd(texts.currentNode, at + 1)
        lefts.push(Math.round(range.getBoundingClientRect().left - line.getBoundingClientRect().left))
      }
      return lefts.join()
    })
  // Both words start at the stop of 200, although Name and Telephone differ in width. The second
  // shows that the line after a break counts its tabs afresh.
  await until(async () => (await places()) === '200,200', 'the tabs')
  await leave()
  await onStart()
})

test('printing to PDF from a view without pages', async () => {
  await open('مشترك')
  await button('تخطيط ويب').click()
  const path = join(program.folder, 'نسخة.pdf')
  // The answer is set before the key is pressed, so it is ready when the program asks where to
  // save.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await page.getByText('تم حفظ نسخة.pdf').waitFor()
  // A missing file gives false, which fails the comparison as well; the size rules out an empty
  // PDF.
  expect(existsSync(path) && statSync(path).size).toBeGreaterThan(2000)
  // Printing must leave the chosen view as it was, even though that view has no pages.
  expect(await button('تخطيط ويب').getAttribute('aria-pressed')).toBe('true')
  await leave()
  await onStart()
})

test('a power cut takes no more than the last second', async () => {
  await open('مشترك')
  await page.keyboard.type(' حتى الانقطاع')
  await page.waitForTimeout(1000)
  // The program is killed without leaving the document, so nothing done on the way out can help;
  // the words must already have been stored. The old page is gone with it, hence the new one
  // below.
  await program.kill()
  await program.run()
  page = await program.window()
  await open('مشترك')
  await until(async () => (await words())[0].endsWith('حتى الانقطاع'), 'what was typed')
  await leave()
  await onStart()
})

describe('with a server that comes and goes', () => {
  let server: ServerProcess
  beforeAll(async () => {
    server = await ServerProcess.create()
  })
  afterAll(() => server?.remove())

  test('what is held here opens and saves; what is not waits, and is never shown blank', async () => {
    const { token, user } = await server.register()
    const account: Session = { serverUrl: server.url, token, user }
    // Both documents exist on the server, but just the first is opened while it runs. That puts a
    // copy on this device; the second stays known by its row in the list alone.
    await addDocument(account, 'محفوظ هنا', text('نص قديم'))
    await addDocument(account, 'لم يُفتح قط', text('نص بعيد'))
    await page.evaluate(async next => {
      await globalThis.quorvel!.session.save(next)
    }, account)
    // The wait starts before the call that reloads the windows, or the load event could pass
    // unnoticed.
    const loaded = page.waitForEvent('load')
    await page.evaluate(() => void globalThis.quorvel!.setLanguage('ar', true)) // starts every window anew
    await loaded
    await open('محفوظ هنا')
    await until(async () => (await saveState()) === 'saved', 'saving')

    await server.stop('SIGTERM')
    // Typing begins once the loss is noticed, so these words are written without a server.
    await until(async () => (await saveState()) === 'offline', 'the loss of the server')
    await page.keyboard.type(' وجديد')
    await leave()
    await page.getByText('لا يمكن الآن حفظ نسخة').waitFor()
    await inDialog(page, 'حفظ').click()

    // The row is clicked directly, since open() waits for the page text, which must not appear
    // here.
    await page.getByRole('listitem').filter({ hasText: 'لم يُفتح قط' }).getByRole('button').first().click()
    await page.getByText('هذا المستند ليس على هذا الجهاز بعد').waitFor()
    expect(await pageText().count()).toBe(0)
    await button('الرجوع إلى المستندات').click()
    await open('محفوظ هنا')
    expect(await words()).toEqual(['نص قديم وجديد'])

    await server.start()
    // Reaching saved again with the document open means the words typed offline went through
    // without another edit to set it off.
    await until(async () => (await saveState()) === 'saved', 'saving once the server is back')
    await leave()
    await open('لم يُفتح قط')
    expect(await words()).toEqual(['نص بعيد'])
  })
})

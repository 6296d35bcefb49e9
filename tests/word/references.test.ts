// A thesis and a form from the ribbon alone, read back by other programs; and the help that points at that ribbon.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { WordSeed } from '../../src/renderer/src/editor/formats/seed'
import { ARTICLES, LESSONS } from '../../src/renderer/src/editor/help'
import { ONE_COLUMN } from '../../src/renderer/src/editor/pageLayout/model/columns'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { note, paragraph, text } from '../../src/renderer/src/editor/testing/pages/samples'
import { openOffice } from '../files/office'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDocument, recentRow, sessionOf, toStartScreen } from '../wordDocuments'

/**
 * The tests share one program and its window, which is reloaded after each of them. Files in
 * program.folder outlast a test, so saveAs needs a name not used before, or it would take the old
 * file for the new one.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
})
afterEach(async () => {
  await program.reload(page)
  await toStartScreen(page)
})
afterAll(() => program?.stop())

const surface = () => page.locator('.doc-content.ProseMirror')
const tabOf = (label: string) => page.locator(`.rb-tabs [role="tab"][data-ar="${label}"]`)
const field = (index: number) => page.locator('.modal .field :is(input, select, textarea)').nth(index)
const accept = () => page.locator('.modal .btn.primary').click()
/**
 * Looks again until the matcher holds, for up to a minute, as the layout may settle some time
 * after a command.
 */
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })

async function press(...labels: string[]): Promise<void> {
  for (const label of labels) await page.locator(`.rb-panel button[data-ar="${label}"]`).last().click()
}

async function open(title: string, content: NodeJson[], layout?: WordSeed['layout']): Promise<void> {
  await addDocument(await sessionOf(page), title, { content: { type: 'doc', content }, layout })
  await recentRow(page, title).click()
  await surface().waitFor()
}

/** At the end of the first block that holds these words; without words, of the document. */
const caretAfter = (words = '') =>
  surface().evaluate((element, words) => {
    const { editor } = element as unknown as { editor: Editor }
    const ends: number[] = []
    editor.state.doc.forEach((block, pos) => {
      // The last position inside a block is its start plus its size, less the closing token. A
      // first paragraph of six letters has size 8, so the caret goes to 7, after the sixth letter.
      if (words && block.textContent.includes(words)) ends.push(pos + block.nodeSize - 1)
    })
    // Words that no block holds leave the list empty too, and so lead to the end of the document
    // as well.
    editor.commands.setTextSelection(ends[0] ?? editor.state.doc.content.size - 1)
  }, words)

/**
 * A block with no text stands under the name of its type, so page breaks can be compared along
 * with the words around them.
 */
const blocks = () =>
  surface().evaluate(element =>
    (element as unknown as { editor: Editor }).editor.state.doc.children.map(
      ({ type, textContent }) => textContent || type.name,
    ),
  )

async function saveAs(name: string): Promise<string> {
  const path = join(program.folder, name)
  // The answer must be ready before F12 asks for it. The ending of the name, .pdf or .docx, goes
  // with the format that is read back.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await until(() => existsSync(path), name)
  return path
}

async function printedPages(name: string): Promise<string[]> {
  const { stdout } = await run('pdftotext', ['-layout', await saveAs(name), '-'])
  // pdftotext ends each page with a form feed, so the last piece is what follows the last page and
  // is dropped.
  return stdout.split('\f').slice(0, -1)
}

const FILLER = 'تعد الكتابة بالعربية على الحاسوب رحلة طويلة بدأت بالحروف المنفصلة. '.repeat(12)

test('the tables of a thesis numbered from 5 name the printed pages after a chapter has moved', async () => {
  // Latin keys, which come out of a PDF as they went in.
  const chapter = (key: string, length: number): NodeJson[] => [
    { type: 'heading', attrs: { level: 1, pageBreakBefore: true }, content: text(`فصل Head${key}`) },
    ...Array.from({ length }, () => paragraph(FILLER)),
    paragraph(`مصطلح Term${key} وقضية Case${key}`),
  ]
  // Chapters of 2, 9 and 16 paragraphs take different room, so that moving one changes the page
  // numbers of others. Each heading begins a new page.
  const chapters = [...chapter('A', 2), ...chapter('B', 9), ...chapter('C', 16)]
  const back = { type: 'heading', attrs: { level: 1, pageBreakBefore: true }, content: text('الملاحق') }
  await open('رسالة', [paragraph('الغلاف'), ...chapters, back, paragraph('انظر ')], {
    pageNumberStart: 5,
    pageNumbers: true,
  })
  await tabOf('مراجع').click()
  // The contents go on the cover, which is the first sheet and, with numbers from 5, page 5.
  await caretAfter('الغلاف')
  await press('جدول المحتويات', 'جدول تلقائي 1')

  const file = join(program.folder, 'sources.bib')
  writeFileSync(file, '@book{kh, author={Khaldun, Ibn}, title={Muqaddimah}, year={1377}}')
  program.answer({ kind: 'open', answer: file })
  await press('تغيير المزوّد', 'استيراد من Zotero أو Mendeley أو EndNote (ملف BibTeX أو RIS)…')
  for (const key of 'ABC') {
    await caretAfter(`Term${key}`)
    await press('إدراج استشهاد', 'استشهاد kh', 'إدراج حاشية سفلية')
    await page.keyboard.type(`Note${key}`)
    await page.keyboard.press('Escape')
    for (const [button, words] of [
      ['تعليم إدخال', `Term${key}`],
      ['تعليم استشهاد', `Case${key}`],
    ]) {
      await press(button)
      await field(0).fill(words)
      await page.getByRole('button', { name: 'تعليم الكل' }).click()
      await page.keyboard.press('Escape')
    }
    await press('إدراج تسمية توضيحية')
    await field(2).fill(`Figure${key}`)
    await accept()
  }
  await caretAfter()
  await press('إسناد ترافقي')
  await field(0).selectOption('عنوان: فصل HeadA')
  await field(1).selectOption('page')
  await accept()
  await press('قائمة المراجع', 'المراجع')
  for (const button of ['إدراج جدول الأشكال', 'إدراج جدول المرجعيات', 'إدراج فهرس']) {
    await caretAfter()
    await press(button)
    await accept()
  }

  await tabOf('عرض').click()
  await page.locator('[data-tour="navigation"]').click()
  const row = (words: string) => page.locator('.nav-heading').filter({ hasText: words })
  await row('HeadC').dragTo(row('HeadA'))
  await poll(() => page.locator('.nav-heading').first().textContent()).toContain('HeadC')
  // In a view without pages, whose numbers are those from before.
  await press('تخطيط ويب')
  // The first move made the order C, A, B; this one makes it C, B, A. The four lists are then
  // updated in the view without pages, and must hold the page numbers of the paper all the same.
  await row('HeadB').dragTo(row('HeadA'))
  await tabOf('مراجع').click()
  await press('تحديث الجدول', 'تحديث جدول الأشكال', 'تحديث الفهرس', 'تحديث جدول المرجعيات')

  const rows = await surface().evaluate(element => {
    const { editor } = element as unknown as { editor: Editor }
    const generated = editor.state.doc.children.filter(({ attrs }) => attrs.gen)
    return [...element.querySelectorAll('.toc-row'), ...generated].map(({ textContent }) => textContent ?? '')
  })
  const reference = await page.locator('.cross-ref').textContent()
  const pages = await printedPages('thesis.pdf')
  // The first sheet is passed over, since the contents there hold the headings too. HeadC on the
  // second sheet has index 1 and so page 1 + 5 = 6. A key found nowhere gives -1 + 5 = 4.
  const printed = (key: string) => String(pages.findIndex((words, index) => index && words.includes(key)) + 5)
  const keys = ['Head', 'Figure', 'Term', 'Case'].flatMap(kind => [...'ABC'].map(key => kind + key))
  // A row ends in its page number, which is compared with the sheet where pdftotext finds the same
  // key. There are twelve keys, four kinds for each of three chapters.
  expect(keys.map(key => rows.find(row => row.includes(key))?.match(/\d+$/)?.[0])).toEqual(keys.map(printed))
  expect([printed('HeadC'), reference]).toEqual(['6', printed('HeadA')])
  expect(printed('NoteB')).toBe(printed('TermB'))

  const office = openOffice()
  // Closes the office program even when an expectation below fails.
  onTestFinished(office.close)
  const read = await office.read('thesis.docx', readFileSync(await saveAs('thesis.docx')), 'txt')
  // Tabs and spaces between words and numbers may come out differently in the text file, so
  // whitespace is left out on both sides.
  const squeezed = (words: string) => words.replace(/\s/g, '')
  for (const row of rows) expect(squeezed(read)).toContain(squeezed(row))
  expect(read).toContain('Muqaddimah')
})

test('the view stays with what was put in, and with the caret, while the contents above grow and shrink', async () => {
  const heading = { type: 'heading', attrs: { level: 2 }, content: text('Chapter') }
  // The last few stand on a second page, whose empty rest is higher than the view.
  const lines = Array.from({ length: 37 }, (_, index) => paragraph(`Line ${index}`))
  await open('طويل', [{ type: 'tableOfContents' }, heading, ...lines])
  const isInSight = (selector: string) =>
    surface().evaluate((element, selector) => {
      // The last match is the one looked at, and it must lie wholly within the frame of the
      // workspace, not just touch it.
      const { top, bottom } = [...element.querySelectorAll(selector)].at(-1)!.getBoundingClientRect()
      const view = element.closest('.workspace')!.getBoundingClientRect()
      return top >= view.top && bottom <= view.bottom
    }, selector)
  const entries = () => page.locator('.toc-row').count()

  await tabOf('مراجع').click()
  await caretAfter()
  await press('قائمة المراجع', 'المراجع')
  // The heading of the bibliography joins «Chapter» in the contents. The row that this adds above
  // pushes the text down, and the view must follow.
  await poll(entries).toBe(2)
  await poll(() => isInSight(':scope > h1')).toBe(true)
  await page.keyboard.press('Control+Z')
  await poll(entries).toBe(1)

  await surface().evaluate(element => {
    const { editor } = element as unknown as { editor: Editor }
    const to = editor.state.doc.content.size - 1
    editor.chain().setTextSelection({ from: 2, to }).scrollIntoView().run()
  })
  await page.keyboard.press('Control+Alt+1')
  // The heading and the 37 lines become headings of level 1, so the contents grow from 1 row to
  // 38. Undoing takes them back to 1, and the last line must be in sight again.
  await poll(entries).toBe(1 + lines.length)
  await poll(() => isInSight(':scope > h1')).toBe(true)
  await page.keyboard.press('Control+Z')
  await poll(entries).toBe(1)
  await poll(() => isInSight(':scope > p')).toBe(true)
})

test('the words of a long row in a list run on below each other, whatever look some of them have', async () => {
  const long = 'The speed of reading in theses '.repeat(4)
  const words = [...text(long), { type: 'text', text: 'Quorvel ', marks: [{ type: 'bold' }] }, ...text(long)]
  const leader = { type: 'leaderTab', attrs: { leader: 'dot' } }
  await open('صف طويل', [{ type: 'paragraph', content: [...words, leader, ...text('12')] }])
  const starts = await surface().evaluate(element => {
    const row = element.querySelector('p:has(.leader-tab)')!
    const range = document.createRange()
    // Children 0 and 2 are the plain words before and after the bold one. Each runs over several
    // lines, whose leftmost edge counts as its start. If the pieces were laid out side by side
    // like columns, the later one would begin farther right.
    return [0, 2].map(index => {
      range.selectNodeContents(row.childNodes[index])
      return Math.round(Math.min(...[...range.getClientRects()].map(({ left }) => left)))
    })
  })
  expect(starts[1]).toBe(starts[0])
})

test.each(['footnote', 'endnote'])('one %s of two pages is printed whole, above every footer', async kind => {
  const words = Array.from({ length: 1900 }, (_, index) => `w${index}`)
  const first = { type: 'paragraph', content: [...text('Text'), note('long', words.join(' '), kind)] }
  await open(kind, [first, paragraph(FILLER), paragraph(FILLER)], { footer: 'FOOTER' })
  await poll(() => page.locator('.pw-notes .pw-note-row').count()).toBeGreaterThan(1)
  const pages = await printedPages(`${kind}.pdf`)
  // The Arabic filler has no w followed by digits, so what is found is the note alone: w0 to w1899
  // in order, with none lost or doubled.
  expect(pages.join(' ').match(/w\d+/g)).toEqual(words)
  expect(pages.map(sheet => sheet.match(/\w+/g)?.at(-1))).toEqual(pages.map(() => 'FOOTER'))
  expect(await page.locator('.pw-header').count()).toBe(pages.length)
})

test('a form of all eight controls is filled in and comes back from its file', async () => {
  await open('استمارة', [paragraph('')])
  await tabOf('المطور').click()
  for (const label of [
    'نص عادي',
    'صورة',
    'خانة اختيار',
    'قائمة مركبة',
    'قائمة منسدلة',
    'منتقي التاريخ',
    'نص منسق',
    'مقطع مكرر',
  ]) {
    // The caret goes back to the end, so that a new control is not put inside the one before it.
    await caretAfter()
    await press(label)
  }
  const control = (kind: string) =>
    page.locator(`.cc[data-kind="${kind}"] > :is(input, select, button)`).first()
  for (const [kind, value] of [
    ['text', 'سلمى'],
    ['combo', 'عمّان'],
    ['date', '2026-03-04'],
  ]) {
    await control(kind).fill(value)
    await control(kind).blur()
  }
  await control('dropdown').selectOption('العنصر 2')
  await control('checkbox').click()
  const controls = () =>
    surface().evaluate(element => {
      const found: string[] = []
      ;(element as unknown as { editor: Editor }).editor.state.doc.descendants(({ type, attrs }) => {
        if (/control/i.test(type.name)) found.push(`${attrs.kind} ${attrs.value ?? ''}`.trim())
      })
      return found
    })
  const filled = await controls()
  expect(filled).toHaveLength(8)
  expect(filled).toEqual(
    expect.arrayContaining(['text سلمى', 'combo عمّان', 'dropdown العنصر 2', 'date 2026-03-04']),
  )

  // The copy has another name, so the title «copy» proves that the file was opened, and that the
  // controls compared below are not those of the document that was on the screen.
  const copy = join(program.folder, 'copy.docx')
  writeFileSync(copy, readFileSync(await saveAs('form.docx')))
  program.answer({ kind: 'open', answer: copy })
  await tabOf('ملف').click()
  await press('فتح ملف')
  await poll(() => page.locator('#doc-title-input').inputValue()).toBe('copy')
  await poll(controls).toEqual(filled)
})

test('help finds an article without hamza and rings its button; a request goes by mail', async () => {
  await open('سؤال', [paragraph('نص')])
  await page.keyboard.press('F1')
  await page.getByLabel('البحث في المساعدة').fill('ادراج جدول')
  await page.locator('.help-pane .pane-row').first().click()
  await page.getByRole('button', { name: 'أرني أين' }).click()
  const ring = await page.locator('.spotlight').boundingBox()
  const button = await page.locator('.rb-panel button[data-ar="جدول"]').boundingBox()
  expect(ring!.x + ring!.width / 2).toBeCloseTo(button!.x + button!.width / 2, 0)

  await tabOf('مساعدة').click()
  await press('الاتصال بالدعم')
  await page.getByLabel('وصف المشكلة').fill('لا تُطبع الصفحة')
  // Without an account nobody would read it.
  expect(await page.getByRole('button', { name: 'إرسال', exact: true }).count()).toBe(0)
  await page.getByRole('button', { name: 'إرسال بالبريد' }).click()
  // The log keeps the address that was handed to the outside, so the mail is read from there. Its
  // text is percent-encoded and must be decoded before Arabic words can be found in it.
  const mail = await until(() => program.log().find(({ kind }) => kind === 'external'), 'the mail')
  expect(decodeURIComponent(mail.address!)).toContain('لا تُطبع الصفحة')
})

test.each(['ar', 'en'])(
  'every control that an article or lesson names is on its tab (%s)',
  async language => {
    await page.evaluate(language => localStorage.setItem('quorvel.lang', language), language)
    // The reload makes the stored language take effect. The selectors go by data-ar, which holds
    // the Arabic label in either language.
    await program.reload(page)
    await open(`targets-${language}`, [paragraph('نص')])
    const shows = ARTICLES.flatMap(({ show }) =>
      show ? { tab: show.tab, target: { button: show.button } } : [],
    )
    const missing: string[] = []
    for (const { tab, target } of [...shows, ...LESSONS.flatMap(({ steps }) => steps)]) {
      // A tab that is not in the ribbon at the moment is passed over with its target. A step
      // without a tab is looked for on whichever tab the one before it left open.
      if (tab && !(await tabOf(tab).count())) continue
      if (tab) await tabOf(tab).click()
      const selector =
        'selector' in target && target.selector
          ? target.selector
          : `.rb-panel button[data-ar="${target.button}"]`
      if (!(await page.locator(selector).first().isVisible())) missing.push(selector)
    }
    expect(missing).toEqual([])
  },
)

test('words that may be hyphenated reach a PDF with all their letters', async () => {
  // The ffi in these words may be drawn as one glyph. If the PDF gave it back as one character,
  // the filter for a to z would drop it and the comparison would fail.
  const words = 'difficult office affinity dis\u00adpute '.repeat(40).trim()
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'DejaVu Sans' } }]
  await open('hyphens', [{ type: 'paragraph', content: [{ type: 'text', text: words, marks }] }], {
    hyphenation: { mode: 'auto', zone: 18, limit: 0, caps: true },
  })
  for (const mark of ['.soft-hyphen', '.grammar-error'])
    await page.locator(mark).first().waitFor({ state: 'attached' })
  const [printed] = await printedPages('hyphens.pdf')
  expect(printed!.replace(/[^a-z]/g, '')).toBe(words.replace(/[^a-z]/g, ''))
  expect(printed).not.toMatch(/\u00ad(?![-\u2010]?\s*\n)/) // within a line, the word could not be found
})

test('a picture that was placed on its page stays there when it gets a caption', async () => {
  const src = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const spot = { wrapType: 'square', wrap: 'inline', posX: 120, posY: 600 }
  const picture = { type: 'image', attrs: { src, width: 150, height: 100, ...spot } }
  const first = { type: 'paragraph', content: [{ type: 'text', text: 'first' }, picture] }
  await open('placed', [first, ...Array.from({ length: 24 }, (_, i) => paragraph(`line ${i}`))])
  const frame = surface().locator('img[src]')
  const top = () =>
    surface().evaluate(element => {
      const [page, picture] = ['.pw-header', 'img[src]'].map(each => element.querySelector(each)!)
      return picture.getBoundingClientRect().top - page.getBoundingClientRect().top
    })
  // With posY at 600, a value over 500 tells that the picture has reached its spot. Measured
  // sooner, before could hold a place that the picture was about to leave.
  await poll(top).toBeGreaterThan(500)
  const before = await top()
  await frame.click()
  await tabOf('مراجع').click()
  await press('إدراج تسمية توضيحية')
  await accept()
  await surface().locator('.text-box img[src]').waitFor()
  // The picture now sits in a text box, which may shift it a little. Up at the first line it would
  // be hundreds of pixels away.
  await poll(async () => Math.abs((await top()) - before)).toBeLessThan(60)
})

test('hyphens and the mark of a tracked paragraph go along with its text into the next column', async () => {
  const revision = { kind: 'ins', author: 'A', date: '2025-01-01T00:00:00Z' }
  const words = 'internationalization characteristically '.repeat(120).trim()
  const block = { ...paragraph(words), attrs: { trackBlock: JSON.stringify(revision) } }
  await open('columns', [block], {
    hyphenation: { mode: 'auto', zone: 18, limit: 0, caps: true },
    columns: { ...ONE_COLUMN, count: 2, spacing: 40 },
  })
  await surface().locator('.pw-column-turn').first().waitFor({ state: 'attached' })
  /** How far each mark stands from the letter before it. */
  const distances = () =>
    surface().evaluate(element => {
      const found: number[] = []
      let end = 0
      const walker = document.createTreeWalker(element.querySelector('p')!, NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) {
        const range = document.createRange()
        range.selectNodeContents(walker.currentNode)
        // A piece of text that runs over several lines, or into the next column, has a box for
        // each. The last one with a width is where its words end.
        const box = [...range.getClientRects()].findLast(({ width }) => width > 0)
        if (!box) continue
        // A mark's left edge is compared with the right edge of the text before it, and marks do
        // not move that edge. Text ending at 310.2 and a mark at 310.4 give 0, while a mark left
        // behind in the other column would give far more.
        const isMark = walker.currentNode.parentElement!.matches('.soft-hyphen, .rev-para')
        if (isMark) found.push(Math.round(Math.abs(box.left - end)))
        else end = box.right
      }
      return found
    })
  // Math.max of an empty list is -Infinity, which is less than 3, so the marks must be there
  // before their distances are judged.
  await poll(async () => (await distances()).length).toBeGreaterThan(20)
  await poll(async () => Math.max(...(await distances()))).toBeLessThan(3)
})

test('after a search out of a note commands work in the text, and an empty page is written on', async () => {
  await open('حاشية وصفحة', [
    paragraph('أول'),
    { type: 'pageBreak' },
    { type: 'pageBreak' },
    paragraph('ثان'),
  ])
  await caretAfter('أول')
  await surface().focus()
  await page.keyboard.press('Control+Alt+f')
  await page.locator('.note-text').waitFor()
  await page.keyboard.type('source')
  // The search starts while the caret is in the note, but finds «ثان» in the text. After Escape
  // the note must be closed, and Home and the arrow move in the text, up to the empty page between
  // the two breaks.
  await page.keyboard.press('Control+f')
  await page.keyboard.insertText('ثان')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await page.locator('.note-text').waitFor({ state: 'detached' })
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.insertText('بينهما')
  await poll(blocks).toEqual(['أول', 'pageBreak', 'بينهما', 'pageBreak', 'ثان'])
})

test.each([
  ['the contents of a page', [paragraph('أعلى'), { type: 'tableOfContents' }]],
  [
    'the columns that end above it',
    [paragraph('أعلى'), { type: 'sectionBreak', attrs: { kind: 'continuous' } }],
  ],
])('a press below %s is for what comes under them', async (_name, above) => {
  await open('تحت الأعلى', [...above, { type: 'pageBreak' }, paragraph('أول')])
  const first = surface().getByText('أعلى')
  await first.scrollIntoViewIfNeeded()
  const { x, y, width } = (await first.boundingBox())!
  // 400 pixels below the first line lies the empty rest of the page, before the page break. The
  // words must get a paragraph of their own there, rather than join «أعلى» or the page after.
  await page.mouse.click(x + width / 2, y + 400)
  await page.keyboard.insertText('قائمة الجداول')
  await poll(blocks).toEqual(['أعلى', above[1].type, 'قائمة الجداول', 'pageBreak', 'أول'])
})

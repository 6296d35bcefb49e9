// Views, ink and macros, from the ribbon and the keyboard, with another device and other programs looking on.
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Editor } from '@tiptap/core'
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { DOT, paragraph, sampleDocument } from '../../src/renderer/src/editor/testing/pages/samples'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDocument, device, recentRow, sessionOf, toStartScreen } from '../wordDocuments'

/**
 * All tests share one program and one window. What a test changes there lasts until the window is
 * loaded again after it.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
})
// Brings each test back to the start screen and to Arabic, also after one that went over to
// English or failed halfway.
afterEach(() => restart('ar'))
afterAll(() => program?.stop())

const LONG = sampleDocument({ blocks: 30, notes: 9 }).content ?? []
/**
 * Matches one element as a rule and two while the window is split, where first() is the upper half
 * and nth(1) the lower.
 */
const texts = () => page.locator('.doc-content.ProseMirror')
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })
/**
 * The arguments are cut at each space, so none of them can contain one. DISPLAY sends the tool to
 * the screen on which the program runs.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })
/**
 * Tabs and buttons are found by an attribute with their Arabic label, not by the text shown. So
 * the same names also work while the interface is in English.
 */
const tab = (label: string) => page.locator(`[role="tab"][data-ar="${label}"]`).click()

/**
 * The labels are pressed in turn, as a later one may be in a menu that the earlier one opens. Tabs
 * are left out because a tab can have the label of a button, and of several visible matches the
 * last is taken.
 */
async function press(...labels: string[]): Promise<void> {
  for (const label of labels)
    await page.locator(`button[data-ar="${label}"]:not([role="tab"]):visible`).last().click()
}

/** The window comes back with its document, which is left for the start screen. */
async function restart(language: 'ar' | 'en'): Promise<void> {
  // The language is stored before the reload, so that the window reads it when it starts.
  await page.evaluate(language => localStorage.setItem('quorvel.lang', language), language)
  await program.reload(page)
  await toStartScreen(page)
}

async function show(title: string): Promise<void> {
  await recentRow(page, title).click()
  await texts().waitFor()
}

/** Answers the same document on another device. */
async function open(title: string, content: NodeJson[]) {
  // The document is added to the window's own session and joined by a second device before the
  // window shows it. Tests can then change it from outside through ydoc, and xml tells what has
  // really arrived there and not only what the screen shows. Waiting for synced keeps a test from
  // reading an empty copy.
  const session = await sessionOf(page)
  const other = device(
    session,
    await addDocument(session, title, { content: { type: 'doc', content } }),
    title,
  )
  onTestFinished(other.close)
  await show(title)
  await other.synced
  return { ydoc: other.ydoc, xml: () => other.ydoc.getXmlFragment('default').toString() }
}

async function savePdf(name: string): Promise<string> {
  const path = join(program.folder, name)
  // The answer to the save dialog has to be ready before F12 asks for it. After that both the
  // message and the file are awaited, since the callers read the file at once.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await page.locator('.toast', { hasText: name }).waitFor()
  await until(() => existsSync(path), name)
  return path
}

/**
 * The button goes down at the first point and up at the last. Each stretch is made in four moves,
 * so the page sees a pointer under way and not one leap.
 */
async function drag(...points: [x: number, y: number][]): Promise<void> {
  await page.mouse.move(...points[0])
  await page.mouse.down()
  for (const point of points.slice(1)) await page.mouse.move(...point, { steps: 4 })
  await page.mouse.up()
}

test('a PDF has the same pages from every view, and the view returns', async () => {
  await open('طرق', LONG)
  const words = async (name: string) => (await run('pdftotext', ['-layout', await savePdf(name), '-'])).stdout
  const printed = await words('print.pdf')
  // pdftotext ends each page with a form feed, so three pages split into four parts: more than 3
  // means at least three pages.
  expect(printed.split('\f').length).toBeGreaterThan(3)
  await tab('عرض')
  const surface = () => page.locator('.workspace').getAttribute('data-view')
  // Each row has the buttons that lead into a view, the name the workspace then bears, and the
  // button that leads out again. That name also goes into the name of the PDF, so no file from an
  // earlier view can be taken for the new one.
  for (const [labels, shown, back] of [
    [['صفحات متعددة'], 'across', '100%'],
    [['مخطط تفصيلي'], 'plain', 'إغلاق طريقة عرض المخطط التفصيلي'],
    [['القارئ الشامل', 'تباعد النص', 'المقاطع'], 'column', 'إغلاق القارئ الشامل'],
    [['وضع القراءة'], 'columns', 'تحرير المستند'],
  ] as const) {
    await press(...labels)
    expect(await words(`${shown}.pdf`), shown).toBe(printed)
    // Looked at after the PDF is made: the view must be there again by itself, before the button
    // that leaves it is pressed.
    await poll(surface).toBe(shown)
    await press(back)
  }
  await tab('الرئيسية')
  await page.locator('.status-views').getByRole('button', { name: 'وضع القراءة' }).click()
  await press('تحرير المستند', 'عريض') // on the tab that was open before
})

test('a PDF has all letters of words that are marked on the screen, and draws its text in order', async () => {
  await open(
    'كلمات',
    ['file the title deeds', 'office', 'Rent', 'Water'].map(text => paragraph(text)),
  )
  // The marks must be on the screen before the PDF is made, or it would show nothing about them.
  // The search for "of" adds one that ends inside "office", among letters that a font may join
  // into one sign.
  await page.locator('.grammar-error').waitFor()
  await page.keyboard.press('Control+F')
  await page.keyboard.type('of')
  await page.locator('.search-hit').waitFor()
  // With -raw the text comes in the order in which the PDF draws it, so a word painted late, or
  // apart from its line, would stand elsewhere in the output.
  const { stdout } = await run('pdftotext', ['-raw', await savePdf('words.pdf'), '-'])
  expect(stdout.trim().split('\n')).toEqual(['file the title deeds', 'office', 'Rent', 'Water'])
  await page.locator('.grammar-error').waitFor()
})

test('a print is told before it holds the window up, and comes once however often it is asked for', async () => {
  await open('ورق', Array.from({ length: 30 }, () => LONG).flat()) // it holds up fast computers, too
  // The message is read at the very moment when printing begins, and goes out through the console,
  // which the test can listen to from outside the page.
  await page.evaluate(() =>
    addEventListener('beforeprint', () =>
      console.log(`printing: ${document.querySelector('.toast [role="status"]')?.textContent}`),
    ),
  )
  const told: string[] = []
  page.on('console', message => message.text().startsWith('printing') && told.push(message.text()))
  const jobs = () => program.log().filter(({ kind }) => kind === 'print').length
  await page.keyboard.press('Control+P')
  // The second shortcut comes without waiting for anything, while the first print is still being
  // prepared.
  await page.keyboard.press('Control+P')
  await poll(() => told.length).toBe(1)
  // The window hears of both keys when it goes on: neither waits for the other to be heard.
  await Promise.all(['Control', 'P'].map(key => page.keyboard.down(key)))
  for (const key of ['P', 'Control']) await page.keyboard.up(key)
  await page.locator('.toast').waitFor({ state: 'detached' })
  // The message has gone by now, so the keys pressed during the print have had their chance. One
  // job in the program's log and one entry in told show that none of them began another.
  await poll(jobs).toBe(1)
  expect(told).toEqual(['printing: جارٍ تجهيز الصفحات…'])
})

test.each([
  ['قراءة', 'كلمات للقراءة ', 'ArrowLeft'],
  ['Reading', 'words to read ', 'ArrowRight'],
])('read mode turns its screens as the document reads: %s', async (title, words, onward) => {
  await open(
    title,
    Array.from({ length: 80 }, () => paragraph(words.repeat(40))),
  )
  await texts().locator('p').first().click() // a screen is shown with the caret
  await tab('عرض')
  await press('وضع القراءة')
  const screen = () => page.locator('.read-bar output').textContent()
  // The two digits ask for at least ten screens, so there is a second one to turn to, whatever the
  // size of the window.
  await poll(screen).toMatch(/الشاشة 1 من \d\d/)
  await page.keyboard.press(onward)
  await poll(screen).toMatch(/الشاشة 2 من/)
  // The interface stays Arabic also for the English document, so this button has the same name in
  // both cases; only the arrow key follows the text.
  await page.getByRole('button', { name: 'الشاشة السابقة' }).click()
  await poll(screen).toMatch(/الشاشة 1 من/)
  // Escape has to leave read mode even when the focus is in the zoom field and not in the text.
  await page.locator('.status-zoom input').focus()
  await page.keyboard.press('Escape')
  await page.locator('.read-bar').waitFor({ state: 'detached' })
})

test('text typed at another zoom, with pages side by side, gets the pages that it has when opened', async () => {
  await open('متجاورة', sampleDocument({ blocks: 80 }).content ?? [])
  // Typing waits until page 5 is there, so the new text goes into a document that is already
  // divided into pages.
  await page.locator('.pw-header[data-page="5"]').waitFor()
  await tab('عرض')
  await press('صفحات متعددة')
  await texts().locator('p').nth(1).click()
  for (let i = 0; i < 3; i++) await page.keyboard.insertText(' كلمات تزيد الفقرة سطرًا أو سطرين'.repeat(4))
  const pageStarts = () =>
    texts().evaluate(element => {
      const { pagination } = (element as unknown as { editor: Editor }).editor.storage
      // Measures at once, so that the page starts belong to the text as it is now. Joined into a
      // string, two results can be compared as one value.
      pagination.measure()
      return [...pagination.pageByPos].join()
    })
  const typed = await pageStarts()
  // The reload throws away what the window holds, so the typed text must be reported as saved
  // first.
  await page.getByText('محفوظ على هذا الجهاز').waitFor()
  await restart('ar')
  await show('متجاورة')
  await poll(pageStarts).toBe(typed)
})

// The same acts are done twice, first with the pages under each other and then in the view under
// test. The results of the first round are what the second must reach.
test.each(['صفحات متعددة', 'جنبًا إلى جنب'])(
  'whatever is done to a picture, the pages are those that stand under each other: %s',
  async view => {
    const words = (count: number) => 'كلمات كثيرة تملأ السطر وتمضي إلى آخر الصفحة '.repeat(count)
    const picture = { type: 'image', attrs: { src: DOT, width: 240, height: 160 } }
    const first = { type: 'paragraph', content: [picture, { type: 'text', text: words(6) }] }
    await open(view, [paragraph(words(5)), first, ...Array.from({ length: 24 }, () => paragraph(words(8)))])
    const image = texts().locator('img[src^="data:"]')
    const corners = (selector: string) =>
      page.locator(selector).evaluateAll(found =>
        found.map(element => {
          const { left, top, right, bottom } = element.getBoundingClientRect()
          return [left, top, right, bottom]
        }),
      )
    const pages = async () => {
      const starts = await texts().evaluate(element => {
        const { pagination } = (element as unknown as { editor: Editor }).editor.storage
        pagination.measure()
        return [...pagination.pageByPos].join()
      })
      const [headers, footers] = [await corners('.pw-header'), await corners('.pw-footer')]
      // Height from the top of the header to the bottom of the footer, divided by the width. Zoom
      // cancels out: 794 by 1123 px gives 1.41, and so does half of each. A page that is too long
      // or too short in one view still shows.
      const ratios = headers.map(([left, top, right], i) => (footers[i][3] - top) / (right - left))
      return `${starts} ${ratios.map(ratio => ratio.toFixed(2))}`
    }
    // Three changes and then three undos, so the picture ends as it began and the second round
    // starts from the same document. The order is fixed: each act needs the selection or the
    // history that the ones before it leave.
    const acts = [
      async () => {
        await image.click()
        await tab('تخطيط')
        await press('التفاف النص', 'مربع')
      },
      async () => {
        await press('الموضع')
        await page.locator('[data-spot="middle-left"]').click()
      },
      () => page.keyboard.press('Delete'),
      () => page.keyboard.press('Control+z'),
      () => page.keyboard.press('Control+z'),
      () => page.keyboard.press('Control+z'),
    ]
    await page.locator('.pw-header[data-page="3"]').waitFor()
    const wanted: string[] = []
    for (const act of acts) {
      await act()
      wanted.push(await pages())
    }
    // If the acts had no effect on the pages, all results would be equal and the comparison in the
    // other view would show nothing.
    expect(new Set(wanted).size).toBe(3)
    await tab('عرض')
    await press(view)
    for (const [i, act] of acts.entries()) {
      await act()
      await poll(pages).toBe(wanted[i])
    }

    // Dragged to the next page it stands there, and in its frame.
    await image.click()
    await press('التفاف النص', 'مربع')
    const [[left, top, right, bottom]] = await corners('.doc-content img[src^="data:"]')
    const [own, next] = await corners('.pw-header')
    // The picture is taken at its middle and moved by the distance between the left edges of the
    // first two pages: from 100 to 920 that is 820 px. So it should land at the same place across
    // the next page.
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    await drag([x, y], [x + next[0] - own[0], y])
    await poll(async () => {
      const [[left, top, right, bottom]] = await corners('.doc-content img[src^="data:"]')
      const [handle] = await corners('[data-resize-handle="bottom-right"]')
      // The middle of the handle must be within 4 px of the picture's lower right corner, which
      // shows that the frame has moved along with it.
      const isFramed =
        Math.hypot((handle[0] + handle[2]) / 2 - right, (handle[1] + handle[3]) / 2 - bottom) < 4
      return { isFramed, isOnNext: left >= next[0] && right <= next[2] && top > next[1] }
    }).toEqual({ isFramed: true, isOnNext: true })
  },
)

test('boxes stand alike in both languages of the interface, and a picture can be taken hold of at any zoom', async () => {
  const box = (...lines: string[]) => ({
    type: 'textBox',
    attrs: { float: 'none', width: 200 },
    content: lines.map(line => paragraph(line)),
  })
  const picture = { type: 'image', attrs: { src: DOT, width: 240, height: 160 } }
  // The first line decides in the first two boxes: Latin text to the left, Arabic to the right.
  // The third begins with a number, which has no direction, and must stand where the Arabic one
  // does.
  await open('ملصق', [
    box('Saturday'),
    box('السبت'),
    box('2026', 'الأحد'),
    { type: 'paragraph', content: [picture] },
  ])
  const places = () =>
    texts().evaluate(page => {
      // Counted from the left edge of the text, so it does not matter where the interface puts the
      // page in the window.
      const { left } = page.getBoundingClientRect()
      return [...page.querySelectorAll('.text-box')].map(box =>
        Math.round(box.getBoundingClientRect().left - left),
      )
    })
  const arabic = await places()
  expect(arabic[1] - arabic[0]).toBeGreaterThan(300)
  expect(arabic[2]).toBe(arabic[1])
  const handle = page.locator('[data-resize-handle="top-left"]')
  const sizes: number[] = []
  for (const zoom of ['100%', 'صفحة واحدة']) {
    await tab('عرض')
    await press(zoom)
    await texts().locator('img[src^="data:"]').click()
    sizes.push(Math.round((await handle.boundingBox())!.width))
  }
  // The handle keeps its 13 px on the screen at both zooms; if it shrank with the page, it would
  // be hard to hit when a whole page is shown.
  expect(sizes).toEqual([13, 13])
  await restart('en')
  await show('ملصق')
  await poll(places).toEqual(arabic)
})

test('in the lower half of a split typing is tracked, and refused under protection', async () => {
  const other = await open('تقسيم', [paragraph('بداية')])
  // Set on the other device, so the setting has to travel to the window. The test waits for the
  // status text before it types, or the first letters could go in untracked.
  const settings = other.ydoc.getMap('settings')
  settings.set('trackChanges', true)
  await page.getByText('تعقب التغييرات: قيد التشغيل').waitFor()
  await tab('عرض')
  await press('تقسيم')
  const [upper, lower] = [texts().first(), texts().nth(1)]
  await lower.locator('p').click()
  await page.keyboard.press('End')
  await tab('الرئيسية')
  await press('عريض')
  await page.keyboard.type('new')
  // Typed below and read above: both halves show one document. Bold and the mark of an insertion
  // may be nested either way, so both orders are looked for.
  await poll(() => upper.locator('.rev-ins strong, strong .rev-ins').allTextContents()).toEqual(['new'])

  settings.set('protection', { mode: 'readOnly' })
  await page.locator('.split-pane .protected').waitFor()
  // The letter must bring the notice and change nothing, which the text of the paragraph then
  // shows.
  await page.keyboard.type('x')
  await page.getByText('هذا الجزء من المستند محمي من التغيير').waitFor()
  expect(await lower.locator('p').textContent()).toBe('بدايةnew')

  settings.delete('protection')
  await page.locator('.protected').first().waitFor({ state: 'detached' })
  // No click comes before this: the caret must have outlived the protection, and "Q" arriving at
  // the other device proves that typing works again.
  await page.keyboard.type('Q')
  await poll(other.xml).toContain('Q')
  await page.locator('.split-bar').dblclick()
  await poll(() => texts().count()).toBe(1)
  await page.locator('.doc-content:focus').waitFor()
  await page.keyboard.press('Control+z') // the history outlives the second editor
  await poll(other.xml).not.toContain('Q')
  // After the undo of older typing, new typing and its undo show that the remaining editor still
  // writes to the shared history.
  await page.keyboard.type('more')
  await poll(other.xml).toContain('more')
  await page.keyboard.press('Control+z')
  await poll(other.xml).not.toContain('more')
})

test('a look copied in one half of a split is painted in the other', async () => {
  const bold = { type: 'paragraph', content: [{ type: 'text', text: 'bold', marks: [{ type: 'bold' }] }] }
  await restart('ar')
  await open('فرشاة', [bold, paragraph('plain')])
  await tab('عرض')
  await press('تقسيم')
  const [upper, lower] = [texts().first(), texts().nth(1)]
  await upper.locator('strong').click()
  await tab('الرئيسية')
  await press('نسخ التنسيق')
  // Three clicks select the whole paragraph, and the copied look is applied to that selection. The
  // result is read in the upper half, where nothing was selected.
  await lower.getByText('plain').click({ clickCount: 3 })
  await poll(() => upper.locator('strong').allTextContents()).toEqual(['bold', 'plain'])
})

test('ink written at 200 % on page 2 is printed at that spot, erased and brought back', async () => {
  const other = await open('حبر', [paragraph('أولى'), paragraph('ثانية', { pageBreakBefore: true })])
  other.ydoc.getMap('settings').set('trackChanges', true) // the bar beside a changed paragraph must not move it
  await page.getByText('تعقب التغييرات: قيد التشغيل').waitFor()
  await page.getByRole('slider').fill('2')
  await tab('رسم')
  await press('قلم 2', 'تحويل الحبر إلى شكل')
  const band = page.locator('.pw-header[data-page="2"]')
  await band.evaluate(element => element.scrollIntoView({ inline: 'center' }))
  const { x, y } = (await band.boundingBox())!
  // Turns a place on page 2, in px at 100 %, into one on the screen: at 200 % the point (302, 101)
  // is 604 px right of the corner of the header and 202 below it. The corner is read after the
  // scrolling, which would move it.
  const at = (left: number, top: number): [number, number] => [x + 2 * left, y + 2 * top]
  // A rectangle as a hand draws it, with sides that are not quite straight and an end that nearly
  // meets its start.
  await drag(at(302, 101), at(398, 100), at(400, 160), at(300, 158), at(303, 104))
  // The straightened shape runs from 300 to 400 across and begins at 100 down. With 3 px left free
  // on each side that gives 297, 97 and a width of 106. Yjs writes attributes sorted by name,
  // which is why the pattern can expect them in this order.
  await poll(other.xml).toMatch(/"shape":"polygon".*posX="297" posY="97".*width="10[67]"/s)

  const pdf = await savePdf('ink.pdf')
  // At 96 dots per inch a pixel of the image is a px of the page, so the places drawn can be
  // looked up directly. Only page 2 is made, and -singlefile leaves the page number out of the
  // file name.
  await run('pdftoppm', ['-r', '96', '-f', '2', '-l', '2', '-singlefile', pdf, pdf])
  const pixels = readFileSync(`${pdf}.ppm`)
  // The file begins with "P6", its width and height, and 255; the pixels follow at once. Read as
  // latin1 each byte is one character, so the length of the match is the offset of the first
  // pixel.
  const [head, width] = /^P6\s(\d+) \d+\s255\s/.exec(pixels.toString('latin1', 0, 20))!
  // Three bytes a pixel, row after row: with a width of 794 the pixel (300, 130) begins 3 × (130 ×
  // 794 + 300) = 310560 bytes after the header. Its neighbour up and to the left counts too, as a
  // line may be rounded to either. White has as much green as red and so never passes.
  const isRed = (left: number, top: number) =>
    [-1, 0].some(shift => {
      const start = head.length + 3 * ((top + shift) * Number(width) + left + shift)
      return pixels[start] - pixels[start + 1] > 100
    })
  // Left, right and upper side are drawn and the middle is not: an outline at the right spot,
  // without a filling.
  expect([isRed(300, 130), isRed(400, 130), isRed(350, 100), isRed(350, 130)]).toEqual([
    true,
    true,
    true,
    false,
  ])

  await press('ممحاة')
  // The eraser crosses only the left side, at 300, and yet the whole ink has to go, since no trace
  // of it may be left in the document.
  await drag(at(290, 130), at(310, 130))
  await poll(other.xml).not.toContain('inkSpec')
  await page.keyboard.press('Control+z')
  await poll(other.xml).toContain('inkSpec')

  // Side by side it stands at the same spot of its page.
  await tab('عرض')
  await press('صفحات متعددة')
  const spot = async () => {
    const [corner, ink] = [(await band.boundingBox())!, (await page.locator('.ink-stroke').boundingBox())!]
    // The zoom of this view is not known beforehand, so distances are scaled to a page 794 px
    // wide. They can then be compared with the 297 and 97 that were stored.
    return [ink.x - corner.x, ink.y - corner.y].map(length => Math.round((length * 794) / corner.width))
  }
  await poll(spot).toEqual([297, 97])
})

test('at 200 % the edges of a picture and of columns follow the pointer', async () => {
  const cell = (text: string) => ({
    type: 'tableCell',
    attrs: { colwidth: [100] },
    content: [paragraph(text)],
  })
  const table = (...words: string[]) => ({
    type: 'table',
    content: [{ type: 'tableRow', content: words.map(cell) }],
  })
  const picture = { type: 'image', attrs: { src: DOT, width: 100, height: 100 } }
  const other = await open('حواف', [
    { type: 'paragraph', content: [picture] },
    table('one', 'two'),
    table('أول', 'ثان'),
  ])
  await page.getByRole('slider').fill('2')
  // Takes the edge that lies in the direction of the pull, 2 px inside it: the right one for a
  // positive distance, the left one for a negative. The element must have come to rest first, or
  // the pointer would press where the edge no longer is.
  const pull = async (edge: Locator, by: number) => {
    await (await edge.elementHandle())!.waitForElementState('stable')
    const { x, y, width, height } = (await edge.boundingBox())!
    const from = by > 0 ? x + width - 2 : x + 2
    await drag([from, y + height / 2], [from + by, y + height / 2])
  }
  const image = texts().locator('img[src^="data:"]')
  await image.click()
  // 80 px on the screen are 40 on the page at 200 %, so 100 grows to 140. Without regard to the
  // zoom it would be 180.
  await pull(image, 80)
  await poll(other.xml).toMatch(/<image[^>]* width="140"/)
  await pull(texts().locator('td', { hasText: 'one' }), 80)
  await poll(other.xml).toMatch(/colwidth="140".*one/)
  // In the Arabic table the first column is on the right and grows to the left, hence the negative
  // distance. The pattern also asks that the width of the other table has stayed.
  await pull(texts().locator('td', { hasText: 'أول' }), -80)
  await poll(other.xml).toMatch(/colwidth="140".*two.*colwidth="140".*أول/s)
})

test('a macro recorded in English under an Arabic layout plays by its shortcut in Arabic', async () => {
  await restart('en')
  const other = await open('ماكرو', [paragraph('')])
  await tab('عرض')
  await press('وحدات الماكرو', 'تسجيل ماكرو…')
  await page.getByLabel('Keyboard shortcut', { exact: true }).press('Alt+Shift+Digit1')
  // Kept in the document, the macro goes to the other device and is still there after the reload;
  // both are relied on below.
  await page.getByLabel('Store macro in').selectOption('doc')
  await page.getByRole('button', { name: 'OK' }).click()
  await page.locator('.doc-content:focus').waitFor()
  await outside('setxkbmap', 'ara')
  // The layout belongs to the whole display, so it is set back even when the test fails, or later
  // tests would type Arabic letters.
  onTestFinished(async () => void (await outside('setxkbmap', 'us')))
  // By their places: Ctrl+B, seen, lam-alef, meem, a wrong letter, Backspace, and the macro's own shortcut.
  await outside('xdotool', 'key ctrl+56 39 56 46 47 BackSpace')
  // Three keys make the four letters, because lam-alef is one key for two of them. That the word
  // is bold shows that Ctrl+B was understood under the Arabic layout.
  await page.waitForFunction(() => document.querySelector('.doc-content strong')?.textContent === 'سلام')
  // Pressed while its own macro is still being recorded. If this were recorded or played, the word
  // would come more than once in the end.
  await page.keyboard.press('Alt+Shift+Digit1')
  await tab('الرئيسية')
  await press('عنوان 2')
  await page.locator('.status-recording').click()
  await poll(() => other.ydoc.getMap('macros').size).toBe(1)

  await restart('ar')
  await show('ماكرو')
  // Makes a second paragraph for the macro to work in. It must bring bold, the word and the
  // heading, though its steps were recorded under English labels.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Alt+Shift+Digit1')
  await poll(() => texts().locator('h2 strong').allTextContents()).toEqual(['سلام', 'سلام'])
})

test('two windows side by side scroll together', async () => {
  await open('نافذتان', LONG)
  await tab('عرض')
  await press('نافذة جديدة')
  // The windows are counted from 0, so 1 is the new one. The helpers above go on working in the
  // first.
  const beside = await program.window('word', 1)
  await beside.locator('.pw-header[data-page="3"]').waitFor()
  await press('عرض جنبًا إلى جنب')
  // In half the screen its group may be folded.
  await page.locator('[data-ar="تمرير متزامن"][aria-pressed="true"]').waitFor({ state: 'attached' })
  // Answers how far a window is scrolled, as a share of the way it can go, in tenths: 600 of 2000
  // px is 0.3. Shares can be compared even if the windows differ in height. Without a wanted share
  // it only reads.
  const share = (window: Page, wanted?: number) =>
    window.locator('.workspace').evaluate((element, wanted) => {
      const range = element.scrollHeight - element.clientHeight
      // Goes through 0 first, because setting the place where the window already stands would
      // scroll nothing and the other window would hear nothing.
      if (wanted) for (const top of [0, wanted * range]) element.scrollTop = top
      return Math.round((10 * element.scrollTop) / range) / 10
    }, wanted)
  // The leader scrolls anew each time: the other may still be taking its size, or not yet know of the pairing.
  await poll(() => share(page, 0.3).then(() => share(beside))).toBe(0.3)
  // The same the other way round, as either window can lead.
  await poll(() => share(beside, 0.6).then(() => share(page))).toBe(0.6)
})

test('a picture that is dragged out of selected text to the white foot of its page goes there alone', async () => {
  const picture = { type: 'image', attrs: { src: DOT, width: 240, height: 160, wrapType: 'topBottom' } }
  const heading: NodeJson = {
    type: 'heading',
    attrs: { level: 1 },
    content: [{ type: 'text', text: 'عنوان' }],
  }
  const alone = { type: 'paragraph', content: [picture] }
  await open('صورة وحدها', [
    heading,
    alone,
    paragraph('أول'),
    paragraph('ثان'),
    { type: 'pageBreak' },
    paragraph('بعد'),
  ])
  const blocks = () =>
    texts().evaluate(element => {
      const { state } = (element as unknown as { editor: Editor }).editor
      // A block with nothing in it gets a "-", so the page break reads "-", while the paragraph
      // that holds only the picture reads "".
      return state.doc.children.map(block => block.textContent + (block.childCount ? '' : '-'))
    })
  const image = texts().locator('img[src^="data:"]')
  const before = await blocks()
  await texts().getByText('ثان').click()
  // Everything is selected, the picture too, so the drag begins inside a selection and could take
  // all of the text with it.
  await page.keyboard.press('Control+a')
  const box = (await image.boundingBox())!
  const last = (await texts().getByText('ثان').boundingBox())!
  const x = box.x + box.width / 2
  // The drop is 150 px below the top of the last line, where the page is white because the page
  // break ends it. The picture must become the block after that line and stay in front of the
  // break.
  await drag([x, box.y + 20], [x, last.y + 150])
  await poll(blocks).toEqual(['عنوان', 'أول', 'ثان', '', '-', 'بعد'])
  await page.keyboard.press('Control+z')
  await poll(blocks).toEqual(before)
  await poll(async () => (await image.boundingBox())?.y).toBeCloseTo(box.y, 0)
})

test('whoever types at once in a long document keeps the contents with which it begins', async () => {
  const { content = [] } = sampleDocument({ blocks: 300 })
  await open('محتويات', [{ type: 'tableOfContents' }, paragraph('أول'), ...content])
  // No click and no pause before it: the letter must go to the start of the first paragraph and
  // not replace the table of contents above it.
  await page.keyboard.insertText('س')
  await poll(() => texts().locator('p').first().textContent()).toBe('سأول')
  await page.keyboard.press('Control+Home')
  await page.keyboard.press('ArrowUp')
  // Waits until the contents are selected as a whole, the state in which a typed letter would
  // normally replace them.
  await texts().locator('.toc.ProseMirror-selectednode').waitFor()
  await page.keyboard.type('up')
  await poll(() => texts().locator('p').first().textContent()).toBe('up')
  expect(await texts().locator('.toc').count()).toBe(1)
  // One undo has to take back both letters and the paragraph that was made for them.
  await page.keyboard.press('Control+z')
  await poll(() => texts().locator('p').first().textContent()).toBe('سأول')
  await page.keyboard.press('Control+Home')
  await page.keyboard.press('ArrowUp')
  await texts().locator('.toc.ProseMirror-selectednode').waitFor()
  // insertText sends no key presses, only the input, so this takes another way into the editor
  // than the typing above and must spare the contents as well.
  await page.keyboard.insertText('ص')
  await poll(() => texts().locator('p').first().textContent()).toBe('ص')
  expect(await texts().locator('.toc').count()).toBe(1)
})

test('when the pages are turned, the line with the caret stays where it was', async () => {
  const { content = [] } = sampleDocument({ blocks: 300 })
  await open('صفحات', content)
  // Only paragraphs directly in the text that are not empty, so that the number means the same
  // line before and after the turn.
  const line = (i: number) => texts().locator('> p:not(:empty)').nth(i)
  const turn = async (label: string) => {
    await press('الاتجاه')
    await press(label)
  }
  const heightOf = async (i: number) => (await line(i).boundingBox())!.y
  await tab('تخطيط')
  await line(60).evaluate(one => one.scrollIntoView({ block: 'center' }))
  await line(60).click({ position: { x: 5, y: 5 } })
  const before = await heightOf(60)
  const width = () => line(60).evaluate(one => one.getBoundingClientRect().width)
  const upright = await width()
  await turn('أفقي')
  // The new width shows that the page has been turned; measured earlier, the line could seem to
  // have stayed simply because nothing had happened yet.
  await poll(width).toBeGreaterThan(upright + 100)
  // A tolerance of 30 px, since the text breaks into other lines on the wider page and the line
  // can hardly return to the exact spot.
  await poll(async () => Math.abs((await heightOf(60)) - before)).toBeLessThan(30)
  await turn('عمودي')
  await poll(width).toBe(upright)
  await poll(async () => Math.abs((await heightOf(60)) - before)).toBeLessThan(30)
})

test('Page Down and Page Up pass over no line that was not in view', async () => {
  // A picture 800 px high gives the caret no line to stand in for a long stretch, which the keys
  // must cross without a leap.
  const high = { type: 'image', attrs: { src: DOT, width: 600, height: 800 } }
  await open('Read by keyboard', [paragraph('One'), { type: 'paragraph', content: [high] }, ...LONG])
  await page.keyboard.press('Control+Home')
  const place = () =>
    page.locator('.workspace').evaluate(({ scrollTop, clientHeight }) => [scrollTop, clientHeight])
  // One more step down than up, so the last Page Up does not start from the top, where there would
  // be too little left to scroll.
  for (const key of ['PageDown', 'PageDown', 'PageDown', 'PageDown', 'PageUp', 'PageUp', 'PageUp']) {
    const [before, height] = await place()
    await page.keyboard.press(key)
    const moved = Math.abs((await place())[0] - before)
    // Less than the height of the view means that the old and the new view overlap, so nothing
    // between them is missed; more than half means that the key really turns a page. With a view
    // of 900 px, steps between 450 and 900 pass.
    expect(moved).toBeGreaterThan(height / 2)
    expect(moved).toBeLessThan(height)
  }
})

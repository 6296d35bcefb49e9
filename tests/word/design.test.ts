// Tables, page setup and design, from the ribbon alone, with another device and other programs looking on.
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test } from 'vitest'
import { defaultShape, renderDrawing } from '../../src/renderer/src/drawing'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { paragraph, table } from '../../src/renderer/src/editor/testing/pages/samples'
import { openOffice } from '../files/office'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDocument, device, recentRow, sessionOf, toStartScreen } from '../wordDocuments'

/**
 * One program serves all the tests here, so whatever one of them stores (a default theme, own
 * colours, documents) is still there for the next. Each test therefore opens a document under a
 * title of its own.
 */
let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = await program.window()
})
// Each test has to begin on the start screen, because open() clicks the document's row there.
afterEach(async () => {
  await program.reload(page)
  await toStartScreen(page)
})
// The question mark matters when startProgram failed: stop would then be called on undefined, and
// that second error would be reported beside the real one.
afterAll(() => program?.stop())

const text = () => page.locator('.doc-content.ProseMirror')
/**
 * With several buttons of one name, the last in the page is meant. That is how the sort button in
 * the ribbon and the one in its dialog are both pressed as 'فرز': the second press comes when the
 * dialog is open.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last()
const field = (name: string) => page.getByRole('dialog').getByLabel(name, { exact: true })
const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click()
/**
 * A minute in place of the runner's short default, since changes have to reach the other device as
 * well.
 */
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })

/**
 * Strictly one after another, as a menu entry can be clicked only after the button before it has
 * opened its menu.
 */
async function press(...names: string[]): Promise<void> {
  for (const name of names) await button(name).click()
}

/** Answers the same document on another device. */
async function open(title: string, content: NodeJson[]) {
  const session = await sessionOf(page)
  const other = device(
    session,
    await addDocument(session, title, { content: { type: 'doc', content } }),
    title,
  )
  // Registered inside the running test, so the device is closed even when an expectation fails.
  onTestFinished(other.close)
  await recentRow(page, title).click()
  await text().waitFor()
  // Until this resolves, the other copy may be empty, and an xml() taken as the state "before"
  // would be worthless.
  await other.synced
  return {
    settings: other.ydoc.getMap('settings'),
    // A function, because the text has to be made anew at each look; the settings map is live and
    // can be handed out as it is.
    xml: () => other.ydoc.getXmlFragment('default').toString(),
  }
}

async function saveAs(name: string): Promise<string> {
  const path = join(program.folder, name)
  // The answer must be waiting before F12 asks for the path.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  await until(() => existsSync(path), name)
  return path
}

test('a price list is sorted, summed, merged and bordered, here, elsewhere and in its file', async () => {
  // The rows stand in the order of their prices as text: ١٠٠, ١٢٫٥, ٣. Sorted as numbers they are
  // 3, 12.5, 100, exactly the reverse, so a sort by characters would leave the table unchanged and
  // fail.
  const prices = [
    ['الصنف', 'السعر'],
    ['حقيبة', '١٠٠'],
    ['قلم', '١٢٫٥'],
    ['دفتر', '٣'],
  ]
  const other = await open('أسعار', [table(4, 2, (row, col) => prices[row][col]), paragraph('')])
  const cell = (words: string) => text().locator('td, th').filter({ hasText: words }).first()
  // Cells of a row run together and a blank parts the rows, which gives 'الصنفالسعر دفتر٣' for the
  // header and the first row.
  const rows = async () => (await text().locator('tr').allTextContents()).join(' ')

  await cell('قلم').click()
  await tab('تخطيط الجدول')
  await press('فرز')
  await page.getByRole('dialog').getByRole('combobox').first().selectOption('السعر')
  await press('فرز')
  await poll(rows).toBe('الصنفالسعر دفتر٣ قلم١٢٫٥ حقيبة١٠٠')

  // After the sort, ١٠٠ is in the last row, so the new row becomes the bottom one and the last
  // cell of the table is the empty one under the prices.
  await cell('١٠٠').click()
  await press('إدراج أسفل')
  await text().locator('td').last().click()
  // The formula is accepted as the dialog proposes it: 3 + 12.5 + 100 = 115.5. In this
  // right-to-left table a column to the right comes earlier in the row, so the new cell stands
  // before the sum.
  await press('صيغة', 'موافق', 'إدراج يمين')
  await poll(() => text().locator('tr').last().locator('td').allTextContents()).toEqual(['', '', '١١٥٫٥'])
  // The undo may take back the column only; the sum was a step of its own and has to stay.
  await page.keyboard.press('Control+z')
  await poll(() => text().locator('tr').last().locator('td').allTextContents()).toEqual(['', '١١٥٫٥'])

  await cell('١١٥٫٥').click()
  await press('تحديد', 'تحديد الصف', 'دمج الخلايا')
  await cell('قلم').click()
  await tab('تصميم الجدول')
  // The width is chosen before the side, so that the left border is drawn with it. Only the left
  // one has to become wider than the right, whatever both measure in pixels.
  await page.getByLabel('سماكة الحد').selectOption('3')
  await press('حدود', 'الحد الأيسر', 'تظليل', '#fde68a')
  const look = () =>
    cell('قلم').evaluate(element => {
      const { borderLeftWidth, borderRightWidth, backgroundColor } = getComputedStyle(element)
      return [Number.parseFloat(borderLeftWidth) > Number.parseFloat(borderRightWidth), backgroundColor]
    })
  await poll(look).toEqual([true, 'rgb(253, 230, 138)'])
  // One pattern checks the order of the rows, the shading just before قلم and the merged cell with
  // the sum. The s flag lets it run across line breaks.
  await poll(other.xml).toMatch(/دفتر.*#fde68a.*قلم.*حقيبة.*colspan="2".*١١٥٫٥/s)

  const office = openOffice()
  onTestFinished(office.close)
  // The flat form of an OpenDocument text is a single XML file, so the result can be searched as a
  // string.
  const read = await office.read('prices.docx', readFileSync(await saveAs('prices.docx')), 'fodt')
  expect(read).toMatch(/#fde68a.*دفتر.*قلم.*حقيبة.*number-columns-spanned="2".*١١٥٫٥/s)
})

test('a theme changes text and drawings as one step, travels in a file and starts new documents', async () => {
  // The image holds the shape twice, as a rendered picture and as JSON. The theme can recolour the
  // drawing only from the second.
  const shape = defaultShape('rect')
  const picture = { type: 'image', attrs: { ...renderDrawing(shape), drawing: JSON.stringify(shape) } }
  const heading = { ...paragraph('عنوان'), type: 'heading', attrs: { level: 2 } }
  const other = await open('سمات', [heading, { type: 'paragraph', content: [picture] }])
  const color = () =>
    text()
      .locator('h2')
      .evaluate(element => getComputedStyle(element).color)
  const drawing = () => text().locator('img[src]').getAttribute('src')
  // Colour, drawing and content before any theme. The single undo further down has to bring back
  // all three.
  const plain = [await color(), await drawing(), other.xml()]

  await tab('تصميم')
  await press('سمات')
  // Pointing at a theme is only a preview: the heading changes on this page, while the shared
  // settings and the drawing stay untouched.
  await button('سمة عتيق').hover()
  await poll(color).not.toBe(plain[0])
  // Kept so that choosing the theme can be held against its preview.
  const themed = await color()
  expect([other.settings.get('themeId'), await drawing()]).toEqual([undefined, plain[1]])
  await page.keyboard.press('Escape')
  await poll(color).toBe(plain[0])

  await press('سمات', 'سمة عتيق')
  // The redrawn picture is part of the content, so the other device sees a change there as well as
  // in the settings.
  await poll(other.xml).not.toBe(plain[2])
  expect([other.settings.get('themeId'), await color()]).toEqual(['retro', themed])
  const [redrawn, fonts] = [await drawing(), other.settings.get('fontScheme') as { body: string }]
  const file = join(program.folder, 'own.thmx')
  program.answer({ kind: 'save', answer: file })
  await press('سمات', 'حفظ السمة الحالية…')
  await page.getByText('تم حفظ السمة').waitFor()
  await press('تعيين كافتراضي', 'موافق')
  await page.getByText('ستبدأ المستندات الجديدة بهذا التصميم').waitFor()
  // Saving the theme and making it the default came after the choice of the theme, yet one undo
  // still reaches that choice: neither of them is a step in the document.
  await page.keyboard.press('Control+z')
  await poll(async () => [await color(), await drawing(), other.xml()]).toEqual(plain)

  const damaged = join(program.folder, 'damaged.thmx')
  writeFileSync(damaged, 'no theme')
  program.answer({ kind: 'open', answer: damaged })
  await press('سمات', 'استعراض السمات…')
  await page.getByText('لم نجد سمة في هذا الملف.').waitFor()
  program.answer({ kind: 'open', answer: file })
  // The first press closes the message about the damaged file.
  await press('حسنًا', 'سمات', 'استعراض السمات…')
  // The theme read back from the file must redraw the shape exactly as the built-in one did. Its
  // fonts count as custom but have the same body font.
  await poll(drawing).toBe(redrawn)
  await poll(() => other.settings.get('fontScheme')).toMatchObject({ id: 'custom', body: fonts.body })

  await toStartScreen(page)
  // The default outlives the undo in the other document.
  await press('مستند فارغ')
  await poll(() => text().evaluate(element => getComputedStyle(element).fontFamily)).toContain(fonts.body)
})

test('a document that is only to be read keeps its design', async () => {
  const other = await open('محمي', [paragraph('نص')])
  // The protection comes from the other device, so the page has to show it before the ribbon is
  // tried.
  other.settings.set('protection', { mode: 'readOnly', formatting: false, hash: '', salt: '' })
  await page.locator('.doc-content.protected').waitFor()
  await tab('تصميم')
  await press('علامة مائية', 'علامة DRAFT أفقي')
  await page.getByText('هذا الجزء من المستند محمي من التغيير').waitFor()
  expect(await text().getByText('DRAFT').count()).toBe(0)
})

test('a full storage is told, and the document still gets its colours', async () => {
  const other = await open('ألوان', [paragraph('نص')])
  await tab('تصميم')
  await press('ألوان', 'تخصيص الألوان…')
  await field('تمييز 1').fill('#123456')
  await page.evaluate(() => {
    // A write that fails halves the size, from 4,194,304 characters down to 1 and then 0, which
    // ends the loop. By then not even one more character fits under a new key. The counter rises
    // on failures too, so no filler overwrites an earlier one.
    for (let size = 2 ** 22, count = 0; size; ) {
      try {
        localStorage.setItem(`filler${count++}`, 'x'.repeat(size))
      } catch {
        size >>= 1
      }
    }
  })
  try {
    await press('حفظ')
    await page.getByText('مساحة التخزين على هذا الجهاز ممتلئة').waitFor()
  } finally {
    // The storage belongs to the shared program and would stay full for the tests that follow.
    // Object.keys gives a fixed list, so removing entries while walking it skips none.
    await page.evaluate(() => {
      for (const key of Object.keys(localStorage)) if (key.startsWith('filler')) localStorage.removeItem(key)
    })
  }
  await poll(() => JSON.stringify(other.settings.get('colorScheme'))).toContain('#123456')
})

test('a newsletter is printed on its own paper, with columns, line numbers and a watermark', async () => {
  const lines = ['Title', 'First story', 'Second story', 'The end'].map(line => paragraph(line))
  await open('نشرة', lines)
  await tab('تخطيط')
  await press('الحجم', 'أحجام ورق أخرى…')
  await field('العرض (سم)').fill('6')
  await page.getByRole('alert').waitFor()
  expect(await button('موافق').isDisabled()).toBe(true)
  // 17.78 cm are 7 inches and 25.4 cm are 10; at 72 points to the inch pdfinfo has to report 504 x
  // 720.
  await field('العرض (سم)').fill('17.78')
  await field('الارتفاع (سم)').fill('25.4')
  await press('موافق')

  await text().getByText('First story').click()
  await page.keyboard.press('Home')
  for (const key of ['Shift+ArrowDown', 'Shift+End']) await page.keyboard.press(key)
  // The columns apply to what is selected, so the selection must hold just the two stories before
  // the menu is opened.
  await poll(() => page.evaluate(() => String(getSelection()))).toMatch(/^First story\s+Second story$/)
  await press('أعمدة', 'أعمدة اثنان', 'أرقام الأسطر', 'مستمر')
  await tab('تصميم')
  await press('علامة مائية', 'علامة DRAFT أفقي', 'حدود الصفحة', 'مربع', 'تطبيق')

  const path = await saveAs('news.pdf')
  // saveAs returns as soon as the path exists; the message is awaited before other programs read
  // the file.
  await page.getByText('تم حفظ news.pdf').waitFor()
  expect(runSync('pdfinfo', [path])).toMatch(/Pages:\s+1\b.*Page size:\s+504 x 720/s)
  const printed = runSync('pdftotext', ['-layout', path, '-'])
  // Between the stories only blanks and digits are allowed, no line break. They must therefore
  // stand side by side in two columns, with at most a line number between them.
  expect(printed).toMatch(/1 +Title.*First story[ \d]+Second story.*DRAFT/s)
})

test('Home and Shift+End go to the ends of the line, also where all its letters run against the paragraph', async () => {
  await open('اتجاه', [paragraph('Rammed earth is made of gravel, sand, silt and clay. '.repeat(5))])
  await tab('الرئيسية')
  // The click lands inside the first line, away from its ends, so that Home has some way to go.
  const goToFirstLine = () =>
    text()
      .getByText('Rammed')
      .click({ position: { x: 250, y: 8 } })
  await goToFirstLine()
  // Home comes first each time, which also drops the selection of the call before.
  const marked = async (...keys: string[]) => {
    for (const key of ['Home', ...keys]) await page.keyboard.press(key)
    return page.evaluate(() => String(getSelection()).length)
  }
  const lines = await marked('Shift+ArrowDown', 'Shift+End') // the start of a line is no end of the one above
  // If Shift+End stopped at the end of the line above, only about one line would be marked. With
  // lines of 80 letters, two give 160, more than 120, while one gives 80 and fails.
  expect(lines).toBeGreaterThan(1.5 * (await marked('Shift+End')))
  await goToFirstLine()
  await press('من اليمين لليسار')
  await page.keyboard.press('Home')
  // The letters appear in front of 'Rammed' only if Home went to the first letter of the line, on
  // whichever side that is shown.
  await page.keyboard.type('A ')
  await poll(() => text().innerText()).toMatch(/^A Rammed/)
})

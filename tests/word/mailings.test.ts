// Mail merge from the ribbon, judged by what other programs read from its paper, files and messages.
import { existsSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { LABEL_PRESETS, PAGE_MM } from '../../src/renderer/src/editor/mailings/model/labels'
import type { NodeJson } from '../../src/renderer/src/editor/schema'
import { note, paragraph, text } from '../../src/renderer/src/editor/testing/pages/samples'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDocument, recentRow, sessionOf, toStartScreen } from '../wordDocuments'

/**
 * One program and one window serve the tests in turn. Between tests the window is reloaded and led
 * back to its start screen, but what was written to program.folder stays there, so a test that
 * waits for a new file must give it a name that no earlier test has saved under.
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

/**
 * pdftotext -bbox measures in points, 72 to the inch, so a word at 72 points stands 25.4 mm from
 * the edge.
 */
const MM_PER_POINT = 25.4 / 72
const surface = () => page.locator('.doc-content.ProseMirror')
const accept = () => page.locator('.modal .btn.primary').click()
const choice = (at: number) => page.locator('.modal select').nth(at)
const field = (name: string): NodeJson => ({ type: 'mergeField', attrs: { name } })
const showTab = () => page.locator('.rb-tabs [role="tab"][data-ar="مراسلات"]').click()

async function press(...labels: string[]): Promise<void> {
  // The clicks go one after another, because a label may open the menu that holds the next one.
  // The attribute must match in full: «ملصقات» does not find «ملصقات…».
  for (const label of labels) await page.locator(`.rb-panel button[data-ar="${label}"]`).last().click()
}

async function open(
  title: string,
  content: NodeJson[] = [{ type: 'paragraph' }],
  layout = {},
): Promise<void> {
  await addDocument(await sessionOf(page), title, { content: { type: 'doc', content }, layout })
  await recentRow(page, title).click()
  await showTab()
}

async function load(name: string, data: string): Promise<void> {
  const path = join(program.folder, name)
  writeFileSync(path, data)
  // The answer to the file dialog must lie ready before the press that opens it.
  program.answer({ kind: 'open', answer: path })
  await press(
    'تحديد المستلمين',
    name.endsWith('.vcf') ? 'جهات الاتصال (ملف vCard)…' : 'استخدام قائمة موجودة…',
  )
  // The button is enabled once there is a list. On a second load in the same document it may still
  // be enabled from the first, so such a test must wait for a sign of its own.
  await page.locator('.rb-panel button[data-ar="معاينة النتائج"]:enabled').waitFor()
}

/** Accepts the dialog, and waits for the document that it makes. */
async function acceptNew(): Promise<void> {
  await accept()
  await page.locator('.rb-tabs [data-ar="الرئيسية"][aria-selected="true"]').waitFor()
  await page.locator('.pw-header').first().waitFor({ state: 'attached' })
}

/** For each printed page, where the words of the form N12 stand, in mm. What a fixed height cuts off is told before. */
async function printed(name: string) {
  const path = join(program.folder, `${name}.pdf`)
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('F12')
  const told = page.locator('.modal .btn.primary')
  // A file from before would satisfy existsSync, hence a new name for each call. A question can
  // come at any moment before the file does, so each round looks for it again.
  await until(async () => {
    if (await told.isVisible()) await told.click()
    return existsSync(path)
  }, name)
  const { stdout } = await run('pdftotext', ['-bbox', path, '-'])
  // What stands before the first page tag is dropped. A page without such words still yields an
  // empty list, so the number of lists is the number of sheets, blank ones included.
  const [, ...pages] = stdout.split('<page ')
  return pages.map(sheet =>
    [...sheet.matchAll(/xMin="([\d.]+)" yMin="([\d.]+)"[^>]*>N(\d+)</g)].map(([, x, y, number]) => ({
      number: Number(number),
      x: Number(x) * MM_PER_POINT,
      y: Number(y) * MM_PER_POINT,
    })),
  )
}

/**
 * Each ninth row, from N0 on, has a street of 630 characters, far longer than the others: of 25
 * people these are N0, N9 and N18. Their labels must not push the neighbours from their places.
 */
const people = (count: number) =>
  [
    'Name,Street,City',
    ...Array.from({ length: count }, (_, at) => `N${at},${at % 9 ? 'Main' : 'long way '.repeat(70)},Amman`),
  ].join('\n')

async function expectLabels(name: string, preset: number, count: number): Promise<void> {
  const { page: paper, columns, rows, widthMm, heightMm } = LABEL_PRESETS[preset]
  const sheets = await printed(name)
  expect(sheets.length).toBe(Math.ceil(count / (columns * rows)))
  // Labels are filled row by row, from right to left. With 3 columns and 7 rows, N4 belongs to
  // column 3 - 1 - 1 = 1 from the left, counted from 0, and to row 1, while N22 belongs to row 7 %
  // 7 = 0 of the second sheet. Taking away the margin of a centred grid and the label's own corner
  // leaves where the word stands within its label.
  const places = sheets
    .flat()
    .map(({ number, x, y }) => [
      x - (PAGE_MM[paper].w - columns * widthMm) / 2 - (columns - 1 - (number % columns)) * widthMm,
      y - (PAGE_MM[paper].h - rows * heightMm) / 2 - (Math.floor(number / columns) % rows) * heightMm,
    ])
  expect(places.length).toBe(count)
  for (const side of [0, 1]) {
    const all = places.map(place => place[side])
    expect(Math.max(...all) - Math.min(...all)).toBeLessThan(1)
    expect(Math.min(...all)).toBeGreaterThan(-1) // the box of a word begins above its letters
    expect(Math.max(...all)).toBeLessThan(4)
  }
}

test('labels through Update Labels keep their places, with no blank sheet', async () => {
  await open('ورقة')
  await load('people.csv', people(25))
  await press('بدء دمج البريد', 'ملصقات…')
  await accept()
  await press('كتلة عنوان')
  await accept()
  await press('تحديث الملصقات', 'معاينة النتائج', 'آخر مستلم')
  await surface().getByText('N24').waitFor()
  await press('إنهاء ودمج', 'تحرير مستندات فردية…')
  await acceptNew()
  await expectLabels('updated', 0, 25)
})

test.each(LABEL_PRESETS.map((_, at) => at))('labels of sheet %i from the Create group', async preset => {
  // Exactly two full sheets: the last place on each is measured, and a break after the second
  // would show as a third page.
  const count = 2 * LABEL_PRESETS[preset].columns * LABEL_PRESETS[preset].rows
  await open(`مقاس ${preset}.`)
  await load('people.csv', people(count))
  await press('ملصقات')
  await choice(1).selectOption(String(preset))
  await acceptNew()
  await expectLabels(`sheet${preset}`, preset, count)
})

test('nobody prints a label that has lost its last line without knowing it', async () => {
  await open('طويل')
  await load('long.csv', `الاسم,العنوان,المدينة\nسعاد,شارع 1,إربد\n${'عبد الرحمن '.repeat(60)},شارع 2,إربد\n`)
  await press('بدء دمج البريد', 'ملصقات…')
  await accept()
  await press('كتلة عنوان')
  await accept()
  await press('تحديث الملصقات', 'إنهاء ودمج', 'طباعة المستندات…')
  await accept()
  const told = page.locator('.modal', { hasText: 'لا يتسع' })
  // No Arabic comma may follow the name on its line, so the question names the long recipient
  // alone and not سعاد, whose label has room.
  expect(await told.innerText()).toMatch(/: عبد الرحمن [^،]*$/m)
  await told.getByText('إلغاء').click()
  await told.waitFor({ state: 'detached' })

  // Letters and lines are others in the draft, but not on paper. Whoever has accepted it is asked again once more is lost.
  await page.locator('.rb-tabs [role="tab"][data-ar="عرض"]').click()
  await press('مسودة')
  // The first save asks and is accepted. The second has lost nothing more and must come without a
  // question; nobody answers one there, so it would keep the file from coming and until would give
  // up. The third, with larger letters, asks again.
  for (const name of ['accepted', 'again', 'larger']) {
    const path = join(program.folder, `${name}.pdf`)
    program.answer({ kind: 'save', answer: path })
    if (name === 'larger') for (const key of ['Control+a', 'Control+]']) await page.keyboard.press(key)
    await page.keyboard.press('F12')
    if (name !== 'again') {
      expect(await told.innerText()).toMatch(/: عبد الرحمن [^،]*$/m)
      await told.getByText('متابعة').click()
    }
    await until(() => existsSync(path), name)
  }
})

/**
 * Unpacking into [file] fails unless the message has exactly one attachment. Its text is printed
 * with the tags taken out, the body first and the footnotes after. The braces in the Python string
 * have no dollar sign, so TypeScript leaves them alone.
 */
const READ_MESSAGE = `
import email, email.policy, io, re, sys, zipfile
message = email.message_from_binary_file(open(sys.argv[1], 'rb'), policy=email.policy.default)
[file] = message.iter_attachments()
parts = zipfile.ZipFile(io.BytesIO(file.get_content()))
print(message['to'], message['subject'], file.get_filename())
for name in ('document', 'footnotes'): print(re.sub('<[^>]*>', '', parts.read(f'word/{name}.xml').decode()))`

test('contacts become messages whose attachments hold name, date and note', async () => {
  const date = { type: 'docField', attrs: { kind: 'date', format: 'en-long' } }
  await open('دعوة', [
    { type: 'paragraph', content: [...text('إلى '), field('الاسم'), date, note('a', 'حاشيتي')] },
    paragraph('شكرًا'),
  ])
  const card = (name: string, mail: string) =>
    `BEGIN:VCARD\n${name}\nPHOTO;ENCODING=b:QQ==\nEMAIL:${mail}\nEND:VCARD\n`
  // The first contact has no usable address. The name of the second is broken over two lines by
  // the equals sign of quoted-printable, and the lines must be joined before its bytes make
  // letters.
  await load(
    'all.vcf',
    card('FN:None', 'none') + card('N;ENCODING=QUOTED-PRINTABLE:;=D8=B9=D9=\n=84=D9=8A', 'ali@example.com'),
  )
  const folder = join(program.folder, 'messages')
  mkdirSync(folder)
  program.answer({ kind: 'folder', answer: folder })
  await press('إنهاء ودمج', 'إرسال رسائل بريد إلكتروني…')
  await choice(1).selectOption('attachment')
  await accept()
  await page.getByText('ذوي الأرقام 1 لأن').waitFor()
  await accept()
  // The file keeps the contact's number in the list, 002, though number 1 got no message.
  expect(readdirSync(folder)).toEqual(['002 ali@example.com.eml'])
  const { stdout } = await run('systemPython', ['-c', READ_MESSAGE, join(folder, readdirSync(folder)[0])])
  expect(stdout).toContain('ali@example.com دعوة دعوة.docx')
  // The s flag lets the dots cross lines, as the note is printed after the body. The year may be
  // in Western or Arabic digits.
  expect(stdout).toMatch(/إلى علي.*(\d{4}|[٠-٩]{4}).*حاشيتي/s)

  program.answer({ kind: 'folder', answer: join(program.folder, 'all.vcf') })
  await press('إنهاء ودمج', 'ملفات منفصلة…')
  await accept()
  await page.getByText('تعذّرت الكتابة في المجلد').waitFor()
})

test('letters made anew ask for the figures that their file has now', async () => {
  await open('درجات', [{ type: 'paragraph', content: [...text('نال '), field('Mark')] }])
  await load('marks.csv', 'Name,Mark\nAli,N39\nMona,N70')
  writeFileSync(join(program.folder, 'marks.csv'), 'Name,Mark\nAli,N49\nMona,N70')
  await press('إنهاء ودمج', 'تحرير مستندات فردية…')
  await page.getByRole('button', { name: 'تحميل القائمة من جديد' }).click()
  await page.getByText('دمج إلى مستند جديد').waitFor()
  await acceptNew()
  await surface().getByText('N49').waitFor()
  expect(await surface().getByText('N39').count()).toBe(0)
})

test('a letter made anew takes the place of its file, and a column that lost its name is told before', async () => {
  const folder = join(program.folder, 'anew')
  mkdirSync(folder)
  // An empty file already has the name that the second letter will get. One name at the end means
  // that it was replaced, not joined by another copy.
  writeFileSync(join(folder, '002 Mona.docx'), '')
  await open('شهادة', [{ type: 'paragraph', content: [...text('نالت '), field('Mark')] }])
  await load('renamed.csv', 'Name,Result\nAli,39\nMona,70')
  program.answer({ kind: 'folder', answer: folder })
  await press('إنهاء ودمج', 'ملفات منفصلة…')
  await page.getByText('الحقل «Mark» غير موجود في القائمة').waitFor()
  await accept()
  await choice(1).selectOption('some')
  await page.locator('.modal input[type="number"]').first().fill('2')
  await accept()
  await page.getByText('تم حفظ').waitFor()
  expect(readdirSync(folder)).toEqual(['002 Mona.docx'])
})

test('a list that is chosen again leaves out whom it did, and is none of the documents', async () => {
  const staff = 'Name,Town\nN1,Amman\nN2,Amman\nN3,Zarqa'
  const ticks = page.getByRole('checkbox', { name: 'إرسال لهذا المستلم' })
  await open('زملاء', [{ type: 'paragraph', content: [field('Name')] }])
  await load('staff.txt', staff)
  await press('تحرير قائمة المستلمين')
  await ticks.nth(1).uncheck()
  await accept()
  // The same file comes back with a fourth person. N2 must stay unticked, while the new N4 is
  // ticked like those who were not touched.
  await load('staff.txt', `${staff}\nN4,Zarqa`)
  await page.getByText('تم تحميل 4 مستلم').waitFor()
  await press('تحرير قائمة المستلمين')
  expect(await Promise.all([0, 1, 2, 3].map(at => ticks.nth(at).isChecked()))).toEqual([
    true,
    false,
    true,
    true,
  ])
  const recent = await page.evaluate(() => globalThis.quorvel!.files.recent())
  expect(recent.map(({ name }) => name)).not.toContain('staff.txt')
})

test('letters in one document have pages, notes and figures of their own, also in a Word file', async () => {
  const figure = [...text('Figure'), { type: 'seqField', attrs: { label: 'Figure' } }]
  const long = paragraph(Array.from({ length: 900 }, () => 'word').join(' '))
  const greeting = [field('Name'), note('a', 'small print')]
  const content = [{ type: 'paragraph', content: greeting }, { type: 'paragraph', content: figure }, long]
  await open('عقد', content, { pageNumbers: true, pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' })
  await load('three.csv', 'Name\nN1\nN2\nN3')
  await press('إنهاء ودمج', 'تحرير مستندات فردية…')
  await acceptNew()
  await surface().getByText('N3').waitFor()
  const file = join(program.folder, 'letters.docx')
  program.answer({ kind: 'save', answer: file })
  await page.keyboard.press('F12')
  await until(() => existsSync(file), 'the Word file')
  await printed('letters')
  // A profile of its own keeps this LibreOffice apart from one that may be running.
  const profile = `-env:UserInstallation=file://${program.folder}/office`
  const seen = join(program.folder, 'seen')
  await run('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', seen, file])
  for (const paper of ['letters.pdf', 'seen/letters.pdf']) {
    const { stdout } = await run('pdftotext', ['-layout', join(program.folder, paper), '-'])
    // Picks out, in the order of the page, the caption, the number that stands before the note's
    // words, and the footer. Numbers that ran on through the document would give Figure2 and Page
    // 3 of 6 for the second letter.
    const numbers = stdout.match(/Page \d of \d|Figure ?\d|^ *\d+ *(?=\n? *small)/gm)?.map(one => one.trim())
    expect(numbers).toEqual(Array(3).fill(['Figure1', '1', 'Page 1 of 2', 'Page 2 of 2']).flat())
  }
})

test('letters whose list has another name by now ask for it, once', async () => {
  await open('نتائج', [{ type: 'paragraph', content: [...text('نال '), field('Mark')] }])
  await load('results.csv', 'Name,Mark\nAli,N39\nMona,N70')
  const renamed = join(program.folder, 'final results.csv')
  renameSync(join(program.folder, 'results.csv'), renamed)
  writeFileSync(renamed, 'Name,Mark\nAli,N49\nMona,N70')
  await press('معاينة النتائج')
  await page.getByRole('button', { name: 'متابعة بالقائمة كما هي' }).click()
  await surface().getByText('N39').waitFor()
  await press('معاينة النتائج')
  await surface().getByText('Mark').waitFor()
  // Once the list has been accepted as it is, the preview must come back with the old N39 and no
  // second question.
  await press('معاينة النتائج')
  await surface().getByText('N39').waitFor()

  // The reload forgets that answer but leaves the document open. Choosing the renamed file then
  // brings the new N49.
  await program.reload(page)
  await showTab()
  program.answer({ kind: 'open', answer: renamed })
  await press('معاينة النتائج')
  await page.getByRole('button', { name: 'اختيار القائمة…' }).click()
  await surface().getByText('N49').waitFor()
})

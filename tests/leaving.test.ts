// Leaving and files: what was saved is in the file or the program says where it is, and what was thrown away is gone.

import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, unzipSync, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DocKind } from '../src/common/apps'
import { runSync } from './outside'
import { inDialog, type Program, startProgram, until } from './program'
import { ask, nativeFile, notice, ready } from './sheet/workbooks'

/**
 * The tests share this one program and its folder, and run in the order of the file, so documents
 * and files of one test are still there in the next. The first test expects an empty list, so a
 * test that leaves saved documents behind cannot stand before it. Later tests look for rows by
 * name instead of counting them all.
 */
let program: Program

beforeAll(async () => {
  program = await startProgram({ args: ['--app=pdf'] }) // its window keeps the program alive
})
// If the start fails, `program` is still undefined; the optional call keeps the clean-up from
// adding a second error to the first.
afterAll(() => program?.stop())

/**
 * Labels and places by app, so that one test body can run for each kind. `blank` and `back` are
 * matched as whole names, `place` is the element to wait for before typing, and `untitled` is
 * looked for in window titles and in the list.
 */
const APPS = {
  word: {
    blank: 'مستند فارغ',
    back: 'الرجوع إلى المستندات',
    place: '.doc-content',
    untitled: 'مستند بدون عنوان',
  },
  sheet: {
    blank: 'مصنف فارغ',
    back: 'الرجوع إلى المصنفات',
    place: '.grid-input',
    untitled: 'مصنف بدون عنوان',
  },
  point: {
    blank: 'عرض تقديمي فارغ',
    back: 'الرجوع إلى العروض التقديمية',
    place: '.editing-stage',
    untitled: 'عرض تقديمي بدون عنوان',
  },
} as const

/**
 * Without `exact`, Playwright takes a part of a name as a match, and «حفظ» is a part of «عدم
 * الحفظ».
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const rows = (page: Page) => page.locator('.file-row')

/**
 * The request goes through the PDF window, because that one stays open whatever the tests do with
 * the others. Waiting for the start screen makes sure that its buttons are there when the caller
 * clicks.
 */
async function openApp(app: DocKind): Promise<Page> {
  const pdf = await program.window('pdf')
  await pdf.evaluate(kind => globalThis.quorvel!.openApp(kind), app)
  const page = await program.window(app)
  await page.locator('.start').waitFor()
  return page
}

/**
 * Where the words go differs by app. In a presentation `fill` puts them into the notes and
 * replaces what stood there, so a second call does not add to the first. In a sheet the line break
 * ends the entry and moves down a cell. In a text document they go to wherever the caret is.
 */
async function type(page: Page, app: DocKind, text: string): Promise<void> {
  await page.locator(APPS[app].place).first().waitFor()
  if (app === 'point') await page.getByPlaceholder('انقر لإضافة ملاحظات').fill(text)
  else await page.keyboard.type(app === 'sheet' ? `${text}\n` : text)
}

/** A new document with some words, and the file that was made of it. */
async function openSaved(app: DocKind, text: string, name: string): Promise<{ page: Page; path: string }> {
  const page = await openApp(app)
  await button(page, APPS[app].blank).click()
  await type(page, app, text)
  const path = join(program.folder, name)
  // The answer has to be ready before the keys are pressed, as the dialog would otherwise have
  // none. The file's existence is all that is waited for here; a caller that needs the new title
  // or the save state waits for that itself.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('Control+s')
  await until(() => existsSync(path), 'the file')
  return { page, path }
}

/** By the window manager, as a user does. It learns of a new title a moment later. */
async function closeWindow(page: Page): Promise<void> {
  const title = await page.title()
  // `wmctrl` fails as long as no window has this title, and `runSync` throws then. The catch turns
  // that into another try, until the window manager knows the title.
  await until(() => {
    try {
      runSync('wmctrl', ['-c', title], { env: { ...process.env, DISPLAY: program.display } })
      return true
    } catch {
      return false
    }
  }, 'the window')
}

test.each(['word', 'sheet', 'point'] as const)(
  '%s: new documents that were thrown away with the window are gone after a restart',
  async app => {
    for (let time = 0; time < 3; time++) {
      const page = await openApp(app)
      await button(page, APPS[app].blank).click()
      await type(page, app, 'يُرمى')
      // The wait for the event begins before the window is closed, so the event cannot come too
      // early to be seen. The window does not go at once: it first asks, and `gone` is fulfilled
      // after the answer.
      const gone = page.waitForEvent('close')
      await closeWindow(page)
      await button(page, 'عدم الحفظ').click()
      await gone
    }
    // After the kill, the new program can show only what was stored. A count of zero would also be
    // true before the list has arrived, which is why a fixed time passes before the rows are
    // counted.
    await program.kill()
    await program.run(['--app=pdf'])
    const page = await openApp(app)
    await page.waitForTimeout(1000) // for the server's list
    expect(await rows(page).count()).toBe(0)
  },
)

// The document is empty when it is left, yet it must ask, since an hour's work could still be
// brought back. Cancelling has to keep the history too: Ctrl+Z works on the same open document
// afterwards, and the second leaving asks again and throws it away.
test.each(['word', 'sheet'] as const)(
  '%s: a new document that a slip has emptied does not go unasked',
  async app => {
    const page = await openApp(app)
    await button(page, APPS[app].blank).click()
    await type(page, app, 'عمل ساعة')
    await page.keyboard.press('Control+a')
    await page.keyboard.press('Delete')
    await button(page, APPS[app].back).click()
    await inDialog(page, 'إلغاء').click()
    await page.keyboard.press('Control+z')
    await button(page, APPS[app].back).click()
    await inDialog(page, 'عدم الحفظ').click()
    await page.locator('.start').waitFor()
    expect(await rows(page).filter({ hasText: APPS[app].untitled }).count()).toBe(0)
  },
)

const KINDS = { word: 'dodo', sheet: 'xlsx', point: 'pptx' } as const

/**
 * Unpacks the file and looks into each of its parts as UTF-8 text. The words are found only where
 * they stand unbroken within one part, so tests type them in one go and without formatting. A file
 * that is no archive makes `unzipSync` throw.
 */
const holds = (path: string, words: string) =>
  Object.values(unzipSync(readFileSync(path))).some(part => strFromU8(part).includes(words))

// One file goes through four rounds under the same path: changes written on leaving, changes
// thrown away, changes kept in the document but not in the file, and opening it over an untouched
// new document. Each round begins where the last one left the file and its row in the list.
test.each(['word', 'sheet', 'point'] as const)(
  '%s: a file from outside is edited, saved on leaving, and leads back to its document',
  async app => {
    const page = await openApp(app)
    const made = join(program.folder, `أصل (2025).${KINDS[app]}`)
    await button(page, APPS[app].blank).click()
    await type(page, app, 'من قبل')
    // A print bears its name alone.
    const print = join(program.folder, `طبعة ${app}.pdf`)
    // F12 with a PDF as its answer makes a print and not a new home for the document: the window
    // keeps its untitled name, while the title inside the PDF comes from the name of the print.
    program.answer({ kind: 'save', answer: print })
    await page.keyboard.press('F12')
    await page.getByText(`تم حفظ طبعة ${app}.pdf`).waitFor()
    expect(await page.title()).toContain(APPS[app].untitled)
    expect(runSync('pdfinfo', [print])).toMatch(new RegExp(`Title: +طبعة ${app}\n`))
    program.answer({ kind: 'save', answer: made })
    await page.keyboard.press('Control+s')
    await until(() => existsSync(made), 'the file')
    // The document takes the name of its file, and nothing is left to ask about.
    await until(async () => (await page.title()).startsWith('أصل (2025)'), 'the name')
    // Saving once more under another name moves the document to that file. `made` stays on the
    // disk, and its copy below has a path that the program has not met before.
    program.answer({ kind: 'save', answer: made.replace('2025', '2026') })
    await page.keyboard.press('F12')
    await until(async () => (await page.title()).startsWith('أصل (2026)'), 'the next name')
    await button(page, APPS[app].back).click()
    await page.locator('.start').waitFor()

    const path = join(program.folder, `تقرير.${KINDS[app]}`)
    copyFileSync(made, path)
    // Starting the program again with a path hands the file to the one that runs. The title is
    // awaited in the same `page`, so the file must open in the window that shows the start screen
    // and not in a new one.
    const open = async () => {
      await program.startAgain([path])
      await until(async () => (await page.title()).startsWith('تقرير'), 'the document')
      await page.locator(APPS[app].place).first().waitFor()
    }
    await open()
    await type(page, app, 'ومن بعد')
    // This state says that the edit is not in the file yet. It is awaited so that leaving has
    // something to ask about.
    await until(
      async () => (await page.locator('.save-state').innerText()).includes('لا في الملف'),
      'the state',
    )
    await button(page, APPS[app].back).click()
    await page.getByLabel('كتابتها في الملف').waitFor()
    await inDialog(page, 'حفظ').click()
    await page.locator('.start').waitFor()
    expect(holds(path, 'ومن بعد')).toBe(true)
    const row = rows(page).filter({ hasText: 'تقرير' })
    await until(async () => (await row.count()) === 1, 'the list')
    expect(await row.innerText()).not.toContain('ليست فيه')

    // Where the changes are taken back, the file lacks none.
    await open()
    await type(page, app, 'ولا في المستند')
    await button(page, APPS[app].back).click()
    await inDialog(page, 'عدم الحفظ').click()
    await page.locator('.start').waitFor()
    await row.waitFor()
    expect(await row.innerText()).not.toContain('ليست فيه')

    // The file stays as it is, and the list says so.
    await open()
    await type(page, app, 'ولا في الملف')
    await button(page, APPS[app].back).click()
    // With the box unchecked, the same button saves the document and leaves the file alone. The
    // list must then say that the file lacks the last changes, and the file must not hold them.
    await page.getByLabel('كتابتها في الملف').uncheck()
    await inDialog(page, 'حفظ').click()
    await row.getByText('ليست فيه آخر تغييراتك').waitFor()
    expect(await row.count()).toBe(1)
    expect(holds(path, 'ولا في الملف')).toBe(false)

    // It takes the place of a new document that nobody changed, which goes.
    await button(page, APPS[app].blank).click()
    await page.locator(APPS[app].place).first().waitFor()
    await open()
    // These words are not in the file, as was checked above. Seeing them proves that the path led
    // back to the stored document and was not read afresh.
    if (app === 'word') await page.locator('.doc-content').getByText('ولا في الملف').first().waitFor()
    await button(page, APPS[app].back).click() // nothing was changed, so nothing is asked
    await row.getByText('ليست فيه آخر تغييراتك').waitFor()
    expect(await rows(page).filter({ hasText: APPS[app].untitled }).count()).toBe(0)
  },
)

test('a copy in a kind of file that keeps less leaves open what the document’s own file lacks', async () => {
  const { page } = await openSaved('sheet', 'ten', 'own.xlsx')
  const copy = join(program.folder, 'copy.csv')
  program.answer({ kind: 'save', answer: copy })
  // No Enter follows, so the word is still being entered in A2, below the «ten» that was confirmed
  // before. The copy must contain it all the same. When the changes are thrown away and own.xlsx
  // is opened again, A2 has to be empty.
  await page.keyboard.type('twenty')
  await page.keyboard.press('F12') // at once: nothing is noted of the change yet
  await until(() => existsSync(copy), 'the copy')
  expect(readFileSync(copy, 'utf8')).toContain('twenty')
  await page.locator('.save-state').getByText('لا في الملف').waitFor()
  await button(page, APPS.sheet.back).click()
  await page.getByLabel('كتابتها في الملف «⁨own.xlsx⁩»').waitFor()
  await inDialog(page, 'عدم الحفظ').click()
  await rows(page).filter({ hasText: 'own.xlsx' }).locator('.file-row-open').dblclick()
  await ready(page, 'own')
  expect(await ask(page, 'cellAt', 'A2')).toBeFalsy()
  await button(page, APPS.sheet.back).click()
  await page.locator('.start').waitFor()
  await rows(page).first().waitFor()
  expect(await rows(page).filter({ hasText: 'own' }).count()).toBe(1)
})

// The sparkline cannot be kept in an xlsx file, which the notice after each save tells. When the
// document moves on to another file, the one it leaves must still open with its sparkline and with
// the figure it had when it was written.
test('a file that a document leaves for another one still has what no such file keeps', async () => {
  const page = await openApp('sheet')
  const sparks = { '0,1': { type: 'line', range: 'A1:A3' } } as const
  const start = join(program.folder, 'start.veltgrid')
  writeFileSync(start, nativeFile({ sheets: [{ name: 'S', cells: { '0,0': { v: 1 } }, sparks }] }))
  await program.startAgain([start])
  await ready(page, 'start')
  const saveAs = async (name: string) => {
    program.answer({ kind: 'save', answer: join(program.folder, name) })
    await page.keyboard.press('F12')
    await page.getByRole('dialog').waitFor()
    return notice(page)
  }
  expect(await saveAs('january.xlsx')).toContain('خطوط المؤشر')
  await page.keyboard.type('2\n')
  await saveAs('february.xlsx')
  await button(page, APPS.sheet.back).click()
  await rows(page).nth(1).waitFor()
  expect(await rows(page).first().innerText()).toContain('february.xlsx')
  // Opens January from the list and reads A1, the cell that the typed figures go to. The result
  // tells which state was kept for that file: 1 was saved in it, 2 was typed before the move to
  // February.
  const figureOfJanuary = async () => {
    await rows(page).filter({ hasText: 'january.xlsx' }).locator('.file-row-open').dblclick()
    await ready(page, 'january')
    return (await ask(page, 'cellAt', 'A1')).v
  }
  expect(await figureOfJanuary()).toBe(1)
  expect(await saveAs('again.xlsx')).toContain('خطوط المؤشر')
  await saveAs('january.xlsx')

  // Left with changes that its file lacks, about which nobody was asked.
  await page.keyboard.type('3\n')
  // Ctrl+N leaves January with an unsaved 3, and the next opening shows that 3. Once the document
  // is saved as March, January goes back to 1, the figure that its file really has.
  await page.keyboard.press('Control+n')
  await ready(page, APPS.sheet.untitled)
  await button(page, APPS.sheet.back).click()
  expect(await figureOfJanuary()).toBe(3)
  await saveAs('march.xlsx')
  await button(page, APPS.sheet.back).click()
  expect(await figureOfJanuary()).toBe(1)

  // On a share that is away meanwhile.
  const january = join(program.folder, 'january.xlsx')
  // The renamed file stands for a share that cannot be reached. January is left for April while
  // its file is away, and must still open with 1 and its sparkline when the file is back.
  renameSync(january, `${january} away`)
  expect(await saveAs('april.xlsx')).toContain('خطوط المؤشر')
  renameSync(`${january} away`, january)
  await button(page, APPS.sheet.back).click()
  expect(await figureOfJanuary()).toBe(1)
  expect(await saveAs('may.xlsx')).toContain('خطوط المؤشر')
  await button(page, APPS.sheet.back).click()
})

// Both windows show one document, so what is typed or saved in one is awaited in the other.
// Leaving the first must not ask, because the second still holds the work; leaving the second
// asks, and its save has to contain the words typed in both.
test('of two windows of one document only the last one asks, and for both', async () => {
  const { page, path } = await openSaved('word', 'هنا', 'في نافذتين.docx')
  await page.getByRole('tab', { name: 'عرض', exact: true }).click()
  const opened = page.context().waitForEvent('page')
  await button(page, 'نافذة جديدة').click()
  const other = await opened
  // Saved elsewhere from there, it lives there for this window too.
  const next = join(program.folder, 'بعد ذلك.docx')
  await other.locator('.doc-content').getByText('هنا').first().waitFor()
  program.answer({ kind: 'save', answer: next })
  await other.keyboard.press('F12')
  await until(async () => (await page.title()).startsWith('بعد ذلك'), 'the next name')
  await page.locator('.doc-content').first().click()
  await type(page, 'word', 'وبعد')
  await page.keyboard.press('Control+s')
  await until(() => holds(next, 'وبعد'), 'the next file')
  expect(holds(path, 'وبعد')).toBe(false)

  await type(other, 'word', 'وهناك')
  await page.locator('.doc-content').getByText('وهناك').first().waitFor()
  await button(other, APPS.word.back).click()
  await other.locator('.start').waitFor()
  await page.locator('.doc-content').getByText('وهناك').first().waitFor()
  await button(page, APPS.word.back).click()
  await inDialog(page, 'حفظ').click()
  await page.locator('.start').waitFor()
  expect(holds(next, 'وهناك')).toBe(true)
  await other.close()
})

test('a file from outside opens beside work that its own file lacks', async () => {
  const { page, path } = await openSaved('word', 'أولًا', 'عمل.docx')
  await type(page, 'word', 'ثانيًا')
  // Both copies have the same bytes as the document's own file, so they can be told apart by their
  // paths alone. The window with unsaved work must stay as it is: the first copy opens beside it,
  // and the third file takes the place of that unchanged copy.
  const [other, third] = ['آخر.docx', 'ثالث.docx'].map(name => join(program.folder, name))
  for (const copy of [other, third]) copyFileSync(path, copy)
  const opened = page.context().waitForEvent('page')
  await program.startAgain([other])
  const beside = await opened
  await until(async () => (await beside.title()).startsWith('آخر'), 'the other file')
  await program.startAgain([path]) // it stands there already
  await program.startAgain([third])
  await until(async () => (await beside.title()).startsWith('ثالث'), 'the third in place of the other')
  expect(await page.title()).toContain('عمل')
  expect(program.pages().filter(one => one.url().includes('?app=word'))).toHaveLength(2)
  await beside.close()
  await button(page, APPS.word.back).click()
  await inDialog(page, 'حفظ').click()
  await page.locator('.start').waitFor()
  expect(holds(path, 'ثانيًا')).toBe(true)

  // So does its own file, where somebody else has written that since.
  await rows(page).filter({ hasText: 'عمل' }).locator('.file-row-open').dblclick()
  await page.locator('.doc-content').getByText('ثانيًا').first().waitFor()
  await type(page, 'word', 'ثالثًا')
  const state = page.locator('.save-state')
  await until(async () => (await state.innerText()).includes('لا في الملف'), 'the state')
  // Packed within the same two seconds, it would have the same bytes but for the date.
  writeFileSync(path, zipSync(unzipSync(readFileSync(path)), { mtime: '2020-02-02' }))
  const next = page.context().waitForEvent('page')
  // The file has changed on the disk since the document was saved, so its path opens a new
  // document beside the old one. The old one keeps its unsaved words, and its last save must not
  // write them over the new file.
  await program.startAgain([path])
  const changed = await next
  await changed.locator('.doc-content').getByText('ثانيًا').first().waitFor()
  expect(await page.locator('.doc-content').first().innerText()).toContain('ثالثًا')
  // Until the file leads to the new document, leaving this one asks whether to write over it.
  await until(async () => !(await state.innerText()).includes('لا في الملف'), 'the file to be taken')
  await changed.close()
  await button(page, APPS.word.back).click()
  await inDialog(page, 'حفظ').click()
  await page.locator('.start').waitFor()
  expect(holds(path, 'ثالثًا')).toBe(false)
})

test('a file that is still being written when another document opens lacks nothing, and a second press makes no second one', async () => {
  const { page } = await openSaved('sheet', 'أولًا', 'طويل.xlsx')
  await until(async () => (await page.title()).startsWith('طويل'), 'the name')
  // The bridge's own function is kept and wrapped: each write marks the body and then waits a
  // second. The mark lets the test press Ctrl+N while the write is surely under way, and press it
  // again before it ends.
  await page.evaluate(() => {
    const bridge = globalThis.quorvel!
    const { writeSavedFile } = bridge
    bridge.writeSavedFile = async (...file) => {
      document.body.dataset.writing = ''
      await new Promise(done => setTimeout(done, 1000))
      return writeSavedFile(...file)
    }
  })
  await type(page, 'sheet', 'ثانيًا')
  await page.keyboard.press('Control+s')
  await page.locator('body[data-writing]').waitFor({ timeout: 10_000 })
  await page.keyboard.press('Control+n')
  await page.getByText('جارٍ الحفظ…').waitFor()
  await page.keyboard.press('Control+n')
  await until(async () => (await page.title()).startsWith(APPS.sheet.untitled), 'the new one')
  await button(page, APPS.sheet.back).click()
  const row = rows(page).filter({ hasText: 'طويل' })
  await row.waitFor()
  expect(await rows(page).filter({ hasText: APPS.sheet.untitled }).count()).toBe(0)
  expect(await row.innerText()).not.toContain('ليست فيه')
})

test('a workbook that was closed leaves the memory of its window', async () => {
  const page = await openApp('sheet')
  const texts = Array.from({ length: 100_000 }, (_, row) => [`${row},0`, { v: `text ${row}` }])
  const path = join(program.folder, 'long.veltgrid')
  writeFileSync(path, nativeFile({ sheets: [{ name: 'Long', cells: Object.fromEntries(texts) }] }))
  await program.startAgain([path])
  await ready(page, 'long')
  const inspector = await page.context().newCDPSession(page)
  // Garbage is collected before each reading, so that the figure counts what is still held. It is
  // compared with the open workbook of 100,000 cells and not with a fixed size.
  const megabytes = async () => {
    await inspector.send('HeapProfiler.collectGarbage')
    return (await inspector.send('Runtime.getHeapUsage')).usedSize / 2 ** 20
  }
  const open = await megabytes()
  // The entry is begun and given up, so the workbook is unchanged and leaving it asks nothing.
  await page.keyboard.type('7')
  await page.keyboard.press('Escape')
  await button(page, APPS.sheet.back).click()
  await page.locator('.start').waitFor()
  await until(async () => (await megabytes()) < open / 2, `less than half of ${open} MB`, 10_000)
})

test('a file that cannot be written on leaving keeps the question open until it can be', async () => {
  const stick = join(program.folder, 'stick')
  mkdirSync(stick)
  const { page, path } = await openSaved('word', 'أولًا', 'stick/على العصا.docx')
  await until(async () => (await page.title()).startsWith('على العصا'), 'the name')
  await type(page, 'word', 'ثانيًا')
  // Renaming the folder takes the stick away. After the failed save the question must come back
  // with its box unchecked, and with the stick returned, checking the box must bring the words
  // into the file.
  renameSync(stick, `${stick} out`)
  await button(page, APPS.word.back).click()
  const toFile = page.getByLabel('كتابتها في الملف')
  await inDialog(page, 'حفظ').click()
  await page.getByText('تعذّر الحفظ').waitFor()
  await inDialog(page, 'حسنًا').click()
  await toFile.waitFor()
  expect(await toFile.isChecked()).toBe(false)
  renameSync(`${stick} out`, stick)
  await toFile.check()
  await inDialog(page, 'حفظ').click()
  await page.locator('.start').waitFor()
  expect(holds(path, 'ثانيًا')).toBe(true)
})

// Three ways to end without a question: a page loaded anew, a cut of power, and the end of the
// program. Each time the unsaved words must survive and be asked about on a later leaving, or
// before the program ends.
test('what nobody could be asked about is asked about later, once', async () => {
  const { page, path } = await openSaved('word', 'أولًا', 'بلا سؤال.docx')
  const state = page.locator('.save-state')
  const typeMore = async (text: string) => {
    await type(page, 'word', text)
    await until(async () => (await state.innerText()).includes('لا في الملف'), 'the state')
  }

  // The page is loaded anew, as for another language.
  await typeMore('ثانيًا')
  await program.reload(page)
  await page.locator(APPS.word.place).first().waitFor()
  await button(page, APPS.word.back).click()
  await inDialog(page, 'حفظ').click()
  await page.locator('.start').waitFor()
  expect(holds(path, 'ثانيًا')).toBe(true)

  // The power is cut. This time the file is to stay as it is.
  const open = async (on: Page) => {
    await rows(on).filter({ hasText: 'بلا سؤال' }).dblclick()
    await button(on, APPS.word.back).waitFor() // the start screen shows pages too
    await on.locator(APPS.word.place).first().click()
  }
  await open(page)
  await typeMore('ثالثًا')
  await page.waitForTimeout(1000) // for the disk
  await program.kill()
  await program.run(['--app=pdf'])
  const again = await openApp('word')
  // The first leaving asks and is told not to save. The second must go straight to the start
  // screen: a question that came again would have no answer, and the wait would run out.
  for (const isAsked of [true, false]) {
    await open(again)
    await button(again, APPS.word.back).click()
    if (isAsked) await inDialog(again, 'عدم الحفظ').click()
    await again.locator('.start').waitFor()
  }
  expect(holds(path, 'ثالثًا')).toBe(false)

  // The program ends with two windows of the document: the last one asks.
  await open(again)
  await again.getByRole('tab', { name: 'عرض', exact: true }).click()
  const opened = again.context().waitForEvent('page')
  await button(again, 'نافذة جديدة').click()
  const other = await opened
  await type(other, 'word', 'رابعًا')
  await again.locator('.doc-content').getByText('رابعًا').first().waitFor()
  // The wait for the exit begins before the signal is sent. The program may not end until the
  // window opened last has been answered, and the file must then have the words.
  const ended = new Promise(resolve => program.process.once('exit', resolve))
  program.process.kill('SIGTERM')
  await other.getByLabel('كتابتها في الملف').check()
  await inDialog(other, 'حفظ').click()
  await ended
  expect(holds(path, 'رابعًا')).toBe(true)
})

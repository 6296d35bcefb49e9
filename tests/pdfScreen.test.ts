// The PDF editor in the real program: what is unsaved is asked for, and neither a crash nor a power cut takes it.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { runSync } from './outside'
import { leavePdf, openPdf } from './pdf/firstPages'
import { inDialog, type Program, startProgram, until } from './program'

/**
 * PNG data in base64, which embedPng takes as a string. The test that deletes with keys draws it
 * stretched to 60 by 40 points, as a picture between lines of text.
 */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNgAAAAAgABSK+kcQAAAABJRU5ErkJggg=='

let program: Program
let path: string

// Each test gets its own program and a new three-page report. The file is written before any
// window opens it, so a test may still load it, change it and write it back to the same path, as
// long as it does so before openReport.
beforeEach(async () => {
  program = await startProgram({ args: ['--app=pdf'] })
  path = join(program.folder, 'report.pdf')
  const doc = await PDFDocument.create()
  const font = await doc.embedFont(StandardFonts.Helvetica)
  // PDF counts y from the bottom of the page: at y 300 on a page 400 high, the words stand 100
  // points below the top edge. Tests that click beside them or in fields turn y around in the same
  // way.
  for (const word of ['First', 'Second', 'Third'])
    doc.addPage([500, 400]).drawText(`${word} page`, { x: 50, y: 300, size: 24, font })
  writeFileSync(path, await doc.save())
})
// When the start itself fails, program is unset, and the optional call keeps that first error from
// being joined by a second one.
afterEach(() => program?.stop())

/**
 * Opens whatever stands at path now. It waits for an editable line that says "First page", so a
 * test that rewrites the file must leave those words in it, or else open the file by itself.
 */
async function openReport(page: Page) {
  // The answer has to be there before the click, because the click is what brings up the question
  // for a file.
  program.answer({ kind: 'open', answer: path })
  await page.locator('.pdf-tile').first().click()
  await page.getByLabel('تعديل: First page').waitFor()
}

/**
 * Takes an edit all the way: it opens the line, replaces its whole text and closes it with Enter.
 * The line is named after its text, so the wait for the new name shows that the edit has been
 * taken over. An undo that follows then has a finished step to take back.
 */
async function change(page: Page, from: string, to: string) {
  await page.getByLabel(`تعديل: ${from}`).click()
  await page.getByLabel('نص الصفحة').fill(to)
  await page.keyboard.press('Enter')
  await page.getByLabel(`تعديل: ${to}`).waitFor()
}

/** The texts of all unsaved edits in the page's own database. */
const keptWork = (page: Page) =>
  page.evaluate(async () => {
    // Turns the success event of a request into a promise. The listener is added in the same task
    // that makes the request, so the event cannot have passed already. A request that fails never
    // resolves it, and the test then ends by its time limit.
    const done = (request: IDBRequest) => new Promise(resolve => request.addEventListener('success', resolve))
    const opening = indexedDB.open('pagora')
    await done(opening)
    const all = opening.result.transaction('work').objectStore('work').getAll()
    await done(all)
    // An open connection would hold up a later upgrade or deletion of the database, so it is
    // closed as soon as the records are read.
    opening.result.close()
    // Each record holds its edits in a keyed collection; the texts of all records come out as one
    // flat list. A single edit thus gives a list of one, which the test of a field with two places
    // relies on.
    return all.result.flatMap(({ edits }) => [...edits.values()].map(edit => edit.text as string))
  })

/**
 * Gives the pairs of words that stand on one line, in reading order: the pattern wants a plain
 * space between them, so the end of one page is not paired with the start of the next. \w knows
 * ASCII letters only, and without a pair the result is null, hence the optional access in some
 * tests.
 */
const words = (file: string) => runSync('pdftotext', [file, '-']).match(/\w+ \w+/g)

test('pages and words change, the saved file has them, and undo goes all the way back', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Changed page')
  const saved = join(program.folder, 'saved.pdf')
  program.answer({ kind: 'save', answer: saved })
  // The first page moves down by one place, so First, Second, Third becomes Second, Changed,
  // Third. There is no wait for the move here, since the next key has to come while it is going
  // on.
  await page.getByRole('button', { name: 'نقل للأسفل' }).click()
  await page.keyboard.press('Control+s') // the page is still being moved
  await page.getByText('تم حفظ').waitFor()
  expect(words(saved)).toEqual(['Second page', 'Changed page', 'Third page'])
  expect(await page.getByText('غير محفوظ').count()).toBe(0)
  // The steps come back in reverse order: the first undo returns the page to the top, the second
  // returns its old words. Both also reach back past the save.
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await page.locator('[data-page="1"]').getByLabel('تعديل: First page').waitFor()
  // The file on disk still has the moved page and the new words, so what is shown differs from it
  // again and counts as unsaved.
  expect(await page.getByText('غير محفوظ').count()).toBe(1)
})

test('undo after Escape keeps the steps that can be redone, and goes on past words that no font can write', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  // Types into a line, throws the text away with Escape, and presses undo once the notice is
  // there. That undo belongs to the discarded typing: it must use up no earlier step and clear
  // none that can be redone.
  const discard = async (from: string, text: string) => {
    await page.getByLabel(`تعديل: ${from}`).click()
    await page.getByLabel('نص الصفحة').fill(text)
    await page.keyboard.press('Escape')
    await page.getByText('تم إلغاء ما كتبته').waitFor()
    await page.keyboard.press('Control+z')
  }
  await change(page, 'First page', 'Changed page')
  await page.keyboard.press('Control+z')
  await page.getByLabel('تعديل: First page').waitFor()
  await discard('First page', 'Discarded page')
  // The edit undone above is still waiting to be redone, although a text was typed, discarded and
  // undone in between. A discarded text that counted as a new step would have emptied the redo
  // list.
  await page.keyboard.press('Control+y')
  await page.getByLabel('تعديل: Changed page').waitFor()

  // U+0378 is an unassigned code point, so fonts have no glyph for it. The undo that follows
  // Escape ends in a dialog here, and after that a single further undo must reach the edit before
  // it.
  await discard('Changed page', 'Page \u0378')
  await inDialog(page, 'حسنًا').click()
  await page.keyboard.press('Control+z')
  await page.getByLabel('تعديل: First page').waitFor()
})

test('in an opened line, the pointer selects the words that it is drawn over', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  const line = page.getByLabel('تعديل: First page')
  // The box is measured while the line is closed, as the page draws it. The drag below uses these
  // places in the opened line, so it only hits the right letters if the editor lays its text over
  // the drawn one.
  const { x, y, width, height } = (await line.boundingBox())!
  await line.click()
  await page.getByLabel('نص الصفحة').waitFor()
  await page.mouse.move(x + 1, y + height / 2)
  await page.mouse.down()
  // In Helvetica, "First" takes 1944 of the 4446 units of "First page", about 44 percent. A drag
  // to 45 percent ends just inside the space, nearer to its left edge, so exactly "First" is
  // selected and typing "Last" gives "Last page".
  await page.mouse.move(x + 0.45 * width, y + height / 2, { steps: 5 })
  await page.mouse.up()
  await page.keyboard.type('Last')
  await page.keyboard.press('Enter')
  await page.getByLabel('تعديل: Last page').waitFor()
})

test('an open file comes to the front, and a save over what another program has written to it asks', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  // Starting the program again with a file that is already open must not add a second window, as
  // the count below shows.
  await program.startAgain([path])
  expect(program.pages()).toHaveLength(1)

  // These are the bytes from before the first save. Written back later, they play the part of
  // another program that has changed the file since.
  const foreign = readFileSync(path)
  // Saves while the line is still open, without Enter, so the save itself has to take in the text
  // being typed. The first line is found by the prefix of its name alone, because its words differ
  // from call to call.
  const saveTyped = async (text: string) => {
    await page.getByLabel('تعديل: ').first().click()
    await page.getByLabel('نص الصفحة').fill(text)
    program.answer({ kind: 'save', answer: path })
    await page.keyboard.press('Control+s')
  }
  await saveTyped('Own page')
  await page.getByText('تم حفظ').waitFor()
  expect(words(path)?.[0]).toBe('Own page')

  writeFileSync(path, foreign)
  await saveTyped('Late page')
  await page.getByRole('dialog').getByText('غيّر برنامج آخر').waitFor()
  const other = join(program.folder, 'other.pdf')
  // The second file name is given only now, when the dialog is already open, for the choice of
  // another name that comes next.
  program.answer({ kind: 'save', answer: other })
  await inDialog(page, 'حفظ باسم آخر').click()
  await page.locator('.pdf-name', { hasText: 'other.pdf' }).waitFor()
  // The foreign content stays at the old path, and the edit exists only in the new file. A save
  // that had gone through before the question would show "Late page" in both.
  expect([path, other].map(file => words(file)?.[0])).toEqual(['First page', 'Late page'])
})

test('a new number goes to the right on an English form, and to the left on an empty page as words do', async () => {
  const doc = await PDFDocument.load(readFileSync(path))
  // The empty page comes second, between the first and the second page with words, so index 0
  // below is the English page and index 1 the empty one.
  doc.insertPage(1, [500, 400])
  writeFileSync(path, await doc.save())
  const page = await program.window('pdf')
  await openReport(page)
  // The share says which edge of the text stays where the click was: 0 is the left edge, so the
  // text grows to the right, and 1 is the right edge. The texts differ between the two pages
  // because a locator that matches two elements fails.
  for (const [i, ends] of [
    [0, { '0047712': 0, '12/3/1955': 0, محمد: 1 }],
    [1, { '0047713': 1, '13/3/1955': 1, أحمد: 1 }],
  ] as const) {
    const sheet = page.locator('.pdf-layer').nth(i)
    // The leading zeros keep keys such as 0047712 from being array indices, which JavaScript would
    // list first. The entries therefore stay in the written order and land at heights 150, 190 and
    // 230.
    for (const [line, [text, share]] of Object.entries(ends).entries()) {
      await page.getByRole('button', { name: 'نص جديد' }).click()
      await sheet.click({ position: { x: 300, y: 150 + 40 * line } })
      await page.keyboard.type(text)
      await page.keyboard.press('Enter')
      const { x, width } = (await page.getByLabel(`تعديل: ${text}`).boundingBox())!
      const left = (await sheet.boundingBox())!.x
      // Both boxes are measured in the window, so subtracting the left edge of the sheet gives a
      // place on the page. For share 1, a text 60 wide has to start at about 240, as 240 + 60 =
      // 300.
      expect(Math.abs(x + share * width - left - 300), text).toBeLessThan(3)
    }
  }
})

test('a long text goes on in the lines of its field, and a new one hides the letters of a scan', async () => {
  const page = await program.window('pdf')
  // The scan is drawn by the browser, which gives letters that exist only as pixels. The data URL
  // goes back to the test as a string and is embedded as a PNG.
  const scan = await page.evaluate(() => {
    const canvas = document.createElement('canvas')
    canvas.width = 800
    canvas.height = 100
    const context = canvas.getContext('2d')!
    // A canvas begins transparent; the white ground makes the picture look like scanned paper with
    // dark letters on it.
    context.fillStyle = 'white'
    context.fillRect(0, 0, 800, 100)
    context.fillStyle = 'black'
    context.font = 'bold 48px Arial'
    context.fillText('scanned letters of old', 20, 65)
    return canvas.toDataURL()
  })
  const doc = await PDFDocument.create()
  const sheet = doc.addPage([500, 400])
  const field = doc.getForm().createTextField('reasons')
  field.enableMultiline()
  // The field reaches from 50 to 250 across, and from 50 to 150 below the top of the page. The
  // scan below it takes 250 to 300 below the top, so clicks at heights 120 and 273 land in the one
  // and on the other.
  field.addToPage(sheet, { x: 50, y: 250, width: 200, height: 100 })
  sheet.drawImage(await doc.embedPng(scan), { x: 50, y: 100, width: 400, height: 50 })
  writeFileSync(path, await doc.save())
  program.answer({ kind: 'open', answer: path })
  await page.locator('.pdf-tile').first().click()
  await page.getByText('لتعبئة هذا النموذج').waitFor()
  // Starts a new text at a place on the page, types it and ends it with the given key. It returns
  // only when the text has become a line of its own, so the next call cannot type into this one.
  const write = async (left: number, top: number, text: string, last: string) => {
    await page.getByRole('button', { name: 'نص جديد', exact: true }).click()
    await page.locator('.pdf-layer').click({ position: { x: left, y: top } })
    await page.keyboard.type(text)
    await page.keyboard.press(last)
    await page.getByLabel(`تعديل: ${text}`).waitFor()
  }
  await write(150, 120, 'I ask for the amount to be paid into my account from April on', 'Tab')
  await write(90, 273, 'typed over the scan', 'Enter')
  await write(300, 273, 'x', 'Enter') // marks what it stands on
  const saved = join(program.folder, 'saved.pdf')
  program.answer({ kind: 'save', answer: saved })
  await page.keyboard.press('Control+s')
  await page.getByText('تم حفظ').waitFor()
  // The letters of the scan are still there, under the new ones.
  expect(await page.getByText('تنبيه: 1 من التعديلات').count()).toBe(1)
  // With -bbox, pdftotext gives every word with its box. The text in the field has 14 words, from
  // "I" to "on", and the slice keeps the words typed on the scan out of the checks on the width of
  // the field.
  const words = [
    ...runSync('pdftotext', ['-bbox', saved, '-']).matchAll(
      /xMin="(.*?)" yMin="(.*?)" xMax="(.*?)".*>(.*)</g,
    ),
  ].slice(0, 14)
  expect(words.map(([, , , , word]) => word).join(' ')).toContain('account from April on')
  // Each word has to begin and end within the 200 points of the field, so a line that ran on past
  // its right edge fails here.
  expect(words.every(([, from, , to]) => Number(from) >= 50 && Number(to) <= 250)).toBe(true)
  // More than one height among the tops shows that the text was broken into lines, and not
  // squeezed into a single one.
  expect(new Set(words.map(([, , top]) => Math.round(Number(top)))).size).toBeGreaterThan(1)
})

test('Tab goes on to the fields of the next page and leaves them alone from a text beside them, and a number fills the boxes of its digits', async () => {
  const page = await program.window('pdf')
  // This path hides the shared one within the test, so the report from the setup stays as it is.
  const path = join(program.folder, 'two-pages.pdf')
  const doc = await PDFDocument.create()
  const form = doc.getForm()
  // The field stands 130 to 150 below the top of its page, which is 400 high. A click at 140 is
  // inside it, and the later one at 300 is well beside it. The page between the two fields has
  // none, so Tab has to pass over it.
  const place = { x: 50, y: 250, width: 200, height: 20 }
  form.createTextField('name').addToPage(doc.addPage([500, 400]), place)
  doc.addPage([500, 400])
  const number = form.createTextField('number')
  number.setMaxLength(10)
  // Combing divides the field into as many equal boxes as its maximum length: 200 points for 10
  // characters make 20 for each. It needs that length to be set, so setMaxLength comes first.
  number.enableCombing()
  number.addToPage(doc.addPage([500, 400]), place)
  writeFileSync(path, await doc.save())
  program.answer({ kind: 'open', answer: path })
  await page.locator('.pdf-tile').first().click()
  await page.getByText('لتعبئة هذا النموذج').waitFor()
  await page.getByRole('button', { name: 'نص جديد', exact: true }).click()
  await page
    .locator('.pdf-layer')
    .first()
    .click({ position: { x: 90, y: 140 } })
  await page.keyboard.type('Salma')
  await page.keyboard.press('Tab')
  // The keys come right after Tab, with no wait for the third page. Home and the 2 have to keep
  // their order too: 181 with a 2 put in front gives 2181, which the label below asks for.
  await page.keyboard.type('181') // before the page is there
  await page.keyboard.press('Home')
  await page.keyboard.type('2')
  await page.locator('[data-page="3"] .pdf-text-editor').waitFor()
  await page.keyboard.press('Enter')
  const digits = page.getByLabel('تعديل: 2181')
  await digits.waitFor()
  // Four digits in boxes of 20 points are 80 wide, with the page shown at one pixel for each
  // point. Digits set close together as in plain text would be much narrower.
  expect((await digits.boundingBox())!.width).toBeCloseTo(80, 0)
  await page.keyboard.press('Shift+Tab') // also from a field that was closed
  await page.locator('[data-page="1"] .pdf-text-editor').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'نص جديد', exact: true }).click()
  await page
    .locator('.pdf-layer')
    .first()
    .click({ position: { x: 90, y: 300 } })
  await page.keyboard.type('Seen')
  await page.keyboard.press('Tab') // beside the fields: it must not open one that is filled
  await page.getByLabel('تعديل: Seen').waitFor()
  await page.keyboard.type('12')
  await page.getByLabel('تعديل: Salma').waitFor()
})

test('a signature goes to the page on the screen, also when Tab came there from an empty field of another', async () => {
  const page = await program.window('pdf')
  const doc = await PDFDocument.load(readFileSync(path))
  const place = { x: 50, y: 100, width: 200, height: 20 }
  // Both fields stand 280 to 300 below the top of their pages, so the click at 290 opens the one
  // on the first page. It is left empty, and Tab goes on from there.
  for (const index of [0, 1]) doc.getForm().createTextField(`${index}`).addToPage(doc.getPage(index), place)
  writeFileSync(path, await doc.save())
  await openReport(page)
  await page.getByText('لتعبئة هذا النموذج').waitFor()
  await page.getByRole('button', { name: 'نص جديد', exact: true }).click()
  await page
    .locator('.pdf-layer')
    .first()
    .click({ position: { x: 90, y: 290 } })
  await page.keyboard.press('Tab')
  await page.locator('[data-page="2"] .pdf-text-editor').waitFor()
  await page.keyboard.type('Oran')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'توقيع' }).click()
  await page.getByRole('tab', { name: 'كتابة' }).press('Enter')
  await page.keyboard.type('Mona')
  await page.keyboard.press('Enter')
  // The first Enter closes the dialog, the second puts the signature down. Without this wait the
  // second could come before the page has the focus and not reach it.
  await page.locator('.pdf-page:focus').waitFor()
  await page.keyboard.press('Enter')
  // The click was on the first page, but Tab has brought the second one onto the screen, and that
  // is where the signature must land.
  await page.locator('[data-page="2"]').getByLabel('توقيع').waitFor()
})

test('Tab goes through what a printed form leaves to be written on, from line to line', async () => {
  const page = await program.window('pdf')
  const doc = await PDFDocument.load(readFileSync(path))
  const lines = ['Name: ________________', 'Remarks follow', 'Date: ____ / ____ / ________']
  for (const [i, line] of lines.entries()) doc.getPage(0).drawText(line, { x: 50, y: 200 - 40 * i, size: 14 })
  writeFileSync(path, await doc.save())
  await openReport(page)
  // At size 14 in Helvetica, "Name: " is about 45 points wide and the underscores go on to about
  // 170. A click 120 from the left of the line is therefore on the part to be filled in.
  await page.getByLabel('تعديل: Name').click({ position: { x: 120, y: 8 } })
  // After the name, Tab has to pass "Remarks follow", which has no gap, and then stop at each of
  // the three gaps of the date. The slashes between them stay, which gives "21 / 02 / 2027".
  for (const words of ['Salma', '21', '02', '2027']) {
    await page.keyboard.type(words)
    await page.keyboard.press('Tab')
  }
  await page.getByLabel('تعديل: Name: Salma').waitFor()
  await page.getByLabel('تعديل: Date: 21 / 02 / 2027').waitFor()
})

test('Tab takes new texts through a printed form too, and the next words are not lost', async () => {
  const page = await program.window('pdf')
  const doc = await PDFDocument.load(readFileSync(path))
  for (const [i, line] of ['Name: ________________', 'Phone: ______________'].entries())
    doc.getPage(0).drawText(line, { x: 50, y: 200 - 40 * i, size: 14 })
  writeFileSync(path, await doc.save())
  await openReport(page)
  // The first line has its baseline 200 above the bottom. On a page 400 high the click below is at
  // 196 from the top, 4 points above that baseline, and so on the underscores.
  const { height } = doc.getPage(0).getSize()
  await page.getByRole('button', { name: 'نص جديد', exact: true }).click()
  await page
    .locator('.pdf-layer')
    .first()
    .click({ position: { x: 150, y: height - 204 } })
  await page.keyboard.type('Salma')
  await page.keyboard.press('Tab')
  // Typed at once after Tab, without waiting for the next editor: a key that came too early must
  // not be dropped, or the number would lack its beginning.
  await page.keyboard.type('+963 11 223')
  await page.keyboard.press('Enter')
  await page.getByLabel('تعديل: +963 11 223').waitFor()
  await page.keyboard.press('Shift+Tab')
  await page.locator('.pdf-text-editor').waitFor()
  // Shift+Tab opens the text written before, and with its own words in it, not a new and empty one
  // in the same place.
  expect(await page.locator('.pdf-text-editor').inputValue()).toBe('Salma')
})

test("a field's value shows in all its places as it was typed in any of them", async () => {
  const page = await program.window('pdf')
  const path = join(program.folder, 'places.pdf')
  const doc = await PDFDocument.create()
  const name = doc.getForm().createTextField('name')
  name.setText('Old Name')
  // One field is put on two pages, so there are two places with one value. Their different widths
  // mean that each place has to lay out the text for itself.
  for (const width of [200, 120])
    name.addToPage(doc.addPage([500, 400]), { x: 50, y: 250, width, height: 20 })
  writeFileSync(path, await doc.save())
  program.answer({ kind: 'open', answer: path })
  await page.locator('.pdf-tile').first().click()
  // The name is matched exactly and within one page, because the other page shows the same words
  // at the same time.
  const shown = (index: number, text: string) =>
    page.locator(`[data-page="${index}"]`).getByLabel(`تعديل: ${text}`, { exact: true })
  const type = async (index: number, from: string, to: string) => {
    await shown(index, from).click()
    await page.locator('.pdf-text-editor').fill(to)
    await page.keyboard.press('Enter')
  }
  const thumb = (index: number, text: string) =>
    page.locator(`[data-thumb="${index}"]`).getByText(text, { exact: true })
  await type(1, 'Old Name', 'New Name')
  await shown(2, 'New Name').waitFor()
  for (const index of [1, 2]) await thumb(index, 'New Name').waitFor()
  await type(2, 'New Name', 'Last Name')
  await shown(1, 'Last Name').waitFor()
  for (const index of [1, 2]) await thumb(index, 'Last Name').waitFor()
  // Edits reach the database some time after they are shown, hence the waiting. The joined list
  // equals the bare text only if there is one edit; one for each place would give "Last Name,Last
  // Name".
  await until(async () => (await keptWork(page)).join() === 'Last Name', 'one edit')
  // Each undo takes back one typed value in both places, although the two values were typed on
  // different pages.
  await page.keyboard.press('Control+z')
  for (const index of [1, 2]) await shown(index, 'New Name').waitFor()
  await page.keyboard.press('Control+z')
  for (const index of [1, 2]) await shown(index, 'Old Name').waitFor()
  await type(1, 'Old Name', 'New Name')
  // The value was typed on the page that is deleted here. It belongs to the field, so the
  // remaining page, now the first, must still show it.
  await page.locator('.pdf-thumb').first().click()
  await page.getByRole('button', { name: 'حذف الصفحات' }).click()
  await until(async () => (await page.locator('[data-page]').count()) === 1, 'one page')
  await shown(1, 'New Name').waitFor()
})

test('page tools work on the page on the screen, say which it was, and take it back', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  const chosen = (number: number) => page.locator('.pdf-chosen').getByText(`الصفحة ${number}`).waitFor()
  // Scrolling alone chooses the page, and so do a click on its empty corner and, further down,
  // opening one of its lines. The tools act on whichever was chosen last.
  await page.locator('[data-page="2"]').evaluate(sheet => sheet.scrollIntoView({ block: 'center' }))
  await chosen(2)
  await page.locator('[data-page="3"]').click({ position: { x: 5, y: 5 } })
  await chosen(3)
  await page.getByLabel('تعديل: Second page').click()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'حذف الصفحات' }).click()
  await page.getByText('تم حذف الصفحة 2').waitFor()
  await page.getByLabel('تعديل: Second page').waitFor({ state: 'detached' })
  await page.locator('.toast').getByRole('button', { name: 'تراجع' }).click()
  await page.locator('[data-page="2"]').getByLabel('تعديل: Second page').waitFor()
  // Dropping near the upper edge of a thumbnail puts the page before it, so the third page becomes
  // the first.
  const onTop = { targetPosition: { x: 60, y: 5 } }
  await page.locator('[data-thumb="3"]').dragTo(page.locator('[data-thumb="1"]'), onTop)
  await page.locator('[data-page="1"]').getByLabel('تعديل: Third page').waitFor()
  await page.keyboard.press('Control+z')
  await page.locator('[data-page="3"]').getByLabel('تعديل: Third page').waitFor()
  await chosen(2) // as before, not what stands in the place that the page had
})

test('until the changed pages are there, the old ones keep their corrected lines and take no edits', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Changed page')
  await page.evaluate(() => {
    // Collects faults while the pages are being replaced, since states that last for a moment
    // would be missed by looking at the end. A set keeps each kind once, however many changes show
    // it.
    const faults = new Set<string>()
    const check = () => {
      const sheet = document.querySelector('[data-page="1"]')
      const isShown = sheet?.querySelector('canvas') && !sheet.querySelector('.pdf-waiting')
      if (isShown && !sheet?.textContent?.includes('Changed page')) faults.add('old words')
      // The notice together with a third page means that the deletion has been announced while the
      // old three pages are still shown. In that time the first page must not be open to edits.
      const isOld = document.querySelector('.toast') && document.querySelector('[data-page="3"]')
      if (isOld && sheet?.querySelector('[data-mode="edit"]')) faults.add('edits for other pages')
      const thumb = document.querySelector('[data-thumb="1"]')
      if (thumb?.querySelector('.pdf-edited') && !thumb.querySelector('canvas'))
        faults.add('lines without page')
      // The result is written as an attribute, and the observer watches only added and removed
      // nodes, so this does not set off the check again. The attribute exists only once the check
      // has run: the empty string expected at the end proves that as well.
      document.body.dataset.faults = [...faults].join()
    }
    new MutationObserver(check).observe(document.body, { subtree: true, childList: true })
  })
  await page.locator('[data-thumb="3"]').click()
  await page.getByRole('button', { name: 'حذف الصفحات' }).click()
  await page.locator('[data-page="3"]').waitFor({ state: 'detached' })
  await page.locator('[data-page="1"]').getByLabel('تعديل: Changed page').waitFor()
  expect(await page.locator('body').getAttribute('data-faults')).toBe('')
})

test('pages stay in place under notices that come and go, and thumbnails after a page is moved', async () => {
  const page = await program.window('pdf')
  const doc = await PDFDocument.load(readFileSync(path))
  doc.getForm().createTextField('name').addToPage(doc.getPage(0), { x: 50, y: 100 })
  // Counting from 3 to 11 adds nine pages, twelve in all, enough for both the pages and the column
  // of thumbnails to scroll.
  for (let count = 3; count < 12; count++) doc.addPage([500, 700])
  writeFileSync(path, await doc.save())
  await openReport(page)
  const filling = page.getByText('لتعبئة هذا النموذج')
  await filling.waitFor()
  await page.getByLabel('تعديل: ').first().waitFor()
  expect(await page.locator('.pdf-workspace').evaluate(pages => pages.scrollTop)).toBe(0)
  // A little below the top, the scroll position can fall as well as rise. At 0 it could not go
  // lower to make up for a notice that disappears.
  await page.locator('.pdf-workspace').evaluate(pages => pages.scrollTo(0, 60))
  const top = async () => Math.round((await page.locator('[data-page="2"]').boundingBox())!.y)
  const before = await top()
  await page.getByRole('button', { name: 'توقيع' }).click()
  await page.getByRole('tab', { name: 'كتابة' }).press('Enter')
  await page.keyboard.type('Mona')
  await page.keyboard.press('Enter')
  await filling.waitFor({ state: 'detached' })
  // Putting down a signature takes the notice about the form away, and Escape brings it back. Each
  // time the second page must return to the same height on the screen, which may take a moment
  // after the change.
  await until(async () => (await top()) === before, 'the pages in their place')
  await page.keyboard.press('Escape')
  await filling.waitFor()
  await until(async () => (await top()) === before, 'the pages in their place again')

  const scrolled = () => page.locator('.pdf-thumbs').evaluate(column => Math.round(column.scrollTop))
  await page.locator('[data-thumb="12"]').click()
  const last = await scrolled()
  // If the column did not scroll at all, the comparison at the end would be 0 with 0 and show
  // nothing.
  expect(last).toBeGreaterThan(0)
  const onTop = { targetPosition: { x: 60, y: 5 } }
  await page.locator('[data-thumb="12"]').dragTo(page.locator('[data-thumb="11"]'), onTop)
  await page.locator('[data-thumb="11"][aria-pressed="true"]').waitFor()
  await page.getByText('جارٍ العمل').waitFor({ state: 'detached' })
  await page.locator('.pdf-thumb[data-thumb="11"]:focus').waitFor()
  expect(await scrolled()).toBe(last)
})

test('the chosen page stays on the screen while it is zoomed', async () => {
  const page = await program.window('pdf')
  const doc = await PDFDocument.load(readFileSync(path))
  while (doc.getPageCount() < 8) doc.addPage([500, 700])
  writeFileSync(path, await doc.save())
  await openReport(page)
  const topOf = async (number: number) => (await page.locator(`[data-page="${number}"]`).boundingBox())!.y
  await page.locator('[data-thumb="5"]').click()
  const top = await topOf(5)
  // Two steps out and three in, checked after each one, so that small shifts cannot cancel each
  // other out by the end.
  for (const name of ['تصغير', 'تصغير', 'تكبير', 'تكبير', 'تكبير']) {
    await page.getByRole('button', { name }).click()
    expect(Math.abs((await topOf(5)) - top), name).toBeLessThan(1)
  }
  expect(await page.locator('[data-thumb="5"]').getAttribute('aria-pressed')).toBe('true')
  // Further down in a page, what stands in the middle stays there.
  const middle = await page.locator('.pdf-workspace').evaluate(view => {
    view.scrollTop += 300
    const { top, height } = view.getBoundingClientRect()
    return top + height / 2
  })
  // Tells how far down in the page the middle of the view is, as a share of its height: with the
  // page's top at 100, a height of 700 and the middle at 450, it is 0.5. Pixels would not do, as
  // zooming changes the height itself.
  const share = async () =>
    (middle - (await topOf(5))) / (await page.locator('[data-page="5"]').boundingBox())!.height
  const before = await share()
  await page.getByRole('button', { name: 'تكبير' }).click()
  expect(await share()).toBeCloseTo(before, 2)
})

test('keys alone go to a line and change it, write a text, and put a signature where it belongs', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // The focused element is known by its accessible name, which is also what a screen reader would
  // say there.
  const focus = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'))
  const top = async (name: string) => (await page.getByLabel(name).boundingBox())!.y
  await press('F6', 'Shift+F6')
  expect(await focus()).toBe('الصفحة 1')
  await press('ArrowDown')
  expect(await focus()).toBe('تعديل: First page')
  await press('Enter', 'End')
  await page.keyboard.type(' changed')
  await press('Enter')
  expect(await focus()).toBe('تعديل: First page changed')

  await page.getByRole('button', { name: 'نص جديد' }).press('Enter')
  await press('Enter', 'Shift+ArrowDown')
  await page.keyboard.type('Added line')
  await press('Enter')
  expect(await focus()).toBe('تعديل: Added line')
  const before = await top('تعديل: Added line')
  await press('Shift+ArrowDown', 'ArrowUp')
  // With Shift an arrow moves the text by 10, without it by 1: ten down and one up leave it 9
  // lower.
  expect(Math.round((await top('تعديل: Added line')) - before)).toBe(9)

  await page.getByRole('button', { name: 'توقيع' }).press('Enter')
  await page.getByRole('tab', { name: 'كتابة' }).press('Enter')
  await page.keyboard.type('Mona')
  await press('Enter')
  await page.locator('.pdf-page:focus').waitFor()
  await press('Enter')
  expect(await focus()).toBe('توقيع')
  const signature = page.locator('.pdf-image')
  const widthOf = async () => (await signature.boundingBox())!.width
  const width = await widthOf()
  await press('Control+Shift+ArrowUp')
  expect(Math.round((await widthOf()) - width)).toBe(10)
  await signature.click()
  await signature.click() // chosen again, now by the pointer
  await press('Delete', 'Control+z', 'Escape')
  const things = page.getByRole('group', { name: 'الصفحة 1' }).getByRole('button')
  // The page then holds three things again: the changed line, the added line and the signature.
  await until(async () => (await things.count()) === 3, 'the signature on its page again')

  await press('F6', 'F6', 'F6', 'ArrowDown', 'Delete')
  await page.getByText('تم حذف الصفحة 2').waitFor()
  await page.locator('.pdf-thumb[data-thumb="2"]:focus').waitFor()
  await press('Control+z')
  await page.locator('[data-page="3"]').waitFor()
  const saved = join(program.folder, 'saved.pdf')
  program.answer({ kind: 'save', answer: saved })
  await press('Control+s')
  await page.getByText('تم حفظ').waitFor()
  // The first line now reads "First page changed". The pairs take "First page" from it, and
  // "changed" stands alone at the end of its line, so the next pair is "Added line".
  expect(words(saved)?.slice(0, 3)).toEqual(['First page', 'Added line', 'Second page'])
})

test('what keys delete gives the focus to what comes next, or else to what came before', async () => {
  const page = await program.window('pdf')
  const file = await PDFDocument.create()
  const sheet = file.addPage([400, 400])
  const picture = await file.embedPng(DOT)
  for (const [i, text] of ['One', 'Two', 'Three'].entries()) sheet.drawText(text, { x: 50, y: 350 - 40 * i })
  sheet.drawImage(picture, { x: 50, y: 150, width: 60, height: 40 })
  sheet.drawText('Last', { x: 50, y: 100 })
  const listed = join(program.folder, 'listed.pdf')
  writeFileSync(listed, await file.save())
  await openPdf(program, page, listed)
  const isAt = (name: string) => page.locator(`.pdf-hit[aria-label="${name}"]:focus`).waitFor()
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  // A line emptied in its editor and closed with Enter counts as deleted; pictures are chosen and
  // deleted by key instead.
  const empty = () => press('Enter', 'Control+a', 'Delete', 'Enter')
  await page.getByLabel('تعديل: Two').focus()
  await empty()
  await isAt('تعديل: Three')
  await empty()
  await isAt('صورة')
  await press('Space', 'Delete')
  await isAt('تعديل: Last')
  await empty()
  // Nothing is left after the last line, so the focus goes back to the nearest thing that still
  // stands. Everything between has been deleted by now, and that is "One".
  await isAt('تعديل: One')
  await press('ArrowDown')
  await isAt('محذوف: Two')
  // Four deletions need four undos. The last of them restores "Two", the first that was deleted,
  // and the focus goes with it.
  await press('Control+z', 'Control+z', 'Control+z', 'Control+z')
  await isAt('تعديل: Two')
})

test('a power cut takes neither the file nor its unsaved edits', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Rescued page')
  // The edit is stored some time after it appears, so the test waits until it is in the database;
  // a kill before that would test something else.
  await until(async () => (await keptWork(page)).includes('Rescued page'), 'the kept work')
  // Once the program is started without a file, and once with the file itself. The second round
  // also shows that finding the work again does not use it up, since nothing is saved in between.
  for (const start of ['--app=pdf', path]) {
    await program.kill()
    await program.run([start])
    const again = await program.window('pdf')
    await again.getByLabel('تعديل: Rescued page').waitFor()
    expect(await again.getByText('غير محفوظ').count()).toBe(1)
  }
})

test('killed while it saves, the file is wholly old or wholly new', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Rescued page')
  const before = readFileSync(path)
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('Control+s')
  // The kill has to fall into the save, so it comes as soon as the notice of saving shows. Which
  // side of the writing it hits is left open, and the check below accepts either outcome.
  await page.getByText('جارٍ الحفظ…').first().waitFor()
  await program.kill()
  const after = readFileSync(path)
  // Equal bytes mean that the old file is untouched; anything else must read as the complete new
  // one. Checking the structure with qpdf afterwards covers both cases.
  if (!after.equals(before)) expect(words(path)).toEqual(['Rescued page', 'Second page', 'Third page'])
  runSync('qpdf', ['--check', path])
})

test('a window with unsaved edits asks before it closes, and stays when told to', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Unsaved page')
  const asked = () => program.log().filter(entry => entry.title === 'تعديلات غير محفوظة').length
  // The answer is the number of the button pressed: 1 keeps the window open, and 0 further down
  // lets it close. Each is given before the window is asked to close.
  program.answer({ kind: 'message', answer: 1 })
  await page.evaluate(() => window.close())
  await until(() => asked() === 1)
  expect(page.isClosed()).toBe(false)
  program.answer({ kind: 'message', answer: 0 })
  await page.evaluate(() => window.close())
  await until(() => page.isClosed())
})

test('a change of language elsewhere brings the PDF back as it was, without a question', async () => {
  let page = await program.window('pdf')
  await openReport(page)
  for (const isChanged of [false, true]) {
    if (isChanged) await change(page, 'First page', 'Changed page')
    // The wait begins before the change of language, because the reload could otherwise be over
    // before anyone listens. The call itself is not awaited in the page, which is about to be
    // replaced.
    const loaded = page.waitForEvent('load')
    await page.evaluate(() => void globalThis.quorvel!.setLanguage('ar', true))
    await loaded
    page = await program.window('pdf')
    await page.getByLabel(`تعديل: ${isChanged ? 'Changed' : 'First'} page`).waitFor()
    // False and true become 0 and 1: an untouched file must not come back marked as unsaved, and a
    // changed one must.
    expect(await page.getByText('غير محفوظ').count()).toBe(Number(isChanged))
  }
  expect(program.log().filter(({ kind }) => kind === 'message')).toEqual([])
})

/** Breaks the screen, and presses the button that it then offers. */
async function failAndShowAgain(page: Page) {
  // The original method is kept within mend, and the broken one is in place when the button is
  // clicked, all in one call. Zooming makes the screen draw itself again, which then fails.
  await page.getByRole('button', { name: 'تكبير' }).evaluate(button => {
    const { at } = Array.prototype
    Object.assign(window, { mend: () => Object.assign(Array.prototype, { at }) })
    Array.prototype.at = () => {
      throw new Error('no such page')
    }
    ;(button as HTMLElement).click()
  })
  const again = page.getByRole('button', { name: 'عرضها من جديد' })
  await again.waitFor()
  // The method has to be mended before the button is pressed, or the new screen would fail in the
  // same way. void keeps the returned prototype from being sent back to the test.
  await page.evaluate(() => void (window as any).mend())
  await again.click()
}

test('a screen that failed is shown again with its unsaved work, and as it was saved', async () => {
  const page = await program.window('pdf')
  await openReport(page)
  await change(page, 'First page', 'Changed page')
  await failAndShowAgain(page)
  await page.getByLabel('تعديل: Changed page').waitFor()
  expect(await page.getByText('غير محفوظ').count()).toBe(1)
  await leavePdf(page)
  await page.getByRole('button', { name: 'خروج بدون حفظ' }).click()

  // Leaving without saving drops the edit, so the report opens with "First page" again, as
  // openReport expects.
  await openReport(page)
  await change(page, 'First page', 'Saved page')
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('Control+s')
  await page.getByText('تم حفظ').waitFor()
  await failAndShowAgain(page)
  await page.getByLabel('تعديل: Saved page').waitFor()
  // After a save the new screen must start from the saved state: the words are the saved ones, and
  // nothing counts as unsaved.
  expect(await page.getByText('غير محفوظ').count()).toBe(0)
})

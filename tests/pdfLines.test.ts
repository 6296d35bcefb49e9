// The PDF editor in the real program: scans show, and an edited line stays what it was.

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument, PDFName, StandardFonts } from '@cantoo/pdf-lib'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openOffice } from './files/office'
import { FACES, LINES, PRINTERS } from './pdf/arabicLines'
import { type Drawing, drawPages, FILES } from './pdf/bench'
import { firstPage, isLost, leavePdf, openPdf } from './pdf/firstPages'
import { type Program, startProgram } from './program'

/**
 * One window serves all tests, one after another. Each has to end on the start screen, because
 * `openPdf` begins with a tile there.
 */
let program: Program
let page: Page
beforeAll(async () => {
  program = await startProgram({ args: ['--app=pdf'] })
  page = await program.window('pdf')
})
// `program` is still undefined if the start failed, hence the question mark.
afterAll(() => program?.stop())

const OTHER_WORD = 'للإصلاح'
const DPI = 288
/**
 * Pixels to a point in the drawings: 288 / 72 = 4. The LibreOffice case below thus lets ink stand
 * 8 pixels to the side, the Chromium case 1.
 */
const POINT = DPI / 72

/** Gives every line of every page its new text, after a look at what its field holds, and saves. */
async function editAll(path: string, old: readonly string[], next: readonly string[]): Promise<string> {
  await openPdf(program, page, path)
  for (const [index, face] of FACES.entries()) {
    const lines = await linesOf(index)
    const held: string[] = []
    // `all` gives locators by position, so line i has to remain the i-th line after those before
    // it were edited.
    for (const [i, line] of (await lines.all()).entries()) {
      await line.press('Enter')
      const field = page.getByLabel('نص الصفحة')
      // Read before `fill` overwrites it: this is the text the editor found in the file.
      held.push(await field.inputValue())
      // A line more than expected gets an empty text instead of stopping the loop; the comparison
      // below then reports it.
      await field.fill(next[i] ?? '')
      await page.keyboard.press('Enter')
    }
    // Compared once the page is done, so that a failure shows all its lines together, with the
    // face.
    expect(held, face).toEqual(old)
  }
  // A new name for each pass, lines.pdf to lines+.pdf to lines++.pdf, so the first file is still
  // there to be compared with the last.
  return saveAndLeave(path.replace('.pdf', '+.pdf'))
}

async function saveAndLeave(saved: string): Promise<string> {
  program.answer({ kind: 'save', answer: saved })
  await page.getByRole('button', { name: 'حفظ PDF' }).click()
  await page.getByText('تم حفظ').waitFor()
  // `count` does not wait, so it has to come after the message of the save. The text it looks for
  // says that something could not be erased.
  expect(await page.getByText('لم نتمكن من مسح').count()).toBe(0)
  await leavePdf(page)
  return saved
}

async function linesOf(index: number) {
  // Pages are numbered from 1 in the window, from 0 here.
  const sheet = page.locator(`[data-page="${index + 1}"]`)
  // A page out of view may not be drawn yet, and its lines are then not there to be found. The
  // wait for the first one matters too, as `all` and `evaluateAll` take what is there at once.
  await sheet.scrollIntoViewIfNeeded()
  await sheet.locator('.pdf-hit').first().waitFor()
  return sheet.locator('.pdf-hit')
}

/** The share of the ink of either drawing that has none of the other within a pixel up or down and `across` beside it. */
function strayInk(a: Drawing, b: Drawing, across: number): number {
  let [stray, all] = [0, 0]
  // Both ways round: one direction finds ink that was lost, the other ink that was added.
  for (const [own, other] of [
    [a, b],
    [b, a],
  ] as const)
    for (let i = 0; i < own.gray.length; i++) {
      // Ink has to be darker than the middle grey to be asked about, but anything under 200
      // answers for it. Soft edges of letters thus do not count as stray.
      if (own.gray[i]! > 128) continue
      let isNear = false
      // Steps through the flat array by rows: at width 100, pixel 250 looks at 149 for one up and
      // one left. Both drawings need the same width. Beyond the first or last row the value is
      // undefined, which is not near.
      for (let y = -1; y <= 1 && !isNear; y++)
        for (let x = -across; x <= across && !isNear; x++) isNear = other.gray[i + y * own.width + x]! < 200
      all++
      if (!isNear) stray++
    }
  // Two blank drawings give 0 / 0, which is NaN and fails `toBeLessThan`, so a page that lost
  // everything on both sides does not pass.
  return stray / all
}

// A line is set anew: its words stand a little to the side where another program spaced them, never higher or lower.
test.each([
  ['Chromium', 1, 0.02],
  ['LibreOffice', 2 * POINT, 0.1],
] as const)(
  'Arabic lines printed by %s read as typed, and a word changed there and back leaves them as they were',
  async (printer, shift, stray) => {
    const typed = LINES.map(([line]) => line)
    // Puts the same word in place of the one named for each line; the second pass types the
    // original lines back.
    const changed = LINES.map(([line, word]) => line.replace(word, OTHER_WORD))
    const first = await PRINTERS[printer](FACES, program.folder, page)
    // The inner call types the changed lines and the outer one restores them from the saved file.
    // Each checks on its way that the file reads as the pass before left it.
    const last = await editAll(await editAll(first, typed, changed), changed, typed)
    await openPdf(program, page, last)
    for (const [index, face] of FACES.entries()) {
      const labels = await (await linesOf(index)).evaluateAll(all => all.map(line => line.ariaLabel))
      expect(labels, face).toEqual(typed.map(line => `تعديل: ${line}`))
    }
    await leavePdf(page)
    // Drawn from the files, not from the window, at the resolution that the shifts are counted in.
    const [before, after] = await Promise.all([drawPages(first, 1, 0, DPI), drawPages(last, 1, 0, DPI)])
    for (const [i, face] of FACES.entries())
      expect(strayInk(before[i]!, after[i]!, shift), face).toBeLessThan(stray)
  },
  900_000, // hundreds of lines are edited one by one
)

test.each(['Chromium', 'LibreOffice'] as const)(
  'lines printed by %s are copied as they read',
  async printer => {
    await openPdf(program, page, await PRINTERS[printer](FACES.slice(0, 1), program.folder, page))
    await page.getByRole('button', { name: 'قراءة', exact: true }).click()
    const lines = page.locator('.pdf-read-layer > p')
    await lines.last().waitFor()
    const [first, last] = [(await lines.first().boundingBox())!, (await lines.last().boundingBox())!]
    // Arabic lines begin on the right, so the drag starts 4 pixels to the right of the first line
    // and ends 4 to the left of the last. Both are taken whole.
    await page.mouse.move(first.x + first.width + 4, first.y + first.height / 2)
    await page.mouse.down()
    await page.mouse.move(last.x - 4, last.y + last.height / 2, { steps: 8 })
    await page.mouse.up()
    await page.keyboard.press('Control+c')
    // The clipboard may be filled a moment after the keys are pressed, so it is read until it
    // matches.
    await expect
      .poll(() => page.evaluate(() => navigator.clipboard.readText()))
      .toBe(LINES.map(([line]) => line).join('\n'))
    await leavePdf(page)
  },
)

test('LibreOffice shows the numbers and Latin words of Arabic lines as they read', async () => {
  const data = readFileSync(await PRINTERS.Chromium(FACES, program.folder, page))
  const office = openOffice()
  const drawing = await office.read('lines.pdf', data, 'fodg').finally(office.close)
  // A `text:s` element stands for a blank. It has to become one before the other tags are cut, or
  // the words around it would run together.
  const text = drawing.replace(/<text:s\/>/g, ' ').replace(/<[^>]*>/g, '')
  // A text that occurs n times splits the whole into n + 1 parts, so each has to be found exactly
  // once for each face.
  for (const shown of ['1,250', '2024/05/17', 'Pay Net Online', 'info@example.com', '٢٥', 'Al Noor Ltd'])
    expect(text.split(shown), shown).toHaveLength(FACES.length + 1)
})

test('all that is selected is copied, also from pages that are not drawn', async () => {
  const words = ['One', 'Two', 'Three', 'Four', 'Five', 'Six', 'Seven', 'Eight', 'Nine']
  const path = await makePdf('nine.pdf', async doc => {
    const font = await doc.embedFont(StandardFonts.Helvetica)
    for (const word of words) doc.addPage().drawText(word, { x: 50, y: 100, size: 24, font })
  })
  await openPdf(program, page, path)
  await page.getByRole('button', { name: 'قراءة', exact: true }).click()
  // Waits for the first line alone: the pages further down need not be drawn when all is selected.
  await page.locator('.pdf-read-layer > p').first().waitFor()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // The message comes before the clipboard is read, so that what is read is this copy and not an
  // earlier one.
  await page.getByText('تم نسخ النص').waitFor()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe(words.join('\n'))
  await leavePdf(page)
})

test('whoever copies lines whose letters a file does not name is told', async () => {
  await openPdf(program, page, join(FILES, 'ThuluthFeatures.pdf'))
  await page.getByRole('button', { name: 'قراءة', exact: true }).click()
  await page.locator('.pdf-read-layer > p').first().waitFor()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // The clipboard is not looked at: what counts is the notice that the file does not name the
  // letters of some of its lines.
  await page.getByText('الملف لا يذكر حروف بعض أسطره').waitFor()
  await leavePdf(page)
})

test('a corrected line of a paragraph is copied with the blank before the next line', async () => {
  const text =
    'This agreement is made between Harlow Trading Ltd, a company registered in London, and Nadia Rahman.'
  // The bytes leave the page as a plain array of numbers and are made into a `Uint8Array` again
  // for the file. At 220 pixels the text takes several lines, which the test needs.
  const bytes = await page.evaluate(
    async html => [...(await globalThis.quorvel!.renderPdfOverlay(html, 300, 200))],
    `<p style="width: 220px; font: 12px Arimo; text-align: justify">${text}</p>`,
  )
  const path = join(program.folder, 'paragraph.pdf')
  writeFileSync(path, Uint8Array.from(bytes))
  await openPdf(program, page, path)
  await page.getByLabel(/^تعديل: This/).click()
  const field = page.getByLabel('نص الصفحة')
  // The field holds one line of the paragraph, not all of it, so just its first word is replaced
  // and the other lines stay untouched.
  await field.fill((await field.inputValue()).replace('This', 'The'))
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'قراءة', exact: true }).click()
  await page.locator('.pdf-read-layer > p').first().waitFor()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // `text` has a blank where the paragraph breaks into lines, so a copy that joins two words
  // there, or puts a line break between them, does not match.
  await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toBe(text.replace('This', 'The'))
  await leavePdf(page)
  // Nothing was saved, so leaving asks first; this button gives the change up.
  await page.getByRole('button', { name: 'خروج بدون حفظ' }).click()
})

/** Under a name that no computer has. */
function strangeFont(): string {
  // In latin1 each byte is one character and turns back into the same byte, so the font survives
  // being handled as text.
  const font = readFileSync(join(import.meta.dirname, '../resources/fonts/Caveat-Regular.ttf'), 'latin1')
  // Fonts also store names with two bytes a letter, so each letter gets a zero byte before it.
  const wide = (text: string) => [...text].map(letter => `\0${letter}`).join('')
  // The new name is as long as the old one, six letters, so nothing in the file moves and the
  // offsets in its tables still hold.
  const renamed = font.replaceAll('Caveat', 'Zaveat').replaceAll(wide('Caveat'), wide('Zaveat'))
  return Buffer.from(renamed, 'latin1').toString('base64')
}

test('a word changed there and back in a font that only the file has leaves the line as it was', async () => {
  const bytes = await page.evaluate(
    async html => [...(await globalThis.quorvel!.renderPdfOverlay(html, 300, 200))],
    `<style>@font-face { font-family: strange; src: url(data:font/ttf;base64,${strangeFont()}) }</style>
    <p style="font: 24px strange">Four rooms, a garden</p>`,
  )
  const first = join(program.folder, 'strange.pdf')
  writeFileSync(first, Uint8Array.from(bytes))
  let last = first
  // Each round opens what the round before saved: strange.pdf, then strange0.pdf; strange1.pdf is
  // the one compared with the first.
  for (const [i, text] of ['Four gardens, a room', 'Four rooms, a garden'].entries()) {
    await openPdf(program, page, last)
    // `click` wants exactly one match, so this also fails if the page is read as more than one
    // line.
    await (await linesOf(0)).click()
    await page.getByLabel('نص الصفحة').fill(text)
    await page.keyboard.press('Enter')
    last = await saveAndLeave(join(program.folder, `strange${i}.pdf`))
  }
  const [[before], [after]] = await Promise.all([first, last].map(path => drawPages(path, 1, 0, DPI)))
  expect(strayInk(before!, after!, POINT)).toBeLessThan(0.1) // letters of another font: 0.5
})

/**
 * A second file of the same name would overwrite the first, as they share the program's folder.
 */
async function makePdf(name: string, fill: (doc: PDFDocument) => Promise<void> | void): Promise<string> {
  const doc = await PDFDocument.create()
  await fill(doc)
  const path = join(program.folder, name)
  writeFileSync(path, await doc.save())
  return path
}

const twoPages = async (doc: PDFDocument) => {
  const font = await doc.embedFont(StandardFonts.Helvetica)
  for (const text of ['Total', 'Sum'])
    doc.addPage([300, 200]).drawText(text, { x: 50, y: 100, size: 24, font })
}

test('an edit with letters that no font has is refused, and the line stays', async () => {
  await openPdf(program, page, await makePdf('total.pdf', twoPages))
  await page.getByLabel('تعديل: Total').click()
  await page.getByLabel('نص الصفحة').fill('Total ش é \u{16fe4}\u{18b00}') // a script that hardly any computer has
  await page.keyboard.press('Enter')
  await page.getByText('لا يوجد على هذا الجهاز خط').waitFor()
  // The first Escape leaves the field open with its text and the focus; it takes the second to
  // give the edit up.
  await page.keyboard.press('Escape')
  expect(await page.locator('.pdf-text-editor:focus').inputValue()).toContain('Total ش é')
  await page.keyboard.press('Escape')
  // Exact, because a label is otherwise matched by a part of it, and a line that kept the refused
  // letters would do as well.
  await page.getByLabel('تعديل: Total', { exact: true }).waitFor()
  expect(await page.getByText('غير محفوظ').count()).toBe(0)
  await leavePdf(page)
})

test('what Escape discards can be put back', async () => {
  await openPdf(program, page, await makePdf('given-up.pdf', twoPages))
  const giveUp = async (text: string) => {
    await page.getByLabel('نص الصفحة').fill(text)
    await page.keyboard.press('Escape')
  }
  const putBack = page.getByRole('status').getByRole('button', { name: 'تراجع' })
  await page.getByLabel('تعديل: Total').click()
  await giveUp('Total: 5')
  await page.getByLabel('تعديل: Total', { exact: true }).waitFor()
  await putBack.click()
  await page.getByLabel('تعديل: Total: 5').waitFor()
  await page.getByRole('button', { name: 'نص جديد' }).click()
  await page
    .locator('.pdf-page')
    .first()
    .click({ position: { x: 60, y: 40 } })
  await giveUp('Paid')
  // The first press puts the discarded text back, the second takes it away again, and the third
  // undoes the earlier return of "Total: 5". "Paid" and "Total: 5" are thus separate steps.
  await page.keyboard.press('Control+z') // as the button does
  await page.getByLabel('تعديل: Paid').waitFor()
  await page.keyboard.press('Control+z') // one step each
  await page.getByLabel('تعديل: Paid').waitFor({ state: 'detached' })
  await page.getByLabel('تعديل: Total: 5').waitFor()
  await page.keyboard.press('Control+z')
  await page.getByLabel('تعديل: Total', { exact: true }).waitFor()
  await page.keyboard.press('Control+y')
  await page.getByLabel('تعديل: Total: 5').waitFor()
  await saveAndLeave(join(program.folder, 'given-up+.pdf'))
})

test.each([
  ['past the edge of its page is moved back', 'Total of all that was paid'],
  ['wider than its page is set smaller', `Total${' of all that was paid'.repeat(7)}`],
])('a line that grows %s, and loses nothing', async (_how, text) => {
  // The length keeps the files of the two cases apart: long26.pdf and long152.pdf.
  await openPdf(program, page, await makePdf(`long${text.length}.pdf`, twoPages))
  await page.getByLabel('تعديل: Total').click()
  await page.getByLabel('نص الصفحة').fill(text)
  // With the caret at the far end of a long text, a browser would scroll the page sideways to
  // follow it; the zero below shows that it did not.
  await page.keyboard.press('End')
  const sheet = page.locator('.pdf-page').first()
  expect(await sheet.evaluate(({ scrollLeft }) => scrollLeft)).toBe(0)
  await page.keyboard.press('Enter')
  await openPdf(program, page, await saveAndLeave(join(program.folder, `long${text.length}+.pdf`)))
  // `getAttribute` wants a single match, so the text has to come back from the saved file as one
  // line, not broken into several.
  expect(await (await linesOf(0)).getAttribute('aria-label')).toBe(`تعديل: ${text}`)
  await leavePdf(page)
})

test('a page tool acts on every press, also while pages are still being changed', async () => {
  await openPdf(program, page, await makePdf('pages.pdf', twoPages))
  await page.getByLabel('تعديل: Total').waitFor()
  // Four clicks within one script, so none waits for the work of the one before. Two pages and
  // four blank ones make the page 6 awaited below.
  await page.getByRole('button', { name: 'صفحة فارغة' }).evaluate((button: HTMLButtonElement) => {
    for (let press = 0; press < 4; press++) button.click()
  })
  await page.locator('[data-page="6"]').waitFor()
  await leavePdf(page)
  await page.getByRole('button', { name: 'خروج بدون حفظ' }).click()
})

test('a page whose picture cannot be decoded says so', async () => {
  const path = await makePdf('broken.pdf', doc => {
    const { context } = doc
    const look = { Subtype: 'Image', Width: 50, Height: 50, ColorSpace: 'DeviceGray', BitsPerComponent: 8 }
    // The dictionary announces a JPEG 2000 picture of 50 by 50, but the stream holds plain words,
    // so it is the decoding that fails, not the reading of the file.
    const scan = context.register(context.stream('no picture', { ...look, Filter: 'JPXDecode' }))
    const { node } = doc.addPage([300, 200])
    node.set(PDFName.of('Resources'), context.obj({ XObject: { Scan: scan } }))
    // Stretches the picture over the whole page of 300 by 200.
    node.set(PDFName.of('Contents'), context.register(context.stream('300 0 0 200 0 0 cm /Scan Do')))
  })
  expect((await firstPage(program, path)).state).toBe('says that it failed')
})

test.skipIf(!existsSync(FILES)).each([
  ['a fax', 'ccitt_EndOfBlock_false.pdf'],
  ['a JBIG2 scan', 'bitmap-halftone-10bpp.pdf'],
  ['a JPEG 2000 scan', 'issue5475.pdf'],
  ['text with a predefined CMap', '90ms_rksj_h_sample.pdf'],
])('%s shows', async (_what, name) => {
  const seen = await firstPage(program, join(FILES, name))
  // `wanted > 0` makes sure that poppler drew something, since `isLost` answers false for a page
  // it left blank. As one array, a failure shows all three values.
  expect([seen.state, seen.wanted > 0, isLost(seen)]).toEqual(['drawn', true, false])
})

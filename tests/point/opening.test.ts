// PPTX and PPSX files in the real program: from the command line, the open dialog and Reuse Slides.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { firstMarks, SLIDE_LINK } from '../../src/renderer/src/point/model'
import { body, FRAME, picture, pptxOf, preset, run, shape } from '../../src/renderer/src/point/testing/pptx'
import { type Program, startProgram, until } from '../program'
import { deckOf } from './decks'

const folder = mkdtempSync(join(tmpdir(), 'opening-'))
/**
 * The link names no slide, only the jump to the first one. The test of reused slides follows what
 * becomes of it in another deck.
 */
const FIRST_SLIDE = '<a:rPr><a:hlinkClick action="ppaction://hlinkshowjump?jump=firstslide"/></a:rPr>'
const WORDS = shape(FRAME + preset('rect'), body(run('مرحبًا', FIRST_SLIDE)))

let program: Program
let page: Page

function fileOf(name: string, content: Uint8Array): string {
  writeFileSync(join(folder, name), content)
  return join(folder, name)
}

/** Does not wait for the command: it ends only when its message is closed. */
async function choose(command: string, name: string, content: Uint8Array): Promise<void> {
  // The answer is set before the command runs, because the command opens the dialog that takes it.
  program.answer({ kind: 'open', answer: [fileOf(name, content)] })
  await page.evaluate(command => void __slidmere!.cmd(command), command)
}

/**
 * The text is read before the button is clicked, since the click removes the dialog and so lets
 * the waiting command end.
 */
async function message(title: string): Promise<string> {
  const dialog = page.getByRole('dialog', { name: title })
  const text = await dialog.innerText()
  await dialog.getByRole('button').first().click()
  return text
}

beforeAll(async () => {
  // The extension is in capitals, so the show has to start whatever the case of the letters.
  program = await startProgram({ args: [fileOf('Talk.PPSX', pptxOf({ objects: WORDS }))] })
  page = await program.window('point')
})

afterAll(async () => {
  // If the start failed there is no program to stop, but the folder still has to go.
  await program?.stop()
  rmSync(folder, { recursive: true, force: true })
})

test('a show file on the command line opens straight into its show', async () => {
  await page.locator('.slide-show').getByText('مرحبًا').first().waitFor()
  // The tests below work on the stage where slides are edited, so the show has to be left here.
  await page.keyboard.press('Escape')
  await page.locator('.slide-show').waitFor({ state: 'detached' })
})

test('words that their file shrinks to fit end inside their box', async () => {
  // Sizes in the file are hundredths of a point, so each of the ten lines is 20 points high before
  // it is shrunk.
  const lines = body(...Array.from({ length: 10 }, (_, n) => run(`سطر ${n}`, '<a:rPr sz="2000"/>')))
  // The file asks for text that shrinks but gives no scale, so the scale has to be worked out on
  // opening. The replacement needs body to write exactly this empty tag; otherwise the text would
  // not be set to shrink at all.
  const objects = shape(FRAME, lines.replace('<a:bodyPr/>', '<a:bodyPr><a:normAutofit/></a:bodyPr>'))
  await choose('open', 'full.pptx', pptxOf({ objects }))
  const last = (await page.locator('.editing-stage').getByText('سطر 9').boundingBox())!
  const box = (await page.locator('.editing-stage .slide-text').boundingBox())!
  // The box of a line also holds the space around its letters, so up to half a line may stick out
  // below.
  expect(last.y + last.height).toBeLessThan(box.y + box.height + last.height / 2)
})

test('a cropped picture is cut, and what is left out is named', async () => {
  // The picture is 40 pixels wide, red in its left half and blue in its right.
  const redThenBlue = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 10 })
    const pen = canvas.getContext('2d')!
    for (const [i, color] of ['red', 'blue'].entries())
      Object.assign(pen, { fillStyle: color }).fillRect(20 * i, 0, 20, 10)
    return canvas.toDataURL().split(',')[1]
  })
  // The crop is in thousandths of a percent: 50000 takes half the width from the left, and the
  // blue 20 pixels remain. The empty frame stands for an object that cannot be brought over, which
  // the message has to name.
  const objects = `${picture(FRAME, '<a:srcRect l="50000"/>')}<p:graphicFrame/>`
  await choose(
    'open',
    'صور.pptx',
    pptxOf({ objects, parts: { 'ppt/a.png': Buffer.from(redThenBlue, 'base64') } }),
  )
  expect(await message('تم فتح الملف مع ملاحظة')).toContain('لم تُنقل: كائنات مضمّنة من برامج أخرى.')
  // The natural width tells that the picture itself was cut, and not just covered at its edge. The
  // image is decoded first so that there are pixels to draw.
  const seen = await page.locator('.editing-stage img').evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    const pen = new OffscreenCanvas(1, 1).getContext('2d')!
    pen.drawImage(image, 0, 0)
    return [image.naturalWidth, ...pen.getImageData(0, 0, 1, 1).data]
  })
  // A width of 20, then one pixel of full blue without transparency.
  expect(seen).toEqual([20, 0, 0, 255, 255])
})

test('a locked or cut-off file is refused, and the open deck stays', async () => {
  const before = await deckOf(page)
  // A locked Office file is no ZIP but a compound file, which keeps the names of its parts in
  // UTF-16. This start and this name are enough for the message about a password.
  const locked = Buffer.concat([Buffer.from('d0cf11e0', 'hex'), Buffer.from('EncryptedPackage', 'utf16le')])
  await choose('open', 'locked.pptx', locked)
  expect(await message('تعذّر فتح الملف')).toContain('محمي بكلمة مرور')
  // A ZIP has its directory at the end, so a file cut after 900 bytes has lost it.
  await choose('open', 'cut.pptx', pptxOf({}).slice(0, 900))
  expect(await message('تعذّر فتح الملف')).toContain('قد يكون تالفًا')
  expect(await deckOf(page)).toEqual(before)
})

test('slides are reused from a PPTX, their links leading to the copies', async () => {
  await choose('reuseSlides', 'other.pptx', pptxOf({ objects: WORDS }))
  await page.locator('.modal .modal-actions .primary').click()
  // The reused slide comes after the one that was there. The source has one slide, so its link to
  // the first slide meant itself, and now has to hold the new id of the copy.
  const { id, els } = await until(async () => (await deckOf(page)).slides[1])
  expect(firstMarks(els[0].text)[0].attrs).toEqual({ href: SLIDE_LINK + id })
})

test('a file that comes during a show opens beside it', async () => {
  await page.evaluate(() => void __slidmere!.cmd('showFromStart'))
  await page.locator('.slide-show').waitFor()
  await program.startAgain([fileOf('Other.pptx', pptxOf({ objects: WORDS }))])
  // The first window is busy with its show, so the file gets a second one, and the show has to be
  // still there afterwards.
  const other = await program.window('point', 1)
  await other.locator('.editing-stage').getByText('مرحبًا').waitFor()
  expect(await page.locator('.slide-show').count()).toBe(1)
})

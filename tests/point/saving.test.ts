// Presentations saved as PPTX and sent by e-mail, as other programs read them.
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openArchive } from '../../src/renderer/src/office'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDeck, command, leaveDeck, openDeck } from './decks'
import { EVERY_KIND } from './everyKind'

/**
 * Takes the path of a message and the path to write its attachment to. Unpacking into "attached,"
 * raises an error unless there is exactly one attachment, and the empty end keeps a line break out
 * of the output, which is compared as a whole.
 */
const TAKE_ATTACHMENT = `
import email, email.policy, sys
message = email.message_from_binary_file(open(sys.argv[1], 'rb'), policy=email.policy.default)
attached, = message.iter_attachments()
open(sys.argv[2], 'wb').write(attached.get_content())
print(message['To'], attached.get_filename(), end='')`

let program: Program
let page: Page

const inFolder = (name: string) => join(program.folder, name)
const partOf = (file: string, part: string) => openArchive(readFileSync(inFolder(file))).text(part)!
const faultsOf = (file: string) => runSync('python3', ['tests/point/packageFaults.py', inFolder(file)])

/**
 * Leaves the result beside the source under the same base name: talk.ppsx becomes talk.odp. The
 * separate profile keeps the conversion apart from the user's own LibreOffice settings and from an
 * instance that is already running.
 */
function convert(file: string, format: string): void {
  const profile = `-env:UserInstallation=file://${inFolder('profile')}`
  const args = [profile, '--headless', '--convert-to', format, '--outdir', program.folder, inFolder(file)]
  runSync('soffice', args, { stdio: 'ignore' })
}

/**
 * The answer to the save dialog has to be in place before the command opens it. The returned
 * promise gives whether the file was saved, and stays pending while the program waits for a
 * message to be dismissed.
 */
function save(file: string, how = 'saveAs') {
  program.answer({ kind: 'save', answer: inFolder(file) })
  return command(page, how)
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
  await page.getByRole('button', { name: 'عرض تقديمي فارغ' }).waitFor()
  await addDeck(page, 'تقرير', EVERY_KIND)
  await openDeck(page, 'تقرير')
}, 120_000)

afterAll(() => program?.stop())

test('a saved show is a whole package, and LibreOffice finds its effects and their directions', async () => {
  expect(await save('talk.ppsx', 'saveAsShow')).toBe(true)
  expect(faultsOf('talk.ppsx')).toBe('')
  expect(partOf('talk.ppsx', '[Content_Types].xml')).toContain('slideshow.main+xml')
  expect(partOf('talk.ppsx', 'ppt/slides/slide1.xml')).toContain('name="chime.wav"')
  convert('talk.ppsx', 'odp')
  // Collects the effect names and their directions in document order, without the "ooo-" prefix.
  // Four effects give seven entries, because the spin has no direction.
  const effects = partOf('talk.odp', 'content.xml').matchAll(/preset-(?:id|sub-type)="(?:ooo-)?([^"]+)"/g)
  expect([...effects].map(match => match[1])).toEqual([
    ...['entrance-wipe', 'from-bottom', 'entrance-fly-in', 'from-left'],
    ...['exit-split', 'vertical-in', 'emphasis-spin'],
  ])
}, 120_000)

test('under the name of a film no presentation is written', async () => {
  // Not awaited yet: the command ends only after the message is answered, so awaiting it here
  // would block the click below.
  const saved = save('talk.mp4', 'saveAsShow')
  await page.getByRole('button', { name: 'حسنًا' }).click()
  expect(await saved).toBe(false)
  expect(existsSync(inFolder('talk.mp4'))).toBe(false)
}, 60_000)

test('the attachment of an e-mail draft shows LibreOffice its words, drawings and ink', async () => {
  const shared = command(page, 'shareByEmail')
  await page.getByPlaceholder('name@example.com').fill('huda@example.com')
  await page.getByRole('button', { name: 'إنشاء الرسالة' }).click()
  await shared
  const { path } = await until(async () => program.log().find(({ kind }) => kind === 'mail'))
  expect(runSync('python3', ['-c', TAKE_ATTACHMENT, path!, inFolder('sent.pptx')])).toBe(
    'huda@example.com تقرير.pptx',
  )
  convert('sent.pptx', 'pdf')
  // pdftotext ends each page with a form feed, so four pages split into five pieces, the last of
  // them empty and dropped.
  const pages = runSync('pdftotext', [inFolder('sent.pdf'), '-'])
    .split('\f')
    .slice(0, -1)
  expect(pages).toHaveLength(4)
  expect(pages[0]).toMatch(/تقرير.*جدة.*Costs fell.*شركة/s)
  expect(pages[3]).toContain('44%')

  // Renders page 3 at 96 dpi, cropped to the one pixel at x, y. The last three bytes of such a PPM
  // file are its red, green and blue values.
  const pixel = (x: number, y: number) => {
    const place = ['-x', x, '-y', y, '-W', 1, '-H', 1].map(String)
    runSync('pdftoppm', [
      '-f',
      '3',
      '-r',
      '96',
      '-singlefile',
      ...place,
      inFolder('sent.pdf'),
      inFolder('pixel'),
    ])
    return [...readFileSync(inFolder('pixel.ppm')).subarray(-3)]
  }
  // Red is read at a point of the icon and green at a point of the ink. Blank white paper would
  // give 255 for both, so a drawing missing from either place fails the limit of 80.
  const [[iconRed], [, inkGreen]] = [pixel(180, 280), pixel(230, 505)]
  expect(Math.max(iconRed, inkGreen)).toBeLessThan(80)
}, 120_000)

test('a picture that cannot be drawn is named, and a folder that is not there is no success', async () => {
  const broken = el('broken', { kind: 'image', src: 'data:image/webp;base64,AAAA' })
  await leaveDeck(page)
  await addDeck(page, 'تالف', { theme: 'plain', slides: [slideOf('1'), slideOf('2', [broken])] })
  await openDeck(page, 'تالف')
  // In the first case the file is written and the message names slide 2, whose picture was left
  // out. In the second the target folder does not exist, so the save must report false.
  for (const [file, words, isSaved] of [
    ['broken.pptx', 'الشرائح: 2', true],
    ['nowhere/broken.pptx', 'لم يُحفظ الملف', false],
  ] as const) {
    const saved = save(file)
    await page.getByRole('dialog').filter({ hasText: words }).getByRole('button').first().click()
    expect(await saved).toBe(isSaved)
  }
  expect(faultsOf('broken.pptx')).toBe('')
}, 120_000)

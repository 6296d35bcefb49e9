// Pictures, tables and recordings in the real program: onto slides, into a file, and back.
import { writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type DeckData, plainText, type SlideElement } from '../../src/renderer/src/point/model'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { command, deckOf, leaveDeck, openDeck } from './decks'

const MIB = 2 ** 20
/**
 * Has two uses: it is the picture that a test inserts, and the answer of the local server to each
 * request for a video thumbnail.
 */
const LOGO = '<svg xmlns="http://www.w3.org/2000/svg" width="1600" height="1200"><circle r="900"/></svg>'
/**
 * Reads the saved file with Python's own zip and JSON modules, so the check of what was saved does
 * not lean on the code that saved it. It needs `python3` on the machine.
 */
const READ_DECK =
  'import json, sys, zipfile; print(json.dumps(json.load(zipfile.ZipFile(sys.argv[1]).open("deck.json"))))'

let program: Program
let page: Page
/**
 * The paths that the local server was asked for. The list is filled for the whole run and not
 * emptied between tests.
 */
const asked: string[] = []
const videoService = createServer((request, response) => {
  asked.push(request.url!)
  response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(LOGO)
})

/**
 * Takes the last match, because a menu entry may bear the same label as a button that is already
 * there. The labels are the Arabic ones from `data-ar`.
 */
const press = (label: string) => page.locator(`button[data-ar="${label}"]`).last().click()
const confirm = () => page.locator('.modal .modal-actions .primary').click()
const elements = async () => (await deckOf(page)).slides[0].els
/**
 * Waits until the element is there, since inserting goes on after the press that started it. It is
 * of no use for checking that nothing was inserted: there it would wait in vain.
 */
const nth = (i: number): Promise<SlideElement> => until(async () => (await elements())[i])

/**
 * Sets the answer to the next open dialog, so it has to run before the press or command that
 * brings the dialog up. Without `content` nothing is written, and the path is that of a file which
 * is already in the folder, such as a deck saved before.
 */
function choose(name: string, content?: string | Uint8Array): string {
  const path = join(program.folder, name)
  if (content) writeFileSync(path, content)
  program.answer({ kind: 'open', answer: [path] })
  return path
}

/**
 * The click waits for a dialog with this title, so this also checks that the program has shown it.
 */
async function dismiss(title: string): Promise<void> {
  await page.getByRole('dialog', { name: title }).getByRole('button').first().click()
}

/** Seconds, as the browser reads them from the stored file. */
const lengthOf = ({ src }: SlideElement) =>
  page.evaluate(async src => {
    // Runs in the page and not in the test, which is why `src` is handed over as an argument. The
    // fetch turns the stored address back into bytes.
    const bytes = await (await fetch(src!)).arrayBuffer()
    // An offline context decodes without an audio device. The low rate changes the samples but not
    // the length in seconds.
    return (await new OfflineAudioContext(1, 1, 8000).decodeAudioData(bytes)).duration
  }, src)

/**
 * Accepts any time from 0:02 to 0:59 instead of exactly 0:02, so that a slow machine which misses
 * one reading still goes on.
 */
const recordedAWhile = () =>
  page
    .getByRole('timer')
    .filter({ hasText: /0:0[2-9]|0:[1-5]\d/ })
    .waitFor()

/**
 * The wait comes first, so that the recording is long enough for the checks of its length.
 */
async function stopRecording(): Promise<void> {
  await recordedAWhile()
  await page.getByRole('button', { name: 'إيقاف وإدراج' }).click()
}

// The order is needed: the port is known only once the server listens, and the program gets the
// address of the server in its environment when it starts. Port 0 lets the system pick a free one.
beforeAll(async () => {
  await new Promise<void>(resolve => videoService.listen(0, '127.0.0.1', resolve))
  const standIn = `http://127.0.0.1:${(videoService.address() as AddressInfo).port}`
  program = await startProgram({ args: ['--app=point'], env: { QUORVEL_VIDEO_THUMBNAILS_URL: standIn } })
  page = await program.window('point')
})

// Each test begins in a new deck whose only slide is blank, so `nth(0)` is the first thing that
// the test inserts. The Insert tab is left open, as `press` needs its buttons.
beforeEach(async () => {
  await page.getByRole('button', { name: 'عرض تقديمي فارغ' }).click()
  await page.locator('.editing-stage').waitFor()
  await command(page, 'setLayout', 'blank')
  await page.getByRole('tab', { name: 'إدراج' }).click()
})

// Runs after a failed test too, and brings back the start page, where `beforeEach` looks for its
// button.
afterEach(async () => {
  await page.keyboard.press('Escape')
  await leaveDeck(page)
})

afterAll(async () => {
  videoService.close()
  await program.stop()
})

test('a picture, a sound and a screen recording go into the file, and come back by Open and by Reuse Slides', async () => {
  choose('logo.svg', LOGO)
  await press('صور')
  // The drawing of 1600 by 1200 is scaled by 0.4 to 640 by 480 and keeps its proportions. With 320
  // on both sides and 120 above and below, it lies in the middle of a stage of 1280 by 720.
  expect(await nth(0)).toMatchObject({ kind: 'image', x: 320, y: 120, w: 640, h: 480 })
  await press('مقطع صوتي')
  await press('تسجيل صوت...')
  await stopRecording()
  expect(await lengthOf(await nth(1))).toBeGreaterThan(0.5)
  await press('تسجيل الشاشة')
  await page.locator('.screenshot-grid button').first().click()
  await stopRecording()
  expect(await nth(2)).toMatchObject({ media: 'video', poster: expect.stringMatching(/^data:image\/jpeg/) })

  // Taken before saving and compared twice: with the JSON inside the file, and with the deck after
  // the file is opened again.
  const saved = await deckOf(page)
  const path = join(program.folder, 'talk.veltslide')
  program.answer({ kind: 'save', answer: path })
  await command(page, 'saveAs')
  expect(JSON.parse(runSync('python3', ['-c', READ_DECK, path])) as DeckData).toEqual(saved)

  choose('talk.veltslide')
  await command(page, 'open')
  // The deck that is still open equals `saved` as well. Without waiting for the new title, the
  // next check could pass before the file is opened.
  await until(async () => (await page.title()).startsWith('talk'))
  expect(await deckOf(page)).toEqual(saved)

  choose('talk.veltslide')
  await command(page, 'reuseSlides')
  await confirm()
  // The slide taken from the file comes second. Only the sources are compared, so the copies are
  // free to have other ids.
  const [first, copy] = (await deckOf(page)).slides
  expect(copy.els.map(({ src }) => src)).toEqual(first.els.map(({ src }) => src))
})

test('what does not fit or cannot be read is refused, and a recording keeps what fits', async () => {
  choose('broken.png', 'no picture')
  await press('صور')
  await page.getByText('تعذّر فتح هذه الصورة').waitFor()
  choose('huge.bmp', new Uint8Array(34 * MIB))
  await press('صور')
  await dismiss('الملف كبير')
  choose('other.veltslide', 'no deck')
  // Not awaited, so that the test can go on and close the dialog that this command brings up.
  void command(page, 'reuseSlides')
  await dismiss('لا يمكن فتح العرض')
  // Reads the deck directly, because `nth` would wait for an element, and there must be none after
  // three refusals.
  expect(await page.evaluate(() => __slidmere!.deck().slides[0].els.length)).toBe(0)

  // 33.75 MiB are 35,389,440 bytes, so this file has 35,349,440. It still goes in, but it leaves
  // too little room for the 50,000 bytes of the next one. Both numbers hang on the size limit of
  // the program and have to move with it.
  choose('long.wav', new Uint8Array(33.75 * MIB - 40_000))
  await command(page, 'audio', 'file')
  choose('more.wav', new Uint8Array(50_000))
  void command(page, 'audio', 'file')
  await dismiss('الملف كبير')
  // Nobody stops this recording: the program ends it by itself when the room is used up, and says
  // so in the dialog.
  await command(page, 'audio', 'record')
  await dismiss('توقف التسجيل')
  // Index 1 is the recording: the long file comes before it, and the refused one was never added.
  // It was cut short, so less length is asked for than in the other tests.
  expect(await lengthOf(await page.evaluate(() => __slidmere!.deck().slides[0].els[1]))).toBeGreaterThan(0.2)
})

test('leaving during a recording keeps it', async () => {
  // The deck needs a name of its own here, as `openDeck` finds it again by that name.
  await page.getByRole('textbox', { name: 'اسم العرض التقديمي' }).fill('مسجَّل')
  await command(page, 'audio', 'record')
  await recordedAWhile()
  await leaveDeck(page)
  await openDeck(page, 'مسجَّل')
  expect(await lengthOf(await nth(0))).toBeGreaterThan(0.5)
})

test('a table grows with its text, and its frame with it', async () => {
  // Measures on the screen, where the stage may be scaled. These heights are compared only with
  // each other and not with the `h` of an element.
  const heightOf = async (selector: string) =>
    (await page.locator(`.editing-stage ${selector}`).boundingBox())!.height
  await command(page, 'insertTable', 1, 1)
  await page.locator('.editing-stage td :focus').waitFor()
  await page.keyboard.type('a\nb\nc')
  await page.keyboard.press('Escape')
  expect((await nth(0)).h).toBeGreaterThan(90)
  await page.evaluate(() => __slidmere!.setEl(__slidmere!.selected()[0], { size: 40 }))
  // The larger type makes the table taller than the element that holds it. The frame has to follow
  // the table as it is drawn, to within two pixels.
  await expect.poll(() => heightOf('table')).toBeGreaterThan(1.5 * (await heightOf('.slide-el')))
  expect(Math.abs((await heightOf('.selection-frame')) - (await heightOf('table')))).toBeLessThan(2)
})

test('a row grows with its words alone, and goes back with them', async () => {
  const rowHeights = async () => {
    const { h, table } = await nth(0)
    return [h, table!.heights?.[1]]
  }
  await command(page, 'insertTable', 2, 1)
  await page.locator('.editing-stage td :focus').waitFor()
  const [before] = await rowHeights()
  await page.keyboard.type('a\nb\nc')
  // The text is in the first row, so only that one may grow. The second must keep what it had,
  // half of the first height, and now has it written down in `heights`.
  await expect.poll(rowHeights).toEqual([expect.any(Number), before! / 2])
  expect((await nth(0)).h).toBeGreaterThan(before! + 20)
  // a, b and c with two line breaks are five characters, so four steps back leave the a and one
  // line.
  for (let i = 0; i < 4; i++) await page.keyboard.press('Backspace')
  // Undefined is part of the check: once the words are gone, no row height may stay behind in the
  // table.
  await expect.poll(rowHeights).toEqual([before, undefined])
  await page.keyboard.press('Escape')
})

test('a text box grows with its words, and goes back with them', async () => {
  const height = async () => (await nth(0)).h
  await command(page, 'insertText')
  await page.locator('.box-editor :focus').waitFor()
  const before = await height()
  await page.keyboard.type('a')
  for (const letter of 'bcd') {
    await page.keyboard.press('Enter')
    await page.keyboard.type(letter)
  }
  await expect.poll(height).toBeGreaterThan(before + 20)
  const { id, h } = await nth(0)
  // Six steps back take away three letters and three line breaks, which leaves the a and the first
  // height.
  for (let i = 0; i < 6; i++) await page.keyboard.press('Backspace')
  await expect.poll(height).toBe(before)

  // In a slide that is made smaller, words may reach into the margins of their box.
  await page.keyboard.type('\nb\nc\nd')
  await expect.poll(height).toBe(h)
  await page.keyboard.press('Escape')
  // Set while the box is closed: it is now 5 too low for its four lines.
  await page.evaluate(({ id, h }) => __slidmere!.setEl(id, { h: h - 5 }), { id, h })
  await page.keyboard.press('F2')
  await page.locator('.box-editor :focus').waitFor()
  await page.keyboard.press('End')
  await page.keyboard.type('e')
  // One more letter adds no line, so the box keeps its reduced height. Only the line break that
  // follows makes it grow, and then past the old `h`.
  expect(await height()).toBe(h - 5)
  await page.keyboard.press('Enter')
  await expect.poll(height).toBeGreaterThan(h)
  await page.keyboard.press('Escape')
})

test('typing in a table leaves the height that it has got meanwhile', async () => {
  await command(page, 'insertTable', 2, 1)
  await page.locator('.editing-stage td :focus').waitFor()
  await page.keyboard.type('a\nb\nc')
  const { id } = await nth(0)
  // The height changes from outside while the cell is still being edited, as the test has not
  // pressed Escape yet.
  await page.evaluate(id => __slidmere!.setEl(id, { h: 400 }), id)
  await expect
    .poll(() => page.locator('.editing-stage table').evaluate(table => (table as HTMLElement).offsetHeight))
    .toBe(400)
  // With the d there are six characters, and five steps back leave the a. The words now need one
  // line again, but the 400 has to stay and not the height from before the typing.
  await page.keyboard.type('d')
  for (let i = 0; i < 5; i++) await page.keyboard.press('Backspace')
  expect((await nth(0)).h).toBe(400)
  await page.keyboard.press('Escape')
})

test('up and down lead through the lines of a cell and on to the next one of its column', async () => {
  await command(page, 'insertTable', 3, 2)
  await page.locator('.editing-stage td :focus').waitFor()
  await page.keyboard.press('Tab')
  // Starts in the top cell of the second column. 12 goes in there, 3 and 4 become two lines of the
  // middle cell, and 5 goes into the last one, where a further step down stays put, so 6 follows
  // it. Up again, 7 joins the 4. Two more steps pass the 3 and reach the top for the 8. Down once
  // is the line of the 3, which gets the 9. The last two steps up end in the top cell, where the 0
  // is added.
  const keys =
    '1 2 ArrowDown 3 Enter 4 ArrowDown 5 ArrowDown 6 ArrowUp 7 ArrowUp ArrowUp 8 ArrowDown 9 ArrowUp ArrowUp 0'
  for (const key of keys.split(' ')) await page.keyboard.press(key)
  expect((await nth(0)).table!.rows).toEqual([
    ['', '1280'],
    ['', '39\n47'],
    ['', '56'],
  ])
  await page.keyboard.press('Escape')
})

test('the next words go into the next cell after a press on a greyed button', async () => {
  await command(page, 'insertTable', 2, 2)
  await page.locator('.editing-stage td :focus').waitFor()
  await page.keyboard.press('Tab')
  await page.getByRole('tab', { name: 'الصفحة الرئيسية' }).click()
  // Needs `force`, because Playwright otherwise waits for a disabled button to be enabled. The
  // press must not take the focus from the cell, or the a would go nowhere.
  await page.locator('button[data-ar="غامق"]:disabled').click({ force: true })
  for (const key of ['a', 'Tab', 'b']) await page.keyboard.press(key)
  expect((await nth(0)).table!.rows).toEqual([
    ['', 'a'],
    ['b', ''],
  ])
  await page.keyboard.press('Escape')
})

test('a table can run the other way than its presentation', async () => {
  await command(page, 'insertTable', 2, 2)
  await page.locator('.editing-stage td :focus').waitFor()
  await page.getByRole('tab', { name: 'الصفحة الرئيسية' }).click()
  await press('من اليسار إلى اليمين')
  await until(async () => (await nth(0)).dir === 'ltr')
  const [first, second] = await page.locator('.editing-stage td').all()
  expect((await first.boundingBox())!.x).toBeLessThan((await second.boundingBox())!.x)
})

test('Tab stays in an open box, also where no list can take it', async () => {
  await command(page, 'insertText')
  await page.locator('.ProseMirror:focus').waitFor()
  // The first Tab becomes a tab character and Shift+Tab changes nothing. After `bullets`, the
  // first item has none above it to go under, so that Tab adds nothing either, but the focus must
  // stay for the c.
  for (const key of ['a', 'Tab', 'Shift+Tab', 'b']) await page.keyboard.press(key)
  await command(page, 'bullets')
  for (const key of ['Tab', 'c']) await page.keyboard.press(key)
  expect(plainText((await nth(0)).text)).toBe('a\tbc')
})

test('the focused cell counts only for its own table', async () => {
  const fill = (rows: string[][]) =>
    page.evaluate(rows => __slidmere!.setEl(__slidmere!.selected()[0], { table: { rows } }), rows)
  for (const name of 'ab') {
    await command(page, 'insertTable', 3, 1)
    await page.locator('.editing-stage td :focus').waitFor()
    await page.keyboard.press('Escape')
    await fill([1, 2, 3].map(row => [name + row]))
  }
  // The cell that was focused last is the first one of table b, so b loses its first row. After a
  // is selected, that cell must not count any more, and a loses its last row instead of its first.
  await press('حذف الصف')
  await page.evaluate(id => __slidmere!.select([id]), (await nth(0)).id)
  await press('حذف الصف')
  expect((await elements()).map(({ table }) => table!.rows.join())).toEqual(['a1,a2', 'b2,b3'])
})

test('an online video shows the picture of the service that is set, and a click on it leaves the show its keys', async () => {
  await press('فيديو')
  await press('فيديو عبر الإنترنت...')
  // The spaces around the address are there on purpose: the stored `online` has to come without
  // them.
  await page.getByRole('dialog').getByRole('textbox').fill(' https://youtu.be/abcDEF_123- ')
  await confirm()
  expect(await nth(0)).toMatchObject({ online: 'https://youtu.be/abcDEF_123-', x: 240, y: 135 })
  await until(() => asked.includes('/vi/abcDEF_123-/hqdefault.jpg'))

  // Puts a small page in place of the player, so no real one is loaded. Its button removes itself,
  // which proves that the click has arrived inside the frame.
  await page.route('**/embed/*', route =>
    route.fulfill({ contentType: 'text/html', body: '<button onclick="this.remove()">play</button>' }),
  )
  await command(page, 'readingView')
  const play = page.frameLocator('iframe.slide-video').getByRole('button')
  await page.locator('.press-shield').waitFor({ state: 'detached' }) // nobody presses OK and a film in half a second
  await play.click()
  await play.waitFor({ state: 'detached' })
  // Keys pressed in a focused frame do not reach the page around it. The focus therefore has to
  // return to the show by itself, or the Escape below would not end it.
  await page.locator('.slide-show:focus').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('.slide-show').waitFor({ state: 'detached' })
})

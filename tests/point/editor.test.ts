// The slide editor in the real program: keys, drags, other devices, and leaving.
import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { Deck, type DeckData, plainText, textOf } from '../../src/renderer/src/point/model'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { device, sessionOf } from '../wordDocuments'
import { addDeck, command, deckOf, leaveDeck, onStage, openDeck } from './decks'

/**
 * Planted afresh before each test. The star's centre is at 640, 360, where the tests take hold of
 * it. Slides two and three are empty, so whatever is pasted there can be counted from zero. The
 * body's second line has a size of its own, and the table's second row lacks a cell, which two of
 * the checks below rely on.
 */
const DECK: DeckData = {
  theme: 'plain',
  slides: [
    {
      id: 'one',
      layout: 'titleContent',
      els: [
        { id: 'title', kind: 'text', ph: 'title', x: 80, y: 40, w: 1120, h: 110, size: 40 },
        {
          id: 'body',
          kind: 'text',
          x: 80,
          y: 170,
          w: 400,
          h: 300,
          valign: 'middle',
          text: textOf(['أول', { text: 'ثان', size: 9 }], true),
        },
        { id: 'star', kind: 'shape', shape: 'star', x: 590, y: 310, w: 100, h: 100 },
        { id: 'table', kind: 'table', x: 800, y: 500, w: 400, h: 130, table: { rows: [['أ', 'ب'], ['ج']] } },
      ],
    },
    ...['two', 'three'].map(id => ({ id, layout: 'blank', els: [] })),
  ],
}

let program: Program
let page: Page
let docId: string
/**
 * Gives the deck of each test its own title, so that the row of an earlier one cannot be opened in
 * its place.
 */
let opened = 0

/**
 * Sends keys through the X display rather than through Playwright, so they pass the keyboard
 * layout as a person's would. Arguments are split at single spaces, so none may contain one.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })
/**
 * Asks again until the answer fits, for up to a minute: keys and pastes take effect some time
 * after the call that sent them returns.
 */
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })
/**
 * Looks on the first slide only; elements of the others have to be read from deckOf.
 */
const element = async (id: string) => (await deckOf(page)).slides[0].els.find(el => el.id === id)!
const words = async (id: string) => plainText((await element(id)).text)

async function drag(from: [number, number], to: [number, number]): Promise<void> {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 4 })
  await page.mouse.up()
}

/**
 * Gives the centre of a handle in window pixels, ready for drag. The width check holds at whatever
 * zoom is set, so handles must stay 12 pixels wide while the slide grows or shrinks.
 */
async function grip(name: string): Promise<[number, number]> {
  const { x, y, width, height } = (await page.locator(`[data-grip="${name}"]`).boundingBox())!
  expect(Math.round(width)).toBe(12)
  return [x + width / 2, y + height / 2]
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
})
afterAll(() => program?.stop())

beforeEach(async () => {
  opened++
  docId = await addDeck(page, `عرض ${opened}`, DECK)
  await openDeck(page, `عرض ${opened}`)
})

// The next test opens its deck from the list of recent ones, so an open deck has to be left first.
// Without the check, a test that failed outside the editor would wait here in vain.
afterEach(async () => {
  if (await page.locator('.point').count()) await leaveDeck(page)
})

test('real keys under an Arabic layout write, format, copy and undo', async () => {
  await outside('setxkbmap', 'ara')
  await page.mouse.click(...(await onStage(page, 640, 90)))
  // Three keys make four letters, since the B key of the Arabic layout writes lam and alef at
  // once.
  await outside('xdotool', 'key 39 56 46') // the keys of S, B and L
  await poll(() => words('title')).toBe('سلام')
  // With this layout the keys yield Arabic letters, so the shortcuts work only if they are matched
  // by the place of the key.
  await outside('xdotool', 'key ctrl+38 ctrl+56') // A and B
  await poll(() => command(page, 'isActive', 'bold')).toBe(true)
  await outside('xdotool', 'key Escape ctrl+40 shift+Right ctrl+58') // D and M
  await poll(async () => (await deckOf(page)).slides.length).toBe(4)
  // The copy lies 20 below the title's y of 40. Its x has gone from 80 to 110 by the shift of the
  // copy and the Shift+Right after it together.
  expect((await deckOf(page)).slides[0].els.at(-1)).toMatchObject({ ph: 'title', x: 110, y: 60 })
  // Three steps back take away the new slide, the nudge and the copy, in that order. The typed
  // word is older than these and must stay.
  await outside('xdotool', 'key ctrl+52 ctrl+52 ctrl+52') // Z
  await poll(async () => (await deckOf(page)).slides.map(({ els }) => els.length)).toEqual([4, 0, 0])
  expect(await words('title')).toBe('سلام')
})

test('text stays where it is when typing begins, and a table grows by Tab', async () => {
  const places = () =>
    page.locator('.editing-stage [data-el="body"] p').evaluateAll(lines =>
      lines.map(line => {
        // A range measures the words themselves; the box of the paragraph could stay put while the
        // text inside it moved.
        const range = new Range()
        range.selectNodeContents(line)
        const mark = getComputedStyle(line, '::before').fontSize
        return { ...range.getBoundingClientRect().toJSON(), mark }
      }),
    )
  // A font that arrived between the two measurements would move the words by itself.
  await page.evaluate(() => document.fonts.ready)
  const before = await places()
  expect(before.map(({ mark }) => mark)).toEqual(['24px', '12px']) // of its own line
  await page.mouse.dblclick(...(await onStage(page, 200, 200)))
  await page.locator('.ProseMirror').waitFor()
  expect(await places()).toEqual(before)

  await page.mouse.dblclick(...(await onStage(page, 1000, 520)))
  // Shift+Tab makes sure of the first cell. Three Tabs then lead through ب and ج to the cell the
  // second row lacks, Enter breaks the line within it, and a further Tab adds a row. After Escape
  // the arrow moves the whole table, so y goes from 500 to 499.
  for (const key of [
    'Shift+Tab',
    '1',
    'Tab',
    'Tab',
    'Tab',
    '2',
    'Enter',
    '3',
    'Tab',
    '4',
    'Escape',
    'ArrowUp',
  ]) {
    await page.keyboard.press(key)
  }
  expect(await element('table')).toMatchObject({
    y: 499,
    h: 201, // a row of two lines takes no room from the others
    table: {
      rows: [
        ['أ1', 'ب'],
        ['ج', '2\n3'],
        ['4', ''],
      ],
    },
  })
})

test('a double click takes the word under the pointer, and beside the words only puts the caret there', async () => {
  const lineOf = (id: string, at: number) =>
    page.locator(`.editing-stage [data-el="${id}"]`).locator('p, td').nth(at)
  const middleOf = (box: { x: number; y: number; width: number; height: number } | null) =>
    [box!.x + box!.width / 2, box!.y + box!.height / 2] as const
  const wordOf = (id: string, at: number) =>
    lineOf(id, at).evaluate(line => {
      const range = new Range()
      range.selectNodeContents(line)
      return range.getBoundingClientRect().toJSON()
    })
  for (const [id, at] of [
    ['body', 0],
    ['table', 1],
  ] as const) {
    // The middle of the line's box is beside its short word, so "!" must be added to the word. The
    // second double click is on the word itself and replaces it, but not the "!", which gives
    // آخر!. Had the first one selected the word, "!" would have taken its place.
    for (const [place, typed] of [
      [middleOf(await lineOf(id, at).boundingBox()), '!'],
      [null, 'آخر'],
    ] as const) {
      // The word is measured only when its turn comes, because the "!" typed before has changed
      // its extent.
      await page.mouse.dblclick(...(place ?? middleOf(await wordOf(id, at))))
      await page.keyboard.insertText(typed)
      await page.keyboard.press('Escape')
    }
  }
  await poll(async () => (await words('body')).split('\n')[0]).toBe('آخر!')
  expect((await element('table')).table?.rows[0][1]).toBe('آخر!')
})

test('keys pressed right after a text is opened find its caret, and a stage that moves under a press drags nothing', async () => {
  const cdp = await page.context().newCDPSession(page)
  // A slowed page takes longer to open a text, which gives the keys sent straight afterwards a
  // chance to come too early.
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  const { keyboard, mouse } = page
  const text = async (id: string) =>
    id === 'table' ? (await element(id)).table!.rows[0][0] : await words(id)
  for (const [id, long, x, y, openings] of [
    ['title', 'one line of a title', 640, 95, [...Array(7).fill('pointer'), 'F2']],
    ['table', 'long', 1100, 525, ['pointer', 'F2']],
  ] as const) {
    await mouse.dblclick(...(await onStage(page, x, y)))
    await keyboard.insertText(long)
    await poll(() => text(id)).toContain(long)
    const whole = await text(id)
    let typed = ''
    for (const opening of openings) {
      await keyboard.press('Escape')
      if (opening === 'pointer') await mouse.dblclick(...(await onStage(page, x, y)))
      else await keyboard.press(opening)
      // Nothing is awaited between opening and typing; a wait here would hide the very loss of
      // keys that is tested.
      for (const key of ['End', '1', '2']) await keyboard.press(key)
      typed += '12'
      // Waits for the length alone, so that letters in the wrong place fail at once in the next
      // line and show the text, not a timeout.
      await poll(async () => (await text(id)).length).toBe(whole.length + typed.length)
      expect(await text(id)).toBe(whole + typed)
    }
    await keyboard.press('Escape')
  }
  // The throttling ends with its session; the tests that follow use the same page.
  await cdp.detach()

  const { x, y } = await element('star')
  await mouse.move(...(await onStage(page, 640, 360)))
  await mouse.down()
  await page.locator('.editing-stage').evaluate(stage => {
    stage.style.translate = '99px 61px'
  })
  const [left, top] = await onStage(page, 640, 360)
  // The stage has moved by 99 and 61, so this point is one pixel right of where the button went
  // down. Measured against the moved stage it would look like a long drag to the upper left, and
  // the star would jump.
  await mouse.move(left - 98, top - 61)
  await mouse.up()
  await page.locator('.editing-stage').evaluate(stage => {
    stage.style.translate = ''
  })
  expect(await element('star')).toMatchObject({ x, y })
})

test('a pasted table lands in the placeholder that was clicked, its cells apart', async () => {
  const html = '<table><tr><td>12</td><td>34</td></tr></table>'
  await page.evaluate(
    html => navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': '12\t34' })]),
    html,
  )
  await page.mouse.click(...(await onStage(page, 640, 90)))
  await page.keyboard.press('Control+v')
  // The tab keeps the cells apart; without it the title would read 1234.
  await poll(() => words('title')).toBe('12\t34')
})

test('a long table that is pasted leaves the title free', async () => {
  await page.evaluate(() => {
    const html = `<table>${'<tr><td>Muscat</td><td>34</td></tr>'.repeat(10)}</table>`
    return navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': 'Muscat\t34' })])
  })
  // The focus is on the slide and no text is open, so the paste adds a fifth element and does not
  // write into the title.
  await page.locator('.slide-canvas').focus()
  await page.keyboard.press('Control+v')
  await poll(async () => (await deckOf(page)).slides[0].els.length).toBe(5)
  const { y, h } = (await deckOf(page)).slides[0].els.at(-1)!
  // The title reaches from 40 to 150, so the table has to begin below that, and all ten rows must
  // end above 670 on a stage 720 high.
  expect([y > 150, y + h < 670]).toEqual([true, true])
})

test('a list that is pasted on a slide keeps its levels', async () => {
  await page.evaluate(() => {
    const html = '<ul><li>Up<ul><li>Under</li></ul></li></ul>'
    return navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': 'Up\nUnder' })])
  })
  await page.evaluate(() => __slidmere!.goTo(1))
  await page.locator('.slide-canvas').focus()
  await page.keyboard.press('Control+v')
  const line = (text: string) => ({ type: 'paragraph', content: [{ text }] })
  const list = (...content: object[]) => ({ type: 'bulletList', content: [{ type: 'listItem', content }] })
  // The inner list must sit inside the item of the outer one; flattened to two items side by side,
  // it would not match.
  await poll(async () => (await deckOf(page)).slides[1].els[0]?.text).toMatchObject({
    content: [list(line('Up'), list(line('Under')))],
  })
})

test('a slide is copied in the list while one of its texts is open', async () => {
  const count = async () => (await deckOf(page)).slides.length
  const before = await count()
  const current = page.getByRole('option').locator('visible=true').first()
  await page.mouse.dblclick(...(await onStage(page, 640, 90)))
  await page.locator('.editing-stage [contenteditable=true]').waitFor()
  // The click must take the keyboard away from the open text, or copy and paste would act on its
  // letters and the count would stay the same.
  await current.click()
  await page.keyboard.press('Control+c')
  await page.keyboard.press('Control+v')
  await poll(count).toBe(before + 1)
  await page.keyboard.press('Control+z')
  await poll(count).toBe(before)
  await current.click()
})

test('objects, slides and cells travel between windows', async () => {
  // Awaited only after the command, but set up before it, as a window that opened sooner would be
  // missed.
  const opening = page.context().waitForEvent('page')
  await command(page, 'newWindow')
  const other = await opening
  await other.locator('.editing-stage').waitFor()
  const paste = async (slide: number) => {
    await other.bringToFront()
    await other.evaluate(slide => __slidmere!.goTo(slide), slide)
    await other.locator('.slide-canvas').focus()
    await other.keyboard.press('Control+v')
  }
  const slides = async () => (await deckOf(other)).slides

  await page.bringToFront()
  await page.mouse.click(...(await onStage(page, 640, 360)))
  await page.keyboard.press('Control+c')
  await paste(1)
  await poll(async () => (await slides())[1].els).toMatchObject([{ kind: 'shape', shape: 'star', x: 610 }])

  // The star was pasted in the other window and has to arrive here before this slide is copied, or
  // an empty slide would travel.
  await poll(async () => (await deckOf(page)).slides[1].els.length).toBe(1)
  await page.bringToFront()
  await page.getByRole('option').locator('visible=true').nth(1).click()
  await page.keyboard.press('Control+c')
  await paste(2)
  await poll(async () => (await slides()).map(({ els }) => els.length)).toEqual([4, 1, 0, 1])

  await other.evaluate(() => {
    // The plain text says 34 where the table has the long number, so the result shows which of the
    // two was pasted.
    const html = '<table><tr><td>12</td><td>345678901234567890</td></tr></table>'
    return navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': '12\t34' })])
  })
  await paste(2)
  const table = async () => (await slides())[2].els[0]?.table
  await poll(async () => (await table())?.rows).toEqual([['12', '345678901234567890']])
  const [narrow, wide] = (await table())!.widths!
  expect(wide).toBeGreaterThan(2 * narrow) // no number is broken
  await other.close()
  await page.bringToFront()
})

test('handles hit at 25 and 400 %, a move snaps, and each drag is one step', async () => {
  await page.mouse.click(...(await onStage(page, 640, 360)))
  // The same 40 pixels are 10 units at 400 % and 160 at 25 %, so the width goes from 100 to 110
  // and then to 270, while the left edge stays at 590.
  for (const [zoom, w] of [
    [4, 110],
    [0.25, 270],
  ]) {
    await command(page, 'setZoom', zoom)
    const [x, y] = await grip('e')
    await drag([x, y], [x + 40, y])
    expect(await element('star')).toMatchObject({ x: 590, w })
  }
  await command(page, 'setZoom', null)
  // The star is 270 wide by now, so its centre is at 725. The drag would bring it to 644, but it
  // snaps to 640, which makes x 505 and not 509. Downwards it moves the full 240, from 310 to 550.
  await drag(await onStage(page, 725, 360), await onStage(page, 644, 600))
  expect(await element('star')).toMatchObject({ x: 505, y: 550 })
  // The centre is now at 640, 600, and the pointer ends level with it on the right, which is a
  // quarter turn.
  await drag(await grip('rotate'), await onStage(page, 1200, 600))
  expect((await element('star')).rot).toBe(90)
  // Two resizes, one move and one turn make four steps; a drag that stored its stages on the way
  // would need more.
  for (let i = 0; i < 4; i++) await page.keyboard.press('Control+z')
  expect(await element('star')).toEqual({ ...DECK.slides[0].els[2], z: 2 })

  const thumbnails = page.getByRole('option').locator('visible=true')
  await thumbnails.first().dragTo(thumbnails.last())
  expect((await deckOf(page)).slides.map(({ id }) => id)).toEqual(['two', 'three', 'one'])
})

test('a drag moves all that are selected, and a click takes one of them alone', async () => {
  const star = () => onStage(page, 640, 360)
  await page.mouse.click(...(await star()))
  await page.keyboard.press('Control+a')
  await drag(await star(), await onStage(page, 640, 400))
  await poll(() => element('title')).toMatchObject({ x: 80, y: 80 })
  await page.keyboard.press('Control+z')
  // All are still selected after the undo, so this click has to narrow the selection to the title
  // before the word is typed.
  await page.mouse.click(...(await onStage(page, 640, 90)))
  await page.keyboard.type('word')
  await poll(() => words('title')).toBe('word')
})

test("an open box takes over another device's change, and edits reach it after a simulated one", async () => {
  const other = device(await sessionOf(page), docId)
  await other.synced
  const deck = new Deck(other.ydoc)
  await page.mouse.dblclick(...(await onStage(page, 200, 200)))
  deck.updateEl('one', 'body', { text: textOf(['قبل أول', 'ثان'], true) })
  await page.getByRole('img', { name: 'تغيير جديد' }).waitFor()
  await page.evaluate(() => __slidmere!.remoteSlide(1, { notes: 'من بعيد' }))
  await page.keyboard.type('!')
  // Read from the other device, so the "!" has made the whole way. It stands after the last line,
  // beside the text that came in, so the open box has kept both its caret and the change.
  await poll(() => plainText(deck.element('one', 'body')?.text)).toBe('قبل أول\nثان!')
  // The notes set from within the page reach the other device too, and count as unread along with
  // its own change.
  expect([deck.slide('two')?.notes, await command(page, 'unread')]).toEqual(['من بعيد', 2])
  other.close()
})

test('a saved copy opens as the same deck, and leaving at once keeps the last letters and the title', async () => {
  const path = join(program.folder, 'نسخة.veltslide')
  const saved = await deckOf(page)
  // The answer has to be ready before the keys ask for a file name.
  program.answer({ kind: 'save', answer: path })
  await page.keyboard.press('Control+s')
  // The message tells that the file is written; copied sooner, it might be absent or incomplete.
  await page.getByRole('status').filter({ hasText: 'تم حفظ' }).waitFor()
  const moved = join(program.folder, 'منقول.veltslide') // the file itself leads back to its deck
  copyFileSync(path, moved)
  program.answer({ kind: 'open', answer: moved })
  await command(page, 'open')
  await until(async () => (await page.title()) === 'منقول - Slidmere', 'the opened file')
  await page.locator('.editing-stage').waitFor()
  expect(await deckOf(page)).toEqual(saved)

  await page.getByRole('switch').click() // nothing but this computer's copy keeps it
  await page.getByPlaceholder('انقر لإضافة ملاحظات').fill('آخر الحروف')
  await page.locator('#doc-title-input').fill('اسم جديد')
  // Leaves without waiting for notes or title to be stored, so leaving itself must see to it.
  await leaveDeck(page)
  await openDeck(page, 'منقول.veltslide') // its row leads to the document, not to the file once more
  await poll(() => page.title()).toBe('اسم جديد - Slidmere')
  expect((await deckOf(page)).slides[0].notes).toBe('آخر الحروف')
})

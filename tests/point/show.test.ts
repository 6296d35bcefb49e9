// Giving a talk in the real program, on two screens: keys, ink, the audience's window, and recording.
import { readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Deck, type DeckData, type SlideData, textOf } from '../../src/renderer/src/point/model'
import { run } from '../outside'
import { type Program, startProgram, until } from '../program'
import { plugInAgain, plugOut } from '../twoScreens'
import { device, sessionOf } from '../wordDocuments'
import { addDeck, command, deckOf, openDeck } from './decks'

/**
 * The title repeats the id, so shown() tells by name which slide is on the screen, and the notes
 * do the same for the presenter view.
 */
const slide = (id: string, ...more: SlideData['els']): SlideData => ({
  id,
  layout: 'blank',
  notes: `notes of ${id}`,
  els: [{ id: 'title', kind: 'text', x: 80, y: 40, w: 600, h: 110, text: textOf([id]) }, ...more],
})

const linkTo = (id: string) => ({
  type: 'paragraph',
  content: [{ type: 'text', text: `to ${id}`, marks: [{ type: 'link', attrs: { href: `#slide-${id}` } }] }],
})
/**
 * Each of the two lines has its own click: points [0, 0] covers the first paragraph and [1, 1] the
 * second. Being hidden, the slide is passed over when a show runs from the start, and is reached
 * by going to it directly.
 */
const LINKS: SlideData = {
  ...slide('links', {
    ...{ id: 'list', kind: 'text', x: 80, y: 200, w: 600, h: 110 },
    text: { type: 'doc', content: [linkTo('two'), linkTo('one')] },
  }),
  hidden: true,
  anims: [0, 1].map(at => ({
    ...{ id: `line ${at}`, el: 'list', effect: 'appear', type: 'entr', start: 'click', delay: 0, dur: 0.01 },
    points: [at, at],
  })),
}

/**
 * The tests count on this order, with indexes from 0: goTo(1) is "one", slides[3] is "three" and
 * goTo(4) is LINKS. A show from the start opens with "one", as the slide before it is hidden.
 */
const DECK: DeckData = {
  theme: 'plain',
  slides: [
    { ...slide('hidden'), hidden: true },
    slide('one'),
    slide('two', { id: 'camera', kind: 'camera', x: 800, y: 400, w: 384, h: 216, action: { kind: 'first' } }),
    slide('three'),
    LINKS,
  ],
}

/** By their places: under an Arabic layout no key writes these. */
const KEYS = { 4: '13', B: '56', G: '42', 'Ctrl+E': '37+26', 'Ctrl+P': '37+33', 'Ctrl+Z': '37+52' }

let program: Program
let page: Page
let docId: string

/**
 * Sends real input to the program's own display. The arguments are split at spaces, so no single
 * argument may contain one.
 */
const outside = (name: 'xdotool' | 'setxkbmap', args: string) =>
  run(name, args.split(' '), { env: { ...process.env, DISPLAY: program.display } })
const key = (keys: string) => outside('xdotool', `key ${keys}`)
const poll = <T>(look: () => T | Promise<T>) => expect.poll(look, { timeout: 60_000 })
const button = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Gives the title of the slide on view or the text of the closing screen, and undefined while no
 * show is running.
 */
const shown = (where = page) =>
  where.evaluate(() => document.querySelector('.show-end, .show-stage [data-el="title"]')?.textContent)
const count = (selector: string) => page.locator(selector).count()
/**
 * Tells whether the show fills the main screen, which is 900 pixels high. In the editor the
 * window's content is lower than that.
 */
const height = () => page.evaluate(() => innerHeight)
const over = () => poll(() => count('.slide-show')).toBe(0)

/**
 * Signal 0 delivers nothing and only checks that the process exists. A missing pid file and a
 * process that has ended both throw, and both count as not running.
 */
function recogniserRuns(): boolean {
  try {
    return process.kill(Number(readFileSync(join(program.folder, 'recogniser.pid'), 'utf8')), 0)
  } catch {
    return false
  }
}

beforeAll(async () => {
  const env = { QUORVEL_SPEECH: resolve('tests/point/recogniser.sh') }
  program = await startProgram({ args: ['--app=point'], size: '1440x900', projector: '1024x768', env })
  page = await program.window('point')
  await outside('setxkbmap', 'ara')
  docId = await addDeck(page, 'محاضرة', DECK)
  await program.reload(page)
  await openDeck(page, 'محاضرة')
  await command(page, 'setPresenterView', false)
})

afterAll(() => program?.stop())

test('real keys under an Arabic layout drive a show, and its ink is kept where it was drawn', async () => {
  const before = await height()
  // With the title selected, the Delete key pressed during the show would remove it if keys still
  // reached the editor. The count of elements after the undo further down would then be wrong.
  await page.evaluate(() => __slidmere!.select(['title']))
  await key('F5')
  await poll(shown).toBe('one')
  await poll(height).toBe(900)
  // The digit and Return jump to the fourth slide, counting the hidden one, which is "three". B
  // then covers the screen.
  await key(`Delete ${KEYS[4]} Return ${KEYS.B}`)
  await poll(() => count('.show-cover')).toBe(1)
  // Left must merely lift the cover: the slide is still "three" afterwards, not "two".
  await key(`Left ${KEYS['Ctrl+P']}`)
  await poll(() => count('.show-ink[data-tool="pen"]')).toBe(1)
  expect([await shown(), await count('.show-cover')]).toEqual(['three', 0])

  // The slide is 1440 × 810, 45 px under the top of the screen.
  for (const y of [270, 495, 720])
    await outside('xdotool', `mousemove 225 ${y} mousedown 1 mousemove 450 ${y} mouseup 1`)
  await poll(() => count('.show-ink path')).toBe(3)
  await key(KEYS['Ctrl+E'])
  await poll(() => count('.show-ink[data-tool="eraser"]')).toBe(1)
  // No point of this sweep is near a point of the stroke that it crosses.
  await outside('xdotool', 'mousemove 340 650 mousedown 1 mousemove 340 790 mouseup 1')
  await poll(() => count('.show-ink path')).toBe(2)
  // The first Escape closes the grid and the second puts the eraser away. Only the next one, sent
  // separately, leaves the show and brings up the question about the ink.
  await key(`${KEYS.G} Escape Escape`)
  await poll(() => count('.show-ink[data-tool="arrow"]')).toBe(1)
  expect(await count('.show-grid')).toBe(0)
  await key('Escape')
  await button('احتفاظ').click()
  await poll(height).toBe(before)
  // One slide unit is 1.125 pixels here. The first stroke starts at 225 / 1.125 = 200 and (270 -
  // 45) / 1.125 = 200, and its box begins 4 units earlier, at 196. Its width is 200 plus 4 on both
  // sides, 208. The stroke at 720 was erased.
  await poll(async () => (await deckOf(page)).slides[3].els.slice(1)).toMatchObject([
    { kind: 'ink', x: 196, y: 196, w: 208, line: '#e81123' },
    { kind: 'ink', x: 196, y: 396 },
  ])
  // Both kept strokes go with a single undo, which leaves "three" with its title alone.
  await key(KEYS['Ctrl+Z'])
  await poll(async () => (await deckOf(page)).slides.map(({ els }) => els.length)).toEqual([1, 1, 2, 1, 2])

  await key('F5')
  await poll(height).toBe(900)
  await key('Right')
  await poll(shown).toBe('two')
  // Tab moves the focus to the camera, and Return then runs its action, a jump to the first slide,
  // instead of turning to the next. On "one" the same key turns the slide again.
  await key('Tab Return')
  await poll(shown).toBe('one')
  await key('Return')
  await poll(shown).toBe('two')
  await key('F11')
  await over()
})

test('a recording is kept with its timings or without, plays by itself, and reaches another device', async () => {
  // Wraps the browser's recording functions so that the test can see two things: how many
  // recorders have delivered data that is not empty, and how many camera or microphone streams are
  // still active. The Set counts a recorder once however many chunks it delivers.
  await page.evaluate(() => {
    const { mediaDevices } = navigator
    const ask = mediaDevices.getUserMedia.bind(mediaDevices)
    const [streams, heard] = [[] as MediaStream[], [] as MediaRecorder[]]
    const { start } = MediaRecorder.prototype
    MediaRecorder.prototype.start = function (...args) {
      this.addEventListener('dataavailable', ({ data }) => data.size && heard.push(this))
      start.apply(this, args)
    }
    mediaDevices.getUserMedia = async wish => {
      streams.push(await ask(wish))
      return streams.at(-1)!
    }
    Object.assign(globalThis, {
      recorders: () => new Set(heard).size,
      devicesOn: () => streams.filter(({ active }) => active).length,
    })
  })
  // The count runs on across both recordings: the first accounts for 1, so the second waits for 2,
  // 3 and 4. Turning the slide before its recorder has delivered data could leave an empty take.
  const recorded = (takes: number) => poll(() => page.evaluate('recorders()')).toBeGreaterThanOrEqual(takes)

  await command(page, 'record', 'start')
  await recorded(1)
  await key('Escape')
  await button('لا').click()
  await poll(async () => JSON.stringify(await deckOf(page))).toMatch('narration')
  expect(JSON.stringify(await deckOf(page))).not.toMatch('"after"')

  await command(page, 'record', 'start')
  for (const takes of [2, 3, 4]) {
    await recorded(takes)
    await key('Right')
  }
  await key('Right')
  await button('نعم').click()
  await poll(() => page.evaluate('devicesOn()')).toBe(0)

  const other = device(await sessionOf(page), docId, '')
  const there = new Deck(other.ydoc)
  // until hands back the first truthy result, so the slides are read once the narration of
  // "three", the last to be recorded, has arrived. The leading comma skips the hidden slide.
  const [, one, two, three] = await until(
    () => there.slide('three')?.narration && there.all(),
    'the recordings',
  )
  other.close()
  // Decodes the part of a data URL after its comma into a file and asks ffprobe for the kinds of
  // stream in it, sorted so that their order in the container does not matter.
  const streamsOf = async (src = '') => {
    const path = join(program.folder, 'take')
    writeFileSync(path, Buffer.from(src.split(',')[1], 'base64'))
    const { stdout } = await run('ffprobe', ['-show_entries', 'stream=codec_type', '-of', 'csv=p=0', path])
    return stdout.match(/audio|video/g)?.sort()
  }
  expect(await streamsOf(one.narration?.src)).toEqual(['audio'])
  expect(await streamsOf(two.els[1].src)).toEqual(['audio', 'video'])
  // The slide stays for exactly as long as its narration lasts, which lets the show run to its end
  // below without a key being pressed.
  expect(three.transition?.after).toBe(three.narration?.dur)

  await page.evaluate(() => {
    const played: string[] = []
    const { play } = HTMLMediaElement.prototype
    HTMLMediaElement.prototype.play = function () {
      played.push(this.localName)
      return play.call(this)
    }
    // The play event does not bubble, so it is caught in the capture phase. A video fed by a live
    // stream has an empty src and is not counted.
    addEventListener('play', ({ target }) => (target as HTMLVideoElement).src && played.push('video'), true)
    Object.assign(globalThis, { played })
  })
  await command(page, 'showFromStart')
  await poll(shown).toMatch('انتهى')
  expect(await page.evaluate('played')).toEqual(['audio', 'video', 'audio'])
  await key('Escape')
  await over()
  await command(page, 'clearRecording', true)
  expect(JSON.stringify(await deckOf(page))).not.toMatch(/narration|transition|data:/)
})

test('the audience has its own screen, and never outlives the show or its page', async () => {
  const present = async () => {
    // Listening for the new page has to begin together with the command, or the window could open
    // unnoticed.
    const [audience] = await Promise.all([
      page.context().waitForEvent('page'),
      command(page, 'showFromStart'),
    ])
    // The projector lies to the right of the main screen, which is 1440 pixels wide, so its left
    // edge is at 1440.
    await poll(() => audience.evaluate(() => [screenX, innerWidth, innerHeight])).toEqual([1440, 1024, 768])
    await audience.getByText('أهلًا بكم en-US').waitFor()
    return audience
  }
  await command(page, 'setPresenterView', true)
  await command(page, 'setSubtitles', true)
  const audience = await present()
  await audience.keyboard.press('ArrowRight')
  await page.getByText('notes of two').waitFor()
  await page.keyboard.press('Control+p')
  await page.locator('.presenter .show-floor').click() // draws a dot and turns nothing
  for (const where of [page, audience])
    await poll(() => where.locator('.show-stage .show-ink path').count()).toBe(1)
  // The speaker sees a stroke while the audience's mouse is still down, hence 2 paths before the
  // button is released. Given up, it leaves the earlier dot alone; the second round shows that the
  // pen is still in use and keeps its stroke.
  for (const isGivenUp of [true, false]) {
    await audience.mouse.move(300, 300)
    await audience.mouse.down()
    await audience.mouse.move(500, 400, { steps: 3 })
    await poll(() => page.locator('.show-stage .show-ink path').count()).toBe(2)
    if (isGivenUp) await audience.keyboard.press('Escape') // the stroke alone, neither the pen nor the show
    await audience.mouse.up()
    await poll(() => page.locator('.show-stage .show-ink path').count()).toBe(isGivenUp ? 1 : 2)
  }
  await page.keyboard.press('ArrowRight')
  await poll(() => shown(audience)).toBe('three')
  await audience.close()
  await over()
  await poll(recogniserRuns).toBe(false)

  const next = await present()
  expect(recogniserRuns()).toBe(true)
  // Without the projector the audience's window must move to the main screen, at 0, and return
  // when the projector is back.
  await plugOut(program.display)
  await poll(() => next.evaluate(() => screenX)).toBe(0)
  await plugInAgain(program.display)
  await poll(() => next.evaluate(() => [screenX, innerWidth, innerHeight])).toEqual([1440, 1024, 768])
  await program.reload(page)
  await poll(() => [program.pages().length, recogniserRuns()]).toEqual([1, false])
})

test('a film leaves the show its screen and its keys, and the speaker starts it for the audience', async () => {
  await page.locator('.editing-stage').waitFor() // the reload has opened the deck again
  const path = join(program.folder, 'film.webm')
  // A minute of plain colour is long enough that the film does not end by itself while the checks
  // run.
  await run('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=320x180:r=5', '-t', '60', path])
  // The bytes are passed as base64 because evaluate serialises its arguments on the way to the
  // page.
  await page.evaluate(async film => {
    __slidmere!.goTo(1)
    await __slidmere!.insertMediaBytes(film, 'video/webm', 'video')
  }, readFileSync(path).toString('base64'))
  await command(page, 'setSubtitles', false)
  await command(page, 'setPresenterView', false)
  await command(page, 'showFromCurrent')
  await poll(height).toBe(900)

  const film = page.locator('.show-stage video')
  const fills = () => page.evaluate(() => !!document.fullscreenElement)
  const plays = (where: Page) => where.locator('.show-stage video').evaluate((film: any) => !film.paused)
  await film.evaluate(film => film.requestFullscreen())
  await poll(fills).toBe(true)
  // The film's full screen must absorb this Escape: the show goes on and still fills the screen.
  await key('Escape')
  await poll(fills).toBe(false)
  await poll(height).toBe(900)
  const { width, height: high } = (await film.boundingBox())!
  await page.mouse.move(720, 20)
  await film.click({ position: { x: 0.04 * width, y: high - 52 } }) // the browser's own button
  await poll(() => plays(page)).toBe(true)
  // Next and Prior are the X names of Page Down and Page Up. They must turn the slides even though
  // the click has just been on the film's own controls.
  await key('Next')
  await poll(shown).toBe('two')
  await key('Prior')
  await poll(shown).toBe('one')
  await film.focus()
  await film.evaluate(film => film.requestFullscreen())
  await poll(fills).toBe(true)
  // One key press has to do both: take the film out of full screen and turn the slide.
  await key('Next')
  await poll(shown).toBe('two')
  await poll(fills).toBe(false)
  await poll(height).toBe(900)
  await key('Escape')
  await over()
  expect(await page.locator('.editing-stage [data-el="title"]').textContent()).toBe('two') // what was seen last

  await page.evaluate(() => __slidmere!.goTo(1))
  await command(page, 'setPresenterView', true)
  const opened = page.context().waitForEvent('page')
  await command(page, 'showFromCurrent')
  const audience = await opened
  await audience.locator('.show-stage video').waitFor()
  // Clicking the film in the presenter view starts it in the audience's window, and a second click
  // stops it. Neither click may turn the slide, which is checked after the loop.
  for (const on of [true, false]) {
    await page.locator('.presenter .slide-video').first().click()
    await poll(() => plays(audience)).toBe(on)
  }
  expect(await shown(audience)).toBe('one')
  const screen = () => audience.evaluate(() => [!!document.fullscreenElement, innerWidth, innerHeight])
  await audience.locator('.show-stage video').evaluate((film: any) => film.requestFullscreen())
  await poll(screen).toEqual([true, 1024, 768])
  await key('Next')
  await poll(screen).toEqual([false, 1024, 768])
  await key('Escape')
  await over()
  await command(page, 'setPresenterView', false)
})

test('without the presenter view a show fills the chosen screen, and follows links of lines that come singly', async () => {
  const place = () => page.evaluate(() => [screenX, innerWidth, innerHeight])
  const before = await place()
  const displays = await page.evaluate(() => globalThis.quorvel!.show.displays())
  await page.evaluate(() => __slidmere!.goTo(4))
  await command(page, 'setMonitor', displays[1].id)
  await command(page, 'showFromCurrent')
  await poll(place).toEqual([1440, 1024, 768])
  // Each press brings in one line of the list. The show then goes to "two" by the link, although
  // that slide comes earlier in the deck.
  await key('Next Next')
  const link = page.locator('.show-stage a:visible', { hasText: 'to two' })
  await link.click()
  await poll(shown).toBe('two')
  await key('Escape')
  await over()
  await poll(place).toEqual(before)
  await command(page, 'setMonitor', null)
})

test('a window that is closed during a rehearsal first asks whether its timings are kept', async () => {
  await page.locator('.editing-stage').waitFor() // the reload has opened the deck again
  await command(page, 'rehearse')
  await poll(height).toBe(900)
  await key('alt+F4')
  await button('نعم').waitFor()
  // The wait starts before the answers are given, as the window may close as soon as the last one
  // is clicked.
  const closed = page.waitForEvent('close')
  await key('Return')
  await page.locator('.modal').getByRole('button', { name: 'حفظ', exact: true }).click() // they changed the deck
  await closed
  await until(() => program.process.exitCode !== null, 'the end of the program')
  await program.run(['--app=point'])
  page = await program.window('point')
  await openDeck(page, 'محاضرة')
  // The earlier test cleared the recorded timings, so a value above zero can only come from this
  // rehearsal, and it has survived the restart.
  await poll(async () => (await deckOf(page)).slides[1].transition?.after).toBeGreaterThan(0)
})

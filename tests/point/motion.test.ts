// Animations, transitions and sounds in the real program: set on the ribbon, played in the show, and made into a video.
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import type { SlideAnimation, SlideData, SlideElement } from '../../src/renderer/src/point/model'
import { type EffectId, newAnim, SOUNDS } from '../../src/renderer/src/point/motion'
import { openSourcePage } from '../drawing/page'
import { runSync } from '../outside'
import { type Program, startProgram, until } from '../program'
import { addDeck, command, deckOf, leaveDeck, onStage, openDeck } from './decks'
import { loudStretches, probe, startExport } from './videos'

let program: Program
let page: Page

/**
 * The defaults put the middle of a box at 200,150, and at 600,150 once x is 500. Those are the
 * points that the tests hand to onStage for a click, so a change of these numbers moves the clicks
 * off their shapes.
 */
const box = (id: string, more?: Partial<SlideElement>): SlideElement => ({
  id,
  kind: 'shape',
  shape: 'rect',
  x: 100,
  y: 100,
  w: 200,
  h: 100,
  ...more,
})
/**
 * What the caller gives is spread last and wins over newAnim, even over the effect: the video test
 * puts the effect 'unknown' in this way.
 */
const anim = (el: string, effect: EffectId, more?: Partial<SlideAnimation>) => ({
  ...newAnim(el, effect),
  ...more,
})
/**
 * A click on a locator that matches several buttons is an error in Playwright, so the last of
 * those with this label is taken.
 */
const press = (label: string) => page.locator(`button[data-ar="${label}"]`).last().click()

/**
 * A slide gets its id from its place, s0 for the first, and starts blank and empty. Its own fields
 * are spread last and win over these.
 */
async function open(title: string, ...slides: Partial<SlideData>[]): Promise<void> {
  const whole = slides.map((slide, i) => ({ id: `s${i}`, layout: 'blank', els: [], ...slide }))
  await addDeck(page, title, { theme: 'plain', slides: whole })
  await openDeck(page, title)
}

/** Stops the player's clock at a time, and tells how an element of its top layer looks then. */
const lookAt = (seconds: number, id: string, layer = '.player-layer:last-child') =>
  page.locator(`${layer} [data-el="${id}"]`).evaluate((node, seconds) => {
    // The set lives on the window, so it lasts from one call to the next. getAnimations leaves out
    // an animation that was moved past its end and holds no value there, and a later call may have
    // to move that same one back.
    const seen: Set<Animation> = Object.assign(window, { seen: (window as any).seen ?? new Set() }).seen
    for (const animation of document.querySelector('.player')!.getAnimations({ subtree: true }))
      seen.add(animation)
    for (const animation of seen) {
      // An idle animation has been cancelled. Pausing it or giving it a time would bring it back
      // into force, and the element would show something that the player has already dropped.
      if (animation.playState === 'idle') continue
      // Pausing keeps the value still until the style is read. The time is in milliseconds and
      // counts the delay too, so one number for all of them shows the whole slide at one moment as
      // long as their waits are in their delays.
      animation.pause()
      animation.currentTime = seconds * 1000
    }
    // Reading the computed style applies the times just set. Opacity is rounded to two decimals so
    // that a test can ask for exactly 0.5.
    const { opacity, translate, transform } = getComputedStyle(node)
    return { opacity: Number(Number(opacity).toFixed(2)), translate, transform }
  }, seconds)

/**
 * Writes a 440 Hz tone into the program's folder and gives back its bytes. Arguments in `picture`
 * come before the tone as an input of their own, so the same call can make a clip with an image.
 * Both sources are endless, and `-t` is what ends the file.
 */
function sound(name: string, seconds: number, ...picture: string[]): Buffer {
  const path = join(program.folder, name)
  runSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    ...picture,
    '-f',
    'lavfi',
    '-i',
    'sine=440',
    '-t',
    `${seconds}`,
    path,
  ])
  return readFileSync(path)
}

beforeAll(async () => {
  program = await startProgram({ args: ['--app=point'] })
  page = await program.window('point')
})
// A test can end with no deck open: the one that closes the window has by then made `page` the
// second window, where a file was refused. Leaving is tried only where there is something to
// leave.
afterEach(async () => {
  if (await page.locator('.point').count()) await leaveDeck(page)
})
afterAll(() => program.stop())

test('a press while an effect is shown ends that, and takes hold of what it hits', async () => {
  await open('معاينة', { els: [box('one'), box('two', { x: 500 })] })
  const [one, two, nothing] = [
    await onStage(page, 200, 150),
    await onStage(page, 600, 150),
    await onStage(page, 900, 600),
  ]
  await page.mouse.click(...one)
  await page.getByRole('tab', { name: 'حركات' }).click()
  // The first round gives 'one' a wheel and the click during it lands on 'two'. The second gives
  // 'two' a wheel and the click lands on an empty place.
  for (const [effect, place] of [
    ['عجلة', two],
    ['عجلة', nothing],
  ] as const) {
    await press(effect)
    // Without this wait the click could come before the effect is shown, and would then be an
    // ordinary click on the stage.
    await page.locator('.motion-preview').waitFor()
    await page.mouse.click(...place)
  }
  // Nothing was selected anew after the click on the empty place, so this effect shows what that
  // click left selected: it has to replace the wheel of 'two'. The list must hold exactly these
  // two entries, as toMatchObject compares the length of arrays.
  await press('انقسام')
  expect((await deckOf(page)).slides[0].anims).toMatchObject([
    { el: 'one', effect: 'wheel' },
    { el: 'two', effect: 'split' },
  ])
}, 60_000)

test('the ribbon and the pane set animations, and a number is typed as it comes', async () => {
  await open('شريط', { els: [box('a'), box('b', { x: 700 })] })
  await page.mouse.click(...(await onStage(page, 200, 150)))
  await page.getByRole('tab', { name: 'حركات' }).click()
  await press('طيران للداخل')
  await page.locator('.order-badge').waitFor() // the preview has given the stage back
  // An effect pressed by itself replaces the one that the element has. Going through this button
  // first makes the next one a second animation of 'a'.
  await press('إضافة حركة')
  await press('اختفاء')
  // The old number is selected so that typing replaces it. The keys come one at a time, so the
  // field passes through 0 and an unfinished "0." before it reads 0.5.
  await page.locator('input[data-ar="مدة الحركة"]').selectText()
  await page.keyboard.type('0.5')
  await press('جزء الحركة')
  await page.locator('.side-pane').getByRole('button', { name: 'تحريك للأمام' }).click()
  // The button before this moved the new 'disappear' ahead of 'flyIn', so the last row is now
  // 'flyIn', and the trigger chosen next belongs to that one.
  await page.locator('.anim-row').last().click()
  await press('المشغّل')
  await page.locator('.menu-item', { hasText: 'شكل 2' }).click()
  expect((await deckOf(page)).slides[0].anims).toMatchObject([
    { el: 'a', effect: 'disappear', dur: 0.5 },
    { el: 'a', effect: 'flyIn', trigger: 'b' },
  ])

  await page.getByRole('tab', { name: 'انتقالات' }).click()
  // The limit is 2,097,152 bytes: one byte more is refused with a message, and exactly that many
  // are taken. The refused file goes first, so the sound found at the end can only be that of the
  // second round.
  for (const size of [2 ** 21 + 1, 2 ** 21]) {
    const path = join(program.folder, `${size}.wav`)
    writeFileSync(path, Buffer.alloc(size))
    // The answer has to be ready before the option is chosen, because choosing it opens the file
    // dialog.
    program.answer({ kind: 'open', answer: [path] })
    await page.getByLabel('صوت الانتقال').selectOption({ label: 'صوت آخر...' })
    if (size > 2 ** 21) await page.getByRole('dialog', { name: 'الملف كبير' }).getByRole('button').click()
  }
  await until(async () => (await deckOf(page)).slides[0].transition?.sound?.startsWith('data:audio/wav'))
})

test('a waiting animation overrides none before it, and a transition neither shows nor keeps anything', async () => {
  // With 1000 seconds for each effect, nothing gets near its end by itself between a key press and
  // the moment when lookAt stops the clock.
  const slow = { dur: 1000 }
  // Each of these waits 1000 seconds after the one before has ended. The fade runs from 0 to 1000,
  // the first 'lines' from 2000 to 3000, the second from 4000 to 5000 and the fade out from 6000
  // to 7000.
  const later = { ...slow, start: 'after', delay: 1000 } as const
  await open(
    'عرض',
    {
      els: [box('a'), box('turned', { rot: 90, w: 400, x: 0 })],
      anims: [
        anim('a', 'fade', slow),
        anim('a', 'lines', later),
        anim('a', 'lines', later),
        anim('a', 'fadeOut', later),
      ],
    },
    {
      els: [box('turned'), box('new', { shape: 'ellipse' }), box('waits', { shape: 'ellipse' })],
      transition: { kind: 'morph', dur: 1000 },
      anims: [anim('waits', 'fade', { ...slow, start: 'with' }), anim('new', 'disappear')],
    },
  )
  await command(page, 'showFromStart')
  // Before the first Space 'a' is hidden, since its fade in has yet to start.
  expect(await lookAt(0, 'a')).toMatchObject({ opacity: 0 })
  await page.keyboard.press('Space')
  expect(await lookAt(500, 'a')).toMatchObject({ opacity: 0.5, translate: '0px' })
  expect(await lookAt(1500, 'a')).toMatchObject({ opacity: 1, translate: '0px' })
  // At 2500 the first 'lines' is half done, 100 of its 200 pixels. At 3500 it has ended and its
  // 200 stay while the second waits, and at 6500 both together make 400 while the fade out is
  // halfway.
  expect(await lookAt(2500, 'a')).toMatchObject({ opacity: 1, translate: '0px 100px' })
  expect(await lookAt(3500, 'a')).toMatchObject({ opacity: 1, translate: '0px 200px' })
  expect(await lookAt(6500, 'a')).toMatchObject({ opacity: 0.5, translate: '0px 400px' })

  await page.keyboard.press('Space')
  // The morph starts from the look on the slide before: turned by 90 degrees and 400 wide where it
  // is now 200. A quarter turn of a scale of 2 by 1 is this matrix. Nothing is shifted, because
  // the middle is at 200,150 on both slides.
  expect(await lookAt(0, 'turned')).toMatchObject({ transform: 'matrix(0, 2, -1, 0, 0, 0)' })
  // The slide that leaves keeps its end state, in which the fade out had hidden 'a'.
  expect(await lookAt(900, 'a', '.outgoing')).toMatchObject({ opacity: 0 })
  // 'waits' starts with its slide, yet the transition must not give it away before its own effect
  // begins. 'new' has no partner on the slide before, so the morph itself brings it in, and it is
  // mostly there at 900 of 1000.
  expect(await lookAt(900, 'waits')).toMatchObject({ opacity: 0 })
  expect((await lookAt(900, 'new')).opacity).toBeGreaterThan(0.5)
  await page.keyboard.press('Space')
  // Every poll moves the animations seen so far to 900 seconds again. A fade of the morph that was
  // still in force would hold 'new' above 0.5 and hide that it has disappeared.
  await until(async () => (await lookAt(900, 'new')).opacity === 0)
  await page.locator('.outgoing').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await page.locator('.player').waitFor({ state: 'detached' })
})

test('a video shows each visible slide for its time, with its voice and no further', async () => {
  // A minute of voice on a slide of 2.5 seconds: it has to be cut where the slide ends and not run
  // on into the next.
  const narration = { src: `data:audio/wav;base64,${sound('long.wav', 60).toString('base64')}`, dur: 60 }
  const clip = sound('clip.webm', 1, '-f', 'lavfi', '-i', 'color=s=64x64').toString('base64')
  // By default a slide comes in with no transition and stays for 3 seconds. The first slide asks
  // for half a second of fade and 2.5 seconds, which also makes 3.
  const timed = (more = {}) => ({ transition: { kind: 'none', dur: 0, after: 3, ...more } })
  // Each slide has a colour of its own, so a frame tells which one it shows. The white one is
  // hidden and must not turn up. The green one has an unknown effect and three bytes as its sound,
  // too few for a WAV header, and the export has to get past both.
  await open(
    'فيديو',
    { bg: '#ff0000', narration, ...timed({ kind: 'fade', dur: 0.5, after: 2.5 }) },
    { bg: '#ffffff', hidden: true },
    {
      bg: '#00ff00',
      ...timed({ sound: 'data:audio/wav;base64,AAAA' }),
      els: [box('a')],
      anims: [anim('a', 'fade', { effect: 'unknown' })],
    },
    {
      bg: '#0000ff',
      ...timed(),
      els: [box('me', { kind: 'camera', src: `data:video/webm;base64,${clip}` })],
    },
    { bg: '#ffff00', ...timed({ sound: 'chime' }) },
  )
  const path = await startExport(program, page, 'talk.mp4', '480')
  await page.locator('.video-progress').waitFor({ state: 'detached', timeout: 200_000 })
  // At a height of 480 a slide of 16 to 9 would be 853.3 wide, and 854 is the even number next to
  // that.
  expect(probe(path)).toMatchObject([{ codec_name: 'h264', width: 854, height: 480 }, { codec_name: 'aac' }])

  // Ten frames a second are cut down to one pixel, three bytes each. The spot at 800,400 lies
  // outside the box and the camera clip, so it shows the background.
  const sample = [
    '-vf',
    'fps=10,crop=2:2:800:400,scale=1:1',
    '-pix_fmt',
    'rgb24',
    '-f',
    'rawvideo',
    `${path}.rgb`,
  ]
  runSync('ffmpeg', ['-v', 'error', '-i', path, ...sample])
  // Compression changes the colours a little, so each channel counts only as above or below the
  // middle. Pure red becomes 100 and yellow 110.
  const levels = [...readFileSync(`${path}.rgb`)].map(level => (level > 127 ? 1 : 0)).join('')
  const colors = levels.match(/.../g) ?? ['']
  // A Set keeps the order in which things first came: black before the first slide has faded in,
  // then the four visible slides in turn, and no 111 for the white one.
  expect([...new Set(colors)]).toEqual(['000', '100', '010', '001', '110'])
  // Three seconds for each of four slides make 12, at ten frames a second.
  expect(colors.length / 10).toBeGreaterThan(12)
  const slideAt = (seconds: number) => colors[Math.round(seconds * 10)]
  const heard = loudStretches(path)
  // A point 0.9 seconds into a sound is past the fade and clear of the border between two slides.
  // The green slide is missing here because it has to be silent.
  expect(heard.map(({ from }) => slideAt(from + 0.9))).toEqual(['100', '001', '110'])
  // The narration stops with the red slide, so 1.5 seconds later is about the middle of the green
  // one.
  expect(slideAt(heard[0].to + 1.5)).toBe('010')
})

test('closing the window asks about a running export, and another file opens beside it', async () => {
  // A slide of 900 seconds keeps the export running for as long as the test needs it.
  await open('طويل', { transition: { kind: 'none', dur: 0, after: 900 } })
  await startExport(program, page, 'long.mp4', '480')
  const options = { env: { ...process.env, DISPLAY: program.display } }
  // Each line of the list begins with the id of a window. It is read while there is one window,
  // and the same id serves for both attempts to close it.
  const [id] = runSync('wmctrl', ['-l'], options).split(' ')
  const close = () => runSync('wmctrl', ['-ic', id], options)
  close()
  const question = page.getByRole('dialog').filter({ hasText: 'الإغلاق قبل اكتمال الفيديو' })
  await question.getByRole('button', { name: 'إلغاء' }).click()

  const other = join(program.folder, 'آخر.pptx')
  // Two letters are no whole ZIP file, so the second window can only say that it cannot open this.
  writeFileSync(other, 'PK')
  await program.startAgain([other])
  const second = await program.window('point', 1)
  await second.getByRole('dialog', { name: 'تعذّر فتح الملف' }).waitFor()
  expect(await page.locator('.video-progress').count()).toBe(1)

  close()
  await question.getByRole('button', { name: 'إغلاق على أي حال' }).click()
  await until(() => page.isClosed(), 'the window to close')
  // The first window is gone, so the hook after each test and the tests below have to go on with
  // the second.
  page = second
  await page.getByRole('dialog').getByRole('button').click()
  expect(existsSync(join(program.folder, 'long.mp4'))).toBe(false)
})

test('a cancelled export ends quietly, one whose hidden browser dies says so, and neither writes', async () => {
  // The first slide takes no time, so the export soon reaches the second and stays there for 900
  // seconds.
  await open(
    'إلغاء',
    { transition: { kind: 'none', dur: 0, after: 0 } },
    { transition: { kind: 'none', dur: 0, after: 900 } },
  )
  const path = await startExport(program, page, 'never.mp4', '480')
  await page.locator('.video-progress button').click()
  await page.locator('.modal').waitFor({ state: 'detached' })

  await startExport(program, page, 'never.mp4', '480')
  // The counter at slide 2 of 2 shows that the hidden browser is at work, so there is a process to
  // kill.
  await page.getByText('الشريحة 2 من 2').waitFor({ timeout: 200_000 })
  // Chromium starts its helper processes with a --type= argument. The one without it is the
  // browser itself, and its end takes the whole browser down.
  const isHidden = (pid: string) => {
    try {
      const line = readFileSync(`/proc/${pid}/cmdline`, 'utf8')
      return (
        line.includes(`${program.data}/browser-hidden`) &&
        line.includes('--headless') &&
        !line.includes('--type=')
      )
    } catch {
      return false // it has ended, or is no process
    }
  }
  process.kill(Number(readdirSync('/proc').find(isHidden)), 'SIGKILL')
  await page.getByRole('dialog', { name: 'تعذّر التصدير' }).getByRole('button').click()
  // Both exports were given the same path, so one look answers for the two.
  expect(existsSync(path)).toBe(false)
})

test('every built-in sound is a WAV file that can be heard', async () => {
  // Prints a line for each file: the number of frames and the highest of its signed 16-bit
  // samples. wave.open throws on anything that is not a WAV file, which fails the test too.
  const read =
    'import array, sys, wave\nfor path in sys.argv[1:]:\n w = wave.open(path); print(w.getnframes(), max(array.array("h", w.readframes(10**6))))'
  const module = 'src/renderer/src/point/motion/sounds.ts'
  const source = await openSourcePage(module)
  try {
    const paths = SOUNDS.map(({ id }) => join(program.folder, `${id}.wav`))
    for (const [i, { id }] of SOUNDS.entries()) {
      writeFileSync(paths[i], await source.call<Uint8Array>(module, 'soundWav', id))
    }
    const found = runSync('python3', ['-c', read, ...paths])
      .trim()
      .split('\n')
      .map(line => line.split(' ').map(Number))
    expect(found[0][0]).toBe(52_921)
    // The highest value possible is 32,767, so 500 is a low bar that silence does not pass. The
    // list has a fixed length: a sound added to SOUNDS needs the 15 changed.
    expect(found.map(([, peak]) => peak > 500)).toEqual(Array(15).fill(true))
  } finally {
    await source.close()
  }
})

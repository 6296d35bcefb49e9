// Transitions on a full screen of 1920 × 1080 in a deck of 200 slides with pictures, and a minute of them as a video.
import type { Page } from 'playwright-core'
import type { SlideData, SlideElement } from '../../src/renderer/src/point/model'
import { newAnim, TRANSITION_LIST } from '../../src/renderer/src/point/motion'
import { addDeck, command, leaveDeck, openDeck } from '../point/decks'
import { changes, loudStretches, startExport } from '../point/videos'
import { type Program, startProgram } from '../program'
import { pictureSlide, pictures } from './slides.bench'
import type { Figure } from './word.bench'

/**
 * Kinds to be played one after another. Morph is left out here because it gets a slide of its own
 * with objects to move.
 */
const KINDS = TRANSITION_LIST.map(({ id }) => id).filter(id => !['none', 'cut', 'morph'].includes(id))
const SECONDS = 2

/**
 * The ids stay the same for any shift while place, width and turn change. Object e0 is at 40, 30,
 * 120 wide and level with shift 0; with shift 13 it is at 240, 300, 172 wide and turned by 39.
 */
const objects = (shift: number) =>
  Array.from({ length: 30 }, (_, i): SlideElement => {
    const place = (i + shift) % 30
    const frame = {
      x: 40 + (place % 6) * 200,
      y: 30 + Math.floor(place / 6) * 135,
      w: 120 + 4 * shift,
      h: 90,
    }
    return { id: `e${i}`, kind: 'shape', shape: i % 2 ? 'ellipse' : 'rect', rot: 3 * shift, ...frame }
  })

/** Counts what the compositor drew: the page's own frames go on when the screen falls behind. */
async function framesASecond(program: Program, page: Page): Promise<number> {
  await program.browser.startTracing(page, { categories: ['viz'] })
  // One key press plays exactly one step of the show, so calls must follow the order of the
  // slides.
  await page.keyboard.press('Space')
  // A cancelled animation rejects its finished promise, which allSettled tolerates. The final true
  // replaces a result full of animation objects, which need not travel back.
  await page.evaluate(() =>
    Promise.allSettled(document.getAnimations().map(({ finished }) => finished)).then(() => true),
  )
  const { traceEvents } = JSON.parse((await program.browser.stopTracing()).toString())
  // Dividing by SECONDS is right only because each step played lasts that long: 60 frames drawn in
  // 2 s give 30.
  return (
    traceEvents.filter(({ name }: { name: string }) => name === 'DirectRenderer::DrawFrame').length / SECONDS
  )
}

async function transitions(program: Program, page: Page, slides: SlideData[]): Promise<Figure[]> {
  const coming = (kind: string) => ({ transition: { kind, dur: SECONDS } })
  // The order here must match the names in the loop below. On the first slide one press starts e0
  // and the other 29 objects fly in with it; the next press morphs to the second slide, and each
  // further one plays one of KINDS.
  const played = [
    {
      ...slides[0],
      els: objects(0),
      anims: objects(0).map(({ id }, i) => ({ ...newAnim(id, 'flyIn', i ? 'with' : 'click'), dur: SECONDS })),
    },
    { ...slides[1], els: objects(13), ...coming('morph') },
    ...KINDS.map((kind, i) => ({ ...slides[i + 2], ...coming(kind) })),
  ]
  // The slides not used above fill the deck up to its full length.
  await addDeck(page, 'انتقالات', { theme: 'plain', slides: [...played, ...slides.slice(played.length)] })
  await openDeck(page, 'انتقالات')
  await command(page, 'showFromStart')
  // Lets the show start and settle, so that its opening is not traced with the first step.
  await page.waitForTimeout(3000)
  const figures: Figure[] = []
  for (const name of ['30 objects flying in', 'morph of 30 objects', ...KINDS]) {
    figures.push({ name, value: await framesASecond(program, page), unit: 'frames/s', wanted: 'at least 30' })
  }
  await page.keyboard.press('Escape')
  // Goes back out of the deck, since video adds and opens another one in the same window.
  await leaveDeck(page)
  return figures
}

async function video(program: Program, page: Page, slides: SlideData[]): Promise<Figure[]> {
  // Eleven slides take 1 s to push in and 4 s to stand, and the last stands for 5 s: 11 × 5 + 5 =
  // 60 s.
  const minute = slides.slice(0, 12).map((slide, i) => ({
    ...slide,
    // The last comes at once, so that the picture in which it does can be told.
    transition:
      i < 11 ? { kind: 'push', dur: 1, after: 4 } : { kind: 'none', dur: 0, after: 5, sound: 'coin' },
  }))
  await addDeck(page, 'دقيقة', { theme: 'plain', slides: minute })
  await openDeck(page, 'دقيقة')
  const began = Date.now()
  const path = await startExport(program, page, 'minute.mp4', '720')
  await page.locator('.video-progress').waitFor({ state: 'detached', timeout: 300_000 })
  const seconds = (Date.now() - began) / 1000
  const times = changes(path)
  // The last change of picture is the last slide appearing at once, and of these transitions only
  // that one has a sound, so the two moments should coincide.
  const apart = Math.abs(loudStretches(path)[0].from - times[times.length - 1])
  // Eleven pushes of 1 s make 11 s of movement. Two changes are not counted as part of it, so 266
  // changes would give 264 / 11 = 24 a second.
  return [
    { name: 'a deck of 60 s as a 720p video', value: seconds, unit: 's', wanted: 'under 70' },
    {
      name: 'different pictures in its transitions',
      value: (times.length - 2) / 11,
      unit: '/s',
      wanted: 'at least 24',
    },
    { name: 'its last sound from its slide', value: apart * 1000, unit: 'ms', wanted: 'under 100' },
  ]
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=point'], size: '1920x1080' })
  try {
    const page = await program.window('point')
    const slides = (await pictures(page)).map(pictureSlide)
    // The spreads are evaluated in turn, so the video starts only when the transitions are done
    // and their deck is left.
    return [...(await transitions(program, page, slides)), ...(await video(program, page, slides))]
  } finally {
    await program.stop()
  }
}

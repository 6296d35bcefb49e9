// The slide editor with 200 slides of text and pictures: opening, going about, typing, dragging, and moving a video.
import type { Page } from 'playwright-core'
import { type DeckData, type SlideData, type SlideElement, textOf } from '../../src/renderer/src/point/model'
import * as outside from '../outside'
import { addDeck, command, leaveDeck, onStage, openDeck } from '../point/decks'
import { type Program, startProgram, until } from '../program'
import { recentRow } from '../wordDocuments'
import type { Figure } from './word.bench'

const SLIDES = 200
const RUNS = 5
const MB = 2 ** 20

/**
 * The share picks a place in the sorted copy: of 60 values, 0.5 takes index 30 and 0.95 takes
 * index 57. The clamp keeps a share of 1 on the last value. With an empty list the result is NaN.
 */
export const part = (values: number[], share = 0.5) =>
  Math.round(values.toSorted((a, b) => a - b)[Math.min(values.length - 1, Math.floor(values.length * share))])

/** Different photographs of about 80 kB. */
export const pictures = (page: Page) =>
  page.evaluate(count => {
    // One canvas serves for the whole set and is not cleared in between, so each picture is 400
    // fresh random rectangles on top of the former ones.
    const canvas = Object.assign(document.createElement('canvas'), { width: 1024, height: 768 })
    const pen = canvas.getContext('2d')!
    return Array.from({ length: count }, () => {
      for (let i = 0; i < 400; i++) {
        pen.fillStyle = `hsl(${Math.random() * 360} 60% 55%)`
        pen.fillRect(Math.random() * 1024 - 40, Math.random() * 768 - 30, 90, 70)
      }
      return canvas.toDataURL('image/jpeg', 0.7)
    })
  }, SLIDES)

const POINTS = [
  'نمت المبيعات في كل الفروع',
  'افتتحنا ثلاثة مكاتب جديدة',
  'انخفضت كلفة الشحن',
  'خطة العام القادم',
]

/**
 * The element ids repeat from slide to slide; only the slide's own id carries the index. `run`
 * passes this to `map`, so `i` is the picture's place in the list.
 */
export const pictureSlide = (src: string, i: number): SlideData => ({
  id: `s${i}`,
  layout: 'twoContent',
  els: [
    {
      id: 'title',
      kind: 'text',
      ph: 'title',
      x: 80,
      y: 40,
      w: 1120,
      h: 110,
      size: 40,
      text: textOf([`الربع ${i}`]),
    },
    {
      id: 'body',
      kind: 'text',
      ph: 'body',
      x: 655,
      y: 170,
      w: 545,
      h: 500,
      size: 22,
      text: textOf(POINTS, true),
    },
    { id: 'picture', kind: 'image', src, x: 80, y: 200, w: 545, h: 409 },
  ],
})

const SHAPES = Array.from({ length: 200 }, (_, i): SlideElement => {
  // Twenty shapes to a row, 62 apart across and 68 down, so that boxes of 54 do not touch. Shape
  // 47 is in column 7 of row 2, at x 454 and y 156.
  const place = { x: 20 + (i % 20) * 62, y: 20 + Math.floor(i / 20) * 68, w: 54, h: 54 }
  return {
    id: `e${i}`,
    kind: 'shape',
    shape: i % 2 ? 'ellipse' : 'rect',
    ...place,
    text: textOf([String(i)]),
  }
})

const deckWith = (slides: SlideData[]): DeckData => ({ theme: 'plain', slides })

/** From each event of a type to the end of the frame in which `ready` first matches. */
export async function timed(
  page: Page,
  type: string,
  act: () => Promise<unknown>,
  ready = 'body',
): Promise<number[]> {
  // The handle keeps the state alive in the page, so that the listener can go on filling it while
  // `act` drives the page from outside.
  const watch = await page.evaluateHandle(
    ([type, ready]) => {
      // `open` counts events whose frame is still to come. The wait after `act` needs it, because
      // an action can return before the page has painted its result.
      const state = { times: [] as number[], open: 0, stop: new AbortController() }
      const note = ({ timeStamp }: Event) => {
        state.open++
        // `timeStamp` and `performance.now()` share a clock, so the time that an event waited for
        // a busy page is part of the result.
        const painted = () => {
          state.times.push(performance.now() - timeStamp)
          state.open--
        }
        // A frame callback runs before its frame is painted; the timeout moves the reading behind
        // it. While nothing matches, the search goes on in the next frame. The default `body`
        // matches at once and so measures a single frame.
        const look = () => (document.querySelector(ready) ? setTimeout(painted) : requestAnimationFrame(look))
        requestAnimationFrame(look)
      }
      // Capturing on the window sees the event on its way down, before a handler further in can
      // stop it.
      window.addEventListener(type, note, { capture: true, signal: state.stop.signal })
      return state
    },
    [type, ready],
  )
  await act()
  await until(() => watch.evaluate(({ open }) => !open))
  // Ending the listener here keeps the next measurement from being noted by this one too. If no
  // event of the type came, the list is empty.
  return watch.evaluate(({ times, stop }) => {
    stop.abort()
    return times
  })
}

/**
 * The actions run strictly one after another, and the pause follows the last one too.
 */
export async function repeat(page: Page, count: number, pause: number, act: (i: number) => Promise<unknown>) {
  for (let i = 0; i < count; i++) {
    await act(i)
    await page.waitForTimeout(pause)
  }
}

/**
 * A deck must be open at the start, since each round begins by leaving it; the last round leaves
 * it open again. The listener is set only after the way out, so clicks made there do not count.
 * The selector asks for focus on the canvas and an element in it, so the deck is both drawn and
 * ready for keys.
 */
async function opening(page: Page, title: string): Promise<number> {
  const times: number[] = []
  await repeat(page, RUNS, 1500, async () => {
    await leaveDeck(page)
    await page.waitForTimeout(1000)
    times.push(
      ...(await timed(page, 'click', () => recentRow(page, title).click(), '.slide-canvas:focus .slide-el')),
    )
  })
  return part(times)
}

async function sorter(page: Page): Promise<number> {
  const times: number[] = []
  const button = (name: string) => page.locator('.status-bar').getByRole('button', { name })
  await repeat(page, RUNS, 300, async () => {
    times.push(
      ...(await timed(page, 'click', () => button('فارز الشرائح').click(), '.slide-sorter .slide-el')),
    )
    // The way back comes after `timed` has ended its listener, so this click adds no time.
    await button('عادي').click()
  })
  return part(times)
}

async function themes(page: Page): Promise<number> {
  await command(page, 'setTab', 'تصميم')
  // Cards 1, 2, 3, 1, 2 in turn: no pick repeats the one before it, so each click asks for a
  // different card.
  const pick = (i: number) =>
    page
      .locator('.theme-card')
      .nth(1 + (i % 3))
      .click()
  const times = await timed(page, 'click', () => repeat(page, RUNS, 300, pick))
  await command(page, 'setTab', 'الصفحة الرئيسية')
  return part(times)
}

async function typing(page: Page): Promise<{ keys: number[]; thumbnails: number }> {
  // The point falls in the body box of `pictureSlide`, which spans 655 to 1200 across and 170 to
  // 670 down, so the keys go into its text.
  await page.mouse.dblclick(...(await onStage(page, 900, 600)))
  const redrawn = await page.evaluateHandle(() => {
    const items = new Set<unknown>()
    const note = (changes: MutationRecord[]) => {
      // The set keeps each list item once, however often it changes. Changes outside the content
      // of an item come in as null or undefined and count as an entry as well.
      for (const { target } of changes) items.add(target.parentElement?.closest('.slide-item'))
    }
    const everything = { subtree: true, childList: true, characterData: true, attributes: true }
    new MutationObserver(note).observe(document.querySelector('.slide-list')!, everything)
    return items
  })
  const keys = await timed(page, 'keydown', () =>
    repeat(page, 60, 120, i => page.keyboard.press('abcdefgh '[i % 9])),
  )
  // The count is taken before Escape, so what leaving the text redraws is not blamed on typing.
  const thumbnails = await redrawn.evaluate(items => items.size)
  await page.keyboard.press('Escape')
  return { keys, thumbnails }
}

/** The time between frames while the pointer moves in every one. */
async function dragging(page: Page): Promise<number> {
  // The first 20 shapes are the top row of the grid.
  const ids = SHAPES.slice(0, 20).map(({ id }) => id)
  await page.evaluate(ids => {
    __slidmere!.goTo(0)
    __slidmere!.select(ids)
  }, ids)
  // 47 is the middle of the first shape, 20 + 54 / 2, so the press lands on a selected element and
  // takes hold of the selection.
  const [x, y] = await onStage(page, 47, 47)
  await page.mouse.move(x, y)
  await page.mouse.down()
  const gaps = await page.evaluate(
    async ([x, y]) => {
      const frames: number[] = []
      for (let i = 0; i < 120; i++) {
        // The moves are made inside the page, one to a frame, so no message from the driver sits
        // between them. The time is noted before the move is sent; the work of its handlers
        // therefore falls into the gap up to the next frame.
        await new Promise(requestAnimationFrame)
        frames.push(performance.now())
        window.dispatchEvent(new PointerEvent('pointermove', { clientX: x + (i % 30), clientY: y + 3 * i }))
      }
      // After `slice(1)`, index i holds frame i + 1, so each gap is a frame less the one before:
      // 120 frames give 119 gaps.
      return frames.slice(1).map((time, i) => time - frames[i])
    },
    [x, y],
  )
  await page.mouse.up()
  // `part` rounds to whole numbers; the factor of ten saves one decimal. A gap of 16.67 becomes
  // 167 and then 16.7.
  return part(gaps.map(gap => gap * 10)) / 10
}

/** The longest that the page did not answer, and what the local copy takes afterwards. */
async function movingVideo(program: Program, page: Page): Promise<{ stall: number; megabytes: number }> {
  // The page is a parameter because the second reading happens on the page of a new connection.
  const usage = (page: Page) => page.evaluate(async () => (await navigator.storage.estimate()).usage ?? 0)
  const before = await usage(page)
  // Random bytes hardly compress, so the video keeps its size wherever it is stored. As base64 it
  // grows by a third, to 40 MB.
  const noise = Buffer.alloc(30 * MB).map(() => Math.random() * 256) as Buffer
  const src = `data:video/mp4;base64,${noise.toString('base64')}`
  const video: SlideElement = {
    id: 'video',
    kind: 'media',
    media: 'video',
    src,
    x: 100,
    y: 100,
    w: 640,
    h: 360,
  }
  await addDeck(page, 'فيلم', deckWith([{ id: 'film', layout: 'blank', els: [video] }]))
  await openDeck(page, 'فيلم')
  // The click lands inside the video's box, so that the arrow keys sent later to the focused
  // element move the video.
  await page.mouse.click(...(await onStage(page, 300, 300)))
  await page.waitForTimeout(3000)
  await page.evaluate(() => {
    const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
    const move = { key: 'ArrowRight', shiftKey: true, bubbles: true }
    // Nothing waits for this chain: `evaluate` returns at once, and the two seconds give the
    // driver time to disconnect before the first move.
    void pause(2000).then(async () => {
      let [last, stall] = [performance.now(), 0]
      // The timer can tick only when the page is free, so the longest gap between two ticks is the
      // longest stall. Even an idle page shows about 10 ms.
      setInterval(() => {
        stall = Math.max(stall, performance.now() - last)
        last = performance.now()
      }, 10)
      for (let i = 0; i < 20; i++) {
        document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', move))
        await pause(2000)
      }
      await pause(5000)
      // With the driver gone, the window title carries the result out. It is set after about 47
      // seconds: 2 before, 20 moves of 2 each, and 5 after.
      document.title = `stall ${Math.round(stall)}`
    })
  })
  // A browser that is being driven copies every message for its driver: here 40 MB with each move.
  await program.browser.close()
  const env = { ...process.env, DISPLAY: program.display }
  // `exec` gives null until the title appears in the window list, and then the match with the
  // number.
  const look = async () => /stall (\d+)/.exec((await outside.run('wmctrl', ['-l'], { env })).stdout)
  const [, stall] = await until(look, 'the moves', 300_000)
  await program.connect()
  return {
    stall: Number(stall),
    megabytes: Math.round(((await usage(await program.window('point'))) - before) / MB),
  }
}

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  // The limit goes only into the text of `wanted`; a slower value is still recorded and does not
  // stop the run.
  const note = (name: string, value: number, limit: number, unit = 'ms') =>
    figures.push({ name, value, unit, wanted: `under ${limit}` })
  const program = await startProgram({ args: ['--app=point'] })
  try {
    const page = await program.window('point')
    const slides = (await pictures(page)).map(pictureSlide)
    // The slide of shapes takes the place of the first picture slide, so the deck still has 200
    // slides, and `dragging` finds the shapes at index 0.
    await addDeck(
      page,
      'مئتا شريحة',
      deckWith([{ id: 'shapes', layout: 'blank', els: SHAPES }, ...slides.slice(1)]),
    )
    await openDeck(page, 'مئتا شريحة')
    await page.waitForTimeout(2000)
    note('click on the recent deck to keys', await opening(page, 'مئتا شريحة'), 1000)
    const pageDown = () => page.keyboard.press('PageDown')
    note('another slide', part(await timed(page, 'keydown', () => repeat(page, 20, 200, pageDown))), 50)
    note('the slide sorter', await sorter(page), 300)
    note('a new theme', await themes(page), 300)
    const { keys, thumbnails } = await typing(page)
    note('key to paint, median', part(keys), 25)
    note('key to paint, 95 %', part(keys, 0.95), 50)
    note('thumbnails redrawn by typing', thumbnails, 2, '')
    note('dragging 20 of 200 elements, a frame', await dragging(page), 17)
    await leaveDeck(page)
    // This comes last because it closes the driver's connection; `page` must not be used after it.
    const { stall, megabytes } = await movingVideo(program, page)
    note('a 30 MB video moved 20 times: longest stall', stall, 1000)
    note('a 30 MB video moved 20 times: local copy', megabytes, 300, 'MB')
  } finally {
    await program.stop()
  }
  return figures
}

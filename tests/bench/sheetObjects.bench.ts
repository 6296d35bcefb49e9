// Floating objects on a sheet: scrolling and dragging among many, and edits under charts.

import type { Page } from 'playwright-core'
import type { BookSheetData, SheetObject } from '../../src/renderer/src/sheet/model/records'
import { startProgram } from '../program'
import { ask, openBook, ready } from '../sheet/workbooks'
import { type Figure, part } from './word.bench'

/**
 * Scrolling, dragging and inking are all counted over this many frames, about three seconds at 60
 * a second.
 */
const FRAMES = 180
const EDITS = 15

const times = <T>(count: number, make: (i: number) => T): T[] =>
  Array.from({ length: count }, (_, i) => make(i))
const at = (r: number, c: number) => ({ r, c, dx: 0, dy: 0 })
/**
 * The place in the list gives both the id and the height in the stack: the first object is o0 with
 * z 0, and later ones get a higher z.
 */
const byId = (objects: SheetObject[]) =>
  Object.fromEntries(objects.map((object, z) => [`o${z}`, { ...object, z }]))

/**
 * Five columns to a row: i = 7 becomes the key '1,2' with the value 85. The values stay between 0
 * and 100, which `edits` relies on.
 */
const numbers = (rows: number): BookSheetData['cells'] =>
  Object.fromEntries(times(rows * 5, i => [`${Math.floor(i / 5)},${i % 5}`, { v: (i * 7919) % 101 }]))

const chart = (anchor: SheetObject['anchor'], range: string, w = 360, h = 220): SheetObject => ({
  kind: 'chart',
  anchor,
  w,
  h,
  chart: { type: 'line', title: '', range },
})

/**
 * The anchors run through 90 rows and 16 columns, so the strokes spread over the same rows as the
 * charts and pictures. One in a hundred is a wide highlighter, which makes five among 500. The
 * points are a flat list of x and y in turn: 40 pairs, x from 5 to 83 and y between 8 and 32,
 * within the 90 by 40 box.
 */
const stroke = (i: number): SheetObject => ({
  kind: 'ink',
  anchor: at((i * 7) % 90, (i * 5) % 16),
  w: 90,
  h: 40,
  spec: {
    pen:
      i % 100 === 50
        ? { kind: 'highlighter', color: '#ffeb3b', width: 14 }
        : { kind: 'pen', color: '#1d4ed8', width: 2 },
    points: times(40, k => [5 + k * 2, Math.round(20 + 12 * Math.sin(i + k / 3))]).flat(),
    w0: 90,
    h0: 40,
    ms: 400,
  },
})

/**
 * Drawn in the page, since it has a canvas to hand, and returned as data URLs that can go straight
 * into a picture's `src`.
 */
const photographs = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    Array.from({ length: 10 }, (_, n) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 2400, height: 1600 })
      const pen = canvas.getContext('2d')!
      for (let i = 0; i < 3000; i++) {
        pen.fillStyle = `hsl(${i * 37 + n * 20} 60% 50%)`
        // The large factors and the remainders scatter 3,000 rectangles over the canvas, so that
        // each picture has detail to compress and decode.
        pen.fillRect((i * 7919) % 2400, (i * 104_729) % 1600, 90, 70)
      }
      return canvas.toDataURL('image/jpeg', 0.8)
    }),
  )

const framesPerSecond = (page: Page, action: 'scroll' | 'drag'): Promise<number> =>
  page.evaluate(
    async ([frames, action]) => {
      const layer = document.querySelector('.grid-scroll')!
      const object = document.querySelector('.sheet-object[data-kind="chart"]')!
      // The events are made by hand and bubble, so that handlers on the chart's ancestors get them
      // too. Each step moves two pixels right and one down.
      const point = (type: string, i: number) =>
        object.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: i * 2, clientY: i }))
      if (action === 'drag') point('pointerdown', 0)
      // The clock starts on a frame's own timestamp, so the interval spans exactly `frames`
      // frames: 180 of them in 3,000 ms give 60.
      const start = await new Promise<number>(requestAnimationFrame)
      let now = start
      // Scrolling goes down 15 pixels a frame for the first 90 frames, 1,350 in all, and the
      // second half goes back up.
      for (let i = 0; i < frames; i++) {
        if (action === 'drag') point('pointermove', i)
        else layer.scrollTop += i < frames / 2 ? 15 : -15
        now = await new Promise<number>(requestAnimationFrame)
      }
      // `now` was taken at the last frame, so whatever letting go sets off is not counted.
      point('pointerup', frames)
      return (frames * 1000) / (now - start)
    },
    [FRAMES, action] as const,
  )

/** With the real pointer, which the ink layer captures: several strokes, each stored as the pen lifts. */
async function inkingFrames(page: Page): Promise<number> {
  await page.locator('[role="tab"][data-ar="رسم"]').click()
  await page.locator('.pen-rack button').first().click()
  // The page counts its frames while this process moves the pointer; the flag ends the drawing
  // once the count is done. `counted` must not be awaited before the loop, or no stroke would fall
  // within the count.
  let isCounting = true
  const counted = page
    .evaluate(async frames => {
      const start = await new Promise<number>(requestAnimationFrame)
      let now = start
      for (let i = 0; i < frames; i++) now = await new Promise<number>(requestAnimationFrame)
      return (frames * 1000) / (now - start)
    }, FRAMES)
    .finally(() => (isCounting = false))
  // Each stroke starts ten pixels below the last and waves across 480 pixels in 60 moves. The flag
  // is looked at only between strokes, so the last one is finished and the pen lifted.
  for (let y = 320; isCounting; y += 10) {
    await page.mouse.move(200, y)
    await page.mouse.down()
    for (let i = 1; i <= 60; i++) await page.mouse.move(200 + i * 8, y + 30 * Math.sin(i / 3))
    await page.mouse.up()
  }
  await page.keyboard.press('Escape')
  return counted
}

/** The median ms from an edit of the cell to the frame that shows it, and how many pictures were made anew. */
async function edits(page: Page, cell: string): Promise<{ ms: number; redrawn: number }> {
  const { all, redrawn } = await page.evaluate(
    async ([cell, count]) => {
      const result = { all: [] as number[], redrawn: 0 }
      // Counts changes of `src` on elements that are already there, over all the edits together;
      // an image newly put in is not counted.
      const watcher = new MutationObserver(changes => (result.redrawn += changes.length))
      watcher.observe(document.querySelector('.sheet-objects')!, { subtree: true, attributeFilter: ['src'] })
      for (let i = 0; i < count; i++) {
        // The pause comes before the clock starts, so it keeps the edits apart without adding to
        // their times.
        await new Promise(resolve => setTimeout(resolve, 300))
        const start = performance.now()
        // The entries run from 200 to 214, above any value that `numbers` makes, so each edit is a
        // real change.
        globalThis.__gridmont!.set(cell, String(200 + i))
        await new Promise(requestAnimationFrame)
        // A frame alone is not enough, as a new picture may still be loading. Images that are
        // complete add nothing to the wait.
        await Promise.all(
          [...document.querySelectorAll<HTMLImageElement>('.sheet-object > img')].flatMap(image =>
            image.complete ? [] : image.decode(),
          ),
        )
        await new Promise(resolve => setTimeout(resolve))
        result.all.push(performance.now() - start)
      }
      return result
    },
    [cell, EDITS] as const,
  )
  return { ms: part(all, 0.5), redrawn }
}

export async function run(): Promise<Figure[]> {
  const program = await startProgram({ args: ['--app=sheet'] })
  try {
    const page = await program.window('sheet')
    await page.getByText('مصنف فارغ').click()
    await ready(page, 'مصنف')
    const open = async (title: string, rows: number, objects: SheetObject[]) => {
      await openBook(program, page, title, {
        sheets: [{ name: title, cells: numbers(rows), objects: byId(objects) }],
      })
      await page.locator('.save-state[data-state="saved"]').waitFor()
      await ask(page, 'select', 'A1')
      await page.waitForTimeout(2000)
    }
    const photos = await photographs(page)
    // Charts stand alternately in columns 0 and 6, pictures in column 12, one of each to every
    // nine rows. With the strokes above them that makes 520 objects.
    await open('many', 30, [
      ...times(10, i => chart(at(i * 9, (i % 2) * 6), 'A1:E12')),
      ...photos.map(
        (src, i): SheetObject => ({ kind: 'picture', src, anchor: at(i * 9, 12), w: 300, h: 200 }),
      ),
      ...times(500, stroke),
    ])
    // The elements are evaluated in order, so the drag begins only after the scrolling has ended.
    // Inking comes last because it adds strokes of its own.
    const [scrolling, dragging] = [await framesPerSecond(page, 'scroll'), await framesPerSecond(page, 'drag')]
    const inking = await inkingFrames(page)
    // The range takes in B5, so each of the edits that follow changes the chart.
    await open('long', 2000, [chart(at(1, 6), 'A1:E2000', 480, 288)])
    const long = await edits(page, 'B5')
    // Ten charts to a line, each reading ten rows from its own start: the first A1:E10, the last
    // A50:E59.
    await open(
      'fifty',
      60,
      times(50, i => chart(at(Math.floor(i / 10) * 4, 2 + (i % 10)), `A${i + 1}:E${i + 10}`)),
    )
    // Z1 lies outside columns A to E, so no chart reads it.
    const fifty = await edits(page, 'Z1')
    const among = 'among 10 charts, 10 photographs and 500 strokes'
    return [
      { name: `scrolling ${among}`, value: scrolling, unit: 'frames/s', wanted: 'at least 58' },
      { name: `inking ${among}`, value: inking, unit: 'frames/s', wanted: 'at least 58' },
      { name: `dragging ${among}`, value: dragging, unit: 'frames/s', wanted: 'at least 58' },
      {
        name: 'a chart of 2,000 rows and five series follows an edit',
        value: long.ms,
        unit: 'ms',
        wanted: 'under 100',
      },
      { name: '50 charts: an edit that none reads', value: fifty.ms, unit: 'ms', wanted: 'under 34' },
      {
        name: '50 charts: drawn anew by such edits',
        value: fifty.redrawn,
        unit: 'charts',
        wanted: 'under 1',
      },
    ]
  } finally {
    await program.stop()
  }
}

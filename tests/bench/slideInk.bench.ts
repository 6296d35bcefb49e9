// Pen and eraser on a slide with 1,000 strokes; typing beside the designer and in the outline of 200 slides.
import type { Page } from 'playwright-core'
import { inkEl } from '../../src/renderer/src/point/ink/element'
import type { SlideElement } from '../../src/renderer/src/point/model'
import { addDeck, command, onStage, openDeck } from '../point/decks'
import { startProgram } from '../program'
import { part, pictureSlide, pictures, repeat, timed } from './slides.bench'
import type { Figure } from './word.bench'

/**
 * Lays the strokes out in 25 rows of 40: stroke 41 starts at left 51 and top 47, the last one at
 * 1229 and 668. Each is a wave of 40 points, 16 units high, around the height `top + 8`.
 */
const STROKES = Array.from({ length: 1000 }, (_, i): SlideElement => {
  const [left, top] = [20 + (i % 40) * 31, 20 + Math.floor(i / 40) * 27]
  const points = Array.from({ length: 40 }, (_, n) => ({
    x: left + n * 0.6 + 4 * Math.sin(n / 2),
    y: top + 8 + 8 * Math.cos(n / 2),
  }))
  // The `id` comes after the spread so that it wins, which gives each stroke a name of its own.
  return { ...inkEl(points, { line: '#0b5394', lineW: 2 }), id: `ink${i}` }
})

/** Across the slide at a height: the time from each move, and from the release, to its frame. */
async function sweep(page: Page, y: number): Promise<{ moves: number[]; lift: number }> {
  // Turns a point of the slide into one of the window. The steps below are in window pixels.
  const [left, top] = await onStage(page, 30, y)
  await page.mouse.move(left, top)
  await page.mouse.down()
  // 80 moves of 8 pixels go 640 pixels to the right, with a small wave so that the line isn't
  // straight.
  const move = (i: number) => page.mouse.move(left + 8 * (i + 1), top + 6 * Math.sin(i))
  const moves = await timed(page, 'pointermove', () => repeat(page, 80, 25, move))
  // The release is timed apart from the moves, since it ends the stroke. The button has to be down
  // until here.
  const [lift] = await timed(page, 'pointerup', () => page.mouse.up())
  return { moves, lift }
}

/**
 * The text has nine characters, so every ninth key is a space and the typing makes words.
 */
const typing = async (page: Page) =>
  part(
    await timed(page, 'keydown', () => repeat(page, 40, 120, i => page.keyboard.press('abcdefgh '[i % 9]))),
  )

export async function run(): Promise<Figure[]> {
  const figures: Figure[] = []
  const note = (name: string, value: number, limit: number) =>
    figures.push({ name, value, unit: 'ms', wanted: `under ${limit}` })
  const program = await startProgram({ args: ['--app=point'] })
  try {
    const page = await program.window('point')
    // The strokes take the place of the first slide, so the deck keeps its length.
    const slides = (await pictures(page))
      .map(pictureSlide)
      .with(0, { id: 'ink', layout: 'blank', els: STROKES })
    await addDeck(page, 'حبر', { theme: 'plain', slides })
    await openDeck(page, 'حبر')
    await page.waitForTimeout(2000)

    await command(page, 'selectPen', 'red')
    const written = []
    // Five heights, so the new lines don't cover one another. All of them lie above the rows that
    // the erasers cross later.
    for (const y of [40, 80, 120, 160, 200]) written.push(await sweep(page, y))
    note('the pen, a move', part(written.flatMap(({ moves }) => moves)), 16)
    note('lifting the pen', part(written.map(({ lift }) => lift)), 50)
    await command(page, 'setInk', 'eraser')
    // Goes through the middle of a row of strokes: row 12 starts at 20 + 12 × 27 = 344, and its
    // waves swing around 352.
    note('the stroke eraser, a move', part((await sweep(page, 352)).moves), 16)
    await command(page, 'setEraserMode', 'point')
    // Another row, which the first eraser hasn't touched: row 18 starts at 506 and its middle is
    // 514. At the same height as before there would be little left to erase.
    note('the point eraser, a move', part((await sweep(page, 514)).moves), 16)
    // Puts the tool away, so that the double click below reaches the text instead of the ink.
    await command(page, 'setInk', null)

    await page.evaluate(() => __slidmere!.goTo(1))
    await command(page, 'showPanel', 'designer')
    await page.mouse.dblclick(...(await onStage(page, 900, 600)))
    note('a key beside the designer', await typing(page), 50)
    await command(page, 'showPanel', 'designer')
    await command(page, 'setView', 'outline')
    await page.getByLabel('نص الشريحة 3', { exact: true }).click()
    note('a key in the outline', await typing(page), 50)
  } finally {
    await program.stop()
  }
  return figures
}

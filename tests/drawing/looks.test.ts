// Pictures look the same on the page and in exported files.
// `SHEETS=folder npx vitest run --project program tests/drawing/looks` keeps the comparison as a picture.
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { LookSample } from './looksPage'
import { openSourcePage, type SourcePage } from './page'

const border = { color: '#c9a227', width: 6 }

/**
 * A sample's place in this list is its row on the page and its index in the distances, so the
 * three must keep one order. Most looks come alone first and then in combinations, where the order
 * of drawing matters: a frame under a recolouring, or a shadow behind a transparent star. One
 * softening, 400, is far beyond the picture's own 240 by 160.
 */
const LOOKS: LookSample[] = [
  { name: 'plain', look: {} },
  { name: 'crop', look: {}, crop: { t: 10, r: 0, b: 5, l: 30 } },
  { name: 'corrections', look: { brightness: 20, contrast: -20, saturation: 200, tone: -2 } },
  { name: 'recolour', look: { recolor: 'red' } },
  { name: 'black and white', look: { recolor: 'bw' } },
  { name: 'transparent', look: { transparency: 50 } },
  { name: 'frame', look: { border, shadow: 'outer' } },
  { name: 'frame, grey', look: { border, recolor: 'gray' } },
  { name: 'double frame', look: { border: { ...border, dash: 'double' } } },
  { name: 'dashed frame', look: { border: { ...border, dash: 'dashed' } } },
  { name: 'dotted frame', look: { border: { ...border, dash: 'dotted' } } },
  { name: 'oval with dots', look: { shape: 'oval', border: { ...border, dash: 'dotted' } } },
  { name: 'round with dashes', look: { shape: 'round', border: { ...border, dash: 'dashed' } } },
  { name: 'oval, shadow around', look: { shape: 'oval', border, shadow: 'center' } },
  { name: 'round, glow', look: { shape: 'round', glow: 'blue' } },
  { name: 'shadow and glow', look: { shadow: 'deep', glow: 'red' } },
  { name: 'star', look: { shape: 'star', border: { color: '#222222', width: 4 }, shadow: 'deep' } },
  { name: 'star, transparent', look: { shape: 'star', border, shadow: 'deep', transparency: 50 } },
  { name: 'hexagon, mirrored', look: { shape: 'hexagon', reflect: 0.5 } },
  { name: 'soft', look: { soft: 16 } },
  { name: 'soft, shadow, mirrored', look: { soft: 10, shadow: 'deep', reflect: 0.5 } },
  { name: 'softer than wide', look: { soft: 400 } },
  { name: 'mirrored', look: { reflect: 0.5 } },
  {
    name: 'mirrored with all',
    look: { shape: 'round', border, shadow: 'below', reflect: 0.5, transparency: 30 },
  },
  {
    name: 'crop, round, mirrored',
    look: { shape: 'round', reflect: 0.25 },
    crop: { t: 0, r: 40, b: 0, l: 0 },
  },
]

const PAGE = 'tests/drawing/looksPage.ts'

let source: SourcePage
// One browser page serves the whole file. The optional call in afterAll covers the case that
// opening it failed.
beforeAll(async () => {
  source = await openSourcePage(PAGE)
})
afterAll(() => source?.close())

test('a look is the same on screen and drawn in', async () => {
  const { page } = source
  // This has to finish before the screenshot, since it waits for every picture to be decoded.
  await source.call(PAGE, 'showLooks', LOOKS)
  // Without SHEETS this is a falsy value and the screenshot stays in memory; with SHEETS=out it is
  // also written to out/looks.png.
  const path = process.env.SHEETS && join(process.env.SHEETS, 'looks.png')
  // The whole page is needed: 25 samples of 290 px each make 7250 px, far more than the window
  // shows.
  const shot = await page.screenshot({ fullPage: true, ...(path ? { path } : {}) })
  // The screenshot goes back into the page as a data URL, because the browser there can decode it
  // and read its pixels.
  const distances = await source.call<{ mean: number; worst: number }[]>(
    PAGE,
    'compareLooks',
    `data:image/png;base64,${shot.toString('base64')}`,
    LOOKS.length,
  )
  const table = LOOKS.map(({ name }, i) => ({ name, ...distances[i] }))
  if (process.env.SHEETS) console.table(table)
  // Either limit is enough to fail: a mean of 0.6 with a worst of 10 does, a mean of 0.3 with a
  // worst of 80 does not. The mean catches a slight shift everywhere, the worst a small spot that
  // is badly off. Failing rows are printed with their names.
  expect(table.filter(({ mean, worst }) => mean > 0.5 || worst > 80)).toEqual([])
})

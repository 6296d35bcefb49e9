// Picture jobs in a real browser: effects, compression, insertion and baking.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSourcePage, type SourcePage } from './page'

const PAGE = 'tests/drawing/picturesPage.ts'

let source: SourcePage
beforeAll(async () => {
  source = await openSourcePage(PAGE)
})
afterAll(() => source?.close())

// Each entry pairs an exported function of the page module with its exact result. A text such as
// jpeg 300x200 is the type and size of the decoded picture, and the numbers 0 and 255 are alpha
// values at chosen points. The large picture goes in at 3000 by 2000 and must come back at 1800 by
// 1200, with its proportions kept.
test.each<[string, object]>([
  [
    'runEffects',
    {
      pencil: 'jpeg 300x200',
      blur: 'jpeg 300x200',
      mosaic: 'jpeg 300x200',
      poster: 'jpeg 300x200',
      emboss: 'jpeg 300x200',
      negative: 'jpeg 300x200',
      sharpen: 'jpeg 300x200',
      soften: 'jpeg 300x200',
      large: 'png 1800x1200',
      blurredEdge: 255,
      background: ['png 300x200', 0, 255],
      spot: ['png 300x200', 0, 255],
      broken: 'refused',
    },
  ],
  ['runCompression', { cropped: 'jpeg 480x480', whole: 'jpeg 960x480', clear: 'png 1800x900' }],
  [
    'runInsertion',
    {
      ...{ large: 'jpeg 4096x2048', tall: 'png 400x4096', small: true },
      ...{ upright: ['jpeg 200x300', 'jpeg 200x300'], fits: [true, true] },
    },
  ],
  [
    'runBaking',
    { untouched: true, sizes: ['224x124 drawn', '224x177 drawn', '150x150 drawn', '200x100 look'] },
  ],
])('%s', async (name, expected) => {
  expect(await source.call(PAGE, name)).toEqual(expected)
})

// The source is 2400 by 1600, so a third of it is 800 by 533.
test('the picture of a saved watermark is made small first', async () => {
  expect(await source.call(PAGE, 'runWatermark')).toBe('jpeg 800x533')
})

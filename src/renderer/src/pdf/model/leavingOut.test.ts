/*
 * Feeds hand-written lists of drawing operations to `LeavingOut` and `PictureLayers` and checks
 * which are still drawn and which keys count as gone. `draw` wraps the steps in a text block, asks
 * about each operation in order, and only then reads `gone()`, which needs the whole page. The
 * steps use PDF coordinates with y upwards, the old lines those of the page with y downwards.
 */
import type { PDFPageProxy } from 'pdfjs-dist'
import { expect, test } from 'vitest'
import { type Draws, LeavingOut, PictureLayers } from './leavingOut'
import { OPERATIONS } from './operations'

const PAGE = {
  // Turns y over on a page 200 high: a baseline at 100 stays at 100, one at 88 comes to 112, in
  // the second line's box.
  getViewport: () => ({ transform: [1, 0, 0, -1, 0, 200] }),
  commonObjs: { has: () => false },
} as unknown as PDFPageProxy
const LAYERS = { isVisible: () => true }
/** Two lines of ten points, from (20, 91) on and twelve points below it. */
const [FIRST, SECOND] = [91.2, 103.2].map((y, i) => ({
  key: `line ${i + 1}`,
  cover: { x: 20, y, w: 40, h: 11.8 },
  isValue: false,
}))

type Step = readonly [keyof typeof OPERATIONS, ...unknown[]]
const at = (x: number, y: number): Step => ['setTextMatrix', [1, 0, 0, 1, x, y]]
/**
 * 500 thousandths of a font size of 10 make each letter 5 wide, so from x 20 the middles are 22.5,
 * 27.5 and so on.
 */
const show = (text: string): Step => ['showText', [...text].map(unicode => ({ unicode, width: 500 }))]

/**
 * Fills x 0 to 100 and y 50 to 150, so the middle of the first line, (40, 97.1), lies under it.
 */
const paint = (name: string): Step[] => [
  ['endText'],
  ['transform', 100, 0, 0, 100, 0, 50],
  ['paintImageXObject', name],
]
/**
 * Leaves only y 110 to 150 of the page to paint on, below the first line's middle.
 */
const cutToBottom: Step[] = [['clip'], ['constructPath', 28, [null], [0, 50, 100, 90]]]

function draw(steps: readonly Step[], lines = [FIRST!]) {
  const all: Step[] = [['beginText'], ['setFont', 'F1', 10], ...steps, ['endText']]
  const list = {
    fnArray: all.map(([name]) => OPERATIONS[name]),
    argsArray: all.map(([, ...operands]) => operands),
  }
  const leaving = new LeavingOut(PAGE, LAYERS, lines, name => name === 'scan')
  const drawn = all.filter((_step, i) => leaving.draws(i, list))
  const texts = drawn.flatMap(([name, glyphs]) =>
    name === 'showText' ? (glyphs as { unicode: string }[]).map(glyph => glyph.unicode).join('') : [],
  )
  return { texts, gone: [...leaving.gone()] }
}

// Text without a new position goes or stays as one: 17 letters of 5 reach from x 20 to 105, past
// the cover's end at 60, so even the first ones stay. Under a scan the line is dropped but not
// reported, hence both lists are empty.
test.each<[string, Step[], string[], string[]]>([
  [
    'a line goes, and the next one stays',
    [at(20, 100), show('old'), at(20, 88), show('next')],
    ['next'],
    ['line 1'],
  ],
  ['a line in pieces', [at(20, 100), show('o'), show('ld'), at(40, 100), show('er')], [], ['line 1']],
  [
    'what is drawn on from it keeps its place',
    [at(20, 100), show('old line and more')],
    ['old line and more'],
    [],
  ],
  ['what was read in a scan', [['setTextRenderingMode', 3], at(20, 100), show('old')], ['old'], []],
  ['what a scan hides', [at(20, 100), show('old'), ...paint('scan')], [], []],
  [
    'what only the cropped part of a picture would hide',
    [at(20, 100), show('old'), ...cutToBottom, ...paint('scan')],
    [],
    ['line 1'],
  ],
  ['what a stamp is put on', [at(20, 100), show('old'), ...paint('stamp')], [], ['line 1']],
  ['a line that is drawn otherwise', [at(20, 88), show('next')], ['next'], []],
])('%s', (_name, steps, texts, gone) => {
  expect(draw(steps)).toEqual({ texts, gone })
})

test('the value of a field goes, and the page keeps what stands there', () => {
  // The field's origin (20, 97) and its own (0, 3) put the value at (20, 100), right on the page's
  // text, so only `isValue` tells them apart.
  const field: Step[] = [
    ['beginAnnotation', '1R', [20, 97, 60, 109], [1, 0, 0, 1, 20, 97], [1, 0, 0, 1, 0, 0]],
    ['setFont', 'F1', 10],
    at(0, 3),
    show('value'),
    ['endAnnotation'],
  ]
  const steps = [at(20, 100), show('page'), ...field]
  expect(draw(steps, [{ ...FIRST!, isValue: true }])).toEqual({ texts: ['page'], gone: ['line 1'] })
  expect(draw(steps)).toEqual({ texts: ['value'], gone: ['line 1'] })
})

test('a mark that stands in the box of another line goes with its own', () => {
  // The mark's middle, 45 + 2.5 = 47.5, is inside the first line's box; the outlier claims it for
  // the second.
  const mark = { ...SECOND!, outliers: [[47.5, 97]] as const }
  const steps = [at(45, 100), show('ّ'), at(20, 100), show('old'), at(20, 88), show('next')]
  expect(draw(steps, [mark])).toEqual({ texts: ['old'], gone: ['line 2'] })
})

test('dots that are named as blanks go with their letters', () => {
  // The blank at 101 is in the first line's box and is dropped; the one at 89 is below it and
  // stays.
  const steps = [at(20, 100), show('old'), at(22, 101), show(' '), at(22, 89), show(' ')]
  expect(draw(steps)).toEqual({ texts: [' '], gone: ['line 1'] })
  expect(draw(steps.slice(2)).gone).toEqual([]) // they tell nothing of the line itself
})

test('the dots that a line was written on stay', () => {
  const steps = [at(20, 96), show('....'), at(20, 100), show('old')]
  // The middles of the four dots, which stand at 101; those of the letters are at 97, so the
  // letters are not held back.
  const written = { ...FIRST!, ground: [22.5, 27.5, 32.5, 37.5].map(x => [x, 101] as const) }
  expect(draw(steps, [written])).toEqual({ texts: ['....'], gone: ['line 1'] })
})

test.each(['☐X', 'X☐'])('of two signs with one middle only that of the line goes: %s', ([...signs]) => {
  // The third number says which sign drawn at that place belongs to the line: 2 for ☐X, 1 for X☐.
  const written = { ...FIRST!, ground: [[22.5, 97, signs.indexOf('X') + 1]] as const }
  const steps = signs.flatMap(sign => [at(20, 100), show(sign)])
  expect(draw(steps, [written])).toEqual({ texts: ['☐'], gone: ['line 1'] })
})

test('a picture goes without the words and lines on it, and is drawn apart from them for its new place', () => {
  const all: Step[] = [
    ['constructPath', 22, [null]],
    ['save'],
    ['transform', 100, 0, 0, 100, 0, 50],
    ['paintImageXObject', 'photograph'],
    ['restore'],
    ['beginText'],
    ['setFont', 'F1', 10],
    at(20, 100),
    show('caption'),
  ]
  const list = {
    fnArray: all.map(([name]) => OPERATIONS[name]),
    argsArray: all.map(([, ...operands]) => operands),
  }
  const place = { x: 0, y: 50, w: 100, h: 100 }
  const leaving = new LeavingOut(PAGE, LAYERS, [], () => true, [{ key: 'picture', place, src: null }])
  const layers = new PictureLayers(PAGE, LAYERS, place)
  // Both layers let through what paints nothing, such as `save` and `transform`, so only painting
  // operations are compared.
  const painted = (draws: Draws) =>
    all.flatMap(([name], i) => (/paint|show|Path/.test(name) && draws(i, list) ? name : []))
  expect(painted(leaving.draws)).toEqual(['constructPath', 'showText'])
  expect([...leaving.gone()]).toEqual(['picture'])
  expect(painted(layers.alone)).toEqual(['paintImageXObject'])
  expect(painted(layers.above)).toEqual(['showText'])
})

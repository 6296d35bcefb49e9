/*
 * Checks the picture helpers on plain values and small hand-built byte arrays, so no real picture
 * is ever decoded. Stored looks and crops go in as JSON text, and the expected results show what
 * survives reading and how it turns into filter text. Pixel functions change their input in place,
 * so each of those tests builds its own pixels and looks at them afterwards. File headers are put
 * together byte by byte to decide which pictures get redrawn.
 */
import { describe, expect, test } from 'vitest'
import { cropOf, cropped, ratioCrop } from './crop'
import { typeToDraw } from './insert'
import { colorFilter, lookOf, outerShadows } from './look'
import { convolve, edgeSeeds, floodClear, mapColors, type Pixels } from './pixels'
import { bakePictures } from './process'

// Bad or neutral entries drop out one by one, while numbers beyond their range are pulled to its
// end: contrast 900 becomes 100. A border with an unusable colour stays, in black.
test.each<[string, unknown, object]>([
  ['nothing', null, {}],
  ['unreadable', 'oops', {}],
  ['neutral values', '{"brightness":0,"saturation":100,"tone":0,"soft":0,"shape":"rect"}', {}],
  ['grey', '{"saturation":0}', { saturation: 0 }],
  ['too much', '{"contrast":900,"tone":7,"reflect":3}', { contrast: 100, tone: 2, reflect: 1 }],
  ['unknown rows', '{"shape":"blob","shadow":"toString","glow":1,"recolor":null}', {}],
  [
    'style text for a colour',
    '{"border":{"color":"red;}","width":3,"dash":"x"}}',
    { border: { color: '#000000', width: 3 } },
  ],
  ['text for numbers', '{"brightness":"1) url(x","border":{"width":"3"}}', {}],
])('a stored look: %s', (_name, fx, look) => {
  expect(lookOf({ fx })).toEqual(look)
})

test('colours and shadows as filter functions', () => {
  expect(colorFilter({})).toBe('')
  expect(colorFilter({ brightness: 20, contrast: -40, saturation: 0, tone: -2, recolor: 'gray' })).toBe(
    'brightness(1.2) contrast(0.6) saturate(0) hue-rotate(-18deg) saturate(1.12) grayscale(1)',
  )
  // The shadow comes first although the look names the glow first. CSS applies filters in
  // sequence, so the glow also surrounds the shadow.
  expect(outerShadows({ glow: 'gold', shadow: 'outer' }, 2)).toEqual([
    'drop-shadow(8px 8px 8px rgba(0,0,0,0.45))',
    'drop-shadow(0px 0px 14px #f2b705)',
  ])
})

test('a crop always leaves something', () => {
  expect(cropOf({ crop: '{"l":10}' })).toEqual({ t: 0, r: 0, b: 0, l: 10 })
  expect(cropped(cropOf({ crop: '{"l":"a","t":-4}' }))).toBe(false)
  // 60 and 60 would hide 120 per cent; the sum is held at 99, so a strip of 1 per cent remains.
  const { t, b } = cropOf({ crop: '{"t":60,"b":60}' })
  expect(t + b).toBe(99)
  // A square out of 400 x 300 drops 100 px of width, 25 per cent, half on each side.
  expect(ratioCrop({ width: 400, height: 300 }, 1)).toEqual({ t: 0, r: 12.5, b: 0, l: 12.5 })
})

describe('pixels', () => {
  const flat = (width: number, height: number, ...colors: number[][]): Pixels => {
    const data = new Uint8ClampedArray(width * height * 4)
    for (let i = 0; i < width * height; i++) data.set([...colors[i % colors.length], 255], i * 4)
    return { width, height, data }
  }
  // The weights add up to 1, so an even area keeps its colour and only the offset shows: 10 + 40 =
  // 50.
  const EMBOSS = [-2, -1, 0, -1, 1, 1, 0, 1, 2]

  test('weights leave the outermost pixels alone', () => {
    const small = flat(2, 2, [10, 20, 30])
    convolve(small, EMBOSS, 40)
    expect(small).toEqual(flat(2, 2, [10, 20, 30]))
    const pixels = flat(3, 3, [10, 20, 30])
    convolve(pixels, EMBOSS, 40)
    // Bytes 16 to 19 are pixel 4, the centre and the only one with eight neighbours.
    expect([...pixels.data.slice(16, 20)]).toEqual([50, 60, 70, 255])
    expect([...pixels.data.slice(0, 4)]).toEqual([10, 20, 30, 255])
  })

  test('poster steps', () => {
    const pixels = flat(2, 1, [31, 32, 96], [224, 0, 255])
    // Halves round up, so 32 gives 64 and 96 gives 128; 224 gives 256, which the clamped table
    // stores as 255.
    mapColors(pixels, value => Math.round(value / 64) * 64)
    expect([...pixels.data]).toEqual([0, 64, 128, 255, 255, 0, 255, 255])
  })

  test('only the background that touches the edges goes', () => {
    const [w, k] = [
      [255, 255, 255],
      [0, 0, 0],
    ]
    // A black ring around one white pixel. The flood moves in four directions and cannot cross the
    // ring, so the centre stays opaque.
    const ring = [w, w, w, w, w, w, k, k, k, w, w, k, w, k, w, w, k, k, k, w, w, w, w, w, w]
    const pixels = flat(5, 5, ...ring)
    floodClear(pixels, 30, edgeSeeds(5, 5))
    const seen = Array.from({ length: 25 }, (_, i) => (pixels.data[i * 4 + 3] ? '#' : '.')).join('')
    expect(seen).toBe('......###..###..###......')
  })
})

describe('pictures that are drawn anew on their way in', () => {
  const png = (...chunks: [name: string, bytes: number[]][]) => [
    ...[0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10],
    ...chunks.flatMap(([name, bytes]) => [0, 0, 0, bytes.length, ...Buffer.from(name), ...bytes, 0, 0, 0, 0]),
  ]
  // Big-endian sizes: 16 * 256 + 1 = 4097 wide, 8 * 256 = 2048 high.
  const head: [string, number[]] = ['IHDR', [0, 0, 16, 1, 0, 0, 8, 0, 8, 6, 0, 0, 0]]

  // The additional 0xff before the frame marker is a legal fill byte that a reader has to skip.
  const jpeg = (width: number, ...before: number[]) => [
    ...[0xff, 0xd8, 0xff, 0xe2, 0, 4, 1, 1, ...before],
    ...[0xff, 0xff, 0xc2, 0, 11, 8, 8, 0, width >> 8, width & 255, 3, 0, 0],
  ]
  // A big-endian Exif block whose single entry, tag 0x0112, holds the orientation.
  const held = (orientation: number) => [
    ...[0xff, 0xe1, 0, 34, ...Buffer.from('Exif\0\0MM\0*'), 0, 0, 0, 8, 0, 1],
    ...[1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0],
  ]

  // The width limit lies between 4096 and 4097, but orientation 6 asks for drawing even below it.
  // A segment of length 0 must end the search instead of looping.
  test.each<[string, number[], string | null]>([
    ['large PNG', png(head, ['IDAT', []]), 'image/png'],
    ['large animated PNG', png(head, ['acTL', [0]], ['IDAT', []]), null],
    ['large JPEG behind a profile', jpeg(4097), 'image/jpeg'],
    ['photograph', jpeg(4096, ...held(1)), null],
    ['photograph that lies on its side', jpeg(4096, ...held(6)), 'image/jpeg'],
    ['cut JPEG', jpeg(4097).slice(0, 6), null],
    ['JPEG that goes nowhere', [0xff, 0xd8, 0xff, 0xe2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0], null],
    ['GIF', [...Buffer.from('GIF89a'), ...Array(30).fill(1)], null],
    ['empty file', [], null],
  ])('%s', (_name, bytes, type) => {
    expect(typeToDraw(Uint8Array.from(bytes))).toBe(type)
  })
})

test('a document without looks comes back equal', async () => {
  const doc = {
    type: 'doc',
    content: [{ type: 'image', attrs: { src: 'x', fx: null } }, { type: 'paragraph' }],
  }
  expect(await bakePictures(doc)).toEqual(doc)
})

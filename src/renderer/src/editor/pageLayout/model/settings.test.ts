/*
 * Checks how layout settings are cleaned, shared and turned into page measures. Raw records from
 * files go through `sanitizeLayout`; stored ones are written and read back through a Yjs map,
 * where edits from several sides have to merge. The geometry and band tests need no document: they
 * lay a small patch over `DEFAULT_LAYOUT` and compare the result with worked pixel values or
 * texts.
 */
import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { DEFAULT_NOTES } from '../../references/model/notes'
import {
  bandParts,
  changedSettings,
  cleanColumns,
  columnGeometry,
  DEFAULT_LAYOUT,
  type DocLayout,
  effectiveLayout,
  nearestPageSize,
  ONE_COLUMN,
  pageBox,
  pageDimensions,
  pageNumberText,
  presetColumns,
  readLayout,
  sanitizeLayout,
  writeLayout,
} from '.'

/**
 * `as const` keeps `kind` and `layout` as literal types, so the object fits the watermark setting
 * without a cast.
 */
const textMark = (text: string) =>
  ({
    kind: 'text',
    text,
    font: 'Calibri',
    size: 0,
    color: '#C0C0C0',
    semitransparent: true,
    layout: 'diagonal',
  }) as const

/**
 * The merge is shallow: a nested setting in the patch, such as `columns`, replaces the whole
 * default.
 */
const layoutWith = (patch: Partial<DocLayout>): DocLayout => ({ ...DEFAULT_LAYOUT, ...patch })

// Each row is a name, the raw input and what survives. Lengths out of range are clamped (50
// becomes 76), but a wrong type, an unknown choice or a start number of 1,000,000 drops the field.
// `constructor` guards against finding paper sizes through inherited object keys.
test.each<[string, unknown, object]>([
  ['nothing', undefined, {}],
  ['a number', 7, {}],
  ['known paper', { size: 'Letter' }, { size: 'Letter' }],
  ['unknown paper', { size: 'letter', orientation: 'askew' }, {}],
  ['what every record has by birth', { size: 'constructor' }, {}],
  ['custom sides in their range', { customW: 50, customH: 3000 }, { customW: 76, customH: 2100 }],
  ['halves upwards', { customW: 100.5, pageNumberStart: 2.5 }, { customW: 101, pageNumberStart: 3 }],
  ['margins', { marginTop: -5, marginLeft: 500, marginRight: '9' }, { marginTop: 0, marginLeft: 400 }],
  [
    'long texts',
    { header: 'x'.repeat(600), citationStyle: 'y'.repeat(30) },
    { header: 'x'.repeat(500), citationStyle: 'y'.repeat(20) },
  ],
  ['colours', { pageColor: '#12ab9F' }, { pageColor: '#12ab9F' }],
  ['no other colours', { pageColor: '#12ab9F ' }, {}],
  ['a first page number that is none', { pageNumberStart: 1_000_000 }, {}],
  ['columns that are none', { columns: null }, { columns: ONE_COLUMN }],
  [
    'columns as a section break holds them',
    { columns: '{"count":2}' },
    { columns: { ...ONE_COLUMN, count: 2, preset: 'custom' } },
  ],
  [
    'properties',
    { properties: { author: 'X', foo: 1 } },
    { properties: { subject: '', author: 'X', keywords: '', category: '', status: '', comments: '' } },
  ],
])('settings of a file keep %s', (_name, raw, clean) => {
  // `toEqual` ignores keys whose value is undefined, so this doesn't tell a dropped field from one
  // left undefined.
  expect(sanitizeLayout(raw)).toEqual(clean)
})

test('two devices that change different fields both keep their change', () => {
  const [a, b] = [new Y.Doc(), new Y.Doc()]
  expect(readLayout(a)).toEqual(DEFAULT_LAYOUT)
  writeLayout(a, { marginTop: 10 })
  writeLayout(b, { orientation: 'landscape' })
  // The second update is encoded after the first is applied, so it already carries both changes.
  // They survive because each field is its own map entry; one stored object would let one device
  // overwrite the other.
  Y.applyUpdate(a, Y.encodeStateAsUpdate(b))
  Y.applyUpdate(b, Y.encodeStateAsUpdate(a))
  expect(readLayout(a)).toEqual({ ...DEFAULT_LAYOUT, marginTop: 10, orientation: 'landscape' })
  expect(readLayout(b)).toEqual(readLayout(a))
})

describe('the page', () => {
  test('its gutter belongs to one margin', () => {
    // `toBe` demands the same object back when nothing needs adjusting, not an equal copy.
    expect(effectiveLayout(DEFAULT_LAYOUT)).toBe(DEFAULT_LAYOUT)
    expect(effectiveLayout(layoutWith({ gutter: 30 })).marginLeft).toBe(126)
    expect(effectiveLayout(layoutWith({ gutter: 30, gutterPos: 'top' }))).toMatchObject({
      marginTop: 126,
      marginLeft: 96,
    })
  })

  test('its text stands clear of a header and a footer that reach out of their margins', () => {
    // The bands start 47 px from the edge, beyond the 40 px margins, so any band with content must
    // push the text inwards. Empty bands leave 40, and a margin of 96 is already clear.
    const low = { marginTop: 40, marginBottom: 40, headerDistance: 47, footerDistance: 47 }
    const marginsOf = (patch: Partial<DocLayout>) => {
      const { marginTop, marginBottom } = effectiveLayout(layoutWith({ ...low, ...patch }))
      return [marginTop, marginBottom]
    }
    expect(marginsOf({})).toEqual([40, 40])
    expect(marginsOf({ headerLeft: 'Report' })).toEqual([65, 40])
    expect(marginsOf({ pageNumbers: true, footerLine: true })).toEqual([40, 71])
    expect(marginsOf({ pageNumbers: true, marginBottom: 96 })).toEqual([40, 96])
  })

  // `as never` gets values past the compiler that a stored record could still hold, since
  // `readLayout` doesn't clean. The gutter of 800 alone is wider than A4's 794.
  test.each<[string, Partial<DocLayout>]>([
    ['margins wider than the paper', { marginLeft: 400, marginRight: 500, marginTop: 5000 }],
    ['a small paper', { size: 'Custom', customW: 76, customH: 76 }],
    [
      'values of another version',
      { marginLeft: Number.NaN, marginTop: '9' as never, size: 'Foo' as never, gutter: 800 },
    ],
  ])('has room for text with %s', (_name, patch) => {
    const { textW, contentH } = pageBox(effectiveLayout(layoutWith(patch)))
    expect(textW).toBeGreaterThan(30)
    expect(contentH).toBeGreaterThan(30)
  })

  test('knows its paper', () => {
    expect(pageDimensions(layoutWith({ orientation: 'landscape' }))).toEqual({ w: 1123, h: 794 })
    expect([nearestPageSize(1123, 794), nearestPageSize(800, 1100), nearestPageSize(Number.NaN, 1)]).toEqual([
      'A4',
      'A4',
      'A4',
    ])
  })
})

// The total is 5 pages throughout. A start number shifts both figures: from 10, page 2 shows 2 +
// 10 - 1 = 11 and the total 5 + 10 - 1 = 14. Roman numerals have no zero, so 0 stays a digit.
test.each<[Partial<DocLayout>, number, string]>([
  [{}, 3, '3'],
  [{ pageNumberFormat: 'arabic' }, 13, '١٣'],
  [{ pageNumberFormat: 'roman' }, 1999, 'mcmxcix'],
  [{ pageNumberFormat: 'roman', pageNumberStart: 0 }, 1, '0'],
  [{ pageNumberFormat: 'pageOfPages', pageNumberStart: 10 }, 2, 'صفحة 11 من 14'],
  [{ pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' }, 2, 'Page 2 of 5'],
])('page number %j of page %i is %s', (patch, page, shown) => {
  expect(pageNumberText(layoutWith(patch), page, 5)).toBe(shown)
})

test('bands hold their texts, the values and the number', () => {
  const layout = layoutWith({
    header: '{title} $&',
    footer: 'Report',
    pageNumbers: true,
    firstPageDifferent: true,
  })
  // `$1` and `$&` have a special meaning in the replacement string of `String.replace`; the title
  // must come through literally.
  const values = { title: '$1{date}', date: 'today' }
  expect(bandParts(layout, 'footer', 3, 9, values).center).toBe('Report — 3')
  expect(bandParts(layout, 'footer', 1, 9, values).center).toBe('')
  expect(bandParts(layout, 'header', 3, 9, values).center).toContain('$1')
})

test('columns keep within the text', () => {
  const three = { ...ONE_COLUMN, count: 3 }
  const rounded = (boxes: { x: number; w: number }[]) =>
    boxes.map(({ x, w }) => [Math.round(x), Math.round(w)])
  // Two gaps of 48 leave 504 of the 600 px, so 168 for each column.
  expect(rounded(columnGeometry(three, 600, false))).toEqual([
    [0, 168],
    [216, 168],
    [432, 168],
  ])
  expect(columnGeometry(three, 600, true)[0].x).toBe(432)
  expect(columnGeometry({ ...ONE_COLUMN, count: 2, spacing: 500 }, 600, false)[0].w).toBe(225)
  const wide = { ...ONE_COLUMN, count: 2, equal: false, widths: [400, 300], spacings: [48] }
  // 400 + 48 + 300 is 748, so widths and gap alike shrink by 600/748: the second column starts at
  // 359 and is 241 wide.
  expect(rounded(columnGeometry(wide, 600, false))[1]).toEqual([359, 241])
  expect(presetColumns('left', 600)).toMatchObject({ widths: [177, 375], spacings: [48], equal: false })
  // A count or spacing out of range falls back to that of `ONE_COLUMN`, while a bad width becomes
  // 0 and keeps its place in the list.
  expect(cleanColumns({ count: 14, spacing: 600, widths: [6000] })).toEqual({ ...ONE_COLUMN, widths: [0] })
})

test('a dialog writes the settings that its user changed, and what others made of them meanwhile stays', () => {
  const ydoc = new Y.Doc()
  const seen = { marginTop: 96, size: 'A4', notes: DEFAULT_NOTES, watermark: textMark('Draft') } as const
  // Stands for edits by others while the dialog is open: each differs from `seen`, which the
  // dialog started from.
  writeLayout(ydoc, {
    size: 'Letter',
    notes: { ...DEFAULT_NOTES, endStart: 5 },
    watermark: { kind: 'picture', src: 'data:,', scale: 0, washout: true },
  })
  const made = {
    ...seen,
    marginTop: 50,
    notes: { ...DEFAULT_NOTES, footStart: 3 },
    watermark: textMark('Secret'),
  }
  expect(changedSettings(ydoc, seen, seen)).toEqual({})
  // `size` is absent because the user left it alone. The notes merge key by key, keeping both
  // `footStart` and `endStart`; the watermark is now a picture, so the user's text mark is taken
  // whole instead of being mixed with it.
  expect(changedSettings(ydoc, seen, made)).toEqual({
    marginTop: 50,
    notes: { ...DEFAULT_NOTES, footStart: 3, endStart: 5 },
    watermark: textMark('Secret'),
  })
})

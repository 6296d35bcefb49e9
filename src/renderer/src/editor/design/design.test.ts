// @vitest-environment happy-dom
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { COLOR_SCHEMES, cleanColorScheme, FONT_SCHEMES, mix, resolveColor } from '../../themes'
import {
  cleanDesign,
  cleanPageBorder,
  cleanPageFill,
  cleanStyleSet,
  cleanWatermark,
  DEFAULT_DESIGN,
  designCss,
  designOf,
  headingLooks,
  readDefaultDesign,
  readSaved,
  STYLE_SETS,
  saveDefaultDesign,
  savedColorSchemes,
  savedWatermarks,
  saveWatermark,
  THEMES,
  writeSaved,
} from '.'

/**
 * Taken by position: the first is the scheme that designOf falls back to, and expected colours
 * below belong to these two rows, so reordering COLOR_SCHEMES breaks them.
 */
const [scheme, office] = COLOR_SCHEMES
const PNG = 'data:image/png;base64,'
/**
 * The length is that of the whole string, prefix included, as MAX_IMAGE counts it.
 */
const pictureOf = (length: number) => PNG.padEnd(length, 'A')

test('every theme names rows that exist', () => {
  // A wrong style set id would go unnoticed in use, because designOf quietly takes the first set
  // instead.
  for (const theme of THEMES) {
    expect(COLOR_SCHEMES.map(({ id }) => id)).toContain(theme.colors)
    expect(FONT_SCHEMES.map(({ id }) => id)).toContain(theme.fonts)
    expect(STYLE_SETS.map(({ id }) => id)).toContain(theme.styleSet)
  }
  // The built-in rows must pass the cleaners that stored ones go through. Only acceptance is
  // tested, not that the rows come out unchanged.
  expect(COLOR_SCHEMES.every(row => cleanColorScheme(row))).toBe(true)
  expect(STYLE_SETS.every(row => cleanStyleSet(row))).toBe(true)
})

// Levels count from 1. The rows follow what six() hands down: in 'linesDistinct' level two turns
// the line from both to bottom but keeps its colour, and in 'word2003' level five gets 11 from the
// cap and is upright since level three took italic back.
test.each([
  ['word2003', 5, { size: 11, italic: false }],
  ['word2003', 6, { size: 11, italic: true }],
  ['elegant', 2, { caps: true, line: undefined }],
  ['linesDistinct', 2, { line: 'bottom', lineColor: 'accent1' }],
  ['linesDistinct', 6, { line: undefined }],
  ['title', 4, { size: 12 }],
  ['title', 5, { size: 11 }],
  ['shaded', 3, { shade: undefined, bold: true }],
])('style set %s, level %d', (id, level, look) => {
  expect(STYLE_SETS.find(set => set.id === id)!.headings[level - 1]).toMatchObject(look)
})

// The dark accent has about three quarters of each channel of #0F6E6E: 110 becomes 83, which is 53
// in hex. Names that a scheme lacks give its dk2; toString is tried because a plain property
// lookup would find the method that objects inherit.
test.each([
  ['accent1Dark', scheme, '#0b5353'],
  ['accent1Tint', scheme, '#cadfdf'],
  ['lt2Dark', scheme, '#adadad'],
  ['soft', scheme, '#2B4C75'],
  ['soft', office, '#5a697c'],
  ['muted', office, '#666666'],
  ['accent6', office, '#70AD47'],
  ['accent7', office, office.dk2],
  ['toString', office, office.dk2],
])('the colour %s', (token, colors, color) => {
  expect(resolveColor(colors, token)).toBe(color)
})

describe('records from elsewhere', () => {
  // Each row has the stored value and what is left of it. Bad ids and sizes vanish, bad records
  // become null, and a bad font name is replaced without losing its record.
  test.each<[string, unknown, object]>([
    ['nothing', null, {}],
    ['bad ids and sizes', { themeId: 'a b', styleSet: 5, effect: 'boom', bodySize: '12' }, {}],
    ['a size out of range', { bodySize: 200 }, { bodySize: 11 }],
    ['five accents', { colorScheme: { ...office, accents: office.accents.slice(1) } }, { colorScheme: null }],
    ['a style set of five', { customStyleSet: { headings: [1, 2, 3, 4, 5] } }, { customStyleSet: null }],
    [
      'a font that ends the rule',
      { fontScheme: { id: 'x', name: 'n', heading: "a'}", body: 'Amiri' } },
      {
        fontScheme: { id: 'x', name: 'n', heading: 'Calibri', body: 'Amiri' },
      },
    ],
  ])('%s', (_name, stored, clean) => {
    expect(cleanDesign(stored)).toEqual(clean)
  })

  // The 'x' stands seventh, so it is cut off before it could spoil the record; id, name and both
  // link colours are filled in.
  test('colours keep the first six accents and get what is missing', () => {
    const { dk2, lt2, accents } = office
    expect(cleanColorScheme({ dk2, lt2, accents: [...accents, 'x'] })).toEqual({
      id: 'custom',
      name: 'مخصص',
      dk2,
      lt2,
      accents,
      hlink: '#0563C1',
      folHlink: '#954F72',
    })
  })

  test('headings', () => {
    // Each field is wrong in its own way: 100 is above 96, accent7 is no colour of a scheme, and
    // the line and alignment are not in their lists. Underline is dropped even when true.
    const bad = { size: 100, color: 'accent7', line: 'left', align: 'right', underline: true }
    const [first] = cleanStyleSet({ headings: [bad, null, 1, 'x', [], {}] })!.headings
    // toEqual passes over undefined fields, so the ones that were taken out need no mention here.
    expect(first).toEqual({
      size: 12,
      color: 'dk2',
      bold: false,
      italic: false,
      caps: false,
      before: 0,
      after: 0,
    })
  })

  test('watermarks', () => {
    expect(cleanWatermark({ kind: 'text', text: '  ' })).toBeUndefined()
    expect(cleanWatermark({ kind: 'text', text: 'س'.repeat(200) })).toMatchObject({
      text: 'س'.repeat(120),
      semitransparent: true,
      layout: 'diagonal',
    })
    // 4194304 is exactly MAX_IMAGE; one character more is refused on the next line.
    expect(cleanWatermark({ kind: 'picture', src: pictureOf(4194304) })).toMatchObject({ washout: true })
    expect(cleanWatermark({ kind: 'picture', src: pictureOf(4194305) })).toBeUndefined()
    expect(cleanWatermark({ kind: 'picture', src: 'data:image/svg+xml;base64,AAAA' })).toBeUndefined()
  })

  test('page fills and borders', () => {
    // An angle out of range goes back to the usual 180 and is not clamped to 360.
    expect(cleanPageFill({ kind: 'gradient', from: '#ffffff', to: '#000000', angle: 400 })).toMatchObject({
      angle: 180,
    })
    expect(cleanPageFill({ kind: 'gradient', from: '#ffffff', to: 'red' })).toBeUndefined()
    // Sides that are given but empty mean no side at all, so the border is refused. In the next
    // case they are missing, which gives all four.
    expect(cleanPageBorder({ sides: {} })).toBeUndefined()
    // Both numbers miss their range, 0.25 to 31 for the width and 0 to 31 for the offset, so they
    // return to 1 and 24.
    expect(cleanPageBorder({ width: 0.1, offset: 40 })).toEqual({
      setting: 'box',
      style: 'single',
      art: '',
      color: '#000000',
      width: 1,
      sides: { top: true, right: true, bottom: true, left: true },
      applyTo: 'all',
      offsetFrom: 'page',
      offset: 24,
    })
  })
})

test('a set that does not exist gives the default one; changed styles take the place of the design', () => {
  // 'custom' fails here because DEFAULT_DESIGN has no customStyleSet. toBe can hold since
  // withModifiedStyles returns the design untouched when there are no named styles.
  for (const styleSet of ['custom', 'gone']) {
    expect(designOf({ ...DEFAULT_DESIGN, styleSet }).set).toBe(STYLE_SETS[0])
  }
  const namedStyles = [
    { id: 'p', name: 'عادي', size: 14, after: 0, font: 'Amiri' },
    { id: 'h2', name: 'عنوان 2', color: '#ff0000', bold: false },
  ]
  // The size and the distance after come from style p, while before and line stay those of the
  // set's body.
  const design = designOf({ styleSet: 'linesDistinct', namedStyles })
  expect(design).toMatchObject({ bodySize: 14, spacing: { before: 0, after: 0, line: 1.15 } })
  // Style p changes the body font only; headings would follow it just for the theme id 'file'.
  expect(design.fonts).toMatchObject({ heading: 'Calibri', body: 'Amiri' })
  expect(design.set.headings[1]).toMatchObject({ color: '#ff0000', bold: false, line: 'bottom', size: 13 })
  // The catalog row is shared by all documents, so the red of this one must land in a copy.
  expect(STYLE_SETS.find(({ id }) => id === 'linesDistinct')!.headings[1].color).toBe('accent1')
})

test('the style sheet of the default design', () => {
  // One rule stands on each line, and h1 is at index 5, which leaves six lines from there to the
  // end.
  const rules = designCss(designOf({})).split('\n')
  expect(rules).toHaveLength(11)
  expect(rules[0]).toContain("font-size: 11pt; line-height: 1.15; --doc-font: 'Calibri'")
  expect(rules[5]).toBe(
    ".doc-content h1 { font-family: 'Calibri', Calibri, 'Segoe UI', Arial, sans-serif; font-size: 20pt;" +
      ' font-weight: 700; font-style: normal; color: #1F3A5F; margin-top: 18pt; margin-bottom: 6pt; text-transform: none }',
  )
  // The second argument takes the place of .doc-content in the selectors.
  const shaded = designCss(designOf({ styleSet: 'shaded', paragraphSpacing: { line: 1 } }), 'body')
  expect(shaded).toContain('body h6 { line-height: 1 }')
  expect(shaded).toContain('background: #0F6E6E; padding: 3pt 6pt }')
  // headingLooks gives colours resolved, in capitals and without the hash, and the size as pt.
  expect(headingLooks(designOf({ styleSet: 'word2013' }))[0]).toMatchObject({ pt: 16, color: '0B5353' })
  // Half of 255 is 127.5, which rounds up to 128, or 80 in hex.
  expect(mix('#000000', '#ffffff', 0.5)).toBe('#808080')
})

describe('saved choices', () => {
  // The tests share one storage and the user 'u', so it is emptied before each.
  beforeEach(() => localStorage.clear())

  test('what is damaged stays out of the galleries', () => {
    writeSaved('colors', 'u', [office, { ...office, accents: [] }])
    expect(savedColorSchemes('u')).toEqual([office])
    expect(savedColorSchemes('other')).toEqual([])
    // Text that does not parse, and text that parses to something other than a list or a record
    // with fields; both readers must answer with their empty value and not throw.
    for (const text of ['oops', '{}', 'null']) {
      localStorage.setItem('quorvel:design-colors:u', text)
      localStorage.setItem('quorvel:design-default:u', text)
      expect([readSaved('colors', 'u'), readDefaultDesign('u')]).toEqual([[], {}])
    }
  })

  test('a default design leaves out what belongs to one document', () => {
    const watermark = { kind: 'text' as const, text: 'مسودة' } as any
    saveDefaultDesign('u', { ...DEFAULT_DESIGN, colorScheme: office, watermark })
    expect(readDefaultDesign('u')).toMatchObject({ colorScheme: office, bodySize: 11 })
    expect(readDefaultDesign('u')).not.toHaveProperty('watermark')
  })

  test('a refused write is told', async () => {
    const watermark = cleanWatermark({ kind: 'text', text: 'سري' })!
    // Saved while storage still works, so the last line can tell that the refused writes left it
    // alone.
    await saveWatermark('u', watermark)
    const full = {
      getItem: (key: string) => window.localStorage.getItem(key),
      setItem: () => {
        throw new Error('quota')
      },
    }
    vi.stubGlobal('localStorage', full)
    // saveWatermark reports the failure as a rejected promise, writeSaved by throwing at once, so
    // callers have to catch them differently.
    await expect(saveWatermark('u', watermark)).rejects.toThrow('quota')
    expect(() => writeSaved('watermarks', 'u', [])).toThrow('quota')
    // The real storage has to be back before the saved list is read.
    vi.unstubAllGlobals()
    expect(savedWatermarks('u')).toEqual([watermark])
  })
})

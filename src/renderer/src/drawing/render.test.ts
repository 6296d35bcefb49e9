import { afterEach, describe, expect, test, vi } from 'vitest'
import { type DrawingSpec, defaultShape, renderDrawing, setDrawingTheme, themeColorNow } from '.'
import { INK } from './theme'

const PLAIN = { accent: '#0f6e6e', font: 'Calibri', effect: 'none', isDefault: true }

/**
 * The markup starts behind the first comma of the data URL and is percent-encoded; width and
 * height pass through untouched.
 */
const draw = (spec: unknown) => {
  const { src, ...size } = renderDrawing(spec as DrawingSpec)
  return { ...size, svg: decodeURIComponent(src.slice(src.indexOf(',') + 1)) }
}
/**
 * Gives the words as they stand in the markup, still escaped, so an expected value has to be
 * written with &lt; and &amp;.
 */
const textsOf = (svg: string) => [...svg.matchAll(/<text[^>]*>([^<]*)/g)].map(match => match[1])

// Every letter 7 px wide at 12 px, so that geometry can be told in advance.
class EvenCanvas {
  font = ''
  getContext = () => this
  /**
   * The size is read from the font string last set, and a space must stand before it. Ten letters
   * at 24 px give 10 · 7 · 24 / 12 = 140.
   */
  measureText = (text: string) => ({
    width: (text.length * 7 * Number(/ ([\d.]+)px/.exec(this.font)![1])) / 12,
  })
}
// Imports run before this line, so a canvas created while a module loads would not be this one.
vi.stubGlobal('OffscreenCanvas', EvenCanvas)
afterEach(() => setDrawingTheme(PLAIN))

// Sizes include the room for the outline: the new line is 200 + 3 + 2 · 2 = 207 wide, and its 24
// become 31. A stroke of 50 is cut to 20, so 50 grows to 70.
test.each<[string, unknown, number, number]>([
  ['unknown shape', { kind: 'shape', shape: 'blob' }, 160, 110],
  ['new rectangle', defaultShape('rect'), 161.5, 111.5],
  ['new line', defaultShape('line'), 207, 31],
  ['new slanted line', defaultShape('diagonal'), 207, 107],
  ['low line', { kind: 'shape', shape: 'line', w: 200, h: 5 }, 204, 28],
  ['low slanted line', { kind: 'shape', shape: 'diagonal', w: 200, h: 5 }, 204, 14],
  ['numbers as text, too thick', { kind: 'shape', w: '50', h: 'x', strokeWidth: 50 }, 70, 130],
  ['two lines of WordArt', { kind: 'wordart', text: 'a\nb' }, 69, 176],
  ['hierarchy of one', { kind: 'smartart', layout: 'hierarchy', items: ['a', ' '] }, 560, 74],
  ['pyramid of seven', { kind: 'smartart', layout: 'pyramid', items: [...'abcdefg'] }, 560, 392],
  ['icon', { kind: 'icon', svg: '<svg width="5"/>' }, 96, 96],
  ['equation', { kind: 'equation', svg: '<svg/>', w: 31.5, h: 12 }, 31.5, 12],
  ['e-sign field', { kind: 'esign', field: 'signature' }, 240, 76],
  ['group without a size', { kind: 'group', w: 'wide', items: 'none' }, 1, 1],
  ['unknown kind', { kind: 'hologram' }, 160, 110],
  ['nothing', null, 160, 110],
])('size of %s', (_name, spec, width, height) => {
  expect(draw(spec)).toMatchObject({ width, height })
})

// Glow adds 20 to both sides, from 161.5 to 181.5. The stroke works out at three quarters of the
// accent, as 0x33 = 51 becomes 38 = 0x26. A font name with a quote and a brace gives way to the
// fallback fonts.
test('the theme colours shapes and its effect makes room for itself', () => {
  const before = renderDrawing(defaultShape('rect')).src
  setDrawingTheme({ accent: '#3366cc', font: "x'; }", effect: 'glow', isDefault: false })
  expect([themeColorNow('fill'), themeColorNow('stroke')]).toEqual(['#3366cc', '#264d99'])
  expect(draw(defaultShape('rect'))).toMatchObject({ width: 181.5, height: 131.5 })
  expect(draw({ ...defaultShape('rect'), text: 'a' }).svg).toContain("font-family=\"'Segoe UI', Tahoma")
  setDrawingTheme(PLAIN)
  // Compares the whole URL, so nothing of the other theme may linger.
  expect(renderDrawing(defaultShape('rect')).src).toBe(before)
})

test.each([
  ['#0f6e6e', '#ffffff'],
  ['#f79646', '#ffffff'], // its lighter neighbour alone would take dark words
  ['#ffca08', INK],
])('the boxes of a stack in %s share one ink', (accent, ink) => {
  setDrawingTheme({ accent, font: '', effect: 'none', isDefault: false })
  const { svg } = draw({ kind: 'smartart', layout: 'stack', items: ['a', 'b', 'c'] })
  const inks = [...svg.matchAll(/<text[^>]* fill="([^"]+)"/g)].map(([, fill]) => fill)
  expect(inks).toEqual([ink, ink, ink])
})

// The control character, the lone surrogate and U+FFFF vanish from the words while the whole emoji
// stays. A fill that would end its attribute is replaced by the theme colour; the short hex stroke
// is kept.
test('what a record brings along cannot break or leave the picture', () => {
  const text = 'a<b & "c"\u0001\ud83d 😀\uffff'
  const { svg } = draw({ ...defaultShape('rect'), w: 400, text, fill: 'red" onload="x', stroke: '#abc' })
  expect(textsOf(svg)).toEqual(['a&lt;b &amp; &quot;c&quot; 😀'])
  expect(svg).toContain('fill="#0f6e6e" stroke="#abc"')

  const png = 'data:image/png;base64,AAAA'
  const items = ['https://example.com/a.png', png, 'data:text/html,x'].map(src => ({
    src,
    w: 4,
    h: 4,
    rotate: 90,
  }))
  // Of four members only the inline PNG is drawn, and null does no harm. Its box is 4 × 4 at the
  // origin, so it turns about 2 2.
  const group = draw({ kind: 'group', w: 9, h: 9, items: [...items, null] }).svg
  expect(group.match(/href="[^"]*"/g)).toEqual([`href="${png}"`])
  expect(group).toContain('rotate(90 2 2)')

  // A picture with markup behind it counts as no signature, hence the cross. With a good picture,
  // the typed text is passed over.
  expect(draw({ kind: 'signature', signedImage: `${png}"/><script>` }).svg).toContain('✕')
  expect(draw({ kind: 'signature', signedImage: png, signedText: 'x' }).svg).toContain(`href="${png}"`)
  expect(draw({ kind: 'icon', svg: '<svg>\ud83d</svg>' }).svg).toBe('<svg></svg>')
})

test('a diagram with one Arabic text runs from right to left', () => {
  const first = (items: string[]) =>
    /<rect x="([\d.]+)"/.exec(draw({ kind: 'smartart', layout: 'list', items }).svg)
  // Each box is (560 − 24) / 3 = 178.67 wide. From right to left the first one takes the last
  // slot, at 2 · 190.67 = 381.33.
  expect(Number(first(['a', 'b', 'c'])![1])).toBe(0)
  expect(Number(first(['a', 'ب', 'c'])![1])).toBeCloseTo(381.33, 2)
  const process = draw({ kind: 'smartart', layout: 'process', items: ['a', 'b', 'c'] }).svg
  expect(process).toMatch(/M175\.33\d* 45L191\.33\d* 55/)
})

describe('charts', () => {
  // Categories are named c1, c2 and so on after the first series. Passing undefined also brings
  // this default, whereas an empty array stays empty.
  const chart = (type: string, values: number[][], categories = values[0]?.map((_, i) => `c${i + 1}`)) =>
    draw({
      kind: 'chart',
      type,
      title: 't',
      categories,
      series: values.map(values => ({ name: 's', values })),
    }).svg

  test('columns stand where the scale puts them', () => {
    const svg = chart('column', [
      [4, 7, 5, 9],
      [3, 5, 6, 4],
    ])
    expect(textsOf(svg).filter(text => /^\d+$/.test(text))).toEqual(['0', '2', '4', '6', '8', '10'])
    // The value 4 on a scale to 10 rises from 284 to 186.4, which is 24.4 px a unit. The straight
    // side ends 3 px earlier for the rounded corner.
    expect(svg).toMatch(/<path d="M69\.3 284\.0L69\.3 189\.4Q69\.3 186\.4/)
  })

  test('a pie shows the five largest and the rest as one', () => {
    // The first text is the title. The positive values add up to 49, so 10 gives 20%, and 5 + 4
    // give the 18% of the rest; −3 counts nowhere.
    const shares = textsOf(chart('pie', [[10, 9, 8, 7, 6, 5, 4, -3]])).slice(1)
    expect(shares).toEqual(['c1 20%', 'c2 18%', 'c3 16%', 'c4 14%', 'c5 12%', 'أخرى 18%'])
  })

  test.each<[string, string, number[][], string[] | undefined]>([
    ['no data', 'column', [], undefined],
    ['no categories', 'line', [[1]], []],
    ['nothing above zero', 'pie', [[0, -1]], undefined],
    ['extremes', 'area', [[1e308, -1e308, 5e-324, Number.NaN]], undefined],
    ['more bars than room', 'bar', [Array(200).fill(5), Array(200).fill(-5)], undefined],
  ])('%s draws without bad numbers', (_name, type, values, categories) => {
    expect(chart(type, values, categories)).not.toMatch(/NaN|Infinity|undefined/)
  })

  test('a long line of categories names every third, and names never leave the picture', () => {
    const names = textsOf(chart('line', [Array(30).fill(1)])).filter(text => text.startsWith('c'))
    expect(names).toEqual(['c1', 'c4', 'c7', 'c10', 'c13', 'c16', 'c19', 'c22', 'c25', 'c28'])
    expect(textsOf(chart('bar', [[1]], ['a very long name of one category'])).at(-1)).toMatch(/^a very.*…$/)
  })

  test('names stay broken between their words where one word is cut', () => {
    const names = [
      'Receptive vocabulary',
      'Matching/discrimination',
      'Early score',
      'Late score',
      'All of them',
      'None',
    ]
    const shown = textsOf(chart('column', [[1, 2, 3, 4, 5, 6]], names))
    expect(shown).toEqual(expect.arrayContaining(['Receptive', 'vocabulary']))
    // Only the long word with the slash may be shortened; the two-word names have to break at
    // their space instead.
    expect(shown.filter(text => text.endsWith('…'))).toHaveLength(1)
  })
})

import { expect, test } from 'vitest'
import { analyzePage, boldByDrawing, describeFont, isOtherTextAt, samplesIn, textBoxes } from './analysis'
import { clustersOf } from './clusters'
import { OPERATIONS } from './operations'

test.each([
  ['ABCDEF+Calibri-Bold', 'Calibri', true],
  ['TACTGM+NimbusRomNo9L-Medi', 'Times New Roman', true],
  ['NimbusRomNo9L-Regu', 'Times New Roman', false],
  ['SYCXJG+URWBookman-Demi', 'URWBookman', true],
  ['DAAAAA+LiberationSerif-Bold', 'Times New Roman', true],
  ['Liberation Sans Narrow', 'Liberation Sans Narrow', false],
  ['CMR10', 'Times New Roman', false],
  ['CMBX12', 'Times New Roman', true],
  ['CMTT9', 'Courier New', false],
  ['CMSansPro', 'CMSansPro', false],
  ['...', 'Arial', false],
])('text in %s is edited in %s', (name, family, bold) => {
  expect(describeFont({ name })).toMatchObject({ family, bold })
})

test('fonts are italic by any of the names for it', () => {
  const isItalic = (name: string) => describeFont({ name }).italic
  expect(
    ['Arial-BoldItalicMT', 'NimbusRomNo9L-ReguItal', 'MinionPro-It', 'CMTI10'].map(isItalic),
  ).not.toContain(false)
  expect(['Digital-7', 'Italiana-Regular', 'CMR10', 'Times-Roman'].map(isItalic)).not.toContain(true)
})

test('letters drawn under the name of a TrueType font that the page has are its bold', () => {
  const drawn = (name: string) => ({ name, type: 'Type3', isType3Font: true })
  const regular = { name: 'ABCDEF+Caveat-Regular', type: 'CIDFontType2' }
  const other = { name: 'ABCDEF+URWBookman-Light', type: 'Type1' }
  const isBold = boldByDrawing([regular, other, drawn('GHIJKL+Caveat-Regular')])
  const names = ['GHIJKL+Caveat-Regular', 'GHIJKL+URWBookman-Light', 'Amiri-Regular']
  expect([...names.map(drawn), regular].map(isBold)).toEqual([true, false, false, false])
})

test('a line looks as large as its letters, not as the strokes between them that their font names V', () => {
  const font = { loadedName: 'f1' }
  const drawn = [...'ةVل7'].map((text, i) => ({
    ...{ text, sign: `sign ${i}`, code: text === 'V' ? 86 : 900 + i, font, object: 1 },
    ...{ x: 5 * i, w: 5, baseline: 100, size: 10 },
  }))
  expect(samplesIn([clustersOf(drawn, [])]).get(font)).toMatchObject({ letter: '7' })
})

test('a font without Latin letters looks as large as an alef that begins a word', () => {
  const font = { loadedName: 'f1' }
  const sampleOf = (drawn: string) => {
    const glyphs = [...drawn].map((text, i) => ({
      ...{ text, sign: `sign ${i}`, font, object: 1, x: 5 * i, w: 5, baseline: 100, size: 10 },
    }))
    return samplesIn([clustersOf(glyphs, [])]).get(font)?.sign
  }
  // As they stand from left to right: within a word, before another one, and at the right end of the line.
  expect(['باب', 'باب ا بب', 'سرهفلا'].map(sampleOf)).toEqual([undefined, 'sign 4', 'sign 5'])
})

test('letters that stand in blanks over their ink say nothing of its size', () => {
  const font = { loadedName: 'f1' }
  const samplesBeside = (unseen: object) => {
    const drawn = [{ text: 'ا', font }, unseen].map((glyph, object) => ({
      ...{ text: '', sign: 'a', font, object, x: 5, w: 5, baseline: 100, size: 10 },
      ...glyph,
    }))
    return samplesIn([clustersOf(drawn, [])]).size
  }
  expect(samplesBeside({ text: '\u200b', font: {} })).toBe(0)
  // The font draws its letters and writes a direction mark beside them.
  expect(samplesBeside({ text: '\u200f', w: 0 })).toBe(1)
})

test('text that no line offers is found where it stands, and not between the columns of others', async () => {
  const items = [
    { str: 'Turned', transform: [0, 10, -10, 0, 50, 100], width: 30 },
    { str: 'Name      Amount', transform: [10, 0, 0, 10, 20, 180], width: 160 },
  ]
  const page = {
    getViewport: () => ({ transform: [1, 0, 0, -1, 0, 200] }),
    getTextContent: async () => ({ items }),
  } as unknown as Parameters<typeof isOtherTextAt>[0]
  const lines = [
    { x: 20, y: 11, w: 30, h: 12 },
    { x: 140, y: 11, w: 40, h: 12 },
  ]
  const found = [
    [46, 85],
    [46, 60],
    [100, 17],
  ].map(([x, y]) => isOtherTextAt(page, [x!, y!], lines))
  expect(await Promise.all(found)).toEqual([true, false, false])
})

test('text that stands upright once the page is turned is told from slanted text', async () => {
  const ways = [
    [1, 0],
    [0, 1],
    [0, -1],
    [-1, 0],
    [0.7, 0.7],
  ]
  const page = {
    getViewport: () => ({ transform: [1, 0, 0, -1, 0, 200] }),
    getTextContent: async () => ({
      items: ways.map(([a, b]) => ({ str: 'Report', transform: [a, b, -b!, a, 50, 100], width: 30 })),
    }),
  } as unknown as Parameters<typeof textBoxes>[0]
  const found = (await textBoxes(page)).map(text => text.isSideways)
  expect(found).toEqual([false, true, true, true, false])
})

/** A page of 100 by 200 points that draws this. */
function pdfOf(
  steps: readonly (readonly [keyof typeof OPERATIONS, ...unknown[]])[],
  annotations: unknown[] = [],
) {
  const page = {
    getViewport: () => ({ width: 100, height: 200, transform: [1, 0, 0, -1, 0, 200] }),
    getOperatorList: async () => ({
      fnArray: steps.map(([name]) => OPERATIONS[name]),
      argsArray: steps.map(([, ...operands]) => operands),
    }),
    getTextContent: async () => ({ items: [] }),
    getAnnotations: async () => annotations,
    commonObjs: { has: () => true, get: () => ({ name: 'Amiri' }) },
  }
  return {
    getPage: async () => page,
    getOptionalContentConfig: async () => ({}),
    getMetadata: async () => ({ info: {} }),
  } as unknown as Parameters<typeof analyzePage>[0]
}

test('a page can be edited whose remark opens in a window without a place', async () => {
  const remark = { rect: [10, 10, 30, 30], contentsObj: { str: 'Is the amount right?' } }
  const pdf = pdfOf(
    [],
    [
      { ...remark, subtype: 'Text' },
      { ...remark, subtype: 'Popup', rect: null },
    ],
  )
  expect(await analyzePage(pdf, 0, async () => [])).toMatchObject({ texts: [], hasNotes: true })
})

test('what is drawn without any colour is no border', async () => {
  const stroke = ['constructPath', 22, [[0, 20, 100, 1, 21, 100, 1, 21, 130, 1, 20, 130, 4]]] as const
  const rulesAt = async (alpha: number) =>
    (await analyzePage(pdfOf([['setGState', [['ca', alpha]]], stroke]), 0, async () => [])).rules.length
  expect([await rulesAt(1), await rulesAt(0)]).toEqual([1, 0])
})

test('letters look bold that are drawn round in their own colour', async () => {
  const show = ['showText', [...'Fees'].map(unicode => ({ unicode, width: 500 }))] as const
  const drawn = async (...looks: (readonly [keyof typeof OPERATIONS, ...unknown[]])[]) => {
    const steps = [['setFont', 'F1', 10], ...looks, ['setTextMatrix', [1, 0, 0, 1, 20, 100]], show] as const
    return (await analyzePage(pdfOf([['beginText'], ...steps]), 0, async () => [])).texts[0]
  }
  const [round, blue] = [
    ['setTextRenderingMode', 2],
    ['setFillRGBColor', '#1a3f73'],
  ] as const
  expect(await drawn(round, blue, ['setStrokeRGBColor', '#1a3f73'], ['setLineWidth', 0.3])).toMatchObject({
    bold: true,
    color: '#1a3f73',
  })
  expect(await drawn(round, blue, ['setLineWidth', 0.3])).toMatchObject({ bold: false })
  expect(await drawn(round, ['setLineWidth', 0])).toMatchObject({ bold: false })
})

test.each([
  ['X', 2, '☐ rent', 'X'],
  ['X rent', 1, 'X', '☐ rent'],
])(
  'a mark in a printed box leaves it there when it goes: %s, drawn as number %i',
  async (text, own, ...drawn) => {
    const at = (x: number) => ['setTextMatrix', [1, 0, 0, 1, x, 100]] as const
    const show = (text: string) => ['showText', [...text].map(unicode => ({ unicode, width: 500 }))] as const
    const steps = drawn.flatMap(each => [['endText'], ['beginText'], at(20), show(each)] as const)
    const { texts } = await analyzePage(pdfOf([['setFont', 'F1', 10], ...steps]), 0, async () => [])
    expect(texts[0]).toMatchObject({ text, ground: [[22.5, 97, own]] })
  },
)

test('of two lines each keeps what stands among the marks and letters of the other', async () => {
  const at = (x: number, y: number) => ['setTextMatrix', [1, 0, 0, 1, x, y]] as const
  const show = (text: string, width = 500) =>
    ['showText', [...text].map(unicode => ({ unicode, width }))] as const
  const pdf = pdfOf([
    ['beginText'],
    ['setFont', 'F1', 10],
    ...[at(20, 100), show('first'), at(20, 88), show('next'), at(28, 99.5), show('\u0301', 0)],
  ])
  const { texts } = await analyzePage(pdf, 0, async () => [])
  expect(texts).toMatchObject([
    { text: 'first', ground: [[28, 97.5]], outliers: [] },
    { text: 'next\u0301', ground: [[27.5, 97]], outliers: [[28, 97.5]] },
  ])
})

/*
 * Checks how a page's content is rewritten when letters are erased or pictures moved or replaced,
 * by comparing the operators that come out. Each test builds a page from a content string with
 * shared fonts and one picture, edits it through the same helper and gets back the report and the
 * new content. The coordinates are small enough to follow by hand: a letter at size 10 is 6 points
 * wide, which is 600 in the thousandths that TJ counts in. A negative number in TJ moves to the
 * right.
 */
import { PDFDict, PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { expect, test, vi } from 'vitest'
import { contentText, editPageContent } from './content'
import { type Leaf, openDocument, writeDocument } from './document'
import type { ContentRequest, ErasedPlace } from './rewriter'
import { compressed } from './rewriter'

const FONT = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Courier' } // every letter is 600 wide
const MARKS = { ...FONT, FirstChar: 97, Widths: [600] } // but "a" nothing has a width
const IMAGE = {
  Type: 'XObject',
  Subtype: 'Image',
  Width: 1,
  Height: 1,
  ColorSpace: 'DeviceGray',
  BitsPerComponent: 8,
}

async function pageOf(content: string, forms: Record<string, string> = {}) {
  const doc = await PDFDocument.create()
  const { context } = doc
  const { node, ref } = doc.addPage([300, 300])
  const objects: Record<string, any> = { I: context.register(context.stream('\0', IMAGE)) }
  const resources = context.obj({ Font: { F: FONT, M: MARKS }, XObject: objects }) as PDFDict
  // The forms get the same resources object as the page, so a form can draw the picture, another
  // form or itself.
  for (const [name, text] of Object.entries(forms)) {
    const dict = context.obj({
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, 300, 300],
      Resources: resources,
    })
    resources
      .lookup(PDFName.of('XObject'), PDFDict)
      .set(PDFName.of(name), compressed(context, text, dict as PDFDict))
  }
  node.set(PDFName.of('Resources'), resources)
  node.set(PDFName.of('Contents'), compressed(context, content))
  const leaf: Leaf = { ref, dict: node }
  const edit = (request: Partial<ContentRequest>) => {
    const report = editPageContent(doc, leaf, { eraseText: [], images: [], ...request })
    return { report, text: contentText(context, node) }
  }
  return { doc, node, edit }
}

// At size 10 a letter is 6 points wide: "b" stands from 6 to 12.
const B: ErasedPlace[] = [{ rect: [6, 0, 12, 10] }]

// The gap left by b is its width plus whatever moved the text beside it: 600 alone, 700 with a
// move of -100, and 700 with a letter spacing of 1 point, which is 100 thousandths at size 10.
// ActualText has to go as well, or it would still say the letter.
test.each([
  ['a string', 'BT /F 10 Tf (abc) Tj ET', 'BT /F 10 Tf [<61> -600 <63>] TJ\n ET'],
  [
    'an array with its own moves',
    'BT /F 10 Tf [(a) -100 (bc)] TJ ET',
    'BT /F 10 Tf [<61> -700 <63>] TJ\n ET',
  ],
  [
    'a new line with its spacings',
    'BT /F 10 Tf 3 1 (abc) " ET',
    'BT /F 10 Tf 3 Tw 1 Tc\nT*\n[<61> -700 <63>] TJ\n ET',
  ],
  [
    'text that marked content says once more',
    '/Span <</ActualText (abc)>> BDC BT /F 10 Tf (abc) Tj ET EMC',
    '/Span BMC\n BT /F 10 Tf [<61> -600 <63>] TJ\n ET EMC',
  ],
  ['nothing outside the box', 'BT /F 10 Tf 50 50 Td (abc) Tj ET', 'BT /F 10 Tf 50 50 Td (abc) Tj ET'],
])('erases a letter and leaves the others in place: %s', async (_name, content, expected) => {
  const { edit } = await pageOf(content)
  expect(edit({ eraseText: B }).text).toBe(expected)
})

test('erases nothing that is to be kept', async () => {
  const { edit } = await pageOf('BT /F 10 Tf (abc) Tj ET')
  // The place covers the whole word, but `besides` spares b. The move of 600 stands for a; c needs
  // none, as nothing follows it.
  expect(edit({ eraseText: [{ rect: [0, 0, 18, 10], besides: [{ rect: [6, 0, 12, 10] }] }] }).text).toBe(
    'BT /F 10 Tf [-600 <62>] TJ\n ET',
  )
})

// Only letters that run along `level` are erased, unless the place says isAnyWay. A size of -10
// under a matrix of -1 comes out upright and counts as level; on a page shown turned, level is [0,
// 1].
test.each([
  ['a watermark over the line', '/F 10 Tf .7 .7 -.7 .7 0 0', [1, 0], false, true],
  ['a line that is turned back', '/F -10 Tf -1 0 0 -1 0 0', [1, 0], false, false],
  ['one that a new text covers', '/F 10 Tf .7 .7 -.7 .7 0 0', [1, 0], true, false],
  ['a line of a page that is shown turned', '/F 10 Tf 0 1 -1 0 10 0', [0, 1], false, false],
] as const)('of turned letters, %s', async (_name, matrix, level, isAnyWay, stays) => {
  // `matrix` holds the font operator and then the six numbers for Tm.
  const { edit } = await pageOf(`BT ${matrix} Tm (a) Tj ET`)
  const { text } = edit({ eraseText: [{ rect: [-10, -10, 20, 20], isAnyWay }], level })
  expect(text.includes('(a)')).toBe(stays)
})

test.each([
  [1, '<62>', '(a)'],
  [2, '(a)', '(b)'],
])('of two letters with one middle only one goes: number %i', async (own, kept, gone) => {
  const { edit } = await pageOf('BT /F 10 Tf (a) Tj ET BT /F 10 Tf (b) Tj ET')
  // Both letters stand from 0 to 6 with their middle at 3, inside the spared place. The number in
  // `own` names the letter that is not spared: with 1 the a goes, with 2 the b.
  const besides = [{ rect: [2.9, 2.9, 3.1, 3.1] as const, own: [own] }]
  const { text } = edit({ eraseText: [{ rect: [0, 0, 6, 10], besides }] })
  expect(text).toContain(kept)
  expect(text).not.toContain(gone)
})

test('a vowel mark in text with letters set apart stands where its letter ends', async () => {
  const { edit } = await pageOf('BT /M 10 Tf 2 Tc (ab) Tj ET')
  // The a ends at 6 and the spacing adds 2, so the mark without a width stands at 8. The gap left
  // in front of it is 600 + 200 = 800.
  const besides: ErasedPlace['besides'] = [{ rect: [7.9, 0, 8.1, 10] }]
  expect(edit({ eraseText: [{ rect: [0, 0, 18, 10], besides }] }).text).toBe(
    'BT /M 10 Tf 2 Tc [-800 <62>] TJ\n ET',
  )
})

test('of a word that went only one gap is left, not the widths of its letters', async () => {
  const { edit } = await pageOf('BT /F 10 Tf [(ab) -20 (cd)] TJ ET')
  // The b, the move and the c become one number, 600 + 20 + 600 = 1220, so the width of neither
  // letter can be read from it.
  expect(edit({ eraseText: [{ rect: [6, 0, 18.3, 10] }] }).text).toBe('BT /F 10 Tf [<61> -1220 <64>] TJ\n ET')
})

// Moves, stretches and text objects between erased letters would tell their widths one by one, so
// they are folded into a single place for what follows. In "a place" the line start was 12 before
// the Td; since d now sets it to 18, the e gets the absolute place 12 -20 instead.
test.each([
  ['a string', '(a) Tj (b) Tj (c) Tj (d) Tj', '(a) Tj [-1200 <64>] TJ'],
  [
    'a move',
    '(a) Tj 6 0 Td (b) Tj 6 0 Td (c) Tj 6 0 Td (d) Tj 6 0 Td (e) Tj',
    '(a) Tj 1 0 0 1 18 0 Tm [<64>] TJ 6 0 Td (e) Tj',
  ],
  [
    'a place',
    '(a) Tj 1 0 0 1 6 0 Tm (b) Tj 1 0 0 1 12 0 Tm (cd) Tj 0 -20 Td (e) Tj (f) Tj',
    '(a) Tj 1 0 0 1 18 0 Tm [<64>] TJ 1 0 0 1 12 -20 Tm [<65>] TJ (f) Tj',
  ],
  [
    'a stretch',
    '(a)Tj 50 Tz 1 0 0 1 6 0 Tm(b)Tj 90 Tz 1 0 0 1 9 0 Tm(c)Tj 100 Tz 1 0 0 1 18 0 Tm/F 10 Tf(d)Tj',
    '(a)Tj 100 Tz /F 10 Tf 1 0 0 1 18 0 Tm [<64>] TJ',
  ],
  [
    'marked content',
    '(a) Tj /Span <</ActualText (b)>> BDC (b) Tj EMC /Span <</ActualText (c)>> BDC (c) Tj EMC (d) Tj',
    '(a) Tj [-1200 <64>] TJ',
  ],
  [
    'a text object',
    '(a) Tj ET BT 6 0 Td (b) Tj ET BT 12 0 Td (c) Tj ET BT 18 0 Td (d) Tj',
    '(a) Tj ET BT ET BT ET BT 1 0 0 1 18 0 Tm [<64>] TJ',
  ],
])('nor where each letter has %s of its own', async (_what, letters, left) => {
  const { edit } = await pageOf(`BT /F 10 Tf ${letters} ET`)
  const { text } = edit({ eraseText: [{ rect: [6, 0, 18, 10] }] })
  // Only the operators count here, not how they are broken into lines.
  const words = (content: string) => content.replace(/\s+/g, ' ')
  expect(words(text)).toBe(words(`BT /F 10 Tf ${left} ET`))
})

test('text in a form goes from a copy of the form, also when the form draws itself', async () => {
  const { doc, edit } = await pageOf('/X Do', { X: 'BT /F 10 Tf (abc) Tj ET /X Do' })
  const { report, text } = edit({ eraseText: [{ rect: [0, 0, 20, 10] }] })
  // Three letters are counted, not more, although the form draws itself.
  expect(report.textRemoved[0]).toBe(3)
  expect(text).toMatch(/^\/QV\d+F0 Do\n$/)
  const left = await openDocument(await writeDocument(doc))
  // One form in the written file means that the original with the erased text is not written
  // beside its copy.
  expect(
    left.context.enumerateIndirectObjects().filter(([, object]) => String(object).includes('/Form')),
  ).toHaveLength(1)
})

// The picture fills 10 to 30 and goes 100 points up and to the right. Where only a part is seen,
// that part is matched: the picture is 60 high from -10, the clip shows 10 to 30, and the whole
// lands at 110 90.
test.each([
  ['moved where it stands', 'q 20 0 0 20 10 10 cm /I Do Q', /q 1 0 0 1 \S+ \S+ cm\n\/I Do\nQ/],
  [
    'taken out of the clip that would hide it',
    'q 0 0 40 40 re W n 20 0 0 20 10 10 cm /I Do Q',
    /20 0 0 20 110 110 cm\n\/QV\d+I Do/,
  ],
  [
    'taken along with its frame',
    'q 10 10 m 10 30 20 30 v 30 10 l h W* n 20 0 0 20 10 10 cm /I Do Q',
    /q\n(?:.* re W n\n)?110 110 m 110 130 120 130 v 130 110 l h W\* n\n20 0 0 20 110 110 cm/,
  ],
  [
    'told by the part of it that is seen',
    'q 10 10 20 20 re W n 20 0 0 60 10 -10 cm /I Do Q',
    /110 110 20 20 re W n\n20 0 0 60 110 90 cm/,
  ],
  ['taken out of a form', '/X Do', /20 0 0 20 110 110 cm\n\/QV\d+I Do/],
])('a moved picture is %s', async (_name, content, expected) => {
  const { edit } = await pageOf(content, { X: '20 0 0 20 10 10 cm /I Do' })
  const { report, text } = edit({ images: [{ rect: [10, 10, 30, 30], target: [110, 110, 130, 130] }] })
  expect(report.imagesHandled).toEqual([true])
  expect(text).toMatch(expected)
  // Out of a form there are two draws left, the form's and the picture's own; elsewhere a second
  // one would mean that the picture was doubled.
  expect(text.match(/ Do/g)!.length).toBe(content === '/X Do' ? 2 : 1)
})

test.each(['moved', 'replaced'])('a %s picture stays under what is drawn after it', async way => {
  const { node, edit } = await pageOf(
    'q 10 10 20 20 re W n 20 0 0 60 10 -10 cm /I Do Q BT /F 10 Tf (abc) Tj ET',
  )
  const source = node.context.register(node.context.stream('\0', IMAGE))
  const instead = way === 'replaced' ? { source, matrix: [20, 0, 0, 20, 110, 110] as const } : undefined
  const { text } = edit({ images: [{ rect: [10, 10, 30, 30], target: [110, 110, 130, 130], instead }] })
  // The replaced picture has the matrix it was given, the moved one keeps its height of 60 and
  // starts at 90. Either must be drawn before the text.
  expect(text).toMatch(/^20 0 0 (?:20 110 110|60 110 90) cm\n\/QV\d+I Do\n[\s\S]*\(abc\) Tj/m)
})

test('a page with a stream that cannot be read stays as it is', async () => {
  const { node, edit } = await pageOf('BT /F 10 Tf (abc) Tj ET')
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const contents = node.lookup(PDFName.of('Contents')) as any
  contents.dict.set(PDFName.of('Filter'), PDFName.of('NoSuchDecode'))
  expect(() => edit({ eraseText: B })).toThrow() // the test's own look at the text, not the edit
  // Compares by identity, so even an equal stream written anew would fail.
  expect(node.lookup(PDFName.of('Contents'))).toBe(contents)
})

test('letters of a font with a map of its own from codes to glyphs are found and go', async () => {
  const { doc, node, edit } = await pageOf('BT /C 10 Tf (abc) Tj ET')
  const { context } = doc
  const map = `1 begincodespacerange <00> <ff> endcodespacerange
    1 begincidrange <61> <62> 1 endcidrange 1 begincidchar <63> 9 endcidchar`
  // The map turns the codes 61 and 62 into the glyphs 1 and 2, each 600 wide, and 63 into glyph 9
  // with the default of 1000. Were the codes taken for glyphs, a would be 1000 wide and b would
  // stand from 10 to 20, outside the erased place.
  const glyphs = { Type: 'Font', Subtype: 'CIDFontType2', DW: 1000, W: [1, [600, 600]] }
  const font = {
    Type: 'Font',
    Subtype: 'Type0',
    Encoding: context.register(context.stream(map)),
    DescendantFonts: [glyphs],
  }
  const resources = node.lookup(PDFName.of('Resources'), PDFDict)
  resources.lookup(PDFName.of('Font'), PDFDict).set(PDFName.of('C'), context.obj(font))
  const { report, text } = edit({ eraseText: B })
  expect(report.textRemoved).toEqual([1])
  expect(text).toBe('BT /C 10 Tf [<61> -600 <63>] TJ\n ET')
})

// The picture spans 0 to 50 and so covers b. It hides the letter only when drawn after it and not
// clipped away there; the crop leaves just 30 to 50.
test.each([
  ['over', 'BT /F 10 Tf (abc) Tj ET 50 0 0 20 0 0 cm /I Do', 1],
  ['cropped over', 'BT /F 10 Tf (abc) Tj ET 20 0 30 20 re W n 50 0 0 20 0 0 cm /I Do', 0],
  ['under', 'q 50 0 0 20 0 0 cm /I Do Q BT /F 10 Tf (abc) Tj ET', 0],
])('a picture %s a letter that goes still shows it or does not', async (_where, content, hidden) => {
  const { edit } = await pageOf(content)
  expect(edit({ eraseText: B }).report).toMatchObject({ textRemoved: [1], invisible: [hidden] })
})

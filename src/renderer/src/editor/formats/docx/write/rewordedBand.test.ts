/*
 * Checks what becomes of a header or footer line when its words are changed, above all when the
 * new words run in the other direction. A line is built as a small XML string, goes through
 * withBandChanges, and the written XML is searched for the outcome; where the page is checked too,
 * the same change goes through reworded on an editor paragraph, so that both must agree. The
 * escapes in the expected texts are invisible Unicode signs: U+200E and U+200F mark left-to-right
 * and right-to-left, U+202B opens a right-to-left stretch and U+202C closes it.
 */
import { expect, test } from 'vitest'
import { childrenNamed, elementXml, parseXml } from '../../../../office'
import { reworded } from '../../../pageLayout/draw/rewordedBand'
import { withBandChanges } from './rewordedBand'

test('a page number at a tab stop runs like the word beside it, also when that is translated', () => {
  const rtl = '<w:rPr><w:rtl/></w:rPr>'
  // Each run starts out as right-to-left, so a run that was turned can be told by the missing
  // setting.
  const run = (inner: string) => `<w:r>${rtl}${inner}</w:r>`
  const edge = (type: string) => run(`<w:fldChar w:fldCharType="${type}"/>`)
  const number = edge('begin') + run('<w:t>4</w:t>') + edge('end')
  const title = run('<w:t>دليل</w:t>')
  const line = `<w:p>${title}${run('<w:tab/>')}${run('<w:t>صفحة </w:t>')}${number}</w:p>`
  const texts = [{ place: 'left', was: 'صفحة', now: 'Page' }] as const
  const page = { styles: null as never, width: 600, title: '' } // styles matter only to lines without tabs
  const [now] = childrenNamed(
    withBandChanges(parseXml(`<w:hdr>${line}</w:hdr>`), 'header', { texts }, page),
    'p',
  )
  const runs = childrenNamed(now, 'r').map(elementXml)
  // Six runs go in and seven come out. The title and the tab keep their direction; the word, the
  // three runs of the number and a mark added behind them run left to right.
  expect(runs.map(xml => xml.includes('w:rtl'))).toEqual([true, true, false, false, false, false, false])
  expect(runs.at(-1)).toContain('\u200e') // or the number would stand in front of its word
})

test('a translated address between tabs begins with its house number, on the page and in the file, and back', () => {
  const line = '<w:p><w:r><w:tab/></w:r><w:r><w:t>14 Harbour Row</w:t></w:r></w:p>'
  const page = { styles: null as never, width: 600, title: '' }
  // Both texts begin with digits, which have no strong direction of their own, so only a mark in
  // front of them settles at which side they stand.
  const [english, arabic] = ['14 Harbour Row', '14 شارع الميناء']
  const change = (was: string, now: string) => ({ texts: [{ place: 'right', was, now }] as const })
  const translated = withBandChanges(
    parseXml(`<w:hdr>${line}</w:hdr>`),
    'header',
    change(english, arabic),
    page,
  )
  expect(elementXml(translated)).toContain(`>\u200f${arabic}<`)
  const back = elementXml(withBandChanges(translated, 'header', change(arabic, english), page))
  // The mark has to follow the opening tag directly: this also shows that the right-to-left mark
  // from the first change did not stay in the text.
  expect(back).toContain(`>\u200e${english}<`)
  expect(back).not.toContain('w:rtl')
  const shown = { type: 'paragraph', content: [{ type: 'text', text: `\t${english}` }] }
  const [drawn] = reworded([shown], change(english, arabic), { kind: 'header', width: 600 })
  expect(drawn.content).toEqual([{ type: 'text', text: `\t\u200f${arabic}` }])
})

test('a translated text with a Latin number in it keeps its order between tabs, on the page and in the file', () => {
  const [english, arabic] = ['File No. AQ-14', 'رقم الملف AQ-14']
  const change = { texts: [{ place: 'right', was: english, now: arabic }] } as const
  const page = { styles: null as never, width: 600, title: '' }
  const line = `<w:p><w:r><w:t>Lease</w:t></w:r><w:r><w:tab/></w:r><w:r><w:t>${english}</w:t></w:r></w:p>`
  const written = elementXml(withBandChanges(parseXml(`<w:hdr>${line}</w:hdr>`), 'header', change, page))
  // Arabic around a Latin number is mixed text, so it is enclosed as a whole, with one more mark
  // behind the number at its end.
  const held = `\u202b${arabic}\u200f\u202c`
  // With the tags gone the tab is gone too, as it is an element in the file; on the page it is a
  // character and appears in the expected text.
  expect(written.replace(/<[^>]*>/g, '')).toBe(`Lease${held}`)
  const shown = { type: 'paragraph', content: [{ type: 'text', text: `Lease\t${english}` }] }
  const [drawn] = reworded([shown], change, { kind: 'header', width: 600 })
  expect(drawn.content!.map(({ text }) => text).join('')).toBe(`Lease\t${held}`)
})

test('a text for an empty place runs by itself in a line of the other side, on the page and in the file', () => {
  const arabic = 'قاعة 14'
  const change = { texts: [{ place: 'center', was: '', now: arabic }] } as const
  const stops = [
    { at: 300, align: 'center' },
    { at: 600, align: 'right' },
  ]
  const styles = { docPara: {}, defaultPara: '', resolve: () => ({ para: { stops } }) } as never
  // Two tabs in one run leave the middle place empty, and the new text has to part them.
  const line =
    '<w:p><w:r><w:t>Lindqvist</w:t></w:r><w:r><w:tab/><w:tab/></w:r><w:r><w:t>2026</w:t></w:r></w:p>'
  const page = { styles, width: 600, title: '' }
  const written = elementXml(withBandChanges(parseXml(`<w:hdr>${line}</w:hdr>`), 'header', change, page))
  // Only the end gets a mark: the text begins with an Arabic letter, which shows its direction by
  // itself, but ends in digits.
  expect(written).toContain(`>${arabic}\u200f<`)
  const shown = {
    type: 'paragraph',
    attrs: { stops },
    content: [{ type: 'text', text: 'Lindqvist\t\t2026' }],
  }
  const [drawn] = reworded([shown], change, { kind: 'header', width: 600 })
  expect(drawn.content!.map(({ text }) => text).join('')).toBe(`Lindqvist\t${arabic}\u200f\t2026`)
})

test('a line whose only text gives way to one of the other side runs as that does, in the same size', () => {
  const [english, arabic] = ['Northwind – NS-114', 'شركة – اتفاقية NS-114']
  const texts = [
    { place: 'left', was: english, now: '' },
    { place: 'right', was: '', now: arabic },
  ] as const
  const styles = { docPara: {}, defaultPara: '', resolve: () => ({ para: {} }) } as never
  const line = `<w:p><w:pPr><w:bidi w:val="0"/><w:jc w:val="left"/></w:pPr><w:r><w:t>${english}</w:t></w:r></w:p>`
  const page = { styles, width: 600, title: '' }
  const written = elementXml(withBandChanges(parseXml(`<w:hdr>${line}</w:hdr>`), 'header', { texts }, page))
  // In a right-to-left paragraph Word counts "left" from the start of the line, which is the right
  // edge. The page says the same with textAlign "right".
  expect(written).toContain('<w:bidi w:val="1"/><w:jc w:val="left"/>')
  expect(written).not.toContain('<w:tab/>')
  const style = (fontFamily: string) => [{ type: 'textStyle', attrs: { fontFamily, fontSize: '9pt' } }]
  const shown = {
    type: 'paragraph',
    attrs: { dir: 'ltr', textAlign: 'left' },
    content: [{ type: 'text', text: english, marks: style('Carlito') }],
  }
  // The font for right-to-left text replaces Carlito, while the 9pt of the former words has to
  // survive.
  const looks = [{ kind: 'text', others: { side: 'rtl', fontFamily: 'Amiri' } }] as const
  const [drawn] = reworded([shown], { texts }, { kind: 'header', width: 600, looks })
  expect(drawn).toEqual({
    type: 'paragraph',
    attrs: { dir: 'rtl', textAlign: 'right' },
    content: [{ type: 'text', text: arabic, marks: style('Amiri') }],
  })
})

test("other words in the place of the document's title are no title any more, which Word would put back there", () => {
  const control = (words: string) =>
    `<w:sdt><w:sdtPr><w:dataBinding/></w:sdtPr><w:sdtContent><w:r><w:t>${words}</w:t></w:r></w:sdtContent></w:sdt>`
  const band = parseXml(`<w:hdr><w:p>${control('Plan')}<w:r><w:tab/></w:r>${control('Office')}</w:p></w:hdr>`)
  const texts = [{ place: 'left', was: 'Plan', now: 'Budget' }] as const
  const page = { styles: null as never, width: 600, title: '' }
  // The tab stands between the two controls, so splitting there gives the changed one and the
  // untouched one.
  const [changed, same] = elementXml(withBandChanges(band, 'header', { texts }, page)).split('<w:tab/>')
  expect(changed).toContain('>Budget<')
  expect(changed).not.toContain('dataBinding')
  expect(same).toContain('dataBinding')
})

test('a word beside a letterhead picture that fills its line comes under it, on the page and in the file', () => {
  const change = { texts: [{ place: 'right', was: '', now: 'عاجل' }] } as const
  const styles = { docPara: {}, defaultPara: '', resolve: () => ({ para: {} }) } as never
  const written = (cx: number) => {
    // Drawing sizes are in EMU, 9525 to a pixel, so the file and the page get a picture of the
    // same width.
    const picture = `<w:r><w:drawing><wp:inline><wp:extent cx="${cx * 9525}"/></wp:inline></w:drawing></w:r>`
    const line = `<w:p><w:pPr><w:bidi/><w:jc w:val="center"/></w:pPr>${picture}</w:p>`
    const page = { styles, width: 600, title: '' }
    const lines = childrenNamed(
      withBandChanges(parseXml(`<w:hdr>${line}</w:hdr>`), 'header', change, page),
      'p',
    )
    return lines.length
  }
  const drawn = (width: number) => {
    const attrs = { dir: 'rtl', textAlign: 'center' }
    const line = { type: 'paragraph', attrs, content: [{ type: 'image', attrs: { src: 'a', width } }] }
    return reworded([line], change, { kind: 'header', width: 600 }).length
  }
  // In a line of 600 a picture of 580 leaves 20, too little for the word, so a second line
  // appears; one of 200 leaves 400 and the word joins its line.
  expect([580, 200].map(width => [written(width), drawn(width)])).toEqual([
    [2, 2],
    [1, 1],
  ])
})

test('a word in an empty place of a footer is as large as the words there, whatever the page number is', () => {
  const styles = { docPara: {}, defaultPara: '', resolve: () => ({ para: {} }) } as never
  const small = (inner: string) => `<w:r><w:rPr><w:sz w:val="18"/></w:rPr>${inner}</w:r>`
  // The number has no size of its own, unlike the runs around it, so a look taken from it would
  // lose the 18 half-points.
  const number = '<w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r></w:fldSimple>'
  const line = `<w:p>${small('<w:t>Internal</w:t>')}${small('<w:tab/><w:tab/>')}${small('<w:t>Page </w:t>')}${number}</w:p>`
  const change = { texts: [{ place: 'center', was: '', now: 'Draft' }] } as const
  const page = { styles, width: 600, title: '' }
  const written = elementXml(withBandChanges(parseXml(`<w:ftr>${line}</w:ftr>`), 'footer', change, page))
  expect(written).toMatch(/<w:sz w:val="18"\/><\/w:rPr><w:t[^>]*>Draft</)
})

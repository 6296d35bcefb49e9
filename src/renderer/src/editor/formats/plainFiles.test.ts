/*
 * Builds small documents out of nodes, writes them in the formats that can be saved, and searches
 * the output for the exact words, marks and measures it must hold. The helpers below wrap blocks
 * in a complete save input, then decode the RTF bytes or unpack the ODT and DOCX archives so that
 * patterns can run over plain text. Some tests first pass the document through a step that turns
 * fields into text, or that puts sizes and places seen on the page into it, because the writers
 * are called here directly and get just what a test hands them. The lengths follow one scale: 1 px
 * is 0.75 pt, 15 twips or 9525 EMU. Most expected numbers are a pixel size times one of these.
 */
import { expect, test } from 'vitest'
import { openArchive, parseXml } from '../../office'
import { COLOR_SCHEMES } from '../../themes'
import { DEFAULT_LAYOUT, NO_LINE_NUMBERS } from '../pageLayout/model'
import type { DocumentJson, NodeJson } from '../schema/json'
import { textOf } from '../schema/sides'
import { readDocx } from './docx/read'
import { docxBytes } from './docx/write'
import { withPlacedFormulas } from './formulas'
import { lineNumbersAsText } from './lineNumbers'
import { odtBytes } from './odt'
import type { SaveInput } from './records'
import { escapeRtf, rtfBytes } from './rtf'
import { withSeenSpots } from './seen'
import { withFittedTables, withNarrowTables } from './tableLooks'
import { mark, node, PICTURE, p, text } from './testing/everything'
import { writeTxt } from './textFile'
import { writeHtml } from './webPage'
import { fieldsAsText, RICH_KEEPS } from './withoutFields'

/**
 * Gives the writers all they need around a few blocks. The title has angle brackets, so it must be
 * escaped wherever it goes into markup. The two contents entries have levels 1 and 3, so that a
 * table of contents with two levels has one to show and one to leave out. Tests that need another
 * layout or comments spread this object and replace those fields.
 */
const input = (...content: NodeJson[]): SaveInput => ({
  doc: { type: 'doc', content } as DocumentJson,
  layout: DEFAULT_LAYOUT,
  title: 'a <b>',
  toc: [
    { level: 1, text: 'One', page: 1 },
    { level: 3, text: 'Deep', page: 7 },
  ],
})
const rtf = (...content: NodeJson[]) => new TextDecoder().decode(rtfBytes(input(...content)))
/**
 * Returns the body of the document. Page styles, headers and the link style stand in styles.xml,
 * so tests about those open the archive themselves.
 */
const odt = (...content: NodeJson[]) => openArchive(odtBytes(input(...content))).text('content.xml')!
const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
const row = (...cells: NodeJson[]) => node('tableRow', {}, ...cells)
const cell = (words: string, attrs = {}) => node('tableCell', attrs, p(words))

test('headings and clauses have their numbers as text in files that do not count them', () => {
  // The numbering is one string of three parts between bars: the level from 0, the kinds of number
  // down to that level, and the pattern in which %1 and %2 are filled in.
  const line = (words: string, numbered: string, more = {}) =>
    node('paragraph', { numbered, ...more }, text(words))
  const doc = node(
    'doc',
    {},
    line('One', '0|decimal|%1.', { textIndent: -48 }),
    p('plain'),
    line('a', '1|decimal,lowerLetter|%1.%2'),
    line('Schedule', '0|decimal|%1.', { numberList: 'list_2' }),
    line('b', '1|decimal,lowerLetter|%1.%2'),
  )
  // A hanging first line has a tab after its number, the others a space. "Schedule" names a list
  // of its own, so it starts at 1 and does not disturb the first list: the last line goes on from
  // "1.a" to "1.b". With one shared count these would be "2." and "2.a".
  expect(lineNumbersAsText(doc).content!.map(textOf)).toEqual([
    '1.\tOne',
    'plain',
    '1.a a',
    '1. Schedule',
    '1.b b',
  ])
})

test('a list has no space below it where it is alone in its cell, as on the page', async () => {
  // "Two" ends a list that fills its cell, while "Three" ends a list with a paragraph after it, so
  // the two differ just in what follows them.
  const list = (...lines: string[]) => node('orderedList', {}, ...lines.map(line => item(p(line))))
  const content = [node('table', {}, row(node('tableCell', {}, list('One', 'Two')))), list('Three'), p('end')]
  const file = docxBytes(input(...content))
  // Cuts out what stands between the last paragraph start before the words and the words
  // themselves, so that a property of a neighbouring paragraph cannot satisfy the check. The words
  // must occur first in the place that is meant, as indexOf takes the first match.
  const lineOf = (text: string, words: string, start: string) =>
    text.slice(text.lastIndexOf(start, text.indexOf(words)), text.indexOf(words))
  const xml = openArchive(file).text('word/document.xml')!
  const text = odt(...content)
  // Answers for DOCX, RTF and ODT in that order. The first two state the space in the paragraph
  // itself. An ODT paragraph just names a style such as P3, so its name is taken from the
  // paragraph and the bottom margin is looked up in that style.
  const isClose = (words: string) => [
    lineOf(xml, `>${words}<`, '<w:p>').includes('w:after="0"'),
    lineOf(rtf(...content), ` ${words}}`, '\\pard').includes('\\sa0'),
    new RegExp(
      `name="${/"(P\d+)"/.exec(lineOf(text, `>${words}<`, '<text:p'))![1]}"[^>]*><[^>]*bottom="0`,
    ).test(text),
  ]
  expect(['Two', 'Three'].map(isClose)).toEqual([Array(3).fill(true), Array(3).fill(false)])
  // The zero is a matter of the file: read back, it must not become a setting of the paragraph, or
  // saving and opening would change the document.
  expect(JSON.stringify((await readDocx(file)).content)).not.toContain('spaceAfter')
})

test('text files: a paragraph a line, lists with marks, tables with tabs', () => {
  const data = writeTxt(
    input(
      p('a', node('hardBreak', {}), 'b\u0001'),
      node('orderedList', { start: 5 }, item(p('x'), node('bulletList', {}, item(p('y'))))),
      node('taskList', {}, node('taskItem', { checked: true }, p('done'))),
      node('table', {}, row(cell('1'), cell('2'))),
      node('tableOfContents', { title: '', levels: 2 }),
    ),
  )
  // The byte order mark is checked on the bytes because TextDecoder drops it, so the comparison of
  // the text below could not notice its absence.
  expect([...data.subarray(0, 3)]).toEqual([0xef, 0xbb, 0xbf])
  // The control character after "b" is gone, the hard break begins a new line, and the nested
  // bullet is set in by four spaces. Of the two contents entries, the one with level 3 is left
  // out, as the table shows two levels. The empty string at the end makes the file end with a line
  // break.
  const lines = ['a', 'b', '1. x', '    • y', '☑ done', '1\t2', 'One  1', '']
  expect(new TextDecoder().decode(data)).toBe(lines.join('\r\n'))
})

test('fields, notes and boxes as text', () => {
  // A note keeps its text as a whole document in a JSON string, so it can have several paragraphs
  // and its own direction.
  const note = JSON.stringify({ type: 'doc', content: [p('first'), p('second')] })
  const ending = JSON.stringify({ type: 'doc', content: [p('ختام')] })
  const { content } = fieldsAsText({
    type: 'doc',
    content: [
      p(
        node('mergeField', { name: 'City' }),
        text('x', mark('comment', { id: 'c' }), mark('bold')),
        node('noteRef', { kind: 'endnote', cached: 'i', content: ending }),
        node('noteRef', { cached: '1', content: note }),
        node('bookmark', { name: 'b' }),
        node('docField', { kind: 'date' }),
        node('attachment', { name: 'a.pdf' }),
      ),
      node('sectionBreak', { kind: 'continuous' }),
      node('sectionBreak', { kind: 'nextPage' }),
      node('textBox', {}, p('boxed')),
    ],
  })
  // The comment mark goes while bold stays. The bookmark and the date field, which has no cached
  // text, leave nothing behind, not even an empty text node.
  expect(content[0].content).toEqual([
    text('«City»'),
    text('x', mark('bold')),
    text('[i]'),
    text('[1]'),
    text('[مرفق: a.pdf]'),
  ])
  // The continuous break disappears and the one to a new page becomes a page break. The box
  // becomes an ordinary paragraph, then a rule divides the body from three lines of notes.
  expect(content.slice(1).map(({ type }) => type)).toEqual([
    'pageBreak',
    'paragraph',
    'horizontalRule',
    'paragraph',
    'paragraph',
    'paragraph',
  ])
  // Endnotes last, and each line runs by its words.
  const line = (dir: string, ...words: string[]) => ({
    ...p(...words.map(word => text(word))),
    attrs: { dir },
  })
  // The endnote is cited before the footnote and still comes after it. Just the first paragraph of
  // a note gets the number and a direction; "second" follows as it was.
  expect(content.slice(-3)).toEqual([line('ltr', '[1] ', 'first'), p('second'), line('rtl', '[i] ', 'ختام')])
})

// RTF writes a character outside ASCII as a signed 16-bit number with "?" for readers that cannot
// show it. Codes above 32767 therefore have 65536 taken off: U+FEFB is 65275, which gives -261.
// The emoji goes out as its two surrogates, 55357 and 56832, hence -10179 and -8704. The bell
// character is dropped.
test.each([
  ['مرحبا', '\\u1605?\\u1585?\\u1581?\\u1576?\\u1575?'],
  ['\ufefb😀', '\\u-261?\\u-10179?\\u-8704?'],
  ['{a\\b}\t\u0007', '\\{a\\\\b\\}\\tab '],
])('escapeRtf of %j', (words, escaped) => {
  expect(escapeRtf(words)).toBe(escaped)
})

test('RTF: real sides, list indents, spans and links', () => {
  expect(rtf(p('عربي'))).toContain('\\rtlpar\\qr\\sa160\\sl276\\slmult1')
  // An alignment that is set stays on its real side, although the paragraph still runs from right
  // to left.
  expect(rtf({ ...p('عربي'), attrs: { textAlign: 'left' } })).toContain('\\rtlpar\\ql')
  // A level is set in by 32 px, which is 480 twips, and the mark hangs 360 twips back from there.
  // The nested list must add to the level above it, hence 960.
  const list = rtf(node('bulletList', {}, item(p('a'), node('bulletList', {}, item(p('b'))))))
  expect(list).toContain('\\li480\\fi-360')
  expect(list).toContain('\\li960\\fi-360')
  const table = rtf(node('table', {}, row(cell('a', { colspan: 2, rowspan: 2 }), cell('b')), row(cell('c'))))
  // The right edges of cells in twips. The line is 602 px or 9030 twips wide and has three columns
  // of 3010. In the first row "a" covers two, so its edge is 6020. In the second row the two
  // places under "a" still have their own edges before "c" ends at 9030.
  expect([...table.matchAll(/\\cellx(\d+)/g)].map(([, edge]) => edge)).toEqual([
    '6020',
    '9030',
    '3010',
    '6020',
    '9030',
  ])
  expect(rtf(p(text('x', mark('link', { href: 'https://a.b' }))))).toContain('HYPERLINK "https://a.b"')
})

test('ODT: sides, shared styles, kept spaces, covered cells', () => {
  const red = () => text('a', mark('bold'))
  const xml = odt(p(red(), ' b', red()), { ...p('عربي  نص'), attrs: { indent: 48 } })
  // Two runs that look the same share one text style. A style for every run would make this count
  // two.
  expect(xml.match(/<style:style style:name="T/g)).toHaveLength(1)
  expect(xml).toContain('style:writing-mode="rl-tb" fo:text-align="right" fo:margin-left="36.00pt"')
  // XML readers of ODF fold a run of spaces into one, so the first space is written as it is and
  // the second as an element that counts it.
  expect(xml).toContain('عربي <text:s text:c="1"/>نص')
  const table = odt(node('table', {}, row(cell('a', { colspan: 2, rowspan: 2 }), cell('b')), row(cell('c'))))
  // A cell that spans must be followed by a covered cell for every place it hides, or the cells
  // after it would move to other columns. The first row reads a, covered, b; the second covered,
  // covered, c.
  expect(table.match(/<table:(covered-)?table-cell/g)?.map(tag => tag.includes('covered'))).toEqual([
    false,
    true,
    false,
    true,
    true,
    false,
  ])
})

/** What other word processors keep too, as their files get it. */
const RICH: NodeJson[] = [
  p(
    'a',
    node('noteRef', {
      kind: 'footnote',
      cached: '1',
      content: JSON.stringify({ type: 'doc', content: [p('Below')] }),
    }),
    text('b', mark('comment', { id: 'c' })),
    node('bookmark', { name: 'here' }),
    text('c', mark('link', { href: '#here' })),
  ),
  node('textBox', { float: 'left', width: 200 }, p('Boxed')),
  p('beside'),
  node('sectionBreak', { kind: 'continuous', columns: JSON.stringify({ count: 2, spacing: 48 }) }),
  node('orderedList', { listStyle: 'multilevel' }, item(p('x'), node('orderedList', {}, item(p('y'))))),
]
const comments = [{ id: 'c', author: 'Mona', text: 'Why?', createdAt: 0, resolved: false, replies: [] }]
const layout = {
  ...DEFAULT_LAYOUT,
  headerLeft: 'L',
  header: 'C',
  pageColor: '#ffeecc',
  lineNumbers: { ...NO_LINE_NUMBERS, mode: 'page' as const },
}
/**
 * Used by the ODT and the RTF test alike. The id of the comment is the one in the mark on "b",
 * which ties the remark to its words.
 */
const rich = { ...input(...RICH), comments, layout }

test('as text, the notes of each document in a text stand at its end', () => {
  const note = (words: string) =>
    node('noteRef', { cached: '1', content: JSON.stringify({ type: 'doc', content: [p(words)] }) })
  // This break starts a new document within the text, with numbers from 1 again. Both notes are
  // therefore "[1]", and the first must be listed before the page break, where its number still
  // has one meaning.
  const anew = node('sectionBreak', { kind: 'nextPage', numbersAnew: true })
  const doc = { type: 'doc', content: [p('a', note('x')), anew, p('b', note('y'))] } as DocumentJson
  // Blocks without words are shown by their type, so one list can check both the texts and the
  // order of rules and breaks.
  const blocks = fieldsAsText(doc).content.map(block => textOf(block) || block.type)
  expect(blocks).toEqual(['a[1]', 'horizontalRule', '[1] x', 'pageBreak', 'b[1]', 'horizontalRule', '[1] y'])
})

test('ODT: notes, comments, boxes, bookmarks, columns, levels of numbers and the page are its own', () => {
  // With these kept, notes, boxes and bookmarks reach the writer as nodes. Without them they would
  // already be plain text, such as "[1]", and the writer could not make real ones.
  const archive = openArchive(odtBytes({ ...rich, doc: fieldsAsText(rich.doc, RICH_KEEPS) }))
  const [content, styles] = ['content.xml', 'styles.xml'].map(name => archive.text(name)!)
  for (const xml of [content, styles]) expect(() => parseXml(xml)).not.toThrow()
  expect(content).toMatch(/<text:note-citation>1<.*Below<\/text:p><\/text:note-body>/)
  expect(content).toMatch(
    /<office:annotation office:name="c0"><dc:creator>Mona.*Why\?.*b<office:annotation-end/,
  )
  expect(content).toMatch(/<text:bookmark text:name="here"\/>.*xlink:href="#here"/)
  // The box has no paragraph of its own in the file: its frame is put into the paragraph that
  // follows, so that "beside" flows around it.
  expect(content).toMatch(
    /<text:p [^>]*><draw:frame text:anchor-type="char"[^>]*><draw:text-box.*Boxed.*beside/,
  )
  // The columns of a break belong to what stands before it, so the section closes after "beside"
  // and leaves the list outside.
  expect(content).toMatch(/<text:section [^>]*><text:p .*beside<\/text:p><\/text:section>/)
  expect(content).toContain('fo:column-count="2"')
  expect(content).toContain('text:display-levels="2"')
  expect(styles).toMatch(/#FFEECC.*<style:header>.*L<text:tab\/>C<text:tab\/>/)
  expect(styles).toContain('text:restart-on-page="true"')
})

test('RTF: notes, comments, boxes, bookmarks, columns, levels of numbers and the page are its own', () => {
  const file = new TextDecoder().decode(rtfBytes({ ...rich, doc: fieldsAsText(rich.doc, RICH_KEEPS) }))
  // Unbalanced groups make an RTF file unreadable. Escaped braces would be counted too, so the
  // words of this document have none.
  expect(file.split('{').length).toBe(file.split('}').length)
  // Measures here are in twips: the box of 200 px is 3000 wide, and the 48 px between the columns
  // are 720. The backslash before "l" in the link is doubled because it stands inside a field
  // instruction.
  for (const part of [
    /\{\\s1\\ltrpar\\ql\\f0\\af0\\fs20\\afs20 footnote text;\}/,
    /\{\\footnote\\pard.*Below\}\}/,
    /\{\\\*\\atrfstart 1\}.*\{\\\*\\atnauthor Mona\}\\chatn\{\\\*\\annotation.*Why\?\}/,
    /\\bkmkstart here.*HYPERLINK \\\\l "here"/,
    /\\pard\\plain\\absw3000\\phcol\\posxl.*Boxed/,
    /\\cols2\\colsx720/,
    /1\.1\./,
    /\\header .*L\\tab C\\tab/,
    /\\linemod1\\linex0\\linestarts1\\lineppage/,
  ])
    expect(file).toMatch(part)
})

test('levels that count as 1.1 do so below other numbers too', () => {
  const clauses = node('orderedList', { listStyle: 'multilevel' }, item(p('g')))
  const articles = node('orderedList', { listStyle: 'Article decimal', start: 10 }, item(p('f'), clauses))
  expect(rtf(articles)).toMatch(/10\.1\.? /)
  expect(odt(articles)).toMatch(/text:level="2"[^>]*text:display-levels="2"/)
  // Bullets have no number that a lower level could repeat. The same clauses therefore count by
  // themselves here, where below article 10 they read 10.1.
  const marks = node('bulletList', {}, item(p('f'), clauses))
  expect(rtf(marks)).not.toContain('1.1')
  expect(odt(marks)).not.toMatch(/text:level="2"[^>]*text:display-levels/)
})

test('Latin words with a date and a number keep their order in a line from right to left', () => {
  const patch = { headerRight: 'الفصل', headerLeft: 'Report {date}', pageNumbers: true }
  const place = { pageNumberPos: 'top', pageNumberAlign: 'left' } as const
  // The page number is put at the left of the top line, so it joins the left header after a dash,
  // while the Arabic right header makes the whole line run from right to left.
  const own = { ...input(p('x')), layout: { ...DEFAULT_LAYOUT, ...patch, ...place } }
  const styles = openArchive(odtBytes(own)).text('styles.xml')!
  // Left-to-right marks stand around each part, as digits and dashes have no strong direction and
  // would otherwise be ordered by the Arabic line. In RTF the same mark is 8206, which is U+200E
  // in decimal.
  expect(styles).toMatch(
    /\u200eReport \u200e<text:date [^>]*>[^<\u200f]*<\/text:date>\u200e — \u200e<text:page-number/,
  )
  expect(new TextDecoder().decode(rtfBytes(own))).toMatch(/\\u8206\?Report \\u8206\?\d+\/\d+\/\d+\\u8206\?/)
})

test('words are divided in other programs too', () => {
  // The zone is in points, not pixels: 18 times 20 gives the 360 twips in the RTF. Leaving out
  // words in capitals is said the other way round in each format, as "no-caps" true in the ODT and
  // as 0 in the RTF.
  const hyphenation = { mode: 'auto' as const, zone: 18, limit: 2, caps: false }
  const own = { ...input(p('x')), layout: { ...DEFAULT_LAYOUT, hyphenation } }
  const styles = openArchive(odtBytes(own)).text('styles.xml')!
  expect(styles).toMatch(
    /fo:hyphenation-ladder-count="2".*fo:hyphenate="true".*loext:hyphenation-no-caps="true"/,
  )
  expect(new TextDecoder().decode(rtfBytes(own))).toContain(
    '\\hyphauto1\\hyphhotz360\\hyphconsec2\\hyphcaps0',
  )
})

test('tables in cells, and one that begins a document with a number of its own', () => {
  const inner = node('table', {}, row(cell('deep')))
  const outer = node('table', {}, row(node('tableCell', { colwidth: [200] }, inner)))
  // The cell is 200 px wide and leaves 186 for what is in it, so the inner edge is 186 × 15 =
  // 2790. RTF gives the properties of a nested row after its contents. Then the text must return
  // to level 1 with a paragraph, since a nested table cannot end the outer cell.
  expect(rtf(outer)).toMatch(
    /\\itap2.*deep.*\\nestcell\n\{\\\*\\nesttableprops\\trowd.*\\cellx2790\\nestrow\}.*\n\\pard\\plain\\intbl\\itap1\n\\cell\n\\row/,
  )
  const layout = { ...DEFAULT_LAYOUT, pageNumberStart: 5 }
  const xml = openArchive(odtBytes({ ...input(outer), layout })).text('content.xml')!
  // The first page number hangs on the style of the first block. Here that is a table, so the
  // number must be on the table style and not on a paragraph.
  expect(xml).toMatch(/style:family="table" style:master-page-name="Standard">[^>]* style:page-number="5"/)
  expect(xml).toContain('style:width="139.50pt"') // the room that the cell leaves
})

test('a page begins after a table, and rows that stay with the next ones stay on one page', () => {
  const held = (words: string) => node('tableCell', {}, { ...p(words), attrs: { keepNext: true } })
  const rows = [row(held('a'), held('b')), row(cell('c'), cell('d'))]
  // After a table the break is a paragraph that asks for a page before it; after a paragraph a
  // plain page command does.
  expect(rtf(node('table', {}, ...rows), node('pageBreak', {}), p('next'))).toMatch(
    /\\row\n.*\n.*\\pagebb.*\\par\n.* \{.*next/,
  )
  expect(rtf(p('x'), node('pageBreak', {}), p('next'))).toMatch(/\\page\n/)
  const isWhole = (...rows: NodeJson[]) => odt(node('table', {}, ...rows)).includes('between-rows="false"')
  // A table stays whole when all its rows but the last are held to the next one. With a third row,
  // the second is not held and the table may be divided. One row that is not held asks for
  // nothing.
  expect([isWhole(...rows), isWhole(...rows, rows[1]), isWhole(rows[1])]).toEqual([true, false, false])
})

test('capitals that letters are only shown in', () => {
  const heading = node(
    'heading',
    { level: 1 },
    text('a', mark('textStyle', { letterCase: 'caps' })),
    text('b'),
  )
  expect(odt(heading)).toContain('fo:text-transform="uppercase"')
  expect(rtf(heading).match(/\\caps/g)).toHaveLength(2) // for each direction
})

test('links have the colour of the theme', () => {
  const layout = {
    ...DEFAULT_LAYOUT,
    colorScheme: { ...COLOR_SCHEMES[0], hlink: '#6B9F25' },
  }
  const saved = { ...input(p(text('x', mark('link', { href: 'https://a.b' })))), layout }
  expect(openArchive(odtBytes(saved)).text('styles.xml')).toMatch(/"Internet_20_link".*fo:color="#6B9F25"/)
  // RTF has no hexadecimal colours: 6B, 9F and 25 become 107, 159 and 37 in its colour table.
  expect(new TextDecoder().decode(rtfBytes(saved))).toContain('\\red107\\green159\\blue37;')
})

test('unequal columns keep their widths, from the left in an ODT', () => {
  const columns = { count: 2, equal: false, widths: [100, 300], spacings: [40], spacing: 40 }
  const content = [p('عربي'), node('sectionBreak', { kind: 'continuous', columns: JSON.stringify(columns) })]
  expect(rtf(...content)).toContain('\\colno1\\colw1500\\colsr600\\colno2\\colw4500')
  // The first column of an Arabic text is the one on the right. RTF lists columns in reading
  // order, 100 px first as 1500 twips. ODT lists them from the left, so the 300 comes first.
  expect(odt(...content)).toMatch(/column-count="2"><style:column style:rel-width="300\*".*rel-width="100\*"/)
})

test('a line runs by its own words, not by the reference at its start', () => {
  // The reference has a direction opposite to the words after it in both paragraphs, so a rule
  // that went by the first strong letter would get both wrong.
  const cited = (cached: string) => node('citation', { cached })
  const { content } = fieldsAsText({
    type: 'doc',
    content: [p(cited('(Mayer, 2020)'), ' يرى'), p(cited('(طه، 2020)'), ' says')],
  })
  expect(content.map(({ attrs }) => attrs!.dir)).toEqual(['rtl', 'ltr'])
})

test('RTF: a note that runs against most of the text keeps its words in order', () => {
  const note = node('noteRef', { content: JSON.stringify({ type: 'doc', content: [p('See p. 2.')] }) })
  // 8234 and 8236 are the characters that open and close a stretch from left to right. They keep
  // the full stop of the English note at its end. A note that runs like the text around it gets
  // none.
  expect(rtf(p('عربي', note))).toMatch(/\\cs2\\chftn\}.*\\u8234\?.*See p\. 2\..*\\u8236\?/)
  expect(rtf(p('English', note))).not.toContain('\\u8234')
})

test('a table that is as wide as its contents says how wide that is', () => {
  const table = (attrs: Record<string, unknown>) => node('table', attrs, row(cell('a'), cell('b')))
  // These are the column widths in px as they were on the page. They must be put into the document
  // before writing: 60 × 15 = 900, and the next edge is 180 × 15 = 2700. The table without them
  // divides the line evenly, 4515 each.
  const fitted = { ...table({ fit: 'contents' }), seen: { fitted: [60, 120] } }
  const doc = withFittedTables(input(table({}), fitted).doc)
  const edges = rtf(...doc.content).match(/\\cellx\d+/g)
  expect(edges).toEqual(['\\cellx4515', '\\cellx9030', '\\cellx900', '\\cellx2700'])
})

test('the columns of a table that fills its line share that in every file, whatever it was as they were set', () => {
  const attrs = { fit: 'window', tableIndent: 2 }
  const table = node('table', attrs, row(cell('a', { colwidth: [50] }), cell('b', { colwidth: [150] })))
  // The stored widths count just as shares, 50 to 150 or a quarter and three quarters. The indent
  // of 2 px leaves 600 of the 602 px, so the columns are 150 and 450 px. RTF edges include the
  // indent, hence 2250 + 30 = 2280; ODT gives bare widths, 112.5 and 337.5 pt.
  expect(rtf(table).match(/\\cellx\d+/g)).toEqual(['\\cellx2280', '\\cellx9030'])
  expect([...odt(table).matchAll(/column-width="([^"]+)"/g)].map(([, width]) => width)).toEqual([
    '112.50pt',
    '337.50pt',
  ])
})

test('a table that is wider than its column is written as narrow as it stands there, also in a cell', () => {
  const inner = { ...node('table', {}, row(cell('a', { colwidth: [80] }))), seen: { narrowed: [60] } }
  const outer = row(
    cell('b', { colspan: 2, colwidth: [300, 100] }),
    node('tableCell', { colwidth: [200] }, inner),
  )
  const narrowed = { ...node('table', { fit: 'contents' }, outer), seen: { narrowed: [120, 40, 80] } }
  const doc = withNarrowTables(input(node('table', {}, row(cell('c'))), narrowed).doc)
  // The narrowed widths are dealt out by column, so the cell over two columns takes 120 and 40 and
  // the next one 80. The table inside has its own list and goes from 80 to 60.
  expect(JSON.stringify(doc.content).match(/(?<="colwidth":)\[[\d,]+/g)).toEqual(['[120,40', '[80', '[60'])
  // A narrowed table no longer fits itself to its contents, as its widths are now given. The other
  // table is left untouched.
  expect(doc.content.map(({ attrs }) => attrs?.fit)).toEqual([undefined, null])
})

test('a picture keeps its link', () => {
  const picture = { ...node('image', { src: PICTURE }), marks: [mark('link', { href: 'https://a.b/c' })] }
  expect(odt(p(picture))).toMatch(/<draw:a [^>]*"https:\/\/a\.b\/c"><draw:frame /)
  expect(rtf(p(picture))).toMatch(/HYPERLINK "https:\/\/a\.b\/c"\}\{\\fldrslt \{\\pict/)
  const word = openArchive(docxBytes(input(p(picture))))
  // DOCX keeps the address apart from the picture, so the id found here must lead to the right
  // entry in the relationships.
  const [, id] = /<wp:docPr[^>]*><a:hlinkClick r:id="(\w+)"/.exec(word.text('word/document.xml')!)!
  expect(word.text('word/_rels/document.xml.rels')).toMatch(new RegExp(`Id="${id}"[^>]*"https://a.b/c"`))
})

test('a formula is as large in a file as on the page, and hangs as low', () => {
  // The view box begins 750 above the base line and is 1000 high, so a quarter of the formula
  // hangs below the line.
  const drawing = { kind: 'equation', w: 40, h: 20, svg: '<svg viewBox="0 -750 2000 1000"></svg>' }
  const attrs = { src: PICTURE, width: 40, height: 20, drawing: JSON.stringify(drawing) }
  const large = { ...node('image', attrs), marks: [mark('textStyle', { fontSize: '22pt' })] }
  const resized = node('image', { ...attrs, width: 80, height: 40 })
  const doc = withPlacedFormulas(input(p(node('image', attrs), large, resized)).doc, DEFAULT_LAYOUT)
  // The second is twice the first, apart from rounding, because of its larger font size. The third
  // has another size than its drawing states, so it keeps 80 by 40. Each depth is a quarter of the
  // height, such as 15.8 / 4 = 3.95.
  expect(doc.content[0].content!.map(({ attrs }) => [attrs!.width, attrs!.height, attrs!.depth])).toEqual([
    [31.6, 15.8, 3.95],
    [63.3, 31.7, 7.925],
    [80, 40, 10],
  ])
  // The ODT states how far the top stands above the base line: (15.8 - 3.95) × 0.75 = 8.89 pt.
  // HTML rounds the depth to 4 px.
  expect(odt(...doc.content)).toContain('svg:y="-8.89pt"')
  expect(new TextDecoder().decode(writeHtml(input(...doc.content)))).toMatch(
    /<img [^>]*align="absmiddle"[^>]*vertical-align: -4px/,
  )
})

test('a picture that is wider than its cell ends with it', () => {
  const picture = p(node('image', { src: PICTURE, width: 400, height: 200 }))
  // Of 114 px the cell leaves 100, so the picture goes from 400 by 200 to 100 by 50. The four
  // checks are that one size in points, twips, EMU and pixels.
  const narrow = node('table', {}, row(node('tableCell', { colwidth: [114] }, picture)))
  expect(odt(narrow)).toContain('svg:width="75.00pt" svg:height="37.50pt"')
  expect(rtf(narrow)).toContain('\\picwgoal1500\\pichgoal750')
  const word = openArchive(docxBytes(input(narrow))).text('word/document.xml')
  expect(word).toContain('<wp:extent cx="952500" cy="476250"/>')
  expect(new TextDecoder().decode(writeHtml(input(narrow)))).toMatch(/width="100" height="50"/)
})

/** The sizes of all pictures in a file of each kind, in px. */
function pictureSizes(doc: NodeJson[], layout = DEFAULT_LAYOUT): Record<string, number[][]> {
  const own = { ...input(...doc), layout }
  // The last argument is how many units of the format make one pixel. Rounding lets sizes be
  // compared although each format cuts off its decimals differently.
  const sizes = (text: string, pattern: RegExp, unit: number) =>
    [...text.matchAll(pattern)].map(([, w, h]) => [w, h].map(side => Math.round(Number(side) / unit)))
  const word = openArchive(docxBytes(own)).text('word/document.xml')!
  const open = openArchive(odtBytes(own)).text('content.xml')!
  return {
    docx: sizes(word, /<a:ext cx="(\d+)" cy="(\d+)"/g, 9525),
    odt: sizes(open, /svg:width="([\d.]+)pt" svg:height="([\d.]+)pt"/g, 0.75),
    rtf: sizes(new TextDecoder().decode(rtfBytes(own)), /\\picwgoal(\d+)\\pichgoal(\d+)/g, 15),
    html: sizes(new TextDecoder().decode(writeHtml(own)), /<img[^>]* width="(\d+)" height="(\d+)"/g, 1),
  }
}

test('a picture higher than its page is in every file as high as the page shows it', () => {
  const tall = (attrs = {}) => p(node('image', { src: PICTURE, width: 602, height: 1338, ...attrs }))
  const placed = { posX: 100, posY: 100 }
  const behind = { posX: 0, posY: 0, wrapType: 'behind', width: 794, height: 1123 }
  const box = node('textBox', { width: 500, float: 'left' }, tall())
  // In the order of the pictures below. All keep their shape of 602 to 1338 but the one behind the
  // text, which may cover the whole page and stays at 794 by 1123.
  const shown = [
    [410, 910],
    [410, 910],
    [393, 874],
    [410, 910],
    [794, 1123],
    [363, 808],
  ]
  const all = pictureSizes([
    tall(),
    tall({ wrap: 'left' }),
    tall({ wrapType: 'topBottom' }),
    tall(placed),
    tall(behind),
    box,
  ])
  expect(all).toEqual({ docx: shown, odt: shown, rtf: shown, html: shown })
  const landscape = { ...DEFAULT_LAYOUT, orientation: 'landscape' as const }
  const low = [[262, 581]]
  expect(pictureSizes([tall()], landscape)).toEqual({ docx: low, odt: low, rtf: low, html: low })
  const columns = { ...DEFAULT_LAYOUT, columns: { ...DEFAULT_LAYOUT.columns, count: 2, spacing: 48 } }
  // Two columns with 48 px between them leave (602 - 48) / 2 = 277 px, and the height follows to
  // 616. The web page has no columns, so there the height of the page sets the limit as before.
  const narrow = [[277, 616]]
  expect(pictureSizes([tall()], columns)).toEqual({
    docx: narrow,
    odt: narrow,
    rtf: narrow,
    html: [[410, 910]],
  })
})

test('ODT: the next item stands beside a box of the one before', () => {
  const box = node('textBox', { float: 'left' }, p('boxed'))
  const inner = node('bulletList', {}, item(p('c')), item(p('d')))
  const list = node('bulletList', {}, item(p('a'), box), item(p('e')), item(p('b'), inner))
  // The frame moves into the paragraph of the next item, as that is the text which stands beside
  // it. In its own item it would push "e" below the box.
  expect(odt(list, p('after'))).toMatch(
    />a<\/text:p><\/text:list-item><text:list-item><text:p [^>]*><draw:frame/,
  )
  const last = node('bulletList', {}, item(p('a'), box))
  // Without a next item, the paragraph after the list takes the frame.
  expect(odt(last, p('after'))).toMatch(/<\/text:list><text:p [^>]*><draw:frame.*after/)
})

test('beside a placed picture no words stand in other programs where the page has none', () => {
  const layout = { ...DEFAULT_LAYOUT, columns: { ...DEFAULT_LAYOUT.columns, count: 2, spacing: 48 } }
  const distances = (width: number) => {
    const picture = node('image', {
      src: PICTURE,
      width,
      height: 90,
      posX: 96,
      posY: 300,
      wrapType: 'square',
    })
    const own = { ...input(p(picture, 'words')), layout }
    const word = openArchive(docxBytes(own)).text('word/document.xml')!
    const rich = new TextDecoder().decode(rtfBytes(own))
    return [/distR="(\d+)"/.exec(word)![1], /dxWrapDistRight\}\{\\sv (\d+)/.exec(rich)![1]].map(Number)
  }
  // 12 px, the usual distance: the column of 277 px has enough room for words beside a picture of
  // 100.
  expect(distances(100)).toEqual([114300, 114300])
  // Beside 202 px a strip of 75 is left, in which the page sets no words. The distance grows to
  // fill that strip, so other programs find no room there either. One pixel of difference is
  // allowed for rounding.
  const rest = (277 - 202) * 9525
  for (const distance of distances(202)) expect(Math.abs(distance - rest)).toBeLessThan(9525)
})

test('a turned picture beside the text stands at its side as it is seen', () => {
  const turned = { src: PICTURE, width: 200, height: 100, rotate: 90, wrap: 'right', wrapType: 'square' }
  const word = openArchive(docxBytes(input(p(node('image', turned), 'words')))).text('word/document.xml')!
  const [across, down] = [...word.matchAll(/<wp:posOffset>(-?\d+)/g)].map(([, emu]) => Number(emu) / 9525)
  // The file places the frame as it was before turning, 200 by 100, around the same middle. Seen,
  // it is 100 wide and ends at 602, so its middle is at 552 and the frame begins at 552 - 100 =
  // 452.
  expect([Math.round(across), down]).toEqual([602 - 150, 50]) // its middle is 50 px from the margin, and 100 px down
})

test('pictures stand in files where they are seen, and come back to their own side', async () => {
  const beside = (wrap: string) =>
    node('image', { src: PICTURE, width: 100, height: 90, wrap, wrapType: 'square' })
  const placed = (posX: number) =>
    node('image', { src: PICTURE, width: 100, height: 90, posX, posY: 900, wrapType: 'square' })
  const pictures = [beside('left'), beside('left'), beside('right'), placed(96), placed(598), placed(300)]
  const aside = { aside: 400 }
  // Where the pictures were seen: nothing known, 400 px in from the side, the same with 200 px
  // further down, and another height on the page than the one stored. The last two pictures have
  // no spot.
  const spots = [undefined, aside, { ...aside, below: 200 }, { posY: 700 }]
  const given = input(
    ...pictures.map((picture, i) => p({ ...picture, seen: { spot: spots[i] } }, i === 2 ? 'كلمات' : 'words')),
  )
  const own = { ...given, doc: withSeenSpots(given.doc) }
  const file = docxBytes(own)
  const placesIn = (data: Uint8Array) =>
    [
      ...openArchive(data)
        .text('word/document.xml')!
        .matchAll(/<wp:positionH relativeFrom="(\w+)"><wp:\w+>(-?\w+)/g),
    ].map(([, from, place]) => `${from} ${place}`)
  // The third picture counts its 400 px from the right: 602 - 400 - 100 = 102. A placed picture
  // that touches a margin is tied to it, as 96 is the left one and 598 + 100 the right one. The
  // one at 300 touches neither and keeps its distance from the page.
  expect(placesIn(file)).toEqual([
    'column left',
    `column ${400 * 9525}`,
    `column ${102 * 9525}`,
    'margin left',
    'margin right',
    `page ${300 * 9525}`,
  ])
  // From a line, LibreOffice counts upwards.
  const lower = `<wp:positionV relativeFrom="paragraph"><wp:posOffset>${200 * 9525}<`
  expect(openArchive(file).text('word/document.xml')).toContain(lower)
  const opened = await readDocx(file)
  const again = docxBytes({ ...own, doc: opened.content, carried: opened.carried })
  // Written again after reading, the placed pictures must not wander. The first three are left out
  // of this comparison.
  expect(placesIn(again).slice(3)).toEqual(placesIn(file).slice(3))
  const read = opened.content.content.flatMap(({ content = [] }) => content[0].attrs ?? [])
  // A picture beside the text comes back with its side and not as an offset, so it goes on flowing
  // with its paragraph. The fourth has 700 where 900 was stored, as the seen height was written.
  expect(read.map(({ wrap, posX, posY }) => [wrap ?? posX, posY])).toEqual([
    ['left', undefined],
    ['left', undefined],
    ['right', undefined],
    [96, 700],
    [598, 900],
    [300, 900],
  ])
  const text = openArchive(odtBytes(own)).text('content.xml')!
  // The ODT has 400 × 0.75 = 300 pt for both pictures, also for the one in the Arabic paragraph,
  // which the DOCX turned into 102 px from the left.
  expect([...text.matchAll(/svg:x="([\d.]+)pt"/g)].slice(0, 2).map(([, x]) => Number(x))).toEqual([300, 300])
  expect(text).toMatch(/vertical-rel="paragraph".*svg:y="150.00pt"/s)
})

test('a text box in a narrow cell does not lie over the cells beside it', () => {
  const box = node('textBox', { width: 600 }, p('boxed'))
  const [narrow, wide] = [
    row(node('tableCell', {}, box), cell('a'), cell('b')),
    row(node('tableCell', {}, box)),
  ]
    .map(cells => odt(node('table', {}, cells)))
    .map(xml => Number(/<draw:frame[^>]*svg:width="([\d.]+)pt"/.exec(xml)![1]))
  // The box asks for 600 px in both tables. One of three equal cells offers about a third of the
  // line, so half of the wide result is a limit that does not depend on the exact padding.
  expect(narrow).toBeLessThan(wide / 2)
})

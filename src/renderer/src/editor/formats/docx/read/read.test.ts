/*
 * Builds small Word archives in memory from XML strings, reads them with readDocx and compares the
 * editor document, layout, comments and warnings that come back. Short string builders make
 * paragraphs, runs, list items and fields, and a body made of them is packed, parsed and checked
 * against the schema before a test looks at it. Structure is mostly compared as one folded line of
 * text, other attributes directly. Further tests write a document with docxBytes and read it
 * again, to see that nothing drifts between the two directions. The tests share constant strings
 * alone, so they can run in any order.
 */
import { describe, expect, test } from 'vitest'
import { openArchive, writeArchive } from '../../../../office'
import { LYING_PHOTO } from '../../../../office/testing'
import { DEFAULT_LAYOUT } from '../../../pageLayout/model'
import { resolvedDoc } from '../../../review'
import { type DocumentJson, documentSchema, type NodeJson } from '../../../schema'
import { LineNumbers } from '../../../schema/lineNumbers'
import { faultOf } from '../../reading'
import { EVERYTHING, node, PICTURE, text } from '../../testing/everything'
import { docxBytes } from '../write'
import { readDocx } from '.'
import { LIMITS } from './limits'

/**
 * A drawing with neither a picture nor a text box in it, so nothing of it can be put into the
 * document. Two of them in one run are what the warning further below counts as "(2)".
 */
const DRAWN = '<w:drawing><a:graphic/></w:drawing>'

/**
 * Names are relative to the folder "word", so '_rels/document.xml.rels' ends up as
 * word/_rels/document.xml.rels. Bytes are allowed beside strings because a picture is passed as a
 * part too.
 */
interface Parts {
  [name: string]: string | Uint8Array<ArrayBuffer>
}

/** A Word file with that body; `parts` are further files of the folder "word", by name. */
function wordFile(body: string, parts: Parts = {}): Uint8Array {
  // The body goes in as it is, without escaping. A test can therefore close w:body itself and open
  // a second one, but must write a quote inside an attribute as &quot;. Just the main document and
  // the given parts are packed, so the reader has to manage here without a list of content types.
  return writeArchive([
    { name: 'word/document.xml', content: `<w:document><w:body>${body}</w:body></w:document>` },
    ...Object.entries(parts).map(([name, content]) => ({ name: `word/${name}`, content })),
  ])
}

/**
 * Tests that go through here also assert that the result fits the editor's schema. Those that call
 * readDocx directly, mainly to read a file written by docxBytes, go without that check.
 */
const read = async (body: string, parts?: Parts) => {
  const parsed = await readDocx(wordFile(body, parts))
  // nodeFromJSON throws on an unknown node or mark type, and check() on content that its parent
  // does not allow. Without check() a misplaced node, such as a text directly in a table cell,
  // could pass unnoticed.
  documentSchema().nodeFromJSON(parsed.content).check()
  return parsed
}

/** A node in short: its type with what matters of its attributes, and its content. */
function short({ type, text, attrs = {}, marks = [], content = [] }: NodeJson): string {
  // Attributes that are not picked here are invisible in the folded line. A test about indents,
  // borders or distances has to look at attrs itself.
  const { start, dir, checked, name, colspan, rowspan, href, level } = attrs
  // A colspan of 2 becomes "×2" and a rowspan of 2 becomes "/2", so the two cannot be confused
  // with a start or a level. A missing span stays undefined through the && and is filtered out
  // below.
  const facts = [start, dir, checked, name, colspan && `×${colspan}`, rowspan && `/${rowspan}`, href, level]
  // The filter drops undefined alone. A null would stay and leave a blank behind the type, so an
  // attribute that is merely set to null shows up as a difference. A text node is shown as its
  // bare text, without its type.
  const own = text ?? [type, ...facts.filter(fact => fact !== undefined)].join(' ')
  // The author of a change comes before a link's address, and that before the mark's type. Text
  // inserted by A and deleted by B reads x[A+B], so the order of the marks is compared too.
  const marked = marks.map(mark => mark.attrs?.author ?? mark.attrs?.href ?? mark.type).join('+')
  // A node without content gets no brackets: an empty paragraph is "paragraph", one with a word
  // "paragraph(a)".
  return own + (marked && `[${marked}]`) + (content.length ? `(${content.map(short).join(' ')})` : '')
}
/**
 * Blocks at the top are parted by " | " and children by a blank. This is how an expected line
 * tells two lists in a row from one list with two items.
 */
const shortOf = async (body: string, parts?: Parts) =>
  (await read(body, parts)).content.content.map(short).join(' | ')

/**
 * w:pPr is written even when it has no settings, so tests can insert something by replacing its
 * closing tag, as the clauses with bookmarks do.
 */
const p = (inner: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${inner}</w:p>`
/**
 * The text is not escaped. The w:t has no xml:space attribute either, so a test in which a lone
 * blank matters writes its run by hand.
 */
const r = (text: string, properties = '') => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`
/**
 * Levels count from 0 as in the file. Tests that need a further setting replace the opening
 * w:numPr or its closing tag; replace() with a string changes the first match, which is enough
 * because an item has one of them.
 */
const item = (text: string, numId = 1, level = 0) =>
  p(r(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${numId}"/></w:numPr>`)
/**
 * Begin, separate and end stand in runs of their own, so a field can be left open, closed in a
 * later paragraph or nested in the code of another one.
 */
const mark = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`
const code = (text: string) => `<w:r><w:instrText>${text}</w:instrText></w:r>`
/**
 * The separate mark is there even for an empty result. A field that has none at all must be put
 * together from mark and code, as in the MACROBUTTON case.
 */
const field = (instruction: string, result: string) =>
  mark('begin') + code(instruction) + mark('separate') + result + mark('end')
/**
 * Inside w:pPr this makes the paragraph the last one of its section. Directly in the body, a
 * w:sectPr describes the last section instead, and no break comes of it.
 */
const SECTION = '<w:sectPr><w:cols w:num="2"/></w:sectPr>'

/**
 * Lists 1, 4 and 3 share the decimal definition 0, list 3 with a start of 7; list 2 is the bullets
 * of definition 1, and list 5 has the format "none". Both definitions 0 and 1 have "•" as their
 * text, the decimal one first. Tests rely on that order: replace('•', …) changes the numbers
 * alone, replaceAll the bullets as well.
 */
const numbering = [
  ...['decimal', 'bullet'].map(
    (format, i) =>
      `<w:abstractNum w:abstractNumId="${i}"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="•"/></w:lvl></w:abstractNum>`,
  ),
  '<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num><w:num w:numId="2"><w:abstractNumId w:val="1"/></w:num>',
  '<w:num w:numId="4"><w:abstractNumId w:val="0"/></w:num>',
  '<w:num w:numId="3"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="7"/></w:lvlOverride></w:num>',
  '<w:abstractNum w:abstractNumId="5"><w:lvl w:ilvl="0"><w:numFmt w:val="none"/><w:lvlText w:val="%1"/></w:lvl></w:abstractNum>',
  '<w:num w:numId="5"><w:abstractNumId w:val="5"/></w:num>',
].join('')

/**
 * A table of one cell and without a w:tblGrid, so its columns have to be found without the grid's
 * help.
 */
const tableOf = (text: string, properties = '') =>
  `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tr><w:tc>${p(r(text))}</w:tc></w:tr></w:tbl>`

// A row holds a name, a body and the folded line expected for it. In the list in pieces, a, b and
// c belong to lists 1, 4 and 1, which share a definition, so they count 1, 2, 3 in one list; d is
// of list 3, whose start of 7 opens another. With the word x in between, c is again the third
// item, and its list therefore has to say that it starts at 3.
test.each([
  ['a line whose number shows nothing is no item', item('a', 5), 'paragraph(a)'],
  [
    'a table runs as the file says, whatever its first letter',
    tableOf('a', '<w:bidiVisual/>') + tableOf('b', '<w:bidiVisual w:val="0"/>'),
    'table rtl(tableRow(tableCell(paragraph(a)))) | table ltr(tableRow(tableCell(paragraph(b))))',
  ],
  [
    'the line in which a section ended behind a table is none',
    tableOf('a') +
      p('', '<w:spacing w:line="20" w:lineRule="exact"/>') +
      `<w:p><w:pPr>${SECTION}</w:pPr></w:p>`,
    'table ltr(tableRow(tableCell(paragraph(a)))) | sectionBreak',
  ],
  [
    'fields without a result show the words and signs of their code',
    p(mark('begin') + code(' MACROBUTTON NoMacro [Your address] ') + mark('end') + r(', a')) +
      p(
        field('GOTOBUTTON b Page 4', '') +
          field('SYMBOL 169', '') +
          field('SYMBOL 97 \\f "Symbol" \\s 12', ''),
      ),
    'paragraph([Your address], a) | paragraph(Page 4©α)',
  ],
  [
    'hidden words and lines stay away, fields in them are read',
    p(r('a') + r('b', '<w:vanish/>')) +
      p(r('c', '<w:vanish/>'), '<w:rPr><w:vanish/></w:rPr>') +
      p(r('d') + field('PAGE', r('e', '<w:vanish/>'))),
    'paragraph(a) | paragraph(d)',
  ],
  [
    'digits that run from the left stay so after Arabic text',
    p(r('نص'), '<w:bidi/>') + p(r('1')) + p(r('2')),
    'paragraph rtl(نص) | paragraph ltr(1) | paragraph(2)',
  ],
  [
    'every body is read',
    `${p(r('a'))}<w:sectPr/></w:body><w:body>${p(r('b'))}`,
    'paragraph(a) | paragraph(b)',
  ],
  [
    'double strike-through is one',
    p(r('a', '<w:dstrike/>') + r('b', '<w:strike/><w:dstrike w:val="0"/>')),
    'paragraph(ab[strike])',
  ],
  [
    'an underline of which only the colour is told is none',
    p(r('a', '<w:u w:color="000000"/>') + r('b', '<w:u w:val="single" w:color="000000"/>')),
    'paragraph(a b[underline])',
  ],
  [
    'directions, custom XML, symbols and hard hyphens are text',
    p(
      `<w:dir>${r('a')}</w:dir><w:bdo>${r('b')}</w:bdo><w:customXml>${r('c')}</w:customXml>` +
        '<w:r><w:noBreakHyphen/><w:sym w:font="Wingdings" w:char="F0FC"/><w:softHyphen/></w:r>',
    ),
    'paragraph(abc\u2011✓\u00ad)',
  ],
  [
    'a list that the file has in pieces is one as long as its numbers go on',
    item('a') + item('b', 4) + item('c') + item('d', 3),
    'orderedList(listItem(paragraph(a)) listItem(paragraph(b)) listItem(paragraph(c))) | orderedList 7(listItem(paragraph(d)))',
  ],
  [
    'a list counts on after other text, and starts where the file says',
    item('a') + item('b') + p(r('x')) + item('c') + item('d', 3) + item('e', 2),
    'orderedList(listItem(paragraph(a)) listItem(paragraph(b))) | paragraph(x) | orderedList 3(listItem(paragraph(c))) | orderedList 7(listItem(paragraph(d))) | bulletList(listItem(paragraph(e)))',
  ],
  [
    'an item keeps its number beside breaks and at the end of a section',
    item('a') +
      item('b').replace('<w:r>', '<w:r><w:br w:type="page"/></w:r><w:r>') +
      item('c').replace('</w:numPr>', `</w:numPr>${SECTION}`),
    'orderedList(listItem(paragraph(a))) | pageBreak | orderedList 2(listItem(paragraph(b)) listItem(paragraph(c))) | sectionBreak',
  ],
  [
    'text inserted by one and deleted by another keeps both',
    p(`<w:ins w:author="A"><w:del w:author="B"><w:r><w:delText>x</w:delText></w:r></w:del></w:ins>${r('y')}`),
    'paragraph(x[A+B] y)',
  ],
  [
    'breaks part a paragraph where they stand',
    p(`${r('a')}<w:r><w:br w:type="page"/></w:r>${r('b')}`) + p('<w:r><w:br w:type="column"/></w:r>'),
    'paragraph(a) | pageBreak | paragraph(b) | columnBreak',
  ],
  [
    'what shares a paragraph with a table of contents stays, a section end too',
    p(r('before') + mark('begin') + code('TOC \\o "1-2"') + mark('separate') + r('line 1')) +
      p(r('line 2')) +
      p(r('line 3') + mark('end') + r('after'), SECTION) +
      p(r('One'), '<w:outlineLvl w:val="1"/>'),
    'paragraph(before) | tableOfContents | paragraph(after) | sectionBreak | heading 2(One)',
  ],
  [
    'contents without a heading keep their lines',
    p(mark('begin') + code('TOC') + mark('separate') + r('Chapter 1')) + p(mark('end')),
    'paragraph(Chapter 1) | paragraph',
  ],
  [
    'a table of contents without an end is text',
    p(mark('begin') + code('TOC') + mark('separate') + r('a')) + p(r('b')),
    'paragraph(a) | paragraph(b)',
  ],
  [
    'every box of a group stays, also where a section ends',
    p(
      `${r('a')}<w:r><w:drawing><g><s><t><w:txbxContent>${p(r('1'))}</w:txbxContent></t></s><s><t><w:txbxContent>${p(r('2'))}</w:txbxContent></t></s></g></w:drawing></w:r>`,
      SECTION,
    ),
    'paragraph(a) | textBox(paragraph(1)) | textBox(paragraph(2)) | sectionBreak',
  ],
  [
    'fields: merge fields live, a code in a code, links, others as their words',
    p(
      field('MERGEFIELD "First_Name"', r('«x»')) +
        field(
          `IF ${'</w:instrText></w:r>'}${field('MERGEFIELD City', r('z'))}<w:r><w:instrText> = "R" "y" "n"`,
          r('y'),
        ) +
        field('HYPERLINK "https://a.example"', r('link')) +
        field('PAGE', r('4')),
    ),
    'paragraph(mergeField First_Name mergeIf link[https://a.example] 4)',
  ],
  [
    'rules whose code LibreOffice has dropped come back from the words that they show; others are these words',
    p(
      field('IF  &quot;&quot; &quot;&quot;', r('«IF City = &quot;R&quot; &quot;y&quot; &quot;n&quot;»')) +
        field('IF  &quot;&quot; &quot;&quot;', r('Welcome')),
    ),
    'paragraph(mergeIf Welcome)',
  ],
  [
    'rows and cells in wrappers, merged down and across',
    '<w:tbl><w:tblGrid><w:gridCol w:w="900"/><w:gridCol w:w="900"/></w:tblGrid>' +
      `<w:sdt><w:sdtContent><w:tr><w:tc><w:tcPr><w:vMerge w:val="restart"/></w:tcPr>${p(r('a'))}</w:tc><w:customXml><w:tc>${p(r('b'))}</w:tc></w:customXml></w:tr></w:sdtContent></w:sdt>` +
      `<w:tr><w:tc><w:tcPr><w:vMerge/></w:tcPr>${p('')}</w:tc><w:tc>${p(r('c'))}</w:tc></w:tr>` +
      `<w:tr><w:tc><w:tcPr><w:gridSpan w:val="2"/></w:tcPr>${p(r('d'))}</w:tc></w:tr></w:tbl>`,
    'table ltr(tableRow(tableCell /2(paragraph(a)) tableCell(paragraph(b))) tableRow(tableCell(paragraph(c))) tableRow(tableCell ×2(paragraph(d))))',
  ],
  [
    'a drop cap joins its word',
    p(r('W'), '<w:framePr w:dropCap="drop" w:lines="12"/>') + p(r('ord')),
    'paragraph(Word)',
  ],
  [
    'Arabic in a paragraph that runs from the left says so',
    p(r('نص')) + p(r('نص'), '<w:bidi/>'),
    'paragraph ltr(نص) | paragraph rtl(نص)',
  ],
])('%s', async (_name, body, expected) => {
  // The same numbering is given to each body, whether it has items or not. The folded line has to
  // match as a whole, so an extra empty paragraph or a list that falls apart makes a row fail.
  expect(await shortOf(body, { 'numbering.xml': `<w:numbering>${numbering}</w:numbering>` })).toBe(expected)
})

test('an entry for the index has no nameless entry under it', async () => {
  const { content } = await read(p(field('XE "axe: "', '') + field('XE "axe:small"', '')))
  // Behind the colon of "axe: " stands just a blank. It has to count as no second level, an empty
  // sub, and not as an entry whose name is a blank; "axe:small" shows that a real one is kept.
  expect(content.content[0].content?.map(({ attrs }) => attrs?.sub)).toEqual(['', 'small'])
})

test('a tab in the code of a field is part of the code', async () => {
  // The code is split over three runs, and the tab inside its quotes is a w:tab element, not a
  // letter of w:instrText. Taken for text, it would end up in the paragraph beside the field's
  // words.
  const separator = `${code(' INDEX \\e "')}<w:r><w:tab/></w:r>${code('" ')}`
  const { content } = await read(p(mark('begin') + separator + mark('separate') + r('axe') + mark('end')))
  // toEqual on the whole content shows both things: the result "axe" is kept as plain text, and no
  // tab stands before it.
  expect(content.content[0].content).toEqual([{ type: 'text', text: 'axe' }])
})

test('comments may begin and end between paragraphs; replies join their thread', async () => {
  // The paraId is set to the comment's id on purpose. commentsExtended.xml links threads by the id
  // of a paragraph and not by that of the comment, and here one number serves for both.
  const comment = (id: number, text: string) =>
    `<w:comment w:id="${id}" w:author="A${id}"><w:p w14:paraId="${id}">${r(text)}</w:p></w:comment>`
  // The range opens between the paragraphs a and b and closes between c and d, outside of any run.
  // The reader has to carry the open range into the next paragraphs, which is why b and c get the
  // mark while a and d stay bare.
  const { content, comments } = await read(
    `${p(r('a'))}<w:commentRangeStart w:id="1"/>${p(r('b'))}${p(r('c'))}<w:commentRangeEnd w:id="1"/>${p(r('d'))}`,
    {
      'comments.xml': `<w:comments>${comment(1, 'first')}${comment(2, 'reply')}</w:comments>`,
      'commentsExtended.xml':
        '<w15:x><w15:commentEx w15:paraId="1" w15:done="1"/><w15:commentEx w15:paraId="2" w15:paraIdParent="1"/></w15:x>',
    },
  )
  expect(content.content.map(short).join(' ')).toBe(
    'paragraph(a) paragraph(b[comment]) paragraph(c[comment]) paragraph(d)',
  )
  // The file has two comments, but the array must have exactly one entry: comment 2 names
  // paragraph 1 as its parent and so becomes a reply. The attribute w15:done="1" of the first one
  // is read as resolved for the thread.
  expect(comments).toMatchObject([
    { text: 'first', resolved: true, replies: [{ author: 'A2', text: 'reply' }] },
  ])
})

// The note with id 2 refers to itself in its last paragraph. Following that reference would have
// no end, so a note inside a note has to be dropped.
test('a note holds the words of its lists and tables, and none of the notes in it', async () => {
  const table = `<w:tbl><w:tr><w:tc>${p(r('cell'))}</w:tc></w:tr></w:tbl>`
  const { content } = await read(p('<w:r><w:footnoteReference w:id="2"/></w:r>'), {
    'footnotes.xml': `<w:footnotes><w:footnote w:id="2">${item('item')}${table}${p('<w:r><w:footnoteReference w:id="2"/></w:r>')}</w:footnote></w:footnotes>`,
  })
  const [note] = content.content[0].content!
  // A note's content is kept as a JSON string of a whole document in one attribute, so it must be
  // parsed before it can be compared. List and table are reduced to their paragraphs, and the
  // third one is empty because the reference in it is gone.
  expect(JSON.parse(note.attrs!.content).content.map(short)).toEqual([
    'paragraph(item)',
    'paragraph(cell)',
    'paragraph',
  ])
})

test('a note leaves out the blank behind its number, and no later one', async () => {
  const run = (inside: string) => `<w:r>${inside}</w:r>`
  // Without xml:space="preserve" the blank might be dropped as mere layout of the XML, and the
  // test would prove nothing.
  const blank = run('<w:t xml:space="preserve"> </w:t>')
  const sign = run('<w:sym w:font="Symbol" w:char="F0B1"/>')
  const { content } = await read(p('<w:r><w:footnoteReference w:id="2"/></w:r>'), {
    'footnotes.xml': `<w:footnotes><w:footnote w:id="2">${p(run('<w:footnoteRef/>') + blank + sign + blank + r('5'))}</w:footnote></w:footnotes>`,
  })
  const [note] = content.content[0].content!
  // Two equal blanks are in the note. The one right behind w:footnoteRef belongs to the number and
  // goes; the one between ± and 5 is text and stays. The sign itself comes from the letter F0B1 of
  // the font Symbol.
  expect(JSON.parse(note.attrs!.content).content.map(short)).toEqual(['paragraph(± 5)'])
})

// Three sections: the first has header h1, footer f, a first page of its own and the start 5, the
// second has header h2 and the start 9, the last one says nothing.
test('the last section takes header and footer from the nearest before it, the first page from the first', async () => {
  // "hdr" and "ftr" are the root elements of the parts. The relationships all have the type
  // "x/header", also that of the footer: it is the reference's own element that tells a footer
  // here.
  const band = (kind: string, text: string) => `<w:${kind}>${p(r(text))}</w:${kind}>`
  const reference = (kind: string, id: string) => `<w:${kind}Reference w:type="default" r:id="${id}"/>`
  const { layout } = await read(
    p(
      r('a'),
      `<w:sectPr>${reference('header', 'h1')}${reference('footer', 'f')}<w:titlePg/><w:pgNumType w:start="5"/></w:sectPr>`,
    ) +
      p(r('b'), `<w:sectPr>${reference('header', 'h2')}<w:pgNumType w:start="9"/></w:sectPr>`) +
      `${p(r('c'))}<w:sectPr/>`,
    {
      '_rels/document.xml.rels': `<R>${['h1', 'h2', 'f'].map(id => `<r Id="${id}" Type="x/header" Target="${id}.xml"/>`).join('')}</R>`,
      'h1.xml': band('hdr', 'old'),
      'h2.xml': band('hdr', 'near'),
      'f.xml': band('ftr', 'foot'),
    },
  )
  // Going back from the last section, the nearest header is that of h2, "near", while the second
  // section has no footer and so "foot" comes from the first. The different first page and the
  // start of the page numbers belong to the beginning of the document, hence 5 and not 9.
  expect(layout).toMatchObject({
    headerLeft: 'near',
    footerLeft: 'foot',
    firstPageDifferent: true,
    pageNumberStart: 5,
  })
})

const TAB = '<w:r><w:tab/></w:r>'
/**
 * A right stop at 9000 twips, which is 6.25 inches or 600 px. Words behind a tab that goes there
 * stand at the right edge of the line, and that tells their place.
 */
const RIGHT_STOP = '<w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs>'
/**
 * The first setting goes into w:tblPr, and each further argument is a row. An empty string makes a
 * cell with an empty paragraph. The empty paragraph behind the table is how such a header usually
 * ends; it must not count as words beside the table, or the two cells would not be told apart.
 */
const headerTable = (settings: string, ...rows: string[][]) => {
  const cells = (row: string[]) => row.map(text => `<w:tc>${p(text && r(text))}</w:tc>`).join('')
  const body = rows.map(row => `<w:tr>${cells(row)}</w:tr>`).join('')
  return `<w:tbl><w:tblPr>${settings}</w:tblPr>${body}</w:tbl>${p('')}`
}
// In the table from the right, the first column is the rightmost: a and d are joined to "a\nd" at
// the right, e is the middle and c the left. As soon as one line does not tell its places, or
// other words stand beside the table, the whole text goes to the middle, line by line, so that
// nothing is lost or put at a wrong edge.
test.each([
  ['at the start', p(r('a')), { headerLeft: 'a' }],
  ['in the middle', p(r('a'), '<w:jc w:val="center"/>'), { header: 'a' }],
  ['at the start from the right', p(r('a'), '<w:bidi/>'), { headerRight: 'a' }],
  ['at the end from the right', p(r('a'), '<w:bidi/><w:jc w:val="right"/>'), { headerLeft: 'a' }],
  ['at a stop', p(r('a') + TAB + r('b'), RIGHT_STOP), { headerLeft: 'a', headerRight: 'b' }],
  [
    'at a stop without a place of its own',
    p(r('a') + TAB + r('b'), '<w:tabs><w:tab w:val="left" w:pos="900"/></w:tabs>'),
    { header: 'a b' },
  ],
  ['in two cells', headerTable('', ['a', 'b']), { headerLeft: 'a', headerRight: 'b' }],
  [
    'in columns from the right',
    headerTable('<w:bidiVisual/>', ['a', '', 'c'], ['d', 'e', '']),
    { headerLeft: 'c', header: 'e', headerRight: 'a\nd' },
  ],
  ['in a table beside other words', headerTable('', ['a', 'b']) + p(r('c')), { header: 'a\nb\nc' }],
  [
    'at the stops of two lines',
    p(r('a') + TAB + r('b'), RIGHT_STOP) + p(r('c') + TAB + r('d'), RIGHT_STOP),
    { headerLeft: 'a\nc', headerRight: 'b\nd' },
  ],
  [
    'in two lines, one of which does not tell',
    p(r('a') + TAB + r('b'), RIGHT_STOP) + p(r('c') + TAB + TAB + r('d')),
    { header: 'a\nb\nc\nd' },
  ],
])('the words of a header are told where they stand: %s', async (_place, content, expected) => {
  // The reference has no w:type here, so it has to be taken for that of the usual pages.
  const { layout } = await read(`${p(r('a'))}<w:sectPr><w:headerReference r:id="h"/></w:sectPr>`, {
    '_rels/document.xml.rels': '<R><r Id="h" Type="x/header" Target="h.xml"/></R>',
    'h.xml': `<w:hdr>${content}</w:hdr>`,
  })
  const { header, headerLeft, headerRight } = layout
  // Places without words are dropped before the comparison. The expected object therefore also
  // says that the places it does not name are empty.
  expect(
    Object.fromEntries(Object.entries({ header, headerLeft, headerRight }).filter(([, text]) => text)),
  ).toEqual(expected)
})

// Two lines with words are joined, and that is worth a warning. Empty lines around a single one
// change nothing that a reader would miss, so they bring none.
test.each([
  [p(r('a')) + p(r('b')), [LIMITS.bandLines]],
  [p('') + p(r('a')) + p(''), []],
])('a header whose lines become one is named: %#', async (lines, expected) => {
  const { warnings } = await read(`${p(r('a'))}<w:sectPr><w:headerReference r:id="h"/></w:sectPr>`, {
    '_rels/document.xml.rels': '<R><r Id="h" Type="x/header" Target="h.xml"/></R>',
    'h.xml': `<w:hdr>${lines}</w:hdr>`,
  })
  expect(warnings).toEqual(expected)
})

test('pages keep their border where columns begin in the middle of one', async () => {
  const border = '<w:pgBorders><w:top w:val="single" w:sz="12"/></w:pgBorders>'
  // The first section has the border and the last one does not; just the settings of the last
  // section vary.
  const borderBefore = async (last: string) =>
    (await read(p(r('a'), `<w:sectPr>${border}</w:sectPr>`) + p(r('b')) + last)).layout.pageBorder
  // A continuous section begins in the middle of a page, and that page already has its border, so
  // the border of the section before counts. A w:sz is in eighths of a point: 12 / 8 = 1.5.
  expect(await borderBefore('<w:sectPr><w:type w:val="continuous"/></w:sectPr>')).toMatchObject({
    width: 1.5,
  })
  // Without w:type a section begins on a new page, so its own settings hold, and it has no border.
  expect(await borderBefore('<w:sectPr/>')).toBeUndefined()
})

test('a list that names a deleted figure is out of date, but not where no caption has a number of its own any more', async () => {
  // The code of the field is split into three runs, as Word often leaves it. It has to be joined
  // before the name of the sequence can be read.
  const number = mark('begin') + ['SEQ', ' شكل \\* ', 'ARABIC'].map(code).join('') + mark('separate') + r('1')
  const caption = p(r('شكل ') + number + mark('end') + r(' نهر'), '<w:pStyle w:val="Caption"/>')
  // The list has two entries, for a figure 1 and a figure 2. The caption above has the words of
  // the second entry but the number 1, as after the deletion of the first figure.
  const list =
    p(mark('begin') + code('TOC \\c "شكل"') + mark('separate') + r('شكل 1 جبل')) +
    p(r('شكل 2 نهر') + mark('end'))
  // The same caption is written twice, in the newer form and in its fallback. It is one caption
  // all the same, and one that stands in a text box rather than in the running text.
  const inBox =
    `<mc:AlternateContent><mc:Choice><w:drawing><wps:txbx><w:txbxContent>${caption}</w:txbxContent></wps:txbx></w:drawing></mc:Choice>` +
    `<mc:Fallback><w:pict><v:rect><v:textbox><w:txbxContent>${caption}</w:txbxContent></v:textbox></v:rect></w:pict></mc:Fallback></mc:AlternateContent>`
  // Just the blocks with a gen attribute are looked at. It is a JSON string, and flatMap lays the
  // values of made from them in one row.
  const madeOf = async (captions: string) => {
    const { content } = await read(list + captions)
    return content.content.flatMap(({ attrs }) => (attrs?.gen ? JSON.parse(attrs.gen).made : []))
  }
  expect(await madeOf(caption)).toEqual(['-', '-'])
  expect(await madeOf(p(`<w:r>${inBox}</w:r>`))).toEqual(['-', '-'])
  // Here the captions are plain typed words, without a SEQ field. Nothing can be counted anew, so
  // the list is left as it stands, although no real caption backs its entries; the values are ''
  // instead of '-'.
  expect(await madeOf(p(r('شكل 1 جبل')) + p(r('شكل 2 نهر')))).toEqual(['', ''])
})

test('references go on showing what they showed, or stay as those words', async () => {
  // The bookmark opens before "Figure " and covers the label, the number 2 and the words behind.
  // What a REF field showed can therefore be compared with the label and number alone or with the
  // whole text.
  const caption = `<w:bookmarkStart w:name="_Ref1"/>${r('Figure ')}${field('SEQ Figure', r('2'))}${r(': a view')}`
  // Each pair is a field's code and the words that it showed last. The words decide: a live
  // reference is made just where it would show the same again.
  const codes = [
    ['REF _Ref1', 'Figure 2'],
    ['REF _Ref1', 'Figure 2: a view'],
    ['REF _Ref1 \\r', '3.1'],
    ['REF _Ref1', 'other'],
    ['PAGEREF _Ref1', '7'],
    ['REF _Ref1 \\p \\h', 'above'],
    ['PAGEREF _Ref1 \\p \\h', 'on page 12'],
    ['REF _Ref1 \\p', 'ci-dessus'],
    ['NOTEREF note \\p', '1 above'],
    ['PAGEREF _Ref2', '8'],
  ]
  const note = '<w:bookmarkStart w:name="note"/><w:r><w:footnoteReference w:id="1"/></w:r>'
  const { content } = await read(
    p(caption + note) + p(codes.map(([name, shown]) => field(name, r(shown))).join('')),
  )
  // A live reference yields its show, a kept one its text. "Figure 2" is the label with the
  // number, "Figure 2: a view" the whole text. "3.1" stays as words because the target is not a
  // numbered paragraph, "on page 12" and "ci-dessus" because they are not what a live position
  // shows here, and "8" because no bookmark _Ref2 exists.
  expect(content.content[1].content!.map(({ attrs, text }) => text ?? attrs!.show)).toEqual([
    'labelNumber',
    'text',
    '3.1',
    'other',
    'page',
    'position',
    'on page 12',
    'ci-dessus',
    '1 above',
    '8',
  ])
})

test('references to the numbers of clauses follow them, also in a list without other text in it', async () => {
  // Four levels with the texts "1.", "1.1.", "(a)" and "(1)". The mix of points and brackets is
  // what makes full numbers ambiguous, as the codes below show.
  const levels = ['%1.', '%1.%2.', '(%3)', '(%4)'].map(
    (text, i) =>
      `<w:lvl w:ilvl="${i}"><w:numFmt w:val="${i === 2 ? 'lowerLetter' : 'decimal'}"/><w:lvlText w:val="${text}"/></w:lvl>`,
  )
  const numbers = `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  // The bookmark is put behind w:pPr, at the start of the clause's content, and is named after the
  // level: _Ref2 is the clause "(a)".
  const clause = (level: number) =>
    item('x', 1, level).replace('</w:pPr>', `</w:pPr><w:bookmarkStart w:name="_Ref${level}"/>`)
  // For clause (a) under 1.1. both "1.1(a)" and "1.1.(a)" are in use, with and without the point
  // before the bracket. The words shown have to tell which one the reference is to go on with.
  const codes = [
    ['REF _Ref0 \\r', '1'],
    ['REF _Ref1 \\r', '1.1'],
    ['REF _Ref2 \\w', '1.1(a)'],
    ['REF _Ref2 \\w', '1.1.(a)'],
    ['REF _Ref2 \\r', '(a)'],
    ['REF _Ref2 \\n', 'lit. a'],
    ['REF _Ref3 \\r', '(a)(1)'],
  ]
  const { content } = await read(
    [0, 1, 2, 3].map(clause).join('') + p(codes.map(([name, shown]) => field(name, r(shown))).join('')),
    { 'numbering.xml': numbers },
  )
  // The references are in the fifth block, so the four clauses are blocks of their own at the top,
  // not one nested list. "(a)(1)" takes in the level above and becomes number2, while "lit. a"
  // matches no form of the number and stays as words.
  expect(content.content[4].content!.map(({ attrs, text }) => text ?? attrs!.show)).toEqual([
    'fullNumber',
    'fullNumber',
    'fullNumber',
    'dottedNumber',
    'number',
    'lit. a',
    'number2',
  ])
})

test('tab stops and borders of a style go on but for those that a paragraph takes away', async () => {
  const tab = (kind: string, at: number) => `<w:tab w:val="${kind}" w:pos="${at}"/>`
  const styles =
    `<w:styles><w:style w:type="paragraph" w:styleId="S"><w:pPr><w:pBdr><w:bottom w:val="single" w:sz="12" w:color="C55A11"/>` +
    `</w:pBdr><w:tabs>${tab('center', 4500)}${tab('right', 9000)}</w:tabs></w:pPr></w:style></w:styles>`
  const line = (own: string) => p('<w:r><w:t>a</w:t><w:tab/></w:r>', `<w:pStyle w:val="S"/>${own}`)
  // Clears the centre stop at 4500 by its place and adds one at 1500. The right stop at 9000 is
  // not mentioned, so it must go on.
  const cleared = `<w:tabs>${tab('clear', 4500)}${tab('left', 1500)}</w:tabs>`
  const { content } = await read(line('') + line(`<w:pBdr><w:bottom w:val="none"/></w:pBdr>${cleared}`), {
    'styles.xml': styles,
  })
  const looks = content.content.map(({ attrs = {} }) => [attrs.tabStops, attrs.border, attrs.borderLine])
  // A px is 15 twips, so 4500, 9000 and 1500 become 300, 600 and 100. In the second line the
  // border set to "none" removes that of the style, and with it the kind and colour of the line.
  expect(looks).toEqual([
    ['300 center;600 right', 'bottom', '1.5 #C55A11'],
    ['100 left;600 right', undefined, undefined],
  ])
})

test('a reference to a place that a user named follows it where that is a whole line, and else keeps its words', async () => {
  // Places may stand inside each other: below, _Toc1 lies within city. Both then cover the same
  // word, yet only the name differs, and the references to them come out differently.
  const place = (name: string, text: string) =>
    `<w:bookmarkStart w:id="1" w:name="${name}"/>${r(text)}<w:bookmarkEnd w:id="1"/>`
  const codes = ['REF terms \\h', 'REF city \\h', 'PAGEREF city \\h', 'PAGEREF _Toc1 \\h']
  const references = codes.map((code, i) => field(code, r(['Terms', 'Cairo', '1', '1'][i]))).join('')
  const { content } = await read(
    p(place('terms', 'Terms')) + p(r('In ') + place('city', place('_Toc1', 'Cairo'))) + p(references),
  )
  // "terms" covers its whole paragraph, so its text can be followed. "city" is just a part of "In
  // Cairo", and a live reference would show too much; hence the word stays. Its page can be
  // followed all the same, since the page of a part is that of its line. The reference to _Toc1, a
  // name that a program gives, keeps its "1".
  expect(content.content[2].content).toMatchObject([
    { type: 'crossRef', attrs: { target: 'terms', show: 'text' } },
    { type: 'text', text: 'Cairo' },
    { type: 'crossRef', attrs: { target: 'city', show: 'page' } },
    { type: 'text', text: '1' },
  ])
})

test('a table keeps its indent, and cells their usual distances where nothing is said', async () => {
  const { content } = await read(
    tableOf('a', '<w:tblInd w:w="720" w:type="dxa"/>') +
      tableOf('b', '<w:jc w:val="center"/><w:tblInd w:w="720"/>'),
  )
  const looks = content.content.map(({ attrs = {} }) => [attrs.tableIndent, attrs.cellPad])
  const cellPad = { t: 0, b: 0, l: 7.7, r: 7.7 }
  // 720 twips are 48 px. A centred table has its place from the page, so the indent beside w:jc is
  // left out. Neither table names distances for its cells, and both get the same usual ones.
  expect(looks).toEqual([
    [48, cellPad],
    [undefined, cellPad],
  ])
})

test.each([
  ['\uf081', 'circle'],
  ['\uf0e4', 'arrow'],
])('a list with the mark %j of LibreOffice', async (mark, style) => {
  // replaceAll puts the mark into the decimal list as well, which does no harm: the item below
  // belongs to list 2, the bullets.
  const parts = { 'numbering.xml': `<w:numbering>${numbering.replaceAll('•', mark)}</w:numbering>` }
  const { content } = await read(item('a', 2), parts)
  expect(content.content[0].attrs?.listStyle).toBe(style)
})

test('distances that cells give themselves are those of the table, or their own', async () => {
  const cell = (text: string, margins: string) =>
    `<w:tc><w:tcPr><w:tcMar>${margins}</w:tcMar></w:tcPr>${p(r(text))}</w:tc>`
  // Twips again: 150 are 10 px and 300 are 20 px.
  const wide = '<w:top w:w="150"/><w:left w:w="300"/><w:bottom w:w="150"/><w:right w:w="300"/>'
  const rows = `<w:tr>${cell('a', wide)}${cell('b', wide)}</w:tr><w:tr>${cell('c', wide)}${cell('d', '<w:top w:w="0"/>')}</w:tr>`
  const { content } = await read(`<w:tbl><w:tblPr/>${rows}</w:tbl>`)
  const [table] = content.content
  // Three of the four cells agree, so their distances become those of the table.
  expect(table.attrs).toMatchObject({ cellPad: { t: 10, b: 10, l: 20, r: 20 } })
  const cells = table.content!.flatMap(row => row.content!.map(({ attrs }) => attrs?.cellPad))
  // The cells a, b and c say nothing further, which keeps them following the table when its
  // distances are changed. The cell d sets just its top; for the other sides it takes the usual
  // distances and not the wide ones of its neighbours.
  expect(cells).toEqual([undefined, undefined, undefined, { t: 0, b: 0, l: 7.7, r: 7.7 }])
})

test('numbers look as the file says, and items of a list keep their distances', async () => {
  // The parameter mark is the look of the paragraph's mark, which is also that of the bullet. An
  // own setting goes before w:spacing, and all of it before w:numPr.
  const spaced = (text: string, own = '', mark = '') =>
    item(text, 2).replace('<w:numPr>', `${own}<w:spacing w:after="90"/><w:rPr>${mark}</w:rPr><w:numPr>`)
  const close = '<w:contextualSpacing/>'
  // Between b and c a bookmark ends outside of any paragraph. It must not split the list, or the
  // destructuring below would find just a part of the items.
  const { content } = await read(
    spaced('a', '', '<w:b/><w:color w:val="C00000"/>') +
      [spaced('b', close), spaced('c', close)].join('<w:bookmarkEnd w:id="1"/>') +
      p(r('d')),
    { 'numbering.xml': `<w:numbering>${numbering.replaceAll('•', '-')}</w:numbering>` },
  )
  const [{ attrs, content: items = [] }] = content.content
  expect(attrs?.listStyle).toBe('dash')
  // 90 twips are 6 px, which a keeps. Both b and c ask for no distance to neighbours of the same
  // style, so nothing is stored for them, although they have the same w:spacing.
  expect(items.map(one => [one.attrs?.numberLook, one.content![0].attrs?.spaceAfter])).toEqual([
    ['bold #C00000', 6],
    [undefined, undefined],
    [undefined, undefined],
  ])
})

test('a list ends as close to the text below as its last item says', async () => {
  const close = (text: string) => item(text, 2).replace('<w:numPr>', '<w:spacing w:after="0"/><w:numPr>')
  const { content } = await read(close('a') + close('b') + p(r('c')), {
    'numbering.xml': `<w:numbering>${numbering}</w:numbering>`,
    'styles.xml':
      '<w:styles><w:docDefaults><w:pPrDefault><w:pPr><w:spacing w:after="200"/></w:pPr></w:pPrDefault></w:docDefaults></w:styles>',
  })
  const [{ content: items = [] }] = content.content
  // The file's usual distance is 200 and the items say 0. Inside the list that needs no mention,
  // but the last item stands before other text, where the missing value would give the usual
  // distance; so there the 0 is written down.
  expect(items.map(one => one.content![0].attrs?.spaceAfter)).toEqual([undefined, 0])
})

test('the last item of a list has no distance that others would lose or get when it is moved', async () => {
  const close = (text: string) => item(text, 2).replace('<w:numPr>', '<w:contextualSpacing/><w:numPr>')
  const { content } = await read(close('a') + close('b'), {
    'numbering.xml': `<w:numbering>${numbering}</w:numbering>`,
    'styles.xml':
      '<w:styles><w:docDefaults><w:pPrDefault><w:pPr><w:spacing w:after="160"/></w:pPr></w:pPrDefault></w:docDefaults></w:styles>',
  })
  const [{ content: items = [] }] = content.content
  // No text follows here, so the last item has nothing to be close to. A 0 on it would go along
  // when the item is moved up, or be lacking on the one that becomes last.
  expect(items.map(one => one.content![0].attrs?.spaceAfter)).toEqual([undefined, undefined])
})

test('a row may have other lines than its table, and a table in a cell has no more room than that', async () => {
  const cells = (width: number, inner: string) =>
    `<w:tc><w:tcPr><w:tcW w:w="${width}"/></w:tcPr>${inner}</w:tc>`
  const grid = (width: number) => `<w:tblGrid><w:gridCol w:w="${width}"/></w:tblGrid>`
  // The inner table claims 6000 twips, 400 px, while the cell around it is 3000 wide, 200 px.
  const inner = `<w:tbl>${grid(6000)}<w:tr>${cells(6000, p(r('b')))}</w:tr></w:tbl>`
  // w:tblPrEx holds exceptions of one row to the settings of its table. The 18 eighths of a point
  // come out as 2.25.
  const lines = '<w:tblPrEx><w:tblBorders><w:left w:val="single" w:sz="18"/></w:tblBorders></w:tblPrEx>'
  const { content } = await read(
    `<w:tbl>${grid(3000)}<w:tr>${lines}${cells(3000, inner + p(r('a')))}</w:tr></w:tbl>`,
  )
  const [cell] = content.content[0].content![0].content!
  // The right side is "none" and not missing: the row's exception names just the left line, and
  // the others must not fall back to some usual line.
  expect(cell.attrs!.borders).toMatchObject({ left: { w: 2.25 }, right: { s: 'none' } })
  const [width] = cell.content![0].content![0].content![0].attrs!.colwidth
  // Below the 200 px of the cell, because the cell's own distances take some room, but not shrunk
  // much further than these explain.
  expect(width).toBeLessThan(200)
  expect(width).toBeGreaterThan(150)
})

test('a table that is wider than its cell is drawn together and keeps its numbers whole, and one in the text is left to the page', async () => {
  const widths = [900, 9000, 600, 6000]
  // Each cell holds seven times "26.00", parted by line breaks and tabs. What a column needs at
  // least is the widest piece that cannot be broken, one number, and not the sum of the lines.
  const lines = r('26.00') + `<w:r><w:br/><w:t>26.00</w:t><w:tab/></w:r>${r('26.00')}`.repeat(6)
  const cells = widths.map(width => `<w:tc><w:tcPr><w:tcW w:w="${width}"/></w:tcPr>${p(lines)}</w:tc>`)
  const grid = widths.map(width => `<w:gridCol w:w="${width}"/>`).join('')
  const table = `<w:tbl><w:tblGrid>${grid}</w:tblGrid><w:tr>${cells.join('')}</w:tr></w:tbl>`
  // The same table once more inside a cell of 9360 twips, 624 px. Its columns add up to 16500
  // twips, 1100 px, so it has to shrink to a little more than half.
  const outer = `<w:tbl><w:tblGrid><w:gridCol w:w="9360"/></w:tblGrid><w:tr><w:tc>${table}${p('')}</w:tc></w:tr></w:tbl>`
  const widthsIn = ({ content = [] }: NodeJson) => content[0].content!.map(({ attrs }) => attrs!.colwidth[0])
  const { content } = await read(table + p('') + outer)
  // The second block is the empty paragraph that keeps the two tables apart, so it is skipped.
  const [own, , around] = content.content
  // In the text itself the widths are merely turned into px: 900 / 15 = 60, and so on, although
  // 1100 px are more than a usual page has room for.
  expect(widthsIn(own)).toEqual([60, 600, 40, 400])
  const [first, second, third, last] = widthsIn(around.content![0].content![0].content![0])
  // Shrunk in proportion, the first column would fall from 60 px to about 34 and the third from 40
  // to about 23, and "26.00" would break. The narrow ones are held at a width that fits the
  // number, and the third stays as it was.
  expect([first, third]).toEqual([55, 40])
  // The wide columns bear the rest and keep their proportion, 9000 to 6000. The second argument
  // allows a difference below 0.05, which leaves room for rounding to whole px.
  expect(second / last).toBeCloseTo(1.5, 1)
})

test('a note and a box in a dark cell have the looks of their own text alone', async () => {
  const box = `<w:r><w:pict><v:shape fillcolor="#ffffff"><v:textbox><w:txbxContent>${p(r('boxed'))}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`
  const cell = `<w:tc><w:tcPr><w:shd w:fill="1F3864"/></w:tcPr>${p(`${r('Total')}<w:r><w:footnoteReference w:id="2"/></w:r>${box}`)}</w:tc>`
  // The table's style makes its first row bold and white. Inside the cell that is right for the
  // words, but the box has a white ground, where white letters could not be seen.
  const look = '<w:tblStylePr w:type="firstRow"><w:rPr><w:b/><w:color w:val="FFFFFF"/></w:rPr></w:tblStylePr>'
  const { content } = await read(
    `<w:tbl><w:tblPr><w:tblStyle w:val="Dark"/><w:tblLook w:firstRow="1"/></w:tblPr><w:tr>${cell}</w:tr></w:tbl>`,
    {
      'footnotes.xml': `<w:footnotes><w:footnote w:id="2">${p(r('noted'))}</w:footnote></w:footnotes>`,
      'styles.xml': `<w:styles><w:style w:type="table" w:styleId="Dark"><w:name w:val="Dark"/>${look}</w:style></w:styles>`,
    },
  )
  const [text, inner] = content.content[0].content![0].content![0].content!
  const [words, note] = text.content!
  // Shows that the style does reach the cell's own text; without this the empty marks below would
  // prove nothing.
  expect(words.marks).toContainEqual({ type: 'bold' })
  expect(inner.content![0].content).toEqual([{ type: 'text', text: 'boxed' }])
  expect(JSON.parse(note.attrs!.content).content[0].content).toEqual([{ type: 'text', text: 'noted' }])
  // The sign of the note stands in the dark cell, so it needs the light colour. It is not bold,
  // although the words beside it are.
  expect(note.marks).toEqual([{ type: 'textStyle', attrs: { color: '#FFFFFF' } }])
})

test('a box at a side stands before its text, and its numbers count for themselves', async () => {
  const box = `<w:r><w:pict><v:shape style="mso-position-horizontal:right"><v:textbox><w:txbxContent>${item('one')}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`
  // The box stands at the right, so it comes before the paragraph that it is anchored in. Its item
  // and the item b belong to the same list 1, yet b is the first of its own list again: had the
  // box been counted, the line would say "orderedList 2".
  expect(await shortOf(p(r('a') + box) + item('b'))).toBe(
    'textBox(orderedList(listItem(paragraph(one)))) | paragraph(a) | orderedList(listItem(paragraph(b)))',
  )
})

test('contents that name their styles list no other text', async () => {
  // The switches are put before the quoted pair, so "\\t " makes it a list of style and level,
  // Chapter on level 1.
  const contents = (switches: string) =>
    p(mark('begin') + code(`TOC \\h ${switches}"Chapter,1"`) + mark('separate') + r('x') + mark('end'))
  const styles =
    '<w:styles><w:style w:type="paragraph" w:styleId="C"><w:name w:val="Chapter"/></w:style></w:styles>'
  const text = p(r('One'), '<w:pStyle w:val="C"/>') + p(r('Two'), '<w:outlineLvl w:val="1"/>')
  const kinds = async (switches: string) =>
    (await read(contents(switches) + text, { 'styles.xml': styles })).content.content.map(({ type }) => type)
  // With \t alone just the named style counts. "Two" has an outline level, but as a heading it
  // would appear in contents that did not list it before, so it is read as a paragraph.
  expect(await kinds('\\t ')).toEqual(['tableOfContents', 'heading', 'paragraph'])
  expect(await kinds('\\u \\t ')).toEqual(['tableOfContents', 'heading', 'heading'])
})

test('clauses between other text count on by the name of their list, whatever stands above them', async () => {
  const levels = ['%1.', '%1.%2'].map(
    (text, i) =>
      `<w:lvl w:ilvl="${i}"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`,
  )
  const clauses = `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`
  const parts = (more = '') => ({
    'numbering.xml': clauses.replace('</w:numbering>', `${more}</w:numbering>`),
  })
  // What is compared are the numbers that a reader sees, worked out by LineNumbers from the
  // attributes. It counts from one call to the next, so the lines must go in by their order, and a
  // new counter is needed for each document. The name of the list is put before the number where
  // there is one.
  const numbersOf = async (body: string, more?: string) => {
    const { content } = await read(body, parts(more))
    const lines = content.content.flatMap(({ attrs }) => (attrs?.numbered ? [attrs] : []))
    const numbers = new LineNumbers()
    return lines.map(attrs => `${attrs.numberList ?? ''} ${numbers.next(attrs)}`.trim())
  }
  // Clauses with other text between them. This text is why they become numbered lines instead of
  // items of a list.
  const rest = p(r('text')) + item('a', 1, 1) + p(r('more')) + item('b', 1, 1)
  const heading = item('One').replace('<w:numPr>', '<w:outlineLvl w:val="0"/><w:numPr>')
  expect(await numbersOf(heading + rest)).toEqual(['1.', '1.1', '1.2'])
  expect(await numbersOf(item('One') + rest + item('Two') + item('c', 1, 1))).toEqual(
    ['1.', '1.1', '1.2', '2.', '2.1'], // also those that stand together
  )
  // No line of the first level is there, and still the clauses are 1.1 and 1.2: a level that has
  // not been counted shows its start.
  expect(await numbersOf(rest)).toEqual(['1.1', '1.2'])
  // A schedule begins anew, and has no number of its own to lose with its first clause.
  const anew = `<w:num w:numId="2"><w:abstractNumId w:val="0"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num><w:num w:numId="3"><w:abstractNumId w:val="0"/></w:num>`
  // The schedule's heading is of list 2, which starts anew, and its clause of list 3, which does
  // not say so. Both share a definition, and what was counted last in it is the schedule, so the
  // clause has to follow that and not the 1.2 before it.
  const schedule = item('Schedule', 2) + item('d', 3, 1)
  expect(await numbersOf(item('One') + rest + schedule, anew)).toEqual([
    '1.',
    '1.1',
    '1.2',
    'list_2 1.',
    'list_2 1.1',
  ])
  // Written anew, as for a template, they come back alike.
  const { content, layout } = await read(item('One') + rest + schedule, parts(anew))
  const again = await readDocx(docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  // numbered and numberList are the attributes from which the numbers are worked out. If these are
  // equal in both documents, the numbers are too.
  const linesOf = (doc: NodeJson) => doc.content!.map(({ attrs }) => [attrs?.numbered, attrs?.numberList])
  expect(linesOf(again.content)).toEqual(linesOf(content))
  expect(layout.numberLevels).toHaveLength(4)
  const whole = await read(item('One') + item('a', 1, 1) + item('b', 1, 1) + p(r('text')), parts())
  // The counterpart: clauses that stand together, without text between them, are an ordinary
  // nested list and need no lines with numbers of their own.
  expect(whole.content.content.map(({ type }) => type)).toEqual(['orderedList', 'paragraph'])
})

test.each([
  ['from 0', 0, [0, 1, 1, 0, 1, 0], ['0', '0.1', '0.2', '1', '1.1', '2']],
  ['on from another part of the text', 4, [1, 1, 0, 1], ['4.1', '4.2', '4', '4.1']],
])(
  'clauses that count %s keep their numbers, also in a file that is written anew',
  async (_name, start, lines, expected) => {
    // `i || start` gives the first level the start of the row and the second one 1. In the row
    // with 4 the text begins on the second level: 4.1 and 4.2 come before any clause 4. The first
    // line of the upper level must then show 4, not 5, since it has not been counted yet.
    const levels = ['%1', '%1.%2'].map(
      (text, i) =>
        `<w:lvl w:ilvl="${i}"><w:start w:val="${i || start}"/><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`,
    )
    const { content } = await read(lines.map(level => item('clause', 1, level) + p(r('text'))).join(''), {
      'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    })
    const again = await readDocx(docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
    // The document just read and the one that went through a written file have to show the same
    // numbers, each from a fresh counter.
    for (const doc of [content, again.content]) {
      const numbers = new LineNumbers()
      const shown = doc.content.flatMap(({ attrs }) => (attrs?.numbered ? numbers.next(attrs) : []))
      expect(shown).toEqual(expected)
    }
  },
)

test('a heading whose next style is that of clauses says on which level its text begins', async () => {
  // Both styles name S1 as the next one: behind a heading and behind a clause, a new paragraph is
  // a clause. Their numbers come from the styles alone, on the levels 0 and 1.
  const styles = ['heading 1', 'Clause'].map(
    (name, i) =>
      `<w:style w:type="paragraph" w:styleId="S${i}"><w:name w:val="${name}"/><w:next w:val="S1"/>` +
      `<w:pPr><w:numPr><w:ilvl w:val="${i}"/><w:numId w:val="1"/></w:numPr></w:pPr></w:style>`,
  )
  const levels = ['%1.', '%1.%2'].map(
    (text, i) => `<w:lvl w:ilvl="${i}"><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`,
  )
  const styled = (text: string, i: number) => p(r(text), `<w:pStyle w:val="S${i}"/>`)
  const { layout } = await read(styled('One', 0) + styled('a', 1) + p(r('more')) + styled('b', 1), {
    'styles.xml': `<w:styles>${styles.join('')}</w:styles>`,
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  })
  // The first level is that of heading 1. The second belongs to no heading, but its under says
  // that text below a heading 1 begins on it.
  expect(layout.numberLevels?.map(({ heading, under }) => [heading, under])).toEqual([
    [1, undefined],
    [undefined, [1]],
  ])
})

test('clauses stand where their list puts them, also behind letters of a deeper level', async () => {
  // The levels are indented by 450, 750 and 1050 twips, 30, 50 and 70 px, with the number hanging
  // 450, so the first line begins 30 px further out.
  const levels = ['%1.', '%1.%2', '(%3)'].map(
    (text, i) =>
      `<w:lvl w:ilvl="${i}"><w:start w:val="1"/><w:numFmt w:val="${i === 2 ? 'lowerLetter' : 'decimal'}"/><w:lvlText w:val="${text}"/>` +
      `<w:pPr><w:ind w:left="${i * 300 + 450}" w:hanging="450"/></w:pPr></w:lvl>`,
  )
  const heading = item('One').replace('<w:numPr>', '<w:outlineLvl w:val="0"/><w:numPr>')
  // Names its left indent but no hanging one. The first comes from the clause, the second still
  // from the list: 600 / 15 = 40, and -30 as for the others.
  const near = item('c', 1, 1).replace('</w:numPr>', '</w:numPr><w:ind w:left="600"/>')
  const { content } = await read(heading + item('a', 1, 1) + item('b', 1, 2) + near, {
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  })
  const places = content.content.map(({ type, attrs }) => [type, attrs?.indent, attrs?.textIndent])
  expect(places).toEqual([
    ['heading', 30, -30],
    ['paragraph', 50, -30],
    ['paragraph', 70, -30],
    ['paragraph', 40, -30],
  ])
})

test('letters shown as capitals stay as they were typed', async () => {
  const { content, warnings } = await read(
    p(r('Ab', '<w:caps/>') + r('Cd', '<w:smallCaps/>') + r('Ef', '<w:caps w:val="0"/>')),
  )
  const cases = content.content[0].content!.map(({ text, marks }) => [text, marks?.[0].attrs?.letterCase])
  // The text must be "Ab" and not "AB": capitals are a look, kept as a mark, so that the typed
  // letters come back when it is taken away. A w:val of 0 switches it off and leaves no mark.
  expect(cases).toEqual([
    ['Ab', 'caps'],
    ['Cd', 'small'],
    ['Ef', undefined],
  ])
  expect(warnings).toEqual([])
})

test.each([
  ['المادة %1:', 'المادة decimal:', []],
  ['Article %1', 'Article decimal', []],
  ['%1"', 'decimal', [LIMITS.numberForms]],
])('a list numbered %s', async (label, listStyle, expected) => {
  // Just the first "•" is replaced, the one of the decimal list that the item belongs to. The
  // quote has to be escaped, as it would end the attribute.
  const { content, warnings } = await read(item('a'), {
    'numbering.xml': `<w:numbering>${numbering.replace('w:val="•"', `w:val="${label.replace('"', '&quot;')}"`)}</w:numbering>`,
  })
  // The style is the label with the format's name in place of %1, so words in front and a colon
  // behind are kept. The quote behind the number fits no such form; the list falls back to plain
  // numbers, and a warning tells so.
  expect(content.content[0].attrs?.listStyle).toBe(listStyle)
  expect(warnings).toEqual(expected)
})

test('numbers such as 1st, which stand nowhere here, are told as left out', async () => {
  const { content, warnings } = await read(item('a'), {
    'numbering.xml': `<w:numbering>${numbering.replace('"decimal"', '"ordinal"').replace('•', '%1')}</w:numbering>`,
  })
  expect([content.content[0].type, warnings]).toEqual(['orderedList', [LIMITS.numberForms]])
})

test.each([
  ['1. and 1.1', ['%1.', '%1.%2', '%1.%2.%3'], 1],
  ['1 and 1.1', ['%1', '%1.%2', '%1.%2.%3'], 0],
  ['1. and 1.1.', ['%1.', '%1.%2.', '%1.%2.%3'], 2],
  ['1', ['%1', '%2.', '%3.'], 0],
])('numbers such as %s end as they do in their file', async (_name, texts, bareFrom) => {
  // The levels have no w:numFmt here, so the reader has to take them for decimal ones.
  const levels = texts.map((text, i) => `<w:lvl w:ilvl="${i}"><w:lvlText w:val="${text}"/></w:lvl>`)
  const { content, warnings } = await read(item('a') + item('b', 1, 1) + item('c', 1, 2), {
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  })
  // bareFrom is the first level whose text ends without a point. With "%1." and "%1.%2" it is 1,
  // with "%1.%2." on the second level it moves on to 2, and with "%1" it is 0 from the start.
  expect([content.content[0].attrs?.bareFrom, warnings]).toEqual([bareFrom, []])
  const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect((await readDocx(file)).content).toEqual(content)
})

test.each([
  ['decimal', ['%1.', '%1-%2', '(%3)'], '1. 1-1 1-2 (1) 2.'],
  ['decimal', ['%1', '%1.%2.', '%1.%2.%3.'], '1 1.1. 1.2. 1.2.1. 2'],
  ['hindiNumbers', ['%1.', '%1.%2', '%1.%2.%3'], '١. ١.١ ١.٢ ١.٢.١ ٢.'],
  ['decimalZero', ['Part “%1”', '%2.', '%3.'], 'Part “01” 01. 02. 01. Part “02”'],
])('numbers that lists here do not have stand before their lines: %s %j', async (format, texts, expected) => {
  const levels = texts.map(
    (text, i) => `<w:lvl w:ilvl="${i}"><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`,
  )
  // Down two levels and up again: the counter of the second level runs from 1 to 2, the third
  // begins at 1, and the last line is the second of the first level.
  const items = [0, 1, 1, 2, 0].map(level => item('a', 1, level)).join('')
  const { content, warnings } = await read(items, {
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${levels.join('')}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  })
  const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  for (const doc of [content, (await readDocx(file)).content]) {
    const numbers = new LineNumbers()
    // Nothing is filtered here, so each block has to be a numbered line; an ordinary list would
    // give other numbers. Dashes, Arabic digits and zeros in front are forms that need this way.
    expect(doc.content.map(({ attrs = {} }) => numbers.next(attrs)).join(' ')).toBe(expected)
  }
  expect(warnings).toEqual([])
})

test.each([
  [
    'after other text',
    item('a') + p(r('b')) + item('c', 1, 1) + item('d', 1, 2) + item('e'),
    'orderedList(listItem(paragraph(a))) | paragraph(b) | ' +
      'orderedList(listItem(paragraph(c) orderedList(listItem(paragraph(d))))) | orderedList 2(listItem(paragraph(e)))',
  ],
  [
    'after another list, or leaves one out',
    item('a', 2) + item('b', 1, 2) + item('c', 2) + item('d', 2, 2),
    'orderedList(listItem(paragraph(a))) | orderedList(listItem(paragraph(b))) | ' +
      'orderedList 2(listItem(paragraph(c))) | orderedList(listItem(paragraph(d)))',
  ],
])(
  'a list that goes on below its first level %s has no empty item above it',
  async (_name, xml, expected) => {
    // No numbering part is given, and the items are ordered lists all the same. Such a list begins
    // at its own depth: c is on the second level, but the list that it opens stands at the top,
    // with d one deeper. Wrapping it in an outer list would need an item without text, which the
    // file does not have.
    expect(await shortOf(xml)).toBe(expected)
  },
)

test('a list runs as its paragraphs do, not by its first letter', async () => {
  // Latin letters in a paragraph that runs from the right. Judged by its first letter, the list
  // would run from the left, against the file.
  const rtlItem = item('OCR').replace('<w:numPr>', '<w:bidi/><w:numPr>')
  expect(await shortOf(`${rtlItem}${p(r('a'))}${item('1')}`, { 'numbering.xml': numbering })).toBe(
    'orderedList rtl(listItem(paragraph rtl(OCR))) | paragraph(a) | orderedList 2 ltr(listItem(paragraph(1)))',
  )
})

test('a text box of the newer kind has the colours that the older one spells out', async () => {
  const inside = `<w:txbxContent>${p(r('a'))}</w:txbxContent>`
  // The text is in both forms, and it has to be read once. The look comes from the fallback,
  // because its VML spells out colours that the newer form leaves open.
  const drawn =
    `<mc:AlternateContent><mc:Choice><w:drawing><wps:txbx>${inside}</wps:txbx></w:drawing></mc:Choice><mc:Fallback><w:pict>` +
    `<v:rect style="width:150pt" fillcolor="#1f4e79 [1604]" stroked="f"><v:textbox>${inside}</v:textbox></v:rect></w:pict></mc:Fallback></mc:AlternateContent>`
  const { content } = await read(p(`<w:r>${drawn}</w:r>`))
  // 150pt are 200 px, the number in brackets behind the colour is cut off, and stroked="f" becomes
  // a transparent border instead of a missing one, which would bring back a usual line.
  expect(content.content[0].attrs).toMatchObject({ width: 200, fill: '#1f4e79', border: 'transparent' })
})

test('a text box whose older form says nothing has the look of the newer one', async () => {
  const inside = `<w:txbxContent>${p(r('a'))}</w:txbxContent>`
  // The width is in EMU, 9525 to a px: 1428750 / 9525 = 150. The fallback of this box has neither
  // size nor colours, so each has to come from here.
  const look = `<wps:spPr><a:xfrm><a:ext cx="1428750"/></a:xfrm><a:solidFill><a:srgbClr val="FFF2CC"/></a:solidFill><a:ln><a:noFill/></a:ln></wps:spPr>`
  const drawn =
    `<mc:AlternateContent><mc:Choice><w:drawing><wps:wsp>${look}<wps:txbx>${inside}</wps:txbx></wps:wsp></w:drawing></mc:Choice>` +
    `<mc:Fallback><w:pict><v:shape><v:textbox>${inside}</v:textbox></v:shape></w:pict></mc:Fallback></mc:AlternateContent>`
  const { content } = await read(p(`<w:r>${drawn}</w:r>`))
  expect(content.content[0].attrs).toMatchObject({ width: 150, fill: '#fff2cc', border: 'transparent' })
})

test('what cannot be shown is counted', async () => {
  const { warnings } = await read(p(`<w:r>${DRAWN}${DRAWN}</w:r><m:oMath><m:t>x</m:t></m:oMath>`))
  // Equal losses are told once with their number. The formula beside the two drawings brings no
  // warning of its own.
  expect(warnings).toEqual(['أشكال أو مخططات أو مربعات نص (2)'])
})

/**
 * The answer is kept in the data of the begin mark, not in the text. The field has no separate
 * mark and no result, so reading just the words would lose it.
 */
const formField = (data: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar></w:r>${code('FORM')}${mark('end')}`
const dateControl = (date: string, text: string) =>
  `<w:sdt><w:sdtPr>${date}</w:sdtPr><w:sdtContent>${r(text)}</w:sdtContent></w:sdt>`

// In a check box w:checked outweighs the default, and without a value it means yes. The result of
// a list counts from 0, so 1 is "b". For a date the words shown are the answer: turned into a date
// and back, the Hijri one would show another calendar.
test.each([
  [formField('<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>'), 'checkbox', 'true'],
  [formField('<w:checkBox><w:default w:val="1"/><w:checked w:val="0"/></w:checkBox>'), 'checkbox', ''],
  [
    formField('<w:ddList><w:result w:val="1"/><w:listEntry w:val="a"/><w:listEntry w:val="b"/></w:ddList>'),
    'dropdown',
    'b',
  ],
  [dateControl('<w:date/>', '15 Ramadan'), 'date', '15 Ramadan'],
  [
    dateControl(
      '<w:date w:fullDate="2026-03-04T00:00:00Z"><w:calendar w:val="hijri"/></w:date>',
      '15-09-1447',
    ),
    'date',
    '15-09-1447',
  ],
])('an answer in a form is kept, also through a file of our own: %#', async (inner, kind, value) => {
  const { content } = await read(p(inner))
  const again = await readDocx(docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  // One node in each paragraph, in both documents: the answer must not also come back as plain
  // text beside its control.
  for (const doc of [content, again.content])
    expect(doc.content[0].content).toMatchObject([{ attrs: { kind, value } }])
})

test('what was answered to a field stands in the text, and in a letter to be merged the question', async () => {
  const asked = `${mark('begin')}${code(' FILLIN "Who?" ')}${mark('separate')}${r('Rana')}${mark('end')}`
  const first = async (body: string) => (await read(body)).content.content[0]
  // In a finished document the answer is what the reader has to see, so the field gives way to
  // "Rana".
  expect(short(await first(p(asked)))).toBe('paragraph(Rana)')
  // The merge field in a second paragraph is what makes the document a letter to be merged. The
  // question in the first paragraph then has to be asked again, so the reader must know of the
  // whole body before it decides.
  const letter = p(asked) + p(`${mark('begin')}${code(' MERGEFIELD Name ')}${mark('end')}`)
  expect((await first(letter)).content).toMatchObject([{ type: 'mergeRule', attrs: { prompt: 'Who?' } }])
})

test('an exception that LibreOffice ends within a field ends with it', async () => {
  // The exception opens before the control but closes inside of it. Had the end been skipped along
  // with the inside of the control, the words behind would be open for editing too.
  const field = `<w:sdt><w:sdtPr><w:text/></w:sdtPr><w:sdtContent>${r('4')}<w:permEnd w:id="1"/></w:sdtContent></w:sdt>`
  const { content } = await read(p(`<w:permStart w:id="1" w:edGrp="everyone"/>${field}${r(' persons')}`))
  const [control, words] = content.content[0].content!
  expect(control.marks).toMatchObject([{ type: 'editException' }])
  expect(words.marks ?? []).toEqual([])
})

test.each([
  ['هبة (موافق)', ['هبة ', '(', 'موافق', ')']],
  ['هبة العمري', ['هبة العمري', '']],
])('a field that LibreOffice repeats is there once: %s', async (answer, pieces) => {
  const field = (...texts: string[]) =>
    `<w:sdt><w:sdtPr><w:text/></w:sdtPr><w:sdtContent>${texts.map(text => r(text)).join('')}</w:sdtContent></w:sdt>`
  // For each piece of the answer there is one more control, which shows the piece and the whole
  // answer behind it. These copies have to go, and their words with them.
  const repeated = pieces.map(piece => field(piece, answer)).join('')
  const last = field('3').replace('<w:r>', '<w:r><w:rPr><w:rtl w:val="true"/></w:rPr>')
  const body = p(field(answer) + repeated + field('3') + field('3') + last + field('33'))
  const app = '<Properties><Application>LibreOffice/7.4</Application></Properties>'
  // Packed by hand, because wordFile puts parts into the folder "word", while docProps/app.xml,
  // which names the program, stands beside it.
  const file = writeArchive([
    { name: 'word/document.xml', content: `<w:document><w:body>${body}</w:body></w:document>` },
    { name: 'docProps/app.xml', content: app },
  ])
  const { content } = await readDocx(file)
  // Equal words alone do not make a repetition: two controls with "3" in a row are both kept. Of
  // the three with "3" one is gone, and "33" stays although it begins with the same letter.
  expect(content.content[0].content!.map(({ attrs }) => attrs!.value)).toEqual([answer, '3', '3', '33'])
})

test('what was deleted in a note stays away', async () => {
  const { content } = await read(p('<w:r><w:footnoteReference w:id="2"/></w:r>'), {
    'footnotes.xml': `<w:footnotes><w:footnote w:id="2">${p(`${r('kept')}<w:del>${r('gone')}</w:del>`)}</w:footnote></w:footnotes>`,
  })
  // In the text a deletion is kept with its author. A note has no such record, so deleted words
  // have to be left out, or they would come back as if they had been kept.
  expect(short(JSON.parse(content.content[0].content![0].attrs!.content))).toBe('doc(paragraph(kept))')
})

test('the paper is that of most of the running text, and the other one is named', async () => {
  const paper = (w: number, h: number) => `<w:sectPr><w:pgSz w:w="${w}" w:h="${h}"/></w:sectPr>`
  const table = `<w:tbl><w:tr><w:tc>${p(r('1 2 3 4 5 6 7 8'))}</w:tc></w:tr></w:tbl>`
  // Neither annex may win: "appendix" has more letters than "a b c", and the table has more words.
  // So length in letters does not count, and text in tables is not running text.
  for (const annex of [p(r('appendix')), p(r('Measurements')) + table]) {
    const { layout, warnings } = await read(p(r('a b c'), paper(11906, 16838)) + annex + paper(16838, 11906))
    expect([layout.orientation, warnings]).toEqual(['portrait', [LIMITS.otherPaper]])
  }
  // Here the first section has no running text at all, just a table and an empty line, and the
  // annex has two words. The first paper is kept even so.
  const { layout } = await read(
    table + p('', paper(11906, 16838)) + p(r('Its annex')) + table + paper(16838, 11906),
  )
  expect(layout.orientation).toBe('portrait')
})

// Rows with an empty list are as important as the others: an EQ field with a result shows its
// words, and a left border set to "nil" is no border, so nothing is lost. In the group, the line
// and the empty oval are counted as drawings, while the oval with text becomes a box whose place
// is not kept.
test.each([
  [p(r('a', '<w:vanish/>')), [LIMITS.hiddenText]],
  [p('<w:r><w:footnoteReference w:customMarkFollows="1" w:id="1"/></w:r>'), [LIMITS.noteMarks]],
  [p(`<w:r><w:pict><w:txbxContent>${p(r('a'))}</w:txbxContent></w:pict></w:r>`), [LIMITS.boxPlaces]],
  [
    p(
      `<w:r><w:pict><v:group><v:line/><v:oval/><v:oval><w:txbxContent>${p(r('1'))}</w:txbxContent></v:oval></v:group></w:pict></w:r>`,
    ),
    ['أشكال أو مخططات أو مربعات نص (2)', LIMITS.boxPlaces],
  ],
  [p(r('a'), '<w:framePr w:w="3200" w:xAlign="right"/>'), [LIMITS.boxPlaces]],
  [
    p(`<w:r><w:ruby><w:rt>${r('how')}</w:rt><w:rubyBase>${r('a')}</w:rubyBase></w:ruby></w:r>`),
    [LIMITS.rubyText],
  ],
  [p(field('LISTNUM', '')), [LIMITS.workedOut]],
  [p(field('EQ \\f(1,2)', r('½'))), []],
  [`${p(r('a'))}<w:altChunk/>`, [LIMITS.otherFiles]],
  [p(r('a'), '<w:pBdr><w:left w:val="single"/></w:pBdr>'), [LIMITS.borderLines]],
  [p(r('a'), '<w:pBdr><w:left w:val="nil"/><w:bottom w:val="single"/></w:pBdr>'), []],
  [p(r('a', '<w:bdr w:val="single"/>')), [LIMITS.borderLines]],
])('a limit is named where the file meets it: %#', async (body, expected) => {
  expect((await read(body)).warnings).toEqual(expected)
})

const shade = (pattern: string, color: string, fill: string) =>
  `<w:shd w:val="${pattern}" w:color="${color}" w:fill="${fill}"/>`
const cellOf = (shading: string, inner: string) =>
  `<w:tbl><w:tr><w:tc><w:tcPr>${shading}</w:tcPr>${inner}</w:tc></w:tr></w:tbl>`
/**
 * With the pattern "clear" just the fill shows, so this is a plain black ground.
 */
const BLACK = shade('clear', 'auto', '000000')
/**
 * Ground, letters and highlight all come from a style, so the tests can see whether a paragraph
 * inherits them and whether it can take them away again.
 */
const colored = `<w:style w:type="paragraph" w:styleId="S"><w:pPr>${BLACK}</w:pPr><w:rPr><w:color w:val="0000FF"/><w:highlight w:val="yellow"/></w:rPr></w:style>`
/**
 * Both say that a run goes back to no colour of its own. That differs from saying nothing, which
 * would leave the blue and yellow of the style.
 */
const AUTOMATIC = '<w:color w:val="auto"/><w:highlight w:val="none"/>'
const inBox = (style: string, fill: string) =>
  `<w:r><w:drawing><wps:wsp><wps:spPr><a:solidFill><a:srgbClr val="${fill}"/></a:solidFill></wps:spPr>${style}<wps:txbx><w:txbxContent>${p(r('a'))}</w:txbxContent></wps:txbx></wps:wsp></w:drawing></w:r>`
/**
 * Says that text in the shape is light, without naming a colour in the run. On a blue ground that
 * is right; on a white one it would make the text vanish.
 */
const LIGHT_FONT = '<wps:style><a:fontRef><a:schemeClr val="lt1"/></a:fontRef></wps:style>'

// The expected row lists the grounds from the outside in, then the colour of the letters, where
// undefined means the usual one. The pattern pct20 lays a fifth of black on white: 255 × 0.8 =
// 204, which is #cccccc. A colour that the file gives to the letters is kept, red on black as
// well; white is put in just where nothing is said and the ground is dark.
test.each([
  ['in a black cell', cellOf(BLACK, p(r('a'))), ['#000000', '#ffffff']],
  ['in a red cell', cellOf(shade('clear', 'auto', 'C00000'), p(r('a'))), ['#c00000', '#ffffff']],
  ['with a colour of its own', cellOf(BLACK, p(r('a', '<w:color w:val="FF0000"/>'))), ['#000000', '#ff0000']],
  [
    'in a cell full of its pattern',
    cellOf(shade('solid', 'auto', 'auto'), p(r('a'))),
    ['#000000', '#ffffff'],
  ],
  ['on a pattern', p(r('a'), shade('pct20', 'auto', 'FFFFFF')), ['#cccccc', undefined]],
  [
    'in a light paragraph of a black cell',
    cellOf(BLACK, p(r('a'), shade('clear', 'auto', 'FFFF00'))),
    ['#000000', '#ffff00', undefined],
  ],
  ['marked on black', p(r('a', '<w:highlight w:val="yellow"/>'), BLACK), ['#000000', '#ffff00', undefined]],
  ['as its style has it', p(r('a'), '<w:pStyle w:val="S"/>'), ['#000000', '#ffff00', '#0000ff']],
  [
    'without the ground, mark and colour of its style',
    p(r('a', AUTOMATIC), `<w:pStyle w:val="S"/>${shade('clear', 'auto', 'auto')}`),
    [undefined],
  ],
  ['in a black box', p(inBox('', '000000')), ['#000000', '#ffffff']],
  ['in a blue shape with light text', p(inBox(LIGHT_FONT, '4472C4')), ['#4472c4', '#ffffff']],
  ['in a white shape with light text', p(inBox(LIGHT_FONT, 'FFFFFF')), ['#ffffff', undefined]],
])('text can be read on its ground: %s', async (_name, body, expected) => {
  const { content } = await read(body, { 'styles.xml': `<w:styles>${colored}</w:styles>` })
  const colors: unknown[] = []
  const visit = ({ type, attrs = {}, marks = [], content = [] }: NodeJson) => {
    // Cell, box and paragraph keep their ground under different names, so all three are looked at.
    const grounds = [attrs.backgroundColor, attrs.fill, attrs.shading]
    colors.push(
      ...grounds.filter(Boolean),
      ...marks.flatMap(one => (one.type === 'highlight' ? one.attrs?.color : [])),
    )
    // Pushed even when there is none, so that an undefined in the expected row proves that the
    // text was met and has no colour.
    if (type === 'text') colors.push(marks.find(one => one.type === 'textStyle')?.attrs?.color)
    content.forEach(visit)
  }
  visit(content)
  expect(colors.map(color => color && String(color).toLowerCase())).toEqual(expected)
})

test('levels that count as 1.1 under Article I', async () => {
  const level = (at: number, format: string, shown: string, more = '') =>
    `<w:lvl w:ilvl="${at}"><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${shown}"/></w:lvl>`
  const articles = level(0, 'upperRoman', 'Article %1')
  const parts = (more: string) => ({
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="0">${articles}${level(1, 'decimalZero', 'Section %1.%2', more)}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    'styles.xml':
      '<w:styles><w:style w:type="paragraph" w:styleId="H"><w:name w:val="heading 1"/></w:style></w:styles>',
  })
  const heading = (at: number) =>
    p(r('a'), `<w:pStyle w:val="H"/><w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="1"/></w:numPr>`)
  const numbersOf = async (more: string) =>
    (await read(heading(0) + heading(1), parts(more))).content.content.map(({ attrs }) => attrs?.numbered)
  // The attribute holds the level, the formats of the numbers from the first level down to this
  // one, and the text. The second level thus shows "Section I.01".
  expect(await numbersOf('')).toEqual(['0|upperRoman|Article %1', '1|upperRoman,decimalZero|Section %1.%2'])
  // w:isLgl turns the numbers of the levels above into decimal ones: "Section 1.01" under "Article
  // I". The first level itself is unchanged, and so is the format 01 of the level that has the
  // setting.
  expect(await numbersOf('<w:isLgl/>')).toEqual([
    '0|upperRoman|Article %1',
    '1|decimal,decimalZero|Section %1.%2',
  ])
})

test("what a form's author has locked is so here", async () => {
  const control = (lock: string) =>
    `<w:sdt><w:sdtPr><w:lock w:val="${lock}"/></w:sdtPr><w:sdtContent>${p(r('a'))}</w:sdtContent></w:sdt>`
  const { content } = await read(['contentLocked', 'sdtContentLocked', 'sdtLocked'].map(control).join(''))
  // contentLocked guards what is inside, sdtContentLocked also the control itself. With sdtLocked
  // alone the words stay free to edit, so the paragraph gets no lock.
  expect(content.content.map(({ attrs }) => attrs?.locked)).toEqual(['content', 'whole', undefined])
})

test("another program's controls around paragraphs are known for the file's sake, those around contents are none", async () => {
  const control = (kind: string) =>
    `<w:sdt><w:sdtPr><w:${kind}/></w:sdtPr><w:sdtContent>${p(r('a'))}</w:sdtContent></w:sdt>`
  // unseen is for what gets lost although the text looks the same; a warning would alarm the user
  // for nothing. A docPartObj merely wraps contents and has no meaning to lose.
  expect(await read(control('text'))).toMatchObject({ warnings: [], unseen: [LIMITS.controls] })
  expect(await read(control('docPartObj'))).toMatchObject({ warnings: [], unseen: [] })
})

test("text in another program's style for plain web text is no code", async () => {
  const styles =
    '<w:style w:type="paragraph" w:styleId="H"><w:name w:val="HTML Preformatted"/><w:rPr><w:rFonts w:ascii="Georgia"/></w:rPr></w:style>'
  const { content } = await read(p(r('Dear Sir'), '<w:pStyle w:val="H"/>'), { styles })
  expect(content.content[0]).toMatchObject({ type: 'paragraph', content: [{ text: 'Dear Sir' }] })
})

test('an empty line is as high as its file says, and goes back so', async () => {
  const size = '<w:rPr><w:sz w:val="12"/><w:szCs w:val="12"/></w:rPr>'
  const { content } = await read(p(r('Dear Sir')) + p('', size) + p(r('Yours')))
  // Sizes are in half points, so 12 gives 6pt. An empty line has no text that could carry a mark,
  // hence an attribute on the paragraph.
  expect(content.content.map(node => node.attrs?.emptyLook)).toEqual([undefined, '6pt|', undefined])
  const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  // The very string that came in is looked for, so also the size for Arabic letters, w:szCs, has
  // to be written again.
  expect(openArchive(file).text('word/document.xml')).toContain(size)
})

test('what is typed in an empty line looks as its mark, as in its cell in other programs', async () => {
  const look = '<w:rPr><w:b/><w:bCs/><w:color w:val="C00000"/><w:u w:val="single"/></w:rPr>'
  const { content } = await read(p(r('Dear Sir')) + p('', look))
  // The places for font and size stay empty between the bars; colour, bold and underline follow
  // behind the last one.
  expect(content.content[1].attrs?.emptyLook).toBe('||||#C00000 bold underline')
  const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(openArchive(file).text('word/document.xml')).toContain(look)
})

test('signs of an Arabic line for which a file names once more the face that draws them anyway look like its letters', async () => {
  const fonts = '<w:rFonts w:ascii="Calibri" w:cs="Vazirmatn"/>'
  const styles = `<w:docDefaults><w:rPrDefault><w:rPr>${fonts}</w:rPr></w:rPrDefault></w:docDefaults>`
  // "usual" repeats the font that the defaults name already, "other" is a real change.
  const [usual, other] = ['Vazirmatn', 'Amiri'].map(face => `<w:rFonts w:cs="${face}"/>`)
  // Arabic data: a line whose signs are looked at
  const line =
    r('خلال', '<w:rtl/>') + r('90', usual) + r('.', `${usual}<w:rtl/>`) + r('!', `${other}<w:rtl/>`)
  const { content } = await read(p(line, '<w:bidi/>'), { 'styles.xml': `<w:styles>${styles}</w:styles>` })
  // The digits and the full stop melt into one text with the word before them. Had the repeated
  // font been kept as a mark, the line would fall into pieces and not follow a later change of the
  // font. The exclamation mark has another font and keeps it.
  expect(content.content[0].content!.map(({ text, marks }) => [text, marks?.[0].attrs?.fontFamily])).toEqual([
    ['خلال90.', undefined],
    ['!', 'Amiri'],
  ])
})

test('what is typed in an empty Arabic line has the look of Arabic letters, also where Latin ones are smaller', async () => {
  const look = '<w:rPr><w:rFonts w:cs="Amiri"/><w:szCs w:val="28"/></w:rPr>'
  const { content } = await read(p(r('Dear Sir')) + p('', `<w:bidi/>${look}`))
  // The third and fourth places are size and font of Arabic letters; the first two, for Latin
  // ones, stay empty since the file names neither.
  expect(content.content[1].attrs?.emptyLook).toBe('||14pt|Amiri')
  const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(openArchive(file).text('word/document.xml')).toContain(look)
})

test.each([
  ['as little as it likes', 23, undefined],
  ['more than its letters need', 480, 24],
])('a line that may be %s high', async (_name, line, points) => {
  // "atLeast" is a lower bound in twips: 23 are 1.15 points, less than letters of 10 points need,
  // so it has no effect and is dropped. 480 are 24 points, which does set the height of the line.
  const spacing = `<w:spacing w:line="${line}" w:lineRule="atLeast"/>`
  const { content } = await read(p(r('a', '<w:sz w:val="20"/>'), spacing))
  const { exactLine } = content.content[0].attrs ?? {}
  // The number is taken out of a string with its unit; a missing value stays undefined.
  expect(exactLine && Number.parseFloat(exactLine)).toBe(points)
})

test('tab stops go back as they came, and the page shows the first', async () => {
  const stops =
    '<w:tabs><w:tab w:val="left" w:pos="2268"/><w:tab w:val="right" w:leader="dot" w:pos="9071"/></w:tabs>'
  let { content } = await read(
    p(`${r('Ref')}<w:r><w:tab/></w:r>${r('Leeds')}<w:r><w:tab/></w:r>${r('3')}`, stops),
  )
  // 2268 / 15 = 151.2, and 9071 / 15 = 604.733…, kept with two decimals. That is close enough to
  // return: 604.73 × 15 = 9070.95, rounded 9071. Whole px would give 9075.
  expect(documentSchema().nodeFromJSON(content).firstChild!.attrs.tabStops).toBe(
    '151.2 left;604.73 right dot',
  )
  // Twice, because an error in rounding might show just in the second file, when a value that has
  // already been rounded is rounded again.
  for (let i = 0; i < 2; i++) {
    const file = docxBytes({ doc: content, layout: DEFAULT_LAYOUT, title: '', toc: [] })
    expect(openArchive(file).text('word/document.xml')).toContain(stops)
    content = (await readDocx(file)).content
  }
})

test('a picture in a note comes back from a file of our own', async () => {
  const picture = node('image', { src: PICTURE, width: 40, height: 20 })
  const note = { type: 'doc', content: [node('paragraph', {}, text('Area '), picture, text(' here'))] }
  const reference = node('noteRef', { kind: 'footnote', content: JSON.stringify(note) })
  const doc = { type: 'doc' as const, content: [node('paragraph', {}, text('Text'), reference)] }
  // The comments of the big example belong to other text, so they are left out with it.
  const { content } = await readDocx(docxBytes({ ...EVERYTHING, doc, comments: [] }))
  const [{ content: [, back] = [] }] = content.content
  const [paragraph] = JSON.parse(back.attrs?.content).content
  expect(paragraph.content.map(short)).toEqual(['Area ', 'image', ' here'])
  // The address of the picture may change on its way through the file, so it just has to be there;
  // the size has to be the same.
  expect(paragraph.content[1].attrs).toMatchObject({ width: 40, height: 20, src: expect.stringMatching(/./) })
})

test.each(['footnote', 'endnote'])('a %s keeps its links and the looks of its words', async kind => {
  const link = { type: 'link', attrs: { href: 'https://example.org/annex' } }
  const line = node(
    'paragraph',
    {},
    text('See '),
    text('the annex', link),
    text('2', { type: 'superscript' }),
    text('i', { type: 'subscript' }),
    text('!', { type: 'highlight', attrs: { color: '#ffff00' } }),
  )
  const reference = node('noteRef', { kind, content: JSON.stringify({ type: 'doc', content: [line] }) })
  const doc = { type: 'doc' as const, content: [node('paragraph', {}, text('Text'), reference)] }
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  const [{ content: [, back] = [] }] = content.content
  // Links and marks have to survive inside the JSON of the note, through a part of the file other
  // than the main text. Both kinds of notes run through it, as they are kept in different parts.
  expect(short(JSON.parse(back.attrs?.content))).toBe(
    'doc(paragraph(See  the annex[https://example.org/annex] 2[superscript] i[subscript] ![highlight]))',
  )
})

test('a document with everything in it comes to rest: the second and the third file are equal', async () => {
  const bodies: string[] = []
  // The first file is written from the example itself, the second and third from what was read
  // before. The first may differ from the second in its wording; after that nothing may change any
  // more, or a document would drift with each saving.
  let input = EVERYTHING
  for (let i = 0; i < 3; i++) {
    const file = docxBytes(input)
    bodies.push(openArchive(file).text('word/document.xml')!)
    const { content, layout, comments, warnings } = await readDocx(file)
    expect(warnings).toEqual([])
    // What the reader does not tell of the layout is filled up from the defaults, so the writer
    // gets a complete one each time.
    input = { ...input, doc: content, layout: { ...DEFAULT_LAYOUT, ...layout }, comments }
  }
  // Compared as strings, so that also the order of elements and the ids in them have to be stable.
  expect(bodies[2]).toBe(bodies[1])
  const { header, footerLeft, pageNumberFormat, headerLine, properties } = input.layout
  // Equal files alone would also come of something that was lost at the first reading. These
  // values show that the layout has really come through.
  expect({ header, footerLeft, pageNumberFormat, headerLine, author: properties.author }).toEqual({
    header: 'ترويسة {title}',
    footerLeft: 'يسار',
    pageNumberFormat: 'pageOfPages',
    headerLine: true,
    author: 'سالم',
  })
})

test('picture controls, a repeating section and leaders of tabs come back as what they were', async () => {
  const pictures = [PICTURE, ''].map(value =>
    node('contentControl', { kind: 'picture', value, tag: 'photo' }),
  )
  const section = { kind: 'repeat', title: 'بند', lockDelete: true }
  const content = [
    node('controlBlock', section, node('paragraph', {}, ...pictures)),
    node('tableOfContents', { levels: 2, showPages: true, leader: 'line' }),
    node('paragraph', {}, text('a'), node('leaderTab', { leader: 'dash' }), text('1')),
  ]
  const back = await readDocx(
    docxBytes({ ...EVERYTHING, doc: { type: 'doc', content }, layout: DEFAULT_LAYOUT }),
  )
  // Just the first three blocks are compared, so a block that follows them does not matter. The
  // control block must still be one, and the dash before the number a leader and not a tab.
  expect(back.content.content.slice(0, 3)).toMatchObject(content)
  expect(back.warnings).toEqual([])
})

test('looks of tables, header cells, the title of contents and live words of a header are there again', async () => {
  const row = (kind: string, ...words: string[]) =>
    node('tableRow', {}, ...words.map(word => node(kind, {}, node('paragraph', {}, text(word)))))
  const blue = { tableStyle: 'blue', headerRow: true, totalRow: true, bandedRows: false }
  const content = [
    node('tableOfContents', { title: 'Contents', levels: 3, boldFirst: true }),
    node('heading', { level: 1 }, text('One')),
    node('table', blue, row('tableCell', 'a', 'b'), row('tableCell', 'c', 'd')),
    node('table', {}, row('tableHeader', 'a', 'b'), row('tableCell', 'c', 'd')),
  ]
  const layout = { ...DEFAULT_LAYOUT, headerLeft: '{title}', headerRight: '{date}' }
  const toc = [{ level: 1, text: 'One', page: 1 }]
  const doc = { type: 'doc', content } as const
  // This constant hides the helper of the same name, so the result is not checked against the
  // schema here.
  const read = await readDocx(docxBytes({ doc, layout, title: 'Report', toc }))
  // The title was "Report" when the file was written. Had the header been saved as mere words, it
  // would come back as "Report" and not change with the title any more.
  expect(read.layout).toMatchObject({ headerLeft: '{title}', headerRight: '{date}' })
  const tables = read.content.content.filter(({ type }) => type === 'table')
  const contents = { title: 'Contents', boldFirst: true }
  expect(read.content.content[0]).toMatchObject({ type: 'tableOfContents', attrs: contents })
  expect(tables[0].attrs).toMatchObject(blue)
  // A header row as part of a table's look and a row of header cells are two things: the first
  // table has ordinary cells although its headerRow is set.
  expect(tables.map(table => table.content![0].content![0].type)).toEqual(['tableCell', 'tableHeader'])
  // The look has to return as its name. If it came back as bold letters, grounds and lines in the
  // single cells, another look could not replace it.
  expect(JSON.stringify(tables)).not.toMatch(/"marks"|backgroundColor|borders/)
})

describe('hostile files', () => {
  // Opens all elements before it closes them, so the depth is the number given: with 100,000 a
  // reader that calls itself for each level would run out of stack.
  const deep = (tag: string, depth: number) => `<w:${tag}>`.repeat(depth) + `</w:${tag}>`.repeat(depth)
  const cell = (inner: string) => `<w:tbl><w:tr><w:tc>${inner}</w:tc></w:tr></w:tbl>`
  // Built from the inside out: 200 tables, each in the cell of the next, with the word in the
  // innermost. Each cell ends with an empty paragraph, as a cell in Word must.
  const nested = Array.from({ length: 200 }).reduce<string>(inner => cell(inner + p('')), p(r('deep')))
  // Small entities that multiply: b holds two a of four letters each. A file with a longer chain
  // would grow beyond bounds, so such a declaration has to be refused and not resolved.
  const doctype = '<!DOCTYPE d [<!ENTITY a "aaaa"><!ENTITY b "&a;&a;">]>'

  test.each<[string, Uint8Array, string]>([
    ['no archive', new TextEncoder().encode('plain'), 'not_zip'],
    ['no document', writeArchive([{ name: 'a', content: '' }]), 'not_docx'],
    ['elements without end', wordFile(deep('ins', 100_000)), 'damaged'],
    ['entities', writeArchive([{ name: 'word/document.xml', content: `${doctype}<d>&b;</d>` }]), 'damaged'],
    ['cut off', docxBytes(EVERYTHING).subarray(0, 9000), 'not_zip'],
  ])('%s', async (_name, file, fault) => {
    // faultOf turns the rejection into its name. If the file were read after all, the document
    // would be compared with that name, and the test would fail. The file that is cut off has lost
    // its end, where an archive keeps its directory, so it counts as no archive.
    expect(await readDocx(file).catch(faultOf)).toBe(fault)
  })

  test('tables in tables without end keep their text; a list cannot be deeper than Word has levels', async () => {
    expect(JSON.stringify((await read(nested)).content)).toContain('deep')
    // A span of a thousand million columns is cut to 200; taken at its word, it would have to be
    // laid out column by column.
    const spans = `<w:tbl><w:tr><w:tc><w:tcPr><w:gridSpan w:val="1e9"/></w:tcPr>${p('')}</w:tc></w:tr></w:tbl>`
    expect(await shortOf(spans)).toBe('table ltr(tableRow(tableCell ×200(paragraph)))')
    const deeper = Array.from({ length: 12 }, (_, level) => item('x', 1, level)).join('')
    // Twelve levels are asked for and nine lists come, as many as Word has levels. The items below
    // that join the deepest list.
    expect((await shortOf(deeper)).match(/orderedList/g)).toHaveLength(9)
  })
})

test('a template from the right has the look and the numbers of its styles, whatever text is in it', async () => {
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:numFmt w:val="decimal"/><w:pStyle w:val="H${at + 1}"/><w:lvlText w:val="${text}"/></w:lvl>`
  // Each style is based on N, so N is based on itself as well, and following the chain has to come
  // to an end there.
  const style = (id: string, name: string, settings: string, look = '') =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="N"/><w:pPr>${settings}</w:pPr>${look}</w:style>`
  const inList = (at: number) => `<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="7"/></w:numPr>`
  const look =
    '<w:rPr><w:rFonts w:ascii="Georgia" w:cs="Amiri"/><w:sz w:val="22"/><w:szCs w:val="30"/></w:rPr>'
  // Two styles differ just in the case of their name. The expected look of captions, centred and
  // bold with 12pt, is that of "caption", not of "Caption", although the latter comes first.
  const styles = [
    style('N', 'Normal', '<w:bidi/>', look),
    ...[0, 1].map(at => style(`H${at + 1}`, `heading ${at + 1}`, inList(at))),
    style('T', 'Thesis', '<w:jc w:val="both"/>'),
    style('O', 'Caption', '', '<w:rPr><w:iCs/></w:rPr>'), // that of the program which wrote the file
    style('C', 'caption', '<w:jc w:val="center"/>', '<w:rPr><w:bCs/><w:szCs w:val="24"/></w:rPr>'),
  ]
  const { layout, content } = await read(p(r('نص', '<w:rtl/>'), '<w:pStyle w:val="T"/>'), {
    'styles.xml': `<w:styles>${styles.join('')}</w:styles>`,
    'numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="7">${level(0, '%1')}${level(1, '%1.%2')}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num></w:numbering>`,
  })
  // The text runs from the right, so font and size are those for Arabic letters: Amiri, and 30
  // half points, which are 15.
  expect([layout.fontScheme?.body, layout.bodySize]).toEqual(['Amiri', 15])
  // No marks: what the style gives is the document's usual look and must not be repeated on the
  // letters.
  expect(content.content[0].content).toEqual([{ type: 'text', text: 'نص' }])
  // There is no heading in the text. The numbers come from the styles and their list alone, so the
  // first heading that is typed has its number.
  expect(layout.headingNumbers?.map(({ numbered }) => numbered)).toEqual([
    '0|decimal|%1',
    '1|decimal,decimal|%1.%2',
  ])
  const others = { side: 'ltr', fontFamily: 'Georgia', fontSize: '11pt' }
  // letters is the look on the document's own side, others that of the opposite one, here Latin
  // letters in Georgia with 22 half points, 11pt. Each kind just names what differs from the usual
  // text.
  expect(layout.fileLooks).toEqual([
    { kind: 'text', line: { textAlign: 'justify' }, others },
    { kind: 'caption', line: { textAlign: 'center' }, letters: { bold: true, fontSize: '12pt' }, others },
    { kind: 'h1', others },
    { kind: 'h2', others },
  ])
})

test.each([
  ['marks as Arabic', '<w:rtl/>', '11pt'],
  ['leaves like Latin ones', '', undefined],
])('new Arabic letters look like those that the file %s', async (_name, mark, fontSize) => {
  const styles =
    '<w:style w:type="paragraph" w:styleId="N"><w:name w:val="Normal"/><w:rPr><w:sz w:val="28"/><w:szCs w:val="22"/></w:rPr></w:style>'
  const { layout } = await read(p(r('نص', mark), '<w:pStyle w:val="N"/>') + p(r('text')), {
    'styles.xml': `<w:styles>${styles}</w:styles>`,
  })
  // With w:rtl the letters take the size w:szCs, 22 half points or 11pt. Without the mark Word
  // draws them in the size of Latin ones, 14pt, so there is nothing to tell apart, and nothing is
  // stored.
  expect(layout.fileLooks?.find(({ kind }) => kind === 'text')?.others?.fontSize).toBe(fontSize)
})

test('new Arabic letters of a text that is mostly numbered clauses have the font of its style', async () => {
  const styles =
    '<w:style w:type="paragraph" w:styleId="C"><w:name w:val="Clause"/><w:pPr><w:numPr><w:numId w:val="7"/></w:numPr></w:pPr><w:rPr><w:rFonts w:ascii="Georgia" w:cs="Amiri"/></w:rPr></w:style>'
  const { layout } = await read(p(r('The tenant pays.'), '<w:pStyle w:val="C"/>') + p(r('Rent')), {
    'styles.xml': `<w:styles>${styles}</w:styles>`,
    'numbering.xml':
      '<w:numbering><w:abstractNum w:abstractNumId="7"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="7"/></w:num></w:numbering>',
  })
  const letters = { fontFamily: 'Georgia' }
  // The longer line is a clause and not plain text, yet its style has to stand for the text, since
  // most words are in it.
  expect(layout.fileLooks).toEqual([{ kind: 'text', letters, others: { side: 'rtl', fontFamily: 'Amiri' } }])
})

test('the styles of titles and the like tell what their letters of the other side look like', async () => {
  // The size for the other side is 8 half points larger, 4pt, so that a mix-up of the two shows:
  // 44 and 52 give 22pt and 26pt for the title.
  const font = (own: string, other: string, size: number) =>
    `<w:rPr><w:rFonts w:ascii="${own}" w:cs="${other}"/><w:sz w:val="${size}"/><w:szCs w:val="${size + 8}"/></w:rPr>`
  const style = (id: string, look: string) =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${id}"/>${look}</w:style>`
  const styles =
    style('Title', font('Cambria', 'Amiri', 44)) +
    style('Note', font('Georgia', 'Georgia', 24)) +
    style('Quoted', '<w:rPr><w:rFonts w:cs="Amiri"/></w:rPr>') +
    style('Plain', '')
  const lines = ['Title', 'Note', 'Quoted', 'Plain'].map(id => p(r('Rent'), `<w:pStyle w:val="${id}"/>`))
  const { layout, content } = await read(p(r('The tenant pays in time.')) + lines.join(''), {
    'styles.xml': `<w:styles>${styles}</w:styles>`,
  })
  // "Plain" sets nothing of its own, so its paragraph need not remember it. "Quoted" sets just a
  // font for Arabic letters, which the Latin text does not show, but which new letters will need.
  expect(content.content.map(({ attrs }) => attrs?.fileStyle)).toEqual([
    undefined,
    'Title',
    'Note',
    'Quoted',
    undefined,
  ])
  expect(layout.fileLooks?.filter(({ kind }) => kind === 'style')).toEqual([
    {
      kind: 'style',
      id: 'Title',
      letters: { fontFamily: 'Cambria', fontSize: '22pt' },
      others: { side: 'rtl', fontFamily: 'Amiri', fontSize: '26pt' },
    },
    {
      kind: 'style',
      id: 'Note',
      letters: { fontFamily: 'Georgia', fontSize: '12pt' },
      others: { side: 'rtl', fontFamily: 'Georgia', fontSize: '16pt' },
    },
    { kind: 'style', id: 'Quoted', others: { side: 'rtl', fontFamily: 'Amiri' } },
  ])
})

test('styles that text follows are known by that, as a title is', async () => {
  const style = (id: string, next: string, more = '') =>
    `<w:style w:type="paragraph" w:styleId="${id}"${more}><w:name w:val="${id}"/><w:next w:val="${next}"/></w:style>`
  // "Title" is followed by the usual style, "Item" by itself. Neither has a look, so just the next
  // style can tell them apart.
  const styles =
    style('Normal', 'Normal', ' w:default="1"') + style('Title', 'Normal') + style('Item', 'Item')
  const lines = ['Title', 'Item'].map(id => p(r('Rent'), `<w:pStyle w:val="${id}"/>`))
  const { layout, content } = await read(p(r('The tenant pays in time.')) + lines.join(''), {
    'styles.xml': `<w:styles>${styles}</w:styles>`,
  })
  // Just the line that text follows keeps the name of its style, because a new paragraph behind it
  // has to be of another kind.
  expect(content.content.map(({ attrs }) => attrs?.fileStyle)).toEqual([undefined, 'Title', undefined])
  expect(layout.fileLooks).toEqual([{ kind: 'style', id: 'Title', isBeforeText: true }])
})

test('a date control looks as its words do in the file', async () => {
  const control = (look: string) =>
    `<w:sdt><w:sdtPr><w:date w:fullDate="2026-05-04T00:00:00Z"/></w:sdtPr><w:sdtContent><w:r>${look}<w:t>4 May 2026</w:t></w:r></w:sdtContent></w:sdt>`
  const styles =
    '<w:style w:type="paragraph" w:default="1" w:styleId="N"><w:name w:val="Normal"/><w:rPr><w:rFonts w:ascii="Georgia" w:cs="Amiri"/></w:rPr></w:style>'
  // The Arabic words make Amiri the usual font of the line. The controls hold a date without
  // w:rtl, which the file draws in Georgia, so they must say so themselves.
  const text = r('نص طويل من العقد', '<w:rtl/>')
  const { content } = await read(p(text + control('') + control('<w:rPr><w:b/></w:rPr>'), '<w:bidi/>'), {
    'styles.xml': `<w:styles>${styles}</w:styles>`,
  })
  const [, plain, bold] = content.content[0].content!
  expect(plain.marks).toMatchObject([{ type: 'textStyle', attrs: { fontFamily: 'Georgia' } }])
  // The order counts here: bold first, then the font, which the bold control needs as well as the
  // plain one.
  expect(bold.marks?.map(({ type }) => type)).toEqual(['bold', 'textStyle'])
})

test('a moved paragraph stands at one place once the move is accepted or rejected', async () => {
  // The move is told twice, around the words and in the look of the paragraph's mark. The second
  // says that the paragraph as such moves; without it an empty line would be left at the old
  // place.
  const moved = (name: string) =>
    p(`<w:${name} w:author="A">${r('b')}</w:${name}>`, `<w:rPr><w:${name} w:author="A"/></w:rPr>`)
  const { content } = await read(p(r('a')) + moved('moveFrom') + p(r('c')) + moved('moveTo') + p(r('d')))
  const lines = (accept: boolean) => resolvedDoc(content, accept).content.map(line => line.content?.[0].text)
  // Accepting drops the old place and gives a c b d, rejecting drops the new one and gives a b c
  // d. Either way b is there once.
  expect(lines(true)).toEqual([...'acbd'])
  expect(lines(false)).toEqual([...'abcd'])
})

test('a photograph whose px lie on their side stands as the file turns it, cut where the file cuts it', async () => {
  const relation =
    '<Relationships><Relationship Id="photo" Type="t/image" Target="photo.jpg"/></Relationships>'
  // Width and height in EMU are 400 and 200 px, a lying picture; a quarter of it is cut off at the
  // left.
  const picture = (turn: string) =>
    `<w:drawing><inline><extent cx="3810000" cy="1905000"/><blip r:embed="photo"/><srcRect l="25000"/><xfrm ${turn}/></inline></w:drawing>`
  const body = ['rot="5400000"', '', 'rot="5400000" flipH="1"'].map(turn => p(`<w:r>${picture(turn)}</w:r>`))
  const { content } = await read(body.join(''), {
    '_rels/document.xml.rels': relation,
    'photo.jpg': LYING_PHOTO,
  })
  const picturesIn = ({ type, attrs, content = [] }: NodeJson): unknown[] =>
    type === 'image' ? [attrs] : content.flatMap(picturesIn)
  // The px of the photograph are turned upright when it is read, so the sides change places, 200
  // by 400, and the left cut becomes one at the top.
  const upright = { width: 200, height: 400, crop: '{"l":0,"t":25,"r":0,"b":0}' }
  // A turn is in 60000ths of a degree, so 5400000 are 90. That much is already in the px: with it
  // nothing is left to turn, without it 270 have to make up for the quarter, and in the mirrored
  // one 180 remain.
  expect(picturesIn(content)).toEqual([
    { ...upright, src: expect.any(String) },
    { ...upright, src: expect.any(String), rotate: 270 },
    { ...upright, src: expect.any(String), rotate: 180, flipH: true },
  ])
})

// In a line from the right, "left" in w:jc means its beginning and "right" its end, so the third
// row is aligned to the left on the page. Where the setting merely repeats the usual beginning it
// is dropped, so that the line can turn. The last row must keep it, or the centring of its style
// would come back.
test.each([
  ['<w:jc w:val="left"/>', undefined],
  ['<w:bidi/><w:jc w:val="left"/>', undefined],
  ['<w:bidi/><w:jc w:val="right"/>', 'left'],
  ['<w:pStyle w:val="H1"/><w:jc w:val="left"/>', 'left'], // its style is centred
])(
  'a line that begins at its own side turns when it is typed over in another script: %s',
  async (settings, aligned) => {
    const heading =
      '<w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/><w:pPr><w:jc w:val="center"/></w:pPr></w:style>'
    const { content } = await read(p(r('Rent'), settings), {
      'styles.xml': `<w:styles>${heading}</w:styles>`,
    })
    expect(content.content[0].attrs?.textAlign).toBe(aligned)
  },
)

test('a numbered heading or clause whose look was changed has its former one, number and indents', async () => {
  const styles =
    '<w:styles><w:style w:type="paragraph" w:styleId="H1"><w:name w:val="heading 1"/><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style></w:styles>'
  const lists =
    '<w:numbering><w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/><w:lvlText w:val="%1."/><w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>'
  const parts = { 'styles.xml': styles, 'numbering.xml': lists }
  const CLAUSE = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>'
  // A plain line follows each paragraph, so the clause becomes a numbered line and not an item of
  // a list.
  const file = (...settings: string[]) => settings.map(own => p(r('Scope'), own) + p(r('text'))).join('')
  // Each one is centred now, and its w:pPrChange holds the former settings, which lack the
  // centring but still name the style or the list. Number and indents are not spelled out there;
  // they have to be found through these.
  const [heading, clause, plain] = ['<w:pStyle w:val="H1"/>', CLAUSE, ''].map(
    own =>
      `${own}<w:jc w:val="center"/><w:pPrChange w:id="1" w:author="Layla"><w:pPr>${own}</w:pPr></w:pPrChange>`,
  )
  const { content, warnings } = await read(file(heading, clause, plain), parts)
  // The same three paragraphs as they were before the change, read from a file of their own: the
  // measure for what rejecting has to give.
  const { content: before } = await read(file('<w:pStyle w:val="H1"/>', CLAUSE, ''), parts)
  expect(warnings).toEqual([])
  // Attributes that are null count as not set, since a rejected change may leave a null where a
  // fresh reading leaves nothing. The direction is not compared.
  const set = ({ content }: DocumentJson) =>
    content.map(({ type, attrs = {} }) => [
      type,
      Object.fromEntries(Object.entries(attrs).filter(([name, value]) => value != null && name !== 'dir')),
    ])
  expect(set(resolvedDoc(content, false))).toEqual(set(before))
})

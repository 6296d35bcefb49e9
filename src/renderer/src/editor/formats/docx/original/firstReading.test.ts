// Documents that another version of the reader opened: what it did not read, nobody took away.
import { expect, test } from 'vitest'
import { dataUrl, openArchive, openAsRead, packAsRead, signedAddress, writeArchive } from '../../../../office'
import { DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import { emptySource } from '../../../references/model/sources'
import { sourcesToWord } from '../../../references/model/wordSources'
import type { NodeJson } from '../../../schema/json'
import { mapImages, sentAddress } from '../../pictures'
import { PICTURE, PLAN, p, replace, TABLE, withPart, wordFile, words } from '../../testing/wordFile'
import { readDocx, readWithSources } from '../read'
import { savedDocx } from '.'
import { isSameReading, openFirstReading, todaysReading } from './firstReading'

/** How another version of the reader would have it. */
type Reader = (node: NodeJson) => NodeJson[]
/**
 * Works from the leaves up: children go through `as` before their parent, so a reader that wraps
 * or moves nodes meets children already in its own terms, and what it makes is not given to it
 * again. The array it returns is spliced into the parent: an empty one drops the node, a longer
 * one puts several in its place.
 */
const read = (node: NodeJson, as: Reader): NodeJson[] =>
  as({ ...node, ...(node.content && { content: node.content.flatMap(child => read(child, as)) }) })

/** Opened by that version, changed by the user, and saved by this one. */
async function saved(
  file: Uint8Array,
  as: Reader,
  change: (content: NodeJson[]) => unknown,
  isReadingKept = true,
  now: Partial<DocLayout> = {},
): Promise<string> {
  const { content, layout, carried, ...parsed } = await readDocx(file)
  const reading = openAsRead(carried!.asRead!) as { content: NodeJson }
  // The reading is changed by the same reader as the document below, and the two must agree: a
  // difference between document and reading counts as the user's work, one between reading and
  // today's file as a reader's. Were only the document changed, what that version did not read
  // would look deleted by the user.
  const asRead = packAsRead({ ...reading, content: read(reading.content, as)[0] })
  // Taking the first node needs a reader that answers the doc node with exactly one node; with an
  // empty array `doc` would be undefined.
  const doc = read(content, as)[0] as typeof content
  change(doc.content)
  // Without `asRead`, how the file was read has to be inferred from what the document lacks, as
  // `withoutUnread` does. `now` is spread last, so its fields win over those that came from the
  // file.
  const { bytes, isOriginal } = await savedDocx({
    ...parsed,
    ...{ doc, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout, ...now },
    carried: { ...carried!, asRead: isReadingKept ? asRead : undefined },
  })
  expect(isOriginal).toBe(true)
  return openArchive(bytes).text('word/document.xml')!
}

/**
 * The same names are matched against attributes of the node, attributes of its marks and the types
 * of marks. A node without attributes comes out with an empty object, not undefined.
 */
const without =
  (...names: string[]): Reader =>
  ({ attrs, marks, ...node }) => {
    const kept = (given: object = {}) =>
      Object.fromEntries(Object.entries(given).filter(([name]) => !names.includes(name)))
    const others = marks
      ?.filter(({ type }) => !names.includes(type))
      .map(mark => ({ ...mark, attrs: kept(mark.attrs) }))
    return [{ ...node, attrs: kept(attrs), ...(others && { marks: others }) }]
  }

const FRAME = ['top', 'left', 'bottom', 'right']
  .map(side => `<w:${side} w:val="double" w:sz="24" w:space="1" w:color="7F0000"/>`)
  .join('')
const FRAMED = p(words('Keep the keys safe.'), `<w:pBdr>${FRAME}</w:pBdr><w:jc w:val="center"/>`)
/**
 * The indent goes in right before the caption, so TABLE has to contain one: without it `replace`
 * changes nothing, and the cases about indents would pass without testing any. 900 twentieths of a
 * point are 45 pt, or 60 px.
 */
const SHIFTED = TABLE.replace('<w:tblCaption', '<w:tblInd w:w="900" w:type="dxa"/><w:tblCaption')
const CAPITALS = p(words('Signed in ') + words('Cairo', '<w:caps/><w:kern w:val="28"/>'))
const BREAK = p(`${words('First page')}<w:r><w:br w:type="column"/></w:r>${words('second page')}`)
/**
 * Later tests reach blocks by their place: 0 is the framed line, 2 the one with capitals. The last
 * paragraph holds the word that gets changed, away from the blocks that must stay as they are.
 */
const FILE = wordFile(FRAMED, SHIFTED, CAPITALS, BREAK, p(words('The rent is due in May.')))

// The boolean says whether a reading is kept. Cases with false are limited to what `LEARNED` in
// firstReading.ts names: `borderLine`, `tableIndent`, `letterCase` and `cellPad`. `textAlign` and
// `border` are not among them, so without a reading their absence would count as the user's
// change. The zero `cellPad` shows that a value may also be present but different: what counts is
// that no part of the document says what the file says.
test.each<[string, Reader, boolean]>([
  ['frames, tables’ indents and capitals', without('borderLine', 'tableIndent', 'letterCase'), true],
  ['the same in a document that keeps no reading', without('borderLine', 'tableIndent', 'letterCase'), false],
  [
    'distances in cells, in such a document,',
    ({ attrs, ...node }) => [
      { ...node, attrs: { ...attrs, ...(node.type === 'table' && { cellPad: { t: 0, b: 0, l: 0, r: 0 } }) } },
    ],
    false,
  ],
  ['alignments and frames', without('textAlign', 'border', 'borderLine'), true],
  ['breaks and tables', node => (/^(columnBreak|table)$/.test(node.type) ? [] : [node]), true],
  ['lines as headings', node => [node.type === 'paragraph' ? { ...node, type: 'heading' } : node], true],
  [
    'lines as items of a list',
    node =>
      node.type === 'doc'
        ? [
            {
              ...node,
              content: [
                {
                  type: 'bulletList',
                  content: node.content!.map(one => ({ type: 'listItem', content: [one] })),
                },
              ],
            },
          ]
        : [node],
    true,
  ],
])('a reader that took %s otherwise leaves them in the file', async (_name, as, isReadingKept) => {
  const xml = await saved(
    FILE,
    as,
    content => replace({ type: 'doc', content }, 'May', 'June'),
    isReadingKept,
  )
  // Proves that the edit was written at all; a save that gave the file back untouched would
  // satisfy the loop below. The blocks there are compared as whole strings, so even an equivalent
  // rewriting of one fails.
  expect(xml).toContain('June')
  for (const block of [FRAMED, SHIFTED, CAPITALS, BREAK]) expect(xml).toContain(block)
})

// Each expected item is a line's text followed by its w:numId: `a1` is the line a in list 1. In
// the last case the third item is taken out of the list and its paragraph put after it, at index 1
// of the document; `c0` is then a line with numbering switched off, which is what w:numId 0 means
// in a paragraph.
test.each<[string, (items: NodeJson[], content: NodeJson[]) => unknown, string]>([
  ['one more', items => items.splice(1, 0, structuredClone(items[0])), 'a1 a1 b1 c1'],
  ['one less', items => items.splice(1, 1), 'a1 c1'],
  ['the last one as text', (items, content) => content.splice(1, 0, ...items.pop()!.content!), 'a1 b1 c0'],
])('clauses that stood in a list keep their numbers in the file: %s', async (_name, change, expected) => {
  const level = '<w:lvl w:ilvl="0"><w:start w:val="1"/><w:lvlText w:val="§%1 –/"/></w:lvl>'
  const lists = `<w:abstractNum w:abstractNumId="1">${level}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`
  const clause = (text: string) =>
    p(words(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr>')
  const file = withPart(wordFile(...['a', 'b', 'c'].map(clause), p(words('end'))), 'numbering', lists)
  // Acts on the doc node alone, whose lines have been visited by then. The first three, which are
  // the clauses, become items of one list and lose their own numbering attributes, as though the
  // list itself gave the numbers; the closing line stays a paragraph.
  const inList: Reader = node => {
    if (node.type !== 'doc') return [node]
    const items = node.content!.slice(0, 3).map(({ attrs, ...line }) => ({
      type: 'listItem',
      content: [{ ...line, attrs: { ...attrs, numbered: null, numberList: null } }],
    }))
    return [{ ...node, content: [{ type: 'orderedList', content: items }, ...node.content!.slice(3)] }]
  }
  // In this reader's terms `content[0]` is the list, so `change` gets its items and, for moving a
  // line out of it, the blocks of the document.
  const xml = await saved(file, inList, content => change(content[0].content!, content))
  // Gives text and list number of each paragraph, with an empty string where there is no w:numId.
  // The closing line has none and so reads plainly as `end`.
  const lines = [...xml.matchAll(/<w:p>.*?<\/w:p>/g)].map(([line]) => [
    line.replace(/<[^>]*>/g, ''),
    /<w:numId w:val="(\d+)"/.exec(line)?.[1] ?? '',
  ])
  expect(lines.map(line => line.join('')).join(' ')).toBe(`${expected} end`)
})

test('a list alone in its cell keeps the space below it, which readers did not tell of', async () => {
  const bullet = '<w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/><w:lvlText w:val="•"/></w:lvl>'
  const lists = `<w:abstractNum w:abstractNumId="1">${bullet}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="1"/></w:num>`
  const item = (text: string) =>
    p(words(text), '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr><w:contextualSpacing/>')
  const table = `<w:tbl><w:tr><w:tc>${item('Salt')}${item('Ink')}</w:tc></w:tr></w:tbl>`
  const archive = openArchive(withPart(wordFile(table, p(words('due in May'))), 'numbering', lists))
  // The space comes from the Normal style, not from the items: 160 twentieths of a point are 8 pt,
  // or 10.67 px, which is read as 11. The other parts are copied as bytes, since passing a picture
  // through text would spoil it.
  const file = writeArchive(
    archive.names.map(name => ({
      name,
      content: /styles/.test(name)
        ? archive.text(name)!.replace('"Normal"/>', '$&<w:pPr><w:spacing w:after="160"/></w:pPr>')
        : archive.bytes(name)!,
    })),
  )
  // Guards the premise: today's reader tells of one space in the whole document. If it told of
  // none, taking `spaceAfter` away below would test nothing.
  const spaces = JSON.stringify((await readDocx(file)).content).match(/"spaceAfter":\d+/g)
  expect(spaces).toEqual(['"spaceAfter":11'])
  const xml = await saved(file, without('spaceAfter'), content =>
    replace({ type: 'doc', content }, 'May', 'June'),
  )
  expect(xml).toContain('June')
  // The cell must come back letter for letter, w:contextualSpacing included, and without a spacing
  // of its own written into the items.
  expect(xml).toContain(table)
})

test('what the user changes beside what was not read is changed alone', async () => {
  const as = without('borderLine', 'letterCase')
  // Edits are put right next to unread things: a word and the alignment of the framed line, whose
  // `borderLine` is missing, and a word in the run before the capitals.
  const xml = await saved(FILE, as, content => {
    replace(content[0], 'keys', 'doors')
    content[0].attrs!.textAlign = null
    replace(content[2], 'Signed', 'Written')
  })
  expect(xml).toMatch(/w:val="double" w:sz="24"[^>]*7F0000.*doors/)
  // Searches the whole body, so no other block of FILE may be centred with this same markup.
  expect(xml).not.toContain('<w:jc w:val="center"/>')
  // The kerning has to stay behind the capitals in the run of Cairo, though the run before it in
  // the same paragraph was rewritten.
  expect(xml).toMatch(/Written.*<w:caps\/><w:kern w:val="28"\/><\/w:rPr><w:t[^>]*>Cairo/)
})

test('what the user took away is gone', async () => {
  // The reader here changes nothing, so null means removal. Without a reading, a `borderLine` that
  // no part of the document holds counts as unread; `border` is not in `LEARNED`, so its loss
  // still tells that the user took the frame away.
  for (const isReadingKept of [true, false]) {
    const plain = (content: NodeJson[]) =>
      Object.assign(content[0].attrs!, { border: null, borderLine: null, textAlign: null })
    const xml = await saved(FILE, node => [node], plain, isReadingKept)
    expect(xml).not.toMatch(/w:val="double"|<w:jc w:val="center"/)
  }
})

test('citation sources, which the document has beside its kept file, stay in it', async () => {
  const source = { ...emptySource('book'), tag: 'Ame27', title: 'Rents' }
  const { names, bytes } = openArchive(FILE)
  const file = writeArchive([
    ...names.map(name => ({ name, content: bytes(name)! })),
    { name: 'customXml/item1.xml', content: sourcesToWord([source], 'apa') },
  ])
  const { content, layout, ...parsed } = await readDocx(file)
  expect(layout.importedSources).toHaveLength(1)
  replace(content, 'May', 'June')
  // `carried` is still in `parsed`, so the save starts from the kept file. `importedSources` is
  // among the fields that `ofFile` leaves out of the comparison of layouts and has to reach the
  // saved file from the document's own layout.
  const { bytes: now } = await savedDocx({
    ...parsed,
    ...{ doc: content, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout },
  })
  expect((await readDocx(now)).layout.importedSources).toMatchObject([{ title: 'Rents' }])
})

test('the kept file reads as it did when it was opened', async () => {
  const { carried, content } = await readDocx(FILE)
  const first = openFirstReading(carried!.asRead)!
  const file = await readWithSources(openArchive(carried!.original!))
  // An empty list of ids lets comments keep the ids they have in the file, as `todaysReading`
  // falls back to them.
  expect(isSameReading(first, todaysReading(file, []), signedAddress)).toBe(true)
  replace(content, 'May', 'June')
  // The counterpart: one changed word must make the readings differ, or the line above would hold
  // for a comparison that is always true. `first` was unpacked from bytes, so changing `content`
  // in place does not reach it.
  expect(isSameReading({ ...first, content }, todaysReading(file, []), signedAddress)).toBe(false)
})

test.each([
  ['as a worker names it', sentAddress(0)],
  ['in a document from when workers named it so', '0'],
])('a number in the text stays beside a picture of that number, %s', async (_name, address) => {
  // The digit is a bold run of its own, so its text node is exactly `0`. In the second case that
  // equals the picture's address, and a step that swapped each string of that value for the
  // picture's sign would swap the text too. `openFirstReading` rejects readings where this had
  // happened.
  const file = wordFile(PLAN, p(words('Flat ') + words('0', '<w:b/>') + words(', due in May')))
  const { content, layout, ...parsed } = await readDocx(file, () => address)
  const doc = mapImages(content, () => dataUrl('image/png', PICTURE))
  replace(doc, 'May', 'June')
  const { bytes } = await savedDocx({
    ...parsed,
    ...{ doc, title: '', toc: [] },
    layout: { ...DEFAULT_LAYOUT, ...layout },
  })
  const xml = openArchive(bytes).text('word/document.xml')!
  expect(xml).toContain(words('0', '<w:b/>'))
  expect(xml).toContain('June')
})

test('pictures are told apart by what they show', async () => {
  const { carried } = await readDocx(FILE)
  // A reading that packed the bytes of PICTURE, and not a short sign for them, would hardly stay
  // below a tenth of their length.
  expect(carried!.asRead!.length).toBeLessThan(PICTURE.length / 10)
})

const GUIDE = p(words('Harbour Guide'))
const GUIDE_IN_CELLS = `<w:tbl><w:tr>${['Harbour', 'Guide'].map(text => `<w:tc>${p(words(text))}</w:tc>`).join('')}</w:tr></w:tbl>`
/**
 * Puts a tab between the texts and one right stop in the line, so the second text belongs to the
 * right side of the header.
 */
const stopped = (...texts: string[]) =>
  p(
    texts.map(text => words(text)).join('<w:r><w:tab/></w:r>'),
    '<w:tabs><w:tab w:val="right" w:pos="9000"/></w:tabs>',
  )
const GUIDE_IN_LINES = stopped('Harbour', 'Guide') + stopped('Quay', 'Phone')
const IN_CENTRE = { header: 'Harbour Guide', headerLeft: '', headerRight: '' }
/**
 * The old view of the two lines: Harbour stands left, Phone right, and Guide from the end of the
 * first line runs together with Quay from the start of the second.
 */
const ACROSS_LINES = { header: 'Guide Quay', headerLeft: 'Harbour', headerRight: 'Phone' }
/**
 * Readers took every header of one line, or in a table, for one in the centre, and the end of one line and the start of the
 * next for one text.
 */
test.each<[string, string, object, typeof IN_CENTRE?]>([
  ['Harbour Guide', GUIDE, { headerLeft: 'Harbour Guide' }],
  ['Harbour Plan', GUIDE, { headerLeft: 'Harbour Plan' }],
  ['Ours', GUIDE, { headerLeft: 'Ours' }],
  ['Harbour Guide', GUIDE_IN_CELLS, { headerLeft: 'Harbour', headerRight: 'Guide' }],
  ['Harbour Plan', GUIDE_IN_CELLS, { headerLeft: 'Harbour', headerRight: 'Plan' }],
  ['Ours', GUIDE_IN_CELLS, { headerLeft: 'Ours' }],
  ['Guide Quay', GUIDE_IN_LINES, { headerLeft: 'Harbour\nQuay', headerRight: 'Guide\nPhone' }, ACROSS_LINES],
  ['Plan Quay', GUIDE_IN_LINES, { headerLeft: 'Harbour\nQuay', headerRight: 'Plan\nPhone' }, ACROSS_LINES],
])(
  'a header that was read otherwise, and says %s in the centre now, stands there once',
  async (header, band, expected, read = IN_CENTRE) => {
    const section = '<w:sectPr><w:headerReference w:type="default" r:id="rIdBand"/></w:sectPr>'
    const given = wordFile(p(words('Text')))
    const archive = openArchive(given)
    // A header takes three parts that must agree: the reference in the section, the relationship
    // with the same id, and the part that it targets.
    const file = writeArchive([
      ...archive.names.map(name => {
        const text = archive.text(name)!
        if (name === 'word/document.xml')
          return { name, content: text.replace(/<w:sectPr>.*?<\/w:sectPr>/s, section) }
        const link = `<Relationship Id="rIdBand" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/header" Target="band.xml"/>`
        return {
          name,
          content:
            name === 'word/_rels/document.xml.rels' ? text.replace('</Relationships>', `${link}$&`) : text,
        }
      }),
      {
        name: 'word/band.xml',
        content: `<w:hdr xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${band}</w:hdr>`,
      },
    ])
    for (const isReadingKept of [true, false]) {
      const { content: doc, layout, carried, ...parsed } = await readDocx(file)
      // Lays the older reader's three texts over today's. The empty strings matter, as they clear
      // the `headerLeft` and `headerRight` that today's reader found.
      const old = (own: object) => ({ ...own, ...read })
      expect(layout.header ?? '').toBe('')
      const reading = openAsRead(carried!.asRead!) as { layout: object }
      // The anchors remember the header as it was on opening, in a JSON array that starts with
      // centre, left and right. These three must match the older view as well, or the header would
      // seem changed before the user did anything; the remaining items are kept.
      const anchors = carried!.anchors as { was: Record<string, string> }
      const [, , , ...rest] = JSON.parse(anchors.was.header)
      const was = {
        ...anchors.was,
        header: JSON.stringify([read.header, read.headerLeft, read.headerRight, ...rest]),
      }
      // The user's text goes into the centre after the older view is laid down. For Harbour Plan
      // the texts were Harbour Guide in the centre, and the file has the same words on the left,
      // so the changed word is carried over there and `headerLeft` becomes Harbour Plan.
      const { bytes, isOriginal } = await savedDocx({
        ...{ ...parsed, doc, title: '', toc: [] },
        layout: { ...DEFAULT_LAYOUT, ...old(layout), header },
        carried: {
          ...carried!,
          anchors: { ...anchors, was },
          asRead: isReadingKept ? packAsRead({ ...reading, layout: old(reading.layout) }) : undefined,
        },
      })
      expect(isOriginal).toBe(true)
      const { layout: now } = await readDocx(bytes)
      // Collects whichever of the three places hold text, so the comparison also fails where the
      // text was written to the left and left standing in the centre too.
      const texts = Object.entries(now).filter(([name, text]) => /^header(Left|Right)?$/.test(name) && text)
      expect(Object.fromEntries(texts)).toEqual(expected)
    }
  },
)

test.each([true, false])(
  'a table that its pages show in px has these in the file too, between new margins (a reading is kept: %s)',
  async isReadingKept => {
    // Two columns of 4513 make 9026 twentieths of a point, the text width of an A4 page with
    // margins of 1440: 11906 − 2 × 1440. In w:tblW, 5000 fiftieths of a percent say the same as
    // 100%.
    const whole = (tblW: string) =>
      TABLE.replace('<w:tblCaption', `<w:tblW ${tblW}/>$&`).replaceAll('"3000"', '"4513"')
    const tables = [whole('w:w="5000" w:type="pct"'), whole('w:w="9026" w:type="dxa"')]
    const file = wordFile(...tables.flatMap(table => [table, p(words('Signed'))]))
    // 192 px are 2880 twentieths of a point, so the text gets narrower than the tables. The user
    // changes nothing else; both must keep the 9026 they are shown with, and the one in percent
    // must now say so as a fixed width.
    const xml = await saved(file, without('fit'), () => undefined, isReadingKept, { marginLeft: 192 })
    expect(xml.match(/<w:tblW[^>]*>/g)).toEqual(Array(2).fill('<w:tblW w:w="9026" w:type="dxa"/>'))
    expect(xml.match(/<w:gridCol w:w="4513"\/>/g)).toHaveLength(4)
  },
)

/*
 * Checks the writer of Word files from two sides: by patterns in the XML that `docxBytes`
 * produces, and by reading the finished file again with `readDocx` and comparing the result with
 * what went in. Small documents are put together from node helpers, written to bytes in memory and
 * opened as an archive. Many tests ask for both at once, that the file says something extra for
 * Word or LibreOffice and that this extra is gone again after reading. The patterns depend on the
 * exact order and spelling of the elements, so a change in the writer's output can break them even
 * where Word would see no difference. Lengths in documents are mostly px, those in the XML twips
 * at 15 to the px.
 */
import { expect, test } from 'vitest'
import { type Archive, openArchive, parseXml } from '../../../../office'
import { SPACING_SCHEMES } from '../../../design'
import { cleanLineNumbers, DEFAULT_LAYOUT, type DocLayout } from '../../../pageLayout/model'
import type { DocumentJson, NodeJson } from '../../../schema/json'
import { LineNumbers } from '../../../schema/lineNumbers'
import { withDirections } from '../../../schema/sides'
import type { StyleLook } from '../../../styles/model/named'
import { styleLook } from '../../../tools/formatting/selectionLook'
import { textOf } from '../../cssTerms'
import { withBegunNumbers } from '../../lineNumbers'
import type { SaveInput } from '../../records'
import { withCellLooks, withFittedTables } from '../../tableLooks'
import { EVERYTHING, mark, node, PICTURE, p, text } from '../../testing/everything'
import { readDocx } from '../read'
import { tableSpecFor } from '../read/fields'
import { docxBytes } from '.'
import { tableInstruction } from './fields'
import { withoutStruckTwins } from './references'

/**
 * Writes a document and opens the result without reading it back, for tests that look at the XML.
 * `more` is spread last, so it can replace the title and the contents as well as add comments or
 * figures.
 */
const archiveOf = (
  content: NodeJson[],
  layout: Partial<DocLayout> = {},
  more: Partial<SaveInput> = {},
): Archive =>
  openArchive(
    docxBytes({
      doc: { type: 'doc', content } as DocumentJson,
      layout: { ...DEFAULT_LAYOUT, ...layout },
      title: '',
      toc: [],
      ...more,
    }),
  )
/**
 * The main part as one string. Tests cut it at tags such as `<w:p>`, which works because the
 * writer puts no attributes on them.
 */
const bodyOf = (...content: NodeJson[]) => archiveOf(content).text('word/document.xml')!
/**
 * `attrs` replaces whatever attributes `p` gives, it is not merged with them.
 */
const styled = (attrs: Record<string, unknown>, ...content: (NodeJson | string)[]) => ({
  ...p(...content),
  attrs,
})
const cell = (words: string, attrs = {}) => node('tableCell', attrs, p(words))

// The first loop has no expectation of its own: it counts on `parseXml` to throw at a part that is
// not well-formed.
test('every part of a full document is well-formed, and every relationship leads to a part', () => {
  const archive = openArchive(docxBytes(EVERYTHING))
  for (const name of archive.names) if (/\.(xml|rels)$/.test(name)) parseXml(archive.text(name)!)
  // The lookahead leaves out targets that are followed by a `TargetMode`, as those of web links
  // are: they lead out of the archive, so no part can be found for them.
  const targets = [
    ...archive.text('word/_rels/document.xml.rels')!.matchAll(/Target="([^"]*)"(?! TargetMode)/g),
  ]
  for (const [, target] of targets) expect(archive.names).toContain(`word/${target}`)
  // The range is Unicode's private use area. None of its characters may be left in the text of the
  // file.
  expect(archive.text('word/document.xml')).not.toMatch(/[\ue000-\uf8ff]/)
})

test('headings keep single lines in the file too, however far apart those of the text stand', () => {
  // Double spacing makes 2 × 240 = 480 in the defaults, while the heading must say 276, which is
  // 1.15 × 240, or it would inherit the 480. The second pattern cannot run past `</w:style>`, so
  // the value has to be found within Heading1 itself.
  const styles = archiveOf([], { paragraphSpacing: SPACING_SCHEMES.find(({ id }) => id === 'double') }).text(
    'word/styles.xml',
  )!
  expect(styles).toMatch(/<w:pPrDefault>.*?w:line="480"/)
  expect(styles).toMatch(/w:styleId="Heading1">(?:(?!<\/w:style>).)*w:line="276"/)
})

/**
 * Each look is paired with the styles it is tried on: the text, the first heading and a style made
 * by the user. Line height is not tried on a heading, nor shading and indent on anything but the
 * user's style.
 */
const LOOKS: [StyleLook, string[]][] = [
  [{ align: 'left' }, ['p', 'h1', 'own']],
  [{ align: 'right' }, ['p', 'h1', 'own']],
  [{ align: 'center' }, ['p', 'h1', 'own']],
  [{ align: 'justify' }, ['p', 'h1', 'own']],
  [{ font: 'Amiri', size: 17, before: 7, after: 13 }, ['p', 'h1', 'own']],
  [{ line: 1.7 }, ['p', 'own']],
  [{ bold: false, italic: true, underline: true, color: '#AA1133' }, ['h1', 'own']],
  [{ shading: '#FFEEAA', indent: 40 }, ['own']],
]

test.each(LOOKS)(
  '%o of a style comes back with it, and its paragraphs have nothing of their own',
  async (look, ids) => {
    // The lines around the styled ones are Arabic in one round and Latin in the other. With the
    // Arabic ones four of the six paragraphs run from the right, with the others only one, so an
    // alignment has to survive being written for either direction.
    for (const id of ids)
      for (const others of [
        ['نص', 'سطر', 'آخر'],
        ['one', 'two', 'three'],
      ]) {
        // The three kinds of style are reached in different ways: a heading by its level, a user's
        // style by `namedStyle`, and plain text by saying nothing.
        const type = id === 'h1' ? 'heading' : 'paragraph'
        const attrs = id === 'h1' ? { level: 1 } : id === 'own' ? { namedStyle: id } : {}
        const styled = ['كلمات', 'words'].map(words => ({ type, attrs, content: [text(words)] }))
        const doc = { type: 'doc', content: [p('first'), ...styled, ...others.map(words => p(words))] }
        const layout = { ...DEFAULT_LAYOUT, namedStyles: [{ id, name: id, ...look }] }
        const read = await readDocx(docxBytes({ doc: doc as DocumentJson, layout, title: '', toc: [] }))
        // The reader's layout is laid over the defaults, so a setting that it leaves out counts as
        // the usual one.
        const back = { ...DEFAULT_LAYOUT, ...read.layout }
        // Styles that were not changed are compared as well, `h2` among them, so that a look given
        // to one style cannot leak into another.
        for (const each of ['p', 'h1', 'h2', 'own'])
          expect({ ...styleLook(each, back) }, `${id}: ${each}`).toEqual(styleLook(each, layout))
        // The look must come back in the style alone. A reader that also put it on the paragraphs
        // would pass the comparison above, but later changes to the style would no longer show
        // there. `expect.anything()` does not match null or undefined, so an attribute that is
        // present but empty is accepted.
        for (const { attrs: own, content = [] } of read.content.content) {
          expect(content.flatMap(({ marks = [] }) => marks)).toEqual([])
          expect(own ?? {}).not.toMatchObject({ textAlign: expect.anything() })
          expect(own ?? {}).not.toMatchObject({ indent: expect.anything() })
        }
      }
  },
)

// The item holds a paragraph, two points, a heading, another paragraph and a list that goes on at
// 3. In the file these are paragraphs one after another, so the reader has to find out that the
// heading and what follows still belong to the first item.
test('a heading among the points of an item stands there again when the file is opened', async () => {
  const item = (...lines: NodeJson[]) => node('listItem', {}, ...lines)
  // `start` is given only where it is not null, since the comparison below shows it: the first
  // inner list must come back without one and the second with 3.
  const points = (start: number | null, ...words: string[]) =>
    node('orderedList', start ? { start } : {}, ...words.map(each => item(p(each))))
  const heading = node('heading', { level: 2 }, text('Street lighting'))
  const content = [
    node(
      'orderedList',
      { listStyle: 'multilevel' },
      item(p('Budget'), points(null, '1.1', '1.2'), heading, p('more'), points(3, '1.3')),
      item(p('Fees')),
    ),
    p('text'),
  ]
  const doc = { type: 'doc', content } as DocumentJson
  const read = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  // Turns a node into a line of types, starts and texts, such as
  // `orderedList3(listItem(paragraph(1.3)))`. Other attributes are left out and may differ after
  // reading.
  const shown = ({ type, attrs, content = [], text }: NodeJson): string =>
    text ?? `${type}${attrs?.start ?? ''}(${content.map(shown).join(' ')})`
  expect(read.content.content.map(shown)).toEqual(content.map(shown))
})

test('a list in an item of an Arabic one runs as it does, or as it says itself', async () => {
  const item = (...lines: NodeJson[]) => node('listItem', {}, ...lines)
  const beans = (dir: string | null) => node('bulletList', { dir }, item(p('Beans')))
  // Both inner lists hold the same Latin word. The first says nothing of its direction and must
  // follow the Arabic list around it; the second says `ltr` and must keep that.
  const content = [node('bulletList', {}, item(p('قهوة'), beans(null)), item(p('Coffee'), beans('ltr')))]
  const doc = { type: 'doc', content } as DocumentJson
  const read = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  // `withDirections` works out the direction of lists that do not state one, so the test compares
  // how they run and not what the reader happened to store.
  const again = withDirections(read.content).content[0]
  // The outer list comes first, then the second child of each item, which is the list inside it.
  expect([again, ...again.content!.map(({ content }) => content![1])].map(({ attrs }) => attrs?.dir)).toEqual(
    ['rtl', 'rtl', 'ltr'],
  )
})

test('numbers of an Arabic table follow it again once their file is read', async () => {
  // Five numbers with a different setting each: two with nothing of their own, one aligned by hand
  // and two with a direction by hand. A number has no letters to tell its direction, so the writer
  // has to add something for it, and the reader has to tell that from what the user chose.
  const looks = [{}, {}, { textAlign: 'left' }, { dir: 'ltr' }, { dir: 'rtl' }]
  const numbers = ['300', '-300', '-5', '-6', '-7'].map((text, i) => ({ ...p(text), attrs: looks[i] }))
  const cells = [p('الرصيد'), ...numbers].map(line => node('tableCell', {}, line))
  const doc = { type: 'doc', content: [node('table', {}, node('tableRow', {}, ...cells))] } as DocumentJson
  // The second round has justified text, where the alignment of a number must not be mistaken for
  // one made by hand either.
  const layout = { ...DEFAULT_LAYOUT, namedStyles: [{ id: 'p', name: 'Text', align: 'justify' as const }] }
  for (const each of [DEFAULT_LAYOUT, layout]) {
    const read = await readDocx(docxBytes({ doc, layout: each, title: '', toc: [] }))
    const lines = read.content.content[0].content![0].content!.slice(1).map(({ content }) => content![0])
    // `toEqual` takes a property that is undefined for one that is missing, so an untouched number
    // matches `{}`.
    expect(lines.map(({ attrs: { dir, textAlign } = {} }) => ({ dir, textAlign }))).toEqual(looks)
  }
})

test.each(['center', 'left'] as const)(
  'numbers set right by hand stay there where text is set %s',
  async align => {
    // Numbers alternate between no setting and `right`, with and without a minus sign. Right is
    // where an Arabic table would put text by itself, so a reader that dropped it as the usual
    // side would let these numbers fall back to the alignment of the text style.
    const looks = [{}, { textAlign: 'right' }, {}, { textAlign: 'right' }]
    const numbers = ['300', '301', '-300', '-301'].map((text, i) => ({ ...p(text), attrs: looks[i] }))
    const cells = [p('الرصيد'), ...numbers].map(line => node('tableCell', {}, line))
    const doc = { type: 'doc', content: [node('table', {}, node('tableRow', {}, ...cells))] } as DocumentJson
    const layout = { ...DEFAULT_LAYOUT, namedStyles: [{ id: 'p', name: 'Text', align }] }
    const read = await readDocx(docxBytes({ doc, layout, title: '', toc: [] }))
    const lines = read.content.content[0].content![0].content!.slice(1).map(({ content }) => content![0])
    expect(lines.map(({ attrs: { dir, textAlign } = {} }) => ({ dir, textAlign }))).toEqual(looks)
  },
)

// A paragraph in Word has one style only. One that is both a list item and in the user's style
// therefore needs a style that stands for the two, which is what `rolledStyles` writes, and the
// reader has to take it apart again.
test('a user style stays in items, tasks and quotations, which have styles of their own in the file', async () => {
  const layout = { ...DEFAULT_LAYOUT, namedStyles: [{ id: 'own', name: 'Own', bold: true, after: 20 }] }
  const line = (words: string) => ({ ...p(words), attrs: { namedStyle: 'own' } })
  const content = [
    node('bulletList', {}, node('listItem', {}, line('item'), line('more'))),
    p('between'),
    node('taskList', {}, node('taskItem', {}, line('task'))),
    node('blockquote', {}, line('quoted')),
  ]
  const doc = { type: 'doc', content } as DocumentJson
  const read = await readDocx(docxBytes({ doc, layout, title: '', toc: [] }))
  // A star marks a paragraph with a user's style. Text is left out, so only the structure and the
  // styles are compared.
  const shown = ({ type, attrs, content = [] }: NodeJson): string =>
    type === 'text' ? '' : `${type}${attrs?.namedStyle ? '*' : ''}(${content.map(shown).join('')})`
  expect(read.content.content.map(shown)).toEqual([
    'bulletList(listItem(paragraph*()paragraph*()))',
    'paragraph()',
    'taskList(taskItem(paragraph*()))',
    'blockquote(paragraph*())',
  ])
  // The combined styles of the file must not turn up as further styles of the user.
  expect(read.layout.namedStyles).toHaveLength(1)
})

test('a paragraph without the indent of its style has none in the file either', async () => {
  const layout = { ...DEFAULT_LAYOUT, namedStyles: [{ id: 'own', name: 'Own', indent: 40 }] }
  // Zero differs from no indent at all: it overrides the 40 of the style. A writer or reader that
  // tested only for a truthy value would lose it, and the paragraph would move in again.
  const doc = { type: 'doc', content: [{ ...p('words'), attrs: { namedStyle: 'own', indent: 0 } }] }
  const read = await readDocx(docxBytes({ doc: doc as DocumentJson, layout, title: '', toc: [] }))
  expect(read.content.content[0].attrs).toMatchObject({ namedStyle: 'own', indent: 0 })
})

test('a heading that begins a page has no space above it, and comes back with that of its style', async () => {
  const heading = (attrs = {}) => node('heading', { level: 1, ...attrs }, text('One'))
  // Headings one, three and four begin a page: at the start of the document, behind a page break,
  // and by `pageBreakBefore`. The second follows a heading on the same page and keeps its space.
  const content = [heading(), heading(), node('pageBreak', {}), heading(), heading({ pageBreakBefore: true })]
  const input = { doc: { type: 'doc', content } as DocumentJson, layout: DEFAULT_LAYOUT, title: '', toc: [] }
  const file = docxBytes(input)
  const xml = openArchive(file).text('word/document.xml')!
  // Takes the properties of each Heading1 paragraph. The tempered dot stops at `</w:pPr>`, so that
  // a match cannot begin in an earlier paragraph.
  const headings = [...xml.matchAll(/<w:pPr>(?:(?!<\/w:pPr>).)*Heading1.*?<\/w:pPr>/g)]
  expect(headings.map(([properties]) => properties.includes('w:before="0"'))).toEqual([
    true,
    false,
    true,
    true,
  ])
  // The written zero is a help for Word. If it came back as `spaceBefore`, the heading would stay
  // without space after an edit had moved it down the page.
  const read = (await readDocx(file)).content.content.filter(({ type }) => type === 'heading')
  expect(read.map(({ attrs }) => attrs?.spaceBefore ?? null)).toEqual([null, null, null, null])
})

test('Arabic letters go by the face that draws them, and come back in the font that was chosen', async () => {
  const georgia = mark('textStyle', { fontFamily: 'Georgia' })
  // A paragraph without a font, one in a chosen font, and an empty one that remembers that font in
  // `emptyLook`.
  const lines = [p('نص'), p(text('عنوان', georgia)), styled({ emptyLook: '|Georgia' })]
  const doc = { type: 'doc', content: lines } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  // `w:ascii` names the font of Latin letters, `w:cs` that of complex scripts such as Arabic. The
  // matches keep the order of the file, so the first two in the styles part are those of the
  // document defaults.
  const faces = (part: string) =>
    openArchive(file)
      .text(`word/${part}.xml`)!
      .match(/w:ascii="[^"]*"|w:cs="[^"]*"/g)
  expect(faces('styles')!.slice(0, 2)).toEqual(['w:ascii="Calibri"', 'w:cs="Vazirmatn"'])
  const chosen = ['w:ascii="Georgia"', 'w:cs="Vazirmatn"']
  expect(faces('document')).toEqual([...chosen, ...chosen]) // the empty line is as high as the others
  const { content, layout } = await readDocx(file)
  // The face for Arabic letters must not be taken for the font of the scheme.
  expect(layout.fontScheme).toMatchObject({ heading: 'Calibri', body: 'Calibri' })
  // The empty line is taken off the end here, since it has no first text node and the mapping
  // below would fail on it.
  const empty = content.content.pop()
  expect(empty?.attrs?.emptyLook).toBe('|Georgia')
  const marks = content.content.map(({ content }) => content![0].marks?.map(({ attrs }) => attrs) ?? [])
  expect(marks).toEqual([[], [{ fontFamily: 'Georgia' }]])
})

test('lists and paragraphs with footnotes stay whole elsewhere too, and are free when they come back', async () => {
  const item = (words: string) => node('listItem', {}, p(words))
  const notes = JSON.stringify({ type: 'doc', content: [p('Note')] })
  const noted = node(
    'paragraph',
    {},
    text('Noted'),
    node('noteRef', { id: 'a', kind: 'footnote', content: notes }),
  )
  // `seen.isCut` says that this list is already divided between pages on the screen, so the file
  // must not hold it together.
  const long = { ...node('bulletList', {}, item('Three'), item('Four')), seen: { isCut: true } }
  const content = [p('Free'), noted, node('bulletList', {}, item('One'), item('Two')), p('Free'), long]
  const written = (layout: Partial<DocLayout>) =>
    docxBytes({
      doc: { type: 'doc', content } as DocumentJson,
      layout: { ...DEFAULT_LAYOUT, ...layout },
      title: '',
      toc: [],
    })
  // Counts the two settings in each paragraph. The first piece of the split is what stands before
  // the first paragraph, hence `slice(1)`.
  const kept = (file: Uint8Array) =>
    openArchive(file)
      .text('word/document.xml')!
      .split('<w:p>')
      .slice(1)
      .map(xml => (xml.match(/<w:keep(Next|Lines)\/>/g) ?? []).length)
  const file = written({})
  // In order: the free line has none, the one with a footnote one, the first item both, the last
  // item one, since it need not stay with what follows. The second free line and both items of the
  // cut list have none.
  expect(kept(file)).toEqual([0, 1, 2, 1, 0, 0, 0])
  // With full pages, or with text in two columns, nothing is held together.
  expect(kept(written({ fullPages: true }))).toEqual(Array(7).fill(0))
  expect(kept(written({ columns: { ...DEFAULT_LAYOUT.columns, count: 2 } }))).toEqual(Array(7).fill(0))
  expect(JSON.stringify((await readDocx(file)).content)).not.toMatch(/"keep(Next|Lines)":true/)
})

test('beside the mark of a list and beside a large letter no first line is indented', () => {
  const indented = (attrs = {}) => node('paragraph', { textIndent: 26, ...attrs }, text('Words'))
  const item = node('listItem', {}, indented(), indented())
  const content = [node('bulletList', {}, item), indented({ dropCap: 'drop' }), indented()]
  const doc = { type: 'doc', content } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const lines = openArchive(file).text('word/document.xml')!.split('<w:p>').slice(1)
  // Five paragraphs come from four: two of the list, two of the one with a large letter, whose
  // letter stands in a frame of its own, and the plain one. Only the last may have a first-line
  // indent.
  expect(lines.map(line => line.includes('w:firstLine'))).toEqual([false, false, false, false, true])
})

// The last number says how many tabs the header needs. A long text on the left gets one, a short
// one two.
test.each([
  ['Everyday Medicine: programme and abstracts', 'Cairo', 1],
  ['كتاب المؤتمر الثاني عشر لطب كل يوم في القاهرة', 'القاهرة', 1],
  ['Medicine', 'Cairo', 2],
])(
  'texts at both ends of a header stand in one line elsewhere: %s',
  async (headerLeft, headerRight, tabs) => {
    const layout = { ...DEFAULT_LAYOUT, size: 'A5' as const, headerLeft, headerRight }
    const doc = { type: 'doc', content: [p('text')] } as DocumentJson
    const file = docxBytes({ doc, layout, title: '', toc: [] })
    const header = openArchive(file).text('word/header1.xml')!
    // The first pattern finds tab characters in the line, the second tab stops in its properties.
    // They have to be equally many, as a tab without a stop of its own would go to one of Word's
    // default stops.
    expect([header.match(/<w:tab\/>/g), header.match(/<w:tab w:val/g)].map(found => found?.length)).toEqual([
      tabs,
      tabs,
    ])
    expect((await readDocx(file)).layout).toMatchObject({ headerLeft, headerRight })
  },
)

// The sections around the index are continuous, and the second break carries the two columns,
// since a break describes the section that it ends.
test('an index in columns has a thin line above it for LibreOffice, which is none here', async () => {
  const spec = { kind: 'index', id: 'i', runIn: false, columns: 2, rightAlign: false, leader: 'dot' }
  const gen = JSON.stringify({ ...spec, letters: false })
  const columns = JSON.stringify({ ...DEFAULT_LAYOUT.columns, count: 2 })
  const content = [
    p('Speakers'),
    node('sectionBreak', { kind: 'continuous' }),
    ...['Hegazy, 1', 'Zaki, 2'].map(words => node('paragraph', { gen }, text(words))),
    node('sectionBreak', { kind: 'continuous', columns }),
    p('end'),
  ]
  const doc = { type: 'doc', content } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const xml = openArchive(file).text('word/document.xml')!
  // The thin line is a paragraph with nothing but properties, directly in front of the one that
  // opens the INDEX field. 20 is one point in twips.
  expect(xml).toMatch(
    /<w:p><w:pPr><w:spacing [^>]*w:line="20"[^>]*><\/w:pPr><\/w:p><w:p>(?:(?!<w:p>).)* INDEX /,
  )
  // The list of types would have one paragraph too many if the thin line were read as text.
  const read = (await readDocx(file)).content.content
  expect(read.map(({ type }) => type)).toEqual(content.map(({ type }) => type))
})

// The break says nothing of columns, so the section before it has one, and the two of the layout
// belong to the last section. That gives a paragraph without a setting and one with `keepLines` in
// each of the two surroundings.
test('with facing margins paragraphs stay whole elsewhere too, but for those in columns, and are free when they come back', async () => {
  const two = { ...DEFAULT_LAYOUT.columns, count: 2 }
  const own = node('paragraph', { keepLines: true }, text('Own'))
  const content = [
    p('One'),
    own,
    node('sectionBreak', { kind: 'continuous' }),
    node('paragraph', { keepLines: null }, text('Two')),
    own,
  ]
  const input = { doc: { type: 'doc', content } as DocumentJson, title: '', toc: [] }
  const file = docxBytes({ ...input, layout: { ...DEFAULT_LAYOUT, mirrorMargins: true, columns: two } })
  // The pattern allows for attributes, because `w:val="0"` is what tells a paragraph that is let
  // go from one that is held.
  const said = (part: string) =>
    openArchive(file)
      .text(`word/${part}.xml`)!
      .match(/<w:keepLines[^>]*>/g)
  // A single match means that only Normal holds its lines. `One` then needs nothing of its own,
  // `Two` has to switch it off for the columns, and the two with their own setting say so in both
  // sections.
  expect(said('styles')).toEqual(['<w:keepLines/>'])
  expect(said('document')).toEqual(['<w:keepLines/>', '<w:keepLines w:val="0"/>', '<w:keepLines/>'])
  const read = (await readDocx(file)).content.content.filter(({ type }) => type === 'paragraph')
  // Neither the setting of Normal nor the zero that answers it may come back as a choice of the
  // user.
  expect(read.map(({ attrs }) => attrs?.keepLines ?? null)).toEqual([null, true, null, true])
})

// The row was 60 px high on the screen, which is 900 twips. The second table asks for at least 19
// px, less than its upright text needs, and must get the 900 as well.
test('a row is as high as it stands for its upright words', () => {
  const table = (attrs: object) =>
    node(
      'table',
      {},
      { ...node('tableRow', {}, cell('a', { textDir: 'up', ...attrs })), seen: { height: 60 } },
    )
  const xml = bodyOf(table({}), table({ cellHeight: 19, heightRule: 'atLeast' }))
  expect(xml.match(/<w:trHeight[^>]*>/g)).toEqual(
    Array(2).fill('<w:trHeight w:val="900" w:hRule="atLeast"/>'),
  )
})

test('a table that fits its contents has its widths in the file, and fits them again when it comes back', async () => {
  const row = node('tableRow', {}, node('tableCell', {}, p('a')), node('tableCell', {}, p('b')))
  const table = { ...node('table', { fit: 'contents' }, row), seen: { fitted: [60, 120] } }
  // `withFittedTables` puts the measured widths into the table before it is written: 60 and 120 px
  // become 900 and 1800 twips in the grid.
  const doc = withFittedTables({ type: 'doc', content: [table] } as DocumentJson)
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  // The string covers the end of the table's properties and the start of its grid, so it also
  // fixes their order. `w:noVBand` is 1 because bands of columns are off unless asked for, while
  // bands of rows are on.
  expect(openArchive(file).text('word/document.xml')).toContain(
    '<w:tblLayout w:type="autofit"/><w:tblLook w:firstRow="0" w:lastRow="0" w:firstColumn="0" w:lastColumn="0" w:noHBand="0" w:noVBand="1"/></w:tblPr><w:tblGrid><w:gridCol w:w="900"/><w:gridCol w:w="1800"/>',
  )
  const [read] = (await readDocx(file)).content.content
  expect(read.attrs!.fit).toBe('contents')
  // The measured widths must not become fixed ones, or the table would stop following its
  // contents.
  expect(read.content![0].content!.map(({ attrs }) => attrs?.colwidth ?? null)).toEqual([null, null])
})

// In a line from the right, Word draws digits in the font for complex scripts, which the defaults
// set to another face than the Latin one. Cells with numbers alone therefore name `Calibri` there;
// the one with Arabic letters leaves the default.
test('numbers alone in a line of an Arabic table keep their font, and have none of their own when they come back', async () => {
  const cells = ['نص 5', '0.204', '388 ± 4'].map(words => node('tableCell', {}, p(words)))
  const doc = { type: 'doc', content: [node('table', { dir: 'rtl' }, node('tableRow', {}, ...cells))] }
  const file = docxBytes({ doc: doc as DocumentJson, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const runs = openArchive(file).text('word/document.xml')!.split('<w:r>').slice(1)
  expect(runs.map(run => /w:cs="(\w+)"/.exec(run)?.[1])).toEqual([undefined, 'Calibri', 'Calibri'])
  // The added font would otherwise appear as formatting that nobody chose.
  expect(JSON.stringify((await readDocx(file)).content)).not.toContain('"marks"')
})

test('the title of contents stays with their lines, with space above it only within a page', () => {
  const contents = node('tableOfContents', { title: 'Contents' })
  const toc = [{ level: 1, text: 'One', page: 2 }]
  const xml = archiveOf([contents, node('pageBreak', {}), p('Two'), contents], {}, { toc }).text(
    'word/document.xml',
  )!
  // The first title begins the document and has no space above it. The second follows a paragraph
  // on its page and has 240 twips, which are 12 pt. Both carry `keepNext`, so that a title is not
  // left alone at the foot of a page.
  const titles = [...xml.matchAll(/TOCHeading"\/>(<w:keepNext\/>)?.*?w:before="(\d+)"/g)]
  expect(titles.map(([, keep, before]) => [Boolean(keep), before])).toEqual([
    [true, '0'],
    [true, '240'],
  ])
})

test('a file says how long its text is', () => {
  const figures = { pages: 2, words: 3, letters: 9, lettersAndBlanks: 11, paragraphs: 1 }
  const about = archiveOf([p('one two six')], {}, { figures }).text('docProps/app.xml')
  expect(about).toContain('<Pages>2</Pages><Words>3</Words><Characters>9</Characters>')
})

// In a paragraph that runs from the right, Word's `left` means the side where lines start. Left
// and right are therefore exchanged for Arabic text and stay for Latin, while `justify` is called
// `both` either way.
test.each([
  ['left', 'عربي', 'right'],
  ['right', 'عربي', 'left'],
  ['left', 'latin', 'left'],
  ['justify', 'عربي', 'both'],
])('a paragraph aligned %s that says %s', (textAlign, words, jc) => {
  expect(bodyOf(styled({ textAlign }, words))).toContain(`<w:jc w:val="${jc}"/>`)
})

test('a narrow table from right to left stands where its rows start, and comes back as it was', async () => {
  // The columns take 200 px, or 3000 twips, and leave more of the line open than the least gap.
  // Each of the two rows then ends with one open column, which is what the two matches of
  // `gridAfter` count.
  const row = node('tableRow', {}, cell('أول', { colwidth: [120] }), cell('ثان', { colwidth: [80] }))
  const archive = archiveOf([node('table', { dir: 'rtl' }, row, row)])
  const body = archive.text('word/document.xml')!
  expect(body.match(/<w:gridAfter w:val="1"\/>/g)).toHaveLength(2)
  const doc = { type: 'doc', content: [node('table', { dir: 'rtl' }, row, row)] } as DocumentJson
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  const [table] = content.content
  // The exact comparison shows that the open column has left no indent, alignment or fit behind.
  // The widths below show that it has not become a third column either.
  expect(table.attrs).toEqual({ dir: 'rtl' })
  expect(table.content?.map(({ content }) => content?.map(({ attrs }) => attrs?.colwidth))).toEqual([
    [[120], [80]],
    [[120], [80]],
  ])
})

test('items of a list stand close together, and keep the space above that they have of their own', () => {
  // Only the middle item has a space of its own: 12 px, which are 180 twips.
  const items = [p('a'), styled({ spaceBefore: 12 }, 'b'), p('c')].map(item => node('listItem', {}, item))
  const [first, second, last] = bodyOf(node('bulletList', {}, ...items), p('text')).split('</w:pPr>')
  expect(first).toContain('<w:contextualSpacing/>')
  expect(second).toContain('<w:spacing w:before="180" w:after="0"/>')
  expect(second).not.toContain('contextualSpacing')
  // So that an item added behind it elsewhere is as close. The text has another style, another list has not.
  expect(last).toMatch(/ListParagraph.*<w:contextualSpacing\/>/)
  // Two lists in a row have the same paragraph style. Contextual spacing on the last item of the
  // first would swallow the distance between them, so it must be missing there.
  const lists = [items, items].map(content => node('bulletList', {}, ...content))
  expect(bodyOf(...lists).split('</w:pPr>')[2]).not.toContain('contextualSpacing')
})

test('a picture of 900 × 500 px without a size of its own ends at the margin', () => {
  // Only the head of a GIF: behind the signature stand width and height with the low byte first,
  // 0x0384 = 900 and 0x01F4 = 500. The writer has to find the size there, as the node gives none.
  const head = Buffer.from('GIF89a\x84\x03\xf4\x01', 'latin1').toString('base64')
  const picture = node('image', { src: `data:image/gif;base64,${head}` })
  // The text is 602 px wide, so the height becomes 500 × 602 / 900 = 334.4, rounded to 334. Word
  // measures in EMU, 9525 to a px.
  expect(bodyOf(p(picture))).toContain(`<wp:extent cx="${602 * 9525}" cy="${334 * 9525}"/>`)
  const wide = archiveOf([p(picture)], { orientation: 'landscape' }).text('word/document.xml')
  expect(wide).toContain(`<wp:extent cx="${900 * 9525}" cy="${500 * 9525}"/>`)
  // One that its column makes smaller has whole pixels, as it is read again.
  const sized = node('image', { ...picture.attrs, width: 801, height: 400 })
  // 400 × 602 / 801 = 300.6 gives 301. The rounding takes place in px, before the step to EMU.
  expect(bodyOf(p(sized))).toContain(`<wp:extent cx="${602 * 9525}" cy="${301 * 9525}"/>`)
})

test('a picture in a text box comes back once', async () => {
  const picture = node('image', { src: PICTURE, width: 60, height: 90 })
  const box = node('textBox', { float: 'right', width: 120 }, p(picture), p('caption'))
  const doc = { type: 'doc' as const, content: [p('a'), box, p('b')] }
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(content.content.map(({ type }) => type)).toEqual(['paragraph', 'textBox', 'paragraph'])
  // Counting in the JSON finds the picture wherever it stands, so a second copy beside the box
  // would show.
  expect(JSON.stringify(content).match(/"image"/g)).toHaveLength(1)
})

test('words that one of two people with one name has inserted and the other deleted keep both changes', async () => {
  const by = { author: 'A', date: '2025-01-01T00:00:00Z' }
  const doc = { type: 'doc' as const, content: [p(text('x', mark('insertion', by), mark('deletion', by)))] }
  const bytes = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  // LibreOffice takes them for text that stands where the names are the same.
  expect(openArchive(bytes).text('word/document.xml')).toMatch(
    /<w:ins [^>]*w:author="A "[^>]*><w:del [^>]*w:author="A"/,
  )
  const { content } = await readDocx(bytes)
  const [{ marks }] = content.content[0].content!
  expect(marks?.map(({ type, attrs }) => [type, attrs?.author])).toEqual([
    ['insertion', 'A'],
    ['deletion', 'A'],
  ])
})

test('revisions: both of one text, one element for neighbours, marks and rows', () => {
  const by = (author: string) => ({ author, date: '2025-01-01T00:00:00Z' })
  const [ins, del] = [mark('insertion', by('A')), mark('deletion', by('B'))]
  const xml = bodyOf(p(text('x', ins), text('y', ins, mark('bold')), text('z', ins, del)))
  // Three texts make two elements: `x` and `y` share one although only `y` is bold, and `z` has
  // its own because a deletion by someone else stands inside it.
  expect(xml.match(/<w:ins /g)).toHaveLength(2)
  expect(xml).toMatch(/<w:ins [^>]*w:author="A"[^>]*><w:del [^>]*w:author="B"[^>]*><w:r><w:delText[^>]*>z</)
  // Without an author a fixed name is written, and without a date the attribute is left out.
  const trackBlock = JSON.stringify({ kind: 'del', author: '', date: '' })
  const blocks = bodyOf(
    styled({ trackBlock }, 'a'),
    node('table', {}, node('tableRow', { trackBlock }, cell('b'))),
  )
  // The ids go up by one from block to block, here 9000 for the paragraph and 9001 for the row.
  // Word expects a paragraph's change in the run properties of its mark, and a row's in the row
  // properties.
  expect(blocks).toContain('<w:pPr><w:rPr><w:del w:id="9000" w:author="Quorvel"/></w:rPr></w:pPr>')
  expect(blocks).toContain('<w:trPr><w:del w:id="9001" w:author="Quorvel"/></w:trPr>')
})

// The comparison is exact: the stored text of the change must come back letter for letter, with
// its date, and the break may have no other attribute.
test.each(['ins', 'del'])('a page break keeps its revision (%s) when it is read again', async kind => {
  const trackBlock = JSON.stringify({ kind, author: 'A', date: '2025-01-01T00:00:00Z' })
  const doc = { type: 'doc', content: [p('a'), node('pageBreak', { trackBlock }), p('b')] } as DocumentJson
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(content.content.slice(1, -1)).toEqual([{ type: 'pageBreak', attrs: { trackBlock } }])
})

test('a column break stands in the line that it brings to the next column, and is read as it was', async () => {
  const heading = node('heading', { level: 2 }, text('b'))
  // The second break stands before an empty paragraph. The reader must not drop that one as a mere
  // carrier of the break.
  const content = [p('a'), node('columnBreak', {}), heading, node('columnBreak', {}), p(), p('c')]
  const doc = { type: 'doc', content } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  // The break is a run within the heading and not a paragraph before it, which would leave an
  // empty line at the top of the new column.
  expect(openArchive(file).text('word/document.xml')).toMatch(
    /"Heading2"((?!<w:p>).)*<w:br w:type="column"\/>/,
  )
  const again = (await readDocx(file)).content.content
  expect(again.map(({ type }) => type)).toEqual(content.map(({ type }) => type))
})

test('a comment over several paragraphs has one range, its replies are tied to it, and no note has its number', () => {
  // The comment begins in the middle of a link and ends in the middle of the next paragraph, so
  // its range crosses the borders of both.
  const comment = mark('comment', { id: 'c1' })
  const link = mark('link', { href: 'https://a.b' })
  const content = [p(text('a', link), text('b', link, comment)), p(text('c', comment), 'd')]
  const archive = archiveOf(content, {}, { comments: EVERYTHING.comments })
  const xml = archive.text('word/document.xml')!
  for (const name of ['RangeStart', 'RangeEnd', 'Reference']) {
    // One start, one end and one reference, though the comment is a mark on two separate texts.
    expect(xml.match(new RegExp(`<w:comment${name} w:id="100000"`, 'g')), name).toHaveLength(1)
  }
  // The link is written as two elements, since the comment begins between its two texts.
  expect(xml.match(/<w:hyperlink /g)).toHaveLength(2)
  // 186A0 is 100000 in hexadecimal, the number of the comment, and its reply has the next one.
  // `paraIdParent` is what ties the two together, and `done` says that the thread is settled.
  expect(archive.text('word/commentsExtended.xml')).toMatch(
    /paraId="100186A1" w15:paraIdParent="100186A0" w15:done="1"/,
  )
})

test('an empty item has its mark on the side of its list', () => {
  const sides = ['rtl', 'ltr'].map(dir => {
    // The paragraph has no letters to tell its direction, so `auto` has to fall back to that of
    // the list.
    const item = node('listItem', {}, node('paragraph', { dir: 'auto' }))
    return bodyOf(node('orderedList', { dir }, item)).includes('<w:bidi/>')
  })
  expect(sides).toEqual([true, false])
})

test('empty lines say in the file how they run, and come back free to follow their letters', async () => {
  const cells = node('tableRow', {}, node('tableCell', {}, p()))
  // Three lines are empty: one behind Arabic text, one in a table from the right, and one that was
  // set to run from the right by hand.
  const content = [p('عربي'), p(), node('table', { dir: 'rtl' }, cells), p('English'), styled({ dir: 'rtl' })]
  const archive = docxBytes({ doc: { type: 'doc', content }, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(
    openArchive(archive)
      .text('word/document.xml')!
      .match(/<w:bidi\/>/g),
  ).toHaveLength(4)
  const [, line, table, , turned] = (await readDocx(archive)).content.content
  const inCell = table.content![0].content![0].content![0]
  // Only the direction set by hand comes back. The other two were worked out for the file and must
  // be free again, or letters typed there later could not turn them.
  expect([line, inCell, turned].map(({ attrs }) => attrs?.dir ?? null)).toEqual([null, null, 'rtl'])
})

// An item is laid out from the side of its list, and invisible marks keep the order of its own
// words. Texts are given in pieces so that these marks can be seen: a left-to-right mark keeps the
// full stop behind `English.`, and a mark in front decides for a line that begins with a digit or
// a bracket.
test.each([
  ['عربي', 'English.', '<w:bidi/>', 'English.', '\u200e'],
  ['English', '(عربي) 1', '', '\u200f', '(عربي) 1'],
  ['عربي', '3 apples', '<w:bidi/>', '\u200e', '3 apples'],
  ['English', 'بند (Clause) آخر.', '', '\u202b', 'بند (Clause) آخر.', '\u200f\u202c'],
])('in a list that begins with %s, the item %s stands beside its mark', (first, words, side, ...texts) => {
  const items = [p(first), p(words)].map(item => node('listItem', {}, item))
  const [, item] = bodyOf(node('bulletList', {}, ...items)).match(/<w:p>.*?<\/w:p>/g)!
  expect(item.match(/<w:bidi\/>/g)?.join() ?? '').toBe(side)
  // With the tags removed only characters are left, so a mark in the wrong place or one too many
  // fails.
  expect(item.replace(/<[^>]*>/g, '')).toBe(texts.join(''))
})

/** What stands before each item, as the file says it. */
function marksIn(archive: Archive): string[] {
  const numbering = archive.text('word/numbering.xml')!
  // Cuts out the first element with this tag and id. An empty string stands for one that is not
  // there, so that the calls can be nested.
  const within = (xml: string, tag: string, id: string) =>
    new RegExp(`<w:${tag} w:\\w+="${id}"[^>]*>[\\s\\S]*?</w:${tag}>`).exec(xml)?.[0] ?? ''
  const places = archive.text('word/document.xml')!.matchAll(/<w:ilvl w:val="(\d)"\/><w:numId w:val="(\d+)"/g)
  return Array.from(places, ([, level, id]) => {
    const number = within(numbering, 'num', id)
    const [, definition] = /abstractNumId w:val="(\d+)"/.exec(number)!
    // A level that the `num` defines for itself goes before that of the abstract definition it
    // refers to, as it does in Word.
    const own = within(number, 'lvl', level)
    const [, format, mark] = /numFmt w:val="(\w+)"\/><w:lvlText w:val="([^"]*)"/.exec(
      own || within(within(numbering, 'abstractNum', definition), 'lvl', level),
    )!
    // For bullets the character matters, for numbers the format, since their text is only a
    // pattern such as `%1.`.
    return format === 'bullet' ? mark : format
  })
}

const inLists = (kinds: string, listStyle?: string): NodeJson[] => {
  let inside: NodeJson[] = []
  // Built from the innermost list outwards, as each item has to hold the finished list below it.
  // `listStyle` goes to the outermost alone.
  for (let depth = kinds.length - 1; depth >= 0; depth--) {
    const item = node('listItem', {}, p('a'), ...inside)
    inside = [node(kinds[depth] === 'o' ? 'orderedList' : 'bulletList', depth ? {} : { listStyle }, item)]
  }
  return inside
}

// Numbers and bullets count their depth separately. In `oboob` the third list is only the second
// numbered one and gets letters, and the last is the second with bullets and gets the hollow one.
// A chosen style changes the outermost list and leaves the rest, apart from `arabic`, which the
// numbered lists inside follow too.
test.each([
  ['bboo', undefined, '• ◦ decimal lowerLetter'],
  ['oboob', undefined, 'decimal • lowerLetter lowerRoman ◦'],
  ['ooooooooo', undefined, `decimal lowerLetter${' lowerRoman'.repeat(7)}`],
  ['bbbbb', 'arrow', '➤ ◦ ▪ ▪ ▪'],
  ['oooo', 'alpha', `lowerLetter${' lowerRoman'.repeat(3)}`],
  ['obo', 'arabic', 'hindiNumbers • hindiNumbers'],
])(
  'lists in lists (%s, %s) have the marks that the page shows, also when they come back',
  async (kinds, style, marks) => {
    const file = archiveOf(inLists(kinds, style))
    expect(marksIn(file).join(' ')).toBe(marks)
    const { content } = await readDocx(
      docxBytes({ ...EVERYTHING, doc: { type: 'doc', content: inLists(kinds, style) } }),
    )
    // What was read is written a second time and its marks are compared, so the test does not
    // depend on how the reader stores them.
    expect(marksIn(archiveOf(content.content)).join(' ')).toBe(marks)
  },
)

test('numbered lists: own starts, nested levels that share their numbers, marks of nested styles', () => {
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  const inner = node('orderedList', {}, item(p('b')))
  // The list that starts at 5 carries on where the one starting at 4 ended, with a plain paragraph
  // between them.
  const archive = archiveOf([
    node('orderedList', { start: 4, listStyle: 'multilevel' }, item(p('a'), inner)),
    p('between'),
    node('orderedList', { start: 5, listStyle: 'multilevel' }, item(p('goes on'))),
    node('bulletList', {}, item(p('c'), node('bulletList', { listStyle: 'check' }, item(p('d'))))),
  ])
  const places = archive.text('word/document.xml')!.matchAll(/<w:ilvl w:val="(\d)"\/><w:numId w:val="(\d+)"/g)
  // Five numbered paragraphs as pairs of level and list id; `between` has none and does not count.
  const [a, b, later, c, d] = [...places].map(([, level, id]) => [level, id])
  expect([a[0], b[0], c[0], d[0]]).toEqual(['0', '1', '0', '1'])
  // The nested list shares the id of the one around it, which lets a multilevel number show both
  // counts.
  expect(b[1]).toBe(a[1])
  // Same level and same id: the later list is written as a continuation, without a start of its
  // own.
  expect(later).toEqual(a)
  const numbering = archive.text('word/numbering.xml')!
  expect(numbering).toContain(
    `<w:num w:numId="${a[1]}"><w:abstractNumId w:val="12"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="4"/>`,
  )
  // A style on an inner list is written into its own `num`, since the shared definition has the
  // usual bullet there.
  expect(numbering).toMatch(new RegExp(`<w:num w:numId="${d[1]}">.*?<w:lvlText w:val="✓"/>`))
})

test('lists in one that stands by itself on a deeper level have the numbers that the page shows', () => {
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  const inner = node('orderedList', {}, item(p('b')))
  // The indent moves the list one level down in the file, so the one inside it lands on level 2.
  // The page still shows it as the second of the numbered lists.
  const archive = archiveOf([node('orderedList', { indent: 32, listStyle: 'roman' }, item(p('a'), inner))])
  const [, , id] = /w:ilvl w:val="(2)"\/><w:numId w:val="(\d+)"/.exec(archive.text('word/document.xml')!)!
  const [list] = new RegExp(`<w:num w:numId="${id}">.*?</w:num>`).exec(archive.text('word/numbering.xml')!)!
  // Letters are right for a second numbered list. Going by the file's level alone would give the
  // roman numbers of a third.
  expect(list).toMatch(/<w:lvl w:ilvl="2"><w:start w:val="1"\/><w:numFmt w:val="lowerLetter"/)
})

test('a list in the table of an item leaves the count of the one around it alone', () => {
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  const table = node(
    'table',
    {},
    node('tableRow', {}, node('tableCell', {}, node('orderedList', {}, item(p('x'))))),
  )
  const archive = archiveOf([node('orderedList', {}, item(p('a'), table), item(p('b')))])
  const ids = [...archive.text('word/document.xml')!.matchAll(/<w:numId w:val="(\d+)"/g)].map(([, id]) => id)
  // Looks up the abstract definition behind a list id. Lists with the same definition can run on
  // from each other in Word, so different ids alone would not be enough.
  const definition = (id: string) =>
    archive.text('word/numbering.xml')!.match(`<w:num w:numId="${id}"><w:abstractNumId w:val="(\\d+)"`)![1]
  const [a, x, b] = ids.map(definition)
  // The third number uses the id of the first, so `b` goes on counting after the table, and the
  // list in the cell has another definition.
  expect(ids[2]).toBe(ids[0])
  expect([b, x === a]).toEqual([a, false])
})

test('boxes and tables stay in the items of their list', async () => {
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  const box = (float: string) => node('textBox', { float }, p('fee'))
  const table = node('table', {}, node('tableRow', {}, cell('a')))
  // Boxes and tables stand in an inner and an outer list, between paragraphs as well as at the end
  // of an item.
  const inner = node('orderedList', {}, item(p('b'), box('left')), item(p('c'), table, p('more')))
  const list = node('orderedList', {}, item(p('a'), box('none'), inner), item(p('d'), table), item(p('e')))
  const shape = ({ type, content = [] }: NodeJson): string =>
    type === 'text' ? '' : `${type}(${content.map(shape).join()})`
  const doc = { type: 'doc', content: [list, p('after')] } as DocumentJson
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(shape(content)).toBe(shape(doc))
  // The way down: second item, its table, the row, the first cell.
  const [{ attrs }] = content.content[0].content![1].content![1].content![0].content!
  expect(attrs?.colwidth).toBeUndefined() // as wide as its item, also between other margins
})

test('numbers and bullets keep the look that they have apart from their text', async () => {
  // The look of the mark is a short text. The last item has none, so that a look cannot spread
  // from one item to the next.
  const looks = ['bold 20pt #c00000', 'italic', null]
  const items = looks.map(numberLook => node('listItem', numberLook ? { numberLook } : {}, p('a')))
  const file = docxBytes({ ...EVERYTHING, doc: { type: 'doc', content: [node('bulletList', {}, ...items)] } })
  const [list] = (await readDocx(file)).content.content
  // Colours may come back in capitals, so the case is evened out before comparing.
  const read = list.content!.map(({ attrs }) => attrs?.numberLook?.toLowerCase() ?? null)
  expect(read).toEqual(looks)
})

test('tables: merged cells once each, a paragraph only where none follows', () => {
  const rows = [
    node('tableRow', {}, cell('a', { colspan: 2, rowspan: 2 }), cell('b')),
    node('tableRow', {}, cell('c')),
  ]
  const xml = bodyOf(
    node('table', {}, ...rows),
    p('after'),
    node('table', {}, ...rows),
    node('table', {}, ...rows),
  )
  const first = xml.slice(0, xml.indexOf('</w:tbl>'))
  // Two cells in the first row and two in the second: `c` and one continuation of `a`, which spans
  // both columns instead of having one cell for each.
  expect(first.match(/<w:tc>/g)).toHaveLength(4)
  expect(first).toMatch(/<w:gridSpan w:val="2"\/><w:vMerge\/>/)
  // Word joins tables that touch and wants a paragraph at the end of the body. So the second and
  // third table get an empty one behind them, while the first is followed by text and gets none.
  expect(xml.match(/<\/w:tbl><w:p><w:pPr><w:spacing w:after="0"\/><\/w:pPr><\/w:p>/g)).toHaveLength(2)
})

test('header cells are bold in a file too, where no table style says otherwise', () => {
  const table = (attrs: Record<string, unknown>) =>
    node(
      'table',
      attrs,
      node('tableRow', {}, node('tableHeader', {}, p('City'))),
      node('tableRow', {}, cell('a')),
    )
  // Without a table style the header cell is bold by itself. With one the style decides, and here
  // its header row is switched off, so nothing is bold.
  expect(bodyOf(table({})).match(/<w:b\/>/g)).toHaveLength(1)
  expect(bodyOf(table({ tableStyle: 'blue', headerRow: false }))).not.toContain('<w:b/>')
  expect(JSON.stringify(withCellLooks(table({}))).match(/"bold"/g)).toHaveLength(1)
})

test('columns end above the page break behind them, so that they are equally long elsewhere too', () => {
  const columns = JSON.stringify({ ...DEFAULT_LAYOUT.columns, count: 2 })
  const xml = bodyOf(
    p('a'),
    node('pageBreak', {}),
    node('sectionBreak', { kind: 'continuous', columns }),
    p('b'),
  )
  // The properties of the two-column section come before the page break. Word evens out columns
  // only at a continuous end of their section, and a break inside it would fill the first one down
  // the page.
  expect(xml).toMatch(/<w:cols w:num="2".*<w:br w:type="page"/)
})

test('sections: kinds, columns, numbering and bands of the first alone', () => {
  // The columns are stored on the break and belong to the section that it ends. 40 px between them
  // are 600 twips.
  const columns = JSON.stringify({ count: 2, equal: true, spacing: 40, line: true })
  const layout = { header: 'x', pageNumbers: true, pageNumberStart: 5, firstPageDifferent: true }
  const archive = archiveOf(
    [p('عربي'), node('sectionBreak', { kind: 'continuous', columns }), p('b')],
    layout,
  )
  const [first, second] = archive.text('word/document.xml')!.match(/<w:sectPr>.*?<\/w:sectPr>/g)!
  expect(first).toContain('<w:cols w:num="2" w:sep="1" w:space="600" w:equalWidth="1">')
  expect(first).toContain('<w:pgNumType w:fmt="decimal" w:start="5"/>')
  // Header and footer once for the first page and once for the others make four references.
  expect(first.match(/<w:(header|footer)Reference/g)).toHaveLength(4)
  expect(first).toContain('<w:titlePg/><w:bidi/>')
  expect(first).not.toContain('<w:type ')
  expect(second).toContain('<w:type w:val="continuous"/>')
  // Word lets a section without references use those of the one before, and its page numbers run
  // on if it names no start. Repeating `titlePg` would give the second section a first page of its
  // own.
  expect(second).not.toMatch(/Reference|titlePg|w:start=|<w:cols/)
})

test('a section that ends with a table has no empty line behind it', async () => {
  // Word keeps the properties of a section in its last paragraph, and a table has none to offer.
  // The file needs a paragraph for them, which must not be read as an empty line.
  const content = [node('table', {}, node('tableRow', {}, cell('a'))), node('sectionBreak', {}), p('b')]
  const doc = { type: 'doc', content } as DocumentJson
  const read = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(read.content.content.map(({ type }) => type)).toEqual(['table', 'sectionBreak', 'paragraph'])
})

test('the right of a header is where the text ends beside a binding margin', () => {
  const header = (layout: Partial<DocLayout>) =>
    archiveOf([p('a')], { headerRight: 'x', gutter: 60, ...layout }).text('word/header1.xml')
  // A gutter of 60 px at the side takes 900 twips from the line, 9030 − 900 = 8130. At the top it
  // leaves the width alone.
  expect(header({})).toContain('<w:tab w:val="right" w:pos="8130"/>')
  expect(header({ gutterPos: 'top' })).toContain('<w:tab w:val="right" w:pos="9030"/>')
})

test('an Arabic page number stands behind Latin words, in a line that runs as these do', () => {
  const numbers = { pageNumbers: true, pageNumberFormat: 'pageOfPages', pageNumberWords: 'ar' } as const
  const footer = archiveOf([p('a')], { footer: 'Secret', ...numbers }).text('word/footer1.xml')!
  expect(footer).not.toContain('<w:bidi/>')
  // The marks around the Arabic words keep their order within a line that runs from the left.
  expect(footer.replace(/<[^>]*>/g, '')).toMatch(/Secret — \u200fصفحة .* من .*\u200f$/)
})

test('an English page number keeps its order in a footer from the right', () => {
  const numbers = {
    pageNumbers: true,
    pageNumberAlign: 'right',
    pageNumberFormat: 'pageOfPages',
    pageNumberWords: 'en',
  } as const
  const footer = (footerLeft: string, footerRight = '') =>
    archiveOf([p('a')], { footerLeft, footerRight, ...numbers }).text('word/footer1.xml')
  // Arabic data: the words of the footer
  expect(footer('', 'سري')).toMatch(/NUMPAGES[^\u200f]*\u200e/)
  expect(footer('سري')).toMatch(/NUMPAGES(?:(?!<w:tab\/>).)*\u200e/) // or its end would stand in front of it
  // The closing mark is only written where Arabic text makes the line run from the right.
  expect(footer('Draft')).not.toContain('\u200e')
})

test('fields: nested codes, Arabic dates, deleted codes', () => {
  // biome-ignore lint/suspicious/noThenProperty: the attribute's name in stored documents
  const merge = node('mergeIf', { field: 'City', op: 'equals', value: 'x', then: 'y', otherwise: '' })
  const xml = bodyOf(p(merge))
  // The merge field stands as a field of its own inside the code of the IF, with its shown text,
  // and not as a name in quotes. Quotation marks are escaped for XML.
  expect(xml).toMatch(
    /> IF <\/w:instrText>.*> MERGEFIELD &quot;City&quot; <\/w:instrText>.*>«City»<.*> = &quot;x&quot; .* <\/w:instrText>/,
  )
  const date = (format: string) => bodyOf(p(node('docField', { kind: 'date', format, cached: 'x' })))
  // An Arabic date names its language on the runs of a field spelled out in parts; the English one
  // fits into a single simple field.
  expect(date('ar-long').match(/w:val="ar-EG"/g)).toHaveLength(6)
  expect(date('en-long')).toContain('<w:fldSimple w:instr="DATE \\@ &quot;d MMMM yyyy&quot;">')
  const ofEveryKind = {
    kind: 'authorities',
    category: 0,
    passim: true,
    leader: 'dot',
    headings: true,
  } as const
  // The instruction is written and then parsed by the reader's own function, so the two must agree
  // on the meaning of its switches.
  expect(tableSpecFor(tableInstruction({ id: '', ...ofEveryKind }))).toMatchObject(ofEveryKind)
  const deleted = {
    ...node('mergeField', { name: 'a' }),
    marks: [mark('deletion', { author: '', date: '' })],
  }
  // In a deletion Word expects other elements for a field's code and its text than in running
  // text.
  expect(bodyOf(p(deleted))).toMatch(/<w:del [^>]*>.*<w:delInstrText.*<w:delText/)
})

test('references to a caption, its number and its words have a bookmark each, and come back as they were', async () => {
  const number = node('seqField', { label: 'Figure', cached: '1' })
  const caption = styled(
    { caption: 'Figure' },
    node('bookmark', { name: '_Ref1' }),
    'Figure ',
    number,
    ': a view',
  )
  // Three references to one bookmark that differ in how much of the caption they show. A Word
  // reference shows what its bookmark encloses, so each needs one of its own.
  const references = [
    ['text', 'Figure 1: a view'],
    ['labelNumber', 'Figure 1'],
    ['captionText', 'a view'],
  ].map(([show, cached]) => node('crossRef', { target: '_Ref1', show, cached }))
  const written = { type: 'doc', content: [caption, p(...references)] } as DocumentJson
  const data = docxBytes({ doc: written, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const xml = openArchive(data).text('word/document.xml')!
  // The bookmark of the whole caption, with the ending `w`, opens first and encloses that of label
  // and number.
  expect(xml).toMatch(/<w:bookmarkStart [^>]*"_Ref1w"\/><w:bookmarkStart [^>]*"_Ref1"\/>/)
  expect(xml.match(/REF \w+/g)).toEqual(['REF _Ref1w', 'REF _Ref1', 'REF _Ref1t'])
  // The one for the words, with the ending `t`, begins behind the colon and its blank, so the
  // reference shows `a view` alone.
  expect(xml).toMatch(/>: <\/w:t><\/w:r><w:bookmarkStart [^>]*"_Ref1t"\/><w:r><w:t [^>]*>a view</)
  const { content: doc } = await readDocx(data)
  expect(JSON.stringify(doc).match(/"show":"\w+"/g)).toEqual([
    '"show":"text"',
    '"show":"labelNumber"',
    '"show":"captionText"',
  ])
  // Writing the read document again must reuse the three bookmarks. Otherwise each round of saving
  // would add more.
  const again = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(
    openArchive(again)
      .text('word/document.xml')!
      .match(/<w:bookmarkStart/g),
  ).toHaveLength(3)
})

test('a text that was moved while changes are tracked has its bookmarks at its new place alone', () => {
  const bookmark = node('bookmark', { name: '_Ref1' })
  const struck = { ...bookmark, marks: [mark('deletion', { author: 'A' })] }
  const doc = (...content: NodeJson[]): DocumentJson => ({ type: 'doc', content })
  // The struck bookmark has a twin with the same name, so it is removed and references lead to the
  // new place. The struck text itself stays. In the second case it is the only one and has to
  // remain.
  expect(withoutStruckTwins(doc(p(struck, 'a'), p(bookmark, 'a')))).toEqual(doc(p('a'), p(bookmark, 'a')))
  expect(withoutStruckTwins(doc(p(struck, 'a')))).toEqual(doc(p(struck, 'a')))
})

test('references to the number of an item stay such', async () => {
  const item = (...content: NodeJson[]) => node('listItem', {}, ...content)
  const inner = node('orderedList', {}, item(p('a')), item(p(node('bookmark', { name: 'mine' }), 'b')))
  const list = node('orderedList', {}, item(p('one'), inner))
  // `1.b` is the number of the item with those of the lists around it. Reading has to keep that
  // kind of reference and not turn it into one to the item's text.
  const reference = node('crossRef', { target: 'mine', show: 'fullNumber', cached: '1.b' })
  const doc = { type: 'doc', content: [list, p(reference)] } as DocumentJson
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(content.content[1].content).toMatchObject([{ type: 'crossRef', attrs: { show: 'fullNumber' } }])
})

test("references to a user's bookmark stay such; the text there is the whole paragraph, wherever the bookmark stands", async () => {
  const [reference, page] = [
    ['text', 'One two'],
    ['page', '1'],
  ].map(([show, cached]) => node('crossRef', { target: 'mine', show, cached }))
  const written = [p('One ', node('bookmark', { name: 'mine' }), 'two'), p(reference, page)]
  const doc = { type: 'doc', content: written } as DocumentJson
  const data = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const xml = openArchive(data).text('word/document.xml')!
  // The text reference gets a bookmark around the whole paragraph, named after the user's. The
  // user's own stays at its point in the middle, where it would enclose nothing to show.
  expect(xml).toMatch(/"_Refminew"\/>.*One .*"mine"\/>.*two.*<w:bookmarkEnd .*REF _Refminew /)
  const { content: read } = await readDocx(data)
  expect(read.content[1].content!.map(({ attrs }) => attrs)).toMatchObject([
    { target: '_Refminew', show: 'text' },
    { target: 'mine', show: 'page' },
  ])
})

test('settings hold what protects and what merges', () => {
  const protection = { mode: 'tracked', formatting: false, hash: 'h', salt: 's' } as const
  const settings = archiveOf([p('a')], { protection, mergeType: 'labels', gutter: 10, gutterPos: 'top' })
  // One string for all of these, because the order of the settings is fixed by the schema as well
  // as their content.
  expect(settings.text('word/settings.xml')).toContain(
    '<w:gutterAtTop/><w:mailMerge><w:mainDocumentType w:val="mailingLabels"/><w:dataType w:val="textFile"/></w:mailMerge>' +
      '<w:trackRevisions/><w:documentProtection w:edit="trackedChanges" w:enforcement="1" w:algorithmName="SHA-512"' +
      ' w:hashValue="h" w:saltValue="s" w:spinCount="100000"/>',
  )
})

test('a large first letter is that of the page, with the quotation marks before it', async () => {
  const words = ['«لا أحد»', 'حُرِّر', '« Non »', '“Yes']
  const content = words.map(word => node('paragraph', { dropCap: 'drop', dropLines: 3 }, text(word)))
  const doc = { type: 'doc', content } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  const frames = openArchive(file)
    .text('word/document.xml')!
    .split('<w:p>')
    .filter(line => line.includes('w:framePr'))
  const large = frames.map(line => /<w:t[^>]*>([^<]*)/.exec(line)![1])
  // The large part takes opening marks together with the first letter, and a letter together with
  // its vowel sign. In `« Non »` a blank follows the mark, so the mark stands alone.
  expect(large).toEqual(['«ل', 'حُ', '«', '“Y'])
  // The letter and the rest are two paragraphs in the file and have to be joined again without a
  // gap.
  expect((await readDocx(file)).content.content.map(textOf)).toEqual(words)
})

test('a task and a line that begins with a tab are read back as they were, though a large letter was asked for', async () => {
  const large = (words: string) => node('paragraph', { dropCap: 'drop', dropLines: 3 }, text(words))
  // The box of a task and a leading tab stand where the large letter would go. Both tests of the
  // result, type and text, would fail if a frame had split the line.
  const tasks = node('taskList', {}, node('taskItem', { checked: false }, large('مدرسة')))
  const doc = { type: 'doc', content: [tasks, large('\tone')] } as DocumentJson
  const { content } = await readDocx(docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] }))
  expect(content.content.map(({ type }) => type)).toEqual(['taskList', 'paragraph'])
  expect(content.content.map(textOf)).toEqual(['مدرسة', '\tone'])
})

test('a link over words and fields is one link, and is read back as such', async () => {
  const link = mark('link', { href: 'https://a.b' })
  const field = { ...node('docField', { kind: 'title', format: '', cached: 'Title' }), marks: [link] }
  const doc = { type: 'doc', content: [p(text('see ', link), field, text(' here', link))] } as DocumentJson
  const file = docxBytes({ doc, layout: DEFAULT_LAYOUT, title: '', toc: [] })
  expect(
    openArchive(file)
      .text('word/document.xml')!
      .match(/<w:hyperlink /g),
  ).toHaveLength(1)
  const [line] = (await readDocx(file)).content.content
  // One element in the file becomes three nodes again, and each has to carry the link, the field
  // between the words included.
  expect(line.content!.map(({ marks }) => marks?.[0]?.attrs?.href)).toEqual(new Array(3).fill('https://a.b'))
})

test('pages numbered in Arabic digits are so again when the file is opened', async () => {
  const numbers = async (pageNumberFormat: DocLayout['pageNumberFormat']) => {
    const layout = { ...DEFAULT_LAYOUT, pageNumbers: true, pageNumberFormat }
    const doc = { type: 'doc', content: [p('a')] } as DocumentJson
    return (await readDocx(docxBytes({ doc, layout, title: '', toc: [] }))).layout.pageNumberFormat
  }
  expect(await numbers('arabic')).toBe('arabic')
  expect(await numbers('roman')).toBe('roman')
  // The usual format may be left out by the reader, so a missing one counts as decimal.
  expect((await numbers('decimal')) ?? 'decimal').toBe('decimal')
})

// In a narrow margin the usual distance would take a line from the text.
test.each([
  ['usual', 96, 708],
  ['narrow', 48, 210],
])(
  'a header stays as far from the edge as was chosen, and in its %s margin',
  async (_margins, margin, usual) => {
    const written = (distance: number) => {
      const [marginTop, marginBottom, headerDistance, footerDistance] = [margin, margin, distance, distance]
      const layout = { ...DEFAULT_LAYOUT, marginTop, marginBottom, headerDistance, footerDistance }
      const doc = { type: 'doc', content: [p('a')] } as DocumentJson
      return docxBytes({ doc, layout, title: '', toc: [] })
    }
    // Zero stands for the usual distance. 14 px are 210 twips, which is just the usual value in
    // the narrow margin, and still have to come back as 14 and not as zero.
    for (const distance of [0, 14, 30, 48]) {
      const { layout } = await readDocx(written(distance))
      expect([layout.headerDistance ?? 0, layout.footerDistance ?? 0]).toEqual([distance, distance])
    }
    // Without a chosen distance the file has 708 twips in the wide margin and 210 in the narrow
    // one.
    const body = openArchive(written(0)).text('word/document.xml')
    expect(body).toContain(`w:header="${usual}" w:footer="${usual}"`)
  },
)

test('the clauses of a merged letter that begins with 1.1 count from there in the file', async () => {
  // `numbered` holds the level, the formats and the pattern of a number, and `numberFrom` the
  // count that it begins with.
  const clause = (numbered: string, numberFrom?: string) => styled({ numbered, numberFrom }, 'clause')
  const letter = (from?: string) => [clause('1|decimal,decimal|%1.%2', from), clause('0|decimal|%1.')]
  // The second letter has to begin at 1.1 again. Without its `numberFrom` it would go on from the
  // first.
  const doc: DocumentJson = { type: 'doc', content: [...letter(), ...letter('.1')] }
  const { content } = await readDocx(docxBytes({ ...EVERYTHING, doc }))
  // The numbers are counted anew from what was read. The counter keeps its state from line to
  // line, so one instance has to go through the whole document in order.
  const numbers = new LineNumbers()
  const shown = content.content.flatMap(({ attrs }) => (attrs?.numbered ? numbers.next(attrs) : []))
  expect(shown).toEqual(['1.1', '1.', '1.1', '1.'])
})

test('documents that were joined count by themselves in the sections of a file, and when it is opened again', async () => {
  const note = (kind: string) => node('noteRef', { id: kind, kind, cached: '1', content: '' })
  const letter = (...more: NodeJson[]): NodeJson[] => [
    p('Dear ', node('docField', { kind: 'pages', cached: '2' }), note('footnote'), note('endnote')),
    p('Figure ', node('seqField', { label: 'Figure', format: 'decimal', cached: '1' })),
    ...more,
  ]
  const columns = node('sectionBreak', { kind: 'continuous' })
  // Two letters joined by a page break that starts the numbers anew. The second has a continuous
  // section break inside, which must not start anything.
  const content = [...letter(), node('pageBreak', { numbersAnew: true }), ...letter(columns, p('End'))]
  const layout = {
    ...{ ...DEFAULT_LAYOUT, firstPageDifferent: true, lineNumbers: cleanLineNumbers({ mode: 'continuous' }) },
    ...({ pageNumbers: true, pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' } as const),
  }
  const doc = withBegunNumbers({ type: 'doc', content } as DocumentJson)
  const file = docxBytes({ doc, layout, title: '', toc: [], documentPages: [2, 3] })
  const archive = openArchive(file)
  const xml = archive.text('word/document.xml')!
  const sections = xml.match(/<w:sectPr>.*?<\/w:sectPr>/gs)!
  // Lists which signs of a new beginning a section has: notes counted by section, pages from 1,
  // line numbers anew, a first page of its own, and endnotes held back.
  const has = (section: string) =>
    ['eachSect', 'w:start="1"', 'newSection', 'titlePg', 'noEndnote'].filter(one => section.includes(one))
  expect(sections.map(has)).toEqual([
    ['w:start="1"', 'titlePg'],
    ['eachSect', 'w:start="1"', 'newSection', 'titlePg', 'noEndnote'],
    [],
  ])
  // Captions know nothing of sections in Word, so the first one of the second letter resets its
  // count with `\r 1`.
  expect(xml.match(/SEQ Figure[^"]*?(?= ?")/g)).toEqual([
    'SEQ Figure \\* ARABIC',
    'SEQ Figure \\* ARABIC \\r 1',
  ])
  // The count of pages must be that of the letter and not of the joined file, so it is written as
  // the pages of the section.
  expect(xml.match(/<w:fldSimple( w:fldLock="true")? w:instr="SECTIONPAGES">/g)).toHaveLength(2)
  const shown = (name: string) => archive.text(`word/${name}.xml`)!.replace(/<[^>]*>/g, '')
  // The shown counts are those of `documentPages`, 2 for the first letter and 3 for the second,
  // which is why each has a footer of its own.
  expect(['footer1', 'footer2'].map(shown)).toEqual([
    expect.stringMatching(/PAGE 1 of\s+SECTIONPAGES 2$/),
    expect.stringMatching(/PAGE 1 of\s+SECTIONPAGES 3$/),
  ])
  const back = await readDocx(file)
  const breaks = back.content.content.filter(({ type }) => /Break$/.test(type))
  // The section break that the writer needed at the page break must be read as a page break again,
  // and the plain one must stay without the flag.
  expect(breaks.map(({ type, attrs }) => [type, attrs?.numbersAnew])).toEqual([
    ['pageBreak', true],
    ['sectionBreak', undefined],
  ])
  expect(back.layout).toMatchObject({ pageNumberFormat: 'pageOfPages', pageNumberWords: 'en' })
  expect(back.content.content[0].content![1]).toMatchObject({ type: 'docField', attrs: { kind: 'pages' } })
})

// A few px beside a margin count as being at it: 99 and 496 are written as an alignment, which
// also holds where the margins differ. 120 is too far off and keeps its exact place, 120 × 9525 =
// 1143000 EMU.
test.each([
  [99, '<wp:align>left</wp:align>'],
  [496, '<wp:align>right</wp:align>'],
  [120, '<wp:posOffset>1143000</wp:posOffset>'],
])('a picture put at a margin by hand belongs to it: %d px', (posX, place) => {
  const attrs = { src: PICTURE, width: 200, height: 150, wrapType: 'square', posX, posY: 200 }
  expect(bodyOf(p(node('image', attrs)))).toContain(`${place}</wp:positionH>`)
})

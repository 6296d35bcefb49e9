/*
 * Writes small documents as Word, OpenDocument and RTF files and searches the result for what it
 * says of pages, lists, notes and headers. The first two are archives whose XML parts
 * `openArchive` gives as text; RTF is decoded and searched as it stands. Other tests write nothing
 * and ask `lostIn` what the table of a format names as lost for a document. Most expectations are
 * exact lists or counts, so a new name or order of styles fails them as well as a change of
 * meaning.
 */
import { expect, test } from 'vitest'
import { readSensitivity } from '../../lib/sensitivity'
import { openArchive } from '../../office'
import { DEFAULT_LAYOUT } from '../pageLayout/model'
import { NO_PROTECTION } from '../review/protection'
import type { NodeJson } from '../schema/json'
import { LOST_IN_WORD } from './docx/losses'
import { lostIn } from './losses'
import { odtBytes } from './odt'
import { LOST_IN_ODT } from './odt/losses'
import { LOST_IN_RTF } from './rtf/losses'
import { renderFile } from './save'
import { EVERYTHING, LAYOUT, node, p, text } from './testing/everything'
import { LOST_IN_TEXT } from './textFile'
import { LOST_IN_WEB_PAGES } from './webPage/losses'
import { writeWord } from './writers'

/**
 * The order counts: the test of losses joins the names of these keys, and its cases list their
 * kinds in the same order.
 */
const TABLES = {
  docx: LOST_IN_WORD,
  odt: LOST_IN_ODT,
  rtf: LOST_IN_RTF,
  html: LOST_IN_WEB_PAGES,
  txt: LOST_IN_TEXT,
}

test('a template says that it is one and carries its sensitivity label', async () => {
  const layout = { ...LAYOUT, sensitivity: { label: 'secret', mark: true } } as const
  const { bytes: data } = await writeWord('dotx', { ...EVERYTHING, layout })
  expect(openArchive(data).text('[Content_Types].xml')).toContain('wordprocessingml.template.main+xml')
  expect(await readSensitivity(data)).toEqual(layout.sensitivity)
})

// "٣٤" is plain text and must stay in all three files. "٥٧" and "٨٦" are page numbers, one of a
// reference and one of the contents, and turn into 57 and 86 where the file numbers its pages in
// such digits.
test('Word and RTF files name pages in the digits that they number them with, others in those of the document', async () => {
  const reference = node('crossRef', { target: '_Ref1', show: 'page', cached: '٥٧' })
  const content = [
    p(node('bookmark', { name: '_Ref1' }), text('٣٤ '), reference),
    node('tableOfContents', {}),
  ]
  const input = {
    doc: { type: 'doc' as const, content },
    layout: { ...DEFAULT_LAYOUT, pageNumberFormat: 'arabic' as const },
    title: '',
    toc: [{ level: 1, text: 'One', page: '٨٦' }],
  }
  const bytesOf = async (name: string) => (await renderFile(name, input)) as Uint8Array
  const partOf = async (name: string, part: string) => openArchive(await bytesOf(name)).text(part)!
  const rtf = new TextDecoder()
    .decode(await bytesOf('a.rtf'))
    .replace(/\\u(\d+)\?/g, (_, code) => String.fromCharCode(code))
  const files = [await partOf('a.docx', 'word/document.xml'), rtf, await partOf('a.odt', 'content.xml')]
  // Filtering a fixed list gives the digits in its order, wherever they stand in the file.
  const digits = files.map(file => ['٣٤', '57', '٥٧', '86', '٨٦'].filter(number => file.includes(number)))
  expect(digits).toEqual([
    ['٣٤', '57', '86'],
    ['٣٤', '57', '86'],
    ['٣٤', '٥٧', '٨٦'],
  ])
})

// The list stands before the break and the last line in two columns. "Two" and "Three" stay whole
// as lines of a list; facing margins add "One", which makes three. The line in columns is left
// free in both cases, and full pages free them all.
test('what stays whole on its page does so in OpenDocument and RTF too: lists, and with facing margins all text', async () => {
  const item = (words: string) => node('listItem', {}, p(words))
  const end = node('sectionBreak', { kind: 'continuous' })
  const content = [p('One'), node('bulletList', {}, item('Two'), item('Three')), end, p('In columns')]
  const columns = { ...DEFAULT_LAYOUT.columns, count: 2 }
  const wholeLines = async (more: object) => {
    const layout = { ...DEFAULT_LAYOUT, columns, ...more }
    const input = { doc: { type: 'doc' as const, content }, layout, title: '', toc: [] }
    const bytesOf = async (name: string) => (await renderFile(name, input)) as Uint8Array
    const odt = openArchive(await bytesOf('a.odt')).text('content.xml')!
    // Each piece begins with one style, so the first name in it belongs to the style that keeps
    // its lines together. The paragraphs that use such a name are counted, not the styles, since
    // lines can share one.
    const styles = odt.split('<style:style ').filter(style => style.includes('fo:keep-together'))
    const names = styles.map(style => style.match(/style:name="(\w+)"/)![1])
    const lines = [...odt.matchAll(/<text:p text:style-name="(\w+)">/g)]
    const rtf = new TextDecoder().decode(await bytesOf('a.rtf'))
    // `\b` leaves out `\keepn`, which ties a line to the next one and would raise the count.
    return [lines.filter(([, name]) => names.includes(name)).length, rtf.match(/\\keep\b/g)?.length ?? 0]
  }
  expect(await wholeLines({})).toEqual([2, 2])
  expect(await wholeLines({ mirrorMargins: true })).toEqual([3, 3])
  expect(await wholeLines({ mirrorMargins: true, fullPages: true })).toEqual([0, 0])
})

const drawing = (kind: string) => node('image', { drawing: JSON.stringify({ kind }) })
/**
 * A note keeps its content as a JSON string of a whole document, not as child nodes.
 */
const noteWith = (inner: NodeJson) =>
  node('noteRef', { content: JSON.stringify({ type: 'doc', content: [p(inner)] }) })
const inCell = (inner: NodeJson) => node('table', {}, node('tableRow', {}, node('tableCell', {}, inner)))
const sides = { top: true, right: true, bottom: true, left: true }
const border = { setting: 'box', style: 'single', sides, applyTo: 'all' }
/**
 * For cases in which the layout alone causes the loss.
 */
const none: NodeJson[] = []

// The same name can return with other kinds, as the loss depends on the details. A text box is
// lost in plain text alone, but inside a cell in Word files too. A simple page border is lost in
// web pages and plain text; one that spares the first page, or is made of art, also in
// OpenDocument and RTF.
test.each<[name: string, kinds: string, content: NodeJson[], layout?: object]>([
  ['مرفق', 'docx odt rtf html txt', [p(node('attachment', { name: 'a.pdf' }))]],
  ['الصور', 'txt', [p(node('image', {}))]],
  ['الرسومات (تُحفظ صورًا)', 'docx odt rtf', [p(drawing('chart'))]],
  ['الرسومات (تُحفظ صورًا)', 'odt rtf', [p(drawing('equation'))]],
  ['الرسومات (تُحفظ صورًا)', 'docx', [p(noteWith(drawing('equation')))]],
  ['المحتويات والاستشهادات والإسنادات (تُحفظ نصًا)', 'odt rtf', [p(node('citation', { tag: 'a' }))]],
  ['مربع نص', 'txt', [node('textBox', {}, p('a'))]],
  ['مربع نص', 'docx txt', [inCell(node('textBox', {}, p('a')))]],
  ['تقييد التحرير', 'odt rtf html txt', none, { protection: { ...NO_PROTECTION, mode: 'readOnly' } }],
  ['حدود الصفحة', 'html txt', none, { pageBorder: border }],
  ['حدود الصفحة', 'odt rtf html txt', none, { pageBorder: { ...border, applyTo: 'exceptFirst' } }],
  ['حدود الصفحة', 'odt rtf html txt', none, { pageBorder: { ...border, art: 'stars' } }],
  ['حدود الصفحة', 'odt html txt', none, { pageBorder: { ...border, style: 'triple' } }],
  ['المحاذاة العمودية', 'odt rtf html', none, { vAlign: 'center' }],
])('"%s" is named as lost in %s alone', (name, kinds, content, layout) => {
  const input = {
    doc: { type: 'doc' as const, content },
    layout: { ...DEFAULT_LAYOUT, ...layout },
    title: '',
    toc: [],
  }
  // The joined names must equal `kinds` whole, so a format that names the loss without need fails
  // the case as well as one that omits it.
  const naming = Object.entries(TABLES).filter(([, table]) => lostIn(table, input).includes(name))
  expect(naming.map(([kind]) => kind).join(' ')).toBe(kinds)
})

// Content that Word files lose, such as the attachment above, cannot join `EVERYTHING` without
// failing here.
test('of a document with everything in it a Word file lacks nothing', () => {
  expect(lostIn(LOST_IN_WORD, EVERYTHING)).toEqual([])
})

// In the drawn shape `[]` is a list, `()` an item, `{}` a header, which has no number, and `#` the
// start of a table. Both lists close before the first table. Behind it they open again with "more"
// in a header, so the rest of item "b" gets no second number, and "c" is the next item.
test('a table in an item parts the lists of an OpenDocument text, which go on behind it', async () => {
  const item = (...content: ReturnType<typeof node>[]) => node('listItem', {}, ...content)
  const table = node('table', {}, node('tableRow', {}, node('tableCell', {}, p('cell'))))
  const inner = node('orderedList', {}, item(p('b'), table, p('more')), item(p('c'), table))
  const doc = { type: 'doc' as const, content: [node('orderedList', {}, item(p('a'), inner), item(p('d')))] }
  const xml = openArchive(await odtBytes({ ...EVERYTHING, doc })).text('content.xml')!
  // Starts at the first list, which leaves out the styles before it. The space in the search keeps
  // `text:list-style` from matching.
  const body = xml.slice(xml.indexOf('<text:list '))
  // Either a tag or a word between two tags matches. Tags of paragraphs, rows and cells are passed
  // over, and so is the end of a table, which adds nothing to the shape.
  const shape = [...body.matchAll(/<(\/?)(?:text:(list|list-item|list-header)|(table:table))[ >]|>(\w+)</g)]
  const names: Record<string, string> = { list: '[]', 'list-item': '()', 'list-header': '{}' }
  const marks = shape.map(
    ([, end, list, of, word]) => word ?? (of ? (end ? '' : '#') : names[list][end ? 1 : 0]),
  )
  expect(marks.join('')).toBe('[(a[(b)])]#cell[{[{more}(c)]}]#cell[(d)]')
})

test('an OpenDocument text begins a section on the next even or odd page, whose first page alone lacks its header', () => {
  const broken = (kind: string) => [node('sectionBreak', { kind }), p(kind)]
  const content = [p('start'), ...broken('evenPage'), ...broken('nextPage'), ...broken('oddPage')]
  const layout = { ...LAYOUT, header: 'x', firstPageDifferent: true }
  const partsOf = (content: ReturnType<typeof node>[]) => {
    const archive = openArchive(odtBytes({ doc: { type: 'doc', content }, layout, title: '', toc: [] }))
    return ['content.xml', 'styles.xml'].map(name => archive.text(name)!)
  }
  const [text, styles] = partsOf(content)
  // The even and the odd page need a master of their own to land on the right side. The plain next
  // page needs only a break.
  expect(text.match(/master-page-name="\w+"|break-before="\w+"/g)).toEqual([
    'master-page-name="StandardLeft"',
    'break-before="page"',
    'master-page-name="StandardRight"',
  ])
  expect(styles.match(/page-usage="\w+"/g)).toEqual(
    ['all', 'left', 'right'].map(use => `page-usage="${use}"`),
  )
  // Three page layouts, but one empty first header: the sections that begin later show theirs from
  // their first page.
  expect(styles.match(/<style:header-first>/g)).toHaveLength(1)
  // Without a break to an even page no left master is written.
  expect(partsOf([p('start'), ...broken('nextPage')])[1]).not.toContain('Left"')
})

// The space below the header shrinks by what its second line takes, 300 twips or 15 pt, so that
// the text begins at the same height.
test('a long header of a Word file with chapters on odd pages has room for its lines above the text', async () => {
  const doc = {
    type: 'doc' as const,
    content: [p('one'), node('sectionBreak', { kind: 'oddPage' }), p('two')],
  }
  const roomBelow = async (header: string) => {
    const input = { doc, layout: { ...DEFAULT_LAYOUT, header }, title: '', toc: [] }
    const xml = openArchive((await renderFile('a.docx', input)) as Uint8Array).text('word/header1.xml')!
    // A missing value gives NaN, which fails both kinds of comparison.
    return Number(/w:after="(\d+)"/.exec(xml)?.[1])
  }
  const short = await roomBelow('Dates')
  expect(short).toBeGreaterThan(300)
  expect(await roomBelow('The yields of date palms in southern oases '.repeat(3))).toBe(short - 300)
  // Capitals are wider: 86 of them need a second line, as do the 129 letters above.
  expect(await roomBelow('THE YIELDS OF DATE PALMS IN SOUTHERN OASES '.repeat(2))).toBe(short - 300)
})

test('documents that were joined have pages, notes and page counts of their own in OpenDocument and RTF', async () => {
  const note = (kind: string) => node('noteRef', { kind, cached: kind === 'footnote' ? '1' : 'i' })
  const letter = () => p(note('footnote'), note('endnote'))
  const anew = node('pageBreak', { numbersAnew: true })
  const sheet = [node('sectionBreak', { kind: 'evenPage' }), p('Annex')]
  // Three documents of 1, 2 and 2 pages; the last has a second section, which begins on an even
  // page and goes on with its numbers.
  const input = {
    doc: { type: 'doc' as const, content: [letter(), anew, letter(), anew, letter(), ...sheet] },
    layout: { ...DEFAULT_LAYOUT, pageNumbers: true, pageNumberFormat: 'pageOfPages' as const },
    ...{ title: '', toc: [], documentPages: [1, 2, 2] },
  }
  const odt = openArchive((await renderFile('a.odt', input)) as Uint8Array)
  const text = odt.text('content.xml')!
  // The lookahead takes only styles that set the page number back to 1, which leaves out the
  // annex. The two documents of two pages use masters of different names.
  const masters = text.match(/master-page-name="\w+"(?=><style:paragraph-properties[^>]*page-number="1")/g)
  expect(masters).toEqual(['Pages1', 'Pages2Other', 'Pages2'].map(name => `master-page-name="${name}"`))
  expect(text).toContain('master-page-name="Pages2Left"')
  // The pattern cannot pass a page count field or the end of the master, so the 2 must stand there
  // as plain text. The field would count the pages of the whole file.
  expect(odt.text('styles.xml')).toMatch(/style:name="Pages2Left"(?:(?!page-count|<\/style:master).)* 2</)
  expect(text.match(/text:label="1"/g)).toHaveLength(2)
  expect(text.match(/<text:section /g)).toHaveLength(3) // with the endnotes at their ends
  const rtf = new TextDecoder().decode((await renderFile('a.rtf', input)) as Uint8Array)
  expect(rtf.match(/\\sftnrestart|\\pgnrestart/g)).toHaveLength(4)
  const counts = rtf.match(/\\field(\\fldlock)?\{\\\*\\fldinst SECTIONPAGES\}\{\\fldrslt \d/g)
  // The last document has two sections, so a count of one section would fall short of its 2 pages.
  // A locked field keeps the written figure, while the first two can be counted anew.
  expect(counts?.map(field => [field.includes('lock'), field.at(-1)])).toEqual([
    [false, '1'],
    [false, '2'],
    [true, '2'], // Word would count the section
  ])
})

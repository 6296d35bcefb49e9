// Documents that a colleague opens and saves in LibreOffice: each thing that the editor knows, there and back. What came back is
// written once more, and that file is to say the same as the one that was sent.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readDocx } from '../../src/renderer/src/editor/formats/docx/read'
import type { SaveInput } from '../../src/renderer/src/editor/formats/records'
import { renderFile } from '../../src/renderer/src/editor/formats/save'
import { text } from '../../src/renderer/src/editor/formats/testing/everything'
import {
  LAYOUTS,
  type Sample,
  sampleLayout,
  samplesIn,
} from '../../src/renderer/src/editor/formats/testing/kinds'
import { DEFAULT_LAYOUT, type DocLayout, NEW_LAYOUT } from '../../src/renderer/src/editor/pageLayout/model'
import { type DocumentJson, documentSchema, type NodeJson } from '../../src/renderer/src/editor/schema'
import { openArchive } from '../../src/renderer/src/office'
import { type Office, openOffice } from './office'

/** What LibreOffice does not give back, and nothing that it keeps can tell. */
const OTHERWISE: Record<string, string> = {
  'how paragraphs break': 'a page break before a paragraph is one behind the paragraph above',
  languages: 'words that are not proofread are, again',
  contents: 'the first level of contents is no longer bold by itself',
  index: 'an index stands in a section of its own',
  'merged cells': 'cells of a heading row are bold by themselves',
  'widths and places of tables': 'a table that grew with its text has the width that it had',
  'hidden pictures': 'they are gone',
  equations: 'without its module for them, LibreOffice drops them, and nothing tells that from a deletion',
  'tracked changes': 'what one has added and another struck out is only struck out',
  'large first letters': 'they are bold letters in the line, as where somebody has ended the drop cap there',
}

/** What it changes when it saves its own file once more. */
const OTHERWISE_AGAIN: Record<string, string> = {
  index: 'one more empty line stands below an index',
  'blocks of forms': 'blocks are words alone, and Arabic ones stand there several times',
  'merge fields and rules':
    'rules for the next recipient, and numbers of one, are gone as if somebody had deleted them',
}

const LANGUAGES = ['ar', 'en'] as const
/**
 * The heading of the one contents entry that written passes along, in the language of the sample.
 */
const TITLES = { ar: 'مقدمة', en: 'Intro' }

/**
 * A sample with what it takes to write it. The language decides the direction, the contents entry
 * and, where no layout is given, the layout. The file name is the key under which files, returned
 * and again hold its bytes, so two samples must never share one.
 */
interface Sent extends Sample {
  language: (typeof LANGUAGES)[number]
  file: string
  layout?: Partial<DocLayout>
}
/**
 * Each sample in both languages. The language stands before the name because the same name can
 * occur in either: 'merged cells' becomes ar-merged-cells.docx and en-merged-cells.docx.
 */
const all = LANGUAGES.flatMap(language =>
  samplesIn(language).map(
    (sample): Sent => ({ ...sample, language, file: `${language}-${sample.name.replaceAll(' ', '-')}.docx` }),
  ),
)

/**
 * One small document for each layout, with the languages taking turns: settings-0.docx is Arabic,
 * settings-1.docx English. It borrows the content of the first sample alone and goes without
 * comments, since only its layout is compared.
 */
const settings = Object.entries(LAYOUTS).map(([name, layout], i): Sent => {
  const language = LANGUAGES[i % 2]
  const [{ content }] = samplesIn(language)
  return { name, content, comments: [], layout, language, file: `settings-${i}.docx` }
})

/**
 * Later spreads win, so a sample's own settings cover those of a new document, and these cover the
 * defaults. A partial layout thus becomes a whole one.
 */
const layoutOf = ({ language, layout = sampleLayout(language) }: Sent): DocLayout => ({
  ...DEFAULT_LAYOUT,
  ...NEW_LAYOUT,
  ...layout,
})

/**
 * Every file that is made here goes through this function. Content and comments that are undefined
 * fall back to those of the sample, and whatever stands in kept replaces the input of the same
 * name.
 */
async function written(
  sent: Sent,
  content = sent.content,
  comments = sent.comments,
  kept: Partial<SaveInput> = {},
): Promise<Uint8Array> {
  const doc: DocumentJson = { type: 'doc', content }
  // The entry is the same at each writing, so a table of contents cannot differ because of what
  // was passed in.
  const toc = [{ level: 1, text: TITLES[sent.language], page: 1 }]
  const home = sent.language === 'ar' ? 'rtl' : 'ltr'
  // The spread of kept comes last, otherwise changedHere could not put the layout it has read in
  // place of the sample's.
  const input = { doc, layout: layoutOf(sent), title: 'T', toc, comments, home, ...kept } as const
  return (await renderFile('a.docx', input)) as Uint8Array
}

/** The same file with one line more. */
async function changedHere(file: Uint8Array, sent: Sent): Promise<Uint8Array> {
  // Unlike saidBy, this writes with the layout that was read, laid over the defaults, and hands
  // back what the reader gave as carried. So it follows a user who opens the returned file, adds a
  // line and saves.
  const { content, layout, comments, carried } = await readDocx(file)
  const line = { type: 'paragraph', content: [text('new')] }
  return written(sent, [...content.content, line], comments, {
    layout: { ...DEFAULT_LAYOUT, ...layout },
    carried,
  })
}

let office: Office
let files: Record<string, Uint8Array>
let returned: Record<string, Uint8Array>
/** Those that come back once more, as they were, and as they are saved there. */
let again: [Record<string, Uint8Array>, Record<string, Uint8Array>][]
// The order is fixed: the files are written, LibreOffice saves them, the returned ones are changed
// here, and both groups go to LibreOffice again. All tests only read these results, so a failure
// here fails every one of them.
beforeAll(async () => {
  office = openOffice()
  const sent = [...all, ...settings].map(async one => [one.file, await written(one)])
  files = Object.fromEntries(await Promise.all(sent))
  returned = await office.saveAll(files, 'docx')
  // Only the samples are changed; the documents for settings make the second journey unchanged,
  // and no test looks at them there.
  const changed = all.map(async sent => [sent.file, await changedHere(returned[sent.file], sent)])
  const groups = [returned, Object.fromEntries(await Promise.all(changed))]
  again = []
  // Each pair holds a group as it was sent and as it came back. The groups go one after another,
  // as each saveAll is awaited before the next begins.
  for (const group of groups) again.push([group, await office.saveAll(group, 'docx')])
})
// The office is missing if opening it has failed, and closing must not hide that error behind
// another.
afterAll(() => office?.close())

/** What looks the same, and what each file counts or works out anew. */
const SAME: [RegExp, string | ((...found: string[]) => string)][] = [
  [/<w:bookmark(?:End w:id="\d+"|Start w:id="\d+" w:name="_Qv\w+")\/>/g, ''],
  [/(<w:bookmarkStart )w:id="\d+" /g, '$1'],
  [/(<w:fldSimple [^>]*>).*?(?=<\/w:fldSimple>)/g, '$1'],
  [
    /("separate"\/><\/w:r>)(?:(?!<w:fldChar|<w:p>).)*(?=<w:r>(?:<w:rPr>(?:(?!<\/w:rPr>).)*<\/w:rPr>)?<w:fldChar w:fldCharType="end")/g,
    '$1',
  ],
  [/<w:jc w:val="left"\/>|<w:tblLayout w:type="fixed"\/>|<wp:effectExtent l="0" t="0" r="0" b="0"\/>/g, ''],
  [/<w:contextualSpacing\/>|<w:spacing w:after="0"\/>/g, ''],
  [/<w:(?:top|left|bottom|right) w:val="single" w:sz="4" w:space="0" w:color="000000"\/>/g, ''],
  [/="#?[\dA-F]{6}"/gi, color => color.toLowerCase()],
  [/ w:id="\d+"|<w:pPr><\/w:pPr>/g, ''],
  [
    /(<w:(?:gridCol|tcW) w:w)="(\d+)"/g,
    (_all, name, width) => `${name}="${Math.round(Number(width) / 100)}"`,
  ],
  [/relativeHeight="\d+"/g, ''],
  [/ rot="10800000" flipH="1"/g, ' flipV="1"'],
]

/** Line by line. */
function textOf(file: Uint8Array): string[] {
  // Only the body of the main part is compared. What stands before it, such as namespaces, is cut
  // away.
  const xml = openArchive(file)
    .text('word/document.xml')!
    .replace(/^.*<w:body>/s, '')
  // The rules run in their order: the first needs the ids of bookmarks, which the second takes
  // away. Column widths count to the nearest hundred, so 2251 and 2268 both become 23. The
  // lookahead cuts before a paragraph, table, row or cell and keeps the tag, so a failure points
  // at a small piece.
  return SAME.reduce((text, [what, as]) => text.replace(what, as as string), xml).split(
    /(?=<w:(?:p|tbl|tr|tc)>)/,
  )
}

/** The user's styles are known by their names there. */
function withOwnStyles(node: NodeJson, names: ReadonlyMap<unknown, string>): NodeJson {
  // Builds new nodes and leaves the given ones as they were. A style without a counterpart gives
  // an empty id or none, and the node then keeps the id that it was read with.
  const { attrs, content } = node
  const namedStyle = names.get(attrs?.namedStyle)
  return {
    ...node,
    ...(namedStyle && { attrs: { ...attrs, namedStyle } }),
    ...(content && { content: content.map(child => withOwnStyles(child, names)) }),
  }
}

/** What a file says once it is opened and saved here. */
async function saidBy(file: Uint8Array, sent: Sent): Promise<string[]> {
  // The content that was read is written with the layout of the sample, not with the one in the
  // file. Differences in layout therefore do not show here; the tests of settings compare those.
  const { content, layout, comments } = await readDocx(file)
  const idOf = (title: string) => layoutOf(sent).namedStyles!.find(({ name }) => name === title)?.id ?? ''
  // From the id that a style has in the file that was read to the id that the sample has for the
  // same name. Without this, equal styles under new ids would count as a change.
  const names = new Map((layout.namedStyles ?? []).map(({ id, name }) => [id, idOf(name)]))
  // Threads are compared by themselves, because textOf sees only the body and because written
  // takes the sample's comments when none were read. Their ids are left out, so only what they say
  // counts.
  const threads = comments?.map(({ id: _id, ...thread }) => JSON.stringify(thread)) ?? []
  return [...textOf(await written(sent, withOwnStyles(content, names).content ?? [], comments)), ...threads]
}

test.each(all)('$language: $name', async sent => {
  // The file that was sent is read and written as well, so what this program changes in doing so
  // befalls both sides alike.
  const [before, after] = await Promise.all([files, returned].map(group => saidBy(group[sent.file], sent)))
  // A sample listed in OTHERWISE has to differ. Once LibreOffice keeps it, the test fails and the
  // entry can go.
  if (OTHERWISE[sent.name]) expect(after).not.toEqual(before)
  else expect(after).toEqual(before)
})

/** Its cells are never divided there. */
const IN_CELLS = '<w:widowControl w:val="0"/>'

test.each(all)('$language: $name, saved there again, also after a change here', async sent => {
  const said = async (file: Uint8Array) => (await saidBy(file, sent)).map(line => line.replace(IN_CELLS, ''))
  // Time 0 is before the second journey and time 1 after it. Each side holds two lists of lines,
  // first for the returned file and then for the one changed here.
  const [before, after] = await Promise.all(
    [0, 1].map(time => Promise.all(again.map(groups => said(groups[time][sent.file])))),
  )
  // For a listed sample it is enough that one of its two files differs, since both are compared at
  // once.
  if (OTHERWISE_AGAIN[sent.name]) expect(after).not.toEqual(before)
  else expect(after).toEqual(before)
})

/** Who saved a file last tells how its pages are filled. */
const OF_PROGRAM = ['fullPages', 'spaceAtTops', 'cellLines', 'fileLooks']

// The layouts are compared just as they are read, without writing them again, so a setting that is
// lost or altered shows under its own name.
test.each(settings)('settings: $name', async sent => {
  const [before, after] = await Promise.all(
    [files, returned].map(async group => {
      const { layout } = await readDocx(group[sent.file])
      return Object.fromEntries(Object.entries(layout).filter(([name]) => !OF_PROGRAM.includes(name)))
    }),
  )
  expect(after).toEqual(before)
})

/** They share their settings. */
const KINDS: Record<string, string> = {
  heading: 'paragraph',
  tableHeader: 'tableCell',
  orderedList: 'bulletList',
  taskList: 'bulletList',
}
/**
 * A type that is not listed stands for itself.
 */
const kindOf = (type: string) => KINDS[type] ?? type

/** What the document keeps for itself, or has from received files, and what goes into a Word file as a picture or as words. */
const NOT_SENT =
  /^(doc|attachment|image (title|ink|fx|crop|original|artistic)|link (target|rel|class|title)|codeBlock language|bulletList (type|under|dir)|tableCell align|table labelSheet|citation (others|lead)|seqField perHeading)|(format|marks|locked|setup|numbersAnew|fileStyle|formerNumber|comments|hidden|trackBlock)$/

// Guards the samples rather than the program: a setting added to DEFAULT_LAYOUT fails here by name
// until some layout in LAYOUTS has it.
test('every setting is sent', () => {
  const sent = new Set(Object.values(LAYOUTS).flatMap(layout => Object.keys(layout)))
  const ofWholeDesigns = ['themeId', 'customStyleSet', 'effect', 'notes'] // notes are kept where there are any
  const known = Object.keys(DEFAULT_LAYOUT).filter(name => !ofWholeDesigns.includes(name))
  expect(known.filter(name => !sent.has(name))).toEqual([])
})

// Gathers names such as 'tableCell' and 'tableCell colspan' from the samples and holds them
// against all that the schema knows. A new node, mark or attribute fails here until a sample uses
// it or NOT_SENT lets it off.
test('every kind of content and look is sent', () => {
  const sent = new Set<string>()
  const note = (type: string, attrs: Record<string, unknown> = {}) => {
    sent.add(kindOf(type))
    // An attribute that is null or undefined counts as not sent, while false, 0 and an empty
    // string count as sent.
    for (const [name, value] of Object.entries(attrs)) if (value != null) sent.add(`${kindOf(type)} ${name}`)
  }
  const visit = ({ type, attrs, marks = [], content = [] }: NodeJson) => {
    note(type, attrs)
    for (const mark of marks) note(mark.type, mark.attrs)
    content.forEach(visit)
  }
  for (const { content } of all) content.forEach(visit)
  const { nodes, marks } = documentSchema()
  const known = [...Object.entries(nodes), ...Object.entries(marks)].flatMap(([type, { spec }]) => [
    kindOf(type),
    ...Object.keys(spec.attrs ?? {}).map(name => `${kindOf(type)} ${name}`),
  ])
  // The first half of NOT_SENT matches at the start of a name and the second at its end. So
  // 'attachment' lets off its attributes too, and 'marks' is let off for whatever kind has it.
  expect(known.filter(name => !sent.has(name) && !NOT_SENT.test(name))).toEqual([])
})

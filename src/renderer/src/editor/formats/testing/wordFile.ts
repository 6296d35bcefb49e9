// Word files of another program, and what becomes of them when they are opened, changed and saved.
import { openArchive, PACKAGE_ROOT, PackageWriter, writeArchive } from '../../../office'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import { KEPT_IN } from '../../schema/inlineFormat'
import type { DocumentJson, NodeJson } from '../../schema/json'
import { savedDocx } from '../docx/original'
import { readDocx } from '../docx/read'
import { wordType } from '../docx/write/context'
import type { CommentThread, TocEntry } from '../records'

/**
 * Builds small Word packages in memory and runs them through the reader and the writer, so that
 * the saved main part can be compared with what went in. The snippets made by `words` and `p`
 * become the blocks of `wordFile`, and `withPart` can add a further part to the finished package.
 * `changed` then reads the bytes, lets a callback edit the document in place, and saves the
 * result.
 */
export const OFFICE = 'http://schemas.openxmlformats.org'
export const NAMES = `xmlns:w="${OFFICE}/wordprocessingml/2006/main" xmlns:r="${OFFICE}/officeDocument/2006/relationships"`
/**
 * Both arguments go in as raw XML, so an ampersand or angle bracket in the text must come escaped
 * already.
 */
export const words = (text: string, look = '') =>
  `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`
export const p = (content: string, settings = '') => `<w:p><w:pPr>${settings}</w:pPr>${content}</w:p>`

export const CLAUSE = p(
  `${words('Rent')}<w:r><w:tab/></w:r>${words('1,200')}`,
  '<w:pStyle w:val="Clause"/><w:tabs><w:tab w:val="decimal" w:pos="6400"/></w:tabs>',
)
export const CONTROL = `<w:sdt><w:sdtPr><w:tag w:val="tenant"/></w:sdtPr><w:sdtContent>${p(words('Amira Hassan', '<w:spacing w:val="20"/>'))}</w:sdtContent></w:sdt>`
export const cell = (text: string) =>
  `<w:tc><w:tcPr><w:tcW w:w="3000" w:type="dxa"/><w:tcMar><w:left w:w="300" w:type="dxa"/></w:tcMar></w:tcPr>${p(words(text, '<w:kern w:val="28"/>'))}</w:tc>`
/**
 * The two grid columns match the two cells, each as wide as the 3000 that `cell` writes.
 */
export const TABLE = `<w:tbl><w:tblPr><w:tblCaption w:val="Costs"/></w:tblPr><w:tblGrid><w:gridCol w:w="3000"/><w:gridCol w:w="3000"/></w:tblGrid><w:tr>${cell('Deposit')}${cell('2,400')}</w:tr></w:tbl>`
export const PLAN = p(
  '<w:r><w:drawing><inline><extent cx="900000" cy="900000"/><blip r:embed="rIdPlan"/></inline></w:drawing></w:r>',
)
/** Too large to be kept twice, and it cannot be packed. */
export const PICTURE = Uint8Array.from(
  { length: 70_000 },
  (_, i) => [0x89, 0x50, 0x4e, 0x47][i] ?? Math.sin(i) * 1e6,
)
export const ABOUT =
  '<ap:Properties xmlns:ap="about"><ap:Template>Lease</ap:Template><ap:Words>7</ap:Words><ap:Lines>2</ap:Lines></ap:Properties>'
/**
 * Goes after the blocks, since the section properties of a body have to be its last child.
 */
const SECTION = '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/></w:sectPr>'

export function wordFile(...blocks: string[]): Uint8Array {
  const writer = new PackageWriter()
  writer.relate(PACKAGE_ROOT, 'officeDocument', 'word/document.xml')
  const part = (name: string, xml: string) => {
    writer.addXml(`word/${name}.xml`, xml, wordType(name === 'document' ? 'document.main' : name))
    // "header" becomes "rIdHeader": a fixed id lets a block refer to the part by name.
    const id = `rId${name[0].toUpperCase()}${name.slice(1)}`
    if (name !== 'document') writer.relate('word/document.xml', name, `${name}.xml`, { id })
  }
  writer.addPart('word/plan.png', PICTURE, 'image/png')
  // Relationship ids count only within the part that owns them, so document and header each need
  // their own "rIdPlan" for `PLAN` to work in both.
  for (const name of ['document', 'header'])
    writer.relate(`word/${name}.xml`, 'image', 'plan.png', { id: 'rIdPlan' })
  writer.addXml('docProps/app.xml', ABOUT, 'extended-properties+xml')
  writer.relate(PACKAGE_ROOT, 'extended-properties', 'docProps/app.xml')
  part('header', `<w:hdr ${NAMES}>${PLAN}</w:hdr>`)
  part('document', `<w:document ${NAMES}><w:body>${blocks.join('')}${SECTION}</w:body></w:document>`)
  part(
    'styles',
    `<w:styles ${NAMES}><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>
    <w:style w:type="paragraph" w:styleId="Clause"><w:name w:val="Clause"/><w:pPr><w:spacing w:after="77"/></w:pPr></w:style>
    <w:style w:type="paragraph" w:styleId="TOC1"><w:name w:val="toc 1"/></w:style>
    <w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/></w:style></w:styles>`,
  )
  return writer.finish()
}

/** As the editor has it: atoms keep their marks a second time. */
function asShown<Node extends NodeJson>(node: Node): Node {
  const { type, attrs, marks, content } = node
  // Stays falsy without marks or for a type that `KEPT_IN` doesn't list, and the spread below then
  // adds nothing. The own-property check keeps inherited names such as "constructor" from
  // matching.
  const copy = marks?.length && Object.hasOwn(KEPT_IN, type) && KEPT_IN[type]
  return {
    ...node,
    ...(copy && { attrs: { ...attrs, [copy]: JSON.stringify(marks) } }),
    ...(content && { content: content.map(asShown) }),
  }
}

/** Opens it, changes the document, saves it: the text of the new file. */
export async function changed(
  file: Uint8Array,
  change: (doc: DocumentJson) => unknown,
  layout = {},
  comments?: CommentThread[],
  toc: TocEntry[] = [],
) {
  const { content: read, ...parsed } = await readDocx(file)
  const content = asShown(read)
  // What the callback returns is ignored: only edits made to this very object reach the saved
  // file.
  change(content)
  // Later ones win: the defaults give way to the file's layout, and that to the caller's.
  const settings = { ...DEFAULT_LAYOUT, ...parsed.layout, ...layout }
  // The file's own comments are kept unless the caller passes some; an empty array counts as
  // passed and replaces them all.
  const { bytes, gone } = await savedDocx({
    ...parsed,
    ...(comments && { comments }),
    doc: content,
    layout: settings,
    title: '',
    toc,
    figures: { pages: 1, words: 8, letters: 40, lettersAndBlanks: 47, paragraphs: 1 },
  })
  return { bytes, gone, xml: openArchive(bytes).text('word/document.xml')! }
}

/**
 * Changes the first match in each text node, throughout the tree and in place. A phrase split
 * between two nodes is not found.
 */
export function replace(node: NodeJson, from: string, to: string): void {
  if (node.text) node.text = node.text.replace(from, to)
  for (const child of node.content ?? []) replace(child, from, to)
}

/** For a file that is opened and saved. */
export const asItIs = (doc: DocumentJson) => doc

export const reference = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`

/** With one more part, such as "footnotes". */
export function withPart(file: Uint8Array, kind: string, content: string): Uint8Array {
  const archive = openArchive(file)
  // The target has no folder because it is resolved from the part that owns the relationship:
  // beside word/document.xml, "footnotes.xml" means word/footnotes.xml.
  const relationship = `<Relationship Id="${kind}" Type="${OFFICE}/officeDocument/2006/relationships/${kind}" Target="${kind}.xml"/>`
  // A name ending in "png" gets the bytes of `PICTURE` again, as reading it as text would spoil
  // it; so the file may hold no other picture. In the replacement, `$&` puts the closing tag back
  // behind the new entry.
  return writeArchive([
    ...archive.names.map(name => ({
      name,
      content: /png$/.test(name)
        ? PICTURE
        : archive.text(name)!.replace('</Relationships>', `${relationship}$&`),
    })),
    { name: `word/${kind}.xml`, content: `<w:${kind} ${NAMES}>${content}</w:${kind}>` },
  ])
}

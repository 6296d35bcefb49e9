/*
 * Checks that stored documents still open in the current schema and keep their content on each
 * route they take: plain JSON, a Yjs document, the replica saved beside them, and HTML. The
 * fixtures are read once while the tests are collected, and every JSON file there feeds four
 * parametrised tests. Two normalisers drop what a route does not carry, from both sides of a
 * comparison. The remaining tests pin single rules of HTML reading, border drawing and author
 * colours.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { generateHTML, generateJSON } from '@tiptap/html'
import { Node } from '@tiptap/pm/model'
import { prosemirrorToYXmlFragment, yXmlFragmentToProseMirrorRootNode } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { authorColor, borderCss, type DocumentJson, documentSchema, type NodeJson, schemaExtensions } from '.'

// Documents as earlier versions stored them. They may never change, only be joined by new ones.
const FOLDER = join(import.meta.dirname, 'fixtures')
const fixtures = readdirSync(FOLDER)
  .filter(name => name.endsWith('.json'))
  .map(name => [name, JSON.parse(readFileSync(join(FOLDER, name), 'utf8')) as DocumentJson] as const)

const read = (json: NodeJson) => Node.fromJSON(documentSchema(), json)

/** What HTML does not carry: kept marks, an attachment's bytes, a picture's original, cell padding. */
const NOT_IN_HTML = ['format', 'marks', 'size', 'data', 'original', 'artistic', 'cellPad']
function asHtmlKeepsIt(node: any): any {
  // The copy is needed because `toJSON` hands out the node's own attribute record, which equal
  // nodes share; deleting keys from that would change the nodes themselves.
  const attrs = { ...node.attrs }
  for (const key of NOT_IN_HTML) {
    if (!(key === 'format' && ['docField', 'seqField'].includes(node.type))) delete attrs[key]
  }
  return {
    ...node,
    attrs,
    ...(node.content ? { content: node.content.map(asHtmlKeepsIt) } : {}),
    ...(node.marks ? { marks: [...node.marks].sort((a, b) => (a.type < b.type ? -1 : 1)) } : {}),
  }
}

test.each(fixtures)('%s opens and holds every node it names', (_name, json) => {
  // `fromJSON` alone rejects unknown types but not misplaced content, so `check` has to walk the
  // tree against the schema.
  expect(() => read(json).check()).not.toThrow()
})

test.each(fixtures)('%s goes through the shared document', (_name, json) => {
  const node = read(json)
  const fragment = new Y.Doc().getXmlFragment('default')
  prosemirrorToYXmlFragment(node, fragment)
  const back = yXmlFragmentToProseMirrorRootNode(fragment, documentSchema())
  expect(withoutAtomMarks(back.toJSON())).toEqual(withoutAtomMarks(node.toJSON()))
})

test.each(fixtures)('%s opens from the replica that was stored with it', (name, json) => {
  const ydoc = new Y.Doc()
  // The replica goes by the same base name: `a.json` needs an `a.ydoc` beside it, or the read
  // throws and the test fails.
  Y.applyUpdate(ydoc, readFileSync(join(FOLDER, name.replace('.json', '.ydoc'))))
  const stored = yXmlFragmentToProseMirrorRootNode(ydoc.getXmlFragment('default'), documentSchema())
  stored.check()
  expect(withoutAtomMarks(stored.toJSON())).toEqual(withoutAtomMarks(read(json).toJSON()))
})

/** The binding does not bring back marks of inline atoms; they stand a second time in an attribute. */
function withoutAtomMarks({ marks, ...node }: any): any {
  return {
    ...node,
    ...(marks && node.type === 'text' ? { marks } : {}),
    ...(node.content ? { content: node.content.map(withoutAtomMarks) } : {}),
  }
}

test.each(fixtures)('%s goes through HTML', (_name, json) => {
  // Going through `read` first fills in the defaults of attributes that the fixture lacks, as
  // reading the HTML back does too; otherwise the two sides would differ.
  const node = read(json).toJSON()
  const html = generateHTML(node, schemaExtensions())
  const back = read(generateJSON(html, schemaExtensions()) as NodeJson)
  expect(asHtmlKeepsIt(back.toJSON())).toEqual(asHtmlKeepsIt(node))
})

const fromHtml = (html: string) => read(generateJSON(html, schemaExtensions()) as NodeJson)

test('looks that HTML does not set read as none, and a span without looks is plain text', () => {
  const html = '<p><span style="color: red">a</span><span style="letter-spacing: 1px">b</span></p>'
  const [red, plain] = fromHtml(html).firstChild!.children
  expect(red.marks[0].attrs).toMatchObject({ color: 'red', fontFamily: null, textEffect: null })
  expect(plain.marks).toEqual([])
})

test.each([
  [
    'a styled table writes the switches that are on',
    '<table data-tstyle="a"><tr><td>x</td></tr></table>',
    false,
  ],
  ['another has the usual ones', '<table><tr><td data-borders="{">x</td></tr></table>', true],
])('%s', (_name, html, on) => {
  const table = fromHtml(html).firstChild!
  expect(table.attrs).toMatchObject({ headerRow: on, bandedRows: on, totalRow: false })
  expect(table.firstChild!.firstChild!.attrs.borders).toBeNull()
})

test('HTML tells a heading that may part from its text from one that was never asked', () => {
  const headings = [false, true, null].map(keepNext => ({ type: 'heading', attrs: { keepNext } }))
  const html = generateHTML(read({ type: 'doc', content: headings }).toJSON(), schemaExtensions())
  expect(fromHtml(html).children.map(({ attrs }) => attrs.keepNext)).toEqual([false, true, null])
})

test('borders are drawn in points, a double line at least 3 px wide', () => {
  // One point is 96/72 px, hence 1.333px. Without `c` the line is black, and `none` comes out with
  // neither width nor colour.
  expect([borderCss({ s: 'double' }), borderCss({ s: 'solid', c: 'red' }), borderCss({ s: 'none' })]).toEqual(
    ['3px double #000', '1.333px solid red', 'none'],
  )
})

test('authors keep their colours', () => {
  // The hash of `abc` runs 97, 3105, 96354, and 96354 % 8 is 2, the third colour. An empty name
  // stays at 0, the first.
  expect([authorColor(''), authorColor('abc')]).toEqual(['#b3261e', '#2e7d32'])
})

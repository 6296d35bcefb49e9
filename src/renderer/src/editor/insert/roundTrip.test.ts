// @vitest-environment happy-dom
// biome-ignore-all lint/suspicious/noThenProperty: an attribute's name in stored documents
import { generateHTML, generateJSON } from '@tiptap/html'
import { afterEach, expect, test } from 'vitest'
import { documentSchema, KEPT_IN, type NodeJson, schemaExtensions } from '../schema'
import { closeEditors, jsonOf, openEditor, openPair, paragraph } from '../testing/editors'

afterEach(closeEditors)

const BYTES = 'aGVsbG8='
const PIXEL = 'data:image/png;base64,iVBORw0KGgo='
/**
 * A document stored as a string inside an attribute; its quotes and angle brackets must survive
 * escaping in HTML.
 */
const note = JSON.stringify({ type: 'doc', content: [paragraph('a "note" <b>')] })

/** Every type with a value in each attribute, and what HTML does not carry of it. */
const INLINE: [type: string, attrs: Record<string, unknown>, lostInHtml?: string[]][] = [
  ['docField', { kind: 'title', format: 'en-full' }],
  ['bookmark', { name: '_Ref0123456789' }],
  ['crossRef', { target: '_Ref0123456789', show: 'page' }],
  ['attachment', { name: 'a "b".txt', size: 5, data: BYTES }, ['size', 'data']],
  [
    'image',
    {
      src: PIXEL,
      alt: 'صورة',
      title: 't',
      width: 120,
      height: 80,
      drawing: '{"kind":"icon"}',
      inkSpec: '{"a":1}',
      ink: true,
      wrap: 'left',
      rotate: 345,
      fx: '{"tone":5}',
      crop: '{"t":5}',
      original: PIXEL,
      artistic: 'blur',
      wrapType: 'square',
      posX: 0,
      posY: 12.5,
      z: 3,
      flipH: true,
      flipV: true,
      hidden: true,
      name: 'one',
    },
    ['original', 'artistic'],
  ],
  [
    'contentControl',
    {
      kind: 'combo',
      title: 't',
      tag: 'g',
      value: 'a "b"',
      options: '["a"]',
      placeholder: 'p',
      lockDelete: true,
      lockContent: true,
      dateFormat: 'yyyy',
    },
  ],
  ['mergeField', { name: 'الاسم' }],
  ['mergeIf', { field: 'a', op: 'equals', value: 'b', then: 'c', otherwise: 'd' }],
  ['mergeRule', { kind: 'ask', name: 'a', prompt: 'b', value: 'c', field: 'd', op: 'e', once: '1' }],
  [
    'mergeBlock',
    {
      kind: 'address',
      nameFormat: 'nick',
      company: '1',
      postal: '1',
      country: 'except',
      except: 'a',
      greeting: 'b',
      ending: 'c',
      fallback: 'd',
    },
  ],
  ['noteRef', { id: 'n1', kind: 'endnote', content: note }],
  ['citation', { tag: 'a', pages: '5', noAuthor: true, noYear: true }],
  ['seqField', { label: 'شكل', format: 'upperRoman' }],
  ['indexEntry', { main: 'a', sub: 'b', see: 'c', bold: true, italic: true }],
  ['authorityEntry', { long: 'a', short: 'b', category: 3 }],
  ['leaderTab', { leader: 'dash' }],
]
const BLOCKS: [type: string, attrs: Record<string, unknown>][] = [
  ['textBox', { width: 20, float: 'left', fill: '#abc', border: 'transparent', hidden: true, name: 'b' }],
  ['controlBlock', { kind: 'repeat', title: 't', tag: 'g', lockDelete: true }],
]

const bold = [{ type: 'bold' }]
/**
 * Each entry becomes one top-level block, so the tests can compare content[0]. An inline atom
 * stands in bold between two plain letters, which shows whether its marks stay on it alone; a
 * block holds two paragraphs, which shows whether their order is kept.
 */
const CASES: [string, NodeJson, string[]][] = [
  ...INLINE.map(([type, attrs, lost = []]): [string, NodeJson, string[]] => [
    type,
    paragraph('a', { type, attrs, marks: bold }, 'b'),
    lost,
  ]),
  ...BLOCKS.map(([type, attrs]): [string, NodeJson, string[]] => [
    type,
    { type, attrs, content: [paragraph('one'), paragraph('two')] },
    [],
  ]),
]

/** The node as the schema writes it, with its marks kept as an attribute too. */
const whole = (block: NodeJson) => {
  const editor = openEditor([block])
  // fieldFormatPlugin records marks only after a transaction that changes the document. This
  // paragraph gives it one, and at the end it leaves the block under test first.
  editor.commands.insertContentAt(editor.state.doc.content.size, paragraph('x'))
  return jsonOf(editor).content[0]
}

test.each(CASES)('%s comes back equal from sync, undo, the clipboard and JSON', (_type, block) => {
  const expected = whole(block)
  // nodeFromJSON fills absent attributes with their defaults, so the comparison needs the complete
  // node from whole() and not the sparse one of the table.
  expect(documentSchema().nodeFromJSON(expected).toJSON()).toEqual(expected)

  const { a, b, exchange } = openPair()
  // The bare block goes in, without the attribute that keeps its marks: that has to be recorded on
  // this side and reach the other with the exchange.
  a.commands.insertContentAt(0, block)
  exchange()
  expect(jsonOf(b).content[0]).toEqual(expected)
  a.commands.undo()
  exchange()
  // Looks through all the blocks and not just the first, so the node may not linger elsewhere
  // after the undo.
  expect(jsonOf(b).content).not.toContainEqual(expected)
  a.commands.redo()
  exchange()
  // The side that redoes is compared as well, since its node was taken out and brought back too.
  expect(jsonOf(a).content[0]).toEqual(expected)
  expect(jsonOf(b).content[0]).toEqual(expected)

  a.commands.selectAll()
  // One DataTransfer serves both events: the copy fills it and the paste into a fresh editor reads
  // it.
  const data = new DataTransfer()
  const event = (type: string) =>
    new ClipboardEvent(type, { clipboardData: data, bubbles: true, cancelable: true })
  a.view.dom.dispatchEvent(event('copy'))
  const target = openEditor()
  target.view.dom.dispatchEvent(event('paste'))
  // No allowance is made for the lost attributes here: the clipboard must bring even those that
  // plain HTML drops, such as the data of an attachment.
  expect(jsonOf(target).content[0]).toEqual(expected)
})

test.each(CASES)('%s comes back from HTML but for what HTML cannot carry', (type, block, lost) => {
  const expected = whole(block)
  const html = generateHTML({ type: 'doc', content: [expected] }, schemaExtensions())
  const read = generateJSON(html, schemaExtensions()).content[0]
  // The attribute that keeps the marks is not expected from HTML either. A type without an entry
  // in KEPT_IN adds undefined, which matches no attribute name.
  const unwritten = [...lost, KEPT_IN[type]]
  // Makes the node that reading should give: an attribute that HTML does not carry comes back as
  // the schema's default, so an attachment's size of 5 is replaced by that. It goes down through
  // the content because an inline atom sits inside its paragraph. Marks are left as they are, so
  // the bold itself still has to come back.
  const without = (node: NodeJson): NodeJson => {
    const standard = documentSchema().nodes[node.type].spec.attrs ?? {}
    // Only nodes of the tested type lose values; the same attribute name on a node around or
    // inside it must still match.
    const attrs = Object.entries(node.attrs ?? {}).map(([name, value]) => [
      name,
      node.type === type && unwritten.includes(name) ? standard[name].default : value,
    ])
    // Attributes and content are rebuilt only where the node has them: a text node has no content
    // to map.
    return {
      ...node,
      ...(node.attrs && { attrs: Object.fromEntries(attrs) }),
      ...(node.content && { content: node.content.map(without) }),
    }
  }
  expect(read).toEqual(without(expected))
})

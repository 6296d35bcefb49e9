/*
 * Checks `standAs` on small documents: one holds the line `x` as it was, the other holds it as it
 * stands now, below a line `above`. Both are built from JSON with the editor's own schema. The
 * line takes its old surroundings from the first, and the last top-level node is compared as a
 * string.
 */
import type { Node as PmNode } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { documentSchema, type NodeJson } from '../../schema'
import { standAs } from './points'

const node = (type: string, ...content: NodeJson[]): NodeJson => ({ type, content })
const line = (text: string) => node('paragraph', { type: 'text', text })
const list = (...content: NodeJson[]) => node('bulletList', node('listItem', ...content))
const docOf = (...content: NodeJson[]) => documentSchema().nodeFromJSON(node('doc', ...content))

/**
 * The text has to be a whole text node. The place is right before its first letter, so it resolves
 * into the line itself: `x` below `above` is at 8, as that paragraph takes up 0 to 7. Without a
 * match it is 0.
 */
function placeOf(doc: PmNode, text: string) {
  let place = 0
  doc.descendants((each, pos) => {
    if (each.text === text) place = pos
  })
  return place
}

// Without a fourth entry the line stands as a bare paragraph. The cell's line stays one, since
// `standAs` stops at table nodes.
test.each<[string, NodeJson, string, NodeJson?]>([
  ['a point', list(line('x')), 'bulletList(listItem(paragraph("x")))'],
  [
    'a point in a quote',
    node('blockquote', list(line('x'))),
    'blockquote(bulletList(listItem(paragraph("x"))))',
  ],
  [
    'a point under one that is gone',
    list(line('a'), list(line('x'))),
    'bulletList(listItem(paragraph("x")))',
  ],
  [
    'a point under another',
    list(line('a'), list(line('x'))),
    'bulletList(listItem(paragraph("a"), bulletList(listItem(paragraph("x")))))',
    list(line('a'), line('x')),
  ],
  [
    'a point under one that is gone, with others below it',
    list(line('a'), node('bulletList', ...['x', 'r'].map(text => node('listItem', line(text))))),
    'bulletList(listItem(paragraph("x"), bulletList(listItem(paragraph("r")))))',
    list(line('x'), list(line('r'))),
  ],
  ['the line of a cell', node('table', node('tableRow', node('tableCell', line('x')))), 'paragraph("x")'],
])(
  'half a line that was in %s stands in the same again where it can',
  (_name, was, wanted, now = line('x')) => {
    const { tr } = EditorState.create({ doc: docOf(line('above'), now) })
    const before = docOf(was)
    standAs(tr, placeOf(tr.doc, 'x'), before.resolve(placeOf(before, 'x')))
    tr.doc.check()
    expect(String(tr.doc.lastChild)).toBe(wanted)
  },
)

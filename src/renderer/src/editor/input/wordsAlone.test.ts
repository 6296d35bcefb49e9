// @vitest-environment happy-dom
import { TextSelection } from '@tiptap/pm/state'
import { afterEach, expect, test } from 'vitest'
import type { NodeJson } from '../schema'
import { openEditor } from '../testing/clients'
import { wordsAlone } from './wordsAlone'

let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

const picture = (attrs: object): NodeJson => ({ type: 'image', attrs: { src: 'data:,', ...attrs } })
const words = (text: string): NodeJson => ({ type: 'text', text })
/**
 * The first picture stands beside the text by its wrap. The second has no such attribute and
 * stands in the line like a letter.
 */
const [beside, inLine] = [picture({ wrap: 'left' }), picture({})]
const placed = picture({ wrapType: 'square', posX: 5, posY: 5 })
const bookmark: NodeJson = { type: 'bookmark', attrs: { name: '_Ref1' } }

// In the second case the bookmark and the pictures at both ends are left out, while the picture
// between the words stays and is read as "#".
test.each<[string, NodeJson[], string | null]>([
  ['before them', [beside, words('Old town')], 'Old town'],
  ['on both sides', [bookmark, placed, words('Old'), inLine, words('town'), beside], 'Old#town'],
  ['in the line', [inLine, words('Old town')], null],
  ['alone', [beside, words(' ')], null],
])('selected words leave pictures beside the text: %s', (_where, content, left) => {
  editor = openEditor({ type: 'doc', content: [{ type: 'paragraph', content }, { type: 'paragraph' }] })
  const { doc } = editor.state
  // The place behind the last content of the first paragraph. Two further on is the inside of the
  // empty second one.
  const end = doc.firstChild!.nodeSize - 1
  // Selected backwards, from the end to 1, so the anchor of the result has to be its later side.
  const shown = wordsAlone(TextSelection.create(doc, end, 1))
  expect(shown && doc.textBetween(shown.from, shown.to, '', '#')).toBe(left)
  if (shown) expect(shown.anchor).toBe(shown.to)
  // With its end, the whole line is meant.
  expect(wordsAlone(TextSelection.create(doc, 1, end + 2))).toBeNull()
})

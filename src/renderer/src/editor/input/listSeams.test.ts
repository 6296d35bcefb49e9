// @vitest-environment happy-dom
import type { Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import type { NodeJson } from '../schema/json'
import { openEditor } from '../testing/clients'
import { BlockEdges } from './blockEdges'
import { Deletion } from './deletion'

const p = (text = ''): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const item = (...content: NodeJson[]): NodeJson => ({ type: 'listItem', content })
const list = (...content: NodeJson[]): NodeJson => ({ type: 'orderedList', content })
/** Lists and items in brackets. */
const shape = (node: Node): string => {
  if (node.isTextblock) return node.textContent
  const inner = node.children.map(shape).join(' ')
  if (node.type.name.endsWith('List')) return `(${inner})`
  return node.type.name.endsWith('Item') ? `[${inner}]` : inner
}

const points = (second?: string) => [
  list(
    item(p('One'), list(item(p('1.1')))),
    item(p(second), list(item(p('2.1')), item(p('2.2')))),
    item(p('Three')),
  ),
]

test.each<[string, NodeJson[], [string, string], string, string]>([
  ['an emptied one', points(), ['', ''], 'Backspace', '([One ([1.1] [2.1] [2.2])] [Three])'],
  ['an emptied one', points(), ['', ''], 'Delete', '([One ([1.1] [2.1] [2.2])] [Three])'],
  [
    'one under another without points',
    [list(item(p('One')), item(p(), list(item(p('2.1')))))],
    ['', ''],
    'Backspace',
    '([One ([2.1])])',
  ],
  [
    'one selected from the end of the line above',
    points('Two'),
    ['1.1', 'Two'],
    'Delete',
    '([One ([1.1] [2.1] [2.2])] [Three])',
  ],
  [
    'one joined to the line above',
    points('Two'),
    ['1.1', '1.1'],
    'Delete',
    '([One ([1.1Two] [2.1] [2.2])] [Three])',
  ],
])('the points of %s keep their level and count on', (_name, content, [from, to], key, left) => {
  const editor = openEditor({ type: 'doc', content }, [BlockEdges, Deletion])
  const endOf = (line: string) => {
    let end = 0
    editor.state.doc.descendants((node, pos) => {
      if (node.isTextblock && node.textContent === line && !end) end = pos + 1 + node.content.size
    })
    return end
  }
  editor.commands.setTextSelection({ from: endOf(from), to: endOf(to) })
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  editor.state.doc.check()
  expect(shape(editor.state.doc.firstChild!)).toBe(left)
  editor.destroy()
})

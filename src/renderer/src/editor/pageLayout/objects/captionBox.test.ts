// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { NodeJson } from '../../schema'
import { openEditor } from '../../testing/clients'
import { DEFAULT_LAYOUT } from '../model'
import { setPosition, setWrap, wrapChoices } from '.'

const picture: NodeJson = {
  type: 'paragraph',
  content: [
    { type: 'image', attrs: { src: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=', width: 90, height: 60 } },
  ],
}
const line = (text: string, caption: string | null = null): NodeJson => ({
  type: 'paragraph',
  attrs: { caption },
  content: [{ type: 'text', text }],
})

// Each row lists the blocks before and the text of each top-level block after. The second block is
// then the box with picture and caption, while other text from the picture's line follows in a
// paragraph of its own.
test.each<[string, NodeJson[], string[]]>([
  ['its caption below it', [line('a'), picture, line('شكل', 'شكل'), line('b')], ['a', 'شكل', 'b']],
  ['its caption above it', [line('a'), line('شكل', 'شكل'), picture, line('b')], ['a', 'شكل', 'b']],
  [
    'its caption below the text in its line',
    [
      line('a'),
      { ...picture, content: [...picture.content!, { type: 'text', text: 'text' }] },
      line('شكل', 'شكل'),
    ],
    ['a', 'شكل', 'text'],
  ],
  [
    'another in its line and one caption for both',
    [
      line('a'),
      { ...picture, content: [...picture.content!, { type: 'text', text: ' ' }, ...picture.content!] },
      line('شكل', 'شكل'),
      line('b'),
    ],
    ['a', ' شكل', 'b'],
  ],
  ['no caption', [line('a'), picture, line('b')], ['a', '', 'b']],
])('a picture that goes beside the text with %s', (name, content, lines) => {
  const editor = openEditor({ type: 'doc', content })
  // The last picture found wins, so with two in a line the second is the one selected.
  let at = 0
  editor.state.doc.descendants((node, pos) => {
    if (node.type.name === 'image') at = pos
  })
  editor.commands.setNodeSelection(at)
  setWrap(editor, 'square')
  const { doc, selection } = editor.state
  expect(doc.children.map(({ textContent }) => textContent)).toEqual(lines)
  // The expected type hangs on the row's name: renaming 'no caption' makes that row expect a box.
  expect(doc.child(1).type.name).toBe(name === 'no caption' ? 'paragraph' : 'textBox')
  expect(doc.nodeAt(selection.from)?.type.name).toBe('image')
  editor.destroy()
})

test.each<[string, NodeJson[]]>([
  ['below', [line('a'), picture, line('شكل', 'شكل'), line('b')]],
  ['above', [line('a'), line('شكل', 'شكل'), picture, line('b')]],
])(
  'a picture that is given a place takes the caption %s it along, and back into its line',
  (_name, content) => {
    const editor = openEditor({ type: 'doc', content })
    let at = 0
    editor.state.doc.descendants((node, pos) => {
      if (node.type.name === 'image') at = pos
    })
    editor.commands.setNodeSelection(at)
    // Both helpers read the state anew at each call, since every command puts another in its
    // place.
    const selected = () => editor.state.doc.nodeAt(editor.state.selection.from)?.type.name
    const boxes = () => editor.state.doc.children.filter(({ type }) => type.name === 'textBox')
    // The steps from here on build on each other: each works on the picture that the last one left
    // selected, which is why the selection is checked along the way.
    setPosition(editor, DEFAULT_LAYOUT, 'top-right')
    expect([boxes().map(box => [box.attrs.float, box.textContent]), selected()]).toEqual([
      [['right', 'شكل']],
      'image',
    ])
    setPosition(editor, DEFAULT_LAYOUT, 'top-left')
    // Placed with its caption, the picture has just two choices of wrapping, and the box counts as
    // square.
    expect(wrapChoices(editor).map(({ id, checked }) => [id, checked])).toEqual([
      ['inline', false],
      ['square', true],
    ])
    setWrap(editor, 'square')
    expect([boxes().map(({ attrs }) => attrs.float), selected()]).toEqual([['left'], 'image'])
    setWrap(editor, 'inline')
    // Back in its line the box is gone and the four paragraphs of the start are there again, the
    // caption apart from the picture.
    expect([boxes(), selected(), editor.state.doc.childCount]).toEqual([[], 'image', 4])
    setPosition(editor, DEFAULT_LAYOUT, 'top-center')
    // A place in the middle makes no floating box, unlike the left and right ones above, and the
    // caption stays a block of its own.
    expect([boxes(), selected(), editor.state.doc.childCount]).toEqual([[], 'image', 4])
    editor.destroy()
  },
)

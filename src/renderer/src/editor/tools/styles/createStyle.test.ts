// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import type { EditorActions } from '../../actions'
import { type DocLayout, readLayout, writeLayout } from '../../pageLayout/model'
import type { NamedStyle } from '../../styles/model/named'
import { openEditor } from '../../testing/clients'
import { select } from '../../testing/edits'
import { createStyle, matchSelection, putStyle } from './createStyle'

/**
 * As many styles as a document may hold, so one more is refused. Ids and names carry the same
 * number, from 0 to 199.
 */
const full: NamedStyle[] = Array.from({ length: 200 }, (_, i) => ({ id: `u${i}`, name: `style ${i}` }))

/**
 * Assigned by open() and destroyed after each test. A test should call open() once, since a second
 * call would drop the first editor without destroying it.
 */
let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

/** A document whose user answers the form with a name, and confirms what was filled in. */
function open(namedStyles: NamedStyle[], name?: string) {
  editor = openEditor({
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'words', marks: [{ type: 'bold' }] }] }],
  })
  // Position 1 is the start of the paragraph's text and 6 its end, so all five letters of the bold
  // word are selected.
  select(editor, 1, 6)
  const told: string[] = []
  const ydoc = new Y.Doc()
  writeLayout(ydoc, { namedStyles })
  const actions = {
    ydoc,
    // Writes to a real Yjs document, so the styles pass through the same reading and writing of
    // the layout as in the program.
    setLayout: (patch: Partial<DocLayout>) => writeLayout(ydoc, patch),
    dialogs: {
      // Returns each field as it was filled in, then lays the given name over that. Without a
      // name, the suggested one is accepted.
      form: async (_title: string, fields: { name: string; value?: string }[]) => ({
        ...Object.fromEntries(fields.map(field => [field.name, field.value ?? ''])),
        ...(name !== undefined && { name }),
      }),
      // Keeps only the titles of messages, which is what the tests compare.
      info: async (title: string) => void told.push(title),
    },
  } as unknown as EditorActions
  return { actions, told, styles: () => readLayout(ydoc).namedStyles! }
}

const styleOfText = () => editor.state.doc.firstChild?.attrs.namedStyle

test('a new style starts from the selection and is given to it', async () => {
  const { actions, styles } = open([])
  await createStyle(editor, actions)
  const [style] = styles()
  // The list was empty, so the suggested number is 0 + 1, and bold comes from the selected word.
  expect(style).toMatchObject({ name: 'نمط 1', bold: true })
  expect(styleOfText()).toBe(style.id)
})

test('a style that another device adds while the form is open stays', async () => {
  const { actions, styles } = open([], 'here')
  const made = createStyle(editor, actions)
  // createStyle has run up to its wait for the form, and has already read the empty list. The new
  // style survives because putStyle reads the list again before adding to it.
  actions.setLayout({ namedStyles: [{ id: 'b', name: 'there' }] })
  await made
  expect(styles().map(({ name }) => name)).toEqual(['there', 'here'])
})

test('a full list refuses one more, and no paragraph gets a style that does not exist', async () => {
  const { actions, told, styles } = open(full, 'one more')
  await createStyle(editor, actions)
  expect(told).toEqual(['لا مكان لنمط آخر'])
  expect(styles()).toHaveLength(200)
  // createStyle returns when putStyle refuses, before the style is applied to the selection.
  expect(styleOfText()).toBeNull()
  // Replacing a style whose id is in the list does not lengthen it, so this works even when it is
  // full.
  expect(putStyle(actions, { id: 'u7', name: 'changed' })).toBe(true)
  expect(styles()[7]).toEqual({ id: 'u7', name: 'changed' })
})

// The first name belongs to a built-in style, the second to one in the list. The third has spaces
// around it, which must be gone by the time the names are compared exactly.
test.each([['عادي'], ['style 3'], [' style 3 ']])('the name "%s" is taken', async name => {
  const { actions, told, styles } = open(full.slice(0, 5), name)
  await createStyle(editor, actions)
  expect(told).toEqual(['اسم مستخدم'])
  expect(styles()).toHaveLength(5)
})

test('a style that is matched to one of its lines reaches the others, which a file has set otherwise', () => {
  const { actions, styles } = open([])
  const heading = (text: string, textAlign: string) => ({
    type: 'heading',
    attrs: { level: 1, textAlign },
    content: [{ type: 'text', text }],
  })
  editor.commands.setContent([heading('first', 'right'), heading('second', 'left')])
  // The caret stands in the first heading only. Its alignment differs from the look of h1, so
  // align counts as changed, moves into the style, and is cleared from both headings, including
  // the one set to left.
  select(editor, 2)
  expect(matchSelection(editor, actions, { id: 'h1', name: 'Heading 1' })).toBe(true)
  expect(styles()[0].align).toBe('right')
  expect(editor.state.doc.children.slice(0, 2).map(({ attrs }) => attrs.textAlign)).toEqual([null, null])
})

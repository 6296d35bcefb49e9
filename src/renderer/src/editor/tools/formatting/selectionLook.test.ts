// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import type { EditorContext } from '../../actions'
import { runCommand } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import type { NodeJson } from '../../schema'
import { leaveSelectionToStyle, reachParagraphs } from '../../styles/apply'
import { openEditor } from '../../testing/clients'
import { select, type } from '../../testing/edits'
import { TEXT_COMMANDS } from './commands'
import { shownLetters, shownLook, styleFromSelection } from './selectionLook'

const QUOTE = { id: 'q', name: 'Quote', size: 16, bold: true, color: '#c00000', align: 'center' as const }
/**
 * The entry for `h2` makes the built-in heading bold by its style, with no mark on the text.
 */
const layout = { ...DEFAULT_LAYOUT, namedStyles: [QUOTE, { id: 'h2', name: 'Heading 2', bold: true }] }

let editor: ReturnType<typeof openEditor>
afterEach(() => editor.destroy())

/**
 * Attributes passed in replace the default ones: `{}` gives a paragraph without a named style, and
 * a `level` makes it a heading.
 */
const block = (text: string, attrs: object = { namedStyle: 'q' }, marks: object[] = []): NodeJson => ({
  type: 'level' in attrs ? 'heading' : 'paragraph',
  attrs: { ...attrs },
  content: [{ type: 'text', text, marks: marks as NodeJson['marks'] }],
})

/**
 * Selects the first text of the first block, so "words" is 1 to 6. Tests that need more of the
 * document, or a caret, select again.
 */
function open(...content: NodeJson[]): EditorContext {
  editor = openEditor({ type: 'doc', content })
  select(editor, 1, 1 + (content[0].content?.[0].text?.length ?? 0))
  return { editor, actions: { layout, toast: () => undefined } } as unknown as EditorContext
}
const marksOf = (index = 0) =>
  editor.state.doc.child(index).firstChild?.marks.map(mark => mark.toJSON()) ?? []

test('the ribbon starts from the look of the style', () => {
  const context = open(block('words'))
  expect(shownLook(editor.state, layout)).toMatchObject({
    size: 16,
    bold: true,
    color: '#c00000',
    align: 'center',
  })
  runCommand(TEXT_COMMANDS.growFont, context)
  // The step starts from the 16 of the style, although the text has no size of its own yet.
  expect(shownLook(editor.state, layout).size).toBe(18)
})

test('of letters in several sizes none is shown', () => {
  open(block('one'), block('two', {}))
  expect(shownLetters(editor.state, layout).size).toBe(16)
  // "one" ends at 4 and "two" begins at 6, so 8 takes in two letters of the second paragraph. Its
  // size is another, its font the same, and only the size becomes null.
  select(editor, 1, 8)
  expect(shownLetters(editor.state, layout)).toEqual({
    font: shownLook(editor.state, layout).font,
    size: null,
  })
})

test.each([
  ['a named style', block('words')],
  ['a heading', block('words', { level: 2 })],
])('the bold of %s can be taken away and given back', (_name, paragraph) => {
  const context = open(paragraph)
  const { bold } = TEXT_COMMANDS
  expect(bold.active(context)).toBe(true)
  runCommand(bold, context)
  expect(bold.active(context)).toBe(false)
  // With no bold mark to remove, the text has to refuse the bold of its style. Giving it back
  // removes that refusal and adds no mark, so the text follows its style again.
  expect(marksOf()).toMatchObject([{ type: 'textStyle', attrs: { fontWeight: 'normal' } }])
  runCommand(bold, context)
  expect(bold.active(context)).toBe(true)
  expect(marksOf()).toEqual([])
})

test('bold taken away at the caret holds for what is typed next', () => {
  const context = open(block('words'))
  // 6 is the end of "words". Nothing is selected there, so the refusal waits in the stored marks,
  // and the typed letter becomes a text node of its own.
  select(editor, 6)
  runCommand(TEXT_COMMANDS.bold, context)
  type(editor, '!')
  expect(editor.state.doc.firstChild?.lastChild?.marks[0]?.attrs.fontWeight).toBe('normal')
})

test('a selection across styles is bold only where all of it shows so', () => {
  const context = open(block('words'), block('plain', {}))
  // The second text begins at 8, so the selection ends inside "plain". Its letters are not bold,
  // which makes the command turn bold on rather than off.
  select(editor, 1, 12)
  expect(TEXT_COMMANDS.bold.active(context)).toBe(false)
  runCommand(TEXT_COMMANDS.bold, context)
  // The first paragraph gets no mark, as its style is bold already; a mark is added only where the
  // style lacks it.
  expect([marksOf(0), marksOf(1)]).toEqual([[], [{ type: 'bold' }]])
})

test.each([
  ['alone', 1],
  ['with the words beside it', 0],
])('a field selected %s is bold, italic and underlined as words are', (_name, from) => {
  // The field is a single node from 2 to 3, after the letter at 1. It has no text, yet has to take
  // marks and count towards what the button shows.
  const field = { type: 'mergeField', attrs: { name: 'Pupil' } }
  const context = open({ type: 'paragraph', content: [{ type: 'text', text: 'a' }, field] })
  for (const name of ['bold', 'italic', 'underline'] as const) {
    const command = TEXT_COMMANDS[name]
    const isMarked = () => editor.state.doc.nodeAt(2)?.marks.some(({ type }) => type.name === name)
    select(editor, 1 + from, 3)
    // Off follows on, so each flag leaves the field bare for the next one.
    for (const on of [true, false]) {
      runCommand(command, context)
      expect([isMarked(), command.active(context)]).toEqual([on, on])
    }
  }
})

test('a style updated from its paragraph keeps what it had, and the paragraph leaves the rest to it', () => {
  open(block('words', { namedStyle: 'q', spaceAfter: 16 }, [{ type: 'italic' }]))
  const look = styleFromSelection(editor.state, layout, 'q')
  // The entry of the style comes first and the paragraph's own look goes over it. The space of 16
  // is said as 12, three quarters of it, since paragraph and style measure in different units.
  expect(look).toEqual({ size: 16, bold: true, color: '#c00000', align: 'center', italic: true, after: 12 })
  leaveSelectionToStyle(editor, 'q', look)
  expect(marksOf()).toEqual([])
  expect(editor.state.doc.firstChild?.attrs.spaceAfter).toBeNull()
})

// Size 18 can go into either style, so its mark disappears. The rest is left out of the look by
// `canSay` and therefore must not be cleared from the paragraph, or it would be lost from both.
test.each([
  ['a numbered heading', 'h2', { level: 2, numbered: 1, indent: 38, textIndent: -38 }, []],
  ['text', 'p', { indent: 20, shading: '#ffff00' }, [{ type: 'bold' }]],
])('what the style of %s cannot say stays with the paragraph', (_name, id, attrs, marks) => {
  open(block('words', attrs, [...marks, { type: 'textStyle', attrs: { fontSize: '18pt' } }]))
  const look = styleFromSelection(editor.state, layout, id)
  expect(look.size).toBe(18)
  leaveSelectionToStyle(editor, id, look)
  expect(editor.state.doc.firstChild?.attrs).toMatchObject(attrs)
  expect(marksOf()).toEqual(marks)
})

test('a style made from a heading says all of its look', () => {
  open(block('words', { level: 1 }))
  // With no target, a heading gives its full look, because the new style does not begin from that
  // heading. Plain text gives only its differences from the body, here none.
  const look = styleFromSelection(editor.state, layout)
  expect(look.size).toBeGreaterThan(11)
  expect(look.color).toMatch(/^#/)
  open(block('words', {}))
  expect(styleFromSelection(editor.state, layout)).toEqual({})
})

// Two of the three headings are justified, so that counts as how the headings were set and is
// cleared for the style to decide. The centred title differs from them and keeps its own.
test('a change of a style reaches paragraphs that were all set otherwise, but not the odd one', () => {
  const justified = { level: 1, textAlign: 'justify' }
  open(block('one', justified), block('two', justified), block('title', { level: 1, textAlign: 'center' }))
  reachParagraphs(editor, 'h1', ['align'])
  expect(editor.state.doc.children.slice(0, 3).map(({ attrs }) => attrs.textAlign)).toEqual([
    null,
    null,
    'center',
  ])
})

// Right for Arabic and left for English both mean the side where the text begins, so they are
// cleared together. The last paragraph is Arabic set to the left, a choice of its own, and stays.
test('it reaches text of both sides where a file says of each paragraph that it begins at its own', () => {
  const [right, left] = [{ textAlign: 'right' }, { textAlign: 'left' }]
  open(block('نص عربي طويل', right), block('English', left), block('سطر', right), block('يسار', left))
  reachParagraphs(editor, 'p', ['align'])
  expect(editor.state.doc.children.slice(0, 4).map(({ attrs }) => attrs.textAlign)).toEqual([
    null,
    null,
    null,
    'left',
  ])
})

test('odd words, empty lines and short cells do not keep a style from its text, nor lose their own look', () => {
  const sized = (fontSize: string) => [{ type: 'textStyle', attrs: { fontSize } }]
  // 14pt covers 20 characters and 20pt only three, so the first is taken for the size of the text
  // and the second for an exception.
  const mixed = block('most of these words ', {}, sized('14pt'))
  mixed.content?.push({ type: 'text', text: 'odd', marks: sized('20pt') })
  const centred = { textAlign: 'center' }
  // By number, the two centred paragraphs would outweigh the one long text, though they hold a
  // single character each; the empty ones hold none.
  open(mixed, { type: 'paragraph' }, { type: 'paragraph' }, block('1', centred), block('2', centred))
  reachParagraphs(editor, 'p', ['size', 'align'])
  // The fourth block is the first of the centred ones, after the mixed text and two empty
  // paragraphs.
  const [first, , , cell] = editor.state.doc.children
  expect(first.children.map(({ marks }) => marks[0]?.attrs.fontSize)).toEqual([undefined, '20pt'])
  expect(cell.attrs.textAlign).toBe('center')
})

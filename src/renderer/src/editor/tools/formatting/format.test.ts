// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import type { EditorContext } from '../../actions'
import { runCommand } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout/model'
import type { MarkJson, NodeJson } from '../../schema'
import { openClient, openEditor } from '../../testing/clients'
import { select, type } from '../../testing/edits'
import { PARAGRAPH_COMMANDS, TEXT_COMMANDS } from './commands'
import { fromCm, fromPoints, inCm, inPoints } from './lengths'
import { selectionLook } from './look'
import { applyParagraph, paragraphValues } from './ParagraphDialog'
import { shownLook } from './selectionLook'
import { clearFormatting, nextSize, setTextStyle } from './text'

const text = (value: string, ...marks: MarkJson[]): NodeJson => ({ type: 'text', text: value, marks })
const block = (type: string, content: NodeJson[], attrs = {}): NodeJson => ({ type, attrs, content })

/**
 * Shared by the tests and replaced by each call of open, so that afterEach can destroy it. A test
 * that makes its editor another way has to assign it here too.
 */
let editor: ReturnType<typeof openEditor>
/**
 * Only the editor and the layout are real in this context; the cast hides the rest. A test whose
 * command shows a message or opens a dialog must supply that action itself.
 */
const open = (...content: NodeJson[]) => {
  editor = openEditor({ type: 'doc', content })
  return { editor, actions: { layout: DEFAULT_LAYOUT } } as unknown as EditorContext
}
afterEach(() => editor.destroy())

test('the look is that of all selected text, with the font of its start', () => {
  open(
    block('paragraph', [
      text(
        'one',
        { type: 'bold' },
        { type: 'textStyle', attrs: { fontSize: '13pt', fontFamily: '"Arial", serif' } },
      ),
      text(' two', { type: 'bold' }, { type: 'italic' }),
    ]),
  )
  // Position 0 is before the paragraph and 1 before its first letter, so 1 to 8 covers the seven
  // characters of "one two".
  select(editor, 1, 8)
  // Italic covers only " two" and is therefore missing from the look.
  expect(Object.keys(selectionLook(editor.state).marks)).toEqual(['bold'])
  expect(shownLook(editor.state, DEFAULT_LAYOUT)).toMatchObject({ font: 'Arial', size: 13 })
  // 13 is not among the offered sizes and goes to its neighbours, 14 and 12. Past 72 and below 8
  // there is no next size.
  expect([nextSize(13, 1), nextSize(13, -1), nextSize(72, 1), nextSize(8, -1)]).toEqual([
    14,
    12,
    undefined,
    undefined,
  ])
})

test('in several sizes each letter grows from its own', () => {
  const context = open(
    block('paragraph', [text('o'), text('ne', { type: 'textStyle', attrs: { fontSize: '16pt' } })]),
  )
  select(editor, 1, 4)
  TEXT_COMMANDS.growFont.run(context)
  // The first letter had no size and started from the 11 points of the design, which leads to 12,
  // while 16 leads to 18. Each piece has a single mark, so the first one is its text style.
  const sizes = editor.state.doc.firstChild!.children.map(({ marks }) => marks[0].attrs.fontSize)
  expect(sizes).toEqual(['12pt', '18pt'])
})

test('text without a size of its own shows that of the design', () => {
  open(block('heading', [text('Title')], { level: 1 }), block('paragraph', [text('x')]))
  // Position 2 is inside "Title". The heading takes up 0 to 7, so 8 is just before the "x" of the
  // paragraph.
  select(editor, 2)
  const heading = shownLook(editor.state, DEFAULT_LAYOUT)
  select(editor, 8)
  expect(shownLook(editor.state, DEFAULT_LAYOUT).size).toBe(11)
  expect(heading.size).toBeGreaterThan(11)
})

test('clearing the formatting keeps comments, revisions and links', () => {
  const kept = [
    { type: 'comment', attrs: { id: 'c1' } },
    { type: 'link', attrs: { href: 'https://example.com' } },
  ]
  open(
    block('paragraph', [
      text('words', { type: 'bold' }, { type: 'highlight', attrs: { color: '#fff59d' } }, ...kept),
    ]),
  )
  select(editor, 1, 6)
  clearFormatting(editor)
  // Sorted by name, so that the test does not depend on the order in which the schema keeps its
  // marks.
  expect(
    editor.state.doc
      .nodeAt(1)
      ?.marks.map(({ type }) => type.name)
      .sort(),
  ).toEqual(['comment', 'link'])
})

test('taking a colour away leaves no empty style behind', () => {
  open(block('paragraph', [text('words', { type: 'textStyle', attrs: { color: 'rgb(1, 2, 3)' } })]))
  select(editor, 1, 6)
  setTextStyle(editor, { color: null })
  // The colour was all the mark held, so the whole mark has to go, not stay with a null colour.
  expect(editor.state.doc.nodeAt(1)?.marks).toEqual([])
})

test('the format painter paints once, on the next selected text', async () => {
  const context = open(
    block('paragraph', [text('bold', { type: 'bold' }), text(' plain')]),
    block('paragraph', [text('slanted', { type: 'italic' })]),
  )
  const painter = TEXT_COMMANDS.formatPainter
  // Stands for the end of a selection by mouse. The wait gives the painter time to act after the
  // event before anything is expected.
  const release = async () => {
    editor.view.dom.dispatchEvent(new Event('pointerup'))
    await new Promise(resolve => setTimeout(resolve, 60))
  }
  select(editor, 5) // at the end of the bold text
  runCommand(painter, context)
  // Letting go with nothing selected must not use the painter up, so it is still active
  // afterwards.
  await release()
  expect(painter.active(context)).toBe(true)
  // The first paragraph has ten letters and ends at 12, which puts "slanted" at 13 to 20.
  select(editor, 13, 20)
  await release()
  // Bold is the only mark left: painting replaces the formatting that was there, here the italic,
  // and does not add to it.
  expect(editor.state.doc.lastChild?.firstChild?.marks.map(({ type }) => type.name)).toEqual(['bold'])
  expect(painter.active(context)).toBe(false)
})

test('a command is an undo step of its own, however fast it comes between letters', () => {
  const client = openClient('Sara')
  editor = client.editor
  type(editor, 'words')
  select(editor, 1, 6)
  runCommand(TEXT_COMMANDS.bold, { editor, actions: { layout: DEFAULT_LAYOUT } } as EditorContext)
  select(editor, 6)
  type(editor, '!')
  // Each undo takes back one thing: first the "!", then the bold, then the word itself. Had the
  // command merged with the typing, bold and letters would vanish together.
  const states = [0, 1, 2].map(() => {
    editor.commands.undo()
    const first = editor.state.doc.firstChild?.firstChild
    return [first?.text, first?.marks.length]
  })
  expect(states).toEqual([
    ['words', 1],
    ['words', 0],
    [undefined, undefined],
  ])
  client.close()
})

test('a direction pressed twice goes back to that of the text, and indents lift list items', () => {
  const item = (value: string) => block('listItem', [block('paragraph', [text(value)])])
  const context = open(block('paragraph', [text('x')]), block('bulletList', [item('a'), item('b')]))
  select(editor, 1)
  const { rightToLeft, indent, bullets } = PARAGRAPH_COMMANDS
  runCommand(rightToLeft, context)
  expect(editor.state.doc.firstChild?.attrs.dir).toBe('rtl')
  // From the first paragraph into the first item of the list: one already has the direction, the
  // other does not.
  select(editor, 1, 8)
  runCommand(rightToLeft, context) // where some have it, the others get it
  expect(editor.state.doc.firstChild?.attrs.dir).toBe('rtl')
  // The second child is the list, which carries the direction in its own attributes.
  expect(editor.state.doc.child(1).attrs.dir).toBe('rtl')
  runCommand(rightToLeft, context)
  expect(editor.state.doc.firstChild?.attrs.dir).toBe('auto')
  select(editor, 1)
  runCommand(indent, context)
  expect(editor.state.doc.firstChild?.attrs.indent).toBe(48)
  // Just after the "b", in the second item.
  select(editor, 12)
  expect(bullets.active(context)).toBe(true)
  runCommand(indent, context)
  // The second item now lies in a sublist within the first, so the outer list has one direct child
  // left.
  expect(editor.state.doc.child(1).childCount).toBe(1)
})

test('the alignment buttons show where a paragraph stands, also when nobody aligned it', () => {
  const item = block('listItem', [block('paragraph', [text('Latin')])])
  const lines = [block('paragraph', [text('abc')]), block('paragraph', [text('نص')])]
  const context = open(...lines, block('bulletList', [block('listItem', [lines[1]]), item]))
  const shown = (pos: number) => {
    select(editor, pos)
    return (['alignLeft', 'alignRight'] as const).find(name => PARAGRAPH_COMMANDS[name].active(context))
  }
  // 1 is in "abc", 6 in the Arabic paragraph and 19 in "Latin", the second item. That one still
  // counts as right, because the first item of its list is Arabic and the bullets stand on that
  // side.
  expect([1, 6, 19].map(shown)).toEqual(['alignLeft', 'alignRight', 'alignRight'])
  const dated = open(lines[0], block('paragraph', [text('12.5.2026')])) // which follows the text above it
  select(editor, 6)
  // Digits and dots give no side of their own, so the date stands on the left like "abc" before
  // it.
  expect(PARAGRAPH_COMMANDS.alignLeft.active(dated)).toBe(true)
})

test('a heading stays one whatever list is chosen, and the user is told why', () => {
  const told: string[] = []
  const context = open(block('heading', [text('Title')], { level: 1 }), block('paragraph', [text('x')]))
  context.actions.toast = words => void told.push(words)
  select(editor, 2)
  for (const name of ['bullets', 'numbers', 'tasks'] as const) runCommand(PARAGRAPH_COMMANDS[name], context)
  expect(editor.state.doc.firstChild?.type.name).toBe('heading')
  // One message for each kind of list tried, and none of the three turned the heading into an
  // item.
  expect(told).toHaveLength(3)
})

test('a list made of a whole page leaves out its headings, and goes the way it came', () => {
  const line = (words: string) => block('paragraph', [text(words)])
  const heading = (words: string) => block('heading', [text(words)], { level: 1 })
  const context = open(heading('A'), line('a'), line('b'), heading('B'), line('c'))
  context.actions.toast = () => undefined
  const names = () => editor.state.doc.children.slice(0, 5).map(({ type }) => type.name)
  editor.commands.selectAll()
  const before = names()
  runCommand(PARAGRAPH_COMMANDS.bullets, context)
  // "a" and "b" are neighbours and share one list; the heading between them and "c" makes a second
  // list necessary.
  expect(names().slice(0, 4)).toEqual(['heading', 'bulletList', 'heading', 'bulletList'])
  expect(editor.state.doc.child(1).childCount).toBe(2)
  editor.commands.setListStyle('bulletList', 'square')
  // The selection still spans everything, so the style must reach the second list too, not just
  // the one where the selection starts.
  expect(editor.state.doc.child(3).attrs.listStyle).toBe('square')
  runCommand(PARAGRAPH_COMMANDS.bullets, context)
  expect(names()).toEqual(before)
})

test('the paragraph dialog writes back what it shows, and what was changed', () => {
  const attrs = { indent: 48, textIndent: -19, spaceAfter: 12, lineHeight: 1.5, noWidow: true }
  open(block('paragraph', [text('x')], attrs))
  select(editor, 1)
  const values = paragraphValues(editor, DEFAULT_LAYOUT)
  // At 96 pixels to the inch, 48 px are 1.27 cm and -19 px come to -0.5 cm; 12 px of space are 9
  // points. noWidow is the reverse of the question asked, so true reads as "no".
  expect(values).toMatchObject({ indent: '1.27', first: '-0.5', after: '9', line: '1.5', widow: 'no' })
  // The same object on both sides means that nothing was changed, so the attributes must come
  // through untouched, without a trip through the rounding.
  applyParagraph(editor, DEFAULT_LAYOUT, values, values)
  expect(editor.state.doc.firstChild?.attrs).toMatchObject(attrs)
  // Entries at the edges: an empty indent and a line height of 0 clear their attributes, whereas a
  // negative space stops at 0, which is a value of its own.
  const changed = { ...values, indent: '', after: '-3', line: '0', align: 'center', widow: 'yes' }
  applyParagraph(editor, DEFAULT_LAYOUT, changed, values)
  expect(editor.state.doc.firstChild?.attrs).toMatchObject({
    indent: null,
    spaceAfter: 0,
    lineHeight: null,
    textAlign: 'center',
    noWidow: null,
  })
  // Somebody else has turned it while the dialog was open.
  editor.commands.setTextAlign('left')
  // Both sides say "center", so the alignment counts as untouched and the "left" set meanwhile
  // survives. Only keepLines differs and is written.
  applyParagraph(editor, DEFAULT_LAYOUT, { ...changed, keepLines: 'yes' }, changed)
  expect(editor.state.doc.firstChild?.attrs).toMatchObject({ textAlign: 'left', keepLines: true })
})

test('the paragraph dialog leaves it to headings to keep with their text', () => {
  open(block('heading', [text('x')]), block('paragraph', [text('y')]))
  // From the heading into the paragraph after it, so that both get what the form writes.
  select(editor, 1, 5)
  const kept = () => editor.state.doc.children.slice(0, 2).map(({ attrs }) => attrs.keepNext)
  const values = paragraphValues(editor, DEFAULT_LAYOUT)
  applyParagraph(editor, DEFAULT_LAYOUT, values, values)
  expect(kept()).toEqual([null, null])
  applyParagraph(editor, DEFAULT_LAYOUT, { ...values, keepNext: 'no' }, values)
  // The form showed "yes" because of the heading, so "no" is a real change. It is stored as false,
  // since null would let the heading go on keeping with its text.
  expect(kept()).toEqual([false, false])
})

// The two conversions differ at zero: 0 cm gives null, so the style decides, while 0 points stays
// 0. One centimetre is 37.8 px, rounded to 38, and 6 points are 8 px.
test.each([
  [fromCm, '1', 38],
  [fromCm, '1,9', 38],
  [fromCm, '0', null],
  [fromCm, 'x', null],
  [fromPoints, '6', 8],
  [fromPoints, '0', 0],
  [fromPoints, '', null],
  [inCm, undefined, '0'],
  [inPoints, null, ''],
])('lengths as people write them: %o of %o', (convert, given, expected) => {
  expect((convert as (value: unknown) => unknown)(given)).toBe(expected)
})

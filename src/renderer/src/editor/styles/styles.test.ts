// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Deletion as DeletingKeys } from '../input/deletion'
import { insertTyped } from '../input/insertTyped'
import { paragraphExtensions } from '../paragraph'
import { setReferenceContext } from '../references/context'
import { LineNumbers } from '../schema/lineNumbers'
import { openClient } from '../testing/clients'
import { press, type as typeLetters } from '../testing/edits'
import { openEditor, paragraph, placeOf } from '../testing/plainEditor'
import {
  applyNamedStyle,
  cleanNamedStyles,
  currentStyleId,
  flattenNamedStyles,
  forgetStyle,
  type NamedStyle,
  namedStylesCss,
  otherNumbersCss,
  QUICK_STYLES,
  stylesExtensions,
  withStyleAlignment,
  wordParagraphStyles,
} from './index'

/**
 * The id and name are the least that cleanNamedStyles accepts, since style({}) comes through it
 * unchanged. The fields are spread last, so a case can take another id, such as 'h1' or 'p', in
 * place of 'a'.
 */
const style = (fields: object): NamedStyle => ({ id: 'a', name: 'A', ...fields })

test.each<[string, unknown, unknown]>([
  ['refuses what is no list', { length: 1 }, []],
  ['skips entries that are none', [null, 5, 'x', {}, { id: 'a' }, { id: 'a-b', name: 'x' }], []],
  [
    'lets the first accepted entry keep its id',
    [
      { id: 'a', name: ' ' },
      { id: 'a', name: 'one' },
      { id: 'a', name: 'two' },
    ],
    [{ id: 'a', name: 'one' }],
  ],
  [
    'pulls numbers into their range',
    [style({ size: 0, line: 0.2, indent: -900, before: 0, after: 5000 })],
    [style({ size: 1, line: 0.5, indent: -500, before: 0, after: 1000 })],
  ],
  [
    'drops what could break out of a style sheet',
    [style({ font: 'A"; } body {', color: 'red', shading: '#fff', size: '12', align: 'start', bold: 1 })],
    [style({})],
  ],
  ['keeps fonts of any script', [style({ font: 'نسخ Times-2' })], [style({ font: 'نسخ Times-2' })]],
  [
    'cuts a long name after trimming it',
    [{ id: 'a', name: `  ${'n'.repeat(70)}` }],
    [{ id: 'a', name: 'n'.repeat(60) }],
  ],
  ['looks at the first 200 only', [...Array(200).fill(null), style({})], []],
])('cleanNamedStyles %s', (_name, stored, cleaned) => {
  // toEqual takes a key that is undefined for one that is absent, so a dropped field may be
  // either.
  expect(cleanNamedStyles(stored)).toEqual(cleaned)
})

// An id of a built-in style gives no rule at all, even with a field set. For a user style, false
// is a value of its own: bold false must write weight 400, or the bold of a surrounding rule would
// show through, while underline false writes nothing.
test('the style sheet dresses the user styles and leaves the built-in ones to the design', () => {
  expect(namedStylesCss([style({ id: 'h1', bold: true })])).toBe('')
  expect(namedStylesCss([style({ bold: false, underline: false, before: 12 })])).toBe(
    '.doc-content p[data-nstyle="a"] { font-weight: 400; margin-top: 12pt }',
  )
})

// Only the first result is looked at here, the one of the user style with the id 'a', which comes
// back with the prefix NS.
test('Word gets a paragraph style in its own units', () => {
  const [word] = wordParagraphStyles([
    style({
      size: 10.5,
      bold: false,
      underline: false,
      color: '#aabbcc',
      line: 1.15,
      indent: 48,
      align: 'left',
      shading: '#fff2cc',
    }),
    style({ id: 'h1', size: 30 }),
  ])
  // The size is in half points, so 10.5 gives 21. The line is in 240ths, so 1.15 gives 276. The
  // indent is in twentieths of a point, and 48 pixels are 36 points, so it gives 720. Colours lose
  // their # and are in capitals. Bold false is written out, whereas underline false leaves no key.
  expect(word).toEqual({
    id: 'NSa',
    name: 'A',
    basedOn: 'Normal',
    next: 'NSa',
    quickFormat: true,
    run: { size: 21, bold: false, color: 'AABBCC' },
    paragraph: { line: 276, indentStart: 720, shading: 'FFF2CC', align: 'left' },
  })
})

// Three cases in one document: a paragraph that leaves the alignment to its style, one with the
// same style and an alignment of its own, and a heading inside a quotation, which names no style
// and is matched by its level.
test('alignments of styles go on paragraphs without their own', () => {
  const doc = {
    type: 'doc' as const,
    content: [
      paragraph('one', { namedStyle: 'a' }),
      paragraph('two', { namedStyle: 'a', textAlign: 'right' }),
      { type: 'blockquote', content: [{ type: 'heading', attrs: { level: 2 } }] },
    ],
  }
  // The heading of level 2 is found under the id 'h2', so built-in styles count here too, and the
  // walk goes down into the quotation to reach it.
  const aligned = withStyleAlignment(doc, [style({ align: 'center' }), style({ id: 'h2', align: 'left' })])
  expect(aligned.content[0].attrs?.textAlign).toBe('center')
  expect(aligned.content[1].attrs?.textAlign).toBe('right')
  expect(aligned.content[2].content?.[0].attrs?.textAlign).toBe('left')
  // toBe asks for the very same object: where no style has an alignment, the document is handed
  // back and not copied.
  expect(withStyleAlignment(doc, [style({ bold: true })])).toBe(doc)
  // The list has no entry for 'a' now, so the first paragraph falls back on the style 'p' of plain
  // text. The second one keeps its own 'right' here as well.
  const justified = withStyleAlignment(doc, [style({ id: 'p', align: 'justify' })])
  expect(justified.content.slice(0, 2).map(({ attrs }) => attrs?.textAlign)).toEqual(['justify', 'right'])
})

// What is nearest to the text wins: a mark on the letters or an attribute of the paragraph stays,
// and the style only fills the gaps.
test('a flattened style fills what the paragraph and its text leave open', () => {
  const text = {
    type: 'text',
    text: 'x',
    marks: [{ type: 'bold' }, { type: 'textStyle', attrs: { color: '#111111' } }],
  }
  const doc = {
    type: 'doc' as const,
    content: [{ type: 'paragraph', attrs: { namedStyle: 'a', spaceAfter: 3 }, content: [text] }],
  }
  // Before and after are in points here, and the attributes of the paragraph in pixels, so before
  // 12 becomes spaceBefore 16. After 9 is ignored, because the paragraph has spaceAfter 3. The
  // look has no line, so lineHeight stays null.
  const look = style({ before: 12, after: 9, bold: true, italic: true, size: 14, color: '#222222' })
  const [flat] = flattenNamedStyles(doc, [look]).content
  expect(flat.attrs).toMatchObject({ namedStyle: null, spaceBefore: 16, spaceAfter: 3, lineHeight: null })
  // Bold is there already and is not added a second time. The textStyle mark is filled in place:
  // its colour stays #111111, and the size it lacked becomes 14pt. Italic is new and comes last.
  expect(flat.content?.[0].marks).toEqual([
    { type: 'bold' },
    { type: 'textStyle', attrs: { color: '#111111', fontFamily: null, fontSize: '14pt' } },
    { type: 'italic' },
  ])
})

// One line is plain, one is centred and one is in a list, so that the same calls are tried on text
// with settings of its own and on text that lies deeper.
test('styles are applied, read and forgotten', () => {
  const editor = openEditor(
    '<p>one</p><p style="text-align: center">two</p><ul><li><p>item</p></li></ul>',
    stylesExtensions,
  )
  editor.commands.selectAll()
  applyNamedStyle(editor, 'u1')
  expect(currentStyleId(editor)).toBe('u1')
  // The first paragraph takes up 0 to 5, and the letters of the second begin at 6, so 8 lies
  // behind its second letter. Both lines are touched and the list is not.
  editor.commands.setTextSelection({ from: 1, to: 8 })
  applyNamedStyle(editor, 'h2')
  // A built-in heading style is the type and level of the block and no named style, so u1 has to
  // go from namedStyle. The centring was set on the line itself and stays.
  expect(editor.getJSON().content.slice(0, 2)).toMatchObject([
    { type: 'heading', attrs: { level: 2, namedStyle: null } },
    { type: 'heading', attrs: { level: 2, namedStyle: null, textAlign: 'center' } },
  ])
  expect(currentStyleId(editor)).toBe('h2')
  // Both headings have lost u1 by now and the selection is still on them, so whatever has it left
  // is outside the selection. Searching the whole JSON as text finds it at any depth.
  forgetStyle(editor, 'u1')
  expect(JSON.stringify(editor.getJSON())).not.toContain('u1')
})

// The size that most letters share counts as the look of the whole line and is left to the heading
// style. A size that only a few odd letters have was chosen for them and stays.
test('a heading has the size of its style, but for odd words', () => {
  const sized = (size: string, text: string) =>
    `<span style="font-size: ${size}; color: #ff0000">${text}</span>`
  const editor = openEditor(
    `<p>${sized('14pt', 'The first chapter')}${sized('20pt', '!')}</p>`,
    stylesExtensions,
  )
  applyNamedStyle(editor, 'h1')
  // The sentence of 17 letters loses its 14pt and keeps its red, and the single "!" keeps 20pt.
  // The two runs still differ in their marks, so they remain two text nodes.
  const marks = editor.state.doc.firstChild!.children.map(({ marks }) => marks[0].attrs)
  expect(marks).toMatchObject([{ fontSize: null, color: '#ff0000' }, { fontSize: '20pt' }])
})

// The pasted line comes before and after a heading, so the selection has lines with a look of
// their own on both sides of one without.
test("text from a web page takes what the user's own style says, and no style takes what was set on text beside that", () => {
  const look = 'font-family: Georgia; font-size: 12pt; color: #7a1f1f'
  const line = `<p style="line-height: 1.6; text-align: center"><span style="${look}">Walid Ghanem<sup>5</sup>, <b>Priya</b> Raman</span></p>`
  const editor = openEditor(`${line}<h1>One</h1>${line}`, stylesExtensions)
  const namedStyles = [{ id: 'u1', name: 'Body', font: 'Amiri', size: 14, line: 1.5 }]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ namedStyles }) })
  // Gives each block as its line height, its alignment and one word list for each run of text. A
  // textStyle mark is shown by its size, or by its colour where it has no size, so a size that
  // goes away lets the red come to light. Other marks are shown by their names. The type of the
  // block is not told.
  const shown = () =>
    editor.state.doc.children.map(({ attrs, children }) => [
      ...[attrs.lineHeight, attrs.textAlign],
      ...children.map(({ marks }) =>
        marks.map(({ type, attrs }) => attrs.fontSize ?? attrs.color ?? type.name).join(),
      ),
    ])
  const before = shown()
  editor.commands.selectAll()
  // Plain text has no settings of its own here, so there is nothing to take the place of the web
  // look. Twice, because a second call on lines that are plain already must not strip them either.
  applyNamedStyle(editor, 'p')
  applyNamedStyle(editor, 'p')
  expect(shown()).toEqual(before)
  applyNamedStyle(editor, 'u1')
  const red = '#7a1f1f'
  // The user style sets font, size and line height, and only these go from the lines: lineHeight
  // is null and the colour shows in place of the size. Centring, superscript, bold and red are
  // nothing the style speaks of, and they stay.
  const taken = [null, 'center', red, `${red},superscript`, red, `${red},bold`, red]
  expect(shown()).toEqual([taken, [null, null, ''], taken])
  // This size is set after the style, on lines that have it already. Choosing the same style again
  // must not take it for an old look and remove it.
  editor.commands.setMark('textStyle', { fontSize: '10pt' })
  const small = shown()
  applyNamedStyle(editor, 'u1')
  expect(shown()).toEqual(small)
})

// The list is cut in two by the heading, so the second block of the document is the one to watch.
// slice leaves out what may follow it.
test('the keys of headings work in a list as the styles do, pressed twice as well', () => {
  const editor = openEditor('<ol><li><p>a</p></li><li><p>b</p></li></ol>', [
    ...paragraphExtensions,
    ...stylesExtensions,
  ])
  // List, item and paragraph each take one place to open, so the letter of the second item begins
  // at 8.
  editor.commands.setTextSelection(8)
  const types = () =>
    editor
      .getJSON()
      .content.map(({ type }) => type)
      .slice(0, 2)
  editor.commands.keyboardShortcut('Mod-Alt-1')
  expect(types()).toEqual(['orderedList', 'heading'])
  // The key sets the style and does not toggle it: a second press leaves the heading a heading.
  // Going back to text needs the key with 0.
  editor.commands.keyboardShortcut('Mod-Alt-1')
  expect(types()).toEqual(['orderedList', 'heading'])
  editor.commands.keyboardShortcut('Mod-Alt-0')
  expect(types()).toEqual(['orderedList', 'paragraph'])
})

// The words and the key press follow each other at once, which an undo manager that joins quick
// changes would take for one step. The first undo must give back exactly the typed state and the
// second the state before it.
test.each(['Mod-Alt-1', 'Mod-Alt-f'])('undo of %s leaves the words that were typed just before', key => {
  const { editor, undoManager, close } = openClient('a')
  const before = editor.getJSON()
  typeLetters(editor, 'abc')
  const typed = editor.getJSON()
  editor.commands.keyboardShortcut(key)
  // Makes sure that the key did change something. Otherwise the first undo would already be the
  // one of the typed words.
  expect(editor.getJSON()).not.toEqual(typed)
  undoManager.undo()
  expect(editor.getJSON()).toEqual(typed)
  undoManager.undo()
  expect(editor.getJSON()).toEqual(before)
  close()
})

// The block moves up to the top of the document and changes its type, and its direction has to
// come along, or the line would turn round.
test('a heading style takes an item out of its list', () => {
  const editor = openEditor('<ul><li><p dir="rtl">item</p></li></ul>', [
    ...paragraphExtensions,
    ...stylesExtensions,
  ])
  editor.commands.setTextSelection(4)
  applyNamedStyle(editor, 'h1')
  expect(editor.getJSON().content[0]).toMatchObject({ type: 'heading', attrs: { level: 1, dir: 'rtl' } })
})

// The expected outline is written as nested names, with the number a list starts at behind "ol".
// Once a heading stands in the middle, the rest of the list has to start where the part before it
// ended: with "b" as a heading, "a" is 1 and "c" is 2. With "a" as a heading nothing is left
// before "b", which then starts at 1. An inner clause such as "a1" becomes a heading inside the
// item of "a", and "a2" starts a new inner list below it.
test.each([
  ['a', 'h1(a) ol1(li(p(a1)) li(p(a2))) ol1(li(p(b)) li(p(c)))'],
  ['b', 'ol1(li(p(a) ol1(li(p(a1)) li(p(a2))))) h1(b) ol2(li(p(c)))'],
  ['a2', 'ol1(li(p(a) ol1(li(p(a1))))) h1(a2) ol2(li(p(b)) li(p(c)))'],
  ['a1', 'ol1(li(p(a) h1(a1) ol1(li(p(a2)))) li(p(b)) li(p(c)))'],
])('the clauses around "%s" keep their levels and numbers when it becomes a heading', (words, expected) => {
  const inner = '<ol><li><p>a1</p></li><li><p>a2</p></li></ol>'
  const html = `<ol><li><p>a</p>${inner}</li><li><p>b</p></li><li><p>c</p></li></ol>`
  const editor = openEditor(html, [...paragraphExtensions, ...stylesExtensions])
  // Setting the selection changes no positions, so it may be done during the walk. The whole text
  // of a block is compared, so "a" does not match "a1".
  editor.state.doc.descendants((node, pos) => {
    if (node.isTextblock && node.textContent === words) editor.commands.setTextSelection(pos + 1)
  })
  applyNamedStyle(editor, 'h1')
  const names: Record<string, string> = { orderedList: 'ol', listItem: 'li', heading: 'h1', paragraph: 'p' }
  // A text node gives its letters, and any other node its short name, its start if it has one, and
  // its children in brackets. All headings are called h1, which is enough as that is the only
  // style applied here.
  const told = (node: PmNode): string =>
    node.isText
      ? node.text!
      : `${names[node.type.name]}${node.attrs.start ?? ''}(${node.children.map(told).join(' ')})`
  // The editor has an empty paragraph behind the last block, which is told as p().
  expect(editor.state.doc.children.map(told).join(' ')).toBe(`${expected} p()`)
})

// Here the command of the framework makes the heading and not applyNamedStyle, so the style has to
// be dropped whichever way the type changes. The second line shows that only the changed block is
// concerned.
test('a block that becomes a heading in any way drops its style', () => {
  const editor = openEditor('<p data-nstyle="u1">one</p><p data-nstyle="u1">two</p>', stylesExtensions)
  editor.commands.setTextSelection(2)
  editor.commands.toggleHeading({ level: 3 })
  expect(editor.getJSON().content.map(({ type, attrs }) => [type, attrs?.namedStyle])).toEqual([
    ['heading', null],
    ['paragraph', 'u1'],
  ])
})

// Headings of the file wear their number in an attribute along with the indents that make room for
// it. A change of style has to find the right number for the new level and take both on or off
// together.
test('a number of a Word file belongs to the level of its heading, and goes with it', () => {
  const [first, second] = ['0|decimal|%1', '1|decimal,decimal|%1.%2']
  const room = { indent: 29, textIndent: -29 }
  const heading = (text: string, level: number, numbered: string | null) => ({
    ...paragraph(text, { level, numbered, ...(numbered && room) }),
    type: 'heading',
  })
  // 'Title' is a heading of level 1 without a number and comes before 'One', so looking at the
  // first heading of a level alone would give the wrong answer for level 1.
  const content = [
    heading('Title', 1, null),
    heading('One', 1, first),
    heading('A', 2, second),
    paragraph('b'),
  ]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  // Reads the number of a line and checks on the way that its hanging indent goes with it: -29
  // with a number, null without one.
  const numberOf = (text: string) => {
    const { numbered, textIndent } = editor.state.doc.resolve(placeOf(editor, text)).parent.attrs
    expect([text, textIndent]).toEqual([text, numbered ? room.textIndent : null])
    return numbered
  }
  const apply = (text: string, style: string) => {
    editor.commands.setTextSelection(placeOf(editor, text))
    applyNamedStyle(editor, style)
    return numberOf(text)
  }
  const third = '2|decimal,decimal,decimal|%1.%2.%3'
  // The settings of the file give levels 2 and 3 the same number on purpose, so that it shows
  // whether a number came from the settings or from a heading in the document.
  const headingNumbers = [2, 3].map(level => ({ level, numbered: third, ...room }))
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ headingNumbers }) })
  // No heading of level 3 is in the document, so the number comes from the settings. Level 4 is in
  // neither of them, and the number that the line had as h3 must go.
  expect([apply('b', 'h3'), apply('b', 'h4')]).toEqual([third, null])
  // The settings would say the third number here, but the heading 'A' of level 2 has the second
  // one, and what the document shows goes first.
  expect(apply('b', 'h2')).toBe(second)
  expect(apply('A', 'h1')).toBe(first)
  expect(apply('A', 'p')).toBe(null)
  expect(apply('A', 'h1')).toBe(first)
  // With the caret behind the heading, Enter starts a line of text. It must not inherit the
  // number, while the heading keeps its own.
  editor.commands.setTextSelection(placeOf(editor, 'A') + 1)
  press(editor, 'Enter')
  editor.commands.insertContent('text')
  expect([numberOf('A'), numberOf('text')]).toEqual([first, null])
  // At the start of a numbered line Backspace takes off the number alone. The text of the first
  // block proves that the line was not joined to 'Title' above it.
  editor.commands.setTextSelection(placeOf(editor, 'One'))
  press(editor, 'Backspace')
  expect([numberOf('One'), editor.state.doc.firstChild!.textContent]).toEqual([null, 'Title'])
  expect(apply('One', 'h1')).toBe(first)
})

// Typing a number in front of the first heading changes what the count begins with, and the typed
// signs vanish. In front of a later heading they are ordinary text.
test('the headings of a document begin with the number that is typed before the first one', () => {
  const numbered = ['0|decimal|%1.', '1|decimal,decimal|%1.%2']
  const heading = (text: string, level: number, numberFrom?: string) => ({
    ...paragraph(text, { level, numbered: numbered[level - 1], numberFrom }),
    type: 'heading',
  })
  const content = [heading('Two', 1, '2'), heading('A', 2), heading('Three', 1), paragraph('text')]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  // Types letter by letter, since the number is known for one only when its last sign comes. A new
  // LineNumbers is made for each reading, because it goes on counting from one call of next to
  // another.
  const typeBefore = (text: string, number: string) => {
    editor.commands.setTextSelection(placeOf(editor, text))
    for (const letter of number) typeLetters(editor, letter)
    const numbers = new LineNumbers()
    return editor.state.doc.children.map(({ attrs, textContent }) =>
      attrs.numbered ? `${numbers.next(attrs)} ${textContent}` : textContent,
    )
  }
  // The headings that follow move along with the first: 'A' becomes 3.1 and 'Three' becomes 4,
  // though neither of them was touched.
  expect(typeBefore('Two', '3. ')).toEqual(['3. Two', '3.1 A', '4. Three', 'text'])
  expect(typeBefore('Three', '9. ')).toEqual(['3. Two', '3.1 A', '4. 9. Three', 'text'])
  // Without its number the line is still a heading, and typing one brings the numbering back with
  // the new beginning. The digit is an Arabic one and is read as 7.
  editor.commands.setTextSelection(placeOf(editor, 'Two'))
  press(editor, 'Backspace')
  expect(typeBefore('Two', '٧. ')).toEqual(['7. Two', '7.1 A', '8. 9. Three', 'text'])
  // A figure with no dot behind it, such as a year, is part of the title, so the count stays at 7.
  expect(typeBefore('Two', '2030 ')[0]).toBe('7. 2030 Two')
})

// The beginning is stored on one heading only, so it has to move when another heading comes before
// that one or when its bearer is deleted.
test('the number that the headings begin with stays with whichever comes first', () => {
  const heading = (text: string, numberFrom?: string) => ({
    ...paragraph(text, { level: 1, numbered: '0|decimal|%1.', numberFrom }),
    type: 'heading',
  })
  const editor = openEditor(
    { type: 'doc', content: [heading('Soil', '3'), paragraph('text'), heading('Water'), heading('Air')] },
    [...paragraphExtensions, ...stylesExtensions],
  )
  const headings = () => {
    const numbers = new LineNumbers()
    return editor.state.doc.children.flatMap(({ attrs, textContent }) =>
      attrs.numbered ? `${numbers.next(attrs)} ${textContent}` : [],
    )
  }
  expect(headings()).toEqual(['3. Soil', '4. Water', '5. Air'])
  // The new heading brings no beginning of its own. It takes over the 3, and 'Soil' must give it
  // up, or both would be 3.
  editor.commands.insertContentAt(0, heading('Rain'))
  expect(headings()).toEqual(['3. Rain', '4. Soil', '5. Water', '6. Air'])
  // placeOf gives the place of the first letter, and one less is the place before its heading. So
  // whole blocks go, the bearer of the 3 among them, and 'Water' takes it over.
  editor.commands.deleteRange({ from: 0, to: placeOf(editor, 'Water') - 1 })
  expect(headings()).toEqual(['3. Water', '4. Air'])
})

// One document is changed step by step here, so each expectation rests on all the key presses
// before it.
test('clauses of a Word file change their levels by the keys of items, and headings before their first letter', () => {
  const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2', '2|decimal,decimal,lowerLetter|(%3)']
  const at = (level: number) => ({ numbered: levels[level], indent: 48 * (level + 1), textIndent: -48 })
  const content = [
    { ...paragraph('One', { ...at(0), level: 1 }), type: 'heading' },
    paragraph('a', at(1)),
    paragraph('plain'),
    paragraph('b', at(1)),
    paragraph('c', at(1)),
  ]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  // These settings say what a line becomes on each level. The first level belongs to a heading of
  // level 1, so a change to or from it changes the type of the block too.
  const numberLevels = [{ ...at(0), heading: 1 }, at(1), at(2)]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ numberLevels }) })
  const shown = () => {
    const numbers = new LineNumbers()
    return editor.state.doc.children.map(({ attrs, textContent }) =>
      `${attrs.numbered ? numbers.next(attrs) : ''} ${textContent}`.trim(),
    )
  }
  // Puts the caret at an offset from the first letter of the text, presses a key and reads all
  // lines with fresh numbers.
  const enter = (text: string, key: string, at = 0, more = {}) => {
    editor.commands.setTextSelection(placeOf(editor, text) + at)
    press(editor, key, more)
    return shown()
  }
  // Enter at the end of a clause starts an empty one on the same level, and 'c' moves from 1.3 to
  // 1.4. The plain line in between does not break the count.
  expect(enter('b', 'Enter', 1)).toEqual(['1. One', '1.1 a', 'plain', '1.2 b', '1.3', '1.4 c'])
  press(editor, 'Tab')
  editor.commands.insertContent('new')
  expect(shown()).toEqual(['1. One', '1.1 a', 'plain', '1.2 b', '(a) new', '1.3 c'])
  // 'b' goes one level down and becomes (a), so 'new' behind it turns into (b) and 'c' goes back
  // to 1.2.
  expect(enter('b', 'Tab', 1)).toEqual(['1. One', '1.1 a', 'plain', '(a) b', '(b) new', '1.2 c'])
  // An empty clause goes up until it is text; "1." is a heading here.
  enter('new', 'Enter', 3)
  // The Enter before this one made an empty (c). This one moves it up a level to 1.2, and the next
  // makes it 2., under which 'c' is counted as 2.1.
  press(editor, 'Enter')
  expect(shown()).toEqual(['1. One', '1.1 a', 'plain', '(a) b', '(b) new', '1.2', '1.3 c'])
  press(editor, 'Enter')
  expect(shown()).toEqual(['1. One', '1.1 a', 'plain', '(a) b', '(b) new', '2.', '2.1 c'])
  expect(editor.state.selection.$from.parent.attrs.level).toBe(1)
  // Leaving the first level downwards has to turn the heading back into a paragraph, as the second
  // level is one of text.
  press(editor, 'Tab')
  expect(editor.state.selection.$from.parent.type.name).toBe('paragraph')
  // The caret stands before the first letter, where Tab moves a heading down as well. No line of
  // the first level is left then, and the clauses still count from 1.1 on.
  expect(enter('One', 'Tab')).toEqual(['1.1 One', '1.2 a', 'plain', '(a) b', '(b) new', '1.3', '1.4 c'])
  editor.commands.setTextSelection(placeOf(editor, 'c'))
  editor.commands.toggleList('orderedList', 'listItem')
  expect(shown().at(-1)).toBe('c')
  // Bullets take the place of the clause number. The indents made for that number have to go with
  // it, or the item would be set in twice.
  editor.commands.setTextSelection(placeOf(editor, 'b'))
  editor.commands.toggleList('bulletList', 'listItem')
  const { $from } = editor.state.selection
  expect([$from.node(1).type.name, $from.parent.attrs.numbered, $from.parent.attrs.indent]).toEqual([
    'bulletList',
    null,
    null,
  ])
})

// Taking numbers off loses the level, the indent and the format of a line. Putting them on again
// has to win all of these back from the lines around it, until the whole document is equal to what
// it was.
test.each([
  ['further in on each level', 32, false],
  ['all at the margin', 0, false],
  ['between other text', 0, true],
])('clauses whose numbers are taken off and put on again are what they were: %s', (_name, step, isApart) => {
  const levels = ['0|decimal|Article %1:', '1|decimal,decimal|%1-%2', '2|decimal,decimal,lowerLetter|%3)']
  // With a step of 32 the indents are 32, 64 and 96. With 0 all three levels have 32, so the
  // indent cannot tell which level a line was on.
  const attrs = levels.map((numbered, i) => ({ numbered, indent: step * i + 32, textIndent: -32 }))
  const clauses = [0, 0, 1, 2, 1, 0].map((level, i) => paragraph(`line${i}`, attrs[level]))
  const content = clauses.flatMap(clause => (isApart ? [clause, paragraph('text')] : [clause]))
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ numberLevels: attrs }) })
  const before = editor.getJSON()
  // With text between the clauses a longer selection would take in plain lines as well, and the
  // first toggle would not simply take numbers off. So several lines are selected only where the
  // clauses touch.
  const several = isApart ? [] : [['line2', 'line4']]
  for (const [from, to = from] of [['line0'], ['line2'], ['line4'], ['line5'], ...several]) {
    editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + 1 })
    editor.commands.toggleOrderedList()
    // Shows that the first toggle took the number off. Without this, two toggles that do nothing
    // would pass as well.
    expect(editor.state.selection.$from.parent.attrs.numbered).toBeNull()
    editor.commands.toggleOrderedList()
    expect(editor.getJSON()).toEqual(before)
  }
})

// Each press names a line, or two joined by a hyphen, and after a blank the kind of list. 'end'
// takes the level of the line above it and becomes (b). For 'b-c' the plain line in the middle
// joins its neighbours as 1.3, so 'c' moves on to 1.4.
test.each([
  ['off and on again', ['b', 'b'], '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, end'],
  ['on the last line', ['end'], '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, (b) end'],
  ['off and on above others', ['c', 'c'], '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, end'],
  ['off and on at the top', ['One', 'One'], '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, end'],
  ['bullets, then numbers', ['b bullet', 'b'], '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, end'],
  [
    'as 1.1, which they have',
    ['b multilevel', 'end multilevel'],
    '1. One, 1.1 a, 1.2 b, text, 1.3 c, (a) d, (b) end',
  ],
  ['on between two, with these', ['b-c'], '1. One, 1.1 a, 1.2 b, 1.3 text, 1.4 c, (a) d, end'],
])('lines that get numbers beside clauses count with them: %s', (_name, presses, expected) => {
  const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2', '2|decimal,decimal,lowerLetter|(%3)']
  const clause = (text: string, level: number) => paragraph(text, { numbered: levels[level] })
  const [above, below] = [
    [clause('One', 0), clause('a', 1), clause('b', 1)],
    [clause('c', 1), clause('d', 2)],
  ]
  const content = [...above, paragraph('text'), ...below, paragraph('end')]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ numberLevels: levels.map(numbered => ({ numbered })) }),
  })
  for (const press of presses) {
    const [lines, style] = press.split(' ')
    const [from, to = from] = lines.split('-').map(text => placeOf(editor, text))
    // The one more takes in the first letter of the last line, so that this line counts as
    // selected. A single line gets a bare caret.
    editor.commands.setTextSelection(to > from ? { from, to: to + 1 } : from)
    if (style === 'bullet') editor.commands.toggleBulletList()
    else if (style) editor.commands.setListStyle('orderedList', style, true)
    else editor.commands.toggleOrderedList()
  }
  // The numbers are not stored in the lines but counted from the top, so they are worked out only
  // after all presses are done.
  const numbers = new LineNumbers()
  const shown = editor.state.doc.children.map(({ attrs, textContent }) =>
    `${attrs.numbered ? numbers.next(attrs) : ''} ${textContent}`.trim(),
  )
  expect(shown.join(', ')).toBe(expected)
})

// The line before the steps is a warning and the one before that a caption, each with a space
// after of its own. The look has to come from the plain text further up, past both of them.
test('a new line that leaves the steps of a Word file is like its text, and no warning or caption', () => {
  const step = { numbered: '0|decimal|%1.', indent: 32, textIndent: -32, spaceAfter: 0 }
  const content = [
    paragraph('text', { spaceAfter: 8 }),
    paragraph('Figure 1', { caption: 'Figure', spaceAfter: 20 }),
    paragraph('Hot!', { border: 'box', shading: '#ffe0b2', spaceAfter: 12 }),
    paragraph('Open it', step),
  ]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  editor.commands.setTextSelection(placeOf(editor, 'Open it') + 'Open it'.length)
  // The first Enter makes an empty step, the second one takes that out of the numbering.
  press(editor, 'Enter')
  press(editor, 'Enter')
  const { attrs } = editor.state.selection.$from.parent
  const { numbered, caption, border, shading, indent, spaceAfter } = attrs
  // The 8 is from 'text'. A 0 would have stayed from the step, a 12 would come from the warning
  // and a 20 from the caption.
  expect([numbered, caption, border, shading, indent, spaceAfter]).toEqual([null, null, null, null, null, 8])
})

// Clauses may run down a column, one in each row. The neighbour of a line is then in the cell
// above or below and not in the same parent, and the cells with 'x' lie between them in the order
// of the document.
test('a cell that gets a number counts with the clauses in its column', () => {
  const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2']
  const heading = { ...paragraph('One', { level: 1, numbered: levels[0] }), type: 'heading' }
  const clause = (text: string) => paragraph(text, { numbered: levels[1] })
  const rows = [heading, paragraph('new'), clause('a'), paragraph('end')]
  const row = (line: ReturnType<typeof paragraph>) => ({
    type: 'tableRow',
    content: [line, paragraph('x')].map(line => ({ type: 'tableCell', content: [line] })),
  })
  const content = [{ type: 'table', content: rows.map(row) }]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  // 'new' has a heading above it and a clause below, and becomes a clause, 1.1, not a second
  // heading. 'end' has only the clause 'a' above it and goes on after it.
  for (const line of ['new', 'end']) {
    editor.commands.setTextSelection(placeOf(editor, line))
    editor.commands.toggleOrderedList()
  }
  const numbers = new LineNumbers()
  const shown: string[] = []
  editor.state.doc.descendants(({ attrs, textContent }) => {
    if (attrs.numbered) shown.push(`${numbers.next(attrs)} ${textContent}`)
  })
  expect(shown).toEqual(['1. One', '1.1 new', '1.2 a', '1.3 end'])
})

test('the text under a heading begins with a clause where the Word file says so', () => {
  const clause = { numbered: '1|decimal,decimal|%1.%2', indent: 48, textIndent: -48 }
  const heading = { numbered: '0|decimal|%1.', level: 1 }
  const content = [
    { ...paragraph('One', heading), type: 'heading' },
    paragraph('a', { ...clause, textAlign: 'justify' }),
    { ...paragraph('Two', { level: 2 }), type: 'heading' },
  ]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  // 'under' lists the levels of headings whose first line of text is such a clause: here level 1
  // only.
  const numberLevels = [
    { ...heading, heading: 1 },
    { ...clause, under: [1] },
  ]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ numberLevels }) })
  const under = (text: string, at: number) => {
    editor.commands.setTextSelection(placeOf(editor, text) + at)
    press(editor, 'Enter')
    const { type, attrs } = editor.state.selection.$from.parent
    return [type.name, attrs.numbered, attrs.indent, attrs.textAlign]
  }
  // Number and indent are in the settings, but 'justify' is not. It can only come from the clause
  // 'a' that is already in the document.
  expect(under('One', 3)).toEqual(['paragraph', clause.numbered, 48, 'justify'])
  // Level 2 is not in 'under', so Enter behind that heading gives a plain line, although clauses
  // stand further up.
  expect(under('Two', 3)).toEqual(['paragraph', null, null, null])
})

// The heading of level 1 has no entry of its own, and that means one font for all letters. It must
// not fall back on the font of plain text, so undefined is expected there.
test.each([
  ['text', '<p data-numbered="1"></p>', 'Calibri'],
  ['a heading with one font for all letters', '<h1 data-numbered="1"></h1>', undefined],
  ['a heading with two', '<h2 data-numbered="1"></h2>', 'Georgia'],
  ['another style', '<p data-file-style="Clause" data-numbered="1"></p>', 'Garamond'],
])('the number of an English line in an Arabic file has the font of its words: %s', (_name, line, font) => {
  const others = (fontFamily: string) => ({ side: 'ltr', fontFamily }) as const
  const css = otherNumbersCss([
    { kind: 'text', others: others('Calibri') },
    { kind: 'h2', others: others('Georgia') },
    { kind: 'style', id: 'Clause', others: others('Garamond') },
  ])
  document.body.innerHTML = `<div class="doc-content">${line}</div>`
  // Takes each rule for the number of a left-to-right line out of the style sheet, with its
  // selector and the font it names. The part before :dir is tried on the document, and the font is
  // kept only if the line matches.
  const fonts = [...css.matchAll(/^(.+?):dir\(ltr\)::before.*?--run-font, "(.+?)"/gm)].flatMap(
    ([, selector, name]) => (document.querySelector(selector) ? name : []),
  )
  // Several rules may match, such as the one for text and the one for a file style. The last is
  // taken, as the later rule wins in a sheet where the others weigh no more.
  expect(fonts.at(-1)).toBe(font)
})

// A setting that equals what the old style says belongs to that style and goes with it. One that
// differs was set by hand and stays.
test('what becomes a heading or text of a Word file looks as its styles say, but for what was set by hand', () => {
  const text = { textAlign: 'justify', lineHeight: 1.35 } as const
  const heading = { textAlign: 'center', pageBreakBefore: true } as const
  const fileLooks = [
    { kind: 'text', line: text },
    { kind: 'h1', line: heading },
  ]
  const content = [paragraph('One', text), paragraph('Two', { ...text, lineHeight: 2 })]
  const editor = openEditor({ type: 'doc', content }, [...paragraphExtensions, ...stylesExtensions])
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  const lookOf = (words: string) => {
    const { textAlign, lineHeight, pageBreakBefore } = editor.state.doc.resolve(placeOf(editor, words)).parent
      .attrs
    return { textAlign, lineHeight, pageBreakBefore }
  }
  const apply = (words: string, style: string) => {
    editor.commands.setTextSelection(placeOf(editor, words))
    applyNamedStyle(editor, style)
    return lookOf(words)
  }
  const plain = { ...text, pageBreakBefore: null }
  // The line height of 1.35 is that of text, and the heading says nothing of it, so it becomes
  // null. In 'Two' the 2 differs from the style and survives the same change.
  expect(apply('One', 'h1')).toEqual({ ...heading, lineHeight: null })
  expect(apply('Two', 'h1')).toEqual({ ...heading, lineHeight: 2 })
  editor.commands.setTextSelection(placeOf(editor, 'One') + 3)
  // The new line below the heading is text. It gets alignment and line height from the look of
  // text, and the page break of the heading must not come along.
  press(editor, 'Enter')
  editor.commands.insertContent('below')
  expect(lookOf('below')).toEqual(plain)
  expect(apply('One', 'p')).toEqual(plain)
})

// The selected word wears the font for right-to-left letters. What is typed over a selection takes
// over its marks, so the font has to be dropped with the first Latin letter already and not only
// once the word is complete.
test('words typed over those of the other letters have none of their font, from the first one on', () => {
  const others = { side: 'rtl', fontFamily: 'Amiri' }
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Amiri' } }]
  const line = { type: 'paragraph', content: [{ type: 'text', text: 'نص', marks }] }
  const editor = openEditor({ type: 'doc', content: [line] }, [...paragraphExtensions, ...stylesExtensions])
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ fileLooks: [{ kind: 'text', others }] }),
  })
  editor.commands.setTextSelection({ from: 1, to: 3 })
  for (const letter of 'See') typeLetters(editor, letter)
  expect(editor.state.doc.firstChild!.toJSON().content).toEqual([{ type: 'text', text: 'See' }])
})

// The selection runs from the first letter to the start of the next paragraph, so the end of the
// line is in it. Typing must not join the two lines.
test('a line typed over with its end has the font of its new letters, from the first one on', () => {
  const content = [paragraph('Units'), paragraph('Sites')]
  const editor = openEditor({ type: 'doc', content }, [...stylesExtensions, DeletingKeys])
  const fileLooks = [{ kind: 'text', others: { side: 'rtl', fontFamily: 'Arial' } }]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  editor.commands.setTextSelection({ from: 1, to: placeOf(editor, 'Sites') })
  for (const letter of 'وحدة') typeLetters(editor, letter)
  const [first, second] = editor.state.doc.children
  expect(second.textContent).toBe('Sites')
  // One single run: had the first letter been put in without the font, it would be a text node of
  // its own.
  expect(first.children.map(({ text, marks }) => [text, marks[0]?.attrs.fontFamily])).toEqual([
    ['وحدة', 'Arial'],
  ])
})

// With everything selected, the first letter replaces both paragraphs. If setting its font left
// the selection standing, the second letter would type over the first.
test('a whole Arabic text is typed over in English: every letter stays', () => {
  const editor = openEditor('<p>نص</p><p>نص</p>', [...paragraphExtensions, ...stylesExtensions])
  const fileLooks = [{ kind: 'text', others: { side: 'ltr', fontFamily: 'Calibri' } }]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  editor.commands.selectAll()
  for (const letter of 'See') typeLetters(editor, letter)
  expect(editor.state.doc.textContent).toBe('See')
})

// The file has a font for left-to-right letters, but this line is already written in them without
// it. New letters go by the line they join, so no mark is added and the text stays in one piece.
test('words typed into a line of the other letters, or put in the place of some, have the font of that line', () => {
  const others = { side: 'ltr', fontFamily: 'Calibri' }
  const editor = openEditor('<p>Sale of Shares</p>', [...paragraphExtensions, ...stylesExtensions])
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ fileLooks: [{ kind: 'text', others }] }),
  })
  editor.commands.setTextSelection(15)
  for (const letter of ' now') typeLetters(editor, letter)
  // A replacement that comes as a plain transaction, without any typing: 1 to 5 is the first word.
  editor.view.dispatch(editor.state.tr.insertText('Price', 1, 5))
  expect(editor.state.doc.firstChild!.toJSON().content).toEqual([
    { type: 'text', text: 'Price of Shares now' },
  ])
})

// Here the style of text sets its own font as marks on the letters. As long as the line is text
// they must go on, and in a heading they must give way to the look of the heading.
test('text goes on in the font that its style has of its own, and leaves it to its style as a heading', () => {
  const letters = { fontFamily: 'Georgia', fontSize: '11pt' }
  const marks = [{ type: 'textStyle', attrs: letters }]
  const line = { type: 'paragraph', content: [{ type: 'text', text: 'See', marks }] }
  const editor = openEditor({ type: 'doc', content: [line] }, [...paragraphExtensions, ...stylesExtensions])
  const fileLooks = [{ kind: 'text', letters, others: { side: 'rtl', ...letters } }]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  const lines = () =>
    editor.state.doc.children.map(({ type, textContent, firstChild }) => [
      type.name,
      textContent,
      firstChild?.marks[0]?.attrs.fontFamily,
    ])
  editor.commands.setTextSelection({ from: 1, to: 4 })
  for (const letter of 'Two') typeLetters(editor, letter)
  expect(lines()).toEqual([['paragraph', 'Two', 'Georgia']])
  applyNamedStyle(editor, 'h1')
  expect(lines()[0]).toEqual(['heading', 'Two', undefined])
  editor.commands.setTextSelection(4)
  // The heading has no font left to pass on, so the new line of text has to get it from the look
  // of text.
  press(editor, 'Enter')
  typeLetters(editor, 'x')
  expect(lines()[1]).toEqual(['paragraph', 'x', 'Georgia'])
})

// Only the font follows the script of the new letters. The 10pt were set on the cell and stay in
// all four lines.
test('words and figures typed over cells and titles of another size have the font of their own letters', () => {
  const sized = (text: string, fontFamily: string | null = null) => ({
    type: 'paragraph',
    attrs: { dir: fontFamily ? 'rtl' : 'ltr' },
    content: [
      { type: 'text', text, marks: [{ type: 'textStyle', attrs: { fontFamily, fontSize: '10pt' } }] },
    ],
  })
  const editor = openEditor(
    { type: 'doc', content: [sized('نص'), sized('٨:٠٠'), sized('Date', 'Calibri'), sized('نص', 'Amiri')] },
    [...paragraphExtensions, ...stylesExtensions],
  )
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ fileLooks: [{ kind: 'text', others: { side: 'ltr', fontFamily: 'Calibri' } }] }),
  })
  ;['Date', '8:00', 'نص', 'Date'].forEach((text, line) => {
    // The lines before have other lengths after each round, so the start is summed up anew from
    // their present sizes: 1 for the opening of the first paragraph, plus all that lies before.
    let from = 1
    for (let i = 0; i < line; i++) from += editor.state.doc.child(i).nodeSize
    editor.commands.setTextSelection({ from, to: from + editor.state.doc.child(line).content.size })
    for (const letter of text) typeLetters(editor, letter)
  })
  const looks = editor.state.doc.children.map(({ textContent, firstChild }) => {
    const { fontFamily, fontSize } = firstChild!.marks[0].attrs
    return [textContent, fontFamily, fontSize]
  })
  // The first two lines change to the font for left-to-right letters, and the figures do so as
  // well though they have no letter. The third goes the other way and loses the font, as the style
  // has none for that side.
  expect(looks).toEqual([
    ['Date', 'Calibri', '10pt'],
    ['8:00', 'Calibri', '10pt'],
    ['نص', null, '10pt'],
    ['Date', 'Amiri', '10pt'], // which somebody chose
  ])
})

// The style has one font and size for each side, and both lines wear its left-to-right font. Only
// the first has its size as well; the 30pt of the second are not from the style.
test('words typed into a title have the fonts and sizes that its style has for their side', () => {
  const [letters, others] = [
    { fontFamily: 'Cambria', fontSize: '22pt' },
    { fontFamily: 'Amiri', fontSize: '26pt' },
  ]
  const title = (fontSize: string) => ({
    type: 'paragraph',
    content: [
      { type: 'text', text: 'Rent', marks: [{ type: 'textStyle', attrs: { ...letters, fontSize } }] },
    ],
  })
  const editor = openEditor({ type: 'doc', content: [title('22pt'), title('30pt')] }, [
    ...paragraphExtensions,
    ...stylesExtensions,
  ])
  const fileLooks = [{ kind: 'style', letters, others: { side: 'rtl', ...others } }]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  const looks = (line: number) =>
    editor.state.doc.child(line).children.map(({ text, marks }) => {
      const { fontFamily, fontSize } = marks[0].attrs
      return [text, fontFamily, fontSize]
    })
  editor.commands.setTextSelection(5)
  for (const letter of ' عقد of') typeLetters(editor, letter)
  // Font and size change together with the script, there and back again in one go. The blank
  // behind a word belongs to that word, so the runs are cut before the next letter.
  expect(looks(0)).toEqual([
    ['Rent ', 'Cambria', '22pt'],
    ['عقد ', 'Amiri', '26pt'],
    ['of', 'Cambria', '22pt'],
  ])
  // The end of the document less one is the end of the last paragraph, behind its last letter.
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  typeLetters(editor, 'عقد')
  expect(looks(1)).toEqual([
    ['Rent', 'Cambria', '30pt'],
    ['عقد', 'Amiri', '30pt'], // which somebody chose
  ])
})

// The style of the paragraph decides first. 'quote' gives a font without a size, and the 12pt of
// text must not be mixed in, so the size is null. 'unknown' has no entry and takes the whole look
// of text. A size on the replaced word goes before that of the style.
test.each([
  ['cell', null, 'Calibri', '11pt'],
  ['cell', '20pt', 'Calibri', '20pt'], // which somebody chose
  ['quote', null, 'Georgia', null],
  ['unknown', null, 'Calibri', '12pt'],
])('Latin words typed over the Arabic ones of a %s (%s) have its font and size for them', (...row) => {
  const [fileStyle, fontSize, ...wanted] = row
  const marks = fontSize ? [{ type: 'textStyle', attrs: { fontSize } }] : []
  const line = { type: 'paragraph', attrs: { fileStyle }, content: [{ type: 'text', text: 'نص', marks }] }
  const editor = openEditor({ type: 'doc', content: [line] }, [...paragraphExtensions, ...stylesExtensions])
  const fileLooks = [
    { kind: 'text', others: { side: 'ltr', fontFamily: 'Calibri', fontSize: '12pt' } },
    { kind: 'style', id: 'cell', others: { side: 'ltr', fontFamily: 'Calibri', fontSize: '11pt' } },
    { kind: 'style', id: 'quote', others: { side: 'ltr', fontFamily: 'Georgia' } },
  ]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  editor.commands.setTextSelection({ from: 1, to: 3 })
  typeLetters(editor, 'Area')
  const { attrs } = editor.state.doc.firstChild!.firstChild!.marks[0]
  expect([attrs.fontFamily, attrs.fontSize]).toEqual(wanted)
})

// The title shares its right-to-left font with plain text. A search for the style by that font
// alone could find the title and give the Latin word its 28pt.
test('Latin words in a translated line are as large as its text, whatever title has the same Arabic font', () => {
  const editor = openEditor({ type: 'doc', content: [{ type: 'paragraph' }] }, [
    ...paragraphExtensions,
    ...stylesExtensions,
  ])
  const others = { side: 'rtl', fontFamily: 'Amiri' }
  const fileLooks = [
    { kind: 'text', others },
    { kind: 'style', id: 'Title', letters: { fontSize: '28pt' }, others },
  ]
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  for (const letter of 'شارع Row') typeLetters(editor, letter)
  const looks = editor.state.doc.firstChild!.children.map(({ text, marks }) => [
    text,
    marks[0]?.attrs.fontSize,
  ])
  // null stands for a textStyle mark without a size, undefined for no such mark at all: the second
  // word has neither font nor size set on it.
  expect(looks).toEqual([
    ['شارع ', null],
    ['Row', undefined],
  ])
})

// Figures have no script of their own and go by the letters next to them, so they have to be
// looked at again when those letters or the direction of the line change, although nobody typed
// them.
test('figures that stay where a line is translated or turned look as its other letters do', () => {
  const others = { side: 'rtl', fontFamily: 'Amiri' }
  const editor = openEditor(
    { type: 'doc', content: [paragraph('Ships in 30 days, P300'), paragraph('12')] },
    [...paragraphExtensions, ...stylesExtensions],
  )
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ fileLooks: [{ kind: 'text', others }] }),
  })
  const looks = () =>
    editor.state.doc.children.map(({ children }) =>
      children.map(({ text, marks }) => [text, marks[0]?.attrs.fontFamily ?? null]),
    )
  // 1 to 9 are the first two words, and the number behind them stays where it is.
  editor.commands.setTextSelection({ from: 1, to: 9 })
  typeLetters(editor, 'خلال')
  // The 30 now follows an Arabic word and joins it, with the blank on each side. The figures of
  // P300 hang on a Latin letter and stay plain.
  const translated = [
    ['خلال 30 ', 'Amiri'],
    ['days, P300', null],
  ]
  expect(looks()).toEqual([translated, [['12', null]]])
  // The size of the first paragraph is the place of the second. A line of figures alone has no
  // letter to go by, so its direction decides, and the line above must not change.
  editor.view.dispatch(editor.state.tr.setNodeAttribute(editor.state.doc.firstChild!.nodeSize, 'dir', 'rtl'))
  expect(looks()).toEqual([translated, [['12', 'Amiri']]])
})

test('typed and pasted letters look as the styles of a Word file set those of their script', () => {
  const others = { side: 'ltr', fontFamily: 'Georgia', fontSize: '12pt' }
  const editor = openEditor({ type: 'doc', content: [paragraph('نص')] }, [
    ...paragraphExtensions,
    ...stylesExtensions,
  ])
  setReferenceContext(editor, {
    ydoc: new Y.Doc(),
    layout: () => ({ fileLooks: [{ kind: 'text', others }] }),
  })
  const looks = () =>
    editor.state.doc.firstChild!.children.map(({ text, marks }) => [text, marks[0]?.attrs.fontFamily ?? null])
  // Asks the handlers of typed text before each letter. The insertion is a function, so that
  // insertTyped works on the state as it is after the handlers and not on an older one.
  const type = (text: string) => {
    for (const letter of text) {
      const { to } = editor.state.selection
      const insertion = () => insertTyped(editor.state.tr, letter)
      editor.view.someProp('handleTextInput', take => take(editor.view, to, to, letter, insertion))
      editor.view.dispatch(insertion())
    }
  }
  editor.commands.setTextSelection(3)
  type(' in 1 و (b)')
  // The file has a look for left-to-right letters, and the line is Arabic. The figure behind a
  // Latin word goes with that word, but brackets round a Latin letter belong to the line, even if
  // they touch it.
  expect(looks()).toEqual([
    ['نص ', null],
    ['in 1 ', 'Georgia'],
    ['و (', null],
    ['b', 'Georgia'],
    [')', null],
  ])
  editor.commands.selectAll()
  editor.view.pasteText('قال “the old court” في 1911')
  // Quotation marks round the Latin words stay with the Arabic line, and so does the year behind
  // an Arabic word.
  expect(looks()).toEqual([
    ['قال “', null],
    ['the old court', 'Georgia'],
    ['” في 1911', null],
  ])
  editor.commands.selectAll()
  editor.view.pasteText('court')
  editor.view.pasteText(' في دمشق')
  // The blank at the start of the second piece joins the Latin word before it, just as a typed one
  // would.
  expect(looks()).toEqual([
    ['court ', 'Georgia'],
    ['في دمشق', null],
  ])
  // A whole line in the other letters takes its figures and signs along, those at its end too.
  editor.commands.selectAll()
  editor.commands.insertContent({ type: 'paragraph', attrs: { dir: 'rtl' } })
  editor.view.pasteText('[1] Fines of 2005 and 2020.')
  expect(looks()).toEqual([['[1] Fines of 2005 and 2020.', 'Georgia']])
  // So does what a command puts in.
  editor.commands.setContent('<p>نص</p>')
  editor.commands.insertContentAt(1, 'old law ')
  expect(looks()).toEqual([
    ['old law ', 'Georgia'],
    ['نص', null],
  ])
  // Figures and brackets may be typed before there is a letter to go by. When the first letter
  // comes, they have to take its look too, so each line ends up as one run.
  for (const [text, font] of [
    ['1960 marks', 'Georgia'],
    ['(1) نص', null],
  ]) {
    editor.commands.setContent('<p></p>')
    type(text!)
    expect(looks()).toEqual([[text, font]])
  }
  // Letters that have the look of the other ones in the file are joined by their like.
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Georgia', fontSize: '12pt' } }]
  // The Arabic word wears the very look that the file has for Latin letters. New Arabic letters
  // take it over from their neighbour, so the line stays one text node.
  editor.commands.setContent({ type: 'paragraph', content: [{ type: 'text', text: 'نص', marks }] })
  editor.commands.setTextSelection(3)
  type(' آخر')
  expect(looks()).toEqual([['نص آخر', 'Georgia']])
})

// The same words are put into the same document in two ways, once as typing and once by the
// clipboard, and the whole results are compared.
test('words pasted over a heading, or behind others, look as typed ones do', () => {
  const heading = { type: 'heading', attrs: { level: 1 }, content: [{ type: 'text', text: 'Welcome' }] }
  const fileLooks = [
    { kind: 'text', others: { side: 'rtl', fontFamily: 'Amiri' } },
    { kind: 'h1', others: { side: 'rtl', fontFamily: 'Amiri', fontSize: '18pt' } },
  ]
  const [typed, pasted] = [typeLetters, ({ view }: Editor, words: string) => view.pasteText(words)].map(
    put => {
      const editor = openEditor({ type: 'doc', content: [heading, paragraph('to all ')] }, [
        ...paragraphExtensions,
        ...stylesExtensions,
      ])
      setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
      // 1 to 8 is the whole text of the heading, so no letter remains from which the new words
      // could take their look.
      editor.commands.setTextSelection({ from: 1, to: 8 })
      put(editor, 'أهلاً.')
      editor.commands.setTextSelection(editor.state.doc.content.size - 1)
      put(editor, 'شكراً')
      return editor.getJSON()
    },
  )
  // Two results without any look would be equal too. The 18pt are in the look of the heading
  // alone, so this proves that its style was used.
  expect(JSON.stringify(typed)).toContain('18pt')
  expect(pasted).toEqual(typed)
})

// Lines of text in the selection join the clauses, while a table or bullets that are merely passed
// over keep their kind. If only bullets are selected, it depends on how many: one of them turns
// its list into a numbered one, 1 pay and 2 go, and all of them leave the list and become the
// clauses 1.3 and 1.4.
test.each([
  ['text over a table and bullets', 'text', 'end', '1.1 a, 1.2 text, cell, 1.3 b, • pay, • go, 1.4 end'],
  ['the first of several bullets', 'pay', 'pay', '1.1 a, text, cell, 1.2 b, 1 pay, 2 go, end'],
  ['all of them', 'pay', 'go', '1.1 a, text, cell, 1.2 b, 1.3 pay, 1.4 go, end'],
])('cells and bullets among clauses that get numbers stay what they are: %s', (_name, from, to, expected) => {
  const clause = (text: string) => `<p data-numbered="1|decimal,decimal|%1.%2">${text}</p>`
  const table = '<table><tr><td><p>cell</p></td></tr></table>'
  const bullets = '<ul><li><p>pay</p></li><li><p>go</p></li></ul>'
  const content = `${clause('a')}<p>text</p>${table}${clause('b')}${bullets}<p>end</p>`
  const editor = openEditor(content, [...paragraphExtensions, ...stylesExtensions])
  editor.commands.setTextSelection({ from: placeOf(editor, from), to: placeOf(editor, to) + 2 })
  editor.commands.toggleOrderedList()
  const numbers = new LineNumbers()
  // A list gives one entry for each item, with a bullet or its place in the list. Every other
  // block gives one entry; the table has no number of its own and is told by its words only.
  const shown = editor.state.doc.children.flatMap(({ type, attrs, children, textContent }) =>
    type.name.endsWith('List')
      ? children.map((item, i) => `${type.name === 'bulletList' ? '•' : i + 1} ${item.textContent}`)
      : `${attrs.numbered ? numbers.next(attrs) : ''} ${textContent}`.trim(),
  )
  expect(shown.join(', ')).toBe(expected)
})

// The selection begins in the middle of one quotation and ends in another, with a plain line
// between them.
test('lines beside a quotation are quoted with it, and all are plain again together', () => {
  const quote = (...texts: string[]) => ({ type: 'blockquote', content: texts.map(text => paragraph(text)) })
  const content = [quote('a', 'b'), paragraph('c'), quote('d'), paragraph('e')]
  const editor = openEditor({ type: 'doc', content }, stylesExtensions)
  const toggle = () => {
    editor.commands.setTextSelection({ from: placeOf(editor, 'b'), to: placeOf(editor, 'd') + 1 })
    editor.commands.toggleBlockquote()
    return editor.state.doc.children.map(({ type, textContent }) => `${type.name} ${textContent}`)
  }
  // The common parent is the document, and its blocks are mixed, so quoteAll takes both frames off
  // and puts one round everything. The blocks end at 16 before that and at 12 after it, as each
  // frame takes two places. 'a' was not selected but stays quoted, since its whole block is in the
  // range.
  expect(toggle()).toEqual(['blockquote abcd', 'paragraph e'])
  // Now both ends lie in the same quotation, so the range holds the paragraphs b to d and no
  // quotation among them. The command passes this on to toggleWrap, which lifts these three out
  // and leaves 'a' behind.
  expect(toggle()).toEqual(['blockquote a', 'paragraph b', 'paragraph c', 'paragraph d', 'paragraph e'])
})

test('selected cells are quoted together, and plain again together', () => {
  const cell = (text: string, line = paragraph(text)) => ({ type: 'tableCell', content: [line] })
  const quoted = { type: 'blockquote', content: [paragraph('c')] }
  const cells = [cell('a'), cell('b'), cell('c', quoted), cell('d')]
  const row = { type: 'tableRow', content: cells }
  const editor = openEditor({ type: 'doc', content: [{ type: 'table', content: [row] }] }, stylesExtensions)
  // Table, row and cell are the depths 1 to 3, so before(3) is the place of the cell, also for
  // 'c', whose text lies one level deeper in its quotation.
  const [first, , third] = ['a', 'b', 'c', 'd'].map(text => {
    const $pos = editor.state.doc.resolve(placeOf(editor, text))
    return $pos.before(3)
  })
  const kinds = () =>
    editor.state.doc.firstChild!.firstChild!.children.map(({ firstChild }) => firstChild!.type.name)
  // The selection is drawn backwards, from the third cell to the first. toggleQuotes sorts the
  // cells by their places, so the direction makes no difference.
  editor.commands.setCellSelection({ anchorCell: third, headCell: first })
  editor.commands.toggleBlockquote()
  // One of the three was a quotation already, so not all are, and the others are brought up to it.
  // That one is passed over, or it would be quoted twice. 'd' is outside the selection.
  expect(kinds()).toEqual(['blockquote', 'blockquote', 'blockquote', 'paragraph'])
  expect(editor.state.doc.textContent).toBe('abcd')
  editor.commands.toggleBlockquote()
  expect(kinds()).toEqual(['paragraph', 'paragraph', 'paragraph', 'paragraph'])
})

// Title and subtitle are bundles of ordinary settings and leave no name in the document. They can
// only be told by comparing the line with their settings.
test('a style takes away what the one before had set, in a quotation too, and nothing else', () => {
  const { title, subtitle } = QUICK_STYLES
  // Builds a line from the settings of the gallery itself, so it stays true when their values
  // change. What is given as more goes over them, like a colour that was picked later.
  const dressed = (type: string, { line, letters }: typeof title | typeof subtitle, more = {}) => ({
    type,
    attrs: { level: 1, ...line },
    content: [
      { type: 'text', text: 'Words', marks: [{ type: 'textStyle', attrs: { ...letters, ...more } }] },
    ],
  })
  const quoted = { type: 'blockquote', content: [paragraph('a'), paragraph('b', { textAlign: 'center' })] }
  const content = [
    dressed('heading', title),
    dressed('paragraph', subtitle),
    dressed('paragraph', subtitle, { color: '#ff0000' }),
    quoted,
  ]
  const editor = openEditor({ type: 'doc', content }, stylesExtensions)
  editor.commands.setTextSelection({ from: 1, to: placeOf(editor, 'b') + 1 })
  // Takes all lines back to text. The quotation is lifted as well, so its two lines become blocks
  // of the document and there are five in place of four.
  applyNamedStyle(editor, 'p')
  const shown = editor.state.doc.children
    .slice(0, 5)
    .map(({ type, attrs, firstChild }) => [
      type.name,
      attrs.textAlign ?? attrs.spaceAfter,
      firstChild?.marks[0]?.attrs.color,
    ])
  // The third line had the subtitle in red. quickStyleOf goes by size and spacing and not by
  // colour, so the style is still known and taken off, but the red is not its own and stays. The
  // last line is centred like a title, but as a paragraph it has level 0 and a title needs 1, so
  // its centring was set by hand and stays.
  expect(shown).toEqual([
    ['paragraph', null, undefined],
    ['paragraph', null, undefined],
    ['paragraph', null, '#ff0000'],
    ['paragraph', null, undefined],
    ['paragraph', 'center', undefined],
  ])
  expect(editor.getHTML()).not.toContain('font-size')
})

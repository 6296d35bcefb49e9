// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout'
import { setReferenceContext } from '../../references'
import { LineNumbers } from '../../schema/lineNumbers'
import { applyNamedStyle } from '../../styles'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { placeOf } from '../../testing/plainEditor'
import { styleClauses } from './clauseNumbers'

// These tests drive styleClauses on a real editor with a stand-alone layout object, then read back
// the numbers a reader would see. LineNumbers counts through the document from top to bottom, so
// each check covers both the stored strings and the labels they produce. The first test covers one
// level against all levels and a refused selection. The second runs several choices in a row and
// then applies a heading style.
afterEach(closeEditors)

// With false only the level of the chosen line takes the style, so "c" keeps (a) when "a" turns to
// letters. Digits are the exception: arabic on "a" also turns "two" into ٢. since both are digits.
// A null stands for a refused selection, after which the old numbers must still show.
test.each([
  ['a', 'alpha', false, 'a. a, b. b, (a) c, 2. two'],
  ['a', 'arabic', false, '١.١ a, ١.٢ b, (a) c, ٢. two'],
  ['c', 'roman', false, '1.1 a, 1.2 b, i. c, 2. two'],
  ['a', 'multilevel', true, '1.1 a, 1.2 b, 1.2.1 c, 2. two'],
  ['c', 'decimal', true, 'a. a, b. b, i. c, 2. two'],
  ['a', 'decimal', false, '1.1 a, 1.2 b, (a) c, 2. two'],
  ['text', 'alpha', false, null],
])('clauses of a level have one style: %s, %s', (line, style, allLevels, expected) => {
  // Each string holds the level from 0, the formats of the levels down to it, and the label, in
  // which %2 is the number of the second level.
  const levels = ['0|decimal|%1.', '1|decimal,decimal|%1.%2', '2|decimal,decimal,lowerLetter|(%3)']
  const clause = (text: string, level: number) => ({ ...paragraph(text), attrs: { numbered: levels[level] } })
  const content = [
    clause('one', 0),
    clause('a', 1),
    paragraph('text'),
    clause('b', 1),
    clause('c', 2),
    clause('two', 0),
  ]
  const editor = openEditor(content)
  const layout: DocLayout = { ...DEFAULT_LAYOUT, numberLevels: levels.map(numbered => ({ numbered })) }
  // Patches go into the same object that the context holds, so the layout read afterwards has
  // them.
  const setLayout = (patch: Partial<DocLayout>) => Object.assign(layout, patch)
  const context = { editor, actions: { layout, setLayout } } as unknown as EditorContext
  editor.commands.setTextSelection(placeOf(editor, line))
  expect(styleClauses(context, style, allLevels)).toBe(expected !== null)
  const numbers = new LineNumbers()
  const shown = editor.state.doc.children.flatMap(({ attrs, textContent }) =>
    attrs.numbered ? `${numbers.next(attrs)} ${textContent}` : [],
  )
  expect(shown.slice(1).join(', ')).toBe(expected ?? '1.1 a, 1.2 b, (a) c, 2. two')
  // A numbered string in the text must also be among the layout's levels; lines without a number
  // add nothing to the set.
  const used = new Set(editor.state.doc.children.flatMap(({ attrs }) => attrs.numbered ?? []))
  const known = layout.numberLevels!.map(({ numbered }) => numbered)
  expect([...used].filter(numbered => !known.includes(numbered))).toEqual([])
})

test('clauses (1) become 1. or ١. as items do, and the first heading of a level counts with those above it', () => {
  const levels = ['0|decimal|%1. ', '1|decimal,decimal|%1.%2 ', '2|decimal,decimal,decimal|(%3) ']
  // Without a level the line stays a plain paragraph, as "a" does.
  const line = (text: string, at: number, level?: number) => ({
    ...paragraph(text),
    ...(level && { type: 'heading' }),
    attrs: { numbered: levels[at], level },
  })
  const editor = openEditor([line('one', 0, 1), line('two', 0, 1), line('a', 2), paragraph('new')])
  const numberLevels = levels.map((numbered, i) => ({ numbered, ...(i < 2 && { heading: i + 1 }) }))
  const headingNumbers = [1, 2].map(level => ({ level, numbered: levels[level - 1] }))
  const layout: DocLayout = { ...DEFAULT_LAYOUT, numberLevels, headingNumbers }
  const setLayout = (patch: Partial<DocLayout>) => Object.assign(layout, patch)
  setReferenceContext(editor, { ydoc: new Y.Doc(), layout: () => layout })
  // A fresh counter is needed for each reading, as the numbers go on from the lines it was given
  // before. Lines without a number come out as null.
  const shown = () => {
    const numbers = new LineNumbers()
    return editor.state.doc.children.map(({ attrs }) => attrs.numbered && numbers.next(attrs).trim())
  }
  for (const [style, expected] of [
    ['decimal', ['1.', '2.', '1.', null]],
    ['arabic', ['١.', '٢.', '١.', null]],
    ['arabic', ['١.', '٢.', '١.', null]],
  ] as const) {
    editor.commands.setTextSelection(placeOf(editor, 'a'))
    styleClauses({ editor, actions: { layout, setLayout } } as unknown as EditorContext, style)
    expect(shown()).toEqual(expected)
  }
  // Three levels at first, three more for decimal and three for the first arabic make 9; the
  // second arabic returns before it writes.
  expect(layout.numberLevels).toHaveLength(9) // none come with a choice that changes nothing
  editor.commands.setTextSelection(placeOf(editor, 'new'))
  applyNamedStyle(editor, 'h2')
  expect(shown()).toEqual(['١.', '٢.', '١.', '٢.١'])
})

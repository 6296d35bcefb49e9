// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT, type DocLayout } from '../../pageLayout'
import { LineNumbers } from '../../schema/lineNumbers'
import { closeEditors, openEditor, paragraph } from '../../testing/editors'
import { placeOf } from '../../testing/plainEditor'
import { styleClauses } from './clauseNumbers'

afterEach(closeEditors)

test.each([
  ['a', 'alpha', false, 'a. a, b. b, (a) c, 2. two'],
  ['a', 'arabic', false, '١.١ a, ١.٢ b, (a) c, ٢. two'],
  ['c', 'roman', false, '1.1 a, 1.2 b, i. c, 2. two'],
  ['a', 'multilevel', true, '1.1 a, 1.2 b, 1.2.1 c, 2. two'],
  ['c', 'decimal', true, 'a. a, b. b, i. c, 2. two'],
  ['a', 'decimal', false, '1.1 a, 1.2 b, (a) c, 2. two'],
  ['text', 'alpha', false, null],
])('clauses of a level have one style: %s, %s', (line, style, allLevels, expected) => {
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
  const setLayout = (patch: Partial<DocLayout>) => Object.assign(layout, patch)
  const context = { editor, actions: { layout, setLayout } } as unknown as EditorContext
  editor.commands.setTextSelection(placeOf(editor, line))
  expect(styleClauses(context, style, allLevels)).toBe(expected !== null)
  const numbers = new LineNumbers()
  const shown = editor.state.doc.children.flatMap(({ attrs, textContent }) =>
    attrs.numbered ? `${numbers.next(attrs)} ${textContent}` : [],
  )
  expect(shown.slice(1).join(', ')).toBe(expected ?? '1.1 a, 1.2 b, (a) c, 2. two')
  const used = new Set(editor.state.doc.children.flatMap(({ attrs }) => attrs.numbered ?? []))
  const known = layout.numberLevels!.map(({ numbered }) => numbered)
  expect([...used].filter(numbered => !known.includes(numbered))).toEqual([])
})

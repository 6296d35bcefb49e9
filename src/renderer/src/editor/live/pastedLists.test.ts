// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import { readLayout, writeLayout } from '../pageLayout'
import { setReferenceContext } from '../references'
import { LineNumbers } from '../schema/lineNumbers'
import type { NumberLevel } from '../styles/model'
import { openClient } from '../testing/clients'
import { press } from '../testing/edits'
import { paragraph, placeOf } from '../testing/plainEditor'
import { listsHere } from './pastedLists'

/**
 * The three levels count as 1., 1.1 and (a) with 'decimal'. The second alone has `under`, by which
 * the test below tells levels that were here from those brought along.
 */
const levels = (format: string, numberList?: string, heading?: number): NumberLevel[] => [
  { numbered: `0|${format}|%1.`, numberList, heading },
  { numbered: `1|${format},${format}|%1.%2`, numberList, under: [1] },
  { numbered: `2|${format},${format},lowerLetter|(%3)`, numberList },
]

function open(numberLevels: NumberLevel[], lines: [text: string, level?: number][]) {
  const { editor, ydoc, undo, close } = openClient('a')
  onTestFinished(close)
  const content = lines.map(([text, at]) => {
    // A line without a level looks up index -1, finds nothing and becomes plain text.
    const { numbered, numberList } = numberLevels[at ?? -1] ?? {}
    return paragraph(text, { numbered, numberList })
  })
  editor.commands.setContent({ type: 'doc', content })
  writeLayout(ydoc, { numberLevels })
  setReferenceContext(editor, { ydoc, layout: () => readLayout(ydoc) })
  // Undo must take back the paste alone, not the content and levels set up here.
  undo.manager.clear()
  const shown = () => {
    // The counter keeps its state from line to line, so each call starts with a new one.
    const numbers = new LineNumbers()
    return editor.state.doc.children
      .map(({ attrs, textContent }) => `${attrs.numbered ? numbers.next(attrs) : ''} ${textContent}`.trim())
      .join(', ')
  }
  return { editor, ydoc, undo, shown }
}

// The last two texts are those after the paste and after Tab in 'fee'. With levels in common the
// clauses take the numbers used here, ١.٢ behind ١.١; otherwise they keep their own and start at
// 1.1.
test.each<[string, NumberLevel[], [string, number?][], string, string]>([
  [
    'a document without clauses',
    [],
    [['text'], ['end']],
    'text, 1.1 rent, 1.2 fee, end',
    'text, 1.1 rent, (a) fee, end',
  ],
  [
    'another contract',
    levels('hindiNumbers'),
    [['deal', 0], ['price', 1], ['end']],
    '١. deal, ١.١ price, ١.٢ rent, ١.٣ fee, end',
    '١. deal, ١.١ price, ١.٢ rent, (a) fee, end',
  ],
  [
    'a text in which a schedule has the same name',
    levels('upperRoman', 'list3'),
    [['one', 0], ['end']],
    'I. one, 1.1 rent, 1.2 fee, end',
    'I. one, 1.1 rent, (a) fee, end',
  ],
])('clauses pasted into %s have their levels there', (_name, here, lines, pasted, moved) => {
  // In the third case both documents call their list 'list3', but with other formats, so the
  // pasted one needs a new name.
  const list = here.some(({ numberList }) => numberList) ? 'list3' : undefined
  const from = open(levels('decimal', list), [['scope', 0], ['rent', 1], ['fee', 1], ['x']])
  const { editor, ydoc, undo, shown } = open(here, lines)
  const before = shown()
  const data = new DataTransfer()
  const send = (to: typeof editor, type: string) =>
    to.view.dom.dispatchEvent(new ClipboardEvent(type, { clipboardData: data, cancelable: true }))
  // 'scope' stays behind, so the first level is not among the copied lines. The selection ends at
  // 'x', so 'end' stays a line of its own after the paste.
  from.editor.commands.setTextSelection({ from: placeOf(from.editor, 'rent'), to: placeOf(from.editor, 'x') })
  send(from.editor, 'copy')
  editor.commands.setTextSelection(placeOf(editor, 'end'))
  send(editor, 'paste')
  expect(shown()).toBe(pasted)
  undo.manager.undo()
  // One undo takes back the clauses and the levels that came with them.
  expect([shown(), readLayout(ydoc).numberLevels ?? []]).toEqual([before, here])
  undo.manager.redo()
  editor.commands.setTextSelection(placeOf(editor, 'fee'))
  // No copied clause had the third level. That 'fee' becomes (a) shows that the list came with all
  // its levels.
  press(editor, 'Tab')
  expect(shown()).toBe(moved)
  // Levels brought along lose their `under`, so at most the one that was here before is left.
  expect(readLayout(ydoc).numberLevels!.filter(({ under }) => under)).toHaveLength(here.length ? 1 : 0)
  const { length } = readLayout(ydoc).numberLevels!
  editor.commands.setTextSelection(placeOf(editor, 'end'))
  // The second paste finds its levels here, under the new name too: the clauses count on as 1.2
  // and 1.3, and no level is added.
  send(editor, 'paste')
  expect(shown()).toMatch(/1\.2 rent, 1\.3 fee, end$|١\.٣ rent, ١\.٤ fee, end$/)
  expect(readLayout(ydoc).numberLevels).toHaveLength(length)
})

test('two lists of one contract stay two, whatever names are free', () => {
  const { editor } = open(levels('upperRoman', 'list3'), [['one', 0]])
  const own = ['list3', 'list3_1'].flatMap(name => levels('decimal', name))
  const clauses = own.map(({ numbered, numberList }) => paragraph('clause', { numbered, numberList }))
  // The first round brings the levels, the second finds them. 'list3' is taken here by other
  // formats, and 'list3_1', though free here, belongs to the second list, so the first becomes
  // 'list3_2' both times.
  for (let times = 0; times < 2; times++) {
    const { content, bring } = listsHere(editor, clauses, own)
    bring()
    const names = content.map(({ attrs }) => attrs!.numberList)
    expect(names).toEqual(['list3_2', 'list3_2', 'list3_2', 'list3_1', 'list3_1', 'list3_1'])
  }
})

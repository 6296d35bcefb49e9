/*
 * Runs three edits of the same three lines through `ReadWords` and `changedLines`, and compares
 * the text of each resulting block with what is expected for its line. Only text, block type and
 * the length of `was` are checked, not marks.
 */
import { Node } from '@tiptap/pm/model'
import { expect, test } from 'vitest'
import { documentSchema, type NodeJson } from '../../schema'
import { changedLines } from './changedLines'
import { ReadWords } from './readWords'

const NOTE = { type: 'noteRef', attrs: { id: 'note', kind: 'footnote', content: '' } }

const line = (type: string, ...content: (string | NodeJson)[]) =>
  Node.fromJSON(documentSchema(), {
    type,
    content: content.map(part => (typeof part === 'string' ? { type: 'text', text: part } : part)),
  })

const LINES = [
  line('heading', 'Title'),
  line('paragraph', 'Grown'),
  line('paragraph', 'here', NOTE, ' and there'),
]

test.each([
  [
    'begins a line and mends another word',
    'A title\nGrown\non\nhere and there.',
    ['A title', 'Grown', 'on\nhere* and there.'],
  ],
  [
    'joins two lines and mends a word of each',
    'Title\nGrows here and there.',
    ['Title', 'Grows here* and there.'],
  ],
  [
    'joins the first line to the next one',
    'Title Grown\nhere and there',
    ['Title Grown', null, 'here* and there'],
  ],
])('lines keep what their user has left of them when he %s', (_what, shown, expected) => {
  // The old text must match `LINES` place by place: Title takes 0 to 4, its line end 5, and the
  // note one character.
  const { letters } = new ReadWords('Title\nGrown\nhere\ufffc and there', ['']).read(shown)
  const changed = changedLines(LINES, letters, null)
  // A line joined to the one above gets no entry, so its null stays.
  const found: (string | null)[] = expected.map(() => null)
  for (const { line, block, was } of changed) {
    // The note shows as `*`, though the shown text has no sign for it.
    found[line] = block.textBetween(0, block.content.size, '', '*')
    expect(block.type).toBe(LINES[line].type)
    expect(was).toHaveLength(block.content.size)
  }
  expect(found).toEqual(expected)
})

// @vitest-environment happy-dom
// Two people edit at random; whatever follows the text must then stand where it would be put anew.
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { DecorationSet } from '@tiptap/pm/view'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { findExtensions, findMatches, searchInfo, setSearch } from '../find'
import { exchange, openSharedEditor } from '../testing/plainEditor'
import { textExtensions, toggleFormattingMarks } from '../text'
import { buildMarks } from '../text/marks'
import { findPosition, keepPosition, makeDecorations } from './index'

function randomNumbers(seed: number) {
  let state = seed
  return (below: number) => {
    state = (state * 48271) % 2147483647
    return state % below
  }
}

const EDITS: ((editor: Editor, place: number) => unknown)[] = [
  (editor, at) => editor.commands.insertContentAt(at, 'cat '),
  (editor, at) => editor.commands.insertContentAt(at, 'قطة'),
  (editor, at) => editor.chain().setTextSelection(at).splitBlock().run(),
  (editor, at) => editor.chain().setTextSelection(at).joinBackward().run(),
  (editor, at) =>
    editor.commands.deleteRange({ from: at, to: Math.min(at + 9, editor.state.doc.content.size) }),
  (editor, at) =>
    editor
      .chain()
      .setTextSelection({ from: at, to: at + 12 })
      .toggleBold()
      .run(),
  (editor, at) => editor.chain().setTextSelection(at).toggleHeading({ level: 2 }).run(),
  (editor, at) => editor.chain().setTextSelection(at).toggleBulletList().run(),
  (editor, at) => editor.chain().setTextSelection(at).insertTable({ rows: 2, cols: 2 }).run(),
  editor => editor.commands.undo(),
]

/** The nearest place for a caret. */
function anyPlace(editor: Editor, random: (below: number) => number): number {
  const { doc } = editor.state
  return TextSelection.near(doc.resolve(random(doc.content.size))).from
}

const places = (set: DecorationSet) =>
  set
    .find()
    .map(({ from, to }) => `${from}-${to}`)
    .sort()

function decorationsOf(editor: Editor, name: string): DecorationSet {
  const plugin = editor.state.plugins.find(({ spec }) => (spec.key as any)?.key.startsWith(`${name}$`))
  return plugin?.getState(editor.state).decorations ?? DecorationSet.empty
}

test.each([1, 7, 15, 22])('marks, hits and kept places survive random edits of two people (%i)', seed => {
  const random = randomNumbers(seed)
  const documents = [1, 2].map(clientID => Object.assign(new Y.Doc(), { clientID }))
  const first = openSharedEditor(documents[0], [...textExtensions, ...findExtensions])
  first.commands.setContent(Array.from({ length: 12 }, (_, i) => `<p>${i} the cat sat</p>`).join(''))
  exchange(documents[0], documents[1])
  const second = openSharedEditor(documents[1])
  toggleFormattingMarks(first)
  setSearch(first, 'cat', {})
  for (let round = 0; round < 60; round++) {
    const at = anyPlace(first, random)
    const kept = keepPosition(first.state, at)
    expect(findPosition(first.state, kept)).toBe(at)
    for (let i = random(3); i >= 0; i--) {
      const editor = random(2) ? first : second
      EDITS[random(EDITS.length)](editor, anyPlace(editor, random))
    }
    exchange(documents[0], documents[1])
    const { state } = first
    expect(places(decorationsOf(first, 'formattingMarks'))).toEqual(
      places(makeDecorations(state.doc, buildMarks)),
    )
    const hits = findMatches(state.doc, 'cat', {}).map(({ from, to }) => `${from}-${to}`)
    expect(places(decorationsOf(first, 'search'))).toEqual(hits.sort())
    expect(searchInfo(state).count).toBe(hits.length)
  }
  expect(first.getJSON()).toEqual(second.getJSON())
})

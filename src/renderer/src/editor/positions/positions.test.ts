// @vitest-environment happy-dom
import { Editor } from '@tiptap/core'
import Collaboration from '@tiptap/extension-collaboration'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import StarterKit from '@tiptap/starter-kit'
import { ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import { afterEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { findPosition, joinedChanges, keepPosition, mappingOf, moveDecorations } from './index'

const key = new PluginKey<DecorationSet>('words')

/** Marks every word once, at the start, and from then on only moves the marks. */
function wordMarks() {
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, set) {
        if (!tr.getMeta(key)) return moveDecorations(set, tr)
        const marks: Decoration[] = []
        tr.doc.descendants((node, pos) => {
          if (!node.isText) return
          for (const word of (node.text ?? '').matchAll(/\S+/g))
            marks.push(
              Decoration.inline(pos + word.index, pos + word.index + word[0].length, {}, { word: word[0] }),
            )
        })
        return DecorationSet.create(tr.doc, marks)
      },
    },
  })
}

const open: Editor[] = []
afterEach(() => {
  for (const editor of open.splice(0)) editor.destroy()
})

function editorOn(document: Y.Doc): Editor {
  const editor = new Editor({
    element: window.document.createElement('div'),
    extensions: [StarterKit.configure({ undoRedo: false }), Collaboration.configure({ document })],
  })
  editor.registerPlugin(wordMarks())
  open.push(editor)
  return editor
}

/** Two editors on two documents; what one does reaches the other when `exchange` is called. */
function pair(html: string) {
  const here = new Y.Doc()
  const there = new Y.Doc()
  const a = editorOn(here)
  a.commands.setContent(html)
  Y.applyUpdate(there, Y.encodeStateAsUpdate(here))
  const b = editorOn(there)
  const exchange = () => {
    Y.applyUpdate(there, Y.encodeStateAsUpdate(here, Y.encodeStateVector(there)))
    Y.applyUpdate(here, Y.encodeStateAsUpdate(there, Y.encodeStateVector(here)))
  }
  return { a, b, exchange }
}

function markedWords(editor: Editor): { word: string; text: string }[] {
  const { doc } = editor.state
  return (key.getState(editor.state) ?? DecorationSet.empty)
    .find()
    .map(({ from, to, spec }) => ({ word: spec.word, text: doc.textBetween(from, to) }))
}

function place(editor: Editor, text: string): number {
  let found = -1
  editor.state.doc.descendants((node, pos) => {
    const at = node.isText ? (node.text ?? '').indexOf(text) : -1
    if (found < 0 && at >= 0) found = pos + at
  })
  return found
}

const TEXT = Array.from({ length: 40 }, (_, i) => `<p>first${i} كلمة${i} last${i}</p>`).join('')

test.each<[string, (remote: Editor) => void, string[]]>([
  ['typing in a word', e => e.commands.insertContentAt(place(e, 'كلمة20') + 2, 'و'), ['كلمة20']],
  [
    'edits at both ends',
    e => {
      e.commands.insertContentAt(place(e, 'first0') + 2, 'x')
      e.commands.insertContentAt(place(e, 'last39') + 2, 'x')
    },
    ['first0', 'last39'],
  ],
  [
    'bold',
    e =>
      e
        .chain()
        .setTextSelection({ from: 2, to: place(e, 'last2') })
        .toggleBold()
        .run(),
    [],
  ],
  [
    'a paragraph that becomes a heading',
    e => e.chain().setTextSelection(3).toggleHeading({ level: 1 }).run(),
    [],
  ],
  ['Enter between words', e => e.commands.splitBlock(), []],
  ['new first and last paragraphs', e => e.chain().insertContentAt(0, '<p>new</p>').run(), []],
])('a remote edit keeps the marks on all other words: %s', (_name, edit, touched) => {
  const { a, b, exchange } = pair(TEXT)
  a.view.dispatch(a.state.tr.setMeta(key, true))
  b.commands.setTextSelection(place(b, 'كلمة7'))
  edit(b)
  exchange()
  expect(a.getJSON()).toEqual(b.getJSON())
  const marks = markedWords(a)
  expect(marks.filter(({ word, text }) => word !== text && !touched.includes(word))).toEqual([])
  expect(marks.length).toBeGreaterThanOrEqual(120 - touched.length)
})

const POINTS = Array.from({ length: 30 }, (_, i) => `<li><p>point${i}</p></li>`).join('')

test.each<[string, string, (remote: Editor) => unknown]>([
  [
    'a list is parted',
    `<ul>${POINTS}</ul>`,
    e => e.chain().setTextSelection(place(e, 'point20')).liftListItem('listItem').run(),
  ],
  [
    'a list under a point is parted',
    `<ul><li><p>above</p><ul>${POINTS}</ul></li></ul>`,
    e => e.chain().setTextSelection(place(e, 'point20')).liftListItem('listItem').run(),
  ],
  [
    'a list joins a longer one',
    `<ul>${POINTS}</ul><p>between</p><ul><li><p>last1</p></li><li><p>last2</p></li></ul>`,
    e => {
      const from = place(e, 'between') - 1
      e.view.dispatch(e.state.tr.delete(from, place(e, 'last1') - 3).join(from))
    },
  ],
])('all words below keep their marks when %s elsewhere', (_what, html, edit) => {
  const { a, b, exchange } = pair(html)
  a.view.dispatch(a.state.tr.setMeta(key, true))
  const before = markedWords(a)
  edit(b)
  exchange()
  expect(a.getJSON()).toEqual(b.getJSON())
  const gone = before.filter(
    ({ word }) => !markedWords(a).some(mark => mark.word === word && mark.text === word),
  )
  expect(gone.map(({ word }) => word).filter(word => !['point20', 'between'].includes(word))).toEqual([])
})

test('an undo moves marks as precisely as it changes text', () => {
  const { a } = pair(TEXT)
  yUndoPluginKey.getState(a.state)?.undoManager.stopCapturing()
  a.commands.insertContentAt(place(a, 'first0'), 'before ')
  a.view.dispatch(a.state.tr.setMeta(key, true))
  a.commands.undo()
  expect(markedWords(a).filter(({ word, text }) => word !== text)).toEqual([])
  expect(markedWords(a)).toHaveLength(120)
})

test('a kept place follows edits from both devices', () => {
  const { a, b, exchange } = pair(TEXT)
  const kept = keepPosition(a.state, place(a, 'last30'))
  b.commands.insertContentAt(0, '<p>above</p>')
  b.commands.insertContentAt(place(b, 'first30'), 'x')
  exchange()
  a.commands.insertContentAt(0, '<p>here</p>')
  expect(findPosition(a.state, kept)).toBe(place(a, 'last30'))
})

test('the letters that an edit has deleted are known by their places, also where equal ones stand behind them', () => {
  const editor = editorOn(new Y.Doc())
  editor.commands.setContent('<p>one two</p><p>three</p>')
  const tr = editor.state.tr.delete(5, 8).join(6).setMeta(ySyncPluginKey, { isChangeOrigin: true })
  mappingOf(tr) // as for everything that holds positions
  const changes: number[][] = []
  joinedChanges(tr, true)!.forEach((...range) => void changes.push(range))
  expect(changes).toEqual([[5, 10, 5, 5]])
})

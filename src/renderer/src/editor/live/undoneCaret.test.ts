// @vitest-environment happy-dom
// The caret stands where an undo or redo has changed something, wherever others have put that since.
import { Plugin } from '@tiptap/pm/state'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { replaceAll, setSearch } from '../find/search'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select } from '../testing/edits'
import { Writer } from '../testing/writer'
import { endStep } from '../undo/history'

// Checks where the selection ends up after undo and redo, first with two clients editing one
// document, then with one client and change tracking. In the first test both clients open the same
// encoded state, one writes in two steps, and the other changes the same lines before, between or
// after them. Changes and fake timers must settle before each check, so every undo and redo is
// followed by a settling step.
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

const p = (text?: string): NodeJson => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/**
 * The third line serves both tested words: SHOP ends it, while COFFEE has text after it.
 */
const LINES = ['LIST', 'PAPER', 'GOOD COFFEE SHOP', 'STAPLES', 'OTHER']

/** What another does, in two steps: the writer goes on between them. */
type Act = (other: Client, goOn: () => void) => void
/**
 * Each act calls `goOn` exactly once, and its place decides whether the second words are typed
 * before, amid or after the other's changes.
 */
const ACTS: Record<string, Act> = {
  'nothing happened': (_other, goOn) => goOn(),
  'another has deleted its line with others and taken that back': (other, goOn) => {
    select(other.editor, behind(other, 'PAPER') - 5, behind(other, 'STAPLES'))
    other.editor.commands.deleteSelection()
    goOn()
    other.editor.commands.undo()
  },
  'another has cut its line and pasted it elsewhere': (other, goOn) => {
    // Runs from the start of GOOD to the start of STAPLES, so the line break goes along with the
    // text.
    const paste = cut(other.editor, behind(other, 'GOOD') - 4, behind(other, 'STAPLES') - 7)
    goOn()
    paste(behind(other, 'OTHER') - 5)
  },
  'another has made it a heading': (other, goOn) => {
    goOn()
    select(other.editor, behind(other, 'GOOD'))
    other.editor.commands.toggleHeading({ level: 2 })
  },
  'another has begun a new line in it': (other, goOn) => {
    goOn()
    select(other.editor, behind(other, 'GOOD'))
    press(other.editor, 'Enter')
  },
}

test.each(
  Object.entries(ACTS).flatMap(([what, act]) => ['SHOP', 'COFFEE'].map(word => [what, word, act] as const)),
)('when %s, what is typed after an undo or redo of words behind %s stands there', (_what, word, act) => {
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content: LINES.map(p) }, 'default'),
  )
  const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const [{ editor, undoManager }, other] = clients
  const writer = new Writer(clients[0])
  const line = new Line(clients, () => 1)
  // Pending timers exclude those started while they run, so one round may leave work behind;
  // further rounds pick that up.
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  // Closing the undo step first keeps ' one' and ' two' apart, so a single undo takes back only '
  // two'.
  const write = (words: string) => {
    endStep(undoManager)
    for (const letter of words) writer.type(letter)
    settle()
  }
  // Looks only at the text before the caret in its own block, so it holds wherever that block has
  // moved and whatever follows, such as ' SHOP' after 'COFFEE one'.
  const expectCaretBehind = (words: string) => {
    const { $from } = editor.state.selection
    expect($from.parent.textBetween(0, $from.parentOffset)).toMatch(new RegExp(`${words}$`))
  }
  select(editor, behind(clients[0], word))
  write(' one')
  act(other, () => {
    settle()
    write(' two')
  })
  settle()
  expect(other.editor.getText()).toContain(`${word} one two`)
  editor.commands.undo()
  settle()
  expectCaretBehind(`${word} one`)
  // Moves the caret away, so that a redo leaving it alone would fail the check.
  select(editor, behind(clients[0], 'LIST'))
  editor.commands.redo()
  settle()
  expectCaretBehind(`${word} one two`)
  select(editor, behind(clients[0], 'LIST'))
  editor.commands.undo()
  settle()
  expectCaretBehind(`${word} one`)
  editor.commands.redo()
  settle()
  expectCaretBehind(`${word} one two`)
  writer.stop()
  for (const { close } of clients) close()
})

test('undo of a tracked Replace All selects the word that was selected before', () => {
  const content = { type: 'doc', content: ['Fee for shareholders', 'Other shareholders'].map(p) }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), content, 'default'))
  const client = openClient('A', state, undefined, 1000)
  const { editor } = client
  Object.assign(editor.storage.trackChanges, { enabled: true, author: 'A' })
  // As references and numbers do, a plugin adds something to the edit.
  editor.registerPlugin(
    new Plugin({
      // The added transaction carries only metadata and leaves the document as it is.
      appendTransaction: ([{ docChanged }], _before, { tr }) =>
        docChanged ? tr.setMeta('more', true) : null,
    }),
  )
  const end = behind(client, 'shareholders')
  select(editor, end - 'shareholders'.length, end)
  setSearch(editor, 'shareholders', {})
  // One match in each of the two paragraphs.
  expect(replaceAll(editor, 'partners')).toBe(2)
  editor.commands.undo()
  vi.runOnlyPendingTimers()
  const { from, to } = editor.state.selection
  expect(editor.state.doc.textBetween(from, to)).toBe('shareholders')
  client.close()
})

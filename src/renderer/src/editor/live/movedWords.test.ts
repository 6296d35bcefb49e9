// @vitest-environment happy-dom
// What others write in words that one has cut and pasted goes where these go, with undo and redo.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { endStep } from '../undo/history'

// Date stays real. Faked timers fire where settle() runs them, so delayed work comes at a known
// point.
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })

/** The second one cuts from a word up to another, or behind that, and pastes it before a third. */
function move(from: string, to: string, place: string, isWhole: boolean) {
  const content = ['ONE', 'TWO', 'THREE', 'FIVE SIX', 'SEVEN', 'EIGHT'].map(p)
  // Both clients open this one state. If each built its own document from the JSON, Yjs would take
  // the two for different content, and after syncing every line would be there twice.
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const [other, mover] = clients
  const line = new Line(clients, () => 1)
  // What a timer does may have to go over the line, and it may set another timer, which
  // runOnlyPendingTimers leaves for later; hence several rounds.
  const settle = () => {
    for (let i = 0; i < 3; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  const startOf = (client: Client, word: string) => behind(client, word) - word.length
  // A whole line is cut up to the start of the next one, so 'FIVE' to 'SEVEN' leaves THREE|SEVEN.
  // Otherwise the cut ends behind the word, and 'FIVE' to 'SIX' leaves an empty line,
  // THREE||SEVEN.
  const paste = cut(mover.editor, startOf(mover, from), isWhole ? startOf(mover, to) : behind(mover, to))
  // Cut and paste have to be two steps of undo: twice() and the tests below count on that.
  endStep(mover.undoManager)
  paste(startOf(mover, place))
  endStep(mover.undoManager)
  settle()
  // Fails if the two screens differ, so call it only when the clients are connected and settled.
  const shown = () => {
    const [text, ...others] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    expect(others).toEqual([text])
    return text
  }
  const twice = (way: 'undo' | 'redo') => {
    for (let i = 0; i < 2; i++) {
      mover.editor.commands[way]()
      settle()
    }
  }
  const close = () => {
    for (const { close } of clients) close()
  }
  return { other, mover, line, settle, shown, startOf, twice, close }
}

/**
 * Beside what the other one does stands what this adds to the shown text, where '|' parts two
 * blocks: a plus, Enter twice and a minus give '+||-'.
 */
const ACTS: Record<string, [(client: Client) => void, string]> = {
  'a letter': [({ editor }) => type(editor, '+'), '+'],
  'a line break': [({ editor }) => press(editor, 'Enter'), '|'],
  'lines with words': [
    ({ editor }) => {
      type(editor, '+')
      press(editor, 'Enter')
      press(editor, 'Enter')
      type(editor, '-')
    },
    '+||-',
  ],
}

// The moved words have 'IVE' in them in each case, as the caret goes behind it. Cutting 'IVE' to
// 'SI' and pasting before 'WO' leaves FX in the old line and makes TIVE SIWO of the other.
test.each<[string, ...Parameters<typeof move>]>([
  ['a line', 'FIVE', 'SEVEN', 'TWO', true],
  ['words', 'FIVE', 'SIX', 'TWO', false],
  ['parts of words, into another', 'IVE', 'SI', 'WO', false],
  ['a line with words of the next one', 'FIVE', 'SEV', 'TWO', false],
] as const)(
  'what one has moved goes back and forth with all that another writes in it: %s',
  (_what, ...moved) => {
    for (const [name, [act, written]] of Object.entries(ACTS)) {
      const { other, settle, shown, twice, close } = move(...moved)
      select(other.editor, behind(other, 'IVE'))
      act(other)
      settle()
      // The text at the new place differs from case to case, so it is taken from the screen, for
      // the redo to be compared with.
      const there = shown()
      const home = `ONE|TWO|THREE|FIVE${written} SIX|SEVEN|EIGHT`
      // The second undo shows that the redo has left steps which can be taken back again.
      for (const [way, expected] of [
        ['undo', home],
        ['redo', there],
        ['undo', home],
      ] as const) {
        twice(way)
        expect(shown(), name).toBe(expected)
      }
      close()
    }
  },
)

test('so do letters that another has written in moved words without connection', () => {
  const { other, line, settle, shown, twice, close } = move('FIVE', 'SIX', 'TWO', false)
  line.disconnect(other)
  select(other.editor, behind(other, 'FIVE'))
  type(other.editor, '+')
  // The mover takes back paste and cut without knowing of the plus. Both texts differ until the
  // line is back, so nothing is compared before that.
  twice('undo')
  line.reconnect(other)
  settle()
  expect(shown()).toBe('ONE|TWO|THREE|FIVE+ SIX|SEVEN|EIGHT')
  twice('redo')
  // These words were cut without the end of their line: they stand right before TWO, and their old
  // line stays empty.
  expect(shown()).toBe('ONE|FIVE+ SIXTWO|THREE||SEVEN|EIGHT')
  close()
})

// The second value is where the deletion ends: up to 'TWO' it takes the moved line alone, up to
// 'SEVEN' also TWO and THREE, behind which the line stood at first.
test.each([
  ['alone', 'TWO', 0],
  ['with what is above its old place', 'SEVEN', 0],
  ['with that, after the first of two undos', 'SEVEN', 1],
])('so do they where the moved line was deleted and brought back in between: %s', (_what, end, undos) => {
  const { other, mover, settle, shown, startOf, twice, close } = move('FIVE', 'SEVEN', 'TWO', true)
  select(other.editor, behind(other, 'FIVE'))
  type(other.editor, '+')
  settle()
  const undo = () => {
    mover.editor.commands.undo()
    settle()
  }
  // Here the paste is undone before the deletion. The line with the plus still stands at its new
  // place then, as the cut below looks it up there and the same text is expected after it.
  if (undos) undo()
  cut(mover.editor, startOf(mover, 'FIVE'), startOf(mover, end))
  settle()
  undo()
  expect(shown()).toBe('ONE|FIVE+ SIX|TWO|THREE|SEVEN|EIGHT')
  twice('undo')
  expect(shown()).toBe('ONE|TWO|THREE|FIVE+ SIX|SEVEN|EIGHT')
  close()
})

test('a line that one has begun to paste words into goes with them, once another has written there', () => {
  const { other, mover, settle, shown, startOf, close } = move('FIVE', 'SEVEN', 'TWO', true)
  const first = shown()
  const paste = cut(mover.editor, startOf(mover, 'SEVEN'), behind(mover, 'SEVEN'))
  endStep(mover.undoManager)
  // A new empty line below ONE takes the word. The caret is in it after Enter, so the paste goes
  // to the selection.
  select(mover.editor, behind(mover, 'ONE'))
  press(mover.editor, 'Enter')
  endStep(mover.undoManager)
  paste(mover.editor.state.selection.from)
  endStep(mover.undoManager)
  settle()
  select(other.editor, behind(other, 'SEV'))
  type(other.editor, '+')
  settle()
  const moved = shown()
  // Back home the plus is in SEVEN at its old place, and the line made by Enter is gone.
  for (const [way, expected] of [
    ['undo', first.replace('SEV', 'SEV+')],
    ['redo', moved],
    ['undo', first.replace('SEV', 'SEV+')],
  ] as const) {
    // Cut, Enter and paste are three steps. The two of the first move lie below them in the
    // history and stay untouched.
    for (let i = 0; i < 3; i++) {
      mover.editor.commands[way]()
      settle()
    }
    expect(shown()).toBe(expected)
  }
  close()
})

test.each([
  ['a line', 'SEVEN', true],
  ['words', 'SIX', false],
])('%s that one has pasted, and parted then, go whole with the undo of the paste', (_what, to, isWhole) => {
  const { mover, settle, shown, close } = move('FIVE', to, 'ONE', isWhole)
  const pasted = shown()
  select(mover.editor, behind(mover, 'FI'))
  press(mover.editor, 'Enter')
  endStep(mover.undoManager)
  settle()
  const parted = shown()
  // The text between cut and paste: a whole line goes with its '|', while words leave their empty
  // line behind, ONE|TWO|THREE||SEVEN|EIGHT.
  const cutOut = pasted.replace(isWhole ? 'FIVE SIX|' : 'FIVE SIX', '')
  const home = 'ONE|TWO|THREE|FIVE SIX|SEVEN|EIGHT'
  // Enter, paste and cut are undone one by one. Undoing the paste must take both halves, FI and VE
  // SIX, though they are two paragraphs by then.
  for (const [way, states] of [
    ['undo', [pasted, cutOut, home]],
    ['redo', [cutOut, pasted, parted]],
    ['undo', [pasted, cutOut, home]],
  ] as const)
    for (const state of states) {
      mover.editor.commands[way]()
      settle()
      expect(shown()).toBe(state)
    }
  close()
})

// @vitest-environment happy-dom
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test, vi } from 'vitest'
import * as Y from 'yjs'
import { writeLayout } from '../../editor/pageLayout/model'
import { documentSchema } from '../../editor/schema'
import { behind, type Client, merge, openClient, randomNumbers } from '../../editor/testing/clients'
import { press, select, type } from '../../editor/testing/edits'
import { sortSelection } from '../../editor/text'
import { endStep, historyOf } from '../../editor/undo/history'
import { takeBackTelling, watchLeaving } from '../../lib/leaving'
import { Line } from '../../lib/testing/line'
import { joined, keptChange } from '../../lib/undo'
import { TextChanges } from './textChanges'

/**
 * No word is part of another, so a line can be found by its text alone.
 */
const LINES = ['one', 'two', 'three', 'four', 'five']

/**
 * Both clients load the same encoded update and so hold the same Yjs items. Converting the JSON
 * once for each client would make separate items, and the first merge would show the lines twice.
 */
function people(): [Client, Client] {
  const content = LINES.map(text => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const [a, b] = ['a', 'b'].map((name, i) => openClient(name, state, undefined, i + 1))
  onTestFinished(() => [a, b].forEach(({ close }) => void close()))
  return [a, b]
}

const textOf = ({ editor }: Client) => editor.getText({ blockSeparator: ' ' }).trim()
/**
 * The selection runs two positions past the word: over the end of its paragraph and the start of
 * the next, so the line goes and leaves no empty one. In the untouched text 'four' stands from 18
 * to 22, and 18 to 24 is deleted. The word must begin its line and another line must follow.
 */
const deleteLine = (client: Client, word: string) => {
  const end = behind(client, word)
  select(client.editor, end - word.length, end + 2)
  client.editor.commands.deleteSelection()
  endStep(client.undoManager)
}
/**
 * Ending the step keeps this typing apart from the next, so that one undo takes back just this
 * addition.
 */
const add = (client: Client, word: string, text: string) => {
  select(client.editor, behind(client, word))
  type(client.editor, text)
  endStep(client.undoManager)
}
const undo = ({ editor }: Client) => void editor.commands.undo()
const redo = ({ editor }: Client) => void editor.commands.redo()
/**
 * One letter replaces the whole selection, so the undo that follows has to bring back all lines,
 * with the words that were added to them before.
 */
const typeOverAll = ({ editor, undoManager }: Client) => {
  editor.commands.selectAll()
  type(editor, 'x')
  endStep(undoManager)
}
/**
 * The untouched lines become five, four, one, three, two.
 */
const sort = ({ editor }: Client) => {
  editor.commands.selectAll()
  sortSelection(editor, 'asc')
}

/** What a has done, what b does then, whether anything is left of a's work, and what stands without it. */
test.each<[string, (a: Client) => void, (b: Client) => void, boolean, string]>([
  [
    'a line deleted and restored',
    a => [deleteLine(a, 'four'), undo(a)],
    b => add(b, 'four', '!'),
    false,
    'one two three four! five',
  ],
  [
    'a line restored, and deleted by b',
    a => [deleteLine(a, 'four'), undo(a)],
    b => deleteLine(b, 'four'),
    false,
    'one two three five',
  ],
  [
    'a word in a line in which b writes',
    a => add(a, 'four', ' more'),
    b => add(b, 'four', '!'),
    true,
    'one two three four! five',
  ],
  ['a deleted line', a => deleteLine(a, 'four'), b => add(b, 'five', '!'), true, 'one two three four five!'],
  [
    'a parted line',
    a => [select(a.editor, behind(a, 'fo')), press(a.editor, 'Enter')],
    b => add(b, 'ur', '!'),
    true,
    'one two three four! five',
  ],
  ['the order of lines', sort, b => add(b, 'four', '!'), true, 'one two three four! five'],
  [
    'several steps',
    a => [deleteLine(a, 'two'), add(a, 'one', 'x'), deleteLine(a, 'four'), undo(a)],
    b => add(b, 'four', '!'),
    true,
    'one two three four! five',
  ],
  [
    'words that were typed over and brought back',
    a => [add(a, 'four', ' more'), typeOverAll(a), undo(a)],
    () => undefined,
    true,
    'one two three four five',
  ],
  [
    'words that were brought back twice',
    a => [add(a, 'four', ' more'), typeOverAll(a), undo(a), redo(a), undo(a)],
    () => undefined,
    true,
    'one two three four five',
  ],
  [
    'words that were undone and done again',
    a => [add(a, 'four', ' more'), undo(a), redo(a)],
    () => undefined,
    true,
    'one two three four five',
  ],
])('takes back %s', (_name, own, others, isLeft, text) => {
  // The changes are watched from before a's first act, so the five lines are what takeBack returns
  // to. In 'several steps' a deletes 'two', writes 'x' behind 'one', and deletes and restores
  // 'four'; b then adds '!'. Taking back a's part restores 'two', removes 'x' and leaves '!' where
  // it is.
  const [a, b] = people()
  const changes = new TextChanges(a.ydoc)
  own(a)
  merge([a, b])
  others(b)
  merge([a, b])
  // Asked before takeBack, while a's work still stands. A line deleted and restored counts as no
  // change, even if b has written in it or deleted it since.
  expect(changes.exist()).toBe(isLeft)
  changes.takeBack()
  merge([a, b])
  expect([textOf(a), textOf(b)]).toEqual([text, text])
  changes.close()
})

test.each<[string, (a: Client) => void]>([
  ['nothing', () => undefined],
  ['more steps', a => [add(a, 'one', 'x'), deleteLine(a, 'four')]],
  ['an undo', undo],
  ['an undo and its redo', a => [undo(a), redo(a)]],
  ['an undo, and other steps', a => [undo(a), add(a, 'one', 'x')]],
])('goes back to what was saved after %s', (_name, act) => {
  const [a] = people()
  add(a, 'two', '!')
  add(a, 'three', '?')
  // Both additions come before this line and so belong to what was saved. An undo in act removes
  // '?', and takeBack has to put it there again.
  const saved = new TextChanges(a.ydoc)
  act(a)
  saved.takeBack()
  expect(textOf(a)).toBe('one two! three? four five')
  expect(saved.exist()).toBe(false)
  saved.close()
})

test('takes back settings, and what no undo does', () => {
  const [a] = people()
  const before = a.ydoc.getMap('settings').toJSON()
  const changes = new TextChanges(a.ydoc)
  // Written without an origin, unlike the settings that an undo can reach, so the change must be
  // noticed by other means than the undo history.
  writeLayout(a.ydoc, { trackChanges: true })
  expect(changes.exist()).toBe(true)
  changes.takeBack()
  expect(a.ydoc.getMap('settings').toJSON()).toEqual(before)
  changes.close()
})

/** What the notices of a do at a press that tell of somebody who has left without saving. */
function watchNotices(a: Client) {
  // Holds what a press on each notice would run. Notices without an action are left out, so the
  // length tells how many can be pressed.
  const notices: (() => void)[] = []
  const stop = watchLeaving(
    a.ydoc,
    keptChange,
    parts => {
      // The parts are joined into one step for a's own history, so a single press brings back all
      // of them. Without such a step the answer is falsy and there is nothing to press.
      const manager = historyOf(a.ydoc)!
      const step = manager.othersStep(joined(parts))
      return step && (() => manager.takeBackOthers(step))
    },
    (_text, action) => void (action && notices.push(action.run)),
  )
  return { notices, stop }
}

/**
 * The fake clock must run before takeBackTelling, so that timers set from there on, also while the
 * line settles, can be run at once. The real clock returns at the end, for the steps that follow
 * in the test.
 */
function leaveWithoutSaving({ ydoc }: Client, changes: TextChanges, line: Line): void {
  vi.useFakeTimers()
  takeBackTelling(ydoc, () => changes.takeBack())
  line.settle()
  vi.runAllTimers()
  vi.useRealTimers()
}

test.each([false, true])(
  'what goes when somebody leaves without saving comes back for the others at a press, beside what they have written since; one of them writes on: %s',
  isWriting => {
    const [a, c] = people()
    const b = openClient('b2', Y.encodeStateAsUpdate(a.ydoc), undefined, 3)
    onTestFinished(() => b.close())
    const line = new Line([a, b, c], () => 2)
    // Begun before c writes anything, so all that c does below goes when c leaves.
    const changes = new TextChanges(c.ydoc)
    add(c, 'two', ' and all of this')
    select(c.editor, behind(c, 'three'))
    for (const text of ['a new line', 'another line']) {
      press(c.editor, 'Enter')
      type(c.editor, text)
    }
    // The three letters of 'one' are selected and typed over. When c leaves, 'first' has to go and
    // 'one' has to come back, so this covers a deletion as well as additions.
    select(c.editor, behind(c, 'one') - 3, behind(c, 'one'))
    type(c.editor, 'first')
    line.settle()
    // These words stand in a line that c has made, so they must outlive the rest of that line.
    add(a, 'another line', ' with words of a')
    line.settle()
    const whole = 'first two and all of this three a new line another line with words of a four five'
    expect(textOf(b)).toBe(whole)
    const { notices, stop } = watchNotices(a)
    // The caret is still behind 'of a', where add left it. No endStep follows, so a is in the
    // middle of a step when c's work goes.
    if (isWriting) type(a.editor, ', many')
    leaveWithoutSaving(c, changes, line)
    // One notice for all that c did, although it lies in several lines.
    expect(notices).toHaveLength(1)
    expect(textOf(b)).toMatch(/^one two three.* with words of a.*four five$/)
    add(b, 'four', ' and b')
    line.settle()
    // c is cut off before the press, so what comes back has to come from what a still holds.
    line.disconnect(c)
    notices[0]()
    line.settle()
    // What was written after c's work went must stand beside what comes back. With isWriting the
    // text ends 'another line with words of a, many four and b five'.
    const words = isWriting ? 'of a, many' : 'of a'
    for (const each of [a, b])
      expect(textOf(each)).toBe(`${whole.replace('of a', words).replace('four', 'four and b')}`)
    // The press counts as an undo in a's history, so a redo takes c's lines away again, for b too.
    redo(a)
    line.settle()
    expect(textOf(b)).not.toContain('a new line')
    stop()
    changes.close()
  },
)

test('all lines stand again at a press, in their order, when somebody has sorted them and left without saving', () => {
  const [a, b] = people()
  const line = new Line([a, b], () => 1)
  const changes = new TextChanges(b.ydoc)
  sort(b)
  line.settle()
  // Written in a line that the sorting has moved. The '!' must follow 'four' back to its old
  // place, then into the sorted order at the press, and back once more at the redo.
  add(a, 'four', '!')
  line.settle()
  const { notices, stop } = watchNotices(a)
  leaveWithoutSaving(b, changes, line)
  expect(textOf(a)).toBe('one two three four! five')
  line.disconnect(b)
  notices[0]()
  expect(textOf(a)).toBe('five four! one three two')
  redo(a)
  expect(textOf(a)).toBe('one two three four! five')
  stop()
  changes.close()
})

/**
 * With '!' already behind 'four', the caret stands between them: Enter and 'new' give the lines
 * 'four' and 'new!'. Taking this back must return the '!' to 'four'. The step stays open, so a
 * case that undoes something later ends it itself.
 */
const begin = (client: Client, word: string) => {
  select(client.editor, behind(client, word))
  press(client.editor, 'Enter')
  type(client.editor, 'new')
}

test.each<[string, ((a: Client, b: Client) => void)[], string]>([
  [
    'in a line that he has moved and then parted',
    [sort, (_a, b) => add(b, 'four', '!'), a => begin(a, 'four')],
    'one two three four! five',
  ],
  [
    'in a line that he has parted and then moved',
    [(_a, b) => add(b, 'four', '!'), a => begin(a, 'four'), (_a, b) => add(b, '!', '?'), sort],
    'one two three four!? five',
  ],
  [
    'behind his own, which an undo has brought back',
    [
      (_a, b) => add(b, 'four', '!'),
      a => [begin(a, 'four'), endStep(a.undoManager)],
      sort,
      (_a, b) => add(b, '!', '?'),
      undo,
    ],
    'one two three four!? five',
  ],
])('when somebody leaves without saving, words stay that others have written %s', (_name, acts, text) => {
  const [a, b] = people()
  const changes = new TextChanges(a.ydoc)
  // Merged after each act, so the next one starts from what the other has just done.
  for (const act of acts) {
    act(a, b)
    merge([a, b])
  }
  changes.takeBack()
  merge([a, b])
  expect([textOf(a), textOf(b)]).toEqual([text, text])
  changes.close()
})

test('what others have written stays in its line when somebody leaves without saving, whatever he has done', () => {
  // By default seeds 1 to 10 are run. A single failing run can be repeated with its seed as
  // DEVICE_SEED and 1 as DEVICE_RUNS.
  const runs = Number(process.env.DEVICE_RUNS ?? 10)
  const first = Number(process.env.DEVICE_SEED ?? 1)
  for (let seed = first; seed < first + runs; seed++) {
    const random = randomNumbers(seed)
    const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]
    const [a, b] = people()
    const line = new Line([a, b], () => 1)
    const changes = new TextChanges(a.ydoc)
    // What each line should hold once a's work is gone: its first word and what b has added. A Map
    // keeps the order of insertion, so the values stay in the order of LINES however often a
    // sorts.
    const written = new Map(LINES.map(word => [word, word]))
    for (let step = 0; step < 12; step++) {
      const word = pick(LINES)
      const isThere = textOf(a).includes(word)
      const acts = [
        () => add(a, word, ` a${step}`),
        () => [select(a.editor, behind(a, word)), press(a.editor, 'Enter'), type(a.editor, `a${step}`)],
        () => sort(a),
        () => undo(a),
      ]
      // The acts look for the word in the text, so when a no longer has it, a undoes a step
      // instead. Otherwise a and b are equally likely to act.
      if (!isThere) undo(a)
      else if (random() < 0.5) pick(acts)()
      else {
        // b goes on behind the last word of its own in that line, or behind the line's first word:
        // 'four' becomes 'four b3.' and then 'four b3. b7.'. The full stop keeps 'b1.' from being
        // found within 'b11.'.
        add(b, written.get(word)!.split(' ').at(-1)!, ` b${step}.`)
        written.set(word, `${written.get(word)} b${step}.`)
      }
      line.settle()
    }
    changes.takeBack()
    line.settle()
    // Parted with a sign that no line contains, so that words in the wrong line are noticed too.
    // The seed is compared along with the lines and shows which run failed.
    const lines = b.editor.getText({ blockSeparator: '|' }).split('|')
    expect([seed, ...lines]).toEqual([seed, ...written.values()])
    changes.close()
  }
})

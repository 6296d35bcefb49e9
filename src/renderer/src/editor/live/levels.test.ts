// @vitest-environment happy-dom
// One gives a point of a list another level while others part its lines or move it.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { collectRevisions, resolveRevisions } from '../review'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { Lineage, logOf } from '../undo/copies'
import { endStep, SETTINGS_ORIGIN } from '../undo/history'

// Only these two functions are replaced, so `Date` and promises run as usual. What is put off with
// `setTimeout` waits until `settle` runs it, and so a test decides the moment.
beforeAll(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterAll(() => void vi.useRealTimers())

/**
 * ProseMirror refuses text nodes without text, so an empty line cannot be made with this: it is
 * written as `{ type: 'paragraph' }`, as in the test of the empty task.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const list = (...items: NodeJson[]): NodeJson => ({ type: 'bulletList', content: items })
const item = (text: string, ...below: NodeJson[]): NodeJson => ({
  type: 'listItem',
  content: [p(text), ...(below.length ? [list(...below)] : [])],
})
/**
 * Each line is a word, a blank and a number. Enter behind the word leaves a lower half that begins
 * with the blank, such as ' 2', which `linesOf` trims to '-2'. The words differ from each other
 * because the actions find their place by word.
 */
const POINTS = list(item('one 1', item('a 1')), item('two 2', item('b 2')), item('three 3'), item('four 4'))

/** Each line with a hyphen for each level. */
function linesOf({ editor }: Client): string {
  const lines: string[] = []
  // `pos` lies before the text block, so the nodes around it are those from depth 1 to
  // `$line.depth`. For 'b 2' in `POINTS` they are list, item, list, item: two items, hence '--b
  // 2'. An empty point gives the hyphens alone, and `taskItem` does not count. Returning false
  // keeps the walk out of the text itself.
  editor.state.doc.descendants((node, pos) => {
    if (!node.isTextblock) return true
    const $line = editor.state.doc.resolve(pos)
    const around = Array.from({ length: $line.depth }, (_, i) => $line.node(i + 1).type.name)
    lines.push('-'.repeat(around.filter(name => name === 'listItem').length) + node.textContent.trim())
    return false
  })
  return lines.join(' ')
}

/**
 * Gives an action that can be handed to either client. The place is looked up only when the action
 * runs, in the text as that client has it then. With `shiftKey` the point goes up instead of down.
 */
const tab =
  (word: string, shiftKey = false) =>
  (client: Client) => {
    select(client.editor, behind(client, word) - word.length)
    press(client.editor, 'Tab', { shiftKey })
  }
/**
 * With a part of the line as the word, 'two 2' becomes 'two' and ' 2'. With the whole line, such
 * as 'three 3', an empty point is begun behind it.
 */
const enter = (word: string) => (client: Client) => {
  select(client.editor, behind(client, word))
  press(client.editor, 'Enter')
}
const move =
  (from: string, to: string, place: string, isInTwoSteps = false) =>
  (client: Client) => {
    // Both ends are the starts of words, so the stretch takes in the boundary between the points:
    // from 'one' to 'two' it holds 'one 1' together with 'a 1' under it.
    const [start, end] = [from, to].map(word => behind(client, word) - word.length)
    const paste = cut(client.editor, start, end)
    // Ends the undo step between cut and paste, so that the first undo takes back only the paste
    // and the second one the cut.
    if (isInTwoSteps) endStep(client.undoManager)
    // The target is looked up after the cut, since taking out the stretch has shifted what stands
    // behind it.
    paste(behind(client, place) - place.length)
  }

/**
 * The first client does `levelled` and the second `other`. `both` is what then stands in the list.
 * `one` is what is left when the first client undoes, so it shows the work of the second; `two` is
 * what is left when the second undoes. Without `points` a case runs on `POINTS`.
 */
const CASES: [
  string,
  levelled: (client: Client) => void,
  other: (client: Client) => void,
  both: string,
  one: string,
  two: string,
  points?: NodeJson,
][] = [
  [
    'a point with others under it is parted',
    tab('two'),
    enter('two'),
    '-one 1 --a 1 --two --2 ---b 2 -three 3 -four 4',
    '-one 1 --a 1 -two -2 --b 2 -three 3 -four 4',
    '-one 1 --a 1 --two 2 ---b 2 -three 3 -four 4',
  ],
  [
    'a point is parted',
    tab('three'),
    enter('three'),
    '-one 1 --a 1 -two 2 --b 2 --three --3 -four 4',
    '-one 1 --a 1 -two 2 --b 2 -three -3 -four 4',
    '-one 1 --a 1 -two 2 --b 2 --three 3 -four 4',
  ],
  [
    'a point that goes up is parted',
    tab('b', true),
    enter('b'),
    '-one 1 --a 1 -two 2 -b -2 -three 3 -four 4',
    '-one 1 --a 1 -two 2 --b --2 -three 3 -four 4',
    '-one 1 --a 1 -two 2 -b 2 -three 3 -four 4',
  ],
  [
    'one under it is parted',
    tab('two'),
    enter('b'),
    '-one 1 --a 1 --two 2 ---b ---2 -three 3 -four 4',
    '-one 1 --a 1 -two 2 --b --2 -three 3 -four 4',
    '-one 1 --a 1 --two 2 ---b 2 -three 3 -four 4',
  ],
  [
    'the one above it is parted',
    tab('two'),
    enter('one'),
    '-one -1 --a 1 --two 2 ---b 2 -three 3 -four 4',
    '-one -1 --a 1 -two 2 --b 2 -three 3 -four 4',
    '-one 1 --a 1 --two 2 ---b 2 -three 3 -four 4',
  ],
  [
    'the one above it, with nothing under it, is parted',
    tab('two'),
    enter('one'),
    '-one -1 --two 2 ---b 2 -three 3',
    '-one -1 -two 2 --b 2 -three 3',
    '-one 1 --two 2 ---b 2 -three 3',
    list(item('one 1'), item('two 2', item('b 2')), item('three 3')),
  ],
]

/** `away` is without a connection meanwhile. The first one has written the text, or nobody who is there. */
function together(away: number | undefined, isWriter: boolean, points: NodeJson | NodeJson[] = POINTS) {
  // The two paragraphs give the list neighbours on both sides. `flat` lets a case pass one node or
  // several.
  const content = [p('first'), ...[points].flat(), p('last')]
  // The text is turned into an update once and handed on. Were each client to build it from JSON
  // for itself, Yjs would take the two for different inserts and show the text twice after the
  // first exchange.
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  // A writer starts empty and sets the content itself, so the list carries its own client id.
  // Otherwise the list comes from a Yjs document that takes no further part.
  const first = openClient('0', isWriter ? undefined : state)
  if (isWriter) first.editor.commands.setContent({ type: 'doc', content })
  // Forgets the writing of the text, so that an undo in a test reaches no further back than the
  // test's own actions.
  first.undoManager.clear()
  const clients = [first, openClient('1', Y.encodeStateAsUpdate(first.ydoc))]
  const line = new Line(clients, () => 2)
  const settle = () => {
    // `runOnlyPendingTimers` leaves timers that are set while it runs to the next round. Going
    // round several times therefore lets a delivery set off a timer, and that timer a further
    // change, before anything is compared.
    for (let i = 0; i < 4; i++) {
      line.settle()
      vi.runOnlyPendingTimers()
    }
  }
  const act = (acts: ((client: Client) => void)[]) => {
    if (away !== undefined) line.disconnect(clients[away])
    // The place in the array says who acts: the first action is for client 0, the second for
    // client 1. Both are done before the line is settled. A shorter array leaves the second client
    // idle.
    for (const [i, each] of acts.entries()) each(clients[i])
    // What the connected client did settles while the other is still away; only then does that one
    // come back, and everything is settled again with both.
    if (away !== undefined) {
      settle()
      line.reconnect(clients[away])
    }
    settle()
  }
  const expectLines = (lines: string, step: string) => {
    // Each client has to show the same lines, which also proves that the two have come together.
    // The paragraphs around the list are added here, so a test whose 'first' or 'last' has changed
    // compares `linesOf` itself.
    for (const client of clients) expect(linesOf(client), step).toBe(`first ${lines} last`)
  }
  const takeSteps = (steps: readonly (readonly [client: number, 'undo' | 'redo', lines: string])[]) => {
    // The steps build on each other: each starts from the state and the undo stacks that the one
    // before has left, so their order cannot be changed at will.
    for (const [i, command, lines] of steps) {
      clients[i].editor.commands[command]()
      settle()
      expectLines(lines, `${command} by ${i}, away ${away}`)
    }
  }
  const close = () => {
    for (const client of clients) client.close()
  }
  return { clients, act, settle, expectLines, takeSteps, close }
}

/**
 * Six ways to run a case: nobody, the first or the second client is away, each time with the list
 * written by the first client or by nobody present.
 */
const WAYS = [undefined, 0, 1].flatMap(away => [true, false].map(isWriter => [away, isWriter] as const))

test.each(CASES)('a point gets another level while %s', (_name, levelled, other, both, one, two, points) => {
  for (const [away, isWriter] of WAYS) {
    const { clients, act, expectLines, takeSteps, close } = together(away, isWriter, points)
    act([levelled, other])
    expectLines(both, `both, away ${away}`)
    // The second client pressed Enter behind a word, so its caret belongs at offset 0 of the half
    // that starts with the blank. It has to be there still after the other's change of level has
    // arrived.
    const { $head } = clients[1].editor.state.selection
    expect([$head.parent.textContent[0], $head.parentOffset], 'the caret below the break').toEqual([' ', 0])
    // Each undo is followed by its redo, so both clients' undos are tried from the same state,
    // `both`.
    takeSteps([
      [0, 'undo', one],
      [0, 'redo', both],
      [1, 'undo', two],
      [1, 'redo', both],
    ])
    close()
  }
})

const begin = (word: string, isBelow: boolean, text: string) => (client: Client) => {
  // Enter leaves the caret in the new point, and Tab and the typing go on from there.
  // `begin('due', true, 'X')` so puts an 'X' one level below 'due'.
  enter(word)(client)
  if (isBelow) press(client.editor, 'Tab')
  type(client.editor, text)
}

const goDownWritten = (client: Client) => {
  // `tab` has put the caret in front of the word, so the letter lands there and the line reads
  // 'Xdelt'.
  tab('delt')(client)
  type(client.editor, 'X')
}

test.each<[string, one: (client: Client) => void, two: (client: Client) => void]>([
  ['a point begun under one that goes down', begin('due', true, 'X'), tab('due')],
  ['one begun above others where all go down', begin('gama', false, 'X'), tab('due')],
  ['one begun above another that goes down', begin('alfa', false, 'X'), tab('beta')],
  ['one begun above the last that goes down', begin('tre', false, 'X'), tab('qua')],
  ['a point that goes up among others that go down', tab('hota', true), tab('due')],
  ['a point that goes up under another that leaves the list', tab('hota', true), tab('due', true)],
  ['neighbours that go up', tab('beta', true), tab('alfa', true)],
  ['a point that goes up above one that goes down', tab('alfa', true), tab('due')],
  ['one begun under a point that goes up', begin('hota', true, 'X'), tab('hota', true)],
  ['a point that goes down and is written in', goDownWritten, tab('due')],
])(
  'what two do to a list at once is what one does after the other, and each takes back his own: %s',
  (_name, one, two) => {
    const points = list(
      item('uno', item('alfa'), item('beta')),
      item('due', item('gama', item('hota')), item('delt')),
      item('tre'),
      item('qua'),
    )
    // Works out the expected lines instead of listing them: one client alone does the actions in
    // turn, in a document of its own. The outer paragraphs are cut off because `expectLines` puts
    // them on again.
    const after = (...acts: ((client: Client) => void)[]) => {
      const { clients, close } = together(undefined, false, points)
      for (const act of acts) act(clients[0])
      const lines = linesOf(clients[0])
      close()
      return lines.slice('first '.length, -' last'.length)
    }
    // `first` and `second` are the lists with only one of the two actions done, and so what has to
    // be left when the other is undone.
    const [both, first, second, none] = [after(one, two), after(one), after(two), after()]
    for (const [away, isWriter] of WAYS) {
      const { act, expectLines, takeSteps, close } = together(away, isWriter, points)
      act([one, two])
      expectLines(both, `both, away ${away}`)
      // Goes through both orders of taking back. After the third step only the first action
      // stands, after the fourth neither. The first client then redoes before the second, although
      // its undo came last: the two stacks must not depend on each other.
      takeSteps([
        [0, 'undo', second],
        [0, 'redo', both],
        [1, 'undo', first],
        [0, 'undo', none],
        [0, 'redo', first],
        [1, 'redo', both],
      ])
      close()
    }
  },
)

test('a point goes whole under the one above it where that is moved meanwhile', () => {
  for (const [away, isWriter] of WAYS) {
    const { act, expectLines, takeSteps, close } = together(away, isWriter)
    // The second client takes 'one' and 'a' out from the front and puts them before 'four'. The
    // point 'two' was on its way under 'one' and has to follow it there with 'b'.
    act([tab('two'), move('one', 'two', 'four')])
    const both = '-three 3 -one 1 --a 1 --two 2 ---b 2 -four 4'
    expectLines(both, `both, away ${away}`)
    takeSteps([
      [0, 'undo', '-two 2 --b 2 -three 3 -one 1 --a 1 -four 4'],
      [0, 'redo', both],
      [1, 'undo', '-one 1 --a 1 --two 2 ---b 2 -three 3 -four 4'],
      [1, 'redo', both],
    ])
    close()
  }
})

test('a point takes the place of the one above it when the paste of that is taken back, and no empty point is left', () => {
  for (const [away, isWriter] of WAYS) {
    const { clients, act, settle, expectLines, close } = together(away, isWriter)
    act([tab('two'), move('one', 'two', 'four', true)])
    // The first undo takes the pasted 'one' away, and 'two', which stood under it, moves up into
    // its place. The second brings 'one' back to the front, while 'two' stays behind 'three'. The
    // redos go the same way back, and with the paste 'two' is under 'one' again.
    for (const [command, lines] of [
      ['undo', '-three 3 -two 2 --b 2 -four 4'],
      ['undo', '-one 1 --a 1 -three 3 -two 2 --b 2 -four 4'],
      ['redo', '-three 3 -two 2 --b 2 -four 4'],
      ['redo', '-three 3 -one 1 --a 1 --two 2 ---b 2 -four 4'],
    ] as const) {
      clients[1].editor.commands[command]()
      settle()
      expectLines(lines, `${command}, away ${away}`)
    }
    close()
  }
})

test('a point that somebody moves while another gives it another level stands where it was moved', () => {
  for (const [away, isWriter] of WAYS) {
    const { act, expectLines, close } = together(away, isWriter)
    act([tab('two'), move('two', 'three', 'one')])
    // At the front of the list there is no point above 'two' that could take it in, so it stands
    // on the first level with 'b' under it. The move counts, and the Tab shows no more.
    expectLines('-two 2 --b 2 -one 1 --a 1 -three 3 -four 4', `both, away ${away}`)
    close()
  }
})

test.each([
  ['', '-one 1 two 2'],
  [' without its words', '-one 1 '],
])('points that one begins under another stay points while that is taken out of the list%s', (name, rest) => {
  for (const [away, isWriter] of WAYS) {
    const points = list(item('one 1'), item('two 2'))
    const { act, settle, clients, expectLines, close } = together(away, isWriter, points)
    const takeOut = (client: Client) => {
      // The start is the place before 'two'. With a name, the five characters of 'two 2' are
      // deleted first, so Backspace takes an empty point out of the list. Its line is then an
      // empty string, which is why the expected text ends with a blank.
      const start = behind(client, 'two') - 3
      select(client.editor, start, name ? start + 5 : start)
      if (name) client.editor.commands.deleteSelection()
      press(client.editor, 'Backspace')
    }
    const begin = (client: Client) => {
      // 'sub' and 'more' are begun on the second level under 'two'. When that point becomes a
      // plain paragraph they have no point above them, and are expected on the first level.
      enter('two 2')(client)
      press(client.editor, 'Tab')
      type(client.editor, 'sub')
      press(client.editor, 'Enter')
      type(client.editor, 'more')
    }
    act([takeOut, begin])
    expectLines(`${rest} -sub -more`, `away ${away}`)
    // No step was ended between the keys, so a single undo takes away both points together.
    clients[1].editor.commands.undo()
    settle()
    expectLines(rest, `undo, away ${away}`)
    close()
  }
})

test('a point that one has begun goes with his undo also when others have deleted the only one above it, and what both do next is put together', () => {
  for (const [away, isWriter] of WAYS) {
    const { clients, act, settle, close } = together(away, isWriter, list(item('X')))
    const [one, two] = clients
    const expectAll = (lines: string, step: string) => {
      for (const client of clients) expect(linesOf(client), `${step}, away ${away}`).toBe(lines)
    }
    begin('X', false, 'abc')(two)
    settle()
    // The cut runs from before 'X' to before 'abc'. It takes the only older point and the
    // boundary, so that 'abc' is left as the sole point of the list.
    cut(one.editor, behind(one, 'X') - 1, behind(one, 'abc') - 3)
    settle()
    for (const [command, lines] of [
      ['undo', 'first last'],
      ['redo', 'first -abc last'],
    ] as const) {
      two.editor.commands[command]()
      settle()
      expectAll(lines, command)
    }
    // One takes 'abc' out of the list while the other parts it behind 'ab'. Both halves have to be
    // out of it: neither 'ab' nor 'c' gets a hyphen.
    act([tab('abc', true), enter('ab')])
    expectAll('first ab c last', 'both')
    close()
  }
})

test('two who begin a point behind the same one, with others under it, have one each, and what is done below stays', () => {
  for (const [away, isWriter] of WAYS) {
    const { act, settle, clients, expectLines, close } = together(away, isWriter)
    const begin = (word: string) => (client: Client) => {
      enter('one 1')(client)
      type(client.editor, word)
    }
    // Enter at the end of 'one 1' hands the points under it to the new point, so 'a' stands under
    // 'new'. The empty point that the other begins behind 'a' goes along, and after the undo both
    // are back under 'one'.
    act([begin('new'), enter('a 1')])
    expectLines('-one 1 -new --a 1 -- -two 2 --b 2 -three 3 -four 4', `Enter in the one below, away ${away}`)
    clients[0].editor.commands.undo()
    settle()
    expectLines('-one 1 --a 1 -- -two 2 --b 2 -three 3 -four 4', `undo, away ${away}`)
    act([begin('x'), begin('y')])
    const [lines] = clients.map(linesOf)
    // Yjs decides which of two inserts at the same place comes first, so either order is right.
    // The lines of the first client are then taken as the measure for both, as they must agree on
    // one.
    expect(lines).toMatch(/-one 1 -(x -y|y -x) --a 1 -- -two 2/)
    expectLines(lines.slice(6, -5), `both, away ${away}`)
    close()
  }
})

test.each<[string, string, string[], string]>([
  ['an empty one', 'two', [], '-one 1 --a 1 --two 2 ---b 2 --- -three 3 -four 4'],
  ['one with words', 'two', ['sub'], '-one 1 --a 1 --two 2 ---b 2 ---sub -three 3 -four 4'],
  ['one under it', 'two', ['Tab', 'sub'], '-one 1 --a 1 --two 2 ---b 2 ----sub -three 3 -four 4'],
])('a point begun below another one goes down with that: %s', (_name, word, keys, lines) => {
  for (const [away, isWriter] of WAYS) {
    const { act, expectLines, close } = together(away, isWriter)
    const begin = (client: Client) => {
      enter('b 2')(client)
      // 'Tab' is pressed as a key and anything else is typed as text. No keys at all leave the new
      // point empty, which shows as '---' once 'two' has gone down and taken 'b' with it.
      for (const key of keys)
        if (key === 'Tab') press(client.editor, key)
        else type(client.editor, key)
    }
    act([tab(word), begin])
    expectLines(lines, `away ${away}`)
    close()
  }
})

/** Keys in the point with the word, or in several from there to the next word. */
test.each<[string, string, (string | ((client: Client) => void))[], string]>([
  ['the first point under another', 'k', ['Shift-Tab', 'Tab'], '-one --k --m --g ---h ---j -two'],
  ['one with points of its own', 'g', ['Shift-Tab', 'Tab'], '-one --k --m --g ---h ---j -two'],
  [
    'one that goes up twice',
    'h',
    ['Shift-Tab', 'Shift-Tab', 'Tab', 'Tab'],
    '-one --k --m --g ---h ---j -two',
  ],
  ['two points', 'k m', ['Shift-Tab', 'Tab'], '-one --k --m --g ---h ---j -two'],
  ['two below another', 'm g', ['Shift-Tab', 'Tab'], '-one --k --m --g ---h ---j -two'],
  ['one that goes down', 'two', ['Tab', 'Shift-Tab'], '-one --k --m --g ---h ---j -two'],
  [
    'one that is written in between',
    'k',
    ['Shift-Tab', ({ editor }) => type(editor, 'x'), 'Tab'],
    '-one --xk --m --g ---h ---j -two',
  ],
  [
    'the points from the last to the first',
    'k',
    ['Shift-Tab', tab('m', true), tab('m'), tab('k')],
    '-one --k --m --g ---h ---j -two',
  ],
  [
    'a new point',
    'one',
    ['End', 'Enter', ({ editor }) => type(editor, 'x'), 'Enter', 'Tab'],
    '-one -x -- --k --m --g ---h ---j -two',
  ],
  [
    'a new point that has words',
    'one',
    ['End', 'Enter', ({ editor }) => type(editor, 'x'), 'Tab', 'Shift-Tab'],
    '-one -x --k --m --g ---h ---j -two',
  ],
  [
    'the lower half of a point',
    'one',
    [enter('on'), 'Tab', 'Shift-Tab', 'Tab'],
    '-on --e --k --m --g ---h ---j -two',
  ],
])('a level given and taken back leaves all others where they were: %s', (_name, words, keys, after) => {
  // With tracking of changes on, the same keys have to lead to the same lines.
  for (const enabled of [false, true]) {
    const points = list(item('one', item('k'), item('m'), item('g', item('h'), item('j'))), item('two'))
    const { clients, close } = together(undefined, false, points)
    const [client] = clients
    const { editor } = client
    Object.assign(editor.storage.trackChanges, { enabled, author: 'A' })
    // A single word is its own last word and gives a bare caret. Two words, as in 'k m', give a
    // selection from before the first to behind the second, so that the keys apply to both points.
    const [first, last = first] = words.split(' ')
    const start = behind(client, first) - first.length
    select(editor, start, first === last ? start : behind(client, last))
    // Holds the lines before the first key and after each one that changes something; undo and
    // redo are later measured against it.
    const lines = [linesOf(client)]
    for (const key of keys) {
      // Makes each key a step of its own, so that every undo below matches exactly one entry of
      // `lines`.
      endStep(client.undoManager)
      // A function acts on the client itself. 'End' is not pressed but only sets the caret behind
      // the first word; it makes no undo step and so adds nothing to `lines`. What remains are Tab
      // and Shift-Tab, with the prefix turned into `shiftKey`.
      if (typeof key !== 'string') key(client)
      else if (key === 'End') select(editor, behind(client, first))
      else press(editor, key.replace('Shift-', ''), { shiftKey: key.startsWith('Shift-') })
      // Lines can look right while the nodes around them break the schema, so the document is
      // checked after each key.
      editor.state.doc.check()
      if (key !== 'End') lines.push(linesOf(client))
    }
    expect(lines.at(-1), `tracked: ${enabled}`).toBe(`first ${after} last`)
    // Walks back from the last entry. For Shift-Tab and Tab, `lines` has three entries: the first
    // undo leads to the second of them, the next one to the first. The loop after it goes the same
    // way forward.
    for (const line of lines.slice(0, -1).reverse()) {
      editor.commands.undo()
      expect(linesOf(client), 'undone').toBe(line)
    }
    for (const line of lines.slice(1)) {
      editor.commands.redo()
      expect(linesOf(client), 'redone').toBe(line)
    }
    close()
  }
})

test.each([
  ['Tab', '-zero --on bX'],
  ['Backspace', '-zero on bX'],
])(
  'what was deleted in a point after %s goes again with as many redos as undos where others write',
  (key, lines) => {
    for (const [away, isWriter] of WAYS) {
      const { clients, settle, expectLines, close } = together(
        away,
        isWriter,
        list(item('zero'), item('one b')),
      )
      const [one, two] = clients
      select(one.editor, behind(one, 'one') - 3)
      press(one.editor, key)
      endStep(one.undoManager)
      // Deletes the 'e' of 'one' as a second step, after the one with the key. The 'X' of the
      // other client then lands behind 'b', so the line reads 'on bX'.
      select(one.editor, behind(one, 'one') - 1, behind(one, 'one'))
      one.editor.commands.deleteSelection()
      settle()
      select(two.editor, behind(two, 'b'))
      type(two.editor, 'X')
      settle()
      for (const [command, expected] of [
        ['undo', '-zero -one bX'],
        ['redo', lines],
      ] as const) {
        // Two steps were made, so two undos and two redos are due. The lines are compared only
        // after the second of each, when the 'X' of the other has to be there still.
        for (let i = 0; i < 2; i++) {
          one.editor.commands[command]()
          settle()
        }
        expectLines(expected, `${command}, away ${away}`)
      }
      close()
    }
  },
)

test.each<[string, string, string]>([
  ['a point is begun behind the next one', 'two', ''],
  ['words of the next one give way to a new one', 'two', 'two'],
  ['it is parted', 'one', ''],
])(
  'when a point has left its list, and %s, as many redos as undos lead back where others write',
  (_name, place, replaced) => {
    const { clients, settle, close } = together(undefined, false, list(item('one 1'), item('two 2')))
    const [one, two] = clients
    select(one.editor, behind(one, 'one') - 3)
    press(one.editor, 'Backspace')
    endStep(one.undoManager)
    settle()
    // The other client writes between the two steps of the first, so its change lies in the middle
    // of what is undone later.
    select(two.editor, behind(two, 'first'))
    type(two.editor, '!')
    settle()
    const end = behind(one, place)
    // With 'two' as `replaced` the word is selected and gives way to the new point; with an empty
    // string only the caret is set behind the place.
    select(one.editor, end - replaced.length, end)
    press(one.editor, 'Enter')
    type(one.editor, 'new')
    settle()
    const lines = linesOf(one)
    for (const command of ['undo', 'redo'] as const)
      for (let i = 0; i < 2; i++) {
        one.editor.commands[command]()
        settle()
        // Only after the second undo are both steps gone: 'one' is in the list again, and the '!'
        // that the other wrote in between has stayed.
        if (command === 'undo' && i) expect(linesOf(two)).toBe('first! -one 1 -two 2 last')
      }
    expect(clients.map(linesOf)).toEqual([lines, lines])
    close()
  },
)

test.each(['one', 'three'])(
  'a point that is one again has its second half, also where somebody has taken the first one to "%s"',
  place => {
    const points = list(...['one 1', 'alpha beta', 'two 2', 'three 3'].map(text => item(text)))
    const { clients, settle, expectLines, close } = together(undefined, false, points)
    const [one, two] = clients
    enter('alpha')(one)
    settle()
    const end = behind(two, 'alpha')
    // Takes 'alpha', the upper half, out of its point and puts it behind 'one' or 'three'. An
    // empty point is left where it was, followed by the one with 'beta'.
    cut(two.editor, end - 5, end)(behind(two, place))
    settle()
    // Puts 'alpha' where the other has pasted it: for 'one', '-one 1' becomes '-onealpha 1'. The
    // undo of Enter removes the empty point but must not fetch the word back, so `point` is
    // '-beta' and not '-alpha beta'.
    const lines = (point: string) => `-one 1 ${point} -two 2 -three 3`.replace(`-${place}`, `-${place}alpha`)
    for (const [command, point] of [
      ['undo', '-beta'],
      ['redo', '- -beta'],
      ['undo', '-beta'],
    ] as const) {
      one.editor.commands[command]()
      settle()
      expectLines(lines(point), command)
    }
    close()
  },
)

test.each(['nobody else writes', 'others write elsewhere'])(
  'as many redos as undos lead back through levels and an accepted change where %s',
  what => {
    const struck: NodeJson = {
      type: 'text',
      text: 'old',
      marks: [{ type: 'deletion', attrs: { author: 'ليلى', date: '2026-01-01T10:00:00Z' } }],
    }
    const points = list(item('one 1'), item('two 2'), item('three 3'))
    // Puts the deleted word behind 'two 2' as a tracked deletion, for the second action to accept.
    points.content![1].content![0].content!.push(struck)
    const { clients, settle, close } = together(undefined, false, points)
    const [one, two] = clients
    const { editor, undoManager } = one
    /** What stands in the list, when the other has written. */
    const lines = () => {
      // Each time the lines are read, the other client first adds a '!' behind 'last', so
      // something foreign lies between any two steps. The signs pile up at the end and are cut off
      // before comparing.
      if (what.startsWith('others')) {
        select(two.editor, behind(two, 'last'))
        type(two.editor, '!')
      }
      settle()
      return linesOf(one).replace(/!+$/, '')
    }
    const states = [lines()]
    for (const act of [
      tab('two'),
      () => resolveRevisions(editor, collectRevisions(editor.state.doc), true),
      tab('three'),
      enter('thr'),
      tab('ee'),
    ]) {
      // `states` gets one entry per action after the one for the start, so entry `i` is what
      // stands after `i` steps.
      act(one)
      endStep(undoManager)
      states.push(lines())
    }
    const last = states.length - 1
    // A second round shows that undoing and redoing everything once leaves the stacks fit to do it
    // again.
    for (let round = 0; round < 2; round++) {
      for (let i = last; i > 0; i--) {
        editor.commands.undo()
        expect(lines()).toBe(states[i - 1])
      }
      for (let i = 1; i <= last; i++) {
        editor.commands.redo()
        expect(lines()).toBe(states[i])
      }
    }
    close()
  },
)

test('what a step has done in a list is taken back there alone, also where lines were written anew and have the starts of others', () => {
  const points = list(item('one', item('k'), item('m')), item('two'), item('three'))
  const write = (client: Client) => {
    select(client.editor, behind(client, 'k'))
    type(client.editor, '!')
  }
  const { act, takeSteps, close } = together(undefined, false, points)
  // When 'one' leaves the list, 'k' and 'm' come up to the first level. The undo has to put both
  // under it again without losing the '!' that was written in 'k' at the same time.
  act([tab('one', true), write])
  takeSteps([
    [0, 'undo', '-one --k! --m -two -three'],
    [0, 'redo', 'one -k! -m -two -three'],
  ])
  // The first client does nothing here, so that only a further '!' comes in after the redo: 'k'
  // now has two, and both must outlast the next undo.
  act([() => undefined, write])
  takeSteps([[0, 'undo', '-one --k!! --m -two -three']])
  close()
  const other = together(undefined, false, list(item('one'), item('two'), item('three')))
  const moveWords = (client: Client) => {
    const end = behind(client, 'one')
    cut(client.editor, end - 3, end)(behind(client, 'two'))
  }
  // Enter makes an empty point behind 'one', while the other carries the word off to 'two'. The
  // undo removes just that empty point. The redo puts it behind 'twoone', where the word now
  // stands, and not at its former place.
  other.act([enter('one'), moveWords])
  other.takeSteps([
    [0, 'undo', '- -twoone -three'],
    [0, 'redo', '- -twoone - -three'],
  ])
  other.close()
})

test('a step that has only changed how a list looks is done again where others have written in it', () => {
  const points = list(item('one', item('kappa'), item('mu')), item('two'), item('three'))
  const { clients, act, settle, expectLines, close } = together(undefined, false, points)
  const [one, two] = clients
  for (const word of ['one', 'kappa']) {
    act([tab(word, true)])
    endStep(one.undoManager)
  }
  // After the second Shift+Tab 'kappa' is still expected with its hyphen, so the lines alone would
  // not tell whether that step was done again. The attributes of the top nodes do.
  const looks = one.editor.getJSON().content!.map(({ attrs }) => attrs)
  for (const command of ['undo', 'undo', 'redo', 'redo'] as const) {
    one.editor.commands[command]()
    settle()
    // The other client writes after each undo and not after a redo. Both signs go right behind
    // 'tw', which gives 'tw!!o'.
    if (command === 'redo') continue
    select(two.editor, behind(two, 'tw'))
    type(two.editor, '!')
    settle()
  }
  expectLines('one -kappa -mu -tw!!o -three', 'done again')
  expect(two.editor.getJSON().content!.map(({ attrs }) => attrs)).toEqual(looks)
  close()
})

test('undo of numbers leaves the points that others have begun in numbered lists below or beside as they are', () => {
  const numbers = (...items: NodeJson[]): NodeJson => ({ type: 'orderedList', content: items })
  const under: NodeJson = { type: 'listItem', content: [p('one'), numbers(item('kappa'), item('mu'))] }
  const { clients, settle, expectLines, close } = together(undefined, false, [
    list(under, item('two')),
    p('between'),
    numbers(item('three')),
  ])
  const [one, two] = clients
  const listsOf = ({ editor }: Client) => {
    const names: string[] = []
    editor.state.doc.descendants(({ type }) => void (type.name.endsWith('List') && names.push(type.name)))
    return names
  }
  const before = listsOf(one)
  select(one.editor, behind(one, 'one'))
  one.editor.commands.toggleOrderedList()
  settle()
  // All three lists are now numbered, though only the outer one was changed. The undo therefore
  // cannot go by the kind of list: it has to give bullets back to that one and leave the list
  // under it and the one beside it.
  expect(listsOf(one)).toEqual(['orderedList', 'orderedList', 'orderedList'])
  // One new point goes into each of the three lists, so that none is as it was when the first
  // client made its change.
  for (const word of ['kappa', 'two', 'three']) {
    enter(word)(two)
    type(two.editor, '+')
    settle()
  }
  one.editor.commands.undo()
  settle()
  expectLines('-one --kappa --+ --mu -two -+ between -three -+', 'undone')
  expect(listsOf(two)).toEqual(before)
  close()
})

test('what others have ticked in a checklist stays so where that is undone and done again', () => {
  const { clients, settle, close } = together(undefined, false, list(item('one'), item('two')))
  const [one, two] = clients
  const ticks = ({ editor }: Client) => {
    const found: unknown[] = []
    editor.state.doc.descendants(
      ({ type, attrs }) => void (type.name === 'taskItem' && found.push(attrs.checked)),
    )
    return found
  }
  select(one.editor, behind(one, 'one'), behind(one, 'two'))
  one.editor.commands.toggleTaskList()
  settle()
  expect(ticks(two)).toEqual([false, false])
  const { state, view } = two.editor
  // `before(-1)` is the position in front of the node one level above the paragraph, which is the
  // task that holds the tick.
  view.dispatch(state.tr.setNodeAttribute(state.doc.resolve(behind(two, 'two')).before(-1), 'checked', true))
  settle()
  // Bullets have no ticks, so the undo leaves nothing to find. The redo makes tasks again, and the
  // second has to come back ticked although the first client made both unticked.
  for (const [command, left] of [
    ['undo', []],
    ['redo', [false, true]],
  ] as const) {
    one.editor.commands[command]()
    settle()
    expect(clients.map(ticks)).toEqual([left, left])
  }
  close()
})

test('a level that was undone and done again is taken back alone, by Tab too', () => {
  const points = list(item('one', item('k'), item('m')), item('two'))
  const { clients, close } = together(undefined, false, points)
  const [client] = clients
  const { commands } = client.editor
  tab('k', true)(client)
  // Raising 'k' puts 'm' under it: '-one -k --m'. A plain Tab takes along what stands below, which
  // would make '---m'. Here the level is taken back alone, so 'm' stays at two hyphens. That has
  // to work also after the raising was undone and redone, and again after the Tab itself was
  // undone.
  for (const [step, lines] of [
    [commands.undo, '-one --k --m -two'],
    [commands.redo, '-one -k --m -two'],
    [() => tab('k')(client), '-one --k --m -two'],
    [commands.undo, '-one -k --m -two'],
    [() => tab('k')(client), '-one --k --m -two'],
  ] as const) {
    endStep(client.undoManager)
    step()
    expect(linesOf(client)).toBe(`first ${lines} last`)
  }
  close()
})

test('what is known of the levels in a list does not grow with the steps that are undone and redone, and lasts beside other lists', () => {
  const points = [
    list(item('one', item('k'), item('m'))),
    p('between'),
    list(item('two', item('g'), item('h'))),
  ]
  const { clients, close } = together(undefined, false, points)
  const [client] = clients
  const { editor, undoManager } = client
  // ProseMirror keeps the state of a plugin as a property of the editor state, named after the
  // plugin's key. Searching for the start of the name spares this test the exact key.
  const known = () => Object.entries(editor.state).find(([name]) => name.startsWith('raisedItems'))?.[1]
  // Six steps: one point raised in each list, then four digits. Each digit is typed right behind
  // 'between', in front of the ones before it, so the paragraph ends as 'between4321'.
  const steps = [tab('k', true), tab('g', true), ...'1234'].map(step => () => {
    endStep(undoManager)
    if (typeof step === 'function') return step(client)
    select(editor, behind(client, 'between'))
    type(editor, step)
  })
  for (const step of steps) step()
  for (let round = 0; round < 3; round++) {
    for (const _ of steps) editor.commands.undo()
    for (const _ of steps) editor.commands.redo()
  }
  // One entry for 'k' and one for 'g', after three rounds of six undos and six redos. More would
  // mean that each redo adds to what is kept; fewer, that one list has displaced the other.
  expect(known().raised).toHaveLength(2)
  tab('k')(client)
  tab('g')(client)
  expect(linesOf(client)).toBe('first -one --k --m between4321 -two --g --h last')
  close()
})

test('a level is taken back alone also when somebody has written meanwhile', () => {
  const { clients, act, close } = together(
    undefined,
    false,
    list(item('one', item('k'), item('m')), item('two')),
  )
  const write = (client: Client) => {
    select(client.editor, behind(client, 'first'))
    type(client.editor, '!')
  }
  act([tab('k', true), write])
  // Only the first client acts, once the other's '!' has arrived. 'm' must still be known as a
  // point that was beside 'k', or it would go down to '---m'.
  act([tab('k')])
  for (const client of clients) expect(linesOf(client)).toBe('first! -one --k --m -two last')
  close()
})

test('an empty task goes down with points of another kind that stand under it', () => {
  const task = (...content: NodeJson[]): NodeJson => ({ type: 'taskItem', content })
  const { clients, close } = together(undefined, false, {
    type: 'taskList',
    content: [task(p('one')), task({ type: 'paragraph' }, list(item('k')))],
  })
  const { editor } = clients[0]
  // From behind 'one', four steps lead into the empty paragraph, which has no word to look for:
  // out of the paragraph, out of the task, into the next task, into its paragraph.
  select(editor, behind(clients[0], 'one') + 4)
  press(editor, 'Tab')
  editor.state.doc.check()
  // Child 0 is the paragraph 'first', so child 1 is the task list. After the Tab a single task is
  // left on top, and the list under it has to be one of tasks, not of bullets like the one around
  // 'k'.
  const tasks = editor.state.doc.child(1)
  expect([tasks.childCount, tasks.child(0).child(1).type.name]).toEqual([1, 'taskList'])
  close()
})

test.each<[string, NodeJson, act: (client: Client) => void, other: (client: Client) => void, string]>([
  [
    'words whose upper half somebody has deleted',
    list(item('zero'), item('alfabeta'), item('omega')),
    enter('alfa'),
    client => cut(client.editor, behind(client, 'alfa') - 4, behind(client, 'beta') - 4),
    'first -zero -beta -omega last',
  ],
  [
    'what is no letter',
    list(item('one'), {
      type: 'listItem',
      content: [{ ...p('alfa'), content: [...p('alfa').content!, { type: 'hardBreak' }] }],
    }),
    enter('alfa'),
    enter('one'),
    'first -one - -alfa¶ last',
  ],
  [
    'half a line of which it is not known any more where it was written',
    list(item('one'), item('alfabeta')),
    enter('alfa'),
    client => {
      enter('one')(client)
      // Empties the log, so that it no longer tells where the halves were written. The undo has to
      // join 'alfa' and 'beta' all the same.
      const log = logOf(client.ydoc)
      log.delete(0, log.length)
    },
    'first -one - -alfabeta last',
  ],
  [
    'nor keeps what was written with it',
    list(item('one'), item('alfa')),
    client => {
      // The letter and the break after it belong to the same step as Enter, so the undo has to
      // take away all three and leave 'alfa' alone.
      begin('alfa', false, 'x')(client)
      client.editor.commands.setHardBreak()
    },
    enter('one'),
    'first -one - -alfa last',
  ],
])('an undo of Enter in a list loses nothing: %s', (_name, points, act, other, lines) => {
  const { clients, settle, close } = together(undefined, false, points)
  act(clients[0])
  settle()
  other(clients[1])
  settle()
  clients[0].editor.commands.undo()
  settle()
  for (const client of clients) {
    const { doc } = client.editor.state
    // A break at the end of a line does not show in `linesOf`. `textBetween` writes '¶' for it,
    // and where one is found the sign is set behind 'alfa' before comparing.
    const breaks = doc.textBetween(0, doc.content.size, '', '¶').includes('¶')
    expect(breaks ? linesOf(client).replace('alfa', 'alfa¶') : linesOf(client)).toBe(lines)
  }
  close()
})

const numbered = (start: number, ...items: NodeJson[]): NodeJson => ({
  type: 'orderedList',
  attrs: { start },
  content: items,
})
const backspace = (word: string) => (client: Client) => {
  select(client.editor, behind(client, word) - word.length)
  press(client.editor, 'Backspace')
}

test.each<[string, NodeJson[], (client: Client) => void]>([
  [
    'Backspace',
    [numbered(1, ...['one', 'two', 'three', 'four', 'five'].map(text => item(text)))],
    backspace('three'),
  ],
  [
    'Shift+Tab',
    [numbered(1, ...['one', 'two', 'three', 'four', 'five'].map(text => item(text)))],
    tab('three', true),
  ],
  ['bullets under numbers', [numbered(1, item('one', item('k')), item('two'))], tab('k', true)],
  [
    'a paragraph between numbers',
    [numbered(1, item('one'), item('two')), p('between'), numbered(3, item('three'), item('four'))],
    client => {
      select(client.editor, behind(client, 'between'))
      client.editor.commands.toggleOrderedList()
    },
  ],
])(
  'an undo gives lists their numbers and bullets back where others have written meanwhile: %s',
  (_name, points, act) => {
    const { clients, settle, close } = together(undefined, false, points)
    const listsOf = ({ editor }: Client) => {
      const lists: string[] = []
      // Each list is noted with its kind, its first number and all its text, that of lists inside
      // it included. A list that is split, joined or numbered anew thus changes the result.
      editor.state.doc.descendants(node => {
        if (node.type.name.endsWith('List'))
          lists.push(`${node.type.name} ${node.attrs.start} ${node.textContent}`)
      })
      return lists
    }
    const before = listsOf(clients[0])
    act(clients[0])
    settle()
    // Enter at the end of 'two' adds a point but no letters. The noted text stays the same, and so
    // `before` can still be demanded after the undo.
    enter('two')(clients[1])
    settle()
    const after = listsOf(clients[0])
    // Makes sure that the action did change the lists; otherwise the undo would have nothing to
    // prove.
    expect(after).not.toEqual(before)
    for (const [command, lists] of [
      ['undo', before],
      ['redo', after],
      ['undo', before],
    ] as const) {
      clients[0].editor.commands[command]()
      settle()
      for (const client of clients) expect(listsOf(client), command).toEqual(lists)
    }
    close()
  },
)

test.each<[string, act: (client: Client) => void]>([
  [
    'words',
    ({ editor }) => {
      // Position 1 is the start of the first paragraph and 6 the place behind its five letters, so
      // this deletes 'first'.
      select(editor, 1, 6)
      editor.commands.deleteSelection()
    },
  ],
  [
    'a setting',
    ({ ydoc }) => ydoc.transact(() => ydoc.getMap('settings').set('pageColor', '#fee'), SETTINGS_ORIGIN),
  ],
])('what is taken back at once goes whole, also where it ends with a level in a list: %s', (_name, act) => {
  for (const isRedone of [false, true]) {
    const { clients, settle, expectLines, close } = together(undefined, false)
    const [one, two] = clients
    act(one)
    // Undone and redone, the first change lies on the stack as the result of a redo, and going
    // back has to reach past that as well.
    if (isRedone) {
      one.editor.commands.undo()
      one.editor.commands.redo()
    }
    settle()
    enter('three 3')(two)
    settle()
    endStep(one.undoManager)
    tab('two')(one)
    const { manager } = one.undo
    // Goes back over several steps in one call, the deletion or the setting as well as the level,
    // and reports success. The empty point behind 'three' belongs to the other client and stays.
    expect(manager.goBackTo(manager.beginning)).toBe(true)
    settle()
    expectLines('-one 1 --a 1 -two 2 --b 2 -three 3 - -four 4', 'taken back')
    expect(two.ydoc.getMap('settings').size).toBe(0)
    close()
  }
})

test('an empty point that was begun below a table goes with its undo after others have written in the list', () => {
  const cell = { type: 'tableCell', content: [p('cell')] }
  const table = { type: 'table', content: [{ type: 'tableRow', content: [cell] }] }
  const { clients, settle, expectLines, close } = together(undefined, false, [table, list(item('one'))])
  const [one, two] = clients
  // A failing undo in a list is logged and not thrown, as the test with the failing `heirOf` below
  // shows. Right lines alone would not rule it out, hence the watch on `console.error`.
  const log = vi.spyOn(console, 'error')
  // The caret stands before the word, so Enter puts the empty point above 'one', directly below
  // the table. The other client then begins one behind it, and the undo must take the upper one.
  select(one.editor, behind(one, 'one') - 'one'.length)
  press(one.editor, 'Enter')
  settle()
  expectLines('cell - -one', 'begun')
  enter('one')(two)
  settle()
  one.editor.commands.undo()
  settle()
  expectLines('cell -one -', 'taken back')
  expect(log).not.toHaveBeenCalled()
  log.mockRestore()
  close()
})

test('a point that was parted before its last letter goes whole with its undo, where another has taken it out of the list', () => {
  const { clients, settle, expectLines, close } = together(undefined, false, [p('top'), list(item('one'))])
  const [one, two] = clients
  const write = (word: string) => {
    press(one.editor, 'Enter')
    // Types letter by letter, as somebody at the keyboard does, and ends the step only after the
    // word, so that one undo covers Enter and the whole word.
    for (const letter of word) type(one.editor, letter)
    endStep(one.undoManager)
    settle()
  }
  select(one.editor, behind(one, 'one'))
  write('word')
  // Parts 'word' into 'wor' and 'd', and 'new' goes before the 'd'. The other client then takes
  // 'wor' out of the list, so the two halves no longer lie in the same one.
  select(one.editor, behind(one, 'wor'))
  write('new')
  select(two.editor, behind(two, 'wor') - 'wor'.length)
  press(two.editor, 'Backspace')
  settle()
  expectLines('top -one wor -newd', 'taken out')
  // The first undo joins 'wor' and 'd' outside the list, where the other has put the upper half.
  // The second takes the whole word, down to the letter that was parted from it.
  for (const lines of ['top -one word', 'top -one']) {
    one.editor.commands.undo()
    settle()
    expectLines(lines, 'taken back')
  }
  close()
})

test('a document is sent on where an undo in a list fails', () => {
  const { clients, settle, close } = together(undefined, false)
  const [one, two] = clients
  enter('three')(one)
  settle()
  enter('three')(two)
  settle()
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // Fails once only, in the middle of the undo; later calls run the real method.
  const heirOf = vi.spyOn(Lineage.prototype, 'heirOf').mockImplementationOnce(() => {
    throw new Error('no letter')
  })
  one.editor.commands.undo()
  // The error has been caught and logged, since `undo` came back without throwing.
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  heirOf.mockRestore()
  settle()
  // Writing after the failure shows that changes still go out: the '!' has to reach the other
  // client, and both have to show the same lines, whatever the broken undo has left.
  select(one.editor, behind(one, 'last'))
  type(one.editor, '!')
  settle()
  expect(linesOf(two)).toMatch(/last!$/)
  expect(linesOf(two)).toBe(linesOf(one))
  close()
})

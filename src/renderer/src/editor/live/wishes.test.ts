// @vitest-environment happy-dom
// Words that somebody wants gone stay away, and those that he wants again stay, whatever others do to their lines meanwhile.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { joined, keptChange } from '../../lib/undo'
import { documentSchema, type NodeJson } from '../schema'
import { deleteColumns, deleteRows } from '../table'
import { behind, type Client, openClient } from '../testing/clients'
import { cut, press, select, type } from '../testing/edits'
import { endStep, historyOf } from '../undo/history'
import { moveOutline } from '../view'

const p = (text: string): NodeJson => ({ type: 'paragraph', content: [{ type: 'text', text }] })

function open(...content: NodeJson[]) {
  const state = Y.encodeStateAsUpdate(
    prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default'),
  )
  const clients = ['A', 'B', 'C'].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 1)
  // Delivers what is under way before it reads, and some tests call it for that alone. Runs of
  // separators shrink to one but those at the ends stay, so an empty line at the start or end
  // shows as a bar, and one in the middle does not.
  const shown = () => {
    line.settle()
    return [
      ...new Set(clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }).replace(/\|+/g, '|'))),
    ]
  }
  return { clients, line, shown }
}

function makeHeading({ editor, undoManager }: Client, word: string): void {
  select(editor, behind({ editor } as Client, word))
  editor.commands.toggleHeading({ level: 2 })
  // Closes the undo step, so that what the client does next is taken back apart from the heading.
  endStep(undoManager)
}

/**
 * The word is found by its end and selected over its length, so a blank in front of it, as in "
 * TWO", goes with it.
 */
function deleteWord({ editor, undoManager }: Client, word: string): void {
  const end = behind({ editor } as Client, word)
  select(editor, end - word.length, end)
  press(editor, 'Backspace')
  endStep(undoManager)
}

/** Answers how somebody takes back at a press what others do meanwhile. */
function hearing({ ydoc }: Client, line: Line, act: () => void): () => void {
  const parts: ReturnType<typeof keptChange>[] = []
  // Passes over what the client does himself and keeps what comes from others during the act and
  // the settling after it. The handler is then taken off, so later changes are not taken back with
  // these.
  const hear = (change: Y.Transaction) => void (change.local || parts.push(keptChange(change)))
  ydoc.on('afterTransaction', hear)
  act()
  line.settle()
  ydoc.off('afterTransaction', hear)
  const manager = historyOf(ydoc)!
  // Nothing is taken back before the answered function is called. It then treats the kept changes,
  // joined into one, as a single step in this client's history.
  return () => manager.takeBackOthers(manager.othersStep(joined(parts))!)
}

test('what somebody has typed and deleted in one step stays away when he takes that back, and another without connection makes its line a heading', () => {
  const { clients, line, shown } = open(p('ONE THREE'), p('LAST'))
  const [first, second] = clients
  const { editor } = first
  // No pause ends the step, so " TWO", its deletion and " AND" belong together. One undo takes
  // back all three and must not leave " TWO" standing.
  first.undoManager.captureTimeout = Number.POSITIVE_INFINITY
  select(editor, behind(first, 'ONE'))
  type(editor, ' TWO')
  line.disconnect(second)
  select(editor, behind(first, 'TWO') - 4, behind(first, 'TWO'))
  press(editor, 'Backspace')
  type(editor, ' AND')
  editor.commands.undo()
  makeHeading(second, 'ONE')
  line.reconnect(second)
  expect(shown()).toEqual(['ONE THREE|LAST'])
})

test('a deleted word goes again with its redo for everybody, though an undo before has found another one back', () => {
  const { clients, line, shown } = open(p('ONE TWO THREE FOUR FIVE'), p('LAST'))
  const [first, second, third] = clients
  const bringBack = hearing(second, line, () => deleteWord(first, ' TWO'))
  deleteWord(first, ' FOUR')
  first.editor.commands.undo()
  line.settle()
  bringBack()
  expect(shown()).toEqual(['ONE TWO THREE FOUR FIVE|LAST'])
  first.editor.commands.undo()
  line.disconnect(third)
  // Both deletions are redone. " TWO" stays, since the second client had brought it back himself.
  // " FOUR" had come back by the first client's own undo and goes again, also in the line that the
  // third has made a heading meanwhile.
  for (let i = 0; i < 2; i++) first.editor.commands.redo()
  makeHeading(third, 'ONE')
  line.reconnect(third)
  expect(shown()).toEqual(['ONE TWO THREE FIVE|LAST'])
})

test('a column that somebody had deleted comes back for another at a press, also where a cell of his has waited for that', () => {
  const rows = ['a1,b1,c1', 'a2,b2,c2', 'a3,b3,c3'].map(row => ({
    type: 'tableRow',
    content: row.split(',').map(each => ({ type: 'tableCell', content: [p(each)] })),
  }))
  const { clients, line, shown } = open({ type: 'table', content: rows }, p('LAST'))
  const [first, second, third] = clients
  for (const { editor } of [first, second]) select(editor, behind({ editor } as Client, 'b2'))
  // Both delete before anything is delivered, so cell b2 falls to the two of them: to the first
  // with its row, to the second with its column.
  const bringBack = hearing(first, line, () => {
    deleteRows(first.editor)
    deleteColumns(second.editor)
  })
  first.editor.commands.undo()
  line.settle()
  bringBack()
  line.settle()
  makeHeading(third, 'b1')
  // The pattern asks for the first and third rows with their b cells and leaves open how the
  // middle one reads. The single entry still demands that all three clients agree on it.
  expect(shown()).toEqual([expect.stringMatching(/a1\|b1\|c1.*a3\|b3\|c3/)])
})

test.each([false, true])(
  'a word that an earlier version has deleted stays away where another made its line a heading meanwhile: the one who deleted it without connection %s',
  isAway => {
    const { clients, line, shown } = open(p('ONE TWO THREE'), p('LAST'))
    const [first, second] = clients
    line.disconnect(isAway ? first : second)
    const { ydoc } = first
    const text = (ydoc.getXmlFragment('default').get(0) as Y.XmlElement).get(0) as Y.XmlText
    // Goes straight to the shared text, past the editor. Four characters from index 4 are "TWO ",
    // which leaves "ONE THREE".
    ydoc.transact(() => text.delete(4, 4)) // without a word of it
    makeHeading(second, 'ONE')
    line.reconnect(isAway ? first : second)
    expect(shown()).toEqual(['ONE THREE|LAST'])
  },
)

test('a line that its writer puts back has all its words, though somebody had deleted the one before them by itself', () => {
  const { clients, line, shown } = open(p('ONE TWO THREE'), p('LAST'))
  const [first, second] = clients
  second.editor.view.hasFocus = () => true
  const orphans = orphansOf(second.ydoc)
  const stop = orphans.subscribe(() => undefined)
  select(second.editor, behind(second, 'THREE'))
  type(second.editor, '!')
  deleteWord(first, 'ONE')
  line.settle()
  // From 0 to one behind the words is the whole line with both its ends. The second client has
  // written "!" in it and is offered the line again; "ONE" had been deleted before and must not
  // return with it.
  first.editor.commands.deleteRange({ from: 0, to: behind(first, 'THREE!') + 1 })
  line.settle()
  const [{ text = '', putBack }] = orphans.get()
  putBack!(text)
  expect(shown()).toEqual([' TWO THREE!|LAST'])
  stop()
})

test('a word that somebody deletes stays away where another moves its line for the second time', () => {
  const { clients, line, shown } = open(p('FIRST'), p('ONE TWO THREE'), p('LAST'))
  const [first, second] = clients
  // Cuts at once and answers the function that pastes later, so that others can change the line in
  // between.
  const takeOut = (client: Client) => {
    const end = behind(client, 'THREE')
    const paste = cut(client.editor, end - 'ONE TWO THREE'.length, end)
    endStep(client.undoManager)
    return (word: string) => {
      paste(behind(client, word))
      endStep(client.undoManager)
    }
  }
  const pastes = [first, second].map(takeOut)
  line.settle()
  second.editor.commands.undo()
  line.settle()
  // Both had cut these words, and the second has taken his cut back. The paste must therefore move
  // them and not add a second copy.
  pastes[0]('FIRST')
  expect(shown()).toEqual(['FIRSTONE TWO THREE|LAST'])
  const paste = takeOut(first)
  // The second client has not heard of the new cut and deletes the word where it still stands for
  // him. The paste has to leave it out, though it was there when the line was cut.
  deleteWord(second, ' TWO')
  line.settle()
  paste('LAST')
  expect(shown()).toEqual(['FIRST|LASTONE THREE'])
})

test('a word that its writer takes back once more after a redo stays away, though another has found it standing where he had deleted its line', () => {
  const { clients, line, shown } = open(p('FIRST'), p('ONE'), p('LAST'))
  const [first, second] = clients
  first.editor.view.hasFocus = () => true
  select(first.editor, behind(first, 'ONE'))
  type(first.editor, ' TWO')
  line.settle()
  const end = behind(second, 'TWO') + 1
  // Seven characters and the two ends of the line make nine positions, the whole line. It is
  // expected to stand all the same, as its writer has the focus and has just written in it.
  second.editor.commands.deleteRange({ from: end - 'ONE TWO'.length - 2, to: end })
  expect(shown()).toEqual(['FIRST|ONE TWO|LAST'])
  second.editor.commands.undo()
  line.settle()
  for (const way of ['undo', 'redo', 'undo'] as const) {
    first.editor.commands[way]()
    expect(shown()).toEqual([way === 'undo' ? 'FIRST|ONE|LAST' : 'FIRST|ONE TWO|LAST'])
  }
})

test('a point that its writer has taken back and begun again stays, where another makes it a heading without connection', () => {
  const { clients, line, shown } = open(
    p('FIRST'),
    { type: 'bulletList', content: [{ type: 'listItem', content: [p('ONE')] }] },
    p('LAST'),
  )
  const [first, second] = clients
  select(first.editor, behind(first, 'ONE'))
  press(first.editor, 'Enter')
  type(first.editor, 'TWO')
  line.settle()
  select(second.editor, behind(second, 'ONE'))
  second.editor.commands.toggleOrderedList()
  line.settle()
  for (const way of ['undo', 'redo'] as const) {
    first.editor.commands[way]()
    expect(shown()).toEqual([way === 'undo' ? 'FIRST|ONE|LAST' : 'FIRST|ONE|TWO|LAST'])
  }
  line.disconnect(second)
  makeHeading(second, 'TWO')
  type(first.editor, '?')
  line.reconnect(second)
  // The exact text is left open; what counts is that "TWO" is still there and that the three
  // agree.
  expect(shown()[0]).toContain('TWO')
  expect(shown().length).toBe(1)
})

test.each([
  ['corrects a word of it', 'TWO', 'zwei', 'ONE zwei THREE'],
  ['writes in it', '', 'zwei', 'ONE TWOzwei THREE'],
  ['deletes it', 'ONE TWO THREE', '', 'ONE TWO THREE'],
])(
  'a line that two have cut is pasted as it stands by then, where the one who has pasted it first %s',
  (_name, word, typed, left) => {
    const { clients, shown } = open(p('ONE TWO THREE'), p('LAST'))
    const [first, second] = clients
    const pastes = [first, second].map(({ editor, undoManager }) => {
      // From 1 to behind "THREE" are the words without their line. That stays behind empty and
      // gives the bar at the start of the expected text.
      const paste = cut(editor, 1, behind({ editor } as Client, 'THREE'))
      endStep(undoManager)
      return () => {
        select(editor, behind({ editor } as Client, 'LAST'))
        press(editor, 'Enter')
        paste(editor.state.selection.from)
        endStep(undoManager)
      }
    })
    shown()
    pastes[0]()
    shown()
    // With an empty word nothing is selected, and "zwei" is typed right behind "TWO". For the
    // whole line the end lies behind "THREE", and the selection covers all 13 characters.
    const end = behind(first, word.endsWith('THREE') ? 'THREE' : 'TWO')
    select(first.editor, end - word.length, end)
    if (typed) type(first.editor, typed)
    else press(first.editor, 'Backspace')
    shown()
    // The second paste takes the line from where the first has put it, with the changes made
    // there, so that one copy is left. If it has been deleted by then, the words come as they were
    // cut.
    pastes[1]()
    expect(shown()).toEqual([`|LAST|${left}|`])
  },
)

test.each<[string, (client: Client) => void, string]>([
  ['makes it a heading', client => makeHeading(client, 'TWO'), 'FIRST|TWO|LAST'],
  [
    'parts it',
    ({ editor }) => {
      select(editor, behind({ editor } as Client, 'TW'))
      press(editor, 'Enter')
    },
    'FIRST|TW|O|LAST',
  ],
])(
  'a line that two delete while a third %s stands again once both have taken that back, neither having heard of the other',
  (_name, act, text) => {
    const { clients, shown } = open(p('FIRST'), p('TWO'), p('LAST'))
    const [first, second, third] = clients
    for (const client of [first, second]) deleteWord(client, 'TWO')
    act(third)
    // The words alone were deleted. An empty line left between the two would not show here, as
    // separators run together.
    expect(shown()).toEqual(['FIRST|LAST'])
    for (const { editor } of [first, second]) editor.commands.undo()
    expect(shown()).toEqual([text])
    first.editor.commands.redo()
    expect(shown()).toEqual(['FIRST|LAST'])
    first.editor.commands.undo()
    expect(shown()).toEqual([text])
  },
)

test('a point that its writer takes back and begins again stands in its list, though two have moved that at once meanwhile', () => {
  const list = {
    type: 'bulletList',
    content: ['ONE', 'TWO'].map(each => ({ type: 'listItem', content: [p(each)] })),
  }
  const { clients, shown } = open(p('FIRST'), list, p('LAST'))
  const [writer, ...movers] = clients
  select(writer.editor, behind(writer, 'ONE'))
  press(writer.editor, 'Enter')
  type(writer.editor, 'NEW')
  expect(shown()).toEqual(['FIRST|ONE|NEW|TWO|LAST'])
  writer.editor.commands.undo()
  shown()
  // Both move the list before either has heard of the other, and it must stand above "FIRST" once,
  // not twice. The redo later has to find it there.
  for (const { editor } of movers) {
    select(editor, behind({ editor } as Client, 'ONE'))
    moveOutline(editor, true)
  }
  expect(shown()).toEqual(['|ONE|TWO|FIRST|LAST'])
  writer.editor.commands.redo()
  expect(shown()).toEqual(['|ONE|NEW|TWO|FIRST|LAST'])
})

const MOVES: [string, holder: NodeJson, word: string, place: string, isMovedBack: boolean][] = [
  [
    'into a list',
    { type: 'bulletList', content: [{ type: 'listItem', content: [p('ONE')] }] },
    'TWO',
    'ONE',
    true,
  ],
  ['into a cell', inCell(p('ONE')), 'TWO', 'ONE', true],
  ['out of a cell', inCell(p('ONE'), p('MORE')), 'ONE', 'LAST', false],
]

/**
 * A function declaration, because the table above calls it while the module is still loading; a
 * constant would not be ready by then.
 */
function inCell(...content: NodeJson[]): NodeJson {
  return { type: 'table', content: [{ type: 'tableRow', content: [{ type: 'tableCell', content }] }] }
}

test.each(MOVES)(
  'a line that somebody has moved %s stays where it is when that is gone and he would put it back there',
  (_name, holder, word, place, isMovedBack) => {
    const { clients, shown } = open(p('FIRST'), holder, p('TWO'), p('LAST'), p('END'))
    const [mover, other] = clients
    const { editor } = mover
    const start = behind(mover, word) - word.length
    const next = word === 'TWO' ? 'LAST' : 'MORE'
    // The cut reaches to the start of the next line's words and so takes the end of the line
    // along. Pasted in front of other words, it becomes a line of its own.
    cut(editor, start, behind(mover, next) - next.length)(behind(mover, place) - place.length)
    endStep(mover.undoManager)
    shown()
    if (isMovedBack) editor.commands.undo()
    shown()
    // Between the two lines around it.
    const [first, second] = [behind(other, 'FIRST') + 1, behind(other, 'TWO') - 'TWO'.length - 1]
    // The moved line stands outside at this moment, put back by the undo or taken out by the move,
    // so the list or table goes without it.
    other.editor.commands.deleteRange({ from: first, to: second })
    const [left] = shown()
    expect(left).toContain(word)
    // Would put the line back into something that is gone. It has to stay where it is and not
    // vanish with its goal.
    editor.commands[isMovedBack ? 'redo' : 'undo']()
    expect(shown()).toEqual([left])
    other.editor.commands.undo()
    // The lookahead refuses a text with the word in it twice, so it must stand there exactly once;
    // where, is left open.
    expect(shown()).toEqual([expect.stringMatching(new RegExp(`^(?!.*${word}.*${word}).*${word}`))])
  },
)

// @vitest-environment happy-dom
// Going back to a version while others have the document open.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { resolveAll } from '../../editor/review'
import { documentSchema, type NodeJson } from '../../editor/schema'
import { TRACK_SKIP } from '../../editor/schema/trackSkip'
import { addColumn, deleteColumns } from '../../editor/table'
import { behind, type Client, openClient } from '../../editor/testing/clients'
import { cut, select, type } from '../../editor/testing/edits'
import { endStep } from '../../editor/undo/history'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { restoreVersion, watchVersions } from './versions'

/**
 * Tests going back to a version with several editors on copies of one document, joined by a Line
 * that carries their changes. A test edits, settles the line, calls restoreVersion for one person
 * and then compares what everybody shows. The first tests look at tables and struck-out notes;
 * those built on openTwo also follow the card that keeps what the writer had added, from its
 * appearance until its words are put back. Settling before a comparison matters, since until then
 * the copies may differ.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
/**
 * One string for each row, with commas between the cells: [','] is a row of two empty cells.
 * ProseMirror allows no empty text node, so an empty cell gets a paragraph without content.
 */
const table = (rows: string[]): NodeJson => ({
  type: 'table',
  content: rows.map(row => ({
    type: 'tableRow',
    content: row.split(',').map(text => ({ type: 'tableCell', content: [p(text)] })),
  })),
})
/**
 * Written the way rowsOf answers, so the two can be compared directly.
 */
const ROWS = ['who,what,until', 'amal,offer,5', 'basem,coffee,7', 'clara,letter,8']

const NAME = { label: null, createdAt: 1 }
/**
 * Both the start of everybody's document and the version gone back to. All clients load the same
 * encoded update, so their lines and letters have the same Yjs ids; building the text separately
 * for each would make the contents stand twice after a merge.
 */
const first = prosemirrorJSONToYDoc(
  documentSchema(),
  { type: 'doc', content: [p('first'), table(ROWS), p('')] },
  'default',
)

/**
 * join() puts commas between the cells, which gives back the strings that table() takes.
 */
const rowsOf = ({ editor }: Client) => {
  const rows: string[] = []
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.children.map(cell => cell.textContent).join())
  })
  return rows
}

type Act = (person: Client) => unknown

/**
 * Puts the caret behind the word first, because the table commands work on the column the
 * selection is in.
 */
const at =
  (word: string, act: (editor: Client['editor']) => unknown): Act =>
  person => {
    select(person.editor, behind(person, word))
    act(person.editor)
  }
/** Out of its cell and into a line of its own, where it stands in a table as well. */
const takeOut =
  (word: string): Act =>
  person => {
    // Reckoned and cut before the new line goes in: that line stands ahead of the table and would
    // push these positions further on.
    const end = behind(person, word)
    const paste = cut(person.editor, end - word.length, end)
    person.editor.commands.insertContentAt(1, p(''))
    paste(1)
  }

// In the first case 'basem' stands in the first column, so the rows become 'what,until', 'offer,5'
// and so on before 'what' leaves its cell. In the second, the new column comes to the left of
// 'amal' and then 'who' is taken out.
test.each<[string, Act, Act]>([
  ['lost a column and a word', at('basem', deleteColumns), takeOut('what')],
  ['got a column and lost a word', at('amal', editor => addColumn(editor, 'left')), takeOut('who')],
])('a table that %s is as it was in the version, for everybody', (_name, ...acts) => {
  const people = [...'AB'].map((name, i) =>
    openClient(name, Y.encodeStateAsUpdate(first), undefined, 1000 + i),
  )
  const line = new Line(people, () => 2)
  const [person, other] = people
  for (const act of acts) {
    act(other)
    endStep(other.undoManager)
    line.settle()
  }
  restoreVersion(person.editor, first, NAME)
  line.settle()
  // The person who went back and the one who had made the changes must both show the rows of the
  // version.
  for (const client of people) expect(rowsOf(client)).toEqual(ROWS)
  for (const { close } of people) close()
})

test('a version has its own words alone, though a cell had waited for its column since the undo of a merging', () => {
  const people = [...'ABC'].map((name, i) =>
    openClient(name, Y.encodeStateAsUpdate(first), undefined, 1000 + i),
  )
  const line = new Line(people, () => 1)
  const [person, absent, other] = people
  // A cell selection wants the position right before a cell. From the start of a word that is two
  // back: out of the paragraph, then out of the cell.
  const [anchorCell, headCell] = ['who', 'what'].map(word => behind(absent, word) - word.length - 2)
  absent.editor.commands.setCellSelection({ anchorCell, headCell })
  absent.editor.commands.mergeCells()
  line.disconnect(absent)
  // Undone without a connection, while the others change the columns; the cells of the merge come
  // back to a table that has meanwhile lost its first column.
  absent.editor.commands.undo()
  at('clara', deleteColumns)(person)
  at('coffee', editor => addColumn(editor, 'left'))(other)
  line.settle()
  // Back over the 6 letters of 'coffee', then 4 more: out of its paragraph and cell, and into the
  // cell and the empty paragraph to the left.
  select(other.editor, behind(other, 'coffee') - 'coffee'.length - 4) // in the new column
  deleteColumns(other.editor)
  line.reconnect(absent)
  line.settle()
  restoreVersion(person.editor, first, NAME)
  line.settle()
  for (const client of people) expect(rowsOf(client)).toEqual(ROWS)
  for (const { close } of people) close()
})

test('a note that was struck out in a version is struck out again', () => {
  const person = openClient('A', Y.encodeStateAsUpdate(first), undefined, 1000)
  const { editor, ydoc } = person
  const end = behind(person, 'first')
  // 'first' covers positions 1 to 6, so the note stands at 6, and the mark set from 1 to 7 takes
  // in the word and the note together.
  editor.commands.insertContentAt(end, { type: 'noteRef', attrs: { id: 'n1', kind: 'footnote' } })
  const struck = editor.schema.mark('deletion', { author: 'A', date: '' })
  editor.view.dispatch(editor.state.tr.addMark(1, end + 1, struck))
  // A copy through an update keeps the ids of the original but gets none of its later edits, so it
  // still has the mark that is removed next.
  const version = new Y.Doc()
  Y.applyUpdate(version, Y.encodeStateAsUpdate(ydoc))
  editor.view.dispatch(editor.state.tr.removeMark(1, end + 1, struck))
  restoreVersion(editor, version, NAME)
  // The shared text keeps the marks of a note as an attribute, so this also proves that they are
  // turned into marks again on the way back.
  expect(editor.state.doc.nodeAt(end)).toMatchObject({ type: { name: 'noteRef' }, marks: [struck] })
  person.close()
})

/** Two in one text, of whom the second writes. */
function openTwo(content = ['first', 'second', 'third'].map(p)) {
  // The text both start from, and the version that most tests on it go back to.
  const story = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  const people = [...'AB'].map((name, i) =>
    openClient(name, Y.encodeStateAsUpdate(story), undefined, 1000 + i),
  )
  const line = new Line(people, () => 3)
  const [other, writer] = people
  // The writer's view says that it has the keyboard, whatever the test's page has in focus.
  writer.editor.view.hasFocus = () => true
  const orphans = orphansOf(writer.ydoc)
  // Only the writer watches for versions. At the end of the test, failed or not, the listeners
  // stop before the clients they listen to are closed.
  const stops = [
    orphans.subscribe(() => undefined),
    watchVersions(writer.editor, writer.ydoc, () => undefined),
    ...people.map(({ close }) => close),
  ]
  onTestFinished(() => {
    for (const stop of stops) stop()
  })
  // Ends the undo step after typing, so that a later undo does not take two pieces of writing
  // together.
  const write = (person: Client, word: string, letters: string) => {
    select(person.editor, behind(person, word))
    type(person.editor, letters)
    endStep(person.undoManager)
  }
  // Also called just to deliver the changes. The lines come joined by bars, as
  // 'first|second|third', after a check that both people have the same text.
  const shown = () => {
    line.settle()
    const texts = people.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    expect(texts[0]).toBe(texts[1])
    return texts[0]
  }
  const goBack = (version: Y.Doc) => restoreVersion(other.editor, version, NAME)
  /** As a card does. */
  const putBack = () => {
    // Exactly one card may be waiting. It is taken out of the list before its words go back into
    // the text.
    const [card, ...more] = orphans.get()
    expect(more).toEqual([])
    orphans.remove(card.id)
    card.putBack!(card.words, card.caret)
  }
  return { story, line, other, writer, orphans, write, shown, goBack, putBack }
}

test.each([true, false])(
  'words whose deletion was accepted since come back, struck out where the version has them so (%s)',
  isStruck => {
    const { other, writer, shown, goBack } = openTwo(['the first office', 'second'].map(p))
    const { editor, ydoc } = other
    const struck = editor.schema.mark('deletion', { author: 'A', date: '' })
    // Positions 5 to 11 of 'the first office' are 'first ' with its space, so accepting leaves
    // 'the office'. The skip keeps this edit itself from being tracked.
    const strike = () =>
      editor.view.dispatch(editor.state.tr.addMark(5, 11, struck).setMeta(TRACK_SKIP, true))
    // The copy is made after the striking or before it, depending on the case; the open document
    // has the words struck out either way when the deletion is accepted.
    const version = new Y.Doc()
    if (isStruck) strike()
    shown()
    Y.applyUpdate(version, Y.encodeStateAsUpdate(ydoc))
    if (!isStruck) strike()
    shown()
    resolveAll(editor, true)
    expect(shown()).toBe('the office|second')
    goBack(version)
    expect(shown()).toBe('the first office|second')
    // Position 6 lies inside the returned word. Both people must see it with the mark of the
    // version, or without one.
    for (const { editor } of [other, writer])
      expect(editor.state.doc.nodeAt(6)!.marks.map(mark => mark.toJSON())).toEqual(
        isStruck ? [struck.toJSON()] : [],
      )
    // Going back is one step, so a single undo removes the returned words, and the line can then
    // be written in as before.
    editor.commands.undo()
    expect(shown()).toBe('the office|second')
    select(writer.editor, behind(writer, 'office'))
    type(writer.editor, 's')
    expect(shown()).toBe('the offices|second')
  },
)

test('what somebody has written since a version was made waits in a card when another goes back to that, and comes back beside all that was written since', () => {
  const { story, other, writer, orphans, write, shown, goBack, putBack } = openTwo()
  select(writer.editor, behind(writer, 'second'))
  for (const word of ['one', 'two']) {
    writer.editor.commands.enter()
    type(writer.editor, word)
  }
  // Taken while the line still reads 'third'; typing over the selection replaces that word by
  // 'last'.
  const end = behind(writer, 'third')
  select(writer.editor, end - 'third'.length, end)
  type(writer.editor, 'last')
  write(other, 'first', ' of all')
  shown()
  endStep(writer.undoManager)
  goBack(story)
  expect(shown()).toBe('first|second|third')
  // The ' of all' is missing here because it was written by the person who went back, not by the
  // writer.
  expect(orphans.get()).toMatchObject([{ text: 'one\ntwo\nlast' }])
  write(other, 'third', '!')
  write(other, 'first', ' and new')
  shown()
  putBack()
  // The words return around what came later: 'last' takes the place of 'third', while the '!'
  // behind it and ' and new' stay.
  const back = 'first and new|second|one|two|last!'
  expect(shown()).toBe(back)
  // Takes back the return of the card alone; the other's later words remain.
  writer.editor.commands.undo()
  expect(shown()).toBe('first and new|second|third!')
  writer.editor.commands.redo()
  expect(shown()).toBe(back)
})

test.each<[string, (writer: Client, other: Client) => void, string]>([
  [
    'in a line that another had made a heading meanwhile',
    ({ editor }, other) => {
      // No settling comes between the writer's words and the other's heading, so the line is
      // changed from both sides at once.
      type(editor, ' new')
      select(other.editor, behind(other, 'second'))
      other.editor.commands.toggleHeading({ level: 2 })
    },
    'first|second new|third!',
  ],
  [
    'between letters that are alike',
    ({ editor }) => {
      // 'second' becomes 'second d', then an n behind 'secon' makes it 'seconnd d'. Next to a like
      // letter, the place of the new one can't be told from the text alone.
      type(editor, ' d')
      select(editor, behind({ editor } as Client, 'secon'))
      type(editor, 'n')
    },
    'first|seconnd d|third!',
  ],
  [
    'over the whole line',
    ({ editor }) => {
      select(
        editor,
        behind({ editor } as Client, 'second') - 'second'.length,
        behind({ editor } as Client, 'second'),
      )
      type(editor, 'two')
    },
    'first|two|third!',
  ],
])('each word stands once after that: written %s', (_name, act, back) => {
  const { story, other, writer, write, shown, goBack, putBack } = openTwo()
  select(writer.editor, behind(writer, 'second'))
  act(writer, other)
  shown()
  goBack(story)
  expect(shown()).toBe('first|second|third')
  write(other, 'third', '!')
  shown()
  putBack()
  expect(shown()).toBe(back)
})

test.each(['undo', 'the version from before'])(
  'the card goes when all that is in it stands again, by %s of whoever had gone back, and comes again where he does so once more',
  async how => {
    const { story, other, orphans, writer, write, shown, goBack, putBack } = openTwo()
    write(writer, 'second', ' and more')
    const whole = shown()
    // Copied after the settling in shown(), so the other's document already has the writer's words
    // in it.
    const before = new Y.Doc()
    Y.applyUpdate(before, Y.encodeStateAsUpdate(other.ydoc))
    goBack(story)
    shown()
    const [card] = orphans.get()
    let isBack = false
    // Stands in for the card on the screen, which leaves the list once its words are in the text
    // again.
    card.whenBack!(() => {
      isBack = true
      orphans.remove(card.id)
      return undefined
    })
    if (how === 'undo') other.editor.commands.undo()
    else goBack(before)
    expect(shown()).toBe(whole)
    // Lets waiting timers run first, as the callback need not come in the same turn as the change.
    await new Promise(done => setTimeout(done))
    expect(isBack).toBe(true)
    // Must bring a new card: putBack expects exactly one, so it would fail if none came or the old
    // one were still there.
    goBack(story)
    expect(shown()).toBe('first|second|third')
    putBack()
    expect(shown()).toBe(whole)
  },
)

test('what was written without a connection while another went back to a version stays in the lines of that, or waits in the card', () => {
  const { story, line, other, writer, orphans, write, shown, goBack, putBack } = openTwo()
  write(writer, 'first', ' of many')
  shown()
  line.disconnect(writer)
  write(writer, 'many', ' words')
  write(writer, 'third', ' is new')
  // The version takes ' of many' out of the first line, where the writer has gone on with ' words'
  // unseen. The third line is the same in the version as in the other's text.
  goBack(story)
  write(other, 'first', '!')
  line.reconnect(writer)
  // ' is new' therefore lands in its line, while ' words' has lost the text it followed and waits
  // in the card with the whole line.
  expect(shown()).toBe('first!|second|third is new')
  expect(orphans.get()).toMatchObject([{ text: 'first of many words' }])
  putBack()
  expect(shown()).toBe('first of many words!|second|third is new')
})

test('words that were on their way into a new point of a list come back from the card into their line of the version', () => {
  const { story, line, other, writer, orphans, write, shown, goBack, putBack } = openTwo()
  select(other.editor, behind(other, 'second'))
  other.editor.commands.toggleBulletList()
  shown()
  line.disconnect(writer)
  // Written into the list item, which going back replaces by the plain line of the version before
  // these words arrive.
  write(writer, 'second', ' is new')
  goBack(story)
  line.reconnect(writer)
  expect(shown()).toBe('first|second|third')
  expect(orphans.get()).toMatchObject([{ text: 'second is new' }])
  putBack()
  expect(shown()).toBe('first|second is new|third')
  writer.editor.commands.undo()
  expect(shown()).toBe('first|second|third')
})

test.each([
  ['Tab', {}, '12||30'],
  ['Enter', {}, '12|30||'],
  ['Enter', { shiftKey: true }, '12\n30||'],
])(
  'who fills in a table while another goes back to a version has his next words where %s %o leads',
  (key, how, cells) => {
    const { story, other, writer, orphans, write, shown, goBack, putBack } = openTwo([
      p('first'),
      table([',']),
      p(''),
    ])
    const { dom } = writer.editor.view
    // Bubbling events reach the document only from elements that stand in it, so the editor is put
    // into the page and removed again afterwards.
    document.body.append(dom.parentElement!)
    onTestFinished(() => dom.parentElement?.remove())
    // Makes the text differ from the version; restoreVersion returns early where both are equal,
    // and nobody would be interrupted.
    write(other, 'first', '!')
    shown()
    // The size of the first line leads to the front of the table; 4 more go into the table, the
    // row, the cell and its paragraph.
    select(writer.editor, writer.editor.state.doc.firstChild!.nodeSize + 4)
    goBack(story)
    shown()
    for (const press of [{ key, ...how }, { key: '3' }])
      dom.dispatchEvent(new KeyboardEvent('keydown', { ...press, bubbles: true, cancelable: true }))
    const [{ id, words }] = orphans.get()
    // Adds the digits behind what the presses left in the card. On the way back typeKeys replays
    // the keys among the words through the editor's own key handling.
    orphans.change(id, { words: `${words}30` })
    // Typed into the first cell before the card is put back, so the replayed key has to work from
    // behind '12'.
    type(writer.editor, '12')
    putBack()
    // Each block after the first begins with a bar, so table, row, cell and paragraph give four,
    // and a step to the next cell gives two. Tab thus reads '12||30', and Enter, a new paragraph
    // in the same cell, '12|30||'.
    expect(shown()).toBe(`first||||${cells}|`)
  },
)

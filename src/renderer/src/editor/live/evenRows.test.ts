// @vitest-environment happy-dom
// Rows and columns of one table that several people delete, add and bring back: all words stay in their columns.
import { CellSelection, TableMap } from '@tiptap/pm/tables'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { addColumn, addRow, deleteColumns, deleteRows, mergeCells, splitTable } from '../table'
import { behind, type Client, openClient } from '../testing/clients'
import { select, type } from '../testing/edits'
import { endStep } from '../undo/history'

/**
 * An empty text gives a paragraph without content, as ProseMirror allows no empty text nodes. The
 * third row needs this for its empty cell.
 */
const p = (text: string): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
/**
 * Written in the form that rowsOf returns, cells joined by commas, so that the same rows build the
 * table and serve as the expected result. The empty cell in 'arts,,46' shows whether a figure has
 * slipped into a neighbouring column.
 */
const ROWS = ['name,answers,minutes', 'medicine,30,35', 'arts,,46', 'law,32,41']
const TABLE = {
  type: 'table',
  content: ROWS.map(row => ({
    type: 'tableRow',
    content: row.split(',').map(text => ({ type: 'tableCell', content: [p(text)] })),
  })),
}

/**
 * A merged cell is told once, in the row where it begins, with its paragraphs run together: b1
 * merged with b2 reads 'b1b2', and the row below has one entry less. A place in the list is
 * therefore not always the column. An empty cell leaves two commas side by side, or one at an end.
 */
function rowsOf({ editor }: Client): string[] {
  const rows: string[] = []
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.children.map(cell => cell.textContent).join())
  })
  return rows
}

/**
 * What an act returns is ignored. The line is handed to each act, though only those that wait,
 * leave or join need it.
 */
type Act = (client: Client, line: Line) => unknown

/**
 * The word is looked up when the act runs, in the document as this client sees it then, so it must
 * still stand there. Ending the step afterwards keeps the next act out of it: one undo takes back
 * one such act.
 */
const beside =
  (word: string, act: Act): Act =>
  (client, line) => {
    select(client.editor, behind(client, word))
    act(client, line)
    endStep(client.undoManager)
  }
const deleteAnswers = beside('answers', ({ editor }) => deleteColumns(editor))
const deleteArts = beside('arts', ({ editor }) => deleteRows(editor))
const addYear = beside('name', ({ editor }) => addColumn(editor, 'right'))
/**
 * The headings are read after the row has been added, as this client sees them. If the answers
 * column is gone by then, he types only 'name!' and 'minutes!', and the new row has nothing to
 * show for answers when that column comes back: 'name!,,minutes!'.
 */
const addMusic = beside('arts', client => {
  addRow(client.editor, 'below')
  for (const cell of rowsOf(client)[0].split(',')) {
    type(client.editor, `${cell}!`)
    client.editor.commands.goToNextCell()
  }
})
const undo: Act = ({ editor }) => editor.commands.undo()
const redo: Act = ({ editor }) => editor.commands.redo()
/**
 * Between leave and join, settling the line brings this client nothing new and takes nothing from
 * him, so his changes and those of the others are made without knowledge of each other.
 */
const leave: Act = (client, line) => line.disconnect(client)
const join: Act = (client, line) => line.reconnect(client)

/**
 * The number is a place in the list of people, not a client's name: where the list is turned
 * round, 0 is B.
 */
type Step = [who: number, act: Act]
/**
 * Index 3 is the place between arts and law, where addMusic puts its row. ROWS itself stays as it
 * is, because toSpliced copies.
 */
const below = (row: string) => ROWS.toSpliced(3, 0, row)

// Everything is delivered after each step here, so people act on the same table unless one has
// left. An expected row with an empty place, such as 'medicine,,30,35', shows a new column that
// nobody has written in.
test.each<[string, Step[], string[]]>([
  [
    'a row that was deleted after a column',
    [
      [0, deleteAnswers],
      [1, deleteArts],
      [0, undo],
      [1, undo],
    ],
    ROWS,
  ],
  [
    'a column that was deleted before a row',
    [
      [0, deleteAnswers],
      [1, deleteArts],
      [1, undo],
      [0, undo],
    ],
    ROWS,
  ],
  [
    'both, again and again',
    [
      [0, deleteAnswers],
      [1, deleteArts],
      [0, undo],
      [1, undo],
      [1, redo],
      [1, undo],
      [0, redo],
      [1, redo],
      [0, undo],
      [1, undo],
    ],
    ROWS,
  ],
  [
    'a column beside one that others have brought back',
    [
      [1, deleteArts],
      [0, deleteAnswers],
      [1, undo],
      [1, beside('name', ({ editor }) => deleteColumns(editor))],
      [0, undo],
      [1, undo],
    ],
    ROWS,
  ],
  [
    'a column beside a new row',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
    ],
    below('name!,,minutes!'),
  ],
  [
    'a column beside a new row, again',
    [
      [0, deleteAnswers],
      [1, addMusic],
      [0, undo],
      [0, redo],
      [0, undo],
    ],
    below('name!,,minutes!'),
  ],
  [
    'a new column beside a new row',
    [
      [0, leave],
      [0, addYear],
      [1, addMusic],
      [0, join],
    ],
    ['name,,answers,minutes', 'medicine,,30,35', 'arts,,,46', 'name!,,answers!,minutes!', 'law,,32,41'],
  ],
  [
    'a new column beside a new row later',
    [
      [0, deleteAnswers],
      [0, undo],
      [0, leave],
      [0, addYear],
      [1, addMusic],
      [0, join],
    ],
    ['name,,answers,minutes', 'medicine,,30,35', 'arts,,,46', 'name!,,answers!,minutes!', 'law,,32,41'],
  ],
  [
    'a row that comes back before a column which two have deleted',
    [
      [1, beside('law', ({ editor }) => deleteRows(editor))],
      [0, addYear],
      [0, leave],
      [0, deleteAnswers],
      [1, deleteAnswers],
      [0, join],
      [1, undo],
      [1, undo],
      [0, undo],
    ],
    ['name,,answers,minutes', 'medicine,,30,35', 'arts,,,46', 'law,,32,41'],
  ],
])('%s', (_name, steps, rows) => {
  // Each case runs twice: with a table that was in the document when all opened it, and with one
  // that the first person inserts while the others are connected. The outcome must be the same.
  for (const isOpened of [true, false]) {
    const content = [p('first'), ...(isOpened ? [TABLE] : []), p('last')]
    const first = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
    const state = Y.encodeStateAsUpdate(first)
    const people = [...'ABC'].map((name, i) => openClient(name, state, undefined, 1000 + i))
    const line = new Line(people, () => 3)
    // The paragraph 'first' takes 5 letters and 2 for its borders, so 7 is the place between the
    // two paragraphs.
    if (!isOpened) people[0].editor.commands.insertContentAt(7, TABLE)
    // Without this, the inserted table could share a step with the first deletion, and undoing
    // that deletion would take the whole table away.
    endStep(people[0].undoManager)
    line.settle()
    for (const [who, act] of steps) {
      act(people[who], line)
      line.settle()
    }
    // The third person never acts in these cases, but must see the same rows from what he
    // receives.
    for (const client of people) expect(rowsOf(client)).toEqual(rows)
    for (const { close } of people) close()
  }
})

test.each([
  ['column', deleteAnswers, ['name,minutes', 'medicine,35', 'arts,46', 'law,41']],
  ['row', deleteArts, ROWS.toSpliced(2, 1)],
])(
  'a %s that three delete at once comes and goes with their undo and redo, whoever is heard first',
  (_name, remove, left) => {
    // Each order changes both a person's place on the line and the number he is opened with: in
    // the second, the first place belongs to C with 1002. The result must depend on neither.
    for (const ids of [
      [0, 1, 2],
      [2, 0, 1],
      [1, 2, 0],
    ]) {
      const doc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content: [TABLE] }, 'default')
      const people = ids.map(id => openClient('ABC'[id], Y.encodeStateAsUpdate(doc), undefined, 1000 + id))
      const line = new Line(people, () => 1)
      for (const [act, rows] of [
        [remove, left],
        [undo, ROWS],
        [redo, left],
        [undo, ROWS],
      ] as const) {
        // All three act before anything is delivered, so the same column or row is deleted three
        // times over, and brought back three times over. Three undos must still give it back once,
        // not three copies.
        for (const client of people) act(client, line)
        line.settle()
        for (const client of people) expect(rowsOf(client)).toEqual(rows)
      }
      for (const { close } of people) close()
    }
  },
)

/** Merges all cells between two words. */
const merge =
  (from: string, to: string): Act =>
  client => {
    const { view } = client.editor
    // The selection needs the places before the cells. From behind 'b2', 2 letters lead back to
    // the start of its paragraph, and 2 more steps leave the paragraph and the cell. This holds
    // only for a word that begins the first paragraph of its cell.
    const [one, other] = [from, to].map(word => behind(client, word) - word.length - 2)
    view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, one, other)))
    mergeCells(client.editor)
  }

/**
 * The letter names the column and the digit the row, so a word that has strayed tells where it
 * belongs.
 */
const WORDS = [1, 2, 3].map(n => [...'abc'].map(column => `${column}${n}`))

/**
 * The table is part of the state that both open, not something one of them inserted. Undoing until
 * the stack is empty therefore leads back to this table and not to a document without it.
 */
function openMerging(ids: readonly number[]): Client[] {
  const row = (cells: string[]): NodeJson => ({
    type: 'tableRow',
    content: cells.map(text => ({ type: 'tableCell', content: [p(text)] })),
  })
  const content = [{ type: 'table', content: WORDS.map(row) }, p('last')]
  const doc = prosemirrorJSONToYDoc(documentSchema(), { type: 'doc', content }, 'default')
  return ids.map(id => openClient('AB'[id], Y.encodeStateAsUpdate(doc), undefined, 1000 + id))
}

/**
 * Checks words and not places: the order is sorted away, but a word that stands twice or is
 * missing fails. Both people must also have the same rows.
 */
function expectWords(people: readonly Client[], words: readonly string[]): void {
  expect(rowsOf(people[0])).toEqual(rowsOf(people[1]))
  for (const client of people) {
    expect(rowsOf(client).join().match(/\w\d/g)?.sort()).toEqual([...words].sort())
    // The table map lists what does not fit together, such as cells that overlap or rows that are
    // too short. The table must be the first node of the document for this.
    expect(TableMap.get(client.editor.state.doc.firstChild!).problems).toBeNull()
  }
}

// In the last case b2 goes with its row, although the other person has just merged it into a cell
// that begins in the row above. Six of the nine words are left.
test.each<[string, one: Act, two: Act, gone?: string]>([
  ['one below the other', merge('b1', 'b2'), merge('b2', 'b3')],
  ['side by side', merge('a2', 'b2'), merge('b2', 'c2')],
  ['crosswise', merge('b1', 'b2'), merge('a2', 'b2')],
  ['from one cell on', merge('b2', 'c2'), merge('b2', 'b3')],
  ['where a row goes', merge('b1', 'b2'), beside('a2', ({ editor }) => deleteRows(editor)), 'a2 b2 c2'],
])(
  'cells that two people merge at once keep their words, and cover no others: %s',
  (_name, one, two, gone = '') => {
    for (const ids of [
      [0, 1],
      [1, 0],
    ]) {
      const people = openMerging(ids)
      const line = new Line(people, () => 1)
      // Nothing is delivered between the two acts, so each is made on the untouched table.
      one(people[0], line)
      two(people[1], line)
      line.settle()
      expectWords(
        people,
        WORDS.flat().filter(word => !gone.includes(word)),
      )
      for (const { close } of people) close()
    }
  },
)

test('a figure that one has merged with a cell stays in its column when another merges that cell elsewhere', () => {
  for (const ids of [
    [0, 1],
    [1, 0],
  ]) {
    const people = openMerging(ids)
    const line = new Line(people, () => 1)
    const [one, other] = people
    merge('b2', 'b3')(one, line)
    merge('a1', 'b1')(one, line)
    merge('b1', 'b2')(other, line)
    line.settle()
    // The first row has two cells because the merged one covers columns a and b. b2 has gone there
    // from both merges. b3 is let go by its merged cell but stays in column b, between a2 and c2,
    // and an empty cell fills its former place in the last row.
    for (const client of people) expect(rowsOf(client)).toEqual(['a1b1b2,c1', 'a2,b3,c2', 'a3,,c3'])
    for (const { close } of people) close()
  }
})

/**
 * In the lists of steps below, people hear of each other only where this stands. Steps without it
 * in between are made at the same time, as far as the others are concerned.
 */
const wait: Act = (_client, line) => line.settle()
const deleteThird = beside('a3', ({ editor }) => deleteRows(editor))
/**
 * The word also decides how much goes: in a merged cell that covers two columns, both are deleted.
 * Cases that mean one column name a word outside the merged cell, such as b1 when a2 and b2 are
 * merged.
 */
const deleteColumnOf = (word: string) => beside(word, ({ editor }) => deleteColumns(editor))
/**
 * The new column stands between a and b, so a row reads 'a1,,b1,c1' afterwards.
 */
const addInMidst = beside('a1', ({ editor }) => addColumn(editor, 'right'))

// Only the words are compared at the end, not the rows: after such crossing changes a word need
// not be back in its old cell, but it must stand somewhere, and once.
test.each<[string, Step[]]>([
  [
    'another has added a column in their midst, and taken that back',
    [
      [0, merge('a2', 'b2')],
      [0, wait],
      [1, addInMidst],
      [1, undo],
      [1, wait],
      [0, undo],
    ],
  ],
  [
    'another merges one of them with a third',
    [
      [1, merge('b2', 'b3')],
      [0, merge('a3', 'b3')],
      [0, undo],
    ],
  ],
  [
    'another has deleted the row of one, and brings it back',
    [
      [0, merge('b2', 'b3')],
      [0, wait],
      [1, deleteThird],
      [1, wait],
      [0, undo],
      [0, wait],
      [1, undo],
    ],
  ],
  [
    'another has deleted the column of one, and brings it back',
    [
      [0, merge('b2', 'c2')],
      [0, wait],
      [1, deleteColumnOf('b1')],
      [1, wait],
      [0, undo],
      [0, wait],
      [1, undo],
    ],
  ],
  [
    'another deletes the column of one meanwhile, and takes that back',
    [
      [0, merge('a2', 'b2')],
      [1, deleteColumnOf('a1')],
      [1, wait],
      [1, undo],
      [1, wait],
      [0, undo],
    ],
  ],
])(
  'whoever takes back that he has merged cells finds each word once, and none is gone: %s',
  (_name, steps) => {
    for (const ids of [
      [0, 1],
      [1, 0],
    ]) {
      const people = openMerging(ids)
      const line = new Line(people, () => 1)
      for (const [who, act] of steps) {
        act(people[who], line)
        // merge does not end its step itself, as beside does, so it is done here for every act.
        endStep(people[who].undoManager)
      }
      line.settle()
      expectWords(people, WORDS.flat())
      for (const { close } of people) close()
    }
  },
)

test('a row that somebody deletes while another brings back a column of it and writes there has its words in their columns again', () => {
  const people = openMerging([0, 1])
  const line = new Line(people, () => 1)
  deleteColumnOf('c1')(people[0], line)
  undo(people[0], line)
  beside('c3', ({ editor }) => type(editor, '!'))(people[0], line)
  deleteThird(people[1], line)
  addInMidst(people[1], line)
  line.settle()
  // The row stays because of what was written in it. Its other cells, in which nobody has written,
  // have to come back with it, and the column added by the one who deleted the row must have its
  // cell there too.
  for (const client of people) expect(rowsOf(client)).toEqual(['a1,,b1,c1', 'a2,,b2,c2', 'a3,,b3,c3!'])
  for (const { close } of people) close()
})

test('a column that comes back stays when somebody takes back a row that he had begun without having heard of its deletion', () => {
  const people = openMerging([0, 1])
  const line = new Line(people, () => 1)
  const [one, other] = people
  beside('a2', ({ editor }) => addRow(editor, 'below'))(one, line)
  deleteColumnOf('b1')(other, line)
  beside('a1', ({ editor }) => deleteRows(editor))(one, line)
  line.settle()
  // The first undo brings back the row of a1, the later one takes away the row added below a2.
  // That row was begun with a cell in column b while the other was deleting this column, and its
  // going must not take the column along.
  undo(one, line)
  undo(other, line)
  line.settle()
  undo(one, line)
  line.settle()
  for (const client of people) expect(rowsOf(client)).toEqual(WORDS.map(row => row.join()))
  for (const { close } of people) close()
})

test('a cell that comes back stands under its heading, also beside a new column that parts merged cells elsewhere', () => {
  const people = openMerging([0, 1])
  const line = new Line(people, () => 1)
  const [one, other] = people
  merge('a3', 'b3')(one, line)
  line.settle()
  addInMidst(other, line)
  undo(one, line)
  merge('b1', 'b2')(one, line)
  line.settle()
  undo(one, line)
  line.settle()
  // The last row is left out: there the new column came between two cells that were merged when it
  // was added. Only the rows whose merge was made and taken back afterwards are compared.
  for (const client of people) expect(rowsOf(client).slice(0, 2)).toEqual(['a1,,b1,c1', 'a2,,b2,c2'])
  for (const { close } of people) close()
})

test.each<[string, before: Act[]]>([
  ['was brought back meanwhile', [deleteColumnOf('b1'), undo]],
  [
    'comes back later',
    [deleteColumnOf('b1'), addInMidst, undo, beside('a1', ({ editor }) => addRow(editor, 'below'))],
  ],
])(
  'a row that somebody deletes goes as a whole, and comes back with its cell in a column that %s',
  (_name, before) => {
    const people = openMerging([0, 1])
    const line = new Line(people, () => 1)
    const [one, other] = people
    for (const act of before) act(one, line)
    deleteThird(other, line)
    line.settle()
    // Neither a3 and c3 nor the cell that the first person has brought back or added in this row
    // may be left behind.
    for (const client of people) expect(rowsOf(client).join()).not.toContain('3')
    // In the first case the deletion is already taken back, and nothing is left to undo. In the
    // second, the added row goes first and then column b returns, while its third row is still
    // gone. So b3 can only come back with the other's undo.
    while (one.undoManager.undoStack.length) undo(one, line)
    line.settle()
    undo(other, line)
    line.settle()
    for (const client of people) expect(rowsOf(client)).toEqual(WORDS.map(row => row.join()))
    for (const { close } of people) close()
  },
)

const addBeside = (word: string, side: 'left' | 'right') =>
  beside(word, ({ editor }) => addColumn(editor, side))

test.each<[string, Step[]]>([
  [
    'new columns on both sides of a merged cell',
    [
      [0, merge('b1', 'b2')],
      [0, wait],
      [0, addBeside('b3', 'left')],
      [1, addBeside('b3', 'right')],
    ],
  ],
  [
    'a deleted column whose cell another has merged meanwhile',
    [
      [0, deleteColumnOf('b1')],
      [1, merge('a2', 'b2')],
    ],
  ],
  [
    'a deleted column of which another has just parted a cell',
    [
      [1, merge('b2', 'c2')],
      [1, wait],
      [0, deleteColumnOf('b1')],
      [1, undo],
    ],
  ],
  [
    'a deleted column that a merged cell had begun in',
    [
      [1, merge('a2', 'b2')],
      [1, wait],
      [0, deleteColumnOf('a1')],
    ],
  ],
  [
    'a deleted column that a merged cell had reached into',
    [
      [1, merge('a2', 'b2')],
      [1, wait],
      [0, deleteColumnOf('b1')],
    ],
  ],
  [
    'a new column with a cell that another has merged with the one beside it',
    [
      [0, addBeside('b1', 'left')],
      [0, wait],
      [1, merge('a2', 'b2')],
    ],
  ],
  [
    'a row that comes back as another has merged cells of it, and lacks a column by then',
    [
      [0, merge('c2', 'c3')],
      [1, beside('a2', ({ editor }) => deleteRows(editor))],
      [1, deleteColumnOf('b1')],
    ],
  ],
  [
    'a deleted column of which somebody had merged a cell before, and a row that goes then',
    [
      [0, merge('b3', 'c3')],
      [0, undo],
      [0, wait],
      [0, deleteColumnOf('b1')],
      [0, wait],
      [1, merge('c2', 'c3')],
      [1, beside('a3', ({ editor }) => deleteRows(editor))],
    ],
  ],
  [
    'a merged cell that another deletes with both its columns',
    [
      [1, merge('a2', 'b2')],
      [1, wait],
      [0, deleteColumnOf('b2')],
      [1, merge('c1', 'c2')],
      [1, merge('a3', 'b3')],
    ],
  ],
])('a table is as it was once both have taken back what they did in it at once: %s', (_name, steps) => {
  // Here the order of undoing changes, not who is who. One person takes back all his steps before
  // the other begins, and each undo is delivered before the next. Whoever starts, the rows must be
  // exactly those of the beginning.
  for (const first of [0, 1]) {
    const people = openMerging([0, 1])
    const line = new Line(people, () => 1)
    for (const [who, act] of steps) {
      act(people[who], line)
      endStep(people[who].undoManager)
    }
    line.settle()
    for (const client of [people[first], people[1 - first]])
      while (client.undoManager.undoStack.length) {
        undo(client, line)
        line.settle()
      }
    for (const client of people) expect(rowsOf(client)).toEqual(WORDS.map(row => row.join()))
    for (const { close } of people) close()
  }
})

// b2 is in a merged cell that begins in column a, so it outlives the deletion of column b, which
// takes only b1 and b3. When the merge is undone, b2 has no column to return to and must still be
// kept: seven words are left.
test.each([false, true])(
  'whoever takes back that he has merged cells takes no word away whose column is gone, also if he leaves then (%s)',
  isLeft => {
    for (const [one, other] of [
      [0, 1],
      [1, 0],
    ]) {
      const people = openMerging([0, 1])
      const line = new Line(people, () => 1)
      const act = (who: number, what: Act) => {
        what(people[who], line)
        endStep(people[who].undoManager)
        line.settle()
      }
      act(one, merge('a2', 'b2'))
      act(other, deleteColumnOf('b1'))
      act(one, undo)
      expectWords(
        people,
        WORDS.flat().filter(word => !['b1', 'b3'].includes(word)),
      )
      // Leaving means here that his undo history is emptied, while his editor stays on the line.
      // What brings b2 back to its column may then no longer rest on that history.
      if (isLeft) people[one].undoManager.clear()
      act(other, undo)
      expectWords(people, WORDS.flat())
      // If his history is gone, it is enough that each word is there once in a table that fits
      // together. Otherwise each must be in its old cell.
      if (!isLeft) expect(rowsOf(people[0])).toEqual(WORDS.map(row => row.join()))
      for (const { close } of people) close()
    }
  },
)

/** Two add a column at once, on both sides of a merged cell. */
function addAroundMerged(one: Client, other: Client, line: Line): void {
  merge('b1', 'b2')(one, line)
  line.settle()
  // b3 is the cell of this column outside the merged one. Both columns are added before either is
  // heard of, which gives a, new, b, new, c: the left one belongs to the first person, the right
  // one to the other.
  addBeside('b3', 'left')(one, line)
  addBeside('b3', 'right')(other, line)
  line.settle()
}

test('a figure stays under its heading when a column goes that another had added beside the same merged cell', () => {
  const people = openMerging([0, 1])
  const line = new Line(people, () => 1)
  const [one, other] = people
  addAroundMerged(one, other, line)
  select(one.editor, behind(one, 'a2'))
  // From a2 the next cell is that of the left new column. The 7 must stay there when the right one
  // is deleted from its cell beside b3. The second row then has three cells, as b1b2 covers its
  // column b.
  one.editor.commands.goToNextCell()
  type(one.editor, '7')
  line.settle()
  select(other.editor, behind(other, 'b3'))
  other.editor.commands.goToNextCell()
  deleteColumns(other.editor)
  line.settle()
  for (const client of people) expect(rowsOf(client)).toEqual(['a1,,b1b2,c1', 'a2,7,c2', 'a3,,b3,c3'])
  for (const { close } of people) close()
})

test('a new column goes with its undo when another has written in his own one, on the other side of a merged cell', () => {
  for (const first of [0, 1]) {
    const people = openMerging([0, 1])
    const line = new Line(people, () => 1)
    const [one, other] = [people[first], people[1 - first]]
    addAroundMerged(one, other, line)
    select(other.editor, behind(other, 'c2'))
    // The cell before c2 is in this person's own column, on the right. In the expected 'a2,7,c2'
    // the merged cell lies between a2 and 7, so the 7 is still under the empty heading behind
    // b1b2.
    other.editor.commands.goToPreviousCell()
    type(other.editor, '7')
    line.settle()
    undo(one, line)
    line.settle()
    for (const client of people) expect(rowsOf(client)).toEqual(['a1,b1b2,,c1', 'a2,7,c2', 'a3,b3,,c3'])
    for (const { close } of people) close()
  }
})

test('a column that goes in one half of a parted table stays in the other', () => {
  const people = openMerging([0, 1])
  const line = new Line(people, () => 1)
  const [one, other] = people
  beside('a3', ({ editor }) => splitTable(editor))(one, line)
  // By now b3 stands in the lower table, so only that one loses its column b. The changes that
  // follow are both made in the upper table at once, and putting its rows right must not apply the
  // deletion there: b1 and b2 have to stay.
  deleteColumnOf('b3')(one, line)
  line.settle()
  merge('c1', 'c2')(one, line)
  beside('a2', ({ editor }) => addRow(editor, 'below'))(other, line)
  line.settle()
  for (const client of people) expect(rowsOf(client).join()).toContain('b1')
  for (const client of people) expect(rowsOf(client).join()).toContain('b2')
  for (const { close } of people) close()
})

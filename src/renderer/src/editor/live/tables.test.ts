// @vitest-environment happy-dom
// Three people add, delete and merge rows, columns and cells of one table, and take that back, in any order: each figure stays under
// its heading and beside its name, and whatever is undone is there again. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { CellSelection, TableMap } from '@tiptap/pm/tables'
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { documentSchema } from '../schema'
import { addColumn, addRow, deleteColumns, deleteRows, mergeCells } from '../table'
import { type Client, openClient } from '../testing/clients'
import { select, type } from '../testing/edits'
import { endStep } from '../undo/history'
import { asOneStep } from '../undo/steps'

/**
 * A failure names its seed: with that as DEVICE_SEED and DEVICE_RUNS at 1, it comes first. The
 * seeds in `ALSO` are tried in any case.
 */
const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
/**
 * Acts that turn out to be impossible count, too. There must be no more acts than the nine names
 * for new rows and columns.
 */
const ACTS = 6
/**
 * Repeated entries are drawn more often: undo has three chances in eight.
 */
const CHANGES = ['row', 'column', 'new row', 'new column', 'undo', 'undo', 'undo', 'redo']
/**
 * Each text tells where it belongs: the letter of its column, then that of its row. Bx stands
 * under Bn and beside Hx.
 */
const START = ['n', 'w', 'x', 'y', 'z'].map(name => ['H', 'A', 'B', 'C', 'D'].map(head => head + name))
const TABLE = {
  type: 'table',
  content: START.map(row => ({
    type: 'tableRow',
    content: row.map(text => ({
      type: 'tableCell',
      content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
    })),
  })),
}
/**
 * One state for all people and seeds, so that everybody's table consists of the same shared cells.
 */
const STATE = Y.encodeStateAsUpdate(
  prosemirrorJSONToYDoc(
    documentSchema(),
    { type: 'doc', content: [TABLE, { type: 'paragraph' }] },
    'default',
  ),
)

function rowsOf({ editor }: Client): string[][] {
  const rows: string[][] = []
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.children.map(cell => cell.textContent))
  })
  return rows
}

/** A cell of the table, by a row and column that it covers. */
function placeOf({ editor }: Client, row: number, col: number): number {
  // The map counts from the table's content, which begins one behind the table itself. The result
  // is the place in front of the cell. Adding 2 steps into the cell and its paragraph, to where
  // its text starts.
  let found = 0
  editor.state.doc.descendants((node, pos) => {
    if (node.type.name !== 'table') return true
    const { map, width } = TableMap.get(node)
    found = pos + 1 + map[row * width + col]
    return false
  })
  return found
}

/**
 * New rows get a small letter from a on, new columns a capital from K on. No figure of the start
 * matches, as these use H and A to D, then n and w to z. A cell without text counts as new.
 */
const isNew = (name = '') => /^[K-V]?[a-i]?$/.test(name)

/** Every cell, as it should be. In a new row or column, only the first one is written. */
const inPlace = (rows: string[][]) =>
  rows.map(row =>
    row.map((text, c) => {
      // Built from the table's own first row and first column, so it holds whatever has been
      // deleted: under Bn and beside Hx belongs B and x, Bx.
      const [head, name] = [rows[0][c], row[0]]
      return isNew(head) || isNew(name) ? text : head[0] + name[1]
    }),
  )
const withoutNew = (rows: string[][]) =>
  rows.filter(([name]) => !isNew(name)).map(row => row.filter((_, c) => !isNew(rows[0][c])))

/** Adds a row above, or a column before, and names it. */
function addNamed(person: Client, what: string, at: number, name: string): void {
  const { editor } = person
  // Adding and naming have to be one undo, because the test counts one step for each act.
  asOneStep(editor, () => {
    const isRow = what === 'new row'
    select(editor, placeOf(person, isRow ? at : 0, isRow ? 0 : at) + 2)
    if (isRow) addRow(editor, 'above')
    else addColumn(editor, 'left')
    // The new row or column has taken the index of the one it was put in front of, so the same
    // numbers now lead to its first cell.
    select(editor, placeOf(person, isRow ? at : 0, isRow ? 0 : at) + 2)
    type(editor, name)
  })
}

function mergeAt(person: Client, row: number, col: number, isDown: boolean): void {
  const { view } = person.editor
  // The cell and its neighbour above or to the left. Row and column must be at least 1. Cell
  // selections take the places in front of cells, so nothing is added here.
  const cells = [placeOf(person, row, col), placeOf(person, row - Number(isDown), col - Number(!isDown))]
  view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, cells[0], cells[1])))
  mergeCells(person.editor)
}

/**
 * The map lists problems where rows differ in length or cells overlap, and has none for a sound
 * table.
 */
const isEven = ({ editor }: Client) =>
  editor.state.doc.children.every(node => node.type.name !== 'table' || !TableMap.get(node).problems?.length)

/**
 * A row or column that others were writing in comes back, and then the other one that went before it: so does the cell of both. The last
 * ones merge cells crosswise, and over a column that is new or has just come back.
 */
const ALSO = {
  once: [7700013, 5300116],
  merged: [5200245, 910048, 5000312, 5500116, 5000446, 9400002, 9500298, 9700532, 9800360, 9920174, 52145],
}

test.each([
  ['come and go one after the other', { isAtOnce: false, merges: false, also: [] }],
  ['come and go at once', { isAtOnce: true, merges: false, also: ALSO.once }],
  ['are merged at once', { isAtOnce: true, merges: true, also: ALSO.merged }],
])(
  'rows and columns that %s keep their figures',
  (_name, { isAtOnce, merges, also }) => {
    for (const seed of [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]) {
      const below = random(seed)
      const people = [...'ABC'].map((name, i) => openClient(name, STATE, undefined, 1000 + i))
      // A delay of 1 throughout, or of 1 to 3 where changes are to cross.
      const line = new Line(people, () => 1 + below(isAtOnce ? 3 : 1))
      const steps = people.map(() => ({ done: 0, undone: 0 }))
      const acts: string[] = []
      const names = [...'abcdefghi']
      const check = () => {
        line.settle()
        const now = rowsOf(people[0])
        const figures =
          now
            .flat()
            .join(' ')
            .match(/[HABCD][nwxyz]/g) ?? []
        // No figure may stand twice. They are searched for in the joined text, since a merged cell
        // holds several.
        expect(figures, `seed ${seed}: ${acts.join(', ')}`).toEqual([...new Set(figures)])
        for (const each of people) {
          // Everybody is compared with the first person's table, so this also shows that all
          // agree. After merges a cell's index no longer tells its column, and only the agreement
          // is checked.
          expect(rowsOf(each), `seed ${seed}: ${acts.join(', ')}`).toEqual(merges ? now : inPlace(now))
          expect(isEven(each), `seed ${seed}: ${acts.join(', ')}`).toBe(true)
        }
      }
      for (let n = 0; n < ACTS; n++) {
        const who = below(3)
        const [person, own] = [people[who], steps[who]]
        const { editor, undoManager } = person
        const rows = rowsOf(person)
        const width = TableMap.get(editor.state.doc.firstChild!).width
        // Starts at 1, so the headings and the names, from which `inPlace` works, are never
        // deleted and nothing new comes before them.
        const [row, col] = [rows.length, width].map(length => 1 + below(length - 1))
        const what = merges && below(3) === 0 ? 'merge' : CHANGES[below(CHANGES.length)]
        acts.push(`${who} ${what} ${row} ${col}`)
        if (what === 'undo' || what === 'redo') {
          // `own` keeps count of this person's history, so that undo and redo are called only
          // where there is something to take back or repeat.
          if (!own[what === 'undo' ? 'done' : 'undone']) continue
          editor.commands[what]()
          own.done += what === 'undo' ? -1 : 1
          own.undone += what === 'undo' ? 1 : -1
        } else {
          // Deleting must leave a row or column beside the headings or names. Others may have
          // deleted more at the same time, hence the second condition.
          if ((what === 'row' ? rows.length : width) < 3 || rows.length < 2) continue
          if (what === 'merge') mergeAt(person, row, col, below(2) === 0)
          else if (what === 'new row') addNamed(person, what, row, names.shift()!)
          else if (what === 'new column')
            addNamed(person, what, col, String.fromCharCode(names.shift()!.charCodeAt(0) - 22))
          else {
            select(editor, placeOf(person, row, col) + 2)
            if (what === 'row') deleteRows(editor)
            else deleteColumns(editor)
          }
          endStep(undoManager)
          // A new act ends what could be redone.
          Object.assign(own, { done: own.done + 1, undone: 0 })
        }
        // Checking settles the line. Where changes are to cross, that happens after about one act
        // in three, and otherwise the line moves on by one tick at most.
        if (!isAtOnce || !below(3)) check()
        else if (below(2)) line.tick()
      }
      check()
      // One person after the other takes back all that is left of their own steps, and the table
      // must be right after each undo, not just at the end.
      for (const [who, { done }] of steps.entries())
        for (let i = 0; i < done; i++) {
          people[who].editor.commands.undo()
          check()
        }
      const end = rowsOf(people[0])
      // Looks inside the joined text, so a figure also counts as present within a merged cell.
      const lost = START.flat().filter(figure => !end.flat().join(' ').includes(figure))
      expect(lost, `seed ${seed}: ${acts.join(', ')}, all undone`).toEqual([])
      if (!merges) expect(withoutNew(end), `seed ${seed}: ${acts.join(', ')}, all undone`).toEqual(START)
      for (const { close } of people) close()
    }
  },
  3_600_000,
)

// @vitest-environment happy-dom
// Three people delete rows and columns of one table, and take that back, in any order: each figure stays under its heading and beside
// its name, and whatever is undone is there again. DEVICE_RUNS tries more of them, from DEVICE_SEED on.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { random } from '../../lib/testing/random'
import { documentSchema } from '../schema'
import { deleteColumns, deleteRows } from '../table'
import { behind, type Client, openClient } from '../testing/clients'
import { select } from '../testing/edits'
import { endStep } from '../undo/history'

const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)
const ACTS = 6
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

const inPlace = ([heads, ...rows]: string[][]) => [
  heads,
  ...rows.map(([name]) => heads.map(head => head[0] + name[1])),
]

test('rows and columns that go and come back keep their figures', () => {
  for (let seed = FIRST; seed < FIRST + RUNS; seed++) {
    const below = random(seed)
    const people = [...'ABC'].map((name, i) => openClient(name, STATE, undefined, 1000 + i))
    const line = new Line(people, () => 1)
    const steps = people.map(() => ({ done: 0, undone: 0 }))
    const acts: string[] = []
    for (let n = 0; n < ACTS; n++) {
      const who = below(3)
      const [{ editor, undoManager }, own] = [people[who], steps[who]]
      const rows = rowsOf(people[who])
      const [row, col] = [rows, rows[0]].map(({ length }) => 1 + below(length - 1))
      const what = ['row', 'column', 'undo', 'undo', 'redo'][below(5)]
      acts.push(`${who} ${what} ${rows[row][col]}`)
      if (what === 'undo' && own.done) {
        editor.commands.undo()
        own.done--
        own.undone++
      } else if (what === 'redo' && own.undone) {
        editor.commands.redo()
        own.done++
        own.undone--
      } else if ((what === 'row' && rows.length > 2) || (what === 'column' && rows[0].length > 2)) {
        select(editor, behind(people[who], rows[row][col]))
        if (what === 'row') deleteRows(editor)
        else deleteColumns(editor)
        endStep(undoManager)
        Object.assign(own, { done: own.done + 1, undone: 0 })
      } else continue
      line.settle()
      for (const each of people)
        expect(rowsOf(each), `seed ${seed}: ${acts.join(', ')}`).toEqual(inPlace(rowsOf(people[0])))
    }
    for (const [who, { done }] of steps.entries())
      for (let i = 0; i < done; i++) {
        people[who].editor.commands.undo()
        line.settle()
      }
    for (const each of people)
      expect(rowsOf(each), `seed ${seed}: ${acts.join(', ')}, all undone`).toEqual(START)
    for (const { close } of people) close()
  }
})

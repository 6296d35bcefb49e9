// @vitest-environment happy-dom
// Several people add rows at the end of one table at once, by Tab from its last cell, on slow lines: nobody goes on in a row of another.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { afterEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema, type NodeJson } from '../schema'
import { behind, type Client, openClient, randomNumbers } from '../testing/clients'
import { press, select, type } from '../testing/edits'

const cell = (text: string): NodeJson => ({
  type: 'tableCell',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})
const row = (text: string): NodeJson => ({ type: 'tableRow', content: text.split(',').map(cell) })
/**
 * Rows are written with commas between their cells, here and in rowsOf(). The tests press Tab
 * behind 'today', in the last cell.
 */
const START = ['who,what,when', 'Ali,plan,today']

function rowsOf({ editor }: Client): string[] {
  const rows: string[] = []
  // join() puts commas between the cells, so a row with one word in its first cell reads 'Huda,,'.
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.children.map(cell => cell.textContent).join())
  })
  return rows
}

/**
 * Without fake timers, this sets Date alone; real timers run on. The clock is put right after each
 * test.
 */
const waitSeconds = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000)
afterEach(() => void vi.useRealTimers())

const Tab = ({ editor }: Client) => press(editor, 'Tab')

test.each([1, 2, 3])('rows that three people add at the end of a table, %i', seed => {
  const doc = { type: 'doc', content: [{ type: 'table', content: START.map(row) }, { type: 'paragraph' }] }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  // Typing and line both draw from this one sequence, so a seed that fails can be run again alike.
  const number = randomNumbers(seed)
  const people = ['a', 'b', 'c'].map((name, i) => openClient(name, state, undefined, 100 + i))
  const line = new Line(people, () => 1 + Math.floor(number() * 12))
  const wanted: string[] = []
  const keys = people.map(person => {
    select(person.editor, behind(person, 'today'))
    // A name and number in the first and last cell, as in 'a1,work,day a1', would show cells of
    // two people mixed in one row.
    const rows = [1, 2, 3].map(n => `${person.name}${n},work,day ${person.name}${n}`)
    wanted.push(...rows)
    // Each word comes after a Tab: the first adds a row below 'today', the next two go on to its
    // other cells, and the one after the third cell adds the following row.
    return rows.flatMap(text => text.split(',').flatMap(word => ['Tab', ...word]))
  })
  while (keys.some(left => left.length)) {
    for (const [i, person] of people.entries()) {
      // Now and then somebody pauses. The key is taken from the list only if the draw is below
      // 0.7, so a pause loses none.
      const key = number() < 0.7 && keys[i].shift()
      if (key === 'Tab') Tab(person)
      else if (key) type(person.editor, key)
    }
    line.tick()
  }
  line.settle()
  // Which person's rows come first depends on the line, so both sides are sorted. Equal lists mean
  // that no row is missing, doubled or left empty.
  for (const person of people) expect(rowsOf(person).slice(2).sort()).toEqual(wanted.toSorted())

  // Whoever comes back to a row goes on in the next one.
  const [person] = people
  const rows = rowsOf(person)
  // By then the rows count as added long ago. With no time between, Tab may add a row instead, as
  // the test with 'just' and 'long' shows.
  waitSeconds(5)
  select(person.editor, behind(person, 'today'))
  Tab(person)
  type(person.editor, 'new')
  // Tab selects what the next cell holds, so typing replaces it: 'b1,work,day b1' would become
  // 'new,work,day b1', and no row is added.
  expect(rowsOf(person)).toEqual(rows.with(2, rows[2].replace(/^\w+/, 'new')))
  for (const { close } of people) close()
})

test('whoever corrects a row that others have added theirs below goes on in the next one', () => {
  const doc = { type: 'doc', content: [{ type: 'table', content: START.map(row) }, { type: 'paragraph' }] }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  const people = ['a', 'b'].map((name, i) => openClient(name, state, undefined, 100 + i))
  const line = new Line(people, () => 1)
  const [reader, writer] = people
  // The documents are still equal, so a position found in one holds in the other.
  for (const { editor } of people) select(editor, behind(reader, 'today'))
  for (const key of ['Tab', ...'Huda']) {
    if (key === 'Tab') Tab(writer)
    else type(writer.editor, key)
  }
  line.settle()
  // The row below came a moment ago, but the reader has typed in his own row before he presses
  // Tab. This must lead into the row of the writer and add none.
  type(reader.editor, '!')
  Tab(reader)
  line.settle()
  expect(rowsOf(writer)).toEqual([START[0], `${START[1]}!`, 'Huda,,'])
  expect(reader.editor.state.selection.$head.parent.textContent).toBe('Huda')
  for (const { close } of people) close()
})

// Just after Huda's row came, Tab adds one of its own between that and Ali's. After five seconds
// it goes into Huda's row, whose name is then typed over.
test.each([
  ['just', 0, [...START, 'Omar,,', 'Huda,,']],
  ['long', 5, [...START, 'Omar,,']],
])('whoever comes into a row that others have %s added theirs below', (_name, seconds, rows) => {
  const doc = { type: 'doc', content: [{ type: 'table', content: START.map(row) }, { type: 'paragraph' }] }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  const people = ['a', 'b'].map((name, i) => openClient(name, state, undefined, 100 + i))
  const line = new Line(people, () => 1)
  const [late, first] = people
  select(first.editor, behind(first, 'today'))
  Tab(first)
  type(first.editor, 'Huda')
  line.settle()
  // The row has reached both before the clock moves, so its age is what differs between the two
  // cases.
  waitSeconds(seconds)
  select(late.editor, behind(late, 'today'))
  Tab(late)
  type(late.editor, 'Ali')
  // Back to the row above, and on to his own again.
  select(late.editor, behind(late, 'today'))
  // This Tab has to find the row of the first one again: Omar replaces Ali there, and the number
  // of rows stays the same.
  Tab(late)
  type(late.editor, 'Omar')
  line.settle()
  for (const person of people) expect(rowsOf(person)).toEqual(rows)
  for (const { close } of people) close()
})

test('Tab goes on in the row that the user himself has added below the last one', () => {
  const doc = { type: 'doc', content: [{ type: 'table', content: START.map(row) }, { type: 'paragraph' }] }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), doc, 'default'))
  const person = openClient('a', state)
  select(person.editor, behind(person, 'today'))
  type(person.editor, '!')
  // The row comes from a command and not from Tab. Three rows at the end mean that Tab has gone
  // into it instead of adding a fourth.
  person.editor.commands.addRowAfter()
  Tab(person)
  type(person.editor, 'Huda')
  expect(rowsOf(person)).toEqual([START[0], `${START[1]}!`, 'Huda,,'])
  person.close()
})

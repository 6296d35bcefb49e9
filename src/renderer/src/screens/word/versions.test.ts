// @vitest-environment happy-dom
// Going back to a version while others have the document open.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { documentSchema, type NodeJson } from '../../editor/schema'
import { addColumn, deleteColumns } from '../../editor/table'
import { behind, type Client, openClient } from '../../editor/testing/clients'
import { cut, select, type } from '../../editor/testing/edits'
import { endStep } from '../../editor/undo/history'
import { orphansOf } from '../../lib/orphans'
import { Line } from '../../lib/testing/line'
import { restoreVersion, watchVersions } from './versions'

const p = (text: string): NodeJson => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] })
const table = (rows: string[]): NodeJson => ({
  type: 'table',
  content: rows.map(row => ({
    type: 'tableRow',
    content: row.split(',').map(text => ({ type: 'tableCell', content: [p(text)] })),
  })),
})
const ROWS = ['who,what,until', 'amal,offer,5', 'basem,coffee,7', 'clara,letter,8']

const NAME = { label: null, createdAt: 1 }
const first = prosemirrorJSONToYDoc(
  documentSchema(),
  { type: 'doc', content: [p('first'), table(ROWS), p('')] },
  'default',
)

const rowsOf = ({ editor }: Client) => {
  const rows: string[] = []
  editor.state.doc.descendants(node => {
    if (node.type.name === 'tableRow') rows.push(node.children.map(cell => cell.textContent).join())
  })
  return rows
}

type Act = (person: Client) => unknown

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
    const end = behind(person, word)
    const paste = cut(person.editor, end - word.length, end)
    person.editor.commands.insertContentAt(1, p(''))
    paste(1)
  }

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
  for (const client of people) expect(rowsOf(client)).toEqual(ROWS)
  for (const { close } of people) close()
})

test('a version has its own words alone, though a cell had waited for its column since the undo of a merging', () => {
  const people = [...'ABC'].map((name, i) =>
    openClient(name, Y.encodeStateAsUpdate(first), undefined, 1000 + i),
  )
  const line = new Line(people, () => 1)
  const [person, absent, other] = people
  const [anchorCell, headCell] = ['who', 'what'].map(word => behind(absent, word) - word.length - 2)
  absent.editor.commands.setCellSelection({ anchorCell, headCell })
  absent.editor.commands.mergeCells()
  line.disconnect(absent)
  absent.editor.commands.undo()
  at('clara', deleteColumns)(person)
  at('coffee', editor => addColumn(editor, 'left'))(other)
  line.settle()
  select(other.editor, behind(other, 'coffee') - 'coffee'.length - 4) // in the new column
  deleteColumns(other.editor)
  line.reconnect(absent)
  line.settle()
  restoreVersion(person.editor, first, NAME)
  line.settle()
  for (const client of people) expect(rowsOf(client)).toEqual(ROWS)
  for (const { close } of people) close()
})

test.each([
  ['online', false],
  ['without connection', true],
])(
  'whoever was writing %s when another went back to a version can go back from that: each word stands once, also where the other takes it back as well, and what he has written since stays',
  (_name, isAway) => {
    for (const [acts, back] of [
      ['back, undo', 'first of many words'],
      ['undo, back', 'first of many words'],
      ['write, back', 'first of many words!'],
    ]) {
      const people = [...'AB'].map((name, i) =>
        openClient(name, Y.encodeStateAsUpdate(first), undefined, 1000 + i),
      )
      const line = new Line(people, () => 3)
      const [person, typist] = people
      const linesOf = ({ editor }: Client) => editor.getText({ blockSeparator: '|' }).split('|')
      const firstLine = () => {
        line.settle()
        expect(linesOf(typist)).toEqual(linesOf(person))
        expect(rowsOf(typist)).toEqual(ROWS)
        return linesOf(typist)[0]
      }
      typist.editor.view.hasFocus = () => true
      const stopCards = orphansOf(typist.ydoc).subscribe(() => undefined)
      let goBack = () => expect.fail('no way back')
      const stop = watchVersions(typist.editor, typist.ydoc, (_text, action) => {
        goBack = action!.run as typeof goBack
      })
      select(typist.editor, behind(typist, 'first'))
      type(typist.editor, ' of many')
      line.settle()
      if (isAway) line.disconnect(typist)
      type(typist.editor, ' words')
      line.tick()
      restoreVersion(person.editor, first, NAME)
      if (isAway) line.reconnect(typist)
      expect(firstLine()).toBe('first')
      for (const act of acts.split(', ')) {
        if (act === 'back') goBack()
        if (act === 'undo') person.editor.commands.undo()
        if (act === 'write') {
          select(person.editor, behind(person, 'first'))
          type(person.editor, '!')
        }
        line.settle()
      }
      expect([acts, firstLine()]).toEqual([acts, back])
      stop()
      stopCards()
      for (const { close } of people) close()
    }
  },
)

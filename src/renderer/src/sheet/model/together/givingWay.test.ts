// A word that gave way where another window put two copies together: its writer hears of it through the document.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { bookOf, typedIn } from '../../testing/books'
import { shiftCells } from '../positions'
import type { CellKey } from '../records'
import { writtenLine } from '../undo/deletedLine'
import { Workbook } from '../workbook'
import type { Overruled } from './contested'
import { tellGivenWay } from './givingWay'

function openTwo() {
  const state = Y.encodeStateAsUpdate(
    bookOf([
      ['tea', 5],
      ['soap', 3],
      ['salt', 1],
    ]).book.ydoc,
  )
  // Fixed client ids let ann write as 1 and bob as 2 in every run, so Yjs orders writes made at
  // the same time alike each time. What `onOverruled` reports lands in `told`, one list per
  // window.
  const people = [1, 2].map(clientID => {
    const ydoc = Object.assign(new Y.Doc(), { clientID })
    Y.applyUpdate(ydoc, state)
    const told: Overruled[] = []
    const book = new Workbook(ydoc)
    book.onOverruled = cells => told.push(...cells)
    return { ydoc, book, sheet: book.sheets()[0], told }
  })
  const line = new Line(people, () => 1)
  const [ann, bob] = people
  ann.book.setCell(ann.sheet, 1, 0, { v: 'rice' })
  line.settle()
  // tellGivenWay finds out whose word it was by its writes, so `lost` needs the id of the very
  // write with which ann put rice over soap.
  const { client, clock } = ann.sheet.cells._map.get('1,0')!.lastId
  const lost = {
    sheetId: ann.sheet.id,
    k: '1,0' as const,
    record: { v: 'rice' },
    writes: [{ client, clock }],
  }
  return { ann, bob, line, lost }
}

test('a word that went with its row comes back in it, also where rows have come in since', () => {
  const { ann, bob, line, lost } = openTwo()
  const gone = { k: lost.k, cells: [], moves: [] }
  // One transaction, so that the deletion and the word of it leave in one update: ann's window
  // rebuilds the row from what stood before that arrival. The empty `cells` are not passed on,
  // only that the row went.
  bob.ydoc.transact(() => {
    shiftCells(bob.book, bob.sheet, 'rows', 1, -1)
    tellGivenWay(bob.book, [{ ...lost, gone }])
  })
  shiftCells(bob.book, bob.sheet, 'rows', 0, 1)
  line.settle()
  expect([ann, bob].map(({ told }) => told.map(({ record }) => record.v))).toEqual([['rice'], []])
  writtenLine(ann.book, ann.sheet, ann.told[0].gone!)!.putBack()
  line.settle()
  expect(typedIn(bob.sheet).slice(1)).toEqual([
    ['tea', 5],
    ['rice', 3],
    ['salt', 1],
  ])
})

test.each<[string, string, number]>([
  ['that met another one', '2,0', 1],
  ['that another one has replaced on purpose', '1,0', 0],
  ['that stands again by then', '', 0],
])('of a word %s both writers are told once, or not at all', (_what, k, times) => {
  const { ann, bob, line, lost } = openTwo()
  bob.book.setCell(bob.sheet, 1, 0, null)
  // The first character of the key is the row. An empty key means that bob takes his emptying
  // back, so rice stands again.
  if (k) bob.book.setCell(bob.sheet, Number(k[0]), 0, { v: 'oil' })
  else bob.book.undo.undo()
  // The second round names the same writes. Each window remembers those it has told its user of,
  // so the count must stay at one.
  for (let i = 0; i < 2; i++) {
    tellGivenWay(bob.book, [{ ...lost, k: (k || lost.k) as CellKey }])
    line.settle()
  }
  for (const { told } of [ann, bob])
    expect(told.map(each => [each.k, each.record.v])).toEqual(Array(times).fill([k, 'rice']))
})

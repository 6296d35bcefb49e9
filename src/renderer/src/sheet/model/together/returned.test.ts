// Words that get another look: everybody knows them as those that they were, however many there are.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf } from '../../testing/books'
import { play, TYPING } from '../../testing/devices'
import { Workbook } from '../workbook'
import { Returned } from './returned'

const ROWS = 400
const COLS = 3
const WHOLE = { top: 0, left: 0, bottom: ROWS - 1, right: COLS - 1 }

test('a word that gets another look is the one that it was, also among many that are coloured one by one, or all at once', () => {
  const { book: first } = bookOf(Array.from({ length: ROWS }, (_, r) => [`tea ${r}`, r, 'paid']))
  const ydoc = Object.assign(new Y.Doc(), { clientID: 7 })
  Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(first.ydoc))
  const book = new Workbook(ydoc)
  const [sheet] = book.sheets()
  // The newest write that Yjs holds under each key. Setting a key again gives it a new id, even
  // where the word stays the same.
  const writes = () => [...sheet.cells._map].map(([k, { lastId }]) => [k, lastId] as const)
  const were = new Map(writes())
  // The notes go into row 400, below WHOLE, so that writes which are no looks stand between the
  // coloured ones.
  for (let r = 0; r < ROWS; r += 2) {
    book.styleCells(sheet, { top: r, bottom: r, left: 1, right: 1 }, { fill: '#00ff00' })
    book.setCell(sheet, ROWS, 0, { v: `note ${r}` })
  }
  // The 200 numbers coloured above now get a second look, so word() has to go back through two
  // looks to reach the first write.
  book.styleCells(sheet, WHOLE, { b: true })
  const returned = new Returned(ydoc, sheet.id)
  // The notes had no write before and drop out here; what is left are keys whose word is taken for
  // another one.
  const others = writes().filter(([k, write]) => {
    const was = were.get(k)
    return was && !Y.compareIDs(returned.word(write) as Y.ID, was)
  })
  expect(others).toEqual([])
})

test('of two that write in one cell both are told, and nobody else, though others give a long list another look', () => {
  const acts = {
    write: TYPING.write,
    restyle: TYPING.restyle,
    'restyle all': ({ book }, _word, { pick }) =>
      book.styleCells(book.sheets()[0], WHOLE, pick([{ b: true }, { fill: '#ff0000' }])),
  } satisfies typeof TYPING
  for (const seed of [11, 25, 36]) {
    const { log, ...found } = play(seed, acts, { rows: 350, steps: 16, restarts: true })
    // The log stands on both sides: it can't fail the test, but a failure shows it.
    expect([log, found]).toEqual([log, { isEqual: true, lost: [], twice: [], untrue: [], unsaid: [] }])
  }
})

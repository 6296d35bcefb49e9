// The history stays within its bound, and a step without room in the memory changes nothing.

import { describe, expect, test } from 'vitest'
import * as Y from 'yjs'
import { bookOf, TYPED_VALUES as calc, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { fill } from '../filling'
import { shiftCells } from '../positions'
import type { CellRecord } from '../records'
import { pasteText } from '../textToCells'
import type { Sheet, Workbook } from '../workbook'
import { bytesNeeded, OutOfMemory, SMALL_STEP } from './memory'

/**
 * One column, each row holding `(r * 7) % rows`. With 100 rows every value from 0 to 99 comes
 * once; 21,000 is a multiple of 7, so there the same 3,000 values come seven times over.
 */
function listOf(rows: number) {
  const { book, sheet } = bookOf(Array.from({ length: rows }, (_, r) => [(r * 7) % rows]))
  const range = { top: 0, left: 0, bottom: rows - 1, right: 0 }
  const sort = (desc: boolean) => {
    // Without this, sorts in quick succession could merge into one step.
    book.undo.stopCapturing()
    sortRange(book, sheet, calc, range, [{ col: 0, desc }], false)
  }
  return { book, sheet, range, sort }
}

/** Records of cells that the document holds, replaced ones included. */
const recordsIn = ({ ydoc }: Workbook, { cells }: Sheet) =>
  [...ydoc.store.clients.values()]
    .flat()
    .filter(item => item instanceof Y.Item && item.parent === cells && item.content instanceof Y.ContentAny)
    .length

describe('the history', () => {
  test('brings a cell back, although a step that can be redone no more wrote there', () => {
    const { book, sheet } = bookOf([['kept']])
    const write = (c: number, record: CellRecord | null) => {
      book.undo.stopCapturing()
      book.setCell(sheet, 0, c, record)
    }
    write(0, null)
    write(0, { v: 'slip' })
    book.undo.undo()
    // A new step empties the redo stack, and with it 'slip', which wrote the same cell as the
    // deletion that is still to be undone.
    write(1, { v: 'other' })
    while (book.undo.undo());
    expect(typedIn(sheet)).toEqual([['kept']])
  })

  test('drops its oldest steps, frees their cells, and takes back the rest', () => {
    const { book, sheet, sort } = listOf(100)
    book.undo.mostWrites = 250
    const states = Array.from({ length: 10 }, (_, i) => {
      sort(i % 2 === 0)
      return typedIn(sheet)
    })
    // What it was opened with, two steps, and what stands.
    expect(recordsIn(book, sheet)).toBeLessThanOrEqual(400)
    while (book.undo.undo());
    // Each sort reverses 100 distinct values, so no row keeps its own. Two sorts make 200 writes
    // and fit into 250, a third would make 300: undoing ends at what the eighth sort left.
    expect(typedIn(sheet)).toEqual(states[7])
    while (book.undo.redo());
    expect(typedIn(sheet)).toEqual(states[9])
    expect(recordsIn(book, sheet)).toBeLessThanOrEqual(400)
  })

  test('keeps the latest step whatever its size, and what the workbook was opened with', () => {
    const { book, sheet, sort } = listOf(100)
    const opened = typedIn(sheet)
    // The long timeout merges everything into one step, and tracking `book.undo` as an origin
    // records what undoing writes too.
    const everything = new Y.UndoManager(book.ydoc, { captureTimeout: 1e9 })
    everything.trackedOrigins.add(book.undo)
    book.undo.mostWrites = 10
    sort(true)
    sort(false)
    const before = typedIn(sheet)
    sort(true)
    book.undo.undo()
    // One sort alone exceeds the bound of 10 and can still be undone; the two before it are
    // dropped, so nothing is left after it.
    expect([typedIn(sheet), book.undo.canUndo()]).toEqual([before, false])
    sort(true)
    // Yjs restores a deleted cell only while its content is kept, so this fails if dropping steps
    // has freed the opening records.
    everything.undo()
    expect(typedIn(sheet)).toEqual(opened)
  })
})

describe('without room in the memory', () => {
  // Above the size up to which steps are taken whatever the memory. The refused steps share one
  // book, so each has to leave it untouched for the next.
  const ROWS = SMALL_STEP + 1000
  const { book, sheet, range, sort } = listOf(ROWS)
  book.memory = 1

  test.each<[string, () => unknown]>([
    ['a sort', () => sort(true)],
    ['an insert', () => shiftCells(book, sheet, 'rows', 0, 1)],
    ['a style', () => book.styleCells(sheet, range, { b: true })],
    ['a fill', () => fill(book, sheet, calc, { ...range, bottom: 0 }, range)],
    ['a paste', () => pasteText(book, sheet, 'x\n'.repeat(ROWS), { r: 0, c: 1 })],
    ['a copy of the sheet', () => book.addSheet('Copy', 1, sheet)],
  ])('%s is refused and writes nothing', (_name, step) => {
    const state = Y.encodeStateVector(book.ydoc)
    expect(step).toThrow(OutOfMemory)
    expect(Y.encodeStateVector(book.ydoc)).toEqual(state)
    expect(book.undo.canUndo()).toBe(false)
  })

  test('an insert that moves few cells is taken', () => {
    const { book, sheet } = listOf(ROWS)
    book.memory = 1
    // Only the ten rows from 20,990 on move, far fewer than SMALL_STEP, so a limit of one byte
    // does not stop it.
    expect(shiftCells(book, sheet, 'rows', ROWS - 10, 1)).toBe(true)
  })

  test('the last step that was taken can be undone', () => {
    const { book, sheet, sort } = listOf(ROWS)
    const before = typedIn(sheet)
    // Counted before the sort: room for 41,000 writes twice over, 82,000 beyond the entries
    // already there.
    book.memory = bytesNeeded(book.ydoc, ROWS, ROWS + SMALL_STEP, 2)
    book.undo.captureTimeout = Number.POSITIVE_INFINITY // one step, however slow the computer is
    sort(true)
    book.setCell(sheet, 0, 0, { v: 'typed' })
    book.undo.stopCapturing()
    expect(() => sort(false)).toThrow(OutOfMemory)
    // The sort and the typed cell were captured together, so a single undo takes back both.
    book.undo.undo()
    expect(typedIn(sheet)).toEqual(before)
    expect(() => book.undo.redo()).toThrow(OutOfMemory)
    expect(book.undo.canRedo()).toBe(true)
  })
})

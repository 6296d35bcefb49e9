// Rows that one deletes or inserts in a list, and takes back after another has sorted that: what stands beside it stays whole.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../../lib/testing/line'
import { put, TYPED_VALUES, typedIn } from '../../testing/books'
import { sortRange } from '../../testing/lists'
import { shiftCells } from '../positions'
import { Workbook } from '../workbook'

const RECORDS = 8
/**
 * The last record's row as formulas count it, from 1. Counted from 0 it is 8, under the headings
 * in row 0.
 */
const END = RECORDS + 1

/** A list of names, numbers and codes, and beside it a few sums with a merged title. */
function openBoth() {
  const first = new Workbook(new Y.Doc())
  first.ensureSheet('Shop')
  // These stand in columns E and F. They refer to the list and to one another: F2 is 28, F5 is 28
  // * 0.5 = 14 and F6 is 14.5. A row that came back in the wrong place here would show in the
  // formulas or their places.
  const beside = [
    ['sums', null],
    ['all', `=SUM(B2:B${END})`],
    ['mean', `=F2/COUNT(B2:B${END})`],
    ['rate', 0.5],
    ['share', '=F2*F4'],
    ['last', '=F5+F4'],
  ]
  first.ydoc.transact(() => {
    const [sheet] = first.sheets()
    // The codes are 3, 0, 5, 2, 7, 4, 1, 6, each once, so a sort by them has just one right
    // result.
    const records = Array.from({ length: RECORDS }, (_, i) => [`name ${i}`, i, (i * 5 + 3) % RECORDS])
    const list = [['name', 'number', 'code'], ...records]
    put(
      first,
      sheet,
      list.map((record, r) => [...record, null, ...(beside[r] ?? [])]),
    )
    sheet.merges.set('3,6', { bottom: 4, right: 6 })
  }, 'seed')
  const [ann, lee] = [1, 2].map(client => {
    // Yjs settles concurrent writes by client id. Fixed ids make each run come out alike.
    const ydoc = Object.assign(new Y.Doc(), { clientID: client })
    Y.applyUpdate(ydoc, Y.encodeStateAsUpdate(first.ydoc))
    // The workbook is made after the update is applied, so filling the sheet is no step that its
    // undo could take back.
    return { ydoc, book: new Workbook(ydoc) }
  })
  return { ann, lee, line: new Line([ann, lee], () => 1) }
}

const sheetOf = ({ book }: { book: Workbook }) => book.sheets()[0]

function sort(book: Workbook, col: number, desc: boolean): void {
  const [sheet] = book.sheets()
  // An inserted row pushes the last record to row 9 and a deleted one pulls it up to 7. The search
  // starts below both and climbs to the last name.
  let bottom = END + 1
  while (!sheet.cell(bottom, 0)) bottom--
  sortRange(book, sheet, TYPED_VALUES, { top: 1, left: 0, bottom, right: 2 }, [{ col, desc }], false)
}

/** The names in their order, and what is beside them. */
function partsOf(person: { book: Workbook }) {
  // Empty rows drop out of `names` and `beside`, so `places` is what tells whether the part beside
  // the list has shifted.
  const rows = typedIn(sheetOf(person))
  return {
    names: rows.slice(1).flatMap(([name]) => name ?? []),
    beside: rows.map(row => row.slice(4)).filter(row => row.some(cell => cell !== null)),
    places: rows.flatMap((row, r) => (row.slice(4).some(cell => cell !== null) ? r : [])),
    merges: [...sheetOf(person).merges.entries()],
  }
}

/**
 * Rows 1 to 5 have something beside them, rows 6 to 8 have not.
 */
const ROWS = Array.from({ length: RECORDS }, (_, i) => i + 1)

test.each([
  ['deletes', true, -1],
  ['deletes', false, -1],
  ['inserts', true, 1],
  ['inserts', false, 1],
] as const)(
  'one %s a row of a list while another sorts it (away: %s), and takes that back',
  (_what, isAway, count) => {
    for (const row of ROWS)
      for (const desc of [false, true]) {
        const { ann, lee, line } = openBoth()
        const all = partsOf(ann)
        // Away, the two changes are made without knowledge of each other. Otherwise Lee sorts a
        // list that already has the row deleted or inserted.
        if (isAway) line.disconnect(ann)
        shiftCells(ann.book, sheetOf(ann), 'rows', row, count)
        if (!isAway) line.settle()
        sort(lee.book, 2, desc)
        if (isAway) line.reconnect(ann)
        line.settle()
        const without = partsOf(ann)

        ann.book.undo.undo()
        line.settle()
        const back = partsOf(ann)
        const codes = typedIn(sheetOf(ann))
          .slice(1)
          .map(([, , code]) => code)
        const what = `row ${row + 1}, ${desc ? 'down' : 'up'}`
        expect([what, back.beside, back.places, back.merges]).toEqual([
          what,
          all.beside,
          all.places,
          all.merges,
        ])
        // Only completeness is compared, as the sort may have changed the order. `all.names` is in
        // text order from the start.
        expect([what, back.names.toSorted()]).toEqual([what, all.names])
        // Lee's sort away from Ann covered all eight records, so a returning row has a place in
        // that order. A row deleted before the sort had no part in it.
        if (isAway) expect(codes).toEqual(codes.toSorted((a, b) => (Number(a) - Number(b)) * (desc ? -1 : 1)))
        expect(partsOf(lee)).toEqual(back)

        ann.book.undo.redo()
        line.settle()
        expect([what, partsOf(ann)]).toEqual([what, without])

        // He sorts otherwise before that is taken back once more.
        sort(lee.book, 1, !desc)
        line.settle()
        ann.book.undo.undo()
        line.settle()
        // Read from Lee's side this time, so the second undo must have reached the other window as
        // well.
        const again = partsOf(lee)
        expect([what, again.beside, again.places, again.merges]).toEqual([
          what,
          all.beside,
          all.places,
          all.merges,
        ])
        expect(again.names.toSorted()).toEqual(all.names)
      }
  },
)

// Random commands on random lists: every record stays whole, and formulas elsewhere go on naming the same cells.

import { expect, test, vi } from 'vitest'
import { key } from '../model/address'
import { bookToData } from '../model/bookData'
import { createTable } from '../model/lists/tableEdits'
import type { CellRange } from '../model/records'
import { threadAt } from '../model/threads'
import type { Sheet } from '../model/workbook'
import { bookOf, put, typedIn } from '../testing/books'
import { randomFrom } from '../testing/random'
import { screenOf } from '../testing/screen'
import { RecordCursor } from '../tools/dataForm/records'

/**
 * A timer lets promises that are already resolved run first, so work a command left pending is
 * done before the book is read.
 */
const settled = () => new Promise(resolve => setTimeout(resolve, 2))
const ROWS = 9

// The functions used last are remembered there.
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => undefined })

/** Each record tells who it is in every way that a cell can: by its value, its note, its thread, its colour, its rule. */
function listOf(seed: number) {
  const random = randomFrom(seed)
  const top = random.int(0, 3)
  const left = random.int(0, 2)
  const { book, sheet } = bookOf()
  const isTable = random.int(0, 2) > 0
  const column = (c: number) => String.fromCharCode(65 + left + c)
  put(book, sheet, [['Id', 'Amount', 'Share', 'Twice', 'Above']], top, left)
  // Rows as formulas write them, counted from 1: with top 0 the header is row 1 and the records
  // fill rows 2 to 10. The model counts from 0, hence row - 1 below.
  const [first, last] = [top + 2, top + 1 + ROWS]
  const order = Array.from({ length: ROWS }, (_, i) => i)
  // Swaps each place with a random one at or after it, so each id from 0 to 8 stays in the list
  // exactly once.
  order.forEach((_, i) => {
    const j = random.int(i, ROWS - 1)
    ;[order[i], order[j]] = [order[j], order[i]]
  })
  // For id 3 in row 5, with left 0, the amount is 30, the share is B5/SUM(B2:B10) and the double
  // is B5*H1. When the record moves, B5 must follow it, while the sum, H1 and the cell on Other
  // must stay the same cells.
  order.forEach((id, i) => {
    const row = top + 2 + i
    put(
      book,
      sheet,
      [
        [
          { v: `r${id}`, note: `note ${id}`, s: { fill: `#00000${id}` } },
          random.int(0, 3) ? id * 10 : { v: id * 10, s: { b: true } },
          `=${column(1)}${row}/SUM(${column(1)}${first}:${column(1)}${last})`,
          `=${column(1)}${row}*${column(7)}${top + 1}`,
          `=Other!B${row}`,
        ],
      ],
      row - 1,
      left,
    )
    sheet.comments.set(key(row - 1, left + 1), {
      id: `t${id}`,
      items: [{ author: 'a', text: `thread ${id}`, at: 1 }],
      resolved: false,
    })
    const at = { top: row - 1, bottom: row - 1, left, right: left }
    if (id % 4 === 0)
      book.setSheet(sheet.id, {
        validations: [...(sheet.field('validations') ?? []), { range: at, type: 'list', a: `r${id},x` }],
      })
  })
  const list: CellRange = { top, left, bottom: top + ROWS, right: left + 4 }
  // Beside a table, another list may stand close, which goes on below it; beside a plain list an empty column parts them.
  const isFilled = () => !!random.int(0, 1) || isTable
  // The list takes 10 rows with its header. The 12 cells beside a table therefore reach two rows
  // below it, and the 10 beside a plain list end level with it.
  const length = ROWS + (isTable ? 3 : 1)
  const beside = Array.from({ length }, (_, i) => [i > ROWS || isFilled() ? `beside ${i}` : null])
  put(book, sheet, beside, top, left + (isTable ? 5 : 6))
  put(book, sheet, [[2]], top, left + 7)
  const id = book.addSheet('Other')
  const other = book.sheet(id)!
  // The second column holds plain row numbers, which the records read in their fifth column. The
  // others read the list from outside, one cell each and a sum that grows by a row.
  const outside = order.map((_, i) => [
    `=Sheet1!${column(1)}${first + i}`,
    first + i,
    `=SUM(Sheet1!${column(1)}${first}:${column(1)}${first + i})`,
  ])
  put(book, other, outside, first - 1)
  if (isTable) createTable(book, sheet, list, true)
  else if (random.int(0, 1)) book.setSheet(sheet.id, { filter: { range: list, criteria: {} } })
  book.undo.clear()
  return { random, book, sheet, list, isTable, beside }
}

// Everything random comes from the seed, so a failing number repeats the same list and the same
// commands. Filters, groups and removals stay in place for the commands after them, unless they
// are undone.
test.each(Array.from({ length: 30 }, (_, seed) => seed))('records stay whole (%i)', async seed => {
  const { random, book, sheet, list, isTable, beside } = listOf(seed)
  const { ctl, cmd, answers } = screenOf(book)
  const { calc } = ctl
  const { int, pick } = random
  const value = (r: number, c: number) => calc.value(sheet, r, list.left + c)
  const ids = () => {
    const found: [number, number][] = []
    for (let r = list.top + 1; r <= list.bottom; r++) {
      const name = value(r, 0)
      if (typeof name === 'string') found.push([r, Number(name.slice(1))])
    }
    return found
  }
  // What each id read from the other sheet at first. A formula that shifted its reference along
  // with its record would give another row number.
  const shares = new Map(ids().map(([r, id]) => [id, value(r, 4)]))
  const outside = bookToData(book).sheets[1]
  const neighbours = (on: Sheet) =>
    beside.map((_, i) => on.cell(list.top + i, list.left + (isTable ? 5 : 6))?.v)
  const besideBefore = neighbours(sheet)
  /** A table and a filter end with their last record, also after one went, and so do the sums over them. */
  const reach = (): CellRange => [...sheet.tables.values()][0]?.range ?? sheet.field('filter')?.range ?? list
  // Caps the last row of each sum at the end of the list. With top 0 and one record gone from a
  // table, B2:B10 becomes B2:B9, while B2:B5 stays; single references have no colon and are left
  // alone.
  const withinReach = (data: unknown) =>
    JSON.parse(
      JSON.stringify(data).replace(
        /(:[A-Z])(\d+)\)/g,
        (_, start, end) => `${start}${Math.min(end, reach().bottom + 1)})`,
      ),
    )

  const expectWhole = (did: string) => {
    const records = ids()
    // The total of the records still there. With all nine it is 360, so id 3 has the share 30/360,
    // and multiplying by the total gives back 30; rounding takes off the floating-point error.
    const total = records.reduce((sum, [, id]) => sum + id * 10, 0)
    const rules = sheet.field('validations') ?? []
    for (const [r, id] of records) {
      const cell = sheet.cell(r, list.left)
      const rule = rules.filter(({ range }) => range.top <= r && range.bottom >= r).map(({ a }) => a)
      expect(
        [
          cell?.note,
          cell?.s?.fill,
          threadAt(sheet, key(r, list.left + 1))?.items[0].text,
          value(r, 1),
          Math.round(Number(value(r, 2)) * total),
          value(r, 3),
          value(r, 4),
          rule,
        ],
        `${did}: record ${id}`,
      ).toEqual([
        `note ${id}`,
        `#00000${id}`,
        `thread ${id}`,
        id * 10,
        id * 10,
        id * 20,
        shares.get(id),
        id % 4 ? [] : [`r${id},x`],
      ])
    }
    // Catches a thread left behind by a removed record, which the loop over the living ones would
    // miss.
    expect(sheet.peek('comments')?.size).toBe(records.length)
    expect(neighbours(sheet), did).toEqual(besideBefore)
    expect(bookToData(book).sheets[1], did).toEqual(withinReach(outside))
  }

  const cell = () => ctl.selectCell(int(list.top, reach().bottom), int(list.left, list.right))
  const columns = () => {
    const [a, b] = [int(0, 4), int(0, 4)]
    const bounds = { left: list.left + Math.min(a, b), right: list.left + Math.max(a, b) }
    ctl.selectRange({ ...reach(), ...bounds })
  }
  const commands: Record<string, () => unknown> = {
    sort: () => {
      cell()
      return cmd.sort(pick([true, false]))
    },
    'sort of columns': async () => {
      answers.push({ what: 'whole' })
      columns()
      await cmd.sort(pick([true, false]))
      await settled()
      // An answer that no question used up must not wait for a later command.
      answers.length = 0
    },
    'removing duplicates': async () => {
      cell()
      await cmd.removeDuplicates()
    },
    'removing by a column': async () => {
      answers.push({ what: 'selected' })
      columns()
      await cmd.removeDuplicates()
      await settled()
      answers.length = 0
    },
    'a filter': () => {
      cell()
      if (!sheet.field('filter')) cmd.toggleFilter()
      cmd.setFilterValues(list.left, ['r1', 'r3', 'r5'])
    },
    'clearing the filter': () => cmd.data.clearAll(),
    'a filtered sort': () => {
      if (sheet.field('filter')) cmd.setFilterRule(list.left + 1, { kind: 'average' })
      cell()
      return cmd.sort(true)
    },
    'the data form': () => {
      const records = ids()
      // At least three records stay, however often this command is drawn.
      if (records.length < 4) return
      const cursor = new RecordCursor(ctl, sheet, reach())
      cursor.row = pick(records)[0]
      cursor.remove()
    },
    group: () => {
      cell()
      cmd.data.group('rows')
    },
    'a new row': () => {
      const r = int(list.top + 1, reach().bottom)
      ctl.selectCell(r, list.left)
      cmd.insert('rows')
      // A fill such as #000003 has 7 characters, so 7 means the new row took a record's style,
      // whichever it was. Only in a table does it also get the formula on its own row: at r = 4 it
      // contains "5*".
      const made = [
        sheet.cell(r, list.left)?.s?.fill?.length,
        sheet.cell(r, list.left + 3)?.f?.includes(`${r + 1}*`),
      ]
      expect(made).toEqual([7, isTable || undefined])
      // Undone here, since the row moves the cells that the other sheet names, and its formulas
      // would no longer match those kept from the start.
      cmd.undo()
    },
    'a total under the list': () => {
      const before = reach()
      ctl.selectCell(before.bottom + 1, list.left + 1)
      cmd.autoSum()
      ctl.editing.commit('none')
      expect(reach()).toEqual(before)
      cmd.clear('all')
    },
    'flash fill': () => {
      ctl.selectCell(list.top + 1, list.left)
      cmd.data.flashFill()
    },
  }

  expectWhole('at first')
  for (let i = 0; i < 12; i++) {
    const [name, run] = pick(Object.entries(commands))
    const before = bookToData(book)
    const steps = book.undo.undoStack.length
    await run()
    await settled()
    expectWhole(name)
    if (int(0, 2)) continue
    // Goes by the depth of the stack, as a command may leave no step, one or several.
    while (book.undo.undoStack.length > steps) cmd.undo()
    expect(bookToData(book), `${name}, undone`).toEqual(before)
  }
})

// Each balance adds its amount to the balance above, and the first takes only its amount. When
// A2:B2 goes, the row of 20 becomes the first, so its =B2+A3 has to become =A2.
test.each(['A2:B2', 'A3:B4', 'A5:B5'])('a balance goes on where the cells %s of its list are deleted', at => {
  const { book, sheet } = bookOf([
    ['In', 'Balance', 'Notes'],
    [100, '=A2', 'stays'],
    [20, '=B2+A3'],
    [3, '=B3+A4'],
    [7, '=B4+A5'],
  ])
  const { cmd, select } = screenOf(book)
  select(at)
  cmd.remove('cellsUp')
  const balances = typedIn(sheet).flatMap(([amount, balance], r) => (r && amount ? [balance] : []))
  // The slice takes its length from the result, so an empty result would pass here; the count
  // below rules that out.
  expect(balances).toEqual(['=A2', '=B2+A3', '=B3+A4'].slice(0, balances.length))
  expect([balances.length, sheet.cell(1, 2)?.v]).toEqual([at === 'A3:B4' ? 2 : 3, 'stays'])
})

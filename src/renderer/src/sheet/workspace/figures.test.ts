// A journal and the statements that read it: after each command, all figures are those that its records give.

import { beforeAll, expect, test, vi } from 'vitest'
import { parseRange } from '../model/address'
import { bookToData } from '../model/bookData'
import { copyRange } from '../model/clipboard'
import { createTable } from '../model/lists/tableEdits'
import { setNames } from '../model/names'
import { addSubtotals } from '../outline'
import { bookOf, put, type Typed } from '../testing/books'
import { screenOf } from '../testing/screen'
import { RecordCursor } from '../tools/dataForm/records'

// The functions used last are remembered there.
beforeAll(() => void vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => undefined }))

type Kind = 'a plain list' | 'a filtered list' | 'a table'
const KINDS: readonly Kind[] = ['a plain list', 'a filtered list', 'a table']
/**
 * Columns A to H at the start. Later they are found by these words, as commands may move them.
 */
const HEADINGS = ['No', 'Account', 'Amount', 'Balance', 'Rate', 'Tax', 'Share', 'First']
/**
 * Number, account, amount and rate. Accounts repeat and are not grouped, so each sum by account
 * has to gather scattered rows: bank 180, cash 30, rent 70, all 280.
 */
const RECORDS = [
  [1, 'bank', 100, 0.15],
  [2, 'cash', 20, 0.05],
  [3, 'bank', 50, 0.15],
  [4, 'rent', 70, 0.05],
  [5, 'cash', 10, 0.15],
  [6, 'bank', 30, 0.05],
] as const
const ACCOUNTS = ['bank', 'cash', 'rent']
/**
 * The sheet row of the last record, 7, as the headings take row 1.
 */
const LAST = RECORDS.length + 1
const range = (text: string) => parseRange(text)!

function journal(kind: Kind) {
  const { book, sheet } = bookOf([HEADINGS])
  const isTable = kind === 'a table'
  const rows = RECORDS.map(([no, account, amount, rate], i): Typed[] => {
    const r = i + 2
    // A table reads its own row by column name, the other kinds by address: record 2 in row 3 gets
    // =C3*E3.
    const tax = isTable ? '=[@Amount]*[@Rate]' : `=C${r}*E${r}`
    const share = isTable ? '=[@Amount]/SUM([Amount])' : `=C${r}/SUM(C$2:C$${LAST})`
    // The count starts at the heading, so even the first record has a range above it, B$1:B1.
    const first = `=COUNTIF(B$1:B${r - 1},B${r})=0`
    return [no, account, amount, i ? `=D${r - 1}+C${r}` : '=C2', rate, tax, share, first]
  })
  put(book, sheet, rows, 1)
  const other = book.sheet(book.addSheet('Statement'))!
  // Each account is summed over whole columns and over the exact block. Both have to stay right
  // when records come, go or move.
  const byAccount = ACCOUNTS.map((name, i) => [
    name,
    `=SUMIFS(Sheet1!C:C,Sheet1!B:B,A${i + 1})`,
    `=SUMIFS(Sheet1!$C$2:$C$${LAST},Sheet1!$B$2:$B$${LAST},$A${i + 1})`,
  ])
  put(book, other, [...byAccount, ['all', '=SUM(Amounts)', `=SUM(Sheet1!C2:C${LAST})`]])
  setNames(book, { Amounts: { ref: `=Sheet1!$C$2:$C$${LAST}` } })
  const whole = range(`A1:H${LAST}`)
  if (isTable) createTable(book, sheet, whole, true)
  if (kind === 'a filtered list') book.setSheet(sheet.id, { filter: { range: whole, criteria: {} } })
  // Undoing everything later has to end at this filled journal and not at an empty book.
  book.undo.clear()
  return { ...screenOf(book), book, sheet, other }
}
type Journal = ReturnType<typeof journal>

/**
 * Sums and quotients reached by different routes can differ in their last bits; errors and
 * booleans pass unchanged.
 */
const rounded = (value: unknown) => (typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value)

/** What the formulas give, and what they have to give. */
function figures({ ctl, sheet, other }: Journal): { shown: unknown[]; right: unknown[] } {
  // Inputs are read from the sheet as it now stands, and every result is worked out again from
  // them without the formulas.
  const { calc } = ctl
  const { row, col } = sheet.usedEnd()
  const columns = Array.from({ length: col + 1 }, (_, c) => c)
  // Maps each heading to its present column, so a list that has moved is still read correctly.
  const at = Object.fromEntries(columns.map(c => [calc.value(sheet, 0, c), c]))
  // Only rows with a number under No count as records, which leaves out blank rows, subtotals and
  // other text below the list.
  const records = Array.from({ length: row }, (_, i) =>
    HEADINGS.map(name => calc.value(sheet, i + 1, at[name])),
  ).filter(([no]) => typeof no === 'number') as [number, string, number, ...unknown[]][]
  const sum = (of: typeof records) => of.reduce((total, [, , amount]) => total + amount, 0)
  const shown = records.map(([no, , , balance, , ...worked]) => [no, balance, ...worked].map(rounded))
  const right = records.map(([no, account, amount, , rate], i) => {
    const isFirst = records.findIndex(each => each[1] === account) === i
    const balance = sum(records.slice(0, i + 1))
    return [no, balance, amount * Number(rate), amount / sum(records), isFirst].map(rounded)
  })
  // In the row order of the statement: the accounts, then the total. Both columns of a row have to
  // give the same sum.
  const sums = [...ACCOUNTS.map(name => sum(records.filter(each => each[1] === name))), sum(records)]
  return {
    shown: [...shown, ...sums.map((_, r) => [1, 2].map(c => calc.value(other, r, c)))],
    right: [...right, ...sums.map(each => [each, each])],
  }
}

function paste({ ctl, cmd, select }: Journal, from: string, to: string, cut: boolean): void {
  // The clip is taken before the selection moves, and has to be set before the paste, which gets
  // only its text.
  const clip = copyRange(ctl.sheet, ctl.calc, ctl.book.clip(ctl.sheet, range(from)), cut)
  ctl.set({ clip })
  select(to)
  cmd.pasteData(clip.text, '')
}

// Each act changes the journal its own way. Pasting records again doubles their numbers, and both
// copies then count.
test.each<[string, (screen: Journal) => unknown]>([
  [
    'a record is deleted in the data form',
    ({ ctl, sheet }) => {
      const cursor = new RecordCursor(ctl, sheet, range(`A1:H${LAST}`))
      cursor.row = 3
      cursor.remove()
    },
  ],
  ['records are pasted again below the others', screen => paste(screen, 'A3:H4', 'A8', false)],
  [
    'a column is cut and goes before the others',
    screen => {
      // The new column pushes Amount from C to D, so the cut takes Amount to the free column A.
      screen.select('A:A')
      screen.cmd.insert('cols')
      paste(screen, 'D:D', 'A:A', true)
    },
  ],
  ['a column is cut and goes behind the others', screen => paste(screen, 'C:C', 'I:I', true)],
  [
    'the whole list moves to columns that have something else',
    screen => {
      // The list will stand above this row, so "May" falls under No and is no record. "June" is no
      // account, so its 7 may enter no sum by account.
      put(screen.book, screen.sheet, [['May', 'June', 7]], 30, 10)
      paste(screen, `A1:H${LAST}`, 'K1', true)
    },
  ],
  ['the whole list moves aside', screen => paste(screen, `A1:H${LAST}`, 'C1', true)],
  [
    'records are pasted into inserted rows',
    ({ cmd, select }) => {
      // The pasted text has no Balance, Tax, Share or First, so the sheet itself has to supply
      // those formulas.
      select('4:5')
      cmd.insert('rows')
      select('A4')
      cmd.pasteData('7\tcash\t5\t\t0.05\n8\trent\t6\t\t0.05', '')
    },
  ],
  [
    'records come right after the first one',
    ({ cmd, select }) => {
      // The record above has the balance =C2, which is no pattern for later rows; the one below it
      // does add to the row before.
      select('3:4')
      cmd.insert('rows')
      select('A3')
      cmd.pasteData('7\tcash\t5\t\t0.05\n8\trent\t6\t\t0.05', '')
    },
  ],
  [
    'a record is typed into inserted cells',
    ({ ctl, cmd, select }) => {
      select('A4:H4')
      cmd.insert('cellsDown')
      // Typed cell by cell into row 4. Balance is passed over and, like the columns after Rate,
      // has to be filled by the sheet.
      for (const [c, text] of ['7', 'cash', '5', null, '0.05'].entries()) {
        if (!text) continue
        ctl.selectCell(3, c)
        ctl.editing.start(text, 'enter')
        ctl.editing.commit('none')
      }
    },
  ],
  [
    'there are subtotals among the records',
    ({ ctl, book, sheet }) => {
      // Subtotals put further amounts into the summed column, but the expected figures count
      // records only, so no amount may count twice.
      const totals = { at: 1, fn: 9, cols: [2], replace: true }
      ctl.apply('never', () => addSubtotals(book, sheet, ctl.calc, range(`A1:H${LAST}`), totals))
    },
  ],
])('all figures are right when %s', async (_what, act) => {
  for (const kind of KINDS) {
    const screen = journal(kind)
    const { book, cmd } = screen
    // Plain data of the book and its cells, so that states can be compared by value.
    const contents = () => [bookToData(book).props, bookToData(book).sheets.map(({ cells }) => cells)]
    const before = contents()
    await act(screen)
    const after = contents()
    const { shown, right } = figures(screen)
    expect(shown, kind).toEqual(right)
    // However many steps the act made, undoing them all has to restore the start, and redoing as
    // many has to restore the result.
    let steps = 0
    for (; book.undo.canUndo(); steps++) cmd.undo()
    expect(contents(), `${kind}, undone`).toEqual(before)
    while (steps--) cmd.redo()
    expect(contents(), `${kind}, done again`).toEqual(after)
  }
})

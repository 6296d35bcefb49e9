// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SheetController } from '../../commands'
import { parseRange, rangeName } from '../../model/address'
import type { PasteMode } from '../../model/clipboard'
import { setNames } from '../../model/names'
import type { CellRecord } from '../../model/records'
import { bookOf, typedIn } from '../../testing/books'
import { screenOf } from '../../testing/screen'
import { onCopyEvent } from './commands'

/** Also on a busy computer, what is copied here is short enough to be in the clipboard at once. */
beforeEach(() => void vi.spyOn(performance, 'now').mockReturnValue(0))
// Gives the real clock back, so that the fixed time does not leak into other tests.
afterEach(() => void vi.restoreAllMocks())

/**
 * Rows as bookOf takes them: plain values, texts that begin with "=" as formulas, whole cell
 * records, or null for an empty cell.
 */
type Rows = Parameters<typeof bookOf>[0]

/**
 * Copies or cuts a range in a workbook of its own and returns the plain text and the HTML that
 * reached the clipboard. `prepare` runs before the selection and the copy, so names, filters or
 * protection set there already count.
 */
function copyFrom(rows: Rows, range: string, type = 'copy', prepare?: (ctl: SheetController) => void) {
  const { ctl, select } = screenOf(bookOf(rows).book)
  prepare?.(ctl)
  select(range)
  const data: Record<string, string> = {}
  const clipboardData = { setData: (kind: string, text: string) => void (data[kind] = text) }
  onCopyEvent(ctl, { type, preventDefault: () => undefined, clipboardData } as unknown as ClipboardEvent)
  return [data['text/plain'], data['text/html']] as const
}

/**
 * Pastes into a second workbook that shares nothing with the first but these two texts. Whatever a
 * formula needs has to come through them.
 */
function pasteInto(at: string, [text, html]: readonly [string, string], mode?: PasteMode, rows: Rows = []) {
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book)
  screen.select(at)
  screen.cmd.pasteData(text, html, mode)
  return { ...screen, book, sheet }
}

const RESULTS = ['لُصقت نتائج بعض الصيغ دون صيغها']

// Each row gives the cells, the range copied, the place of the paste, the cells expected and the
// messages. In "counted from its place", B1 moves down one row, so A1 becomes A2 while $D$1 stays.
// In "over the edge", A2 moves up to A1, and its reference to A1 would need a row 0: #REF!. Cells
// filled by a formula that was not copied arrive as the numbers 2 and 3 without a message, since
// no formula among the copied cells was lost.
test.each<[string, Rows, string, string, Rows, string[]]>([
  ['in the same place', [[100, '=A1*0.19']], 'A1:B1', 'A1', [[100, '=A1*0.19']], []],
  ['counted from its place', [[100, '=A1*$D$1']], 'A1:B1', 'A2', [[], [100, '=A2*$D$1']], []],
  [
    'a formula alone',
    [
      [1, 2],
      [3, '=SUM(A1:A2)&"<"'],
    ],
    'B2',
    'B3',
    [[], [], [null, '=SUM(A2:A3)&"<"']],
    [],
  ],
  ['over the edge', [[1], ['=A1']], 'A2', 'A1', [['=#REF!']], []],
  ['names of its own', [['=LET(x,2,x*3)']], 'A1', 'A1', [['=LET(x,2,x*3)']], []],
  ['another sheet', [[7, "='Sheet 2'!A1+5", '=A1']], 'A1:C1', 'A1', [[7, 5, '=A1']], RESULTS],
  ['their own sheet', [[7, '=Own!A1+5']], 'A1:B1', 'A1', [[7, '=A1+5']], []],
  ['a name', [[7, '=Rate*2', '=A1']], 'A1:C1', 'A1', [[7, 6, '=A1']], RESULTS],
  ['a function of the workbook', [['=Twice(4)']], 'A1', 'A1', [[8]], RESULTS],
  [
    'a formula that fills others',
    [
      ['=SEQUENCE(2)', 5],
      [null, 6],
    ],
    'A1:B2',
    'A1',
    [
      ['=SEQUENCE(2)', 5],
      [null, 6],
    ],
    [],
  ],
  ['a part of what one fills', [['=SEQUENCE(3)']], 'A2:A3', 'A1', [[2], [3]], []],
  ['others filled from a name', [['=SEQUENCE(2)*Rate']], 'A1:A2', 'A1', [[3], [6]], RESULTS],
])('formulas copied to another workbook: %s', (_name, rows, range, at, expected, told) => {
  // Every case gets this setting, and the workbook pasted into has none of it. Rate is 3, so
  // `=Rate*2` arrives as 6, and Twice(4) as 8; the empty 'Sheet 2'!A1 plus 5 gives 5. A reference
  // to Own, the formula's own sheet, merely loses the sheet's name.
  const copied = copyFrom(rows, range, 'copy', ({ book, sheet }) => {
    book.setSheet(sheet.id, { name: 'Own' })
    book.addSheet('Sheet 2')
    setNames(book, { Rate: { ref: '=3' }, Twice: { ref: '=LAMBDA(x,x*2)' } })
  })
  const there = pasteInto(at, copied)
  expect(typedIn(there.sheet)).toEqual(typedIn(bookOf(expected).sheet))
  expect(there.told).toEqual(told)
  // A single undo has to take back formulas and results together.
  there.cmd.undo()
  expect(typedIn(there.sheet)).toEqual(typedIn(bookOf([]).sheet))
})

// 1/4/2026 is 1 April in en-GB but 4 January in en-US. The formula stays as typed where the order
// is the same; in the other workbook the date is rewritten as 2026-04-01, so MONTH gives 4 in
// both.
test('dates in formulas mean the same days in a workbook that reads them in another order', () => {
  const copied = copyFrom([['=MONTH("1/4/2026")']], 'A1', 'copy', ({ book }) =>
    book.setProp('dateOrder', 'en-GB'),
  )
  const pasted = (['en-GB', 'en-US'] as const).map(order => {
    const { book, sheet } = bookOf([])
    book.setProp('dateOrder', order)
    screenOf(book).cmd.pasteData(...copied)
    return sheet.cell(0, 0)?.f
  })
  expect(pasted).toEqual(['=MONTH("1/4/2026")', '=MONTH("2026-04-01")'])
})

// The result 100 * 0.19 = 19 comes alone. No message is due, because values were what was asked
// for.
test('values alone are pasted without formulas', () => {
  const { sheet, told } = pasteInto('A1', copyFrom([[100, '=A1*0.19']], 'A1:B1'), 'values')
  expect([typedIn(sheet), told]).toEqual([[[100, 19]], []])
})

const STAYS = 'ما يُقص من مصنف آخر يبقى فيه أيضًا.'

// Cut formulas go on naming the same cells, so even $A$1 becomes $B$2 when A1 moves to B2. In
// "cells that stay", `=A1+B1` needs A1, which was not cut, and arrives as 7 + 5 = 12; `=C1` needs
// only a cut cell and becomes `=B2`. OFFSET(B1,0,-1) names a cut cell but reads A1 beside it, so
// its result 7 comes instead.
test.each<[string, Rows, string, string, unknown[][], boolean]>([
  ['its own row', [[7, '=A1*2', '=$A$1*3']], 'A1:C1', 'B2', [[7, '=B2*2', '=$B$2*3']], false],
  ['rows cut with it', [[1], [2], ['=SUM(A1:A2)']], 'A1:A3', 'A2', [[1], [2], ['=SUM(A2:A3)']], false],
  ['cells that stay', [[7, 5, '=A1+B1', '=C1']], 'B1:D1', 'A2', [[5, 12, '=B2']], true],
  ['cells that it only points to', [[7, 5, '=OFFSET(B1,0,-1)']], 'B1:C1', 'A2', [[5, 7]], true],
  ['cells that it fills', [['=SEQUENCE(2)'], []], 'A1:A2', 'A2', [['=SEQUENCE(2)']], false],
])(
  'cut formulas come to another workbook with the cells that they need: %s',
  (_name, rows, range, at, pasted, hasResults) => {
    const { sheet, told } = pasteInto(at, copyFrom(rows, range, 'cut'))
    // Empty cells and then empty rows are dropped, so the expected lists show what arrived and not
    // where.
    const cells = typedIn(sheet).map(row => row.filter(v => v !== null))
    expect(cells.filter(row => row.length)).toEqual(pasted)
    // RESULTS holds a single text and reads as that text inside the template: both notices come as
    // one message.
    expect(told).toEqual([hasResults ? `${STAYS} ${RESULTS}` : STAYS])
  },
)

// The filter hides the row of "b", so the rows of the cut are no longer a whole block: sheet rows
// 2 and 4 arrive as 1 and 2. `=B4*2` reads its own row and becomes `=B2*2`. `=D2+B4` also reads
// another row, so it comes as its result, 1 + 3 = 4.
test('a formula that is cut among rows in view comes along only where it needs its own row', () => {
  const rows: Rows = [
    ['h'],
    ['a', 1, '=B2*2', '=B2'],
    ['b', 5, '=B3*2', '=D2+B3'],
    ['a', 3, '=B4*2', '=D2+B4'],
  ]
  const copied = copyFrom(rows, 'A2:D4', 'cut', ({ book, sheet }) => {
    const range = { top: 0, left: 0, bottom: 3, right: 0 }
    book.setSheet(sheet.id, { filter: { range, criteria: { 0: ['a'] } } })
  })
  expect(typedIn(pasteInto('A1', copied).sheet)).toEqual([
    ['a', 1, '=B1*2', '=B1'],
    ['a', 3, '=B2*2', 4],
  ])
})

// The cells that are pasted over are bold percentages, numbers and a filled text cell, so a format
// left behind would show.
test('what is pasted over cells of another workbook is what was copied, whatever stood there', () => {
  const percent: CellRecord = { v: 0.12, s: { fmt: '0%', b: true } }
  const there: Rows = [
    [percent, percent, percent],
    [{ v: 1519.68, s: { fmt: '#,##0.00' } }, { v: 'x', s: { fmt: '@', fill: '#ffee00' } }, percent],
  ]
  const rows: Rows = [
    [5, 12.5, { v: 0.2, s: { fmt: '0.0%' } }],
    [4100, 7, { v: 1234.5, s: { fmt: '#,##0.00' } }],
  ]
  // Each call pastes into a fresh workbook, so the modes do not affect one another.
  const cells = (mode: PasteMode) => {
    const { sheet } = pasteInto('A1', copyFrom(rows, 'A1:C2'), mode, there)
    return [0, 1].map(r => [0, 1, 2].map(c => sheet.cell(r, c)))
  }
  // A plain number is expected as a record without any style: pasting all removes the old format
  // as well as the old value.
  const numbers = rows.map(row => row.map(cell => (typeof cell === 'number' ? { v: cell } : cell)))
  expect(cells('all')).toEqual(numbers)
  expect(cells('values').map(row => row.map(cell => cell?.v))).toEqual([
    [5, 12.5, 0.2],
    [4100, 7, 1234.5],
  ])
  // With values alone, a number copied without a format takes on the 0% and bold that stood there.
  // The third brings 0.0%, which replaces the 0%, while the bold stays.
  expect(cells('values')[0].map(cell => cell?.s)).toEqual([percent.s, percent.s, { fmt: '0.0%', b: true }])
})

// The same three cells as other programs write them: 5, 20% and an empty one.
test.each([
  ['LibreOffice', '<table><tr><td sdval="5">5<td sdval="0.2" sdnum="1033;0;0%">20%<td>'],
  [
    'Excel',
    '<meta name=ProgId content=Excel.Sheet><table><tr><td class=xl65>5<td class=xl66>20%<td></table>',
  ],
  ['Google Sheets', '<table data-sheets-root="1"><tr><td>5<td>20%<td></table>'],
])('a number of %s is no percentage because one stood there', (_name, html) => {
  const percent = { v: 0.12, s: { fmt: '0%', b: true } }
  const cells = (mode: PasteMode) => {
    const { sheet } = pasteInto('A1', ['5\t20%\t', html], mode, [[percent, percent, percent]])
    return [0, 1, 2].map(c => sheet.cell(0, c))
  }
  const others = [{ ...percent, v: 0.2 }, { s: percent.s }]
  // Pasting all takes the percent format off the 5, or it would show as 500%, but leaves it bold.
  // The 20% becomes 0.2, and the empty cell loses only its value.
  expect(cells('all')).toEqual([{ v: 5, s: { b: true } }, ...others])
  // With values alone, the 5 does keep the 0% that it is pasted over.
  expect(cells('values')).toEqual([{ ...percent, v: 5 }, ...others])
})

test('a formula has the format that its result comes with', () => {
  const shown = (f: string, fmt: string): CellRecord => ({ f, s: { fmt } })
  const rows: Rows = [[shown('=46024', 'd/m/yyyy'), shown('=0.19', '0%')]]
  const { sheet } = pasteInto('A1', copyFrom(rows, 'A1:B1'))
  expect([0, 1].map(c => sheet.cell(0, c))).toEqual(rows[0])
  // SEQUENCE fills A1 and A2. Only the formula's cell gets a record; the filled one gets none, not
  // even for its format, as it looks like the formula's cell anyway.
  const days = shown('=SEQUENCE(2,1,46024)', 'd/m/yyyy')
  const filled = pasteInto('A1', copyFrom([[days]], 'A1:A2')).sheet
  expect([0, 1].map(r => filled.cell(r, 0))).toEqual([days, undefined])
})

test('a hidden formula stays hidden, and rows that a filter hides stay as they are', () => {
  const secret = copyFrom([[{ f: '=1+1', s: { hiddenF: true } }]], 'A1', 'copy', ({ book, sheet }) =>
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } }),
  )
  expect(secret[1]).not.toContain('1+1')
  // This cell is unlocked as well, yet cutting it must not give the formula away either.
  const unlocked = { f: '=1+1', s: { hiddenF: true, unlocked: true } }
  const cut = copyFrom([[unlocked]], 'A1', 'cut', ({ book, sheet }) =>
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } }),
  )
  expect(cut[1]).not.toContain('1+1')

  const { ctl, cmd, select, book, sheet } = pasteInto('F1', ['', ''], 'all', [['h'], ['a'], ['b'], ['a']])
  const range = { top: 0, left: 0, bottom: 3, right: 0 }
  book.setSheet(sheet.id, { filter: { range, criteria: { 0: ['a'] } } })
  select('C2')
  cmd.pasteData(
    ...copyFrom(
      [
        [1, '=A1'],
        [2, '=A2'],
      ],
      'A1:B2',
    ),
  )
  // Row 3 is hidden by the filter, so the two copied rows land in rows 2 and 4. The formula `=A2`
  // from B2 goes to D4, two rows down and two columns right, and reads `=C4`; D3 stays untouched.
  expect([1, 2, 3].map(r => sheet.cell(r, 3)?.f)).toEqual(['=C2', undefined, '=C4'])
  expect(ctl.sheet).toBe(sheet)
})

// An attribute counts only as one cell's place followed by a formula, or as the place of a formula
// already brought. None of these is either, so the 5 shown in the cell is pasted.
test.each([
  ['no place', '=A1*2', 5],
  ['no formula', 'B1', 5],
  ['another attribute', 'B1:B2=A1', 5],
])('what a page writes in the place of a formula is none: %s', (_name, data, value) => {
  const html = `<table><tr><td data-gridmont-formula="${data}">5</table>`
  expect(pasteInto('A1', ['5', html]).sheet.cell(0, 0)).toEqual({ v: value })
})

test('a heading over several columns stays one cell for others', () => {
  const copied = copyFrom([['Visits'], [1, '=A2+1']], 'A1:B2', 'copy', ({ book, sheet }) =>
    book.merge(sheet, parseRange('A1:B1')!),
  )
  // Three cells for a 2 by 2 range: the merged heading is written once, with the two cells of the
  // second row.
  expect(copied[1].match(/<td/g)).toHaveLength(3)
  const { sheet } = pasteInto('C3', copied)
  // Although the first row has one cell fewer, the formula still lands in the right column: B2
  // goes to D4, and A2 in it becomes C4.
  expect([sheet.mergeList().map(rangeName), sheet.cell(3, 3)?.f]).toEqual([['C3:D3'], '=C4+1'])
})

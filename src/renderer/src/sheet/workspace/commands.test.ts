/*
 * Runs the commands of a sheet, its cell editing and its movements on a test screen, and checks
 * what they leave in the workbook. A typical test makes a book from typed rows, selects by
 * address, acts, and compares typed values, merged areas, rules or heights, often again after an
 * undo. Notices collect in told. Answers for forms are queued before the command that asks, and
 * the test then waits for settled before it looks. One group stretches a step over several time
 * slices while others write, and compares the two windows at the end.
 */
import { describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { type Direction, jump, moveActive, rangeSelection, type SheetCommands, span } from '../commands'
import { closeBrackets } from '../commands/entryWriting'
import { parseRange, rangeName } from '../model/address'
import { bookToData } from '../model/bookData'
import { copyRange, pasteClip } from '../model/clipboard'
import { fillSeries } from '../model/filling'
import { setNames } from '../model/names'
import { shiftCells } from '../model/positions'
import type { CellRecord } from '../model/records'
import { Workbook } from '../model/workbook'
import { bookOf, put, TYPED_VALUES, type Typed, typedIn } from '../testing/books'
import { sortRange } from '../testing/lists'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'
import { chartHere, dataRange } from '../tools/objects'
import { insertTranslation } from '../tools/proofing/cellTexts'

/**
 * Many tests filter this list by pen, which hides row 3 with the price 1 between two visible rows.
 * The prices are out of order, so a sort has something to move.
 */
const LIST: Typed[][] = [
  ['item', 'price'],
  ['pen', 3],
  ['ink', 1],
  ['pen', 2],
]
/**
 * Rows and columns of the result count from 0, so A2 has top 1. An address that cannot be read
 * would make the test fail where the range is used.
 */
const range = (text: string) => parseRange(text)!
const SERIES = { byRows: false, type: 'linear', unit: 'day', step: 1, stop: null } as const
/**
 * A timer fires after the promise callbacks that are already waiting, so form answers and checks
 * that resolve at once have been dealt with by then.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))

/**
 * Makes a new workbook on each call, so no test sees what another has written.
 */
function open(rows: Typed[][] = LIST) {
  const { book, sheet } = bookOf(rows)
  return { book, sheet, ...screenOf(book) }
}

describe('the gate', () => {
  // Taking the protection off through setSheet is in the list too: a protected sheet must not be
  // opened by the general way of setting its fields.
  const REFUSED: [string, (cmd: SheetCommands) => unknown][] = [
    ['merge', cmd => cmd.merge('center')],
    ['insert', cmd => cmd.insert('rows')],
    ['remove', cmd => cmd.remove('cellsUp')],
    ['resize', cmd => cmd.resize('cols', [0], 99)],
    ['hide', cmd => cmd.hide('rows', true)],
    ['sort', cmd => cmd.sort(true)],
    ['removeDuplicates', cmd => cmd.removeDuplicates()],
    ['clear', cmd => cmd.clear('all')],
    ['setStyle', cmd => cmd.setStyle({ b: true })],
    ['pasteData', cmd => cmd.pasteData('1\t2\n3\t4', '')],
    ['setSheet', cmd => cmd.setSheet({ protect: null })],
  ]
  test.each(REFUSED)('refuses %s on a protected sheet, with one notice', async (_name, act) => {
    const { book, sheet, cmd, told, select } = open()
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
    // Taken after the protection is set, so the comparison covers the command alone, and the whole
    // book rather than just the selected cells.
    const before = bookToData(book)
    select('A2:B4')
    act(cmd)
    await settled()
    expect(bookToData(book)).toEqual(before)
    // Exactly one notice: a command that passes the gate more than once on its way must not
    // complain each time.
    expect(told).toEqual(['ورقة محمية'])
  })

  test('an allowed sort moves all or nothing', () => {
    const { book, sheet, cmd, select } = open()
    // Row 4 stays locked although sorting is allowed. Prices 3, 1, 2 in ascending order would need
    // that row as well, so not even the two unlocked rows may change places.
    book.styleCells(sheet, range('A2:B3'), { unlocked: true })
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: ['sort', 'formatCells'] } })
    select('B2')
    cmd.sort(false)
    expect(typedIn(sheet)).toEqual(LIST)
  })

  test('the answer of a form is tested again', async () => {
    const { book, sheet, cmd, answers, told } = open()
    answers.push({ size: '99' })
    cmd.askSize('cols')
    // The form was opened while the sheet was still free, and the protection comes before its
    // answer is handled. The width of 99 must therefore be refused at that later moment.
    book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
    await settled()
    expect([sheet.cols.size, told]).toEqual([0, ['ورقة محمية']])
  })

  test('each command is one undo step, however quickly they follow', async () => {
    const { book, ctl, cmd, select } = open()
    // Holds the state before the first command and then the one after each, so states[i] is what
    // undoing command i has to bring back.
    const states = [bookToData(book)]
    const commands = [
      () => ctl.editing.start('x', 'enter') && ctl.editing.commit('none'),
      () => cmd.setStyle({ b: true }),
      () => cmd.sort(true),
      () => cmd.merge('across'),
      () => cmd.insert('rows'),
      () => cmd.addSheet(),
    ]
    for (const command of commands) {
      select('A2:B4')
      // A command may return a promise, as a sort can, and its state must not be recorded before
      // it is done.
      await command()
      states.push(bookToData(book))
    }
    // The last state is the present one, so it is left out, and each undo is compared with the one
    // before, going backwards. Two commands merged into one step would skip a state and fail here.
    for (const state of states.slice(0, -1).toReversed()) {
      cmd.undo()
      expect(bookToData(book)).toEqual(state)
    }
  })
})

describe('an edit', () => {
  // Brackets inside quoted text or a quoted sheet name do not count: the second case has four
  // opening ones, but just those of IF and LEN get a partner. An unfinished text and an entry
  // without an equals sign are left alone.
  test.each([
    ['=SUM(A1', '=SUM(A1)'],
    ['=IF(A1,"(",LEN(\'a (b\'!A1', '=IF(A1,"(",LEN(\'a (b\'!A1))'],
    ['=LEN("open', '=LEN("open'],
    ['(note', '(note'],
  ])('closes the brackets of %s', (typed, stored) => {
    expect(closeBrackets(typed)).toBe(stored)
  })

  test('goes to the cell where it began, whatever is selected or shown by then', () => {
    const { book, sheet, ctl, select } = open()
    const other = book.addSheet('other')
    select('C2')
    ctl.editing.start('=1+', 'enter')
    ctl.editing.point(range('B2'), 'click')
    // The drag replaces the reference that the click put in, so the text ends in B2:B3 and not in
    // both.
    ctl.editing.point(range('B2:B3'), 'drag')
    select('A:A')
    ctl.showSheet(other)
    // Nothing here calls commit. Selecting elsewhere and changing sheets has to finish the edit in
    // C2 of the first sheet and leave the other one empty.
    expect([sheet.cell(1, 2), book.sheet(other)!.cells.size]).toEqual([{ f: '=1+B2:B3' }, 0])
  })

  test.each<[string, number, number, unknown[][]]>([
    [
      'inserts rows above',
      0,
      1,
      [
        [null, null],
        ['a', null],
        ['b', '=A3'],
        ['c', null],
      ],
    ],
    ['deletes its row', 1, -1, [['a'], ['c']]],
  ])('stays with its row, or goes nowhere else, when another window %s', (_name, at, count, expected) => {
    // The edit is open in one window while the other shifts the rows. With a row inserted above,
    // B2 becomes B3 and the typed =A2 becomes =A3. If its row is deleted, the text must not land
    // in the row that moves up.
    const { here, there } = twoWindows([['a'], ['b'], ['c']])
    const { ctl, select } = screenOf(here.book)
    select('B2')
    ctl.editing.start('=A2', 'enter')
    shiftCells(there.book, there.sheet, 'rows', at, count)
    ctl.editing.commit()
    expect(typedIn(there.sheet)).toEqual(expected)
  })

  test('waits for a check, and is recorded once', async () => {
    const { book, sheet } = bookOf()
    const steps: unknown[] = []
    const answers: ('retry' | 'accept')[] = ['retry', 'accept']
    const { ctl, active } = screenOf(book, {
      commitChecks: [async () => answers.shift()!],
      onStep: [(_, step) => steps.push(step)],
    })
    ctl.editing.start('x', 'enter')
    ctl.editing.commit()
    await settled()
    // The first answer was retry, so the edit is still open with its text, and no cell has been
    // written.
    expect([ctl.editing.edit?.text, sheet.cells.size]).toEqual(['x', 0])
    // Forgets what was recorded up to here, so the list below shows what the accepted commit alone
    // adds.
    steps.length = 0
    ctl.editing.commit()
    await settled()
    expect([typedIn(sheet), active(), steps]).toEqual([[['x']], 'A2', [{ kind: 'enter', text: 'x' }]])
  })
})

describe('moving', () => {
  // Within a selection the active cell goes round and comes back to its start. A selection that is
  // just one merged area counts as a single cell, so B2:C3 is left for B4. Inside a larger one the
  // area is visited once: from D2 to the right comes D3, as B3 and C3 belong to B2.
  test.each<[string, string, Direction, string]>([
    ['B2:C3', '', 'down', 'B3 C2 C3 B2'],
    ['B2:C3', '', 'left', 'C3 B3 C2 B2'],
    ['B2:C3', 'B2:C3', 'down', 'B4 B5'],
    ['A2', 'B2:C3', 'right', 'B2 D2'],
    ['B2:D3', 'B2:C3', 'right', 'D2 D3 B2'],
    ['B2:D3', 'B2:C3', 'up', 'D3 D2 B2'],
  ])('in %s with %s merged, %s', (selected, merged, direction, cells) => {
    const { book, sheet, ctl, select, active } = open([])
    if (merged) book.merge(sheet, range(merged))
    select(selected)
    // Moves once for each expected address, so the length of the list decides how many steps are
    // taken.
    const visited = cells.split(' ').map(() => {
      moveActive(ctl, direction)
      return active()
    })
    expect(visited.join(' ')).toBe(cells)
  })

  // Column A is filled in rows 1, 2 and 5. A jump goes to the end of the filled block, from there
  // to the next filled cell, and with none left to the edge of the sheet, row 1048576 or column
  // XFD.
  test.each<[string, Direction, string]>([
    ['A1', 'down', 'A2'],
    ['A2', 'down', 'A5'],
    ['A5', 'down', 'A1048576'],
    ['A1048576', 'up', 'A5'],
    ['A1', 'right', 'XFD1'],
    ['C3', 'up', 'C1'],
  ])('a jump from %s %s', (from, direction, to) => {
    const { ctl } = open([[1], [2], [], [], [3]])
    const { r, c } = jump(ctl, { r: range(from).top, c: range(from).left }, direction)
    expect(rangeName({ top: r, left: c, bottom: r, right: c })).toBe(to)
  })
})

// The label is stored in the top cell of A2:A4 and has to move to the first row that remains.
// Without rows 1 to 3 one cell is left, which keeps the label but is no merged area any more.
// Deleting column A takes the whole area, and the label goes with it.
test.each<[string, 'rows' | 'cols', unknown[][], string]>([
  [
    'A2',
    'rows',
    [
      ['x', 'y'],
      ['label', 2],
      [null, 3],
    ],
    'A2:A3',
  ],
  ['A1:A3', 'rows', [['label', 3]], ''],
  ['A1', 'cols', [['y'], [1], [2], [3]], ''],
])('a merged area without %s keeps its contents', (selected, axis, left, merged) => {
  const { book, sheet, cmd, select } = open([
    ['x', 'y'],
    ['label', 1],
    [null, 2],
    [null, 3],
  ])
  book.merge(sheet, range('A2:A4'))
  select(selected)
  cmd.remove(axis)
  expect([typedIn(sheet), sheet.mergeList().map(rangeName).join()]).toEqual([left, merged])
  // The undo has to restore the label in its old row and the merged area with all three rows.
  cmd.undo()
  expect([typedIn(sheet)[1], sheet.mergeList().map(rangeName)]).toEqual([['label', 1], ['A2:A4']])
})

test('the fill handle repeats merged areas whole', () => {
  const { book, sheet, cmd } = open([['a'], [null], [3], [4], [5]])
  book.merge(sheet, range('A1:A2'))
  // Three cells follow the two merged ones. A3:A4 has room for the whole area, while A5 gets the
  // value but is not merged, since half an area would reach past the filled range.
  cmd.fillRange(range('A1:A2'), range('A1:A5'))
  expect([typedIn(sheet).flat(), sheet.mergeList().map(rangeName).sort()]).toEqual([
    ['a', null, 'a', null, 'a'],
    ['A1:A2', 'A3:A4'],
  ])
})

// A rule that is carried to cells beside its own grows, as from A3:C3 to A3:F3. Elsewhere a second
// one appears, written for its own first cell. Filling A4:A5 back to row 1 repeats the pair
// upwards, so of the new cells it is A2 that takes after A4.
test.each<[string, string, (cmd: SheetCommands, select: (text: string) => void) => void, string]>([
  [
    'filled down',
    'A3:C3',
    (cmd, select) => [select('C3:C5'), cmd.fill('down')],
    'A3:C3 =A3<$B$1, C4:C5 =C4<$B$1',
  ],
  ['filled on', 'A3:C3', cmd => cmd.fillRange(range('C3'), range('C3:F3')), 'A3:F3 =A3<$B$1'],
  [
    'filled back',
    'A4:C4',
    cmd => cmd.fillRange(range('A4:A5'), range('A1:A5')),
    'A4:C4 =A4<$B$1, A2 =A2<$B$1',
  ],
  [
    'painted',
    'A3:C3',
    (cmd, select) => [select('C3'), cmd.togglePainter(), select('E5:F5'), cmd.applyPainter()],
    'A3:C3 =A3<$B$1, E5:F5 =E5<$B$1',
  ],
])('conditional formats go along with cells that are %s', (_name, on, act, left) => {
  const { book, sheet, cmd, select } = open([[1], [2], [3, 4, 5], [6, 7, 8], [9]])
  // The formula of a rule is written for the first cell of its range, and top counts from 0, hence
  // the 1 added for the row number.
  const rule = { id: 'few', kind: 'formula', a: `=A${range(on).top + 1}<$B$1`, range: range(on) } as const
  book.setSheet(sheet.id, { cond: [rule] })
  const said = () => (sheet.field('cond') ?? []).map(({ range, a }) => `${rangeName(range)} ${a}`).join(', ')
  act(cmd, select)
  expect(said()).toBe(left)
  cmd.undo()
  expect(said()).toBe(`${on} ${rule.a}`)
})

test('a month that is put in before the total, and filled from the one before, is in the total', () => {
  const { book, sheet, cmd, select } = open([
    ['cost', 1, '=B1+1', 'all'],
    ['rent', '=B$1*5', '=C$1*5', '=SUM(B2:C2)'],
    ['travel', '=B$1*2', '=C$1*2', '=SUM(B3:C3)'],
  ])
  // Puts an empty column D between the last month and the total, which moves to E. It lies just
  // outside B2:C2, so the sums can take it in when it is filled.
  shiftCells(book, sheet, 'cols', 3, 1)
  select('C1:D3')
  // C1:D3 is filled from its first column. The sums in E then reach to D, though the command did
  // not touch column E itself.
  cmd.fill('right')
  expect(typedIn(sheet).map(row => row.slice(3))).toEqual([
    ['=C1+1', 'all'],
    ['=D$1*5', '=SUM(B2:D2)'],
    ['=D$1*2', '=SUM(B3:D3)'],
  ])
})

test('the entries of a list go along with cells that are filled', () => {
  const { book, sheet, cmd, select } = open([['x', 1], ['y']])
  book.setSheet(sheet.id, { validations: [{ type: 'list', a: 'x,y', range: range('A1:A2') }] })
  const said = () => sheet.field('validations')?.map(each => rangeName(each.range))
  cmd.fillRange(range('A1:B2'), range('A1:B5'))
  expect(said()).toEqual(['A1:A5'])
  // Takes A1 into B1:C1, so the entries of A1 alone go there, as a range of their own beside
  // A1:A5.
  select('A1:C1')
  cmd.fill('right')
  expect(said()).toEqual(['A1:A5', 'B1:C1'])
  cmd.undo()
  cmd.undo()
  expect(said()).toEqual(['A1:A2'])
  // A3 has no entries, so the pattern of three rows would repeat 299 times down to row 900, each
  // time as a separate piece. Instead of that many, the list keeps its old range.
  cmd.fillRange(range('A1:A3'), range('A1:A900'))
  expect(said()).toEqual(['A1:A2'])
})

test('rules that cover a list by pieces are one after a sort, and those of a single record go along with it', async () => {
  const { book, sheet, cmd, select } = open([['Hours'], [3], [1], [2], [4]])
  // Three rules that say the same of different rows, in no particular order. Together they cover
  // A2:A5, so sorting inside that area must give one range and not a piece for each record.
  const pieces = ['A4:A5', 'A2', 'A3'].map(on => range(on))
  const few = pieces.map((on, i) => ({
    id: `few${i}`,
    kind: 'formula' as const,
    a: `=A${on.top + 1}<$B$1`,
    range: on,
  }))
  // This one belongs to the record with the 1 in A3. In ascending order that record becomes the
  // first, so the rule must end at A2, with its formula turned from A3 to A2.
  const own = { id: 'own', kind: 'formula' as const, a: '=A3>0', range: range('A3') }
  book.setSheet(sheet.id, {
    cond: [...few, own],
    validations: pieces.map(on => ({ type: 'list' as const, a: '1,2', range: on })),
  })
  select('A3')
  await cmd.sort(false)
  expect(sheet.field('cond')?.map(({ range, a }) => `${rangeName(range)} ${a}`)).toEqual([
    'A2:A5 =A2<$B$1',
    'A2 =A2>0',
  ])
  expect(sheet.field('validations')?.map(each => rangeName(each.range))).toEqual(['A2:A5'])
})

test('the rows of a long list are as tall as their texts after a sort, but for those that somebody has given a height', async () => {
  const wrapped = (v: string): CellRecord => ({ v, s: { wrap: true } })
  // The first two of 600 records have three lines of text, the others one.
  const records = Array.from({ length: 600 }, (_, i) => [i, wrapped(i < 2 ? 'one\ntwo\nthree' : 'x')])
  const { book, sheet, cmd, select } = open([['No.', 'Notes'], ...records])
  select('B2:B3')
  cmd.setStyle({ va: 'top' })
  const [usual, tall] = [sheet.usualHeight, sheet.rowHeight(1)]
  // Row index 300 gets its height by hand. That height belongs to the row and not to the record in
  // it, so it must still be 30 when another record has moved there.
  book.setRowHeight(sheet, [300], 30)
  const heights = () => [1, 2, 300, 599, 600].map(r => sheet.rowHeight(r))
  const before = heights()
  select('A2')
  // In descending order the two tall records go to the end, indexes 599 and 600, and the rows they
  // leave must shrink to the usual height.
  await cmd.sort(true)
  expect([tall > usual, before, heights()]).toEqual([
    true,
    [tall, tall, 30, usual, usual],
    [usual, usual, 30, tall, tall],
  ])
  cmd.undo()
  expect(heights()).toEqual(before)
})

test('rows stay as tall as the notes beside a list that is sorted', async () => {
  const note = (v: string): CellRecord => ({ v, s: { wrap: true } })
  const notes = [note('one\ntwo'), note('x')]
  // The empty column C parts the notes in D from the list in A and B. The sort therefore swaps the
  // two records but not the notes, and the rows must keep the heights that the notes need.
  const { sheet, cmd, select } = open([['No.', 'Name'], ...notes.map((each, i) => [i, 'a', null, each])])
  select('D2')
  cmd.setStyle({ va: 'top' })
  const heights = () => [1, 2].map(r => sheet.rowHeight(r))
  const before = heights()
  select('A2')
  await cmd.sort(true)
  expect([sheet.cell(1, 0)?.v, before[0] > before[1], heights()]).toEqual([1, true, before])
})

test('rules side by side go along with their records where one rule would fall into too many parts', async () => {
  // The sine scatters the numbers in the same way on every run, so the 350 records called mine,
  // which start out together, end up spread over the whole list.
  const records = Array.from({ length: 900 }, (_, i) => [
    Math.round(1e6 * Math.sin(i * i)),
    i < 350 ? 'mine' : 'other',
  ])
  const { book, sheet, cmd, select } = open([['No.', 'Whose'], ...records])
  // Two equal rules of 175 rows each cover exactly the records called mine.
  const validations = ['A2:A176', 'A177:A351'].map(on => ({
    type: 'list' as const,
    a: '1,2',
    range: range(on),
  }))
  book.setSheet(sheet.id, { validations })
  select('A3')
  await cmd.sort(false)
  // Lists the rows that the rules cover after the sort: there must be 350 of them, and none may
  // hold a record of somebody else.
  const rows = sheet.field('validations')!.flatMap(({ range: { top, bottom } }) => span(top, bottom))
  expect([rows.length, new Set(rows.map(r => sheet.cell(r, 1)?.v))]).toEqual([350, new Set(['mine'])])
})

test('after a word was taken back and typed anew, Enter still leads to where the record began', () => {
  const { ctl, cmd, select } = screenOf(bookOf([['Code', 'Name', 'Stock']]).book)
  select('A2')
  const type = (word: string, move: 'tab' | 'enter') => {
    ctl.editing.start(word, 'enter')
    ctl.editing.commit(move)
  }
  type('x1', 'tab')
  type('wrong', 'tab')
  // Taking the word back also returns to B2, since the next word is expected there. The row begun
  // in A2 must be remembered throughout, so that Enter after the stock goes to A3 and not to C3.
  cmd.undo()
  type('right', 'tab')
  type('5', 'enter')
  expect(ctl.sel.active).toMatchObject({ r: 2, c: 0 })
  expect(ctl.sheet.cell(1, 1)?.v).toBe('right')
})

test('after a sort was undone, the next one takes the whole list, also the rows that had stayed in place', () => {
  const { sheet, ctl, cmd } = open([['n'], [2], [1], [3]])
  ctl.selectCell(0, 0)
  // The 3 is in its right place from the start, so the first sort and its undo change rows 2 and 3
  // alone. If the next sort took its area from those, row 4 would be left out.
  cmd.sort(false)
  cmd.undo()
  cmd.sort(true)
  expect(typedIn(sheet).flat()).toEqual(['n', 3, 2, 1])
})

test('a sort leaves a formula that fills several rows in its place, or is refused', () => {
  // The formula in B2 spills over B2:B4, the very rows that the sort would rearrange. Here that
  // leads to the refusal: the cells stay as typed, and one notice is given.
  const { sheet, cmd, told, select } = open([['K', 'S', 'T'], [3, '=SEQUENCE(3)'], [1], [2]])
  const before = typedIn(sheet)
  select('A3')
  cmd.sort(false)
  expect([typedIn(sheet), told]).toEqual([before, ['فرز']])
})

test('a part of what a formula spills is copied as values, and the whole as the formula', () => {
  const { book, sheet, ctl, select } = open([['=SEQUENCE(3)']])
  for (const [from, to] of [
    ['A2:A3', 'C1'],
    ['A1:A3', 'D1'],
  ]) {
    // A2:A3 lacks the cell with the formula, so the numbers 2 and 3 are all there is to paste.
    // A1:A3 has it, so D1 gets the formula, and the cells below stay untyped because it spills
    // into them again.
    ctl.set({ clip: copyRange(sheet, ctl.calc, range(from), false) })
    select(to)
    pasteClip(book, ctl.calc, ctl.state.clip!, sheet, range(to))
  }
  expect(typedIn(sheet)).toEqual([
    ['=SEQUENCE(3)', null, 2, '=SEQUENCE(3)'],
    [null, null, 3, null],
  ])
})

test('what a formula spills belongs to the block that keys and charts take', () => {
  // Two cells are typed, but the results fill A2:A41. The jump must therefore end at row index 40,
  // and the range for a chart must include them with the title.
  const { ctl, select } = open([['Title'], ['=SEQUENCE(40)']])
  select('A30')
  const from = jump(ctl, { r: 1, c: 0 }, 'down')
  expect([from.r, chartHere(ctl).range, dataRange(ctl)]).toEqual([40, 'A1:A41', 'A1:A41'])
})

// Each case acts on B2:B4 and gives the prices expected from row 2 on, where the hidden row 3 must
// keep its 1. Formulas still follow their own row, so Ctrl+Enter gives =A2 and =A4. A series
// counts visible cells, 3 and then 4. Three rows are selected for Insert Rows but two are visible,
// so two come in. Deleting cells and merging change nothing at all, since the hidden row lies in
// between.
test.each<[string, (screen: ReturnType<typeof open>) => unknown, unknown[]]>([
  ['Clear', ({ cmd }) => cmd.clear('contents'), [null, 1, null]],
  ['Fill', ({ cmd }) => cmd.fillRange(range('B2'), range('B2:B4')), [3, 1, 3]],
  [
    'Ctrl+Enter',
    ({ ctl }) => ctl.editing.start('=A2', 'enter') && ctl.editing.commit('down', true),
    ['=A2', 1, '=A4'],
  ],
  ['Delete Rows', ({ cmd }) => cmd.remove('rows'), [1]],
  ['Delete Cells', ({ cmd }) => cmd.remove('cellsUp'), [3, 1, 2]],
  ['Merge Cells', ({ cmd }) => cmd.merge('merge'), [3, 1, 2]],
  [
    'a series',
    ({ book, ctl: { sheet, calc, filteredOf }, ctl }) =>
      fillSeries(book, sheet, calc, range('B2:B4'), SERIES, filteredOf.call(ctl)),
    [3, 1, 4],
  ],
  [
    'Text to Columns',
    async ({ cmd, book, sheet, select, answers }) => {
      put(book, sheet, [['a b'], ['c d'], ['e f']], 1)
      // The new texts need a filter of their own, one that hides c d in row 3. That row must not
      // be split, so its price remains in column B.
      book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: { 0: ['a b', 'e f'] } } })
      answers.push({ separator: ' ' })
      select('A2:A4')
      cmd.textToColumns()
      await settled()
    },
    ['b', 1, 'f'],
  ],
  [
    'Remove Duplicates',
    ({ cmd, book, sheet, select }) => {
      // All prices are equal, so the item tells the records apart. The second pen goes, and the
      // hidden ink stays.
      put(
        book,
        sheet,
        [
          ['pen', 3],
          ['ink', 3],
          ['pen', 3],
        ],
        1,
      )
      select('A2')
      cmd.removeDuplicates()
    },
    [3, 3],
  ],
  [
    'Paste',
    ({ ctl, cmd, select }) => {
      // The copied cell and the pasted text agree on 3. One cell is repeated over the whole
      // selection, but for the hidden row.
      ctl.set({ clip: copyRange(ctl.sheet, ctl.calc, range('B2'), false) })
      select('B2:B4')
      cmd.pasteData('3', '')
    },
    [3, 1, 3],
  ],
  [
    'a translation',
    ({ book, sheet, ctl }) => {
      // Words replace the prices here. The translation has two lines for three cells, so the
      // second line belongs to the nib in row 4 and not to the hidden ink.
      put(book, sheet, [['pen'], ['ink'], ['nib']], 1, 1)
      insertTranslation(ctl, 'stylo\nplume')
    },
    ['stylo', 'ink', 'plume'],
  ],
  ['Insert Rows', ({ cmd }) => cmd.insert('rows'), [null, null, 3, 1, 2]],
])('%s leaves the rows that a filter hides', async (_name, act, prices) => {
  const screen = open()
  screen.book.setSheet(screen.sheet.id, { filter: { range: range('A1:B4'), criteria: { 0: ['pen'] } } })
  screen.select('B2:B4')
  // Some cases wait for a form or may return a promise, and awaiting the others does no harm.
  await act(screen)
  expect(
    typedIn(screen.sheet)
      .slice(1)
      .map(row => row[1]),
  ).toEqual(prices)
})

test.each<[string, (screen: ReturnType<typeof open>) => unknown]>([
  ['a colour', ({ cmd }) => cmd.setStyle({ fill: '#ff0000' })],
  ['borders', ({ cmd }) => cmd.borders('all')],
  ['unlocking', ({ cmd }) => cmd.review.lockCell()],
  [
    'the format painter',
    ({ book, sheet, cmd, select }) => {
      book.styleCells(sheet, range('A1'), { b: true })
      select('A1')
      cmd.togglePainter()
      select('B2:B4')
      cmd.applyPainter()
    },
  ],
])('%s leaves the rows that a filter hides', (_name, act) => {
  const screen = open()
  const { book, sheet, select } = screen
  book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: { 0: ['pen'] } } })
  select('B2:B4')
  act(screen)
  // A style of any kind counts as a change: rows 2 and 4 must have one, and the hidden row 3 none.
  expect([1, 2, 3].map(r => !!sheet.cell(r, 1)?.s)).toEqual([true, false, true])
})

test('a height that is drawn for several rows leaves those that a filter hides', () => {
  const { book, sheet, cmd } = open()
  book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: { 0: ['pen'] } } })
  cmd.resize('rows', [1, 2, 3], 50)
  // The hidden row still answers with the usual 22, so it has its old height when the filter is
  // taken off.
  expect([1, 2, 3].map(r => sheet.rowHeight(r))).toEqual([50, 22, 50])
})

test('a list without its titles has no filter, and all its records', () => {
  const { book, sheet, ctl, cmd, select } = open()
  const filter = { range: range('A1:B4'), criteria: { 0: ['pen'] } }
  book.setSheet(sheet.id, { filter })
  select('A1')
  // Row 1 holds the titles that the filter belongs to. Without them it must go too, or the ink
  // would stay hidden with nothing on the sheet to bring it back.
  cmd.remove('rows')
  expect([sheet.field('filter'), ctl.filteredOf().size, typedIn(sheet)]).toEqual([
    undefined,
    0,
    LIST.slice(1),
  ])
  cmd.undo()
  expect(sheet.field('filter')).toEqual(filter)
})

test('whole rows of a filtered list are coloured as far as the sheet is used', () => {
  const { book, sheet, cmd, select } = open()
  book.setSheet(sheet.id, { filter: { range: range('A1:B4'), criteria: { 0: ['pen'] } } })
  const { col } = sheet.usedEnd()
  select('A2:XFD4')
  cmd.setStyle({ fill: '#ff0000' })
  // The selection reaches to XFD, the last column. The colour may go one column beyond the used
  // ones, so that three rows do not leave tens of thousands of coloured cells.
  expect(sheet.usedEnd().col).toBe(col + 1)
})

test('formulas follow cells that Insert and Delete Cells move', () => {
  const { sheet, cmd, select } = open([
    [1, 2, '=A1*B1', '=SUM(B1:B3)'],
    [3, 4, '=A2*B2', '=B3'],
    [5, 6, '=A3*B3'],
  ])
  // Columns A to C move down and D stays where it is. References must follow the cells one by one:
  // in D1 the range grows to B1:B4, and in D2 B3 becomes B4.
  select('A2:C2')
  cmd.insert('cellsDown')
  expect(typedIn(sheet)).toEqual([
    [1, 2, '=A1*B1', '=SUM(B1:B4)'],
    [null, null, null, '=B4'],
    [3, 4, '=A3*B3', null],
    [5, 6, '=A4*B4', null],
  ])
  // Removes the very cell that D2 points to, hence #REF! there, while the range in D1 just gets
  // one row shorter.
  select('A4:C4')
  cmd.remove('cellsUp')
  expect(typedIn(sheet).map(row => row[3])).toEqual(['=SUM(B1:B3)', '=#REF!', null])
})

test('several ranges can be gone to, and their columns are hidden and deleted together', () => {
  const { ctl, sheet, cmd } = open([[1, 2, 3, 4, 5, '=SUM(A1:E1)']])
  // The range named last is the active one, and those before it are in areas, so the order differs
  // from the typed one.
  const selected = () => [ctl.sel.range, ...(ctl.sel.areas ?? [])].map(rangeName)
  expect([cmd.goToText('B1:B4001,D1:E4001'), selected()]).toEqual([true, ['D1:E4001', 'B1:B4001']])
  // An unknown sheet in any part makes the whole text fail, and the two ranges selected before
  // must stay.
  expect([cmd.goToText('B1:B2,Nowhere!D1'), selected().length]).toEqual([false, 2])
  cmd.hide('cols', true)
  expect([0, 1, 2, 3, 4, 5].map(c => sheet.colWidth(c) > 0)).toEqual([true, false, true, false, false, true])
  // B, D and E go in one step, so the sum over A1:E1 shrinks to A1:B1, and a single undo brings
  // all three columns back.
  cmd.remove('cols')
  expect(typedIn(sheet)).toEqual([[1, 3, '=SUM(A1:B1)']])
  cmd.undo()
  expect(typedIn(sheet)).toEqual([[1, 2, 3, 4, 5, '=SUM(A1:E1)']])
})

test('a formula over dates shows one, pasted as text or entered into many cells', () => {
  const { ctl, sheet, cmd, select } = open([[{ v: 46_000, s: { fmt: 'd/m/yyyy' } }, 5]])
  select('C1')
  // Two formulas separated by a tab. The first involves the date in A1 and has to look like one,
  // the second just the plain number in B1.
  cmd.pasteData('=A1+B1\t=B1+1', '')
  expect([2, 3].map(c => sheet.cell(0, c)?.s?.fmt)).toEqual(['d/m/yyyy', undefined])
  select('E1:E2')
  ctl.editing.start('=$A$1+1', 'enter')
  // The true enters the formula into all selected cells. E2 must look like E1, as both refer to
  // the same date.
  ctl.editing.commit('none', true)
  expect([0, 1].map(r => sheet.cell(r, 4)?.s?.fmt)).toEqual(['d/m/yyyy', 'd/m/yyyy'])
})

test('one formula for many prices looks the same in all cells, and two currencies are none', () => {
  const price = (v: number, fmt: string) => ({ v, s: { fmt } })
  // Prices are spread over two columns: dinars in A, one of them as text without a format, and one
  // in euros in B3.
  const { ctl, sheet, select } = open([
    [price(6190, '#,##0.00 "DA"')],
    ['773,81'],
    [null, price(62, '#,##0.00 "€"')],
    [price(62, '#,##0.00 "DA"')],
  ])
  // The formula picks B or else A in its own row. C1:C4 meets both currencies and must name
  // neither, but still shows two decimals in all four cells. D1:D2 meets dinars alone, so D2 shows
  // them too, although A2 is a text.
  for (const cells of ['C1:C4', 'D1:D2']) {
    select(cells)
    ctl.editing.start('=IF($B1<>"",$B1*145,IF(ISNUMBER($A1),$A1,NUMBERVALUE($A1,",")))', 'enter')
    ctl.editing.commit('none', true)
  }
  const formats = (c: number) => [0, 1, 2, 3].map(r => sheet.cell(r, c)?.s?.fmt)
  expect(formats(2)).toEqual(Array(4).fill('#,##0.00'))
  expect(formats(3)).toEqual(['#,##0.00 "DA"', '#,##0.00 "DA"', undefined, undefined])
})

test('a formula for days, shares and plain numbers shows each as it is', () => {
  const { ctl, sheet, select } = open([
    [1045, 12],
    [
      { v: 46_023, s: { fmt: 'd/m/yyyy' } },
      { v: 0.15, s: { fmt: '0%' } },
    ],
    [null, 7],
  ])
  select('C1:D3')
  // The reference is relative, so C2 shows the date of A2 and D2 the share of B2. Unlike with the
  // prices, one look for all would be wrong, and each cell must take that of its own source.
  ctl.editing.start('=A1', 'enter')
  ctl.editing.commit('none', true)
  const formats = [2, 3].map(c => [0, 1, 2].map(r => sheet.cell(r, c)?.s?.fmt))
  expect(formats).toEqual([
    [undefined, 'd/m/yyyy', undefined],
    [undefined, '0%', undefined],
  ])
})

test('a row that was cut goes into one inserted for it, and formulas with it', () => {
  const { ctl, sheet, cmd, select } = open([[1, '=A3'], [2, '=A2'], [3]])
  // The cut is taken before the row is inserted, so its range must move along, from row 3 to row
  // 4, for the paste to empty the right cells.
  ctl.set({ clip: copyRange(sheet, ctl.calc, range('A3:B3'), true) })
  select('A1')
  cmd.insert('rows')
  // The tab stands for the empty B3, so this text matches the clip. B1 had =A3, which the
  // insertion turns into =A4 and the move of that cell into =A1.
  cmd.pasteData('3\t', '')
  expect(typedIn(sheet)).toEqual([
    [3, null],
    [1, '=A1'],
    [2, '=A3'],
  ])
})

test('a rule goes on testing its own cells when one of them moves', () => {
  const { book, sheet, ctl, cmd, select } = open([[1], [2], [3]])
  const rule = { id: 'large', kind: 'formula', range: range('A1:A3') } as const
  book.setSheet(sheet.id, { cond: [{ ...rule, a: '=A1>$B$1' }] })
  const formula = () => sheet.field('cond')?.[0].a
  select('A1')
  // The rule starts at A1, and just that cell moves down and back. Neither move may turn the
  // reference to its own cells into one to where a single cell went.
  cmd.insert('cellsDown')
  cmd.remove('cellsUp')
  expect(formula()).toBe('=A1>$B$1')
  // Moves A1 along with the limit in B1. The limit is a cell outside the rule, so its reference
  // follows to E1, while A1 goes on meaning the cell under test.
  pasteClip(book, ctl.calc, copyRange(sheet, ctl.calc, range('A1:B1'), true), sheet, range('D1'))
  expect(formula()).toBe('=A1>$E$1')
})

test('whole columns end at the used area', () => {
  const { sheet, cmd, select } = open()
  select('C:D')
  cmd.merge('across')
  select('B:B')
  cmd.fill('down')
  cmd.autoSum()
  // The list has four rows, and whole columns go one row further: five merged areas, and row index
  // 4 as the last one used. Filling and summing column B must not reach beyond that either.
  expect([sheet.merges.size, sheet.usedEnd().row]).toEqual([5, 4])
})

test('a pasted cut empties only what was cut', () => {
  const { sheet, ctl, cmd, select } = open([['a'], ['b'], ['c']])
  // A clip written by hand, so its text has plain line breaks and no last one, while the text
  // pasted below has both a carriage return and a final break. The two must still be taken for the
  // same.
  ctl.set({
    clip: {
      sheetId: sheet.id,
      range: range('A1:A2'),
      rows: [0, 1],
      cells: [[{ v: 'a' }], [{ v: 'b' }]],
      values: [['a'], ['b']],
      merges: [],
      cut: true,
      text: 'a\nb',
      html: '',
    },
  })
  select('A2')
  // Deletes one of the two cut cells, and c moves up into its place. The paste still brings a and
  // b, but may empty A1 alone, as A2 now holds something that was never cut.
  cmd.remove('rows')
  select('B1')
  cmd.pasteData('a\r\nb\r\n', '')
  expect(typedIn(sheet)).toEqual([
    [null, 'a'],
    ['c', 'b'],
  ])
})

test('a formula with several results keeps the rest of them when its own row or column is deleted', () => {
  const { book, ctl, sheet, cmd, select } = open([[4, '=A1:A4*2'], [3], [2], [1], [], ['=SORT(A1:A4)']])
  const results = () => [0, 1, 2, 3].map(r => ctl.calc.value(sheet, r, 1))
  select('A1:A2')
  // Row 1 holds the formula in B1 and goes with row 2. The formula must live on in the first row
  // that is left and read the remaining 2 and 1, which gives 4 and 2.
  cmd.remove('rows')
  expect([results(), sheet.cell(3, 0)?.f]).toEqual([[4, 2, null, null], '=SORT(A1:A2)'])
  book.undo.undo()
  expect(results()).toEqual([8, 6, 4, 2])
  put(book, sheet, [['=TRANSPOSE(A1:A3)']], 0, 4)
  select('E1')
  // Column E holds the formula itself. Its source in column A is untouched, so the same three
  // results stand again from E1 on.
  cmd.remove('cols')
  expect([4, 5, 6].map(c => ctl.calc.value(sheet, 0, c))).toEqual([4, 3, 2])
})

test.each(['rows', 'cellsDown'] as const)('inserting %s never pushes a cell off the sheet', kind => {
  const { book, sheet, cmd, told } = open([['a']])
  // Fills the very last row, so that moving column A down by one cell would push this value off
  // the sheet.
  put(book, sheet, [['last']], 1_048_575)
  cmd.insert(kind)
  expect([sheet.cell(0, 0), sheet.cell(1_048_575, 0), told]).toEqual([
    { v: 'a' },
    { v: 'last' },
    ['تعذّر الإدراج'],
  ])
})

test('merged cells move whole with the cells around them, or nothing moves', () => {
  const { book, sheet, cmd, told, select } = open([['a', 'b'], ['c'], [], ['d', 'e']])
  book.merge(sheet, range('A2:A3'))
  const before = bookToData(book)
  // Reads column A and the merged areas, the two things that a move of cells must keep in step.
  const now = () => [typedIn(sheet).map(([first]) => first), sheet.mergeList().map(rangeName)]
  select('A1')
  cmd.insert('cellsDown')
  expect(now()).toEqual([[null, 'a', 'c', null, 'd'], ['A3:A4']])
  cmd.remove('cellsUp')
  expect(bookToData(book)).toEqual(before)
  select('A2')
  // Row 2 is one of the two rows of the merged area, so moving it to the right would tear the area
  // apart. The next removal cuts through it from the other side. Both are refused, each with its
  // notice.
  cmd.insert('cellsRight')
  select('A3:A4')
  cmd.remove('cellsUp')
  expect([told, bookToData(book)]).toEqual([['خلايا مدمجة', 'خلايا مدمجة'], before])
  // The area is selected whole, so it can go, and d moves up from row 4 to row 2.
  select('A2:A3')
  cmd.remove('cellsUp')
  expect(now()).toEqual([['a', 'd', null, null], []])
})

test('a link keeps a formula whose text was left as it is', async () => {
  const { sheet, cmd, answers } = open([['=1+2']])
  // The text 3 is what the cell shows, so it counts as unchanged and must not replace the formula.
  // The spaces around the address are dropped.
  answers.push({ address: ' https://example.org ', text: '3' })
  cmd.link()
  await settled()
  expect(sheet.cell(0, 0)).toMatchObject({ f: '=1+2', link: 'https://example.org' })
})

test.each([
  ['example.org', 'https://example.org'],
  ['huda@example.org', 'mailto:huda@example.org'],
  ['b2:C3', '#Sheet1!B2:C3'],
  ["'My list'!A1", "#'My list'!A1"],
  ['rate', '#rate'],
  ['https://', undefined],
  ['ftp://example.org', undefined],
])('a link to %s goes there, and else the cell does not look like one', async (address, link) => {
  const { book, sheet, cmd, answers } = open([['a']])
  book.addSheet('My list')
  setNames(book, { rate: { ref: '=Sheet1!$B$1' } })
  // Both answers are queued at once: the first sets the link, and the second, with an empty
  // address, removes it together with its colour and underline.
  answers.push({ address, text: 'a' }, { address: '', text: 'a' })
  cmd.link()
  await settled()
  // Spreading undefined adds nothing, so for a refused address the cell is expected without link
  // and style.
  expect(sheet.cell(0, 0)).toEqual({ v: 'a', ...(link && { link, s: { color: '#0563c1', u: true } }) })
  cmd.link()
  await settled()
  expect(sheet.cell(0, 0)).toEqual({ v: 'a' })
})

test.each([
  ['scans/a.pdf', 'scans/a.pdf'],
  ['scans/b.pdf', 'scans/b.pdf'],
  ['www.example.org', 'https://www.example.org'],
  ['B2', '#Sheet1!B2'],
])('a link to a file that came with the workbook can become %s', async (address, link) => {
  const { book, sheet, cmd, answers } = open([['a']])
  // The link is written straight into the cell. With a file path there already, another path is
  // accepted as it stands, while hosts and cell addresses are still completed.
  book.setCell(sheet, 0, 0, { v: 'a', link: 'scans/a.pdf' })
  answers.push({ address, text: 'a' })
  cmd.link()
  await settled()
  expect(sheet.cell(0, 0)?.link).toBe(link)
})

// Rows inserted at or between the headings are frozen too, so 1:2 gives 4 and 2:2 gives 3, but
// below them, as at 3:3, nothing changes. Forty more frozen rows would be too many, so 1:40 leaves
// 2. With both headings deleted nothing is frozen.
test.each([
  ['1:2', 'insert', 4],
  ['2:2', 'insert', 3],
  ['3:3', 'insert', 2],
  ['1:40', 'insert', 2],
  ['1:1', 'remove', 1],
  ['1:3', 'remove', undefined],
] as const)('two frozen headings stay frozen when at %s rows come or go: %s', (rows, how, frozen) => {
  const { sheet, cmd, select } = open([
    ['name', 'sum'],
    ['', 'EUR'],
    ['a', 1],
    ['b', 2],
  ])
  select('A3')
  cmd.freeze('panes')
  select(rows)
  cmd[how]('rows')
  expect(sheet.field('freezeRows')).toBe(frozen)
  cmd.undo()
  expect(sheet.field('freezeRows')).toBe(2)
})

test('links to cells follow rows that come and go, also those to deleted ones once these are back', () => {
  const { book, sheet, cmd, select } = open([['a', { v: 'go', link: '#B8' }]])
  const index = book.sheet(book.addSheet('Index'))!
  put(book, index, [
    [
      { v: 'go', link: '#Sheet1!B8' },
      { v: 'name', link: '#rate' },
    ],
  ])
  const links = () => [sheet.cell(0, 1), index.cell(0, 0), index.cell(0, 1)].map(cell => cell?.link)
  const before = ['#B8', '#Sheet1!B8', '#rate']
  // Forgets the steps that set up the sheets, so the undos below can reach the commands of this
  // test alone.
  book.undo.clear()
  select('3:4')
  cmd.insert('rows')
  // Two rows came in above row 8, so links to it move to row 10 on both sheets. The link to a name
  // stays, since it holds no cell address.
  expect(links()).toEqual(['#B10', '#Sheet1!B10', '#rate'])
  cmd.undo()
  expect(links()).toEqual(before)
  select('8:8')
  // Deletes the row that the links point to. They have to be whole again once the undo has brought
  // it back.
  cmd.remove('rows')
  cmd.undo()
  expect(links()).toEqual(before)
})

test('sheets get free names, and references follow a new one', async () => {
  const { book, sheet, ctl, cmd, told } = open([[5]])
  const names = () => book.sheets().map(({ name }) => name)
  cmd.duplicateSheet(sheet.id)
  // The duplicate is the sheet now shown, so this formula on it refers to the first sheet, in
  // small letters on purpose.
  put(book, ctl.sheet, [['=sheet1!A1']])
  // Differs from the name of the duplicate in capitals alone and is refused as taken. The next
  // name loses its colon, slash and outer spaces, and the formula gets quotes because a space
  // remains.
  cmd.renameSheet(sheet.id, 'SHEET1 (2)')
  cmd.renameSheet(sheet.id, ' a:b/ c ')
  expect([names(), typedIn(ctl.sheet), told]).toEqual([
    ['ab c', 'Sheet1 (2)'],
    [["='ab c'!A1"]],
    ['اسم مستخدم'],
  ])
  cmd.hideSheet(ctl.sheet.id, true)
  // With the duplicate hidden this is the last visible sheet, so it cannot be deleted. Both sheets
  // remain, and this one is shown.
  cmd.deleteSheet(sheet.id)
  await settled()
  expect([ctl.sheet, names().length, told.at(-1)]).toEqual([sheet, 2, 'لا يمكن الحذف'])
})

test('a long step that is a part of another is over before what follows there', () => {
  const { ctl } = open([['a']])
  function* read() {
    // Keeps busy for 60 ms and offers a pause at each yield. Inside another step no pause may be
    // taken, as the code after it relies on its result.
    for (const end = performance.now() + 60; performance.now() < end; ) yield 0.5
  }
  const done: string[] = []
  ctl.apply('cells', () => {
    ctl.apply('cells', () => ctl.applyPlanned('cells', read, () => done.push('first')))
    done.push('second')
  })
  // There is no await in this test: both entries must be there, in this order, as soon as the
  // outer call returns.
  expect(done).toEqual(['first', 'second'])
})

describe('a long step during which others write', () => {
  /** Reads the first cell, and takes longer than one slice. */
  function begin() {
    const { book, sheet, ctl, cmd, told } = open([['a'], ['b']])
    function* read() {
      // Read at the very beginning, so a write by others during the 60 ms makes the value stale.
      const { v } = sheet.cell(0, 0)!
      for (const end = performance.now() + 60; performance.now() < end; ) yield 0.5
      yield 1 // where the slice ends, however the computer stumbles
      return v
    }
    const written: unknown[] = []
    const done = ctl.applyPlanned('cells', read, v => written.push(v))
    return { book, sheet, cmd, told, written, done }
  }

  test('is read again, and made with what they wrote', async () => {
    const { book, sheet, told, written, done } = begin()
    put(book, sheet, [['c']])
    await done
    // Written once, with the c of the others and not the a read at first, and without a notice.
    expect([written, told]).toEqual([['c'], []])
  })

  test('ends, however often they write', async () => {
    const { book, sheet, told, written, done } = begin()
    let count = 0
    const write = () => put(book, sheet, [[++count]])
    // Writes before the first wait, so the text read at the start is stale from then on, and a
    // number in the result proves that it was read again.
    write()
    // Each write can spoil the reading that is under way. A step that simply started over every
    // time would never end, and neither would this test.
    const writing = setInterval(write)
    await done
    clearInterval(writing)
    expect([written, told]).toEqual([[expect.any(Number)], []])
  })

  test('is not made where its rows have moved', async () => {
    const { cmd, told, written, done } = begin()
    // The insertion moves the rows that the step was begun for, so it must give up with one notice
    // and write nothing.
    cmd.insert('rows')
    await done
    expect([written, told.length]).toEqual([[], 1])
  })

  // The second column holds each number from 0 to 1199 once, as 7 and 1200 share no factor, so the
  // order after a sort is never in doubt.
  const ITEMS = Array.from({ length: 1200 }, (_, i) => [`item ${i + 1}`, (i * 7) % 1200]) // several slices
  const WHOLE = range('A1:B1200')
  // Lines new 101 to new 700 for the items of the same numbers, so a pasted text still tells which
  // record it was meant for.
  const NEW_TEXTS = Array.from({ length: 600 }, (_, i) => `new ${i + 101}`).join('\n')

  type Cells = readonly (CellRecord | undefined)[]
  // The items in rows 101 to 700 when the step begins. They are known by number because their rows
  // change meanwhile.
  const isMeant = (item: number) => item > 100 && item <= 700
  // The last function judges a record by its item number wherever it stands by then. For Clear it
  // looks at the record of the second cell, so a price of 0 does not pass for an emptied one.
  const STEPS: [string, (cmd: SheetCommands) => unknown, (item: number, cells: Cells) => boolean][] = [
    ['Delete Rows', cmd => cmd.remove('rows'), item => !isMeant(item)],
    ['a format', cmd => cmd.setStyle({ b: true }), (item, [a]) => !!a?.s?.b === isMeant(item)],
    ['Clear', cmd => cmd.clear('contents'), (item, [, b]) => !b === isMeant(item)],
    [
      'Paste',
      cmd => cmd.pasteData(NEW_TEXTS, ''),
      (item, [a]) => a?.v === (isMeant(item) ? `new ${item}` : `item ${item}`),
    ],
    ['a sort', cmd => cmd.sortRows(WHOLE, [{ col: 1, desc: true }], false), (_, [a]) => !!a],
  ]
  const OTHERS: [string, (book: Workbook) => unknown][] = [
    [
      'sort',
      book => sortRange(book, book.sheets()[0], TYPED_VALUES, WHOLE, [{ col: 1, desc: false }], false),
    ],
    ['delete rows', book => shiftCells(book, book.sheets()[0], 'rows', 0, -50)],
  ]
  // Five steps against two kinds of interference give ten tests.
  const CROSSINGS = STEPS.flatMap(([step, run, isRight]) =>
    OTHERS.map(([others, act]) => ({ step, run, isRight, others, act })),
  )

  test.each(CROSSINGS)('$step is for the same records where others $others', async each => {
    const state = Y.encodeStateAsUpdate(bookOf(ITEMS).book.ydoc)
    // Both documents start from the same state with fixed client ids. Yjs settles simultaneous
    // writes by these ids, and random ones could make the outcome differ between runs.
    const [here, there] = [1, 2].map(clientID => {
      const ydoc = Object.assign(new Y.Doc(), { clientID })
      Y.applyUpdate(ydoc, state)
      return { ydoc, book: new Workbook(ydoc) }
    })
    const line = new Line([here, there], () => 0)
    const { cmd, told, select } = screenOf(here.book)
    // Clear is run on the prices, since without the names in column A no record could be
    // recognised afterwards.
    select(each.step === 'Clear' ? 'B101:B700' : 'A101:A700')
    let time = 0
    // Each look at the clock adds 60 ms, so the step has used up its slice almost at once and has
    // to pause. The real clock is back before the rest runs.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 60)) // a slow computer
    const done = each.run(cmd)
    clock.mockRestore()
    // A promise shows that the step is still under way. Had it finished at once, the others would
    // write after it, and nothing would be tested.
    expect(done).toBeInstanceOf(Promise)
    each.act(there.book)
    // Carries the changes of the other window over while the step is paused. What the step itself
    // writes is exchanged by the settle after it.
    for (let ticks = 0; ticks < 5; ticks++) line.tick()
    await done
    line.settle()
    expect([told, bookToData(here.book)]).toEqual([[], bookToData(there.book)])
    const [sheet] = here.book.sheets()
    const wrong = span(0, sheet.usedEnd().row).filter(r => {
      const cells = [sheet.cell(r, 0), sheet.cell(r, 1)]
      // The number follows the space both in item 150 and in new 150, so a record is recognised
      // before and after a paste.
      const item = Number(String(cells[0]?.v).split(' ')[1])
      return !each.isRight(item, cells)
    })
    expect(wrong).toEqual([])
  })
})

test('each of several selected areas gets its own borders', () => {
  const { sheet, cmd, ctl } = open()
  // D1:E2 is the selected range and A1:B2 a further area beside it, with column C left between
  // them.
  ctl.select({ ...rangeSelection(range('D1:E2')), areas: [range('A1:B2')] })
  cmd.borders('outside')
  const sides = ['A1', 'B2', 'D1', 'E2'].map(name => {
    const { top, left } = range(name)
    // A cell without a style gives an empty list, so a missing border shows up in the comparison
    // instead of throwing.
    return Object.keys(sheet.typedCell(top, left)?.s ?? {}).sort()
  })
  // Opposite corners have two sides each, and the same in both areas. One frame around everything
  // would leave B2 and D1 without these pairs.
  expect(sides).toEqual([
    ['bl', 'bt'],
    ['bb', 'br'],
    ['bl', 'bt'],
    ['bb', 'br'],
  ])
})

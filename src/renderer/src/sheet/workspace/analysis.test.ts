/*
 * The analysis tools, Solver, Goal Seek, data tables and row groups are run here as a user would
 * run them, on a controller without a real window. `open` builds the book and its screen. Answers
 * to forms are queued in `answers` before a command asks for them, and messages gather in `told`,
 * so a case can check both the cells and what was said. Commands that wait for an answer finish
 * later, which is why `nextTurn` is awaited before the result is read.
 */
import { expect, test } from 'vitest'
import { FIRST_VALUES, TOOLS } from '../analysis'
import { nextTurn } from '../model/slices'
import type { SolverJob } from '../solver'
import { bookOf, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { runTool } from '../tools/analysis/running'
import { runSolver } from '../tools/solver/solving'

/**
 * Adds to the screen a way to protect the first sheet with nothing allowed, and the sheet names in
 * the order of the tabs.
 */
function open(rows: Typed[][]) {
  const { book, sheet } = bookOf(rows)
  const screen = screenOf(book)
  const protect = () => book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  return { ...screen, book, sheet, protect, names: () => book.sheets().map(({ name }) => name) }
}

test('a result sheet has a free name that formulas can use, and goes with one undo', () => {
  const { ctl, cmd, sheet, names } = open([
    [1, 2],
    [3, 5],
  ])
  // A run leaves its result sheet shown, so the data sheet has to be shown again before the next,
  // as `A:A` is meant there. Both names are 31 characters long, the most that Excel takes: the
  // second gives up two letters to make room for " 2".
  for (const _ of [1, 2]) {
    ctl.showSheet(sheet.id)
    runTool(ctl, TOOLS.ttestUnequal, { ...FIRST_VALUES, input: 'A:A', input2: 'B:B' })
  }
  expect(names()).toEqual(['Sheet1', 'اختبار t عينتان بتباين غير مت 2', 'اختبار t عينتان بتباين غير متسا'])
  // The name has spaces, so the formula quotes it. 3.5 is the mean of 2 and 5, the second column.
  expect(ctl.calc.evalAt(`='${ctl.sheet.name}'!C2`, sheet, 9, 9)).toBe(3.5)
  cmd.undo()
  expect(names()).toHaveLength(2)
})

test('with a result sheet taken back, the sheet that was shown before is there again', () => {
  const { ctl, cmd, book, sheet } = open([[1], [3]])
  book.addSheet('Front', 0)
  book.addSheet('Back', 2)
  // Sheet1 is shown last and has a neighbour on either side, so undo must go back to the sheet
  // that was shown and not to one beside the removed result.
  for (const name of ['Back', 'Sheet1']) ctl.showSheet(book.sheetByName(name)!.id)
  runTool(ctl, TOOLS.descriptive, { ...FIRST_VALUES, input: 'A1:A2' })
  expect(ctl.sheet).not.toBe(sheet)
  cmd.undo()
  expect(ctl.sheet.name).toBe('Sheet1')
})

test('a protected structure takes a table only on the sheet, and none runs past its edge', async () => {
  const { ctl, book, sheet, told, names } = open([[1, 'kept', '=1'], [3]])
  book.setProp('protectBook', { hash: '', salt: '' })
  const run = (output: string) => runTool(ctl, TOOLS.covariance, { ...FIRST_VALUES, input: 'A1:A2', output })
  // Without an output the table needs a new sheet, which the protected structure refuses with a
  // message. `B1:Z99` counts by its first cell. At `XFD1`, the last column, a table two columns
  // wide has no room, and the refusal comes back as the return value instead.
  expect([run(''), run('B1:Z99'), run('XFD1')].map(Boolean)).toEqual([false, false, true])
  await nextTurn()
  expect([told, names()]).toEqual([['المصنف محمي'], ['Sheet1']])
  // The corner of the table is empty and leaves 'kept' in B1 alone, while the heading replaces the
  // formula in C1. The covariance is 1 because the sum of squares, 2, is divided by the count 2
  // and not by 1.
  expect(typedIn(sheet)).toEqual([
    [1, 'kept', 'العمود 1'],
    [3, 'العمود 1', 1],
  ])
})

/**
 * The largest A1+B1 with both at most 4 is 8, at 4 and 4.
 */
const JOB: SolverJob = {
  objective: 'C1',
  variables: 'A1:B1',
  goal: 'max',
  target: '0',
  nonNegative: true,
  conditions: [{ left: 'A1:B1', op: '<=', right: '4' }],
}

// The last case asks for a sum of -3 from cells that may not be negative, so there is no solution.
test.each<[string, Partial<SolverJob>, boolean, Typed[]]>([
  ['keeps what is accepted', {}, true, [4, 4]],
  ['puts formulas back when declined', {}, false, ['=1+1', null]],
  ['tells a failure and takes it back', { goal: 'value', target: '-3' }, true, ['=1+1', null]],
])('Solver %s', async (_case, job, answer, expected) => {
  const { ctl, sheet } = open([['=1+1', null, '=A1+B1']])
  const onTrial: unknown[] = []
  const show = () => onTrial.push(sheet.cell(0, 0))
  // Both dialogs note what A1 holds while they are open. There must be exactly one note, a plain
  // number without the formula: the trial values stand in the sheet during the question and are
  // taken back afterwards if need be.
  ctl.dialogs.info = async () => void show()
  ctl.dialogs.confirm = async () => {
    show()
    return answer
  }
  await runSolver(ctl, { ...JOB, ...job }, new AbortController().signal, () => undefined)
  await nextTurn()
  expect(onTrial).toEqual([{ v: expect.any(Number) }])
  expect(typedIn(sheet)[0].slice(0, 2)).toEqual(expected)
})

test('Solver writes no part of an answer where one cell is protected, nor one that was stopped', async () => {
  // A1 is unlocked and B1 is not, so under protection half of the answer could be written. A1 must
  // keep its 1 all the same.
  const { ctl, sheet, told, protect } = open([[{ v: 1, s: { unlocked: true } }, 1, '=A1+B1']])
  // A run that is stopped beforehand says nothing and does not call the closing function. The
  // later run on the protected sheet does not call it either, but gives its message.
  await runSolver(ctl, JOB, AbortSignal.abort(), () => told.push('closed'))
  protect()
  await runSolver(ctl, JOB, new AbortController().signal, () => told.push('closed'))
  await nextTurn()
  expect([told, typedIn(sheet)[0]]).toEqual([['ورقة محمية'], [1, 1, '=A1+B1']])
})

// B1 is twice A1, so 10 gives 5 and 25% gives 0.125. An empty target and a formula as the input
// cell are refused under one title. C1 is a valid input that B1 does not read, so the search runs
// and reports under another title.
test.each([
  ['keeps its answer', { cell: 'b1', target: '10', input: 'A1' }, true, 5, []],
  ['reads its target as cells do', { cell: 'B1', target: '25%', input: 'A1' }, true, 0.125, []],
  ['empties the cell again', { cell: 'B1', target: '10', input: 'A1' }, false, null, []],
  ['needs a target', { cell: 'B1', target: '', input: 'A1' }, true, null, ['الاستهداف']],
  ['changes no formula', { cell: 'B1', target: '1', input: 'B1' }, true, null, ['الاستهداف']],
  ['says that it found nothing', { cell: 'B1', target: '1', input: 'C1' }, true, null, ['حالة الاستهداف']],
])('Goal Seek %s', async (_case, form, answer, value, notices) => {
  const { ctl, cmd, sheet, answers, told } = open([[null, '=A1*2']])
  ctl.dialogs.confirm = async () => answer
  answers.push(form)
  cmd.data.goalSeek()
  await nextTurn()
  expect([typedIn(sheet)[0], told]).toEqual([[value, '=A1*2'], notices])
})

// The text format of B1 must not turn the target '10' into a text: it is compared with the number
// that the formula gives.
test('Goal Seek takes a number for a formula in a cell of texts', async () => {
  const { ctl, cmd, sheet, answers } = open([[null, { f: '=A1*2', s: { fmt: '@' } }]])
  ctl.dialogs.confirm = async () => true
  answers.push({ cell: 'B1', target: '10', input: 'A1' })
  cmd.data.goalSeek()
  await nextTurn()
  expect(sheet.cell(0, 0)?.v).toBe(5)
})

test('a data table follows its formula, replaces one that it overlaps, and is refused whole', async () => {
  const { ctl, cmd, sheet, answers, told, select, protect } = open([['=E1*F1', 2, 3, null, 1, 1], [10], [20]])
  const make = (range: string, row: string, col: string) => {
    select(range)
    answers.push({ row, col })
    cmd.data.dataTable()
    return nextTurn()
  }
  // 'oops' is no cell, so this makes no table and accounts for the first message.
  await make('A1:C3', '', 'oops')
  // An input is taken by its first cell, without dollar signs or case: `f1:G9` becomes F1. C3 puts
  // 3 into E1 and 20 into F1, which gives 60.
  await make('A1:C3', '$E$1', 'f1:G9')
  expect([sheet.cell(2, 2)?.f, ctl.calc.value(sheet, 2, 2)]).toEqual(['=TABLE(E1,F1)', 60])
  // The smaller table replaces the larger one whole. B3 is 2 × 20 = 40, while C3 is left outside
  // and shows #REF!. The attempt under protection must leave both as they are.
  await make('A1:B3', 'E1', 'F1')
  protect()
  await make('A1:C3', 'E1', '')
  expect([ctl.calc.value(sheet, 2, 1), ctl.calc.value(sheet, 2, 2)]).toMatchObject([40, { message: '#REF!' }])
  expect(told).toEqual(['جدول البيانات', 'ورقة محمية'])
})

test('details are hidden and shown in all groups that are selected, or in the one that holds the cell', () => {
  const { cmd, sheet, select, told } = open([['title'], [1], [2], ['sum'], [3], [4], ['sum'], ['all']])
  const hidden = () => [...Array(8).keys()].filter(r => sheet.rows.get(String(r))?.hidden).map(r => r + 1)
  // Rows 2 to 7 form the outer group, with 2 to 3 and 5 to 6 inside it.
  for (const rows of ['A2:A7', 'A2:A3', 'A5:A6']) {
    select(rows)
    cmd.data.group('rows')
  }
  const press = (range: string, show: boolean) => {
    select(range)
    cmd.data.detail(show)
    return hidden()
  }
  // The first press hides the inner groups and the second the outer one, so row 4 goes only then.
  // Undo takes back the second press alone. A3 opens just the group around it, and A1 is in no
  // group, which gives the one message.
  expect(press('A1:A8', false)).toEqual([2, 3, 5, 6])
  expect(press('A1:A8', false)).toEqual([2, 3, 4, 5, 6, 7])
  cmd.undo()
  expect(press('A3', true)).toEqual([5, 6])
  expect(press('A1', false)).toEqual([5, 6])
  expect(told).toHaveLength(1)
  // Whole columns are selected, so `group` needs no word on whether rows or columns are meant.
  select('B:C')
  cmd.data.group()
  cmd.data.detail(false)
  expect([1, 2].map(c => sheet.colWidth(c))).toEqual([0, 0])
})

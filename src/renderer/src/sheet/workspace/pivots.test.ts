/*
 * Creates PivotTables through `pivotHere`, changes their source, their sorting or their
 * surroundings, and checks the cells after a refresh. Most tests start from `sales`, a fresh book
 * with three records, and reach the PivotTable through the commands at the active cell. The later
 * tests drive the data form: a `RecordCursor` holds typed text for one record and writes it on
 * saving or moving on. Expected positions follow from the output's layout: a heading row, one row
 * for each label, then the total.
 */
import { expect, test, vi } from 'vitest'
import { parseRange, rangeName } from '../model/address'
import { createTable, setTotals } from '../model/lists/tableEdits'
import { shiftCells } from '../model/positions'
import { nextTurn } from '../model/slices'
import { addObject } from '../objects'
import { bookOf, CALC, put, type Typed, typedIn } from '../testing/books'
import { screenOf } from '../testing/screen'
import { RecordCursor } from '../tools/dataForm/records'
import { refreshPivots } from '../tools/pivot'
import { pivotHere } from '../tools/pivot/creating'

// Stands in for a canvas that can measure text. With 8 for each character, column widths can be
// worked out in advance.
vi.stubGlobal(
  'OffscreenCanvas',
  class {
    getContext = () => ({ measureText: (text: string) => ({ width: 8 * text.length }) })
  },
)

/**
 * The sums of Qty are East 40 and West 20, and Twice is a formula so that calculated input is
 * covered as well.
 */
const SALES: Typed[][] = [
  ['City', 'Qty', 'Twice'],
  ['East', 10, '=B2*2'],
  ['West', 20, '=B3*2'],
  ['East', 30, '=B4*2'],
]
/**
 * The source reaches down to row 9, past the last record in row 4, so records added later are
 * inside it. Fields are given by their column index within the source.
 */
const CHOICE = { source: 'A1:C9', rows: [0], cols: [], values: [{ col: 1, fn: 'sum' }] }
const TOTAL = 'الإجمالي الكلي'

function sales() {
  const { book, sheet } = bookOf(SALES)
  return { ...screenOf(book), book, sheet }
}

test('a PivotChart on a new sheet is one step, and follows its PivotTable', async () => {
  const { ctl, cmd, book, sheet, active } = sales()
  await pivotHere(ctl, CHOICE, 'new', true)
  // The new sheet is now the one on show, so this reference must be taken after the creation.
  const made = ctl.sheet
  const chartRange = () => [...made.objects.values()][0].chart?.range
  expect([book.sheets().map(({ name }) => name), active()]).toEqual([['ورقة PivotTable1', 'Sheet1'], 'A3'])
  // The chart covers the heading and two cities but not the total in row 6. The column is as wide
  // as its longest text, the total's label, plus 14.
  expect([chartRange(), made.colWidth(0)]).toEqual(['A3:B5', 8 * TOTAL.length + 14])

  const written = vi.fn()
  book.ydoc.on('update', written)
  cmd.pivotTools.refresh()
  // A refresh that changes nothing must not touch the shared document, or it would send an update
  // and add an undo step for no reason.
  expect(written).not.toHaveBeenCalled()

  // West turns into East, so one city is left with 10 + 20 + 30 = 60, and the chart's range
  // shrinks by a row.
  ctl.apply('cells', () => put(book, sheet, [['East']], 2))
  cmd.ins.refreshPivots()
  expect(typedIn(made).slice(3)).toEqual([
    ['East', 60],
    [TOTAL, 60],
  ])
  expect(chartRange()).toBe('A3:B4')
  // The three steps are the refresh, the changed cell, and the creation of sheet, PivotTable and
  // chart together.
  for (let i = 0; i < 3; i++) cmd.undo()
  expect(book.sheets()).toEqual([sheet])
})

// The columns are the letter to sort by, the extra fields, the sort expected in the definition,
// and the cities after South has joined with 90. Column B is remembered as value 0, and with a
// column field also by its heading "20", not by its letter. Under "20" only East has a value, so
// it comes first.
test.each([
  ['B', { cols: [] }, { by: 0 }, ['South', 'East', 'West']],
  ['A', { cols: [] }, {}, ['West', 'South', 'East']],
  ['B', { cols: [2] }, { by: 0, under: '20' }, ['East', 'West', 'South']],
])(
  'a PivotTable sorted by column %s as lists are stays so when it is refreshed',
  async (col, fields, by, order) => {
    const { ctl, cmd, book, sheet, select } = sales()
    await pivotHere(ctl, { ...CHOICE, ...fields }, 'new', false)
    const made = ctl.sheet
    select(`${col}4`)
    await cmd.sort(true)
    expect(cmd.pivotTools.current?.def.sort).toEqual({ desc: true, ...by })
    ctl.apply('cells', () => put(book, sheet, [['South', 90, 1]], 4))
    cmd.pivotTools.refresh()
    expect(
      typedIn(made)
        .slice(3, 6)
        .map(([city]) => city),
    ).toEqual(order)
    // Back past the refresh, the new record and the sort; the PivotTable itself remains.
    cmd.undo()
    cmd.undo()
    cmd.undo()
    expect(
      typedIn(made)
        .slice(3, 5)
        .map(([city]) => city),
    ).toEqual(['East', 'West'])
  },
)

test.each(['none', 'grand', 'rank'])(
  'notes go along with the rows of a PivotTable that is sorted by what it shows (%s), and a refresh moves neither',
  async show => {
    const { ctl, cmd, book, sheet, select } = sales()
    // South ties with West at 20, so the sorts also have to cope with equal values.
    put(book, sheet, [['South', 20]], 4)
    await pivotHere(ctl, { ...CHOICE, values: [{ col: 1, fn: 'sum', show }] }, 'new', false)
    const notes = { East: 'old shop', South: 'new shop', West: null }
    // The notes stand in column C next to the output, in the order in which the cities are listed
    // at first. They are no part of the PivotTable.
    ctl.apply('cells', () =>
      put(book, ctl.sheet, [['Note'], ...Object.values(notes).map(note => [note])], 2, 2),
    )
    select('B4')
    const rows = () => typedIn(ctl.sheet).slice(3, 6)
    const first = rows()
    // Sorting as a list and changing the definition take turns, and each has to give an order that
    // differs from the one before.
    const sorts = [
      () => cmd.sort(false),
      () => cmd.pivotTools.change({ sort: { desc: true } }),
      () => cmd.sort(true),
      () => cmd.pivotTools.change({ sort: { desc: false } }),
    ]
    for (const sort of sorts) {
      const before = rows()
      await sort()
      const sorted = rows()
      expect(sorted).not.toEqual(before)
      // Looked up by city, the notes are as they were. West's null counts too: no note of another
      // city may slip into its row.
      expect(Object.fromEntries(sorted.map(([city, , note]) => [city, note]))).toEqual(notes)
      cmd.pivotTools.refresh()
      expect(rows()).toEqual(sorted)
    }
    // One undo for each sort is enough only because the refreshes in between wrote nothing.
    for (const _ of sorts) cmd.undo()
    expect(rows()).toEqual(first)
  },
)

test('places counted beside a PivotTable stay when it is sorted, and so does its source; a refresh moves no notes', async () => {
  const { ctl, cmd, book, sheet, select } = sales()
  // This second source is in E1:F4, in the same rows as the PivotTable that follows at G1, so
  // moving whole rows would scramble it.
  put(
    book,
    sheet,
    [
      ['City', 'Qty'],
      ['East', 10],
      ['West', 30],
      ['South', 20],
    ],
    0,
    4,
  )
  select('G1')
  await pivotHere(ctl, { ...CHOICE, source: 'E1:F4' }, 'here')
  const source = typedIn(sheet).map(row => row.slice(4, 6))
  put(
    book,
    sheet,
    [
      ['Place', 'Note'],
      [1, 'e'],
      [2, 's'],
      [3, 'w'],
    ],
    0,
    8,
  )
  const beside = () =>
    typedIn(sheet)
      .slice(1, 4)
      .map(row => row.slice(6, 10).join(' '))
  select('H2')
  await cmd.sort(true)
  const sorted = ['West 30 1 w', 'South 20 2 s', 'East 10 3 e']
  expect([beside(), typedIn(sheet).map(row => row.slice(4, 6))]).toEqual([sorted, source])
  put(book, sheet, [[90]], 1, 5)
  cmd.ins.refreshPivots()
  // East's 90 puts it first again, since the descending sort is kept. The notes hold their rows
  // this time: w is now beside East, where West was.
  expect(beside()).toEqual(['East 90 1 w', 'West 30 2 s', 'South 20 3 e'])
})

test('the records of a group in a PivotTable stay under it, whatever it is sorted by', async () => {
  const { ctl, cmd, book, select } = sales()
  await pivotHere(ctl, { ...CHOICE, rows: [0, 1], values: [{ col: 1, fn: 'max' }] }, 'new', false)
  cmd.pivotTools.change({ subtotals: true })
  // Written after the subtotals are switched on, as those change the rows. The note then stands
  // beside the record East 10.
  ctl.apply('cells', () => put(book, ctl.sheet, [['Note'], ['old shop']], 2, 3))
  select('C4')
  await cmd.sort(true)
  // 30 comes before 10 within East, and the note goes down with its record. Each subtotal still
  // closes its own group, although its value equals that of the group's highest record.
  expect(typedIn(ctl.sheet).slice(3, 8)).toEqual([
    ['East', 30, 30, null],
    ['East', 10, 10, 'old shop'],
    ['East الإجمالي', null, 30, null],
    ['West', 20, 20, null],
    ['West الإجمالي', null, 20, null],
  ])
})

test('a PivotTable is not sorted as a list by what its own order cannot tell, and the user hears of it', async () => {
  const { ctl, cmd, book, select, told } = sales()
  await pivotHere(ctl, { ...CHOICE, values: [{ col: 1, fn: 'sum', show: 'diff' }] }, 'new', false)
  ctl.apply('cells', () => put(book, ctl.sheet, [['Note'], ['old shop'], ['new shop']], 2, 2))
  const before = typedIn(ctl.sheet)
  // Starting from the values or from the notes beside them makes no difference: each attempt gives
  // one notice and moves nothing.
  for (const cell of ['B4', 'C4']) {
    select(cell)
    await cmd.sort(false)
  }
  expect([typedIn(ctl.sheet), told]).toEqual([before, ['PivotTable في النطاق', 'PivotTable في النطاق']])
})

// The first chart ends above the total, so nothing is left out. The second reaches over the total
// in row 4 and names it as left out; both have to grow by one row.
test.each([
  ['H1:H3,J1:J3', 'H1:H4,J1:J4', ''],
  ['H1:H4,J1:J4', 'H1:H5,J1:J5', 'H5:J5'],
])('a chart of %s of a PivotTable shows new kinds, too', async (range, grown, leftOut) => {
  const { ctl, cmd, book, sheet, select } = sales()
  select('H1')
  await pivotHere(ctl, { ...CHOICE, values: [...CHOICE.values, { col: 2, fn: 'sum' }] }, 'here')
  const parts = { headings: 'H1:J1', labels: 'H1:H4', leftOut: leftOut && 'H4:J4' }
  book.addSheet('Board')
  const other = book.sheetByName('Board')!
  // One chart is on the PivotTable's own sheet and one on another, where each area carries the
  // sheet's name and must keep it when it grows.
  for (const on of [sheet, other]) {
    const prefix = on === sheet ? '' : "'Sheet1'!"
    const own = range.split(',').map(area => prefix + area)
    book.transact(() =>
      addObject(book, on, {
        kind: 'chart',
        anchor: { r: 0, c: 12, dx: 0, dy: 0 },
        w: 200,
        h: 200,
        chart: { type: 'column', title: '', range: own.join(','), parts },
      }),
    )
  }
  // A fourth record with a new city, still inside A1:C9, adds one row to the output and moves the
  // total to row 5.
  ctl.apply('cells', () => put(book, sheet, [['North', 5, 10]], 4))
  cmd.ins.refreshPivots()
  const charts = [sheet, other].map(on => [...on.objects.values()][0].chart!)
  expect(charts.map(chart => chart.range)).toEqual([
    grown,
    grown
      .split(',')
      .map(area => `'Sheet1'!${area}`)
      .join(','),
  ])
  expect(charts[0].parts).toMatchObject({ labels: 'H1:H5', leftOut })
})

test('a first output covers anything but its source; a refresh covers nothing', async () => {
  const { ctl, cmd, book, sheet, told, select } = sales()
  // The active cell lies inside the source, so nothing is created and SALES stays as it was,
  // formulas included.
  expect(await pivotHere(ctl, CHOICE, 'here')).toBe(false)
  expect([typedIn(sheet), sheet.pivots.size]).toEqual([SALES, 0])

  // The output takes F1:F4. It replaces "covered" in F2 and ends just above "mine" in F5.
  put(book, sheet, [['covered'], [], [], ['mine']], 1, 5)
  select('F1')
  expect(await pivotHere(ctl, CHOICE, 'here')).toBe(true)
  // A third city would push the total into F5. Creation may cover cells there, but a change or a
  // refresh has to give up, and the definition keeps its old rows.
  put(book, sheet, [['North', 1]], 4)
  const before = typedIn(sheet)
  cmd.pivotTools.change({ rows: [0, 1] })
  cmd.ins.refreshPivots()
  expect(told).toEqual([
    'تعذّر إنشاء PivotTable',
    'أُزيل ما كان في \u2066F2\u2069.',
    'تعذّر تحديث PivotTable',
    'تعذّر تحديث PivotTable',
  ])
  expect([typedIn(sheet), cmd.pivotTools.current?.def.rows]).toEqual([before, [0]])

  cmd.pivotTools.removePivot()
  await nextTurn()
  // Removing clears only the output's own cells.
  expect([typedIn(sheet).map(row => row[5]), sheet.pivots.size]).toEqual([
    [null, null, null, null, 'mine'],
    0,
  ])
})

test('one whose source, fields or rights are gone is named, and stays as it was', async () => {
  const { ctl, book, sheet } = sales()
  await pivotHere(ctl, CHOICE, 'new')
  const before = typedIn(ctl.sheet)
  // The source now differs from the output, so a refresh that went through would show in the
  // cells.
  put(book, sheet, [[11]], 1, 1)
  // The harms add up: the sheet is still protected when a field goes, and each refresh has to name
  // the newest one. The first allows "pivot", which is not enough to rewrite the cells.
  const harms = [
    [() => book.setSheet(ctl.sheet.id, { protect: { hash: '', salt: '', allow: ['pivot'] } }), 'محمية'],
    [() => shiftCells(book, sheet, 'cols', 1, -1), 'حقوله'],
    [() => book.removeSheet(sheet.id), 'لم يعد نطاق المصدر'],
  ] as const
  for (const [harm, words] of harms) {
    harm()
    expect(refreshPivots(ctl)).toEqual([expect.stringMatching(`PivotTable1.*${words}`)])
    expect(typedIn(ctl.sheet)).toEqual(before)
  }
})

test('the forms of the tab: a calculated field replaces its namesake, and bands are made and undone', async () => {
  const { ctl, cmd, answers } = sales()
  await pivotHere(ctl, { ...CHOICE, rows: [1] }, 'new')
  // The answer is queued before the command opens its form, and the turn afterwards lets the form
  // finish. Returned is the first row under the heading.
  const answering = async (command: () => void, answer: Record<string, string>) => {
    answers.push(answer)
    command()
    await nextTurn()
    return typedIn(ctl.sheet)[3]
  }
  const { calculated, group, rename } = cmd.pivotTools
  await answering(calculated, { name: 'Tax', formula: '=Qty' })
  // The name is trimmed and so meets the existing Tax. There are still three columns, and the
  // value is 20 / 4 = 5.
  expect(await answering(calculated, { name: ' Tax ', formula: '=Twice/4' })).toEqual([10, 10, 5])
  const bands = { field: '1', by: 'range', start: '', end: '', step: '0' }
  // With a step of 0 the bands are ten wide here: 10 falls into 10-19.
  expect(await answering(group, bands)).toEqual(['10-19', 10, 5])
  expect(await answering(group, { ...bands, by: 'none' })).toEqual([10, 10, 5])
  // A blank name is not taken over.
  await answering(rename, { name: ' ' })
  expect(cmd.pivotTools.current?.def.name).toBe('PivotTable1')
})

function form() {
  const screen = sales()
  return { ...screen, cursor: new RecordCursor(screen.ctl, screen.sheet, parseRange('A1:C4')!) }
}

test('the data form writes only fields that changed, and formulas move up with their records', () => {
  const { book, sheet, cursor } = form()
  // The format shows only the date, so writing the field back from its displayed text would lose
  // the fraction.
  const stamp = { v: 46_000.123456, s: { fmt: 'yyyy-mm-dd' } }
  put(book, sheet, [[stamp]], 2, 1)
  cursor.move(1)
  cursor.type(0, 'South')
  // Moving on saves what was typed, so South is written here. Text typed into a record that is
  // then removed goes with it, and the save afterwards has nothing to write.
  cursor.move(-1)
  cursor.type(0, 'dropped')
  cursor.remove()
  cursor.save()
  expect(typedIn(sheet).slice(1)).toEqual([
    ['South', stamp.v, '=B2*2'],
    ['East', 30, '=B3*2'],
  ])
  cursor.move(1)
  cursor.remove()
  // With the last record gone the cursor falls back to the one before it; with none left it stands
  // on a new one.
  expect([cursor.textOf(0), cursor.isNew]).toEqual(['South', false])
  cursor.remove()
  expect([typedIn(sheet).length, cursor.isNew]).toEqual([1, true])
})

test('a new record goes above the totals row, which then counts it', () => {
  const { ctl, book, sheet, cursor } = form()
  createTable(book, sheet, cursor.range, true, 'green')
  const [id] = sheet.tables.keys()
  setTotals(book, sheet, CALC, id, true)
  // Refers to C2:C5, down to the totals row, to show that formulas elsewhere grow with the
  // inserted row.
  book.setCell(sheet, 0, 6, { f: '=MAX(C2:C5)' })
  cursor.add()
  // The next `add` saves this record and starts another; the one after that finds nothing typed
  // and inserts nothing. The total is 20 + 40 + 60 + 5 = 125.
  cursor.type(2, '5')
  cursor.add()
  cursor.add()
  expect([rangeName(sheet.tables.get(id)!.range), ctl.calc.value(sheet, 5, 2), cursor.row]).toEqual([
    'A1:C6',
    125,
    5,
  ])
  expect(sheet.cell(0, 6)?.f).toBe('=MAX(C2:C6)')
})

test('the data form leaves merged cells whole', () => {
  const { book, sheet, cursor, told } = form()
  book.merge(sheet, parseRange('A5:C5')!)
  cursor.add()
  cursor.type(1, '7')
  cursor.add()
  // The merge was where the new record belongs, so it moves down a row in one piece, and the
  // record takes over the formula.
  expect([typedIn(sheet)[4], sheet.mergeList().map(rangeName)]).toEqual([[null, 7, '=B5*2'], ['A6:C6']])
  // This merge reaches over two rows in one column of the form. Saving and removing are both
  // refused with a notice, and the typed text is kept.
  book.merge(sheet, parseRange('A5:A6')!)
  cursor.type(0, 'North')
  expect([cursor.save(), cursor.textOf(0), told]).toEqual([false, 'North', ['خلايا مدمجة']])
  cursor.row = 3
  cursor.remove()
  expect([typedIn(sheet).length, told.length]).toEqual([5, 2])
})

test('the data form asks about what a rule refuses, in a new record by that of the last one', async () => {
  const { book, sheet, cursor } = form()
  const rule = { range: parseRange('B2:B4')!, type: 'list', a: '0,4,16' } as const
  book.setSheet(sheet.id, { validations: [rule] })
  // Row index 1 is the first record. Index 4 is the new one, below the rule's range, and is judged
  // by the rule of the last record.
  for (const row of [1, 4]) {
    cursor.row = row
    cursor.type(1, '5')
    expect(await cursor.check()).toBe(false)
    cursor.type(1, '16')
    expect(await cursor.check()).toBe(true)
  }
})

test('on a protected sheet the form deletes nothing by halves, and inserts no row', () => {
  const { book, sheet, cursor } = form()
  // Column C stays locked, so removing a record would delete just two of its three fields. The
  // text below the list means that a new record needs an inserted row. Both are refused.
  book.styleCells(sheet, parseRange('A2:B9')!, { unlocked: true })
  put(book, sheet, [['below']], 4)
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: ['objects'] } })
  const before = typedIn(sheet)
  cursor.remove()
  cursor.add()
  cursor.type(0, 'North')
  expect([cursor.save(), cursor.textOf(0), typedIn(sheet)]).toEqual([false, 'North', before])
})

test('the form stays on its record while another device moves rows and columns', () => {
  const { book, sheet, cursor } = form()
  cursor.type(1, '11')
  for (const axis of ['rows', 'cols'] as const) {
    shiftCells(book, sheet, axis, 1, 1)
    // `follow` gets the same axis, place and count as the shift. The typed 11 then belongs to row
    // 3 and column C instead of B2.
    cursor.follow({ kind: 'shift', axis, at: 1, count: 1 })
  }
  cursor.save()
  expect(typedIn(sheet)[2]).toEqual(['East', null, 11, '=C3*2'])
})

test('a refresh keeps the number format that the values were given', async () => {
  const { ctl, cmd } = sales()
  await pivotHere(ctl, CHOICE, 'new')
  const { out } = cmd.pivotTools.current!.def
  // Narrowed to the last column, this selects the values without their labels, down to the total
  // that is checked below.
  ctl.selectRange({ ...out!, left: out!.right })
  cmd.setStyle({ fmt: '#,##0' })
  cmd.ins.refreshPivots()
  expect(ctl.sheet.cell(out!.bottom, out!.right)?.s?.fmt).toBe('#,##0')
})

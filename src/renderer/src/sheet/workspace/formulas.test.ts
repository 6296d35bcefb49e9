// The Formulas tab's commands: traces, names and calculation.

import { expect, test, vi } from 'vitest'
import { trWith } from '../../i18n'
import { cellName, rangeName } from '../model/address'
import { createTable } from '../model/lists/tableEdits'
import { namesOf, setNames } from '../model/names'
import { bookOf, put, type Typed } from '../testing/books'
import { screenOf } from '../testing/screen'
import { followWatches, watchCircles } from '../tools/auditing'
import { traces } from '../tools/auditing/tracing'
import { addWatches, watchesOf } from '../tools/auditing/watches'
import { SPECIALS } from '../tools/goTo/specials'
import { defineName } from '../tools/names/defineName'
import { nameValue } from '../tools/names/nameValue'
import { watchStale } from '../tools/workbook'

/**
 * Fills Sheet1 and Other before the screen opens, so the followers passed to it start with
 * formulas that already point across sheets.
 */
function open(rows: Typed[][], others: Typed[][] = []) {
  const { book, sheet } = bookOf(rows)
  const other = book.sheet(book.addSheet('Other'))!
  put(book, other, others)
  const screen = screenOf(book, { onOpen: [watchStale, watchCircles, followWatches] })
  // Arrows as short text: "B1:B3>A1" runs from the cells read to their reader, and "sheet" stands
  // for a source without a range here.
  const arrows = () =>
    traces.get(screen.ctl).arrows.map(({ from, to, color }) => {
      return `${from ? rangeName(from) : 'sheet'}>${cellName(to.r, to.c)}${color === '#dc2626' ? ' red' : ''}`
    })
  return { ...screen, book, sheet, other, formulas: screen.cmd.formulas, arrows }
}

test('a trace goes a level further on its own cell, and starts anew on another', () => {
  const { ctl, other, formulas, select, arrows } = open([
    ['=SUM(B1:B3)', 1, 2, '=Other!A1'],
    [null, '=C1+E1', null, null, 1],
  ])
  // The first call draws what A1 reads. The second goes on to B2, the one formula in B1:B3, and
  // adds C1 and E1.
  formulas.tracePrecedents()
  formulas.tracePrecedents()
  expect(arrows()).toEqual(['B1:B3>A1', 'C1>B2', 'E1>B2'])
  formulas.removeArrows('all')
  // A1 is traced one level, then D1. The first arrow stays but goes no deeper, because the active
  // cell has changed.
  formulas.tracePrecedents()
  select('D1')
  formulas.tracePrecedents()
  expect(arrows()).toEqual(['B1:B3>A1', 'sheet>D1'])
  ctl.showSheet(other.id)
  expect(arrows()).toEqual([])
})

// A1 divides by C1, which is itself an error, so only that arrow is red; B1 is a plain 1.
test('error arrows are red where an error comes from, and go with the precedents', () => {
  const { formulas, arrows } = open([['=B1/C1', 1, '=1/0', '=A1']])
  formulas.traceError()
  formulas.traceDependents()
  expect(arrows()).toEqual(['B1>A1', 'C1>A1 red', 'A1>D1'])
  // Removing precedents takes the red arrow along and leaves the one to D1.
  formulas.removeArrows('prec')
  expect(arrows()).toEqual(['A1>D1'])
})

test('readers on other sheets are named', () => {
  const { ctl, formulas } = open([[1]], [[null, '=Sheet1!A1']])
  const info = vi.spyOn(ctl.dialogs, 'info')
  formulas.traceDependents()
  expect(info.mock.calls[0][1]).toContain('Other!B1')
})

test('Go To Special selects the precedents and the dependents of this sheet', () => {
  const { ctl, select } = open([
    [1, '=A1+D1:D2+Other!A1'],
    [null, '=A1'],
  ])
  // Joins the further areas, if there are some, with the main range, so a selection in several
  // pieces is compared whole.
  const found = (kind: string) => {
    SPECIALS.find(({ value }) => value === kind)!.select(ctl, {} as never)
    return [...(ctl.sel.areas ?? []), ctl.sel.range].map(rangeName)
  }
  // B1 and B2 both read A1 and come out as one range. For B1, Other!A1 is left out, as a selection
  // stays on one sheet.
  expect(found('dependents')).toEqual(['B1:B2'])
  select('B1')
  expect(found('precedents')).toEqual(['A1', 'D1:D2'])
})

test('a circle is listed after the change, leads to its cell, and goes when it is broken', async () => {
  const { ctl, book, sheet, other, formulas, active } = open([['=Other!B2']], [[], [null, '=Sheet1!A1']])
  // The list is brought up to date after the change, so it is polled. A1 reads Other!B2, which
  // reads A1 back.
  await expect.poll(() => formulas.circular.map(({ label }) => label)).toEqual(['A1', 'Other!B2'])
  formulas.circular[1].go()
  expect([ctl.sheet.id, active()]).toEqual([other.id, 'B2'])
  // A plain 1 in A1 ends the circle for both cells.
  put(book, sheet, [[1]])
  await expect.poll(() => formulas.circular).toEqual([])
})

// Blanks and signs turn into single underscores or drop out: "Qty (pcs)" gives Qty_pcs. The number
// 2020, the error and AB12, which reads as a cell address, give no name.
test.each([
  ['top', { Unit_Price: 'A2:A3', Qty_pcs: 'B2:B3' }],
  ['left', { Unit_Price: 'B1:C1', سعر: 'B2:C2' }],
  ['bottom', { low: 'B1:B2' }],
  ['right', { high: 'A2:B2' }],
])('names from the %s of a selection', async (edge, expected) => {
  const { book, formulas, select, answers, told } = open([
    [' Unit  Price', 'Qty (pcs)', 2020],
    ['سعر', 1, 'high'],
    ['AB12', 'low', '=NA()'],
  ])
  const [first] = Object.keys(expected)
  // The same name in capitals already exists; it has to be replaced and not kept beside the new
  // one.
  setNames(book, { [first.toUpperCase()]: { ref: '=1', comment: 'replaced' } })
  select('A1:C3')
  answers.push({ edge })
  formulas.createFromSelection()
  await expect.poll(() => told).toEqual([trWith('تم إنشاء {0} اسمًا', Object.keys(expected).length)])
  // Drops the sheet and the dollar signs, so $A$2:$A$3 on a sheet becomes A2:A3.
  const refs = Object.entries(namesOf(book)).map(([name, { ref }]) => [name, ref.replace(/^.*!|\$/g, '')])
  expect(Object.fromEntries(refs)).toEqual(expected)
})

test('a selection gives no name that a table has', async () => {
  const { book, sheet, formulas, select, answers, told } = open([
    ['Table1', 'Price'],
    [1, 2],
  ])
  // The table stands below the selection, and the heading "Table1" has to yield to its name.
  createTable(book, sheet, { top: 5, left: 0, bottom: 6, right: 0 }, true)
  select('A1:B2')
  answers.push({ edge: 'top' })
  formulas.createFromSelection()
  await expect.poll(() => told).toEqual(['تم إنشاء اسم واحد'])
  expect(Object.keys(namesOf(book))).toEqual(['Price'])
})

test('Define Name refuses a name in use in any case, and moves an edited one', async () => {
  const { ctl, book, other, select, answers, told } = open([[1], [2], [3], [4], [5], [6], [7]])
  const define = (fields: Record<string, string>, key?: string) => {
    answers.push({ name: '', scope: '', comment: ' ', ref: '', ...fields })
    return defineName(ctl, key ? { ...namesOf(book)[key], key, name: key } : undefined)
  }
  select('A1:A7')
  // Rate takes the selection. RATE is refused as the same name, and A1 as a cell address, but RATE
  // may exist within Other. Moving Rate there then clashes, while changing only its case does not.
  await define({ name: 'Rate' })
  await define({ name: 'RATE' })
  await define({ name: 'A1' })
  await define({ name: 'RATE', scope: other.id, ref: '1/4' })
  await define({ name: 'Rate', scope: other.id }, 'Rate')
  await define({ name: 'rate' }, 'Rate')
  expect(told).toEqual(['اسم مستخدم', 'اسم غير صالح', 'اسم مستخدم'])
  const names = namesOf(book)
  // A name bound to one sheet carries that sheet's id in its key, so both can exist side by side.
  expect(names).toEqual({
    rate: { ref: "='Sheet1'!$A$1:$A$7" },
    [`RATE@${other.id}`]: { ref: '=1/4', scope: other.id },
  })
  const values = Object.entries(names).map(([key, def]) =>
    nameValue(ctl.calc, ctl.sheet, { ...def, key, name: 'rate' }, ctl.sel.active),
  )
  // The edited name was stored anew and comes last. Both are asked for as "rate", yet each gives
  // its own value; the list stops after six.
  expect(values).toEqual(['0.25', '{1;2;3;4;5;6;…}'])
})

test('manual calculation keeps results until it is automatic again', () => {
  const { ctl, book, sheet, formulas } = open([[1, '=A1*2']])
  const state = () => [formulas.calcMode, formulas.stale, ctl.calc.value(sheet, 0, 1)]
  formulas.setCalcMode('manual')
  // Results count as stale as soon as the mode is manual, even before a cell changes.
  expect(state()).toEqual(['manual', true, 2])
  put(book, sheet, [[5]])
  expect(state()).toEqual(['manual', true, 2])
  formulas.setCalcMode('auto')
  expect(state()).toEqual(['auto', false, 10])
})

test('undo brings back a deleted name, and a theme, before what was typed', () => {
  const { book, sheet } = bookOf([['=Rate*2']])
  const { ctl, cmd } = screenOf(book)
  const theme = cmd.layout.theme
  const valueNow = () => ctl.calc.value(sheet, 0, 0)
  setNames(book, { Rate: { ref: '=5' } })
  // Ends the running undo step, so that the typing below does not join the definition of Rate.
  book.undo.stopCapturing()
  put(book, sheet, [['typed']], 3)
  ctl.apply('cells', () => setNames(book, {}))
  cmd.layout.setTheme({ effect: 'glow' })
  expect([valueNow(), cmd.layout.theme.effect]).toEqual([
    expect.objectContaining({ message: '#NAME?' }),
    'glow',
  ])
  // The theme and the deletion are steps of their own: the first undo returns the theme, the
  // second the name, and "typed" stays.
  cmd.undo()
  expect(cmd.layout.theme).toEqual(theme)
  cmd.undo()
  expect([valueNow(), sheet.cell(3, 0)?.v]).toEqual([10, 'typed'])
  cmd.redo()
  expect(valueNow()).toMatchObject({ message: '#NAME?' })
})

test('a watched cell stays the same one, and comes back with its row', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => stored.get(name) ?? null,
    setItem: (name: string, value: string) => stored.set(name, value),
  })
  const { ctl, cmd, sheet, select, answers } = open([['a'], ['b'], ['c']])
  answers.push({ cells: 'A2:A3' })
  await addWatches(ctl)
  // Reads what the watched cells hold, so a watch that stayed at its old address would show
  // another letter.
  const watched = () => watchesOf(ctl).map(({ r, c }) => sheet.cell(r, c)?.v)
  select('1:1')
  cmd.insert('rows')
  expect(watched()).toEqual(['b', 'c'])
  // After the insertion "b" is in row 3. Removing that row drops its watch, and undo returns it,
  // possibly in another order, hence the sort.
  select('3:3')
  cmd.remove('rows')
  expect(watched()).toEqual(['c'])
  cmd.undo()
  expect(watched().sort()).toEqual(['b', 'c'])
  // The stored list has to follow the undo too, and hold both watches again.
  expect(JSON.parse([...stored.values()][0])).toHaveLength(2)
  vi.unstubAllGlobals()
})

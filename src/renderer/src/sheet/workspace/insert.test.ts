// The Insert commands, and those of the selected object.

import { expect, test } from 'vitest'
import { orphansOf } from '../../lib/orphans'
import { IS_GONE } from '../../ui'
import { contextItems, type SheetCommands } from '../commands'
import { parseRange } from '../model/address'
import { bookToData } from '../model/bookData'
import { hfOf } from '../model/headerFooter'
import { shiftLines } from '../model/positions'
import { bookOf, put } from '../testing/books'
import { screenOf } from '../testing/screen'
import { putChart, selectionIds } from '../tools/objects'
import { selectWithGroup, toggleObject } from '../tools/objects/selection'

/**
 * Row 1 holds titles, B2 a true and B3 a formula, so the tests have a text, a true and a result to
 * work on. `all` reads the objects at each call, so it also shows what later commands did.
 */
function open() {
  const { book, sheet } = bookOf([
    ['item', 'price'],
    ['pen', true],
    ['ink', '=1+1'],
  ])
  return { book, sheet, all: () => [...sheet.objects.values()], ...screenOf(book) }
}

test('a chart stands beside its data, and each change of it is a step of its own', () => {
  const { cmd, all, select } = open()
  select('A2')
  cmd.ins.chart('map')
  // One selected cell is enough: the chart takes the whole block A1:B3 around A2. The data end in
  // column index 1, one column stays free, and the chart is anchored at index 3.
  const [first] = all()
  expect(first).toMatchObject({ kind: 'map', anchor: { r: 0, c: 3 }, h: 300, chart: { range: 'A1:B3' } })
  cmd.ins.chartChange({ type: 'pie', axisMin: 3 })
  cmd.ins.chartChange({ axisMin: undefined })
  // The strict comparison also fails on a key that is there with the value undefined, so taking
  // back `axisMin` has to remove the key. Choosing a type turns the kind from map to chart.
  expect(cmd.selectedObject).toStrictEqual({
    ...first,
    kind: 'chart',
    chart: { ...first.chart, type: 'pie' },
  })
  cmd.undo()
  cmd.undo()
  expect(all()).toEqual([first])
})

test('a chart that others delete under its dialog comes back where it stood, over its own cells', () => {
  const { cmd, ctl, book, sheet, told, select } = open()
  select('A2')
  cmd.ins.chart('column')
  const [[id, object]] = sheet.objects
  // What the dialog showed differs from the stored object in width and alternative text. So the
  // test can tell that the object comes back as it was shown.
  const shown = { ...object, w: 300, alt: 'prices' }
  const orphans = orphansOf(book.ydoc)
  orphans.subscribe(() => undefined)
  // Takes the first card off the list before asking it to put its work back. A refused card must
  // be listed again, or the second call after the hidden sheet would find none.
  const putBack = () => {
    const [orphan] = orphans.get()
    orphans.remove(orphan.id)
    orphan.putBack!('')
  }
  const apply = () =>
    putChart(ctl, object.chart!, { ...object.chart!, title: 'mine' }, { id, sheetId: sheet.id, shown })

  sheet.objects.delete(id)
  apply()
  const other = book.sheet(book.addSheet('other'))!
  ctl.showSheet(other.id)
  // The two new rows come in while the object is gone. Its anchor must still move from row 0 to 2
  // and its range from A1:B3 to A3:B5.
  shiftLines(book, sheet, { axis: 'rows', at: 0, count: 2 })
  book.setSheet(sheet.id, { hidden: true })
  putBack()
  expect([told.splice(0), sheet.objects.size]).toEqual([['هذه الورقة مخفية. أظهرها أولًا.'], 0])
  book.setSheet(sheet.id, { hidden: false })
  putBack()
  // Putting back also leads to the sheet of the chart, although the other one was shown.
  expect(ctl.sheet).toBe(sheet)
  const back = { ...shown, anchor: { ...object.anchor, r: 2 }, chart: expect.anything() }
  expect([...sheet.objects]).toMatchObject([[id, back]])
  expect(sheet.objects.get(id)!.chart).toMatchObject({ range: 'A3:B5', title: 'mine' })

  sheet.objects.delete(id)
  apply()
  // Here the object is back before the card is used. The title goes into that object, and no
  // second one is made.
  sheet.objects.set(id, shown)
  putBack()
  expect([...sheet.objects.values()]).toMatchObject([{ chart: { title: 'mine' } }])

  sheet.objects.set(id, shown)
  book.setSheet(sheet.id, { hidden: true })
  // A hidden sheet does not stop the change while the object itself still exists.
  apply()
  expect([...sheet.objects.values()]).toMatchObject([{ chart: { title: 'mine' } }])
  book.setSheet(sheet.id, { hidden: false })

  sheet.objects.delete(id)
  apply()
  ctl.showSheet(other.id)
  // With its sheet removed the chart has nowhere to go: the user is told so, and the sheet now
  // shown must not receive it.
  book.removeSheet(sheet.id)
  putBack()
  expect(told).toEqual([IS_GONE])
  expect(other.objects.size).toBe(0)
})

test('an object that was hidden is no longer selected', () => {
  const { cmd, ctl, sheet } = open()
  cmd.ins.chart('column')
  const [id] = sheet.objects.keys()
  expect(selectionIds(ctl)).toEqual([id])
  // The id was selected before the object was hidden. Unless the selection leaves hidden objects
  // out, the deletion below would remove something that the user cannot see.
  sheet.objects.set(id, { ...sheet.objects.get(id)!, hidden: true })
  expect([selectionIds(ctl), cmd.selectedObject]).toEqual([[], null])
  cmd.ins.deleteObject()
  expect(sheet.objects.size).toBe(1)
})

test('a change that changes nothing sends nothing', () => {
  const { cmd, ctl } = open()
  cmd.ins.chart('column')
  const { version } = ctl
  cmd.ins.chartChange({ title: '', xTitle: undefined })
  cmd.ins.resizeObject(480, 288)
  // The line above can leave the version alone because a new chart has that size already. This
  // size is another one, so it has to be turned down.
  cmd.ins.resizeObject(12, 40)
  cmd.ins.order(true)
  cmd.layout.order('front')
  expect(ctl.version).toBe(version)
})

test('objects are selected with their group or one by one, until a cell is', () => {
  const { cmd, ctl, sheet, select } = open()
  for (let i = 0; i < 3; i++) cmd.ins.chart('column')
  const [a, b, c] = sheet.objects.keys()
  // The chart inserted last is still selected, so adding the first makes a pair of `a` and `c`,
  // which is then grouped. Later `c` brings `a` along, while toggling takes out `c` alone.
  toggleObject(ctl, a)
  cmd.layout.group(true)
  selectWithGroup(ctl, b)
  expect(selectionIds(ctl)).toEqual([b])
  selectWithGroup(ctl, c)
  expect(selectionIds(ctl)).toEqual([a, c])
  toggleObject(ctl, c)
  expect(cmd.selectedObject).toEqual(sheet.objects.get(a))
  select('A1')
  expect(selectionIds(ctl)).toEqual([])
})

// The keys are row and column counted from 0, so 1,6 is G2. A location beside the data gets one
// line for each row, one below gets one for each column; of B11:C12 just the first row is used.
test.each([
  ['B2:F3', 'G2:G3', { '1,6': 'B2:F2', '2,6': 'B3:F3' }],
  ['B2:B10', 'B11', { '10,1': 'B2:B10' }],
  ['B2:C10', 'B11:C12', { '10,1': 'B2:B10', '10,2': 'C2:C10' }],
])('sparklines of %s in %s', async (data, location, ranges) => {
  const { cmd, ctl, sheet, answers, select } = open()
  // The answer to the dialog has to be waiting before the command asks for it. The command
  // finishes later, hence the polling.
  answers.push({ data, location })
  cmd.ins.sparkline('line')
  await expect
    .poll(() => Object.fromEntries([...sheet.sparks].map(([at, { range }]) => [at, range])))
    .toEqual(ranges)
  const clearing = () =>
    contextItems(ctl, 'cell').flatMap(item =>
      item !== 'separator' && item.label === 'مسح خطوط المؤشر' ? item.run : [],
    )
  select('Z1')
  expect(clearing()).toEqual([])
  select(location)
  clearing()[0]()
  expect(sheet.sparks.size).toBe(0)
})

test('check boxes keep only what was true, say what they replace, and leave filtered rows and covered cells alone', () => {
  const { cmd, book, sheet, select, told } = open()
  put(book, sheet, [['big', true], [], ['far', 7]], 3)
  // B5 is covered by the merge and must stay without a record. Its row passes the filter through
  // the empty entry, so the merge alone protects it; B6 keeps its 7 because "far" is filtered out.
  book.merge(sheet, parseRange('B4:B5')!)
  book.setSheet(sheet.id, {
    filter: { range: parseRange('A1:A6')!, criteria: { 0: ['pen', 'ink', 'big', ''] } },
  })
  select('B1:B6')
  cmd.ins.checkbox()
  const box = (v: boolean) => ({ v, s: { check: true } })
  expect([0, 1, 2, 3, 4, 5].map(r => sheet.cell(r, 1))).toEqual([
    box(false),
    box(true),
    box(false),
    box(true),
    undefined,
    { v: 7 },
  ])
  expect(told).toEqual([expect.stringMatching(/^أُزيل ما كان في .*B/)])
})

test('Header & Footer writes what is printed, also after Page Setup', async () => {
  const { cmd, answers } = open()
  // The centre is set twice, plainly and in parts. The dialog's answer replaces it, trimmed, while
  // the left part, which the dialog does not ask for, must survive.
  cmd.layout.setPage({ header: 'old', hf: { header: { l: 'left', c: 'centre' } } })
  answers.push({ header: ' top ', footer: '&[Page]' })
  cmd.ins.headerFooter()
  await expect
    .poll(() => hfOf(cmd.layout.page))
    .toEqual({ header: { l: 'left', c: 'top' }, footer: { c: '&[Page]' } })
})

test.each<[string, (ins: SheetCommands['ins']) => unknown]>([
  ['chart', ins => ins.chart('pie')],
  ['chartChange', ins => ins.chartChange({ title: 'x' })],
  ['deleteObject', ins => ins.deleteObject()],
])('a protected sheet refuses %s', async (_name, act) => {
  const { book, sheet, cmd, told } = open()
  // The chart goes in before the protection, so that changing and deleting have a selected object
  // to be refused on. Comparing the whole book shows that nothing else was touched either.
  cmd.ins.chart('column')
  book.setSheet(sheet.id, { protect: { hash: '', salt: '', allow: [] } })
  const before = bookToData(book)
  act(cmd.ins)
  await expect.poll(() => told).toEqual(['ورقة محمية'])
  expect(bookToData(book)).toEqual(before)
})

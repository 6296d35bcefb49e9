// Sheet views and custom views, through the commands.

import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { readDodoGrid, readOds, readXlsx, snapshotOf, writeDodoGrid, writeOds, writeXlsx } from '../files'
import { cleanBook } from '../files/cleanBook'
import { bookToData, loadBookData } from '../model/bookData'
import { renameSheet, shiftCells } from '../model/positions'
import { customViewsOf, hiddenOf, sheetViewsOf } from '../model/views'
import { sheetInFront, Workbook } from '../model/workbook'
import { bookOf, put } from '../testing/books'
import { screenOf } from '../testing/screen'
import { twoWindows } from '../testing/twoWindows'
import { followBase } from '../tools/sheetViews'
import { addCustomView, showCustomView } from '../tools/sheetViews/customViews'
import { deleteView, duplicateView, renameView } from '../tools/sheetViews/sheetViews'

/**
 * Rows and columns count from 0 here, so row 0 is the heading "n" and row 3 holds the value 3.
 */
const ROWS = [['n'], [1], [2], [3], [4], [5]]
const RANGE = { top: 0, left: 0, bottom: 5, right: 0 }

/**
 * Without an argument the test gets its own book of ROWS; tests with two windows pass in one of
 * them. followBase joins as an open listener, since the base look has to follow edits made while a
 * view is on.
 */
function open({ book, sheet } = bookOf(ROWS)) {
  const screen = screenOf(book, { onOpen: [followBase] })
  const { view } = screen.cmd
  // The change runs through ctl.apply, as an edit made in the window does, and not straight on the
  // book.
  const hide = (...rows: number[]) =>
    screen.ctl.apply('cells', () => book.setHidden(sheet, 'rows', rows, true))
  // Starts a view from the look on the screen, hides more rows in it and keeps it under a name.
  // Rows hidden before the call are therefore part of the view as well.
  async function keepAs(name: string, ...rows: number[]) {
    view.newView()
    hide(...rows)
    // The answer has to be waiting before keepView asks for the name.
    screen.answers.push({ name })
    view.keepView()
    // The name arrives only after the dialog's answer is taken, so the test polls for it. It is
    // compared trimmed: " A " is kept as "A".
    await expect.poll(() => view.currentSheetView).toBe(name.trim())
  }
  return { ...screen, book, sheet, view, hide, keepAs, hidden: () => hiddenOf(sheet.rows) }
}

test('a view is saved when it is left, and the exit brings back the look from before the first view', async () => {
  const { view, hide, keepAs, hidden } = open()
  // Hidden before the first view, so this is the base look. A then holds [1, 2], and B, started on
  // top of A, holds [1, 2, 3].
  hide(1)
  await keepAs(' A ', 2)
  await keepAs('B', 3)
  view.switchSheetView('A')
  expect(hidden()).toEqual([1, 2])
  // Nothing keeps this row by hand. It is in A further down only because switching to B saves the
  // view that is left.
  hide(4)
  view.switchSheetView('B')
  // A name that no view has changes nothing: B stays on with its rows.
  view.switchSheetView('gone')
  expect([view.currentSheetView, hidden()]).toEqual(['B', [1, 2, 3]])
  view.switchSheetView('A')
  expect(hidden()).toEqual([1, 2, 4])
  // This view gets no name, so row 5 goes with it at the exit. The look returns to [1], not to A's
  // rows, and A itself is still [1, 2, 4].
  view.newView()
  hide(5)
  view.exitView()
  expect([view.currentSheetView, hidden()]).toEqual([null, [1]])
  view.switchSheetView('A')
  expect(hidden()).toEqual([1, 2, 4])
})

test('a view belongs to its sheet', async () => {
  const { ctl, cmd, view, sheet, keepAs } = open()
  await keepAs('A', 2)
  // The new sheet comes to the front with no views of its own. The exit there must not end view A
  // on the first sheet.
  cmd.addSheet()
  view.exitView()
  expect([view.currentSheetView, view.sheetViews]).toEqual([null, []])
  ctl.showSheet(sheet.id)
  expect(view.currentSheetView).toBe('A')
})

test('the base follows rows inserted elsewhere, a deletion that is undone, and the sheet of its criteria', () => {
  const { here, there } = twoWindows(ROWS)
  const { ctl, cmd, view, book, sheet, hide, hidden } = open(here)
  const terms = book.sheet(book.addSheet('Terms'))!
  put(book, terms, [['n'], [2]])
  // The criteria lie on another sheet, so the base must follow edits to Terms as well as to its
  // own rows.
  cmd.setSheet({ advFilter: { range: RANGE, criteria: "'Terms'!A1:A2" } })
  hide(2)
  view.newView()
  // Clears the filter inside the view only; the exit has to bring it back from the base.
  cmd.setSheet({ advFilter: null })
  // Two rows inserted at the top by the other window move hidden row 2 to 4 and the range from 0–5
  // to 2–7.
  shiftCells(there.book, there.sheet, 'rows', 0, 2)
  // Deletes row 4, the very row that the base hides. Undo must return the row and its hidden state
  // in the base too; ctl.apply is what makes the deletion a step that can be undone.
  ctl.apply('cells', () => shiftCells(book, sheet, 'rows', 4, -1))
  cmd.undo()
  // One row inserted on Terms turns A1:A2 into A2:A3, and the new sheet name has to appear in the
  // reference.
  shiftCells(book, terms, 'rows', 0, 1)
  renameSheet(book, terms, 'My terms')
  view.exitView()
  expect(hidden()).toEqual([4])
  expect(sheet.field('advFilter')).toEqual({
    range: { ...RANGE, top: 2, bottom: 7 },
    criteria: "'My terms'!A2:A3",
  })
})

test('no two sheet views get one name, and a deleted one goes on as a temporary view', async () => {
  const { ctl, view, keepAs, hidden } = open()
  await keepAs('A', 2)
  // Copies take the next free number: first "A (2)", then "A (3)". Renaming to a name in use is
  // refused, while renaming the current view carries its new name along.
  duplicateView(ctl, 'A')
  duplicateView(ctl, 'A')
  expect(renameView(ctl, 'A', 'A (2)')).toBe(false)
  expect(renameView(ctl, 'A', 'B')).toBe(true)
  expect([view.currentSheetView, view.sheetViews]).toEqual(['B', ['B', 'A (2)', 'A (3)']])
  deleteView(ctl, 'B')
  expect([view.currentSheetView, hidden()]).toEqual(['', [2]])
  view.exitView()
  expect(view.sheetViews).toEqual(['A (2)', 'A (3)'])
})

test('Freeze Panes leaves something to scroll', () => {
  const { ctl, cmd, sheet, select, told } = open()
  // Gives the grid a size of 900 by 500, against which the command can judge whether the frozen
  // part leaves room.
  ctl.area = { getBoundingClientRect: () => ({ width: 900, height: 500 }) } as HTMLElement
  const frozen = () => [sheet.field('freezeRows'), sheet.field('freezeCols')]
  select('C10')
  cmd.freeze('panes')
  expect(frozen()).toEqual([9, 2])
  // C10 froze the 9 rows above it and the 2 columns to its left. C60 would freeze 59 rows, too
  // many for this height, so the earlier freeze stays and one message is shown.
  select('C60')
  cmd.freeze('panes')
  expect([frozen(), told]).toEqual([[9, 2], ['تجميد الأجزاء']])
})

test('a custom view brings back its sheet, hidden or not, and only what it was told to keep', () => {
  const { ctl, cmd, book, sheet, select, active, hide, hidden } = open()
  select('A4')
  cmd.setZoom(1.5)
  hide(2)
  addCustomView(ctl, { name: 'all', withPrint: true, withHidden: true })
  addCustomView(ctl, { name: 'bare', withPrint: false, withHidden: false })
  const [all, bare] = customViewsOf(book)
  // From here on everything differs from what the views recorded: another hidden row, a frozen
  // row, another zoom, another sheet in front, and the first sheet itself hidden.
  hide(3)
  cmd.freeze('row')
  cmd.setZoom(1)
  cmd.addSheet()
  cmd.hideSheet(sheet.id, true)
  select('C9')
  expect(showCustomView(ctl, bare)).toBe(true)
  expect([ctl.sheet.id, active(), cmd.zoom, sheet.field('freezeRows')]).toEqual([
    sheet.id,
    'A4',
    1.5,
    undefined,
  ])
  // "bare" was added without hidden rows, so it leaves row 3 hidden; "all" puts back exactly [2].
  expect(hidden()).toEqual([2, 3])
  showCustomView(ctl, all)
  expect(hidden()).toEqual([2])
  // A custom view whose sheet is gone reports false.
  book.removeSheet(sheet.id)
  expect(showCustomView(ctl, all)).toBe(false)
})

test('of damaged views what is sound stays, from a file and from another device', () => {
  const filter = { range: RANGE, criteria: { 0: ['1'], 1: 7 }, rules: { 0: null, 2: { kind: 'top', n: 3 } } }
  const sheetViews = [
    null,
    { name: 5 },
    { name: 'A', hiddenRows: [1, -1, 'x'], hiddenCols: 'all', filter, advFilter: { range: 'A1' } },
    { name: 'A', filter: null },
    { name: 'A (2)' },
  ]
  // Only the bad parts of a view are dropped, such as row -1 or criterion 7. The second "A"
  // becomes "A (3)" because a later view already has the name "A (2)".
  const sound = [
    {
      name: 'A',
      hiddenRows: [1],
      filter: { range: RANGE, criteria: { 0: ['1'] }, rules: { 2: { kind: 'top', n: 3 } } },
    },
    { name: 'A (3)', filter: null },
    { name: 'A (2)' },
  ]
  const customViews = [
    7,
    { name: 'B', active: { r: -1, c: 2 }, zoom: 'big', page: { titleRows: 3, scale: 50 } },
  ]
  const cleaned = cleanBook({ sheets: [{ name: 'S', sheetViews }], props: { customViews } })!
  expect(cleaned.sheets[0].sheetViews).toEqual(sound)
  expect(cleaned.props?.customViews).toEqual([
    { name: 'B', sheetId: '', active: { r: 0, c: 2 }, page: { scale: 50 } },
  ])
  const { sheet } = bookOf()
  // Written straight into the shared map, past cleanBook, as data from another device would
  // arrive; sheetViewsOf has to clean it on reading.
  sheet.map.set('sheetViews', sheetViews)
  expect(sheetViewsOf(sheet)).toEqual(sound)
})

// The custom field counts only when "custom" is chosen. Percentages become factors and are held
// within limits: 1000 would be 10 and ends at 4.
test.each([
  [{ zoom: '25', custom: '80' }, 0.25],
  [{ zoom: '100', custom: '80' }, 1],
  [{ zoom: 'custom', custom: '1000' }, 4],
  [{ zoom: 'custom', custom: '' }, 0.1],
])('the Zoom dialog takes %o', async (answer, zoom) => {
  const { cmd, answers } = open()
  answers.push(answer)
  cmd.view.zoomDialog()
  await expect.poll(() => cmd.zoom).toBe(zoom)
})

test('each sheet has the zoom that its file gives it, and the file gets what the window shows', async () => {
  const { ctl, cmd, book, sheet } = open()
  const other = book.sheet(book.addSheet('Other'))!
  book.setSheet(other.id, { zoom: 0.8 })
  cmd.setZoom(1.5)
  ctl.showSheet(other.id)
  expect(cmd.zoom).toBe(0.8)
  ctl.showSheet(sheet.id)
  expect(cmd.zoom).toBe(1.5)
  // Until now the zoom of 1.5 belonged to the window; keepLooks writes it to the sheet's field.
  // The undo after it must not take it away, as a look is no step of the user's.
  ctl.keepLooks()
  expect(book.sheets().map(each => each.field('zoom'))).toEqual([1.5, 0.8])
  cmd.undo()
  expect(sheet.field('zoom')).toBe(1.5)
})

test('a workbook is shown again with the sheet that was shown when its file was written', async () => {
  const { ctl, book, sheet } = open()
  const ids = ['Feb', 'Mar'].map(name => book.addSheet(name))
  const names = async () => {
    // The looks are kept first, so that the book knows which sheet is in front before the three
    // formats are written.
    ctl.keepLooks()
    const written = writeXlsx(JSON.parse(JSON.stringify(snapshotOf(book, ctl.calc))))
    const ods = writeOds(snapshotOf(book, ctl.calc)).bytes
    const native = writeDodoGrid(book, '')
    return [readDodoGrid(native), await readXlsx(written.bytes), readOds(ods)].map(file => {
      const again = new Workbook(new Y.Doc())
      loadBookData(again, file.book)
      return sheetInFront(again).name
    })
  }
  ctl.showSheet(ids[1])
  // Three files and the live book make four names.
  expect([...(await names()), sheetInFront(book).name]).toEqual(Array(4).fill('Mar'))
  ctl.showSheet(sheet.id)
  expect(await names()).toEqual(Array(3).fill(sheet.name))
})

test('a workbook that goes back to a version elsewhere stays where it is looked at', () => {
  const { here, there } = twoWindows(ROWS)
  const other = there.book.addSheet('Other')
  const { ctl, book, select, active } = open(here)
  const version = bookToData(there.book)
  select('B4')
  ctl.showSheet(other)
  select('C7')
  // The restored sheets get new ids, so the window cannot find its place by id alone. Both the
  // sheet in front and the cell remembered for the other sheet have to survive.
  loadBookData(there.book, version, 'restore')
  expect([ctl.sheet.name, active()]).toEqual(['Other', 'C7'])
  expect(ctl.sheet.id).not.toBe(other)
  ctl.showSheet(book.sheets()[0].id)
  expect(active()).toBe('B4')
})

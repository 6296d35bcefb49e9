// What a script asks of the workbook's sheets and their tables, and does to them.

import { english, trWith } from '../../../i18n/words'
import { cellCount, overlaps } from '../../model/address'
import { deleteSheet } from '../../model/lists/sheetRuns'
import { createTable } from '../../model/lists/tableEdits'
import { dataRows } from '../../model/lists/tables'
import { renameSheet } from '../../model/positions'
import { type CellRange, MAX_ROWS } from '../../model/records'
import { sheetNameOf } from '../../model/resultSheets'
import { limitOf } from '../../model/shift'
import type { Sheet } from '../../model/workbook'
import type { Run } from '../run'
import {
  axisOf,
  badAddress,
  badValue,
  colorOf,
  numberOf,
  type Operations,
  packed,
  placeOf,
  readAddress,
  refuse,
  sheetOf,
  textOf,
} from './arguments'

/** Every sheet is a tab that the screen has to draw. */
const MOST_SHEETS = 1000

/**
 * Starts at the first cell of the sheet even if the content begins further in. An empty sheet has
 * a used end below row 0 and gives null.
 */
function usedRange(sheet: Sheet): CellRange | null {
  const { row, col } = sheet.usedEnd()
  return row < 0 ? null : { top: 0, left: 0, bottom: row, right: col }
}

/** A sheet whose tab is about to be changed. */
function tabOf(run: Run, id: unknown): Sheet {
  const sheet = sheetOf(run, id)
  run.need('structure')
  return sheet
}

/**
 * The sheet itself is left out of the search, so the answer is right both before it is hidden and
 * before it is deleted.
 */
function needAnotherVisible({ book }: Run, sheet: Sheet): void {
  if (book.sheets().some(other => other !== sheet && !other.field('hidden'))) return
  refuse('يجب أن يبقى في المصنف ورقة ظاهرة واحدة على الأقل.')
}

export const SHEET_OPERATIONS: Operations = {
  getTitle: ({ context }) => context.title(),
  getSheetIds: ({ book }) => book.sheets().map(({ id }) => id),
  findSheet: ({ book }, name) => book.sheetByName(textOf(name))?.id,

  getSelection({ book, start: { sheetId, range, active } }) {
    // The script may have deleted the sheet on which it started; the first sheet then stands in.
    // The selection is that of the start, so an earlier select in the same run does not show here.
    const sheet = book.sheet(sheetId) ?? book.sheets()[0]
    const { r, c } = active
    return { range: packed(sheet, range), active: packed(sheet, { top: r, left: c, bottom: r, right: c }) }
  },

  // This and select just note what to show. The screen follows once the script has ended, so the
  // last call wins.
  activate(run, wanted) {
    const { id } = sheetOf(run, wanted)
    // A range selected before on another sheet is none of this one.
    if (run.shown?.sheetId !== id) run.shown = { sheetId: id }
  },

  select(run, at) {
    const { sheet, range } = placeOf(run, at)
    run.shown = { sheetId: sheet.id, range }
  },

  addSheet(run, wanted) {
    const { book } = run
    run.need('structure')
    // Names are compared in lower case, so two that differ only in case count as the same.
    const taken = new Set(book.sheets().map(({ name }) => name.toLowerCase()))
    if (taken.size >= MOST_SHEETS) refuse('لا يضيف السكربت أوراقًا إلى مصنف فيه {0} ورقة.', MOST_SHEETS)
    // Without a usable name, numbering starts after the count of sheets: with three sheets, 4 is
    // tried first, then 5, until one is free. A wanted name that is taken also gets a numbered one
    // and is not refused.
    let n = taken.size + 1
    let name = sheetNameOf(textOf(wanted)) || trWith('ورقة{0}', n)
    while (taken.has(name.toLowerCase())) name = trWith('ورقة{0}', ++n)
    const id = book.addSheet(name)
    if (!english) book.setSheet(id, { rtl: true })
    return id
  },

  getSheet(run, id) {
    const sheet = sheetOf(run, id)
    return {
      name: sheet.name,
      color: sheet.field('color') ?? '',
      gridlines: sheet.field('gridlines') !== false,
    }
  },

  renameSheet(run, id, wanted) {
    const sheet = tabOf(run, id)
    const name = sheetNameOf(textOf(wanted)) || badValue(wanted)
    // A free name finds no sheet and falls back to this one, so it passes, as does a name that
    // finds this very sheet.
    if ((run.book.sheetByName(name) ?? sheet) !== sheet) refuse('هذا الاسم مستخدم لورقة أخرى في المصنف.')
    // This is the imported function: a method's own name is not in scope inside its body, so the
    // call does not come back here. The same holds for deleteSheet below.
    renameSheet(run.book, sheet, name)
  },

  deleteSheet(run, id) {
    const sheet = tabOf(run, id)
    needAnotherVisible(run, sheet)
    deleteSheet(run.book, sheet)
  },

  hideSheet(run, id, hidden) {
    const sheet = tabOf(run, id)
    // Showing a sheet can't leave the workbook without a visible one, so only hiding is checked.
    if (hidden) needAnotherVisible(run, sheet)
    run.book.setSheet(sheet.id, { hidden: hidden ? true : null })
  },

  setTabColor: (run, id, color) => run.book.setSheet(tabOf(run, id).id, { color: colorOf(color) || null }),
  // Shown is the default and is stored as null; getSheet reads anything but false as shown.
  showGridlines: (run, id, shown) =>
    run.book.setSheet(sheetOf(run, id).id, { gridlines: shown ? null : false }),

  freeze(run, id, what, given) {
    const axis = axisOf(what)
    // One line at least stays unfrozen. A count of 2.7 becomes 2, and 0 is stored as null, which
    // lifts the freeze.
    const count = Math.floor(numberOf(given, 0, limitOf(axis) - 1))
    run.book.setSheet(sheetOf(run, id).id, { [axis === 'rows' ? 'freezeRows' : 'freezeCols']: count || null })
  },

  getRange(run, id, given) {
    const sheet = sheetOf(run, id)
    const address = textOf(given)
    // Without an address the used range is meant. An empty sheet has none, so it ends in the same
    // refusal as an address that can't be read.
    return packed(sheet, (address ? readAddress(address) : usedRange(sheet)) ?? badAddress(address))
  },

  // Asks where getRange insists: an unreadable address gives undefined and no error.
  findRange(run, id, address) {
    const range = readAddress(textOf(address))
    return range ? packed(sheetOf(run, id), range) : undefined
  },

  getUsedRange(run, id) {
    const sheet = sheetOf(run, id)
    const range = usedRange(sheet)
    return range ? packed(sheet, range) : undefined
  },

  getTableIds: (run, id) => [...(sheetOf(run, id).peek('tables')?.keys() ?? [])],

  getTable(run, sheetId, id) {
    const sheet = sheetOf(run, sheetId)
    // A script can hold on to the id of a table that has since been removed, so the lookup may
    // find nothing.
    const table = sheet.peek('tables')?.get(textOf(id)) ?? refuse('لم يعد هذا الجدول في الورقة.')
    return { name: table.name, whole: packed(sheet, table.range), data: packed(sheet, dataRows(table)) }
  },

  addTable(run, id, given, hasHeaders) {
    const sheet = sheetOf(run, id)
    const address = textOf(given)
    const range = run.book.clip(sheet, readAddress(address) ?? badAddress(address))
    run.need('objects', sheet)
    if ([...(sheet.peek('tables')?.values() ?? [])].some(other => overlaps(other.range, range))) {
      refuse('يتداخل هذا النطاق مع جدول آخر. اختر نطاقًا خارج الجداول.')
    }
    if (!hasHeaders && range.bottom === MAX_ROWS - 1) badAddress(address) // the titles need a further row
    // Without headers a row of titles has to be made, so the whole range is charged: 20 rows by 3
    // columns count as 60, and as 1 with headers.
    run.spend(hasHeaders ? 1 : cellCount(range))
    return createTable(run.book, sheet, range, !!hasHeaders) ?? refuse('الورقة محمية')
  },
}

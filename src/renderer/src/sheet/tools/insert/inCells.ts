// What is inserted into cells: check boxes and sparklines.

import {
  clippedRange,
  commandGroup,
  type MenuEntry,
  rangesOf,
  type SheetController,
  selectedSize,
  span,
  tellingLosses,
} from '../../commands'
import { cellName, inRange, key, parseRange, rangeName, unkey } from '../../model/address'
import {
  type CellKey,
  type CellRange,
  type CellRecord,
  MAX_COLS,
  MAX_ROWS,
  type SparklineDef,
} from '../../model/records'
import { entryToCell } from '../../model/text/entry'
import { cellPick } from '../picking'

/**
 * Writes check boxes into cell records and keeps sparklines in a map of the sheet, keyed by cell.
 * Check boxes go straight onto the selection. A sparkline first asks for a data range and a
 * location, then pairs the location's cells with slices of the data and stores one definition for
 * each pair. The clearing command and its menu entry share one lookup of the sparklines inside the
 * selection, so the entry appears just when there is something to clear.
 */
interface InCellCommands {
  checkbox(): void
  sparkline(type: SparklineDef['type']): void
  clearSparklines(): void
}

declare module '../../commands/contract' {
  interface InsertCommands extends InCellCommands {}
}

/** Rows that a filter hides, and cells that a merged area covers, are left alone. */
function checkbox(ctl: SheetController): void {
  const { book, sheet } = ctl
  const hidden = ctl.filteredOf()
  const boxAt = (cell: CellRecord, r: number, c: number): CellRecord => {
    // In a merged area B2:C3 only B2, its top left cell, gets a box; the other three come back
    // unchanged.
    const area = sheet.mergeAt(r, c)
    if (hidden.has(r) || (area && (area.top !== r || area.left !== c))) return cell
    // A cell that already holds true stays checked. Any other value, text and numbers included,
    // becomes false, while the cell's style is kept and gains the check mark.
    return { ...entryToCell('', cell), v: cell.v === true, s: { ...cell.s, check: true } }
  }
  tellingLosses(ctl, sheet, null, () =>
    book.transact(() => {
      for (const range of rangesOf(ctl.sel)) book.updateCells(sheet, book.clip(sheet, range), boxAt)
    }),
  )
}

/** Beside the rows of the data, or under a single column. */
function usualLocation({ top, left, bottom, right }: CellRange): string {
  // Data in A1:C3 suggests D1:D3, and a single column A1:A5 suggests A6. At the sheet's last
  // column or row the suggestion is held inside the sheet, so there it lies on the data itself.
  const c = Math.min(MAX_COLS - 1, right + 1)
  return right > left
    ? rangeName({ top, left: c, bottom, right: c })
    : cellName(Math.min(MAX_ROWS - 1, bottom + 1), left)
}

/** Each cell of the location with the data that it shows. */
function sparklineRanges(data: CellRange, { top, left, bottom, right }: CellRange): [CellKey, CellRange][] {
  // A location more than one column wide takes the data column by column, along its top row: with
  // data A1:C5 and location A6:C6, B6 shows B1:B5.
  if (left !== right) {
    return span(0, right - left).map(i => [
      key(top, left + i),
      { ...data, left: data.left + i, right: data.left + i },
    ])
  }
  // A single cell shows the whole data. A location one column wide takes it row by row: with data
  // A1:C3 and location D1:D3, D2 shows A2:C2.
  if (top === bottom) return [[key(top, left), data]]
  return span(0, bottom - top).map(i => [
    key(top + i, left),
    { ...data, top: data.top + i, bottom: data.top + i },
  ])
}

async function sparkline(ctl: SheetController, type: SparklineDef['type']): Promise<void> {
  const { book, sheet } = ctl
  const selected = clippedRange(ctl)
  const pick = cellPick(ctl)
  const fields = [
    { name: 'data', label: 'نطاق البيانات', value: rangeName(selected), pick },
    { name: 'location', label: 'نطاق الموقع', value: usualLocation(selected), pick },
  ]
  const answer = await ctl.dialogs.form('خطوط المؤشر', fields, 'موافق')
  ctl.returnFocus()
  // A dismissed form leaves both undefined, so it ends at the same check as a range that cannot be
  // parsed.
  const [data, location] = answer ? [parseRange(answer.data), parseRange(answer.location)] : []
  if (!data || !location) return
  const write = () => {
    for (const [cell, range] of sparklineRanges(data, book.clip(sheet, location))) {
      sheet.sparks.set(cell, { type, range: rangeName(range) })
    }
  }
  // The sheet is the one captured before the dialog opened, so the sparklines land where the
  // ranges were suggested.
  ctl.apply('objects', () => book.transact(write), sheet)
}

/**
 * The keys are copied into an array first, so the caller can delete from the map while it walks
 * the result. A sheet without the map gives an empty list.
 */
const selectedSparklines = ({ sheet, sel }: SheetController): CellKey[] =>
  [...(sheet.peek('sparks')?.keys() ?? [])].filter(cell =>
    rangesOf(sel).some(range => inRange(range, ...unkey(cell))),
  )

function clearSparklines(ctl: SheetController): void {
  const { book, sheet } = ctl
  book.transact(() => {
    for (const cell of selectedSparklines(ctl)) sheet.sparks.delete(cell)
  })
}

export const IN_CELLS = commandGroup<InCellCommands>(
  {
    checkbox: { needs: 'objects', commits: true, size: selectedSize, run: checkbox },
    sparkline: { needs: 'objects', commits: true, run: (ctl, type) => void sparkline(ctl, type) },
    clearSparklines: { needs: 'objects', run: clearSparklines },
  },
  'ins',
)

export const sparklinesEntry: MenuEntry = ctl =>
  selectedSparklines(ctl).length
    ? ['separator', { label: 'مسح خطوط المؤشر', run: () => ctl.cmd.ins.clearSparklines() }]
    : []

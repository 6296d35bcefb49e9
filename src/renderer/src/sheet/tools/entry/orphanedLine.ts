// The row or column in which this user is typing, when another device deletes it: he is told, and has it back with his words.

import { offerOrphan } from '../../../lib/orphans'
import { type SheetController, typeInto } from '../../commands'
import { unkey } from '../../model/address'
import type { CellKey } from '../../model/records'
import { cellToEntry } from '../../model/text/entry'
import type { Overruled } from '../../model/together/contested'
import { type DeletedLine, writtenLine } from '../../model/undo/deletedLine'
import type { Workbook } from '../../model/workbook'
import { offerEntry } from './offerEntry'

export const ROW_GONE = 'حُذف على جهاز آخر الصف الذي كنت تكتب فيه.'
const DELETED = {
  rows: ROW_GONE,
  cols: 'حُذف على جهاز آخر العمود الذي كنت تكتب فيه.',
}

/** The lines with words of their own for which there was a notice: none comes for the same one without words. */
const offered = new WeakMap<Workbook, Set<string>>()

/** `words` are those of an open entry. Between two entries of a record the card takes those that follow. */
export function offerLine(
  ctl: SheetController,
  sheetId: string,
  line: DeletedLine,
  { text, caret } = { text: '', caret: 0 },
): void {
  if (!text && offered.get(ctl.book)?.has(line.name)) {
    line.stop()
    return
  }
  const putBack = (words: string) => {
    if (!ctl.book.sheet(sheetId)) {
      line.stop()
      return
    }
    const { r, c } = line.putBack()
    ctl.visitSheet(sheetId)
    ctl.selectCell(r, c)
    if (words) ctl.editing.start(words, 'edit')
    else ctl.focusGrid()
  }
  const offer = {
    ...{ message: DELETED[line.axis], text, caret, putBack, letGo: line.stop, isKept: !text },
    whenBack: (onBack: () => unknown) => line.whenBack(onBack),
  }
  if (!offerEntry(ctl.book.ydoc, offer)) line.stop()
}

/** What he had written without a connection in rows or columns that others deleted meanwhile. */
export function offerWritten(ctl: SheetController, cells: readonly Overruled[]): void {
  const { book } = ctl
  const lines = new Map<
    string,
    { line: DeletedLine; sheetId: string; entries: { k: CellKey; entry: string }[] }
  >()
  const kept: string[] = []
  for (const { sheetId, record, gone: lost } of cells) {
    const sheet = book.sheet(sheetId)
    if (!lost || !sheet) continue
    const line = writtenLine(book, sheet, lost)
    if (!line) {
      kept.push(cellToEntry(record))
      continue
    }
    const { k } = lost
    const name = `${sheetId} ${line.axis} ${unkey(k)[line.axis === 'rows' ? 0 : 1]}`
    const known = lines.get(name)
    if (known) line.stop()
    lines.set(name, known ?? { line, sheetId, entries: [] })
    lines.get(name)!.entries.push({ k, entry: cellToEntry(record) })
  }
  // A record that went from a list, as with the duplicates, has no row of its own to bring back.
  if (kept.length) offerOrphan(book.ydoc, { message: ROW_GONE, text: kept.join(' · ') })
  const names = offered.get(book) ?? new Set()
  offered.set(book, names)
  for (const { line, sheetId, entries } of lines.values()) {
    names.add(line.name)
    const [first] = entries
    const putBack = (text: string, caret?: number) => {
      const sheet = book.sheet(sheetId)
      if (!sheet) {
        line.stop()
        return
      }
      const { r, c } = line.putBack()
      const [top, left] = unkey(first.k)
      for (const { k, entry } of entries) {
        const [row, col] = unkey(k)
        const at = { r: r + row - top, c: c + col - left }
        const typed = entries.length === 1 ? text : entry
        // Whoever deleted it may have brought it back, as he knew it.
        if (cellToEntry(sheet.cell(at.r, at.c)) !== typed) typeInto(ctl, sheet, at.r, at.c, typed)
      }
      if (caret !== undefined && ctl.showSheet(sheetId)) ctl.selectCell(r, c)
    }
    const text = entries.map(({ entry }) => entry).join(' · ')
    offerEntry(book.ydoc, {
      ...{ message: DELETED[line.axis], text, putBack, letGo: line.stop, isQuiet: true },
      whenBack: onBack => line.whenBack(onBack),
    })
  }
}

// What the user of an open edit has seen of its cells: what stood there when others began to write in the workbook. His entry
// counts as of then, as if he had typed it on a device that had not heard of the rest.

import { key, unkey } from '../model/address'
import type { CellKey, CellPosition, CellRecord } from '../model/records'
import { moveFormula } from '../model/references'
import { storedIn, writtenPart } from '../model/regions'
import { entryAt, typedAt } from '../model/text/entry'
import { carried } from '../model/together/carried'
import { hasContent, type Overruled, settleCell } from '../model/together/contested'
import { listFinder, NEAR } from '../model/together/listRows'
import { forward, type Move } from '../model/together/moves'
import { type MarkedCell, markRecord } from '../model/together/recordMark'
import { isOwnContent } from '../model/together/replaced'
import type { Sheet, Workbook } from '../model/workbook'
import type { CellEdit } from './editing'
import { rangesOf } from './selection'

export interface SeenCells {
  /** Of the cell that is edited, wherever that goes. */
  cell: CellRecord | null
  /** Of all that are selected: Ctrl+Enter writes there too. */
  around: ReadonlyMap<CellKey, CellRecord>
  /** The words of its record. */
  record: readonly MarkedCell[]
}

/** What stands in all selected areas; two of them may have cells in common. */
function selectedCells(sheet: Sheet, sel: CellEdit['sel']): Map<CellKey, CellRecord> {
  const cells = rangesOf(sel).flatMap(range => storedIn(sheet, writtenPart(sheet, range)))
  return new Map(cells.map(([r, c, record]) => [key(r, c), record]))
}

export const seenCells = (book: Workbook, sheet: Sheet, sel: CellEdit['sel']): SeenCells => ({
  cell: sheet.cell(sel.active.r, sel.active.c) ?? null,
  around: selectedCells(sheet, sel),
  record: markRecord(book, sheet, sel.active.r, listFinder(sheet, [], NEAR)(key(sel.active.r, sel.active.c))),
})

/** After rows or columns of `sheet` were moved. The edit is on the same sheet or another, and was in the cell `at`. */
export function followSeen(seen: SeenCells, sheet: Sheet, move: Move, on: Sheet, at: CellKey): SeenCells {
  const follow = (record: CellRecord | null, k: CellKey) => carried(record, [move], sheet, on, k)
  const around = [...seen.around].flatMap(([k, record]): [CellKey, CellRecord][] => {
    const to = on === sheet ? forward(move, k) : k
    return to === null ? [] : [[to, follow(record, k)!]]
  })
  return { ...seen, cell: follow(seen.cell, at), around: new Map(around) }
}

/** The same where formulas have changed in another way. */
export function rewriteSeen(
  { cell, around, record }: SeenCells,
  rewrite: (formula: string) => string,
): SeenCells {
  const written = <R extends CellRecord | null>(record: R): R =>
    record?.f ? { ...record, f: rewrite(record.f) } : record
  return {
    cell: written(cell),
    around: new Map([...around].map(([k, each]) => [k, written(each)])),
    record,
  }
}

const isWritten = (seen: CellRecord | null, now: CellRecord): boolean =>
  hasContent(now) && isOwnContent(seen, now)

/** What a text makes of its cell where others have written since its user saw `seen` there. Null where they have not. */
export function metEntry(
  sheet: Sheet,
  { r, c }: CellPosition,
  seen: CellRecord | null,
  text: string,
): { record: CellRecord; lost: Overruled | null } | null {
  const now = sheet.cell(r, c) ?? {}
  if (!isOwnContent(seen, now)) return null
  const before = seen ?? undefined
  // He has changed nothing.
  if (text === entryAt(sheet, r, c, before)) return { record: now, lost: null }
  if (!hasContent(now)) return null
  const own = typedAt(sheet, r, c, text, before)
  const { both, isLost } = settleCell(seen, own, now)
  if (isLost) return { record: now, lost: { sheetId: sheet.id, k: key(r, c), record: own } }
  return { record: isOwnContent(now, both) ? both : now, lost: null }
}

/** What an entry for all selected cells leaves as it is, since others have written there. */
export function metCells(sheet: Sheet, { seen, sel }: CellEdit, text: string): Overruled[] {
  if (!seen) return []
  const { active } = sel
  return [...selectedCells(sheet, sel)].flatMap(([k, now]) => {
    const [r, c] = unkey(k)
    const isActive = r === active.r && c === active.c
    const before = isActive ? seen.cell : (seen.around.get(k) ?? null)
    if (!isWritten(before, now)) return []
    const own = text.startsWith('=') ? moveFormula(text, r - active.r, c - active.c) : text
    const record = typedAt(sheet, r, c, own, before ?? undefined)
    return settleCell(before, record, now).isLost ? [{ sheetId: sheet.id, k, record }] : []
  })
}

// What the user of an open edit has seen of its cells: what stood there when others began to write in the workbook. His entry
// counts as of then, as if he had typed it on a device that had not heard of the rest.

import { key } from '../model/address'
import type { CellKey, CellPosition, CellRecord } from '../model/records'
import { moveFormula } from '../model/references'
import { storedIn, writtenPart } from '../model/regions'
import { entryAt, typedAt } from '../model/text/entry'
import { carried } from '../model/together/carried'
import { hasContent, type Overruled, settleCell } from '../model/together/contested'
import { forward, type Move } from '../model/together/moves'
import { isOwnContent } from '../model/together/replaced'
import type { Sheet } from '../model/workbook'
import type { CellEdit } from './editing'

export interface SeenCells {
  /** Of the cell that is edited, wherever that goes. */
  cell: CellRecord | null
  /** The others that are selected: Ctrl+Enter writes there too. */
  around: ReadonlyMap<CellKey, CellRecord>
}

export function seenCells(sheet: Sheet, { active, range }: CellEdit['sel']): SeenCells {
  const isOne = range.top === range.bottom && range.left === range.right
  const around = isOne ? [] : storedIn(sheet, writtenPart(sheet, range))
  return {
    cell: sheet.cell(active.r, active.c) ?? null,
    around: new Map(around.map(([r, c, record]) => [key(r, c), record])),
  }
}

/** After rows or columns of `sheet` were moved. The edit is on the same sheet or another, and was in the cell `at`. */
export function followSeen(seen: SeenCells, sheet: Sheet, move: Move, on: Sheet, at: CellKey): SeenCells {
  const follow = (record: CellRecord | null, k: CellKey) => carried(record, [move], sheet, on, k)
  const around = [...seen.around].flatMap(([k, record]): [CellKey, CellRecord][] => {
    const to = on === sheet ? forward(move, k) : k
    return to === null ? [] : [[to, follow(record, k)!]]
  })
  return { cell: follow(seen.cell, at), around: new Map(around) }
}

/** The same where formulas have changed in another way. */
export function rewriteSeen({ cell, around }: SeenCells, rewrite: (formula: string) => string): SeenCells {
  const written = <R extends CellRecord | null>(record: R): R =>
    record?.f ? { ...record, f: rewrite(record.f) } : record
  return {
    cell: written(cell),
    around: new Map([...around].map(([k, record]) => [k, written(record)])),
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
  const { active, range } = sel
  const isActive = (r: number, c: number) => r === active.r && c === active.c
  return storedIn(sheet, writtenPart(sheet, range)).flatMap(([r, c, now]) => {
    const k = key(r, c)
    const before = isActive(r, c) ? seen.cell : (seen.around.get(k) ?? null)
    if (!isWritten(before, now)) return []
    const own = text.startsWith('=') ? moveFormula(text, r - active.r, c - active.c) : text
    const record = typedAt(sheet, r, c, own, before ?? undefined)
    return settleCell(before, record, now).isLost ? [{ sheetId: sheet.id, k, record }] : []
  })
}

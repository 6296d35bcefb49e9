// Making again: what others moved, made behind the moves of this device. So both stand, whoever came first.

import * as Y from 'yjs'
import { followOrder } from '../lists/recordOrder'
import { shiftLines } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { type Axis, moveEntries, placeAfter } from '../shift'
import { afterMoves } from '../undo/crossing'
import type { Sheet, Workbook } from '../workbook'
import { carried, withNames } from './carried'
import { linesOf, partOf, placed } from './lines'
import { forward, inverse, isIdle, MERGE, type Move, touches } from './moves'
import { renamed, type SharedLines } from './oneDeletion'
import { putMoved } from './renewal'
import { crossAll, emptyApart } from './sameGap'
import { shortened, withPlaces } from './transpose'

export interface MadeAgain {
  /** What leads from the other copy to what stands now; null where that is not known. */
  path: readonly Move[] | null
  /** What was made here for it. */
  again: Move[]
  /** What both had deleted. */
  shared: SharedLines
  /** What the others moved, as if they had done it right before a deletion of this device; by the name of that. */
  met: ReadonlyMap<string, readonly Move[]>
}

/**
 * Both lists go on from `earlier`. `keptOf` picks the rows or columns in which there is something that those who deleted them had
 * not seen.
 */
export function makeAgain(
  book: Workbook,
  sheet: Sheet,
  earlier: readonly Move[],
  ours: readonly Move[],
  theirs: readonly Move[],
  keptOf: (axis: Axis, lines: readonly number[], again: readonly Move[]) => ReadonlySet<number>,
): MadeAgain {
  let path = withPlaces(emptyApart(sheet, shortened(ours)), earlier)
  const again: Move[] = []
  const shared: SharedLines = new Map()
  const met = new Map<string, Move[]>()
  const others = withPlaces(shortened(theirs), earlier)
  for (const [i, move] of others.entries()) {
    const behind = crossAll(sheet, path, move, others.slice(i + 1), shared)
    if (!behind) {
      // Both put the same rows in order.
      path = shortened([inverse(move), ...path])
      continue
    }
    path = behind.ours.flatMap(own => renamed(own, shared))
    for (const [name, theirs] of behind.met) met.set(name, [...(met.get(name) ?? []), theirs])
    const { next } = behind
    if (isIdle(next)) continue
    if (next.kind === 'order') {
      again.push(next)
      reorder(book, sheet, next)
      continue
    }
    const { axis, count } = next
    const lines = linesOf(next)
    const kept = count < 0 ? keptOf(axis, lines, again) : new Set<number>()
    const shift = kept.size ? partOf(next, line => !kept.has(line)) : next
    if (kept.size) {
      // They come back out of that deletion: whoever undoes it later brings only the others.
      const back = inverse(partOf(next, line => kept.has(line)))
      path.push(
        placed(
          back,
          [...kept].map(line => placeAfter(line, shift)),
        ),
      )
    }
    if (kept.size === lines.length) continue
    again.push(shift)
    book.ydoc.transact(() => shiftLines(book, sheet, shift), MERGE)
  }
  putOwed(book, sheet, others, path)
  if (shared.size) {
    book.undo.rename(sheet.id, shared)
    const rename = () => moveEntries(sheet.cells, (k, record) => [k, withNames(record, sheet, shared)])
    book.ydoc.transact(rename, MERGE)
  }
  return { path, again, shared, met }
}

/** What others have left to a deletion of this device, which it has taken back as well. */
function putOwed(book: Workbook, sheet: Sheet, theirs: readonly Move[], ours: readonly Move[]): void {
  const back = theirs.flatMap((move, i) => {
    const since = [...theirs.slice(i + 1), ...ours].map(move => ({ sheetId: sheet.id, move }))
    const owed = (move.kind === 'shift' && move.owed) || []
    return owed.flatMap(({ part, ...entry }) => {
      const now = afterMoves(book, [sheet.id, part], entry, since)
      return now && !now.gone ? [{ part, ...now }] : []
    })
  })
  if (!back.length) return
  book.ydoc.transact(() => {
    for (const { part, k, value } of back) {
      const map = sheet.map.get(part)
      if (map instanceof Y.Map && !map.has(k)) map.set(k, value)
    }
  }, MERGE)
}

function reorder(book: Workbook, sheet: Sheet, move: Extract<Move, { kind: 'order' }>): void {
  const records = new Map<CellKey, CellRecord>()
  const from = new Map<CellKey, CellKey>()
  const moved: CellKey[] = []
  for (const [k, record] of sheet.cells.entries()) {
    if (!touches(move, k)) continue
    moved.push(k)
    const to = forward(move, k)
    if (to === null) continue
    records.set(to, carried(record, [move], sheet, sheet, k)!)
    from.set(to, k)
  }
  const keys = [...records.keys(), ...moved.filter(k => !records.has(k))]
  book.ydoc.transact(() => {
    book.moving(sheet, move, () => {
      putMoved(
        {
          sheet,
          keys,
          records: keys.map(k => records.get(k) ?? null),
          from: keys.map(k => from.get(k) ?? k),
        },
        book.mostReplaced,
      )
      followOrder(book, sheet, move)
    })
  }, MERGE)
}

// Standing entries: what this window typed, where nobody has changed it since and something else stood before. One is enough
// to tell that changes are left. It is found at once, while working out what all of them come to may take long.

import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { followAll, type Move, traced } from '../together/moves'
import type { Workbook } from '../workbook'
import { type Edit, mapAt, movesOn, type SheetMove, type Write } from './edits'

/** An edit of this window, or how others moved rows or columns. */
type Change = Edit | SheetMove

/** So many entries are looked at, the last ones first. */
const MOST = 50

const isEdit = (change: Change): change is Edit => 'maps' in change

const movesIn = (change: Change, sheetId: string): Move[] =>
  movesOn(isEdit(change) ? change.moves : [change], sheetId)

const writesIn = ({ maps }: Edit, sheetId: string): readonly Write[] =>
  maps.find(({ path }) => path.length === 2 && path[0] === sheetId && path[1] === 'cells')?.writes ?? []

/** What a formula says changes with the places that it names. */
const isPlain = (value: unknown): boolean => !(value as CellRecord | null)?.f

function isStanding(changes: readonly Change[], sheetId: string, k: CellKey, now: unknown): boolean {
  let at = k
  let value = now
  let isOwn = false
  const isChanged = () => isOwn && !sameValue(now, value)
  for (const change of changes.toReversed()) {
    const write = isEdit(change) ? writesIn(change, sheetId).find(({ to }) => to === at) : undefined
    if (write) {
      if (!isPlain(write.before) || !isPlain(write.after)) return false
      // Others wrote there in between.
      if (!sameValue(write.after, value)) return isChanged()
      isOwn = true
      value = write.before
    }
    const from = traced(movesIn(change, sheetId), at)
    // A row that was deleted and came back may be as it was.
    if ('by' in from) return isChanged() && from.by.kind === 'shift' && !from.by.deletion
    at = from.at
  }
  return isChanged()
}

/** `changes` in their order. False says nothing. */
export function hasStandingEntry(book: Workbook, changes: readonly Change[]): boolean {
  let left = MOST
  for (const [i, change] of [...changes.entries()].toReversed()) {
    if (!isEdit(change)) continue
    for (const { path, writes } of change.maps) {
      const [sheetId, part] = path
      const cells = part === 'cells' ? mapAt(book, path) : null
      if (!cells) continue
      for (const { to, after } of writes) {
        if (to === null || !isPlain(after)) continue
        if (!left--) return false
        const moves = changes.slice(i + 1).flatMap(later => movesIn(later, sheetId))
        const k = followAll(moves, to as CellKey)
        if (k !== null && isStanding(changes, sheetId, k, cells.get(k) ?? null)) return true
      }
    }
  }
  return false
}

// Placed records: what stands in a cell, a row or a column beside its contents, such as a comment, a merged area or a height.
// Where one side made or changed it while the other moved cells, it goes where its place has gone.

import type * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import { movedEntry } from '../positions'
import type { CellKey, SheetCommentThread } from '../records'
import { PLACED, traceKey } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { followAll, isIdle, type LoggedMove, MERGE, type Move } from './moves'
import { belongsTo } from './settling'
import { withMessages } from './threadMerging'
import { shortened } from './transpose'

/** An entry as one side left it, by the key that it has there. Null where that side deleted it. */
interface Placed {
  part: string
  k: string
  value: unknown
  /** It was moved by whoever made it: what stands in its place by then is the same. */
  isMoved?: boolean
  /** Where the copy that stands has its cell, if somebody cut that and pasted it elsewhere. */
  cutTo?: CellKey | null
}

const PARTS = PLACED.filter(part => part !== 'cells')

function write(map: Y.Map<unknown>, k: string, value: unknown): void {
  if (value === null) {
    if (map.has(k)) map.delete(k)
  } else if (!sameValue(map.get(k), value)) map.set(k, value)
}

function followed(sheet: Sheet, { part, k, value }: Placed, path: readonly Move[]): [string, unknown] | null {
  let entry: [string, unknown] | null = [k, value]
  for (const move of path) entry &&= movedEntry(sheet, part, entry[0], entry[1], sheet, move)
  return entry
}

/**
 * Takes out what one side made or changed, so that the other's entries stand alone; `isMoved` says that this device has moved
 * cells, and `cutTo` where a cut has taken the cell of a comment. The answer puts it back, given what leads from the copy in
 * which it was made to what stands, and what was done to the other one since.
 */
export function liftPlaced(
  book: Workbook,
  sheet: Sheet,
  { isMoved, theirs }: { isMoved: boolean; theirs: readonly LoggedMove[] },
  arrival: Arrival,
  cutTo: (k: CellKey) => CellKey | null,
): (path: readonly Move[], again?: readonly Move[]) => void {
  const { change } = arrival
  const delivery = deliveryOf(change)
  if (!delivery) return () => undefined
  const isUnsent = unsentTest(delivery)
  const isDropped = deletedThere(delivery)
  const content = (item: Y.Item | null) => arrival.content<unknown>(item)
  const hasMoved = theirs.some(move => !isIdle(move))
  // A row that was deleted and brought back is the one that it was.
  const way = shortened(theirs)
  const placed: Placed[] = []

  const madeThere = (map: Y.Map<unknown>, part: string, k: string, last: Y.Item): Placed | null => {
    const there = arrival.newest(last)
    if (there && !belongsTo(theirs, there)) {
      const value = isDropped(there.lastId) ? null : content(there)
      write(map, k, content(arrival.before(last)))
      return { part, k, value }
    }
    if (there) {
      if (isDropped(there.lastId)) return null
      // It was made and then moved, maybe in a row that they had inserted; what was there before is moved along anyway.
      const from = traceKey(part, way, k)
      let known = from === null ? null : (map._map.get(from) ?? null)
      while (known && (arrival.isNew(known.id) || isUnsent(known.lastId))) known = known.left
      return known ? null : { part, k, value: content(there), isMoved: true }
    }
    return !hasMoved && !isUnsent(last.lastId) && isDropped(last.lastId) ? { part, k, value: null } : null
  }

  const madeHere = (map: Y.Map<unknown>, part: string, k: string, last: Y.Item): Placed | null => {
    const [here, there] = [arrival.before(last), arrival.newest(last)]
    if (here && isUnsent(here.lastId)) {
      write(map, k, there && !isDropped(there.lastId) ? content(there) : null)
      return { part, k, value: content(here) }
    }
    const isDeletedHere = !here && !!arrival.earlier(last) && !(there && !belongsTo(theirs, there))
    return isDeletedHere ? { part, k, value: null } : null
  }

  book.ydoc.transact(() => {
    for (const part of PARTS) {
      const map = sheet.map.get(part) as Y.Map<unknown> | undefined
      for (const [k, last] of [...(map?._map ?? [])]) {
        const made = isMoved ? madeThere(map!, part, k, last) : madeHere(map!, part, k, last)
        if (made) placed.push(part === 'comments' ? { ...made, cutTo: cutTo(made.k) } : made)
      }
    }
  }, MERGE)

  return (path, again = []) =>
    book.ydoc.transact(() => {
      for (const each of placed) {
        const cutTo = each.cutTo ? followAll(again, each.cutTo) : null
        const entry = cutTo === null ? followed(sheet, each, path) : ([cutTo, each.value] as const)
        if (!entry) continue
        const [to, value] = entry
        const map = sheet.map.get(each.part) as Y.Map<unknown>
        const now = map.get(to)
        if (value === null) {
          // Only what the other side has moved there: it did not know that this one had deleted it.
          const item = map._map.get(to)
          if (now !== undefined && (isMoved || (item && belongsTo(theirs, item)))) map.delete(to)
        } else if (each.part === 'comments' && now)
          write(map, to, withMessages(value as SheetCommentThread, now as SheetCommentThread))
        else if (!each.isMoved || now === undefined) write(map, to, value)
      }
    }, MERGE)
}

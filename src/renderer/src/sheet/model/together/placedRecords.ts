// Placed records: what stands in a cell, a row or a column beside its contents, such as a comment, a merged area or a height.
// Where one side made or changed it while the other moved cells, it goes where its place has gone.

import type * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import { movedEntry } from '../positions'
import type { CellKey, SheetCommentThread } from '../records'
import { followKey, PLACED, traceKey } from '../undo/edits'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { followAll, isIdle, type LoggedMove, MERGE, type Move } from './moves'
import { belongsTo } from './settling'
import { withMessages } from './threadMerging'
import { shortened } from './transpose'
import { replacedHere } from './wholeRecords'

/** An entry as one side left it, by the key that it has there. Null where that side deleted it. */
interface Placed {
  part: string
  k: string
  value: unknown
  /** It was moved by whoever made it: what stands in its place by then is the same. */
  isMoved?: boolean
  /** What this device has done to its own copy of it, which stands if it was changed. */
  here?: 'moved' | 'changed'
  /** The other side has written it, and not just moved it: it stands also where this device has none, or has deleted its own. */
  isWritten?: boolean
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
  { isMoved, ours, theirs }: { isMoved: boolean; ours: readonly LoggedMove[]; theirs: readonly LoggedMove[] },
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

  /** What they have written that stands in their copy. Behind it lie entries that somebody has written over since. */
  const writtenThere = (last: Y.Item): Y.Item | null => {
    if (!delivery.stateVector) return arrival.newest(last)
    let at: Y.Item | null = last
    while (at && !arrival.isNew(at.id) && isUnsent(at.lastId)) at = at.left
    return at && arrival.isNew(at.id) ? at : null
  }

  /** Whether this device has written an entry, and not just moved it, wherever it stood between its moves. */
  const isChangedHere = (map: Y.Map<unknown>, part: string, k: string): boolean => {
    const isWritten = (last: Y.Item | undefined, before?: LoggedMove, after?: LoggedMove) => {
      for (let item = last ?? null; item; item = item.left) {
        const { id, lastId } = item
        const isBetween =
          (id.client !== before?.by || lastId.clock >= before.to) &&
          (id.client !== after?.by || id.clock < after.from)
        if (isBetween && !arrival.isNew(id) && isUnsent(lastId)) return true
      }
      return false
    }
    let at: string | null = k
    for (let i = 0; at !== null && i <= ours.length; i++) {
      if (isWritten(map._map.get(at), ours[i - 1], ours[i])) return true
      at = followKey(part, ours.slice(i, i + 1), at)
    }
    return false
  }

  /** Whether they have written an entry, and not just moved it, wherever it stood between their moves. */
  const isWrittenThere = (map: Y.Map<unknown>, part: string, k: string): boolean => {
    const isWritten = (at: string) => {
      let item = map._map.get(at) ?? null
      while (item && (!arrival.isNew(item.id) || belongsTo(theirs, item))) item = item.left
      return !!item
    }
    let at: string | null = k
    for (const move of way.toReversed()) {
      if (at === null || isWritten(at)) break
      at = traceKey(part, [move], at)
    }
    return at !== null && isWritten(at)
  }

  const madeThere = (map: Y.Map<unknown>, part: string, k: string, last: Y.Item): Placed | null => {
    const there = writtenThere(last)
    if (there && !belongsTo(theirs, there)) {
      const value = isDropped(there.lastId) ? null : content(there)
      write(map, k, content(arrival.before(last)))
      return { part, k, value }
    }
    if (there) {
      if (isDropped(there.lastId)) return null
      // It was made or changed and then moved, maybe in a row that they had inserted; what was there before is moved along anyway.
      const value = content(there)
      const from = traceKey(part, way, k)
      let known = from === null ? null : (map._map.get(from) ?? null)
      while (known && (arrival.isNew(known.id) || isUnsent(known.lastId))) known = known.left
      if (!known) return { part, k, value, isMoved: true }
      const before = content(known) ?? replacedHere(book, map, from!, known.lastId)
      // This device has written over it, and no longer knows what it said.
      if (!before) {
        const here = isChangedHere(map, part, from!) ? 'changed' : 'moved'
        return { part, k, value, here, isWritten: isWrittenThere(map, part, k) }
      }
      const was = followed(sheet, { part, k: from!, value: before }, way)
      return was && sameValue(was, [k, value]) ? null : { part, k, value }
    }
    return !hasMoved && !isUnsent(last.lastId) && isDropped(last.lastId) ? { part, k, value: null } : null
  }

  const madeHere = (map: Y.Map<unknown>, part: string, k: string, last: Y.Item): Placed | null => {
    const [here, there] = [arrival.before(last), writtenThere(last)]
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
        if (each.here && !each.isWritten && now === undefined) continue // this device has deleted it
        if (value === null) {
          // Only what the other side has moved there: it did not know that this one had deleted it.
          const item = map._map.get(to)
          if (now !== undefined && (isMoved || (item && belongsTo(theirs, item)))) map.delete(to)
        } else if (each.part === 'comments' && now) {
          const [thread, other] = each.here === 'changed' ? [now, value] : [value, now]
          write(map, to, withMessages(thread as SheetCommentThread, other as SheetCommentThread))
        } else if (now === undefined || (each.here !== 'changed' && !each.isMoved)) write(map, to, value)
      }
    }, MERGE)
}

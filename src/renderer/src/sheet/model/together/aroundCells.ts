// Around the cells: what names rows and columns that one side moved, when two copies become one. Tables, merged areas, row
// heights and the like. For formulas on other sheets see `otherSheets.ts`.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import { movedEntry, movedProp } from '../positions'
import type { BookProps } from '../records'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { allMoves, isMoving, type LoggedMove, MERGE, type Move } from './moves'
import { belongsTo } from './settling'
import { isWhole, noteJoined, putTogether, replacedHere } from './wholeRecords'

/** What both sides have moved. */
interface Sides {
  ours: readonly LoggedMove[]
  theirs: readonly LoggedMove[]
  /** This device has moved cells, and its copy stands; otherwise the server's does. */
  isMoved: boolean
  /** What leads from each copy to what stands: the moves of which its writers had not heard. */
  since: { own: readonly Move[]; theirs: readonly Move[] }
}

/** What an entry says; null where it is gone. It is worked out when somebody asks: most entries were only moved. */
type Value = () => unknown

function valueOnce(read: Value): Value {
  let found: { value: unknown } | null = null
  return () => (found ??= { value: read() }).value
}

/** What one side made of an entry. */
interface Version {
  value: Value
  /** Somebody changed it, and did not just move what it names. */
  isChanged: boolean
  /** It was written with more than this sheet's moves: it may have followed those of another, which the other side lacks. */
  isAhead: boolean
}

/** One for all sheets that a delivery merges: an entry may name cells on several of them. */
export class AroundCells {
  /** What entries say by now, after the sheets that were merged so far. */
  private readonly brought = new Map<Y.Item, Value>()
  /** The same for what both sides had before. */
  private readonly broughtBefore = new Map<Y.Item, Value>()
  /** What this device had deleted before the delivery came in: by and by, the merge writes over the rest. */
  private readonly gone = new Set<Y.Item>()
  /** On all sheets: what moved cells of one also wrote what names them on another. */
  private readonly moves: readonly LoggedMove[]

  constructor(
    private readonly book: Workbook,
    private readonly arrival: Arrival,
  ) {
    this.moves = allMoves(book.ydoc)
    for (const map of this.maps())
      for (const last of map._map.values()) {
        const here = this.latestHere(last)
        if (here?.deleted && !this.isDeletedNow(here)) this.gone.add(here)
      }
  }

  private maps(): Y.Map<unknown>[] {
    return this.book.sheets().flatMap(recordMaps).concat(this.book.props)
  }

  private latestHere(last: Y.Item): Y.Item | null {
    let at: Y.Item | null = last
    while (at && this.arrival.isNew(at.id)) at = at.left
    return at
  }

  /** Whether this merge has written an entry. */
  private isOfMerge({ id }: Y.Item): boolean {
    return id.client === this.book.ydoc.clientID && this.arrival.isNew(id)
  }

  private newestThere(last: Y.Item): Y.Item | null {
    let at: Y.Item | null = last
    while (at && (!this.arrival.isNew(at.id) || this.isOfMerge(at))) at = at.left
    return at
  }

  private valueOf(item: Y.Item): Value {
    return this.brought.get(item) ?? (() => this.arrival.content<unknown>(item))
  }

  /** Whether the delivery has deleted an entry. */
  private isDeletedNow({ lastId }: Y.Item): boolean {
    return Y.isDeleted(this.arrival.change.deleteSet, lastId)
  }

  /** Tables, merged areas, row heights and the like stand again as before the other side's moves. */
  takeBack(theirs: readonly LoggedMove[]): void {
    this.book.ydoc.transact(() => {
      for (const map of this.maps()) {
        const entries = [...map._map].map(([k, last]) => ({
          k,
          here: this.latestHere(last),
          there: this.newestThere(last),
        }))
        if (!entries.some(({ there }) => there && belongsTo(theirs, there))) continue
        for (const { k, here, there } of entries) {
          if (there ? !belongsTo(theirs, there) : !here || !this.isDeletedNow(here)) continue
          if (map.get(k) instanceof Y.AbstractType) continue
          const was = here && !this.gone.has(here) ? this.valueOf(here)() : null
          if (was === null) map.delete(k)
          else if (!sameValue(map.get(k), was)) map.set(k, was)
        }
      }
    }, MERGE)
  }

  /**
   * What names cells, such as a filter, a table or a rule, is one value, which moves write anew too. What each side made of it is
   * first brought to the places of today, by the moves of which that side had not heard. Then the change stands, and where both
   * made one, they are put together.
   */
  keepChanges(sheet: Sheet, { isMoved, ours, theirs, since }: Sides): void {
    const { book, arrival } = this
    const delivery = deliveryOf(arrival.change)
    if (!delivery) return
    noteJoined(arrival.change)
    const isUnsent = unsentTest(delivery)
    const isDropped = deletedThere(delivery)
    const isOwn = (item: Y.Item) => !arrival.isNew(item.id) && isUnsent(item.lastId)
    const isTheirs = (item: Y.Item) => arrival.isNew(item.id)
    const isDeletedThere = ({ lastId }: Y.Item) => isDropped(lastId)
    const isDeletedHere = (item: Y.Item) => this.gone.has(item)

    const write = (map: Y.Map<unknown>, bring: Bring) => {
      for (const [k, last] of [...map._map]) {
        if (map.get(k) instanceof Y.AbstractType) continue
        const entries: Y.Item[] = []
        for (let at: Y.Item | null = last; at; at = at.left) if (!this.isOfMerge(at)) entries.push(at)
        const latest = entries.find(item => isOwn(item) || isTheirs(item))
        // A deletion alone may have come with the rows of a table: those may be back.
        if (!latest) continue
        // Its rows are those before the other side's moves. This window stores anew what it sees.
        if (map === sheet.map && k === 'hiding') {
          if (entries.some(isMoved ? isTheirs : isOwn)) map.delete(k)
          continue
        }
        const known = entries.find(item => !isOwn(item) && !isTheirs(item))
        const replaced = known && replacedHere(book, map, k, known.lastId)
        const was = known && (this.broughtBefore.get(known) ?? (replaced ? () => replaced : null))
        const shared = was ?? (known && !entries.some(isOwn) ? this.valueOf(known) : null)
        const isHere = map === sheet.map || map.parent === sheet.map
        /** Its rows or columns stood: somebody has deleted the entry itself. */
        const isTakenOut = (moves: readonly Move[]) =>
          isHere && !!shared && bring(k, shared(), moves) !== null
        const versionOf = (
          isBySide: (item: Y.Item) => boolean,
          isDeleted: (item: Y.Item) => boolean,
          moves: readonly LoggedMove[],
          path: readonly Move[],
        ): Version => {
          const written = entries.filter(isBySide)
          // One that a third side has written over is gone there too, but the entry stands.
          const isOverruled =
            !!known && entries.indexOf(known) < entries.indexOf(written[0]) && isDeleted(written[0])
          const newest = isOverruled ? known : (written[0] ?? known)
          const isGone = !newest || isDeleted(newest)
          const isChanged = written.length
            ? !written.every(item => isOnlyMoved(this.moves, item)) || (isGone && isTakenOut(moves))
            : !!known && isGone
          const isAhead = written.some(item => !isOnlyMoved(moves, item))
          if (isGone) return { value: () => null, isChanged, isAhead }
          const was = this.valueOf(newest)
          const value = valueOnce(() => bring(k, was(), path))
          this.brought.set(newest, value)
          return { value, isChanged, isAhead }
        }
        const own = versionOf(isOwn, isDeletedHere, ours, since.own)
        const there = versionOf(isTheirs, isDeletedThere, theirs, since.theirs)
        const before = was && valueOnce(() => bring(k, was(), [...ours, ...since.own]))
        if (known && before) this.broughtBefore.set(known, before)
        const [standing, other] = isMoved ? [own, there] : [there, own]
        if (!other.isChanged && (standing.isChanged || !other.isAhead)) continue
        let value = other.value()
        if (standing.isChanged && standing.value() !== null) {
          const [earlier, later] = (isOwn(latest) ? [there, own] : [own, there]).map(side => side.value())
          value = later ?? earlier
          if (later !== null && earlier !== null && (before || !known) && isWhole(book, map, k))
            value = putTogether(k, before?.(), earlier, later)
        }
        if (value === null) map.delete(k)
        else if (!sameValue(map.get(k), value)) map.set(k, value)
      }
    }
    book.ydoc.transact(() => this.eachMap(sheet, write), MERGE)
  }

  /** Once both copies of a sheet are one, records may still get rows of their own there, or leave theirs. */
  follow(sheet: Sheet, moves: readonly Move[]): void {
    if (!moves.length) return
    this.eachMap(sheet, (map, bring) => {
      for (const [k, last] of map._map)
        for (let at: Y.Item | null = last; at; at = at.left)
          for (const values of [this.brought, this.broughtBefore]) {
            const was = values.get(at)
            if (was)
              values.set(
                at,
                valueOnce(() => bring(k, was(), moves)),
              )
          }
    })
  }

  /** All maps whose entries may name cells of a sheet, each with what brings these on when cells of that move. */
  private eachMap(sheet: Sheet, visit: (map: Y.Map<unknown>, bring: Bring) => void): void {
    const { book } = this
    const bringOn =
      (on: Sheet, part?: string): Bring =>
      (k, value, path) => {
        let now = value
        for (const move of path) {
          const entry = now === null ? null : movedEntry(on, part, k, now, sheet, move)
          now = entry?.[0] === k ? entry[1] : null
        }
        return now
      }
    for (const on of book.sheets()) {
      visit(on.map, bringOn(on))
      for (const part of ['objects', 'tables', 'pivots'] as const) {
        const map = on.peek(part)
        if (map) visit(map as Y.Map<unknown>, bringOn(on, part))
      }
    }
    visit(book.props, (k, value, path) =>
      value === null
        ? null
        : movedProp(
            book,
            k as keyof BookProps,
            value as object,
            path.map(move => ({ sheetId: sheet.id, move })),
          ),
    )
  }
}

/** An entry's value after moves; null where its place is gone. */
type Bring = (k: string, value: unknown, path: readonly Move[]) => unknown

/** One item may carry several writes of its key, one after the other. */
function isOnlyMoved(moves: readonly LoggedMove[], { id, lastId }: Y.Item): boolean {
  for (let { clock } = id; clock <= lastId.clock; clock++)
    if (!isMoving(moves, { client: id.client, clock })) return false
  return true
}

/** The sheet's fields, and its maps but for the cells. */
const recordMaps = (sheet: Sheet): Y.Map<unknown>[] =>
  [sheet.map, ...sheet.map.values()].filter(
    (map): map is Y.Map<unknown> => map instanceof Y.Map && map !== sheet.cells,
  )

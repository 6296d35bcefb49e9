// Formulas that name cells of another sheet, when both sides have moved cells there. Each one follows what its writer had not
// seen: one from the server goes behind this device's moves, and one that was typed here behind the others'. A formula that
// merely followed moves is nobody's.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { type MovedBlock, withBlocks } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births } from './births'
import { withNames } from './carried'
import { formulaBirth } from './copies'
import { type CutMoves, carriedAlong, NO_CUTS } from './cutRecords'
import { allMoves, isMoving, type LoggedMove, type Move } from './moves'
import type { SharedLines } from './oneDeletion'
import { grown, haveGrown } from './reach'
import { replacedBy } from './replaced'
import { type Writes, writeCells } from './settling'

/** What stands in a cell, and whether it came with the server's copy. */
interface Entry {
  record: CellRecord | null
  isTheirs: boolean
  /** What this device had there, if nobody has typed anything since. */
  here?: CellRecord | null
  /** What the others have there, if it has only followed this device's moves since. */
  there?: CellRecord | null
  /** What both have there, where each has written a formula. */
  written?: { here: CellRecord; there: CellRecord }
  /** Where its formula was born, for a cell of a sheet on which both copies have become one. */
  birth?: Birth
}

/** What brings formulas of either copy up to date with a sheet on which both have moved cells. */
export interface Crossing {
  sheet: Sheet
  /** This device's moves, behind the others'. */
  ours: readonly Move[]
  /** The others' moves, behind this device's. */
  theirs: readonly Move[]
  shared: SharedLines
  /** Cells that this device has cut and pasted, and those of the others. */
  cuts?: Readonly<Record<'ours' | 'theirs', CutMoves>>
}

/** Whether the entry holds a write that no logged move has made. Writes of one key follow each other to the left. */
export function isTyped(
  last: Y.Item | null,
  moves: readonly LoggedMove[],
  isMeant: (id: Y.ID) => boolean,
): boolean {
  for (let at = last; at && isMeant(at.lastId); at = at.left) {
    const { client } = at.id
    // One item may carry several writes of its key, one after the other.
    for (let { clock } = at.lastId; clock >= at.id.clock && isMeant({ client, clock }); clock--)
      if (!isMoving(moves, { client, clock })) return true
  }
  return false
}

const isOrder = ({ kind }: Move) => kind === 'order'

export class OtherSheets {
  private readonly entries = new Map<Sheet, Map<CellKey, Entry>>()
  private readonly crossings: Crossing[] = []

  private readonly moves: readonly LoggedMove[]

  /** `still` are the sheets on which nothing was moved. */
  constructor(
    private readonly book: Workbook,
    still: readonly Sheet[],
    private readonly arrival: Arrival,
  ) {
    this.moves = allMoves(book.ydoc)
    for (const sheet of still) this.entries.set(sheet, this.read(sheet))
  }

  private read(sheet: Sheet): Map<CellKey, Entry> {
    const { arrival } = this
    const { clientID } = this.book.ydoc
    const delivery = deliveryOf(arrival.change)!
    const isUnsent = unsentTest(delivery)
    const isDropped = deletedThere(delivery)
    const isNew = (id: Y.ID) => arrival.isNew(id)
    /** A formula that has only gone along with cells that it names. */
    const alongHere = ({ lastId }: Y.Item) => {
      const replaced = replacedBy(
        this.book.ydoc,
        lastId,
        null,
        ({ client, clock }) => !isUnsent(Y.createID(client, clock)),
      )
      return replaced?.isAlong ? replaced : null
    }
    const entries = new Map<CellKey, Entry>()
    for (const [k, last] of sheet.cells._map) {
      const stands = sheet.cells.get(k) ?? null
      // Under a former name of its sheet, a formula would not follow what was moved there.
      const now = arrival.named(stands)
      let there: Y.Item | null = last
      // What was put right since the change came in.
      while (there && there.id.client === clientID && arrival.isNew(there.id)) there = there.left
      const isSettled = there !== last
      // Of what was put right, theirs may have been the one that gave way.
      if (there && !arrival.isNew(there.id)) there = isSettled ? arrival.newest(there) : null
      const entry: Entry = { record: now, isTheirs: !!there }
      if (there) {
        const here = arrival.before(there)
        const theirs = isDropped(there.lastId) ? null : arrival.named(arrival.content(there))
        const typedThere = isTyped(there, this.moves, isNew)
        const typedHere = !here || (isTyped(here, this.moves, isUnsent) && !alongHere(here))
        // What both have written at once lies in either order.
        const own = arrival.earlier(last)
        const isBoth = typedThere && !!own && isTyped(own, this.moves, isUnsent) && !alongHere(own)
        const mine = isBoth ? arrival.named(arrival.content(own)) : null
        if (mine?.f && theirs?.f) entry.written = { here: mine, there: theirs }
        if (isSettled || (typedHere && typedThere)) entry.isTheirs = sameValue(now, theirs)
        else if (typedHere) Object.assign(entry, { record: arrival.content(here), isTheirs: false })
        else {
          entry.record = theirs
          if (!typedThere) entry.here = arrival.named(arrival.content(here))
        }
      } else {
        // What the other typed counts more than a formula that stands over it and has only followed moves.
        const fallen = isUnsent(last.lastId) ? arrival.newest(last) : null
        const theirs = fallen && !isDropped(fallen.lastId) ? arrival.content(fallen) : null
        const typed = theirs && isTyped(fallen, this.moves, isNew)
        const along = isUnsent(last.lastId) ? alongHere(last) : null
        const isAlong = isUnsent(last.lastId) && (along || !isTyped(last, this.moves, isUnsent))
        if (typed && isAlong) Object.assign(entry, { record: theirs, isTheirs: true })
        // It may have gone along there with moves of theirs.
        else if (isAlong) entry.there = arrival.named(theirs ?? along?.before ?? null)
        else entry.there = isUnsent(last.lastId) ? null : now
      }
      entry.record = arrival.named(entry.record)
      if (entry.record?.f || !sameValue(entry.record, stands)) entries.set(k, entry)
    }
    return entries
  }

  /** Cells have gone elsewhere in this device's copy. */
  followBlocks(blocks: readonly MovedBlock[]): void {
    for (const [on, entries] of this.entries)
      for (const [k, entry] of entries) {
        const follow = (record: CellRecord | null) => withBlocks(this.book, blocks, on.id, k, record)
        if (!entry.isTheirs) entry.record = follow(entry.record)
        if (entry.here) entry.here = follow(entry.here)
      }
  }

  /** Once the moves of both stand on a sheet. */
  follow(crossing: Crossing): void {
    this.crossings.push(crossing)
    for (const [on, entries] of this.entries) this.write(on, entries, [crossing])
  }

  /** A sheet on which both copies have become one as well: its formulas follow what was moved on those before it. */
  join(sheet: Sheet, isTheirs: (birth: Birth) => boolean): void {
    for (const [on, entries] of this.entries)
      for (const [k, entry] of entries) entry.record = on.cells.get(k) ?? null
    const { ydoc } = this.book
    const births = new Births(ydoc, sheet.id)
    const entries = new Map<CellKey, Entry>()
    for (const [k, item] of sheet.cells._map) {
      const record = this.arrival.named(sheet.cells.get(k) ?? null)
      if (!record?.f) continue
      const birth = formulaBirth(ydoc, births, this.moves, item.lastId)
      entries.set(k, { record, isTheirs: isTheirs(birth), birth })
    }
    this.write(
      sheet,
      entries,
      this.crossings.filter(crossing => crossing.sheet !== sheet),
    )
    this.entries.set(sheet, entries)
  }

  private write(on: Sheet, entries: Map<CellKey, Entry>, crossings: readonly Crossing[]): void {
    const writes: Writes = new Map()
    for (const [k, entry] of entries) {
      for (const crossing of crossings) {
        const { sheet, ours, theirs, cuts } = crossing
        const follow = (record: CellRecord | null, moves: readonly Move[], cut = NO_CUTS) => {
          const now = carriedAlong(this.book, sheet, on, k, record, moves, cut)
          return now && withNames(now, sheet, crossing.shared)
        }
        const here = entry.here && follow(entry.here, theirs, cuts?.theirs)
        const there = entry.there && follow(entry.there, ours, cuts?.ours)
        // Rows that one put into a list went along when the other put it in order: what names it from outside did not.
        if (here && ours.some(isOrder)) entry.record = here
        else if (there && theirs.some(isOrder)) entry.record = there
        else if (entry.isTheirs) entry.record = follow(entry.record, ours, cuts?.ours)
        else entry.record = follow(entry.record, theirs, cuts?.theirs)
        if (here) entry.here = here
        if (there) entry.there = there
        if (!entry.written || !entry.record) continue
        const mine = follow(entry.written.here, theirs, cuts?.theirs)!
        const other = follow(entry.written.there, ours, cuts?.ours)!
        entry.written = { here: mine, there: other }
        // Each knows the records that its writer has added to a list.
        if (haveGrown(mine.f, mine.f, other.f))
          entry.record = { ...entry.record, f: grown(mine.f!, other.f!) }
      }
      const { record, birth = null } = entry
      if (!sameValue(on.cells.get(k) ?? null, record)) writes.set(k, record && { record, birth })
    }
    writeCells(this.book, on, writes)
  }
}

// Records that somebody has cut and pasted into another sheet, while somebody else who had not heard of it wrote in them: what he
// wrote goes there too. Both sides find them by the cells that went.

import { key, unkey } from '../address'
import { type CellKey, type CellRecord, MAX_COLS } from '../records'
import { isFilled } from '../regions'
import type { MovedBlock } from '../undo/movedBlocks'
import type { Sheet, Workbook } from '../workbook'
import { type Birth, cutsSince, cutTrail, leaving, nameOf } from './births'
import { blockMoved, carried } from './carried'
import { type Overruled, settleCell } from './contested'
import type { Cell, Copy } from './copies'
import type { Earlier } from './earlier'
import { followAll, MERGE, type Move } from './moves'

interface Place {
  sheet: Sheet
  k: CellKey
}

/** Where a cell stands on another sheet, and as what it was pasted when it left this one. */
interface Pasted extends Place {
  as: Birth
}

/** Whether one side has cut cells of the sheet into another one, and the other has yet to hear of it. */
export function hasLeaving({ ydoc }: Workbook, { id }: Sheet, sides: readonly Copy[]): boolean {
  return cutsSince(ydoc, leaving(id), write => sides.some(side => !side.hasHeard(write))) > 0
}

/** Where cells stand on other sheets by now, by all that they were before. */
function placesOf(book: Workbook, sheet: Sheet): Map<string, Pasted> {
  const places = new Map<string, Pasted>()
  for (const on of book.sheets()) {
    if (on === sheet) continue
    const trail = cutTrail(book.ydoc, on.id)
    for (const [k, item] of on.cells._map)
      if (!item.deleted)
        for (const { was, now } of trail(item.lastId)) places.set(nameOf(was), { sheet: on, k, as: now })
  }
  return places
}

function cellMoved(from: Place, to: Place): MovedBlock {
  const [[top, left], [r, c]] = [unkey(from.k), unkey(to.k)]
  const range = { top, left, bottom: top, right: left }
  return { from: from.sheet.id, to: to.sheet.id, range, rows: r - top, cols: c - left }
}

/** What one side wrote in a record that went. */
interface Written {
  k: CellKey
  record: CellRecord
  /** What stood in its cell before both, as far as that is known. */
  before: CellRecord | null | undefined
  /** A cell of the record, and how many columns before this one it stood. */
  beside: Birth
  cols: number
  isOwn: boolean
}

interface Row {
  written: [CellKey, Cell][]
  /** What went, by its columns. */
  gone: [number, Birth][]
  /** Whether something of the record is still there. */
  isLeft?: boolean
}

export class LeftRecords {
  readonly #written: Written[] = []
  readonly #emptied: string[] = []
  readonly #places: ReadonlyMap<string, Pasted>

  constructor(
    private readonly book: Workbook,
    private readonly sheet: Sheet,
    private readonly earlier: Earlier,
  ) {
    this.#places = placesOf(book, sheet)
  }

  /** Takes out of a copy what is new in it, and belongs to records of which its side has not heard that they went. */
  take(copy: Copy, isNew: (cell: Cell) => boolean, isOwn: boolean): void {
    const cells = copy.cells()
    const placeOf = (birth: Birth) => {
      const place = this.#places.get(nameOf(birth))
      return place && !copy.hasHeard(place.as) ? place : undefined
    }
    const rows = new Map<number, Row>()
    for (const [k, cell] of cells) {
      const [r, c] = unkey(k)
      const row: Row = rows.get(r) ?? { written: [], gone: [] }
      rows.set(r, row)
      if (placeOf(cell)) row.gone.push([c, cell])
      else if (!cell.record || !isFilled(cell.record)) continue
      else if (isNew(cell)) row.written.push([k, cell])
      else if (!this.earlier.isGone(cell)) row.isLeft = true
    }
    /** What stands, or was written over. */
    const known = new Set<string>()
    const records = new Set<string>()
    const nameOfRow = ({ sheet, k }: Place) => `${sheet.id} ${unkey(k)[0]}`
    for (const { written, gone, isLeft } of rows.values()) {
      for (const [, birth] of gone) {
        known.add(nameOf(birth))
        records.add(nameOfRow(placeOf(birth)!))
      }
      for (const [k, cell] of written) {
        const [, c] = unkey(k)
        const replaced = this.#replacedBy(cell, isOwn)
        if (replaced) known.add(nameOf(replaced.by))
        const distance = ([col]: [number, Birth]) => Math.abs(col - c)
        const [near] = isLeft ? [] : gone.toSorted((a, b) => distance(a) - distance(b))
        const found = replaced && placeOf(replaced.by) ? ([c, replaced.by] as const) : near
        if (!found) continue
        const [col, { client, clock }] = found
        // The record may stand too far to the left there: what has no cell beside it stays.
        if (unkey(placeOf(found[1])!.k)[1] + c < col) continue
        cells.delete(k)
        const before = replaced ? replaced.before : isOwn ? null : undefined
        this.#written.push({
          k,
          record: cell.record!,
          before,
          beside: { client, clock },
          cols: c - col,
          isOwn,
        })
      }
    }
    for (const [name, place] of this.#places) {
      const [client, clock] = name.split(' ').map(Number)
      const isEmptied = !known.has(name) && placeOf({ client, clock }) && copy.hasDropped({ client, clock })
      if (isEmptied && records.has(nameOfRow(place))) this.#emptied.push(name)
    }
  }

  /** What stood in the cell before it was written over. */
  #replacedBy(cell: Cell, isOwn: boolean): { by: Birth; before: CellRecord | null | undefined } | null {
    if (isOwn) return this.earlier.replacedBy(cell)
    for (const { client, clock } of this.earlier.history(cell)) {
      const by = { client, clock }
      const before = this.earlier.deleted(by)
      if (before || this.#places.has(nameOf(by))) return { by, before }
    }
    return null
  }

  /**
   * Called when all sheets stand as they are to: `moves` tells what was moved since in the copy of this device, and in the
   * others'. Answers what this device had written and gave way.
   */
  land(moves: { own: readonly Move[]; theirs: readonly Move[] }): Overruled[] {
    if (!this.#written.length && !this.#emptied.length) return []
    const { book, sheet } = this
    const places = placesOf(book, sheet)
    const lost: Overruled[] = []
    /** The steps of this device find the cells where they stand. */
    const blocks: MovedBlock[] = []
    book.ydoc.transact(() => {
      for (const name of this.#emptied) {
        const place = places.get(name)
        place?.sheet.cells.delete(place.k)
      }
      for (const { k, record, before, beside, cols, isOwn } of this.#written) {
        const place = places.get(nameOf(beside))
        if (!place) {
          if (isOwn) lost.push({ sheetId: sheet.id, k, record })
          continue
        }
        const on = place.sheet
        const [[r], [row, col]] = [unkey(k), unkey(place.k)]
        const to = key(row, col + cols)
        const at = isOwn ? followAll(moves.own, k) : null
        if (at !== null) blocks.push(cellMoved({ sheet, k: at }, { sheet: on, k: to }))
        const now = this.#carried(record, r, { sheet: on, k: to }, isOwn ? moves.own : moves.theirs)
        const there = on.cells.get(to)
        if (!there) {
          on.cells.set(to, now)
          continue
        }
        const [mine, theirs] = isOwn ? [now, there] : [there, now]
        const { both, isLost } = settleCell(before === undefined ? there : before, mine, theirs)
        if (isLost) lost.push({ sheetId: on.id, k: to, record: mine })
        on.cells.set(to, both)
      }
    }, MERGE)
    if (blocks.length) book.undo.followAll([{ blocks }])
    return lost
  }

  /** A formula goes on naming its record, and from there the cells that stayed. */
  #carried(record: CellRecord, r: number, { sheet: on, k }: Place, moves: readonly Move[]): CellRecord {
    if (!record.f) return record
    const { sheet } = this
    const block = { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }
    const move = { from: sheet.name, to: on.name, block, rows: unkey(k)[0] - r, cols: 0 }
    return carried(blockMoved(record, [sheet, on], move, sheet, on), moves, sheet, on, k)!
  }
}

// The index of a sheet's merged areas, by bands of rows.

import type * as Y from 'yjs'
import { inRange, overlaps, unkey } from './address'
import { indexed } from './indexes'
import type { CellKey, CellRange, MergeSpan } from './records'

/** Rows to a band, as a power of two. */
const BAND_BITS = 5
/** Areas and questions over more bands than this are not sorted into bands. */
const MOST_BANDS = 64

/**
 * Rows 0 to 31 fall in band 0, and row 32 starts band 1.
 */
const bandOf = (r: number) => r >> BAND_BITS
/**
 * Compares the distance between the first and last band: from row 0, an area down to row 2079 ends
 * in band 64 and is still sorted, one down to row 2080 is tall.
 */
const isTall = ({ top, bottom }: CellRange) => bandOf(bottom) - bandOf(top) > MOST_BANDS

export function mergeRange(k: CellKey, { bottom, right }: MergeSpan): CellRange {
  const [top, left] = unkey(k)
  return { top, left, bottom, right }
}

/**
 * One range object per key is shared by areas and by each band it crosses, or by tall instead.
 * After a merge changes, update must run for its key; answers are copies, so callers cannot
 * disturb the shared objects.
 */
class MergeIndex {
  private readonly merges: Y.Map<MergeSpan>
  private readonly areas = new Map<CellKey, CellRange>()
  private readonly bands = new Map<number, Set<CellRange>>()
  private readonly tall = new Set<CellRange>()

  constructor(merges: Y.Map<MergeSpan>) {
    this.merges = merges
    for (const k of merges.keys()) this.update(k)
  }

  update(k: CellKey): void {
    const old = this.areas.get(k)
    const span = this.merges.get(k)
    if (old?.bottom === span?.bottom && old?.right === span?.right) return
    // Sets delete by identity, so this needs the very object that was added, and its old bounds to
    // find the same bands again.
    if (old) for (const list of this.listsOf(old)) list.delete(old)
    this.areas.delete(k)
    if (!span) return
    const area = mergeRange(k, span)
    this.areas.set(k, area)
    for (const list of this.listsOf(area)) list.add(area)
  }

  private *listsOf(area: CellRange): Generator<Set<CellRange>> {
    if (isTall(area)) return yield this.tall
    for (let band = bandOf(area.top); band <= bandOf(area.bottom); band++) {
      if (!this.bands.has(band)) this.bands.set(band, new Set())
      yield this.bands.get(band)!
    }
  }

  at(r: number, c: number): CellRange | null {
    if (!this.areas.size) return null
    for (const area of this.bands.get(bandOf(r)) ?? []) if (inRange(area, r, c)) return { ...area }
    for (const area of this.tall) if (inRange(area, r, c)) return { ...area }
    return null
  }

  over(range: CellRange): CellRange[] {
    // A set, because an area that crosses several bands would otherwise be found once for each. A
    // tall range looks through all areas instead of walking its many bands.
    const near = new Set(isTall(range) ? this.areas.values() : this.tall)
    if (!isTall(range)) {
      for (let band = bandOf(range.top); band <= bandOf(range.bottom); band++) {
        for (const area of this.bands.get(band) ?? []) near.add(area)
      }
    }
    return [...near].filter(area => overlaps(area, range)).map(area => ({ ...area }))
  }
}

export const mergeIndex = indexed((merges: Y.Map<MergeSpan>) => new MergeIndex(merges))

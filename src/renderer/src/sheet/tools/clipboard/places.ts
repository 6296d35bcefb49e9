// Where a paste goes: into every selected area, or nowhere.

import { isActiveSeen, isOneCell, rangesOf, type SheetController, shownParts } from '../../commands'
import { overlaps } from '../../model/address'
import { type Clip, rowsInView } from '../../model/clipboard'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'

const CUT = 'ما قُص يُلصق في منطقة واحدة فقط. لم يتغير شيء.'
const FOREIGN = 'ما نُسخ من خارج هذا المصنف يُلصق في منطقة واحدة فقط. لم يتغير شيء.'
const OTHER_SIZE = 'لا يناسب حجم ما نُسخ كل المناطق المحددة. لم يتغير شيء.'

/** It stands there once, or a whole number of times. Whole rows and columns hold anything. */
const fits = (length: number, size: number, most: number) =>
  length === 1 || length === most || length % size === 0

/** Whether two of the ranges have cells in common. */
function meet(ranges: readonly CellRange[]): boolean {
  const inOrder = ranges.toSorted((a, b) => a.top - b.top)
  return inOrder.some((range, i) => {
    for (let j = i + 1; inOrder[j]?.top <= range.bottom; j++) if (overlaps(range, inOrder[j])) return true
    return false
  })
}

/** The selected areas, that of the active cell last. Null when the clip does not go into each; the user is told. */
export function placesToPaste(ctl: SheetController, clip: Clip, isTransposed: boolean): CellRange[] | null {
  const [main, ...others] = rangesOf(ctl.sel)
  if (!others.length) return [main]
  if (clip.cut) {
    ctl.toast(CUT)
    return null
  }
  // What a filter hides wholly stays as it is.
  const areas = [...others, main].filter(area => shownParts(ctl, area).length)
  if (!areas.length && !isActiveSeen(ctl)) return null
  const sizes = [clip.cells.length, clip.cells[0]?.length ?? 0]
  const [height, width] = isTransposed ? sizes.reverse() : sizes
  const hidden = ctl.filteredOf()
  const isFitting = areas.every(area => {
    const { top, left, bottom, right } = area
    if (isOneCell(ctl.sheet, area)) return true
    return fits(bottom - top + 1, height, MAX_ROWS) && fits(right - left + 1, width, MAX_COLS)
  })
  const reached = (area: CellRange): CellRange => ({
    ...area,
    bottom: Math.max(area.bottom, rowsInView(area.top, height, hidden).at(-1) ?? 0),
    right: Math.max(area.right, area.left + width - 1),
  })
  // One cell twice in the same place does no harm.
  if (isFitting && (height * width === 1 || !meet(areas.map(reached)))) return areas
  ctl.toast(OTHER_SIZE)
  return null
}

/** False when several areas are selected, for what is pasted from the active cell on; the user is told. */
export function isOnePlace(ctl: SheetController): boolean {
  const isOne = !ctl.sel.areas?.length
  if (!isOne) ctl.toast(FOREIGN)
  return isOne
}

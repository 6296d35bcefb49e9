// Selections that respect merged areas.

import { normalize, sameRange, union } from '../model/address'
import { type CellPosition, type CellRange, MAX_COLS, MAX_ROWS } from '../model/records'
import type { Sheet } from '../model/workbook'
import type { SheetSelection } from './props'

export const isWholeRows = ({ left, right }: CellRange) => left === 0 && right === MAX_COLS - 1
export const isWholeCols = ({ top, bottom }: CellRange) => top === 0 && bottom === MAX_ROWS - 1
export const isOneCell = ({ top, left, bottom, right }: CellRange) => top === bottom && left === right

/** The main range, then the further ones. */
export const rangesOf = ({ range, areas = [] }: SheetSelection): CellRange[] => [range, ...areas]

export const between = (a: CellPosition, b: CellPosition): CellRange =>
  normalize({ top: a.r, left: a.c, bottom: b.r, right: b.c })

/** The merged area that holds the cell, else the cell. */
export const areaAt = (sheet: Sheet, r: number, c: number): CellRange =>
  sheet.mergeAt(r, c) ?? { top: r, left: c, bottom: r, right: c }

export function single(sheet: Sheet, r: number, c: number): SheetSelection {
  const range = areaAt(sheet, r, c)
  const corner = { r: range.top, c: range.left }
  return { active: corner, anchor: corner, range }
}

/** The range grown until it cuts no merged area. */
export function expandMerges(sheet: Sheet, range: CellRange): CellRange {
  for (let now = normalize(range); ; ) {
    const grown = sheet.mergesIn(now).reduce(union, now)
    if (sameRange(grown, now)) return now
    now = grown
  }
}

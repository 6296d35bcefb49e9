// File anchors: where an object of a drawing stands on its sheet, and how large it is.

import { attribute, textIn, type XmlElement } from '../../../office'
import { Axis } from '../../model/layout'
import {
  type BookSheetData,
  type CellRange,
  DEFAULT_COL_WIDTH,
  DEFAULT_ROW_HEIGHT,
  MAX_COLS,
  MAX_ROWS,
  type ObjectAnchor,
} from '../../model/records'
import { cleanAnchor } from '../../objects'
import { type Axes, type Box, boxAt, EMU_PER_PX } from '../boxes'
import { descendants, first, numberOf } from './parts'

/** Rows that a filter hides take no room either. */
export function axesOf(
  {
    cols = {},
    rows = {},
    colW = DEFAULT_COL_WIDTH,
    rowH = DEFAULT_ROW_HEIGHT,
  }: Pick<BookSheetData, 'cols' | 'rows' | 'colW' | 'rowH'>,
  filtered: ReadonlySet<number> = new Set(),
): Axes {
  const sizes = (lines: Record<string, { w?: number; h?: number; hidden?: true }>) =>
    new Map(
      Object.entries(lines).flatMap(([i, { w, h, hidden }]) => {
        const size = hidden ? 0 : (w ?? h)
        return size === undefined ? [] : [[Number(i), size] as const]
      }),
    )
  return {
    cols: new Axis(colW, MAX_COLS, sizes(cols)),
    rows: new Axis(rowH, MAX_ROWS, sizes(rows), filtered),
  }
}

const px = (emu = 0) => Math.round(emu / EMU_PER_PX)

function pointOf(element: XmlElement): ObjectAnchor {
  const number = (local: string) => {
    const child = first(element, local)
    return child && Number(textIn(child))
  }
  return cleanAnchor({
    r: number('row'),
    c: number('col'),
    dx: px(number('colOff')),
    dy: px(number('rowOff')),
  })
}

/**
 * On a right-to-left sheet, LibreOffice measures both offsets from the other side: each corner has that of the other one,
 * below 0.
 */
function cornersOf(from: XmlElement, to: XmlElement): [ObjectAnchor, ObjectAnchor] {
  const [start, end] = [pointOf(from), pointOf(to)]
  const isMirrored = Math.max(start.dx, end.dx) <= 0 && start.dx + end.dx < 0
  return isMirrored
    ? [
        { ...start, dx: Math.abs(end.dx) },
        { ...end, dx: Math.abs(start.dx) },
      ]
    : [start, end]
}

function sizeBetween(from: ObjectAnchor, to: ObjectAnchor, { cols, rows }: Axes): { w: number; h: number } {
  return {
    w: cols.start(to.c) + to.dx - cols.start(from.c) - from.dx,
    h: rows.start(to.r) + to.dy - rows.start(from.r) - from.dy,
  }
}

/** The cells that the anchor names; undefined for one that counts from the sheet's corner. */
export function anchoredCells(element: XmlElement): CellRange | undefined {
  const [from, to] = ['from', 'to'].map(local => first(element, local))
  if (!from) return undefined
  const start = pointOf(from)
  const end = to ? pointOf(to) : start
  return { top: start.r, left: start.c, bottom: Math.max(start.r, end.r), right: Math.max(start.c, end.c) }
}

/**
 * The size that an object says of itself and keeps, whatever its cells do. LibreOffice writes it, and has other widths of
 * columns than there are here. That of a turned one lies on its side, or not.
 */
export function ownSize(anchor: XmlElement): XmlElement | undefined {
  const keepsSize = ['oneCell', 'absolute'].includes(attribute(anchor, 'editAs'))
  const frame = keepsSize ? descendants(anchor, 'xfrm')[0] : undefined
  const size = frame && !numberOf(frame, 'rot') ? first(frame, 'ext') : undefined
  return numberOf(size, 'cx') && numberOf(size, 'cy') ? size : undefined
}

/** A side that the file does not give is 0. */
export function readBox(element: XmlElement, axes: Axes): Box {
  const [from, to, ext, pos] = ['from', 'to', 'ext', 'pos'].map(local => first(element, local))
  const [w, h] = [px(numberOf(ext, 'cx')), px(numberOf(ext, 'cy'))]
  if (!from) return boxAt(px(numberOf(pos, 'x')), px(numberOf(pos, 'y')), w, h, axes)
  if (!to || ext) return { anchor: pointOf(from), w, h }
  const [anchor, end] = cornersOf(from, to)
  const own = ownSize(element)
  if (own) return { anchor, w: px(numberOf(own, 'cx')), h: px(numberOf(own, 'cy')) }
  return { anchor, ...sizeBetween(anchor, end, axes) }
}

// The plan of one page: which rows and columns stand on it, and where.
// They stand on a stage, in the sheet's own pixels; the stage is placed on the paper and scaled.

import type { Axis } from '../model/layout'
import { HEADINGS, lengthOf, pageRange, type Span, titlesBefore } from '../model/pages'
import { paperOf, printableSize } from '../model/paper'
import type { CellPosition, CellRange } from '../model/records'
import type { PrintJob } from './job'

/** From the top left corner, also on a right-to-left sheet. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** Rows or columns that follow each other in the sheet: the titles, or the page's own. */
export interface Band {
  span: Span
  /** Those that are not hidden. */
  shown: number[]
  /** From the sheet's pixels to the stage's. */
  shift: number
}

/** Where a band of rows crosses one of columns. */
export interface Block {
  range: CellRange
  rows: Band
  cols: Band
  /** Of any cells, also of those beyond the block. */
  box(range: CellRange): Box
  /** Of a place given in the sheet's pixels, from its start side. */
  place(start: number, top: number, w: number, h: number): Box
}

export interface PagePlan {
  index: number
  rows: Band[]
  cols: Band[]
  blocks: Block[]
  /** Its corner on the paper, and its size before it is scaled. */
  stage: Box
  scale: number
  /** Stage pixels beyond the last column that a text may take, some of the margin with them. */
  spare: number
}

/** Printers leave so much of the paper's edge blank: a quarter of an inch. */
const PAPER_EDGE = 24 // px

function bandsOf(axis: Axis, own: Span, titles: Span | undefined, heading: number): [Band[], number] {
  let length = heading
  const bands: Band[] = []
  for (const span of [titlesBefore(titles, own[0]), own]) {
    if (!span) continue
    const shown: number[] = []
    for (let i = span[0]; i <= span[1]; i++) if (axis.sizeOf(i)) shown.push(i)
    bands.push({ span, shown, shift: length - axis.start(span[0]) })
    length += lengthOf(axis, span)
  }
  return [bands, length]
}

export function planOf({ pages, setup, rtl }: PrintJob, index: number): PagePlan {
  const { layout, scale } = pages
  const { top, left, bottom, right } = pageRange(pages, index)
  const [rows, h] = bandsOf(layout.rows, [top, bottom], pages.titleRows, setup.headings ? HEADINGS.h : 0)
  const [cols, w] = bandsOf(layout.cols, [left, right], pages.titleCols, setup.headings ? HEADINGS.w : 0)

  const blockOf = (rows: Band, cols: Band): Block => {
    const place = (start: number, y: number, width: number, height: number) => ({
      x: rtl ? w - start - cols.shift - width : start + cols.shift,
      y: y + rows.shift,
      w: width,
      h: height,
    })
    return {
      rows,
      cols,
      range: { top: rows.span[0], bottom: rows.span[1], left: cols.span[0], right: cols.span[1] },
      place,
      box({ top, left, bottom, right }) {
        const [x, y] = [layout.colX(left), layout.rowY(top)]
        return place(x, y, layout.colX(right + 1) - x, layout.rowY(bottom + 1) - y)
      },
    }
  }

  const [marginTop, , marginLeft, marginRight] = paperOf(setup).margins
  const room = printableSize(setup)
  const freeW = room.w - w * scale
  const x = marginLeft + (setup.centerH ? freeW / 2 : rtl ? freeW : 0)
  const y = marginTop + (setup.centerV ? Math.max(0, room.h - h * scale) / 2 : 0)
  return {
    index,
    rows,
    cols,
    blocks: rows.flatMap(down => cols.map(across => blockOf(down, across))),
    stage: { x, y, w, h },
    scale,
    spare:
      (Math.max(0, freeW) / (setup.centerH ? 2 : 1) +
        Math.max(0, (rtl ? marginLeft : marginRight) - PAPER_EDGE)) /
      scale,
  }
}

export function within(range: CellRange, outer: CellRange): CellRange | null {
  const [top, left] = [Math.max(range.top, outer.top), Math.max(range.left, outer.left)]
  const [bottom, right] = [Math.min(range.bottom, outer.bottom), Math.min(range.right, outer.right)]
  return top <= bottom && left <= right ? { top, left, bottom, right } : null
}

function onPaper({ stage, scale }: PagePlan, { x, y, w, h }: Box): Box {
  return { x: stage.x + x * scale, y: stage.y + y * scale, w: w * scale, h: h * scale }
}

/** Where the paper shows cells of the range: among its titles, among its own, or nowhere. */
export function boxesOf(plan: PagePlan, range: CellRange): Box[] {
  return plan.blocks.flatMap(block => {
    const part = within(range, block.range)
    return part ? onPaper(plan, block.box(part)) : []
  })
}

/** The cell under a point of the paper. */
export function cellAt({ pages, rtl }: PrintJob, plan: PagePlan, x: number, y: number): CellPosition | null {
  const { stage, scale } = plan
  const indexAt = (axis: Axis, bands: Band[], offset: number) =>
    bands
      .filter(
        ({ span, shift }) =>
          offset - shift >= axis.start(span[0]) && offset - shift < axis.start(span[1] + 1),
      )
      .map(({ shift }) => axis.at(offset - shift))
      .at(0)
  const fromLeft = (x - stage.x) / scale
  const r = indexAt(pages.layout.rows, plan.rows, (y - stage.y) / scale)
  const c = indexAt(pages.layout.cols, plan.cols, rtl ? stage.w - fromLeft : fromLeft)
  return r === undefined || c === undefined ? null : { r, c }
}

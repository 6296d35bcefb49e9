// The cells of one block of a page, in layers: gridlines, fills, contents, borders.

import { backgroundCss, borderCss, isFree, lineWidth, MOST_COLUMNS } from '../cellLook'
import type { CondHit } from '../conditional'
import type { BorderLine, CellRange, CellStyle } from '../model/records'
import { boxAt, inside } from './boxes'
import { cellContent, cellOnly, type PrintedCell, type Surroundings } from './cellText'
import type { PrintJob } from './job'
import { iconOf, sparklineOf } from './marks'
import { type Block, type Box, type PagePlan, within } from './plan'

export type Layers = Record<'lines' | 'fills' | 'contents' | 'borders', DocumentFragment>

const PLAIN: CellStyle = {}

const lookOf = (job: PrintJob, r: number, c: number) => job.lookAt(r, c, job.sheet.cell(r, c)?.s) ?? PLAIN

export function drawCells(job: PrintJob, plan: PagePlan, block: Block, layers: Layers): void {
  const around = surroundingsOf(job, plan, block)
  const put = (layer: keyof Layers, element: HTMLElement | null) => element && layers[layer].append(element)
  const draw = (cell: PrintedCell, content: HTMLElement | null) => {
    put('fills', fillOf(job, cell))
    put('contents', content)
    put('contents', iconOf(job, cell))
    put('borders', bordersOf(job, cell.box, cell.look))
  }
  const hasMerges = job.sheet.mergesIn(block.range).length > 0
  const drawn = new Set<string>()

  if (job.gridlines) layers.lines.append(...gridlines(block))
  for (const r of block.rows.shown) {
    for (const c of block.cols.shown) {
      const merge = hasMerges ? job.sheet.mergeAt(r, c) : null
      const own = { r, c, look: lookOf(job, r, c), box: block.box(cellOnly(r, c)), isMerged: false }
      put('contents', sparklineOf(job, own))
      if (!merge) {
        draw(own, cellContent(job, own, around))
        continue
      }
      put('borders', bordersOf(job, own.box, outerSides(own, merge)))
      const { top, left } = merge
      if (drawn.has(`${top},${left}`)) continue
      drawn.add(`${top},${left}`)
      const box = block.box(within(merge, block.range)!)
      const part = { r: top, c: left, look: lookOf(job, top, left), box, isMerged: true }
      draw(part, mergedContent(job, block, part, merge))
    }
    for (const cell of cellsBeside(job, block, r)) put('contents', cellContent(job, cell, around))
  }
}

/** It stands in all of the area that prints; of an area on several pages, each shows its part. */
function mergedContent(job: PrintJob, block: Block, part: PrintedCell, merge: CellRange): HTMLElement | null {
  const { area } = job.pages
  const { range } = block
  // Titles may lie before the print area.
  const printed = { ...area, top: Math.min(area.top, range.top), left: Math.min(area.left, range.left) }
  const whole = block.box(within(merge, printed) ?? within(merge, range)!)
  const isCut = whole.w !== part.box.w || whole.h !== part.box.h
  const box = isCut ? inside(whole, part.box) : whole
  const content = cellContent(job, { ...part, box }, { block, left: box.x, right: box.x + box.w })
  if (!content || !isCut) return content
  const window = boxAt(part.box, 'print-cut')
  window.append(content)
  return window
}

/** Without a print area, a text may run past the last column into the margin. */
function surroundingsOf({ rtl, setup, pages }: PrintJob, { spare }: PagePlan, block: Block): Surroundings {
  const { x, w } = block.box(block.range)
  const more = !setup.area && block.range.right === pages.area.right ? spare : 0
  return { block, left: x - (rtl ? more : 0), right: x + w + (rtl ? 0 : more) }
}

/** Texts of the area that begin on another page and may run into this one. */
function cellsBeside(job: PrintJob, block: Block, r: number): PrintedCell[] {
  const { area, layout } = job.pages
  const cells: PrintedCell[] = []
  for (const [edge, step] of [
    [block.range.left, -1],
    [block.range.right, 1],
  ]) {
    const inArea = (c: number) => c >= area.left && c <= area.right
    let c = edge
    while (inArea(c) && Math.abs(c - edge) < MOST_COLUMNS && isFree(job, r, c)) c += step
    if (c === edge || !inArea(c) || !layout.colW(c) || job.sheet.mergeAt(r, c)) continue
    const look = lookOf(job, r, c)
    const isOutside = c < block.range.left || c > block.range.right
    if (!isOutside || look.check || job.sheet.cell(r, c)?.pic) continue
    cells.push({ r, c, look, box: block.box(cellOnly(r, c)), isMerged: false })
  }
  return cells
}

function gridlines({ range, rows, cols, box }: Block): HTMLElement[] {
  const all = box(range)
  const tops = rows.shown.map(r => box(cellOnly(r, range.left)).y)
  const lefts = cols.shown.map(c => box(cellOnly(range.top, c)).x)
  return [
    ...[...tops, all.y + all.h].map(y => ({ x: all.x, y, w: all.w + 1, h: 1 })),
    ...[...lefts, all.x + all.w].map(x => ({ x, y: all.y, w: 1, h: all.h + 1 })),
  ].map(line => boxAt(line, 'print-gridline'))
}

/** It has a size of its own: transparent ends of a gradient leave black lines in a PDF. */
function barCss({ from, to, color }: NonNullable<CondHit['bar']>, fill: string | undefined, rtl: boolean) {
  const [start, end] = rtl ? ['right', 'left'] : ['left', 'right']
  const share = to - from
  const place = share < 1 ? from / (1 - share) : 0
  // It fades as on the grid, or the number could not be read on a dark one.
  const pale = `color-mix(in srgb, ${color} 20%, ${fill ?? 'white'})`
  const size = `${share * 100}% 100%`
  return `linear-gradient(to ${end}, ${color}, ${pale}) ${start} ${place * 100}% top / ${size} no-repeat`
}

function fillOf({ setup, rtl, cond, gridlines }: PrintJob, { r, c, look, box, isMerged }: PrintedCell) {
  const black = (line?: BorderLine) => line && { style: line.style }
  const own = backgroundCss(setup.blackWhite ? { bd: black(look.bd), bu: black(look.bu) } : look, rtl)
  const bar = setup.blackWhite ? undefined : cond.at(r, c)?.bar
  const background = bar ? `${barCss(bar, look.fill, rtl)}, ${own ?? 'none'}` : own
  // A pixel over its neighbours: edges that only meet leave pale seams.
  if (background) return boxAt({ ...box, w: box.w + 1, h: box.h + 1 }, '', { background })
  if (!isMerged || !gridlines) return null
  return boxAt({ x: box.x + 1, y: box.y + 1, w: box.w - 1, h: box.h - 1 }, 'print-blank')
}

/** Files store a merged area's frame in all its cells: nothing of it shows inside the area. */
function outerSides({ r, c, look }: PrintedCell, merge: CellRange): CellStyle {
  return {
    bt: r === merge.top ? look.bt : undefined,
    bb: r === merge.bottom ? look.bb : undefined,
    bl: c === merge.left ? look.bl : undefined,
    br: c === merge.right ? look.br : undefined,
  }
}

/** Each line lies on the cell's edge, so that two neighbours draw theirs in the same place. */
function bordersOf({ rtl, setup }: PrintJob, box: Box, { bt, bb, bl, br }: CellStyle): HTMLElement | null {
  if (!bt && !bb && !bl && !br) return null
  const [left, right] = rtl ? [br, bl] : [bl, br]
  const before = (line?: BorderLine) => (line ? Math.floor(lineWidth(line.style) / 2) : 0)
  const after = (line?: BorderLine) => (line ? Math.ceil(lineWidth(line.style) / 2) : 0)
  const css = (line?: BorderLine) => borderCss(line && setup.blackWhite ? { style: line.style } : line)
  const frame = {
    x: box.x - before(left),
    y: box.y - before(bt),
    w: box.w + before(left) + after(right),
    h: box.h + before(bt) + after(bb),
  }
  return boxAt(frame, '', {
    borderTop: css(bt),
    borderBottom: css(bb),
    borderLeft: css(left),
    borderRight: css(right),
  })
}

// Page breaks: those set by hand in the normal view, and the printed pages in their preview.

import { tr } from '../../../i18n'
import { type PageSplit, pagesOf } from '../../model/pages'
import type { CellRange } from '../../model/records'
import type { Region } from '../geometry'
import type { Box } from '../props'
import { MANUAL_BREAK, PREVIEW, PRINT_AREA } from './colors'
import { crisp, fillBox, outline, setStroke, strokeLine } from './pen'
import type { Scene } from './scene'

/**
 * Draws either the breaks set by hand with the outline of the print area, or, in the view for
 * breaks, the pages that pagesOf computes. Both ways share rowBreak and colBreak, which use the
 * stroke that the caller has set and skip what lies outside the region. The preview shades what is
 * not printed, then writes the page numbers, and draws its lines last, over both.
 */
export function drawPageBreaks(scene: Scene, region: Region): void {
  if (scene.viewMode === 'breaks') {
    drawPreview(scene, region)
    return
  }
  const { g, sheet } = scene
  const { rowBreaks = [], colBreaks = [], area } = sheet.field('page') ?? {}
  setStroke(g, MANUAL_BREAK, 1.5, [6, 4])
  for (const r of rowBreaks) rowBreak(scene, region, r, region.clip)
  for (const c of colBreaks) colBreak(scene, region, c, region.clip)
  setStroke(g, PRINT_AREA, 1, [6, 4])
  if (area) outline(g, region.nearBox(area))
}

function rowBreak({ g }: Scene, region: Region, r: number, across: Box): void {
  // A break lies on the leading edge of its row, so the one before the first row past the region
  // still falls on the region's border.
  if (r < region.range.top || r > region.range.bottom + 1) return
  const y = crisp(region.box(r, 0).y)
  strokeLine(g, [across.x, y], [across.x + across.w, y])
}

function colBreak({ g, geo }: Scene, region: Region, c: number, down: Box): void {
  if (c < region.range.left || c > region.range.right + 1) return
  const box = region.box(0, c)
  // Right to left, a column begins at its right edge.
  const x = crisp(geo.rtl ? box.x + box.w : box.x)
  strokeLine(g, [x, down.y], [x, down.y + down.h])
}

/** A long sheet has thousands of pages, so it is divided once for each state of the workbook. */
const divided = new WeakMap<object, { version: number; pages: PageSplit | null }>()

function pagesIn({ sheet, calc, version }: Scene): PageSplit | null {
  // The version is compared, not the pages, so a null result is kept as well. Pages are computed
  // again only when the version differs.
  if (divided.get(sheet)?.version !== version) divided.set(sheet, { version, pages: pagesOf(sheet, calc) })
  return divided.get(sheet)!.pages
}

function drawPreview(scene: Scene, region: Region): void {
  const { g } = scene
  const { clip } = region
  const pages = pagesIn(scene)
  if (!pages) {
    fillBox(g, clip, PREVIEW.outside)
    return
  }
  const area = region.nearBox(pages.area)
  g.beginPath()
  for (const { x, y, w, h } of [clip, area]) g.rect(x, y, w, h)
  g.fillStyle = PREVIEW.outside
  // By the even-odd rule, what lies in both rectangles stays free and the rest is shaded. Where
  // the area reaches beyond the clip, the clipping of the layer cuts the shade off.
  g.fill('evenodd')
  drawLabels(scene, region, pages)

  const setLine = (isManual: boolean) => setStroke(g, PREVIEW.line, 2.5, isManual ? [] : [7, 4])
  setLine(true)
  outline(g, area)
  // The first page begins at the edge of the area, which is already outlined.
  for (const r of pages.rows.slice(1)) {
    setLine(pages.manualRows.includes(r))
    rowBreak(scene, region, r, area)
  }
  for (const c of pages.cols.slice(1)) {
    setLine(pages.manualCols.includes(c))
    colBreak(scene, region, c, area)
  }
}

/** Pages count down, then across. */
function drawLabels({ g, pen }: Scene, region: Region, { area, rows, cols }: PageSplit): void {
  g.fillStyle = PREVIEW.label
  g.textAlign = 'center'
  g.textBaseline = 'middle'
  g.direction = 'rtl'
  rows.forEach((top, i) => {
    // A page ends before the next one begins: with starts 0 and 40 and an area down to row 59, the
    // pages are 0 to 39 and 40 to 59.
    const bottom = (rows[i + 1] ?? area.bottom + 1) - 1
    if (bottom < region.range.top || top > region.range.bottom) return
    cols.forEach((left, j) => {
      const page: CellRange = { top, left, bottom, right: (cols[j + 1] ?? area.right + 1) - 1 }
      const { x, y, w, h } = region.rangeBox(page)
      pen.setFont(`bold ${Math.max(18, Math.min(72, h / 4, w / 5))}px "Segoe UI", Tahoma, sans-serif`)
      // With 3 pages down, the first page of the second column is 1 * 3 + 0 + 1 = 4.
      g.fillText(tr(`صفحة ${j * rows.length + i + 1}`), x + w / 2, y + h / 2)
    })
  })
}

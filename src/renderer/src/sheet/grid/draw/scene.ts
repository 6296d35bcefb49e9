// The scene: what one drawing knows, and the cells of a region that have anything to show.

import { type ShownCell, sheetLooks } from '../../cellLook'
import { CondView } from '../../conditional'
import type { CellRange, CellRecord, CellStyle, CellValue } from '../../model/records'
import type { Geometry, Region } from '../geometry'
import type { Box, GridContent } from '../props'
import { type Context, Pen } from './pen'

export interface Scene extends GridContent {
  g: Context
  pen: Pen
  geo: Geometry
  cond: CondView
  lookAt: ReturnType<typeof sheetLooks>
  /** Numbers that had no room. */
  cut: ShownCell[]
}

export function sceneOf(g: Context, content: GridContent, geo: Geometry): Scene {
  const cond = new CondView(content.sheet, content.calc)
  return { ...content, g, pen: new Pen(g), geo, cond, lookAt: sheetLooks(content.sheet, cond), cut: [] }
}

export interface SeenCell {
  r: number
  c: number
  /** Its own, also in a merged area. */
  box: Box
  /** The merged area that holds it. */
  merge: CellRange | null
  record: CellRecord | undefined
  look: CellStyle | undefined
  value: CellValue
}

export const isCovered = ({ r, c, merge }: SeenCell) => !!merge && (merge.top !== r || merge.left !== c)

/** The box that a cell's fill and content take. */
export const contentBox = (region: Region, { merge, box }: SeenCell) => (merge ? region.rangeBox(merge) : box)

/** `line` is the format of its row or column, if the caller knows it. */
export function seeCell(
  { sheet, calc, lookAt }: Scene,
  r: number,
  c: number,
  box: Box,
  line: CellStyle | null = sheet.lineStyle(r, c) ?? null,
): SeenCell {
  const record = sheet.cell(r, c)
  const look = lookAt(r, c, record ? record.s : (line ?? undefined))
  return { r, c, box, merge: sheet.mergeAt(r, c), record, look, value: calc.value(sheet, r, c) }
}

/** With the first cell of every merged area that reaches into the region, even when it is hidden or out of view. */
export function cellsOf(scene: Scene, region: Region): SeenCell[] {
  const cells: SeenCell[] = []
  const { rows, cols, range } = region
  const colBoxes = cols.lines.map(c => region.box(range.top, c))
  const { sheet } = scene
  const ofSheet = sheet.field('style') ?? null
  const ofCols = cols.lines.map(c => sheet.cols.get(String(c))?.s ?? ofSheet)
  const starts = new Map<string, CellRange>()
  for (const r of rows.lines) {
    const { y, h } = region.box(r, range.left)
    const ofRow = sheet.rows.get(String(r))?.s
    cols.lines.forEach((c, i) => {
      const cell = seeCell(scene, r, c, { x: colBoxes[i].x, y, w: colBoxes[i].w, h }, ofRow ?? ofCols[i])
      const { merge } = cell
      if (merge) starts.set(`${merge.top},${merge.left}`, merge)
      if (merge ? isCovered(cell) && cell.look : cell.record || cell.look || cell.value !== null)
        cells.push(cell)
    })
  }
  for (const { top, left } of starts.values()) cells.push(seeCell(scene, top, left, region.box(top, left)))
  return cells
}

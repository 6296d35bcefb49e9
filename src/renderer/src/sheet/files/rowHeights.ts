// Row heights of opened files: rows that nobody has given a height are tall enough for all lines of their texts. What is
// written later does the same (`commands/rowHeights.ts`).

import { LINES_MARGIN, lineCount, mayBreak, TALLEST, textHeight } from '../cellLook'
import { unkey } from '../model/address'
import {
  type BookData,
  type BookSheetData,
  type CellStyle,
  DEFAULT_COL_WIDTH,
  DEFAULT_ROW_HEIGHT,
  type RowProps,
} from '../model/records'
import { DEFAULT_THEME, schemesOf } from '../model/theme'
import type { TurnedText } from './records'

const NONE: CellStyle = {}
/** In points; larger letters count too, once a row has a height. */
const USUAL_SIZE = 11

/** Measures texts: only a page or a worker can do that. Of results of formulas, only turned ones are known yet. */
export function growRows({ sheets, props }: BookData, turned: readonly TurnedText[] = []): void {
  const { body } = schemesOf({ ...DEFAULT_THEME, ...props?.theme }).fonts
  for (const sheet of sheets) growSheet(sheet, body)
  for (const { row, text, style } of turned)
    growForTurned(row, text, style.font ? style : { ...style, font: body })
}

/** Other programs may shorten the names of weekdays and months, and so write too low a row. */
function growForTurned(row: RowProps, text: string, style: CellStyle): void {
  const height = textHeight(text, style, 1)
  const isEnough = height - textHeight('', style, 1) <= (row.h ?? 0)
  if (!isEnough) Object.assign(row, { h: Math.min(TALLEST, Math.round(height)), auto: true })
}

function growSheet(sheet: BookSheetData, body: string): void {
  const { cells = {}, cols = {}, merges = {}, colW = DEFAULT_COL_WIDTH, rowH = DEFAULT_ROW_HEIGHT } = sheet
  const needs = new Map<number, { height: number; isTall: boolean }>()
  for (const k in cells) {
    const { v, s = NONE } = cells[k]
    const isBroken = typeof v === 'string' && mayBreak(v, s)
    if ((!isBroken && !((s.size ?? 0) > USUAL_SIZE)) || k in merges) continue
    const [r, c] = unkey(k)
    const { w = colW, hidden } = cols[c] ?? {}
    if (hidden) continue
    const lines = isBroken ? lineCount(v, s.font ? s : { ...s, font: body }, w) : 1
    const height = s.rot ? 0 : textHeight('', s, lines)
    const need = needs.get(r)
    if (!need) needs.set(r, { height, isTall: lines > 1 })
    else {
      need.height = Math.max(need.height, height)
      need.isTall ||= lines > 1
    }
  }
  for (const [r, { height, isTall }] of needs) {
    const row = sheet.rows?.[r]
    // A file may have a height that another program worked out, with letters of a slightly other size.
    const isEnough = Math.min(TALLEST, height - LINES_MARGIN) <= (row?.h ?? 0) || height <= rowH
    if (!isTall || isEnough || (row?.h !== undefined && !row.auto)) continue
    sheet.rows ??= {}
    sheet.rows[r] = { ...row, h: Math.min(TALLEST, Math.round(height)), auto: true }
  }
}

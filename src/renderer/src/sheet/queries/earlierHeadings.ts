// Earlier headings: queries of earlier versions note none for their steps, but the table that they loaded shows them.

import type { QueryDef } from '../model/records'
import { titleKey } from '../model/references'
import type { Workbook } from '../model/workbook'
import { blockOf } from './block'
import type { QueryDraft } from './store'

/** What the source called the columns then; undefined while the numbers of the steps still hold for its `titles`. */
export function earlierHeadings(
  book: Workbook,
  { header, steps, target }: QueryDraft,
  titles: readonly string[],
): QueryDef['headings'] {
  const block = target && blockOf(target)
  const sheet = target && book.sheet(target.sheetId)
  if (!header || !block || !sheet) return undefined
  const { filters = [], sort, cols } = steps
  const places = target.columns ?? Array.from({ length: block.right - block.left + 1 }, (_, i) => i)
  const shown = (i: number) => (i < 0 ? '' : String(sheet.cell(block.top, block.left + i)?.v ?? ''))
  const known = new Map(places.map((i, j) => [cols?.[j] ?? j, target.titles?.[j] ?? shown(i)]))
  const now = titles.map(titleKey)
  const isMoved = [...known].some(([col, title]) => {
    const name = titleKey(title)
    return !!name && now.includes(name) && now[col] !== name
  })
  if (!isMoved) return undefined
  // What a step needs of columns that were not loaded has no name: a refresh asks for it rather than take another one.
  const last = Math.max(...known.keys(), ...filters.map(({ col }) => col), sort?.col ?? 0)
  return Array.from({ length: last + 1 }, (_, col) => known.get(col) ?? '')
}

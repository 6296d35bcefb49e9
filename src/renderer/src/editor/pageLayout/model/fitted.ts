// Tables that are wider than the column of the page in which they stand.
import type { Node as PmNode } from '@tiptap/pm/model'
import { fittedColumns, sum } from './fittedColumns'
import { MOST_TABLE_COLUMNS, styleOfTable } from './rowsApart'

/** How they stand there: with such columns, or with their own in proportion, in which long words break. */
export type TableFit = { columns: readonly number[] } | 'breaking'

/** What the style sheet knows, for the element of a block. */
export const FITTED = 'pw-fitted'
export const BREAKING = 'pw-breaking'

export const fitLook = (fit: TableFit): { class: string; style: string } =>
  fit === 'breaking'
    ? { class: BREAKING, style: '' }
    : { class: FITTED, style: styleOfTable(sum(fit.columns), fit.columns) }

const LEAST_COLUMN = 25 // px, of a table's column without a width
const ROUNDING = 1 // px by which a table of whole px may be wider than its column

const hasTable = ({ type, isTextblock, children }: PmNode): boolean =>
  type.name === 'table' || (!isTextblock && children.some(hasTable))

/** 0 for a column without one. */
export const ownWidths = (table: PmNode): number[] =>
  table.firstChild?.children.flatMap(({ attrs }) => attrs.colwidth ?? Array(attrs.colspan).fill(0)) ?? []

/** Whether a table is as wide as any line, and its columns have shares of that. */
export const hasShares = (table: PmNode): boolean =>
  table.attrs.fit === 'window' && ownWidths(table).every(Boolean)

const leastLength = (table: PmNode): number =>
  sum(ownWidths(table).map(width => width || LEAST_COLUMN)) + (Number(table.attrs.tableIndent) || 0)

/** Whether a table would go on beyond its paper, as one from a section with wider paper does: `length` reaches to the edge. */
export const leavesPaper = (block: PmNode, length: number): boolean =>
  block.type.name === 'table' && leastLength(block) > length

/** `leastWidths` are those that the words of a table's columns need. */
export function fitIn(
  block: PmNode,
  room: number,
  leastWidths: () => readonly number[],
): TableFit | undefined {
  // Inside another block its room is not known, nor is that in a cell that shares what the column has.
  if (block.type.name !== 'table') return hasTable(block) ? 'breaking' : undefined
  const own = ownWidths(block)
  const isSized = own.every(Boolean)
  const indent = Number(block.attrs.tableIndent) || 0
  const fitted = (widths: readonly number[]): TableFit =>
    own.length > MOST_TABLE_COLUMNS
      ? 'breaking'
      : { columns: fittedColumns(widths, leastWidths(), room - indent) }
  if (block.attrs.fit === 'contents') return sum(leastWidths()) > room ? fitted(leastWidths()) : undefined
  if (leastLength(block) <= room + ROUNDING)
    return !isSized && block.children.some(row => row.children.some(hasTable)) ? 'breaking' : undefined
  const scale = (room - indent) / sum(own)
  // Its shares do where no word is longer.
  if (hasShares(block) && leastWidths().every((least, i) => least <= own[i] * scale)) return undefined
  return isSized ? fitted(own) : 'breaking'
}

// What a table's cells say, put to work: sorting its rows and working out a formula.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { Rect, TableRect } from '@tiptap/pm/tables'
import { liveText } from '../../schema'
import { type Direction, formatResult, readFormula } from '../model/formula'
import { compareValues, leadingNumber, sortValue } from '../model/values'
import { cellAt, cellsIn, gridOf, keepDirection, rowsOf, run, tableIsRtl } from './grid'
import { keepLooks } from './placeLooks'

export interface SortKey {
  col: number // of the grid, from 0
  desc: boolean
}

const textOf = (cell: PmNode) => cell.children.map(liveText).join('\n')

/** The text at each slot: a merged cell says the same at all of its own. */
function slotTexts(grid: TableRect): (row: number, col: number) => string {
  const cells = new Map(cellsIn(grid).map(({ pos, node }) => [pos, node]))
  return (row, col) => textOf(cells.get(cellAt(grid, row, col))!).trim()
}

export function columnNames(editor: Editor): { col: number; label: string }[] {
  const grid = gridOf(editor.state)
  if (!grid) return []
  const textAt = slotTexts(grid)
  return Array.from({ length: grid.map.width }, (_, col) => ({ col, label: textAt(0, col) }))
}

const joinsRows = (grid: TableRect): boolean => cellsIn(grid).some(({ node }) => node.attrs.rowspan > 1)

/** Not where a cell reaches over several rows: it would be torn apart. */
export function canSort(editor: Editor): boolean {
  const grid = gridOf(editor.state)
  return !!grid && !joinsRows(grid)
}

/** A table with a cell that spans rows stays as it is. With `header`, so does the first row. */
export function sortTable(editor: Editor, keys: readonly SortKey[], header: boolean): boolean {
  return run(editor, (tr, grid) => {
    const { table, tableStart, map } = grid
    const textAt = slotTexts(grid)
    const rows = rowsOf(grid)
      .map((row, index) => ({
        ...row,
        values: keys.map(({ col }) => sortValue(textAt(index, Math.min(col, map.width - 1)))),
      }))
      .slice(header ? 1 : 0)
    if (!rows.length || joinsRows(grid)) return
    const sorted = rows.toSorted((a, b) => {
      for (const [i, { desc }] of keys.entries()) {
        const order = compareValues(a.values[i], b.values[i])
        if (order) return desc ? -order : order
      }
      return 0
    })
    if (sorted.some((row, index) => row !== rows[index])) {
      const nodes = sorted.map(({ node }) => node)
      tr.replaceWith(rows[0].pos, tableStart + table.content.size, nodes)
      keepLooks(editor, tr, tableStart - 1, table, 'rows')
      keepDirection(tr, tableStart - 1, table)
    }
    tr.setSelection(Selection.near(tr.doc.resolve(rows[0].pos)))
  })
}

/** The numbers from the selection to the table's edge, nearest first. Left and right are those on screen. */
function numbersToward(grid: TableRect, direction: Direction, isRtl: boolean): number[] {
  const { top, bottom, left, right } = grid
  const [column, row] = [
    { left, right: left + 1 },
    { top, bottom: top + 1 },
  ]
  const line = (rect: Partial<Rect>) => cellsIn(grid, rect)
  const before = () => line({ ...row, right: left }).reverse()
  const after = () => line({ ...row, left: right })
  const cells = {
    ABOVE: () => line({ ...column, bottom: top }).reverse(),
    BELOW: () => line({ ...column, top: bottom }),
    LEFT: isRtl ? after : before,
    RIGHT: isRtl ? before : after,
  }[direction]()
  const own = cellAt(grid, top, left)
  return cells.flatMap(({ node, pos }) => (pos === own ? [] : (leadingNumber(textOf(node)) ?? [])))
}

/** Types the result at the caret, as fixed text, and answers it; null for an unknown formula or outside a table. */
export function tableFormula(editor: Editor, text: string, format: string): string | null {
  const formula = readFormula(text)
  if (!formula) return null
  let result: string | null = null
  run(editor, (tr, grid) => {
    result = formatResult(
      formula.compute(numbersToward(grid, formula.direction, tableIsRtl(tr.doc, grid))),
      format,
    )
    tr.insertText(result)
  })
  return result
}

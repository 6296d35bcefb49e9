// Table commands that change no cell's place: look and options, shading, alignment, text direction and row flags.
import type { Editor } from '@tiptap/core'
import type { Attrs, Node as PmNode } from '@tiptap/pm/model'
import { emptySideAt, type Side, sideOfTable, turnTable } from '../../paragraph'
import { type CellPadding, hasHeaderRow } from '../../schema'
import { setAttrs } from '../../schema/attrsStep'
import type { LookOptions } from '../model/tableStyles'
import { gridOf, rowsOf, run, selected } from './grid'

/**
 * The style stays out because it is a string or null, set through setTableStyle, while an option
 * is switched on or off.
 */
export type TableOption = Exclude<keyof LookOptions, 'tableStyle'>
export type Horizontal = 'right' | 'center' | 'left'
export type Vertical = 'top' | 'middle' | 'bottom'
export type RowFlag = 'repeatHeader' | 'noBreak'

/**
 * Outside a table this is an empty object, so a caller can read any attribute without a check.
 */
export const tableAttrs = (editor: Editor): Attrs => gridOf(editor.state)?.table.attrs ?? {}

/** Which way its columns run now: as it was told, else by its letters or what stands around it. */
export function tableSide({ state }: Editor): Side {
  // Without a table the start falls back to 0, which is never used, as the side is then that of an
  // empty place at the document's start.
  const { table, tableStart = 0 } = gridOf(state) ?? {}
  return table ? sideOfTable(state.doc, tableStart - 1, table) : emptySideAt(state.doc, 0)
}

export const setTableSide = (editor: Editor, side: Side): boolean =>
  run(editor, (tr, { tableStart }) => turnTable(tr, tableStart - 1, side))

export function showsHeaderRow({ state }: Editor): boolean {
  const grid = gridOf(state)
  return !!grid && hasHeaderRow(grid.table)
}

/**
 * Here tableStart lies just inside the table, so the table node itself sits one position before
 * it.
 */
export const setTableAttrs = (editor: Editor, attrs: Attrs): boolean =>
  run(editor, (tr, { table, tableStart }) =>
    setAttrs(tr, [{ node: table, pos: tableStart - 1 }], () => attrs),
  )

export const setTableStyle = (editor: Editor, tableStyle: string | null): boolean =>
  setTableAttrs(editor, { tableStyle })

export const setTableOption = (editor: Editor, option: TableOption, on: boolean): boolean =>
  run(editor, (tr, { table, tableStart }) => {
    // Changing attributes shifts no positions, so the offsets taken from the old table still hold
    // for the cells below.
    setAttrs(tr, [{ node: table, pos: tableStart - 1 }], () => ({ [option]: on }))
    if (option !== 'headerRow') return
    const { tableHeader, tableCell } = table.type.schema.nodes
    // Header cells are a node type of their own, so the first row's cells change type as well and
    // keep their attributes. The extra 1 steps over the row's opening: its first cell, at offset
    // 0, is at tableStart + 1.
    table.firstChild?.forEach(({ attrs }, offset) => {
      tr.setNodeMarkup(tableStart + 1 + offset, on ? tableHeader : tableCell, attrs)
    })
  })

/**
 * An alignment clears the indent, and so does null.
 */
export const setTableAlign = (editor: Editor, tableAlign: Horizontal | null): boolean =>
  setTableAttrs(editor, { tableAlign, tableIndent: null })

export const setCellPadding = (editor: Editor, cellPad: CellPadding): boolean =>
  setTableAttrs(editor, { cellPad })

export const setCellsAttr = (editor: Editor, name: string, value: unknown): boolean =>
  run(editor, (tr, grid) => setAttrs(tr, selected(grid), () => ({ [name]: value })))

export function alignCells(editor: Editor, textAlign: Horizontal, verticalAlign: Vertical): boolean {
  return run(editor, (tr, grid) => {
    const blocks: { node: PmNode; pos: number }[] = []
    for (const cell of selected(grid)) {
      blocks.push(cell)
      cell.node.descendants((node, offset) => {
        // Offsets count from the cell's content, which begins one position after the cell.
        if ('textAlign' in node.attrs) blocks.push({ node, pos: cell.pos + 1 + offset })
        return !node.isTextblock
      })
    }
    // One list serves both: text blocks take the horizontal alignment, the cells around them the
    // vertical.
    setAttrs(tr, blocks, ({ node }) => (node.isTextblock ? { textAlign } : { verticalAlign }))
  })
}

const TEXT_DIRECTIONS = [null, 'down', 'up']

export function cycleTextDirection(editor: Editor): boolean {
  return run(editor, (tr, grid) => {
    const cells = selected(grid)
    // The first selected cell decides for all, so mixed cells end up alike. From null the index is
    // 0 and next is 1, 'down'; from 'up' next is 3, which wraps to null. An unlisted value gives
    // -1 and so null too.
    const next = TEXT_DIRECTIONS.indexOf(cells[0].node.attrs.textDir) + 1
    setAttrs(tr, cells, () => ({ textDir: TEXT_DIRECTIONS[next % TEXT_DIRECTIONS.length] }))
  })
}

/**
 * The bottom is exclusive: with top 1 and bottom 3, rows 1 and 2 are set.
 */
export const setRowFlag = (editor: Editor, flag: RowFlag, on: boolean): boolean =>
  run(editor, (tr, grid) => setAttrs(tr, rowsOf(grid).slice(grid.top, grid.bottom), () => ({ [flag]: on })))

/** Of the selection's first row. */
export function rowFlag(editor: Editor, flag: RowFlag): boolean {
  const grid = gridOf(editor.state)
  return !!grid?.table.child(grid.top).attrs[flag]
}

/** Whether the selected rows can be repeated on later pages: only those at the top of a table are. */
export function canRepeatRows({ state }: Editor): boolean {
  const grid = gridOf(state)
  // Every row above the selection must repeat already. With top 2 those are rows 0 and 1; with top
  // 0 there are none, and the answer is true.
  return !!grid?.table.children.slice(0, grid.top).every(({ attrs }) => attrs.repeatHeader)
}

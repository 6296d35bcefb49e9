// The commands that make a table and change it.

import { flushSync } from 'react-dom'
import type { Controller } from '../../commands'
import { cellWithin, changeTable, coloredTable, type TableChange, tableEl } from '../../insert'

/**
 * Also the label of the ribbon's tab; `insertTable` opens that tab by this same text, so both must
 * use the constant.
 */
export const TABLE_TAB = 'جدول'

export type TableOp = TableChange | 'delTable'

export interface TableCommands {
  insertTable(rows: number, cols: number): void
  tableDialog(): Promise<void>
  table(op: TableOp): void
  tableColor(color: string): void
}

declare module '../../commands/contract' {
  interface PointCommands extends TableCommands {}
}

/**
 * What is no number, empty or rounds to 0 gives `usual`; the rest is rounded and held from 1 to
 * `most`. For rows, with 2 and 30: 'x' gives 2, '-3' gives 1, '2.6' gives 3 and '50' gives 30.
 */
const countOf = (typed: string, usual: number, most: number) =>
  Math.min(most, Math.max(1, Math.round(Number(typed)) || usual))

/** A table that is being typed in is selected too. */
const selectedTable = ({ selection }: Controller) => selection.find(el => el.kind === 'table')

function insertTable(controller: Controller, rows: number, cols: number): void {
  const id = controller.insert(tableEl(rows, cols, controller.deck.stageW))
  // No id means nothing was inserted, so there is nothing to open for typing.
  if (!id) return
  controller.edit(id)
  controller.set({ tableCell: { el: id, row: 0, col: 0 }, tab: TABLE_TAB })
}

function tableOp(controller: Controller, op: TableOp): void {
  const { deck, slide, state } = controller
  const el = selectedTable(controller)
  if (!slide || !el) return
  // Handled before `changeTable`, which knows only the changes that leave a table behind.
  if (op === 'delTable') {
    deck.removeEls(slide.id, [el.id])
    controller.select([])
    return
  }
  // The cell kept in the state may belong to another table; then the change is made without a
  // cell, and none is set afterwards.
  const cell = state.tableCell?.el === el.id ? state.tableCell : undefined
  const patch = changeTable(el, op, cell)
  if (!patch?.table) return
  deck.updateEl(slide.id, el.id, patch)
  if (!cell) return
  const { row, col } = cell
  // The cursor goes to the new cells. From row 1, 'rowBelow' leads to row 2, while 'rowAbove'
  // stays at 1, where the new row now stands. `cellWithin` gets the changed rows, as a deletion
  // may have taken the last one.
  const there = { row: row + Number(op === 'rowBelow'), col: col + Number(op === 'colAfter') }
  const tableCell = { el: el.id, ...cellWithin(patch.table.rows, there) }
  // Rendered at once, so that `focus` below meets the table with its new cell and not the one
  // before.
  flushSync(() => controller.set({ tableCell }))
  if (state.editingId === el.id) controller.focus() // what is typed next is for the new cells
}

export const tableCommands = (controller: Controller): TableCommands => ({
  insertTable: (rows, cols) => insertTable(controller, rows, cols),
  async tableDialog() {
    const answer = await controller.host.dialogs.form(
      'إدراج جدول',
      [
        { name: 'cols', label: 'عدد الأعمدة', type: 'number', value: '5' },
        { name: 'rows', label: 'عدد الصفوف', type: 'number', value: '2' },
      ],
      'إدراج',
    )
    // A form that was closed without an answer inserts nothing.
    if (answer) insertTable(controller, countOf(answer.rows, 2, 30), countOf(answer.cols, 5, 20))
  },
  table: op => tableOp(controller, op),
  tableColor(color) {
    const { deck, slide } = controller
    const el = selectedTable(controller)
    if (!slide || !el?.table) return
    deck.updateEl(slide.id, el.id, { table: coloredTable(el.table, color) })
  },
})

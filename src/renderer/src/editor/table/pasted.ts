// Pasted tables: their columns fit where they are put. Cells pasted over cells take the columns of those.
import { type Editor, Extension } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { EditorState, Plugin, type Transaction } from '@tiptap/pm/state'
import {
  CellSelection,
  isInTable,
  __pastedCells as pastedCells,
  handlePaste as pasteOverCells,
  TableMap,
  type TableRect,
} from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { sendAlong } from '../input/alongClipboard'
import { CLIPBOARD_TYPE } from '../insert/clipboard'
import { leastWidthsOfNew } from '../pageLayout/measure/leastWidths'
import { ownWidths } from '../pageLayout/model/fitted'
import { fittedColumns } from '../pageLayout/model/fittedColumns'
import { setAttrs } from '../schema/attrsStep'
import { asOneStep } from '../undo/steps'
import { cellsIn, type GridCell, gridOf } from './commands/grid'
import { betweenMargins, widthsOnPage } from './commands/room'
import { cellLike } from './commands/rows'
import { type SelectedLines, selectedLines } from './commands/selectedLines'
import { cutLines, insertLines, lastLinesCut, withoutWholeLines } from './commands/wholeLines'
import { columnWidths, gridFrom, setColumnWidths } from './commands/widths'
import { GAIN, gainsRoom, NARROW } from './model/narrowCells'
import { pastedOver } from './pastedOver'
import { fills, type Pasted, pastedOn, removeSurplus, withRoom } from './pastedRoom'

/** The width of the line that holds the caret, or of the first selected block, in page px. */
function roomAt(view: EditorView): number {
  const { from } = view.state.selection
  const { node } = view.domAtPos(from)
  const element = node instanceof HTMLElement ? node : node.parentElement
  const line = element?.closest('p, h1, h2, h3, h4, h5, h6, td, th') ?? view.nodeDOM(from)
  return line instanceof HTMLElement ? line.offsetWidth : 0
}

const sum = (widths: readonly number[]) => widths.reduce((all, width) => all + width, 0)

/**
 * The same table, in columns that hold their longest words while there is room, and are no wider together than that. Where
 * the words find none, as those of many narrow columns of a sheet, its cells get narrow margins.
 */
export function fitted(table: PmNode, room: number, leastWidths: () => readonly number[]): PmNode {
  const own = ownWidths(table)
  if (!room || !sum(own)) return table
  const usual = leastWidths()
  const isTight = !table.attrs.cellPad && sum(usual) > room && gainsRoom(own.length, room)
  const least = isTight ? usual.map(width => Math.max(0, width - GAIN)) : usual
  const wanted = own.map((width, i) => width && Math.max(width, Math.ceil(least[i] ?? 0)))
  const widths = sum(wanted) <= room ? wanted : fittedColumns(wanted, least, room)
  if (!isTight && widths.every((width, i) => width === own[i])) return table
  const { map, width: count } = TableMap.get(table)
  const rows: PmNode[] = []
  let slot = 0
  table.forEach((row, rowStart) => {
    const cells: PmNode[] = []
    row.forEach((cell, offset) => {
      slot = map.indexOf(rowStart + 1 + offset, slot)
      const column = slot % count
      const colwidth = cell.attrs.colwidth && widths.slice(column, column + cell.attrs.colspan)
      cells.push(cell.type.create({ ...cell.attrs, colwidth }, cell.content, cell.marks))
    })
    rows.push(row.copy(Fragment.fromArray(cells)))
  })
  const attrs = isTight ? { ...table.attrs, cellPad: NARROW } : table.attrs
  return table.type.create(attrs, rows, table.marks)
}

/** What was copied as whole rows or columns. */
function linesIn({ clipboardData }: ClipboardEvent, slice: Slice): SelectedLines | null {
  if (slice.content.firstChild?.type.name !== 'tableRow') return null
  try {
    const { whole, before, length } = JSON.parse(clipboardData?.getData(CLIPBOARD_TYPE) || '{}')
    const isPlaced = [before, length].every(Number.isSafeInteger) && before >= 0 && before < length
    const place = isPlaced ? { before, length } : { before: 0, length: 0 }
    return whole === 'rows' || whole === 'columns' ? { lines: whole, ...place } : null
  } catch {
    return null // not from here
  }
}

/**
 * Pasted cells stand as those that they replace where they don't say otherwise, and beyond the ends of the table as those beside them. The
 * ones that fill up its new rows and columns look as if they had been added there.
 */
function keepCellLooks(tr: Transaction, before: TableRect): void {
  const old = new Set(cellsIn(before).map(({ node }) => node))
  const { map, table, tableStart } = before
  const replacedBy = ({ row, col }: GridCell) =>
    table.nodeAt(map.map[Math.min(row, map.height - 1) * map.width + Math.min(col, map.width - 1)])!
  const isFiller = ({ node, row, col }: GridCell) =>
    (row >= map.height || col >= map.width) && node.eq(node.type.createAndFill()!)
  const made = cellsIn(gridFrom(tr, tableStart)).filter(({ node }) => !old.has(node))
  const fillers = made.filter(isFiller)
  setAttrs(tr, made, cell => {
    const { borders, borderless, verticalAlign, cellHeight, heightRule } = replacedBy(cell).attrs
    const own = cell.node.attrs
    return {
      verticalAlign: own.verticalAlign ?? verticalAlign,
      ...(!own.borders && !own.borderless && { borders, borderless }),
      ...(!own.cellHeight && { cellHeight, heightRule }),
    }
  })
  for (const cell of fillers.toReversed())
    tr.replaceWith(cell.pos, cell.pos + cell.node.nodeSize, cellLike(replacedBy(cell), cell.node.type))
}

function pasteCells(editor: Editor, view: EditorView, event: ClipboardEvent, slice: Slice): boolean {
  const marked = gridOf(view.state)
  if (!marked) return false
  const isMarked = view.state.selection instanceof CellSelection
  // Single cells and a whole table are pasted over.
  const isOver = isMarked && !selectedLines(view.state)
  const lines = isOver ? null : linesIn(event, slice)
  const copied = isMarked && !lines ? pastedCells(slice) : null
  if (!copied || fills(marked, copied)) return writeCells(editor, view, event, slice, lines)
  return asOneStep(editor, () => {
    const over = pastedOn(view.state, marked, copied)
    removeSurplus(editor, marked, over)
    return writeCells(editor, view, event, slice, null, over)
  })
}

/** The table keeps its columns; those that it gains are as wide as they were pasted, where there is room. */
function writeCells(
  editor: Editor,
  view: EditorView,
  event: ClipboardEvent,
  slice: Slice,
  lines: SelectedLines | null,
  over?: Pasted,
): boolean {
  const marked = gridOf(view.state)!
  const room = over ? withRoom(editor, marked, over) : null
  const state = room ? EditorState.create({ doc: room.doc, selection: room.selection }) : view.state
  const before = gridOf(state)!
  const own = widthsOnPage(view, marked)
  let pasted: Transaction | undefined
  let place = own.length // of the columns that it gains
  if (lines) {
    pasted = state.tr.scrollIntoView()
    const start = insertLines(editor, pasted, before, slice, lines)
    if (lines.lines === 'columns') place = start
  } else {
    const dispatch = (tr: Transaction) => {
      pasted = tr
    }
    if (!pasteOverCells({ state, dispatch } as EditorView, event, slice) || !pasted) return false
    keepCellLooks(pasted, before)
  }
  const grid = gridFrom(pasted, before.tableStart)
  const gained = columnWidths(grid).slice(place, place + grid.map.width - own.length)
  const widths = own.toSpliced(place, 0, ...(own.every(Boolean) ? gained : gained.map(() => null)))
  // Before the text is on a page, nothing tells where its lines end.
  const isShown = view.dom.offsetWidth > 0
  setColumnWidths(pasted, grid, isShown ? betweenMargins(view, before, grid, widths) : widths)
  const written = lines ? pasted : pastedOver(room ?? state.tr, before, pasted)
  view.dispatch(written.setMeta('uiEvent', 'paste'))
  return true
}

/** The caret stays on a line of its own below a table, and does not go into whatever follows, such as a heading. */
function pasteWithLineBelow(view: EditorView, _event: ClipboardEvent, slice: Slice): boolean {
  const { tr, schema, selection } = view.state
  const { parent, parentOffset } = selection.$to
  const isAtEnd = parent.isTextblock && parentOffset === parent.content.size
  if (!isAtEnd || slice.openEnd || slice.content.lastChild?.type.name !== 'table') return false
  const content = slice.content.addToEnd(schema.nodes.paragraph.create())
  tr.replaceSelection(new Slice(content, slice.openStart, 1))
  view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

/** Copied rows and cells are a table of their own outside others. One whose cells were all marked comes with open ends, words within a cell with deeper ones. */
function asTable(slice: Slice): Slice {
  const { type } = slice.content.firstChild ?? {}
  if (type?.spec.tableRole === 'table' && slice.content.childCount === 1 && slice.openStart < 2)
    return new Slice(slice.content, 0, 0)
  if (type?.spec.tableRole !== 'row') return slice
  return new Slice(Fragment.from(type.schema.nodes.table.create(null, slice.content)), 0, 0)
}

export const PastedTables = Extension.create({
  name: 'pastedTables',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      lastLinesCut(),
      new Plugin({
        props: {
          handlePaste: (...pasted) => pasteCells(editor, ...pasted) || pasteWithLineBelow(...pasted),
          transformPasted(slice, view) {
            if (isInTable(view.state) && pastedCells(slice)) return slice
            const { openStart, openEnd, content: nodes } = asTable(slice)
            if (!nodes.content.some(({ type }) => type.name === 'table')) return slice
            const room = roomAt(view)
            const content = nodes.content.map(node =>
              node.type.name === 'table' ? fitted(node, room, () => leastWidthsOfNew(view, node)) : node,
            )
            return new Slice(Fragment.fromArray(content), openStart, openEnd)
          },
        },
      }),
    ]
  },
})

export const CopiedLines = Extension.create({
  name: 'copiedLines',
  priority: 90, // after the references, which travel with the content too
  onBeforeCreate() {
    const { editor } = this
    Object.assign(editor.storage.documentClipboard ?? {}, {
      cutLines: () => cutLines(editor.state),
      withoutLines: () => withoutWholeLines(editor),
    })
    sendAlong(editor, {
      fields: (_slice, state) => {
        const { lines: whole, ...place } = selectedLines(state) ?? {}
        return whole ? { whole, ...place } : null
      },
    })
  },
})

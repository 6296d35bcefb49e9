// Tables that run from right to left: the framework's own handlers take every table for a left-to-right one, so
// column lines would drag the wrong column the wrong way, and Shift with an arrow would select away from it.
import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, type Selection, TextSelection } from '@tiptap/pm/state'
import {
  CellSelection,
  cellAround,
  columnResizingPluginKey,
  nextCell,
  TableMap,
  updateColumnsOnResize,
} from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { zoomOf } from '../pageLayout/measure/elements'

const HANDLE_WIDTH = 5 // px on each side of a column line
const MIN_COLUMN = 25 // px, as the table node has it

export const RightToLeftTables = Extension.create({
  name: 'rightToLeftTables',
  priority: 110, // before the table's own handlers
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('rightToLeftTables'),
      props: {
        handleDOMEvents: { mousemove: findColumnLine, mousedown: dragColumnLine },
        handleKeyDown: selectCells,
      },
    }),
  ],
})

const isRightToLeft = (element: Element | null) =>
  element !== null && getComputedStyle(element).direction === 'rtl'

function findColumnLine(view: EditorView, event: MouseEvent): boolean {
  const resizing = columnResizingPluginKey.getState(view.state)
  const cell = (event.target as Element | null)?.closest?.('td, th')
  if (!resizing || resizing.dragging || !view.editable) return false
  if (!cell || !view.dom.contains(cell) || !isRightToLeft(cell.closest('table'))) return false
  const { left, right } = cell.getBoundingClientRect()
  const $cell = cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)))
  let handle = -1
  if ($cell && event.clientX - left <= HANDLE_WIDTH) handle = $cell.pos
  else if ($cell && right - event.clientX <= HANDLE_WIDTH) {
    const map = TableMap.get($cell.node(-1))
    const start = $cell.start(-1)
    const slot = map.map.indexOf($cell.pos - start)
    if (slot % map.width) handle = start + map.map[slot - 1]
  }
  if (handle !== resizing.activeHandle)
    view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setHandle: handle }))
  return true
}

/** In every table: the framework's own dragging knows no zoom either. */
function dragColumnLine(view: EditorView, event: MouseEvent): boolean {
  const resizing = columnResizingPluginKey.getState(view.state)
  if (!resizing || resizing.activeHandle < 0 || resizing.dragging || !view.editable) return false
  const cell = view.nodeDOM(resizing.activeHandle) as HTMLElement | null
  const table = cell?.closest('table') ?? null
  if (!cell) return false

  const { colspan, colwidth } = view.state.doc.nodeAt(resizing.activeHandle)!.attrs
  const startWidth: number = colwidth?.at(-1) || cell.offsetWidth / colspan
  const startX = event.clientX
  const scale = zoomOf(view) * (isRightToLeft(table) ? -1 : 1)
  const widthAt = (x: number) => Math.max(MIN_COLUMN, Math.round(startWidth + (x - startX) / scale))
  const target = cell.ownerDocument.defaultView ?? window
  // The handle is mapped by its plugin when somebody else edits meanwhile; it is -1 once its cell is gone.
  const column = () => {
    const handle = columnResizingPluginKey.getState(view.state)?.activeHandle ?? -1
    return handle < 0 ? null : columnAt(view, handle)
  }
  const move = (next: MouseEvent) => {
    const at = column()
    if (!next.buttons) finish(next)
    else if (at && table)
      updateColumnsOnResize(
        at.table,
        table.querySelector('colgroup') as unknown as HTMLTableColElement,
        table,
        MIN_COLUMN,
        at.index,
        widthAt(next.clientX),
      )
  }
  const finish = (last: MouseEvent) => {
    target.removeEventListener('mousemove', move)
    target.removeEventListener('mouseup', finish)
    if (view.isDestroyed) return
    const at = column()
    if (at) setColumnWidth(view, at, widthAt(last.clientX))
    view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setDragging: null }))
  }
  target.addEventListener('mousemove', move)
  target.addEventListener('mouseup', finish)
  view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setDragging: { startX, startWidth } }))
  event.preventDefault()
  return true
}

type Column = NonNullable<ReturnType<typeof columnAt>>

/** The last grid column that the cell at a position covers. */
function columnAt(view: EditorView, cellPos: number) {
  const $cell = view.state.doc.resolve(cellPos)
  const table = $cell.node(-1)
  const start = $cell.start(-1)
  const map = TableMap.get(table)
  return { table, start, map, index: map.colCount(cellPos - start) + $cell.nodeAfter!.attrs.colspan - 1 }
}

function setColumnWidth(view: EditorView, { table, start, map, index }: Column, width: number): void {
  const { tr } = view.state
  const cells = new Set(Array.from({ length: map.height }, (_, row) => map.map[row * map.width + index]))
  for (const pos of cells) {
    const { colspan, colwidth } = table.nodeAt(pos)!.attrs
    const widths: number[] = colwidth?.slice() ?? Array(colspan).fill(0)
    widths[index - map.colCount(pos)] = width
    tr.setNodeAttribute(start + pos, 'colwidth', widths)
  }
  view.dispatch(tr)
}

/** Shift with Left goes on to the next cell here, and with Right back to the one before. */
function selectCells(view: EditorView, event: KeyboardEvent): boolean {
  if (!event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return false
  const direction = { ArrowLeft: 1, ArrowRight: -1 }[event.key]
  if (!direction) return false
  const { selection } = view.state
  const from = selection instanceof CellSelection ? selection : cellAtItsEdge(view, direction)
  if (!from || !isRightToLeft((view.nodeDOM(from.$headCell.pos) as Element | null)?.closest('table') ?? null))
    return false
  const $next = nextCell(from.$headCell, 'horiz', direction)
  if ($next) {
    const next = new CellSelection(from.$anchorCell, $next) as unknown as Selection
    view.dispatch(view.state.tr.setSelection(next).scrollIntoView())
  }
  return true
}

function cellAtItsEdge(view: EditorView, direction: number): CellSelection | null {
  const { selection } = view.state
  const $cell = selection instanceof TextSelection ? cellAround(selection.$head) : null
  if (!$cell) return null
  const { $head } = selection
  const edge = direction > 0 ? $cell.pos + $cell.nodeAfter!.nodeSize : $cell.pos
  // Only the ends of the blocks around the caret may lie between it and the cell's own end.
  const depth = $head.depth - $cell.depth
  if (Math.abs(edge - $head.pos) !== depth || !view.endOfTextblock(direction > 0 ? 'left' : 'right'))
    return null
  return new CellSelection($cell)
}

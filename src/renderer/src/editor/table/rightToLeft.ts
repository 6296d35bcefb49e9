// The lines between columns, and keys in tables that run from right to left: the framework's own handlers take every table
// for a left-to-right one, so lines would drag the wrong column the wrong way, and Shift with an arrow select away from it.
import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, cellAround, columnResizingPluginKey, nextCell, TableMap } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { type DragEnd, startDrag } from '../../lib/drag'
import { leadsBack } from '../input/breakKeys'
import { hasRowsApart, px, zoomOf } from '../pageLayout/measure/elements'
import { FITTED } from '../pageLayout/model/fitted'
import { sum } from '../pageLayout/model/fittedColumns'
import { styleOfTable } from '../pageLayout/model/rowsApart'
import { settleFit } from './commands/room'
import { gridFrom, inWholePixels, setColumnWidths } from './commands/widths'

const HANDLE_WIDTH = 5 // px on each side of a column line
const LEAST_HANDLE = 2
const MIN_COLUMN = 25 // px, as the table node has it

export const RightToLeftTables = Extension.create({
  name: 'rightToLeftTables',
  priority: 110, // before the table's own handlers
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('rightToLeftTables'),
      props: {
        handleDOMEvents: { mousemove: findColumnLine, mousedown: dragColumnLine },
      },
    }),
  ],
})

const isRightToLeft = (element: Element | null) =>
  element !== null && getComputedStyle(element).direction === 'rtl'

/** In every table: words begin behind a cell's margins, and a press on them is theirs. */
function findColumnLine(view: EditorView, event: MouseEvent): boolean {
  const resizing = columnResizingPluginKey.getState(view.state)
  const cell = (event.target as Element | null)?.closest?.('td, th')
  if (!resizing || resizing.dragging || !view.editable) return false
  if (!cell || !view.dom.contains(cell)) return false
  const handle = lineAt(view, cell, event.clientX)
  if (handle !== resizing.activeHandle)
    view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setHandle: handle }))
  return true
}

/** The cell whose end is the column line at this pixel; -1 for none. */
function lineAt(view: EditorView, cell: Element, x: number): number {
  const { left, right } = cell.getBoundingClientRect()
  const { paddingLeft, paddingRight } = getComputedStyle(cell)
  const reach = (margin: string) => Math.min(HANDLE_WIDTH, Math.max(LEAST_HANDLE, px(margin) * zoomOf(view)))
  const isLeft = x - left <= reach(paddingLeft)
  const $cell =
    isLeft || right - x <= reach(paddingRight)
      ? cellAround(view.state.doc.resolve(view.posAtDOM(cell, 0)))
      : null
  if (!$cell) return -1
  if (isLeft === isRightToLeft(cell.closest('table'))) return $cell.pos
  const map = TableMap.get($cell.node(-1))
  const start = $cell.start(-1)
  const slot = map.map.indexOf($cell.pos - start)
  return slot % map.width ? start + map.map[slot - 1] : -1
}

/**
 * In every table: the framework's own dragging knows no zoom, and moves other lines along. A line between two columns
 * makes room in one for the other; the table's outer edge moves alone. Numbers end beside these lines, so a press that
 * drags nothing is a click on what stands there.
 */
function dragColumnLine(view: EditorView, event: MouseEvent): boolean {
  const resizing = columnResizingPluginKey.getState(view.state)
  if (!resizing || resizing.activeHandle < 0 || resizing.dragging || !view.editable) return false
  if (event.button !== 0 || event.detail > 1 || event.shiftKey) {
    view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setHandle: -1 }))
    return false
  }
  const cell = view.nodeDOM(resizing.activeHandle) as HTMLElement | null
  const table = cell?.closest('table')
  if (!cell || !table) return false

  const startX = event.clientX
  let by = 0
  let isClick = true
  const zoom = zoomOf(view)
  const scale = zoom * (isRightToLeft(table) ? -1 : 1)
  const cols = [...table.querySelectorAll<HTMLElement>(':scope > colgroup > col')]
  const drawn = cols.map(col => col.getBoundingClientRect().width / zoom)
  const room = roomFor(table)
  const styles = [table.parentElement!, table, ...cols].map(({ style }) => ({ style, before: style.cssText }))
  // The handle is mapped by its plugin when somebody else edits meanwhile; it is -1 once its cell is gone.
  const column = () => {
    const handle = columnResizingPluginKey.getState(view.state)?.activeHandle ?? -1
    const at = handle < 0 ? null : columnAt(view, handle)
    return at?.grid.map.width === drawn.length ? at : null
  }
  const move = (next: MouseEvent) => {
    const at = column()
    isClick = false
    by = (next.clientX - startX) / scale
    if (at) showWidths(table, cols, moved(drawn, at.index, by, room))
  }
  const finish = (how: DragEnd) => {
    if (view.isDestroyed) return
    const at = how === 'dropped' ? column() : null
    const { tr } = view.state
    for (const { style, before } of styles) style.cssText = before
    const widths = at && moved(drawn, at.index, by, room)
    if (at && widths?.some((width, i) => width !== drawn[i])) {
      setColumnWidths(tr, at.grid, inWholePixels(widths))
      settleFit(view, tr, at.grid, sum(widths) - sum(drawn))
    }
    view.dispatch(tr.setMeta(columnResizingPluginKey, { setDragging: null }))
    if (isClick && how === 'dropped') putCaret(view, event)
  }
  startDrag(event, { isClickable: true, onMove: move, onEnd: finish })
  const startWidth = cell.offsetWidth
  view.dispatch(view.state.tr.setMeta(columnResizingPluginKey, { setDragging: { startX, startWidth } }))
  event.preventDefault()
  return true
}

function putCaret(view: EditorView, { clientX, clientY }: MouseEvent): void {
  const at = view.posAtCoords({ left: clientX, top: clientY })
  if (at) view.dispatch(view.state.tr.setSelection(Selection.near(view.state.doc.resolve(at.pos))))
  view.focus()
}

/** A table that stands in a column of its page grows no wider than that. */
function roomFor(table: HTMLTableElement): number {
  const around = table.parentElement
  if (around?.dataset.placed !== 'column') return Number.POSITIVE_INFINITY
  return around.clientWidth - px(table.style.marginInlineStart)
}

/** The widths after the line behind a column was moved by so many px. */
function moved(widths: readonly number[], index: number, by: number, room: number): number[] {
  const least = (column: number) => Math.min(MIN_COLUMN, widths[column])
  const next =
    index + 1 < widths.length ? widths[index + 1] - least(index + 1) : Math.max(0, room - sum(widths))
  const distance = Math.min(next, Math.max(least(index) - widths[index], by))
  return widths.map((width, column) =>
    column === index ? width + distance : column === index + 1 ? width - distance : width,
  )
}

function showWidths(table: HTMLTableElement, cols: readonly HTMLElement[], widths: readonly number[]): void {
  cols.forEach((col, index) => {
    col.style.width = `${widths[index]}px`
  })
  const width = sum(widths)
  table.style.width = `${width}px`
  const around = table.parentElement
  if (around && (hasRowsApart(around) || around.classList.contains(FITTED)))
    around.style.cssText += `; ${styleOfTable(width, widths)}`
}

/** The last grid column that the cell at a position covers. */
function columnAt(view: EditorView, cellPos: number) {
  const $cell = view.state.doc.resolve(cellPos)
  const grid = gridFrom(view.state.tr, $cell.start(-1))
  return { grid, index: grid.map.colCount(cellPos - grid.tableStart) + $cell.nodeAfter!.attrs.colspan - 1 }
}

/**
 * An arrow to the side leads from the end of a cell's words to the cell on that side, and with Shift selects both. Within them
 * it is the browser's: the framework can't tell their end in Arabic, and takes every letter behind selected ones for it.
 */
export function goSideways(view: EditorView, event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event
  if ((key !== 'ArrowLeft' && key !== 'ArrowRight') || ctrlKey || altKey || metaKey) return false
  const { selection, doc, tr } = view.state
  const areCells = selection instanceof CellSelection
  if (areCells ? !shiftKey : !shiftKey && !selection.empty) return false
  const $cell = areCells ? selection.$headCell : cellAtItsEdge(view, event)
  if (!$cell) return false
  const table = (view.nodeDOM($cell.pos) as Element | null)?.closest('table') ?? null
  const way = (key === 'ArrowLeft') === isRightToLeft(table) ? 1 : -1
  const $next = shiftKey ? nextCell($cell, 'horiz', way) : null
  const next = shiftKey
    ? $next && new CellSelection(areCells ? selection.$anchorCell : $cell, $next)
    : Selection.findFrom(doc.resolve(way > 0 ? $cell.pos + $cell.nodeAfter!.nodeSize : $cell.pos), way)
  if (next) view.dispatch(tr.setSelection(next as Selection).scrollIntoView())
  return true
}

/** The cell at whose end the caret stands, towards the key. */
function cellAtItsEdge(view: EditorView, event: KeyboardEvent): ResolvedPos | null {
  const { selection } = view.state
  const $cell = selection instanceof TextSelection ? cellAround(selection.$head) : null
  if (!$cell) return null
  const { $head } = selection
  const edge = leadsBack(view, event) ? $cell.pos : $cell.pos + $cell.nodeAfter!.nodeSize
  // Only the ends of the blocks around the caret may lie between it and the cell's own end.
  return Math.abs(edge - $head.pos) === $head.depth - $cell.depth ? $cell : null
}

// Heights of rows and widths of columns, in page px.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { TableRect } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { TURN, zoomOf } from '../../pageLayout/measure/elements'
import { BREAKING, FITTED, hasShares } from '../../pageLayout/model/fitted'
import { sum } from '../../pageLayout/model/fittedColumns'
import { HELD_ROW } from '../../pageLayout/model/rowsApart'
import { setAttrs } from '../../schema/attrsStep'
import { cellAt, cellsIn, gridOf, rowsOf, run } from './grid'
import { settleFit } from './room'
import { columnWidths, gridFrom, inWholePixels, LEAST_WIDTH, setColumnWidths } from './widths'

export type HeightRule = 'atLeast' | 'exact'
export type TableFit = 'contents' | 'window' | 'fixed'

const UNDRAWN_WIDTH = 120 // of a column

function drawnSize(view: EditorView, element: unknown): { width: number; height: number } {
  if (!(element instanceof Element)) return { width: 0, height: 0 }
  const { width, height } = element.getBoundingClientRect()
  const zoom = zoomOf(view)
  return { width: width / zoom, height: height / zoom }
}

/** Of a table's columns. */
function drawnWidths(view: EditorView, wrapper: unknown): number[] {
  const columns = wrapper instanceof Element ? wrapper.querySelector('colgroup')?.children : null
  return [...(columns ?? [])].map(column => drawnSize(view, column).width)
}

/** Of the cell at the selection's first slot; 0 where nothing can be measured. */
export function currentSizes({ state, view }: Editor): { width: number; height: number } {
  const grid = gridOf(state)
  const { width, height } = drawnSize(view, grid && view.nodeDOM(cellAt(grid, grid.top, grid.left)))
  return { width: Math.round(width), height: Math.round(height) }
}

const upright = new WeakMap<PmNode, ReadonlySet<number>>()

/** The rows of a table in which words stand upright, also in a cell that begins above. */
function uprightRows(table: PmNode): ReadonlySet<number> {
  let rows = upright.get(table)
  if (!rows) {
    const reached = ({ attrs }: PmNode, r: number): number[] =>
      attrs.textDir ? Array.from({ length: attrs.rowspan }, (_, i) => r + i) : []
    rows = new Set(table.children.flatMap((row, r) => row.children.flatMap(cell => reached(cell, r))))
    upright.set(table, rows)
  }
  return rows
}

/** Of such a row, if it may grow with its words. One that a page's end cuts is higher on the screen than it is. */
export function uprightHeight({ view, state }: Editor, row: PmNode, pos: number): number | undefined {
  const $row = state.doc.resolve(pos)
  const isFixed = row.firstChild?.attrs.heightRule === 'exact'
  const element = !isFixed && uprightRows($row.parent).has($row.index()) && view.nodeDOM(pos)
  const isCut =
    element instanceof Element &&
    (element.classList.contains(HELD_ROW) || element.getElementsByClassName(TURN).length > 0)
  return isCut ? undefined : Math.ceil(drawnSize(view, element).height) || undefined
}

function setHeights(
  tr: Transaction,
  grid: TableRect,
  rows: { top: number; bottom: number },
  height: number | null,
  rule: HeightRule,
): void {
  const attrs = { cellHeight: height || null, heightRule: height ? rule : null }
  setAttrs(tr, cellsIn(grid, { top: rows.top, bottom: rows.bottom }), () => attrs)
}

/** Null gives the rows back their automatic height. */
export const setRowHeight = (editor: Editor, height: number | null, rule: HeightRule = 'atLeast'): boolean =>
  run(editor, (tr, grid) => setHeights(tr, grid, grid, height, rule))

export function setColumnWidth(editor: Editor, wanted: number): boolean {
  const width = Math.max(LEAST_WIDTH, Math.round(wanted))
  return run(editor, (tr, grid) => {
    const { left, right, map, tableStart } = grid
    const pos = tableStart - 1
    const isChosen = (column: number) => column >= left && column < right
    const shown = shownWidths(editor.view, pos)
    if (shown)
      setColumnWidths(
        tr,
        grid,
        shown.map((own, column) => (isChosen(column) ? width : own)),
      )
    else
      setAttrs(tr, cellsIn(grid, { left, right }), ({ node: { attrs }, pos }) => {
        if (attrs.colspan === 1) return { colwidth: [width] }
        if (!attrs.colwidth) return {}
        // Where cells disagree about a column the framework takes a vote, and a merged cell could win the old width back.
        const first = map.colCount(pos - tableStart)
        return {
          colwidth: attrs.colwidth.map((own: number, index: number) =>
            isChosen(first + index) ? width : own,
          ),
        }
      })
    if (!columnWidths(gridFrom(tr, tableStart)).every(Boolean)) return
    const drawn = drawnWidths(editor.view, editor.view.nodeDOM(pos)).filter((_width, column) =>
      isChosen(column),
    )
    settleFit(editor.view, tr, grid, width * drawn.length - sum(drawn))
  })
}

function distributeColumns(view: EditorView, tr: Transaction, grid: TableRect): void {
  const wrapper = view.nodeDOM(grid.tableStart - 1)
  const drawn = drawnSize(view, wrapper instanceof Element && wrapper.querySelector('table')).width
  const width = Math.round(drawn / grid.map.width) || UNDRAWN_WIDTH
  setColumnWidths(tr, grid, Array(grid.map.width).fill(width))
  settleFit(view, tr, grid, 0)
}

function distributeRows(view: EditorView, tr: Transaction, grid: TableRect): void {
  const range = grid.bottom - grid.top > 1 ? grid : { top: 0, bottom: grid.map.height }
  const rows = rowsOf(grid).slice(range.top, range.bottom)
  const total = rows.reduce((sum, { pos }) => sum + drawnSize(view, view.nodeDOM(pos)).height, 0)
  setHeights(tr, grid, range, Math.round(total / rows.length), 'atLeast')
}

export const distribute = (editor: Editor, what: 'rows' | 'cols'): boolean =>
  run(editor, (tr, grid) => (what === 'rows' ? distributeRows : distributeColumns)(editor.view, tr, grid))

const SPARE = 1.2 // where other programs have no such font, words are wider

/** How wide the columns are in a file, in px, of a table that is as wide as its contents; undefined for any other. */
export function fittedWidths({ view }: Editor, { attrs }: PmNode, pos: number): number[] | undefined {
  if (attrs.fit !== 'contents') return undefined
  const wrapper = view.nodeDOM(pos)
  const drawn = drawnWidths(view, wrapper)
  const room = (blockAround(wrapper)?.clientWidth ?? 0) - (Number(attrs.tableIndent) || 0)
  const spare = Math.min(SPARE, Math.max(1, room / sum(drawn)))
  const widths = drawn.map(width => Math.ceil(width * spare))
  let excess = room ? sum(widths) - Math.max(room, Math.floor(sum(drawn))) : 0
  if (excess <= 0) return widths
  // A pixel less would break a date or a number that just fits, so those give way that have room beside their words.
  const free = roomBesideWords(wrapper as Element, drawn.length, zoomOf(view))
  for (; excess > 0; excess--) {
    const widest = free.indexOf(Math.max(...free))
    if (free[widest] < 1) break
    widths[widest]--
    free[widest]--
  }
  return widths
}

/** In px, for each column, beside its longest line. */
function roomBesideWords(wrapper: Element, columns: number, zoom: number): number[] {
  const free = new Array<number>(columns).fill(Number.POSITIVE_INFINITY)
  const range = document.createRange()
  for (const { cells } of wrapper.querySelector('table')?.rows ?? []) {
    if (cells.length !== columns) continue
    for (const [column, cell] of [...cells].entries())
      for (const line of cell.children) {
        const texts = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
        const sides: number[] = []
        while (texts.nextNode()) {
          range.selectNodeContents(texts.currentNode)
          for (const { left, right } of range.getClientRects()) sides.push(left, right)
        }
        const words = sides.length ? Math.max(...sides) - Math.min(...sides) : 0
        free[column] = Math.min(free[column], (line.getBoundingClientRect().width - words) / zoom)
      }
  }
  return free.map(width => (Number.isFinite(width) ? width : 0))
}

/** The block of the text that holds a table, as wide as the page or its column allows. */
const blockAround = (wrapper: unknown): Element | null =>
  wrapper instanceof Element ? wrapper.closest('.ProseMirror > *') : null

/** Of a table whose own widths are not those on its page: it has shares of its line, or more than its column. */
export function shownWidths(view: EditorView, pos: number): number[] | null {
  const wrapper = view.nodeDOM(pos)
  const table = view.state.doc.nodeAt(pos)
  const isNarrower = blockAround(wrapper)?.matches(`.${FITTED}, .${BREAKING}`)
  if (!(wrapper instanceof Element) || !(isNarrower || (table && hasShares(table)))) return null
  const widths = inWholePixels(drawnWidths(view, wrapper))
  return widths.every(Boolean) ? widths : null // before the text is on a page
}

export function autoFit(editor: Editor, fit: TableFit): boolean {
  return run(editor, (tr, grid) => {
    const table = { node: grid.table, pos: grid.tableStart - 1 }
    const drawn = fit === 'fixed' && hasShares(grid.table) ? shownWidths(editor.view, table.pos) : null
    if (drawn) setColumnWidths(tr, grid, drawn)
    setAttrs(tr, [table], () => ({ fit: fit === 'fixed' ? null : fit }))
    if (fit !== 'fixed') setAttrs(tr, cellsIn(grid), () => ({ colwidth: null }))
  })
}

// Up and Down in a table lead straight on to the next row: the framework would go to the start of the cell. With Shift they take
// the table row by row when the selection began beside it: the framework would let go of the text there and take the cells of
// one column.
import { Extension } from '@tiptap/core'
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { cellAround, nextCell } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { straightBelow } from '../input/breakKeys'

/** Where the last cell of a row ends, or its first one begins. */
function edgeOf(doc: PmNode, from: number, to: number, isEnd: boolean): number | null {
  const found = Selection.findFrom(doc.resolve(isEnd ? to : from), isEnd ? -1 : 1, true)
  return found && found.head >= from && found.head <= to ? found.head : null
}

/** To the next row, or into the text beside the table. What lies on the way from the anchor is taken whole. */
function nextHead(selection: Selection, $cell: ResolvedPos, way: 1 | -1): number | null {
  const { anchor, head, $head } = selection
  const table = $cell.node(-1)
  for (let i = $cell.index(-1); i >= 0 && i < table.childCount; i += way) {
    const start = $cell.posAtIndex(i, -1) + 1
    const edge = edgeOf($head.doc, start, start + table.child(i).content.size, anchor < head)
    if (edge !== null && (edge - head) * way > 0) return edge
  }
  const beside = way > 0 ? $cell.after(-1) : $cell.before(-1)
  return Selection.findFrom($head.doc.resolve(beside), way, true)?.head ?? null
}

/** The place above or below the caret in the line of a cell that is met first. */
function inCell(view: EditorView, { pos, nodeAfter }: ResolvedPos, way: 1 | -1): Selection | null {
  const { doc } = view.state
  const edge = edgeOf(doc, pos + 1, pos + 1 + nodeAfter!.content.size, way < 0)
  return edge === null ? null : straightBelow(view, TextSelection.create(doc, edge))
}

/** From the first or last line of a cell, the place above or below the caret in the next row. */
function inNextRow(view: EditorView, $cell: ResolvedPos, way: 1 | -1): Selection | null {
  const { $head, empty } = view.state.selection
  if (!empty) return null
  for (let depth = $cell.depth + 1; depth < $head.depth; depth++) {
    const isLast = way > 0 ? $head.indexAfter(depth) === $head.node(depth).childCount : !$head.index(depth)
    if (!isLast) return null
  }
  const $next = nextCell($cell, 'vert', way)
  if (!$next?.nodeAfter || !view.endOfTextblock(way > 0 ? 'down' : 'up')) return null
  return inCell(view, $next, way)
}

/** From the line beside a table, the cell under or above the caret: the browser would take the one that is next in the text. */
function intoTable(view: EditorView, way: 1 | -1): Selection | null {
  const { doc, selection } = view.state
  const { $head, empty } = selection
  if (!empty || !$head.parent.isTextblock || !view.endOfTextblock(way > 0 ? 'down' : 'up')) return null
  const beside = doc.resolve(way > 0 ? $head.after() : $head.before())
  const table = way > 0 ? beside.nodeAfter : beside.nodeBefore
  if (table?.type.name !== 'table') return null
  const next = Selection.findFrom(beside, way, true)
  if (!next) return null
  const { node } = view.domAtPos(next.head)
  const shown = node instanceof Element ? node : node.parentElement
  if (!shown?.checkVisibility()) return null // a folded table, or a deleted row that isn't shown: the browser passes over it
  const { left } = view.coordsAtPos(selection.head)
  const { top, bottom } = view.coordsAtPos(next.head)
  const found = view.posAtCoords({ left: left + 1, top: (top + bottom) / 2 })
  const $found = found && doc.resolve(found.pos)
  const isInTable = $found?.node(beside.depth + 1) === table
  const cellDepth = beside.depth + 3 // in a row of the table
  return isInTable && $found.depth >= cellDepth
    ? inCell(view, doc.resolve($found.before(cellDepth)), way)
    : next
}

export const RowByRow = Extension.create({
  name: 'rowByRow',
  priority: 110, // before the table's own handlers
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key, shiftKey, ctrlKey, altKey, metaKey }) {
          const way = key === 'ArrowDown' ? 1 : key === 'ArrowUp' ? -1 : 0
          const { selection, doc, tr } = view.state
          if (!way || ctrlKey || altKey || metaKey || !(selection instanceof TextSelection)) return false
          const { anchor, $anchor, $head } = selection
          const $cell = cellAround($head)
          if ($cell && !shiftKey) {
            // Tab selects what a cell holds: from there the browser would go on to the next cell of the row.
            if (!selection.empty && cellAround($anchor)?.pos === $cell.pos) {
              view.dispatch(
                tr.setSelection(TextSelection.create(doc, way > 0 ? selection.to : selection.from)),
              )
            }
            const straight = inNextRow(view, $cell, way)
            if (straight) view.dispatch(view.state.tr.setSelection(straight).scrollIntoView())
            return straight !== null
          }
          const inside = $cell || shiftKey ? null : intoTable(view, way)
          if (inside) view.dispatch(tr.setSelection(inside).scrollIntoView())
          if (inside) return true
          if (!$cell || (anchor > $cell.before(-1) && anchor < $cell.after(-1))) return false
          const next = nextHead(selection, $cell, way)
          // The framework takes no selection from a cell to the very start of words.
          const isAtWords = !$anchor.parentOffset && $anchor.parent.childCount > 0
          if (next === null || (anchor > next && isAtWords)) return false
          view.dispatch(tr.setSelection(TextSelection.create(doc, anchor, next)).scrollIntoView())
          return true
        },
      },
    }),
  ],
})

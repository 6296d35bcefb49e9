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

/** From the first or last line of a cell, the place above or below the caret in the next row. */
function inNextRow(view: EditorView, $cell: ResolvedPos, way: 1 | -1): Selection | null {
  const { doc, selection } = view.state
  const { $head, empty } = selection
  if (!empty) return null
  for (let depth = $cell.depth + 1; depth < $head.depth; depth++) {
    const isLast = way > 0 ? $head.indexAfter(depth) === $head.node(depth).childCount : !$head.index(depth)
    if (!isLast) return null
  }
  const $next = nextCell($cell, 'vert', way)
  if (!$next?.nodeAfter || !view.endOfTextblock(way > 0 ? 'down' : 'up')) return null
  const start = $next.pos + 1
  const edge = edgeOf(doc, start, start + $next.nodeAfter.content.size, way < 0)
  return edge === null ? null : straightBelow(view, TextSelection.create(doc, edge))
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
            const straight = inNextRow(view, $cell, way)
            if (straight) view.dispatch(tr.setSelection(straight).scrollIntoView())
            return straight !== null
          }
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

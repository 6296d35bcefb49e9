// Cells whose change is taken back are selected again, as text is: the binding knows selected text and objects only.
import { Extension } from '@tiptap/core'
import { type EditorState, Plugin, type Selection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { yUndoPluginKey } from '@tiptap/y-tiptap'
import type { UndoManager } from 'yjs'
import { findPosition, keepPosition, type LastingPosition } from '../positions'
import { LineSelection } from './commands/selectedLines'

/**
 * Remembers which cells were selected before a change and selects them again when that change is
 * undone. The plugin view keeps the corners of the current cell selection, and a new item in the
 * Yjs history takes them along in its meta. Undo and redo replace items by new ones, so the
 * corners are handed from the item being popped to the one being added. Once an undo is through,
 * the corners are looked up in the document as it now is, and nothing is selected if they no
 * longer fit it.
 */
type Step = UndoManager['undoStack'][number]
interface Corners {
  anchor: LastingPosition
  head: LastingPosition
  Kind: typeof CellSelection
}

/**
 * Null for a selection of any other kind, which is stored as well and makes a later undo leave the
 * selection alone. The class is kept too, so that a LineSelection comes back as one.
 */
function selectedCells(state: EditorState): Corners | null {
  const { selection } = state
  if (!(selection instanceof CellSelection)) return null
  return {
    anchor: keepPosition(state, selection.$anchorCell.pos),
    head: keepPosition(state, selection.$headCell.pos),
    Kind: selection instanceof LineSelection ? LineSelection : CellSelection,
  }
}

function selectionOf(state: EditorState, { Kind, ...corners }: Corners): Selection | null {
  const [anchor, head] = [corners.anchor, corners.head].map(corner => findPosition(state, corner))
  // The position may be lost, or may now stand before something else, after edits made since.
  const isCell = (pos: number | null) =>
    pos !== null && /^table(Cell|Header)$/.test(state.doc.nodeAt(pos)?.type.name ?? '')
  if (!isCell(anchor) || !isCell(head)) return null
  // A position before a cell resolves into its row, so one level up is the table: with a table at
  // 8, the cells at 10 and 27 both give 9.
  const tableOf = (pos: number) => state.doc.resolve(pos).start(-1)
  if (tableOf(anchor!) !== tableOf(head!)) return null // somebody has parted the table since
  return new Kind(state.doc.resolve(anchor!), state.doc.resolve(head!)) as unknown as Selection
}

export const SelectedAgain = Extension.create({
  name: 'selectedAgain', // after the binding, which tells the history of a change
  addProseMirrorPlugins() {
    // An object of its own for each editor keeps one from overwriting the corners that another has
    // put on the same item.
    const key = {} // the history is shared by all editors of the document
    return [
      new Plugin({
        view(view) {
          const manager: UndoManager | undefined = yUndoPluginKey.getState(view.state)?.undoManager
          if (!manager) return {}
          let corners = selectedCells(view.state)
          const onAdded = ({ stackItem }: { stackItem: Step }) => {
            // The binding's view is updated before this one, so corners still tells what was
            // selected before the change.
            const isNew = !manager.undoing && !manager.redoing
            stackItem.meta.set(key, isNew ? corners : manager.currStackItem?.meta.get(key))
          }
          const onPopped = ({ stackItem, type }: { stackItem: Step; type: 'undo' | 'redo' }) => {
            const before: Corners | undefined = type === 'undo' ? stackItem.meta.get(key) : undefined
            const selection = before && selectionOf(view.state, before)
            // Kept out of the history, as selecting is no change to undo.
            if (selection) view.dispatch(view.state.tr.setSelection(selection).setMeta('addToHistory', false))
          }
          manager.on('stack-item-added', onAdded)
          manager.on('stack-item-popped', onPopped)
          return {
            update(_view, before) {
              const { selection, doc } = view.state
              // Edits elsewhere replace the document but may keep the selection, so both are
              // compared.
              if (selection !== before.selection || doc !== before.doc) corners = selectedCells(view.state)
            },
            destroy() {
              // The history can outlive this view, and a listener left on it would dispatch to a
              // destroyed editor.
              manager.off('stack-item-added', onAdded)
              manager.off('stack-item-popped', onPopped)
            },
          }
        },
      }),
    ]
  },
})

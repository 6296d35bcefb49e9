// The clipboard by button, menu and macro: the browser and the host do what the keys do.

import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { CellSelection, deleteTable } from '@tiptap/pm/tables'
import { bridge } from '../../../../bridge'
import { deleteWhole } from './deletion'
import { emptiedCells } from './emptiedCells'
import { deletePicked, pickedPositions } from './picks'

/** The only way to have the browser copy as its own keys do, with every form of the selection. */
export function copy(editor: Editor): boolean {
  editor.view.focus()
  return document.execCommand('copy')
}

/** A table, row or column that is selected whole goes; of some cells, only what stands in them. */
export function withoutSelection(editor: Editor): Transaction {
  const { state } = editor
  const { selection } = state
  let { tr } = state
  const isWhole =
    selection instanceof CellSelection && selection.isRowSelection() && selection.isColSelection()
  if (isWhole)
    deleteTable(state, without => {
      tr = without
    })
  else if (!deletePicked(tr, state)) {
    const withoutLines = editor.storage.documentClipboard?.withoutLines()
    tr = withoutLines ?? emptiedCells(state) ?? deleteWhole(tr)
  }
  return tr.scrollIntoView().setMeta('uiEvent', 'cut')
}

let isCut = false

/** Whether what goes to the clipboard leaves the text, by key or by button. */
export const isCutting = ({ type }: ClipboardEvent): boolean => isCut || type === 'cut'

/** Not `execCommand('cut')`: in a text with an EditContext that answers true and does nothing. */
export function cut(editor: Editor): void {
  const { view } = editor
  if (view.state.selection.empty && !pickedPositions(editor).length) return
  isCut = view.editable
  const isCopied = copy(editor)
  isCut = false
  if (isCopied && view.editable) view.dispatch(withoutSelection(editor))
}

/** Done once the text is there. */
export async function paste(editor: Editor): Promise<void> {
  editor.view.focus()
  await bridge?.paste()
}

export async function pasteAsText(editor: Editor): Promise<void> {
  editor.view.focus()
  await bridge?.pasteAsText()
}

export const PASTE_KINDS = [
  { value: 'format', label: 'لصق مع التنسيق', run: paste },
  { value: 'text', label: 'لصق كنص فقط', run: pasteAsText },
] as const

// The control last inserted or filled in: what "Properties" means while the cursor is in a control's own field.
import type { Editor } from '@tiptap/core'
import { findPosition, keepPosition, type LastingPosition } from '../positions'

/** With the text's own cursor, which stays where it is while a field is filled in. */
let touched: { control: LastingPosition; cursor: LastingPosition } | null = null

export function touchControl(editor: Editor, pos: number | undefined): void {
  const { state } = editor
  if (pos === undefined) return
  touched = { control: keepPosition(state, pos), cursor: keepPosition(state, state.selection.from) }
}

/** `isLast` while the cursor has not been put elsewhere since. */
export function touchedControl({ state }: Editor): { pos: number; isLast: boolean } | null {
  const pos = touched && findPosition(state, touched.control)
  if (!touched || pos === null) return null
  return { pos, isLast: findPosition(state, touched.cursor) === state.selection.from }
}

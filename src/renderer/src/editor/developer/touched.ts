// The control last filled in: what "Properties" means while the cursor is in a control's own field.
import type { Editor } from '@tiptap/core'
import { findPosition, keepPosition, type LastingPosition } from '../positions'

let touched: LastingPosition | null = null

export function touchControl(editor: Editor, pos: number | undefined): void {
  if (pos !== undefined) touched = keepPosition(editor.state, pos)
}

export function touchedControl(editor: Editor): number | null {
  return touched && findPosition(editor.state, touched)
}

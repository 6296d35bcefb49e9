// The text that is being typed on the slide, and doing in it what the browser does for a real key.

import { type KeyStep, moveCaret } from '../../../macros'

export const OPEN_TEXT = '.box-editor [contenteditable], .cell-editor'

/** Of a table, the cell with the caret. */
export function openText(canvas: HTMLElement | null): HTMLElement | undefined {
  const areas = [...(canvas?.querySelectorAll<HTMLElement>(OPEN_TEXT) ?? [])]
  return areas.find(area => area.contains(getSelection()?.focusNode ?? null)) ?? areas[0]
}

/** Letter by letter: typing rules look at the one that came last. */
export async function typeText(text: string): Promise<void> {
  for (const letter of text) {
    document.execCommand('insertText', false, letter)
    await Promise.resolve() // the editor reads the change in a mutation observer
  }
}

const EDITS = new Map([
  ['Backspace', { command: 'delete', direction: 'backward' }],
  ['Delete', { command: 'forwardDelete', direction: 'forward' }],
  ['Enter', { command: 'insertLineBreak' }],
])

/** For a key that the editor left alone. */
export function editByKey(step: KeyStep): void {
  if (moveCaret(step)) return
  if (step.ctrl && step.key === 'a') document.execCommand('selectAll')
  const edit = EDITS.get(step.key)
  if (!edit) return
  const selection = getSelection()
  if (step.ctrl && edit.direction && selection?.isCollapsed)
    selection.modify('extend', edit.direction, 'word')
  document.execCommand(edit.command)
}

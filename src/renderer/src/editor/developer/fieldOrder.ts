// Tab leads from field to field; behind the last one it goes on in the text, or to the next cell of a table.

import type { Editor } from '@tiptap/core'
import { isShown } from '../pageLayout/measure/elements'
import { placesOf } from '../positions/objectPositions'

/** What takes the focus in the field at `pos`; null where the chosen view leaves it out, as one without markup a deleted one. */
function inputAt({ view }: Editor, pos: number): HTMLElement | null {
  const field = view.nodeDOM(pos) as HTMLElement
  return isShown(field) ? field.querySelector('input, select, button') : null
}

/** From the field at `pos` to the next one, or back to the one before it. */
export function goToField(editor: Editor, pos: number, isBack: boolean): void {
  const { view, state } = editor
  const places = placesOf(state.doc, 'contentControl').map(place => place.pos)
  const onward = isBack ? places.filter(place => place < pos).reverse() : places.filter(place => place > pos)
  for (const place of onward) {
    const input = inputAt(editor, place)
    if (!input) continue
    input.focus()
    if (input instanceof HTMLInputElement) input.select()
    return
  }
  view.focus()
  editor.commands.setTextSelection(isBack ? pos : pos + 1)
  if (isBack) editor.commands.goToPreviousCell()
  else editor.commands.goToNextCell()
}

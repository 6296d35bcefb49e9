// The four lam-alef keys of Arabic keyboards. Some systems send them as one presentation form each, which joins no
// letter before it and which no search finds.

const LIGATURES = /[\ufef5-\ufefc]/g

/** The text with lam and alef as two letters. For code that takes a typed letter from `KeyboardEvent.key`. */
export const splitLamAlef = (text: string): string => text.replace(LIGATURES, form => form.normalize('NFKC'))

/** From now on these keys write their two letters, in every field and editable element of the window. */
export function startLamAlefKeys(): void {
  window.addEventListener('beforeinput', retype, true)
}

function retype(event: InputEvent): void {
  if (event.inputType !== 'insertText' || !event.data || !event.cancelable) return
  const letters = splitLamAlef(event.data)
  if (letters === event.data) return
  event.preventDefault()
  event.stopImmediatePropagation()
  const context = event.target instanceof HTMLElement ? event.target.editContext : null
  if (context) writeInto(context, letters)
  // The only insertion that a field's own undo and its `input` listeners take for typing.
  else document.execCommand('insertText', false, letters)
}

/** Editing commands pass an `EditContext` by: it is told as the browser would tell it. */
function writeInto(context: EditContext, text: string): void {
  const from = Math.min(context.selectionStart, context.selectionEnd)
  const to = Math.max(context.selectionStart, context.selectionEnd)
  const caret = from + text.length
  context.updateText(from, to, text)
  context.updateSelection(caret, caret)
  context.dispatchEvent(
    new TextUpdateEvent('textupdate', {
      text,
      updateRangeStart: from,
      updateRangeEnd: to,
      selectionStart: caret,
      selectionEnd: caret,
    }),
  )
}

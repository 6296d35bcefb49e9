// A text that gets the focus back, as from a dialog that closes, has its caret where it was. The browser puts one of its
// own at the start of the text. An editor's framework takes that back, but only after a while: letters typed at once
// would go there.

type EditableElement = HTMLElement & {
  editor?: { view: { focus: () => void; input?: { lastFocus: number } } }
}

export function keepCaretsAtFocus(): void {
  /** Of texts without a framework, such as the cells of a slide's table. */
  const left = new WeakMap<EditableElement, Range>()
  const noteCaret = (event: FocusEvent) => {
    const text = event.target as EditableElement
    const selection = getSelection()
    if (!text.isContentEditable || text.editor || !text.contains(selection!.focusNode)) return
    left.set(text, selection!.getRangeAt(0).cloneRange())
  }
  const showCaret = (event: FocusEvent) => {
    const text = event.target as EditableElement
    const isByPointer = (event as { sourceCapabilities?: unknown }).sourceCapabilities
    if (isByPointer) return
    text.editor?.view.focus()
    const caret = left.get(text)
    if (!caret) return
    const { startContainer, startOffset, endContainer, endOffset } = caret
    getSelection()!.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  }
  // For a fifth of a second the framework takes any caret that goes to the start for the browser's, and puts it back.
  // After a key it is the user's: Home would be lost.
  const trustKey = ({ target }: KeyboardEvent) => {
    const input = (target as EditableElement).editor?.view.input
    if (input) input.lastFocus = 0
  }
  document.addEventListener('focusout', noteCaret)
  document.addEventListener('focusin', showCaret)
  document.addEventListener('keydown', trustKey, true)
}

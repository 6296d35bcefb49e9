// For a fifth of a second after a text editor gets the focus, it takes a caret that goes to the start of its text for a
// slip of the browser's, and puts it back. After a key it is no slip: Home would be lost.

interface EditorElement {
  editor?: { view: { input?: { lastFocus: number } } }
}

export function trustKeysAfterFocus(): void {
  const onKey = ({ target }: KeyboardEvent) => {
    const input = (target as EditorElement).editor?.view.input
    if (input) input.lastFocus = 0
  }
  document.addEventListener('keydown', onKey, true)
}

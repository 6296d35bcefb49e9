// Escape while something is dragged: it goes back to where it was, and the text under it hears nothing of the key.

/** Until the returned function is called. */
export function onDragEscape(cancel: () => void): () => void {
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    cancel()
  }
  window.addEventListener('keydown', press, true)
  return () => window.removeEventListener('keydown', press, true)
}

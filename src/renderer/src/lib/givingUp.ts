// Escape while the pointer holds something: the drag is given up, and whatever Escape does otherwise waits.

export function onGivenUp(ended: AbortSignal, giveUp: () => void): void {
  const listen = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    giveUp()
  }
  window.addEventListener('keydown', listen, { signal: ended, capture: true })
}

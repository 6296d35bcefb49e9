// Where a pointer has been.

interface Place {
  clientX: number
  clientY: number
}

/** The browser hands over one move for each frame, with the others inside it. A press has only its own place. */
export function placesPassed(event: Place & { getCoalescedEvents?: () => Place[] }): Place[] {
  const passed = event.getCoalescedEvents?.() ?? []
  return passed.length ? passed : [event]
}

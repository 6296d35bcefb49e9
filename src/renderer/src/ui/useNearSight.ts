// Whether an element has come near the visible area: what is costly to draw waits for that.

import { type RefObject, useEffect, useState } from 'react'

/** Stays true from the first time. `margin` is in px; `already` spares the watching. */
export function useNearSight(element: RefObject<Element | null>, margin: number, already = false): boolean {
  const [near, setNear] = useState(already)
  useEffect(() => {
    if (near || !element.current) return
    // Lists scroll inside the window, and `rootMargin` alone does not reach past their edge.
    const margins = { rootMargin: `${margin}px`, scrollMargin: `${margin}px` }
    const observer = new IntersectionObserver(entries => {
      if (entries.some(entry => entry.isIntersecting)) setNear(true)
    }, margins)
    observer.observe(element.current)
    return () => observer.disconnect()
  }, [element, margin, near])
  return near
}

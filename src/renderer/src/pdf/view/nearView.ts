// Whether an element is near what can be seen of the strip that it scrolls in.

import { type RefObject, useEffect, useState } from 'react'

/** The nearest ancestor that scrolls: margins around it count only when it is the observer's own root. */
const scroller = (element: Element): Element | null => {
  for (let above = element.parentElement; above; above = above.parentElement)
    if (/auto|scroll/.test(getComputedStyle(above).overflowY)) return above
  return null
}

type Tell = (isInside: boolean) => void

/** One observer for all elements of a strip: a long file has thousands. */
interface Watch {
  observer: IntersectionObserver
  listeners: Map<Element, Tell>
}

const watches = new WeakMap<Element, Map<number, Watch>>()

function watchFor(root: Element, margin: number): Watch {
  const own = watches.get(root) ?? new Map<number, Watch>()
  watches.set(root, own)
  const known = own.get(margin)
  if (known) return known
  const listeners = new Map<Element, Tell>()
  const observer = new IntersectionObserver(
    entries => {
      for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting)
    },
    { root, rootMargin: `${margin}px` },
  )
  const watch = { observer, listeners }
  own.set(margin, watch)
  return watch
}

function observe(element: Element, root: Element, margin: number, tell: Tell): () => void {
  const { observer, listeners } = watchFor(root, margin)
  listeners.set(element, tell)
  observer.observe(element)
  return () => {
    observer.unobserve(element)
    listeners.delete(element)
  }
}

/** True once it comes within `near` px, false again when it is more than `far` px away. */
export function useNearView(target: RefObject<Element | null>, near: number, far: number): boolean {
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    const element = target.current
    const root = element && scroller(element)
    if (!root) return
    const stopNear = observe(element, root, near, isInside => isInside && setNear(true))
    const stopFar = observe(element, root, far, isInside => !isInside && setNear(false))
    return () => {
      stopNear()
      stopFar()
    }
  }, [target, near, far])
  return isNear
}

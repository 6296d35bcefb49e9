// Whether an element is near what can be seen of the strip that it scrolls in.

import { type RefObject, useEffect, useState } from 'react'

/** The nearest ancestor that scrolls: margins around it count only when it is the observer's own root. */
const scroller = (element: Element): Element | null => {
  for (let above = element.parentElement; above; above = above.parentElement)
    if (/auto|scroll/.test(getComputedStyle(above).overflowY)) return above
  return null
}

/** True once it comes within `near` px, false again when it is more than `far` px away. */
export function useNearView(target: RefObject<Element | null>, near: number, far: number): boolean {
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    const element = target.current
    if (!element) return
    const root = scroller(element)
    const watch = (margin: number, when: boolean) => {
      const observer = new IntersectionObserver(
        entries => {
          if (entries.at(-1)!.isIntersecting === when) setNear(when)
        },
        { root, rootMargin: `${margin}px` },
      )
      observer.observe(element)
      return observer
    }
    const observers = [watch(near, true), watch(far, false)]
    return () => {
      for (const observer of observers) observer.disconnect()
    }
  }, [target, near, far])
  return isNear
}

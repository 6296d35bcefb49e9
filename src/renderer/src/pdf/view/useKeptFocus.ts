// The keyboard's place among the things of a page, kept when the one that had it is gone.

import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { Thing } from './thing'

/**
 * The wanted thing gets the focus as soon as it stands there, and so does one whose own element or tools went with the
 * focus. If it is gone, the next one gets it, or else the last one before it, or the page. Answers what is to be told
 * which thing has the focus.
 */
export function useKeptFocus(
  layer: RefObject<HTMLElement | null>,
  things: readonly Thing[], // in the order in which they are read
  wanted: RefObject<string | undefined>,
  isEditing: boolean, // the open text is none of them, and takes the focus itself
): (key: string | null) => void {
  const held = useRef<string | null>(null)
  const known = useRef<readonly string[]>([])
  useLayoutEffect(() => {
    const isLost = !isEditing && document.activeElement === document.body
    const key = wanted.current ?? (isLost ? held.current : null)
    wanted.current = undefined
    if (key !== null) {
      held.current = null // a thing that gets the focus tells so; a page does not, and would take it back later
      const at = known.current.indexOf(key)
      const beside = at < 0 ? [] : [...known.current.slice(at + 1), ...known.current.slice(0, at).reverse()]
      const here = new Set(things.flatMap(thing => (thing.isGone ? [] : thing.key)))
      const next = [key, ...beside].find(one => here.has(one))
      const thing = next && layer.current?.querySelector<HTMLElement>(`[data-thing="${next}"]`)
      const target = thing || layer.current?.closest<HTMLElement>('.pdf-page')
      target?.focus({ preventScroll: !thing || isLost })
      // A press on a picture's tools leaves the page where it is.
      if (thing && isLost && thing.matches(':focus-visible')) thing.scrollIntoView({ block: 'nearest' })
    }
    if (!isEditing) known.current = things.map(thing => thing.key)
  })
  return key => {
    held.current = key
  }
}

// The keys on the pages. All of them are one Tab stop; inside it the arrows go from thing to thing.

import type { KeyboardEvent } from 'react'
import type { PdfMode } from './PdfPage'

const PAGE = '.pdf-page'
const STOPS = `${PAGE}, .pdf-hit`
const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }

/** The page that Tab goes to. */
export const pageStop = (view: HTMLElement | null) =>
  view?.querySelector<HTMLElement>(`${PAGE}[tabindex="0"]`) ?? null

/** The common part of an element and the view, on the screen. */
function seenPart(element: Element, view: Element) {
  const [own, seen] = [element.getBoundingClientRect(), view.getBoundingClientRect()]
  const [left, right] = [Math.max(own.left, seen.left), Math.min(own.right, seen.right)]
  const [top, bottom] = [Math.max(own.top, seen.top), Math.min(own.bottom, seen.bottom)]
  return { isSeen: left < right && top < bottom, x: (left + right) / 2, y: (top + bottom) / 2 }
}

const isPage = (element: Element) => element.matches(PAGE)
const middle = (element: Element) => {
  const { left, right } = element.getBoundingClientRect()
  return (left + right) / 2
}

/** The next stop; to the sides, the next or last one that stands there. */
function nextStop(from: HTMLElement, view: HTMLElement, key: string): HTMLElement | undefined {
  const all = [...view.querySelectorAll<HTMLElement>(STOPS)]
  const at = all.indexOf(from)
  const step = STEPS[key]!
  if (key === 'ArrowDown' || key === 'ArrowUp') return all[at + step]
  return [all[at + 1], all[at - 1]].find(
    other => other && !isPage(other) && (middle(other) - middle(from)) * step > 0,
  )
}

export function onPageKey(event: KeyboardEvent<HTMLElement>, mode: PdfMode): void {
  const { key, currentTarget: view, target } = event
  const isBare = !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey
  if (!isBare || !(target instanceof HTMLElement) || !target.matches(STOPS)) return
  // The pages may have been scrolled on since.
  const from = !isPage(target) && seenPart(target, view).isSeen ? target : (pageStop(view) ?? target)
  if (key === 'Enter' && (mode === 'add-text' || mode === 'place')) {
    event.preventDefault()
    const { x, y } = seenPart(from, view)
    const click = new MouseEvent('click', { bubbles: true, clientX: x, clientY: y })
    from.closest(PAGE)?.querySelector('.pdf-layer')?.dispatchEvent(click)
  }
  if (mode !== 'edit' || !(key in STEPS)) return
  const next = nextStop(from, view, key)
  if (!next) return
  event.preventDefault()
  if (isPage(from) && from.ariaBusy === 'true' && STEPS[key] === 1) return // its things are still to come
  next.focus({ preventScroll: isPage(next) })
  if (isPage(next)) next.scrollIntoView({ block: 'start' })
}

// What stands in the file at the places of the elements that were there.
import type { XmlElement } from '../../../../office'
import { withoutBinding } from '../boundControls'
import { Unpatchable } from './compare'

export type Replaced = Map<XmlElement, XmlElement[]>

/** New elements follow the old ones before them. */
export class Places {
  private readonly replaced: Replaced = new Map()
  private readonly first: XmlElement[] = []
  private last: XmlElement | undefined

  add(elements: readonly XmlElement[]): void {
    if (this.last) this.replaced.get(this.last)!.push(...elements)
    else this.first.push(...elements)
  }

  /** Goes on to the next old elements, which stay unless others are given for them. */
  pass(elements: readonly XmlElement[], now?: readonly XmlElement[]): void {
    for (const element of elements) {
      const own = now ? (element === elements[0] ? now : []) : [element]
      this.replaced.set(element, this.last ? [...own] : [...this.first, ...own])
      this.last = element
    }
  }

  fill(holder: XmlElement): XmlElement {
    if (!this.last) throw new Unpatchable('an empty holder')
    return rebuilt(holder, this.replaced)
  }
}

/** The holder with other elements at their places, also inside what wraps them. */
export function rebuilt(holder: XmlElement, places: Replaced): XmlElement {
  let isChanged = false
  const children = holder.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    const now = places.get(one) ?? (one.local === 'p' || one.local === 'tbl' ? [one] : [rebuilt(one, places)])
    isChanged ||= now.length !== 1 || now[0] !== one
    return now
  })
  if (!isChanged) return holder
  return withoutBinding({ ...holder, children })
}

/** Without some of the elements, wherever they stand. */
export function withoutThose(element: XmlElement, gone: ReadonlySet<XmlElement>): XmlElement {
  let isChanged = false
  const children = element.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    const now = gone.has(one) ? [] : [withoutThose(one, gone)]
    isChanged ||= now[0] !== one
    return now
  })
  return isChanged ? { ...element, children } : element
}

export function withReplaced(element: XmlElement, replaced: ReadonlyMap<XmlElement, XmlElement>): XmlElement {
  let isChanged = false
  const children = element.children.map(one => {
    if (typeof one === 'string') return one
    const now = replaced.get(one) ?? withReplaced(one, replaced)
    isChanged ||= now !== one
    return now
  })
  return isChanged ? { ...element, children } : element
}

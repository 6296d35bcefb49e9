// Finding one's way in XML elements, whatever prefix a file gives to their names.
import type { XmlElement } from './xml'

export function elementsIn(element: XmlElement): XmlElement[] {
  return element.children.filter(child => typeof child !== 'string')
}

export function childNamed(element: XmlElement, local: string): XmlElement | undefined {
  for (const child of element.children) if (typeof child !== 'string' && child.local === local) return child
  return undefined
}

/** An attribute by its local name; '' when it is absent. */
export function attributeNamed(element: XmlElement, local: string): string {
  const { attributes } = element
  for (const name in attributes) {
    const isNamed = name.length === local.length || name[name.length - local.length - 1] === ':'
    if (isNamed && name.endsWith(local)) return attributes[name]
  }
  return ''
}

/** None for an element that is not there. */
export const childrenNamed = (element: XmlElement | undefined, local: string): XmlElement[] =>
  element ? elementsIn(element).filter(child => child.local === local) : []

/** '' also for an element that is not there. */
export const attribute = (element: XmlElement | undefined, local: string): string =>
  element ? attributeNamed(element, local) : ''

export function textIn(element: XmlElement): string {
  const [first] = element.children
  if (element.children.length === 1 && typeof first === 'string') return first
  return element.children.map(child => (typeof child === 'string' ? child : textIn(child))).join('')
}

/** Down a path of children. */
export const childAt = (element: XmlElement | undefined, ...path: string[]): XmlElement | undefined =>
  path.reduce<XmlElement | undefined>((at, local) => at && childNamed(at, local), element)

/** At any depth, the element itself included; what they hold is not searched. */
export function descendants(element: XmlElement | undefined, local: string): XmlElement[] {
  if (!element) return []
  return element.local === local ? [element] : elementsIn(element).flatMap(child => descendants(child, local))
}

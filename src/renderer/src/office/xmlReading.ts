// Finding one's way in XML elements, whatever prefix a file gives to their names.
import type { XmlElement } from './xml'

export function elementsIn(element: XmlElement): XmlElement[] {
  return element.children.filter(child => typeof child !== 'string')
}

export function childNamed(element: XmlElement, local: string): XmlElement | undefined {
  return elementsIn(element).find(child => child.local === local)
}

/** An attribute by its local name; '' when it is absent. */
export function attributeNamed(element: XmlElement, local: string): string {
  const found = Object.entries(element.attributes).find(([name]) => name.replace(/^.*:/, '') === local)
  return found?.[1] ?? ''
}

export function textIn(element: XmlElement): string {
  return element.children.map(child => (typeof child === 'string' ? child : textIn(child))).join('')
}

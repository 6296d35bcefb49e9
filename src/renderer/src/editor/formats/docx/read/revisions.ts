// Who changed something in a Word file, and when.
import { attribute, type XmlElement } from '../../../../office'
import { child, type Element } from './elements'
import type { Stamp } from './reading'

export const revisionFrom = (element: XmlElement): Stamp => ({
  author: attribute(element, 'author'),
  date: attribute(element, 'date'),
})

/** The revision of a paragraph mark or a table row, as the document keeps it. */
export function blockRevision(properties: Element): string | undefined {
  const element = child(properties, 'ins') ?? child(properties, 'del')
  return element && JSON.stringify({ kind: element.local, ...revisionFrom(element) })
}

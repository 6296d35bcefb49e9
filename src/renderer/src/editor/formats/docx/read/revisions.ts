// Who changed something in a Word file, and when.
import { attribute, type XmlElement } from '../../../../office'
import type { MarkJson } from '../../../schema/json'
import { readBlockRevision } from '../../../schema/revisions'
import { child, type Element } from './elements'
import type { Stamp } from './reading'

export const revisionFrom = (element: XmlElement): Stamp => ({
  author: attribute(element, 'author').trimEnd(), // see `revisedXml`
  date: attribute(element, 'date'),
})

/** What was moved is gone at one place and new at another. */
export const INSERTIONS = ['ins', 'moveTo']
export const DELETIONS = ['del', 'moveFrom']

/** The revision of a paragraph mark or a table row, as the document keeps it. */
export function blockRevision(properties: Element): string | undefined {
  const element = [...INSERTIONS, ...DELETIONS].map(name => child(properties, name)).find(Boolean)
  const kind = INSERTIONS.includes(element?.local ?? '') ? 'ins' : 'del'
  return element && JSON.stringify({ kind, ...revisionFrom(element) })
}

/** The marks of text that was inserted or deleted as a block was. */
export function marksLike(trackBlock: unknown): MarkJson[] {
  const revision = readBlockRevision(trackBlock)
  if (!revision) return []
  const { kind, author, date } = revision
  return [{ type: kind === 'ins' ? 'insertion' : 'deletion', attrs: { author, date } }]
}

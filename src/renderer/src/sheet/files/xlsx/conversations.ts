// Conversations about cells. For older programs each stands in a note too, which mostly tells that they cannot show it.

import { attribute, childrenNamed, textIn } from '../../../office'
import { first, type Parts } from './parts'

/** What was said on a sheet, with who said it, by the references of the cells. */
export function conversationsOn(parts: Parts, sheet: string): ReadonlyMap<string, string> {
  const said = new Map<string, string>()
  const comments = childrenNamed(parts.tree(parts.partOf(sheet, 'threadedComment')), 'threadedComment')
  if (!comments.length) return said
  const workbook = parts.partOf('', 'officeDocument', 'xl/workbook.xml')!
  const people = childrenNamed(parts.tree(parts.partOf(workbook, 'person')), 'person')
  const names = new Map(people.map(person => [attribute(person, 'id'), attribute(person, 'displayName')]))
  for (const comment of comments) {
    const text = first(comment, 'text')
    const words = text ? textIn(text).trim() : ''
    if (!words) continue
    const [cell, name] = [attribute(comment, 'ref'), names.get(attribute(comment, 'personId'))]
    const before = said.get(cell)
    said.set(cell, (before ? `${before}\n` : '') + (name ? `${name}: ${words}` : words))
  }
  return said
}

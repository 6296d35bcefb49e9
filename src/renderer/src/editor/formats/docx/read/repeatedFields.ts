// LibreOffice writes a field of Arabic text several times: whole, and then each piece of it with the whole behind.

import type { XmlElement } from '../../../../office/xml'
import { textIn } from '../../../../office/xmlReading'
import { allNamed, child } from './elements'

const EDGES = ['permStart', 'permEnd', 'commentRangeStart', 'commentRangeEnd', 'bookmarkStart', 'bookmarkEnd']

type Child = XmlElement['children'][number] | undefined
const isField = (node: Child): node is XmlElement => typeof node === 'object' && node.local === 'sdt'
const textOf = (field: XmlElement) =>
  allNamed(child(field, 'sdtContent') ?? field, 't')
    .map(textIn)
    .join('')

/** How many fields behind the first only repeat it: two at least, so that 3 and 33 side by side stay two answers. */
function repeatsOf(first: XmlElement, after: readonly Child[]): number {
  const whole = textOf(first)
  let parts = ''
  let count = 0
  for (const next of whole ? after : []) {
    const text = isField(next) ? textOf(next) : ''
    if (!text.endsWith(whole) || !whole.startsWith(parts + text.slice(0, -whole.length))) break
    parts += text.slice(0, -whole.length)
    count++
  }
  return parts === whole && count > 1 ? count : 0
}

/** Leaves each field once, and where ranges begin and end. */
export function dropRepeatedFields({ children }: XmlElement): void {
  for (let i = 0; i < children.length; i++) {
    const node = children[i]
    if (typeof node === 'string') continue
    const count = isField(node) ? repeatsOf(node, children.slice(i + 1)) : 0
    if (count) {
      const repeats = children.slice(i + 1, i + 1 + count) as XmlElement[]
      children.splice(i + 1, count, ...repeats.flatMap(field => allNamed(field, ...EDGES)))
    } else dropRepeatedFields(node)
  }
}

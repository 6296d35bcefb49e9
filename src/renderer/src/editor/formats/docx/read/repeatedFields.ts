// LibreOffice writes a field several times where its text or its line is Arabic: whole, then each Arabic piece of it with the whole
// behind, and at the end of most the whole once more.

import type { XmlElement } from '../../../../office/xml'
import { textIn } from '../../../../office/xmlReading'
import { allNamed, child, isOn } from './elements'

const EDGES = ['permStart', 'permEnd', 'commentRangeStart', 'commentRangeEnd', 'bookmarkStart', 'bookmarkEnd']

type Children = XmlElement['children']
const isField = (node?: Children[number]): node is XmlElement =>
  typeof node === 'object' && node.local === 'sdt' && !allNamed(node, 'p').length
const textsOf = (field: XmlElement) => allNamed(child(field, 'sdtContent') ?? field, 't').map(textIn)

/** An answer such as 55 runs so in its last repeat alone. */
const runsRtl = (field: Children[number]) =>
  typeof field === 'object' && allNamed(field, 'rtl').some(one => isOn(one))

/** How many fields only repeat the one there. */
function repeatsOf(children: Children, first: number): number {
  const textsAt = (i: number) => (isField(children[i]) ? textsOf(children[i]) : [])
  const whole = textsAt(first).join('')
  const isRepeat = ([piece, ...rest]: string[]) => rest.join('') === whole && whole.includes(piece)
  let next = first + 1
  while (whole && isRepeat(textsAt(next))) next++
  const count = next - first - 1
  const isLast =
    textsAt(next).join('') === whole && (count > 0 || (runsRtl(children[next]) && !runsRtl(children[first])))
  return whole && isLast ? count + 1 : count
}

/** With each field once, and where ranges begin and end in its repeats. */
export function withoutRepeats(children: Children): Children {
  const kept: Children = []
  for (let i = 0; i < children.length; i++) {
    kept.push(children[i])
    const count = repeatsOf(children, i)
    const repeats = children.slice(i + 1, i + 1 + count) as XmlElement[]
    kept.push(...repeats.flatMap(field => allNamed(field, ...EDGES)))
    i += count
  }
  return kept
}

/** A changed text of the file without the repeats that `was` has: they would still say what a field held before. */
export function withFieldsOnce(now: XmlElement, was: XmlElement): XmlElement {
  // A field may be a copy by now; its properties are not.
  const gone = new Set<XmlElement>()
  const find = ({ children }: XmlElement) => {
    const kept = new Set(withoutRepeats(children))
    for (const one of children) {
      if (typeof one === 'string') continue
      if (kept.has(one)) find(one)
      else gone.add(child(one, 'sdtPr') ?? one)
    }
  }
  find(was)
  const settled = (element: XmlElement): XmlElement => {
    const children = element.children.flatMap((one): Children => {
      if (typeof one === 'string') return [one]
      return gone.has(child(one, 'sdtPr') ?? one) ? allNamed(one, ...EDGES) : [settled(one)]
    })
    const isSame =
      children.length === element.children.length && children.every((one, i) => one === element.children[i])
    return isSame ? element : { ...element, children }
  }
  return gone.size ? settled(now) : now
}

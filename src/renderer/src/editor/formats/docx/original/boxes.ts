// The text boxes of a paragraph, which its drawings hold: with other words in them, or taken out.
import { elementsIn, type XmlElement } from '../../../../office'
import { allNamed } from '../read/elements'
import { Unpatchable } from './compare'
import { type Replaced, withReplaced } from './replacedElements'

const DRAWINGS = ['AlternateContent', 'drawing', 'pict']
const boxesIn = (element: XmlElement) => allNamed(element, 'txbxContent')

export function withBoxes(element: XmlElement, boxes: Replaced): XmlElement {
  const children = element.children.flatMap((one): (XmlElement | string)[] => {
    if (typeof one === 'string') return [one]
    const own = DRAWINGS.includes(one.local) ? boxesIn(one) : []
    if (own.some(box => boxes.get(box)?.length === 0)) {
      if (own.length > 1 && one.local !== 'AlternateContent') throw new Unpatchable('a box of a group')
      return []
    }
    return boxes.get(one) ?? [withBoxes(one, boxes)]
  })
  const isSame =
    children.length === element.children.length && children.every((one, i) => one === element.children[i])
  if (isSame) return element
  const now = { ...element, children }
  return element.local === 'AlternateContent' ? withBothForms(element, now) : now
}

/** A box is told twice, for newer and for older programs: the other form would still have the old words. */
function withBothForms(before: XmlElement, now: XmlElement): XmlElement {
  const [was, is] = [before, now].map(elementsIn)
  const changed = is.find((form, i) => form !== was[i])!
  const own = boxesIn(changed)
  const forms = is.flatMap(form => {
    const others = boxesIn(form)
    if (form === changed) return [form]
    return others.length === own.length
      ? [withReplaced(form, new Map(others.map((box, i) => [box, { ...box, children: own[i].children }])))]
      : []
  })
  return { ...now, children: forms }
}

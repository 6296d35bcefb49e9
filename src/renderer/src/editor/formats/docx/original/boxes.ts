// The text boxes of a paragraph, which its drawings hold: with other words in them, or taken out. A box that would hide some of its
// new words grows with them.
import { attribute, elementsIn, type XmlElement } from '../../../../office'
import { allNamed, child, lengthOf } from '../read/elements'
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
  return element.local === 'AlternateContent' ? withBothForms(element, now) : withRoom(now)
}

/** A shape whose words have changed. One that has room for them keeps its height. */
function withRoom(shape: XmlElement): XmlElement {
  const [body, textbox] = [child(shape, 'bodyPr'), child(shape, 'textbox')]
  const size = child(child(child(shape, 'spPr'), 'xfrm'), 'ext')
  if (size && body) {
    const [width, height] = ['cx', 'cy'].map(side => inPoints(attribute(size, side), 12700) / 12700)
    if (child(body, 'normAutofit') || !mayOverflow(shape, width, height)) return shape
    const name = size.name.replace(/ext$/, 'spAutoFit')
    const others = elementsIn(body).filter(({ local }) => !['noAutofit', 'spAutoFit'].includes(local))
    const at = others.findIndex(({ local }) => local === 'prstTxWarp') + 1
    const children = others.toSpliced(at, 0, { name, local: 'spAutoFit', attributes: {}, children: [] })
    return withReplaced(shape, new Map([[body, { ...body, children }]]))
  }
  const look = Object.fromEntries(
    attribute(shape, 'style')
      .split(';')
      .map(part => part.split(':').map(word => word.trim())),
  )
  if (!textbox || !mayOverflow(textbox, inPoints(look.width), inPoints(look.height))) return shape
  const style = [attribute(textbox, 'style'), 'mso-fit-shape-to-text:t'].filter(Boolean).join(';')
  const now = { ...textbox, attributes: { ...textbox.attributes, style } }
  return withReplaced(shape, new Map([[textbox, now]]))
}

const inPoints = (text = '', perPoint = 1): number => lengthOf(text, perPoint) ?? Number.NaN

/** By wide letters, as nothing is drawn here. In points; false where the size is not told. */
function mayOverflow(shape: XmlElement, width: number, height: number): boolean {
  const sizes = allNamed(shape, 'sz', 'szCs').map(size => Number(attribute(size, 'val')) / 2 || 0)
  const size = Math.max(12, ...sizes)
  const inLine = Math.max(1, Math.floor(width / (0.6 * size)))
  const lines = allNamed(shape, 'p').map(line => {
    const words = allNamed(line, 't', 'delText').flatMap(({ children }) => children)
    return Math.max(1, Math.ceil(words.join('').length / inLine))
  })
  return 1.5 * size * lines.reduce((sum, count) => sum + count, 0) > height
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

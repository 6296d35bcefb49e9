// Content controls that are bound to a value elsewhere in the file, such as the document's title. Word puts that value back
// in the place of their words, so whoever writes others there frees them from it.
import { elementsIn, type XmlElement } from '../../../office'

const BINDINGS = ['dataBinding', 'showingPlcHdr']

/** The properties of a control, `sdtPr`. */
export const freeProperties = (properties: XmlElement): XmlElement => ({
  ...properties,
  children: elementsIn(properties).filter(({ local }) => !BINDINGS.includes(local)),
})

/** What is written over a prompt is not to look like one. */
function withoutPromptLook(element: XmlElement): XmlElement {
  if (element.local === 'sdt') return element
  const isLook = (one: XmlElement | string) =>
    element.local === 'rPr' && typeof one !== 'string' && one.local === 'rStyle'
  const children = element.children.filter(one => !isLook(one))
  return {
    ...element,
    children: children.map(one => (typeof one === 'string' ? one : withoutPromptLook(one))),
  }
}

/** Any element around words that were changed. */
export function withoutBinding(holder: XmlElement): XmlElement {
  if (holder.local !== 'sdt') return holder
  const [properties] = elementsIn(holder).filter(({ local }) => local === 'sdtPr')
  const isPrompt = elementsIn(properties ?? holder).some(({ local }) => local === 'showingPlcHdr')
  const settled = (one: XmlElement) => (isPrompt ? withoutPromptLook(one) : one)
  return {
    ...holder,
    children: elementsIn(holder).map(one => (one === properties ? freeProperties(one) : settled(one))),
  }
}

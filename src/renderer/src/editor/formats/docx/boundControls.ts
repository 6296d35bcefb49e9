// Content controls that are bound to a value elsewhere in the file, such as the document's title. Word puts that value back
// in the place of their words, so whoever writes others there frees them from it.
import { elementsIn, type XmlElement } from '../../../office'

const BINDINGS = ['dataBinding', 'showingPlcHdr']

/** The properties of a control, `sdtPr`. */
export const freeProperties = (properties: XmlElement): XmlElement => ({
  ...properties,
  children: elementsIn(properties).filter(({ local }) => !BINDINGS.includes(local)),
})

/** Any element around words that were changed. */
export const withoutBinding = (holder: XmlElement): XmlElement =>
  holder.local === 'sdt'
    ? {
        ...holder,
        children: elementsIn(holder).map(one => (one.local === 'sdtPr' ? freeProperties(one) : one)),
      }
    : holder

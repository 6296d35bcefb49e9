// What the fields show in a Word file's own headers and footers, such as a date or the name of the file. The numbers of pages are not
// among these: the document has them as such.
import { type Carried, openParts, parseXml, textIn } from '../../../office'
import { cleanCarriedPages } from '../../pageLayout/model/carried'
import { fieldsIn } from './original/headNames'
import { pageField } from './read/fields'

export function textsOfBandFields(carried: Carried | undefined): string[] {
  const pages = cleanCarriedPages(carried)
  const parts = pages && openParts(carried)
  if (!parts) return []
  const bands = Object.values(pages.sections).flatMap(({ header, footer }) => [header, footer])
  return [...new Set(bands.flatMap(band => Object.values(band)))].flatMap(part => {
    const xml = parts.text(part)
    const fields = xml ? fieldsIn(parseXml(xml)) : []
    return fields.flatMap(([code, shown]) => (pageField(code) ? [] : [shown.map(textIn).join('')]))
  })
}

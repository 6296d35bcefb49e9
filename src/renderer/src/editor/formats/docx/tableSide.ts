// Which side a table begins at. LibreOffice takes it from the first paragraph where the table does not say it.
import { elementsIn, type XmlElement } from '../../../office'
import { elementsFrom, withElements } from './elementOrder'
import { allNamed, child, isOn } from './read/elements'

export const TABLE_ORDER =
  `tblStyle tblpPr tblOverlap bidiVisual tblStyleRowBandSize tblStyleColBandSize tblW jc tblCellSpacing tblInd tblBorders
  shd tblLayout tblCellMar tblLook tblCaption tblDescription tblPrChange`.split(/\s+/)

export const FROM_LEFT = '<w:bidiVisual w:val="0"/>'

/** The table, which says that it runs from the left where its first words do not. */
export function withSide(table: XmlElement): XmlElement {
  const given = child(table, 'tblPr')
  const [first] = allNamed(table, 'p')
  if (child(given, 'bidiVisual') || !isOn(child(child(first, 'pPr'), 'bidi'))) return table
  const settings = withElements(
    given ?? elementsFrom('<w:tblPr/>')[0],
    { bidiVisual: FROM_LEFT },
    TABLE_ORDER,
  )
  return { ...table, children: [settings, ...elementsIn(table).filter(one => one !== given)] }
}

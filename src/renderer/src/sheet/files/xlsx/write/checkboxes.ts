// Checkboxes in cells: a part of their look, which a part of the package explains.

import type { PartWriter } from './context'

const FEATURES = 'http://schemas.microsoft.com/office/spreadsheetml/2022/featurepropertybag'
const PART = 'xl/featurePropertyBag/featurePropertyBag.xml'
const TYPE = 'application/vnd.ms-excel.featurepropertybag+xml'
export const EXPLAINED_BY = 'http://schemas.microsoft.com/office/2022/11/relationships/FeaturePropertyBag'

/** In the look of a cell; `number` is that of the explanation. */
export const checkboxXml = (number = '0'): string =>
  `<extLst><ext uri="{C7286773-470A-42A8-94C5-96B5CB345126}" xmlns:xfpb="${FEATURES}"><xfpb:xfComplement i="${number}"/></ext></extLst>`

const BAGS = [
  '<bag type="Checkbox"/>',
  '<bag type="XFControls"><bagId k="CellControl">0</bagId></bag>',
  '<bag type="XFComplement"><bagId k="XFControls">1</bagId></bag>',
  '<bag type="XFComplements" extRef="XFComplementsMapperExtRef"><a k="MappedFeaturePropertyBags"><bagId>2</bagId></a></bag>',
]

/** Where the looks have some. */
export function explainCheckboxes(writer: PartWriter, workbook: string, looks: string): void {
  if (!looks.includes(checkboxXml())) return
  writer.addXml(PART, `<FeaturePropertyBags xmlns="${FEATURES}">${BAGS.join('')}</FeaturePropertyBags>`, TYPE)
  writer.relate(workbook, EXPLAINED_BY, `/${PART}`)
}

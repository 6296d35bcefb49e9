// The looks of tables in the file's own properties, too: LibreOffice saves its tables without any, and those properties as
// they came.

import type { XmlElement } from '../../../office'
import { propertyText, withProperty } from '../../../office/customProperties'
import type { TableDef } from '../../model/records'
import { OWN_STYLE, tableStyle } from './tables'

const propertyOf = (table: string) => `Gridmont Table ${table}`

/** The name of the table's style in files. A table that came without one, and got none since, has the empty text. */
export const styleName = ({ style, fileStyle }: TableDef): string =>
  fileStyle !== undefined && tableStyle(fileStyle) === style ? fileStyle : OWN_STYLE + style

/** The file's properties with the looks of these tables, and no longer with those of `gone`. */
export function withTableLooks(
  part: string,
  tables: readonly TableDef[],
  gone: readonly TableDef[] = [],
): string {
  let result = part
  for (const { name } of gone) result = withProperty(result, propertyOf(name), undefined)
  for (const def of tables) {
    const [first, stripes] = [def.firstCol, def.banded].map(isOn => Number(!!isOn))
    result = withProperty(result, propertyOf(def.name), `${first}${stripes} ${styleName(def)}`)
  }
  return result
}

/** As the table's own element would say it. */
export function keptLook(part: string | undefined, table: string): XmlElement | undefined {
  const text = part && propertyText(part, propertyOf(table))
  const [, showFirstColumn, showRowStripes, name] = /^([01])([01]) (.*)$/.exec(text ?? '') ?? []
  if (name === undefined) return undefined
  const local = 'tableStyleInfo'
  return { name: local, local, attributes: { name, showFirstColumn, showRowStripes }, children: [] }
}

// File tables: the named tables of a worksheet, in the nearest of this program's looks.

import type { XmlElement } from '../../../office'
import { attribute } from '../../../office'
import { parseRange } from '../../model/address'
import { OTHER_STYLE } from '../../model/lists/tables'
import type { CellRecord, CellStyle, TableDef } from '../../model/records'
import { formattedText } from '../../model/text/formats'
import { toText } from '../../model/values'
import { first, flag, numberOf } from './parts'

/** The accents that the styles of each kind go through in turn. */
const ACCENTS = ['gray', 'blue', 'orange', 'gray', 'gold', 'blue', 'green']
const LIGHT: Readonly<Record<string, string>> = { blue: 'lightBlue', green: 'lightGreen' }

/** Styles that every program has; without a name a table has none. */
const BUILT_IN = /^(?:TableStyle(Light|Medium|Dark)(\d+))?$/
/** Before the ids of this program's own. */
export const OWN_STYLE = 'Gridmont '

export function tableStyle(name: string): string {
  if (name.startsWith(OWN_STYLE)) return name.slice(OWN_STYLE.length)
  const [, kind, number] = BUILT_IN.exec(name) ?? []
  if (!kind) return OTHER_STYLE
  if (kind === 'Dark') return 'dark'
  const accent = ACCENTS[(Number(number) - 1) % ACCENTS.length]
  return kind === 'Light' ? (LIGHT[accent] ?? accent) : accent
}

/** Whether the table's style is one that every program has, or one of this program's own. */
export function hasKnownStyle(table: XmlElement | undefined): boolean {
  const name = attribute(first(table, 'tableStyleInfo'), 'name')
  return BUILT_IN.test(name) || name.startsWith(OWN_STYLE)
}

/** `kept` finds the look of a table that has lost it. */
export function readTable(
  table: XmlElement | undefined,
  kept?: (name: string) => XmlElement | undefined,
): TableDef | undefined {
  const range = parseRange(attribute(table, 'ref'))
  const name = attribute(table, 'displayName') || attribute(table, 'name')
  if (!range || !name) return undefined
  const look = first(table, 'tableStyleInfo') ?? kept?.(name)
  const fileStyle = attribute(look, 'name')
  return {
    name,
    range,
    style: tableStyle(fileStyle),
    header: numberOf(table, 'headerRowCount') !== 0,
    totals: (numberOf(table, 'totalsRowCount') ?? 0) > 0,
    banded: flag(look, 'showRowStripes'),
    ...(flag(look, 'showFirstColumn') && { firstCol: true }),
    ...(BUILT_IN.test(fileStyle) && { fileStyle }),
  }
}

const FIRST_SECTION = /^(?:"[^"]*"|\\.|[^;"\\])*/s
const TITLE_FORMAT = /^(.*);;;"[^"]*"$/s

/** The look of a number that is a title. In files titles are texts, and 46419 has to read as the day that it is. */
export function titleLook(value: number, look: CellStyle | undefined): CellStyle | undefined {
  const shown = formattedText(value, look?.fmt)
  if (!look?.fmt || shown === toText(value)) return look
  return { ...look, fmt: `${FIRST_SECTION.exec(look.fmt)![0]};;;"${shown.replaceAll('"', '')}"` }
}

/** Such a title is a number again. One that was renamed in another program no longer says there what it was. */
export function readTitle(cell: CellRecord): void {
  const [, fmt] = TITLE_FORMAT.exec(cell.s?.fmt ?? '') ?? []
  if (!fmt || typeof cell.v !== 'string') return
  const isNumber = /^\d+(\.\d+)?$/.test(cell.v)
  Object.assign(cell, { v: isNumber ? Number(cell.v) : cell.v, s: { ...cell.s, fmt } })
}

// The titles of tables, which stand twice: in their cells and in their parts. Where they differ, a file counts as damaged.

import { escapeXml, readRelationships } from '../../../../office'
import { key, parseRange } from '../../../model/address'
import { toText } from '../../../model/values'
import { fileText } from '../write/context'
import type { PlannedSheet } from '../write/sheet'
import type { ChangedPackage } from './changedPackage'

const TITLE = /(<(?:[\w.-]+:)?tableColumn\b[^>]*? name=")([^"]*)"/g

/** The tables' parts with the titles that were changed. */
export function retitledTables(
  pack: ChangedPackage,
  sheet: string,
  { cells }: PlannedSheet,
  changed: ReadonlyMap<string, unknown>,
): Map<string, string> {
  const result = new Map<string, string>()
  for (const { kind, target } of readRelationships(pack, sheet).values()) {
    const source = kind === 'table' && pack.text(target)
    if (!source) continue
    const [head] = /<(?:[\w.-]+:)?table\b[^>]*>/.exec(source) ?? ['']
    const range = parseRange(/ ref="([^"]*)"/.exec(head)?.[1] ?? '')
    if (!range || / headerRowCount="0"/.test(head)) continue
    let c = range.left
    const xml = source.replace(TITLE, (whole, start: string) => {
      const place = c++
      if (!changed.has(key(range.top, place))) return whole
      const title = toText(cells.rows[range.top]?.[place]?.value ?? null)
      return `${start}${escapeXml(fileText(title)).replaceAll('\n', '_x000a_')}"`
    })
    if (xml !== source) result.set(target, xml)
  }
  return result
}

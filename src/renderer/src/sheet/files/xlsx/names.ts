// File names: the defined names of a workbook, and the print settings that files keep among them.

import { attribute, childrenNamed, textIn, type XmlElement } from '../../../office'
import { fromFileFormula } from '../../calc/fileFormula'
import { parseRange, splitReference } from '../../model/address'
import { nameKey, validName } from '../../model/names'
import { type BookSheetData, MAX_COLS, MAX_ROWS, type NameDef } from '../../model/records'
import { Intersections } from './intersections'
import { numberOf } from './parts'

export interface FileName {
  name: string
  /** Without "=". */
  ref: string
  /** The number of its sheet among all tabs; undefined for a name of the whole workbook. */
  tab: number | undefined
  comment: string
}

export function readNames(workbook: XmlElement): FileName[] {
  return childrenNamed(childrenNamed(workbook, 'definedNames')[0], 'definedName').map(element => ({
    name: attribute(element, 'name'),
    ref: fromFileFormula(textIn(element).trim()),
    tab: numberOf(element, 'localSheetId'),
    comment: attribute(element, 'comment'),
  }))
}

/** Names that programs give by themselves. */
const BUILT_IN = /^_xlnm\./i

/** `place` gives a tab's place among the sheets that were read. */
export function definedNames(
  names: readonly FileName[],
  place: (tab: number) => number | undefined,
): Record<string, NameDef> {
  const defined: Record<string, NameDef> = {}
  for (const { name, ref, tab, comment } of names) {
    if (BUILT_IN.test(name) || !ref || !isUsable(name)) continue
    const at = tab === undefined ? undefined : place(tab)
    if (tab !== undefined && at === undefined) continue
    const scope = at === undefined ? undefined : `#${at}`
    defined[nameKey(name, scope)] = { ref: `=${ref}`, ...(scope && { scope }), ...(comment && { comment }) }
  }
  return defined
}

/** Older files have names in other letters than this program gives; formulas find them all the same. */
const isUsable = (name: string) => validName(name) || /^[\p{L}_\\][\p{L}\p{M}\p{N}_.\\?]*$/u.test(name)

/** The print areas, and the titles repeated on every page; `place` is the same as above. */
export function addPrintNames(
  sheets: readonly BookSheetData[],
  names: readonly FileName[],
  place: (tab: number) => number | undefined,
): void {
  for (const { name, ref, tab = -1 } of names) {
    const sheet = sheets[place(tab) ?? -1]
    const kind = name.toLowerCase()
    if (!sheet || !kind.startsWith('_xlnm.print_')) continue
    const areas = (ref.match(/(?:'[^']*'|[^',])+/g) ?? []).map(text => parseRange(splitReference(text).range))
    if (kind === '_xlnm.print_area' && areas[0]) sheet.page = { ...sheet.page, area: areas[0] }
    if (kind !== '_xlnm.print_titles') continue
    for (const area of areas) {
      if (!area) continue
      const { top, left, bottom, right } = area
      if (left === 0 && right === MAX_COLS - 1) sheet.page = { ...sheet.page, titleRows: [top, bottom] }
      else if (top === 0 && bottom === MAX_ROWS - 1) sheet.page = { ...sheet.page, titleCols: [left, right] }
    }
  }
}

/** For the formulas of a workbook with these names. */
export function intersectionsOf(names: readonly Pick<FileName, 'name' | 'ref'>[]): Intersections {
  const single = new Set(names.filter(({ ref }) => isSingle(ref)).map(({ name }) => name.toLowerCase()))
  return new Intersections(
    name => !single.has(name.slice(name.lastIndexOf('!') + 1).toLowerCase()),
    names.some(({ name }) => /\d/.test(name)),
  )
}

/** Whether a name stands for one cell or one constant. */
function isSingle(ref: string): boolean {
  if (/^(?:"(?:[^"]|"")*"|[+-]?[\d.]+%?|TRUE|FALSE)$/i.test(ref)) return true
  const range = parseRange(splitReference(ref).range)
  return !!range && range.top === range.bottom && range.left === range.right
}

// What the parts of one workbook share while it is written.

import type { PackageWriter } from '../../../../office'
import { cellName } from '../../../model/address'
import type { CellRange } from '../../../model/records'
import type { CarriedParts } from '../carried'
import type { FormulaWriter } from './formulas'
import type { StyleWriter } from './styles'

/** What adds parts to a package: to a new one, or to one that came. */
export type PartWriter = Pick<PackageWriter, 'addXml' | 'addPart' | 'addPicture' | 'relate'>

/** The numbers of looks, in a new list or in that of a file. */
export type Looks = Pick<StyleWriter, 'cell' | 'look' | 'table'>

export const SPREADSHEET = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'

export const partType = (kind: string): string =>
  `application/vnd.openxmlformats-officedocument.spreadsheetml.${kind}+xml`

export interface BookContext {
  onRow?: () => void
  /** Parts of pictures, charts and the like are numbered after this one. */
  last: number
  writer: PartWriter
  /** Of sheets that name none, as a file has it; the usual one where that is not given. */
  paper?: string
  styles: Looks
  strings: { of(text: string): number }
  formulas: FormulaWriter
  /** The parts of the pictures that are in the package, by their data addresses. */
  media: Map<string, string>
  /** The numbers of the pictures that a file has in its cells, by their signs. All others stand over their cells. */
  cellPictures?: ReadonlyMap<string, string>
  /** The parts of the charts that are in the package. */
  charts: string[]
  /** A sheet's name in the file. */
  fileName(sheet: string): string
  carried?: CarriedParts
  lost: Set<string>
  /** Cells whose formulas the file cannot hold. */
  valuesOnly: string[]
}

export interface SheetPart {
  /** Counted from 1. */
  number: number
  name: string
}

/** Always by its corners: not every program reads "A:C" outside a formula. */
export function areaName({ top, left, bottom, right }: CellRange): string {
  const first = cellName(top, left)
  return top === bottom && left === right ? first : `${first}:${cellName(bottom, right)}`
}

/** "_x000D_" stands for a character that XML cannot hold, so a text that looks like it is marked too. */
export const fileText = (text: string): string =>
  text.replace(
    /[\0-\x08\x0b-\x1f\ufffe\uffff]|_(?=x[\da-f]{4}_)/gi,
    sign => `_x${sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`,
  )

// Formulas of Word's tables: fields that work out what other cells say.
import { attribute, elementsIn, textIn, type XmlElement } from '../../../../office'
import {
  type CellPlace,
  cellsToward,
  placeOfResult,
  readFormula,
  workedOut,
} from '../../../table/model/formula'
import { plainNumbers, resultOfCode } from '../../tableResults'
import { allNamed } from './elements'

export interface FileCell extends CellPlace {
  element: XmlElement
}

export interface FileFormula {
  code: string
  /** What its cells come to, where the file says something else. */
  counted?: string
}

/**
 * Those that are worked out here too, by their cells. Word counts other cells in some tables: where its result
 * is another one (`isSure` tells that it isn't), the field stays as it is, unless it has only fallen behind its numbers or was written over.
 */
export function formulasIn(
  table: XmlElement,
  cells: readonly FileCell[],
  isRtl: boolean,
  isSure: boolean,
): ReadonlyMap<XmlElement, FileFormula> {
  const found = new Map<XmlElement, FileFormula>()
  if (!allNamed(table, 'instrText', 'fldSimple').some(code => codeOf(code).trim().startsWith('=')))
    return found
  for (const cell of cells) {
    const code = named(cell.element, 'instrText', 'fldSimple').map(codeOf).join('')
    const formula = resultOfCode(code)
    const result = formula && workedOut(formula, cells, cell, { isRtl: () => isRtl, textOf })
    if (!result) continue
    if (placeOfResult(textOf(cell), result) >= 0) found.set(cell.element, { code })
    else if (isSure || isCountedAlike(formula.formula, cells, cell, isRtl))
      found.set(cell.element, { code, counted: result })
  }
  return found
}

/** Whether it counts whole numbers up to a heading without digits: a year, alone or among words, may be counted elsewhere. */
function isCountedAlike(formula: string, cells: readonly FileCell[], own: FileCell, isRtl: boolean): boolean {
  const { direction } = readFormula(formula)!
  const isUpright = direction === 'ABOVE' || direction === 'BELOW'
  if (!isUpright && isRtl) return false // programs differ in which side that is
  const texts = cellsToward(cells, own, direction, false).map(textOf)
  const count = plainNumbers(texts)
  return count > 0 && count < texts.length && !texts.slice(count).some(text => /\p{Nd}/u.test(text))
}

/** Without the forms of the text for other programs. */
const named = (element: XmlElement, ...names: string[]): XmlElement[] =>
  elementsIn(element).flatMap(one =>
    one.local === 'Fallback' ? [] : names.includes(one.local) ? [one] : named(one, ...names),
  )

export const codeOf = (element: XmlElement) =>
  element.local === 'fldSimple' ? attribute(element, 'instr') : textIn(element)

const textOf = ({ element }: FileCell): string =>
  allNamed(element, 'p')
    .map(line => named(line, 't').map(textIn).join(''))
    .join('\n')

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

/**
 * The codes of those that are worked out here too, by their cells. Word counts other cells in some tables: where its result
 * is another one (`isSure` tells that it isn't), the field stays as it is, unless it has only fallen behind its numbers.
 */
export function formulasIn(
  table: XmlElement,
  cells: readonly FileCell[],
  isRtl: boolean,
  isSure: boolean,
): ReadonlyMap<XmlElement, string> {
  const found = new Map<XmlElement, string>()
  if (!allNamed(table, 'instrText', 'fldSimple').some(code => codeOf(code).trim().startsWith('=')))
    return found
  for (const cell of cells) {
    const code = named(cell.element, 'instrText', 'fldSimple').map(codeOf).join('')
    const formula = resultOfCode(code)
    const result = formula && workedOut(formula, cells, cell, { isRtl: () => isRtl, textOf })
    if (!result) continue
    const isSame = isSure || placeOfResult(textOf(cell), result) >= 0
    if (isSame || isCountedAlike(formula.formula, cells, cell, isRtl)) found.set(cell.element, code)
  }
  return found
}

/** Whether it counts whole numbers up to a heading. A number at the table's edge may be a heading itself, such as a year. */
function isCountedAlike(formula: string, cells: readonly FileCell[], own: FileCell, isRtl: boolean): boolean {
  const { direction } = readFormula(formula)!
  const isUpright = direction === 'ABOVE' || direction === 'BELOW'
  const texts = cellsToward(cells, own, direction, !isUpright && isRtl).map(textOf)
  const count = plainNumbers(texts)
  return count > 0 && count < texts.length
}

/** Without the forms of the text for other programs. */
const named = (element: XmlElement, ...names: string[]): XmlElement[] =>
  elementsIn(element).flatMap(one =>
    one.local === 'Fallback' ? [] : names.includes(one.local) ? [one] : named(one, ...names),
  )

const codeOf = (element: XmlElement) =>
  element.local === 'fldSimple' ? attribute(element, 'instr') : textIn(element)

const textOf = ({ element }: FileCell): string =>
  allNamed(element, 'p')
    .map(line => named(line, 't').map(textIn).join(''))
    .join('\n')

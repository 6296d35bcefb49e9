// Recorded steps, written out as a script.

import { cellName, rangeName } from '../model/address'
import type { CellRange, CellStyle, SheetMacroStep } from '../model/records'
import { MAIN_HEADER } from './samples'

/** JSON leaves two line breaks as they are, which would end a comment. */
const literal = (value: unknown) =>
  JSON.stringify(value ?? '').replace(/[\u2028\u2029]/g, sign => `\\u${sign.charCodeAt(0).toString(16)}`)

/**
 * Makes a writer for one font method: font('setBold')(true) gives
 * getFormat().getFont().setBold(true), to which linesOf adds the range in front and the semicolon.
 */
const font = (method: string) => (value: unknown) => `getFormat().getFont().${method}(${literal(value)})`

const SIDES = new Map<unknown, string>([
  ['left', 'Left'],
  ['center', 'Center'],
  ['right', 'Right'],
])

/**
 * Fields of a style that have no entry here are not lost: linesOf writes them as comments.
 */
const STYLE_CALLS: { [Field in keyof CellStyle]: (value: unknown) => string } = {
  b: font('setBold'),
  i: font('setItalic'),
  // The script's method takes a word and not a boolean; anything other than true is written as
  // None.
  u: value => font('setUnderline')(value === true ? 'Single' : 'None'),
  color: font('setColor'),
  size: font('setSize'),
  font: font('setName'),
  // An empty fill has no colour to set, so it becomes a call that clears.
  fill: value => `getFormat().getFill().${value ? `setColor(${literal(value)})` : 'clear()'}`,
  fmt: value => `setNumberFormat(${literal(value)})`,
  wrap: value => `getFormat().setWrapText(${literal(value)})`,
  ha: value => `getFormat().setHorizontalAlignment("${SIDES.get(value) ?? 'General'}")`,
}

const INSERT_CALLS = {
  rows: 'getEntireRow().insert(ExcelScript.InsertShiftDirection.down)',
  cols: 'getEntireColumn().insert(ExcelScript.InsertShiftDirection.right)',
  cellsDown: 'insert(ExcelScript.InsertShiftDirection.down)',
  cellsRight: 'insert(ExcelScript.InsertShiftDirection.right)',
}

/** A script deletes only whole rows and columns, which would take far more than the cells that were deleted. */
const REMOVE_CALLS: Record<string, string | undefined> = {
  rows: 'getEntireRow().delete(ExcelScript.DeleteShiftDirection.up)',
  cols: 'getEntireColumn().delete(ExcelScript.DeleteShiftDirection.left)',
}

/**
 * Gives the statements for one step, on the range selected at that moment. A style step gives one
 * for each changed field, so bold with a fill makes two lines.
 */
function linesOf(step: SheetMacroStep, range: CellRange): string[] {
  const on = (call: string, address = rangeName(range)) => `sheet.getRange(${literal(address)}).${call};`
  switch (step.kind) {
    case 'select':
      // Writes nothing, because stepsToScript has already taken over the new range and later
      // statements name it themselves.
      return []
    case 'enter': {
      const call = `${step.text.startsWith('=') ? 'setFormula' : 'setValue'}(${literal(step.text)})`
      // Unless the entry was for the whole selection, only its top left cell is written: with
      // B2:C5 selected, the address is B2.
      return [step.all ? on(call) : on(call, cellName(range.top, range.left))]
    }
    case 'style':
      return Object.entries(step.change).map(([field, value]) => {
        const call = STYLE_CALLS[field as keyof CellStyle]
        return call ? on(call(value)) : `// ${field}: ${literal(value)}`
      })
    case 'clear':
      return [on(`clear(ExcelScript.ClearApplyTo.${step.what})`)]
    case 'insert':
      return [on(INSERT_CALLS[step.what])]
    case 'remove': {
      const call = REMOVE_CALLS[step.what]
      return [call ? on(call) : `// ${rangeName(range)}: delete ${step.what}`]
    }
  }
}

/** The steps are those of a recording with absolute references. */
export function stepsToScript(steps: readonly SheetMacroStep[], sheetName: string): string {
  // The name is looked up when the script runs; if no sheet has it by then, the steps go to the
  // active one.
  const body = [
    `const sheet = workbook.getWorksheet(${literal(sheetName)}) ?? workbook.getActiveWorksheet();`,
  ]
  // Steps before the first selection apply to A1.
  let range: CellRange = { top: 0, left: 0, bottom: 0, right: 0 }
  for (const step of steps) {
    // Must come before linesOf, which reads the range. Selecting B2 and entering 5 gives
    // sheet.getRange("B2").setValue("5").
    if (step.kind === 'select') range = step
    body.push(...linesOf(step, range))
  }
  return [MAIN_HEADER, ...body.map(line => `  ${line}`), '}', ''].join('\n')
}

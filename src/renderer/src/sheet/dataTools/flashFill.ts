// Flash Fill: the empty cells of a column made from the other columns, in the way of the examples typed in it.

import { key } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import type { CellRange } from '../model/records'
import { isFilled } from '../model/regions'
import { shownText } from '../model/text/cellText'
import { entryToCell } from '../model/text/entry'
import { type CellWrites, clean, type Sheet, type Workbook } from '../model/workbook'
import { type Program, programs, type RowTexts, runProgram } from './programs'

export interface FlashFilled {
  count: number
  /** From the first row that was to be filled to the last. */
  range: CellRange
}

/** The search grows with the length of the first example; a longer one is no pattern. */
const LONGEST_EXAMPLE = 1000

/** Digits cut out of a number of the row, as 079-123 out of 079123: typed alike everywhere, they would be wrong. */
const repeatsDigits = (program: Program, row: RowTexts): boolean =>
  program
    .flatMap(segment => (typeof segment === 'string' ? (segment.match(/\p{N}{2,}/gu) ?? []) : []))
    .some(digits => Object.values(row).some(text => text.includes(digits)))

/** Null when the examples show no pattern. */
export function flashFill(
  book: Workbook,
  sheet: Sheet,
  calc: Evaluator,
  region: CellRange,
  col: number,
  header: boolean,
  hidden?: ReadonlySet<number>,
): FlashFilled | null {
  const sources: number[] = []
  for (let c = region.left; c <= region.right; c++) if (c !== col) sources.push(c)
  const examples: { r: number; row: RowTexts; text: string }[] = []
  const open: { r: number; row: RowTexts }[] = []
  for (let r = region.top + Number(header); r <= region.bottom; r++) {
    const row = Object.fromEntries(sources.map(c => [c, shownText(sheet, calc, r, c)]))
    const text = shownText(sheet, calc, r, col)
    if (text) examples.push({ r, row, text })
    else if (!hidden?.has(r) && !isFilled(sheet.cell(r, col)) && sources.some(c => row[c]))
      open.push({ r, row })
  }
  if (!examples.length || !open.length || examples[0].text.length > LONGEST_EXAMPLE) return null
  const [first] = examples
  const program = programs(first.row, first.text, sources).find(
    each =>
      examples.every(({ row, text }) => runProgram(each, row) === text) && !repeatsDigits(each, first.row),
  )
  if (!program) return null
  // Read as typed, a telephone number would lose its leading zero.
  const asText = examples.every(({ r }) => typeof calc.value(sheet, r, col) === 'string')
  const shown = sheet.cell(examples[0].r, col)?.s?.fmt
  book.needRoom(open.length)
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (const { r, row } of open) {
    const text = runProgram(program, row)
    if (!text) continue
    writes.keys.push(key(r, col))
    writes.records.push(clean(entryToCell(asText ? `'${text}` : text, sheet.cell(r, col), { above: shown })))
  }
  book.setAllowedCells(writes)
  const count = open.filter(({ r }) => isFilled(sheet.cell(r, col))).length
  return { count, range: { top: open[0].r, left: col, bottom: open.at(-1)!.r, right: col } }
}

// Typing aids: what was typed around a cell before, and where the caret stands in a formula.

import { cellOrder } from '../../../../common/textOrder'
import type { Evaluator } from './evaluator'
import { isGroupTotal } from './lists/groupTotals'
import { headingsIn } from './lists/headings'
import { dataRows } from './lists/tables'
import { MAX_ROWS } from './records'
import { isSignedFormula } from './references'
import { isFilled } from './regions'
import type { Sheet } from './workbook'

type Values = Pick<Evaluator, 'value'>

/** Rows looked at above and below a cell. */
const REACH = 5000

/** The row under the headings of a column's block. A single column does not tell whether it has one. */
function firstRecord(sheet: Sheet, calc: Values, c: number, top: number, bottom: number): number {
  let [left, right] = [c, c]
  while (isFilled(sheet.cell(top, left - 1))) left--
  while (isFilled(sheet.cell(top, right + 1))) right++
  if (left === right) return top
  const columns = Array.from({ length: right - left + 1 }, (_, i) => left + i)
  // A column that was begun in the midst of a list has a record there. Above headings there is a title at most.
  if (columns.filter(other => isFilled(sheet.cell(top - 1, other))).length > 1) return top
  const beside = columns.filter(other => other !== c)
  // Whoever types column by column has only the headings of the others yet.
  const isHeadingAlone = (other: number) =>
    typeof sheet.cell(top, other)?.v === 'string' && !isFilled(sheet.cell(top + 1, other))
  if (beside.every(isHeadingAlone)) return top + 1
  const headings = headingsIn(sheet, calc, { top, left, bottom, right })
  return headings && !headings.isUnsure ? headings.last + 1 : top
}

/** The other texts of the column's block around a cell, each once, sorted. Headings and labels of totals are no entries. */
export function entriesAround(sheet: Sheet, calc: Values, r: number, c: number): string[] {
  const found: { row: number; text: string }[] = []
  const table = sheet.tableAt(r, c)
  const records = table && dataRows(table[1])
  const columns = { top: 0, left: 0, bottom: MAX_ROWS - 1, right: sheet.usedEnd().col }
  const ends = [r, r]
  for (const [end, step] of [-1, 1].entries()) {
    for (let i = 1; i <= REACH; i++) {
      const row = r + step * i
      const isBeside = records && (row < records.top || row > records.bottom)
      const cell = isBeside || row < 0 || row >= MAX_ROWS ? undefined : sheet.cell(row, c)
      if (!isFilled(cell)) break
      ends[end] = row
      const { v } = cell!
      if (typeof v === 'string' && v && !isGroupTotal(sheet, columns, row)) found.push({ row, text: v })
    }
  }
  const first = records ? records.top : firstRecord(sheet, calc, c, ends[0], ends[1])
  const texts = new Map(found.filter(({ row }) => row >= first).map(({ text }) => [text.toLowerCase(), text]))
  return [...texts.values()].sort(cellOrder())
}

export interface CaretCall {
  name: string
  /** The argument that the caret is in, counted from 0. */
  arg: number
}

/** The function whose arguments are being typed, or null. */
export function calledFunction(text: string, caret: number): CaretCall | null {
  const open: CaretCall[] = []
  let word = ''
  let inText = false
  for (const char of text.slice(0, caret)) {
    if (char === '"') inText = !inText
    if (inText || char === '"') continue
    if (/[\p{L}\p{N}_.]/u.test(char)) {
      word += char
      continue
    }
    if (char === '(') open.push({ name: word.toUpperCase(), arg: 0 })
    else if (char === ')') open.pop()
    else if (/[,;،؛]/.test(char) && open.length) open.at(-1)!.arg++
    word = ''
  }
  return open.findLast(call => call.name) ?? null
}

export interface TypedWord {
  start: number
  word: string
}

/** Whether a formula that has come so far stands inside a text in quotes. */
export const isInText = (before: string): boolean => before.split('"').length % 2 === 0

/** A sign before a reference begins a formula, as on a number pad: "+B5*2", "-B5". */
export function signedFormula(text: string, isName: (name: string) => boolean): string {
  if (!isSignedFormula(text, isName)) return text
  return `=${text.replace(/^\+/, '')}`
}

/** The word that a list of functions and names can complete, or null. */
export function formulaWord(text: string, caret: number): TypedWord | null {
  if (!text.startsWith('=')) return null
  const before = text.slice(0, caret)
  if (isInText(before)) return null
  const word = /[\p{L}_][\p{L}\p{N}_.]*$/u.exec(before)
  // After "!" stands a cell of another sheet, after "[" a column of a table, after "$" and "B:" one of the sheet.
  if (!word || /(?:[![$]|(?<![\p{L}\p{N}_.])[a-z]{1,3}:)$/iu.test(before.slice(0, word.index))) return null
  return { start: word.index, word: word[0] }
}

// Testing: workbooks made from rows of values, with their evaluators, and one that knows only what is typed.

import * as Y from 'yjs'
import { Calc } from '../calc/calc'
import { key } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import type { CellRecord } from '../model/records'
import type { Overruled } from '../model/together/contested'
import { type Sheet, Workbook } from '../model/workbook'

export type Typed = CellRecord['v'] | CellRecord | null

const evaluators = new WeakMap<Y.Doc, Calc>()

/** The evaluator of whichever workbook of `bookOf` a sheet belongs to. */
export const CALC: Evaluator = {
  value: (sheet, r, c) => evaluators.get(sheet.map.doc!)!.value(sheet, r, c),
  evalAt: (formula, sheet, r, c) => evaluators.get(sheet.map.doc!)!.evalAt(formula, sheet, r, c),
  resolve: (text, here) => evaluators.get(here.map.doc!)!.resolve(text, here),
  missing: (formula, sheet, r, c) => evaluators.get(sheet.map.doc!)!.missing(formula, sheet, r, c),
  isSpilled: (sheet, r, c) => evaluators.get(sheet.map.doc!)!.isSpilled(sheet, r, c),
}

/** A workbook with one sheet named Sheet1; texts that begin with "=" are formulas. */
export function bookOf(rows: readonly (readonly Typed[])[] = []): { book: Workbook; sheet: Sheet } {
  const book = new Workbook(new Y.Doc())
  book.ensureSheet('Sheet1')
  const [sheet] = book.sheets()
  book.ydoc.transact(() => put(book, sheet, rows), 'seed')
  evaluators.set(book.ydoc, new Calc(book))
  return { book, sheet }
}

export function put(
  book: Workbook,
  sheet: Sheet,
  rows: readonly (readonly Typed[])[],
  top = 0,
  left = 0,
): void {
  book.transact(() => {
    rows.forEach((row, r) => {
      row.forEach((typed, c) => {
        if (typed !== null && typed !== undefined) book.setCell(sheet, top + r, left + c, record(typed))
      })
    })
  })
}

function record(typed: NonNullable<Typed>): CellRecord {
  if (typeof typed === 'object') return typed
  return typeof typed === 'string' && typed.startsWith('=') ? { f: typed } : { v: typed }
}

/** What is stored from A1 to the last used cell: formulas and values, null for none. */
export function typedIn(sheet: Sheet): (CellRecord['v'] | null)[][] {
  const end = sheet.usedEnd()
  return Array.from({ length: end.row + 1 }, (_, r) =>
    Array.from({ length: end.col + 1 }, (_, c) => {
      const cell = sheet.cells.get(key(r, c))
      return cell?.f ?? cell?.v ?? null
    }),
  )
}

export const TYPED_VALUES: Evaluator = {
  value: (sheet, r, c) => sheet.cell(r, c)?.v ?? null,
  evalAt: () => null,
  resolve: () => ({ message: '#REF!' }),
  missing: () => 0,
  isSpilled: () => false,
}

/** Of what gave way, that which was written in this window: the other's word is told as well. */
export const ownLost = (cells: readonly Overruled[]): Overruled[] => cells.filter(({ isTheirs }) => !isTheirs)

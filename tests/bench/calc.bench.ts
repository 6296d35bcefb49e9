// The formula engine under load: a large workbook opened and edited, lookups over long lists, running balances.

import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc/calc'
import { cellName, key } from '../../src/renderer/src/sheet/model/address'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import type { CellRecord } from '../../src/renderer/src/sheet/model/records'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import type { Typed } from '../../src/renderer/src/sheet/testing/books'
import { FORMULAS, largeSheet, median, ROWS } from './largeWorkbook'

interface Measured {
  name: string
  value: number
  unit: string
  wanted: string
}

/**
 * Turns rows of typed values into a workbook with one sheet: a text that starts with "=" becomes a
 * formula, and anything else is stored as a value.
 */
function bookOf(rows: readonly (readonly Typed[])[]): Workbook {
  const cells: Record<string, CellRecord> = {}
  rows.forEach((row, r) => {
    row.forEach((value, c) => {
      // An empty place gets no record at all, so a null in a row only moves the values after it
      // one column on.
      if (value === null || value === undefined) return
      const isFormula = typeof value === 'string' && value.startsWith('=')
      cells[key(r, c)] = isFormula ? { f: value } : { v: value as string | number }
    })
  })
  const book = new Workbook(new Y.Doc())
  loadBookData(book, { sheets: [{ name: 'Sheet1', cells }] }, 'seed')
  return book
}

/**
 * Only for work that is done when it returns: of an async function this would time no more than
 * the part up to its first await.
 */
function seconds(run: () => void): number {
  const started = performance.now()
  run()
  return (performance.now() - started) / 1000
}

/** Reads a column of results, as opening, saving or scrolling to the end does. */
function readColumn(calc: Calc, book: Workbook, c: number, from = 0, to = ROWS): void {
  const [sheet] = book.sheets()
  for (let r = from; r < to; r++) calc.value(sheet, r, c)
}

function opening(rows: readonly (readonly Typed[])[]): Measured[] {
  const book = bookOf(rows)
  const [sheet] = book.sheets()
  // Encoded once and outside the clock, so the three openings start from the same bytes.
  const state = Y.encodeStateAsUpdate(book.ydoc)
  // Each round has its own document, workbook and engine, so no result is carried over from the
  // round before. The clock covers applying the update, building the workbook and reading the
  // column of formulas.
  const opened = [0, 1, 2].map(() =>
    seconds(() => {
      const doc = new Y.Doc()
      Y.applyUpdate(doc, state)
      const copy = new Workbook(doc)
      readColumn(new Calc(copy), copy, FORMULAS)
    }),
  )
  // The whole column is calculated before the first edit, so the edits meet a finished workbook
  // and do not pay for the first calculation.
  const calc = new Calc(book)
  readColumn(calc, book, FORMULAS)
  // Each edit writes another number to row 60, column 1, which lies inside the view that is read
  // afterwards. Both times are added, so the figure holds the cost whether the engine works at the
  // edit or at the next read.
  const edits = Array.from({ length: 41 }, (_, i) => {
    const typed = seconds(() => book.setCell(sheet, 60, 1, { v: i }))
    return typed + seconds(() => readView(calc, book))
  })
  return [
    {
      name: '200,000 cells with 20,000 formulas: a stored document opened and calculated',
      value: median(opened),
      unit: 's',
      wanted: 'under 2.3 s',
    },
    {
      name: 'an edit there, and the 1,500 cells in view',
      value: median(edits) * 1000,
      unit: 'ms',
      wanted: 'under 16 ms',
    },
  ]
}

function readView(calc: Calc, book: Workbook): void {
  const [sheet] = book.sheets()
  // 150 rows of 10 columns are the 1,500 cells that the figure names.
  for (let r = 50; r < 200; r++) for (let c = 0; c < 10; c++) calc.value(sheet, r, c)
}

const LONG = 100_000

function lookups(): Measured[] {
  // 7919 is prime and does not divide 100,000, so the keys are all different and out of order: k0,
  // k7919, k15838 and so on. The second column has only the 977 values from 0 to 976, so each of
  // them comes about a hundred times.
  const list: Typed[][] = Array.from({ length: LONG }, (_, r) => [`k${(r * 7919) % LONG}`, (r * 31) % 977, r])
  const kinds = {
    // The remainder keeps the wanted number among the values of column B, so each of these
    // formulas has rows to add.
    SUMIF: (n: number) => `=SUMIF(B1:B${LONG},${n % 977},C1:C${LONG})`,
    'SUMIF of texts': (n: number) => `=SUMIF(A1:A${LONG},"k${n}",C1:C${LONG})`,
    'SUMIF by size': (n: number) => `=SUMIF(B1:B${LONG},">${n % 977}",C1:C${LONG})`,
    // The rows with formulas end at 999, and 999 * 91 = 90,909 is still below 100,000, so each key
    // is in the list. In the next kind the added .5 rules out an exact match, because column B
    // holds whole numbers.
    XLOOKUP: (n: number) => `=XLOOKUP("k${n * 91}",A1:A${LONG},C1:C${LONG})`,
    'XLOOKUP of the next smaller': (n: number) => `=XLOOKUP(${n % 977}.5,B1:B${LONG},C1:C${LONG},,-1)`,
  }
  return Object.entries(kinds).map(([name, formula]) => {
    // The null leaves column 3 empty, so the formula stands in column 4, the one that is read
    // below, and outside the columns it looks through.
    const book = bookOf(list.map((row, r) => (r < 1000 ? [...row, null, formula(r)] : row)))
    const calc = new Calc(book)
    // Whatever the engine puts off until its first read is done here, before the clock starts.
    calc.value(book.sheets()[0], 0, 0)
    const value = seconds(() => readColumn(calc, book, 4, 0, 1000))
    return { name: `1,000 ${name} over 100,000 rows`, value, unit: 's', wanted: 'under 1 s' }
  })
}

function balances(): Measured[] {
  // Rows count from 0 here and from 1 in a formula, so `C${r}` is the cell above: r = 1 gives
  // =C1+A2-B2. The first row has nothing above it and starts the chain.
  const kinds = {
    'running balance over 100,000 rows, from its end': (r: number) =>
      r ? `=C${r}+A${r + 1}-B${r + 1}` : '=A1-B1',
    'the same by SUM from the first row on': (r: number) => `=SUM(A$1:A${r + 1})`,
  }
  return Object.entries(kinds).map(([name, formula]) => {
    const book = bookOf(Array.from({ length: LONG }, (_, r) => [r % 97, r % 89, formula(r)]))
    const [sheet] = book.sheets()
    const calc = new Calc(book)
    const value = seconds(() => {
      // From the last row up, so in the chained kind the very first read depends on all the rows
      // above it. Read from the top, each cell would find the one before it already calculated.
      for (let r = LONG - 1; r >= 0; r--) calc.value(sheet, r, 2)
    })
    // An error in place of a number may come quickly, and its time would then pass for a good
    // figure.
    if (typeof calc.value(sheet, LONG - 1, 2) !== 'number')
      throw new Error(`${cellName(LONG - 1, 2)} has no number`)
    return { name, value, unit: 's', wanted: 'under 1 s' }
  })
}

export async function run(): Promise<Measured[]> {
  return [...opening(largeSheet()), ...lookups(), ...balances()]
}

/*
 * Random edits change a small workbook step by step, and a long-lived evaluator must agree with
 * one built afresh from the same cells. `changing` makes the edits and calls the check of each
 * test after those that bring no circle. The first test compares plain results; the second
 * compares values assumed through `withValues` with the same values really typed. Both read
 * results as texts through `shown`, and all choices come from seeded generators, so a failing seed
 * can be run again.
 */
import { expect, test } from 'vitest'
import { setNames } from '../model/names'
import type { Sheet, Workbook } from '../model/workbook'
import { bookOf } from '../testing/books'
import { Calc } from './calc'
import { isError } from './values'

/** Numbers in [0, 1) that are the same in every run. */
function randomFrom(seed: number): () => number {
  let state = seed
  return () => {
    // The product can pass 2 ** 53 and lose its low bits, but doubles round alike in every run, so
    // the sequence still repeats.
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31
    return state / 2 ** 31
  }
}

const ROWS = 12
const COLS = 6

/** What may be typed: values and formulas over the same few cells, also such that cover others or go in circles. */
function typedAt(random: () => number): { v: number | string } | { f: string } | null {
  const int = (n: number) => Math.floor(random() * n)
  const cell = () => `${'ABCDEF'[int(COLS)]}${1 + int(ROWS)}`
  const range = () => `${cell()}:${cell()}`
  const column = () => 'ABCDEF'[int(COLS)]
  // These are functions so that only the chosen formula draws random numbers. Another number or
  // order of draws changes all that follows under the same seed.
  const formulas = [
    () => `=${cell()}+1`,
    () => `=SUM(${range()})`,
    () => `=IF(${cell()}>3,${cell()},${cell()}*2)`,
    () => `=SUMIF(${range()},">2")`,
    () => `=COUNT(${column()}:${column()})`,
    () => `=OFFSET(A1,${int(4)},${cell()})`,
    () => `=INDIRECT("B"&(1+MOD(${cell()},9)))`,
    () => `=SEQUENCE(${1 + int(3)},${1 + int(2)},${cell()})`,
    () => `=Rate*${cell()}`,
    () => `=${cell()}:${cell()}`,
    () => `=XLOOKUP(${cell()},A1:A12,B1:B12,0)`,
    () => `=MAX(Sheet2!A1:A3)+${cell()}`,
  ]
  // One draw picks the kind: 15% empty the cell, 40% give a number from 0 to 8, 5% a text and 40%
  // a formula.
  const kind = random()
  if (kind < 0.15) return null
  if (kind < 0.55) return { v: int(9) }
  if (kind < 0.6) return { v: 'text' }
  return { f: formulas[int(formulas.length)]() }
}

function shown(calc: Calc, sheet: Sheet): string[] {
  return Array.from({ length: ROWS * COLS }, (_, i) => {
    // Row by row: i = 8 is row 1, column 2, which is C2.
    const value = calc.value(sheet, Math.floor(i / COLS), i % COLS)
    return isError(value) ? value.message : String(value)
  })
}

/** Circles have no right answer: what they give depends on where the question began. */
function hasCircle(book: Workbook, sheet: Sheet): boolean {
  const calc = new Calc(book)
  // The circles are counted while cells are calculated, so all must be asked for before the
  // counter is read.
  shown(calc, sheet)
  calc.close()
  // biome-ignore lint/complexity/useLiteralKeys: only a test looks there
  return calc['engine']['circles'] > 0
}

const SEEDS = Array.from({ length: Number(process.env.SEEDS ?? 40) }, (_, seed) => seed + 1)

/** A workbook that changes step by step; circles are taken back at once. */
function changing(
  seed: number,
  steps: number,
  check: (calc: Calc, book: Workbook, log: string) => void,
): void {
  const random = randomFrom(seed * 7919)
  const { book, sheet } = bookOf()
  const other = book.sheet(book.addSheet('Sheet2'))!
  setNames(book, { Rate: { ref: '=Sheet1!$C$3' } })
  // Made once before the first edit and kept, so it has to follow each change, also those taken
  // back.
  const calc = new Calc(book)
  const log: string[] = []
  for (let step = 0; step < steps; step++) {
    const r = Math.floor(random() * ROWS)
    const c = Math.floor(random() * COLS)
    const record = typedAt(random)
    const target = random() < 0.1 ? other : sheet
    const before = target.cell(r, c) ?? null
    book.setCell(target, r, c, record)
    if (hasCircle(book, sheet)) {
      book.setCell(target, r, c, before)
      continue
    }
    // Only edits that stay are logged, such as Sheet2 C2 {"v":5}, so the log retells how the
    // workbook came about.
    log.push(`${target.name} ${'ABCDEF'[c]}${r + 1} ${JSON.stringify(record)}`)
    check(calc, book, log.join('\n'))
  }
}

test.each(SEEDS)('after every change the results are those of a new evaluator, with seed %i', seed => {
  changing(seed, 40, (calc, book, log) => {
    const [sheet] = book.sheets()
    const fresh = new Calc(book)
    expect(shown(calc, sheet), log).toEqual(shown(fresh, sheet))
    fresh.close()
  })
})

test.each(SEEDS)('assumed values give what typed ones would, and leave no trace, with seed %i', seed => {
  // A generator of its own leaves the sequence of edits in `changing` undisturbed.
  const random = randomFrom(seed)
  changing(seed + 1000, 25, (calc, book, log) => {
    const [sheet] = book.sheets()
    const [r, c] = [Math.floor(random() * ROWS), Math.floor(random() * COLS)]
    const before = sheet.cell(r, c) ?? null
    const plain = shown(calc, sheet)
    book.setCell(sheet, r, c, { v: 7 })
    const isCircle = hasCircle(book, sheet)
    const typed = new Calc(book)
    const wanted = shown(typed, sheet)
    typed.close()
    // Restored before the early return, as later steps build on this workbook.
    book.setCell(sheet, r, c, before)
    if (isCircle) return
    shown(calc, sheet)
    // Keys count rows and columns from 0: C2 ends in "!1,2".
    const assumed = calc.withValues(new Map([[`${sheet.id}!${r},${c}`, 7]]))
    const note = `${log}\nassumed ${'ABCDEF'[c]}${r + 1}`
    expect(shown(assumed, sheet), note).toEqual(wanted)
    expect(shown(calc, sheet), note).toEqual(plain)
  })
})

// The table of reference formulas, read from its file, and the values that LibreOffice gave them.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Typed } from '../books'
import { CELLS, FORMULA_COLUMN } from './cells'

export interface ReferenceCase {
  formula: string
  /** Counted from 0. */
  row: number
  /** The value that is right here, where it is not the reference's. */
  own?: string
  why?: string
}

export type Known = Record<string, string | number | boolean>

export const KNOWN_FILE = join(import.meta.dirname, 'values.data.json')

export function readTable(): ReferenceCase[] {
  const lines = readFileSync(join(import.meta.dirname, 'formulas.txt'), 'utf8').split('\n')
  return lines
    .filter(line => line.startsWith('='))
    .map((line, row) => {
      const [formula, rest] = line.split(' => ', 2)
      if (rest === undefined) return { formula, row }
      const mark = rest.lastIndexOf('-- ')
      return { formula, row, own: rest.slice(0, mark).replace(/ $/, ''), why: rest.slice(mark + 3) }
    })
}

export const readKnown = (): Known => JSON.parse(readFileSync(KNOWN_FILE, 'utf8'))

/** The reference cells, with each formula in its row of the last column. */
export function rowsOf(table: readonly ReferenceCase[]): Typed[][] {
  const rows: Typed[][] = table.map(({ formula, row }) => {
    const cells: Typed[] = [...(CELLS[row] ?? [])]
    while (cells.length < FORMULA_COLUMN) cells.push(null)
    return [...cells, formula]
  })
  return rows
}

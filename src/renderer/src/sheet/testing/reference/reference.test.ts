/*
 * Checks the formulas of the table against kept values of LibreOffice, in several time zones. On
 * loading, the table is read and the kept values are taken from their file, or asked for anew if a
 * formula is missing there and LibreOffice is installed. Each zone then gets a book and a
 * calculator of its own, whose results are compared row by row. A value of the table's own goes
 * before the reference's. Two more tests look at the table itself: that it covers the functions on
 * offer, and gives a reason for each value of its own.
 */
import { writeFileSync } from 'node:fs'
import { afterAll, describe, expect, test } from 'vitest'
import { Calc } from '../../calc/calc'
import { FUNCTION_NAMES } from '../../calc/functionNames'
import { isError, toText } from '../../calc/values'
import { cellName } from '../../model/address'
import { bookOf } from '../books'
import { FORMULA_COLUMN } from './cells'
import { calculated, isInstalled, workbookFile } from './libreOffice'
import { KNOWN_FILE, type Known, type ReferenceCase, readKnown, readTable, rowsOf } from './table'

const table = readTable()

/** What the reference gave is kept in a file; when the table has changed it is asked again. */
async function referenceValues(): Promise<Known> {
  const known = readKnown()
  // Only missing formulas count, so a change to the cells they read does not lead to a new run.
  const isComplete = table.every(({ formula }) => formula in known)
  if (isComplete || !(await isInstalled())) return known
  const cells = await calculated(workbookFile(rowsOf(table)))
  const values = table.map(({ formula, row }) => [formula, cells.get(cellName(row, FORMULA_COLUMN)) ?? ''])
  // The file is written whole, so formulas that have left the table leave it too.
  writeFileSync(KNOWN_FILE, `${JSON.stringify(Object.fromEntries(values), null, 1)}\n`)
  return Object.fromEntries(values)
}
const known = await referenceValues()

/** Results of the whole table in a time zone, errors as their texts. */
function resultsIn(zone: string): (string | number | boolean)[] {
  // Set before the book is built, so that all dates in it are read and worked out in this zone.
  process.env.TZ = zone
  const { book, sheet } = bookOf(rowsOf(table))
  const calc = new Calc(book)
  const results = table.map(({ row }) => {
    const value = calc.value(sheet, row, FORMULA_COLUMN)
    return isError(value) ? value.message : ((value ?? '') as string | number | boolean)
  })
  calc.close()
  return results
}

function isSame(ours: string | number | boolean, wanted: string | number | boolean): boolean {
  // The reference keeps truth values as numbers.
  if (typeof ours === 'boolean' && typeof wanted === 'number') return Number(ours) === wanted
  // A wanted value may be a number in the form of a text, as those of the table are. Where either
  // side is no number, both are compared as texts.
  if (typeof ours !== 'number' || wanted === '' || !Number.isFinite(Number(wanted)))
    return toText(ours) === toText(wanted)
  // The difference may be a billionth of the wanted value, but 1e-12 is allowed near 0: at 1000 it
  // is 0.000001.
  return Math.abs(ours - Number(wanted)) <= 1e-9 * Math.max(1e-3, Math.abs(Number(wanted)))
}

const wantedOf = ({ formula, own }: ReferenceCase) => own ?? known[formula]

const zone = process.env.TZ
afterAll(() => {
  process.env.TZ = zone
})

describe('the table of formulas', () => {
  // One zone without an offset, one east of it, and one west with half an hour in its offset and
  // with summer time. The wanted values are the same for all.
  test.each(['UTC', 'Asia/Riyadh', 'America/St_Johns'])('agrees with the reference in %s', place => {
    const results = resultsIn(place)
    // A formula without a kept value is passed over, even if the table has a value of its own for
    // it.
    const different = table.flatMap((each, i) =>
      each.formula in known && !isSame(results[i], wantedOf(each))
        ? [`${each.formula} gives ${results[i]}, not ${wantedOf(each)}`]
        : [],
    )
    expect(different).toEqual([])
  })

  test('holds every function that is offered', () => {
    const text = table.map(({ formula }) => formula).join('\n')
    // A name counts before "(", and also before ")" or ",", where a function is handed over
    // without being called. Cell names such as A1 get in too, but only offered names are looked
    // up.
    const called = new Set(text.match(/[A-Z][A-Z0-9.]*(?=[(),])/g))
    expect(FUNCTION_NAMES.filter(name => !called.has(name))).toEqual([])
  })

  test('says why wherever it wants another value', () => {
    expect(table.filter(({ own, why }) => own !== undefined && !why)).toEqual([])
  })
})

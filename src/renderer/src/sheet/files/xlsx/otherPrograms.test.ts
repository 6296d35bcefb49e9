// Workbooks of other programs: each opens or is refused, and its formulas come to the values that it was saved with.

import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { ArchiveError, attribute, childrenNamed, openArchive } from '../../../office'
import { openedByStandardPassword } from '../../../office/standardPassword'
import { Calc } from '../../calc/calc'
import { cellName, inRange, parseRange } from '../../model/address'
import { loadBookData } from '../../model/bookData'
import type { CellRange } from '../../model/records'
import { type Sheet, Workbook } from '../../model/workbook'
import { FileError } from '../records'
import { readXlsx } from '.'
import { first, Parts } from './parts'
import { type FileCell, readSheetData } from './sheetData'
import { readStrings } from './strings'
import { scalarOf } from './values'

const SHARED = resolve(import.meta.dirname, '../../../../../../../shared/files')
const folderOf = (name: string) => join(SHARED, name.endsWith('.xlsm') ? 'xlsm' : 'xlsx')
const files = existsSync(SHARED)
  ? ['xlsx', 'xlsm'].flatMap(folder => readdirSync(join(SHARED, folder)).sort())
  : []

const REFUSED: Readonly<Record<string, string>> = {
  '54764-2.xlsx': 'invalid', // an XML bomb
  'poc-xmlbomb.xlsx': 'invalid',
  'poc-xmlbomb-empty.xlsx': 'invalid',
  'invalid.xlsx': 'not a spreadsheet', // a letter under another name
  'extenxls_pwd123.xlsx': 'encrypted',
  'clusterfuzz-testcase-minimized-POIFuzzer-5040805309710336.xlsx': 'damaged',
  'clusterfuzz-testcase-minimized-POIXSSFFuzzer-4828727001088000.xlsx': 'damaged',
  'clusterfuzz-testcase-minimized-POIXSSFFuzzer-5185049589579776.xlsx': 'damaged',
  'clusterfuzz-testcase-minimized-POIXSSFFuzzer-6123461607817216.xlsx': 'not_zip',
  'clusterfuzz-testcase-minimized-XLSX2CSVFuzzer-5542865479270400.xlsx': 'not_zip',
  'clusterfuzz-testcase-minimized-XLSX2CSVFuzzer-5636439151607808.xlsx': 'not_zip',
  'clusterfuzz-testcase-minimized-XLSX2CSVFuzzer-6504225896792064.xlsx': 'damaged',
}

const EVERYTHING = 'FormulaEvalTestData_Copy.xlsx'

/** Formulas whose results differ from the stored ones, and why. */
const DIFFERENT: readonly (readonly [file: string, formulas: RegExp, why: string])[] = [
  ['56574.xlsx', /TODAY/, 'the date of today'],
  ['56688_4.xlsx', /TODAY|DATE_CELL/, 'the date of today'],
  ['47804.xlsx', /CELL\("width"/, 'the width counts the margins of the cell too'],
  ['DateFormatNumberTests.xlsx', /TEXT/, 'days counted from 1904 in cells that show plain numbers'],
  ['xlookup.xlsx', /XLOOKUP/, 'halving a list that is in no order'],
  ['NumberFormatTests.xlsx', /TEXT/, 'fractions and thousands in formats that no one writes'],
  ['DateFormatTests.xlsx', /TEXT/, '"a/p" in place of "am/pm"'],
  ['ElapsedFormatTests.xlsx', /TEXT/, 'the same unit twice in one format'],
  [EVERYTHING, /[VH]?LOOKUP\(.*(?:534|"STRING"|"DOUBLE")/, 'halving a list that is in no order'],
  [EVERYTHING, /^=DATE\(1900/, '29 February 1900, which there was not'],
  [EVERYTHING, /ADDRESS/, 'a sheet name in quotes that it could do without'],
  [EVERYTHING, /^=SUMX|^=SUMPRODUCT|^=MODE/, 'texts where numbers belong, and no pair of numbers at all'],
]

const ignore = () => undefined

interface Stored {
  r: number
  c: number
  formula: string
  value: string | number | boolean
}

/** What the file holds for every cell with a formula, and for those that an array formula fills. */
function storedValues(parts: Parts, main: string, index: number): Stored[] {
  const strings = parts.partOf(main, 'sharedStrings')
  const context = {
    strings: readStrings(strings ? parts.archive.bytes(strings) : undefined),
    dayShift: 0,
    isDate: () => false,
    isMoment: () => false,
  }
  const tabs = childrenNamed(first(parts.tree(main), 'sheets'), 'sheet')
  const sheets = tabs.flatMap(tab => {
    const target = parts.related(main).find(each => each.id === attribute(tab, 'id'))
    return target && /^(?:work|chart)sheet$/.test(target.kind) ? [target.target] : []
  })
  const blocks: CellRange[] = []
  const stored: Stored[] = []
  readSheetData(parts.bytes(sheets[index]), {
    row: ignore,
    part: ignore,
    cell(cell: FileCell) {
      const { r, c, formula, attributes } = cell
      if (attributes.t === 'array' && attributes.ref) blocks.push(parseRange(attributes.ref)!)
      if (formula === undefined && !blocks.some(block => inRange(block, r, c))) return
      const value = scalarOf(cell, context)
      if (value !== undefined) stored.push({ r, c, formula: formula ?? '', value })
    },
  })
  return stored
}

function isSame(ours: unknown, stored: string | number | boolean): boolean {
  if (ours === stored) return true
  if (ours === null) return stored === 0 || stored === ''
  if (typeof ours !== 'number' || typeof stored !== 'number') return false
  const size = Math.max(1, Math.abs(ours), Math.abs(stored))
  return Math.abs(ours - stored) <= 1e-8 * size
}

/** Days of workbooks that count from 1904 stand 1462 higher here. */
const isShifted = (ours: unknown, stored: unknown) =>
  typeof ours === 'number' && ours - Number(stored) === 1462

async function differences(name: string): Promise<{ formulas: number; found: string[] }> {
  const file = readFileSync(join(folderOf(name), name))
  const { book: data } = await readXlsx(file)
  const bytes = (await openedByStandardPassword(file)) ?? file
  const parts = new Parts(openArchive(bytes))
  const main = parts.partOf('', 'officeDocument', 'xl/workbook.xml')!
  const is1904 = /^(?:1|true)$/.test(attribute(first(parts.tree(main), 'workbookPr'), 'date1904'))
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  const found: string[] = []
  let formulas = 0
  book.sheets().forEach((sheet: Sheet, i) => {
    for (const { r, c, value } of storedValues(parts, main, i)) {
      formulas++
      const result = calc.value(sheet, r, c)
      const ours = typeof result === 'object' && result ? result.message : result
      if (isSame(ours, value) || (is1904 && isShifted(ours, value))) continue
      const text = sheet.cell(r, c)?.f ?? ''
      const isKnown = DIFFERENT.some(([file, pattern]) => file === name && pattern.test(text))
      if (!isKnown) found.push(`${name} ${sheet.name}!${cellName(r, c)} ${text} gives ${ours}, not ${value}`)
    }
  })
  calc.close()
  return { formulas, found }
}

describe.runIf(files.length)('workbooks of other programs', () => {
  let formulas = 0
  beforeAll(() => {
    vi.spyOn(console, 'warn').mockImplementation(ignore)
  })
  afterAll(() => {
    vi.restoreAllMocks()
    expect(formulas).toBeGreaterThan(18_000)
  })

  test.each(files)('%s', async name => {
    if (REFUSED[name]) {
      const error = await readXlsx(readFileSync(join(folderOf(name), name))).catch(reason => reason)
      expect(error instanceof FileError || error instanceof ArchiveError).toBe(true)
      expect(error.reason).toBe(REFUSED[name])
      return
    }
    const result = await differences(name)
    formulas += result.formulas
    expect(result.found).toEqual([])
  })
})

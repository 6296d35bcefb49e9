// A workbook file with its formulas worked out.

import '../lib/yjs'
import type { Results } from '../office/workbookRows'
import { readXlsx } from '../sheet/files'
import type { BookSheetData } from '../sheet/model/records'

const valuesOf = ({ cells = {} }: BookSheetData) =>
  Object.fromEntries(
    Object.entries(cells).flatMap(([k, { v, f }]) => {
      // `??` lets 0, false and an empty text count as results; only a missing `v` falls back to
      // `f` without its first character.
      const value = v ?? f?.slice(1) // an error
      return value === undefined ? [] : [[k, value]]
    }),
  )

/**
 * Answers the values of each sheet under its name, by cell key. A file that cannot be read rejects
 * the promise.
 */
export async function formulaResults(file: Uint8Array): Promise<Results> {
  const { book } = await readXlsx(file, { valuesOnly: true })
  return new Map(book.sheets.map(sheet => [sheet.name ?? '', valuesOf(sheet)]))
}

// Workbook files under load: a large one opened and calculated beside LibreOffice, and long delimited texts.

import * as Y from 'yjs'
import { Calc } from '../../src/renderer/src/sheet/calc/calc'
import { readCsv, readXlsx } from '../../src/renderer/src/sheet/files'
import { loadBookData } from '../../src/renderer/src/sheet/model/bookData'
import { Workbook } from '../../src/renderer/src/sheet/model/workbook'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { FORMULAS, largeSheet, median, processorTime, ROWS, WORDS, wantedOfOpening } from './largeWorkbook'

interface Measured {
  name: string
  value: number
  unit: string
  wanted: string
}

/**
 * Covers the whole way from bytes to results: reading the file, filling a new book, then asking
 * for the formula value in every row. Nothing is kept between calls, so each turn pays the full
 * cost.
 */
async function openAndCalculate(file: Uint8Array): Promise<void> {
  const { book: data } = await readXlsx(file)
  const book = new Workbook(new Y.Doc())
  loadBookData(book, data, 'seed')
  const calc = new Calc(book)
  const [sheet] = book.sheets()
  for (let r = 0; r < ROWS; r++) calc.value(sheet, r, FORMULAS)
  calc.close()
}

export async function run(): Promise<Measured[]> {
  // The file is made once, outside the measurement, and all three turns read the same bytes.
  const file = workbookFile(largeSheet(), 'single')
  const times: number[] = []
  // The turns are awaited one by one, so the processor time of one does not run into that of
  // another.
  for (let turn = 0; turn < 3; turn++) times.push(await processorTime(() => openAndCalculate(file)))
  // Row 5 has 5, the sixth word, 1.25 and the date. The third column goes from 0 to 244 in
  // quarters.
  const lines = Array.from({ length: 300_000 }, (_, r) => `${r},${WORDS[r % 7]},${(r % 977) / 4},2026-01-15`)
  const csv = new TextEncoder().encode(lines.join('\r\n'))
  // Joining and encoding the text are finished before this clock starts. Unlike the XLSX figure,
  // this is elapsed time from a single run.
  const started = performance.now()
  readCsv(csv)
  const read = (performance.now() - started) / 1000
  return [
    {
      name: 'an XLSX file of 200,000 cells with 20,000 formulas: opened and calculated, processor time',
      value: median(times),
      unit: 's',
      wanted: wantedOfOpening(),
    },
    {
      name: 'a CSV file of 300,000 rows: read',
      value: read,
      unit: 's',
      wanted: 'under 5 s',
    },
  ]
}

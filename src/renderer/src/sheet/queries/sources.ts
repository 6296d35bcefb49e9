// Sources: the rows of a range, a web address or a file, read afresh.

import type { FetchedText } from '../../../../bridge'
import { tr } from '../../i18n/words'
import { decodeText, readText } from '../../office'
import { parseRange, splitReference } from '../model/address'
import type { Evaluator } from '../model/evaluator'
import type { BookData, CellRange, QueryDef } from '../model/records'
import { shownFormat, shownText } from '../model/text/cellText'
import type { Sheet, Workbook } from '../model/workbook'
import {
  bookSheetRows,
  needSize,
  readDelimited,
  readHtmlTables,
  readJson,
  type SourceTable,
  storedText,
  type TextRows,
} from './readers'

/**
 * The way to everything outside the workbook. A null answer means failure, and the readers below
 * turn it into a message for the user.
 */
export interface SourceHost {
  fetchText(address: string): Promise<FetchedText | null>
  readDataFile(path: string): Promise<Uint8Array | null>
  /** With the results that the file stores in place of its formulas. */
  readWorkbook(bytes: Uint8Array): Promise<BookData>
}

/**
 * Range queries use the book and the evaluator, web and file queries only the host.
 */
export interface SourceContext {
  book: Workbook
  calc: Evaluator
  host: SourceHost
}

/**
 * Neither name nor target is asked for, so a query can be read before it has a place in a sheet.
 */
type Source = Pick<QueryDef, 'kind' | 'source' | 'steps' | 'rows'>

/**
 * Counts the rows below the first: a range of 200,000 rows gives 100,001, the rest being left out
 * without a message.
 */
const MOST_RANGE_ROWS = 100_000
const NO_TABLE = 'لم نجد جدولًا في هذه الصفحة.'
export const UNREADABLE_BOOK = 'قد يكون المصنف تالفًا أو محميًا بكلمة مرور.'

/** The cells that a range query reads; null for other queries, and when they are gone. */
export function sourceCells(
  book: Workbook,
  { kind, source }: Source,
): { sheet: Sheet; range: CellRange } | null {
  if (kind !== 'range') return null
  const named = splitReference(source.range ?? '')
  // A reference without a sheet name means the first sheet of the book, not the one that holds the
  // query.
  const sheet = named.sheet === null ? book.sheets()[0] : book.sheetByName(named.sheet)
  const range = parseRange(named.range)
  return sheet && range ? { sheet, range } : null
}

function readRange({ book, calc }: SourceContext, query: Source): TextRows {
  const cells = sourceCells(book, query)
  if (!cells) throw new Error(tr('النطاق غير موجود'))
  const { top, left, bottom, right } = book.clip(cells.sheet, cells.range)
  const [height, width] = [Math.min(bottom - top, MOST_RANGE_ROWS) + 1, right - left + 1]
  needSize(height, width)
  // Values that are objects are taken as shown, since storedText would only turn them into a
  // string. All others are taken whole: 46245 shown as d/m/yy gives 2026-08-11.
  const textAt = (r: number, c: number) => {
    const value = calc.value(cells.sheet, r, c)
    if (value !== null && typeof value === 'object') return shownText(cells.sheet, calc, r, c)
    return storedText(value, shownFormat(cells.sheet, calc, r, c))
  }
  return Array.from({ length: height }, (_, r) =>
    Array.from({ length: width }, (_, c) => textAt(top + r, left + c)),
  )
}

async function readWeb({ host }: SourceContext, { source }: Source): Promise<SourceTable[]> {
  const answer = await host.fetchText(source.url ?? '')
  if (!answer?.ok) throw new Error(tr('تعذّر جلب الصفحة. تأكد من الرابط والاتصال.'))
  const { type, text } = answer
  // The first character counts as well as the type, as servers may send JSON under another one.
  // This comes before the test for delimited text, so a plain text answer that begins with a brace
  // is read as JSON.
  if (/json/i.test(type) || /^\s*[[{]/.test(text)) return [{ rows: readJson(text) }]
  if (/csv|text\/plain/i.test(type)) return [readDelimited(text)]
  // Any other type is taken for a page.
  const tables = readHtmlTables(text)
  if (!tables.length) throw new Error(tr(NO_TABLE))
  return tables
}

async function readFile({ host }: SourceContext, { source }: Source): Promise<Uint8Array> {
  const bytes = await host.readDataFile(source.path ?? '')
  if (!bytes) throw new Error(tr('تعذّر قراءة الملف. ربما نُقل أو حُذف.'))
  return bytes
}

async function readSheet(context: SourceContext, query: Source): Promise<TextRows> {
  // The file is awaited before the catch is attached, so a missing file keeps its own message and
  // only a failure to open the workbook becomes this one.
  const { sheets } = await context.host.readWorkbook(await readFile(context, query)).catch(cause => {
    throw new Error(tr(UNREADABLE_BOOK), { cause })
  })
  // When no sheet has the stored name any more, the first one is read.
  return bookSheetRows(sheets.find(({ name }) => name === query.source.sheet) ?? sheets[0])
}

/**
 * The record type demands a reader for every kind, so a new kind does not compile without one.
 */
const READERS: Record<QueryDef['kind'], (context: SourceContext, query: Source) => Promise<SourceTable[]>> = {
  // The rows of a picture are kept in the query itself, so there is nothing to read afresh.
  picture: async (_, { rows = [] }) => [{ rows }],
  range: async (context, query) => [{ rows: readRange(context, query) }],
  web: readWeb,
  csv: async (context, query) => [readDelimited(readText(await readFile(context, query)))],
  json: async (context, query) => [{ rows: readJson(decodeText(await readFile(context, query))) }],
  xlsx: async (context, query) => [{ rows: await readSheet(context, query) }],
}

/** All tables of a web page; one for every other source. Fails with a message for the user. */
export async function loadTables(context: SourceContext, query: Source): Promise<SourceTable[]> {
  const tables = await READERS[query.kind](context, query)
  // The width is that of the widest row or the number of chosen columns, whichever is more: rows
  // of 2 and 3 cells with 5 chosen columns count as 5.
  for (const { rows } of tables)
    needSize(
      rows.length,
      rows.reduce((most, row) => Math.max(most, row.length), query.steps.cols?.length ?? 0),
    )
  return tables
}

export async function loadTable(context: SourceContext, query: Source): Promise<SourceTable> {
  // A stored table number counts only for web pages. If the page now has fewer tables, nothing
  // stands at that index, and the user is told so.
  const table = (await loadTables(context, query))[query.kind === 'web' ? (query.source.table ?? 0) : 0]
  if (!table) throw new Error(tr(NO_TABLE))
  return table
}

// Loading: a query is read, shaped and written. One that fails leaves the workbook as it was.

import { tr, trWith } from '../../i18n/words'
import { reapplyFilters } from '../model/lists/filteredRows'
import { reorderRows } from '../model/lists/sorting'
import { dataRows } from '../model/lists/tables'
import { OBSTACLES, outputObstacle } from '../model/outputs'
import { sameValue } from '../model/plain'
import { type CellRange, MAX_ROWS, type QueryDef } from '../model/records'
import { mannersOf } from '../model/text/typedFields'
import type { Sheet, Workbook } from '../model/workbook'
import { blockOf, tableOf } from './block'
import { addedRows, contentsOf, recordsOf } from './contents'
import { earlierHeadings } from './earlierHeadings'
import { areaOf, type Output, ownAreaOf, tailOf, writeOutput } from './output'
import { layOut } from './ownColumns'
import { tooLarge } from './readers'
import { rememberAddress } from './recent'
import { loadTable, type SourceContext, sourceCells } from './sources'
import { applySteps, followHeadings, titlesOf } from './steps'
import { type QueryDraft, queryOf, saveQuery } from './store'
import { tableRows } from './titleRows'

type Target = QueryDef['target']

export interface QueryContext extends SourceContext {
  /** Runs a change of about `size` cells as one step, or not at all. */
  step<T>(size: number, change: () => T): T | undefined | Promise<T | undefined>
}

export interface Loaded {
  /** Without the titles. */
  rows: number
}

const NO_SHEET = 'ورقة الاستعلام غير موجودة'
const STEPS_GONE =
  'خطوات الاستعلام تحتاج إلى أعمدة لم تعد تصل من المصدر: {0}. لم يتغيّر شيء. حرّر الاستعلام وصحّح خطواته ثم حمّله.'

type Result = Pick<Output, 'rows' | 'manners'> & Pick<QueryDef, 'headings'>

const widthOf = ({ rows }: Result) => Math.max(1, rows[0].length)

async function readResult(context: QueryContext, query: QueryDraft): Promise<Result> {
  const source = await loadTable(context, query)
  const table = tableRows(source.rows, query)
  const titles = titlesOf(table, query.header)
  const known = query.headings ?? earlierHeadings(context.book, query, titles)
  const { steps, gone } = followHeadings({ ...query, headings: known }, titles)
  if (gone.length) throw new Error(trWith(STEPS_GONE, gone.join(', ')))
  const rows = applySteps(table, query.header, steps, source.order)
  if (rows.length > MAX_ROWS) throw tooLarge()
  if (query.kind === 'web' && query.source.url) rememberAddress(query.source.url)
  // The rows that the steps leave may no longer tell in which order the dates are written.
  const manners = mannersOf(source.rows, undefined, source.order)
  const columns = steps.cols?.length ? steps.cols : [...rows[0].keys()]
  const headings = query.header ? (known ?? titles) : undefined
  return { rows, manners: columns.map(c => ({ ...manners[c], decimal: '.' })), headings }
}

/** Properties are never undone, so the step takes the query's block along. */
function followUndo(book: Workbook, id: string, before: Target, after: Target): void {
  const put = (from: Target, to: Target) => {
    const query = queryOf(book, id)
    if (query && sameValue(query.target, from)) saveQuery(book, id, { ...query, target: to })
  }
  book.undo.along({ undo: () => put(after, before), redo: () => put(before, after) })
}

/** Records that the user has added stand under the loaded ones again, wherever a sort has put them, while `work` is done. */
function withAddedLast<T>(
  book: Workbook,
  sheet: Sheet,
  { target }: QueryDef,
  work: (loaded: CellRange | null) => T,
): T {
  const block = blockOf(target)
  const added = new Set(addedRows(sheet, { target }))
  if (!block || !added.size) return work(block)
  const [, table] = tableOf({ sheet, block })!
  const list = { ...table.range, top: block.top + 1, bottom: Math.max(block.bottom, dataRows(table).bottom) }
  const rows = Array.from({ length: list.bottom - block.top }, (_, i) => i)
  const isAdded = (i: number) => added.has(list.top + i)
  const order = [...rows.filter(i => !isAdded(i)), ...rows.filter(isAdded)]
  const isSorted = order.some((from, to) => from !== to)
  if (isSorted && !reorderRows(book, sheet, list, order)) throw new Error(tr('ورقة محمية'))
  try {
    return work({ ...block, bottom: list.bottom - added.size })
  } catch (error) {
    if (isSorted)
      reorderRows(
        book,
        sheet,
        list,
        rows.map(i => order.indexOf(i)),
      )
    throw error
  }
}

/** Only at a place that the user has just chosen may it cover what is there. */
function write(
  { book, calc }: QueryContext,
  id: string,
  query: QueryDef,
  result: Result,
  isChosen: boolean,
  sheet: Sheet,
  loaded: CellRange | null,
): Loaded {
  const { rows, headings } = result
  const right = (loaded && tableOf({ sheet, block: loaded })?.[1].range.right) ?? -1
  const stored = queryOf(book, id)
  const isNamed = query.header && stored?.header !== false
  const before = { target: query.target, isNamed }
  const { columns, ...laid } = layOut(book, calc, sheet, result, before, loaded, right)
  const place = { ...query.target, rows: rows.length, cols: widthOf(laid), columns, titles: rows[0] }
  const block = blockOf(place)!
  const output: Output = {
    sheet,
    name: query.name,
    ...laid,
    block,
    last: loaded && { ...loaded, right: laid.own ? Math.max(loaded.right, right) : loaded.right },
  }
  output.tail = tailOf(output)
  const own = isChosen ? undefined : ownAreaOf(output)
  const obstacle = outputObstacle(sheet, areaOf(output), own, sourceCells(book, query))
  if (obstacle) throw new Error(tr(OBSTACLES[obstacle]))
  const was = stored?.target ?? query.target
  book.transact(() => {
    const isWritten = writeOutput(book, calc, output)
    const target = {
      ...place,
      contents: contentsOf(sheet, block, columns),
      records: recordsOf(sheet, block, columns),
    }
    if (isWritten && !sameValue(was, target)) followUndo(book, id, was, target)
    saveQuery(book, id, { ...query, headings, target, at: Date.now() })
  })
  // Other records stand in the rows now.
  reapplyFilters(sheet, calc)
  return { rows: rows.length - 1 }
}

function writeResult(
  context: QueryContext,
  id: string,
  query: QueryDef,
  result: Result,
  isChosen: boolean,
): Loaded {
  const { book } = context
  const sheet = book.sheet(query.target.sheetId)
  if (!sheet) throw new Error(tr(NO_SHEET))
  return withAddedLast(book, sheet, query, loaded =>
    write(context, id, query, result, isChosen, sheet, loaded),
  )
}

const recipeOf = ({ kind, source, header, steps, headings }: QueryDef) => [
  ...[kind, source, header, steps],
  headings ?? null,
]

/** Refreshes a stored query. Null when it was deleted or changed while it was reading; fails with a message. */
export async function runQuery(context: QueryContext, id: string): Promise<Loaded | null> {
  const { book } = context
  const query = queryOf(book, id)
  if (!query) throw new Error(tr('الاستعلام غير موجود'))
  if (!book.sheet(query.target.sheetId)) throw new Error(tr(NO_SHEET))
  const result = await readResult(context, query)
  const loaded = await context.step(result.rows.length * widthOf(result), () => {
    // Its place may have moved with rows and columns meanwhile.
    const now = queryOf(book, id)
    return now && sameValue(recipeOf(now), recipeOf(query))
      ? writeResult(context, id, now, result, false)
      : null
  })
  return loaded ?? null
}

/**
 * Stores a new or edited query and loads it. `place` is asked once the rows are there, within the same step: it may add
 * a sheet, or give null to drop the load.
 */
export async function loadQuery(
  context: QueryContext,
  id: string,
  draft: QueryDraft,
  place: () => Target | null,
): Promise<Loaded | null> {
  const result = await readResult(context, draft)
  const loaded = await context.step(result.rows.length * widthOf(result), () => {
    const target = place()
    return target && writeResult(context, id, { ...draft, target }, result, !blockOf(target))
  })
  return loaded ?? null
}

// Titles: each column of a table has one of its own, by which formulas name it. They follow when it changes.

import { tr } from '../../../i18n/words'
import { inRange, key } from '../address'
import { rewriteFormulas } from '../positions'
import type { TableDef } from '../records'
import { renameColumnsIn, renameTableIn, titleKey } from '../references'
import { type CellWrites, clean, type Sheet, type Workbook } from '../workbook'
import { allTables } from './tables'

interface Titles {
  name: string
  /** Undefined where a formula stands. */
  texts: readonly (string | undefined)[]
}

const textsOf = (sheet: Sheet, { range }: TableDef): Titles['texts'] =>
  Array.from({ length: range.right - range.left + 1 }, (_, i) => {
    const { f, v = '' } = sheet.cell(range.top, range.left + i) ?? {}
    return f ? undefined : String(v)
  })

/** The columns of a query have the titles of its source: after a load, they may be others. */
const isLoaded = (book: Workbook, { id }: Sheet, { range }: TableDef): boolean =>
  Object.values(book.prop('queries') ?? {}).some(
    ({ target }) => target.sheetId === id && target.r === range.top && target.c === range.left,
  )

/** By the ids of their tables. */
export function tableTitles(book: Workbook): ReadonlyMap<string, Titles> {
  const titles = new Map<string, Titles>()
  for (const { sheet, id, def } of allTables(book))
    if (def.header && !isLoaded(book, sheet, def))
      titles.set(id, { name: def.name, texts: textsOf(sheet, def) })
  return titles
}

/**
 * After a step: a title that it has made empty, or the same as another, gets a number, and formulas name what they named
 * before. What has gone is #REF! in them, as deleted cells are.
 */
export function followTitles(book: Workbook, before: ReadonlyMap<string, Titles>): void {
  const tables = new Map([...allTables(book)].map(table => [table.id, table]))
  for (const [id, { name, texts: was }] of before) {
    const table = tables.get(id)
    if (!table) {
      book.transact(() => rewriteFormulas(book, formula => renameTableIn(formula, name, null)))
      continue
    }
    const { sheet, def } = table
    const typed = textsOf(sheet, def)
    if (!def.header || (typed.length === was.length && typed.every((text, i) => text === was[i]))) continue
    const texts = numbered(typed, was)
    book.transact(() => {
      writeTitles(book, sheet, def, typed, texts)
      renameColumns(book, sheet, def, was, texts)
    })
  }
}

function numbered(typed: Titles['texts'], was: Titles['texts']): Titles['texts'] {
  const taken = new Set(typed.map(text => titleKey(text ?? '')))
  const isChanged = (i: number) => typed[i] !== was[i]
  const isTwin = (text: string, i: number) =>
    typed.some((other, j) => j !== i && titleKey(other ?? '') === titleKey(text) && (j < i || !isChanged(j)))
  return typed.map((text, i) => {
    if (text === undefined || !isChanged(i) || (text.trim() && !isTwin(text, i))) return text
    const stem = text.trim() || tr('العمود')
    let n = text.trim() ? 2 : i + 1
    while (taken.has(titleKey(stem + n))) n++
    taken.add(titleKey(stem + n))
    return stem + n
  })
}

function writeTitles(
  book: Workbook,
  sheet: Sheet,
  { range: { top, left } }: TableDef,
  typed: Titles['texts'],
  texts: Titles['texts'],
): void {
  const writes: CellWrites = { sheet, keys: [], records: [] }
  for (const [i, v] of texts.entries()) {
    if (v === typed[i]) continue
    writes.keys.push(key(top, left + i))
    writes.records.push(clean({ ...sheet.cell(top, left + i), v }))
  }
  if (writes.keys.length) book.setAllowedCells(writes)
}

/** A title that another column has by now, as where two have changed places, still names what is under it. */
function renameColumns(
  book: Workbook,
  sheet: Sheet,
  { name, range }: TableDef,
  was: Titles['texts'],
  texts: Titles['texts'],
): void {
  const there = new Set(texts.map(text => titleKey(text ?? '')))
  const renamed = new Map<string, string | null>()
  for (const [i, old] of was.entries()) {
    const now = texts.length === was.length ? texts[i] : null
    if (old?.trim() && now !== undefined && !there.has(titleKey(old))) renamed.set(titleKey(old), now)
  }
  if (!renamed.size) return
  rewriteFormulas(book, (formula, here, at) =>
    renameColumnsIn(formula, name, renamed, here === sheet && !!at && inRange(range, at.r, at.c)),
  )
}

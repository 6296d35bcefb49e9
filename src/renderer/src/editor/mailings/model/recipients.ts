// The recipient list of a merge, kept whole in the document's shared state.
import type * as Y from 'yjs'
import { dialogResult } from '../../../../../common/bothChanges'
import { cached } from '../../../../../common/cached'
import type { FieldMatch, RecipientRecord } from './addressBlock'
import { type MergeCondition, testRule } from './conditions'

export interface RecipientRow {
  id: string
  values: string[]
  included: boolean
}

export interface RecipientList {
  source: string // the file's name; '' for a typed list
  columns: string[]
  rows: RecipientRow[]
  skip: MergeCondition | null
  file?: ListFile
}

/** Where a list was read from, on the computer that read it. */
export interface ListFile {
  path: string
  sheet: string // '' in a text file
  sign: string // of what stood there then
}

export const MAX_RECIPIENTS = 5000

const mapOf = (ydoc: Y.Doc) => ydoc.getMap('mailMerge')
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null
const cleanText = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? `${value}` : ''

export const newRow = (values: string[]): RecipientRow => ({
  id: crypto.randomUUID(),
  values,
  included: true,
})

const cleanFile = ({ path, sheet, sign }: Record<string, unknown>): ListFile => ({
  path: cleanText(path),
  sheet: cleanText(sheet),
  sign: cleanText(sign),
})

const cleanList = cached((stored: Record<string, unknown>): RecipientList | null => {
  const { source, columns, rows, skip, file } = stored
  if (!Array.isArray(columns) || !Array.isArray(rows)) return null
  const ids = new Set<string>()
  const cleanRow = ({ id, values, included }: Record<string, unknown>): RecipientRow => {
    const own = typeof id === 'string' && !ids.has(id) ? id : crypto.randomUUID()
    ids.add(own)
    const cells = Array.isArray(values) ? values : []
    return { id: own, values: columns.map((_, at) => cleanText(cells[at])), included: included !== false }
  }
  return {
    source: cleanText(source),
    columns: columns.map(cleanText),
    rows: rows.filter(isObject).map(cleanRow),
    skip: isObject(skip)
      ? { field: cleanText(skip.field), op: cleanText(skip.op), value: cleanText(skip.value) }
      : null,
    ...(isObject(file) && { file: cleanFile(file) }),
  }
})

/** Not when others have taken another one in its place. */
export function isSameList(seen: RecipientList, now: RecipientList): boolean {
  const ids = new Set(seen.rows.map(({ id }) => id))
  return seen.source === now.source && (!ids.size || now.rows.some(({ id }) => ids.has(id)))
}

/** Its columns get names that last: they can be renamed, and new ones come behind them. */
function named({ columns, rows, ...others }: RecipientList, before: number) {
  const ids = columns.map((text, at) => (at < before ? String(at) : `new ${text}`))
  return {
    ...others,
    columns: columns.map((text, at) => ({ id: ids[at], text })),
    rows: rows.map(({ values, ...row }) => ({
      ...row,
      values: Object.fromEntries(ids.map((id, at) => [id, values[at]])),
    })),
  }
}

/** What a dialog has made of `seen`, where others have changed the list since: row by row, and cell by cell. */
export function listResult(seen: RecipientList, made: RecipientList, now: RecipientList): RecipientList {
  const [before, changed, stands] = [seen, made, now].map(list => named(list, seen.columns.length))
  const { columns, rows, ...others } = dialogResult(before, changed, stands)
  return {
    ...others,
    columns: columns.map(({ text }) => text),
    rows: rows.map(({ values, ...row }) => ({ ...row, values: columns.map(({ id }) => values[id] ?? '') })),
  }
}

const NO_MATCH: FieldMatch = {}
const cleanMatch = cached(
  (stored: object): FieldMatch =>
    Object.fromEntries(Object.entries(stored).filter(([, column]) => typeof column === 'string')),
)

/** The same object until the list changes. */
export function readList(ydoc: Y.Doc): RecipientList | null {
  const stored = mapOf(ydoc).get('list')
  return isObject(stored) ? cleanList(stored) : null
}

export function writeList(ydoc: Y.Doc, list: RecipientList | null): void {
  if (list) mapOf(ydoc).set('list', list)
  else mapOf(ydoc).delete('list')
}

export function readMatch(ydoc: Y.Doc): FieldMatch {
  const stored = mapOf(ydoc).get('match')
  return isObject(stored) ? cleanMatch(stored) : NO_MATCH
}

export function writeMatch(ydoc: Y.Doc, match: FieldMatch): void {
  mapOf(ydoc).set('match', match)
}

/** Hears of the list and of the match. Gives the function that ends it. */
export function observeList(ydoc: Y.Doc, listener: () => void): () => void {
  mapOf(ydoc).observe(listener)
  return () => mapOf(ydoc).unobserve(listener)
}

export const recordOf = (columns: readonly string[], { values }: RecipientRow): RecipientRecord =>
  Object.fromEntries(columns.map((column, at) => [column, values[at] ?? '']))

/** The rows that a merge goes to: ticked, and not skipped by the list's rule. */
export function activeRows(list: RecipientList | null): RecipientRow[] {
  if (!list) return []
  const { columns, rows, skip } = list
  if (!skip) return rows.filter(row => row.included)
  const records = rows.map(row => recordOf(columns, row))
  return rows.filter((row, i) => row.included && !testRule(skip, records[i], records))
}

const NOBODY: RecipientRecord[] = []
const recordsOf = cached((list: RecipientList) => activeRows(list).map(row => recordOf(list.columns, row)))

export const activeRecords = (list: RecipientList | null): RecipientRecord[] =>
  list ? recordsOf(list) : NOBODY

/** The name itself, else with the first number from 2 that no column has. */
export function freeName(name: string, columns: readonly string[]): string {
  let free = name
  for (let number = 2; columns.includes(free); number++) free = `${name} ${number}`
  return free
}

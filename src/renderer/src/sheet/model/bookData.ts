// Book data: a live workbook copied into one plain value, and filled from one.

import * as Y from 'yjs'
import { PreparedMap } from '../../lib/yjs'
import { key, unkey } from './address'
import { cellIndex } from './cellIndex'
import { copyValue } from './plain'
import {
  BOOK_PROPS,
  type BookData,
  type BookProps,
  type BookSheetData,
  type CellRecord,
  EXTRA,
  SHEET_FIELDS as MODEL_FIELDS,
  type SheetFields,
} from './records'
import type { Steps } from './slices'
import { Workbook } from './workbook'

export { BOOK_PROPS, EXTRA }

/** The plain fields that a sheet's record holds beside its name. */
export const SHEET_FIELDS = MODEL_FIELDS.filter(field => field !== 'name')

const MAPS = ['cells', 'rows', 'cols', 'merges'] as const

/** A fresh, deep copy. Two copies of an unchanged workbook give the same JSON text. */
export function bookToData(book: Workbook): BookData {
  const live = book.sheets()
  const sheets = live.map(sheet => {
    const data: Record<string, unknown> = { name: sheet.name }
    for (const name of MAPS) data[name] = sheet[name].toJSON()
    for (const name of EXTRA) {
      const map = sheet.peek(name)
      if (map?.size) data[name] = map.toJSON()
    }
    const info = sheet.info()
    for (const field of SHEET_FIELDS) if (info[field] !== undefined) data[field] = info[field]
    return data as BookSheetData
  })
  const props: Record<string, unknown> = {}
  for (const name of BOOK_PROPS) {
    const value = book.prop(name)
    if (value !== undefined) props[name] = value
  }
  const places = new Map(live.map((sheet, i) => [sheet.id, `#${i}`]))
  // The maps give their stored records themselves, so the copy is made here, once for all.
  return { sheets: copyValue(sheets), props: remapSheets(props, id => places.get(id)) }
}

/**
 * The cells of large sheets, which their records lack: JSON of a few at a time, each with the place of its sheet. A million
 * cells in one piece hold the page up for many seconds.
 */
export type CellPieces = readonly (readonly [sheet: number, json: string])[]

/** Maps of cells that are filled before their sheets are there, by the places of those. */
export type ReadyCells = ReadonlyMap<number, PreparedMap<CellRecord>>

/** Makes ready what `loadBookData` then only puts in. */
export function* readyCells({ ydoc }: Workbook, data: BookData, pieces: CellPieces): Steps<ReadyCells> {
  const ready = new Map<number, PreparedMap<CellRecord>>()
  let before = entriesOf(data)
  let [cells, index] = [] as unknown as [PreparedMap<CellRecord>, ReturnType<typeof cellIndex>]
  for (const [done, [sheet, json]] of pieces.entries()) {
    if (!ready.has(sheet)) {
      cells = new PreparedMap(ydoc, before)
      index = cellIndex.prepare(cells.map, ydoc)
      ready.set(sheet, cells)
    }
    const records: Record<string, CellRecord> = JSON.parse(json)
    for (const name in records) {
      // A copy: names of fields stand in a table that each large garbage collection goes through, while the page stands still.
      const k = key(...unkey(name))
      cells.add(k, records[name])
      index.put(k, records[name])
    }
    if (pieces[done + 1]?.[0] !== sheet) before += 1 + cells.size
    yield (done + 1) / pieces.length
  }
  return ready
}

/** How many entries a new document gets with the record. */
function entriesOf(data: BookData): number {
  const ydoc = new Y.Doc()
  loadBookData(new Workbook(ydoc), data)
  return Y.getState(ydoc.store, ydoc.clientID)
}

/** Replaces all sheets, and the properties when the record has any, in one transaction. */
export function loadBookData(book: Workbook, data: BookData, origin?: string, ready?: ReadyCells): void {
  const { sheets, props } = data
  book.ydoc.transact(() => {
    for (const id of [...book.sheetsMap.keys()]) book.removeSheet(id)
    book.order.delete(0, book.order.length)
    const ids = (sheets.length ? sheets : [{ name: 'Sheet1' }]).map((record, i) => {
      const id = book.addSheet(record.name || `Sheet${i + 1}`)
      loadSheet(book, id, record)
      return id
    })
    const mapped = remapSheets(props ?? {}, text =>
      /^#\d+$/.test(text) ? ids[Number(text.slice(1))] : undefined,
    )
    for (const name of props ? BOOK_PROPS : []) {
      const value = mapped[name]
      if (value !== undefined && value !== null) book.props.set(name, value)
      // A version from before the order was kept had the same one.
      else if (book.props.has(name) && name !== 'dateOrder') book.props.delete(name)
    }
    for (const [i, cells] of ready ?? []) cells.placeIn(book.sheet(ids[i])!.map, 'cells')
  }, origin ?? null)
}

function loadSheet(book: Workbook, id: string, record: BookSheetData): void {
  const fields: Partial<Record<keyof SheetFields, unknown>> = {}
  for (const field of SHEET_FIELDS) if (record[field] !== undefined) fields[field] = copyValue(record[field])
  book.setSheet(id, fields as Partial<SheetFields>)
  const sheet = book.sheet(id)!
  for (const name of [...MAPS, ...EXTRA]) {
    const entries: Record<string, unknown> = record[name] ?? {}
    const map = sheet[name] as Y.Map<unknown>
    // One by one: a copy of the whole record first would be a second large record beside it.
    for (const k in entries) map.set(k, copyValue(entries[k]))
  }
}

/** A copy of the properties with each sheet that they name replaced by what `map` gives for it. */
export function remapSheets(props: BookProps, map: (sheet: string) => string | undefined): BookProps {
  const copy = copyValue(props)
  for (const def of Object.values(copy.names ?? {})) {
    if (def.scope) def.scope = map(def.scope) ?? def.scope
  }
  for (const query of Object.values(copy.queries ?? {})) {
    if (query.target) query.target.sheetId = map(query.target.sheetId) ?? query.target.sheetId
  }
  if (copy.front) copy.front = map(copy.front)
  for (const view of copy.customViews ?? []) view.sheetId = map(view.sheetId) ?? view.sheetId
  return copy
}

// Changes: what a step of the document means for results that are already worked out.

import type * as Y from 'yjs'
import { unkey } from '../model/address'
import { replacedCells } from '../model/together/renewal'
import { entryOf, FormulaCell, type SheetCells } from './cells'
import type { Engine } from './engine'

type Keys = ReadonlySet<string | null>

/** The formulas that lost their results; null in manual mode, where typed values are new and results stay. */
type Lost = FormulaCell[] | null

/** More cells than this, and than a quarter of their sheet, take longer one by one than reading it anew. */
const LARGE = 10_000

export function followChanges(engine: Engine, transaction: Y.Transaction): void {
  if (!engine.sheets.size) return // nobody has asked for a cell yet
  engine.assumptions.set(null)
  const lost: Lost = engine.book.prop('calc') === 'manual' ? null : []
  for (const [type, keys] of transaction.changed) {
    if (followType(engine, type, keys, lost) || followRenewed(engine, type, transaction)) continue
    engine.clear()
    return
  }
  engine.forgetTopic('always', lost)
  if (lost) engine.spread(lost)
}

/** False when so much changed that everything is to be read anew. */
function followType(engine: Engine, type: object, keys: Keys, lost: Lost): boolean {
  const { book, names } = engine
  if (type === book.sheetsMap) followSheets(engine, keys, lost)
  if (type === book.order || type === book.sheetsMap) {
    names.clear()
    engine.forgetTopic('sheets', lost)
    // Tables come and go with their sheets.
    if (type === book.sheetsMap) engine.forgetTopic('names', lost)
    return true
  }
  if (type === book.props) {
    if (keys.has('names')) {
      names.clear()
      engine.forgetTopic('names', lost)
    }
    return !(keys.has('calc') && lost) && !keys.has('dateOrder')
  }
  const { parent, _item: item } = type as { parent: object | null; _item: Y.Item | null }
  for (const cells of engine.sheets.values()) {
    if (cells.sheet.map === type) return followFields(engine, keys, lost)
    if (cells.sheet.map !== parent) continue
    const part = item?.parentSub ?? ''
    // In manual mode results have to stay, however much changed.
    if (part === 'cells' && lost && keys.size > Math.max(LARGE, cells.sheet.cells._map.size / 4)) return false
    followPart(engine, cells, part, keys, lost)
  }
  return true
}

/** All cells of a sheet have come into a new map: in manual mode their results stay. */
function followRenewed(engine: Engine, type: object, transaction: Y.Transaction): boolean {
  if (engine.book.prop('calc') !== 'manual') return false
  const cells = [...engine.sheets.values()].find(({ sheet }) => sheet.map === type)
  const replaced = cells && replacedCells(cells.sheet, transaction)
  if (!replaced) return false
  followPart(engine, cells, 'cells', new Set([...replaced._map.keys(), ...cells.sheet.cells.keys()]), null)
  const fields = new Set(transaction.changed.get(type as Y.AbstractType<any>))
  fields.delete('cells')
  return followFields(engine, fields, null)
}

function followSheets(engine: Engine, ids: Keys, lost: Lost): void {
  for (const id of ids) {
    const cells = engine.sheets.get(id ?? '')
    if (cells) for (const cell of cells.formulas()) engine.drop(cell, lost)
    engine.sheets.delete(id ?? '')
  }
  engine.readSheets()
}

function followFields(engine: Engine, keys: Keys, lost: Lost): boolean {
  if (keys.has('cells') || keys.has('merges')) return false
  if (keys.has('name')) {
    engine.names.clear()
    engine.forgetTopic('sheets', lost)
  }
  if (keys.has('dataTables') || keys.has('tables') || keys.has('pivots')) {
    engine.names.clear()
    engine.forgetTopic('names', lost)
  }
  engine.cache.forgetFilters()
  engine.forgetTopic('looks', lost)
  return true
}

/** One of the maps of a sheet. */
function followPart(engine: Engine, cells: SheetCells, part: string, keys: Keys, lost: Lost): void {
  switch (part) {
    case 'cells':
      followCells(engine, cells, keys, lost)
      break
    case 'merges':
      if (lost) for (const cell of cells.formulas()) if (cell.maySpill) engine.forget(cell, lost)
      break
    case 'tables':
    case 'pivots':
      engine.names.clear()
      engine.forgetTopic('names', lost)
      break
    case 'rows':
    case 'cols':
      engine.cache.forgetFilters()
      engine.forgetTopic('looks', lost)
      break
  }
}

function followCells(engine: Engine, cells: SheetCells, keys: Keys, lost: Lost): void {
  const before = cells.extent
  let isRestyled = false
  if (cells.sheet.peek('tables')?.size) engine.names.forgetTitles()
  for (const k of keys) {
    if (k === null) continue
    const [r, c] = unkey(k)
    const old = cells.get(r, c)
    const record = cells.sheet.cells.get(k)
    const isSame =
      old instanceof FormulaCell ? old.text === record?.f : !record?.f && old === (record?.v ?? undefined)
    if (isSame) {
      isRestyled = true
      cells.log.addCell(r, c)
      continue
    }
    if (old instanceof FormulaCell) engine.drop(old, lost)
    const entry = entryOf(record, text => engine.newFormula(cells, r, c, text))
    cells.set(r, c, entry)
    if (lost) cells.readers.at(r, c, reader => engine.forget(reader, lost))
  }
  if (isRestyled) engine.forgetTopic('looks', lost)
  const { extent } = cells
  if (extent.row !== before.row || extent.col !== before.col) engine.forgetTopic('extent', lost)
}

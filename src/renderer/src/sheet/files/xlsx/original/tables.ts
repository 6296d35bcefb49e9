// The tables of a sheet: each in its own part, which repeats its titles. Where those differ from the cells, a file counts
// as damaged.

import {
  attribute,
  elementsIn,
  elementXml,
  parseXml,
  RELATIONSHIP_TYPES,
  readRelationships,
  type XmlElement,
} from '../../../../office'
import { dataRows } from '../../../model/lists/tables'
import type { TableDef } from '../../../model/records'
import { renameColumnsIn, titleKey } from '../../../model/references'
import { tag } from '../../markup'
import { unescaped } from '../strings'
import { areaName, partType } from '../write/context'
import { filterXml } from '../write/filter'
import { ownFilter, type PlannedSheet } from '../write/sheet'
import { type FileTable, tableXml } from '../write/tables'
import type { PatchContext } from './cells'
import type { ChangedPackage } from './changedPackage'
import { merged } from './merge'
import { headOf, prefixOf, Unpatchable } from './xml'

type Tables = Readonly<Record<string, TableDef>>

export interface TablesOfSheet {
  part: string
  /** As the file has them, and as they are now, by the ids that they got when it was read. */
  read: Tables
  now: Tables
  planned: PlannedSheet
  /** The sheet as it was opened; only where tables or filters are others. */
  before?: PlannedSheet
}

/** Gives the sheet's new list of tables; null when the old one holds. */
export function changeTables(
  pack: ChangedPackage,
  { part, read, now, planned, before }: TablesOfSheet,
  context: PatchContext,
): string | null {
  const idOf = new Map(Object.entries(read).map(([id, { name }]) => [name.toLowerCase(), id]))
  const own = new Map<string, string>() // ids of relationships, by those of the tables
  const tableNow = (id: string) => planned.tables.find(({ def }) => def.name === now[id]?.name)
  for (const { id: relationship, kind, target } of readRelationships(pack, part).values()) {
    const source = kind === 'table' && pack.text(target)
    if (!source) continue
    const root = parseXml(source)
    const name = (attribute(root, 'displayName') || attribute(root, 'name')).toLowerCase()
    const id = idOf.get(name)
    if (!id) throw new Unpatchable(`table ${name}`)
    own.set(id, relationship)
    if (!now[id]) continue
    const table = tableNow(id)
    if (!table) throw new Unpatchable('a table that no file holds')
    const was = before?.tables.find(({ def }) => def.name.toLowerCase() === name || def.name === now[id].name)
    const placed = withRef(withoutTotals(root, table.def), table.def, read[id])
    const next = changedTable(placed, table, planned, was && { table: was, sheet: before! }, context)
    if (next !== root) pack.put(target, headOf(source) + elementXml(next))
  }
  const ids = Object.keys(now).filter(id => tableNow(id))
  if (ids.length === own.size && ids.every(id => own.has(id))) return null
  const gone = new Set([...own].flatMap(([id, relationship]) => (now[id] ? [] : [relationship])))
  pack.unrelate(part, ({ id }) => gone.has(id))
  const parts = ids.map(id => {
    const relationship = own.get(id) ?? addTable(pack, part, tableNow(id)!, planned, context)
    return tag('tablePart', { 'r:id': relationship })
  })
  return parts.length
    ? tag('tableParts', { count: parts.length, 'xmlns:r': RELATIONSHIP_TYPES }, parts.join(''))
    : ''
}

/**
 * All rows under the titles may be gone, and a file has one more then. Its filter ends with the records: a file where it
 * does not counts as damaged.
 */
function withRef(root: XmlElement, def: TableDef, read: TableDef): XmlElement {
  const ref = areaName(def.range)
  if (attribute(root, 'ref') === ref && rowsIn(def) === rowsIn(read)) return root
  const filtered = areaName({ ...def.range, bottom: dataRows(def).bottom })
  const children = elementsIn(root).map(child =>
    child.local === 'autoFilter' ? { ...child, attributes: { ...child.attributes, ref: filtered } } : child,
  )
  return { ...root, attributes: { ...root.attributes, ref }, children }
}

/** They may have gone with their row. */
function withoutTotals(root: XmlElement, { totals }: TableDef): XmlElement {
  const { totalsRowCount, ...attributes } = root.attributes
  return totals || !Number(totalsRowCount) ? root : { ...root, attributes }
}

const rowsIn = ({ range: { top, bottom } }: TableDef) => bottom - top

function addTable(
  pack: ChangedPackage,
  sheet: string,
  table: FileTable,
  planned: PlannedSheet,
  context: PatchContext,
): string {
  const name = `xl/tables/table${table.id}.xml`
  pack.addXml(name, xmlOf(table, planned, context), partType('table'))
  return pack.relate(sheet, 'table', `/${name}`)
}

/** With the criteria of the sheet's filter, where that lies on it. */
function xmlOf(table: FileTable, planned: PlannedSheet, context: PatchContext): string {
  const { filter } = planned.sheet
  const { def } = table
  const isOwner =
    !!filter &&
    !ownFilter(planned) &&
    def.header &&
    def.range.top === filter.range.top &&
    def.range.left === filter.range.left
  const range = { ...def.range, bottom: dataRows(def).bottom }
  return tableXml(
    table,
    planned.cells,
    isOwner ? filterXml(filter, range, planned.cells, context.styles) : '',
    context,
  )
}

function changedTable(
  root: XmlElement,
  table: FileTable,
  planned: PlannedSheet,
  was: { table: FileTable; sheet: PlannedSheet } | undefined,
  context: PatchContext,
): XmlElement {
  const is = parseXml(xmlOf(table, planned, context))
  const isList = ({ local }: XmlElement) => local === 'tableColumns'
  const without = (element: XmlElement): XmlElement => ({
    ...element,
    attributes: { ...element.attributes, id: '' },
    children: elementsIn(element).filter(child => !isList(child)),
  })
  const before = was && parseXml(xmlOf(was.table, was.sheet, context))
  const changed = before && elementXml(without(before)) !== elementXml(without(is))
  const next = changed ? merged(root, without(before), without(is)) : root
  const list = elementsIn(root).find(isList)
  const columns = list && changedColumns(list, table, elementsIn(is).find(isList)!)
  if (!columns || columns === list) return next
  return {
    ...next,
    children: next.children.map(child => (typeof child !== 'string' && isList(child) ? columns : child)),
  }
}

const titleOf = (column: XmlElement) => unescaped(attribute(column, 'name'))
const isSameTitle = (a: string, b: string) => a === b || titleKey(a.replace(/\r\n?/g, '\n')) === titleKey(b)

/** Columns that came or went are told by their titles; others are only called as their cells now say. */
function changedColumns(list: XmlElement, { titles, def }: FileTable, made: XmlElement): XmlElement {
  const own = elementsIn(list)
  if (own.length === titles.length && own.every((column, i) => isSameTitle(titleOf(column), titles[i])))
    return list
  const news = elementsIn(made)
  let last = Math.max(0, ...own.map(column => Number(attribute(column, 'id')) || 0))
  const isParallel = own.length === titles.length
  const renamed = new Map<string, string | null>()
  for (const [i, column] of own.entries()) {
    const old = titleOf(column)
    if (!titles.some(title => isSameTitle(old, title)))
      renamed.set(titleKey(old), isParallel ? titles[i] : null)
  }
  const children = titles.map((title, i) => {
    const { name } = news[i].attributes
    const old = own.find(column => isSameTitle(titleOf(column), title)) ?? (isParallel ? own[i] : undefined)
    if (old) return withTitles({ ...old, attributes: { ...old.attributes, name } }, def.name, renamed)
    const prefix = prefixOf(list.name)
    return {
      ...news[i],
      name: `${prefix}tableColumn`,
      attributes: { ...news[i].attributes, id: String(++last) },
    }
  })
  return { ...list, attributes: { ...list.attributes, count: String(children.length) }, children }
}

/**
 * What a column is calculated by names others by their titles: a file where it names one that is not there counts as
 * damaged.
 */
function withTitles(
  column: XmlElement,
  table: string,
  renamed: ReadonlyMap<string, string | null>,
): XmlElement {
  const children = column.children.flatMap(child => {
    if (typeof child === 'string' || !/Formula$/.test(child.local)) return [child]
    const formula = renameColumnsIn(`=${child.children.join('')}`, table, renamed, true).slice(1)
    return formula.includes('#REF!') ? [] : [{ ...child, children: [formula] }]
  })
  return { ...column, children }
}

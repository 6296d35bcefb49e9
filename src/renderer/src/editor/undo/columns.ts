// The columns of a text's tables: which one each cell belongs to is told by whoever writes it, as his table stands then.
import * as Y from 'yjs'
import { columnNames, keyOf, slotsOf } from '../../lib/columns'
import type { UndoManager } from '../../lib/undo'
import { holderOf, lineageOf } from './copies'
import { isCell, nodeOf, typeOf } from './othersWords'

/** The origin of what only tells of columns. */
const NAMING = 'columns'
/** The origin of cells that are filled in: they are named there. */
export const FILLING = 'contentGuard'

/** Set on a change that takes cells away since what was in them stands elsewhere: their columns are not gone for that. */
export const GIVING_WAY = 'givingWay'

/** Tables of which a change has added or deleted rows or cells, or merged some. */
export function tablesChanged({ changed }: Y.Transaction): Set<Y.XmlElement> {
  const tables = new Set<Y.XmlElement>()
  for (const [type, keys] of changed) {
    if (!(type instanceof Y.XmlElement) || !type.nodeName.startsWith('table')) continue
    const isMerged = keys.has('colspan') || keys.has('rowspan')
    if (!isMerged && (!keys.has(null) || !/^table(Row)?$/.test(type.nodeName))) continue
    let table: Y.AbstractType<unknown> | null = type as Y.AbstractType<any>
    while (table instanceof Y.XmlElement && table.nodeName !== 'table') table = table.parent
    if (table instanceof Y.XmlElement && !table._item?.deleted) tables.add(table)
  }
  return tables
}

function childrenOf(item: Y.Item, stands: (item: Y.Item) => boolean): Y.Item[] {
  const children: Y.Item[] = []
  for (let child = typeOf(item)?._start; child; child = child.right)
    if (nodeOf(child) && stands(child)) children.push(child)
  return children
}

/** What has just come back is in the columns in which it was. */
function columnsOf(undo: UndoManager, id: Y.ID): readonly string[] {
  const names = columnNames(undo.doc).of(id)
  const original = names.length ? undefined : undo.originalOf(id)
  return original ? columnsOf(undo, original) : names
}

/** For each column, the name that most of its cells have. No two have the same. */
function mostly(slots: readonly { at: number; cols: number; names: readonly string[] }[]): string[] {
  const counts = new Map<string, { at: number; name: string; count: number }>()
  for (const { at, cols, names } of slots) {
    if (names.length !== cols) continue
    for (const [i, name] of names.entries()) {
      const key = `${at + i} ${name}`
      const entry = counts.get(key)
      if (entry) entry.count++
      else counts.set(key, { at: at + i, name, count: 1 })
    }
  }
  const columns: string[] = []
  for (const { at, name } of [...counts.values()].sort((a, b) => b.count - a.count))
    if (!columns[at] && !columns.includes(name)) columns[at] = name
  return columns
}

/** Answers the function that ends it. */
export function nameColumns(undo: UndoManager): () => void {
  const { doc } = undo
  const names = columnNames(doc)
  const note = (change: Y.Transaction) => {
    if (!change.local || change.origin === NAMING || change.origin === FILLING) return
    for (const table of tablesChanged(change)) nameIn(table, change)
  }
  const nameIn = (table: Y.XmlElement, change: Y.Transaction) => {
    const isMade = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
    const wasThere = (item: Y.Item) =>
      !isMade(item) && (!item.deleted || Y.isDeleted(change.deleteSet, item.id))
    const holder = table._item!
    if (isMade(holder)) return
    const rowsWhere = (stands: (item: Y.Item) => boolean) =>
      childrenOf(holder, stands).map(row => childrenOf(row, stands))
    const spanOf = (stands: (item: Y.Item) => boolean) => (cell: Y.Item) => {
      const read = (name: string) => {
        let value = typeOf(cell)?._map.get(name) ?? null
        while (value && !stands(value)) value = value.left
        return Math.max(1, Number(value?.content.getContent().at(-1)) || 1)
      }
      return { cols: read('colspan'), rows: read('rowspan') }
    }
    // A table that was cut and pasted is the same one.
    const lineage = lineageOf(doc)
    const before = rowsWhere(wasThere)
    const told = new Map<Y.Item, string[]>()
    const known = (cell: Y.Item) => {
      const own = told.get(cell) ?? columnsOf(undo, cell.id)
      return own.length ? own : names.of(lineage.rootOf(cell.id))
    }
    const isFirst = !before.flat().some(cell => known(cell).length)
    if (isFirst)
      for (const { cell, at, cols } of slotsOf(before, spanOf(wasThere)).slots)
        told.set(
          cell,
          Array.from({ length: cols }, (_, i) => `${keyOf(lineage.rootOf(holder.id))}/${at + i}`),
        )
    const first = new Map(told)
    // A merged cell also has the name of a new column in its midst from here on.
    const had = [...new Set(before.flat().flatMap(known))]
    const stands = (item: Y.Item) => !item.deleted
    const rows = childrenOf(holder, stands)
    const { slots, widths } = slotsOf(
      rows.map(row => childrenOf(row, stands)),
      spanOf(stands),
    )
    const isEven = widths.every(width => width === widths[0])
    // Cells may come from elsewhere, as when a whole text is replaced: one below the other, they are in one column.
    const columns = isEven ? mostly(slots.map(slot => ({ ...slot, names: known(slot.cell) }))) : []
    /** By row: also those of cells that reach into it. */
    const after = rows.map(() => new Set<string>())
    for (const { cell, row, at, ...span } of slots) {
      const { cols } = span
      let own = known(cell)
      if (isEven && (own.length !== cols || own.some((name, i) => name !== columns[at + i])))
        own = Array.from({ length: cols }, (_, i) => (columns[at + i] ??= `${keyOf(cell.id)}/${i}`))
      const current = told.get(cell) ?? names.of(cell.id)
      if (own !== current && own.join() !== current.join()) told.set(cell, [...own])
      for (const columns of after.slice(row, row + span.rows)) for (const name of own) columns.add(name)
    }
    // Rows have lost their cell there, and no others. Somebody may have written rows since that have one. Where only a few have lost it,
    // as by an undo that had brought it back in one row alone, the column stands.
    const lost = new Map<string, number>()
    const left = change.meta.get(GIVING_WAY) ? [] : before.flat().filter(({ deleted }) => deleted)
    for (const cell of left) {
      const columns = after[rows.indexOf(holderOf(cell)!)]
      for (const name of columns?.size ? known(cell) : [])
        if (!columns.has(name)) lost.set(name, (lost.get(name) ?? 0) + 1)
    }
    const isGone = ([name, count]: [string, number]) =>
      count > after.filter(columns => columns.has(name)).length
    const gone = new Set([...lost].filter(isGone).map(([name]) => name))
    const back = new Set(
      after.flatMap(columns => [...columns]).filter(name => names.isGone(name) && !gone.has(name)),
    )
    const isNew = isFirst || (isEven && columns.some(name => !had.includes(name)))
    const order = isNew ? names.inOrder([had, columns]) : []
    const cellsOf = (told: ReadonlyMap<Y.Item, string[]>) =>
      [...told].map(([{ id }, own]) => [id, own] as const)
    const changed = new Map([...told].filter(([cell, own]) => first.get(cell) !== own))
    const tell = () => {
      names.tell({ cells: cellsOf(first), isFirst: true })
      names.tell({ cells: cellsOf(changed), gone: [...gone], back: [...back], order })
    }
    doc.transact(tell, NAMING)
  }
  doc.on('afterTransaction', note)
  return () => doc.off('afterTransaction', note)
}

/**
 * A column that this user has put back was written as a new one: it is the old one, also for cells that wait for that. To be called when it is
 * known what the cells of the table were.
 */
export function nameAsBefore(table: Y.XmlElement, returned: readonly [Y.ID, Y.ID][]): void {
  const doc = table.doc!
  const names = columnNames(doc)
  const lineage = lineageOf(doc)
  const before = new Map<string, string>()
  for (const [old, made] of returned) {
    const [was, ...more] = [old, lineage.rootOf(old)].map(id => names.of(id)).find(own => own.length) ?? []
    const [now, ...others] = names.of(made)
    if (was && now && was !== now && !more.length && !others.length) before.set(now, was)
  }
  if (!before.size) return
  const stands = (item: Y.Item) => !item.deleted
  const cells = childrenOf(table._item!, stands)
    .flatMap(row => childrenOf(row, stands))
    .flatMap(({ id }): [Y.ID, string[]][] => {
      const own = names.of(id)
      return own.some(name => before.has(name)) ? [[id, own.map(name => before.get(name) ?? name)]] : []
    })
  doc.transact(() => names.tell({ cells, back: [...before.values()] }), NAMING)
}

/** What a cell comes back before in its row, where that was written anew or has got other cells since; null at its end. */
export function cellBehind(undo: UndoManager, row: Y.Item, cell: Y.Item): Y.ID | null | undefined {
  const namesOf = ({ id }: Y.Item) => columnsOf(undo, id)
  const [own] = isCell(cell) ? namesOf(cell) : []
  if (!own) return undefined
  const cellsIn = (item: Y.Item) => childrenOf(item, child => !child.deleted)
  const isHome = holderOf(cell) === row
  const cells = cellsIn(row)
  const rows = isHome ? [cells] : cellsIn(holderOf(row)!).map(cellsIn)
  const columns = columnNames(undo.doc).inOrder(rows.map(each => each.flatMap(namesOf)))
  const at = columns.indexOf(own)
  if (at < 0) return undefined
  const names = new Set(columns.slice(at))
  const isLater = (each: Y.Item) => {
    const [first] = namesOf(each) // a merged one may reach into it from before
    return !!first && names.has(first)
  }
  if (isHome) {
    const behind = new Set<Y.Item>()
    for (let each = cell.right; each; each = each.right) behind.add(each)
    if (cells.every(each => !namesOf(each).length || behind.has(each) === isLater(each))) return undefined
  }
  return cells.find(isLater)?.id ?? null
}

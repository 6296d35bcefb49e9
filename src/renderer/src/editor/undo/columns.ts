// The columns of a text's tables. Which ones a cell belongs to is told by whoever changes the table, as it stands before him. An undo
// gives back what its own step has changed of that, wherever the cells stand by now, and what a device puts right leaves it alone.
import * as Y from 'yjs'
import { columnNames } from '../../lib/columns'
import { keep, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { ChangedTable, type ColumnChange, childrenOf, columnsOf, standingOf } from './changedTable'
import { holderOf, type Lineage, lineageOf } from './copies'
import { allIn, columnsOfDeleted, goneWithColumn } from './deletedCells'
import { isCell } from './othersWords'

/** The origin of what only tells of columns. */
const NAMING = 'columns'
/** The origin of cells that are filled in: they are named there. */
export const FILLING = 'contentGuard'

/** Set on a change that takes cells away since what was in them stands elsewhere: their columns are not gone for that. */
export const GIVING_WAY = 'givingWay'

/** What a step has changed of the columns, one entry for each of its changes. */
const CHANGES = Symbol('columns')

const changesOf = ({ meta }: Step): readonly ColumnChange[] => meta.get(CHANGES) ?? []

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

/** Answers the function that ends it. */
export function nameColumns(undo: UndoManager): () => void {
  const { doc } = undo
  const names = columnNames(doc)
  /** The one that the present change belongs to. */
  let step: Step | undefined
  const onStep = ({ stackItem }: { stackItem: Step }) => {
    step = stackItem
  }
  const onChange = (change: Y.Transaction) => {
    if (change.origin === NAMING) return
    if (!change.local || change.origin === FILLING) keepGone(change)
    else if (!change.meta.get(GIVING_WAY))
      for (const table of new Set([
        ...tablesChanged(change),
        ...(change.origin === undo ? tablesOfStep() : []),
      ]))
        nameIn(table, change)
    step = undefined
  }
  /** What is taken back, the latest first. */
  const takenBack = () => undo.taken.flatMap(step => changesOf(step).toReversed())
  /** Others may have left nothing of a step in the text. */
  const tablesOfStep = () => {
    let known: Lineage | undefined
    const lineage = () => (known ??= lineageOf(doc))
    return takenBack()
      .flatMap(({ cells }) => cells)
      .flatMap(({ id }) => {
        const row = standingOf(doc, id, lineage)?.parent
        return row instanceof Y.XmlElement && row.parent instanceof Y.XmlElement ? [row.parent] : []
      })
  }

  const nameIn = ({ _item: holder }: Y.XmlElement, change: Y.Transaction) => {
    if (!holder || holder.id.clock >= (change.beforeState.get(holder.id.client) ?? 0)) return // a new table
    const table = new ChangedTable(holder, change, undo)
    if (change.origin === undo) table.nameAsItWas(takenBack())
    else table.nameByPlace()
    const made = doc.transact(() => table.tell(), NAMING)
    if (step && made) step.meta.set(CHANGES, [...changesOf(step), made])
  }

  /** A cell that goes with a column belongs to the step that has deleted the column, whoever wrote it. */
  const keepGone = (change: Y.Transaction) => {
    const steps = change.deleteSet.clients.size
      ? [...undo.undoStack, ...undo.redoStack].filter(step => changesOf(step).some(({ gone }) => gone.length))
      : []
    if (!steps.length) return
    let lineage: Lineage | undefined
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      if (!(item instanceof Y.Item) || !isCell(item) || holderOf(item)?.deleted) return
      const own = names.of(item.id)
      if (!own.every(name => names.isGone(name))) return
      const isIn = ({ gone }: ColumnChange) => own.some(name => gone.includes(name))
      const step = steps.findLast(step => changesOf(step).some(isIn))
      if (!step) return
      lineage ??= lineageOf(doc)
      // Lines that had been merged with its own may stand elsewhere again.
      const elsewhere = new Set<Y.Item | null>()
      const parts = allIn(item).filter(part => {
        const isElsewhere = part !== item && (elsewhere.has(holderOf(part)) || !!lineage!.heirOf(part.id))
        if (isElsewhere) elsewhere.add(part)
        return !isElsewhere && Y.isDeleted(change.deleteSet, part.id)
      })
      for (const part of parts) keep(part)
      goneWithColumn.add(item)
      step.deletions = Y.mergeDeleteSets([step.deletions, rangesOf(parts)])
    })
  }

  undo.on('stack-item-added', onStep)
  undo.on('stack-item-updated', onStep)
  doc.on('afterTransaction', onChange)
  return () => {
    undo.off('stack-item-added', onStep)
    undo.off('stack-item-updated', onStep)
    doc.off('afterTransaction', onChange)
  }
}

/**
 * A column that this user has put back was written as a new one: it is the old one, also for cells that wait for that. To be called when it is
 * known what the cells of the table were.
 */
export function nameAsBefore(
  table: Y.XmlElement,
  returned: readonly [Y.ID, Y.ID][],
  undo: Y.UndoManager | undefined,
): void {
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
  for (const change of (undo?.undoStack ?? []).flatMap(changesOf))
    change.come = change.come.map(name => before.get(name) ?? name)
}

/** What a cell comes back before in its row: itself where that is as it was, or another one; null at the end. Unknown of one without columns. */
export function cellBehind(undo: UndoManager, row: Y.Item, cell: Y.Item): Y.ID | null | undefined {
  const namesOf = ({ id }: Y.Item) => columnsOf(undo, id)
  const [own] = isCell(cell) ? (columnsOfDeleted(cell) ?? namesOf(cell)) : []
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
    if (cells.every(each => !namesOf(each).length || behind.has(each) === isLater(each))) return cell.id
  }
  return cells.find(isLater)?.id ?? null
}

// The columns of a text's tables. Which ones a cell belongs to is told by whoever changes the table, as it stands before him. An undo
// gives back what its own step has changed of that, wherever the cells stand by now, and what a device puts right leaves it alone.
import * as Y from 'yjs'
import { columnNames, keyOf, slotsOf } from '../../lib/columns'
import { keep, rangesOf, type Step, type UndoManager } from '../../lib/undo'
import { holderOf, type Lineage, lineageOf } from './copies'
import { allIn, columnsOfDeleted, goneWithColumn, noteDeletedCell } from './deletedCells'
import { isCell, nodeOf, typeOf } from './othersWords'

/** The origin of what only tells of columns. */
const NAMING = 'columns'
/** The origin of cells that are filled in: they are named there. */
export const FILLING = 'contentGuard'

/** Set on a change that takes cells away since what was in them stands elsewhere: their columns are not gone for that. */
export const GIVING_WAY = 'givingWay'

/** What a step has changed of the columns, one entry for each of its changes. */
const CHANGES = Symbol('columns')

interface ColumnChange {
  /** Cells that were merged or parted, and what they were in before and after. */
  cells: { id: Y.ID; was: readonly string[]; is: readonly string[] }[]
  come: readonly string[]
  gone: readonly string[]
}

const changesOf = ({ meta }: Step): readonly ColumnChange[] => meta.get(CHANGES) ?? []

const areSame = (some: readonly string[], others: readonly string[]) =>
  some.length === others.length && some.every((name, i) => name === others[i])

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
  if (!original) return names
  const item = Y.getItem(undo.doc.store, original)
  const own = item instanceof Y.Item ? columnsOfDeleted(item) : undefined
  return own ?? columnsOf(undo, original)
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

/** A cell that stood once, or what has become of it. */
function standingOf({ store }: Y.Doc, id: Y.ID, lineage: () => Lineage): Y.Item | null {
  let item = Y.getItem(store, id)
  while (item instanceof Y.Item && item.deleted && item.redone) item = Y.getItem(store, item.redone)
  if (item instanceof Y.Item && !item.deleted) return item
  const heir = lineage().heirOf(id)
  return heir ? (Y.getItem(store, heir) as Y.Item) : null
}

/** Whether a column is named after a cell that a step has written: others may have done that. */
function isNamedIn({ insertions }: Step, name: string): boolean {
  const [client, clock] = name.split('/')[0].split('.').map(Number)
  return Y.isDeleted(insertions, Y.createID(client, clock))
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

  const nameIn = (table: Y.XmlElement, change: Y.Transaction) => {
    const isMade = ({ id }: Y.Item) => id.clock >= (change.beforeState.get(id.client) ?? 0)
    const wasThere = (item: Y.Item) =>
      !isMade(item) && (!item.deleted || Y.isDeleted(change.deleteSet, item.id))
    const stands = (item: Y.Item) => !item.deleted
    const holder = table._item!
    if (isMade(holder)) return
    const cellsWhere = (stands: (item: Y.Item) => boolean) =>
      childrenOf(holder, stands).map(row => childrenOf(row, stands))
    const spanOf = (stands: (item: Y.Item) => boolean) => (cell: Y.Item) => {
      const read = (name: string) => {
        let value = typeOf(cell)?._map.get(name) ?? null
        while (value && !stands(value)) value = value.left
        return Math.max(1, Number(value?.content.getContent().at(-1)) || 1)
      }
      return { cols: read('colspan'), rows: read('rowspan') }
    }
    const lineage = lineageOf(doc)
    /** A table that was cut and pasted is the same one, and one that was parted from another is not. */
    const isSame = ({ id }: Y.Item | Y.GC) =>
      Y.compareIDs(id, holder.id) || Y.compareIDs(lineage.heirOf(id) ?? null, holder.id)
    const root = Y.getItem(doc.store, lineage.rootOf(holder.id))
    const { id } = isSame(root) ? root : holder
    const before = cellsWhere(wasThere)
    const told = new Map<Y.Item, readonly string[]>()
    const known = (cell: Y.Item) => {
      const own = told.get(cell) ?? columnsOf(undo, cell.id)
      if (own.length) return own
      const from = Y.getItem(doc.store, lineage.rootOf(cell.id))
      return from instanceof Y.Item && isSame(holderOf(holderOf(from)!)!) ? names.of(from.id) : []
    }
    const isFirst = !before.flat().some(cell => known(cell).length)
    if (isFirst)
      for (const { cell, at, cols } of slotsOf(before, spanOf(wasThere)).slots)
        told.set(
          cell,
          Array.from({ length: cols }, (_, i) => `${keyOf(id)}/${at + i}`),
        )
    const first = new Map(told)
    const had = [...new Set(before.flat().flatMap(known))]
    /** Those of rows that stand, too: their columns may have gone. */
    const lost = before.flat().filter(({ deleted }) => deleted)
    const wasIn = new Map(before.flat().map(cell => [cell, known(cell)]))
    const noted: ColumnChange['cells'] = []
    const tellOf = (cell: Y.Item, own: readonly string[], isNoted: boolean) => {
      const was = wasIn.get(cell)
      if (was?.length && isNoted) noted.push({ id: cell.id, was, is: own })
      told.set(cell, own)
    }

    /** He sees the table: each cell is in the column in which it stands. */
    const nameByPlace = () => {
      const rows = cellsWhere(stands)
      const { slots, widths } = slotsOf(rows, spanOf(stands))
      if (widths.some(width => width !== widths[0])) return { come: [], gone: [], columns: [] }
      const present = (cell: Y.Item) => {
        const own = known(cell)
        const left = own.filter(name => !names.isGone(name))
        return left.length ? left : own
      }
      // Cells may come from elsewhere, as when a whole text is replaced: one below the other, they are in one column.
      const widthBefore = (cell: Y.Item) => spanOf(wasThere)(cell).cols
      const columns = mostly(slots.map(slot => ({ ...slot, names: present(slot.cell) })))
      /** A merged cell may have named columns before. */
      const newName = ({ id }: Y.Item) => {
        const isKnown = (name: string) => had.includes(name) || columns.includes(name) || names.isGone(name)
        for (let i = 0; ; i++) if (!isKnown(`${keyOf(id)}/${i}`)) return `${keyOf(id)}/${i}`
      }
      // A column that was there before anybody named it is no new one: it is named after a cell that was.
      const open = slots.filter(({ cell }) => wasIn.get(cell)?.length === 0)
      const made = slots.filter(({ cell }) => isMade(cell))
      // All cells in a column may be merged or parted.
      const earlier = before.flat().flatMap(cell => (holderOf(cell)!.deleted ? [] : present(cell)))
      for (let col = 0; col < widths[0]; col++) {
        const isIn = ({ at, cols }: (typeof slots)[number]) => at <= col && col < at + cols
        columns[col] ??=
          earlier.find(name => !columns.includes(name)) ??
          newName([...open, ...made, ...slots].find(isIn)!.cell)
      }
      // Of rows that were deleted or written anew, nobody knows whether others have more in their columns.
      const left = new Set([
        ...lost.flatMap(cell => (holderOf(cell)!.deleted ? [] : known(cell))),
        ...slots.flatMap(({ cell, cols }) => (present(cell).length > cols ? present(cell) : [])),
      ])
      const gone = [...left].filter(name => !names.isGone(name) && !columns.includes(name))
      for (const { cell, at, cols } of slots) {
        const own = columns.slice(at, at + cols)
        // A merged cell is still in a column that is gone: that may come back.
        const standing = present(cell).filter(name => !gone.includes(name))
        if (areSame(standing, own) && (told.get(cell) ?? names.of(cell.id)).length) continue
        const away = known(cell).filter(
          name => (names.isGone(name) || gone.includes(name)) && !own.includes(name),
        )
        tellOf(cell, [...own, ...away], widthBefore(cell) !== cols)
      }
      const old = new Set([...had, ...open.flatMap(({ at, cols }) => columns.slice(at, at + cols))])
      return { come: columns.filter(name => !old.has(name) || names.isGone(name)), gone, columns }
    }

    /** He wants back what his step had changed, and others may have done more since. */
    const nameAsItWas = () => {
      const cells = cellsWhere(stands).flat()
      const back = new Set<string>()
      const changes = takenBack()
      for (const cell of cells) {
        if (!isMade(cell) || names.of(cell.id).length) continue
        const own = known(cell)
        if (own.length) told.set(cell, own)
        // Of what others had done, nothing is noted.
        if (!changes.length && own.every(name => names.isGone(name))) for (const name of own) back.add(name)
      }
      const isHere = new Set(cells)
      for (const { id, was, is } of changes.flatMap(({ cells }) => cells.toReversed())) {
        const cell = standingOf(doc, id, () => lineage)
        if (!cell || !isHere.has(cell)) continue
        const own = known(cell)
        const more = was.filter(name => !is.includes(name) && !own.includes(name))
        tellOf(
          cell,
          areSame(own, is) ? was : [...own.filter(name => was.includes(name) || !is.includes(name)), ...more],
          true,
        )
      }
      const standing = new Set(cells.flatMap(known))
      for (const { gone } of changes) for (const name of gone) if (standing.has(name)) back.add(name)
      const isOwn = ({ id }: Y.Item) => undo.taken.some(({ insertions }) => Y.isDeleted(insertions, id))
      const kept = new Set(cells.filter(isOwn).flatMap(known))
      const come = new Set(changes.flatMap(({ come }) => come))
      const left = new Set(lost.flatMap(known))
      const gone = [...left].filter(
        name => !kept.has(name) && (come.has(name) || undo.taken.some(step => isNamedIn(step, name))),
      )
      return { come: [...back].filter(name => !gone.includes(name)), gone, columns: [] }
    }

    const { come, gone, columns } = change.origin === undo ? nameAsItWas() : nameByPlace()
    for (const cell of lost) noteDeletedCell(cell, known(cell), gone)
    const order = isFirst || columns.some(name => !had.includes(name)) ? names.inOrder([had, columns]) : []
    const cellsOf = (told: ReadonlyMap<Y.Item, readonly string[]>) =>
      [...told].map(([{ id }, own]) => [id, own] as const)
    const changed = new Map([...told].filter(([cell, own]) => first.get(cell) !== own))
    const tell = () => {
      names.tell({ cells: cellsOf(first), isFirst: true })
      const back = come.filter(name => names.isGone(name))
      names.tell({ cells: cellsOf(changed), gone, back, order })
    }
    doc.transact(tell, NAMING)
    if (step && (noted.length || come.length || gone.length))
      step.meta.set(CHANGES, [...changesOf(step), { cells: noted, come, gone }])
  }

  /** A cell that goes with a column belongs to the step that has deleted the column, whoever wrote it. */
  const keepGone = (change: Y.Transaction) => {
    const steps = change.deleteSet.clients.size
      ? [...undo.undoStack, ...undo.redoStack].filter(step => changesOf(step).some(({ gone }) => gone.length))
      : []
    if (!steps.length) return
    Y.iterateDeletedStructs(change, change.deleteSet, item => {
      if (!(item instanceof Y.Item) || !isCell(item) || holderOf(item)?.deleted) return
      const own = names.of(item.id)
      if (!own.every(name => names.isGone(name))) return
      const isIn = ({ gone }: ColumnChange) => own.some(name => gone.includes(name))
      const step = steps.findLast(step => changesOf(step).some(isIn))
      if (!step) return
      const parts = allIn(item).filter(({ id }) => Y.isDeleted(change.deleteSet, id))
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

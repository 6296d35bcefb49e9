// A table that this user has changed: in which columns its cells are by that, and which columns have come or gone.
import * as Y from 'yjs'
import { type ColumnNames, columnNames, keyOf, slotsOf } from '../../lib/columns'
import type { Step, UndoManager } from '../../lib/undo'
import { holderOf, type Lineage, lineageOf } from './copies'
import { columnsOfDeleted, noteDeletedCell } from './deletedCells'
import { nodeOf, typeOf } from './othersWords'

/** What a change has made of the columns. */
export interface ColumnChange {
  /** Cells that were merged or parted, and what they were in before and after. */
  cells: { id: Y.ID; was: readonly string[]; is: readonly string[] }[]
  come: readonly string[]
  gone: readonly string[]
}

type Names = readonly string[]

const areSame = (some: Names, others: Names) =>
  some.length === others.length && some.every((name, i) => name === others[i])

const stands = (item: Y.Item) => !item.deleted

export function childrenOf(item: Y.Item, stands: (item: Y.Item) => boolean): Y.Item[] {
  const children: Y.Item[] = []
  for (let child = typeOf(item)?._start; child; child = child.right)
    if (nodeOf(child) && stands(child)) children.push(child)
  return children
}

export /** What has just come back is in the columns in which it was. */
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
export function standingOf({ store }: Y.Doc, id: Y.ID, lineage: () => Lineage): Y.Item | null {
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

export class ChangedTable {
  readonly #names: ColumnNames
  readonly #lineage: Lineage
  /** By row. */
  readonly #before: readonly (readonly Y.Item[])[]
  readonly #wasIn: ReadonlyMap<Y.Item, Names>
  readonly #had: Names
  /** Those of rows that stand, too: their columns may have gone. */
  readonly #lost: readonly Y.Item[]
  /** What nobody had named so far. */
  readonly #first: ReadonlyMap<Y.Item, Names>
  readonly #told = new Map<Y.Item, Names>()
  readonly #noted: ColumnChange['cells'] = []
  #come: Names = []
  #gone: Names = []
  #order: Names = []

  constructor(
    private readonly table: Y.Item,
    private readonly change: Y.Transaction,
    private readonly undo: UndoManager,
  ) {
    this.#names = columnNames(undo.doc)
    this.#lineage = lineageOf(undo.doc)
    this.#before = this.#cellsWhere(this.#wasThere)
    const cells = this.#before.flat()
    if (!cells.some(cell => this.#known(cell).length)) this.#nameFirst()
    this.#first = new Map(this.#told)
    this.#wasIn = new Map(cells.map(cell => [cell, this.#known(cell)]))
    this.#had = [...new Set(cells.flatMap(this.#known))]
    this.#lost = cells.filter(({ deleted }) => deleted)
  }

  #isMade = ({ id }: Y.Item): boolean => id.clock >= (this.change.beforeState.get(id.client) ?? 0)

  #wasThere = (item: Y.Item): boolean =>
    !this.#isMade(item) && (!item.deleted || Y.isDeleted(this.change.deleteSet, item.id))

  #cellsWhere(isThere: (item: Y.Item) => boolean): Y.Item[][] {
    return childrenOf(this.table, isThere).map(row => childrenOf(row, isThere))
  }

  #spanOf =
    (isThere: (item: Y.Item) => boolean) =>
    (cell: Y.Item): { cols: number; rows: number } => {
      const read = (name: string) => {
        let value = typeOf(cell)?._map.get(name) ?? null
        while (value && !isThere(value)) value = value.left
        return Math.max(1, Number(value?.content.getContent().at(-1)) || 1)
      }
      return { cols: read('colspan'), rows: read('rowspan') }
    }

  /** A table that was cut and pasted is the same one, and one that was parted from another is not. */
  #isSame({ id }: Y.Item | Y.GC): boolean {
    const { id: own } = this.table
    return Y.compareIDs(id, own) || Y.compareIDs(this.#lineage.heirOf(id) ?? null, own)
  }

  #known = (cell: Y.Item): Names => {
    const own = this.#told.get(cell) ?? columnsOf(this.undo, cell.id)
    if (own.length) return own
    const from = Y.getItem(this.undo.doc.store, this.#lineage.rootOf(cell.id))
    return from instanceof Y.Item && this.#isSame(holderOf(holderOf(from)!)!) ? this.#names.of(from.id) : []
  }

  /** The same without those that are gone, unless all are. */
  #present = (cell: Y.Item): Names => {
    const own = this.#known(cell)
    const left = own.filter(name => !this.#names.isGone(name))
    return left.length ? left : own
  }

  #nameFirst(): void {
    const root = Y.getItem(this.undo.doc.store, this.#lineage.rootOf(this.table.id))
    const key = keyOf((this.#isSame(root) ? root : this.table).id)
    for (const { cell, at, cols } of slotsOf(this.#before, this.#spanOf(this.#wasThere)).slots)
      this.#told.set(
        cell,
        Array.from({ length: cols }, (_, i) => `${key}/${at + i}`),
      )
  }

  #name(cell: Y.Item, own: Names, isNoted: boolean): void {
    const was = this.#wasIn.get(cell)
    if (was?.length && isNoted) this.#noted.push({ id: cell.id, was, is: own })
    this.#told.set(cell, own)
  }

  /** After a command, each cell is in the column in which it stands: its user sees the table. */
  nameByPlace(): void {
    const { slots, widths } = slotsOf(this.#cellsWhere(stands), this.#spanOf(stands))
    if (widths.some(width => width !== widths[0])) return
    const columns = this.#columnsBy(slots, widths[0])
    // Of rows that were deleted or written anew, nobody knows whether others have more in their columns.
    const left = new Set([
      ...this.#lost.flatMap(cell => (holderOf(cell)!.deleted ? [] : this.#known(cell))),
      ...slots.flatMap(({ cell, cols }) => (this.#present(cell).length > cols ? this.#present(cell) : [])),
    ])
    const gone = [...left].filter(name => !this.#names.isGone(name) && !columns.includes(name))
    const isAway = (name: string) => this.#names.isGone(name) || gone.includes(name)
    const widthBefore = this.#spanOf(this.#wasThere)
    for (const { cell, at, cols } of slots) {
      const own = columns.slice(at, at + cols)
      const standing = this.#present(cell).filter(name => !gone.includes(name))
      if (areSame(standing, own) && (this.#told.get(cell) ?? this.#names.of(cell.id)).length) continue
      // A merged cell is still in a column that is gone: that may come back.
      const away = this.#known(cell).filter(name => isAway(name) && !own.includes(name))
      this.#name(cell, [...own, ...away], widthBefore(cell).cols !== cols)
    }
    const unnamed = slots.filter(({ cell }) => this.#wasIn.get(cell)?.length === 0)
    const old = new Set([...this.#had, ...unnamed.flatMap(({ at, cols }) => columns.slice(at, at + cols))])
    this.#come = columns.filter(name => !old.has(name) || this.#names.isGone(name))
    this.#gone = gone
    if (this.#first.size || columns.some(name => !this.#had.includes(name)))
      this.#order = this.#names.inOrder([this.#had, columns])
  }

  /** The names of the columns as they stand, of which there are so many. */
  #columnsBy(slots: ReturnType<typeof slotsOf<Y.Item>>['slots'], width: number): string[] {
    // Cells may come from elsewhere, as when a whole text is replaced: one below the other, they are in one column.
    const columns = mostly(slots.map(slot => ({ ...slot, names: this.#present(slot.cell) })))
    const isKnown = (name: string) =>
      this.#had.includes(name) || columns.includes(name) || this.#names.isGone(name)
    /** A merged cell may have named columns before. */
    const newName = ({ id }: Y.Item) => {
      for (let i = 0; ; i++) if (!isKnown(`${keyOf(id)}/${i}`)) return `${keyOf(id)}/${i}`
    }
    // All cells in a column may be merged or parted.
    const earlier = this.#before.flat().flatMap(cell => (holderOf(cell)!.deleted ? [] : this.#present(cell)))
    // A column that was there before anybody named it is no new one: it is named after a cell that was.
    const isUnnamed = ({ cell }: { cell: Y.Item }) => this.#wasIn.get(cell)?.length === 0
    for (let col = 0; col < width; col++) {
      if (columns[col]) continue
      const inIt = slots.filter(({ at, cols }) => at <= col && col < at + cols)
      const first = inIt.find(isUnnamed) ?? inIt.find(({ cell }) => this.#isMade(cell)) ?? inIt[0]
      columns[col] = earlier.find(name => !columns.includes(name)) ?? newName(first.cell)
    }
    return columns
  }

  /** After an undo, what its steps had changed is as it was, and others may have done more since. `changes` are theirs, the latest first. */
  nameAsItWas(changes: readonly ColumnChange[]): void {
    const names = this.#names
    const cells = this.#cellsWhere(stands).flat()
    const back = new Set<string>()
    for (const cell of cells) {
      if (!this.#isMade(cell) || names.of(cell.id).length) continue
      const own = this.#known(cell)
      if (own.length) this.#told.set(cell, own)
      // Of what others had done, nothing is noted.
      if (!changes.length && own.every(name => names.isGone(name))) for (const name of own) back.add(name)
    }
    const isHere = new Set(cells)
    for (const { id, was, is } of changes.flatMap(({ cells }) => cells.toReversed())) {
      const cell = standingOf(this.undo.doc, id, () => this.#lineage)
      if (!cell || !isHere.has(cell)) continue
      const own = this.#known(cell)
      const more = was.filter(name => !is.includes(name) && !own.includes(name))
      const left = own.filter(name => was.includes(name) || !is.includes(name))
      const now = areSame(own, is) ? was : [...left, ...more]
      if (now.length) this.#name(cell, now, true)
    }
    const standing = new Set(cells.flatMap(this.#known))
    for (const { gone } of changes) for (const name of gone) if (standing.has(name)) back.add(name)
    // What others have written in keeps a new column.
    const steps = this.undo.taken
    const kept = new Set(
      cells
        .filter(({ id }) => steps.some(({ insertions }) => Y.isDeleted(insertions, id)))
        .flatMap(this.#known),
    )
    const come = new Set(changes.flatMap(({ come }) => come))
    const isNew = (name: string) => come.has(name) || steps.some(step => isNamedIn(step, name))
    const left = new Set(this.#lost.flatMap(this.#known))
    this.#gone = [...left].filter(name => !kept.has(name) && isNew(name))
    this.#come = [...back].filter(name => !this.#gone.includes(name))
  }

  /** Tells all others. Answers what an undo has to give back; null for nothing. */
  tell(): ColumnChange | null {
    const [names, come, gone] = [this.#names, this.#come, this.#gone]
    for (const cell of this.#lost) noteDeletedCell(cell, this.#known(cell), gone)
    const cellsOf = (told: ReadonlyMap<Y.Item, Names>) => [...told].map(([{ id }, own]) => [id, own] as const)
    const changed = new Map([...this.#told].filter(([cell, own]) => this.#first.get(cell) !== own))
    names.tell({ cells: cellsOf(this.#first), isFirst: true })
    const back = come.filter(name => names.isGone(name))
    names.tell({ cells: cellsOf(changed), gone: [...gone], back, order: [...this.#order] })
    const isNothing = !this.#noted.length && !come.length && !gone.length
    return isNothing ? null : { cells: this.#noted, come, gone }
  }
}

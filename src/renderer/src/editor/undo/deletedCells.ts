// Cells that this user has deleted with their row or column. Undo brings them back only where both stand: if others have deleted the
// other one meanwhile, the cell waits until they have brought that back.
import * as Y from 'yjs'
import { columnNames } from '../../lib/columns'
import { type Dependent, rangesOf, type Step } from '../../lib/undo'
import { holderOf, lineageOf } from './copies'
import { deletedItems } from './othersDeletions'
import { isCell, isWord } from './othersWords'

const childrenOf = ({ content }: Y.Item): Y.Item[] => {
  const children: Y.Item[] = []
  for (let child = content instanceof Y.ContentType && content.type._start; child; child = child.right)
    if (!child.deleted) children.push(child)
  return children
}

export function allIn(item: Y.Item): Y.Item[] {
  const items = [item]
  for (const { content } of items) {
    if (!(content instanceof Y.ContentType)) continue
    for (let child = content.type._start; child; child = child.right) items.push(child)
    for (const value of content.type._map.values()) items.push(value)
  }
  return items
}

/** The columns in which this user has seen the cells that he has deleted, and those of them that have gone with it. */
const deletedFrom = new WeakMap<Y.Item, { own: readonly string[]; gone: readonly string[] }>()

export const noteDeletedCell = (cell: Y.Item, own: readonly string[], gone: readonly string[]): void =>
  void deletedFrom.set(cell, { own, gone })

/** Cells that others had in a column which this user has deleted. */
export const goneWithColumn = new WeakSet<Y.Item>()

/** Others may have merged a cell since, without having heard of its deletion. */
export const columnsOfDeleted = (cell: Y.Item): readonly string[] | undefined => deletedFrom.get(cell)?.own

/** What a step has deleted of some cells. What had gone from them before stays away. */
function partsOf(cells: ReadonlySet<Y.Item>, ydoc: Y.Doc, deletions: Step['deletions']): Step['deletions'] {
  const isIn = (item: Y.Item | null): boolean => !!item && (cells.has(item) || isIn(holderOf(item)))
  const parts = cells.size ? [...deletedItems(ydoc, deletions)] : []
  return rangesOf(parts.flatMap(([item, id, length]) => (isIn(item) ? [{ id, length }] : [])))
}

/** Of what a step has deleted, cells whose row or column is not there. `goes` tells copies that give way to what comes back. */
export function dependentCells(
  ydoc: Y.Doc,
  deletions: Step['deletions'],
  isRest = false,
  goes: (copy: Y.ID) => boolean = () => false,
): Dependent {
  const cells = [...deletedItems(ydoc, deletions)].flatMap(([item]) => (isCell(item) ? [item] : []))
  const names = columnNames(ydoc)
  const lineage = cells.length ? lineageOf(ydoc) : null
  /** Whether it is true of an element, or of what that has become. */
  const isTrue = (test: (item: Y.Item | Y.GC) => boolean) => {
    const check = (id: Y.ID): boolean => {
      const item = Y.getItem(ydoc.store, id)
      if (test(item) || (item instanceof Y.Item && item.redone && check(item.redone))) return true
      return lineage!
        .endsOf(id)
        .some(end => end.clock < Y.getState(ydoc.store, end.client) && test(Y.getItem(ydoc.store, end)))
    }
    return check
  }
  const returns = isTrue(({ id }) => Y.isDeleted(deletions, id))
  const stands = isTrue(({ id, deleted }) => !deleted || Y.isDeleted(deletions, id))
  // The step has deleted these as a whole.
  const columns = new Set(
    cells.flatMap(cell =>
      isRest || returns(holderOf(cell)!.id) ? [] : (deletedFrom.get(cell)?.gone ?? names.of(cell.id)),
    ),
  )
  const standing = new Map<Y.Item, ReadonlySet<string>>()
  /** Others may have deleted the same column, and so have taken away what an undo had brought back of it. */
  const isEmptied = (cell: Y.Item, name: string): boolean => {
    const table = holderOf(holderOf(cell)!)
    if (!table || table.deleted) return false
    if (!standing.has(table)) {
      const cells = childrenOf(table)
        .filter(row => !returns(row.id))
        .flatMap(childrenOf)
      standing.set(table, new Set(cells.flatMap(each => names.of(each.id))))
    }
    const present = standing.get(table)!
    return present.size > 0 && !present.has(name)
  }
  const waiting = cells.filter(cell => {
    const own = columnsOfDeleted(cell) ?? names.of(cell.id)
    const hasColumn =
      !own.length || own.some(name => columns.has(name) || !(names.isGone(name) || isEmptied(cell, name)))
    return !hasColumn || !stands(holderOf(cell)!.id)
  })
  // What went with a column belongs to everybody who has deleted that: the first one brings it back.
  const livesOn = ({ id }: Y.Item) => {
    const heir = lineage!.heirOf(id)
    return !!heir && !goes(heir)
  }
  // While its words stand elsewhere, a cell goes on waiting: somebody may be giving these up for it at this moment.
  const isBack = (cell: Y.Item) => {
    const isAway = (item: Y.Item) => isWord(item) && Y.isDeleted(deletions, item.id)
    const words = isRest ? allIn(cell).filter(isAway) : []
    return words.length ? words.some(livesOn) : (isRest || goneWithColumn.has(cell)) && livesOn(cell)
  }
  const back = cells.filter(isBack)
  return {
    waiting: partsOf(new Set(waiting), ydoc, deletions),
    back: partsOf(new Set(back), ydoc, deletions),
  }
}

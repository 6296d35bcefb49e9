// What rows show by their place: every other one a colour, the outer ones the lines around the table.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { CellBorder } from '../../schema'
import { setAttrs } from './attrsStep'

type ByColumn<T> = readonly T[]

interface Bands {
  start: number
  end: number
  /** Of the first row, and of the next one. */
  fills: readonly [ByColumn<string | null>, ByColumn<string | null>]
}

const fillsOf = (row: PmNode): ByColumn<string | null> =>
  row.children.map(({ attrs }) => attrs.backgroundColor ?? null)
const linesOf = (row: PmNode, side: 'top' | 'bottom'): ByColumn<CellBorder | undefined> =>
  row.children.map(({ attrs }) => attrs.borders?.[side])
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** All rows have the same number of cells, each in one row. */
const isPlain = (table: PmNode): boolean =>
  table.children.every(
    row =>
      row.childCount === table.firstChild?.childCount &&
      row.children.every(({ attrs }) => attrs.rowspan === 1),
  )

/** Null where the colours do not take turns; the first and the last row may have others. */
function bandsOf(table: PmNode): Bands | null {
  const fills = table.children.map(fillsOf)
  const ends = [0, 1].flatMap(start => [0, 1].map(last => [start, fills.length - last]))
  for (const [start, end] of ends) {
    const [first, second, ...others] = fills.slice(start, end)
    // Of three rows, the one in the middle may be coloured by hand.
    const isLong = others.length > 1 || (others.length === 1 && first.some(Boolean) && !second.some(Boolean))
    if (isLong && !isSame(first, second) && others.every((row, i) => isSame(row, i % 2 ? second : first)))
      return { start, end, fills: [first, second] }
  }
  return null
}

/** After rows were added, deleted or moved. Tracked changes may be rejected: there each row keeps what it has. */
export function keepRowLooks({ storage }: Editor, tr: Transaction, pos: number, before: PmNode): void {
  const table = tr.doc.nodeAt(pos)
  if (table?.type !== before.type || storage.trackChanges?.enabled) return
  if (!isPlain(before) || !isPlain(table) || before.childCount < 2) return
  const { children: was } = before
  const { children: rows } = table
  const known = new Set(was)
  const [first, last] = [was[0], was[was.length - 1]]
  const top = { outer: linesOf(first, 'top'), inner: linesOf(was[Math.min(2, was.length - 1)], 'top') }
  const bottom = {
    outer: linesOf(last, 'bottom'),
    inner: linesOf(was[Math.max(0, was.length - 3)], 'bottom'),
  }

  const bands = bandsOf(before)
  const start = bands?.start ? rows.indexOf(first) + 1 : 0
  const lastAt = rows.indexOf(last)
  const end = bands && bands.end < was.length && lastAt >= 0 ? lastAt : rows.length

  const cells: { node: PmNode; pos: number; row: number; column: number }[] = []
  table.forEach((row, rowAt, i) => {
    row.forEach(
      (node, cellAt, column) => void cells.push({ node, pos: pos + 2 + rowAt + cellAt, row: i, column }),
    )
  })
  setAttrs(tr, cells, ({ node, row, column }) => {
    const isNew = !known.has(rows[row])
    const line = (
      side: 'top' | 'bottom',
      { outer, inner }: typeof top,
      isOuter: boolean,
      wasOuter: boolean,
    ) => {
      const own = node.attrs.borders?.[side]
      if (isOuter) return outer[column]
      return (isNew || wasOuter) && isSame(own, outer[column]) ? inner[column] : own
    }
    const borders = {
      ...node.attrs.borders,
      top: line('top', top, row === 0, rows[row] === first),
      bottom: line('bottom', bottom, row === rows.length - 1, rows[row] === last),
    }
    const set = Object.entries(borders).filter(([, border]) => border)
    const isBand = bands && row >= start && row < end
    return {
      ...(isBand && { backgroundColor: bands.fills[(row - start) % 2][column] }),
      ...(!isSame(node.attrs.borders ?? {}, Object.fromEntries(set)) && {
        borders: set.length ? Object.fromEntries(set) : null,
      }),
    }
  })
}

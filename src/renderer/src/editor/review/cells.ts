// Commands on rows and columns, as tracking sees them: what they delete is marked, what they merge just happens.
import type { Node as PmNode, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import { ReplaceStep, type Step } from '@tiptap/pm/transform'

/** `merge` changes the grid but no text; `delete` takes rows or columns away; `fill` puts cells in place of cells. */
export type CellCommand = 'merge' | 'delete' | 'fill'

const roleOf = ($pos: ResolvedPos) => $pos.parent.type.spec.tableRole

/** Whether a step removes whole rows or cells of a table that stays. */
export function removesCells(step: Step, doc: PmNode): step is ReplaceStep {
  if (!(step instanceof ReplaceStep) || step.to === step.from) return false
  const $from = doc.resolve(step.from)
  return (roleOf($from) === 'row' || roleOf($from) === 'table') && $from.sameParent(doc.resolve(step.to))
}

/** Whether a step gives cells other spans or a row a new cell. */
export const changesGrid = (step: Step, doc: PmNode): boolean =>
  !(step instanceof ReplaceStep) || (step.from === step.to && roleOf(doc.resolve(step.from)) === 'row')

const gridSize = (table: PmNode) => {
  const { width, height } = TableMap.get(table)
  return width * height
}

/** What an edit does to a table's cells; null for every other edit. */
export function cellCommand(tr: Transaction): CellCommand | null {
  const first = tr.steps.findIndex((step, i) => removesCells(step, tr.docs[i]))
  if (first < 0) return null
  const step = tr.steps[first] as ReplaceStep
  const $from = tr.docs[first].resolve(step.from)
  const pos = $from.before(roleOf($from) === 'table' ? $from.depth : $from.depth - 1)
  const before = tr.before.nodeAt(tr.mapping.slice(0, first).invert().map(pos))
  const after = tr.doc.nodeAt(tr.mapping.slice(first).map(pos, -1))
  if (before?.type.spec.tableRole !== 'table' || after?.type !== before.type) return 'merge'
  if (gridSize(after) < gridSize(before)) return 'delete'
  const fills = tr.steps.every((each, i) => !removesCells(each, tr.docs[i]) || cellPairs(each, tr.docs[i]))
  return fills ? 'fill' : 'merge'
}

/** The cells that a step replaces, each with its new content; null when they don't pair up. */
export function cellPairs({ from, to, slice }: ReplaceStep, doc: PmNode): [pos: number, PmNode][] | null {
  const $from = doc.resolve(from)
  if (slice.openStart || slice.openEnd || roleOf($from) !== 'row') return null
  const pairs: [number, PmNode][] = []
  let pos = from
  for (const cell of slice.content.content) {
    const old = pos < to ? doc.nodeAt(pos) : null
    if (old?.attrs.colspan !== cell.attrs.colspan || old?.attrs.rowspan !== cell.attrs.rowspan) return null
    pairs.push([pos, cell])
    pos += old!.nodeSize
  }
  return pos === to ? pairs : null
}

// Lines that stand in what somebody else remade or moved meanwhile: where they belong now.
import type { Node as PmNode } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { holderOf } from '../../undo/copies'
import { nodeOf } from '../../undo/othersWords'
import { type Letter, LINE } from './letters'
import type { Successors } from './rebase'

/** A line that this user had begun in a list, a table or a quote which someone else remade meanwhile. */
export interface LineMove {
  /** In the line that it belongs behind, or before. */
  at: number
  isBehind: boolean
  line: PmNode
  isItem: boolean
  letters: Letter[]
  /** The start of the line, as it stood or still stands. */
  start: Letter
}

export function findLineMoves(
  letters: readonly Letter[],
  successors: Successors,
  doc: PmNode,
  isOwn: (id: Y.ID) => boolean,
): LineMove[] {
  const heirOf = (letter: Letter | undefined) =>
    letter && letter.after < 0 ? successors.get(letter) : undefined
  const isKnown = ({ before, follows }: Letter) => before >= 0 && !follows
  return letters.flatMap((start, i) => {
    if (start.char !== LINE || !start.follows || start.after >= 0 || !isOwn(start.id)) return []
    const end = letters.findIndex(({ char, before }, at) => at > i && char === LINE && before >= 0)
    const own = letters.slice(i + 1, end < 0 ? undefined : end).filter(({ before }) => before >= 0)
    const left = heirOf(letters.slice(0, i).findLast(isKnown))
    const beside = left ?? heirOf(letters.slice(i).find(isKnown))
    // Of its letters, some may stand elsewhere: the others go there.
    if (!beside || !own.length || !own.every(({ follows }) => follows)) return []
    const at = beside.after + Number(beside.char === LINE)
    const $line = doc.resolve(start.before)
    const isItem = $line.parent.type.name === 'listItem' && $line.index() === 0
    return { at, isBehind: !!left, line: $line.nodeAfter!, isItem, letters: own, start }
  })
}

/**
 * Lines that others began in a cell of a table, beside one that stands elsewhere now, as `standing` tells: they go there, and
 * leave no rows behind.
 */
export function linesInCells(
  letters: readonly Letter[],
  standing: (line: Letter) => Letter | undefined,
  isBegun: (line: Letter) => boolean,
  { doc, change }: { doc: PmNode; change: Y.Transaction },
): LineMove[] {
  const cellOf = ({ id }: Letter) => {
    let holder = holderOf(Y.getItem(change.doc.store, id) as Y.Item)
    while (holder && !nodeOf(holder)?.spec.tableRole?.includes('cell')) holder = holderOf(holder)
    return holder
  }
  const lines = letters.filter(({ char, after }) => char === LINE && after >= 0)
  const moves: LineMove[] = []
  lines.forEach((start, n) => {
    const cell = isBegun(start) ? cellOf(start) : null
    if (!cell) return
    const isBeside = (line: Letter) => !isBegun(line) && cellOf(line) === cell
    const above = lines.slice(0, n).findLast(isBeside)
    const old = above ?? lines.slice(n + 1).find(isBeside)
    const beside = old && standing(old)
    const line = beside && cellOf(beside) !== cell && doc.nodeAt(start.after)
    const i = letters.indexOf(start) + 1
    const end = letters.findIndex(({ char }, at) => at >= i && char === LINE)
    const own = letters.slice(i, end < 0 ? undefined : end).filter(({ after }) => after >= 0)
    // The last one first: of those that go to one place, each comes before the others.
    if (line)
      moves.unshift({ at: beside.after + 1, isBehind: !!above, line, isItem: false, letters: own, start })
  })
  return moves
}

// Earlier filters: which rows each one hid when it gave way, for when an undo brings it back.

import { sameValue } from '../plain'
import type { Shift } from '../shift'
import { inverse, type Move } from '../together/moves'
import { type Conditions, decideAlike, moveConditions, moveRows } from './filterConditions'

/** So many are remembered, and with so many moves since. */
const MOST = 20
const MOST_MOVES = 100

interface Hidden {
  rows: ReadonlySet<number>
  /** Those among them that fit all the same. */
  fitting: ReadonlySet<number>
}

interface Earlier extends Hidden {
  conditions: Conditions
  /** Since then, without those that were taken back. */
  moves: Move[]
}

export class EarlierFilters {
  private list: Earlier[] = []

  keep(conditions: Conditions, hidden: Hidden): void {
    this.list = this.list.filter(each => !isSame(each.conditions, conditions)).slice(1 - MOST)
    this.list.push({ conditions, ...hidden, moves: [] })
  }

  follow(move: Move): void {
    for (const { moves } of this.list) {
      const last = moves.at(-1)
      if (last && isTakenBack(last, move)) moves.pop()
      else moves.push(move)
    }
    this.list = this.list.filter(({ moves }) => moves.length <= MOST_MOVES)
  }

  /** What a filter that is back hides; rows that are new since then count as hidden. Null for one that was not there. */
  hiddenBy(conditions: Conditions): Hidden | null {
    const found =
      this.list.find(each => isSame(each.conditions, conditions)) ??
      this.list.findLast(each => decideAlike(each.moves.reduce(moveConditions, each.conditions), conditions))
    if (!found) return null
    let { conditions: then, rows, fitting } = found
    for (const move of found.moves) {
      rows = new Set([...moveRows(rows, then, move), ...newRows(move)])
      fitting = moveRows(fitting, then, move)
      then = moveConditions(then, move)
    }
    return { rows, fitting }
  }
}

/** The very records that stood there: undo puts them back. */
const isSame = (a: Conditions, b: Conditions): boolean =>
  a.filter === b.filter && a.advanced === b.advanced && a.criteria === b.criteria

function isTakenBack(last: Move, move: Move): boolean {
  const back = inverse(last)
  if (back.kind === 'order')
    return move.kind === 'order' && sameValue([back.range, back.order], [move.range, move.order])
  const parts = ({ axis, at, count, lines, deletion }: Shift) => [axis, at, count, lines, deletion]
  return move.kind === 'shift' && sameValue(parts(back), parts(move))
}

const newRows = (move: Move): readonly number[] =>
  move.kind === 'order' || move.axis === 'cols' || move.count < 0
    ? []
    : (move.lines ?? Array.from({ length: move.count }, (_, i) => move.at + i))

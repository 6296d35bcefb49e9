// One deletion: two people deleted the same row or column, and neither knew of the other. It bears the name of the deletion that
// the server heard of first; the other device calls it so from then on. So it comes back once, whoever undoes that.

import { unkey } from '../address'
import { type CellKey, MAX_COLS, MAX_ROWS } from '../records'
import { filledIn } from '../regions'
import { besideOf, limitOf, placeAfter, type Shift } from '../shift'
import type { Sheet } from '../workbook'
import { linesOf, numbersOf, placed, withBeside } from './lines'
import { inverse, type Move, type ShiftMove } from './moves'
import { goneWith } from './replaced'

/** By this device's deletion and the number in it: the same row or column in that of the others. */
export type SharedLines = Map<string, { deletion: string; n: number }>

const nameOf = ({ deletion }: Shift, n: number) => `${deletion} ${n}`

/** Where each row or column of a deletion stands beside a list, by its number. */
const placesBeside = (deletion: ShiftMove): Map<number, number> => {
  const beside = besideOf(deletion)
  const lines = linesOf(beside)
  return new Map(numbersOf(beside).map((n, i) => [n, lines[i]]))
}

/** Whether something stands beside a list, or went with a deletion of this device. */
function isBesideFilled(sheet: Sheet, own: ShiftMove, theirs: ShiftMove): boolean {
  const list = own.beside ?? theirs.beside
  if (!list) return false
  const beside = [
    { left: 0, right: list.left - 1 },
    { left: list.right + 1, right: MAX_COLS - 1 },
  ].filter(({ left, right }) => left <= right)
  const isBeside = (k: CellKey) => unkey(k)[1] < list.left || unkey(k)[1] > list.right
  return (
    goneWith(sheet.map.doc!, sheet, own.deletion!).some(({ k }) => isBeside(k)) ||
    beside.some(columns => filledIn(sheet, { top: 0, bottom: MAX_ROWS - 1, ...columns }).length > 0)
  )
}

/**
 * Notes what two deletions have in common that were made in the same state of a sheet. Rows that are one in a sorted list, and two
 * beside it, are two if anything stands there.
 */
export function noteShared(sheet: Sheet, shared: SharedLines, own: Move, theirs: Move): void {
  if (own.kind !== 'shift' || theirs.kind !== 'shift' || own.axis !== theirs.axis) return
  if (own.count >= 0 || theirs.count >= 0 || !own.deletion || !theirs.deletion) return
  const [numbers, others] = [numbersOf(own), numbersOf(theirs)]
  const places = new Map(linesOf(theirs).map((line, i) => [line, others[i]]))
  const [beside, othersBeside] = [own, theirs].map(placesBeside)
  let areApart: boolean | undefined
  for (const [i, line] of linesOf(own).entries()) {
    const n = places.get(line)
    // What is left of a deletion beside the list alone has no row in it.
    if (n === undefined || line >= limitOf(own.axis)) continue
    if (beside.get(numbers[i]) === othersBeside.get(n) || !(areApart ??= isBesideFilled(sheet, own, theirs)))
      shared.set(nameOf(own, numbers[i]), { deletion: theirs.deletion, n })
  }
}

/** A deletion with the names that count: as several, one after the other, where the others deleted only some of it. */
function deletions(move: ShiftMove, shared: SharedLines): ShiftMove[] {
  const { beside, ...listed } = move
  if (!beside) return parts(move, shared)
  // Beside a sorted list the rows may stand in another order.
  const order = [...new Set(parts(listed, shared).map(({ deletion }) => deletion!))]
  const places = parts(besideOf(move), shared, order)
  return parts(listed, shared, order).map((part, i) => withBeside(part, places[i], beside))
}

function parts(move: ShiftMove, shared: SharedLines, order: readonly string[] = []): ShiftMove[] {
  const numbers = numbersOf(move)
  const groups = new Map(order.map((deletion): [string, { line: number; n: number }[]] => [deletion, []]))
  for (const [i, line] of linesOf(move).entries()) {
    const { deletion, n } = shared.get(nameOf(move, numbers[i])) ?? {
      deletion: move.deletion!,
      n: numbers[i],
    }
    groups.set(deletion, [...(groups.get(deletion) ?? []), { line, n }])
  }
  const all: ShiftMove[] = []
  for (const [deletion, own] of groups) {
    const { owed, ...rest } = move
    const part = { ...rest, deletion, count: -own.length, nth: own.map(({ n }) => n), lines: undefined }
    const places = own.map(({ line }) => all.reduce(placeAfter, line))
    all.push(placed(all.length || !owed ? part : { ...part, owed }, places))
  }
  return all
}

/** What comes in says by the names that count, too, before which missing ones it stands. */
function amongRenamed(move: ShiftMove, shared: SharedLines): ShiftMove {
  const ahead: Record<string, readonly number[]> = {}
  for (const [name, numbers] of Object.entries(move.ahead ?? {})) {
    const known = [...shared].flatMap(([own, theirs]) => {
      const [deletion, n] = own.split(' ')
      return deletion === name ? { own: Number(n), theirs } : []
    })
    known.sort((a, b) => a.own - b.own)
    for (const deletion of new Set(known.map(({ theirs }) => theirs.deletion)))
      ahead[deletion] = numbers.map(
        first =>
          known.find(({ own, theirs }) => own >= first && theirs.deletion === deletion)?.theirs.n ??
          Number.MAX_SAFE_INTEGER,
      )
  }
  return Object.keys(ahead).length ? { ...move, ahead: { ...ahead, ...move.ahead } } : move
}

/** A move with the names that count. */
export function renamed(one: Move, shared: SharedLines): Move[] {
  const move = one.kind === 'shift' ? amongRenamed(one, shared) : one
  if (move.kind === 'order') {
    if (!move.gone) return [move]
    const rename = (all: readonly Shift[]) =>
      all.flatMap(each => deletions({ kind: 'shift', ...each }, shared)).map(({ kind: _, ...each }) => each)
    const { before, after } = move.gone
    return [{ ...move, gone: { ...move.gone, before: rename(before), after: rename(after) } }]
  }
  const isMeant = !!move.deletion && numbersOf(move).some(n => shared.has(nameOf(move, n)))
  if (!isMeant) return [move]
  return move.count < 0 ? deletions(move, shared) : deletions(inverse(move), shared).map(inverse).toReversed()
}

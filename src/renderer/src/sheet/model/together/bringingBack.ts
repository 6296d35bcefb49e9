// Bringing back: somebody wrote in rows or columns that were deleted elsewhere. These stand again, and all is as if they had
// never been away: each cell goes through the moves that were made since the deletion, as they would have been made with it.

import { shiftMerged } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { afterMoves, type Entry } from '../undo/crossing'
import type { Sheet, Workbook } from '../workbook'
import type { Birth } from './births'
import { carried } from './carried'
import { lineGone, lineIn, partOf, shiftBehind } from './lines'
import { forward, inverse, MERGE, type Move, type Owed, type ShiftMove } from './moves'
import { type Placed, rehome, type Writes, writeCells } from './settling'
import { transpose, withOrder } from './transpose'

/** What else went with a deletion, and what each cell was. */
export type Gone = Entry & { was?: Birth }

/** Answers what else went with the move at this place among all, as it stood right before. */
export type GoneWith = (i: number) => readonly Gone[]

interface Stayed {
  /** What the deletion still takes. */
  rest: Move
  /** The moves since, as they are with the rows or columns, and what brings these in before each of them. */
  later: Move[]
  returns: ShiftMove[]
  /** What brings them in now. */
  back: ShiftMove
}

/**
 * A deletion as if some rows or columns had stayed; null where it is not known how they would stand by now. `earlier` is what was
 * moved before it.
 */
function stayed(
  move: Move,
  lines: ReadonlySet<number>,
  since: readonly Move[],
  earlier: readonly Move[],
): Stayed | null {
  if (move.kind !== 'shift' || move.count > 0 || !move.deletion) return null
  const rest = partOf(move, line => !lines.has(line))
  const kept = shiftBehind(
    partOf(move, line => lines.has(line)),
    rest,
  )
  let own: Move = withOrder(kept, [...earlier, rest])
  const later: Move[] = []
  const returns: ShiftMove[] = []
  for (const next of since) {
    returns.push(inverse(own as ShiftMove))
    const turned = transpose(own, next)
    if (!turned) return null
    own = turned.earlier
    later.push(turned.later)
  }
  if (own.kind !== 'shift' || own.count !== -lines.size) return null
  return { rest, later, returns, back: inverse(withOrder(own, later)) }
}

/** The cells stood in the sheet before all the moves, but behind the `earlier` ones. Answers the insertions. */
export function bringBack(
  book: Workbook,
  sheet: Sheet,
  earlier: readonly Move[],
  moves: readonly Move[],
  written: ReadonlyMap<CellKey, Placed>,
  goneWith: GoneWith,
): Move[] {
  const history = [...moves]
  const returns: ShiftMove[][] = moves.map(() => [])
  const inserted: ShiftMove[] = []
  const homeless: [i: number, lost: [CellKey, Placed][]][] = []
  let cells = [...written]
  /** What comes along, other deletions of this device permitting. */
  let along: Gone[] = []
  const followed = (entries: readonly Gone[], move: Move) =>
    entries.flatMap(({ was, ...entry }): Gone[] => {
      const now = afterMoves(book, [sheet.id, 'cells'], entry, [{ sheetId: sheet.id, move }])
      return now ? [{ ...now, was }] : []
    })
  for (let i = 0; i < history.length; i++) {
    const move = history[i]
    const lost = cells.filter(([k]) => forward(move, k) === null)
    if (lost.length) {
      const lineOf = (k: CellKey) => (move.kind === 'shift' ? lineGone(move, k) : lineIn(k, 'rows'))
      const lines = new Set(lost.map(([k]) => lineOf(k)))
      const whole = stayed(move, lines, history.slice(i + 1), [...earlier, ...history.slice(0, i)])
      if (whole) {
        const there = new Set([...cells.map(([k]) => k), ...along.flatMap(({ k, gone }) => (gone ? [] : k))])
        const gone = returns[i].reduce(followed, goneWith(i))
        along.push(...gone.filter(({ k }) => lines.has(lineOf(k)) && !there.has(k)))
        history.splice(i, history.length, whole.rest, ...whole.later)
        for (const [n, back] of whole.returns.entries()) returns[i + 1 + n].push(back)
        inserted.push(whole.back)
      } else homeless.push([i, lost])
    }
    const next = history[i]
    cells = cells.flatMap(([k, placed]): [CellKey, Placed][] => {
      const to = forward(next, k)
      return to === null
        ? []
        : [[to, { ...placed, record: carried(placed.record, [next], sheet, sheet, k)! }]]
    })
    along = followed(along, next)
  }
  const writes: Writes = new Map(cells)
  const owed: Owed[] = []
  for (const { k, value, gone, was } of along)
    if (gone) owed.push({ part: 'cells', k, value, gone })
    else writes.set(k, { record: value as CellRecord, birth: null, isBack: true, was })
  for (const [i, back] of inserted.entries()) {
    const isLast = i === inserted.length - 1
    const move = isLast && owed.length ? { ...back, owed } : back
    const place = () => {
      if (!shiftMerged(book, sheet, back) || !isLast) return
      // Beside a list that was sorted since, other cells stand in the row of what comes along.
      for (const [k, placed] of writes) if (placed?.isBack && sheet.cells.has(k)) writes.delete(k)
      writeCells(book, sheet, writes)
    }
    book.ydoc.transact(() => book.moving(sheet, move, place), MERGE)
  }
  const since: Move[] = []
  for (const [i, lost] of homeless) {
    const path = [...history.slice(i), ...since]
    const cells = lost.map(([k, placed]): [CellKey, Placed] => {
      const record = carried(placed.record, path, sheet, sheet, k)!
      return [k, { ...placed, record }]
    })
    since.push(...rehome(book, sheet, path, new Map(cells)))
  }
  return [...inserted, ...since]
}

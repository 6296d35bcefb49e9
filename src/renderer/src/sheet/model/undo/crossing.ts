// Crossing deletions: one person deletes a row and another a column. What stood in both is in the notes of whoever was first.
// When he takes his deletion back while the other's still lasts, he leaves it to that one, which brings it back.

import { key, unkey } from '../address'
import { movedEntry } from '../positions'
import type { CellRecord } from '../records'
import { type Axis, placeAfter, shiftIn, shiftIndex } from '../shift'
import { carried } from '../together/carried'
import { lineIn, lineNamed, numberOf } from '../together/lines'
import { forward, inverse, isIdle, type Move, type Owed, type ShiftMove } from '../together/moves'
import type { Sheet, Workbook } from '../workbook'
import { MapCopy, type SheetMove } from './edits'

/** An entry of one of a sheet's maps; with `gone`, its row or column is deleted, and its key has the next one that is left. */
export type Entry = Pick<Owed, 'k' | 'value'> & { gone?: Owed['gone'] }

const withLine = (k: string, axis: Axis, line: number): string => {
  const [r, c] = unkey(k)
  return axis === 'rows' ? key(line, c) : key(r, line)
}

/** Beside a sorted list, other rows come and go than in it. */
function shiftAt(shift: ShiftMove, k: string): ShiftMove {
  const [, c] = unkey(k)
  return shiftIn(shift, c, c)
}

function moved(
  on: Sheet,
  part: string | undefined,
  { k, value }: Entry,
  sheet: Sheet,
  move: Move,
): Entry | null {
  const entry = movedEntry(on, part, k, value, sheet, move)
  if (entry) return { k: entry[0], value: entry[1] }
  if (on !== sheet || move.kind !== 'shift' || !move.deletion || part === 'rows' || part === 'cols')
    return null
  const { axis, deletion } = move
  const line = lineIn(k, axis)
  const gone = { axis, deletion, nth: numberOf(shiftAt(move, k), line) }
  return movedGone(sheet, part, { k, value, gone }, move)
}

function movedGone(sheet: Sheet, part: string | undefined, entry: Entry, move: Move): Entry | null {
  const { k, gone } = entry
  const value =
    part === 'cells' ? carried(entry.value as CellRecord | null, [move], sheet, sheet, k) : entry.value
  if (move.kind === 'order') {
    const to = forward(move, k)
    return to === null ? null : { k: to, value, gone }
  }
  const { axis } = gone!
  const own = shiftAt(move, k)
  const back = lineNamed(gone!, own)
  if (back !== undefined) return { k: withLine(k, axis, back), value }
  const line = lineIn(k, move.axis)
  const next = move.axis === axis ? placeAfter(line, own) : shiftIndex(line, own)
  return next === null ? null : { k: withLine(k, move.axis, next), value, gone }
}

/** A sheet that is deleted, or a map of it, after moves on another sheet: its formulas name cells there. */
function movedCopy(on: Sheet, part: string | undefined, copy: MapCopy, sheet: Sheet, move: Move): MapCopy {
  return new MapCopy(
    copy.entries.flatMap(([k, value]): [string, unknown][] => {
      if (value instanceof MapCopy) return [[k, movedCopy(on, k, value, sheet, move)]]
      const entry = movedEntry(on, part, k, value, sheet, move)
      return entry ? [entry] : []
    }),
  )
}

function sheetAfter(book: Workbook, { k, value }: Entry, moves: readonly SheetMove[]): Entry {
  if (!(value instanceof MapCopy)) return { k, value }
  const name = value.entries.find(([field]) => field === 'name')?.[1]
  const on = { id: k, name, map: { parent: book.sheetsMap } } as unknown as Sheet
  const follow = (copy: MapCopy, { sheetId, move }: SheetMove) => {
    const sheet = book.sheet(sheetId)
    return sheet ? movedCopy(on, undefined, copy, sheet, move) : copy
  }
  return { k, value: moves.reduce(follow, value) }
}

/** An entry after moves of others; null where it went with several of them. */
export function afterMoves(
  book: Workbook,
  [id, part]: readonly string[],
  entry: Entry,
  moves: readonly SheetMove[],
): Entry | null {
  if (id === undefined) return sheetAfter(book, entry, moves)
  const on = book.sheet(id)
  let now: Entry | null = entry
  for (const { sheetId, move } of moves) {
    const sheet = book.sheet(sheetId)
    if (!on || !sheet || !now) continue
    now = now.gone && on === sheet ? movedGone(sheet, part, now, move) : moved(on, part, now, sheet, move)
  }
  return now
}

/** An entry that others have left to an own deletion, as if nothing of that edit had been. */
export type Claimed = Pick<Owed, 'part' | 'k' | 'value'>

/**
 * A move of others as if an own one before it had not been. What it leaves to that is claimed, and goes on through the own moves
 * that were made earlier.
 */
export function withoutOwn(
  book: Workbook,
  sheetId: string,
  move: Move,
  own: Move,
  claimed: readonly Claimed[],
): { move: Move; claimed: Claimed[] } {
  const sheet = book.sheet(sheetId)
  if (!sheet || isIdle(own)) return { move, claimed: [...claimed] }
  const back = inverse(own)
  const next = claimed.flatMap(({ part, ...entry }): Claimed[] => {
    const at = moved(sheet, part, entry, sheet, back)
    return at && !at.gone ? [{ part, ...at }] : []
  })
  // A deletion that is repeated takes back what it had left.
  if (move.kind !== 'shift' || !move.owed || move.count < 0) return { move, claimed: next }
  const owed: Owed[] = []
  for (const one of move.owed) {
    const at = movedGone(sheet, one.part, one, back)
    if (at?.gone) owed.push({ part: one.part, ...at, gone: at.gone })
    else if (at) next.push({ part: one.part, ...at })
  }
  return { move: { ...move, owed }, claimed: next }
}

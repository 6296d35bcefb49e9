// Returned rows and columns: of two devices that both moved cells while apart, one settles the order, and what the other
// had deleted stands there again. All devices are told, because nobody would look.

import type * as Y from 'yjs'
import { unkey } from './address'
import { followAll, type Move, traceAll } from './moves'
import { type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from './records'
import { isFilled, storedIn } from './regions'
import type { Axis } from './shift'
import type { Sheet, Workbook } from './workbook'

const AXES = ['rows', 'cols'] as const

/** Beside the workbook's own maps, so that undo leaves it alone. */
const recordsOf = (ydoc: Y.Doc) => ydoc.getMap<Record<Axis, number[]>>('returned')

const firstCell = (axis: Axis, line: number): CellKey => (axis === 'rows' ? `${line},0` : `0,${line}`)

/** Where rows or columns stand after moves, in order. */
export function followLines(axis: Axis, lines: readonly number[], moves: readonly Move[]): number[] {
  const places = lines.flatMap(line => {
    const place = followAll(moves, firstCell(axis, line))
    return place === null ? [] : [unkey(place)[axis === 'rows' ? 0 : 1]]
  })
  return [...new Set(places)].sort((a, b) => a - b)
}

/** The cells of a row or column that hold anything. */
export function filledIn(sheet: Sheet, axis: Axis, line: number): CellRecord[] {
  const range =
    axis === 'rows'
      ? { top: line, left: 0, bottom: line, right: MAX_COLS - 1 }
      : { top: 0, left: line, bottom: MAX_ROWS - 1, right: line }
  return storedIn(sheet, range).flatMap(([, , cell]) => (isFilled(cell) ? [cell] : []))
}

/** The rows or columns that moves deleted, numbered as before the first of them. */
function deletedBy(moves: readonly Move[], axis: Axis): number[] {
  return moves.flatMap((move, i) => {
    if (move.kind !== 'shift' || move.axis !== axis || move.count >= 0) return []
    const lines = move.lines ?? Array.from({ length: -move.count }, (_, n) => move.at + n)
    return lines.flatMap(line => {
      const was = traceAll(moves.slice(0, i), firstCell(axis, line))
      return was === null ? [] : [unkey(was)[axis === 'rows' ? 0 : 1]]
    })
  })
}

/** `theirs` gave way to `standing`; both began at the same state of the sheet. */
export function announceReturned(
  { ydoc }: Workbook,
  sheet: Sheet,
  theirs: readonly Move[],
  standing: readonly Move[],
): void {
  const [rows, cols] = AXES.map(axis =>
    followLines(axis, deletedBy(theirs, axis), standing).filter(line => filledIn(sheet, axis, line).length),
  )
  if (rows.length || cols.length) recordsOf(ydoc).set(sheet.id, { rows, cols })
}

/** Answers the function that stops it. */
export function watchReturned(
  { ydoc }: Workbook,
  tell: (sheetId: string, axis: Axis, lines: readonly number[]) => void,
): () => void {
  const records = recordsOf(ydoc)
  const look = ({ keysChanged }: Y.YMapEvent<Record<Axis, number[]>>) => {
    for (const id of keysChanged) {
      const record = records.get(id)
      for (const axis of AXES) if (record?.[axis].length) tell(id, axis, record[axis])
    }
  }
  records.observe(look)
  return () => records.unobserve(look)
}

// Returned rows and columns: of two devices that both moved cells while apart, one settles the order, and what the other
// had deleted stands there again. All devices are told, also those that open the workbook later, because nobody would
// look.

import type * as Y from 'yjs'
import { unkey } from '../address'
import { type CellKey, type CellRecord, MAX_COLS, MAX_ROWS } from '../records'
import { isFilled, storedIn } from '../regions'
import type { Axis } from '../shift'
import type { Sheet, Workbook } from '../workbook'
import { followAll, type LoggedMove, type Move, movesOf, traceAll } from './moves'

const AXES = ['rows', 'cols'] as const

interface ReturnedRecord extends Record<Axis, number[]> {
  /** Absent in records of earlier versions, which only those who are there are told of. */
  at?: number
  /** The last move before it, by which the later ones are known. */
  after?: string
}

/** Beside the workbook's own maps, so that undo leaves it alone. */
const recordsOf = (ydoc: Y.Doc) => ydoc.getMap<ReturnedRecord>('returned')

/** Older ones are no news. */
const NEWS_MS = 14 * 24 * 60 * 60 * 1000

const nameOf = ({ by, from }: LoggedMove) => `${by} ${from}`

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
  const last = movesOf(ydoc, sheet.id).at(-1)
  const after = last && nameOf(last)
  if (rows.length || cols.length) recordsOf(ydoc).set(sheet.id, { rows, cols, at: Date.now(), after })
}

/** Where the lines of a record stand now; none when the moves since are no longer known. */
function linesNow({ ydoc }: Workbook, sheet: Sheet, axis: Axis, record: ReturnedRecord): number[] {
  const moves = movesOf(ydoc, sheet.id)
  const last = moves.findLastIndex(move => nameOf(move) === record.after)
  if (last < 0) return []
  return followLines(axis, record[axis], moves.slice(last + 1)).filter(
    line => filledIn(sheet, axis, line).length,
  )
}

type Returned = [sheetId: string, axis: Axis, lines: readonly number[], at?: number]

/** What came back of late, for whoever opens the workbook only now. */
export function returnedBefore(book: Workbook): Returned[] {
  return [...recordsOf(book.ydoc)].flatMap(([id, record]) => {
    const sheet = book.sheet(id)
    const { at = 0 } = record
    if (!sheet || at < Date.now() - NEWS_MS) return []
    return AXES.flatMap((axis): Returned[] => {
      const lines = linesNow(book, sheet, axis, record)
      return lines.length ? [[id, axis, lines, at]] : []
    })
  })
}

/** Answers the function that stops it. */
export function watchReturned({ ydoc }: Workbook, tell: (...returned: Returned) => void): () => void {
  const records = recordsOf(ydoc)
  const look = ({ keysChanged }: Y.YMapEvent<ReturnedRecord>) => {
    for (const id of keysChanged) {
      const record = records.get(id)
      for (const axis of AXES) if (record?.[axis].length) tell(id, axis, record[axis], record.at)
    }
  }
  records.observe(look)
  return () => records.unobserve(look)
}

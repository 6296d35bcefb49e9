// What this window's user had written in a workbook since the version was made to which another has gone back, and where that belongs.

import type * as Y from 'yjs'
import type { Restored } from '../../../lib/restoring'
import { unkey } from '../address'
import { movedEntry, shiftLines } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { Births } from '../together/births'
import { hasContent } from '../together/contested'
import { partOf } from '../together/lines'
import { forward, inverse, isFromStart, type Move, moveLog, movesOf } from '../together/moves'
import { backToWord } from '../together/replaced'
import type { Sheet, Workbook } from '../workbook'
import { valueBefore } from './edits'

export type Entry = readonly [CellKey, CellRecord]

/** The cells of a sheet as it was before the change; `isHis` tells of others' writes. To be asked while the change is being told. */
export function writtenSince(
  { sheetsMap }: Workbook,
  { id, cells }: Sheet,
  change: Y.Transaction,
  { isKnown }: Restored,
  isHis: (entry: Entry) => boolean,
): Entry[] {
  const { doc } = change
  const map = sheetsMap._map.get(id)!.content.getContent()[0] as Y.Map<unknown>
  const stood = map._map.get('cells')?.content.getContent()[0] as Y.Map<CellRecord> | undefined
  if (!stood) return []
  const births = new Births(doc, id, change)
  return ([...cells] as Entry[]).filter(entry => {
    const { client, clock } = births.find(stood._map.get(entry[0])!.lastId)
    if (!hasContent(entry[1]) || isKnown({ client, clock })) return false
    return backToWord(doc, { client, clock }).at(-1)!.client === doc.clientID || isHis(entry)
  })
}

/** How a sheet has been moved from the present one to that of the version; null where that has none, or nobody knows. The same holds. */
export function movedBack(
  { sheetsMap }: Workbook,
  { id }: Sheet,
  change: Y.Transaction,
  { isKnown }: Restored,
): Move[] | null {
  if (!isKnown(sheetsMap._map.get(id)!.id)) return null
  const log = valueBefore(moveLog(change.doc), id, change) ?? []
  const known = log.findLastIndex(move =>
    [move, ...(move.earlier ?? [])].some(({ by, to }) => isKnown({ client: by, clock: to })),
  )
  const since = log.slice(known + 1)
  if ((known < 0 && !isFromStart(log)) || since.some(({ isCut }) => isCut)) return null
  return since.toReversed().map(move => inverse<Move>(move))
}

/** The rows of these cells that the version lacks come back with them: where, and how the sheet has moved as if they had stayed. */
function withRows(cells: readonly Entry[], back: readonly Move[]): { moves: Move[]; rows: number[] } | null {
  let places = cells.map(([k]): { k: CellKey | null; isGone: boolean } => ({ k, isGone: false }))
  const moves = back.map(move => {
    const own = new Set(places.map(({ k }) => k && unkey(k)[0]))
    const isDeletion = move.kind === 'shift' && move.axis === 'rows' && move.count < 0
    const next = isDeletion ? partOf(move, line => !own.has(line)) : move
    places = places.map(({ k, isGone }) => ({
      k: k && forward(next, k),
      isGone: isGone || (!!k && !forward(move, k)),
    }))
    return next
  })
  if (places.some(({ k }) => !k)) return null
  const gone = places.flatMap(({ k, isGone }) => (isGone ? unkey(k!)[0] : []))
  return { moves, rows: [...new Set(gone)].sort((a, b) => a - b) }
}

/** Brings the cells back where they belong by now. Null where others have been at work in their rows since. */
export function bringCells(
  book: Workbook,
  sheet: Sheet,
  cells: readonly Entry[],
  back: readonly Move[],
  { isOfVersion }: Restored,
): CellKey | null {
  const since = movesOf(book.ydoc, sheet.id)
  const along = withRows(cells, back)
  if (!along || (along.rows.length && since.length)) return null
  const { moves, rows } = along
  const placed: Entry[] = []
  for (const cell of cells) {
    let entry: readonly [string, unknown] | null = cell
    for (const move of [...moves, ...since])
      entry &&= movedEntry(sheet, 'cells', entry[0], entry[1], sheet, move)
    if (!entry) return null
    placed.push(entry as Entry)
  }
  const known = new Set(placed.map(([k]) => unkey(k)[0]).filter(r => !rows.includes(r)))
  const standing = new Set([...known].map(r => r - rows.filter(row => row < r).length))
  const births = new Births(book.ydoc, sheet.id)
  for (const [k, { deleted, lastId }] of sheet.cells._map)
    if (standing.has(unkey(k as CellKey)[0]) && (deleted || !isOfVersion(births.find(lastId)))) return null
  for (const at of rows) shiftLines(book, sheet, { axis: 'rows', at, count: 1 })
  for (const [k, record] of placed) book.setCell(sheet, ...unkey(k), record)
  return placed[0][0]
}

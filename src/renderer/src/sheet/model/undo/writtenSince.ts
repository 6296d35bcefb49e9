// What this window's user had written in a workbook since the version was made to which another has gone back, and where that belongs.

import type * as Y from 'yjs'
import type { Restored } from '../../../lib/restoring'
import { unkey } from '../address'
import { movedEntry } from '../positions'
import type { CellKey, CellRecord } from '../records'
import { Births } from '../together/births'
import { hasContent } from '../together/contested'
import { inverse, isFromStart, type Move, moveLog, movesOf } from '../together/moves'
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
  const stood = map._map.get('cells')!.content.getContent()[0] as Y.Map<CellRecord>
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

/** The cells where they belong in a sheet by now. Null where others have been at work in their rows since, or the version lacks these. */
export function placesNow(
  sheet: Sheet,
  cells: readonly Entry[],
  back: readonly Move[],
  { isOfVersion }: Restored,
): Entry[] | null {
  const doc = sheet.cells.doc!
  const moves = [...back, ...movesOf(doc, sheet.id)]
  const placed: Entry[] = []
  for (const cell of cells) {
    let entry: readonly [string, unknown] | null = cell
    for (const move of moves) entry &&= movedEntry(sheet, 'cells', entry[0], entry[1], sheet, move)
    if (!entry) return null
    placed.push(entry as Entry)
  }
  const rows = new Set(placed.map(([k]) => unkey(k)[0]))
  const births = new Births(doc, sheet.id)
  for (const [k, { deleted, lastId }] of sheet.cells._map)
    if (rows.has(unkey(k as CellKey)[0]) && (deleted || !isOfVersion(births.find(lastId)))) return null
  return placed
}

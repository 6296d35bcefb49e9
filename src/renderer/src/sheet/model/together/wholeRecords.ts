// Whole records: the rules of a sheet, the names of a workbook, a table or the measures of a row are stored as one value each. Of two
// people who change one at once, both keep what they did. Each device remembers what its own changes replaced until the others know
// them, and so can put both together. Both may do so: they write the same.

import * as Y from 'yjs'
import { withChanges } from '../../../../../common/bothChanges'
import { isRecord } from '../../../../../common/cleaning'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { parted } from '../../../lib/yjs'
import { sameValue } from '../plain'
import type { Workbook } from '../workbook'
import { MERGE, moveLog } from './moves'

const PROPS = ['names', 'cellStyles', 'customViews', 'macros', 'scripts', 'theme', 'docProps']
const FIELDS = ['cond', 'validations', 'scenarios', 'sheetViews', 'editRanges', 'dataTables', 'page']
const MAPS = ['rows', 'cols', 'objects', 'tables', 'pivots']

/** Whoever changes more at once does so to all rows alike. */
const MOST_NOTED = 1000

/** A value that this device has replaced, by the write that had put it there. */
interface Note {
  client: number
  clock: number
  value: unknown
}

const isNote = (note: unknown): note is Note => isRecord(note) && 'value' in note

function isWhole({ props, sheetsMap }: Workbook, map: Y.AbstractType<any>, key: string): boolean {
  if (map === props) return PROPS.includes(key)
  if (map.parent === sheetsMap) return FIELDS.includes(key)
  return map.parent?.parent === sheetsMap && MAPS.includes(map._item!.parentSub!)
}

function noteReplaced({ ydoc }: Workbook, { beforeState }: Y.Transaction, last: Y.Item | undefined): void {
  let item = last ?? null
  while (item && item.id.clock >= (beforeState.get(item.id.client) ?? 0)) item = item.left
  if (!item || !(item.content instanceof Y.ContentAny)) return
  const value = item.content.arr.at(-1)
  // The picture itself would lie there twice: where both have changed that too, one of them counts.
  if (isRecord(value)) {
    const { src: _, ...rest } = value
    unconfirmedOf(ydoc).add([{ ...item.lastId, value: rest } satisfies Note])
  }
  if (Array.isArray(value)) unconfirmedOf(ydoc).add([{ ...item.lastId, value } satisfies Note])
}

export function watchWholeRecords(book: Workbook): void {
  const { ydoc, undo } = book
  const replaced = ({ client, clock }: Y.ID) =>
    unconfirmedOf(ydoc).notes.find(
      (note): note is Note => isNote(note) && note.client === client && note.clock === clock,
    )?.value

  ydoc.on('afterTransaction', (change: Y.Transaction) => {
    const { local, origin, changed } = change
    if (local && !undo.isOwn(origin)) return
    const isMoved = changed.has(moveLog(ydoc) as Y.AbstractType<any>)
    for (const [type, keys] of changed) {
      const map = type as Y.AbstractType<any> as Y.Map<unknown>
      if (keys.size > MOST_NOTED || (isMoved && map !== book.props)) continue
      for (const key of keys) {
        if (key === null || !isWhole(book, map, key)) continue
        if (local) {
          noteReplaced(book, change, map._map.get(key))
          continue
        }
        for (const { fallen, standing, known } of parted(change, map, key)) {
          const before = known && replaced(known)
          if (known && !before) continue
          const both = withChanges(before, fallen, standing)
          if (!sameValue(both, map.get(key))) ydoc.transact(() => map.set(key, both), MERGE)
        }
      }
    }
  })
}

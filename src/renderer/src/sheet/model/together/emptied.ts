// Emptied cells to which others gave another look at the same time: that stands in them, and nothing comes back.

import * as Y from 'yjs'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import { sameValue } from '../plain'
import type { CellKey, CellRecord } from '../records'
import { isFilled } from '../regions'
import { changedIn } from '../undo/edits'
import type { Sheet } from '../workbook'
import type { Arrival } from './arrival'
import { type Birth, Births } from './births'
import { together } from './contested'
import { deletedHere, isRestyled, replacedBy } from './replaced'
import type { Writes } from './settling'

/** Of a cell that one has emptied while the other gave it another look: that alone. */
function lookOf(before: CellRecord, restyled: CellRecord): CellRecord | null {
  const look = together(before, {}, restyled)
  return Object.keys(look).length ? look : null
}

/** Cells that one side has emptied and the other only restyled, neither knowing of the other. */
export function restyledEmpty(sheet: Sheet, arrival: Arrival): Writes {
  const { change } = arrival
  const { doc, deleteSet } = change
  const writes: Writes = new Map()
  const put = (k: CellKey, before: CellRecord | null | undefined, last: Y.Item, known: Y.Item) => {
    const restyled = arrival.content(last)
    if (!before || !restyled || !isFilled(before) || !isRestyled(before, restyled)) return
    // Written once, it never had another look: somebody has typed the same word there again.
    if (last.left === known && sameValue(before, restyled)) return
    const look = lookOf(before, restyled)
    writes.set(k, look && { record: look, birth: null })
  }
  const emptied = deletedHere(doc)
  const births = emptied && new Births(doc, sheet.id, change)
  for (const k of emptied ? changedIn(change, sheet.cells) : []) {
    const last = sheet.cells._map.get(k)
    const newest = arrival.newest(last)
    let here = last
    while (here && arrival.isNew(here.id)) here = here.left ?? undefined
    if (!newest || newest.deleted || !here?.deleted || Y.isDeleted(deleteSet, here.lastId)) continue
    if (arrival.knew(here, newest)) put(k, emptied!(births!.find(here.lastId)), newest, here)
  }
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return writes
  const isUnsent = unsentTest(delivery)
  const isDropped = deletedThere(delivery)
  // Nobody else has emptied what was written here since.
  const isKnown = ({ client, clock }: Birth) => !isUnsent(Y.createID(client, clock))
  for (const [k, item] of sheet.cells._map) {
    if (item.deleted || !isUnsent(item.lastId) || arrival.isNew(item.id)) continue
    let known: Y.Item | null = item
    while (known && isUnsent(known.id)) known = known.left
    if (known && !arrival.isNew(known.id) && isDropped(known.lastId))
      put(k, replacedBy(doc, item.lastId, null, isKnown)?.before, item, known)
  }
  return writes
}

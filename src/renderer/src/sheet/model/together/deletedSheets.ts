// Sheets that another device deleted, although there was something in them that it had not seen.

import type * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync/delivery'
import type { Workbook } from '../workbook'

/** Their ids. To be asked in `afterTransaction`, or in an observer. */
export function deletedUnseen({ sheetsMap }: Workbook, change: Y.Transaction): string[] {
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return []
  const isUnsent = unsentTest(delivery)
  return [...(change.changed.get(sheetsMap as Y.AbstractType<any>) ?? [])].flatMap(id => {
    const item = id === null || sheetsMap.has(id) ? undefined : sheetsMap._map.get(id)
    const map = item?.content.getContent()[0] as Y.Map<unknown> | undefined
    const cells = map?._map?.get('cells')?.content.getContent()[0] as Y.Map<unknown> | undefined
    const isWritten = [...(cells?._map.values() ?? [])].some(cell => isUnsent(cell.lastId))
    return isWritten ? [id!] : []
  })
}

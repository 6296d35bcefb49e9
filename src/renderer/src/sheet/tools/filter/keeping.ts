// What the filters hide is kept in the workbook soon after this window changed it.

import type * as Y from 'yjs'
import type { OpenListener, SheetController } from '../../commands'
import { storeFilteredRows } from '../../model/lists/filteredRows'
import { MERGE } from '../../model/together/moves'

/** Long enough for the change to be painted first. */
const PAUSE = 100 // ms

const timers = new WeakMap<SheetController, ReturnType<typeof setTimeout>>()

export function keepHiddenSoon(ctl: SheetController): void {
  clearTimeout(timers.get(ctl))
  const keep = () => {
    if (!ctl.closed && !storeFilteredRows(ctl.book, ctl.calc)) keepHiddenSoon(ctl)
  }
  timers.set(ctl, setTimeout(keep, PAUSE))
}

/** What others change is theirs to keep: a window that only looks on writes nothing. */
export const keepHidden: OpenListener = ctl => {
  const { ydoc, undo } = ctl.book
  const follow = ({ local, origin, changed }: Y.Transaction) => {
    // A merge drops what was kept in another order.
    const isMerged = origin === MERGE && changed.size > 0
    if (local && (undo.isOwn(origin) || isMerged)) keepHiddenSoon(ctl)
  }
  ydoc.on('afterTransaction', follow)
  return () => {
    clearTimeout(timers.get(ctl))
    ydoc.off('afterTransaction', follow)
  }
}

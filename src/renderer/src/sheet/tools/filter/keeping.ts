// What the filters hide is kept in the workbook soon after this window changed it.

import type * as Y from 'yjs'
import type { OpenListener, SheetController } from '../../commands'
import { storeFilteredRows } from '../../model/lists/filteredRows'
import { asksToKeep } from '../../model/lists/storedHiding'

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
  const { ydoc } = ctl.book
  const follow = (change: Y.Transaction) => {
    if (asksToKeep(ctl.book, change)) keepHiddenSoon(ctl)
  }
  ydoc.on('afterTransaction', follow)
  return () => {
    clearTimeout(timers.get(ctl))
    ydoc.off('afterTransaction', follow)
  }
}

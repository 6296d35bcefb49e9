// Losses: a command that writes over filled cells which its user did not name says so, with undo at hand.

import type * as Y from 'yjs'
import { trWith } from '../../i18n'
import { inRange, rangeName, unkey } from '../model/address'
import { sameValue } from '../model/plain'
import type { CellRange, CellRecord } from '../model/records'
import { blocksOf, isFilled } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'

const MOST_NAMED = 3

const contentOf = ({ f, v, pic }: Partial<CellRecord> = {}) => ({ f, v, pic })

/** Runs a change that is a step of its own. `named` are the cells that the user chose for it. */
export function tellingLosses<T>(ctl: SheetController, sheet: Sheet, named: CellRange, change: () => T): T {
  const lost: [number, number][] = []
  const watch = (event: Y.YMapEvent<CellRecord>) => {
    event.changes.keys.forEach(({ oldValue }, k) => {
      const [r, c] = unkey(k)
      const isLost = isFilled(oldValue) && !sameValue(contentOf(oldValue), contentOf(sheet.cells.get(k)))
      if (isLost && !inRange(named, r, c)) lost.push([r, c])
    })
  }
  sheet.cells.observe(watch)
  try {
    return change()
  } finally {
    sheet.cells.unobserve(watch)
    if (lost.length) tell(ctl, lost)
  }
}

function tell(ctl: SheetController, lost: [number, number][]): void {
  const blocks = blocksOf(lost).map(rangeName)
  const names = blocks.slice(0, MOST_NAMED).join(' ') + (blocks.length > MOST_NAMED ? ' …' : '')
  ctl.toast(trWith('أُزيل ما كان في {0}.', `\u2066${names}\u2069`), {
    label: 'تراجع',
    run: () => ctl.cmd.undo(),
  })
  // The button would take back another step once one follows.
  const { undo } = ctl.book
  const last = undo.undoStack.at(-1)
  const stop = undo.onStep(() => {
    if (undo.undoStack.at(-1) === last) return
    stop()
    ctl.toast('')
  })
}

// Losses: a command that puts something else where its user may not expect it says so, with undo at hand.

import { trWith } from '../../i18n'
import { inRange, rangeName, unkey } from '../model/address'
import { sameValue } from '../model/plain'
import type { CellRange, CellRecord } from '../model/records'
import { blocksOf, isFilled } from '../model/regions'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'

const MOST_NAMED = 3

const contentOf = ({ f, v, pic }: Partial<CellRecord> = {}) => ({ f, v, pic })

/**
 * Runs a change that is a step of its own. `named` are the cells that the user gave it to write over; null where he named
 * none, or only the place where its output begins.
 */
export function tellingLosses<T>(
  ctl: SheetController,
  sheet: Sheet,
  named: CellRange | readonly CellRange[] | null,
  change: () => T,
): T {
  const given = [named ?? []].flat()
  const lost: [number, number][] = []
  const stop = ctl.book.undo.onEdit(({ maps }) => {
    const cells = maps.find(({ path }) => path[0] === sheet.id && path[1] === 'cells')
    for (const { to, before, after } of cells?.writes ?? []) {
      const [was, now] = [before ?? undefined, after ?? undefined] as (CellRecord | undefined)[]
      if (to === null || !isFilled(was) || given.some(range => inRange(range, ...unkey(to)))) continue
      if (!sameValue(contentOf(was), contentOf(now))) lost.push(unkey(to))
    }
  })
  try {
    return change()
  } finally {
    stop()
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

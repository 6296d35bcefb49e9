// Solving on screen: the search runs in slices, and its answer stands in the cells while the user decides.

import { tr } from '../../../i18n'
import type { SheetController } from '../../commands'
import type { Steps } from '../../model/slices'
import { type SolverJob, type SolverResult, solve } from '../../solver'
import { tryValues } from '../whatIf'

function* until<T>(signal: AbortSignal, steps: Steps<T>): Steps<T | undefined> {
  while (!signal.aborted) {
    const next = steps.next()
    if (next.done) return next.value
    yield
  }
  return undefined
}

function reportOf({ message, objective }: SolverResult): string {
  // The mark keeps a minus sign before its number.
  const reached = Number.isNaN(objective) ? '—' : `\u200e${Number(objective.toPrecision(10))}`
  return `${tr(message)}\n${tr('الهدف')}: ${reached}`
}

/** Values that solve nothing are shown, and then taken back whatever the user does. */
async function offer(ctl: SheetController, result: SolverResult, onWritten: () => void): Promise<void> {
  const { ok, sheet, cells, values } = result
  const { dialogs } = ctl
  if (!cells.length) return dialogs.info('Solver', result.message)
  const settle = tryValues(ctl, sheet, cells, values)
  if (!settle) return
  onWritten()
  const [title, report] = ['نتائج Solver', reportOf(result)]
  if (!ok) await dialogs.info(title, report)
  settle(ok && (await dialogs.confirm(title, `${report}\n${tr('هل تحتفظ بالحل؟')}`)))
  ctl.returnFocus()
}

/** Over when the search is: `onWritten` is called only if its values reach the cells. The signal ends it unanswered. */
export async function runSolver(
  ctl: SheetController,
  job: SolverJob,
  signal: AbortSignal,
  onWritten: () => void,
): Promise<void> {
  await ctl.afterReading(
    () => until(signal, solve(ctl.calc, ctl.sheet, job)),
    result => {
      if (result) void offer(ctl, result, onWritten)
    },
  )
}

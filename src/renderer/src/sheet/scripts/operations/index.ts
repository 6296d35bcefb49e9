// The one door between a script and the page: every call arrives here as text, and is answered as text.

import { tr } from '../../../i18n/words'
import { OUT_OF_MEMORY, OutOfMemory } from '../../model/undo/memory'
import type { HostFunction } from '../interpreter'
import { FAILURES } from '../limits'
import type { Run } from '../run'
import { memberOf, type Operations } from './arguments'
import { CELL_OPERATIONS } from './cells'
import { INTL_OPERATIONS } from './intl'
import { LINE_OPERATIONS } from './lines'
import { SHEET_OPERATIONS } from './sheets'

const OPERATIONS: Operations = {
  ...CELL_OPERATIONS,
  ...LINE_OPERATIONS,
  ...SHEET_OPERATIONS,
  ...INTL_OPERATIONS,
  log: (run, line) => run.print(String(line)),
}

const descend = (depth: number): number => (depth ? descend(depth - 1) + 1 : 0)

/** A script may call from so deep that the page's own stack would overflow in the middle of a write. */
function needStack(): void {
  try {
    descend(400)
  } catch {
    throw new Error(tr(FAILURES.stack))
  }
}

/** `checkpoint` lets formulas and indexes follow what a call has written. */
export function hostFunction(run: Run, checkpoint: () => void): HostFunction {
  function perform(call: string): unknown {
    run.checkTime()
    needStack()
    const [name, ...args] = JSON.parse(call)
    try {
      return memberOf(OPERATIONS, name)(run, ...args)
    } finally {
      checkpoint()
    }
  }
  return call => {
    try {
      const value = perform(call)
      return value === undefined ? undefined : JSON.stringify({ value })
    } catch (error) {
      const message = error instanceof OutOfMemory ? tr(OUT_OF_MEMORY) : (error as Error).message
      return JSON.stringify({ error: String(message) })
    }
  }
}

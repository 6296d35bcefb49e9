// Long work in short stretches, so that the window draws and answers between them.

import { nextTask } from '../../../../../common/nextTask'

const STRETCH_MS = 20

/** Gives a function to await after each piece of work. */
export function breather(): () => Promise<void> {
  let since = performance.now()
  return async () => {
    if (performance.now() - since < STRETCH_MS) return
    await nextTask()
    since = performance.now()
  }
}

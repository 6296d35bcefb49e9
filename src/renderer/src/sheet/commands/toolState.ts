// A tool's own state: one record for each screen, whose changes reach `useWatch`.

import type { SheetController } from './controller'

export interface ToolState<State> {
  get(ctl: SheetController): Readonly<State>
  set(ctl: SheetController, patch: Partial<State>): void
}

export function toolState<State extends object>(first: (ctl: SheetController) => State): ToolState<State> {
  const states = new WeakMap<SheetController, State>()
  const get = (ctl: SheetController) => {
    if (!states.has(ctl)) states.set(ctl, first(ctl))
    return states.get(ctl)!
  }
  return {
    get,
    set(ctl, patch) {
      states.set(ctl, { ...get(ctl), ...patch })
      ctl.notify()
    },
  }
}

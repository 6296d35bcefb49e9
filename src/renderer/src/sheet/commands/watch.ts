// How components find the controller, and follow just the part of it that they show.

import { createContext, use, useEffect, useRef, useSyncExternalStore } from 'react'
import type { SheetCommands } from './contract'
import type { SheetController } from './controller'
import { pinSelection, tellGone } from './pinned'

export const ControllerContext = createContext<SheetController | null>(null)

/** Follows nothing: for handlers, which read when they run. */
export function useController(): SheetController {
  const ctl = use(ControllerContext)
  if (!ctl) throw new Error('useController needs a workbook around it')
  return ctl
}

export const useCommands = (): SheetCommands => useController().cmd

const isPlain = (value: unknown): value is Record<string, unknown> =>
  Array.isArray(value) || (!!value && Object.getPrototypeOf(value) === Object.prototype)

function alike(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isPlain(a) || !isPlain(b)) return false
  const names = Object.keys(a)
  return names.length === Object.keys(b).length && names.every(name => Object.is(a[name], b[name]))
}

/** Draws the component again when what `read` gives has changed. Lists and records are compared member by member. */
export function useWatch<T>(read: (ctl: SheetController) => T): T {
  const ctl = useController()
  const last = useRef<{ value: T; revision: number; read: unknown }>(null)
  return useSyncExternalStore(ctl.subscribe, () => {
    const { revision } = ctl
    const known = last.current
    if (known?.revision === revision && known.read === read) return known.value
    const next = read(ctl)
    last.current = { value: known && alike(known.value, next) ? known.value : next, revision, read }
    return last.current.value
  })
}

/**
 * For a menu about the selected cells, `open` while it is: what runs its commands, but none on other cells once somebody else has
 * deleted these.
 */
export function useSelected(open: unknown): (command: () => unknown) => void {
  const ctl = useController()
  const pinned = useRef<ReturnType<typeof pinSelection>>(null)
  useEffect(() => {
    if (!open) return
    pinned.current = pinSelection(ctl)
    return () => {
      pinned.current?.()
      pinned.current = null
    }
  }, [ctl, open])
  return command => {
    const isGone = pinned.current?.() === null
    pinned.current = null
    if (isGone) tellGone(ctl)
    else command()
  }
}

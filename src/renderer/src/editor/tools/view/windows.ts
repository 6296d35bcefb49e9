// The program's windows, as the host knows them, and scrolling together with the one beside this.

import { type RefObject, useEffect, useState } from 'react'
import { bridge, type WindowEntry, type WindowsState } from '../../../../../bridge'

export const report = (error: unknown): void => console.error('[windows]', error)

export function useWindowPair(): WindowsState {
  const [state, setState] = useState<WindowsState>({ sideBySide: false, sync: false })
  useEffect(() => {
    bridge?.windows.state().then(setState, report)
    return bridge?.windows.onState(setState)
  }, [])
  return state
}

/** Asked anew whenever `occasion` changes. */
export function useWindowList(occasion?: unknown): readonly WindowEntry[] {
  const [windows, setWindows] = useState<WindowEntry[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the occasion is only a reason to ask
  useEffect(() => void bridge?.windows.list().then(setWindows, report), [occasion])
  return windows
}

export function useScrollTogether(workspace: RefObject<HTMLElement | null>): void {
  const { sync } = useWindowPair()
  useEffect(() => {
    const element = workspace.current
    if (!sync || !element || !bridge) return
    const { scrolled, onScroll } = bridge.windows
    const range = () => element.scrollHeight - element.clientHeight
    /** Where the other window put this one: that is not told back. */
    let ledTo: number | null = null
    const tell = () => {
      if (element.scrollTop === ledTo) return
      ledTo = null
      scrolled(range() > 0 ? element.scrollTop / range() : 0)
    }
    const stopFollowing = onScroll(ratio => {
      element.scrollTop = ratio * range()
      ledTo = element.scrollTop
    })
    element.addEventListener('scroll', tell, { passive: true })
    return () => {
      stopFollowing()
      element.removeEventListener('scroll', tell)
    }
  }, [sync, workspace])
}

// The menu of the program's open windows.

import { useEffect, useState } from 'react'
import { bridge, type WindowEntry } from '../../../../../bridge'

/**
 * Lists the open windows and focuses the one picked. The list is fetched once when the menu is
 * mounted, so it starts empty and doesn't follow later changes; failures only go to the console.
 */
const report = (error: unknown) => console.error('[windows]', error)

export function WindowList({ close }: { close: () => void }) {
  const [windows, setWindows] = useState<WindowEntry[]>([])
  useEffect(() => {
    bridge?.windows.list().then(setWindows, report)
  }, [])
  return windows.map(({ id, title, focused }, i) => (
    <button
      key={id}
      type="button"
      className={focused ? 'menu-item checked' : 'menu-item'}
      aria-current={focused || undefined}
      onClick={() => {
        // The menu closes at once, without waiting for the other window to take the focus.
        close()
        bridge?.windows.focus(id).catch(report)
      }}
    >
      {i + 1} <span dir="auto">{title}</span>
    </button>
  ))
}

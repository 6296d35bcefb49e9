// The window's own frame: the colours of its caption buttons, and a strip to drag it by.

import { useEffect } from 'react'
import { bridge, type ChromeName } from '../../../bridge'
import { onAppearance, windowChromeColors } from '../lib/appearance'

/** While the calling screen shows, the caption buttons match its bar. */
export function useWindowChrome(bar: ChromeName): void {
  useEffect(() => {
    const colour = () => void bridge?.setWindowChrome(bar, windowChromeColors(bar))
    colour()
    return onAppearance(colour)
  }, [bar])
}

/** For screens without a bar at the top. */
export function WindowDragStrip() {
  return <div className="window-drag-strip" aria-hidden="true" />
}

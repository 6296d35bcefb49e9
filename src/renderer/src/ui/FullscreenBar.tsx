// The way out of a full screen that was begun by key, where the window has no title bar. It stands over every screen.

import { useEffect, useState } from 'react'
import { bridge } from '../../../bridge'
import { tr } from '../i18n'
import { Icon } from './icons/Icon'
import { stop } from './ribbon/Btn'

export function FullscreenBar() {
  const [isFull, setIsFull] = useState(false)

  useEffect(() => {
    const windows = bridge?.windows
    if (!windows) return
    const stop = windows.onKeyFullscreen(setIsFull)
    windows.isKeyFullscreen().then(setIsFull, error => console.error('[full screen]', error))
    return stop
  }, [])
  useEffect(() => {
    document.documentElement.toggleAttribute('data-fullscreen', isFull)
  }, [isFull])

  if (!isFull) return null
  return (
    <div className="fullscreen-bar">
      <button
        type="button"
        className="btn"
        onMouseDown={stop} // the document keeps the keys
        onClick={() => void bridge?.windows.leaveFullscreen()}
      >
        <Icon name="fullscreen-exit" size={18} />
        {tr('الخروج من ملء الشاشة (F11)')}
      </button>
    </div>
  )
}

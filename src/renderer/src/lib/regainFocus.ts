// At the first write that a full disk refuses, the browser opens a notice of its own off the screen, which takes the
// keys. No switch turns it off, so the window that was being typed in takes them back.

import { bridge } from '../../../bridge'

const NOTICE_MS = 2000

async function focusWindow(): Promise<void> {
  const own = (await bridge?.windows.list())?.find(({ focused }) => focused)
  if (own) await bridge?.windows.focus(own.id)
}

/** Called when a write has failed. */
export function keepKeys(): void {
  if (!globalThis.navigator?.userActivation?.isActive) return
  const takeBack = () => void focusWindow().catch(error => console.error('[windows]', error))
  if (!document.hasFocus()) takeBack()
  else window.addEventListener('blur', takeBack, { once: true, signal: AbortSignal.timeout(NOTICE_MS) })
}

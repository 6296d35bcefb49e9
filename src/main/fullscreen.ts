// Full screen by key, by the host and by the page itself.
import type { DesktopWindow } from '../shell/windows'

const LEAVE_MS = 300

export class Fullscreen {
  private readonly byKey = new Set<DesktopWindow>()
  /** What each window was before; it comes back to that. */
  private readonly maximized = new Set<DesktopWindow>()

  async set(window: DesktopWindow, on: boolean): Promise<void> {
    const shape = await window.shape()
    if (on === (shape === 'fullscreen')) return
    if (on) {
      if (shape === 'maximized') this.maximized.add(window)
      await window.setShape('fullscreen')
      return
    }
    this.byKey.delete(window)
    await window.setShape(this.maximized.delete(window) ? 'maximized' : 'normal')
  }

  async toggleByKey(window: DesktopWindow): Promise<void> {
    const on = (await window.shape()) !== 'fullscreen'
    await this.set(window, on)
    if (on) this.byKey.add(window)
  }

  /** A full screen that the user chose by key outlives the page's own. */
  pageLeft(window: DesktopWindow): void {
    setTimeout(() => {
      if (window.closed || this.byKey.has(window)) return
      this.set(window, false).catch(error => console.error('[window]', error))
    }, LEAVE_MS)
  }

  forget(window: DesktopWindow): void {
    this.byKey.delete(window)
    this.maximized.delete(window)
  }
}

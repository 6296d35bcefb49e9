// Full screen by key, and for as long as a page asks for it.
import type { Rect, WindowShape } from '../shell/types'
import type { DesktopWindow } from '../shell/windows'
import type { Guest } from './door'
import { Turns } from './turns'

const LEAVE_MS = 300
/** Until the page has told that a video in it left its own full screen, and the window's is there again. */
const RETURN_MS = 700
/** The browser tells nobody when the window manager ends a full screen. */
const WATCH_MS = 1000

interface Place {
  bounds: Rect
  shape: WindowShape
}

interface Hold {
  guest: Guest
  wasFull: boolean
  /** What it was on the screen that it left. */
  home?: Place
  stopWatching: () => void
}

const report = (error: unknown) => console.error('[window]', error)

export class Fullscreen {
  private readonly byKey = new Set<DesktopWindow>()
  /** What each window was before; it comes back to that. */
  private readonly maximized = new Set<DesktopWindow>()
  private readonly holds = new Map<DesktopWindow, Hold>()
  private readonly turns = new WeakMap<DesktopWindow, Turns>()

  /** `tell` hears when a window's full screen by key begins and ends: its title bar is gone, so the page shows a way out. */
  constructor(private readonly tell: (window: DesktopWindow, on: boolean) => void = () => undefined) {}

  isByKey(window: DesktopWindow): boolean {
    return this.byKey.has(window)
  }

  /**
   * Until the page gives it back, reloads or crashes. The page hears when someone else ends it. On another screen when
   * that is given; the window comes back afterwards.
   */
  hold(window: DesktopWindow, guest: Guest, screen?: Rect): Promise<void> {
    const { page } = guest
    return this.inTurn(window, async () => {
      if (this.holds.has(window) || page.aborted) return
      const wasFull = (await window.shape()) === 'fullscreen'
      const release = () => void this.release(window).catch(report)
      const timer = setInterval(() => void this.noticeEnd(window).catch(report), WATCH_MS)
      const stopWatching = () => {
        clearInterval(timer)
        page.removeEventListener('abort', release)
      }
      const home = screen && (await this.leaveFor(window, screen))
      this.holds.set(window, { guest, wasFull, home, stopWatching })
      if (page.aborted) release()
      else page.addEventListener('abort', release)
      await this.set(window, true)
    })
  }

  release(window: DesktopWindow): Promise<void> {
    return this.inTurn(window, async () => {
      const hold = this.drop(window)
      if (!hold || window.closed) return
      if (hold.home) await this.bringHome(window, hold.home)
      else if (!hold.wasFull) await this.set(window, false)
    })
  }

  toggleByKey(window: DesktopWindow): Promise<void> {
    return this.inTurn(window, async () => {
      const on = (await window.shape()) !== 'fullscreen'
      await this.set(window, on)
      if (on) {
        this.byKey.add(window)
        this.tell(window, true)
      } else {
        this.endByKey(window) // also where the window manager had ended it before
        await this.tellEnd(window)
      }
    })
  }

  /** As the key does, from the page. */
  leaveByKey(window: DesktopWindow): Promise<void> {
    return this.inTurn(window, async () => {
      await this.set(window, false)
      this.endByKey(window)
    })
  }

  /**
   * A full screen that the user chose by key, or that a show holds, outlives that of a video in the page. Where it is
   * the window manager's, the browser has ended it with its own.
   */
  pageLeft(window: DesktopWindow): void {
    const isWanted = () => this.byKey.has(window) || this.holds.has(window)
    const settle = () => {
      if (!window.closed) this.inTurn(window, () => this.set(window, isWanted())).catch(report)
    }
    if (isWanted()) settle()
    else setTimeout(settle, LEAVE_MS)
  }

  forget(window: DesktopWindow): void {
    this.drop(window)
    this.byKey.delete(window)
    this.maximized.delete(window)
  }

  private async noticeEnd(window: DesktopWindow): Promise<void> {
    if (!(await this.hasEnded(window))) return
    await new Promise(resolve => setTimeout(resolve, RETURN_MS))
    await this.inTurn(window, async () => {
      if (!(await this.hasEnded(window))) return
      this.endByKey(window)
      await this.tellEnd(window)
      this.forget(window)
    })
  }

  private async hasEnded(window: DesktopWindow): Promise<boolean> {
    if (!this.holds.has(window) || window.closed) return false
    return !['fullscreen', 'minimized'].includes(await window.shape())
  }

  private drop(window: DesktopWindow): Hold | undefined {
    const hold = this.holds.get(window)
    hold?.stopWatching()
    this.holds.delete(window)
    return hold
  }

  /** Someone else has ended it. */
  private async tellEnd(window: DesktopWindow): Promise<void> {
    const hold = this.drop(window)
    hold?.guest.tell('windows:fullscreen-ended')
    if (!hold?.home) return
    const { bounds, shape } = hold.home
    await this.bringHome(window, { bounds, shape: shape === 'fullscreen' ? 'normal' : shape })
  }

  private async leaveFor(window: DesktopWindow, screen: Rect): Promise<Place> {
    const shape = await window.shape()
    await window.setShape('normal')
    const bounds = await window.bounds()
    await window.setBounds(screen)
    return { bounds, shape }
  }

  private async bringHome(window: DesktopWindow, { bounds, shape }: Place): Promise<void> {
    await window.setBounds(bounds)
    if (shape !== 'normal') await window.setShape(shape)
  }

  private endByKey(window: DesktopWindow): void {
    if (this.byKey.delete(window)) this.tell(window, false)
  }

  /** Each change reads the shape that the one before it left. */
  private inTurn(window: DesktopWindow, change: () => Promise<void>): Promise<void> {
    const turns = this.turns.get(window) ?? new Turns()
    this.turns.set(window, turns)
    return turns.take(change)
  }

  private async set(window: DesktopWindow, on: boolean): Promise<void> {
    const shape = await window.shape()
    if (on === (shape === 'fullscreen')) return
    if (on) {
      if (shape === 'maximized') this.maximized.add(window)
      await window.setShape('fullscreen')
      return
    }
    this.endByKey(window)
    await window.setShape(this.maximized.delete(window) ? 'maximized' : 'normal')
  }
}

// The program's windows: each shows one app, on its start screen or on a document.
import { type AppKind, kindOfId } from '../common/apps'
import type { Desktop } from '../shell/desktop'
import type { Rect } from '../shell/types'
import type { DesktopWindow } from '../shell/windows'
import { type Door, type Guest, PAGE_ORIGIN } from './door'
import { APP_TITLES } from './settings'

export interface AppWindow {
  id: number
  app: AppKind
  guest: Guest
  desk: DesktopWindow
  /** The page that asked for the window. */
  opener?: Guest
}

export interface WindowWish {
  app?: AppKind
  docId?: string
  /** The new window opens beside this one, in its size. */
  neighbour?: AppWindow | null
}

const FIRST_SIZE = { width: 1360, height: 880 }
const STEP = 30
const DOC_ID = /^[\w-]{1,80}$/

export const cleanDocId = (id: unknown): string | undefined =>
  typeof id === 'string' && DOC_ID.test(id) ? id : undefined

export class AppWindows {
  /** The first window; when it closes, the first visible one that is left. */
  main: AppWindow | null = null
  private readonly windows = new Map<number, AppWindow>()

  constructor(
    private readonly desktop: Desktop,
    private readonly door: Door,
    /** The script of preload.ts, built. */
    private readonly preload: (guest: Guest) => string,
  ) {}

  /** The window is there at once; `desk.ready` tells when it stands on the screen. */
  createWindow({ docId, neighbour, app = docId ? kindOfId(docId) : 'word' }: WindowWish): AppWindow {
    const url = new URL(`${PAGE_ORIGIN}/${app}/`)
    url.searchParams.set('app', app)
    if (docId) url.searchParams.set('doc', docId)
    const guest = this.door.invite(url)
    const desk = this.desktop.openWindow({
      url: url.href,
      title: APP_TITLES[app],
      bounds: neighbour ? this.boundsBeside(neighbour) : undefined,
      size: FIRST_SIZE,
      script: this.preload(guest),
    })
    const window: AppWindow = { id: desk.id, app, guest, desk, opener: neighbour?.guest }
    this.windows.set(window.id, window)
    this.main ??= window
    return window
  }

  /** As large and a step further, but whole on the screen: beside a maximised window it is smaller. */
  private async boundsBeside({ desk }: AppWindow): Promise<Rect | null> {
    try {
      const [{ x, y, width, height }, { workArea }] = await Promise.all([
        desk.bounds(),
        this.desktop.displayOf(desk),
      ])
      const [w, h] = [Math.min(width, workArea.width - STEP), Math.min(height, workArea.height - STEP)]
      return {
        x: Math.min(x + STEP, workArea.x + workArea.width - w),
        y: Math.min(y + STEP, workArea.y + workArea.height - h),
        width: w,
        height: h,
      }
    } catch {
      return null // closed meanwhile
    }
  }

  /** In the order of their ids, hidden ones too. */
  all(): AppWindow[] {
    return [...this.windows.values()]
  }

  get(id: number): AppWindow | undefined {
    return this.windows.get(id)
  }

  ofGuest(guest: Guest): AppWindow | undefined {
    return this.all().find(window => window.guest === guest)
  }

  windowOf(app: AppKind): AppWindow | undefined {
    return this.all().find(window => window.app === app)
  }

  /** A window has closed. */
  forget(id: number): void {
    const window = this.windows.get(id)
    if (!window) return
    this.windows.delete(id)
    window.guest.leave()
    if (this.main === window) this.main = this.all().find(({ desk }) => desk.visible) ?? null
  }
}

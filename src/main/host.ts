// The host: what every service works with. A service registers its channels in a function that takes the host.

import type { Desktop } from '../shell/desktop'
import type { HiddenBrowser } from '../shell/hidden'
import type { System } from '../shell/system'
import type { Dialogs } from '../shell/types'
import type { AppWindow, AppWindows } from './appWindows'
import type { Door, Guest } from './door'
import type { Fullscreen } from './fullscreen'
import type { LocalServer } from './localServer'

export interface Host {
  /** The program's. */
  version: string
  /** The data folder. */
  folder: string
  door: Door
  desktop: Desktop
  /** For pages that nobody sees. */
  hidden: HiddenBrowser
  system: System
  windows: AppWindows
  /** What gives a page its bridge. */
  scriptFor: (guest: Guest) => string
  fullscreen: Fullscreen
  /** The built-in document server, or why it could not start. */
  server: Promise<LocalServer>
  /** Native dialogs before a window, or before none. */
  dialogs: (window?: AppWindow | null) => Dialogs
  /** Loads a window's page anew, unless the page asks to stay and its user agrees. */
  reload: (window: AppWindow) => Promise<void>
  /** Closes the window when its page agrees; answers whether it did. */
  close: (window: AppWindow) => Promise<boolean>
  /** Closes every window, one after another; one that stays open stops it. */
  quit: () => Promise<boolean>
}

export type Service = (host: Host) => void

/** The window whose page asks; the main window when the page has none. */
export function ownerOf(host: Host, guest: Guest): AppWindow {
  const window = host.windows.ofGuest(guest) ?? host.windows.main
  if (!window) throw new Error('no window is open')
  return window
}

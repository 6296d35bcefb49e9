// Messages between a page's wire and the host's door.
import type { DialogRequests } from './dialogs/records'

/** Bytes up to this length travel within a message; longer ones by a request of their own. */
export const INLINE_BYTES = 256 * 1024

export const SOCKET_PATH = '/~socket'
/** Where large pieces go and come from. */
export const BYTES_HOST = 'bytes.quorvel.localhost'

/** From a page. Without an id nothing is answered. `bytes` names a piece that came ahead. */
export interface Ask {
  id?: number
  channel: string
  args: unknown[]
}

/** From the host: an answer to an id, or an event. */
export type Tell = { id: number; answer?: unknown; error?: string } | { channel: string; payload: unknown[] }

/** Around the text of a message whose bytes travel apart. */
export interface Apart {
  text: string
  bytes: string
  size: number
}

/** What the pointer stands on, for the menu of a page that shows none of its own. */
export interface MenuPlace {
  word: string // empty where no text is edited
  isEditable: boolean
  hasSelection: boolean
}

export type MenuAction = 'replace' | 'learn' | 'cut' | 'copy' | 'paste' | 'select-all'

/** Without an action the entry is only read. */
export interface MenuItem {
  label: string
  action?: MenuAction
  /** Stands apart from the one before. */
  isApart?: boolean
}

/** Asked by the program's own script in a page, not by the page. */
export interface OwnRequests extends DialogRequests {
  'page:menu': (place: MenuPlace) => MenuItem[]
}

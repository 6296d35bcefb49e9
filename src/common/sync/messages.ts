// Messages: the JSON texts of the sync socket, and the codes with which the server closes it.

import type { AccountUser } from '../session'

export type ClientMessage =
  | { t: 'auth'; token: string }
  | { t: 'join'; doc: string; title: string }
  | { t: 'leave'; doc: string }
  | { t: 'ack?'; doc: string; n: number }

export type ServerMessage =
  | { t: 'ready'; user: AccountUser }
  | { t: 'docs-changed' }
  | { t: 'joined' | 'peer-joined' | 'denied' | 'deleted'; doc: string }
  /** The server cannot open this document, or cannot write it to its disk. The other documents go on. */
  | { t: 'failed'; doc: string }
  | { t: 'ack'; doc: string; n: number }

export const CLOSE_AUTH = 4001
export const CLOSE_BAD_MESSAGE = 4002
/** With CLOSE_AUTH: the line was too slow to sign in on. Any other reason means that the token is refused. */
export const AUTH_TIMEOUT = 'auth_timeout'

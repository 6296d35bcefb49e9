// Messages: the JSON texts of the sync socket, and the codes with which the server closes it.

import type { AccountUser } from '../session'

/**
 * The next `n` updates of the document are the pieces of one change. Half a sort is no state to type into, so the
 * server passes them on together, and a window takes them at once.
 */
export type PiecesMessage = { t: 'pieces'; doc: string; n: number }

/**
 * What of a change takes its turn: it moves things in which others may be writing, or it begins something in a place that they may
 * take for free as well.
 */
export type InTurn = 'moves' | 'begins' | null

/** Of several changes that go as one. */
export const bothInTurn = (one: InTurn, other: InTurn): InTurn => (one === 'moves' ? one : (other ?? one))

export type ClientMessage =
  | PiecesMessage
  | { t: 'auth'; token: string }
  /** `begins` as in the answer: the window tells which of its changes begin something, and understands the same of others. */
  | { t: 'join'; doc: string; title: string; begins?: boolean }
  | { t: 'leave'; doc: string }
  | { t: 'ack?'; doc: string; n: number }
  /** An ack says that the server has the changes; this asks for them to be on its disk. */
  | { t: 'flush'; doc: string }
  /**
   * How many updates of the document had come in since the window joined, when it made the next change. One that moves
   * things is taken only if that is all, and none that had not heard of the last such change. One that begins something must have
   * heard of the last that did so, too.
   */
  | { t: 'heard'; doc: string; n: number; isMove?: boolean; begins?: boolean }

/**
 * Why the server does not take a document: its account is full, it held the server for too long, its stored content is
 * damaged, the disk refuses it, or an update does not fit it.
 */
export type Failure = 'full' | 'refused' | 'damaged' | 'disk' | 'update'

export type ServerMessage =
  | PiecesMessage
  | { t: 'ready'; user: AccountUser }
  | { t: 'docs-changed' }
  /** Earlier versions know nothing of changes that begin something: `begins` says that this one does. */
  | { t: 'joined'; doc: string; begins?: boolean }
  | { t: 'peer-joined' | 'denied' | 'deleted'; doc: string }
  /** The server cannot open this document, take an update of it, or write it to its disk. The other documents go on. */
  | { t: 'failed'; doc: string; why?: Failure }
  /** The disk takes the document again. */
  | { t: 'writable'; doc: string }
  | { t: 'ack'; doc: string; n: number }
  /** The next change takes its turn. `had` of the window's own changes were taken before it, since the last exchange. */
  | { t: 'moves' | 'begins'; doc: string; had: number }
  | { t: 'flushed'; doc: string; ok: boolean }

export const CLOSE_AUTH = 4001
export const CLOSE_BAD_MESSAGE = 4002
/** With CLOSE_AUTH: the line was too slow to sign in on. Any other reason means that the token is refused. */
export const AUTH_TIMEOUT = 'auth_timeout'

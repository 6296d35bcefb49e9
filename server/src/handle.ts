// Handle: what the one who starts a server gives it and holds of it. The server itself runs in threads.

import type { AuthResult } from '../../src/common/session'

export interface ServerOptions {
  /** The download page's `index.html` and its `assets`; default: `public` beside the folder of the code. */
  publicDir?: string
  /** Update files and installers, with `latest.yml`. Without it the download and update routes are off. */
  updatesDir?: string
  /** Take the client's address from the proxy's headers. */
  trustProxy?: boolean
  /** Whether people may register and sign in, which is so by default. Without, only `localSession` leads in. */
  hasAccounts?: boolean
  /** The most that the documents and versions of one account may take. */
  accountBytes?: number
  /**
   * A document that holds the server for longer is not opened any more, and the server starts anew without it. None by
   * default: on a person's own computer there is nobody to keep from the others.
   */
  longestWorkMs?: number
  saveDelayMs?: number
  versionIntervalMs?: number
  /** The folder of the built thread entries (see workers.ts), default: that of the running file. Null: no threads. */
  workersDir?: URL | null
}

export interface LocalSession extends AuthResult {
  /** The database did not have the account until now. */
  isNew: boolean
}

export interface ServerHandle {
  rooms: {
    /** Writes every open document that has unsaved changes. Fails when the disk refuses one. */
    flushAll(): Promise<void>
  }
  /** A fresh session of the account built into this computer. There is no other way into it. `id`: for an account that has to be made. */
  localSession(id?: string): Promise<LocalSession>
  /** Answers with the port; fails when it is taken. */
  listen(port: number, host: string): Promise<number>
  /** For an owner that holds the port itself: listens on a socket at this path. */
  listenAt(path: string): Promise<void>
  /** Saves every document, ends every connection, closes the database. */
  close(): Promise<void>
}

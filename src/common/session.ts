// Sessions: a signed-in account as the server, the host and the pages know it.

import { NEEDED, recordWith, text, word } from './cleaning'

export interface AccountUser {
  id: string
  email: string
  name: string
}

/** What a server answers to every way of signing in. */
export interface AuthResult {
  token: string
  user: AccountUser
  /** To be shown at the next sign-in on this device: whoever guesses at the password elsewhere cannot keep it out. */
  device?: string
}

/** Without a token nobody is signed in: the pages work on what this computer has of the account. */
export interface Session extends AuthResult {
  serverUrl: string // without a slash at its end
  local?: true // only for the account built into this computer
}

/** Whose documents this computer has, after the session itself is gone. */
export interface KnownAccount {
  serverUrl: string
  user: AccountUser
  /** The server ended the session: the documents wait for a new one. */
  isEnded?: true
}

export const cleanUser = recordWith<AccountUser>(
  { id: word, email: text, name: text },
  { id: NEEDED, email: '', name: '' },
)

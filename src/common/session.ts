// Sessions: a signed-in account as the server, the host and the pages know it.

export interface AccountUser {
  id: string
  email: string
  name: string
}

/** What a server answers to every way of signing in. */
export interface AuthResult {
  token: string
  user: AccountUser
}

export interface Session extends AuthResult {
  serverUrl: string // without a slash at its end
  local?: true // only for the account built into this computer
}

export function cleanUser(value: unknown): AccountUser | null {
  const user = value as Partial<AccountUser> | null
  if (typeof user !== 'object' || user === null || typeof user.id !== 'string' || !user.id) return null
  return {
    id: user.id,
    email: typeof user.email === 'string' ? user.email : '',
    name: typeof user.name === 'string' ? user.name : '',
  }
}

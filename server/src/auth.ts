// Accounts: registration, sign-in and the tokens that stand for a signed-in account.

import { createHash, createHmac, randomBytes, randomUUID, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import type { AccountUser, AuthResult } from '../../src/common/session'
import type { ServerDb } from './db'
import type { LocalSession } from './handle'
import { HttpError } from './httpError'

/**
 * 90 days, or 7,776,000,000 ms. The end is fixed when a session is issued: using its token does
 * not move it.
 */
const SESSION_TTL_MS = 90 * 24 * 60 * 60 * 1000

/** The account built into a program: no password opens it, and nobody can register its address. */
export const LOCAL_EMAIL = 'me@quorvel.localhost'
const LOCAL_NAME = 'أنا'

/**
 * In bytes. DUMMY_HASH must be as long as the stored hashes, because timingSafeEqual throws when
 * lengths differ.
 */
const SCRYPT_LEN = 64
const SALT_LEN = 16
/**
 * Counted in UTF-16 units of the password as it came, before hashPassword normalizes it.
 */
const SHORTEST_PASSWORD = 8
const LONGEST_PASSWORD = 256
export const LONGEST_EMAIL = 254
const LONGEST_NAME = 100
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

// An unknown address costs the same work as a wrong password.
const DUMMY_SALT = randomBytes(SALT_LEN)
const DUMMY_HASH = randomBytes(SCRYPT_LEN)

const derive = promisify<string, Buffer, number, object, Buffer>(scrypt)

/**
 * The database holds this digest and not the token. A token has 32 random bytes, so it needs no
 * salt or slow hash as a password does.
 */
const hashToken = (token: string): string => createHash('sha256').update(token).digest('hex')

/**
 * NFKC makes é the same whether it came as one character or as e with an accent. The cost numbers
 * are not stored beside a hash: if they change here, the passwords stored before no longer match.
 */
const hashPassword = (password: string, salt: Buffer): Promise<Buffer> =>
  derive(password.normalize('NFKC'), salt, SCRYPT_LEN, { N: 16384, r: 8, p: 1 })

/** Names a device on which the password was right. Only the server can make it, and it ends with the password. */
const deviceProof = (id: string, passwordHash: Buffer): string =>
  `${id}.${createHmac('sha256', passwordHash).update(`device ${id}`).digest('base64url')}`

const text = (value: unknown): string => (value === undefined || value === null ? '' : String(value))
export const cleanEmail = (value: unknown): string => text(value).trim().toLowerCase()

/** The fields of a sign-in form, as they came in. */
export type Fields = Partial<Record<'email' | 'password' | 'name' | 'device', unknown>>

export function createAuth({ q }: ServerDb) {
  // The token itself leaves in this result alone. Each new session also clears away those of all
  // accounts that have run out.
  function issueSession(user: AccountUser): AuthResult {
    const token = randomBytes(32).toString('base64url')
    const now = Date.now()
    q.insertSession.run(hashToken(token), user.id, now, now + SESSION_TTL_MS)
    q.deleteExpired.run(now)
    return { token, user: { id: user.id, email: user.email, name: user.name } }
  }

  /** The device's id, if somebody has signed in to this account there before. */
  function knownDevice({ email, device }: Fields): string | null {
    if (typeof device !== 'string') return null
    const user = q.userByEmail.get(cleanEmail(email))
    // Without a dot, indexOf gives -1 and the slice drops the last character: abc gives ab. That
    // cannot match, since the server's own proof has a dot.
    const id = device.slice(0, device.indexOf('.'))
    const [own, given] = [deviceProof(id, user?.password_hash ?? DUMMY_HASH), device].map(Buffer.from)
    // Lengths come first, since timingSafeEqual throws when they differ.
    return user && own.length === given.length && timingSafeEqual(own, given) ? id : null
  }

  async function register(fields: Fields): Promise<AuthResult> {
    const email = cleanEmail(fields.email)
    const { password } = fields
    if (!EMAIL.test(email) || email.length > LONGEST_EMAIL) throw new HttpError(400, 'invalid_email')
    if (
      typeof password !== 'string' ||
      password.length < SHORTEST_PASSWORD ||
      password.length > LONGEST_PASSWORD
    ) {
      throw new HttpError(400, 'weak_password')
    }
    const name = text(fields.name).trim().slice(0, LONGEST_NAME) || email.slice(0, email.indexOf('@'))
    // Asked before the hashing, which is the costly step. The UNIQUE address in the table decides
    // between two that get past this.
    if (email === LOCAL_EMAIL || q.userByEmail.get(email)) throw new HttpError(409, 'email_taken')
    const salt = randomBytes(SALT_LEN)
    const hash = await hashPassword(password, salt)
    const user: AccountUser = { id: randomUUID(), email, name }
    try {
      q.insertUser.run(user.id, email, name, salt, hash, Date.now())
    } catch (error) {
      // Another registration of the address finished while this one was hashing.
      if ((error as { code?: string }).code === 'SQLITE_CONSTRAINT_UNIQUE')
        throw new HttpError(409, 'email_taken')
      throw error
    }
    return { ...issueSession(user), device: deviceProof(randomUUID(), hash) }
  }

  async function login(fields: Fields): Promise<AuthResult> {
    const { password } = fields
    // Answered like a wrong password, and before any hashing is spent on it.
    if (typeof password !== 'string' || password.length > LONGEST_PASSWORD) {
      throw new HttpError(401, 'bad_credentials')
    }
    const user = q.userByEmail.get(cleanEmail(fields.email))
    const hash = await hashPassword(password, user?.password_salt ?? DUMMY_SALT)
    const same = timingSafeEqual(hash, user?.password_hash ?? DUMMY_HASH)
    if (!user || !same) throw new HttpError(401, 'bad_credentials')
    // A device that is known keeps its id through later sign-ins; any other gets a new one.
    const device = deviceProof(knownDevice(fields) ?? randomUUID(), user.password_hash)
    return { ...issueSession(user), device }
  }

  function userForToken(token: unknown): AccountUser | null {
    if (typeof token !== 'string' || !token) return null
    // The query compares the end with the time given here, so a session that has run out counts as
    // none even while its row is there.
    return q.sessionUser.get(hashToken(token), Date.now()) ?? null
  }

  // The id matters only when the account is made. Later calls find the account by its address and
  // keep the id that it has.
  function localSession(id: string = randomUUID()): LocalSession {
    const find = () => q.userByEmail.get(LOCAL_EMAIL)
    const isNew = !find()
    if (isNew) {
      // password_hash may not be null, so random bytes stand where a hash made from a password
      // would.
      const salt = randomBytes(SALT_LEN)
      q.insertUser.run(id, LOCAL_EMAIL, LOCAL_NAME, salt, randomBytes(SCRYPT_LEN), Date.now())
    }
    return { ...issueSession(find()!), isNew }
  }

  // Ends this session alone; a token that is unknown deletes nothing.
  function logout(token: string): void {
    q.deleteSession.run(hashToken(token))
  }

  return { register, login, knownDevice, userForToken, localSession, logout }
}

// The saved session, readable only with a key that the operating system keeps for this user.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { KnownAccount, Session } from '../bridge'
import { cleanUser } from '../common/session'
import { cleanDocId } from './appWindows'
import type { Guest } from './door'
import { JsonFile, writeWhole } from './files'
import { type Host, ownerOf } from './host'

const NONCE = 12
const TAG = 16

/**
 * The result is nonce, tag, then body: a text of 8 bytes gives 12 + 16 + 8 = 36. The nonce is new
 * at each call, since GCM must not use one twice with the same key.
 */
export function encrypt(text: string, key: Buffer): Buffer {
  const nonce = randomBytes(NONCE)
  const cipher = createCipheriv('aes-256-gcm', key, nonce)
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  // The tag exists only after final, so the body is made first.
  return Buffer.concat([nonce, cipher.getAuthTag(), body])
}

/** Fails when the key is another one or the bytes were changed. */
export function decrypt(bytes: Buffer, key: Buffer): string {
  const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, NONCE))
  // Must come before final, which compares the tag and throws if it does not fit.
  decipher.setAuthTag(bytes.subarray(NONCE, NONCE + TAG))
  return Buffer.concat([decipher.update(bytes.subarray(NONCE + TAG)), decipher.final()]).toString('utf8')
}

/**
 * Copies the named fields only, so whatever else a page or the file holds is dropped.
 */
function cleanSession(value: any): Session | null {
  const user = cleanUser(value?.user)
  if (!user || typeof value.serverUrl !== 'string' || typeof value.token !== 'string') return null
  return {
    serverUrl: value.serverUrl,
    token: value.token,
    user,
    ...(value.local === true && { local: true }),
  }
}

/**
 * Has no token: this is what remains of an account when its session has expired.
 */
function cleanKnown(value: any): KnownAccount | null {
  const user = cleanUser(value?.user)
  if (!user || typeof value.serverUrl !== 'string') return null
  return { serverUrl: value.serverUrl, user, ...(value.isEnded === true && { isEnded: true }) }
}

export function sessionService(host: Host): void {
  const { door, system, folder, windows } = host
  const path = join(folder, 'session.bin')
  /** Where the system keeps no secrets, nothing is written: the session ends with the program. */
  let inMemory: Session | null = null
  // The promise is kept, so load and save share one request for the key. Null as its result means
  // that the system keeps no secrets.
  let key: Promise<Buffer | null> | null = null
  const secret = () => {
    key ??= system.secretKey('session')
    return key
  }
  const known = new JsonFile(join(folder, 'account.json'), cleanKnown)
  const remember = (account: KnownAccount | null) =>
    known.write(account).catch(error => console.error('[session]', error)) // the session holds all the same
  // The session of a single page, which may differ from the saved one. Weak, so that an entry does
  // not keep a closed page alive.
  const inUse = new WeakMap<Guest, Session>()

  // A file that cannot be decrypted or parsed counts as no session, and the page gets null instead
  // of an error.
  async function load(): Promise<Session | null> {
    const bytes = await readFile(path).catch(() => null) // never signed in
    if (!bytes) return inMemory
    const own = await secret()
    if (!own) return inMemory
    try {
      return cleanSession(JSON.parse(decrypt(bytes, own)))
    } catch (error) {
      console.error('[session]', error)
      return null
    }
  }

  door.handle('session:load', load)

  door.handle('session:save', async (guest, given) => {
    const session = cleanSession(given)
    if (!session) throw new Error('no session')
    // Set before the first await, so that this page's session:own already finds the new session
    // while the file is being written.
    inUse.set(guest, session)
    const own = await secret()
    if (own) await writeWhole(path, encrypt(JSON.stringify(session), own))
    else inMemory = session
    // Written without isEnded, which takes away the mark of an earlier expiry.
    await remember({ serverUrl: session.serverUrl, user: session.user })
    for (const other of windows.all()) if (other.guest !== guest) other.guest.tell('session:saved', session)
  })

  door.handle('session:clear', async (guest, isExpired) => {
    inMemory = null
    inUse.delete(guest)
    await rm(path, { force: true })
    // After an expiry the account stays, marked as ended; on any other sign-out null is written
    // and it is forgotten.
    const account = isExpired === true ? await known.read() : null
    await remember(account && { ...account, isEnded: true })
  })

  door.handle('session:own', guest => {
    const opener = windows.ofGuest(guest)?.opener
    // The page's own session goes first, then that of the page that opened it, then the saved one.
    return inUse.get(guest) ?? (opener && inUse.get(opener)) ?? load()
  })

  // Nothing is saved here. Without a valid session the page falls back to what session:own finds
  // next.
  door.handle('session:use', (guest, given) => {
    const session = cleanSession(given)
    if (session) inUse.set(guest, session)
    else inUse.delete(guest)
  })

  door.handle('session:open', async (guest, given, docId) => {
    const session = cleanSession(given)
    if (!session) throw new Error('no session')
    const window = windows.createWindow({ docId: cleanDocId(docId), neighbour: ownerOf(host, guest) })
    // Set in the same turn in which the window is made, before ready is awaited, so the new page
    // cannot ask first and get the saved session.
    inUse.set(window.guest, session)
    await window.desk.ready
  })

  door.handle('session:known', () => known.read())
}

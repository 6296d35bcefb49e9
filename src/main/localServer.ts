// The document server that runs inside the host, for the account built into this computer.
import { readFile, rename } from 'node:fs/promises'
import { hostname, userInfo } from 'node:os'
import { join } from 'node:path'
import type { ServerHandle } from '../../server/src/app'
import type { LocalTrouble } from '../bridge'
import { writeWhole } from './files'
import { holdPort, LOOPBACK } from './heldPort'
import type { Host } from './host'
import { threadSocket } from './instance'
import { serverPort } from './settings'

/** Without a server the program offers only signing in to another one, and says why. */
export type LocalServer =
  | { handle: ServerHandle; port: number; isReplaced: boolean; trouble?: undefined }
  | { handle?: undefined; port?: undefined; trouble: LocalTrouble }

const ACCOUNT_ID = /^[0-9a-f-]{36}$/

function troubleOf(error: unknown): LocalTrouble {
  console.warn('[local server]', error instanceof Error ? error.message : error)
  const code = String((error as { code?: unknown } | null)?.code)
  return /^SQLITE_(CORRUPT|NOTADB)/.test(code) ? 'damaged' : 'disk'
}

const databaseIn = (folder: string) => join(folder, 'server', 'quorvel.db')

async function open(folder: string): Promise<ServerHandle> {
  const { createApp } = await import('../../server/src/app')
  const handle = await createApp(databaseIn(folder), { hasAccounts: false })
  try {
    await handle.listenAt(threadSocket('server'))
    return handle
  } catch (error) {
    await handle.close()
    throw error
  }
}

/** A damaged database stays as it is, under another name; the pages fill a new one from their local copies. */
async function openAnew(folder: string): Promise<ServerHandle> {
  const path = databaseIn(folder)
  const aside = `${path.slice(0, -3)}-damaged-${new Date().toISOString().replace(/\D/g, '').slice(0, 14)}.db`
  for (const part of ['', '-wal', '-shm'])
    await rename(path + part, aside + part).catch(error => {
      if (!part || error.code !== 'ENOENT') throw error
    })
  console.warn('[local server] put aside:', aside)
  return open(folder)
}

export async function startLocalServer(folder: string): Promise<LocalServer> {
  // The browser goes first: it takes longer, and reading the server's code holds this thread.
  await new Promise(setImmediate)
  return start(folder)
}

/** Held once: the server behind it may be tried again. */
let held: Promise<number> | undefined

async function start(folder: string): Promise<LocalServer> {
  try {
    held ??= holdPort(serverPort(), threadSocket('server'))
    const port = await held
    try {
      return { handle: await open(folder), port, isReplaced: false }
    } catch (error) {
      if (troubleOf(error) !== 'damaged') throw error
      return { handle: await openAnew(folder), port, isReplaced: true }
    }
  } catch (error) {
    return { trouble: troubleOf(error) }
  }
}

/** What others read beside comments and changes: the same in both languages, and not "me". */
function ownerName(): string {
  try {
    return userInfo().username || hostname()
  } catch {
    return hostname() // a user without an entry in the system
  }
}

export function localServerService({ door, server, folder }: Host): void {
  // The id names the pages' local copies: kept beside the database, it finds them again when that is lost.
  const idFile = join(folder, 'server', 'account.id')
  let obstacle: LocalTrouble | null = null
  /** What became of the documents, until one window has told it. */
  let news: LocalTrouble | null = null

  async function signIn(handle: ServerHandle, port: number) {
    const text = (await readFile(idFile, 'utf8').catch(() => '')).trim() // none at the first start
    const known = ACCOUNT_ID.test(text) ? text : undefined
    const { token, user, isNew } = await handle.localSession(known)
    if (user.id !== known)
      await writeWhole(idFile, user.id).catch(error => console.error('[local server]', error))
    if (isNew && known) news ??= 'emptied'
    return {
      token,
      user: { ...user, name: ownerName() },
      serverUrl: `http://${LOOPBACK}:${port}`,
      local: true as const,
    }
  }

  /** Some damage shows only when the account is looked for. */
  const renew = async (local: LocalServer) => {
    await local.handle?.close().catch(() => undefined) // it cannot write what it has
    return openAnew(folder)
  }
  let renewal: Promise<ServerHandle> | undefined

  /** A full disk may have room by now. */
  const retry = async (local: LocalServer) => {
    Object.assign(local, { trouble: undefined }, await start(folder))
    again = undefined
  }
  let again: Promise<void> | undefined

  door.handle('local:session', async () => {
    const local = await server
    if (local.trouble === 'disk') {
      again ??= retry(local)
      await again
    }
    if (!local.handle) return null
    if (local.isReplaced) news = 'replaced'
    local.isReplaced = false
    try {
      const session = await signIn(local.handle, local.port).catch(async error => {
        if (troubleOf(error) !== 'damaged') throw error
        renewal ??= renew(local)
        local.handle = await renewal
        news = 'replaced'
        return signIn(local.handle, local.port)
      })
      obstacle = null
      return session
    } catch (error) {
      obstacle = troubleOf(error)
      return null
    }
  })

  door.handle('local:trouble', async () => {
    const told = (await server).trouble ?? obstacle ?? news
    if (told === news) news = null
    return told
  })
}

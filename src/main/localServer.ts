// The document server that runs inside the host, for the account built into this computer.
import { readFile } from 'node:fs/promises'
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
  | { handle: ServerHandle; port: number; trouble?: undefined }
  | { handle?: undefined; port?: undefined; trouble: LocalTrouble }

const ACCOUNT_ID = /^[0-9a-f-]{36}$/

function troubleOf(error: unknown): LocalTrouble {
  console.warn('[local server]', error instanceof Error ? error.message : error)
  const code = String((error as { code?: unknown } | null)?.code)
  return /^SQLITE_(CORRUPT|NOTADB)/.test(code) ? 'damaged' : 'disk'
}

export async function startLocalServer(folder: string): Promise<LocalServer> {
  // The browser goes first: it takes longer, and reading the server's code holds this thread.
  await new Promise(setImmediate)
  let handle: ServerHandle | undefined
  try {
    const socket = threadSocket('server')
    const port = await holdPort(serverPort(), socket)
    const { createApp } = await import('../../server/src/app')
    handle = await createApp(join(folder, 'server', 'quorvel.db'), { hasAccounts: false })
    await handle.listenAt(socket)
    return { handle, port }
  } catch (error) {
    await handle?.close()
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
  let trouble: LocalTrouble | null = null

  async function signIn(handle: ServerHandle, port: number) {
    const text = (await readFile(idFile, 'utf8').catch(() => '')).trim() // none at the first start
    const known = ACCOUNT_ID.test(text) ? text : undefined
    const { token, user, isNew } = await handle.localSession(known)
    if (user.id !== known)
      await writeWhole(idFile, user.id).catch(error => console.error('[local server]', error))
    if (trouble !== 'emptied') trouble = isNew && known ? 'emptied' : null
    return {
      token,
      user: { ...user, name: ownerName() },
      serverUrl: `http://${LOOPBACK}:${port}`,
      local: true as const,
    }
  }

  door.handle('local:session', async () => {
    const { handle, port } = await server
    if (!handle) return null
    return signIn(handle, port).catch(error => {
      trouble = troubleOf(error)
      return null
    })
  })

  door.handle('local:trouble', async () => {
    const told = (await server).trouble ?? trouble
    if (trouble === 'emptied') trouble = null // one window tells it
    return told
  })
}

// The document server that runs inside the host, for the account built into this computer.
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { ServerHandle } from '../../server/src/app'
import type { Host } from './host'
import { serverPort } from './settings'

const LOOPBACK = '127.0.0.1'

/** Null when it could not start: the program then offers only signing in to a server. */
export async function startLocalServer(folder: string): Promise<ServerHandle | null> {
  // The browser goes first: it takes longer, and reading the server's code holds this thread.
  await new Promise(setImmediate)
  let server: ServerHandle | null = null
  try {
    const { createApp } = await import('../../server/src/app')
    await mkdir(join(folder, 'server'), { recursive: true })
    server = await createApp(join(folder, 'server', 'quorvel.db'))
    await server.listen(serverPort(), LOOPBACK)
    return server
  } catch (error) {
    console.warn('[local server] not started:', error instanceof Error ? error.message : error)
    await server?.close()
    return null
  }
}

export function localServerService({ door, server }: Host): void {
  door.handle('local:session', async () => {
    const session = await (await server)?.localSession()
    return session ? { ...session, serverUrl: `http://${LOOPBACK}:${serverPort()}`, local: true } : null
  })
}

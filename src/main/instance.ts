// One running program for each data folder. A second start hands over its command line and ends.
import { chmodSync, mkdirSync, rmSync, statSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { createServer, connect as dial, type Server } from 'node:net'

const SOCKET = 'running.sock'
const SOCKETS = 'sockets'
const STICKY = 0o1000
const ANSWER_MS = 10_000

/** Where a thread of the host listens, from the working folder. Only this user can reach it. */
export const threadSocket = (name: string): string => `${SOCKETS}/${name}.sock`

type Outcome = 'first' | 'handed over'

/**
 * The socket stands in the data folder, which becomes the working folder: the path of a socket may only be short.
 */
export async function claimFolder(
  folder: string,
  args: readonly string[],
  receive: (args: string[]) => void,
): Promise<Outcome> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  process.chdir(folder)
  closeToOthers(folder)
  mkdirSync(SOCKETS, { recursive: true, mode: 0o700 })
  for (let tries = 0; ; tries++) {
    if (await listen(receive)) {
      process.on('exit', () => rmSync(SOCKET, { force: true }))
      return 'first'
    }
    if (await handOver(SOCKET, args)) return 'handed over'
    // Nobody listens: the other start is not ready yet, or a crash left the socket behind.
    if (tries < 5) await new Promise(resolve => setTimeout(resolve, 40))
    else if (await clearAway(args)) return 'handed over'
    if (tries > 10) throw new Error('the running program does not answer')
  }
}

/** The folder may be older than the program. One that is shared on purpose, like /tmp, keeps its rights. */
function closeToOthers(folder: string): void {
  const { mode, uid } = statSync(folder)
  if (uid === process.getuid?.() && !(mode & STICKY)) chmodSync(folder, 0o700)
}

/**
 * Moves a dead socket aside. One that lives after all, taken a moment ago by another start, gets the command line
 * and goes back.
 */
async function clearAway(args: readonly string[]): Promise<boolean> {
  const aside = `${SOCKET}.${process.pid}`
  try {
    await rename(SOCKET, aside)
  } catch {
    return false // another start was quicker
  }
  if (await handOver(aside, args)) {
    await rename(aside, SOCKET)
    return true
  }
  await rm(aside, { force: true })
  return false
}

function listen(receive: (args: string[]) => void): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server: Server = createServer(socket => {
      let text = ''
      socket.setEncoding('utf8')
      socket.on('error', error => console.error('[second start]', error))
      socket.on('data', piece => {
        text += piece
        if (!text.endsWith('\n')) return
        socket.end('taken\n')
        receive(argsFrom(text))
      })
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false)
      else reject(error)
    })
    server.listen(SOCKET, () => resolve(true))
  })
}

function argsFrom(text: string): string[] {
  try {
    const args: unknown = JSON.parse(text)
    return Array.isArray(args) ? args.filter(arg => typeof arg === 'string') : []
  } catch {
    return [] // no start of ours: it gets a window all the same
  }
}

function handOver(path: string, args: readonly string[]): Promise<boolean> {
  return new Promise(resolve => {
    const socket = dial(path)
    socket.setTimeout(ANSWER_MS, () => socket.destroy())
    socket.on('connect', () => socket.write(`${JSON.stringify(args)}\n`))
    socket.on('data', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}

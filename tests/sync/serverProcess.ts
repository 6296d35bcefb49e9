// Server process: a document server of its own that a test can stop, kill and start again over the same file.

import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { WorkerName } from '../../server/src/workers'
import type { AuthResult } from '../../src/common/session'
import { launch } from '../outside'
import { built, until } from '../program'

const BREAKABLE = join(import.meta.dirname, 'breakable.mjs')

export class ServerProcess {
  readonly file: string
  port = 0
  readonly #folder = mkdtempSync(join(tmpdir(), 'sync-'))
  readonly #program: string
  #process: ChildProcess | null = null

  private constructor(program: string) {
    this.#program = program
    this.file = join(this.#folder, 'quorvel.db')
  }

  static async create(): Promise<ServerProcess> {
    const server = new ServerProcess(join((await built()).main, 'server.js'))
    await server.start()
    return server
  }

  get pid(): number {
    return this.#process!.pid!
  }

  get isRunning(): boolean {
    return !!this.#process
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}`
  }

  async start(): Promise<void> {
    const child = launch('node', ['--import', BREAKABLE, this.#program], {
      env: { ...process.env, QUORVEL_DB: this.file, QUORVEL_PORT: String(this.port) },
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    this.#process = child
    for await (const line of createInterface({ input: child.stdout! })) {
      const port = /:(\d+)$/.exec(line)
      if (!port) continue
      this.port = Number(port[1])
      return
    }
    throw new Error('the server did not start')
  }

  /** SIGTERM lets it save and end by itself; SIGKILL ends it where it stands. */
  async stop(signal: 'SIGTERM' | 'SIGKILL'): Promise<void> {
    const child = this.#process
    this.#process = null
    if (!child) return
    const ended = once(child, 'exit')
    child.kill(signal)
    await ended
  }

  /** Crashes one of the threads, and waits until the server has come back by itself. */
  async breakThread(name: WorkerName): Promise<void> {
    const answers = () =>
      fetch(`${this.url}/health`).then(
        () => true,
        () => false,
      )
    writeFileSync(`${this.file}.${name}`, '')
    await until(async () => !(await answers()), 'the crash')
    await until(answers, 'the server')
  }

  async register(email = `${crypto.randomUUID()}@example.org`): Promise<AuthResult> {
    const answer = await fetch(`${this.url}/api/register`, {
      method: 'POST',
      body: JSON.stringify({ email, password: 'a long password' }),
    })
    return (await answer.json()) as AuthResult
  }

  async remove(): Promise<void> {
    await this.stop('SIGKILL')
    rmSync(this.#folder, { recursive: true })
  }
}

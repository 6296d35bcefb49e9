// The program under test: started on a fresh data folder and a display of its own, driven through its real windows.
import type { ChildProcess } from 'node:child_process'
import {
  appendFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
} from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import type { AppKind } from '../src/common/apps'
import { clearAway } from './clearAway'
import { launch, run } from './outside'
import { dummyServer, plugIn } from './twoScreens'

/** What a native dialog answers: a path, several, the number of a button from 0, or null for "cancelled". */
export type DialogAnswer =
  | { kind: 'open'; answer: string | string[] | null }
  | { kind: 'save' | 'folder'; answer: string | null }
  | { kind: 'message'; answer: number | null }

export interface LogEntry {
  kind: 'open' | 'save' | 'folder' | 'message' | 'external' | 'mail' | 'print'
  title?: string
  text?: string
  address?: string
  path?: string
  answer?: unknown
}

/** Long, for a computer that is slow or has much else to do: only what never comes takes all of it. */
const STARTED_MS = 120_000

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Waits until `look` gives something true, and gives that. */
export async function until<T>(
  look: () => T | Promise<T>,
  what = 'it',
  ms = STARTED_MS,
): Promise<NonNullable<T>> {
  for (const end = Date.now() + ms; ; await pause(50)) {
    const found = await look()
    if (found) return found
    if (Date.now() > end) throw new Error(`waited ${ms} ms for ${what}`)
  }
}

/** A test that is cut short does not get to its `stop`. */
const running = new Set<Program>()
process.on('exit', () => {
  for (const program of running) program.end()
})

let building: Promise<{ page: string; main: string }> | null = null

/** What is stale is built once for each test file; what someone edits meanwhile is for the next run. */
export function built() {
  building ??= run('node', ['scripts/build.mjs']).then(({ stdout }) => JSON.parse(stdout))
  return building
}

const freePort = () =>
  new Promise<number>(resolve => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })

/** Starts an X server on a free display, and a window manager. */
async function startDisplay(size: string, projector: string | undefined, folder: string) {
  const common = ['-displayfd', '3', '-nolisten', 'tcp']
  const options: Parameters<typeof launch>[2] = { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] }
  const server = projector
    ? launch('Xorg', [...common, ...dummyServer(folder)], options)
    : launch('Xvfb', [...common, '-screen', '0', `${size}x24`], options)
  const number = await new Promise<string>((resolve, reject) => {
    server.on('error', reject)
    server.stdio[3]!.once('data', data => resolve(String(data).trim()))
  })
  const name = `:${number}`
  if (projector) await plugIn(name, [size, projector])
  const manager = launch('openbox', [], { stdio: 'ignore', env: { ...process.env, DISPLAY: name } })
  return { name, processes: [manager, server] }
}

/**
 * ```ts
 * const program = await startProgram()            // or startProgram({ args: ['--app=sheet', path] })
 * const page = await program.window('word')       // a Playwright page
 * program.answer({ kind: 'save', answer: join(program.folder, 'a.docx') })
 * await page.getByText('حفظ').click()
 * await program.stop()                            // in afterAll, or afterEach
 * ```
 * `program.folder` is an empty folder for the test's own files; it goes away with the program.
 */
export class Program {
  browser!: Browser
  process!: ChildProcess
  /** What the host wrote to its console. */
  output = ''
  private serverPort = 0

  private constructor(
    readonly root: string,
    readonly display: string,
    private readonly helpers: ChildProcess[],
    private readonly env: NodeJS.ProcessEnv,
    private readonly isInstalled: boolean,
  ) {}

  static async start({
    args = [],
    env = {},
    size = '1600x1000',
    projector,
    isInstalled = false,
  }: StartOptions = {}): Promise<Program> {
    const root = mkdtempSync(join(tmpdir(), 'quorvel-test-'))
    const display = await startDisplay(size, projector, root)
    const program = new Program(root, display.name, display.processes, env, isInstalled)
    running.add(program)
    for (const folder of [program.folder, program.data, program.seam]) mkdirSync(folder)
    program.serverPort = await freePort()
    try {
      await program.run(args)
    } catch (error) {
      await program.stop()
      throw error
    }
    return program
  }

  get folder(): string {
    return join(this.root, 'files')
  }

  /** The program's data folder. */
  get data(): string {
    return join(this.root, 'data')
  }

  private get seam(): string {
    return join(this.root, 'seam')
  }

  /** Starts the program on its data folder; once more after `kill` or after it has quit. */
  async run(args: string[] = []): Promise<void> {
    const address = join(this.seam, 'devtools.txt')
    rmSync(address, { force: true })
    this.process = await this.spawn(args)
    const ended = new Promise<never>((_resolve, reject) => {
      this.process.once('exit', code => reject(new Error(`the program ended (${code}): ${this.output}`)))
    })
    ended.catch(() => undefined) // later it may end as it likes
    await Promise.race([until(() => existsSync(address) && readFileSync(address, 'utf8'), 'a window'), ended])
    await this.connect()
  }

  /** Connects to the browser anew, after it had to start again. */
  async connect(): Promise<void> {
    this.browser = await chromium.connectOverCDP(readFileSync(join(this.seam, 'devtools.txt'), 'utf8'))
    const [context] = this.browser.contexts()
    context!.setDefaultTimeout(STARTED_MS)
    // Without a listener Playwright answers the questions that are the host's.
    context!.on('dialog', () => undefined)
  }

  /** A second start with a command line of its own; answers its exit code. */
  async startAgain(args: string[] = []): Promise<number | null> {
    const second = await this.spawn(args)
    return new Promise(resolve => second.once('exit', resolve))
  }

  pages(): Page[] {
    return this.browser.contexts()[0]!.pages()
  }

  /** The first window of an app, or the one at a position, as soon as it is there with its bridge. */
  async window(app: AppKind = 'word', position = 0): Promise<Page> {
    const own = () => this.pages().filter(page => page.url().includes(`?app=${app}`))
    const page = await until(() => own()[position], `a window of ${app}`)
    await page.waitForFunction(() => Boolean(globalThis.quorvel) && document.readyState === 'complete')
    return page
  }

  /** Loads a window's page anew. (`page.reload()` looks to the host like someone closing the window.) */
  async reload(page: Page): Promise<void> {
    const loaded = page.waitForEvent('load')
    await page.evaluate(() => location.reload())
    await loaded
    await page.waitForFunction(() => Boolean(globalThis.quorvel))
  }

  /** Answers the next dialog of its kind that has no answer yet. */
  answer(line: DialogAnswer): void {
    appendFileSync(join(this.seam, 'dialogs.jsonl'), `${JSON.stringify(line)}\n`)
  }

  /** Dialogs, addresses, mail drafts and print jobs so far. */
  log(): LogEntry[] {
    const path = join(this.seam, 'log.jsonl')
    if (!existsSync(path)) return []
    // The last line may still be being written.
    const lines = readFileSync(path, 'utf8').split('\n').slice(0, -1)
    return lines.map(line => JSON.parse(line))
  }

  /** Ends the program and its browser at once, as a power cut would. */
  async kill(): Promise<void> {
    if (!this.isRunning) return
    const gone = new Promise(resolve => this.process.once('exit', resolve))
    process.kill(-this.process.pid!, 'SIGKILL')
    await gone
  }

  private get isRunning(): boolean {
    const { pid, exitCode, signalCode } = this.process ?? {}
    return Boolean(pid) && exitCode === null && signalCode === null
  }

  async stop(): Promise<void> {
    await this.kill()
    this.end()
  }

  /** Ends and clears away all that there is, without waiting. */
  end(): void {
    running.delete(this)
    if (this.isRunning) process.kill(-this.process.pid!, 'SIGKILL')
    for (const helper of this.helpers) helper.kill()
    clearAway(this.root)
  }

  private install(main: string): string {
    const program = join(this.root, 'program')
    const host = join(program, 'build/main')
    if (existsSync(host)) return host
    cpSync(main, host, { recursive: true })
    cpSync('package.json', join(program, 'package.json'))
    for (const folder of ['resources', 'node_modules']) symlinkSync(resolve(folder), join(program, folder))
    return host
  }

  private async spawn(args: string[]): Promise<ChildProcess> {
    const { page, main } = await built()
    const host = this.isInstalled ? this.install(main) : main
    const child = launch('node', [join(host, 'index.js'), ...args], {
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true, // so that its browser ends with it
      env: {
        ...process.env,
        QUORVEL_PAGE: page,
        DISPLAY: this.display,
        QUORVEL_USER_DATA: this.data,
        QUORVEL_TEST_DIR: this.seam,
        QUORVEL_LOCAL_PORT: String(this.serverPort),
        ...this.env,
      },
    })
    for (const stream of [child.stdout, child.stderr])
      stream!.on('data', data => {
        this.output += data
      })
    return child
  }
}

export interface StartOptions {
  args?: string[]
  env?: NodeJS.ProcessEnv
  /** Of the screen, in pixels. */
  size?: string
  /** The size of a second screen, to the right of the first. */
  projector?: string
  /** Runs a copy without the sources, as it stands on a user's computer. */
  isInstalled?: boolean
}

/** A button of the open dialog. The ribbon behind it may have one of the same name, and be there first. */
export const inDialog = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true })

export const startProgram = (options?: StartOptions): Promise<Program> => Program.start(options)

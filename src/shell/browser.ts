// One process of an installed browser, steered over its pipe.
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { DevTools } from './devtools'

export interface BrowserSetup {
  program: string
  profile: string // folder; two running browsers never share one
  language: string
  /** The host names that pages know, each with the loopback port behind it. */
  hosts: Record<string, number>
  /** A fontconfig file, for the fonts that the program brings. */
  fonts: string
  /** Also let DevTools clients in on a free loopback port. For tests. */
  listen?: boolean
  /** The browser's made-up camera, microphone and screen in place of the computer's. For tests. */
  fakeDevices?: boolean
}

export interface Browser {
  process: ChildProcess
  tools: DevTools
  /** The exit code, or the signal that ended the process. */
  gone: Promise<number | string>
  /** The address for DevTools clients, where the setup asked for one. */
  address: Promise<string>
}

const FEATURES_OFF = [
  'PreloadTopChromeWebUI', // made ready for menus that no window shows: 100 MB
  // It gives each page a new frame. A close that asked the old one waits for ever, and no later one is heard.
  'RenderDocument',
]

const SWITCHES = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-pinch',
  '--disable-print-preview',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  // Preferences reach the disk after a second. Otherwise a crash takes those of the last five, or more.
  '--enable-aggressive-domstorage-flushing',
  '--enable-speech-dispatcher', // the computer's voices, for reading aloud
  // Without a graphics card there is no WebGL otherwise, and no 3D model can be shown.
  '--enable-unsafe-swiftshader',
  '--enable-features=NetworkServiceInProcess2', // a process of its own weighs 18 MB more
  `--disable-features=${FEATURES_OFF}`,
  '--test-type', // no bar about the resolver rules
  // Covered windows go on working: sync, close questions, scrolling together.
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
]

const FAKE_DEVICES = ['--use-fake-device-for-media-stream', '--auto-select-screen-capture-source']

// What would otherwise ask in the middle of someone's work, and the last font that text falls back to.
const PREFERENCES = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  signin: { allowed: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // Text whose font no computer has: the face of a new document, not the browser's own.
  webkit: { webprefs: { fonts: { standard: { Zyyy: 'Calibri' } } } },
}

export function switchesFor(setup: BrowserSetup): string[] {
  const rules = Object.entries(setup.hosts).map(([host, port]) => `MAP ${host} 127.0.0.1:${port}`)
  return [
    ...SWITCHES,
    `--user-data-dir=${setup.profile}`,
    `--lang=${setup.language}`,
    `--host-resolver-rules=${rules.join(',')}`,
    ...(setup.fakeDevices ? FAKE_DEVICES : []),
    // Chromium refuses its sandbox to root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
}

export const browserEnv = (setup: BrowserSetup) => ({
  ...process.env,
  LANGUAGE: setup.language,
  FONTCONFIG_FILE: setup.fonts,
})

/** The locale in which the computer writes dates, such as "ar_EG". The browser knows only the languages it came with. */
export const dateLocale = ({ LC_ALL, LC_TIME, LANG } = process.env): string | undefined =>
  /^[a-z]{2,3}_[A-Z]{2}/.exec(LC_ALL || LC_TIME || LANG || '')?.[0]

function preparePreferences(folder: string): void {
  const file = join(folder, 'Preferences')
  if (!existsSync(file)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    writeFileSync(file, JSON.stringify(PREFERENCES))
    return
  }
  try {
    const known = JSON.parse(readFileSync(file, 'utf8'))
    const levels = known.partition?.per_host_zoom_levels
    if (!levels || !Object.keys(levels).length) return
    // The browser's own zoom, which no menu of the program shows or takes back.
    known.partition.per_host_zoom_levels = {}
    writeFileSync(file, JSON.stringify(known))
  } catch (error) {
    console.warn('[browser]', error) // the browser makes damaged ones anew
  }
}

export function startBrowser(setup: BrowserSetup, more: string[]): Browser {
  preparePreferences(join(setup.profile, 'Default'))
  const child = spawn(
    setup.program,
    [
      ...switchesFor(setup),
      '--remote-debugging-pipe',
      ...(setup.listen ? ['--remote-debugging-port=0'] : []),
      ...more,
    ],
    {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env: browserEnv(setup),
      cwd: homedir(), // where its own dialogs begin
    },
  )
  const tools = new DevTools(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const gone = new Promise<number | string>(resolve => {
    child.on('exit', (code, signal) => resolve(signal ?? code ?? 0))
    child.on('error', error => resolve(error.message))
  })
  void gone.then(() => tools.close())
  const address = new Promise<string>(resolve => {
    // Read to the end all the same: a full pipe would stop the browser.
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      const found = /DevTools listening on (ws:\S+)/.exec(text)
      if (found) resolve(found[1]!)
    })
  })
  return { process: child, tools, gone, address }
}

// Linux with X11: window manager, dialogs, keyring and openers through the desktop's own tools.
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { access, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { run, runForBytes } from './commands'
import { findProgram } from './places'
import { listen, speechLanguages } from './speech'
import type { Frame, Picture, System } from './system'
import type { Rect } from './types'
import { zenityDialogs } from './zenity'

/**
 * Resolves with undefined, by which open tells a timeout from a finished command.
 */
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

interface Listed {
  id: string
  owner: number
  title: string
}

/** Every window that the window manager knows. */
async function listWindows(): Promise<Listed[]> {
  const { output } = await run('wmctrl', ['-lp'])
  // The columns are id, desktop, process, host and title: "0x03a00007 0 4242 host My notes" gives
  // id 0x03a00007, owner 4242 and title "My notes". Lines that don't match, such as the empty one
  // after the last line break, become null and are dropped.
  return output
    .split('\n')
    .map(line => /^(0x\w+)\s+\S+\s+(\d+)\s+\S+\s+(.*)$/.exec(line))
    .filter(found => found !== null)
    .map(([, id, owner, title]) => ({ id: id!, owner: Number(owner), title: title! }))
}

/**
 * Null means that the tool is missing; an empty list means that the process has no window yet.
 */
async function windowsOf(processId: number): Promise<string[] | null> {
  if (!findProgram('wmctrl')) return null
  return (await listWindows()).filter(({ owner }) => owner === processId).map(({ id }) => id)
}

async function showWindow(id: string, visible: boolean): Promise<void> {
  // With --sync the tool waits until the window is really mapped or unmapped, so callers may go on
  // as soon as this settles.
  const { code, errors } = await run('xdotool', [visible ? 'windowmap' : 'windowunmap', '--sync', id])
  if (code) throw new Error(errors)
}

async function fillsScreen(id: string): Promise<boolean> {
  return (await run('xprop', ['-id', id, '_NET_WM_STATE'])).output.includes('_NET_WM_STATE_FULLSCREEN')
}

async function fillScreen(id: string, on: boolean): Promise<void> {
  const { code, errors } = await run('wmctrl', ['-ir', id, '-b', `${on ? 'add' : 'remove'},fullscreen`])
  if (code) throw new Error(errors)
  // wmctrl only sends the request, so the state is read until it matches: up to 40 pauses of 50
  // ms, about two seconds. After that it returns without an error, and only fillsScreen tells the
  // outcome.
  for (let tries = 0; tries < 40 && (await fillsScreen(id)) !== on; tries++) await pause(50)
}

/** The window manager would do it for a dialog that names its parent. Chromium's windows and zenity's do not. */
function keepInFront(dialog: () => Promise<string | null>, parent: string, end: Promise<unknown>): void {
  const watch = spawn('xprop', ['-root', '-spy', '_NET_ACTIVE_WINDOW'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  watch.on('error', () => undefined) // without the tool a dialog can be covered
  watch.stdout.setEncoding('utf8').on('data', async (lines: string) => {
    // One chunk may hold several lines, and the last is the newest. In "# 0x3a00007, 0x0" only the
    // id right behind "# " matches.
    const active = lines.match(/(?<=# )0x\w+/g)?.at(-1) // some window managers add an empty second one
    // Compared as numbers because the tools pad ids differently: 0x03a00007 and 0x3a00007 are one
    // window. Without an active window the left side is NaN, which equals nothing.
    const id = Number(active) === Number(parent) && (await dialog())
    if (id) await run('wmctrl', ['-ia', id])
  })
  // With -spy the tool runs until it is killed, so it must go with the dialog, however that ends.
  void end.finally(() => watch.kill())
}

async function frameOf(id: string): Promise<Frame> {
  const { output } = await run('xprop', ['-id', id, '_NET_FRAME_EXTENTS'])
  // "= 1, 1, 28, 1" gives left 1, right 1, top 28, bottom 1. An answer without "=" leaves an empty
  // text, and all four become 0.
  const [left = 0, right = 0, top = 0, bottom = 0] = (output.split('=')[1] ?? '').split(',').map(Number)
  return { left, right, top, bottom }
}

/** Some openers only end with the program that they opened: no answer for a while means that it opened. */
async function open(addressOrPath: string): Promise<string> {
  const opened = run('xdg-open', [addressOrPath])
  const outcome = await Promise.race([opened, pause(3000)])
  if (!outcome || (outcome as { code: number }).code === 0) return ''
  const { code, errors } = (await opened) ?? {}
  // An empty answer stands for success, so a failure that printed nothing still needs a text.
  return errors.trim() || `xdg-open: ${code}`
}

async function showInFolder(path: string): Promise<void> {
  // dbus-send splits an array at its commas, and a file URL keeps them, so "a,b.docx" has to go as
  // "a%2Cb.docx".
  const { code } = await run('dbus-send', [
    '--session',
    '--print-reply',
    '--dest=org.freedesktop.FileManager1',
    '/org/freedesktop/FileManager1',
    'org.freedesktop.FileManager1.ShowItems',
    `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
    'string:',
  ])
  // No file manager took the call: the folder is opened, without the selection.
  if (code) await open(dirname(path))
}

async function documentsFolder(): Promise<string> {
  const home = homedir()
  const config = process.env.XDG_CONFIG_HOME || join(home, '.config')
  const text = await readFile(join(config, 'user-dirs.dirs'), 'utf8').catch(() => '')
  // The file writes paths relative to the home folder: "$HOME/Papers" becomes Papers in there. A
  // missing file was read as empty text, so nothing matches.
  const named = /^XDG_DOCUMENTS_DIR="(.+)"/m.exec(text)?.[1]?.replace('$HOME', home)
  for (const folder of [named, join(home, 'Documents')]) {
    const found =
      folder &&
      (await access(folder).then(
        () => true,
        () => false,
      ))
    if (found) return folder
  }
  return home
}

async function secretKey(name: string): Promise<Buffer | null> {
  const attributes = ['application', 'quorvel', 'secret', name]
  const kept = await run('secret-tool', ['lookup', ...attributes])
  // 127 is the shell's code for a command that was not found: there is no keyring to ask, so no
  // key is made.
  if (kept.code === 127) return null
  if (kept.output) return Buffer.from(kept.output, 'base64')
  const fresh = randomBytes(32)
  const store = ['store', '--label=Quorvel', ...attributes]
  const { code } = await run('secret-tool', store, { input: fresh.toString('base64') })
  // A key that was not stored must not be handed out, since the next call would make a different
  // one.
  return code ? null : fresh
}

/**
 * The ">" only shrinks and keeps the proportions: 2560x1440 becomes 1280x720, 800x600 stays.
 */
const FITTING = ['-resize', '1280x800>', 'png:-']

async function pictures(
  screens: readonly { name: string; bounds: Rect }[],
  ownProcess: number,
): Promise<Picture[]> {
  const windows = (await listWindows())
    .filter(({ owner }) => owner !== ownProcess)
    .map(({ id, title }) => ({ id: `window:${id}`, name: title, args: ['-window', id] }))
  // The root window spans all screens, so each is cut out of it: a second screen of 1920x1080 to
  // the right of an equal one is 1920x1080+1920+0.
  const whole = screens.map(({ name, bounds }, i) => ({
    id: `screen:${i}`,
    name,
    args: ['-window', 'root', '-crop', `${bounds.width}x${bounds.height}+${bounds.x}+${bounds.y}`, '+repage'],
  }))
  const taken = await Promise.all(
    [...whole, ...windows].map(async ({ id, name, args }) => {
      const png = await runForBytes('import', ['-silent', ...args, ...FITTING])
      // A window without a picture gives null and is left out below, and the others still come.
      return png && { id, name, png }
    }),
  )
  return taken.filter(picture => picture !== null)
}

export const x11: System = {
  dialogs(setup) {
    if (!findProgram('zenity')) return null
    const { parent } = setup
    return zenityDialogs(setup, (processId, end) => {
      // Looked up anew each time, because zenity's window appears only some time after its process
      // has started.
      if (parent) keepInFront(async () => (await windowsOf(processId))?.at(-1) ?? null, parent, end)
    })
  },
  windowsOf,
  showWindow,
  fillScreen,
  fillsScreen,
  keepInFront,
  frameOf,
  openAddress: async address => {
    const error = await open(address)
    if (error) console.error('[open]', address, error)
  },
  openMail: open,
  showInFolder,
  documentsFolder,
  speechLanguages,
  listen,
  secretKey,
  pictures,
}

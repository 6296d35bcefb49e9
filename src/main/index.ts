// The host: starts the program and keeps it running.

import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Abilities } from '../bridge'
import { videoServiceOf } from '../common/videoService'
import type { BrowserSetup } from '../shell/browser'
import { Desktop } from '../shell/desktop'
import { HiddenBrowser } from '../shell/hidden'
import { findBrowser } from '../shell/places'
import { Seam } from '../shell/seam'
import { systemFor } from '../shell/systems'
import type { Dialogs } from '../shell/types'
import type { DesktopWindow } from '../shell/windows'
import { type AppWindow, AppWindows } from './appWindows'
import { Closing, mayLeave } from './closing'
import { absoluteArgs, appFromArgs, filesFromArgs } from './commandLine'
import { Crashes } from './crashes'
import { tellCutOff } from './cutOff'
import { OwnDialogs } from './dialogs/ownDialogs'
import { Door, type Guest, PAGE_ORIGIN } from './door'
import { filesWritten, undoCutOffWrites } from './files'
import { FONT_SETTINGS } from './fonts'
import { Fullscreen } from './fullscreen'
import type { Host } from './host'
import { language } from './i18n'
import { IncomingFiles } from './incoming'
import { claimFolder } from './instance'
import { startLocalServer } from './localServer'
import { isDiskFull, PageStorage, tellFullDisk } from './pageStorage'
import { SERVICES } from './services'
import { dataFolder } from './settings'
import { audienceBounds } from './show'
import { isSafeExternal } from './web'
import { WindowGroup } from './windows'

const NO_BROWSER =
  'Quorvel needs Chromium, Google Chrome or Microsoft Edge: install one, or name it in QUORVEL_BROWSER.'
const NO_DISPLAY = 'Quorvel needs a screen: start it from a desktop, or set DISPLAY.'

const ENDING_MS = 20_000

/**
 * Resolved against the running module and not the working folder, which claimFolder changes.
 */
const built = (name: string) => fileURLToPath(new URL(name, import.meta.url))
const report = (error: unknown) => console.error('[host]', error)

/** Answers the sentence that tells why the program cannot start, or null. */
function obstacle(): string | null {
  if (!findBrowser()) return NO_BROWSER
  return process.platform === 'linux' && !process.env.DISPLAY ? NO_DISPLAY : null
}

async function start(): Promise<void> {
  const folder = dataFolder()
  // Made absolute while the working folder is still that of the start; after claimFolder a
  // relative path would point into the data folder.
  const testFolder = process.env.QUORVEL_TEST_DIR && resolve(process.env.QUORVEL_TEST_DIR)
  process.env.QUORVEL_USER_DATA = folder // from now on the working folder is another
  const args = absoluteArgs(process.argv.slice(2), process.env.INIT_CWD ?? process.cwd())
  // Command lines of later starts queue up in `early` until the first window is open. claimFolder
  // gets a wrapper that looks up `receive` at each call, so the new value set at the end of start
  // takes effect.
  let receive = (later: string[]) => void early.push(later)
  const early: string[][] = []
  // Must come before the storage and the browser profile are touched: a start that has handed over
  // its command line leaves both to the running program.
  if ((await claimFolder(folder, args, later => receive(later))) === 'handed over') process.exit()

  const seam = testFolder ? new Seam(testFolder) : null
  const machine = systemFor(process.platform)
  const system = seam ? seam.over(machine) : machine
  const door = new Door(process.env.QUORVEL_PAGE ?? '')
  const { version } = JSON.parse(readFileSync(built('../../package.json'), 'utf8'))
  const abilities: Abilities = {
    version,
    dictate: Boolean(system.dictate),
    videoService: videoServiceOf(process.env),
  }
  // Reads the script once and answers a function that puts each guest's own secret and ticket
  // before it. The outer braces make a block, so PAGE and the script's own constants do not become
  // globals of the page.
  const scriptOf = (name: string) => {
    const text = readFileSync(built(name), 'utf8')
    return ({ secret, ticket }: Guest) =>
      `{ const PAGE = ${JSON.stringify({ origin: PAGE_ORIGIN, secret, ticket, abilities })}; ${text} }`
  }
  const scriptFor = scriptOf('preload.js')

  /** For news of a window that shows an app. */
  const forApp = (act: (window: AppWindow) => unknown) => async (desk: DesktopWindow) => {
    // A window that shows no app, such as a dialog, is not found here, and its news is dropped.
    const window = windows.get(desk.id)
    if (window) await Promise.resolve(act(window)).catch(report)
  }
  // The program is certain to be found, since obstacle() has looked for it before start runs.
  const browser: BrowserSetup = {
    program: findBrowser()!,
    profile: `${folder}/browser`,
    language: language(),
    hosts: await door.listen(),
    fonts: FONT_SETTINGS,
  }
  const [storage, isFull] = await Promise.all([PageStorage.read(folder), isDiskFull(folder)])
  // A profile of its own, because Chromium lets only one running browser use a profile folder.
  const hidden = new HiddenBrowser({ ...browser, profile: `${folder}/browser-hidden` })
  const desktop = new Desktop({
    browser: { ...browser, listen: seam !== null, fakeDevices: seam !== null },
    origin: PAGE_ORIGIN,
    system,
    guard: readFileSync(built('guard.js'), 'utf8'),
    blank: url => new URL('blank', url).href,
    storage,
    news: {
      // These handlers use names that are declared further down, such as closing, crashes and
      // group. They must not run before those lines have; no await stands in between, so later
      // events cannot get ahead of them.
      closeAsked: desk => {
        const window = windows.get(desk.id)
        // A dialog asks nobody.
        void (window ? host.close(window) : desk.close()).catch(report)
      },
      closed: forApp(closed),
      // Not through forApp: crashes hears of it even when no app window belongs to the page.
      crashed: (desk, reason, code) =>
        void crashes.pageDied(windows.get(desk.id), reason, code).catch(report),
      gone: exit => void browserGone(exit).catch(report),
      loaded: forApp(() => {
        hasShown = true
        group.windowsChanged()
      }),
      titled: forApp(() => setImmediate(() => group.windowsChanged())),
      reloadAsked: forApp(window => host.reload(window)),
      // An address that fails the check is dropped silently.
      address: address => void (isSafeExternal(address) && system.openAddress(address).catch(report)),
      fullscreenKey: forApp(({ desk }) => fullscreen.toggleByKey(desk)),
      fullscreenLeft: forApp(({ desk }) => fullscreen.pageLeft(desk)),
      audience: (presenter, display) => audienceBounds(desktop, presenter, display),
    },
  })
  const windows = new AppWindows(desktop, door, scriptFor)
  const fullscreen = new Fullscreen((desk, on) =>
    windows.get(desk.id)?.guest.tell('windows:key-fullscreen', on),
  )
  const host: Host = {
    version,
    folder,
    door,
    desktop,
    hidden,
    system,
    scriptFor,
    windows,
    fullscreen,
    server: startLocalServer(folder),
    dialogs: window => {
      // Built anew for each call, so a change of language shows from the next dialog on.
      const native = system.dialogs({ language: language(), parent: window?.desk.nativeId ?? undefined })
      if (!native) return own.before(window)
      // The desktop's own dialog does not tell which kind was chosen.
      const save: Dialogs['save'] = asked =>
        asked.kinds.length > 1 && !seam ? own.before(window).save(asked) : native.save(asked)
      // Everything but save stays native. A save with two kinds goes to the program's own dialog,
      // one with a single kind to the native one; with a seam, both go to the native one.
      return { ...native, save }
    },
    reload: async window => {
      await window.desk.prepareReload().catch(report) // a page that hangs comes back with less
      if (await mayLeave(host, window)) await desktop.reload(window.desk)
    },
    close: window => closing.ask(window),
    quit: async () => {
      // The first refusal ends the loop; windows that closed before it stay closed.
      for (const window of windows.all()) if (!(await closing.ask(window))) return false
      return true
    },
  }
  const own = new OwnDialogs(host, scriptOf('dialog.js'))
  const closing = new Closing(host)
  const crashes = new Crashes(host)
  const incoming = new IncomingFiles(host)
  const group = new WindowGroup(host)
  // Services come last, when everything that the functions of host refer to has been assigned.
  for (const service of SERVICES) service(host)

  function closed(window: AppWindow) {
    // Forgotten first, so that the count below covers only the windows that remain: closing one of
    // two keeps the program running, closing the last one ends it with code 0.
    windows.forget(window.id)
    closing.forget(window)
    incoming.forget(window)
    fullscreen.forget(window.desk)
    group.forgetWindow(window)
    if (!windows.all().length) return end(0)
  }

  // Tells a browser that never got a page on the screen, which ends the program with code 1, from
  // one that died later and may be recovered.
  let hasShown = false
  let isToldToEnd = false // by a signal, until a user chooses to stay
  async function browserGone(exit: number | string) {
    if (!hasShown) {
      console.error(`${browser.program} did not start (${exit}). ${NO_DISPLAY}`)
      await end(1)
    } else if (isToldToEnd)
      await end(0) // with all its processes, as when the person logs out: nobody can be asked
    else if (await crashes.browserDied(exit)) await announce()
    else await end(1)
  }

  let ending = false
  // Runs once, however many closings, signals and crashes ask for it. The order matters: documents
  // are saved first, then both browsers quit, and only then is the storage written, as pages may
  // store until their browser is gone. allSettled lets one failure pass without skipping the rest;
  // a failed close of the document server turns the exit code into 1.
  async function end(code: number) {
    if (ending) return
    ending = true
    setTimeout(() => process.exit(code), ENDING_MS) // should one of them hang
    const { handle } = await host.server // which saves every open document first
    const ends = await Promise.allSettled([handle?.close(), desktop.quit(), hidden.quit()])
    for (const end of ends) if (end.status === 'rejected') report(end.reason)
    await storage.write() // with what pages stored as they went
    await filesWritten()
    process.exit(ends[0].status === 'rejected' ? 1 : code)
  }

  /** A second start has handed over its command line. */
  async function startedAgain(later: string[]) {
    // Files win over a named app. With neither, as after an unreadable message, which arrives as
    // an empty list, the word window comes to the front or is created.
    const files = filesFromArgs(later)
    if (files.length) return incoming.open(files)
    const app = appFromArgs(later) ?? 'word'
    const window = windows.windowOf(app)
    if (window) await window.desk.focus()
    else windows.createWindow({ app })
  }

  // Without a seam nothing happens, and the address is not even waited for.
  const announce = async () => seam?.listening(await desktop.address)

  async function askToEnd() {
    // Set before asking, so that a browser that goes away during the questions ends the program
    // with code 0 instead of counting as a crash. A user who stays sets it back to false.
    isToldToEnd = true
    isToldToEnd = await host.quit()
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    // Kept for each signal separately: a second SIGINT ends with code 1, while a SIGTERM after one
    // SIGINT still asks.
    let asked = false
    process.on(signal, () => {
      // The second time nobody is asked any more.
      void (asked ? end(1) : askToEnd().catch(report))
      asked = true
    })
  }

  // Held back until the opening is done, so that the message does not come before the first
  // window.
  const tell = (path: string, kept: string) =>
    void opened.then(() => tellCutOff(host, path, kept)).catch(report)
  // Cut-off writes are undone before any file is opened, else a window could read a half-written
  // one. If that fails, it is reported and the window opens all the same.
  const opened: Promise<void> = undoCutOffWrites(tell)
    .catch(report)
    .then(() => incoming.openFirst(appFromArgs(args) ?? 'word', filesFromArgs(args)))
  await opened
  await announce()
  if (isFull) tellFullDisk(host).catch(report)
  // Swapped and then drained without an await in between, so no command line is lost or taken
  // twice, and the queued ones start in the order of their arrival.
  receive = later => void startedAgain(later).catch(report)
  early.forEach(receive)
}

// A closed terminal takes no more lines; reporting that would fail again, and again.
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => undefined)

// Whatever goes wrong in one service, the windows keep their host.
process.on('unhandledRejection', report)
process.on('uncaughtException', report)

const reason = obstacle()
if (reason) {
  console.error(reason)
  // Nothing has been started yet, so the process ends by itself with this code. After a failed
  // start, open sockets or timers could keep it alive, hence the explicit exit there.
  process.exitCode = 1
} else
  await start().catch(error => {
    console.error(`Quorvel could not start: ${error instanceof Error ? error.message : error}`)
    process.exit(1)
  })

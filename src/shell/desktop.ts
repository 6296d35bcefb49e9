// The visible browser and its windows.
import { spawn } from 'node:child_process'
import { type Browser, type BrowserSetup, browserEnv, dateLocale, startBrowser, switchesFor } from './browser'
import type { Commands, Params } from './devtools'
import type { GuardNews } from './guardNews'
import { LocalStorage, type StorageKeeper } from './localStorage'
import type { Frame, System } from './system'
import type { Display, Rect, Size } from './types'
import { DesktopWindow, type WindowPlan } from './windows'

export interface DesktopNews {
  /** Someone wants the window closed; it stays until the host closes it. */
  closeAsked: (window: DesktopWindow) => void
  closed: (window: DesktopWindow) => void
  /** The page's process ended. */
  crashed: (window: DesktopWindow, reason: string, exitCode: number) => void
  /** The whole browser ended, unasked. `revive` brings it back. */
  gone: (exit: number | string) => void
  loaded: (window: DesktopWindow) => void
  titled: (window: DesktopWindow) => void
  reloadAsked: (window: DesktopWindow) => void
  /** The page or its user wants to go to an address outside of the program. */
  address: (address: string) => void
  fullscreenKey: (window: DesktopWindow) => void
  /** The page ended its own full screen. */
  fullscreenLeft: (window: DesktopWindow) => void
  /** Where the slide show's window goes. 0: no display was chosen. */
  audience: (presenter: DesktopWindow, display: number) => Promise<Rect>
}

export interface DesktopOptions {
  browser: BrowserSetup
  system: System
  /** The script of guard.ts, built. */
  guard: string
  /** Where the program's pages come from. */
  origin: string
  /** An empty page on the page origin. A window starts there while its own page is made ready. */
  blank: (url: string) => string
  news: DesktopNews
  storage: StorageKeeper
}

interface Arrival {
  page: Commands
  session: string
  target: string
  /** Settled when the page has its guard and runs. */
  prepared: Promise<unknown>
}

interface Audience {
  owner: DesktopWindow
  target: string
  nativeId?: string
  refill?: () => Promise<void> // its whole screen
}

const ARRIVAL_MS = 60_000
const DYING_MS = 500
const HANGING_MS = 3000
const PRINTED_MS = 2000
const FOREIGN = 'about:blank'
/** The program's own pages have these without being asked. No other origin has. */
const PERMISSIONS = ['clipboard-read', 'clipboard-write', 'camera', 'microphone']

const pause = (ms: number) => new Promise<false>(resolve => setTimeout(resolve, ms, false))

export class Desktop {
  readonly windows = new Map<number, DesktopWindow>()
  private browser: Browser | null = null
  private localStorage!: LocalStorage // of this browser
  private readonly pages = new Map<string, DesktopWindow>() // by session
  private readonly reloading = new Set<DesktopWindow>()
  /** Pages that load: the browser closes them without asking. */
  private readonly unguarded = new WeakSet<DesktopWindow>()
  private readonly audiences = new Map<string, Audience>() // by session
  private awaited: { url: string; arrive: (arrival: Arrival) => void } | null = null
  /** The display that each page last asked for. */
  private readonly audienceDisplays = new WeakMap<DesktopWindow, number>()
  private opening: Promise<unknown> = Promise.resolve()
  private ending = false
  private lastId = 0

  constructor(private readonly options: DesktopOptions) {}

  /** Opens a window. It stands, and its page begins to load, when its `ready` is settled. */
  openWindow(plan: WindowPlan): DesktopWindow {
    const window = new DesktopWindow(++this.lastId, plan, this)
    this.windows.set(window.id, window)
    this.start(window)
    return window
  }

  /** Starts the browser again and gives every window a page. */
  async revive(): Promise<void> {
    this.pages.clear()
    this.audiences.clear()
    this.browser = null
    const windows = [...this.windows.values()]
    for (const window of windows) {
      window.visible = true
      this.start(window)
    }
    await Promise.all(windows.map(window => window.ready))
  }

  async quit(): Promise<void> {
    this.ending = true
    if (!this.browser) return
    const { tools, gone, process } = this.browser
    void tools.send('Browser.close').catch(() => undefined) // the answer may not come any more
    const timer = setTimeout(() => process.kill('SIGKILL'), 5000)
    await gone
    clearTimeout(timer)
  }

  get address(): Promise<string> {
    return this.browser ? this.browser.address : Promise.reject(new Error('no browser'))
  }

  /** Shows the system's print dialog; answers whether something was printed. */
  async print(window: DesktopWindow): Promise<boolean> {
    const before = await this.printJobs()
    await window.whilePrinting(() => window.evaluate('print()'))
    // A page hears the same after printing and after cancelling. The browser counts its jobs a moment later.
    for (let waited = 0; waited < PRINTED_MS; waited += 100) {
      if ((await this.printJobs()) > before) return true
      await pause(100)
    }
    return false
  }

  private async printJobs(): Promise<number> {
    const asked = this.commands.send('Browser.getHistogram', { name: 'Printing.Oop.PrintResult' })
    return asked.then(
      ({ histogram }) => histogram.count,
      () => 0, // unknown until the first job
    )
  }

  get processId(): number {
    return this.browser?.process.pid ?? 0
  }

  async displays(): Promise<Display[]> {
    const window = [...this.pages.values()].find(({ crashed }) => !crashed)
    if (!window) return []
    const { screenInfos } = await window.send('Emulation.getScreenInfos')
    return screenInfos.map((info: any) => ({
      id: Number(info.id),
      label: info.label,
      primary: info.isPrimary,
      bounds: { x: info.left, y: info.top, width: info.width, height: info.height },
      workArea: { x: info.availLeft, y: info.availTop, width: info.availWidth, height: info.availHeight },
    }))
  }

  /** The display that holds most of a window. */
  async displayOf(window: DesktopWindow): Promise<Display> {
    const [displays, bounds] = await Promise.all([this.displays(), window.bounds()])
    const shared = ({ bounds: area }: Display) =>
      Math.max(0, Math.min(area.x + area.width, bounds.x + bounds.width) - Math.max(area.x, bounds.x)) *
      Math.max(0, Math.min(area.y + area.height, bounds.y + bounds.height) - Math.max(area.y, bounds.y))
    const best = displays.reduce((a, b) => (shared(b) > shared(a) ? b : a))
    return shared(best) ? best : (displays.find(({ primary }) => primary) ?? best)
  }

  get commands(): Commands {
    if (!this.browser) throw new Error('no browser')
    return this.browser.tools
  }

  /** All windows have the same frame; the first one's is measured. */
  frame: Frame = { left: 0, right: 0, top: 0, bottom: 0 }

  get screenFiller(): System | null {
    return this.frame.top ? this.options.system : null
  }

  async show(window: DesktopWindow, visible: boolean): Promise<void> {
    if (window.nativeId) await this.options.system.showWindow(window.nativeId, visible)
    else await window.setShape(visible ? 'normal' : 'minimized')
  }

  async reload(window: DesktopWindow): Promise<void> {
    this.reloading.add(window)
    this.unguarded.add(window)
    this.closeAudiences(window)
    await window.reload()
  }

  private start(window: DesktopWindow) {
    window.ready = this.fill(window)
    window.ready.catch(async error => {
      // When the whole browser ended, `gone` tells.
      const isGone = this.browser?.gone.then(() => true)
      if (this.ending || (await Promise.race([isGone, pause(DYING_MS)]))) return
      console.error('[window]', error)
      this.drop(window)
    })
  }

  private drop(window: DesktopWindow) {
    window.closed = true
    this.windows.delete(window.id)
    this.reloading.delete(window)
    window.end()
    this.options.news.closed(window)
  }

  // One window at a time: nothing but the order tells whose page, and whose frame, arrives.
  private fill(window: DesktopWindow): Promise<void> {
    const turn = this.opening.then(() => this.fillNow(window))
    const framed = turn.then(known => this.findNative(window, known))
    this.opening = framed.catch(() => undefined) // told to the one who asked for the window
    return turn.then(() => undefined)
  }

  /** Answers the window manager's ids of the windows that stood before. */
  private async fillNow(window: DesktopWindow): Promise<readonly string[]> {
    const known = this.browser ? this.nativeIds() : []
    const inside = this.inside((await window.plan.bounds) ?? null)
    const { page, session, target, prepared } = await this.openPage(window, inside)
    this.pages.set(session, window)
    const restored = await this.restoreStorage(window, page)
    await Promise.all([
      prepared,
      window.attach(page, target, inside),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: window.plan.script }),
      this.setLocale(session),
      page.send('DOMStorage.enable'),
      page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    ])
    await page.send('Page.navigate', { url: window.url })
    this.unguarded.add(window)
    await page.send('Page.removeScriptToEvaluateOnNewDocument', { identifier: restored })
    return (await known) ?? []
  }

  private async setLocale(session: string): Promise<void> {
    const locale = dateLocale()
    // Refused where the page's process has it from another window.
    if (locale)
      await this.browser?.tools
        .send('Emulation.setLocaleOverride', { locale }, session)
        .catch(() => undefined)
  }

  /** A new window is given the place of its page, not that of its frame. */
  private inside(bounds: Rect | null): Rect | null {
    const { left, right, top, bottom } = this.frame
    return (
      bounds && {
        x: bounds.x + left,
        y: bounds.y + top,
        width: bounds.width - left - right,
        height: bounds.height - top - bottom,
      }
    )
  }

  private nativeIds = () => this.options.system.windowsOf(this.processId)

  /** The window manager learns of a window a moment later than the browser. */
  private async findNative(window: DesktopWindow, known: readonly string[]) {
    for (let tries = 0; tries < 40 && !window.closed; tries++) {
      const ids = await this.nativeIds()
      if (!ids) return
      const fresh = ids.find(id => !known.includes(id))
      if (fresh) {
        window.nativeId = fresh
        if (!this.frame.top) this.frame = await this.options.system.frameOf(fresh)
        return
      }
      await pause(50)
    }
  }

  private async restoreStorage(window: DesktopWindow, page: Commands): Promise<string> {
    const source = `if (self === top && location.protocol !== 'about:') {
      for (const [key, value] of ${JSON.stringify([...window.storage])}) sessionStorage.setItem(key, value)
      ${this.localStorage.restoring()}
    }`
    return (await page.send('Page.addScriptToEvaluateOnNewDocument', { source })).identifier
  }

  private async openPage(window: DesktopWindow, bounds: Rect | null): Promise<Arrival> {
    const blank = this.options.blank(window.url)
    const arrivalAt = (url: string) =>
      new Promise<Arrival>((resolve, reject) => {
        const timer = setTimeout(() => reject(new Error('the window did not open')), ARRIVAL_MS)
        this.awaited = {
          url,
          arrive: arrival => {
            clearTimeout(timer)
            this.awaited = null
            resolve(arrival)
          },
        }
      })
    const { width, height } = bounds ?? window.plan.size
    const place = bounds ? [`--window-position=${bounds.x},${bounds.y}`] : []
    // The window manager's tools know only windows of X11.
    const first = ['--ozone-platform=x11', `--app=${blank}`, `--window-size=${width},${height}`, ...place]
    if (!this.browser) {
      const arrival = arrivalAt(blank)
      await this.startBrowser(first)
      return arrival
    }
    const opener = [...this.pages.values()].find(other => !other.closed && !other.crashed)
    if (opener) {
      const arrival = arrivalAt(FOREIGN)
      if (await this.openFrom(opener, { width, height }, bounds)) return arrival
    }
    // No page is there to open it: the same program again hands the address to the running browser.
    const arrival = arrivalAt(blank)
    const { browser } = this.options
    spawn(browser.program, [...switchesFor(browser), ...first], { stdio: 'ignore', env: browserEnv(browser) })
    return arrival
  }

  /** Much quicker than a second start of the program. False when the page does not answer. */
  private async openFrom(opener: DesktopWindow, size: Size, bounds: Rect | null): Promise<boolean> {
    const place = bounds ? `,left=${bounds.x},top=${bounds.y}` : ''
    const late = pause(2000)
    // A world of its own: in the page's, the guard stands in front of window.open.
    const world = await Promise.race([
      opener.send('Page.createIsolatedWorld', { frameId: opener.target }).catch(() => null),
      late,
    ])
    if (!world) return false
    const opened = opener.send('Runtime.evaluate', {
      expression: `void open('${FOREIGN}', '', 'popup,noopener,width=${size.width},height=${size.height}${place}')`,
      contextId: world.executionContextId,
      userGesture: true,
    })
    return opened.then(
      () => true,
      () => false,
    )
  }

  private async startBrowser(more: string[]): Promise<void> {
    const browser = startBrowser(this.options.browser, more)
    this.browser = browser
    this.localStorage = new LocalStorage(this.options.storage)
    const { tools } = browser
    tools.on('Target.attachedToTarget', params => void this.arrived(params))
    tools.on('Target.detachedFromTarget', ({ sessionId }) => void this.left(sessionId))
    tools.on('Target.targetCrashed', params => this.pageDied(params))
    tools.on('Page.javascriptDialogOpening', (params, session) => this.asked(params, session!))
    tools.on('Page.loadEventFired', (_params, session) => void this.loaded(session!))
    tools.on('Runtime.bindingCalled', ({ payload }, session) => this.told(JSON.parse(payload), session!))
    tools.on('Fetch.requestPaused', (params, session) => void this.requested(params, session!))
    tools.on('DOMStorage.domStorageItemAdded', (params, session) => this.stored(params, session!))
    tools.on('DOMStorage.domStorageItemUpdated', (params, session) => this.stored(params, session!))
    tools.on('DOMStorage.domStorageItemRemoved', (params, session) => this.stored(params, session!))
    void browser.gone.then(exit => {
      if (!this.ending && this.browser === browser) this.options.news.gone(exit)
    })
    for (const name of PERMISSIONS) {
      const grant = { permission: { name }, setting: 'granted', origin: this.options.origin }
      tools.send('Browser.setPermission', grant).catch(error => console.error('[permissions]', error))
    }
    const filter = [{ type: 'page' }, { exclude: true }]
    await tools.send('Target.setDiscoverTargets', { discover: true, filter })
    await tools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    })
  }

  private async arrived({ sessionId, targetInfo }: Params) {
    const tools = this.browser!.tools
    const page = tools.page(sessionId)
    const prepared = () => ({
      page,
      session: sessionId,
      target: targetInfo.targetId,
      prepared: this.prepare(page),
    })
    try {
      // The program's other windows are opened without a way back to their opener.
      const owner = targetInfo.canAccessOpener && this.windowAt(targetInfo.openerId)
      const display = owner ? this.audienceDisplays.get(owner) : undefined
      if (owner && display !== undefined) {
        this.audienceDisplays.delete(owner)
        await this.placeAudience(prepared(), owner, display)
        return
      }
      if (this.awaited && (targetInfo.url === this.awaited.url || !targetInfo.url)) {
        this.awaited.arrive(prepared())
        return
      }
      // A window that nobody asked the host for: a link in a frame, a shortcut that got through.
      if (/^(https?|mailto):/.test(targetInfo.url)) this.options.news.address(targetInfo.url)
      await page.send('Target.closeTarget', { targetId: targetInfo.targetId })
    } catch (error) {
      console.error('[window]', error)
    }
  }

  /** The commands are carried out in this order, so none waits for the answer to another. */
  private prepare(page: Commands): Promise<unknown> {
    return Promise.all([
      page.send('Page.enable'),
      page.send('Runtime.enable'), // or the binding is lost with the first reload
      // Nobody reads the stacks, and the first ones cost a starting page 100 ms.
      page.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      page.send('Runtime.addBinding', { name: 'quorvelShell' }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: this.options.guard }),
      page.send('Runtime.runIfWaitingForDebugger'),
    ])
  }

  private async placeAudience(
    { page, session, target, prepared }: Arrival,
    owner: DesktopWindow,
    display: number,
  ) {
    const audience: Audience = { owner, target }
    this.audiences.set(session, audience)
    const native = this.screenFiller ? this.unknownNative() : undefined
    const [{ windowId }, first] = await Promise.all([
      page.send('Browser.getWindowForTarget'),
      this.options.news.audience(owner, display),
      prepared,
    ])
    let area = first
    const move = ({ x: left, y: top, width, height }: Rect) =>
      page.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } })
    const fill = async (on: boolean) => {
      const windowState = on ? 'fullscreen' : 'normal'
      if (audience.nativeId) await this.screenFiller?.fillScreen(audience.nativeId, on)
      else await page.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
    }
    await move(area)
    audience.nativeId = await native
    await fill(true)
    const again = async () => {
      const now = await this.options.news.audience(owner, display)
      if (now.x !== area.x || now.y !== area.y) {
        await fill(false)
        await move(now)
      }
      area = now
      await fill(true)
    }
    let last: Promise<unknown> = Promise.resolve()
    audience.refill = () => {
      const next = last.then(again)
      last = next.catch(() => undefined)
      return next
    }
  }

  /** The browser has ended the window's full screen with that of a film in it, or a screen has come or gone. */
  private refillAudience(window: DesktopWindow) {
    for (const { owner, refill } of this.audiences.values())
      if (owner === window) refill?.().catch(error => console.error('[audience]', error))
  }

  /** The window manager's id of the one window that has none yet. */
  private async unknownNative(): Promise<string | undefined> {
    for (let tries = 0; tries < 20; tries++) {
      const known = [...this.windows.values(), ...this.audiences.values()].map(({ nativeId }) => nativeId)
      const fresh = (await this.nativeIds())?.filter(id => !known.includes(id))
      if (fresh?.length !== 0) return fresh?.length === 1 ? fresh[0] : undefined
      await pause(50)
    }
  }

  private closeAudiences(window: DesktopWindow) {
    for (const { owner, target } of this.audiences.values()) {
      if (owner !== window) continue
      this.browser?.tools.send('Target.closeTarget', { targetId: target }).catch(() => undefined) // closed already
    }
  }

  private windowAt = (target: string) => [...this.pages.values()].find(window => window.target === target)

  private async left(session: string) {
    this.browser?.tools.forget(session)
    this.audiences.delete(session)
    const window = this.pages.get(session)
    if (!window) return
    window.closed = true
    // Pages of the same process lose the locale with the window that brought it.
    for (const other of this.pages.keys()) if (other !== session) void this.setLocale(other)
    // A browser that is told to end closes its windows first. They are not closed for the user: `gone` brings them
    // back. Only a page that loads, is dead or hangs closes unasked by itself.
    const dying = this.browser?.gone.then(() => !this.ending)
    const wait = pause(window.crashed ? DYING_MS : HANGING_MS)
    if (!window.closing && !this.unguarded.has(window) && (await Promise.race([dying, wait]))) {
      window.closed = false
      return
    }
    this.pages.delete(session)
    this.closeAudiences(window)
    this.drop(window)
  }

  private pageDied({ targetId, status, errorCode }: Params) {
    const window = this.windowAt(targetId)
    if (!window) return
    window.crashed = true
    this.closeAudiences(window)
    this.options.news.crashed(window, status, errorCode)
  }

  private asked({ type }: Params, session: string) {
    const window = this.pages.get(session)
    if (!window || type !== 'beforeunload') return
    const accept = this.reloading.has(window)
    window.send('Page.handleJavaScriptDialog', { accept }).catch(error => console.error('[window]', error))
    if (!accept) this.options.news.closeAsked(window)
  }

  private async loaded(session: string) {
    const window = this.pages.get(session)
    if (!window) return
    this.reloading.delete(window)
    const tools = this.browser!.tools
    // After a crash the browser keeps the keys for itself.
    const keys = window.crashed && window.visible && tools.send('Page.bringToFront', {}, session)
    window.crashed = false
    // The browser asks before it closes a window only where someone has touched the page.
    const touched = tools.send('Runtime.evaluate', { expression: '0', userGesture: true }, session)
    // No way back to the empty page that the window started on.
    const alone = tools.send('Page.resetNavigationHistory', {}, session)
    const kept = this.localStorage
      .take(tools.page(session))
      .catch(error => console.error('[local storage]', error))
    await Promise.all([keys, touched, alone, kept]).catch(() => undefined) // closed or gone on meanwhile
    if (!this.reloading.has(window)) this.unguarded.delete(window)
    if (!window.closed) this.options.news.loaded(window)
  }

  private told(news: GuardNews, session: string) {
    const window = this.pages.get(session)
    if (!window) return
    if (news.kind === 'address') this.options.news.address(news.address)
    else if (news.kind === 'audience') this.audienceDisplays.set(window, news.display)
    else if (news.kind === 'audience-left') this.refillAudience(window)
    else if (news.kind === 'fullscreen-key') this.options.news.fullscreenKey(window)
    else if (news.kind === 'fullscreen-left') this.options.news.fullscreenLeft(window)
    else if (news.kind === 'reload') this.options.news.reloadAsked(window)
    else if (news.kind === 'stored')
      this.localStorage.changed(this.browser!.tools.page(session), news.key, news.value)
    else {
      window.title = news.title
      this.options.news.titled(window)
    }
  }

  /** The last fence: a window shows its own page and no other. */
  private async requested({ requestId, frameId, request }: Params, session: string) {
    const window = this.pages.get(session)
    if (!window) return
    const away = frameId === window.target && request.url !== window.url
    if (away) this.options.news.address(request.url)
    // Not through the window, which is not ready before its first page has come.
    await this.browser?.tools
      .send(
        away ? 'Fetch.failRequest' : 'Fetch.continueRequest',
        { requestId, ...(away ? { errorReason: 'Aborted' } : {}) },
        session,
      )
      .catch(() => undefined) // the frame went away
  }

  private stored({ storageId, key, newValue = null }: Params, session: string) {
    const window = this.pages.get(session)
    if (!window || storageId.isLocalStorage || !this.isOurs(storageId)) return
    if (newValue === null) window.storage.delete(key)
    else window.storage.set(key, newValue)
  }

  /** Frames of other sites keep things as well. */
  private isOurs = ({ storageKey, securityOrigin }: Params) =>
    (securityOrigin ?? storageKey ?? '').startsWith(this.options.origin)
}

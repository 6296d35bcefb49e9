// The walk through an app in English: every control of every tab is pressed, and every entry of the menus behind them.
// Each press starts from the same document and selection, and must change the screen or the document, or say something.

import type { Page } from 'playwright-core'
import type { AppKind } from '../../src/common/apps'
import { type Program, until } from '../program'
import { ARABIC_BY_RIGHT, HARMLESS_LOGS, QUIET } from './exceptions'
import { type Control, type DocumentHooks, installProbe, type Outcome } from './probe'

/** A document with something selected, and the controls that are tried on it. */
export interface Scene {
  name: string
  /** By their English names. */
  tabs: readonly string[]
  /** Bars that are no tabs: their selectors by name. */
  bars?: Readonly<Record<string, string>>
  /** Once for each new document: what leads from it to this scene. */
  enter?: (page: Page) => Promise<unknown>
  /** Before every press. */
  select?: (page: Page) => Promise<unknown>
}

export interface App {
  kind: AppKind
  /** Runs in the page. */
  hooks: () => DocumentHooks
  /** Shows a new document with the same content each time, in a page that was loaded anew. */
  open: (program: Program, page: Page) => Promise<void>
  scenes: readonly Scene[]
}

export const TAB_STRIP = { 'Tab strip': '.rb-tabs-end' }
const PANEL = '.rb-panel'
/** A press that does nothing within this is tried again on a new document. */
const SOON_MS = 400
/** Only a press that never does anything takes all of it. */
const AT_LAST_MS = 30_000
const DEEPEST_MENU = 4
/** What only an earlier press brought about, such as a recent colour, is gone with a new document. */
const MOST_LOST = 5

/** Of a gallery's tiles or a long list (functions, fonts), which all run the same code: the first, the middle, the last. */
function sample(controls: Control[]): Control[] {
  return controls.filter(control => {
    const tiles = controls.filter(({ gallery }) => gallery && gallery === control.gallery)
    const most = control.gallery.endsWith('/menu-item') ? 24 : 8
    return tiles.length <= most || [0, tiles.length >> 1, tiles.length - 1].includes(tiles.indexOf(control))
  })
}

export class Walker {
  private readonly faults: string[] = []
  /** Every tab that was on the strip at some time. */
  readonly tabsSeen = new Set<string>()
  private readonly arabicSeen = new Set<string>()
  private scene!: Scene
  private place = { name: '', selector: PANEL }
  private start = { content: '', state: '', controls: [] as Control[] }
  private path: readonly string[] = []
  private readonly windows: Page[] = []
  private lost = 0
  private patience = AT_LAST_MS

  private constructor(
    private readonly program: Program,
    private readonly page: Page,
    private readonly app: App,
  ) {}

  static async start(program: Program, page: Page, app: App): Promise<Walker> {
    const walker = new Walker(program, page, app)
    page.on('pageerror', error => walker.fault(`throws ${error.stack ?? error}`))
    page.on('console', message => {
      if (message.type() === 'error' && !HARMLESS_LOGS.some(({ text }) => text.test(message.text())))
        walker.fault(`logs ${message.text()}`)
    })
    page.on('filechooser', () => undefined) // with a listener the browser shows none
    page.context().on('page', window => walker.windows.push(window))
    return walker
  }

  /** Gives what is wrong in the scene. */
  async walk(scene: Scene, patience = AT_LAST_MS): Promise<string[]> {
    this.patience = patience
    this.scene = scene
    const tabs = scene.tabs.map(name => [name, PANEL])
    for (const [i, [name, selector]] of [...tabs, ...Object.entries(scene.bars ?? {})].entries()) {
      this.place = { name, selector }
      this.path = []
      await (i ? this.noteStart() : this.openAnew())
      await this.read()
      if (!this.start.controls.length) this.fault('has no controls')
      for (const control of this.start.controls) await this.visit([], control, [])
    }
    return this.faults.splice(0)
  }

  private get where(): string {
    return [this.place.name, ...this.path].join(' > ')
  }

  private fault(what: string): void {
    this.faults.push(`${this.where}: ${what}`)
  }

  private async visit(menus: string[], control: Control, neighbours: Control[]): Promise<void> {
    if (!control.isEnabled) return
    const path = [...menus, control.name]
    this.path = path
    const soon = control.name.endsWith('New Window') ? this.patience : SOON_MS // not to be pressed twice
    let outcome = await this.press(path, control.isChosen ? 0 : soon)
    const isExcused = QUIET.some(
      ({ app, control }) => (app ?? this.app.kind) === this.app.kind && control.test(this.where),
    )
    if (!isExcused && outcome === 'nothing') outcome = await this.insist(path, control, neighbours)
    else if (!isExcused && outcome === 'absent') outcome = await this.pressAnew(path)
    if (outcome === 'absent' && !isExcused && ++this.lost > MOST_LOST) this.fault('cannot be found again')
    if (outcome === 'nothing' && !isExcused) this.fault('does nothing')
    await this.read()
    const entries =
      outcome === 'menu' && path.length < DEEPEST_MENU
        ? await this.page.evaluate(() => probe.controls(null))
        : []
    await this.takeBack()
    for (const entry of sample(entries)) await this.visit(path, entry, entries)
  }

  /** A choice in force, or a step back from zero, must work after a neighbour; the rest gets all the time it may need. */
  private async insist(path: string[], control: Control, entries: Control[]): Promise<Outcome> {
    if (entries.length && (await this.press(path.slice(0, -1), 0)) === 'menu') {
      const now = await this.page.evaluate(() => probe.controls(null))
      const isTicked = now.find(({ name }) => name === control.name)?.isChosen
      if (isTicked !== control.isChosen) return 'change' // a setting, which its menu shows by a tick or by other words
    }
    const choices = entries.length ? entries : this.start.controls
    const at = choices.findIndex(({ name }) => name === control.name)
    for (const other of [1, -1, 2, -2].flatMap(by => choices[at + by] ?? [])) {
      await this.takeBack()
      if ((await this.press([...path.slice(0, -1), other.name], 0)) !== 'change') continue
      if (await this.page.locator('[aria-modal="true"]').count()) continue
      if (await this.page.locator('.popover').count()) await this.page.evaluate(() => probe.escape())
      if (this.place.selector === PANEL)
        await this.page.evaluate(tab => probe.chooseTab(tab), this.place.name)
      if ((await this.press(path, SOON_MS)) === 'change') return 'change'
    }
    return this.pressAnew(path)
  }

  private async pressAnew(path: string[]): Promise<Outcome> {
    await this.openAnew()
    return this.press(path, this.patience)
  }

  /** Opens the menus on the way, presses the last one, and waits that long for it to show. */
  private async press(path: readonly string[], ms: number): Promise<Outcome> {
    const outside = () => `${this.program.log().length} ${this.windows.length}`
    const before = outside()
    let outcome: Outcome = 'absent'
    for (const [depth, name] of path.entries()) {
      const target = [depth ? null : this.place.selector, name] as const
      const end = Date.now() + ms
      do outcome = await this.page.evaluate(([place, name]) => probe.press(place, name), target)
      while (outcome === 'absent' && Date.now() < end)
      if (outcome === 'absent') return outcome
    }
    for (const end = Date.now() + ms; outcome === 'nothing' && Date.now() < end; ) {
      if (outside() !== before) return 'change' // a native dialog, an address, a print job or a window
      outcome = await this.page.evaluate(() => probe.rest().then(probe.outcome))
    }
    return outcome
  }

  private async read(): Promise<void> {
    const own = ARABIC_BY_RIGHT.flatMap(({ inside }) => inside ?? []).join()
    const { texts, tabs } = await this.page.evaluate(
      async own => ({ texts: await probe.arabic(own), tabs: probe.tabs() }),
      own,
    )
    for (const tab of tabs) this.tabsSeen.add(tab)
    for (const [text, classes] of texts) {
      if (this.arabicSeen.has(text) || ARABIC_BY_RIGHT.some(row => row.text?.test(text))) continue
      this.arabicSeen.add(text)
      this.fault(`shows "${text}" in .${classes}`)
    }
  }

  /** Selects, and shows the tab; gives the state that this leads to. */
  private async settle(): Promise<string> {
    await this.scene.select?.(this.page)
    return this.page.evaluate(
      async ([{ name, selector }, isTab]) => {
        await probe.rest()
        return !isTab || (await probe.chooseTab(name)) ? probe.state(selector) : ''
      },
      [this.place, this.place.selector === PANEL] as const,
    )
  }

  /** Back to the start, by the cheapest means that gets there. */
  private async takeBack(): Promise<void> {
    const { page, start, place } = this
    const pressChosen = async (wanted: boolean) => {
      const now = await page.evaluate(place => probe.controls(place), place.selector)
      for (const { name, isChosen } of start.controls)
        if (isChosen === wanted && now.some(other => other.name === name && other.isChosen !== isChosen))
          await this.press([name], 0)
    }
    const means = [
      async () => undefined,
      () => page.evaluate(() => probe.escape()),
      () => pressChosen(true),
      () => pressChosen(false),
      () => this.press(this.path, 0), // a switch
    ]
    for (const window of this.windows.filter(window => !window.isClosed())) {
      // The browser loses a close that meets the coming of the page. The window may also have closed by itself.
      await window
        .waitForSelector('#root > *', { state: 'attached', timeout: AT_LAST_MS })
        .catch(() => undefined)
      await window.close()
    }
    for (const attempt of means) {
      try {
        await attempt()
        const state = await page.evaluate(
          ([content, place]) =>
            probe
              .takeBack(content)
              .then(probe.rest)
              .then(() => probe.state(place)),
          [start.content, place.selector],
        )
        if (state !== start.state && (await this.settle()) !== start.state) continue
        start.content = await page.evaluate(() => documentHooks.content()) // a label, say, is no step for undo
        return
      } catch {
        break // the document's screen is gone
      }
    }
    await this.openAnew()
  }

  private async openAnew(): Promise<void> {
    const { page, app } = this
    await page.evaluate(() => {
      // Preferences go; the list of documents stays.
      for (const name of Object.keys(localStorage))
        if (!/^quorvel(:docs:|:queue:|\.lang$)/.test(name)) localStorage.removeItem(name)
      localStorage.setItem('quorvel.lang', 'en')
    })
    await app.open(this.program, page)
    await page.evaluate(`globalThis.probe = (${installProbe})(); globalThis.documentHooks = (${app.hooks})()`)
    await this.scene.enter?.(page)
    await this.noteStart()
  }

  private async noteStart(): Promise<void> {
    const state = await until(() => this.settle(), `the tab ${this.place.name}`)
    const rest = await this.page.evaluate(
      place => ({ content: documentHooks.content(), controls: probe.controls(place) }),
      this.place.selector,
    )
    this.start = { state, ...rest }
  }
}

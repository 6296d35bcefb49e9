// The editor's side of a show: starting it, and taking it down.

import { bridge, type DisplayInfo } from '../../../../../bridge'
import { tellNotes } from '../../../lib/openedFile'
import { holdWindow } from '../../../lib/windowHold'
import { closePopovers } from '../../../ui'
import type { Controller } from '../../commands'
import type { DeckSeed } from '../../files'
import {
  beginningOf,
  openAudience,
  Show,
  type ShowMode,
  type ShowOptions,
  type ShowResult,
  type ShowSetup,
  type StartWish,
  slideList,
} from '../../show'
import { offerResult } from './keeping'
import { readShowPrefs, type ShowPrefs, storeShowPrefs } from './prefs'

/** Show files that have played: an editor can be made anew on the same seed. */
const played = new WeakSet<DeckSeed>()

/**
 * Holds the one show an editor may have at a time. `present` and `read` lead to `#run`, which
 * creates the `Show`; its end calls `#endShow`, which takes the show down and offers what it
 * brought back.
 */
class Presenting {
  running: Show | null = null
  displays: DisplayInfo[] = []
  prefs = readShowPrefs()
  /**
   * Covers the wait for the screens, when `running` is still null. Without it a second F5 could
   * start another show meanwhile.
   */
  #isStarting = false
  #letGo?: () => void
  /** Settles when the last show has ended and the user has said what is kept of it. */
  #answered?: Promise<void>
  /**
   * Aborted once, when the editor closes. It removes the listeners, and code that resumes after a
   * wait checks it before going on.
   */
  readonly #open = new AbortController()

  constructor(private readonly controller: Controller) {
    const { signal } = this.#open
    // A projector is plugged in long after the deck was opened.
    const displays = screen as Partial<EventTarget>
    // Not every browser lets `screen` be listened to, so the call is optional. Looking again at
    // each focus of the window covers the rest.
    displays.addEventListener?.('change', () => void this.#lookAround(), { signal })
    window.addEventListener('focus', () => void this.#lookAround(), { signal })
    void this.#lookAround().then(async () => {
      const { seed, dialogs } = controller.host
      if (!seed?.startShow || played.has(seed) || signal.aborted) return
      // Marked before the show starts, so that another editor made on the same seed while this one
      // plays does not start it again.
      played.add(seed)
      await this.present(0, 'show', { fromStart: true })
      // `present` settles once the show is up, not when it is over. Waiting for `#answered` keeps
      // the notes about the file from appearing over the show or its questions.
      await this.#answered
      if (seed.notes?.length && !signal.aborted) await tellNotes(dialogs.info, seed.notes)
    })
  }

  get isOn(): boolean {
    return this.#isStarting || !!this.running
  }

  /**
   * The record is replaced, not changed in place, then stored whole and redrawn.
   */
  setPrefs(patch: Partial<ShowPrefs>): void {
    this.prefs = { ...this.prefs, ...patch }
    storeShowPrefs(this.prefs)
    this.controller.redraw()
  }

  async present(position: number, mode: ShowMode = 'show', how: StartWish = {}): Promise<void> {
    if (this.isOn) return
    const { controller } = this
    const { deck } = controller
    controller.edit(null)
    const isTalk = mode === 'show'
    // These are functions because taking the screens can last a while, and the slides may have
    // changed by then. They are evaluated only when the show is really about to run.
    const startOf = () => (how.fromStart ? beginningOf(controller.slides) : position)
    const listed = () =>
      slideList({ slides: deck.all(), show: deck.show, customShows: deck.customShows }, position, how)
    // A deck set to show in a window is handed to the reading view, unless the presenter view was
    // asked for explicitly.
    if (isTalk && deck.show.type === 'window' && !how.presenterHere) return this.read(startOf(), listed())

    // Only a talk may open an audience window. Rehearsing and recording skip this, and start
    // without waiting.
    const screens = isTalk && (how.presenterHere || this.prefs.presenter) ? await this.#takeScreens() : null
    const audience = screens?.audience
    // The editor was closed during the wait. `onClose` could not reach this audience window, as no
    // show was running yet, so it is closed here.
    if (this.#open.signal.aborted) return audience?.close()
    const { subtitles, lang, pos } = this.prefs
    // `type` and `noNarration` are passed on in another form below, as `kiosk` and `narrations`.
    // The range and the custom show have done their work in `slideList` and are left out of the
    // options.
    const { type, noNarration, range: _range, custom: _custom, ...settings } = deck.show
    this.#run(
      {
        ...settings,
        slideIds: listed(),
        kiosk: type === 'kiosk',
        narrations: !noNarration,
        hideInk: controller.state.inkHidden,
      },
      {
        start: startOf(),
        mode,
        presenter: isTalk && (how.presenterHere || screens?.areTwo),
        audience,
        display: isTalk && this.prefs.monitor !== null ? this.prefs.monitor : undefined,
        subtitles: isTalk && subtitles ? { lang, pos } : undefined,
      },
    )
  }

  /** The reading view. */
  read(start: number, slideIds?: string[]): void {
    if (this.isOn) return
    this.controller.edit(null)
    this.#run({ slideIds }, { start, mode: 'show', windowed: true })
  }

  /** Timings, recordings and ink are offered as at any other end of a show. */
  async beforeLeaving(): Promise<void> {
    // Ending a show that is not running does nothing, and `#answered` is undefined before the
    // first one, so this can be called at any time.
    this.running?.end()
    await this.#answered
  }

  onClose(): void {
    // The abort must come first: should the show end as a result of what follows, `#endShow` then
    // stops early and asks no questions of a closed editor.
    this.#open.abort()
    this.#letGo?.()
    this.running?.setup.audience?.close()
  }

  async #takeScreens() {
    this.#isStarting = true
    try {
      await this.#lookAround()
      const areTwo = this.displays.length > 1
      // Without a second display there is no audience window, and `areTwo` also keeps the
      // presenter view from being switched on by the preference alone.
      return { areTwo, audience: areTwo ? await openAudience(this.prefs.monitor) : null }
    } finally {
      // In `finally`, since a failure to open the audience window would otherwise leave `isOn`
      // true and block every later show.
      this.#isStarting = false
    }
  }

  async #lookAround(): Promise<void> {
    const displays = (await bridge?.show.displays().catch(error => console.warn('[show]', error))) ?? []
    // This runs at each focus of the window, so the lists are compared by content and a redraw
    // happens only when a display has really changed.
    if (JSON.stringify(displays) === JSON.stringify(this.displays)) return
    this.displays = displays
    this.controller.redraw()
  }

  #run(opts: ShowOptions, how: Omit<ShowSetup, 'slides' | 'theme' | 'dir' | 'stageW' | 'opts'>): void {
    const { controller } = this
    const { deck, slides, theme } = controller
    const setup = {
      ...how,
      slides,
      theme,
      dir: controller.dir,
      stageW: deck.stageW,
      opts: { ...opts, master: deck.master()?.els, backings: deck.backings },
    }
    this.#letGo = holdWindow()
    // The promise takes over that of `#endShow`, so it settles after the questions, not at the
    // last slide. A windowed run hands on an empty result, and nothing is offered after it.
    this.#answered = new Promise(resolve => {
      this.running = new Show(setup, result => resolve(this.#endShow(how.windowed ? {} : result)))
    })
    closePopovers() // the first Escape of the show would be theirs
    controller.set({ movingSplit: false })
    controller.redraw()
  }

  async #endShow(result: ShowResult): Promise<void> {
    const { controller } = this
    // The hold on the window is released even if the editor has closed, hence before the check for
    // that.
    this.#letGo?.()
    if (this.#open.signal.aborted) return
    // Both are read from `running` before it is cleared; afterwards there would be no way to the
    // audience window.
    const audience = this.running?.setup.audience
    const last = this.running?.lastSlide
    this.running = null
    // What was just seen is what there may be to correct.
    if (last && controller.deck.ids().includes(last.id)) controller.setCurrent(last.id)
    controller.redraw()
    // When the editor is drawn again: what is hidden takes no focus.
    await new Promise(resolve => setTimeout(resolve))
    audience?.close()
    controller.focus()
    await offerResult(controller, result)
  }
}

export const showSlice = (controller: Controller) => new Presenting(controller)

// The commands that set up, give, rehearse and record a show.

import { bridge, type DisplayInfo } from '../../../../../bridge'
import type { Controller, KeyEntry } from '../../commands'
import type { CustomShow, ShowSettings } from '../../model'
import { CUSTOM_SHOWS_DIALOG } from './CustomShowsDialog'
import { type Clearing, dropCameos, dropNarration, dropTiming, recordedCameras } from './clearing'
import { showSlice } from './presenting'
import { SET_UP_SHOW_DIALOG } from './SetUpShowDialog'
import { SUBTITLES_DIALOG } from './SubtitleSettingsDialog'

/**
 * The read-only members are live views of the deck, the preferences or the displays. Read them
 * afresh for each drawing instead of keeping a copy.
 */
export interface ShowCommands {
  showFromStart(): Promise<void>
  showFromCurrent(): Promise<void>
  readingView(): void
  readonly customShows: readonly CustomShow[]
  playCustom(id: string): Promise<void>
  editCustomShows(): void
  readonly showSettings: ShowSettings
  setUpShow(): void
  setShow(patch: ShowSettings): void
  rehearse(): Promise<void>
  record(from: 'start' | 'current'): Promise<void>
  readonly hasRecording: boolean
  previewRecording(): void
  // On all slides, or on the current one.
  clearTimings(all: boolean): void
  clearNarration(all: boolean): void
  clearRecording(all: boolean): void
  resetCameo(all: boolean): void
  readonly displays: readonly DisplayInfo[]
  readonly monitor: number | null
  setMonitor(id: number | null): void
  readonly presenterView: boolean
  setPresenterView(on: boolean): void
  readonly subtitles: boolean
  setSubtitles(on: boolean): void
  subtitleSettings(): Promise<void>
}

/**
 * Declaration merging adds these commands to the shared `PointCommands`, so that `cmd` offers them
 * everywhere with their types.
 */
declare module '../../commands/contract' {
  interface PointCommands extends ShowCommands {}
}

/**
 * Values are getters because the object is built once per call while the deck and preferences go
 * on changing; plain properties would freeze what was true at that moment. The slice is likewise
 * looked up at each use through `shows`.
 */
export function showCommands(controller: Controller): ShowCommands {
  const { deck } = controller
  const shows = () => controller.slice(showSlice)
  // Makes a command out of one or more clearings. All of them run on all the chosen slides inside
  // one transaction, so clearing narration, timing and cameras together is a single change to the
  // deck.
  const clear =
    (...clearings: Clearing[]) =>
    (all: boolean) => {
      const before = controller.slides
      // With no current slide the list is empty, and the command ends in the toast instead of
      // failing.
      const slides = all ? before : controller.slide ? [controller.slide] : []
      deck.transact(() => {
        for (const slide of slides) for (const clearing of clearings) clearing(deck, slide)
      })
      // The comparison is by identity: if `controller.slides` is still the very array read before
      // the clearings ran, nothing was changed and the user is told so. `before` must therefore be
      // read ahead of the transaction.
      if (controller.slides === before) controller.host.toast('لا يوجد ما يُمسح')
    }
  return {
    showFromStart: () => shows().present(0, 'show', { fromStart: true }),
    showFromCurrent: () => shows().present(controller.index),
    readingView: () => shows().read(controller.index),
    get customShows() {
      return deck.customShows
    },
    // The id goes in as `custom`, and `fromStart` makes `present` look up the beginning itself
    // instead of starting at position 0.
    playCustom: custom => shows().present(0, 'show', { custom, fromStart: true }),
    editCustomShows: () => controller.openDialog(CUSTOM_SHOWS_DIALOG),
    get showSettings() {
      return deck.show
    },
    setUpShow: () => controller.openDialog(SET_UP_SHOW_DIALOG),
    setShow: patch => deck.setShow(patch),
    rehearse: () => shows().present(0, 'rehearse', { fromStart: true }),
    // Both choices run in 'record' mode; starting at the current slide passes its index and leaves
    // out `fromStart`.
    record: from =>
      from === 'start'
        ? shows().present(0, 'record', { fromStart: true })
        : shows().present(controller.index, 'record'),
    // True for a voice recording or a camera element that has a source. Timings alone do not
    // count.
    get hasRecording() {
      const { slide } = controller
      return !!slide && (!!slide.narration || recordedCameras(slide).length > 0)
    },
    // Plays the current slide alone in the reading view. The 0 is its position in the list of one
    // id, not in the deck.
    previewRecording() {
      if (controller.slide) shows().read(0, [controller.slide.id])
    },
    clearTimings: clear(dropTiming),
    clearNarration: clear(dropNarration),
    clearRecording: clear(dropNarration, dropTiming, dropCameos),
    resetCameo: clear(dropCameos),
    get displays() {
      return shows().displays
    },
    get monitor() {
      return shows().prefs.monitor
    },
    setMonitor: monitor => shows().setPrefs({ monitor }),
    get presenterView() {
      return shows().prefs.presenter
    },
    setPresenterView: presenter => shows().setPrefs({ presenter }),
    get subtitles() {
      return shows().prefs.subtitles
    },
    setSubtitles: subtitles => shows().setPrefs({ subtitles }),
    // The languages are asked for at every opening, so one installed meanwhile is found. A failed
    // request is logged, and like an absent bridge it gives an empty list, for which the dialog
    // has its own message.
    async subtitleSettings() {
      const langs = await bridge?.show.speechLangs().catch(error => console.warn('[speech]', error))
      controller.openDialog(SUBTITLES_DIALOG, langs ?? [])
    },
  }
}

/** The first row keeps the editor's keys from working under a show. */
export const SHOW_KEYS: readonly KeyEntry[] = [
  { when: ({ controller }) => controller.slice(showSlice).isOn },
  { chords: ['F5'], run: ({ cmd }) => void cmd.showFromStart() },
  { chords: ['Shift+F5'], run: ({ cmd }) => void cmd.showFromCurrent() },
  {
    chords: ['Alt+F5'],
    // `presenterHere` asks for the presenter view whatever the stored preference or the number of
    // screens, and even when the deck is set to show in a window.
    run: ({ controller }) =>
      void controller.slice(showSlice).present(controller.index, 'show', { presenterHere: true }),
  },
]

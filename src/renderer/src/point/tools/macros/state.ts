// The macros of one editor: the recording that runs, and the one that plays.

import { isolate, tr } from '../../../i18n'
import { keepRecording, type MacroDraft, type RecordedMacro } from '../../../macros'
import type { Controller } from '../../commands'
import { playPointMacro } from './player'
import { PointMacroRecorder } from './recorder'

/**
 * Holds one controller's macro recording and its macro playback. `start` opens a recorder that
 * listens on the window, `stop` joins its steps to the draft and hands them to `keepRecording`,
 * and `play` gives stored steps to the player with an abort signal. A null field means that
 * nothing of that sort runs, and `stop` and `play` test for it first.
 */
export const MACROS_KEY = 'slidmere:macros'

class Macros {
  recording: { draft: MacroDraft; recorder: PointMacroRecorder } | null = null
  playing: AbortController | null = null

  constructor(private readonly controller: Controller) {}

  start(draft: MacroDraft): void {
    // A recording still under way is dropped with its steps; finishing it takes its window
    // listeners off, or both recorders would hear each press.
    this.recording?.recorder.finish()
    this.recording = { draft, recorder: new PointMacroRecorder() }
    this.controller.redraw()
  }

  stop(): void {
    if (!this.recording) return
    const { deck, host, redraw } = this.controller
    const macro = { ...this.recording.draft, steps: this.recording.recorder.finish() }
    this.recording = null
    redraw()
    if (keepRecording(deck.ydoc, macro, host.dialogs.info, MACROS_KEY))
      host.toast(`${tr('حُفظ الماكرو')}: ${isolate(macro.name)}`)
  }

  /** While one plays no other starts. */
  async play({ steps }: RecordedMacro): Promise<void> {
    if (this.playing) return
    const { controller } = this
    controller.closeDialog('view')
    // Set before the first wait, so a second call returns at the check above; `finally` clears it
    // even when playing throws.
    this.playing = new AbortController()
    const problem = await playPointMacro(steps, controller, this.playing.signal).finally(() => {
      this.playing = null
    })
    if (problem) await controller.host.dialogs.info('تعذّر تشغيل الماكرو', problem)
  }

  onClose(): void {
    this.recording?.recorder.finish()
    this.playing?.abort()
  }
}

const macrosSlice = (controller: Controller) => new Macros(controller)

export const macrosOf = (controller: Controller) => controller.slice(macrosSlice)

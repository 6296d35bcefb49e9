// Recording the screen or the microphone into the deck.

import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import { type RecordingHandle, type RecordRequest, roomLeft, startRecording } from '../../media'
import { placeClip } from './clips'
import { tellOverBudget } from './files'

/**
 * Runs one recording at a time, of the screen or the microphone, and puts the result on a slide.
 * `start` asks for the room left, begins and keeps the handle in `running`; `stop` takes it out
 * and inserts the clip, and `cancel` drops it. A recording that ends by itself also goes through
 * `stop`. The ribbon, the source dialog and the bar reach the recorder through `recordingSlice`.
 */
export const RECORDINGS = {
  screen: {
    media: 'video',
    name: 'تسجيل الشاشة',
    running: 'جارٍ تسجيل الشاشة',
    failure: 'لم نتمكن من تسجيل الشاشة على هذا الجهاز.',
  },
  audio: {
    media: 'audio',
    name: 'تسجيل صوتي',
    running: 'جارٍ تسجيل الصوت',
    failure: 'لم نجد ميكروفونًا، أو لا يُسمح للبرنامج باستعماله.',
  },
} as const

export type RecordingKind = keyof typeof RECORDINGS

interface Recording {
  kind: RecordingKind
  handle: RecordingHandle
}

class Recorder {
  running: Recording | null = null
  /**
   * Grows with each stopped recording, so waiting for it waits for the earlier ones too.
   */
  #inserted?: Promise<unknown>
  /**
   * Covers the wait inside `start`, when `running` is still null and a second call would otherwise
   * get through.
   */
  #isStarting = false
  #isClosed = false

  constructor(private readonly controller: Controller) {}

  async start(request: RecordRequest): Promise<void> {
    if (this.running || this.#isStarting) return
    const { controller } = this
    const room = roomLeft(controller.deck)
    if (room <= 0) return tellOverBudget(controller)
    const kind = request.screen ? 'screen' : 'audio'
    this.#isStarting = true
    try {
      const handle = await startRecording(request, room)
      // The editor closed while the recording was being set up; `onClose` had no handle to cancel
      // then, so it is done here.
      if (this.#isClosed) return handle.cancel()
      this.running = { kind, handle }
      // Comparing handles keeps the end of a stopped or cancelled recording from stopping a newer
      // one.
      void handle.ended.then(() => (this.running?.handle === handle ? this.stop() : undefined))
      controller.redraw()
    } catch (error) {
      console.warn('[record]', error)
      const wasDeclined = kind === 'screen' && /denied by user/i.test(String(error)) // in the browser's own question
      if (!wasDeclined) void controller.host.dialogs.info('تعذّر بدء التسجيل', RECORDINGS[kind].failure)
    } finally {
      this.#isStarting = false
    }
  }

  /** Answers when every recording that has been stopped is in the deck. */
  stop = async (): Promise<void> => {
    // A second call finds nothing to end and only waits, so no clip is inserted twice.
    const running = this.#end()
    // Failures are caught per recording, so one that fails does not make the shared wait reject.
    if (running) this.#inserted = Promise.all([this.#inserted, this.#insert(running).catch(reportError)])
    await this.#inserted
  }

  /**
   * Must stay below `stop`: class fields are set in order, and it would be undefined above it.
   */
  beforeLeaving = this.stop

  cancel = (): void => this.#end()?.handle.cancel()

  onClose(): void {
    this.#isClosed = true
    this.running?.handle.cancel()
    this.running = null
  }

  /** It needs no check against the budget: it had only the room that there was. */
  async #insert({ kind, handle }: Recording): Promise<void> {
    const { controller } = this
    const { media, name } = RECORDINGS[kind]
    const blob = await handle.stop()
    const { isFull } = await handle.ended
    if (blob.size) await placeClip(controller, blob, media, tr(name))
    if (!isFull) return
    // Full without any data means there is nothing to insert, so only the budget message is shown.
    if (!blob.size) return void tellOverBudget(controller)
    void controller.host.dialogs.info(
      'توقف التسجيل',
      'بلغت الوسائط في هذا العرض 45 ميغابايت، فتوقف التسجيل وأُدرج ما سُجّل.',
    )
  }

  /**
   * Clears `running` before the redraw, so the bar goes away at once while the clip is still being
   * read.
   */
  #end() {
    const { running } = this
    this.running = null
    this.controller.redraw()
    return running
  }
}

export const recordingSlice = (controller: Controller) => new Recorder(controller)

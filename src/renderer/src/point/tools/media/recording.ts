// Recording the screen or the microphone into the deck.

import { tr } from '../../../i18n'
import type { Controller } from '../../commands'
import { type RecordingHandle, type RecordRequest, roomLeft, startRecording } from '../../media'
import { placeClip } from './clips'
import { tellOverBudget } from './files'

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

class Recorder {
  running: { kind: RecordingKind; handle: RecordingHandle } | null = null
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
      if (this.#isClosed) return handle.cancel()
      this.running = { kind, handle }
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

  /** What was recorded is inserted: it had only the room that there was. */
  stop = async (): Promise<void> => {
    const running = this.#end()
    if (!running) return
    const { controller } = this
    const { media, name } = RECORDINGS[running.kind]
    const blob = await running.handle.stop()
    const { isFull } = await running.handle.ended
    if (blob.size) await placeClip(controller, blob, media, tr(name))
    if (!isFull) return
    if (!blob.size) return tellOverBudget(controller)
    await controller.host.dialogs.info(
      'توقف التسجيل',
      'بلغت الوسائط في هذا العرض 45 ميغابايت، فتوقف التسجيل وأُدرج ما سُجّل.',
    )
  }

  cancel = (): void => this.#end()?.handle.cancel()

  onClose(): void {
    this.#isClosed = true
    this.running?.handle.cancel()
    this.running = null
  }

  #end() {
    const { running } = this
    this.running = null
    this.controller.redraw()
    return running
  }
}

export const recordingSlice = (controller: Controller) => new Recorder(controller)

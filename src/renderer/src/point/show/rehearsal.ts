// Rehearsing: how long each slide is shown and, while recording, what the speaker says on it.

import {
  blobToDataUrl,
  MEDIA_BUDGET,
  type RecordingHandle,
  startCameraRecording,
  startRecording,
} from '../media'
import type { SlideData } from '../model'
import type { ShowResult } from './records'
import { Stopwatch } from './stopwatch'

/** The bytes of one slide's recording that still fit the budget as a data address. */
const ROOM = Math.floor(((MEDIA_BUDGET - 100) * 3) / 4)
const ARRIVAL_MS = 60_000

interface Recording {
  handle: RecordingHandle
  /** The camera element that it is made for. */
  el?: string
}

/** One try at a slide. Its recording is null until the devices have answered, and where there are none. */
interface Take {
  slide: SlideData
  recording: Recording | null
}

export const hundredths = (secs: number): number => Math.round(secs * 100) / 100

function unavailable(error: unknown): null {
  console.warn('[record]', error)
  return null
}

async function recordingFor({ els }: SlideData): Promise<Recording | null> {
  const camera = els.find(({ kind, hide }) => kind === 'camera' && !hide)
  const filming = camera && (await startCameraRecording(ROOM).catch(unavailable))
  if (filming) return { handle: filming, el: camera.id }
  const handle = await startRecording({ mic: true }, ROOM).catch(unavailable)
  return handle && { handle }
}

export class Rehearsal {
  readonly slideClock = new Stopwatch()
  #take: Take | null = null
  /** One after another, so that a later visit replaces an earlier one. */
  #arrivals: Promise<unknown> = Promise.resolve()
  readonly #result: Required<Omit<ShowResult, 'ink'>> = {
    times: {},
    narrations: {},
    cameos: {},
    overBudget: false,
  }

  constructor(private readonly records: boolean) {}

  /** False until the devices have answered, and where there are none. */
  get isListening(): boolean {
    return !!this.#take?.recording && !this.slideClock.isPaused
  }

  /** A pause goes on over the next slide: the microphone never opens unasked. */
  enter(slide: SlideData): void {
    this.slideClock.reset()
    const take: Take = { slide, recording: null }
    this.#take = take
    if (!this.records) return
    void recordingFor(slide).then(recording => {
      if (this.#take !== take) return recording?.handle.cancel()
      take.recording = recording
      if (this.slideClock.isPaused) recording?.handle.setPaused(true)
    })
  }

  leave(): void {
    if (!this.#take) return
    const { slide, recording } = this.#take
    const { times } = this.#result
    this.#take = null
    const dur = hundredths((times[slide.id] ?? 0) + this.slideClock.seconds)
    times[slide.id] = dur
    this.slideClock.reset()
    if (!recording) return
    const data = recording.handle.stop()
    this.#arrivals = this.#arrivals
      .then(async () => this.#keep(slide.id, recording, await data, dur))
      .catch(error => console.error('[record]', error))
  }

  setPaused(paused: boolean): void {
    this.slideClock.setPaused(paused)
    this.#take?.recording?.handle.setPaused(paused)
  }

  repeat(): void {
    const slide = this.#take?.slide
    this.cancel()
    if (slide) this.enter(slide)
  }

  /** Drops the slide that is being shown. */
  cancel(): void {
    this.#take?.recording?.handle.cancel()
    this.#take = null
  }

  /** When every recording has arrived, or a minute has gone by. */
  async result(): Promise<ShowResult> {
    let timer: ReturnType<typeof setTimeout> | undefined
    const late = new Promise(resolve => {
      timer = setTimeout(resolve, ARRIVAL_MS)
    })
    await Promise.race([this.#arrivals, late])
    clearTimeout(timer)
    return this.#result
  }

  async #keep(slideId: string, { handle, el }: Recording, data: Blob, dur: number): Promise<void> {
    if ((await handle.ended).isFull) this.#result.overBudget = true
    if (!data.size) return
    const src = await blobToDataUrl(data)
    if (el) this.#result.cameos[slideId] = { el, src }
    else this.#result.narrations[slideId] = { src, dur }
  }
}

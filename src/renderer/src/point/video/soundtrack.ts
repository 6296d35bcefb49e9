// The sound of a video, mixed slide by slide: a whole talk as samples would not fit in memory.

import { readDataUrl } from '../../office/base64'
import { isSoundFile, renderSound } from '../motion'
import type { SlideSound } from './plan'

const RATE = 48_000
const CHANNELS = 2

interface Clip {
  buffer: AudioBuffer
  start: number // in samples of the video
  endsWithSlide?: boolean
}

/** Undefined for one that cannot be read: the video goes on without it. */
async function load(sound: string): Promise<AudioBuffer | undefined> {
  try {
    if (!isSoundFile(sound)) return await renderSound(sound, RATE)
    const bytes = readDataUrl(sound)?.bytes
    return bytes && (await new OfflineAudioContext(1, 1, RATE).decodeAudioData(bytes.slice().buffer))
  } catch (error) {
    console.warn('[export video]', error)
    return undefined
  }
}

function mix(clips: readonly Clip[], from: number, length: number): AudioBuffer {
  const mixed = new AudioBuffer({ length, numberOfChannels: CHANNELS, sampleRate: RATE })
  for (let channel = 0; channel < CHANNELS; channel++) {
    const sum = mixed.getChannelData(channel)
    for (const { buffer, start } of clips) {
      const samples = buffer.getChannelData(channel % buffer.numberOfChannels)
      const end = Math.min(from + length, start + samples.length)
      for (let at = Math.max(from, start); at < end; at++) sum[at - from] += samples[at - start]
    }
    for (let at = 0; at < length; at++) sum[at] = Math.max(-1, Math.min(1, sum[at]))
  }
  return mixed
}

/** Times are seconds of the video. Each call is awaited before the next. */
export class Soundtrack {
  #written = 0
  #clips: Clip[] = []

  constructor(private readonly write: (buffer: AudioBuffer) => Promise<void>) {}

  async enterSlide(time: number, sounds: readonly SlideSound[]): Promise<void> {
    await this.writeUntil(time)
    this.#clips = this.#clips.filter(
      clip => !clip.endsWithSlide && clip.start + clip.buffer.length > this.#written,
    )
    for (const { sound, at, endsWithSlide } of sounds) {
      const buffer = await load(sound)
      if (buffer) this.#clips.push({ buffer, start: Math.round((time + at) * RATE), endsWithSlide })
    }
  }

  async writeUntil(time: number): Promise<void> {
    const end = Math.round(time * RATE)
    while (this.#written < end) {
      const length = Math.min(RATE, end - this.#written)
      await this.write(mix(this.#clips, this.#written, length))
      this.#written += length
    }
  }
}

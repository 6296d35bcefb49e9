// Playing and rendering a sound value: the id of a built-in sound, or a WAV file as a data address.

import { SOUNDS } from './soundList'

const WAV_RATE = 22_050
const WAV_HEADER = 44
const LEAD = 0.02 // seconds, so that the first point of an envelope is not in the past
const TAIL = 0.2

let live: AudioContext | undefined
let player: HTMLAudioElement | undefined

export const isSoundFile = (sound: string): boolean => sound.startsWith('data:')

/** An id that is not built in schedules nothing. */
function schedule(context: BaseAudioContext, id: string, t0: number, into: AudioNode = context.destination) {
  for (const voice of SOUNDS.find(sound => sound.id === id)?.voices() ?? []) voice({ context, into, t0 })
}

async function start(sound: string): Promise<void> {
  if (isSoundFile(sound)) {
    player?.pause()
    player = new Audio(sound)
    return player.play()
  }
  live ??= new AudioContext()
  schedule(live, sound, live.currentTime + LEAD)
  return live.resume()
}

/** Built-in sounds overlap; a file stops the file before it. One that cannot be played is passed over. */
export function playSound(sound?: string): void {
  if (sound) start(sound).catch(error => console.warn('[sound]', error))
}

/** A built-in sound as one channel of samples; undefined for an unknown id. */
export async function renderSound(id: string, rate: number): Promise<AudioBuffer | undefined> {
  const secs = SOUNDS.find(sound => sound.id === id)?.secs
  if (secs === undefined) return undefined
  const context = new OfflineAudioContext(1, Math.ceil(rate * (secs + TAIL)), rate)
  schedule(context, id, 0)
  return context.startRendering()
}

/** One channel of 16 bits. */
export function wavBytes(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const size = 2 * samples.length
  const bytes = new Uint8Array(WAV_HEADER + size)
  const view = new DataView(bytes.buffer)
  bytes.set(new TextEncoder().encode('RIFF    WAVEfmt '))
  view.setUint32(4, 36 + size, true)
  view.setUint32(16, 16, true) // the length of the format block
  view.setUint16(20, 1, true) // PCM
  view.setUint16(22, 1, true) // channels
  view.setUint32(24, WAV_RATE, true)
  view.setUint32(28, 2 * WAV_RATE, true) // bytes a second
  view.setUint16(32, 2, true) // bytes a sample
  view.setUint16(34, 16, true) // bits a sample
  bytes.set(new TextEncoder().encode('data'), 36)
  view.setUint32(40, size, true)
  samples.forEach((sample, index) => {
    view.setInt16(WAV_HEADER + 2 * index, Math.trunc(Math.max(-1, Math.min(1, sample)) * 32767), true)
  })
  return bytes
}

/** A file's own bytes, whatever they hold; undefined for an unknown id. */
export async function soundWav(sound: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
  if (isSoundFile(sound)) {
    return Uint8Array.from(atob(sound.slice(sound.indexOf(',') + 1)), letter => letter.charCodeAt(0))
  }
  const rendered = await renderSound(sound, WAV_RATE)
  return rendered && wavBytes(rendered.getChannelData(0))
}

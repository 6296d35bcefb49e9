// Making a video: the host films the stage in a page that nobody sees, and here its pictures and the sounds are encoded.

import { registerAacEncoder } from '@mediabunny/aac-encoder'
import {
  AudioBufferSource,
  BufferTarget,
  CanvasSource,
  canEncodeAudio,
  canEncodeVideo,
  Mp4OutputFormat,
  Output,
  WebMOutputFormat,
} from 'mediabunny'
import type { Bridge } from '../../../../bridge'
import { stageWidth } from '../model'
import { FRAME_RATE, PictureTrack } from './pictureTrack'
import { BITRATE, soundsOf, type VideoPayload, type VideoQuality, videoSize, videoSlides } from './plan'
import { Soundtrack } from './soundtrack'

const SOUND_BITRATE = 128_000

const MP4 = {
  extension: 'mp4',
  name: 'فيديو MPEG-4',
  video: 'avc',
  audio: 'aac',
  format: () => new Mp4OutputFormat({ fastStart: 'in-memory' }),
} as const
const WEBM = {
  extension: 'webm',
  name: 'فيديو WebM',
  video: 'vp9',
  audio: 'opus',
  format: () => new WebMOutputFormat(),
} as const
export type Container = typeof MP4 | typeof WEBM

interface Recording {
  payload: VideoPayload
  quality: VideoQuality
  container: Container
  signal: AbortSignal
  onSlide: (index: number, total: number) => void
}

interface Tracks {
  pictures: PictureTrack
  sound: Soundtrack
}

/** Settled before the file is named, since the host writes only to the path that its dialog approved. */
export async function chooseContainer(quality: VideoQuality): Promise<Container> {
  if (!(await canEncodeVideo('avc', { ...videoSize(quality), bitrate: BITRATE[quality] }))) return WEBM
  if (!(await canEncodeAudio('aac'))) registerAacEncoder()
  return MP4
}

/** Settles when the stage has played to its end and both tracks hold all of it. */
async function film(host: Bridge['video'], size: OffscreenCanvas, tracks: Tracks, recording: Recording) {
  const { payload, signal, onSlide } = recording
  const slides = videoSlides(payload.deck)
  const listeners: (() => void)[] = []
  let job: Promise<number> | undefined
  try {
    await new Promise<unknown>((resolve, reject) => {
      // Encoding may fall behind the stage. Nothing is lost by it: every picture and report carries its own time.
      const queues = { pictures: Promise.resolve(), sound: Promise.resolve() }
      const queue = (track: keyof Tracks, work: () => Promise<void>) => {
        queues[track] = queues[track].then(work)
        queues[track].catch(reject)
      }
      // On the host's grid of frames, so that no two of its pictures fall into one of the video.
      let start = 0
      const timeOf = (at: number) => at / 1000 - start

      signal.throwIfAborted()
      signal.addEventListener('abort', () => reject(signal.reason))
      listeners.push(
        host.onFrame((jpeg, at) => queue('pictures', () => tracks.pictures.show(timeOf(at), jpeg))),
        host.onReport((report, at) => {
          if (report.kind === 'ready') start = Math.floor((at / 1000) * FRAME_RATE) / FRAME_RATE
          if (report.kind === 'failed') reject(new Error('the stage has failed'))
          if (report.kind === 'slide') {
            onSlide(report.index, report.total)
            const sounds = soundsOf(slides[report.index], payload.useTimings)
            queue('sound', () => tracks.sound.enterSlide(timeOf(at), sounds))
          }
          if (report.kind === 'done') {
            queue('pictures', () => tracks.pictures.writeUntil(timeOf(at)))
            queue('sound', () => tracks.sound.writeUntil(timeOf(at)))
            Promise.all(Object.values(queues)).then(resolve, reject)
          }
        }),
      )
      job = host.start(size.width, size.height, payload)
      job.catch(reject)
    })
  } finally {
    for (const remove of listeners) remove()
    job?.then(host.cancel).catch(error => console.warn('[export video]', error))
  }
}

/** The file's bytes; null when it was cancelled. */
export async function recordVideo(host: Bridge['video'], recording: Recording): Promise<Uint8Array | null> {
  const { payload, quality, container, signal } = recording
  const { width, height } = videoSize(quality, stageWidth(payload.deck.look))
  const canvas = new OffscreenCanvas(width, height)
  const video = new CanvasSource(canvas, { codec: container.video, bitrate: BITRATE[quality] })
  const audio = new AudioBufferSource({ codec: container.audio, bitrate: SOUND_BITRATE })
  const output = new Output({ format: container.format(), target: new BufferTarget() })
  output.addVideoTrack(video, { frameRate: FRAME_RATE })
  output.addAudioTrack(audio)
  const tracks = {
    pictures: new PictureTrack(canvas, (time, duration) => video.add(time, duration)),
    sound: new Soundtrack(buffer => audio.add(buffer)),
  }
  try {
    await output.start()
    await film(host, canvas, tracks, recording)
    await output.finalize()
    return signal.aborted ? null : new Uint8Array(output.target.buffer as ArrayBuffer)
  } catch (error) {
    output.cancel().catch(error => console.warn('[export video]', error))
    if (signal.aborted) return null
    throw error
  }
}

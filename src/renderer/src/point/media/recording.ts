// Recording the screen, the microphone and the camera.

import { CAMERA_PICTURE, stopTracks } from './camera'

export interface RecordRequest {
  /** A source from the host's list. The browser knows other ids: it asks the user, beginning with this one's kind. */
  screen?: string
  mic: boolean
}

export interface RecordingHandle {
  stream: MediaStream
  /** Also settles unasked: when its room is used up, or its source has gone. `stop` still gives what there is. */
  ended: Promise<{ isFull: boolean }>
  stop: () => Promise<Blob>
  cancel: () => void
  /** While it is paused nothing is recorded, and the microphone is muted. */
  setPaused: (paused: boolean) => void
}

const TYPES = {
  video: ['video/mp4;codecs=avc1', 'video/mp4', 'video/webm;codecs=vp9', 'video/webm'],
  audio: ['audio/mp4', 'audio/webm;codecs=opus', 'audio/webm'],
}
const PIECE_MS = 500

export const recorderType = (kind: keyof typeof TYPES): string =>
  TYPES[kind].find(type => MediaRecorder.isTypeSupported(type)) ?? ''

/** `room` is in bytes. The pieces are whole fragments, so a recording that ends after any of them plays. */
function record(stream: MediaStream, kind: keyof typeof TYPES, room: number): RecordingHandle {
  const mimeType = recorderType(kind)
  // An MP4 fragment ends only at a key frame.
  const options = { mimeType, videoKeyFrameIntervalDuration: 2000 } as MediaRecorderOptions
  const recorder = new MediaRecorder(stream, options)
  const pieces: Blob[] = []
  let left = room
  const halt = () => recorder.state !== 'inactive' && recorder.stop()
  const ended = new Promise<{ isFull: boolean }>(resolve => {
    recorder.onstop = () => {
      stopTracks(stream)
      resolve({ isFull: left < 0 })
    }
  })
  recorder.ondataavailable = ({ data }) => {
    left -= data.size
    if (left < 0) halt()
    else if (data.size) pieces.push(data)
  }
  for (const track of stream.getTracks()) track.addEventListener('ended', halt)
  recorder.start(PIECE_MS)
  return {
    stream,
    ended,
    stop: async () => {
      halt()
      await ended
      return new Blob(pieces, { type: pieces[0]?.type || recorder.mimeType || mimeType })
    },
    setPaused: paused => {
      if (recorder.state === 'inactive') return
      for (const track of stream.getAudioTracks()) track.enabled = !paused
      if (paused) recorder.pause()
      else recorder.resume()
    },
    cancel: () => {
      recorder.ondataavailable = null
      pieces.length = 0
      halt()
      stopTracks(stream)
    },
  }
}

function recordOrRelease(stream: MediaStream, kind: keyof typeof TYPES, room: number): RecordingHandle {
  try {
    return record(stream, kind, room)
  } catch (error) {
    stopTracks(stream)
    throw error
  }
}

const microphone = () => navigator.mediaDevices.getUserMedia({ audio: true })

/** A screen is recorded without sound where there is no microphone. */
export async function startRecording(
  { screen, mic }: RecordRequest,
  room = Infinity,
): Promise<RecordingHandle> {
  if (!screen) return recordOrRelease(await microphone(), 'audio', room)
  const stream = await navigator.mediaDevices.getDisplayMedia({
    video: {
      displaySurface: screen.startsWith('window') ? 'window' : 'monitor',
      width: { max: 1920 },
      height: { max: 1080 },
      frameRate: { max: 30 },
    },
    audio: false,
  })
  const sound = mic ? await microphone().catch(error => console.warn('[record]', error)) : undefined
  for (const track of sound?.getAudioTracks() ?? []) stream.addTrack(track)
  return recordOrRelease(stream, 'video', room)
}

export async function startCameraRecording(room = Infinity): Promise<RecordingHandle> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: CAMERA_PICTURE, audio: true })
  return recordOrRelease(stream, 'video', room)
}

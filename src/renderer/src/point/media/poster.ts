// The picture that stands for a video until it plays.

import { mediaUrl } from './addresses'

export interface PosterFrame {
  poster: string // a JPEG data address
  w: number
  h: number
}

const PATIENCE_MS = 8000

/**
 * Call it before giving control back to the browser after the step that causes the event, or the
 * event may pass unheard. Whichever comes first counts: a later timeout changes nothing.
 */
function until(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true })
    video.addEventListener('error', () => reject(video.error), { once: true })
    setTimeout(() => reject(new Error(`no ${event}`)), PATIENCE_MS)
  })
}

/** Undefined when the video cannot be read. */
export async function posterOf(src: string): Promise<PosterFrame | undefined> {
  const video = document.createElement('video')
  try {
    Object.assign(video, { muted: true, preload: 'auto', src: mediaUrl(src) })
    await until(video, 'loadeddata')
    // A length that is unknown, endless or zero counts as one second, since the seek needs a
    // finite number.
    const duration = Number.isFinite(video.duration) && video.duration ? video.duration : 1
    // Half a second in, or a quarter of a short clip: 10 seconds give 0.5, and 1 second gives
    // 0.25.
    video.currentTime = Math.min(0.5, duration / 4)
    await until(video, 'seeked')
    const [w, h] = [video.videoWidth || 640, video.videoHeight || 360]
    const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h })
    canvas.getContext('2d')!.drawImage(video, 0, 0, w, h)
    return { poster: canvas.toDataURL('image/jpeg', 0.85), w, h }
  } catch (error) {
    console.warn('[poster]', error)
    return undefined
  } finally {
    video.removeAttribute('src')
    video.load() // lets go of the decoder
  }
}

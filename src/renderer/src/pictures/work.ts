// Handing picture jobs to their worker, one after the other: each may need hundreds of MB while it runs.
import type { JobAnswer, JobInput, JobMessage, JobName, JobResult } from './jobs'

const IDLE = 20_000 // ms after which an idle worker is let go with its memory

let worker: Worker | null = null
let queue: Promise<unknown> = Promise.resolve()
let lastId = 0
let rest: ReturnType<typeof setTimeout> | undefined

/** Fails when the picture cannot be decoded or its pixels may not be read. */
export function work<Name extends JobName>(
  name: Name,
  src: string,
  ...input: JobInput<Name>
): Promise<JobResult<Name>> {
  const job = queue.then(() => send(name, src, input))
  const done = () => null // the caller hears of a failure; the next job runs all the same
  queue = job.then(done, done)
  return job as Promise<JobResult<Name>>
}

async function send(name: JobName, src: string, input: unknown[]): Promise<unknown> {
  const decoded = /^data:image\/svg/i.test(src) ? await decodeDrawing(src) : null
  const id = ++lastId
  clearTimeout(rest)
  worker ??= new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const current = worker
  try {
    return await new Promise((resolve, reject) => {
      current.onmessage = ({ data }: MessageEvent<JobAnswer>) => {
        if (data.id !== id) return
        if ('error' in data) reject(new Error(data.error))
        else resolve(data.result)
      }
      current.onerror = event => {
        stop()
        reject(new Error(event.message || 'the picture worker stopped'))
      }
      const message: JobMessage = { id, name, src: decoded ? '' : src, decoded, input }
      current.postMessage(message, decoded ? [decoded.picture] : [])
    })
  } finally {
    rest = setTimeout(stop, IDLE)
  }
}

function stop(): void {
  worker?.terminate()
  worker = null
}

const DRAWING_RATIO = 3 // px for one of a drawing's own, so that it stays sharp
const DRAWING_EDGE = 4000

/** A worker cannot decode SVG, the page can. */
async function decodeDrawing(src: string) {
  const picture = await loadPicture(src)
  const [width, height] = [picture.naturalWidth || 300, picture.naturalHeight || 150]
  const ratio = Math.min(DRAWING_RATIO, DRAWING_EDGE / Math.max(width, height))
  const options = { resizeWidth: Math.ceil(width * ratio), resizeHeight: Math.ceil(height * ratio) }
  return { picture: await createImageBitmap(picture, { ...options, resizeQuality: 'high' }), ratio }
}

/** Decodes a picture for the page; fails when it cannot be decoded. */
export async function loadPicture(src: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  picture.src = src
  await picture.decode()
  return picture
}

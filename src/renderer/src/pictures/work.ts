// Handing picture jobs to their worker, one after the other: each may need hundreds of MB while it runs.
import type { JobAnswer, JobInput, JobMessage, JobName } from './jobs'

/** A new picture as a data address; a baked one with its size in page px. */
export interface NewPicture {
  src: string
  width: number
  height: number
}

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
): Promise<NewPicture> {
  const job = queue.then(() => run(name, src, input))
  const done = () => null // the caller hears of a failure; the next job runs all the same
  queue = job.then(done, done)
  return job
}

async function run(name: JobName, src: string, input: unknown[]): Promise<NewPicture> {
  const decoded = /^data:image\/svg/i.test(src) ? await decodeDrawing(src) : null
  const sent = decoded ? '' : /^data:[^,]*;base64,/.test(src) ? await toBytes(src) : src
  const transfer = [decoded?.picture, typeof sent === 'string' ? null : sent.buffer]
  try {
    const answer = await send(
      { id: ++lastId, name, src: sent, decoded, input },
      transfer.filter(part => !!part),
    )
    if ('error' in answer) throw new Error(answer.error)
    return { src: await toText(answer.src), width: answer.width ?? 0, height: answer.height ?? 0 }
  } finally {
    rest = setTimeout(stop, IDLE)
  }
}

function send(message: JobMessage, transfer: Transferable[]): Promise<JobAnswer> {
  clearTimeout(rest)
  worker ??= new Worker(new URL('./worker.ts', import.meta.url), { type: 'module' })
  const current = worker
  return new Promise((resolve, reject) => {
    current.onmessage = ({ data }: MessageEvent<JobAnswer>) => {
      if (data.id === message.id) resolve(data)
    }
    current.onerror = event => {
      stop()
      reject(new Error(event.message || 'the picture worker stopped'))
    }
    current.postMessage(message, transfer)
  })
}

function stop(): void {
  worker?.terminate()
  worker = null
}

// Copying the text of one photograph takes longer than a frame, so it goes in slices and keys come in between.
const SLICE = 512 * 1024
const breathe = () => new Promise(resolve => setTimeout(resolve))

async function toBytes(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = new Uint8Array(text.length)
  const encoder = new TextEncoder()
  for (let at = 0; at < text.length; at += SLICE) {
    encoder.encodeInto(text.slice(at, at + SLICE), bytes.subarray(at))
    await breathe()
  }
  return bytes
}

async function toText(bytes: Uint8Array): Promise<string> {
  const decoder = new TextDecoder()
  let text = ''
  for (let at = 0; at < bytes.length; at += SLICE) {
    text += decoder.decode(bytes.subarray(at, at + SLICE))
    await breathe()
  }
  return text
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

// Picture jobs: everything that takes time with pixels. They run in a worker, so that typing never waits for them.
import { keptPart, type PictureCrop } from './crop'
import { type BakeInput, drawLook } from './drawLook'
import { applyEffect, clearBackground, clearSpot } from './effects'
import { canvasOf, layer, opaque, release, toBlob } from './surface'

/** A decoded picture. A drawing comes with more px than its natural size has: `ratio` for one. */
export interface Source {
  picture: ImageBitmap
  ratio: number
  src: string
}

export interface CompressInput {
  crop: PictureCrop // what is cut away for good
  wholeWidth: number | null // page px that the kept part takes up when all of it is shown
  ppi: number
}

export interface Baked {
  src: string
  width: number // page px
  height: number
}

export const JOBS = {
  effect: ({ picture, src }: Source, effect: string) => applyEffect(picture, src, effect).then(toDataUrl),
  clearSpot: ({ picture }: Source, x: number, y: number) => clearSpot(picture, x, y).then(toDataUrl),
  clearBackground: ({ picture }: Source, tolerance: number) =>
    clearBackground(picture, tolerance).then(toDataUrl),

  bake: async ({ picture, ratio }: Source, input: BakeInput): Promise<Baked> => {
    const { surface, width, height } = drawLook(picture, ratio, input)
    const blob = await toBlob(surface)
    release(surface)
    return { src: await toDataUrl(blob), width, height }
  },

  compress: async ({ picture, ratio }: Source, { crop, wholeWidth, ppi }: CompressInput) => {
    const kept = keptPart(picture, crop)
    const scale = Math.min(1, ((wholeWidth ?? kept.width / ratio) * ppi) / 96 / kept.width)
    const [width, height] = [kept.width, kept.height].map(side => Math.max(1, Math.round(side * scale)))
    const surface = layer(width, height)
    surface.context.drawImage(picture, kept.x, kept.y, kept.width, kept.height, 0, 0, width, height)
    const isOpaque = opaque(surface.context, width, height)
    const blob = await (isOpaque ? toBlob(surface, 'image/jpeg', 0.85) : toBlob(surface))
    release(surface)
    return toDataUrl(blob)
  },

  /** Makes the longer side `edge` px long at most: a JPEG of what has no see-through pixels, or has been one. */
  scale: async ({ picture }: Source, edge: number, type: string | null, quality: number) => {
    const surface = canvasOf(picture, edge)
    const { canvas, context } = surface
    const kept = type ?? (opaque(context, canvas.width, canvas.height) ? 'image/jpeg' : 'image/png')
    const blob = await toBlob(surface, kept, quality)
    release(surface)
    return toDataUrl(blob)
  },
}

export type Jobs = typeof JOBS
export type JobName = keyof Jobs
export type JobInput<Name extends JobName> = Jobs[Name] extends (
  source: Source,
  ...rest: infer Rest
) => unknown
  ? Rest
  : never
export type JobResult<Name extends JobName> = Awaited<ReturnType<Jobs[Name]>>

/** What travels to the worker: a picture by its address, or one that the page has decoded already. */
export interface JobMessage {
  id: number
  name: JobName
  src: string
  decoded: { picture: ImageBitmap; ratio: number } | null
  input: unknown[]
}

export type JobAnswer = { id: number; result: unknown } | { id: number; error: string }

export async function runJob({ name, src, decoded, input }: JobMessage): Promise<unknown> {
  const { picture, ratio } = decoded ?? { picture: await decode(src), ratio: 1 }
  try {
    return await (JOBS[name] as (source: Source, ...input: unknown[]) => Promise<unknown>)(
      { picture, ratio, src },
      ...input,
    )
  } finally {
    picture.close()
  }
}

async function decode(src: string): Promise<ImageBitmap> {
  const answer = await fetch(src)
  if (!answer.ok) throw new Error(`no picture: ${answer.status}`)
  return createImageBitmap(await answer.blob())
}

function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

// Picture jobs: everything that takes time with pixels. They run in a worker, so that typing never waits for them.
import { keptPart, type PictureCrop } from './crop'
import { type BakeInput, drawLook } from './drawLook'
import { applyEffect, clearBackground, clearSpot } from './effects'
import { canvasOf, layer, opaque, readAsDataUrl, release, toBlob } from './surface'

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

export interface Made {
  blob: Blob
  width?: number // page px, where the picture has a size of its own on the page
  height?: number
}

const JOBS = {
  effect: async ({ picture, src }: Source, effect: string): Promise<Made> => ({
    blob: await applyEffect(picture, src, effect),
  }),
  clearSpot: async ({ picture }: Source, x: number, y: number): Promise<Made> => ({
    blob: await clearSpot(picture, x, y),
  }),
  clearBackground: async ({ picture }: Source, tolerance: number): Promise<Made> => ({
    blob: await clearBackground(picture, tolerance),
  }),

  bake: async ({ picture, ratio }: Source, input: BakeInput): Promise<Made> => {
    const { surface, width, height } = drawLook(picture, ratio, input)
    const blob = await toBlob(surface)
    release(surface)
    return { blob, width, height }
  },

  compress: async ({ picture, ratio }: Source, { crop, wholeWidth, ppi }: CompressInput): Promise<Made> => {
    const kept = keptPart(picture, crop)
    const scale = Math.min(1, ((wholeWidth ?? kept.width / ratio) * ppi) / 96 / kept.width)
    const [width, height] = [kept.width, kept.height].map(side => Math.max(1, Math.round(side * scale)))
    const surface = layer(width, height)
    surface.context.drawImage(picture, kept.x, kept.y, kept.width, kept.height, 0, 0, width, height)
    const isOpaque = opaque(surface.context, width, height)
    const blob = await (isOpaque ? toBlob(surface, 'image/jpeg', 0.85) : toBlob(surface))
    release(surface)
    return { blob }
  },

  /** Makes the longer side `edge` px long at most. Without a type, what nothing shines through becomes a JPEG. */
  scale: async ({ picture }: Source, edge: number, type: string | null, quality: number): Promise<Made> => {
    const surface = canvasOf(picture, edge)
    const { canvas, context } = surface
    const kept = type ?? (opaque(context, canvas.width, canvas.height) ? 'image/jpeg' : 'image/png')
    const blob = await toBlob(surface, kept, quality)
    release(surface)
    return { blob }
  },
}

export type JobName = keyof typeof JOBS
export type JobInput<Name extends JobName> =
  Parameters<(typeof JOBS)[Name]> extends [Source, ...infer Rest] ? Rest : never

/**
 * Long addresses travel as bytes, handed over and not copied. A drawing comes decoded, since a worker cannot do
 * that; its `src` is empty.
 */
export interface JobMessage {
  id: number
  name: JobName
  src: string | Uint8Array
  decoded: { picture: ImageBitmap; ratio: number } | null
  input: unknown[]
}

export type JobAnswer =
  | { id: number; src: Uint8Array<ArrayBuffer>; width?: number; height?: number }
  | { id: number; error: string }

export async function runJob({ id, name, src: sent, decoded, input }: JobMessage): Promise<JobAnswer> {
  const src = typeof sent === 'string' ? sent : new TextDecoder().decode(sent)
  const { picture, ratio } = decoded ?? { picture: await decode(src), ratio: 1 }
  try {
    const job = JOBS[name] as (source: Source, ...input: unknown[]) => Promise<Made>
    const { blob, width, height } = await job({ picture, ratio, src }, ...input)
    return { id, src: new TextEncoder().encode(await readAsDataUrl(blob)), width, height }
  } finally {
    picture.close()
  }
}

async function decode(src: string): Promise<ImageBitmap> {
  const [, type] = /^data:([^;,]*);base64,/.exec(src) ?? []
  if (type !== undefined) {
    // By hand: a worker that fetches a data address makes its page wait.
    const text = atob(src.slice(src.indexOf(',') + 1))
    const bytes = new Uint8Array(text.length)
    for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i)
    return createImageBitmap(new Blob([bytes], { type }))
  }
  const answer = await fetch(src)
  if (!answer.ok) throw new Error(`no picture: ${answer.status}`)
  return createImageBitmap(await answer.blob())
}

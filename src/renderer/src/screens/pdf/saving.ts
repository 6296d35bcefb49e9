// The bytes of a state with every pending edit drawn in, as saving writes them.

import { type PdfSnap, saveHelp, work } from '../../pdf'
import type { ShownPdf } from './useShownPdf'

export interface Baked {
  data: Blob
  /** The page of everything that is only covered in these bytes, by edits of now and of before. */
  covered: readonly number[]
}

export async function bake({ data, edits, covered }: PdfSnap, shown: ShownPdf): Promise<Baked> {
  if (!edits.size) return { data, covered }
  const saved = await work('save', [data, [...edits.values()]], saveHelp(shown))
  return { data: new Blob([saved.bytes as BlobPart]), covered: [...covered, ...saved.covered] }
}

export const bytesOf = async (data: Blob) => new Uint8Array(await data.arrayBuffer())

export const bareName = (name: string) => name.replace(/\.pdf$/i, '')

export const lastStep = (path: string) => path.split(/[\\/]/).at(-1) ?? path

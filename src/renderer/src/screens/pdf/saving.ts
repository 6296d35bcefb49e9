// The bytes of a state with every pending edit drawn in, as saving writes them.

import { type LostWork, type PdfSnap, saveHelp, work } from '../../pdf'
import type { PdfFile } from '../registry'
import type { ShownPdf } from './useShownPdf'

/** A file with its bytes outside the page's memory, or with the unsaved work of a window that is gone. */
export type WorkFile = PdfFile & { blob?: Blob; lost?: LostWork }

export interface Baked {
  data: Blob | Uint8Array // new bytes are not copied into a blob before someone needs one
  /** The page of everything that is only covered in these bytes, by edits of now and of before. */
  covered: readonly number[]
}

export async function bake({ data, edits, covered }: PdfSnap, shown: ShownPdf): Promise<Baked> {
  if (!edits.size) return { data, covered }
  const help = saveHelp(shown)
  // The host's printer takes a second to start: it does so while the file is being read.
  help.print('', 72, 72).catch(() => undefined) // the real page will tell
  const saved = await work('save', [data, [...edits.values()]], help)
  return { data: saved.bytes, covered: [...covered, ...saved.covered] }
}

export const bytesOf = async (data: Blob | Uint8Array) =>
  data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data

export const blobOf = (data: Blob | Uint8Array) =>
  data instanceof Blob ? data : new Blob([data as BlobPart])

export const bareName = (name: string) => name.replace(/\.pdf$/i, '')

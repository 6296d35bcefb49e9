// The writers that need no page: for a worker, a test, or the page itself when the document is short.
import { savedDocx } from './docx/original'
import { dodoBytes } from './native'
import { savedOdt } from './odt'
import type { SaveInput, Written } from './records'
import { rtfBytes } from './rtf'

/** By the extension of the file. All take a document whose pictures are embedded. */
export const WRITERS = {
  dodo: dodoBytes,
  docx: (input: SaveInput) => savedDocx(input),
  dotx: (input: SaveInput) => savedDocx(input, 'template'),
  odt: savedOdt,
  rtf: rtfBytes,
} satisfies Record<string, (input: SaveInput) => Uint8Array | Promise<Written>>

export type Kind = keyof typeof WRITERS

export async function write(kind: Kind, input: SaveInput): Promise<Written> {
  const written = await WRITERS[kind](input)
  return written instanceof Uint8Array ? { bytes: written } : written
}

// The last byte of a stream, where the library takes it for the end of its line.

import { type PDFContext, PDFRawStream, PDFRef } from '@cantoo/pdf-lib'
import { key, numberIn } from './objects'

const RETURN = 0x0d

/**
 * Many programs write a stream's length behind it, where the library has no use for it: it looks for the end itself, and
 * drops a carriage return before the line feed. Contents must be views of the file's bytes.
 */
export function restoreStreamEnds(context: PDFContext): void {
  for (const [, stream] of context.enumerateIndirectObjects()) {
    if (!(stream instanceof PDFRawStream)) continue
    const { dict, contents } = stream
    const told = dict.get(key('Length'))
    if (!(told instanceof PDFRef) || numberIn(context, told) !== contents.length + 1) continue
    const whole = new Uint8Array(contents.buffer, contents.byteOffset, contents.length + 1)
    if (whole.at(-1) === RETURN) stream.contents = whole
  }
}

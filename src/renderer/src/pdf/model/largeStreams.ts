// Spares the pictures of a large file two slow copies: the library copies every stream as it reads it, and writes it
// byte by byte.

import { PDFRawStream } from '@cantoo/pdf-lib'

/** The same bytes, whose streams are read as views, as those of a Node buffer are. Nobody may change them afterwards. */
export function uncopied(bytes: Uint8Array): Uint8Array {
  const slice = (start?: number, end?: number) => bytes.subarray(start, end)
  return Object.assign(bytes.subarray(), { slice })
}

const [BEFORE, AFTER] = ['\nstream\n', '\nendstream'].map(text => new TextEncoder().encode(text))

PDFRawStream.prototype.copyBytesInto = function (buffer, offset) {
  this.updateDict()
  let end = offset + this.dict.copyBytesInto(buffer, offset)
  for (const part of [BEFORE!, this.getContents(), AFTER!]) {
    buffer.set(part, end)
    end += part.length
  }
  return end - offset
}

// The worker that files are read in: whatever they hold, the window stays alive.
import '../../lib/yjs'
import { readDocx } from './docx/read'
import { sentAddress } from './pictures'
import type { ReadAnswer, ReadMessage, SentPicture } from './readers'
import { faultOf, READERS } from './reading'

/**
 * Pictures go as their bytes, without a copy where they are a part of the file's own: the file goes back with them.
 * Their addresses are made in the page, one by one.
 */
const keeping =
  (pictures: SentPicture[], file: ArrayBuffer) =>
  ({ type, bytes }: { type: string; bytes: Uint8Array }): string => {
    const isInFile = bytes.buffer === file
    const place = isInFile ? { start: bytes.byteOffset, end: bytes.byteOffset + bytes.length } : { bytes }
    return sentAddress(pictures.push({ type, ...place }) - 1)
  }

self.onmessage = async ({ data: { name, data, results } }: MessageEvent<ReadMessage>) => {
  const pictures: SentPicture[] = []
  const answer = (message: ReadAnswer, transfer: Transferable[] = []) =>
    self.postMessage(message, { transfer })
  try {
    const read =
      name === 'docx'
        ? await readDocx(data, keeping(pictures, data.buffer))
        : await READERS[name](data, results)
    const own = pictures.flatMap(picture => ('bytes' in picture ? [picture.bytes.buffer] : []))
    answer({ read, file: data.buffer, pictures }, [...new Set([data.buffer, ...own])])
  } catch (error) {
    console.warn('[open]', error)
    answer({ fault: faultOf(error) })
  }
}

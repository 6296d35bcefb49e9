// The worker that files are read in: whatever they hold, the window stays alive.
import { replacePictures } from './pictures'
import type { ReadAnswer, ReadMessage } from './readers'
import { faultOf, READERS } from './reading'
import type { ParsedDocument } from './records'

const PIECE = 2 ** 20 // letters

const answer = (message: ReadAnswer) => self.postMessage(message)

let data: Uint8Array | undefined
let filled = 0

self.onmessage = async ({ data: message }: MessageEvent<ReadMessage>) => {
  if ('piece' in message) {
    data ??= new Uint8Array(message.size)
    data.set(message.piece, filled)
    filled += message.piece.length
    return
  }
  try {
    const read = await READERS[message.name](data ?? new Uint8Array())
    answer({ read: 'content' in read ? withoutPictures(read) : read })
  } catch (error) {
    console.warn('[open]', error)
    answer({ fault: faultOf(error) })
  }
}

/** Sends the pictures ahead in pieces: a hundred megabytes at once would hold the window for a second. */
function withoutPictures(parsed: ParsedDocument): ParsedDocument {
  const places = new Map<string, number>()
  const content = replacePictures(parsed.content, src => {
    let picture = places.get(src)
    if (picture === undefined) {
      picture = places.size
      places.set(src, picture)
      for (let at = 0; at < src.length; at += PIECE) {
        answer({ picture, letters: src.slice(at, at + PIECE) })
      }
    }
    return String(picture)
  })
  return { ...parsed, content }
}

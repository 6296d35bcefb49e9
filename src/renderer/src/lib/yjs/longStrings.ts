// Pictures and videos in a document are strings of many megabytes, and Yjs encodes one whenever its holder changes.
//
// The browser's `TextEncoder.encode` takes four times as long for them as `encodeInto` with room made beforehand.
import { utf8TextEncoder as encoder } from 'lib0/string'

const LONG = 64 * 1024

const encode = encoder.encode.bind(encoder)

encoder.encode = (text = '') => {
  if (text.length < LONG) return encode(text)
  const bytes = new Uint8Array(text.length) // enough for a data address, where each letter is one byte
  return encoder.encodeInto(text, bytes).read === text.length ? bytes : encode(text)
}

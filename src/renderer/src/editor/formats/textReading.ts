// Plain text files, read whatever program wrote them: a paragraph for each line.
import type { DocumentJson } from '../schema/json'

const MARKS: readonly (readonly [encoding: string, ...bytes: number[]])[] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
]
/** The code page of older Arabic files. */
const ARABIC = 'windows-1256'

/**
 * A byte-order mark decides; otherwise what is valid UTF-8 is UTF-8. Only other text takes the encoding that it declares
 * for itself, and Windows' Arabic one without any.
 */
export function decodeText(bytes: Uint8Array, declared: (start: string) => string = () => ''): string {
  const marked = MARKS.find(([, ...mark]) => mark.every((byte, i) => bytes[i] === byte))
  if (marked) return new TextDecoder(marked[0]).decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const start = new TextDecoder('latin1').decode(bytes.subarray(0, 4096))
    return decoderFor(declared(start)).decode(bytes)
  }
}

function decoderFor(name: string): TextDecoder {
  try {
    return new TextDecoder(name || ARABIC)
  } catch {
    return new TextDecoder(ARABIC) // an encoding that nobody knows
  }
}

export function readTxt(bytes: Uint8Array): DocumentJson {
  const lines = decodeText(bytes)
    .replace(/^\ufeff/, '')
    .replaceAll('\0', '')
    .split(/\r\n|\r|\n/)
  return {
    type: 'doc',
    content: lines.map(text => ({
      type: 'paragraph',
      ...(text && { content: [{ type: 'text', text }] }),
    })),
  }
}

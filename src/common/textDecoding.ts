// Text decoding: the bytes of a text file as text, whatever program wrote them.

const MARKS: readonly (readonly [encoding: string, ...bytes: number[]])[] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
]
/** The code page of older Arabic files. */
const ARABIC = 'windows-1256'

/**
 * A byte-order mark decides; otherwise what is valid UTF-8 is UTF-8. Only other text takes the encoding that its start
 * declares, and Windows' Arabic one without any.
 */
export function decodeText(bytes: Uint8Array, declared: (start: string) => string = () => ''): string {
  const marked = MARKS.find(([, ...mark]) => mark.every((byte, i) => bytes[i] === byte))
  if (marked) return new TextDecoder(marked[0]).decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const name = declared(new TextDecoder('latin1').decode(bytes.subarray(0, 4096)))
    if (name) return decoderFor(name).decode(bytes)
    const text = new TextDecoder().decode(bytes)
    return isMostlyWhole(text) ? text : new TextDecoder(ARABIC).decode(bytes)
  }
}

/** One damaged letter does not make another encoding; in an older Arabic file nearly all of them are lost. */
function isMostlyWhole(text: string): boolean {
  const lost = text.match(/\ufffd/g)?.length ?? 0
  return lost < (text.match(/[^\0-\x7f\ufffd]/g)?.length ?? 0)
}

function decoderFor(name: string): TextDecoder {
  try {
    return new TextDecoder(name)
  } catch {
    return new TextDecoder(ARABIC) // an encoding that nobody knows
  }
}

/** The encoding that the start of a web page or an XML file declares. */
export const declaredEncoding = (start: string): string =>
  /\b(?:charset|encoding)\s*=\s*["']?([\w-]+)/i.exec(start)?.[1] ?? ''

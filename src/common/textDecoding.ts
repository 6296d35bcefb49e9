// Text decoding: the bytes of a text file as text, whatever program wrote them.

const MARKS: readonly (readonly [encoding: string, ...bytes: number[]])[] = [
  ['utf-8', 0xef, 0xbb, 0xbf],
  ['utf-16le', 0xff, 0xfe],
  ['utf-16be', 0xfe, 0xff],
]
/** The code page of older Arabic files. */
const ARABIC = 'windows-1256'
const WESTERN = 'windows-1252'

/**
 * A byte-order mark decides; otherwise what is valid UTF-8 is UTF-8. Only other text takes the encoding that its start
 * declares, and Windows' Arabic one without any.
 */
export function decodeText(bytes: Uint8Array, declared: (start: string) => string = () => ''): string {
  const marked = MARKS.find(([, ...mark]) => mark.every((byte, i) => bytes[i] === byte))
  const wide = marked?.[0] ?? unmarkedWide(bytes)
  if (wide) return new TextDecoder(wide).decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const name = declared(new TextDecoder('latin1').decode(bytes.subarray(0, 4096)))
    if (name) return decoderFor(name).decode(bytes)
    const text = new TextDecoder().decode(bytes)
    return isMostlyWhole(text) ? text : oldText(bytes)
  }
}

/** What a text file says. One of another kind, whatever its name, is full of signs that no text has. */
export function readText(bytes: Uint8Array): string {
  const text = decodeText(bytes)
  const start = text.slice(0, 4096)
  const strange = start.match(/[\x01-\x08\x0e-\x1a]/g)?.length ?? 0 // nulls fill up what a crash left unwritten
  if (strange > 8 && strange * 50 > start.length) throw new Error('not a text file')
  return text
}

/** In UTF-16 every blank, digit and Latin letter has a zero byte: before it or behind it, never both. */
function unmarkedWide(bytes: Uint8Array): string | null {
  const start = bytes.subarray(0, 4096)
  const zeros = [0, 0]
  start.forEach((byte, i) => {
    if (!byte) zeros[i % 2]++
  })
  const [before, behind] = zeros
  if (
    Math.max(before, behind) * 40 < start.length ||
    Math.min(before, behind) * 10 > Math.max(before, behind)
  )
    return null
  return before > behind ? 'utf-16be' : 'utf-16le'
}

/** Without a zero byte and without any sign of what it is. Arabic signs only inside Latin words are letters like ö and ß. */
function oldText(bytes: Uint8Array): string {
  const text = new TextDecoder(ARABIC).decode(bytes)
  const isWestern = !/[ء-ي]{2}/.test(text) && /[a-z][ء-ْ]|[ء-ْ][a-z]/i.test(text)
  return isWestern ? new TextDecoder(WESTERN).decode(bytes) : text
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

// The web: pictures and texts that pages ask for, and addresses that open outside.
import { declaredEncoding, decodeText } from '../common/textDecoding'
import type { Host } from './host'

const MAX_FETCHED_BYTES = 20 * 1024 * 1024
/** A server may say nothing for so long, and take so long for its whole answer. */
const SILENCE_MS = 20_000
const LONGEST_MS = 180_000
const DATA_SERVICES = {
  rates: process.env.QUORVEL_RATES_URL || 'https://open.er-api.com',
  quotes: process.env.QUORVEL_QUOTES_URL || 'https://query1.finance.yahoo.com',
}
const PICTURES = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/bmp', 'image/webp'])
const FETCHED = new Set(['http:', 'https:'])
const EXTERNAL = new Set([...FETCHED, 'mailto:'])

const hasScheme = (address: unknown, schemes: ReadonlySet<string>): address is string =>
  typeof address === 'string' && URL.canParse(address) && schemes.has(new URL(address).protocol)

export const isSafeExternal = (address: unknown): address is string => hasScheme(address, EXTERNAL)

/** Null when it is longer than the limit; reads no further than that. */
async function readBody(response: Response, onPart: () => void): Promise<Uint8Array | null> {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of response.body ?? []) {
    onPart()
    size += part.length
    if (size > MAX_FETCHED_BYTES) return null
    parts.push(part)
  }
  return Buffer.concat(parts)
}

async function get(address: unknown, headers?: HeadersInit) {
  if (!hasScheme(address, FETCHED)) return null
  const request = new AbortController()
  const [silence, whole] = [SILENCE_MS, LONGEST_MS].map(ms => setTimeout(() => request.abort(), ms))
  try {
    const response = await fetch(address, { headers, signal: request.signal })
    const body = await readBody(response, () => silence.refresh())
    return body && { response, body, type: response.headers.get('content-type') ?? '' }
  } catch {
    return null // no network, or nobody there
  } finally {
    clearTimeout(silence)
    clearTimeout(whole)
  }
}

/** Servers claim Latin-1 for whatever they send, so what is valid UTF-8 is read as that; UTF-16 can pass for it. */
function textOf(body: Uint8Array, type: string): string {
  const charset = declaredEncoding(type)
  if (/^utf-16[lb]e$/i.test(charset)) return new TextDecoder(charset).decode(body)
  return decodeText(body, start => charset || declaredEncoding(start))
}

export function webService({ door, system }: Host): void {
  door.handle('net:fetch-text', async (_guest, address) => {
    const answer = await get(address, { 'User-Agent': 'Mozilla/5.0 Gridmont' })
    if (!answer) return null
    const { response, body, type } = answer
    return { ok: response.ok, status: response.status, type, text: textOf(body, type) }
  })

  door.handle('net:data-services', () => DATA_SERVICES)

  door.handle('net:fetch-image', async (_guest, address) => {
    const answer = await get(address)
    if (!answer?.response.ok) return null
    const mime = answer.type.split(';')[0]!.trim()
    return PICTURES.has(mime) ? { mime, data: answer.body } : null
  })

  door.handle('open-external', async (_guest, address) => {
    if (isSafeExternal(address)) await system.openAddress(address)
  })
}

// The web: pictures and texts that pages ask for, and addresses that open outside.
import type { Host } from './host'

const MAX_FETCHED_BYTES = 20 * 1024 * 1024
const PICTURES = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/bmp', 'image/webp'])
const FETCHED = new Set(['http:', 'https:'])
const EXTERNAL = new Set([...FETCHED, 'mailto:'])

const hasScheme = (address: unknown, schemes: ReadonlySet<string>): address is string =>
  typeof address === 'string' && URL.canParse(address) && schemes.has(new URL(address).protocol)

export const isSafeExternal = (address: unknown): address is string => hasScheme(address, EXTERNAL)

/** Null when it is longer than the limit; reads no further than that. */
async function readBody(response: Response): Promise<Uint8Array | null> {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of response.body ?? []) {
    size += part.length
    if (size > MAX_FETCHED_BYTES) return null
    parts.push(part)
  }
  return Buffer.concat(parts)
}

async function get(address: unknown, headers?: HeadersInit) {
  if (!hasScheme(address, FETCHED)) return null
  try {
    const response = await fetch(address, { headers })
    const body = await readBody(response)
    return body && { response, body, type: response.headers.get('content-type') ?? '' }
  } catch {
    return null // no network, or nobody there
  }
}

export function webService({ door, system }: Host): void {
  door.handle('net:fetch-text', async (_guest, address) => {
    const answer = await get(address, { 'User-Agent': 'Mozilla/5.0 Gridmont' })
    if (!answer) return null
    const { response, body, type } = answer
    return { ok: response.ok, status: response.status, type, text: new TextDecoder().decode(body) }
  })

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

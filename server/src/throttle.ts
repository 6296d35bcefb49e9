// Throttle: how many sign-ins may fail. A right password counts for nothing: a school or an office has one address.

import type { IncomingMessage } from 'node:http'

const LOGIN_WINDOW_MS = 900_000
/** Failed attempts at one account from one address, or from one device that knows its password. */
export const LOGIN_MAX_ATTEMPTS = 20
/** Failed attempts and registrations from one address, whatever the account: each costs the server a hash. */
export const ADDRESS_MAX_ATTEMPTS = 500

/** Answers with a way to take the attempt back, or null for one that is one too many. */
export type Throttle = (key: string) => (() => void) | null

export function createThrottle(most: number): Throttle {
  const attempts = new Map<string, { start: number; count: number }>()
  return key => {
    const now = Date.now()
    let entry = attempts.get(key)
    if (!entry || now - entry.start > LOGIN_WINDOW_MS) {
      for (const [other, { start }] of attempts) if (now - start > LOGIN_WINDOW_MS) attempts.delete(other)
      entry = { start: now, count: 0 }
      attempts.set(key, entry)
    }
    if (entry.count >= most) return null
    entry.count++ // at once: others may come while this one is being checked
    return () => entry.count--
  }
}

const header = (request: IncomingMessage, name: string): string | undefined => {
  const value = request.headers[name]
  return Array.isArray(value) ? value.join(',') : value
}

/** Behind a trusted proxy, the address that the proxy saw. A sender can write the earlier ones of the list itself. */
export function clientIp(request: IncomingMessage, trustProxy: boolean): string {
  if (trustProxy) {
    const seen = header(request, 'cf-connecting-ip') ?? header(request, 'x-forwarded-for')?.split(',').at(-1)
    if (seen?.trim()) return seen.trim()
  }
  return request.socket.remoteAddress ?? 'unknown'
}

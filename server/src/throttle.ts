// Throttle: how often one address may try to sign in.

import type { IncomingMessage } from 'node:http'

export const LOGIN_WINDOW_MS = 900_000
export const LOGIN_MAX_ATTEMPTS = 20

/** Answers true for an attempt that is one too many. */
export function createThrottle(): (address: string) => boolean {
  const loginAttempts = new Map<string, { start: number; count: number }>()
  return address => {
    const now = Date.now()
    const entry = loginAttempts.get(address)
    if (entry && now - entry.start <= LOGIN_WINDOW_MS) return ++entry.count > LOGIN_MAX_ATTEMPTS
    for (const [other, { start }] of loginAttempts)
      if (now - start > LOGIN_WINDOW_MS) loginAttempts.delete(other)
    loginAttempts.set(address, { start: now, count: 1 })
    return false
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

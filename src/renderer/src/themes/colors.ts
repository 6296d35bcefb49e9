// Design colours: plain ones, and the names under which a colour scheme keeps them.
import type { ColorScheme } from './index'

export const HEX = /^#[0-9a-f]{6}$/i

export function isHex(value: unknown): value is string {
  return typeof value === 'string' && HEX.test(value)
}

const TOKEN = /^(dk1|dk2|lt2|white|soft|muted|accent[1-6]|accent1Dark|accent1Tint|lt2Dark)$/

export function safeTokenColor(value: unknown, fallback: string): string {
  return isHex(value) || (typeof value === 'string' && TOKEN.test(value)) ? value : fallback
}

/** The colour `amount` of the way from one to the other. */
export function mix(color: string, other: string, amount: number): string {
  const channels = [1, 3, 5].map(at => {
    const [from, to] = [color, other].map(hex => Number.parseInt(hex.slice(at, at + 2), 16))
    return Math.round(from + (to - from) * amount)
      .toString(16)
      .padStart(2, '0')
  })
  return `#${channels.join('')}`
}

const NAMED: Record<string, (scheme: ColorScheme) => string> = {
  dk1: () => '#000000',
  white: () => '#FFFFFF',
  lt2: ({ lt2 }) => lt2,
  soft: ({ soft, dk2 }) => soft ?? mix(dk2, '#ffffff', 0.12),
  muted: () => mix('#000000', '#ffffff', 0.4),
  accent1Dark: ({ accents }) => mix(accents[0], '#000000', 0.25),
  accent1Tint: ({ accents }) => mix(accents[0], '#ffffff', 0.78),
  lt2Dark: ({ lt2 }) => mix(lt2, '#000000', 0.25),
}

/** What a colour or its name looks like under a scheme: always "#" and six digits. */
export function resolveColor(scheme: ColorScheme, token: string): string {
  if (isHex(token)) return token
  const accent = /^accent([1-6])$/.exec(token)
  if (accent) return scheme.accents[Number(accent[1]) - 1]
  return Object.hasOwn(NAMED, token) ? NAMED[token](scheme) : scheme.dk2
}

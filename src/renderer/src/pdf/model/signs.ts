// Fonts of signs, such as ticks. They have no letters, but files name a tick "4" or "ü", by the key that it is typed with.

import type { Glyph } from './operations'

const codes = (...ranges: readonly (readonly [first: number, signs: string | number, last?: number])[]) =>
  new Map(
    ranges.flatMap(([first, signs, last = first]) =>
      typeof signs === 'string'
        ? [...signs].map((sign, i) => [first + i, sign] as const)
        : Array.from({ length: last - first + 1 }, (_none, i) => {
            return [first + i, String.fromCodePoint(signs + i)] as const
          }),
    ),
  )

/** Later entries stand for single signs within the ranges before them. */
const DINGBATS = codes(
  [0x21, 0x2701, 0x7e],
  [0x25, '☎'],
  [0x2a, '☛☞'],
  [0x48, '★'],
  [0x6c, '●'],
  [0x6e, '■'],
  [0x73, '▲▼◆'],
  [0x77, '◗'],
  [0xa1, 0x2761, 0xa7],
  [0xa8, '♣♦♥♠'],
  [0xac, 0x2460, 0xb5],
  [0xb6, 0x2776, 0xd4],
  [0xd5, '→↔↕'],
  [0xd8, 0x2798, 0xfe],
)
const WINGDINGS = codes(
  [0x28, '☎'],
  [0x2a, '✉'],
  [0x4a, '☺'],
  [0x6c, '●'],
  [0x6e, '■□'],
  [0x71, '❑❒'],
  [0x76, '❖'],
  [0xa7, '▪'],
  [0xa8, '◻'],
  [0xd8, '➢'],
  [0xdf, '←→↑↓'],
  [0xe8, '➔'],
  [0xfb, '✗✓☒☑'],
)

const FONTS: readonly [name: RegExp, keys: RegExp, signs: ReadonlyMap<number, string>][] = [
  [/^(?:itc)?zapfdingbats|^monotypesorts/i, /^[!-\u00ff]$/, DINGBATS],
  [/^wingdings(?!\s*[23])/i, /^[!-\u00ff]$/, WINGDINGS],
  [/^(?:wingdings|webdings|marlett)/i, /^[!-\u00ff]$/, new Map()],
  [
    /^symbol(?:mt|std|neu)?\b/i,
    /^[a-z\u00b7\u00c0-\u00d6\u00d8-\u00f6\u00f8-\u00ff]$/i,
    new Map([[0xb7, '•']]),
  ],
]

/** Some files name these signs by a place of their own, which ends as the key does. */
const keyOf = (text: string) =>
  /^[\uf021-\uf0ff]$/.test(text) ? String.fromCharCode(text.charCodeAt(0) & 0xff) : text

/** Nothing for what is named as it looks; empty for a sign that nobody knows. */
export function signOf({ text, font }: Pick<Glyph, 'text' | 'font'>): string | undefined {
  const name = font.name?.replace(/^[A-Z]{6}\+/, '') ?? ''
  const [, keys, signs] = FONTS.find(([pattern]) => pattern.test(name)) ?? []
  const sign = keyOf(text)
  return keys?.test(sign) ? (signs!.get(sign.charCodeAt(0)) ?? '') : undefined
}

// How files state what the editor holds in CSS terms: colours, sizes, fonts, the look of a run, and directions.

import type { MarkJson, NodeJson } from '../schema/json'
import { containerSide, hasRtlLetters, ownSide, tellingText, textOf } from '../schema/sides'

/** The look of a text run as plain values; a missing field says nothing. */
export interface RunStyle {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  line?: string // the kind of underline; missing for a plain one
  effect?: string
  letterCase?: string // "caps", "small", or "none" against that of a heading
  strike?: boolean
  sub?: boolean
  sup?: boolean
  code?: boolean
  highlight?: string // six upper-case digits, as is `color`
  href?: string
  color?: string
  font?: string
  size?: number // points
}

/** How bright the eye finds red, green and blue. */
const BRIGHTNESS = [0.3, 0.59, 0.11]
const DARK = 62 // of 255

/** Whether other programs show text without a colour in white on that ground. */
export function isDark(ground: string): boolean {
  const parts = hexColor(ground)?.match(/../g)
  return parts
    ? parts.reduce((sum, part, i) => sum + Number.parseInt(part, 16) * BRIGHTNESS[i], 0) < DARK
    : false
}

export const CODE_FONT = 'Consolas'
const HIGHLIGHT = 'FFFF00'
/** Within the document a link names a bookmark. */
const FILE_LINK = /^((https?|mailto):|#.)/i

/** Six upper-case digits from "#abc", "#aabbcc" or "rgb(…)"; nothing for names and other functions. */
export function hexColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const text = value.trim()
  const short = /^#([0-9a-f]{3})$/i.exec(text)
  if (short)
    return [...short[1]]
      .map(digit => digit + digit)
      .join('')
      .toUpperCase()
  const long = /^#([0-9a-f]{6})/i.exec(text)
  if (long) return long[1].toUpperCase()
  const channels = /^rgba?\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)/i.exec(text)?.slice(1)
  return channels
    ?.map(channel => Math.min(255, Number(channel)).toString(16).padStart(2, '0'))
    .join('')
    .toUpperCase()
}

/** A size in points; nothing for other units than pt and px. */
export function pointSize(value: unknown): number | undefined {
  const [, digits, unit] = /^(\d+\.?\d*|\.\d+)(pt|px)?$/.exec(String(value ?? '')) ?? []
  if (!digits) return undefined
  return unit === 'px' ? Number(digits) * 0.75 : Number(digits)
}

export function firstFont(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  return value.split(',')[0].trim().replace(/^["']/, '').replace(/["']$/, '') || undefined
}

type MarkStyle = (attrs: Record<string, any>) => RunStyle

const MARK_STYLES: Record<string, MarkStyle> = {
  bold: () => ({ bold: true }),
  italic: () => ({ italic: true }),
  underline: ({ variant }) => ({ underline: true, ...(variant && { line: String(variant) }) }),
  strike: () => ({ strike: true }),
  subscript: () => ({ sub: true }),
  superscript: () => ({ sup: true }),
  code: () => ({ code: true }),
  highlight: ({ color }) => ({ highlight: hexColor(color) ?? HIGHLIGHT }),
  link: ({ href }) => (FILE_LINK.test(String(href)) ? { href: String(href) } : {}),
  textStyle: ({ color, fontFamily, fontSize, fontWeight, fontStyle, textEffect, letterCase }) => ({
    ...(fontWeight && { bold: false }),
    ...(fontStyle && { italic: false }),
    ...(textEffect && { effect: String(textEffect) }),
    ...(letterCase && { letterCase: String(letterCase) }),
    color: hexColor(color),
    font: firstFont(fontFamily),
    size: pointSize(fontSize),
  }),
}

export function runStyle(marks: readonly MarkJson[] = []): RunStyle {
  const style: RunStyle = {}
  for (const { type, attrs } of marks) {
    if (Object.hasOwn(MARK_STYLES, type)) Object.assign(style, MARK_STYLES[type](attrs ?? {}))
  }
  return style
}

/** By its `dir`, else by its first letter; left to right without one. Writers ask it of `withDirections`. */
export const isRtl = (node: NodeJson): boolean => ownSide(node.attrs?.dir, textOf(node)) === 'rtl'

/** Whether most of the written blocks run from right to left. */
export function mostlyRtl(nodes: readonly NodeJson[]): boolean {
  const written = nodes.filter(node => textOf(node).trim())
  return written.filter(isRtl).length * 2 > written.length
}

export const startsRtl = (text: string): boolean => ownSide(null, text) === 'rtl'

/** Whether a table's columns or a list's marks run from right to left: as on the screen, where an empty one does. */
export const runsRtl = (container: NodeJson): boolean =>
  containerSide(container.attrs?.dir, tellingText(container)) === 'rtl'

export { hasRtlLetters, textOf }

// The look of an empty line, whose text has no marks yet: "11pt|Times New Roman", either of them may be missing. Where what
// is typed looks otherwise than the line is high, that follows: "||14pt|Amiri", and then what else its letters have:
// "11pt||||#c00000 bold on#ffff00 underline".
import { safeFont } from '../../themes'
import type { MarkJson } from './json'

export interface EmptyLook {
  fontSize?: string
  fontFamily?: string
}

function lookOf([size = '', font = '']: readonly string[]): EmptyLook {
  const fontFamily = font && safeFont(font, '')
  return { ...(/^\d+(\.\d+)?pt$/.test(size) && { fontSize: size }), ...(fontFamily && { fontFamily }) }
}

const partsOf = (value: unknown) => String(value ?? '').split('|')

/** How high the line is. */
export const emptyLookOf = (value: unknown): EmptyLook => lookOf(partsOf(value))

export const typedLookOf = (value: unknown): EmptyLook => ({
  ...emptyLookOf(value),
  ...lookOf(partsOf(value).slice(2)),
})

/** Marks that hold nothing, or that an underline has a kind of. */
const PLAIN = /^(bold|italic|strike|underline)(?:-(double|dotted|dashed|wavy))?$/
const STYLES: readonly [pattern: RegExp, attribute: string][] = [
  [/^(normal)$/, 'fontWeight'],
  [/^up(right)$/, 'fontStyle'],
  [/^(#[0-9a-f]{6})$/i, 'color'],
  [/^case-(caps|small|none)$/, 'letterCase'],
]
const GROUND = /^on(#[0-9a-f]{6})$/i

/** All that is typed there has. */
export function typedMarksOf(value: unknown): MarkJson[] {
  const words = (partsOf(value)[4] ?? '').split(' ')
  const marks: MarkJson[] = []
  const style: Record<string, string> = { ...typedLookOf(value) }
  for (const word of words) {
    const [, type, variant] = PLAIN.exec(word) ?? []
    if (type) marks.push({ type, ...(variant && { attrs: { variant } }) })
    const [, color] = GROUND.exec(word) ?? []
    if (color) marks.push({ type: 'highlight', attrs: { color } })
    for (const [pattern, attribute] of STYLES) {
      const [, found] = pattern.exec(word) ?? []
      if (found) style[attribute] = found === 'right' ? 'normal' : found
    }
  }
  return Object.keys(style).length ? [...marks, { type: 'textStyle', attrs: style }] : marks
}

function lettersText(marks: readonly MarkJson[]): string {
  const words = marks.flatMap(({ type, attrs = {} }) => {
    if (type === 'highlight') return [`on${attrs.color}`]
    if (type !== 'textStyle') return [attrs.variant ? `${type}-${attrs.variant}` : type]
    const { fontWeight, fontStyle, color, letterCase } = attrs
    return [fontWeight && 'normal', fontStyle && 'upright', color, letterCase && `case-${letterCase}`]
  })
  const known = [PLAIN, GROUND, ...STYLES.map(([pattern]) => pattern)]
  return words
    .filter(word => known.some(pattern => pattern.test(word ?? '')))
    .sort()
    .join(' ')
}

const textOf = ({ fontSize, fontFamily }: EmptyLook) =>
  fontSize || fontFamily ? `${fontSize ?? ''}|${fontFamily ?? ''}` : ''

const styleIn = (marks: readonly MarkJson[]): EmptyLook =>
  marks.find(({ type }) => type === 'textStyle')?.attrs ?? {}

/** By the marks that text would have there. `line` is how high it is, where they do not say that. */
export function emptyLookText(marks: readonly MarkJson[], line?: EmptyLook): string | null {
  const [height, typed] = line ? [line, styleIn(marks)] : [styleIn(marks), {}]
  const parts = [textOf(height), textOf(typed), lettersText(marks)]
  while (parts.length && !parts.at(-1)) parts.pop()
  return parts.map((part, i) => part || (i < parts.length - 1 ? '|' : '')).join('|') || null
}

/** Set by a step after which the empty line at the caret has another style: what was chosen for its text holds no longer. */
export const LEAVES_LOOK = 'leavesLook'

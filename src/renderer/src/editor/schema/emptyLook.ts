// The look of an empty line, whose text has no marks yet: "11pt|Times New Roman", either of them may be missing. Where what
// is typed looks otherwise than the line is high, that follows: "||14pt|Amiri".
import { safeFont } from '../../themes'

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

const textOf = ({ fontSize, fontFamily }: EmptyLook) =>
  fontSize || fontFamily ? `${fontSize ?? ''}|${fontFamily ?? ''}` : ''

export function emptyLookText(line: EmptyLook, typed: EmptyLook = {}): string | null {
  const letters = textOf(typed)
  return letters ? `${textOf(line) || '|'}|${letters}` : textOf(line) || null
}

/** Set by a step after which the empty line at the caret has another style: what was chosen for its text holds no longer. */
export const LEAVES_LOOK = 'leavesLook'

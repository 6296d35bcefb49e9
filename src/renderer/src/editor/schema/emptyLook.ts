// The look of an empty line, whose text has no marks yet: "11pt|Times New Roman", either of them may be missing.
import { safeFont } from '../../themes'

export interface EmptyLook {
  fontSize?: string
  fontFamily?: string
}

export function emptyLookOf(value: unknown): EmptyLook {
  const [size = '', font = ''] = String(value ?? '').split('|')
  const fontFamily = font && safeFont(font, '')
  return { ...(/^\d+(\.\d+)?pt$/.test(size) && { fontSize: size }), ...(fontFamily && { fontFamily }) }
}

export const emptyLookText = ({ fontSize = '', fontFamily = '' }: EmptyLook): string | null =>
  fontSize || fontFamily ? `${fontSize}|${fontFamily}` : null

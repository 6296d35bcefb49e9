// The look of a number or bullet where it is another than that of the text's style: "bold 14pt #c00000".
import type { MarkJson } from './json'

const PARTS: readonly [pattern: RegExp, property: string][] = [
  [/^(bold|normal)$/, '--mark-weight'],
  [/^(italic|upright)$/, '--mark-slant'],
  [/^\d+(\.\d+)?pt$/, '--mark-size'],
  [/^#[0-9a-f]{6}$/i, '--mark-color'],
]
const SLANTS: Record<string, string> = { upright: 'normal' }

/** For the style sheet, which gives them to the number. */
export const numberLookStyle = (look: unknown): string =>
  String(look ?? '')
    .split(' ')
    .flatMap(part => {
      const property = PARTS.find(([pattern]) => pattern.test(part))?.[1]
      return property ? [`${property}: ${SLANTS[part] ?? part}`] : []
    })
    .join('; ')

/** By the marks that text would have in its place. */
export function numberLookText(marks: readonly MarkJson[]): string | null {
  const has = (name: string) => marks.some(({ type }) => type === name)
  const style = marks.find(({ type }) => type === 'textStyle')?.attrs ?? {}
  const parts = [
    has('bold') ? 'bold' : style.fontWeight,
    has('italic') ? 'italic' : style.fontStyle && 'upright',
    style.fontSize,
    style.color,
  ]
  return parts.filter(Boolean).join(' ') || null
}

/** The other way round. */
export function numberLookMarks(look: unknown): MarkJson[] {
  const parts = String(look ?? '').split(' ')
  const partOf = (at: number) => parts.find(part => PARTS[at][0].test(part))
  const [weight, slant, fontSize, color] = PARTS.map((_part, at) => partOf(at))
  const style = {
    ...(weight === 'normal' && { fontWeight: 'normal' }),
    ...(slant === 'upright' && { fontStyle: 'normal' }),
    ...(fontSize && { fontSize }),
    ...(color && { color }),
  }
  return [
    ...(weight === 'bold' ? [{ type: 'bold' }] : []),
    ...(slant === 'italic' ? [{ type: 'italic' }] : []),
    { type: 'textStyle', attrs: style },
  ]
}

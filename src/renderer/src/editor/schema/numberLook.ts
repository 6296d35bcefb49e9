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

/** Weight, slant, size and colour that the marks of a text set; undefined where it has its style's. */
function partsOf(marks: readonly MarkJson[]): (string | undefined)[] {
  const has = (name: string) => marks.some(({ type }) => type === name)
  const style = marks.find(({ type }) => type === 'textStyle')?.attrs ?? {}
  return [
    has('bold') ? 'bold' : style.fontWeight,
    has('italic') ? 'italic' : style.fontStyle && 'upright',
    style.fontSize,
    style.color,
  ].map(part => part || undefined)
}

const lookText = (parts: readonly unknown[]): string | null => parts.filter(Boolean).join(' ') || null

/** By the marks that text would have in its place. */
export const numberLookText = (marks: readonly MarkJson[]): string | null => lookText(partsOf(marks))

/** The look after the whole text beside the number got another one, given by the marks of all its runs. */
export function numberLookBeside(
  look: unknown,
  before: readonly (readonly MarkJson[])[],
  now: readonly (readonly MarkJson[])[],
): string | null {
  const [old, next] = [before, now].map(runs => runs.map(partsOf))
  const own = partsOf(numberLookMarks(look))
  return lookText(
    own.map((part, at) => {
      const isWhole = next.every(parts => parts[at] === next[0][at])
      const isNew = (old.length ? old : [[]]).some(parts => parts[at] !== next[0]?.[at])
      return next.length && isWhole && isNew ? next[0][at] : part
    }),
  )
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

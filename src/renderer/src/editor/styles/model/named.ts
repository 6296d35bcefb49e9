// Named styles: paragraph styles that people make and name, kept with the document.
import { among, flag, matching, recordWith, within } from '../../../../../common/cleaning'
import { lineDeclarations } from '../../../fonts/lineHeights'

export const STYLE_ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const
export type StyleAlignment = (typeof STYLE_ALIGNMENTS)[number]

/** A missing field says nothing: the paragraph keeps what the document's design gives it. */
export interface NamedStyle {
  id: string
  name: string
  font?: string
  size?: number // points
  bold?: boolean
  italic?: boolean
  underline?: boolean
  color?: string // "#" and six digits, as is `shading`
  shading?: string
  align?: StyleAlignment
  before?: number // points, as is `after`
  after?: number
  line?: number // a multiple of single spacing
  indent?: number // pixels, on the side where the paragraph starts
}

/** The formatting of a style without its identity. */
export type StyleLook = Omit<NamedStyle, 'id' | 'name'>

/** An entry of a document's list under one of these ids holds the person's changes to the built-in style. */
export const BUILT_IN = [
  { id: 'p', name: 'عادي', level: 0 },
  { id: 'h1', name: 'عنوان 1', level: 1 },
  { id: 'h2', name: 'عنوان 2', level: 2 },
  { id: 'h3', name: 'عنوان 3', level: 3 },
  { id: 'h4', name: 'عنوان 4', level: 4 },
  { id: 'h5', name: 'عنوان 5', level: 5 },
  { id: 'h6', name: 'عنوان 6', level: 6 },
] as const

/** What the document's design shows of its changed built-in styles. More would be stored and never seen. */
const BODY_FIELDS: readonly (keyof StyleLook)[] = ['font', 'size', 'align', 'before', 'after', 'line']
export const HEADING_FIELDS = [
  'font',
  'size',
  'bold',
  'italic',
  'underline',
  'color',
  'align',
  'before',
  'after',
] as const satisfies readonly (keyof StyleLook)[]

/** Whether a paragraph can have this look from that style. */
export function canSay(id: string, field: keyof StyleLook): boolean {
  if (!isBuiltIn(id)) return true
  const fields: readonly (keyof StyleLook)[] = id === 'p' ? BODY_FIELDS : HEADING_FIELDS
  return fields.includes(field)
}

export const MAX_STYLES = 200
const MAX_NAME = 60
const ID = /^[a-z0-9]{1,16}$/i
export const COLOR = /^#[0-9a-f]{6}$/i

const cleanLook = recordWith<StyleLook>({
  font: matching(/^[\p{L}\p{N} _-]{1,60}$/u),
  size: within(1, 400),
  bold: flag,
  italic: flag,
  underline: flag,
  color: matching(COLOR),
  shading: matching(COLOR),
  align: among(...STYLE_ALIGNMENTS),
  before: within(0, 1000),
  after: within(0, 1000),
  line: within(0.5, 10),
  indent: within(-500, 800),
})

/** The list as it may be stored and drawn, whatever a file or another device handed over. */
export function cleanNamedStyles(value: unknown): NamedStyle[] {
  if (!Array.isArray(value)) return []
  const styles = new Map<string, NamedStyle>()
  for (const entry of value.slice(0, MAX_STYLES)) {
    if (typeof entry?.id !== 'string' || !ID.test(entry.id) || styles.has(entry.id)) continue
    if (typeof entry.name !== 'string' || !entry.name.trim()) continue
    styles.set(entry.id, { id: entry.id, name: entry.name.trim().slice(0, MAX_NAME), ...cleanLook(entry) })
  }
  return [...styles.values()]
}

export function isBuiltIn(id: string): boolean {
  return BUILT_IN.some(style => style.id === id)
}

export function newStyleId(): string {
  return `u${crypto.randomUUID().replaceAll('-', '').slice(0, 10)}`
}

/** The user's styles: what is left of the list without the changed built-in ones. */
export function userStyles(styles: readonly NamedStyle[]): NamedStyle[] {
  return styles.filter(style => !isBuiltIn(style.id))
}

/** Style sheet text for the user's styles. Headings have none, so only paragraphs are dressed. */
export function namedStylesCss(
  styles: readonly NamedStyle[],
  { arabicFontLines }: { arabicFontLines?: boolean } = {},
  scope = '.doc-content',
): string {
  return userStyles(styles)
    .map(
      style =>
        `${scope} p[data-nstyle="${style.id}"] { ${declarations(style, !arabicFontLines).join('; ')} }`,
    )
    .join('\n')
}

function declarations(style: NamedStyle, isOlder: boolean): string[] {
  const rules: string[] = []
  if (style.font) rules.push(`font-family: "${style.font}", Calibri, "Segoe UI", Arial, sans-serif`)
  if (style.size !== undefined) rules.push(`font-size: ${style.size}pt`)
  if (style.bold !== undefined) rules.push(`font-weight: ${style.bold ? 700 : 400}`)
  if (style.italic !== undefined) rules.push(`font-style: ${style.italic ? 'italic' : 'normal'}`)
  if (style.underline) rules.push('text-decoration: underline')
  if (style.color) rules.push(`color: ${style.color}`)
  if (style.align) rules.push(`text-align: ${style.align}`)
  if (style.before !== undefined) rules.push(`margin-top: ${style.before}pt`)
  if (style.after !== undefined) rules.push(`margin-bottom: ${style.after}pt`)
  if (style.line !== undefined) rules.push(`line-height: ${style.line}`)
  if (style.indent !== undefined) rules.push(`margin-inline-start: ${style.indent}px`)
  if (style.shading) rules.push(`background-color: ${style.shading}`)
  if (style.line !== undefined) rules.push(`--line-factor: ${style.line}`)
  if (style.font) rules.push(...lineDeclarations(style.font, isOlder))
  return rules
}

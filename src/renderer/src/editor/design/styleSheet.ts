// The style sheet of a design: what gives a document's text its fonts, sizes, spacing and headings.

import { arabicLineBase, latinLineBase, latinOnly, lineDeclarations } from '../../fonts/lineHeights'
import { resolveColor } from '../../themes'
import type { Design, HeadingLook } from './types'

const HEADING_LINE = 1.15 // at most

/** Single lines suit a heading, however far apart those of the text stand, if its file says nothing else. */
export const headingLine = ({ spacing }: Pick<Design, 'spacing'>, look: HeadingLook): number =>
  look.lineSpacing ?? Math.min(spacing.line, HEADING_LINE)

/**
 * Items of lists have a side of their own, and numbers that of their cell. The last line of a justified one, often its only line,
 * stays there.
 */
const alignedItems = (align: string) =>
  ['right', 'left'].flatMap(side =>
    ['> li > p', '> li > div > p', ':is(td, th, .cell-clip) > p[data-amount][dir="auto"]'].map(
      line =>
        `.container-${side === 'right' ? 'rtl' : 'ltr'} ${line}:not([style*="text-align"], [data-nstyle])` +
        ` { text-align: ${align}${align === 'justify' ? `; text-align-last: ${side}` : ''} }`,
    ),
  )

/** A font with those that stand in for it. */
export function fontList(font: string): string {
  return `'${font}', Calibri, 'Segoe UI', Arial, sans-serif`
}

export function designCss(design: Design, scope = '.doc-content'): string {
  const { fonts, spacing, align, colors, bodySize, set } = design
  const levels = set.headings.map((_, i) => `${scope} h${i + 1}`)
  const margin = `${spacing.before}pt 0 ${spacing.after}pt`
  return [
    `${scope} { font-family: ${fontList(fonts.body)}; font-size: ${bodySize}pt; line-height: ${spacing.line};` +
      ` --doc-font: '${fonts.body}'; --doc-size: ${bodySize}pt }`,
    `${scope} p { margin: ${margin}${align ? `; text-align: ${align}` : ''} }`,
    ...(align ? alignedItems(align).map(rule => `${scope} ${rule}`) : []),
    `${scope} ul, ${scope} ol, ${scope} .toc { margin-block-end: ${spacing.after}pt }`,
    `${scope} a { color: ${colors.hlink} }`,
    `${levels.join(', ')} { line-height: ${Math.min(spacing.line, HEADING_LINE)} }`,
    ...set.headings.map((look, i) => `${levels[i]} { ${headingCss(design, look)} }`),
  ].join('\n')
}

/** Which lines are as high as their font makes them, as a document's layout says. */
export interface FontLines {
  fontLines?: boolean
  arabicFontLines?: boolean
  /** A received file may have a font for Arabic letters and one for Latin ones. */
  fileLooks?: readonly { kind: string; others?: { side: string; fontFamily?: string } }[]
}

/** Then no Arabic letters of the Latin font are seen. Lines in that are no lower among Arabic ones than by themselves. */
function otherLettersCss({ fileLooks }: FontLines, body: string, scope: string): string[] {
  const { side, fontFamily: font } = fileLooks?.find(({ kind }) => kind === 'text')?.others ?? {}
  if (!font) return []
  const [arabic, latin] = side === 'rtl' ? [font, body] : [body, font]
  const height = Math.max(arabicLineBase(arabic), latinLineBase(latin))
  return [`${scope} { ${side === 'rtl' ? '--arabic-base' : latinOnly(latin)}: ${height} }`]
}

/** On screen and on paper: what the height of lines is worked out from. Files have no use for it. */
export function linesCss(design: Design, lines: FontLines, scope = '.doc-content'): string {
  const { fonts, spacing, set } = design
  const isOlder = !lines.arabicFontLines
  const rule = (selector: string, line: number, font: string) =>
    `${selector} { --line-factor: ${line}; ${lineDeclarations(font, isOlder).join('; ')} }`
  return [
    rule(`${scope}, ${scope} .pw-letterhead`, spacing.line, fonts.body),
    ...set.headings.map((look, i) =>
      rule(`${scope} h${i + 1}`, headingLine(design, look), look.font ?? fonts.heading),
    ),
    ...(lines.fontLines ? fontLinesCss(fonts.body, isOlder, scope) : []),
    ...(isOlder ? [] : [...arabicLinesCss(fonts.body, scope), ...otherLettersCss(lines, fonts.body, scope)]),
  ].join('\n')
}

/** Their letters stand on lines of another kind: those of `document.css`. */
const AMONG_ARABIC = [
  '[data-arabic]',
  '[data-no-letters]:is([dir="rtl"], .follows-rtl):not(:is(.container-rtl, .container-ltr) *)',
  '[data-holds-arabic] :is(td, th, .cell-clip) > *',
].join()

/** Arabic lines, exact ones and those of notes have a `--line-height` of their own, from rules that go before these. */
function fontLinesCss(body: string, isOlder: boolean, scope: string): string[] {
  const height = (base: string) => `calc(var(--line-factor) * ${base})`
  const others = isOlder ? `:not(${AMONG_ARABIC})` : ''
  const own = (name: string) => `${scope} [data-run-${name}]${others}`
  return [
    `${scope} { --note-line: ${latinLineBase(body)} }`,
    `${scope} :is(p, h1, h2, h3, h4, h5, h6) { --line-height: ${height('var(--run-line, var(--line-base))')};` +
      ' line-height: var(--line-height) !important }',
    `${scope} .toc { line-height: ${height('var(--line-base)')} }`,
    // A paragraph's own letters, though none are there, would hold its lines apart.
    `${own('font')} { font-family: var(--run-font) !important }`,
    `${own('size')} { font-size: var(--run-size) !important }`,
    // Letters of another font or size stand elsewhere on their line, and would make an exact one higher.
    `${scope} [style*="--line-height"] span[style*="font-"]:not(.pw-turn *, .cc *) { line-height: 0 }`,
    `${scope} [style*="--line-height"] :is(.cc, .attachment-chip) { line-height: 1 }`,
    // Large letters grow with the lines beside them, other than exact ones.
    `${scope} [data-drop-cap]:not([style*="--line-height"], ${AMONG_ARABIC})::first-letter` +
      ' { font-size: calc(var(--drop-lines, 3) * var(--line-height) * 1em); line-height: 0.98 }',
    // So that pages are as long as in other programs, distances are those of the paragraphs alone.
    `${scope} table { margin-block: 0 }`,
    `${scope} :is(ul, ol):has(> li:last-child > p:last-child[style*="margin-bottom"]) { margin-block-end: 0 }`,
  ]
}

function arabicLinesCss(body: string, scope: string): string[] {
  const paragraphs = `${scope} :is(p, h1, h2, h3, h4, h5, h6)`
  return [
    `${scope} { --arabic-note-line: ${arabicLineBase(body)}; --doc-fonts: ${fontList(body)} }`,
    `${paragraphs} { --arabic-line: var(--run-arabic, var(--arabic-base)) }`,
    `${paragraphs}[data-arabic]:not([data-run-font]) { word-spacing: var(--arabic-space) }`,
    // So that no line moves when its first letter is typed. Among English text it is as high as in an English window.
    `${scope} .empty-rtl:not([data-latin-line]), ${scope}:not(.ProseMirror) p:dir(rtl)` +
      ' { --line-height: calc(var(--line-factor) * var(--arabic-line)) }',
    // Beside others, letters of another face would stand higher or lower on their line, and make it grow.
    `${scope} [data-arabic] span[style*="font-family"]:not([style*="font-size"], .pw-turn *, .cc *) { line-height: 0 }`,
    `${scope} [data-arabic] span[style*="font-family"] :is(.cc, .attachment-chip) { line-height: 1 }`,
  ]
}

export function headingCss({ colors, fonts }: Design, look: HeadingLook): string {
  const { line, shade } = look
  const rule = `1px solid ${resolveColor(colors, look.lineColor ?? look.color)}`
  const declarations = [
    `font-family: ${fontList(look.font ?? fonts.heading)}`,
    `font-size: ${look.size}pt`,
    `font-weight: ${look.bold ? 700 : 400}`,
    `font-style: ${look.italic ? 'italic' : 'normal'}`,
    `color: ${resolveColor(colors, look.color)}`,
    // LibreOffice takes the first length of `margin` for the left side, too.
    `margin-top: ${look.before}pt; margin-bottom: ${look.after}pt`,
    `text-transform: ${look.caps ? 'uppercase' : 'none'}`,
  ]
  if (look.lineSpacing) declarations.push(`line-height: ${look.lineSpacing}`)
  if (look.underline) declarations.push('text-decoration: underline')
  if (look.align) declarations.push(`text-align: ${look.align}`)
  if (line === 'bottom' || line === 'both') {
    declarations.push(`border-block-end: ${rule}`, 'padding-block-end: 3pt')
  }
  if (line === 'top' || line === 'both') {
    declarations.push(`border-block-start: ${rule}`, 'padding-block-start: 3pt')
  }
  if (shade) declarations.push(`background: ${resolveColor(colors, shade)}`, 'padding: 3pt 6pt')
  return declarations.join('; ')
}

/** One heading level for file formats that write its look out in full. */
export interface HeadingFacts {
  pt: number
  color: string // six upper-case digits without "#"
  bold: boolean
  italic: boolean
  font: string
  caps: boolean
  underline: boolean
  before: number // points, as is `after`
  after: number
  line: number // a factor
  align?: HeadingLook['align']
  lines: readonly ('top' | 'bottom')[] // in `lineColor`
  lineColor: string
  shade?: string
}

export function headingLooks(design: Design): HeadingFacts[] {
  const { set, colors, fonts } = design
  const digits = (token: string) => resolveColor(colors, token).slice(1).toUpperCase()
  return set.headings.map(look => ({
    pt: look.size,
    color: digits(look.color),
    bold: look.bold,
    italic: look.italic,
    font: look.font ?? fonts.heading,
    caps: look.caps,
    underline: Boolean(look.underline),
    before: look.before,
    after: look.after,
    line: headingLine(design, look),
    align: look.align,
    lines: look.line === 'both' ? ['top', 'bottom'] : look.line ? [look.line] : [],
    lineColor: digits(look.lineColor ?? look.color),
    ...(look.shade && { shade: digits(look.shade) }),
  }))
}

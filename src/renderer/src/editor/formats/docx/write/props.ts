// Properties of runs and paragraphs: gathered in any order, written in the order that Word's schema demands.
import { arabicFace } from '../../../../fonts/families'
import { escapeXml } from '../../../../office'
import type { MarkJson } from '../../../schema/json'
import { CODE_FONT, firstFont, hexColor, pointSize } from '../../cssTerms'
import { CODE_STYLE } from '../names'

/** Each element's attributes as text, or its whole content where it holds elements. */
export type Props = Record<string, string>

const RUN_ORDER = [
  'rStyle',
  'rFonts',
  'b',
  'bCs',
  'i',
  'iCs',
  'caps',
  'smallCaps',
  'strike',
  'outline',
  'shadow',
  'noProof',
  'color',
  'sz',
  'szCs',
  'u',
  'shd',
  'vertAlign',
  'rtl',
  'lang',
  'glow',
]

const PARAGRAPH_ORDER = [
  'pStyle',
  'keepNext',
  'keepLines',
  'pageBreakBefore',
  'framePr',
  'widowControl',
  'numPr',
  'suppressLineNumbers',
  'pBdr',
  'shd',
  'tabs',
  'bidi',
  'spacing',
  'ind',
  'contextualSpacing',
  'jc',
  'outlineLvl',
  'rPr',
  'sectPr',
]

const HOLDERS = new Set(['numPr', 'pBdr', 'tabs', 'rPr'])

function ordered(props: Props, order: readonly string[]): string {
  let xml = ''
  for (const name of order) {
    const value = props[name]
    if (value === undefined) continue
    if (name === 'sectPr' || name === 'glow')
      xml += value // a finished element
    else xml += HOLDERS.has(name) ? `<w:${name}>${value}</w:${name}>` : `<w:${name}${value && ` ${value}`}/>`
  }
  return xml
}

export const runProps = (props: Props): string => ordered(props, RUN_ORDER)
export const paragraphProps = (props: Props): string => ordered(props, PARAGRAPH_ORDER)

export const value = (text: string | number) => `w:val="${typeof text === 'number' ? text : escapeXml(text)}"`
export const fill = (digits: string) => `w:val="clear" w:color="auto" w:fill="${digits}"`

/** One font for every script, or the one that draws its Arabic letters: its lines are as high elsewhere only by that name. */
export function fonts(name: string): Props {
  const [font, arabic] = [name, arabicFace(name)].map(escapeXml)
  return { rFonts: `w:ascii="${font}" w:hAnsi="${font}" w:eastAsia="${font}" w:cs="${arabic}"` }
}

export function sizes(halfPoints: number): Props {
  return { sz: value(halfPoints), szCs: value(halfPoints) }
}

/** Word's sides follow the paragraph: there "left" is where the line starts. */
export function alignment(textAlign: unknown, rtl: boolean): string | undefined {
  if (textAlign === 'center') return 'center'
  if (textAlign === 'justify') return 'both'
  if (textAlign !== 'left' && textAlign !== 'right') return undefined
  return (textAlign === 'left') === rtl ? 'right' : 'left'
}

/** The line between a header or footer and the text of the page. */
export const BAND_BORDER = 'w:val="single" w:sz="6" w:space="4" w:color="808080"'

/** On the side where each paragraph begins, whatever the style below says. */
export const UNALIGNED = value('start')

export const BOLD: Props = { b: '', bCs: '' }
export const ITALIC: Props = { i: '', iCs: '' }
export const NOT_BOLD: Props = { b: value('0'), bCs: value('0') }
export const NOT_ITALIC: Props = { i: value('0'), iCs: value('0') }

const UNDERLINES: Record<string, string> = {
  double: 'double',
  dotted: 'dotted',
  dashed: 'dash',
  wavy: 'wave',
}
const EFFECTS: Record<string, Props> = {
  shadow: { shadow: '' },
  outline: { outline: '' },
  glow: { glow: '<w14:glow w14:rad="63500"><w14:srgbClr w14:val="F2C14E"/></w14:glow>' },
}

const CASES: Record<string, Props> = {
  caps: { caps: '' },
  small: { smallCaps: '' },
  none: { caps: value('0') },
}

const MARK_PROPS: Record<string, (attrs: Record<string, any>) => Props> = {
  bold: () => BOLD,
  italic: () => ITALIC,
  underline: ({ variant }) => ({ u: value(UNDERLINES[variant] ?? 'single') }),
  strike: () => ({ strike: '' }),
  subscript: () => ({ vertAlign: value('subscript') }),
  superscript: () => ({ vertAlign: value('superscript') }),
  code: () => ({ rStyle: value(CODE_STYLE.id), ...fonts(CODE_FONT) }),
  highlight: ({ color }) => ({ shd: fill(hexColor(color) ?? 'FFFF00') }),
  link: () => ({ rStyle: value('Hyperlink') }),
  proofLanguage: ({ lang, noProof }) => ({
    ...(lang && {
      lang: String(lang).startsWith('ar') ? `w:bidi="${escapeXml(lang)}"` : value(String(lang)),
    }),
    ...(noProof && { noProof: '' }),
  }),
  textStyle: ({ color, fontFamily, fontSize, fontWeight, fontStyle, textEffect, letterCase }) => {
    const [digits, font, points] = [hexColor(color), firstFont(fontFamily), pointSize(fontSize)]
    return {
      ...(fontWeight && NOT_BOLD),
      ...(fontStyle && NOT_ITALIC),
      ...(digits && { color: value(digits) }),
      ...(font && fonts(font)),
      ...(points && sizes(Math.round(points * 2))),
      ...(Object.hasOwn(EFFECTS, textEffect ?? '') && EFFECTS[textEffect]),
      ...(Object.hasOwn(CASES, letterCase ?? '') && CASES[letterCase]),
    }
  },
}

/** The look that marks give a run. */
export function runOptions(marks: readonly MarkJson[] = []): Props {
  const props: Props = {}
  for (const { type, attrs } of marks) {
    if (Object.hasOwn(MARK_PROPS, type)) Object.assign(props, MARK_PROPS[type](attrs ?? {}))
  }
  // A run has one character style. The link around linked code shows by itself that it is one.
  if (marks.some(({ type }) => type === 'code')) props.rStyle = value(CODE_STYLE.id)
  return props
}

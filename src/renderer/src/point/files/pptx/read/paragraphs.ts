// A text body's paragraphs and runs, each with all that it inherits worked out.

import { firstFamily } from '../../../../fonts/families'
import { textIn, type XmlElement } from '../../../../office'
import {
  BLACK,
  bulletText,
  type Direction,
  FONT_PAIRS,
  NUMBER_SIGN,
  PX_PER_POINT,
  THEMES,
  usualSign,
} from '../../../model'
import { directionOf } from '../../../text/direction'
import { NUMBERINGS } from '../names'
import { WHOLE } from '../units'
import { colorIn, effectsOf, opaque, schemeColor } from './colors'
import { fillIn } from './fills'
import { rounded } from './frames'
import { type Ground, readable } from './ground'
import { hrefOf, keepsColor } from './links'
import { attr, child, children, contentOf, flag, keyOf, lookUp, type Node, nearest, num } from './nodes'
import type { SlideScope } from './scope'

export type Align = 'left' | 'center' | 'right' | 'justify'

export interface Run {
  text: string // a line feed alone is a break
  size: number // points on the stage
  color: string
  ownSize: boolean
  ownColor: boolean
  isLinkColor?: boolean // the theme’s for links
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  caps?: 'small' | 'all'
  font?: string
  highlight?: string
  href?: string
  spacing?: number // points
  line?: string
  glow?: string
  shadow?: boolean
  raised?: number // per cent of its size
}

export interface ListKind {
  type: 'bulletList' | 'orderedList'
  numbering?: string
  start?: number
}

export interface Paragraph {
  runs: Run[]
  /** How words typed into it would look. */
  blank: Run
  level: number
  list?: ListKind
  align?: Align
  rtl: boolean
  /** Where it is written against the direction of its words. */
  /** In place of the usual one. */
  bullet?: string
  dir?: Direction
  lineHeight: number
  /** In px; `start` and `hang` as of an item. */
  room: { before: number; after: number; start: number; hang: number }
}

/** What a body's text takes after. */
export interface Heritage {
  lists: Node[] // lists of levels in the shape, its layout and its master
  fontRef: Node // of the shape's style, which comes before `base`
  base: Node
  size: number // where nothing names one
  font: string // of the theme
  bulleted: boolean
  fontScale: number
  ground: Ground
}

const LEVELS = 9
const CAPITALS: Record<string, Run['caps']> = { small: 'small', all: 'all' }
const ALIGNS: Record<string, Align> = { l: 'left', ctr: 'center', r: 'right', just: 'justify' }
const BULLETS = ['buNone', 'buChar', 'buBlip', 'buAutoNum']
const COMPLEX_SCRIPT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

/** Behind the first font, these name what stands in for it. */
const OWN_FONTS = new Set([
  ...THEMES.flatMap(({ font, titleFont }) => [font, titleFont]),
  ...FONT_PAIRS.flatMap(({ title, body }) => [title, body]),
])

/** Of the fonts of a file's theme the first is for Latin letters; Arabic ones may have another. */
export const isFontFor = (fonts: string, name: string, isComplex: boolean): boolean =>
  (isComplex && !OWN_FONTS.has(fonts) ? fonts.split(',') : [fonts]).some(each => firstFamily(each) === name)

export const bulletIn = (properties: Node[]): Node =>
  nearest(properties, node => children(node).find(({ local }) => BULLETS.includes(local)))

function listOf(properties: Node[], bulleted: boolean): ListKind | undefined {
  const bullet = bulletIn(properties)
  if (bullet ? bullet.local === 'buNone' : !bulleted) return undefined
  if (bullet?.local !== 'buAutoNum') return { type: 'bulletList' }
  const scheme = attr(bullet, 'type')?.replace(/(ParenBoth|ParenR|Plain)$/, 'Period')
  return { type: 'orderedList', numbering: keyOf(NUMBERINGS, scheme), start: num(bullet, 'startAt') }
}

type Symbols = Readonly<Record<string, string>>

/** What the letters of symbol fonts are drawn as. */
const USUAL_SYMBOLS: Symbols = {
  '-': '–',
  '·': '•',
  '§': '▪',
  Ø: '➢',
  ü: '✓',
  v: '❖',
  q: '❑',
  l: '●',
  n: '■',
  u: '◆',
  à: '→',
  Ü: '➔',
}
const SYMBOLS: readonly [font: RegExp, signs: Symbols][] = [
  [/^wingdings 3/i, { t: '◄', u: '►', w: '▷', '}': '▸' }],
  [
    /^wingdings 2/i,
    {
      ...{ P: '✓', '\x97': '●', '\x98': '●', '\x99': '○', '\x9b': '○', '\x9e': '•' },
      ...{ '\xa0': '▪', '¡': '■', '¢': '■', '£': '□', '®': '◆' },
    },
  ],
  [/^webdings/i, { 4: '▸', '=': '●', g: '■', n: '●' }],
  [/^(wingdings|symbol)/i, USUAL_SYMBOLS],
]
const LEAST_SCALE = 25_000

/** Nothing for a bullet or a number as it is drawn here anyway. */
function ownMark(
  { type }: ListKind,
  properties: Node[],
  level: number,
  { look }: SlideScope,
): string | undefined {
  const written = nearest(properties, node => attr(child(node, 'buChar'), 'char'))
  const font = nearest(properties, node => attr(child(node, 'buFont'), 'typeface')) ?? ''
  // Some programs name their letters by codes of these fonts' own.
  const letter = written?.replace(/[\uf020-\uf0ff]/, code => String.fromCharCode(code.charCodeAt(0) - 0xf000))
  const [, signs] = SYMBOLS.find(([name]) => name.test(font)) ?? []
  const sign = signs ? lookUp(signs, letter) : written
  const isUsual = !sign || sign === usualSign(level) || !/^[^\s\d#\p{Co}]$/u.test(sign)
  const ownColor = nearest(properties, node =>
    children(node).find(({ local }) => local === 'buClr' || local === 'buClrTx'),
  )
  const color = ownColor?.local === 'buClr' ? colorIn(ownColor, look)?.slice(0, 7) : undefined
  const scale = nearest(properties, node => num(child(node, 'buSzPct'), 'val')) ?? WHOLE
  const percent = scale >= LEAST_SCALE && scale !== WHOLE ? Math.round((100 * scale) / WHOLE) : undefined
  const shown = isUsual ? percent && usualSign(level) : sign
  return bulletText({ sign: type === 'bulletList' && shown ? shown : undefined, color, percent })
}

/**
 * Nothing where they have the `usual` ones anyhow. A name that begins with a plus stands for one of the file's theme: words
 * beside a title may have that of titles.
 */
export function fontOf(
  line: Node[],
  text: string,
  usual: string,
  { fonts }: SlideScope['template'],
): string | undefined {
  const isComplex = COMPLEX_SCRIPT.test(text)
  for (const script of isComplex ? ['cs', 'latin'] : ['latin']) {
    const name = nearest(line, node => attr(child(node, script), 'typeface'))
    const ofTitles = name?.startsWith('+mj') && attr(child(fonts, 'majorFont', script), 'typeface')
    const named = ofTitles || name
    if (named) return named[0] === '+' || isFontFor(usual, named, isComplex) ? undefined : named
  }
  return undefined
}

const isOfTheme = (fill: Node) => !!child(fill, 'solidFill', 'schemeClr')

/** `defaults` ends with those of the heritage's base. */
function runOf(text: string, own: Node, defaults: Node[], heritage: Heritage, scope: SlideScope): Run {
  const { look, fit } = scope
  const line = [own, ...defaults]
  const isOn = (name: string, off: string) => (nearest(line, node => attr(node, name)) ?? off) !== off
  const paint = (node: Node) => fillIn(node, look)?.color
  const link = child(own, 'hlinkClick')
  const href = hrefOf(link, scope)
  const linkColor = href && !keepsColor(link) ? schemeColor('hlink', look) : undefined
  const ownColor = linkColor ? undefined : paint(own)
  const color = opaque(
    linkColor ??
      ownColor ??
      nearest(defaults.slice(0, -1), paint) ??
      colorIn(heritage.fontRef, look) ??
      paint(defaults.at(-1)) ??
      schemeColor('tx1', look) ??
      BLACK,
  )
  const size = (nearest(line, node => num(node, 'sz')) ?? heritage.size * 100) / 100
  const highlight = colorIn(child(own, 'highlight'), look)
  const outline = fillIn(child(own, 'ln'), look)?.color
  const effects = nearest(line, node => child(node, 'effectLst'))
  const said = nearest(line, node => num(node, 'spc')) ?? 0
  const spacing = scope.isLibreOffice ? Math.round(said / 10) * 10 : said // it writes -1 for none
  return {
    text,
    size: Math.max(1, Math.round(size * fit.scale * heritage.fontScale * 10) / 10),
    color: highlight ? color : readable(color, !!ownColor, heritage.ground),
    ownSize: num(own, 'sz') !== undefined,
    ownColor: !!ownColor && !isOfTheme(own),
    isLinkColor: !!linkColor,
    bold: nearest(line, node => flag(node, 'b')),
    italic: nearest(line, node => flag(node, 'i')),
    underline: isOn('u', 'none'),
    strike: isOn('strike', 'noStrike'),
    caps: lookUp(
      CAPITALS,
      nearest(line, node => attr(node, 'cap')),
    ),
    font: fontOf(line, text, heritage.font, scope.template),
    highlight,
    href,
    spacing: rounded((spacing / 100) * fit.scale) || undefined,
    line: outline && outline !== 'none' ? opaque(outline) : undefined,
    ...effectsOf(child(effects, 'outerShdw'), child(effects, 'glow'), look),
    raised: Math.round((nearest(line, node => num(node, 'baseline')) ?? 0) / 1000) || undefined,
  }
}

/** The words of a run, a field or a break; none for what else a paragraph holds. */
export function wordsIn(node: XmlElement): string {
  if (node.local === 'br') return '\n'
  const words = (node.local === 'r' || node.local === 'fld') && child(node, 't')
  return words ? textIn(words) : ''
}

const LINE = 1.2 // of the size of its letters

/** What a file says in points, or in parts of a line. */
function spaceOf(properties: Node[], name: string, size: number, scale: number): number {
  const space = nearest(properties, each => child(each, name))
  const points = num(child(space, 'spcPts'), 'val')
  if (points !== undefined) return (points / 100) * scale * PX_PER_POINT
  return ((num(child(space, 'spcPct'), 'val') ?? 0) / WHOLE) * LINE * size * PX_PER_POINT
}

export const plainTextOf = (body: Node): string =>
  children(body, 'p')
    .map(paragraph => contentOf(paragraph).map(wordsIn).join(''))
    .join('\n')

const numberIn = ({ place, isNumbering }: SlideScope) => (isNumbering ? NUMBER_SIGN : String(place + 1))

function paragraphOf(node: XmlElement, heritage: Heritage, scope: SlideScope): Paragraph {
  const own = child(node, 'pPr')
  const level = Math.min(LEVELS - 1, Math.max(0, Math.trunc(num(own, 'lvl') ?? 0)))
  const inherited = [...heritage.lists, heritage.base].map(list => child(list, `lvl${level + 1}pPr`))
  const properties = [own, ...inherited]
  const defaults = inherited.map(each => child(each, 'defRPr'))
  const alignIn = (nodes: Node[]) => nearest(nodes, each => lookUp(ALIGNS, attr(each, 'algn')))
  const align = alignIn(properties)
  // The left of a master made for another language is no choice of this paragraph. LibreOffice names the right, not the left.
  const isUnsaid = !scope.isLibreOffice && !alignIn([own])
  const turnsRight = flag(own, 'rtl') && isUnsaid && (align ?? 'left') === 'left'
  const runs = contentOf(node).flatMap(each => {
    const isNumber = each.local === 'fld' && attr(each, 'type') === 'slidenum'
    const text = isNumber ? numberIn(scope) : wordsIn(each)
    return text ? [runOf(text, child(each, 'rPr'), defaults, heritage, scope)] : []
  })
  const spacing = nearest(properties, each => child(each, 'lnSpc'))
  const list = listOf(properties, heritage.bulleted)
  const natural = directionOf(runs.map(({ text }) => text).join(''))
  const ownRtl = flag(own, 'rtl')
  const first = runs[0] ?? runOf('', child(node, 'endParaRPr'), defaults, heritage, scope)
  const plain = () => runOf('', undefined, defaults, heritage, scope)
  const blank = first.isLinkColor ? { ...first, color: plain().color } : first
  const lengthOf = (name: string) =>
    (nearest(properties, each => num(each, name)) ?? 0) * scope.fit.mapping.sx
  const space = (name: string) => spaceOf(properties, name, blank.size, scope.fit.scale)
  const written = ownRtl === undefined ? natural : ownRtl ? 'rtl' : 'ltr'
  return {
    runs,
    blank,
    level,
    list,
    bullet: list && ownMark(list, properties, level, scope),
    align: turnsRight ? 'right' : align,
    rtl: nearest(properties, each => flag(each, 'rtl')) ?? false,
    dir: natural && written !== natural ? written : undefined,
    lineHeight: (num(child(spacing, 'spcPct'), 'val') ?? WHOLE) / WHOLE,
    room: {
      before: space('spcBef'),
      after: space('spcAft'),
      start: lengthOf('marL'),
      hang: -lengthOf('indent'),
    },
  }
}

export const paragraphsOf = (body: Node, heritage: Heritage, scope: SlideScope): Paragraph[] =>
  children(body, 'p').map(node => paragraphOf(node, heritage, scope))

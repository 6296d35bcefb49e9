// The looks that Word's run and paragraph properties give. Only what a file sets is in a record: one lies over another.
import { arabicFace } from '../../../../fonts/families'
import type { XmlElement } from '../../../../office'
import { attribute, childrenNamed } from '../../../../office'
import { STOP_LEADERS, type TabStop } from '../../../schema/tabStops'
import {
  child,
  colorOf,
  type Element,
  firstBelow,
  hundredths,
  isLine,
  isOn,
  lengthOf,
  lookUp,
  numberOf,
  pixels,
  shadeOf,
  valueIn,
} from './elements'

/**
 * A field left undefined says nothing, so `layOver` keeps what lies below it. That makes false, 0
 * and '' real statements: `b: false` takes away the bold of a style, where a missing `b` leaves
 * it.
 */
export interface RunProps {
  b?: boolean
  i?: boolean
  /** These and the others with "Cs" hold for complex scripts such as Arabic. */
  bCs?: boolean
  iCs?: boolean
  u?: boolean
  uStyle?: string
  effect?: 'shadow' | 'outline' | 'glow'
  strike?: boolean
  dstrike?: boolean
  vanish?: boolean
  caps?: boolean
  smallCaps?: boolean
  rtl?: boolean
  vert?: string
  /** '' for the automatic one, which is black or white by its ground. */
  color?: string
  /** With "~" at its end when it is a shade or tint. */
  themeColor?: string
  highlight?: string // '' for none, as with the next
  shade?: string
  hasFrame?: boolean
  size?: number // points
  sizeCs?: number
  font?: string
  fontCs?: string
}

/**
 * The same rule holds as for runs: undefined leaves the setting of the style below in force.
 * `linesOf` and `paragraphAttrs` see the result only after document, table cell, style and
 * paragraph have been laid over each other in `styledBy`.
 */
export interface ParaProps {
  shading?: string // '' for none
  border?: 'box' | 'bottom' | 'top' | 'none'
  borderLine?: string // "1.5 #c55a11"
  /** It has borders beside those of `border`. */
  hasOtherLines?: boolean
  jc?: string
  bidi?: boolean
  pageBreakBefore?: boolean
  keepNext?: boolean
  keepLines?: boolean
  suppressLineNumbers?: boolean
  isUnhyphenated?: boolean
  noWidow?: boolean
  line?: number // a multiple
  /** Points, whatever stands in the line; 0 where a multiple holds. */
  exact?: number
  least?: number // points, of a line that grows with its letters
  before?: number // px, as are all lengths below
  after?: number
  /** No space to a neighbour of the same style. */
  isClose?: boolean
  indent?: number
  textIndent?: number
  /** Its list says where its lines begin, and where the first one does. */
  isIndentOfList?: boolean
  isTextIndentOfList?: boolean
  indentEnd?: number
  stops?: TabStop[]
  /** Where stops of the styles below are taken away. */
  cleared?: number[]
  tabLeader?: string // of the last tab stop
  /**
   * '0' is kept as a value of its own: laid over the list of a style it takes the paragraph out,
   * as `numbersOf` gives no number for it.
   */
  numId?: string
  ilvl?: number
  outline?: number // from 0; 9 is text
}

/** The faces of a theme's two groups, for Latin and for complex scripts. */
export interface ThemeFonts {
  major?: string
  minor?: string
  majorCs?: string
  minorCs?: string
}

/**
 * A line style that is not named here still underlines, for `u` is set apart from `uStyle`.
 */
const UNDERLINE_STYLES: Record<string, string> = {
  double: 'double',
  dotted: 'dotted',
  dash: 'dashed',
  dashLong: 'dashed',
  wave: 'wavy',
  wavyHeavy: 'wavy',
}

/**
 * 'none' is missing on purpose: `readRunProps` turns it into '' before it looks here, while an
 * unknown name gives nothing to set.
 */
const HIGHLIGHTS: Record<string, string> = {
  yellow: '#FFFF00',
  green: '#00FF00',
  cyan: '#00FFFF',
  magenta: '#FF00FF',
  blue: '#0000FF',
  red: '#FF0000',
  darkBlue: '#000080',
  darkCyan: '#008080',
  darkGreen: '#008000',
  darkMagenta: '#800080',
  darkRed: '#800000',
  darkYellow: '#808000',
  darkGray: '#808080',
  lightGray: '#C0C0C0',
  black: '#000000',
  white: '#FFFFFF',
}

export function readThemeFonts(theme: Element): ThemeFonts {
  const fonts: ThemeFonts = {}
  for (const group of ['major', 'minor'] as const) {
    const faces = firstBelow(theme, `${group}Font`)
    const arabic = childrenNamed(faces, 'font').find(font => attribute(font, 'script') === 'Arab')
    const latin = attribute(child(faces, 'latin'), 'typeface')
    // An empty typeface counts as none, hence `||`. The face for complex scripts then comes from
    // the entry of the group for the script "Arab".
    const complex = attribute(child(faces, 'cs'), 'typeface') || attribute(arabic, 'typeface')
    if (latin) fonts[group] = latin
    if (complex) fonts[`${group}Cs`] = complex
  }
  return fonts
}

function themeFont(name: string, theme: ThemeFonts): string | undefined {
  if (!name) return undefined
  // Whatever does not start with "major" belongs to the minor group: "majorBidi" gives `majorCs`,
  // "minorHAnsi" gives `minor`.
  const group = name.startsWith('major') ? 'major' : 'minor'
  return theme[name.endsWith('Bidi') ? (`${group}Cs` as const) : group]
}

/**
 * Writes straight into the record, unlike a `ParaReader`. A reader that finds nothing usable must
 * leave its field alone, or it would hide what another element has set.
 */
type RunReader = (props: RunProps, element: XmlElement, theme: ThemeFonts) => void

const flag =
  (
    name: 'b' | 'i' | 'bCs' | 'iCs' | 'strike' | 'dstrike' | 'vanish' | 'caps' | 'smallCaps' | 'rtl',
  ): RunReader =>
  (props, element) => {
    // Off is stored as well as on, so that a run can switch off what its style switches on.
    props[name] = isOn(element)
  }
const size =
  (name: 'size' | 'sizeCs'): RunReader =>
  (props, element) => {
    // Word counts the size of letters in half points: 24 stands for 12 points. A value that can't
    // be read leaves the size to the style.
    const halfPoints = lengthOf(attribute(element, 'val'), 2)
    if (halfPoints !== undefined) props[name] = halfPoints / 2
  }

/**
 * The keys are local names of elements in the file, not names of fields: `sz` fills `size`.
 * Elements without an entry are passed over by `readRunProps`.
 */
const RUN_READERS: Record<string, RunReader> = {
  b: flag('b'),
  i: flag('i'),
  bCs: flag('bCs'),
  iCs: flag('iCs'),
  strike: flag('strike'),
  dstrike: flag('dstrike'),
  vanish: flag('vanish'),
  caps: flag('caps'),
  smallCaps: flag('smallCaps'),
  rtl: flag('rtl'),
  sz: size('size'),
  szCs: size('sizeCs'),
  u: (props, element) => {
    const style = attribute(element, 'val')
    props.u = !['', 'none'].includes(style) // one that has a colour alone is none
    props.uStyle = lookUp(UNDERLINE_STYLES, style)
  },
  bdr: (props, element) => {
    props.hasFrame = isLine(element)
  },
  vertAlign: (props, element) => {
    props.vert = attribute(element, 'val')
  },
  color: (props, element) => {
    const value = attribute(element, 'val')
    const color = value === 'auto' ? '' : colorOf(value)
    const themeColor = attribute(element, 'themeColor')
    const isMixed = attribute(element, 'themeShade') || attribute(element, 'themeTint')
    // Compared with undefined and not by truth, since the '' of an automatic colour has to replace
    // a colour from below.
    if (color !== undefined) props.color = color
    // A tinted "accent1" becomes "accent1~". Without a theme colour the empty name is stored too,
    // so that a plain colour does not keep the theme colour of a style.
    props.themeColor = themeColor && themeColor + (isMixed ? '~' : '')
  },
  rFonts: (props, element, theme) => {
    // A face that is named outright goes before one of the theme, and `ascii` before `hAnsi`.
    // Latin and complex scripts are settled apart, so one may be set without the other.
    const [font, fontCs] = [
      attribute(element, 'ascii') ||
        attribute(element, 'hAnsi') ||
        themeFont(attribute(element, 'asciiTheme'), theme),
      attribute(element, 'cs') || themeFont(attribute(element, 'cstheme'), theme),
    ]
    if (font) props.font = font
    // Its Arabic letters are drawn with that face anyway.
    if (fontCs) props.fontCs = font && fontCs === arabicFace(font) ? font : fontCs
  },
}

export function readRunProps(rPr: Element, theme: ThemeFonts): RunProps {
  const props: RunProps = {}
  if (!rPr) return props
  for (const element of rPr.children) {
    if (typeof element === 'string') continue
    // With `Object.hasOwn`, an element that happens to be called like a member of every object,
    // such as "constructor", is not taken for a reader.
    if (Object.hasOwn(RUN_READERS, element.local)) RUN_READERS[element.local](props, element, theme)
  }
  // There is room for one effect, so the order decides: shadow, then outline, then glow. A glow
  // has no switch; that it is there is enough.
  if (isOn(child(rPr, 'shadow'))) props.effect = 'shadow'
  else if (isOn(child(rPr, 'outline'))) props.effect = 'outline'
  else if (child(rPr, 'glow')) props.effect = 'glow'
  const marker = valueIn(rPr, 'highlight')
  const highlight = marker === 'none' ? '' : lookUp(HIGHLIGHTS, marker)
  const shade = shadeOf(child(rPr, 'shd'))
  if (highlight !== undefined) props.highlight = highlight
  if (shade !== undefined) props.shade = shade
  return props
}

/**
 * The order counts in `borderLineOf`, where the first side with a line gives the width and colour
 * for all.
 */
const SIDES = ['top', 'bottom', 'left', 'right'] as const

function borderOf(pBdr: XmlElement): Pick<ParaProps, 'border' | 'hasOtherLines'> {
  const lines = [...SIDES, 'between', 'bar'].filter(side => isLine(child(pBdr, side)))
  const isBox = SIDES.every(side => lines.includes(side))
  const border = isBox ? 'box' : (['bottom', 'top'] as const).find(side => lines.includes(side))
  // Lines at top and bottom give 'bottom' with other lines, as 2 > 1. One at the left alone gives
  // 'none', also with other lines, as 1 > 0. A plain box has just its 4. 'none' is written out so
  // that it replaces the border of a style.
  return { border: border ?? 'none', hasOtherLines: lines.length > (isBox ? 4 : border ? 1 : 0) }
}

/** How wide in points and in what colour; nothing for the thin black one. */
function borderLineOf(pBdr: XmlElement): string | undefined {
  const line = SIDES.map(side => child(pBdr, side)).find(one => one && isOn(one))
  // Widths are in eighths of a point: 12 gives 1.5, and a missing one counts as 6, which is 0.75.
  const width = (numberOf(attribute(line, 'sz')) ?? 6) / 8
  const color = colorOf(attribute(line, 'color')) ?? '#000000'
  return width > 1 || color !== '#000000' ? `${width} ${color}` : undefined
}

/**
 * Sides that are not listed, "left" and "start" among them, become 'left' where the stops are
 * read.
 */
const STOP_SIDES: Record<string, TabStop['align']> = {
  center: 'center',
  right: 'right',
  end: 'right',
  decimal: 'decimal',
}
const TAB_LEADERS: Record<string, string> = {
  dot: 'dot',
  middleDot: 'dot',
  hyphen: 'dash',
  underscore: 'line',
  heavy: 'line',
  none: 'none',
}

type ParaReader = (element: XmlElement) => ParaProps

const switchOf =
  (
    name:
      | 'bidi'
      | 'pageBreakBefore'
      | 'keepNext'
      | 'keepLines'
      | 'suppressLineNumbers'
      | 'isUnhyphenated'
      | 'isClose',
  ): ParaReader =>
  element => ({ [name]: isOn(element) })

const PARA_READERS: Record<string, ParaReader> = {
  bidi: switchOf('bidi'),
  pageBreakBefore: switchOf('pageBreakBefore'),
  keepNext: switchOf('keepNext'),
  keepLines: switchOf('keepLines'),
  suppressLineNumbers: switchOf('suppressLineNumbers'),
  suppressAutoHyphens: switchOf('isUnhyphenated'),
  contextualSpacing: switchOf('isClose'),
  // Turned round: the file says that widows are controlled, the record that they are not.
  widowControl: element => ({ noWidow: !isOn(element) }),
  shd: element => ({ shading: shadeOf(element) }),
  pBdr: element => ({ ...borderOf(element), borderLine: borderLineOf(element) }),
  jc: element => ({ jc: attribute(element, 'val') }),
  // A `line` of 360 without a rule is 1.5 lines, with `exact` and `least` at 0 to undo such
  // heights from below. With "atLeast" the multiple is 1 and `least` holds the points. Without
  // `line` all three stay undefined.
  spacing: element => {
    const line = numberOf(attribute(element, 'line'))
    const rule = attribute(element, 'lineRule')
    // From px to points: 240 under "exact" is 16 px, and so 12 points.
    const points = (pixels(attribute(element, 'line')) ?? 0) * 0.75
    return {
      line: line && (rule === 'atLeast' ? 1 : rule === 'exact' ? undefined : line / 240),
      exact: line && (rule === 'exact' ? points : 0),
      least: line && (rule === 'atLeast' ? points : 0),
      before: pixels(attribute(element, 'before')),
      after: pixels(attribute(element, 'after')),
    }
  },
  ind: element => {
    const hanging = pixels(attribute(element, 'hanging'))
    const firstLine = pixels(attribute(element, 'firstLine'))
    const indent = pixels(attribute(element, 'start') || attribute(element, 'left'))
    // A hanging indent wins over one of the first line and counts as negative. The subtraction
    // gives 0 for 0, where a minus sign would give -0.
    const textIndent = hanging === undefined ? firstLine : 0 - hanging
    // Once a side is given here, its flag becomes false and `placeByList` leaves it alone. Where
    // none is given the flag stays undefined, so the true from `numPr` lasts.
    return {
      indent,
      textIndent,
      isIndentOfList: indent === undefined ? undefined : false,
      isTextIndentOfList: textIndent === undefined ? undefined : false,
      indentEnd: pixels(attribute(element, 'end') || attribute(element, 'right')),
    }
  },
  tabs: element => {
    const tabs = childrenNamed(element, 'tab')
    const isCleared = (tab: XmlElement) => attribute(tab, 'val') === 'clear'
    // Stops marked "num" are dropped altogether: they neither set a place nor clear one.
    const stops = tabs.filter(tab => !isCleared(tab) && attribute(tab, 'val') !== 'num')
    return {
      cleared: tabs.filter(isCleared).map(tab => pixels(attribute(tab, 'pos')) ?? 0),
      stops: stops.map(stop => ({
        at: hundredths(pixels(attribute(stop, 'pos')) ?? 0),
        align: lookUp(STOP_SIDES, attribute(stop, 'val')) ?? 'left',
        leader: STOP_LEADERS.find(name => name === lookUp(TAB_LEADERS, attribute(stop, 'leader'))),
      })),
      tabLeader: lookUp(TAB_LEADERS, attribute(stops.at(-1), 'leader')),
    }
  },
  outlineLvl: element => ({ outline: numberOf(attribute(element, 'val')) }),
  // Both flags hand the indents to the list until an `ind` says otherwise. `ind` has to be read
  // after this element for that, as it is in the order that Word's format sets.
  numPr: element => ({
    numId: valueIn(element, 'numId') || undefined,
    ilvl: numberOf(valueIn(element, 'ilvl')),
    isIndentOfList: true,
    isTextIndentOfList: true,
  }),
}

export function readParaProps(pPr: Element): ParaProps {
  const props: ParaProps = {}
  if (!pPr) return props
  for (const element of pPr.children) {
    if (typeof element === 'string') continue
    // Each reader returns a record with undefined for what its element leaves out. `layOver` skips
    // those, where a plain assignment would wipe fields set by earlier elements.
    if (Object.hasOwn(PARA_READERS, element.local)) layOver(props, PARA_READERS[element.local](element))
  }
  return props
}

/** Sets what the upper record has. Tab stops join those below. */
export function layOver<Props extends RunProps | ParaProps>(lower: Props, upper: Props): Props {
  // Joined before the loop, which puts the upper stops in place of the lower ones. If only one
  // record has stops, there is nothing to join.
  const stops = 'stops' in upper && 'stops' in lower ? joinedStops(lower, upper) : undefined
  // `lower` itself is changed and returned, so a caller that wants to keep it, such as the
  // defaults of the document, has to pass a copy.
  for (const key in upper) if (upper[key] !== undefined) lower[key] = upper[key]
  return stops ? Object.assign(lower, { stops }) : lower
}

function joinedStops({ stops: below = [] }: ParaProps, { stops = [], cleared = [] }: ParaProps): TabStop[] {
  const places = [...cleared, ...stops.map(({ at }) => at)]
  // Places less than 1 px apart count as the same, since lengths are rounded. With stops at 48 and
  // 96 below, clearing 48 and setting 200 leaves 96 and 200; a new stop at 96 would replace the
  // old one.
  const kept = below.filter(({ at }) => !places.some(place => Math.abs(place - at) < 1))
  // Sorts a new array, as the one below may still belong to a style: a copied record shares its
  // stops.
  return [...kept, ...stops].sort((a, b) => a.at - b.at)
}

// File styles: the looks that a workbook's cells, rows and conditional formats point to by number.

import { isDateFormat } from 'numfmt'
import type { XmlElement } from '../../../office'
import { attribute, childrenNamed } from '../../../office'
import type { FileLook } from '../../conditional/fileRules'
import { ARGB } from '../../conditional/fileRules'
import type { BorderLine, CellStyle, Color } from '../../model/records'
import { builtIn } from '../../model/text/formats'
import type { ReadColor } from './colors'
import { descendants, first, flag, isOn, numberOf } from './parts'

/**
 * Every answer is worked out once by readStyles and then only looked up. A number past the end of
 * the list gives undefined or false instead of failing.
 */
export interface FileStyles {
  /** Undefined for the default look. Cells with the same look share one record. */
  cell(index: number | undefined): CellStyle | undefined
  /** Whether numbers of that look are dates, and not only times of day. */
  isDate(index: number | undefined): boolean
  /** Dates and times. */
  isMoment(index: number | undefined): boolean
  /** Whether cells of that look are checkboxes in a file of a program that has none, where 1 stands for a tick. */
  isOfTicks(index: number | undefined): boolean
  /**
   * Counts the entries of `dxfs`, not those of `cellXfs`. Undefined stays undefined here, while
   * the questions above take it as look 0.
   */
  look(index: number | undefined): FileLook | undefined
}

/**
 * fontStyle leaves out this name and the size below, so a record without them means these values.
 */
export const DEFAULT_FONT = 'Calibri'
export const DEFAULT_SIZE = 11

/**
 * "solid" is not among them, as fillStyle turns it into a plain fill before asking here. Any other
 * name outside the set gives no fill.
 */
export const PATTERNS = new Set(
  (
    'darkGray mediumGray lightGray gray125 gray0625 darkHorizontal darkVertical darkDown darkUp darkGrid ' +
    'darkTrellis lightHorizontal lightVertical lightDown lightUp lightGrid lightTrellis'
  ).split(' '),
)
/**
 * A line with a style outside this set is kept as "thin" by borderStyle.
 */
export const LINES = new Set(
  (
    'thin hair medium thick double dashed dotted mediumDashed dashDot mediumDashDot dashDotDot ' +
    'mediumDashDotDot slantDashDot'
  ).split(' '),
)
/**
 * Any other value, "general" included, leaves `ha` unset.
 */
const ACROSS = new Set('left center right fill justify centerContinuous distributed'.split(' '))
/** Without "bottom", which every cell has that says nothing: some programs write it into each look. */
const DOWN: Readonly<Record<string, CellStyle['va']>> = {
  top: 'top',
  center: 'middle',
  justify: 'justify',
  distributed: 'distributed',
}
const SCRIPTS: Readonly<Record<string, CellStyle['script']>> = { superscript: 'super', subscript: 'sub' }
const DIRECTIONS: Readonly<Record<string, CellStyle['dir']>> = { 1: 'ltr', 2: 'rtl' }

/**
 * Of checkboxes, for programs that have none: they show the ticks, and their files still tell what the cells are. The last
 * part, which changes nothing, tells them from numbers that somebody shows as ticks.
 */
export const TICKS = '"☑";"☑";"☐";@'
/**
 * Quotes and backslashes are dropped on both sides, so \☑;\☑;\☐;@ matches as well as the quoted
 * form.
 */
const showsTicks = (code: string) => code.replace(/["\\]/g, '') === TICKS.replaceAll('"', '')

/**
 * Quoted texts and the pairs after "_" or "*" come first, so that a backslash within them is
 * passed over unchanged. Only the last alternative fills the group: \k\g is caught as one run and
 * becomes "kg" in quotes, while \- stays as it is.
 */
const SINGLE_SIGNS = /"[^"]*"|[_*].|((?:\\[\p{L}\p{N}\p{Sc}\p{So}])+)/gu

/** A format with its texts in quotes, as this program writes them: LibreOffice turns "£" into \£. */
export const withQuotes = (code: string): string =>
  code.replace(SINGLE_SIGNS, (part, signs?: string) => (signs ? `"${signs.replaceAll('\\', '')}"` : part))

const codeIn = (element: XmlElement | undefined): string => withQuotes(attribute(element, 'formatCode'))

/** The last of the format numbers that every program knows. */
const LAST_BUILT_IN = 49

/**
 * Fonts, fills and borders are read before the formats, which point to them by position. The order
 * of each list must therefore stay that of the file.
 */
export function readStyles(styles: XmlElement | undefined, color: ReadColor): FileStyles {
  const list = (group: string, local: string) => childrenNamed(first(styles, group), local)
  // Number formats go by their own id, not by position.
  const codes = new Map(
    list('numFmts', 'numFmt').map(element => [numberOf(element, 'numFmtId'), codeIn(element)]),
  )
  const fonts = list('fonts', 'font').map(element => fontStyle(element, color))
  const fills = list('fills', 'fill').map(element => fillStyle(element, color))
  const borders = list('borders', 'border').map(element => borderStyle(element, color))
  // A code in the file wins over the built-in one of the same id. An empty code falls through, and
  // an id above 49 that the file doesn't define, such as 170, ends as "General".
  const codeOf = (xf: XmlElement) => {
    const id = numberOf(xf, 'numFmtId') ?? 0
    return codes.get(id) || (id <= LAST_BUILT_IN ? builtIn(id) : undefined) || 'General'
  }
  const formats = list('cellXfs', 'xf').map(xf => {
    const fmt = codeOf(xf)
    const isOfTicks = showsTicks(fmt)
    const isCheckbox = descendants(first(xf, 'extLst'), 'xfComplement').length > 0
    // A number that points past a list spreads undefined, which adds nothing. "General" and the
    // format of ticks are not kept as `fmt`; the latter becomes `check`.
    const style: CellStyle = {
      ...(/^general$/i.test(fmt) || isOfTicks ? {} : { fmt }),
      ...fonts[numberOf(xf, 'fontId') ?? 0],
      ...fills[numberOf(xf, 'fillId') ?? 0],
      ...borders[numberOf(xf, 'borderId') ?? 0],
      ...alignmentStyle(first(xf, 'alignment')),
      ...protectionStyle(first(xf, 'protection')),
      ...((isCheckbox || isOfTicks) && { check: true }),
    }
    // A look without any property becomes undefined, the same as the default look. "h:mm" is a
    // moment but no date, and "yyyy" is both.
    return {
      style: Object.keys(style).length ? style : undefined,
      isDate: holdsDate(fmt),
      isMoment: isDateFormat(fmt),
      isOfTicks: isOfTicks && !isCheckbox,
    }
  })
  const looks = list('dxfs', 'dxf').map(dxf => fileLook(dxf, color))
  return {
    cell: (index = 0) => formats[index]?.style,
    isDate: (index = 0) => formats[index]?.isDate ?? false,
    isMoment: (index = 0) => formats[index]?.isMoment ?? false,
    isOfTicks: (index = 0) => formats[index]?.isOfTicks ?? false,
    look: index => (index === undefined ? undefined : looks[index]),
  }
}

/** Whether a format shows days, months or years: "m" alone may stand for minutes. */
export function holdsDate(code: string): boolean {
  // Quoted texts, escaped signs, brackets and padding go first, since their letters are no date
  // parts: the "d" of [Red]0.00 would count as a day. Only the first section is asked. "mmm" is a
  // date, but "mm:ss" is not, because of its "s".
  const [letters] = code.replace(/"[^"]*"|\\.|\[[^\]]*\]|_.|\*./g, '').split(';')
  return /[dy]/i.test(letters) || (/m/i.test(letters) && !/[hs]/i.test(letters))
}

/**
 * Holds only what differs from the default, so a plain font gives an empty record.
 */
function fontStyle(font: XmlElement, color: ReadColor): CellStyle {
  const style: CellStyle = {}
  const name = attribute(first(font, 'name'), 'val')
  const size = numberOf(first(font, 'sz'), 'val')
  if (name && name !== DEFAULT_FONT) style.font = name
  if (size && size !== DEFAULT_SIZE) style.size = size
  if (isOn(font, 'b')) style.b = true
  if (isOn(font, 'i')) style.i = true
  if (isOn(font, 'strike')) style.strike = true
  const line = first(font, 'u')
  const kind = attribute(line, 'val')
  // An underline element without a kind still underlines; `ul` is added only for the kinds that
  // are not a single plain line.
  if (line && kind !== 'none') style.u = true
  if (kind === 'double' || kind === 'singleAccounting' || kind === 'doubleAccounting') style.ul = kind
  const script = SCRIPTS[attribute(first(font, 'vertAlign'), 'val')]
  if (script) style.script = script
  const ink = color(first(font, 'color'))
  if (ink && ink !== '#000000') style.color = ink
  return style
}

function fillStyle(fill: XmlElement, color: ReadColor): CellStyle {
  const gradient = first(fill, 'gradientFill')
  if (gradient) return gradientStyle(gradient, color)
  const pattern = first(fill, 'patternFill')
  const type = attribute(pattern, 'patternType')
  const ink = color(first(pattern, 'fgColor'))
  // In a solid fill the foreground colour covers the cell. In the patterns below it is the ink,
  // and the background colour becomes the fill.
  if (type === 'solid') return ink ? { fill: ink } : {}
  if (!PATTERNS.has(type)) return {}
  const ground = color(first(pattern, 'bgColor'))
  return {
    pat: { type, ...(ink && { color: ink }) },
    ...(ground && ground !== '#ffffff' && { fill: ground }),
  }
}

/**
 * Only the two outermost stops count, and those between are dropped. The sorting matters, as the
 * file may list them in any order. A stop without a colour counts as white, and a "path" gradient
 * gets angle 0.
 */
function gradientStyle(gradient: XmlElement, color: ReadColor): CellStyle {
  const stops = childrenNamed(gradient, 'stop').sort(
    (a, b) => (numberOf(a, 'position') ?? 0) - (numberOf(b, 'position') ?? 0),
  )
  if (stops.length < 2) return {}
  const colorAt = (i: number) => color(first(stops.at(i), 'color')) ?? '#ffffff'
  const angle = attribute(gradient, 'type') === 'path' ? 0 : (numberOf(gradient, 'degree') ?? 0)
  return { grad: { from: colorAt(0), to: colorAt(-1), angle } }
}

function borderStyle(border: XmlElement, color: ReadColor): CellStyle {
  // Takes the first of the names that has a line, so "start" is asked only when "left" has none.
  // Black is left out as the default.
  const lineOf = (...sides: string[]): BorderLine | undefined => {
    for (const side of sides) {
      const element = first(border, side)
      const style = attribute(element, 'style')
      if (!style || style === 'none') continue
      const ink = color(first(element, 'color'))
      return { style: LINES.has(style) ? style : 'thin', ...(ink && ink !== '#000000' && { color: ink }) }
    }
    return undefined
  }
  // The file has one diagonal line for both directions; the two flags tell which of them show it.
  const diagonal = lineOf('diagonal')
  const lines = {
    bt: lineOf('top'),
    bb: lineOf('bottom'),
    // Newer files name the sides after the direction of reading.
    bl: lineOf('left', 'start'),
    br: lineOf('right', 'end'),
    bd: flag(border, 'diagonalDown') ? diagonal : undefined,
    bu: flag(border, 'diagonalUp') ? diagonal : undefined,
  }
  // Sides without a line must go: a key holding undefined would still be counted by readStyles,
  // and the look would no longer pass as empty.
  return Object.fromEntries(Object.entries(lines).filter(([, line]) => line))
}

function alignmentStyle(alignment: XmlElement | undefined): CellStyle {
  if (!alignment) return {}
  const style: CellStyle = {}
  const across = attribute(alignment, 'horizontal')
  const down = DOWN[attribute(alignment, 'vertical')]
  const direction = DIRECTIONS[attribute(alignment, 'readingOrder')]
  const indent = numberOf(alignment, 'indent')
  const turn = numberOf(alignment, 'textRotation') ?? 0
  if (ACROSS.has(across)) style.ha = across as CellStyle['ha']
  if (down) style.va = down
  if (direction) style.dir = direction
  if (flag(alignment, 'justifyLastLine')) style.jd = true
  if (flag(alignment, 'wrapText')) style.wrap = true
  if (indent) style.indent = indent
  if (flag(alignment, 'shrinkToFit')) style.shrink = true
  // 255 is no angle and is kept as it stands. From 1 to 90 the number is the angle itself, and
  // above 90 it turns the other way: 120 becomes 90 - 120 = -30. Zero and anything else leave
  // `rot` unset.
  if (turn === 255) style.rot = 255
  else if (turn >= 1 && turn <= 180) style.rot = turn > 90 ? 90 - turn : turn
  return style
}

/**
 * Cells are locked unless the file says otherwise, so only the exception is recorded.
 */
const protectionStyle = (protection: XmlElement | undefined): CellStyle => ({
  ...(!flag(protection, 'locked', true) && { unlocked: true }),
  ...(flag(protection, 'hidden') && { hiddenF: true }),
})

const argb = (color: Color | undefined) => (color ? { argb: ARGB(color) } : undefined)

/**
 * Unlike fontStyle, this keeps black and writes false for what is off, once there is a font
 * element at all.
 */
export function fileLook(dxf: XmlElement, color: ReadColor): FileLook {
  const font = first(dxf, 'font')
  const pattern = first(dxf, 'fill', 'patternFill')
  const line = first(font, 'u')
  const code = codeIn(first(dxf, 'numFmt'))
  const look: FileLook = code && !/^general$/i.test(code) ? { numFmt: code } : {}
  if (font) {
    look.font = {
      color: argb(color(first(font, 'color'))),
      bold: isOn(font, 'b'),
      italic: isOn(font, 'i'),
      underline: !!line && attribute(line, 'val') !== 'none',
      strike: isOn(font, 'strike'),
    }
  }
  // A pattern without a type counts too. Whatever its type, it is passed on as solid with both
  // colours.
  if (pattern && attribute(pattern, 'patternType') !== 'none') {
    look.fill = {
      type: 'pattern',
      pattern: 'solid',
      bgColor: argb(color(first(pattern, 'bgColor'))),
      fgColor: argb(color(first(pattern, 'fgColor'))),
    }
  }
  return look
}

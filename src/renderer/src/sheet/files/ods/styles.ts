// OpenDocument styles: the looks of cells, rows, columns and sheets, written and read.

import { attribute, type XmlElement } from '../../../office'
import type { BorderLine, CellStyle } from '../../model/records'
import { tagIfAny } from '../markup'
import { first } from '../xlsx/parts'
import { DEFAULT_FONT, DEFAULT_SIZE } from '../xlsx/styles'
import { formatCode } from './formats'

// Lengths

const PX: Readonly<Record<string, number>> = {
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
  pt: 96 / 72,
  px: 1,
  pc: 16,
}

/**
 * Takes an unsigned number directly followed by a known unit: "2.54cm" gives 96. Percentages,
 * negative lengths and empty text give undefined.
 */
export function pixels(length: string): number | undefined {
  const [, number, unit] = /^([\d.]+)(in|cm|mm|pt|px|pc)$/.exec(length) ?? []
  // The test is on the matched text, not on its number, so "0in" gives 0 and not undefined. A
  // match also guarantees that PX has the unit.
  return number ? Math.round(Number(number) * PX[unit]) : undefined
}

/**
 * Four decimals are enough for whole pixels to survive the way back through pixels: 100 becomes
 * "1.0417in", which is 100.0032 and rounds to 100.
 */
export const inches = (px: number): string => `${Number((px / 96).toFixed(4))}in`

// Cells

const ALIGNMENTS = [
  ['left', 'start'],
  ['center', 'center'],
  ['right', 'end'],
  ['justify', 'justify'],
] as const
/**
 * Keys are the border fields of CellStyle, values the endings of the attributes. Writing and
 * reading both go through this map.
 */
const SIDES = { bt: 'top', bb: 'bottom', bl: 'left', br: 'right' } as const
/** Points, and the word for the line. */
const LINES: Readonly<Record<string, readonly [points: number, kind: string]>> = {
  hair: [0.05, 'solid'],
  thin: [0.75, 'solid'],
  medium: [1.75, 'solid'],
  thick: [2.5, 'solid'],
  double: [2.5, 'double-thin'],
  dotted: [0.75, 'dotted'],
  dashed: [0.75, 'dashed'],
}

/**
 * A thin line without a color becomes "0.75pt solid #000000". Styles that LINES lacks fall back to
 * its medium line if their name begins so, otherwise to the dashed one.
 */
export function borderText({ style, color = '#000000' }: BorderLine): string {
  const [points, kind] = LINES[style] ?? LINES[/^medium/.test(style) ? 'medium' : 'dashed']
  return `${points}pt ${kind} ${color}`
}

/**
 * Expects width, kind and a six-digit color in this order. Other text, such as a bare "none",
 * means no line.
 */
function readBorder(text: string): BorderLine | undefined {
  const [, length, kind, color] = /^([\d.]+\w+) ([\w-]+) (#[\da-f]{6})$/i.exec(text) ?? []
  if (!kind || kind === 'none') return undefined
  // The width goes to pixels by its unit and then to points, as 0.75 points make a pixel: "0.5mm"
  // is about 1.42 points. An unknown unit counts as pixels.
  const points = Number.parseFloat(length) * (PX[length.replace(/[\d.]+/, '')] ?? 1) * 0.75
  // Kinds other than solid are sorted by their word and solid lines by width. The limits of 1 and
  // 2 points lie between the widths in LINES, so the written 0.75, 1.75 and 2.5 come back as thin,
  // medium and thick.
  const style = kind.startsWith('double')
    ? 'double'
    : kind !== 'solid'
      ? kind.includes('dash')
        ? 'dashed'
        : 'dotted'
      : points > 2
        ? 'thick'
        : points > 1
          ? 'medium'
          : 'thin'
  // Black is what borderText assumes without a color, so it is left out here.
  return { style, ...(color.toLowerCase() !== '#000000' && { color: color.toLowerCase() }) }
}

/** Without the number format, which has a style of its own. */
export function cellStyleXml(style: CellStyle): string {
  const { fill, ha, va, wrap, font, size, b, i, color, u, strike, unlocked } = style
  const borders = Object.entries(SIDES).map(([name, side]) => {
    const line = style[name as keyof typeof SIDES]
    return [`fo:border-${side}`, line && borderText(line)]
  })
  // An alignment needs text-align-source "fix" beside it, or a reader may align by the type of the
  // value. Vertical alignments without a counterpart become "automatic", which lookOf reads as
  // none.
  return (
    tagIfAny('style:table-cell-properties', {
      'fo:background-color': fill,
      'style:vertical-align': va && (va === 'top' || va === 'middle' || va === 'bottom' ? va : 'automatic'),
      'fo:wrap-option': wrap && 'wrap',
      'style:cell-protect': unlocked && 'none',
      'style:text-align-source': ha && 'fix',
      ...Object.fromEntries(borders),
    }) +
    tagIfAny('style:paragraph-properties', {
      'fo:text-align': ALIGNMENTS.find(([name]) => name === ha)?.[1],
    }) +
    tagIfAny('style:text-properties', {
      'style:font-name': font,
      'fo:font-family': font,
      'fo:font-size': size && `${size}pt`,
      'fo:font-weight': b && 'bold',
      'fo:font-style': i && 'italic',
      'fo:color': color,
      'style:text-underline-style': u && 'solid',
      'style:text-line-through-style': strike && 'solid',
      // Arabic letters take these in place of the first four.
      'style:font-family-complex': font,
      'style:font-size-complex': size && `${size}pt`,
      'style:font-weight-complex': b && 'bold',
      'style:font-style-complex': i && 'italic',
    })
  )
}

/**
 * Collects what differs from the plain look, so an empty record means a plain style.
 * OdsStyles.cell relies on that.
 */
function lookOf(style: XmlElement, fontOf: (name: string) => string): CellStyle {
  const text = first(style, 'text-properties')
  const cell = first(style, 'table-cell-properties')
  // Undefined for an attribute that is absent, empty or one of the plain values. Case is ignored
  // in the comparison but kept in the result.
  const value = (element: XmlElement | undefined, name: string, ...plain: string[]) => {
    const found = attribute(element, name)
    return found && !plain.includes(found.toLowerCase()) ? found : undefined
  }
  // The family wins over the font's name, which has to be looked up among the declared fonts.
  // Names with spaces may come in single quotes.
  const font = value(text, 'font-family')?.replace(/^'|'$/g, '') ?? fontOf(attribute(text, 'font-name'))
  const size = Number.parseFloat(attribute(text, 'font-size'))
  const across = attribute(first(style, 'paragraph-properties'), 'text-align')
  // Either word of a pair will do, so both "left" and "start" are read as left.
  const ha = ALIGNMENTS.find(pair => pair.some(word => word === across))?.[0]
  const down = value(cell, 'vertical-align', 'automatic', 'bottom')
  // A side's own attribute goes before the shared one. With "none" for the top and a line in
  // "border", the top stays empty, since "none" is text and stops the fallback.
  const borders = Object.entries(SIDES).flatMap(([name, side]) => {
    const line = readBorder(attribute(cell, `border-${side}`) || attribute(cell, 'border'))
    return line ? [[name, line]] : []
  })
  const look: CellStyle = {
    b: attribute(text, 'font-weight') === 'bold' || undefined,
    i: attribute(text, 'font-style') === 'italic' || undefined,
    u: !!value(text, 'text-underline-style', 'none') || undefined,
    strike: !!value(text, 'text-line-through-style', 'none') || undefined,
    color: value(text, 'color', '#000000')?.toLowerCase(),
    font: font && font !== DEFAULT_FONT ? font : undefined,
    size: size > 0 && size !== DEFAULT_SIZE ? size : undefined,
    fill: value(cell, 'background-color', 'transparent')?.toLowerCase(),
    ha,
    va: down === 'top' || down === 'middle' ? down : undefined,
    wrap: attribute(cell, 'wrap-option') === 'wrap' || undefined,
    unlocked: attribute(cell, 'cell-protect') === 'none' || undefined,
    ...Object.fromEntries(borders),
  }
  // Undefined fields have to go: readCell spreads this record over the parent's look, and they
  // would erase what is inherited.
  return Object.fromEntries(Object.entries(look).filter(([, each]) => each !== undefined))
}

// The styles of a file

const DEFAULT_STYLE = 'Default'

/**
 * Elements go in through add, and cell works out looks on demand and keeps them. All styles,
 * formats and fonts must therefore be added before the first call of cell: a look worked out
 * earlier would not notice a parent or format that comes later.
 */
export class OdsStyles {
  /**
   * Keyed by family and name, as in "table-cell ce1", because styles of different families may
   * share a name.
   */
  private readonly styles = new Map<string, XmlElement>()
  private readonly formats = new Map<string, XmlElement>()
  private readonly fonts = new Map<string, string>()
  /**
   * An entry of undefined means a style that was read and found plain, or one still being read.
   * That is why cell asks with has and not by the value.
   */
  private readonly looks = new Map<string, CellStyle | undefined>()
  /** Some looks depend on the cell's value. */
  hasConditions = false

  /**
   * Elements other than fonts and styles are taken for number formats. A later element replaces an
   * earlier one of the same kind and name.
   */
  add(element: XmlElement): void {
    const name = attribute(element, 'name')
    if (element.local === 'font-face')
      this.fonts.set(name, attribute(element, 'font-family').replace(/^'|'$/g, ''))
    else if (element.local === 'style') this.styles.set(`${attribute(element, 'family')} ${name}`, element)
    else this.formats.set(name, element)
  }

  /** The properties of a sheet, a row or a column. */
  properties(
    family: 'table' | 'table-row' | 'table-column',
    name: string | undefined,
  ): XmlElement | undefined {
    return first(this.styles.get(`${family} ${name}`), `${family}-properties`)
  }

  /** Undefined for the plain look. Cells of one style share the record. */
  cell(name: string | undefined): CellStyle | undefined {
    // The default style counts as plain whatever the file says about it.
    if (!name || name === DEFAULT_STYLE) return undefined
    if (!this.looks.has(name)) {
      this.looks.set(name, undefined) // a style may be its own parent
      const look = this.readCell(name)
      // Replaces the placeholder set before reading. An empty look is kept as undefined, so
      // callers needn't check for empty records.
      this.looks.set(name, Object.keys(look).length ? look : undefined)
    }
    return this.looks.get(name)
  }

  /**
   * Later spreads win: the parent's look first, then the style's own, then its number format. A
   * bold parent and an italic child give a cell that is both. The parent comes through cell, so
   * whole chains are followed and each link is kept.
   */
  private readCell(name: string): CellStyle {
    const style = this.styles.get(`table-cell ${name}`)
    if (!style) return {}
    const format = this.formats.get(attribute(style, 'data-style-name'))
    const code = format && formatCode(format, this.formats)
    // Found as styles are read, so hasConditions is meaningful just after the cells have asked for
    // their looks.
    if (first(style, 'map')) this.hasConditions = true
    return {
      ...this.cell(attribute(style, 'parent-style-name')),
      ...lookOf(style, font => this.fonts.get(font) ?? font),
      ...(code && code !== 'General' && { fmt: code }),
    }
  }
}

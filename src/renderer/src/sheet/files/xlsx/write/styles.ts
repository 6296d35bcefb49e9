// The styles part: each look once, with the numbers by which cells, rules and filters point to it.

import { ARGB, type FileLook } from '../../../conditional/fileRules'
import { TABLE_STYLES } from '../../../model/lists/tables'
import type { BorderLine, CellStyle, Color } from '../../../model/records'
import { builtIn } from '../../../model/text/formats'
import { Numbered, onceForAlike, tag, tagIfAny } from '../../markup'
import { DEFAULT_FONT, DEFAULT_SIZE, LINES, PATTERNS, TICKS } from '../styles'
import { OWN_STYLE } from '../tables'
import { checkboxXml } from './checkboxes'
import { SPREADSHEET } from './context'

const FIRST_OWN_FORMAT = 164
/** Built-in formats that are the same in every country. */
const COMMON_FORMATS = new Map([0, 1, 2, 3, 4, 9, 10, 11, 49].map(id => [builtIn(id), id]))

const SCRIPTS = { super: 'superscript', sub: 'subscript' }
const DIRECTIONS = { ltr: 1, rtl: 2 }

const colorXml = (name: string, color: Color) => tag(name, { rgb: ARGB(color) })
const flags = (all: Record<string, unknown>) =>
  Object.keys(all)
    .map(name => (all[name] ? tag(name) : ''))
    .join('')
const ARABIC = /^\[\$[^\]-]*-[^\]]*01\]/

/** Arabic has no short names of days: for ddd, LibreOffice shows single letters. */
const withWholeDays = (code: string): string =>
  ARABIC.test(code) ? code.replace(/"[^"]*"|\\.|d+/gi, part => (/^ddd$/i.test(part) ? 'dddd' : part)) : code

const patternXml = (patternType: string, colors = '') =>
  tag('fill', {}, tag('patternFill', { patternType }, colors))

export function fontXml({ font, size, b, i, u, ul, strike, script, color }: CellStyle): string {
  const parts = [
    flags({ b, i, strike }),
    u ? tag('u', { val: ul }) : '',
    script ? tag('vertAlign', { val: SCRIPTS[script] }) : '',
    tag('sz', { val: size || DEFAULT_SIZE }),
    color ? colorXml('color', color) : '',
    tag('name', { val: font || DEFAULT_FONT }),
  ]
  return tag('font', {}, parts.join(''))
}

export function fillXml({ grad, pat, fill }: CellStyle): string {
  if (grad) {
    const stops = [grad.from, grad.to].map((color, position) =>
      tag('stop', { position }, colorXml('color', color)),
    )
    return tag('fill', {}, tag('gradientFill', { degree: grad.angle }, stops.join('')))
  }
  if (pat && PATTERNS.has(pat.type))
    return patternXml(
      pat.type,
      colorXml('fgColor', pat.color ?? '#000000') + colorXml('bgColor', fill ?? '#ffffff'),
    )
  return fill ? patternXml('solid', colorXml('fgColor', fill)) : patternXml('none')
}

export function borderXml({ bl, br, bt, bb, bd, bu }: CellStyle): string {
  const side = ([name, line]: [string, BorderLine | undefined]) =>
    line
      ? tag(
          name,
          { style: LINES.has(line.style) ? line.style : 'thin' },
          colorXml('color', line.color ?? '#000000'),
        )
      : tag(name)
  const sides = Object.entries({ left: bl, right: br, top: bt, bottom: bb, diagonal: bd ?? bu })
  return tag('border', { diagonalUp: !!bu, diagonalDown: !!bd }, sides.map(side).join(''))
}

export function alignmentXml({ ha, va, wrap, indent, shrink, rot, dir, jd }: CellStyle): string {
  return tagIfAny('alignment', {
    horizontal: ha,
    vertical: va === 'middle' ? 'center' : va,
    textRotation: rot ? Math.round(rot < 0 ? 90 - rot : rot) : undefined,
    wrapText: wrap,
    indent: indent ? Math.round(indent) : undefined,
    justifyLastLine: jd,
    shrinkToFit: shrink,
    readingOrder: dir && DIRECTIONS[dir],
  })
}

export const protectionXml = ({ unlocked, hiddenF }: CellStyle): string =>
  tagIfAny('protection', { locked: unlocked && 0, hidden: hiddenF })

function lookXml({ font, fill, numFmt }: FileLook, numFmtId: number, border = ''): string {
  const color = (name: string, argb?: string) => (argb ? tag(name, { rgb: argb }) : '')
  const letters = font
    ? flags({ b: font.bold, i: font.italic, strike: font.strike, u: font.underline }) +
      color('color', font.color?.argb)
    : ''
  const ground = fill
    ? patternXml('solid', color('fgColor', fill.fgColor?.argb) + color('bgColor', fill.bgColor?.argb))
    : ''
  const format = numFmt ? tag('numFmt', { numFmtId, formatCode: numFmt }) : ''
  return tag('dxf', {}, tagIfAny('font', {}, letters) + format + ground + border)
}

const listXml = (name: string, items: readonly string[]) => tag(name, { count: items.length }, items.join(''))

export const STYLE_LISTS = ['numFmts', 'fonts', 'fills', 'borders', 'cellXfs', 'dxfs', 'tableStyles'] as const
export type StyleList = (typeof STYLE_LISTS)[number]

/** What a file has already: new entries are numbered after its own. */
export interface FileLists {
  counts: Readonly<Record<StyleList, number>>
  /** The numbers of its own formats by their codes, and the last one. */
  formats: ReadonlyMap<string, number>
  lastFormat: number
}

export class StyleWriter {
  private readonly codes = new Numbered()
  private readonly lists = {
    fonts: new Numbered(),
    fills: new Numbered(),
    borders: new Numbered(),
    cellXfs: new Numbered(),
    dxfs: new Numbered(),
  }
  private readonly tables = new Map<string, string>()

  /** The number of a cell's style; 0 is the plain one. */
  readonly cell = onceForAlike((style: CellStyle) => this.number('cellXfs', this.cellXml(style)))

  constructor(private readonly after?: FileLists) {
    if (after) return
    // The first two are fixed by the format.
    for (const type of ['none', 'gray125']) this.number('fills', patternXml(type))
    this.cell({})
  }

  /** The number of an element in one of the lists. */
  number(list: keyof typeof this.lists, xml: string): number {
    return (this.after?.counts[list] ?? 0) + this.lists[list].of(xml)
  }

  /** The number of a look that is laid over a cell's own. */
  look(look: FileLook): number {
    return this.number('dxfs', lookXml(look, this.formatId(look.numFmt)))
  }

  /** The name of this program's own table style, which the file then describes. */
  table(id: string): string {
    const style = TABLE_STYLES.find(each => each.id === id) ?? TABLE_STYLES[0]
    const name = OWN_STYLE + style.id
    if (!this.tables.has(name)) this.tables.set(name, this.tableXml(style, name))
    return name
  }

  private tableXml({ head, band, line, text = '#ffffff' }: (typeof TABLE_STYLES)[number], name: string) {
    const fill = (color: Color): FileLook['fill'] => {
      const argb = { argb: ARGB(color) }
      return { type: 'pattern', pattern: 'solid', fgColor: argb, bgColor: argb }
    }
    const edge = (side: string, style: string, color: Color) => tag(side, { style }, colorXml('color', color))
    const lines = edge('bottom', 'thin', line)
    const parts: [type: string, look: FileLook, lines?: string][] = [
      ['wholeTable', {}, lines + edge('horizontal', 'thin', line)],
      ['headerRow', { font: { bold: true, color: { argb: ARGB(text) } }, fill: fill(head) }, lines],
      ['totalRow', { font: { bold: true }, fill: fill('#ffffff') }, edge('top', 'double', head)],
      ['firstColumn', { font: { bold: true } }],
      ['firstRowStripe', { fill: fill(band) }],
    ]
    const elements = parts.map(([type, look, border = '']) =>
      tag('tableStyleElement', {
        type,
        dxfId: this.number('dxfs', lookXml(look, 0, tagIfAny('border', {}, border))),
      }),
    )
    return tag('tableStyle', { name, pivot: 0, count: parts.length }, elements.join(''))
  }

  formatId(code: string | undefined): number {
    if (!code) return 0
    const known = COMMON_FORMATS.get(code) ?? this.after?.formats.get(code)
    return known ?? this.firstFormat + this.codes.of(withWholeDays(code))
  }

  formatOf = ({ fmt, check }: CellStyle): number => this.formatId(fmt ?? (check ? TICKS : undefined))

  private get firstFormat(): number {
    return Math.max(FIRST_OWN_FORMAT, (this.after?.lastFormat ?? 0) + 1)
  }

  private cellXml(style: CellStyle): string {
    const numFmtId = this.formatOf(style)
    const fontId = this.number('fonts', fontXml(style))
    const fillId = this.number('fills', fillXml(style))
    const borderId = this.number('borders', borderXml(style))
    const alignment = alignmentXml(style)
    const protection = protectionXml(style)
    const applied = {
      applyNumberFormat: !!numFmtId,
      applyFont: !!fontId,
      applyFill: !!fillId,
      applyBorder: !!borderId,
      applyAlignment: !!alignment,
      applyProtection: !!protection,
    }
    const attributes = { numFmtId, fontId, fillId, borderId, xfId: 0, ...applied }
    return tag('xf', attributes, alignment + protection + (style.check ? checkboxXml() : ''))
  }

  /** What is to be written, by the lists that it belongs to. */
  entries(): Record<StyleList, string[]> {
    const { fonts, fills, borders, cellXfs, dxfs } = this.lists
    return {
      numFmts: this.codes.all.map((formatCode, i) =>
        tag('numFmt', { numFmtId: this.firstFormat + i, formatCode }),
      ),
      fonts: fonts.all,
      fills: fills.all,
      borders: borders.all,
      cellXfs: cellXfs.all,
      dxfs: dxfs.all,
      tableStyles: [...this.tables.values()],
    }
  }

  xml(): string {
    const { numFmts, fonts, fills, borders, cellXfs, dxfs, tableStyles } = this.entries()
    const lists = [
      numFmts.length ? listXml('numFmts', numFmts) : '',
      listXml('fonts', fonts),
      listXml('fills', fills),
      listXml('borders', borders),
      listXml('cellStyleXfs', [tag('xf', { numFmtId: 0, fontId: 0, fillId: 0, borderId: 0 })]),
      listXml('cellXfs', cellXfs),
      listXml('cellStyles', [tag('cellStyle', { name: 'Normal', xfId: 0, builtinId: 0 })]),
      listXml('dxfs', dxfs),
      tableStyles.length ? listXml('tableStyles', tableStyles) : '',
    ]
    return tag('styleSheet', { xmlns: SPREADSHEET }, lists.join(''))
  }
}

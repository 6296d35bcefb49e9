// What templates are built from: sheets from grids of entries, palettes, rules, lists and charts.

import { english } from '../../i18n'
import { key, parseRange } from '../model/address'
import { serialOf } from '../model/dates'
import type {
  BookSheetData,
  CellRange,
  CellRecord,
  CellStyle,
  Color,
  CondRule,
  ValidationRule,
} from '../model/records'
import { AMOUNT, SHORT_DATE } from '../model/text/formats'

/** The text of the interface's language. */
export const T = (arabic: string, inEnglish: string): string => (english ? inEnglish : arabic)

/** The same for several Ts, with "|" between them. */
export const Ts = (arabic: string, inEnglish: string): string[] => T(arabic, inEnglish).split('|')

// Styles

export const MONEY: CellStyle = { fmt: AMOUNT }
export const WHOLE: CellStyle = { fmt: '#,##0' }
export const SIGNED: CellStyle = { fmt: `${AMOUNT};[Red]-${AMOUNT}` }
export const PCT: CellStyle = { fmt: '0%' }
export const DATE: CellStyle = { fmt: SHORT_DATE }
export const BOLD: CellStyle = { b: true }
export const CENTER: CellStyle = { ha: 'center' }
export const QUIET: CellStyle = { color: '#5e6b78' }

export const GOOD: CellStyle = { fill: '#c6efce', color: '#006100' }
export const WARN: CellStyle = { fill: '#ffeb9c', color: '#9c5700' }
export const BAD: CellStyle = { fill: '#ffc7ce', color: '#9c0006' }

function boxOf(color: Color): CellStyle {
  const line = { style: 'thin', color }
  return { bt: line, bb: line, bl: line, br: line }
}

/** A cell in which the user is asked to type. */
export const PRACTICE: CellStyle = { fill: '#e2f0e7', ...boxOf('#107c41') }

export const wrap = (style: CellStyle): CellStyle => ({ ...style, wrap: true, va: 'middle' })

function palette(main: Color, soft: Color, line: Color) {
  const box = boxOf(line)
  return {
    main,
    soft,
    line,
    box,
    title: { b: true, size: 20, color: main },
    sub: QUIET,
    head: { ...box, b: true, color: '#ffffff', fill: main, ha: 'center', va: 'middle' } satisfies CellStyle,
    label: { b: true, color: main },
    total: { ...box, b: true, fill: soft },
  }
}
export type TemplatePalette = ReturnType<typeof palette>

export const GREEN = palette('#107c41', '#dcf0e3', '#b7c9bd')
export const TEAL = palette('#0f6e6e', '#dff1f0', '#a9cfcd')
export const BLUE = palette('#2e75b6', '#ddebf7', '#9dc3e6')
export const PURPLE = palette('#6b4fa0', '#ece6f5', '#c9bbe0')
export const ORANGE = palette('#c55a11', '#fbe5d6', '#f4b183')
export const SLATE = palette('#3b4a5a', '#e5eaef', '#b8c2cc')

// Cells

type Typed = string | number

/** A text that begins with "=" is a formula, and the empty text leaves only the style. */
export function cell(typed: Typed, ...styles: (CellStyle | undefined)[]): CellRecord {
  const s: CellStyle = Object.assign({}, ...styles)
  if (typed === '') return { s }
  return String(typed).startsWith('=') ? { f: String(typed), s } : { v: typed, s }
}

/** One style for the whole row, and over it those of its columns. */
export const row = (
  entries: readonly Typed[],
  style: CellStyle,
  columns: readonly (CellStyle | undefined)[] = [],
) => entries.map((typed, c) => cell(typed, style, columns[c]))

/** `count` rows from the one numbered `first`: `make` gets each one's number on the sheet and its place in the block. */
export const block = <Row>(first: number, count: number, make: (n: number, i: number) => Row): Row[] =>
  Array.from({ length: count }, (_, i) => make(first + i, i))

export const cols = (...widths: number[]) => ({ cols: Object.fromEntries(widths.map((w, c) => [c, { w }])) })

/** Pixels across an upright page, and the most that still reads well when it is scaled down to one. */
const PAGE_WIDTH = 655
const WIDEST_UPRIGHT = 800

/** A table that is wider than a page still prints on one. */
function pageFor({ cols = {}, objects }: BookSheetData): BookSheetData {
  const width = Object.values(cols).reduce((sum, { w = 0 }) => sum + w, 0)
  if (objects || width > WIDEST_UPRIGHT) return { page: { fitW: 1, orientation: 'landscape' } }
  return width > PAGE_WIDTH ? { page: { fitW: 1 } } : {}
}

export function sheet(
  name: string,
  grid: readonly (readonly (CellRecord | null)[])[],
  extra: BookSheetData = {},
): BookSheetData {
  const cells: Record<string, CellRecord> = {}
  grid.forEach((entries, r) => {
    entries.forEach((entry, c) => {
      if (entry) cells[key(r, c)] = entry
    })
  })
  return structuredClone({ name, cells, ...(!english && { rtl: true }), ...pageFor(extra), ...extra })
}

/** Today by the computer's calendar, and so many days on, as a serial. */
export function day(offset: number): number {
  const now = new Date()
  return serialOf(now.getFullYear(), now.getMonth(), now.getDate()) + offset
}

export const months = () =>
  Ts(
    'كانون الثاني|شباط|آذار|نيسان|أيار|حزيران|تموز|آب|أيلول|تشرين الأول|تشرين الثاني|كانون الأول',
    'January|February|March|April|May|June|July|August|September|October|November|December',
  )

// What lies beside the cells

export const range = (text: string): CellRange => parseRange(text)!

let rules = 0
const newRule = (cells: string, rest: Omit<CondRule, 'id' | 'range'>): CondRule => ({
  id: `tpl${++rules}`,
  range: range(cells),
  ...rest,
})

export const rule = (cells: string, a: string, style: CellStyle, stop = false) =>
  newRule(cells, { kind: 'formula', a, style, stop })
export const textIs = (cells: string, a: string, style: CellStyle) =>
  newRule(cells, { kind: 'cell', op: 'eq', a, style })
export const bars = (cells: string, color: Color) => newRule(cells, { kind: 'bars', colors: [color] })

export const list = (items: readonly string[], cells: string): ValidationRule => ({
  range: range(cells),
  type: 'list',
  a: items.join(','),
  dropdown: true,
  blank: true,
})

export function chart(type: string, title: string, cells: string, r: number, c: number): BookSheetData {
  const def = { type, title, range: cells, legend: 'bottom' } as const
  return {
    objects: { chart1: { kind: 'chart', anchor: { r, c, dx: 0, dy: 0 }, w: 460, h: 260, chart: def } },
  }
}

// Tables, rows and cells with Word's table options.
import { type Attributes, getStyleProperty } from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import type { Node as PmNode } from '@tiptap/pm/model'
import { attributes, flag, number, readNumber, style, text, unwritten } from './html'

/** One border of a cell: the CSS line style or "none", the width in points, the colour. */
export interface CellBorder {
  s: string
  w?: number
  c?: string
}
export type CellBorders = Partial<Record<'top' | 'bottom' | 'left' | 'right', CellBorder>>

/** Inner distance of a table's cells, in px. */
export interface CellPadding {
  t: number
  b: number
  l: number
  r: number
}

const STANDS_OUT = 16 // px: older programs let a table stand out by the distance in its cells, at both sides
const ENDS_BEFORE = 4 // rounded widths, and no more: labels are to meet their sheet

/** Whether a file has a table end where its line does, both in px. Then it says so (`fit`), and its columns are shares of any line. */
export const fillsLine = (width: number, line: number): boolean =>
  width > line - ENDS_BEFORE && width < line + STANDS_OUT

/** The style sheet's names for them. */
export const PADDING: Record<keyof CellPadding, string> = {
  t: '--cell-pt',
  b: '--cell-pb',
  l: '--cell-pl',
  r: '--cell-pr',
}
const PADDING_SIDES = ['t', 'b', 'l', 'r'] as const

function readPadding(value: string | null): CellPadding | null {
  const sizes = value?.split(' ').map(Number) ?? []
  const isWhole = sizes.length === PADDING_SIDES.length && sizes.every(size => size >= 0 && size < 1000)
  return isWhole ? (Object.fromEntries(PADDING_SIDES.map((side, i) => [side, sizes[i]])) as never) : null
}

const PX_PER_POINT = 1.333

export const isDrawn = ({ s }: CellBorder) => Boolean(s) && s !== 'none'

function lineWidth({ s, w = 1 }: CellBorder): number {
  const width = w * PX_PER_POINT
  return s === 'double' ? Math.max(3, width) : Number(width.toFixed(3))
}

export const borderCss = (border: CellBorder): string =>
  isDrawn(border) ? `${lineWidth(border)}px ${border.s} ${border.c ?? '#000'}` : 'none'

/** The browser draws whole px, and gives each of two cells half of the line between them. */
const halfOf = (border: CellBorder) => (isDrawn(border) ? Math.max(1, Math.floor(lineWidth(border))) / 2 : 0)
const halfLine = ({ left, right }: CellBorders) =>
  left && right ? `--half-line: ${(halfOf(left) + halfOf(right)) / 2}px` : ''

function readBorders(value: string | null): CellBorders | null {
  if (!value) return null
  try {
    const borders = JSON.parse(value)
    return borders && typeof borders === 'object' && !Array.isArray(borders) ? borders : null
  } catch {
    return null // pasted from elsewhere
  }
}

const SIDES = ['top', 'bottom', 'left', 'right']

const bordersStyle = (borders: CellBorders) =>
  Object.entries(borders)
    .filter(([side, border]) => SIDES.includes(side) && border && typeof border === 'object')
    .map(([side, border]) => style(`border-${side}`, borderCss(border)).style)
    .filter(Boolean)
    .join('; ')

export const cellAttributes = {
  ...attributes({
    borderless: flag('data-borderless'),
    heightRule: text('data-height-rule'),
    textDir: text('data-dir'),
    formula: text('data-formula'), // with its format and the result that was written: "=SUM(ABOVE)|0.00|12.50"
  }),
  backgroundColor: {
    default: null,
    // As it was written: the browser would turn every colour into rgb().
    parseHTML: (element: HTMLElement) => getStyleProperty(element, 'background-color') || null,
    renderHTML: (attrs: Record<string, any>) => style('background-color', attrs.backgroundColor),
  },
  cellHeight: {
    default: null,
    parseHTML: (element: HTMLElement) => readNumber(element.getAttribute('data-cell-height')) || null,
    renderHTML: (attrs: Record<string, any>) =>
      attrs.cellHeight
        ? { 'data-cell-height': String(attrs.cellHeight), ...style('height', `${attrs.cellHeight}px`) }
        : {},
  },
  verticalAlign: {
    default: null,
    parseHTML: (element: HTMLElement) => element.style.verticalAlign || null,
    renderHTML: (attrs: Record<string, any>) => style('vertical-align', attrs.verticalAlign),
  },
  // Of a cell that has others than its table.
  cellPad: {
    default: null,
    parseHTML: (element: HTMLElement) => readPadding(element.getAttribute('data-cell-pad')),
    renderHTML: ({ cellPad }: Record<string, any>) =>
      cellPad
        ? {
            'data-cell-pad': PADDING_SIDES.map(side => Number(cellPad[side]) || 0).join(' '),
            style: PADDING_SIDES.map(side => `${PADDING[side]}: ${Number(cellPad[side]) || 0}px`).join('; '),
          }
        : {},
  },
  borders: {
    default: null,
    parseHTML: (element: HTMLElement) => readBorders(element.getAttribute('data-borders')),
    renderHTML: (attrs: Record<string, any>) =>
      attrs.borders
        ? {
            'data-borders': JSON.stringify(attrs.borders),
            style: [bordersStyle(attrs.borders), halfLine(attrs.borders)].filter(Boolean).join('; '),
          }
        : {},
  },
}

const MOST_SPANNED = 1000 // columns, as in web pages

/** A table is laid out cell by cell: one that claims a million columns would hold its window for good. */
const boundedSpans = (own: Attributes = {}): Attributes => ({
  ...own,
  colspan: {
    ...own.colspan,
    validate: (value: unknown) => {
      if (!(Number(value) <= MOST_SPANNED)) throw new RangeError(`a cell over ${value} columns`)
    },
  },
})

export const ShadedCell = TableCell.extend({
  addAttributes() {
    return { ...boundedSpans(this.parent?.()), ...cellAttributes }
  },
})

export const ShadedHeader = TableHeader.extend({
  addAttributes() {
    return { ...boundedSpans(this.parent?.()), ...cellAttributes }
  },
})

/** Web pages say it of a table's head: browsers and Word repeat that on each page. */
const repeated = (key: string) => ({
  ...flag('data-repeat', '1')(key),
  parseHTML: (element: HTMLElement) =>
    element.hasAttribute('data-repeat') || element.parentElement?.localName === 'thead',
})

export const RichRow = TableRow.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      ...attributes({ repeatHeader: repeated, noBreak: flag('data-nobreak', '1') }),
    }
  },
})

/** Whether its first row says what the columns hold. A look shows so by itself; other tables have header cells. */
export const hasHeaderRow = ({ attrs, firstChild }: PmNode): boolean =>
  attrs.tableStyle
    ? attrs.headerRow !== false
    : !!firstChild?.children.every(({ type }) => type.name === 'tableHeader')

/** A styled table writes each flag that is on, so there an absent one is off. */
const onByDefault = (html: string) => (key: string) => ({
  ...flag(html, '1')(key),
  default: true,
  parseHTML: (element: HTMLElement) => element.hasAttribute(html) || !element.hasAttribute('data-tstyle'),
})

export const RichTable = Table.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      ...attributes({
        tableStyle: text('data-tstyle'),
        headerRow: onByDefault('data-head'),
        totalRow: flag('data-total', '1'),
        firstColumn: flag('data-firstc', '1'),
        lastColumn: flag('data-lastc', '1'),
        bandedRows: onByDefault('data-brows'),
        bandedColumns: flag('data-bcols', '1'),
        tableAlign: text('data-talign'),
        tableIndent: number('data-tindent'), // px, at the side where its rows start
        fit: text('data-fit'),
        cellPad: unwritten(),
        labelSheet: flag('data-labels', '1'),
      }),
      // "rtl" or "ltr": where the first column stands. Without it the table's first letter decides.
      dir: {
        default: null,
        parseHTML: (element: HTMLElement) =>
          /^(rtl|ltr)$/.exec(element.getAttribute('dir')?.toLowerCase() ?? '')?.[0] ?? null,
        renderHTML: (attrs: Record<string, any>) => (attrs.dir ? { dir: attrs.dir } : {}),
      },
    }
  },
}).configure({ resizable: true, lastColumnResizable: true })

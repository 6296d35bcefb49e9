// Tables.

import { withoutGaps } from '../../../../../../common/cleaning'
import { textIn, type XmlElement } from '../../../../office'
import {
  type CellLook,
  type Direction,
  inkOn,
  MOST_COLUMNS,
  MOST_ROWS,
  PX_PER_POINT,
  type SlideElement,
  type SlideTable,
  WHITE,
} from '../../../model'
import { cellRoom } from './cellRoom'
import { cellWordsOf, type UsualLetters, usualLetters } from './cellWords'
import { colorIn, opaque, schemeColor } from './colors'
import { fillIn } from './fills'
import type { Frame, Mapping } from './frames'
import { standsOut } from './ground'
import { all, attr, child, children, first, flag, lookUp, type Node, num } from './nodes'
import { ownOf } from './objectProps'
import { plainTextOf } from './paragraphs'
import type { SlideScope } from './scope'

/**
 * LibreOffice drops the direction of a table, and leaves it to the cells. Numbers say nothing of it; where words of both
 * directions are as many, the table begins with its own.
 */
const isRightToLeft = (table: XmlElement) => {
  const worded = all(table, 'p').filter(paragraph => /\p{L}/u.test(all(paragraph, 't').map(textIn).join('')))
  const turned = worded.map(paragraph => !!flag(child(paragraph, 'pPr'), 'rtl'))
  const share = turned.filter(Boolean).length / (turned.length || 1)
  return share === 0.5 ? turned[0] : share > 0.5
}

/** Files do not explain these two: without a colour or a line, and with lines alone. */
const NO_STYLE = '{2D5ABB26-0587-4C30-8999-92F81FD0307C}'
const GRID = '{5940675A-B579-460E-94D1-54222C63F5DA}'
const PLAIN_STYLES = ['', NO_STYLE, GRID]
const STYLES = 'ppt/tableStyles.xml'

const styleOf = (id: string, { source }: SlideScope): Node =>
  all(source.shared(STYLES).root, 'tblStyle').find(each => attr(each, 'styleId') === id)

/** The colour of some of the cells in a style that the file explains. */
function styleColor(style: Node, part: 'firstRow' | 'wholeTbl' | 'band1H', { look }: SlideScope) {
  const cells = child(style, part, 'tcStyle')
  const color = fillIn(child(cells, 'fill'), look)?.color ?? colorIn(child(cells, 'fillRef'), look)
  return color === 'none' ? undefined : color
}

/** Of a table whose rows have no colours. Undefined for the colour of the text. */
function lineOf(table: XmlElement, id: string, style: Node, { look, theme }: SlideScope): string | undefined {
  const lines = [
    ...all(table, 'tcPr').flatMap(cell => ['lnB', 'lnT', 'lnL', 'lnR'].map(side => child(cell, side))),
    ...all(child(style, 'wholeTbl', 'tcStyle', 'tcBdr'), 'ln'),
  ]
  const themes = all(child(style, 'wholeTbl', 'tcStyle', 'tcBdr'), 'lnRef').filter(line => num(line, 'idx'))
  const colors = [...lines.map(line => fillIn(line, look)?.color), ...themes.map(line => colorIn(line, look))]
  const drawn = colors.find(color => color && color !== 'none')
  if (!drawn) return id === GRID ? undefined : 'none'
  return opaque(drawn) === theme.text ? undefined : opaque(drawn)
}

const LINE = 1.2 // of the size of its letters
const CELL_MARGINS = 91_440 // EMU, above and below together
const ALIGNS: Record<string, CellLook['align']> = { l: 'left', ctr: 'center', r: 'right', just: 'justify' }

const OTHER_SIDE: Record<string, CellLook['align']> = { left: 'right', right: 'left' }

/** A cell that does not say its side has that of the file's usual text, whichever way the table runs. */
function alignOf(body: Node, dir: Direction, { template }: SlideScope): CellLook['align'] {
  const [line, usual] = [first(body, 'pPr'), child(template.defaultText, 'lvl1pPr')]
  const own = lookUp(ALIGNS, attr(line, 'algn'))
  if (own) return own
  const side = lookUp(ALIGNS, attr(usual, 'algn')) ?? 'left'
  const isTurned = (flag(line, 'rtl') ?? flag(usual, 'rtl') ?? false) !== (flag(usual, 'rtl') ?? false)
  const shown = isTurned ? (OTHER_SIDE[side] ?? side) : side
  return shown === (dir === 'rtl' ? 'right' : 'left') ? undefined : shown
}

/** What the cell itself says. */
function lookOf(
  cell: XmlElement,
  usual: UsualLetters,
  isBare: boolean,
  dir: Direction,
  scope: SlideScope,
): CellLook {
  const { look, theme } = scope
  const body = child(cell, 'txBody')
  const words = first(body, 'rPr') ?? first(body, 'endParaRPr') // of an empty cell, for what will be typed
  const { text, hasColors, hasWeights } = cellWordsOf(cell, usual, scope) ?? {}
  const fill = fillIn(child(cell, 'tcPr'), look)
  const hasFill = !!fill?.color && fill.color !== 'none'
  const written = hasColors ? undefined : fillIn(words, look)?.color
  const isThemes = isBare && !hasFill && written === theme.text
  const color = isThemes ? undefined : written
  const [cols = 1, rows = 1] = [num(cell, 'gridSpan'), num(cell, 'rowSpan')]
  return withoutGaps<CellLook>({
    fill: fill?.color,
    color: color ? opaque(color) : hasFill ? inkOn(opaque(fill.color!)) : undefined,
    bold: hasWeights ? undefined : flag(words, 'b'),
    align: alignOf(body, dir, scope),
    cols: cols > 1 ? cols : undefined,
    rows: rows > 1 ? rows : undefined,
    text,
  })
}

/** All cells of this program's files have colours, also those that say nothing of their own: it notes their looks. */
function looksOf(
  table: XmlElement,
  usual: UsualLetters,
  room: ReturnType<typeof cellRoom>,
  isBare: boolean,
  dir: Direction,
  scope: SlideScope,
): CellLook[][] | undefined {
  const isMade = scope.carrying.isMade(scope.part.name)
  const looks = children(table, 'tr').map(row =>
    children(row, 'tc').map(cell => {
      const look = lookOf(cell, usual, isBare, dir, scope)
      return { ...(isMade ? withoutGaps<CellLook>({ text: look.text }) : look), ...room.ofCell(cell) }
    }),
  )
  return looks.some(row => row.some(cell => Object.keys(cell).length)) ? looks : undefined
}

/** The looks as this program noted them, with those of single words from the cells themselves. */
export function notedLooks(
  object: XmlElement,
  { looks, header, color: ofFirstCell }: SlideTable,
): Pick<SlideTable, 'looks' | 'color' | 'bare' | 'line'> {
  const own = ownOf(object)
  const line = attr(own, 'line')
  const bare = flag(own, 'bare')
  try {
    const noted: CellLook[][] | null = JSON.parse(attr(own, 'looks') ?? 'null')
    const joined = noted?.map((row, r) => row.map((look, c) => ({ ...look, ...looks?.[r]?.[c] })))
    // The first cell has the table's colour in a header alone, and only where it has none of its own.
    const isTables = header !== false && !noted?.[0]?.[0]?.fill
    const color = attr(own, 'color') ?? (isTables ? ofFirstCell : undefined)
    return { color, ...(bare && { bare }), ...(line && { line }), looks: joined ?? looks }
  } catch {
    return {}
  }
}

export function readTable(table: XmlElement, frame: Frame, scope: SlideScope, mapping: Mapping) {
  const { source, look, theme } = scope
  const properties = child(table, 'tblPr')
  const rows = children(table, 'tr').map(row =>
    children(row, 'tc').map(cell => plainTextOf(child(cell, 'txBody'))),
  )
  if (rows.length > MOST_ROWS || rows.some(row => row.length > MOST_COLUMNS)) source.losses.add('largeTable')
  const named = child(properties, 'tableStyleId')
  const id = named ? textIn(named) : ''
  const style = styleOf(id, scope)
  const isMade = scope.carrying.isMade(scope.part.name)
  const isPlain = !isMade && PLAIN_STYLES.includes(id)
  const isBare = isPlain || (!!style && !styleColor(style, 'wholeTbl', scope))
  const header =
    !isPlain && !!flag(properties, 'firstRow') && (!isBare || !!styleColor(style, 'firstRow', scope))
  const banded =
    !isPlain && !!flag(properties, 'bandRow') && (!isBare || !!styleColor(style, 'band1H', scope))
  const styled = id && !isPlain && (styleColor(style, 'firstRow', scope) ?? schemeColor('accent1', look))
  const own = fillIn(child(table, 'tr', 'tc', 'tcPr'), look)?.color
  const fill = own && own !== 'none' ? own : styled
  const widths = children(child(table, 'tblGrid'), 'gridCol').map(column => num(column, 'w') ?? 0)
  // Some programs leave the frame's size as it was before the rows and columns were made, or give it the height that
  // the words take.
  const w = widths.reduce((sum, width) => sum + width, 0) * mapping.sx
  const usual = usualLetters(table, scope)
  // A row without a height has that of its words.
  const line = (LINE * usual.size * PX_PER_POINT) / mapping.sy + CELL_MARGINS
  const heights = children(table, 'tr').map(row => num(row, 'h') || Math.round(line))
  const h = heights.reduce((sum, height) => sum + height, 0) * mapping.sy
  const room = cellRoom(all(table, 'tc'), scope)
  // Without one, the order of the columns would turn round with the language of the interface.
  const isTurned = flag(properties, 'rtl') ?? (scope.isLibreOffice && isRightToLeft(table))
  const dir = isTurned ? 'rtl' : 'ltr'
  return {
    kind: 'table',
    w: w > frame.w + 1 ? Math.round(w) : frame.w,
    h: Math.abs(h - frame.h) > 1 && h ? Math.round(h) : frame.h,
    ...usual,
    valign: room.valign,
    dir,
    table: {
      rows,
      header: header ? undefined : false,
      banded: banded ? undefined : false,
      // A header's words are white.
      color: fill && fill !== theme.accent && (!header || standsOut(WHITE, fill)) ? opaque(fill) : undefined,
      bare: isBare || undefined,
      line: isBare ? lineOf(table, id, style, scope) : undefined,
      looks: looksOf(table, usual, room, isBare, dir, scope),
      widths: new Set(widths).size > 1 ? widths : undefined,
      heights: new Set(heights).size > 1 ? heights : undefined,
      margins: room.margins,
    },
  } satisfies Partial<SlideElement>
}

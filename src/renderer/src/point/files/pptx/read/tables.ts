// Tables.

import { withoutGaps } from '../../../../../../common/cleaning'
import { textIn, type XmlElement } from '../../../../office'
import {
  type CellLook,
  inkOn,
  MOST_COLUMNS,
  MOST_ROWS,
  type SlideElement,
  type SlideTable,
  WHITE,
} from '../../../model'
import { colorIn, opaque, schemeColor } from './colors'
import { fillIn } from './fills'
import type { Frame, Mapping } from './frames'
import { standsOut } from './ground'
import { all, attr, child, children, first, flag, lookUp, num } from './nodes'
import { ownOf } from './objectProps'
import { plainTextOf } from './paragraphs'
import type { SlideScope } from './scope'

/** LibreOffice drops the direction of a table, and leaves it to the cells. */
const isRightToLeft = (table: XmlElement) => {
  const written = all(table, 'p').filter(paragraph => child(paragraph, 'r'))
  return written.length > 0 && written.every(paragraph => flag(child(paragraph, 'pPr'), 'rtl'))
}

/** Without a colour or a line. One with lines alone gets coloured rows: the tables of a deck have no lines. */
const NO_STYLE = '{2D5ABB26-0587-4C30-8999-92F81FD0307C}'

/** The colour of the header in a style that the file explains. */
function headerOf(id: string, { source, look }: SlideScope): string | undefined {
  const style = all(source.shared(STYLES).root, 'tblStyle').find(each => attr(each, 'styleId') === id)
  const cells = child(style, 'firstRow', 'tcStyle')
  return fillIn(child(cells, 'fill'), look)?.color ?? colorIn(child(cells, 'fillRef'), look)
}

const STYLES = 'ppt/tableStyles.xml'
const ALIGNS: Record<string, CellLook['align']> = { l: 'left', ctr: 'center', r: 'right', just: 'justify' }

/** What the cell itself says. */
function lookOf(cell: XmlElement, { look }: SlideScope): CellLook {
  const words = first(child(cell, 'txBody'), 'rPr')
  const fill = fillIn(child(cell, 'tcPr'), look)
  const color = fillIn(words, look)?.color
  const hasFill = fill?.color && fill.color !== 'none'
  const [cols = 1, rows = 1] = [num(cell, 'gridSpan'), num(cell, 'rowSpan')]
  return withoutGaps<CellLook>({
    fill: fill?.color,
    color: color ? opaque(color) : hasFill ? inkOn(opaque(fill.color!)) : undefined,
    bold: flag(words, 'b'),
    align: lookUp(ALIGNS, attr(first(child(cell, 'txBody'), 'pPr'), 'algn')),
    cols: cols > 1 ? cols : undefined,
    rows: rows > 1 ? rows : undefined,
  })
}

function looksOf(table: XmlElement, scope: SlideScope): CellLook[][] | undefined {
  const looks = children(table, 'tr').map(row => children(row, 'tc').map(cell => lookOf(cell, scope)))
  return looks.some(row => row.some(cell => Object.keys(cell).length)) ? looks : undefined
}

/** As this program noted them: all cells of its files have colours, also those that say nothing of their own. */
export function notedLooks(object: XmlElement): Pick<SlideTable, 'looks' | 'color'> {
  const own = ownOf(object)
  const color = attr(own, 'color')
  try {
    return { ...(color && { color }), looks: JSON.parse(attr(own, 'looks') ?? 'null') ?? undefined }
  } catch {
    return {}
  }
}

export function readTable(table: XmlElement, frame: Frame, scope: SlideScope, mapping: Mapping) {
  const { source, look, fit, theme } = scope
  const properties = child(table, 'tblPr')
  const rows = children(table, 'tr').map(row =>
    children(row, 'tc').map(cell => plainTextOf(child(cell, 'txBody'))),
  )
  if (rows.length > MOST_ROWS || rows.some(row => row.length > MOST_COLUMNS)) source.losses.add('largeTable')
  const looks = scope.carrying.isMade(scope.part.name) ? undefined : looksOf(table, scope)
  const style = child(properties, 'tableStyleId')
  const isPlain = !!style && textIn(style) === NO_STYLE
  const header = !isPlain && !!flag(properties, 'firstRow')
  const styled = style && (headerOf(textIn(style), scope) ?? schemeColor('accent1', look))
  const fill = fillIn(child(table, 'tr', 'tc', 'tcPr'), look)?.color ?? styled
  const widths = children(child(table, 'tblGrid'), 'gridCol').map(column => num(column, 'w') ?? 0)
  // Some programs leave the frame's size as it was before the rows and columns were made, or give it the height that
  // the words take.
  const w = widths.reduce((sum, width) => sum + width, 0) * mapping.sx
  const heights = children(table, 'tr').map(row => num(row, 'h') ?? 0)
  const h = heights.reduce((sum, height) => sum + height, 0) * mapping.sy
  const size = (num(first(table, 'rPr'), 'sz') ?? 1800) / 100
  return {
    kind: 'table',
    w: w > frame.w + 1 ? Math.round(w) : frame.w,
    h: Math.abs(h - frame.h) > 1 && h ? Math.round(h) : frame.h,
    size: Math.round(size * fit.scale * 10) / 10,
    // Without one, the order of the columns would turn round with the language of the interface.
    dir: flag(properties, 'rtl') || (scope.isLibreOffice && isRightToLeft(table)) ? 'rtl' : 'ltr',
    table: {
      rows,
      header: header ? undefined : false,
      banded: !isPlain && flag(properties, 'bandRow') ? undefined : false,
      // A header's words are white.
      color: fill && fill !== theme.accent && (!header || standsOut(WHITE, fill)) ? opaque(fill) : undefined,
      looks,
      widths: new Set(widths).size > 1 ? widths : undefined,
      heights: new Set(heights).size > 1 ? heights : undefined,
    },
  } satisfies Partial<SlideElement>
}

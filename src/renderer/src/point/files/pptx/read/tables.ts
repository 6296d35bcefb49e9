// Tables.

import type { XmlElement } from '../../../../office'
import { MOST_COLUMNS, MOST_ROWS, type SlideElement, WHITE } from '../../../model'
import { opaque, schemeColor } from './colors'
import { fillIn } from './fills'
import type { Frame, Mapping } from './frames'
import { standsOut } from './ground'
import { child, children, first, flag, num } from './nodes'
import { plainTextOf } from './paragraphs'
import type { SlideScope } from './scope'

export function readTable(table: XmlElement, frame: Frame, scope: SlideScope, mapping: Mapping) {
  const { source, look, fit, theme } = scope
  const properties = child(table, 'tblPr')
  const rows = children(table, 'tr').map(row =>
    children(row, 'tc').map(cell => plainTextOf(child(cell, 'txBody'))),
  )
  if (rows.length > MOST_ROWS || rows.some(row => row.length > MOST_COLUMNS)) source.losses.add('largeTable')
  const header = flag(properties, 'firstRow') ?? false
  const styled = child(properties, 'tableStyleId') && schemeColor('accent1', look)
  const fill = fillIn(child(table, 'tr', 'tc', 'tcPr'), look)?.color ?? styled
  const widths = children(child(table, 'tblGrid'), 'gridCol').map(column => num(column, 'w') ?? 0)
  // Some programs leave the frame's size as it was before the rows and columns were made.
  const w = widths.reduce((sum, width) => sum + width, 0) * mapping.sx
  const h = children(table, 'tr').reduce((sum, row) => sum + (num(row, 'h') ?? 0), 0) * mapping.sy
  const size = (num(first(table, 'rPr'), 'sz') ?? 1800) / 100
  return {
    kind: 'table',
    w: w > frame.w + 1 ? Math.round(w) : frame.w,
    h: h > frame.h + 1 ? Math.round(h) : frame.h,
    size: Math.round(size * fit.scale * 10) / 10,
    // Without one, the order of the columns would turn round with the language of the interface.
    dir: flag(properties, 'rtl') ? 'rtl' : 'ltr',
    table: {
      rows,
      header: header ? undefined : false,
      banded: flag(properties, 'bandRow') ? undefined : false,
      // A header's words are white.
      color: fill && fill !== theme.accent && (!header || standsOut(WHITE, fill)) ? opaque(fill) : undefined,
      widths: new Set(widths).size > 1 ? widths : undefined,
    },
  } satisfies Partial<SlideElement>
}

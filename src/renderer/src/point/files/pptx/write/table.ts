// Tables.

import { tag } from '../../../../office'
import { cellText, columnCount, coverOf, joinedCells, sharesOf } from '../../../insert/tables'
import {
  CELL_MARGINS,
  DARK_TEXT,
  inkOn,
  isDark,
  PX_PER_POINT,
  rowTint,
  type SlideElement,
  textOf,
  WHITE,
} from '../../../model'
import type { Identity, SlideContext } from './context'
import { effectsXml, graphicFrame, TABLE } from './objects'
import { emu, hex, NO_FILL, outline, solidFill } from './paint'
import { paragraphsXml, runsRightToLeft } from './text'

/**
 * The format reads a cell's properties in this order, the four lines first and the fill after
 * them, which is why the borders are joined ahead of the paint below.
 */
const SIDES = ['a:lnL', 'a:lnR', 'a:lnT', 'a:lnB']
const ANCHORS = { top: 't', middle: 'ctr', bottom: 'b' }

/**
 * Settles what the whole table shares first (joined cells, borders, shares of width and height,
 * inks), then builds each row from it. An element without a table falls back on the defaults and
 * still gives one empty cell.
 */
export function tableXml(slide: SlideContext, el: SlideElement, identity: Identity): string {
  const { theme } = slide.file
  const {
    rows = [],
    header = true,
    banded = true,
    color,
    bare,
    line = theme.text,
    widths,
    heights,
    looks,
    margins = CELL_MARGINS,
  } = el.table ?? {}
  const joined = joinedCells(looks)
  const borders = SIDES.map(side => outline(bare ? line : WHITE, PX_PER_POINT, side)).join('')
  // At least one column and one row, so that a table without rows still gets a grid; the `[[]]`
  // below supplies its row.
  const columns = Math.max(1, columnCount(rows))
  const shares = sharesOf(widths, columns)
  const rowShares = sharesOf(heights, Math.max(1, rows.length))
  const accent = `#${hex(color, theme.accent)}`
  // Coloured rows are light under every theme.
  const body = { ...el, color: el.color ?? (isDark(theme.text) ? theme.text : DARK_TEXT) }
  const head = { ...el, color: inkOn(accent), bold: true }

  const rowXml = (texts: string[], row: number) => {
    const isHead = header && row === 0
    // Bands start beside the header: rows 1, 3, 5 with one, rows 0, 2, 4 without.
    const isBand = banded && row % 2 === (header ? 1 : 0)
    const isBare = bare && !isHead && !isBand
    const fill = isBare ? NO_FILL : solidFill(isHead ? accent : rowTint(accent, isBand))
    // Goes by the columns and not by the texts, so a row with too few texts is filled up with
    // empty cells.
    const cells = shares.map((_share, col) => {
      const cover = coverOf(joined, row, col)
      // The cell's own fill and spans are taken out, so that what is left in `look` can be laid
      // over the element for its words.
      const { fill: own, cols, rows: span, text: _text, ...look } = looks?.[row]?.[col] ?? {}
      const [marT, marR, marB, marL] = (look.margins ?? margins).map(emu)
      const anchor = ANCHORS[look.valign ?? el.valign ?? 'middle']
      const plain = texts[col] ?? ''
      const words = paragraphsXml(
        slide,
        { ...(isHead ? head : isBare ? el : body), ...look },
        cellText(looks?.[row]?.[col], plain) ?? textOf(plain.split('\n')),
      )
      // Cells under a joined one are still written, but marked. With one joined from row 0, column
      // 0 over two rows and two columns, the cell at 1, 1 gets both marks and the one at 0, 1 only
      // `hMerge`.
      const attributes = {
        gridSpan: cols,
        rowSpan: span,
        hMerge: cover && cover.col < col,
        vMerge: cover && cover.row < row,
      }
      const paint = own ? solidFill(own) : fill
      const text = `<a:txBody><a:bodyPr/><a:lstStyle/>${words}</a:txBody>`
      return tag(
        'a:tc',
        attributes,
        text + tag('a:tcPr', { marL, marR, marT, marB, anchor }, borders + paint),
      )
    })
    return tag('a:tr', { h: emu(el.h * rowShares[row]) }, cells.join(''))
  }

  const table = [
    tag(
      'a:tblPr',
      { rtl: Number(runsRightToLeft(slide, el)), firstRow: header, bandRow: banded },
      effectsXml(el, theme),
    ),
    tag('a:tblGrid', {}, shares.map(share => tag('a:gridCol', { w: emu(el.w * share) })).join('')),
    ...(rows.length ? rows : [[]]).map(rowXml),
  ]
  const isOwn = !!looks || !!color || bare || !!el.rot
  // Words, anchor and margins are left out here because the cells themselves carry them.
  const noted = looks?.map(row =>
    row.map(({ text: _text, valign: _valign, margins: _margins, ...look }) => look),
  )
  const own = isOwn
    ? {
        kind: 'table',
        looks: noted && JSON.stringify(noted),
        ...{ color, bare, line: el.table?.line, rot: el.rot },
      }
    : undefined
  // Other programs have no turned tables: LibreOffice would turn their lines alone, and put a mirrored one elsewhere.
  const upright = { ...el, rot: undefined, flipH: undefined, flipV: undefined }
  return graphicFrame(slide, upright, { ...identity, own }, TABLE, tag('a:tbl', {}, table.join('')))
}

// A table on a slide.
// biome-ignore-all lint/suspicious/noArrayIndexKey: rows and cells are known by their places only

import { type CSSProperties, type ReactNode, use } from 'react'
import { cellText, columnCount, coverOf, joinedCells, sharesOf } from '../../insert'
import { DARK_TEXT, type DeckTheme, inkOn, isDark, rowTint, type SlideElement } from '../../model'
import { cellDirection, deckDir } from '../../text/direction'
import { SlideContext } from './context'
import { textStyle } from './elementLook'
import { RichWords } from './TextLayer'

/**
 * A cell whose `bold` is undefined finds nothing here and so keeps the weight of its row, 700 in a
 * header. An explicit false gives 400, which makes a header cell light again.
 */
const WEIGHTS = new Map<boolean | undefined, number>([
  [true, 700],
  [false, 400],
])

/**
 * The margins go out in the order they are listed: [4, 8, 4, 8] becomes "4px 8px 4px 8px". Without
 * margins the result is undefined, and no padding is set on the cell.
 */
const paddingOf = (margins?: readonly number[]) => margins?.map(margin => `${margin}px`).join(' ')

interface TableViewProps {
  el: SlideElement
  theme: DeckTheme
  /** What a cell shows in place of its text. */
  cell?: (row: number, col: number, text: string) => ReactNode
}

export function TableView({ el, theme, cell }: TableViewProps) {
  const {
    rows = [],
    header = true,
    banded = true,
    color = theme.accent,
    bare,
    line = theme.text,
    widths,
    heights,
    looks,
    margins,
  } = el.table ?? {}
  const dir = deckDir(use(SlideContext))
  const joined = joinedCells(looks)
  const columns = columnCount(rows)
  const shares = sharesOf(widths, columns)
  const rowShares = sharesOf(heights, rows.length)
  // Coloured rows are nearly white under every theme.
  const ink = el.color ?? (isDark(theme.text) ? theme.text : DARK_TEXT)

  // The header is settled first, so it keeps its fill in a bare table too. Below it the bands fall
  // on rows 1, 3, 5; without a header they fall on 0, 2, 4. A bare table paints its bands only and
  // leaves other rows without a background.
  const rowLook = (row: number): CSSProperties => {
    if (header && row === 0) return { background: color, color: inkOn(color), fontWeight: 700 }
    const isBand = banded && row % 2 === (header ? 1 : 0)
    return bare && !isBand ? { color: el.color } : { background: rowTint(color, isBand), color: ink }
  }

  // `cols` is taken out because `textStyle` turns an element with more than one column into a
  // block of newspaper columns, which would break the table's layout.
  return (
    <table className="slide-table" lang={el.lang} style={textStyle({ ...el, cols: undefined }, theme, dir)}>
      <colgroup>
        {shares.map((share, col) => (
          <col key={col} style={{ width: `${100 * share}%` }} />
        ))}
      </colgroup>
      <tbody>
        {rows.map((texts, row) => (
          <tr key={row} style={{ ...rowLook(row), height: `${100 * rowShares[row]}%` }}>
            {shares.map((_share, col) => {
              const text = texts[col] ?? ''
              // This `color` is the cell's own and hides the table's. What is left in `own` is
              // read for `valign`, `margins` and the spans.
              const { fill, color, bold, align, ...own } = looks?.[row]?.[col] ?? {}
              const words = cellText(looks?.[row]?.[col], text)
              // A place covered by a joined cell gets no `td`, since that cell's spans already
              // fill it. One more here would push the rest of the row sideways.
              if (coverOf(joined, row, col)) return null
              // Only a bare table sets a border colour on its cells. 'none' is no CSS colour, so
              // it becomes transparent.
              const borderColor = bare ? (line === 'none' ? 'transparent' : line) : undefined
              const style = {
                background: fill,
                borderColor,
                color,
                fontWeight: WEIGHTS.get(bold),
                textAlign: align,
                verticalAlign: own.valign ?? el.valign,
                padding: paddingOf(own.margins ?? margins),
              }
              return (
                <td key={col} dir={cellDirection(text)} colSpan={own.cols} rowSpan={own.rows} style={style}>
                  {cell?.(row, col, text)}
                  {words ? <RichWords text={words} /> : !cell && (text || <br />)}
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

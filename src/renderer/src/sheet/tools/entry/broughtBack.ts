// Rows and columns that this user has deleted, in which another device has written meanwhile: they stand again, and he is told.

import { isolate, trWith } from '../../../i18n'
import { type OpenListener, rangeSelection } from '../../commands'
import { cellName, unkey } from '../../model/address'
import { type CellRange, MAX_COLS, MAX_ROWS } from '../../model/records'
import { forward, onMove } from '../../model/together/moves'
import type { LineBack } from '../../model/together/placing'
import { titleOf } from './orphanedLine'

const MOST_NAMED = 3

/**
 * `k` is the key of a cell, of which only the coordinate along the axis counts.
 */
function wholeLine({ axis, k }: LineBack): CellRange {
  const [r, c] = unkey(k)
  return axis === 'rows'
    ? { top: r, bottom: r, left: 0, right: MAX_COLS - 1 }
    : { top: 0, bottom: MAX_ROWS - 1, left: c, right: c }
}

export const tellBroughtBack: OpenListener = ctl => {
  const { book } = ctl
  /** Those that the notice shows at a press, and where they are by then. */
  let shown: { sheetId: string; lines: readonly LineBack[] } = { sheetId: '', lines: [] }
  // The notice may be pressed long after it came. Until then its lines follow each insertion and
  // deletion on their sheet, and a line that is deleted again drops out.
  const stop = onMove(book.ydoc, (sheetId, move) => {
    if (sheetId !== shown.sheetId) return
    const lines = shown.lines.flatMap(line => {
      const k = forward(move, line.k)
      return k === null ? [] : [{ ...line, k }]
    })
    shown = { sheetId, lines }
  })
  const show = () => {
    const [first, ...others] = shown.lines.map(wholeLine)
    // Nothing is selected if no line is left or the sheet cannot be shown.
    if (!first || !ctl.showSheet(shown.sheetId)) return
    ctl.select({ ...rangeSelection(first), ...(others.length && { areas: others }) })
  }
  book.onBack = (sheet, lines) => {
    shown = { sheetId: sheet.id, lines }
    // Only the names are cut short: of five lines, three are named and "…" follows, but the button
    // still selects all five. A line without a title goes by its cell's name.
    const names = lines.slice(0, MOST_NAMED).map(({ axis, k }) => {
      const title = titleOf(axis, k, sheet.cells)
      return isolate(title || cellName(...unkey(k)))
    })
    const all = names.join(' · ') + (lines.length > MOST_NAMED ? ' …' : '')
    ctl.toast(trWith('عاد ما حذفته، فقد كُتب فيه على جهاز آخر في هذه الأثناء: {0}', all), {
      label: 'إظهار',
      run: show,
    })
  }
  // Run at closing, so that neither the book nor its document goes on calling a closed controller.
  return () => {
    book.onBack = null
    stop()
  }
}

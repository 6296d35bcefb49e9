// A grid of cells to point at the size of a new table.

import { useState } from 'react'
import { tr } from '../../i18n'

const ROWS = 8
const COLUMNS = 10

/**
 * Row by row and counted from 1: index 13 gives row 2, column 4.
 */
const CELLS = Array.from({ length: ROWS * COLUMNS }, (_, i) => ({
  row: Math.floor(i / COLUMNS) + 1,
  column: (i % COLUMNS) + 1,
}))

interface TablePickerProps {
  /**
   * Rows come first here, while the texts on the cells and under the grid put columns first:
   * `onPick(2, 4)` belongs to "4 × 2".
   */
  onPick: (rows: number, columns: number) => void
  /** Stands above the grid, in place of the line under it. 0 × 0: nothing is pointed at. */
  heading?: (rows: number, columns: number) => string
  /**
   * Without it, a cell is named by its size, columns first.
   */
  cellName?: (row: number, column: number) => string
}

export function TablePicker({ onPick, heading, cellName }: TablePickerProps) {
  // The cell under the pointer or with the focus, or null. Every cell up to its row and column is
  // marked, so row 2, column 3 marks six. Leaving the grid or losing the focus clears it, and
  // `heading` then gets 0 and 0.
  const [size, setSize] = useState<{ row: number; column: number } | null>(null)
  return (
    <div className="table-picker" onMouseLeave={() => setSize(null)}>
      {heading && <p>{heading(size?.row ?? 0, size?.column ?? 0)}</p>}
      <div className="table-grid">
        {CELLS.map(({ row, column }) => (
          <button
            key={`${row} ${column}`}
            type="button"
            aria-label={cellName?.(row, column) ?? `${column} × ${row}`}
            data-ar={`${column} × ${row}`}
            className={size && row <= size.row && column <= size.column ? 'in' : undefined}
            onMouseEnter={() => setSize({ row, column })}
            onFocus={() => setSize({ row, column })}
            onBlur={() => setSize(null)}
            onClick={() => onPick(row, column)}
          />
        ))}
      </div>
      {!heading && (
        <p>{size ? <bdi dir="ltr">{`${size.column} × ${size.row}`}</bdi> : tr('اختر حجم الجدول')}</p>
      )}
    </div>
  )
}

// A grid of cells to point at the size of a new table.

import { type KeyboardEvent, useState } from 'react'
import { tr } from '../../i18n'

const ROWS = 8
const COLUMNS = 10

const CELLS = Array.from({ length: ROWS * COLUMNS }, (_, i) => ({
  row: Math.floor(i / COLUMNS) + 1,
  column: (i % COLUMNS) + 1,
}))

const STEPS: Record<string, number> = { ArrowDown: COLUMNS, ArrowUp: -COLUMNS, ArrowLeft: -1, ArrowRight: 1 }

/** The arrows move among the cells as they stand on screen. */
function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
  const cells = [...event.currentTarget.querySelectorAll('button')]
  const rtl = getComputedStyle(event.currentTarget).direction === 'rtl'
  const step = STEPS[event.key] * (rtl && Math.abs(STEPS[event.key]) === 1 ? -1 : 1)
  if (!step) return
  event.preventDefault()
  cells[cells.indexOf(document.activeElement as HTMLButtonElement) + step]?.focus()
}

interface TablePickerProps {
  onPick: (rows: number, columns: number) => void
  /** Stands above the grid, in place of the line under it. 0 × 0: nothing is pointed at. */
  heading?: (rows: number, columns: number) => string
  cellName?: (row: number, column: number) => string
}

export function TablePicker({ onPick, heading, cellName }: TablePickerProps) {
  const [size, setSize] = useState<{ row: number; column: number } | null>(null)
  return (
    <div className="table-picker" onMouseLeave={() => setSize(null)} onKeyDown={onKeyDown}>
      {heading && <div className="menu-title">{heading(size?.row ?? 0, size?.column ?? 0)}</div>}
      <div className="table-grid">
        {CELLS.map(({ row, column }) => (
          <button
            key={`${row} ${column}`}
            type="button"
            aria-label={cellName?.(row, column) ?? `${row} × ${column}`}
            data-ar={`${row} × ${column}`}
            className={size && row <= size.row && column <= size.column ? 'in' : undefined}
            onMouseEnter={() => setSize({ row, column })}
            onFocus={() => setSize({ row, column })}
            onClick={() => onPick(row, column)}
          />
        ))}
      </div>
      <p hidden={!!heading}>
        {size ? <bdi dir="ltr">{`${size.column} × ${size.row}`}</bdi> : tr('اختر حجم الجدول')}
      </p>
    </div>
  )
}

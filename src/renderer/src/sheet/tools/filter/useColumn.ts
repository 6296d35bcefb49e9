// What the menu of a filter column offers, read in slices.

import { useLayoutEffect, useState } from 'react'
import { useController } from '../../commands'
import { type ColumnColors, columnColors, columnValueSteps } from '../../model/lists/filtering'
import type { CellRange } from '../../model/records'
import { finish, inSlices } from '../../model/slices'

/** Rows whose colours are shown until all are read, so that the menu has its shape from the start. */
const FIRST_ROWS = 1000

/** `values` is null until they are read. They stay as they were then: ticks go by their places. */
export function useColumn(range: CellRange, col: number): { values: string[] | null; colors: ColumnColors } {
  const { sheet, calc } = useController()
  const [list] = useState({ sheet, calc, range, col })
  const [values, setValues] = useState<string[] | null>(null)
  const [colors, setColors] = useState(() =>
    finish(
      columnColors(sheet, calc, { ...range, bottom: Math.min(range.bottom, range.top + FIRST_ROWS) }, col),
    ),
  )
  useLayoutEffect(() => {
    const { sheet, calc, range, col } = list
    const closing = new AbortController()
    const read = async () => {
      setValues(await inSlices(columnValueSteps(sheet, calc, range, col), closing.signal))
      if (range.bottom - range.top <= FIRST_ROWS) return
      const all = await inSlices(columnColors(sheet, calc, range, col), closing.signal)
      if (all) setColors(all)
    }
    void read()
    return () => closing.abort()
  }, [list])
  return { values, colors }
}

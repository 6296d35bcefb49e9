// What the menu of a filter column offers, read in slices.

import { useLayoutEffect, useState } from 'react'
import { useController } from '../../commands'
import { type ColumnColors, columnColors, columnValueSteps } from '../../model/lists/filtering'
import { sameValue } from '../../model/plain'
import type { CellRange } from '../../model/records'
import { finish, inSlices } from '../../model/slices'

/** Rows whose colours are shown until all are read, so that the menu has its shape from the start. */
const FIRST_ROWS = 1000

/** `values` is null until they are read. While the menu is open they follow what others write. */
export function useColumn(range: CellRange, col: number): { values: string[] | null; colors: ColumnColors } {
  const ctl = useController()
  const [list] = useState({ sheet: ctl.sheet, calc: ctl.calc, range, col })
  const [values, setValues] = useState<string[] | null>(null)
  const [colors, setColors] = useState(() => {
    const { sheet, calc } = list
    const bottom = Math.min(range.bottom, range.top + FIRST_ROWS)
    return finish(columnColors(sheet, calc, { ...range, bottom }, col))
  })
  useLayoutEffect(() => {
    const { sheet, calc, col } = list
    const closing = new AbortController()
    const { signal } = closing
    let isReading = false
    let version: number | null = null
    // To its end each time: in a long list somebody may write more often than it can be read.
    const read = async () => {
      if (isReading) return
      isReading = true
      while (version !== ctl.version && !signal.aborted) {
        const isFirst = version === null
        version = ctl.version
        const range = sheet.field('filter')?.range ?? list.range
        const found = await inSlices(columnValueSteps(sheet, calc, range, col), signal)
        if (found) setValues(known => (known && sameValue(known, found) ? known : found))
        if (isFirst && range.bottom - range.top <= FIRST_ROWS) continue
        const all = await inSlices(columnColors(sheet, calc, range, col), signal)
        if (all) setColors(known => (sameValue(known, all) ? known : all))
      }
      isReading = false
    }
    const stop = ctl.subscribe(() => void read())
    void read()
    return () => {
      closing.abort()
      stop()
    }
  }, [ctl, list])
  return { values, colors }
}

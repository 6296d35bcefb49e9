// The column of an open filter menu: where it stands, and what it offers, read in slices.

import { useLayoutEffect, useMemo, useState } from 'react'
import { tellGone, useController, wholeColumn } from '../../commands'
import {
  type ColumnColors,
  type ColumnValues,
  columnColors,
  columnValueSteps,
} from '../../model/lists/filtering'
import { sameValue } from '../../model/plain'
import type { CellRange } from '../../model/records'
import { finish, inSlices } from '../../model/slices'
import { usePinned } from '../picking'

/** Rows whose colours are shown until all are read, so that the menu has its shape from the start. */
const FIRST_ROWS = 1000

export interface ColumnPlace {
  /** Null once others have deleted the column. */
  readonly current: number | null
}

/** Where the column stands by now. What was opened for it closes with it. */
export function useColumnPlace(col: number, onClose: () => void): ColumnPlace {
  const ctl = useController()
  const pinned = usePinned([wholeColumn(col)])
  const place = useMemo(
    () => ({
      get current() {
        return pinned.current[0]?.left ?? null
      },
    }),
    [pinned],
  )
  const isGone = place.current === null
  useLayoutEffect(() => {
    if (!isGone) return
    onClose()
    tellGone(ctl)
  }, [ctl, isGone, onClose])
  return place
}

const areSame = (a: ColumnValues, b: ColumnValues) =>
  sameValue(a.texts, b.texts) && sameValue([...a.others], [...b.others])

/** `values` is null until they are read. While the menu is open they follow what others write, and the column `place`. */
export function useColumn(
  range: CellRange,
  place: ColumnPlace,
): { values: ColumnValues | null; colors: ColumnColors } {
  const ctl = useController()
  const [list] = useState({ sheet: ctl.sheet, calc: ctl.calc, range })
  const [values, setValues] = useState<ColumnValues | null>(null)
  const [colors, setColors] = useState(() => {
    const { sheet, calc } = list
    const bottom = Math.min(range.bottom, range.top + FIRST_ROWS)
    return finish(columnColors(sheet, calc, { ...range, bottom }, place.current ?? range.left))
  })
  useLayoutEffect(() => {
    const { sheet, calc } = list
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
        const col = place.current
        if (col === null) break
        const found = await inSlices(columnValueSteps(sheet, calc, range, col), signal)
        // Of a column that moved meanwhile, half may be those of another.
        if (place.current !== col) continue
        if (found) setValues(known => (known && areSame(known, found) ? known : found))
        if (isFirst && range.bottom - range.top <= FIRST_ROWS) continue
        const all = await inSlices(columnColors(sheet, calc, range, col), signal)
        if (all && place.current === col) setColors(known => (sameValue(known, all) ? known : all))
      }
      isReading = false
    }
    const stop = ctl.subscribe(() => void read())
    void read()
    return () => {
      closing.abort()
      stop()
    }
  }, [ctl, list, place])
  return { values, colors }
}

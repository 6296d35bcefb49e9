// What a slicer and a timeline follow of the workbook.

import { useLayoutEffect, useState } from 'react'
import { useController, useWatch } from '../../commands'
import { overlaps } from '../../model/address'
import { ChangeReader } from '../../model/changeLog'
import { reapplyFilters } from '../../model/lists/filteredRows'
import type { SheetObject, TableDef } from '../../model/records'
import { inSlices } from '../../model/slices'
import { type ColumnReader, chosenTexts, columnTitle, setCriteria, slicedCells } from './slicing'

export interface SlicedColumn {
  table: TableDef
  filter: NonNullable<SheetObject['filter']>
}

export interface Slicing {
  title: string
  chosen: readonly string[]
  pick(texts: string[]): void
}

export function useSlicing({ table, filter: { col, title } }: SlicedColumn): Slicing {
  const ctl = useController()
  const { book, sheet, calc } = ctl
  const shown = useWatch(() => ({
    title: title || columnTitle(sheet, calc, table, col),
    chosen: chosenTexts(sheet, table, col),
  }))
  const pick = (texts: string[]) => {
    if (!ctl.editing.commit('none')) return
    // The entry just committed may have made the table longer.
    const now = sheet.tableAt(table.range.top, table.range.left)?.[1] ?? table
    ctl.apply('autoFilter', () => {
      reapplyFilters(sheet, calc)
      setCriteria(book, sheet, now, col, texts)
    })
  }
  return { ...shown, pick }
}

/** Read in slices, and again only when a cell of the column has changed. Null until the first reading has ended. */
export function useReading<T>({ table, filter: { col } }: SlicedColumn, read: ColumnReader<T>): T | null {
  const ctl = useController()
  const { sheet, calc } = ctl
  const { top, bottom } = slicedCells(table, col)
  const [result, setResult] = useState<T | null>(null)
  useLayoutEffect(() => {
    const cells = { top, bottom, left: col, right: col }
    const changes = new ChangeReader()
    let reading = new AbortController()
    let version = -1
    const follow = () => {
      // A sheet that has just been deleted still has its controls on screen.
      if (version === ctl.version || sheet !== ctl.sheet) return
      version = ctl.version
      if (changes.take(sheet, calc)?.some(part => overlaps(part, cells)) === false) return
      reading.abort()
      reading = new AbortController()
      void inSlices(read(sheet, calc, cells), reading.signal).then(next => next && setResult(next))
    }
    follow()
    const leave = ctl.subscribe(follow)
    return () => {
      leave()
      reading.abort()
    }
  }, [ctl, sheet, calc, top, bottom, col, read])
  return result
}

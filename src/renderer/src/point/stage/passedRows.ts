// Rows of the slide's tables that were the last ones until just now, when others added theirs below.

import { type RefObject, useLayoutEffect, useRef } from 'react'
import * as Y from 'yjs'
import { GLANCE } from '../../lib/lastRow'
import { caretNow, cellAtLetter, type Deck, lettersBeforeCell } from '../model'

interface PassedRow {
  id: string // of the table
  row: number
  /** Its first one. None where nobody had written in the table yet. */
  letter: Y.RelativePosition | null | undefined
  time: number
}

export type PassedRows = RefObject<readonly PassedRow[]>

const rowsOf = (deck: Deck, slideId: string, id: string) => deck.element(slideId, id)?.table?.rows ?? []

export function usePassedRows(deck: Deck, slideId: string): PassedRows {
  const passed = useRef<readonly PassedRow[]>([])
  useLayoutEffect(() => {
    const { ydoc } = deck
    let ends: Omit<PassedRow, 'time'>[] = []
    /** What follows from a change is one with it. */
    let last: Y.Transaction | null = null
    const onBefore = (change: Y.Transaction) => {
      const isFollowing = !!last
      last = change
      if (isFollowing) return
      const tables = change.local ? [] : (deck.slide(slideId)?.els.filter(({ table }) => table) ?? [])
      ends = tables.map(({ id, table }) => {
        const letters = deck.letters(slideId, id)
        const row = table!.rows.length - 1
        const index = lettersBeforeCell(table!.rows, row, 0)
        return { id, row, letter: letters && Y.createRelativePositionFromTypeIndex(letters, index) }
      })
    }
    const onAfter = (change: Y.Transaction) => {
      if (change !== last) return
      last = null
      const time = Date.now()
      const added = ends.filter(({ id, row }) => rowsOf(deck, slideId, id).length - 1 > row)
      if (added.length)
        passed.current = [
          ...passed.current.filter(row => time - row.time < GLANCE),
          ...added.map(end => ({ ...end, time })),
        ]
    }
    ydoc.on('beforeTransaction', onBefore)
    ydoc.on('afterTransaction', onAfter)
    return () => {
      ydoc.off('beforeTransaction', onBefore)
      ydoc.off('afterTransaction', onAfter)
    }
  }, [deck, slideId])
  return passed
}

/** Whether others have just added rows below one that was the last. */
export function wasLast(passed: PassedRows, row: number, deck: Deck, slideId: string, id: string): boolean {
  const letters = deck.letters(slideId, id)
  const rows = rowsOf(deck, slideId, id)
  return passed.current.some(({ letter, time, ...was }) => {
    if (was.id !== id || Date.now() - time >= GLANCE) return false
    const index = letters && letter && caretNow(letters, { letter })
    return row === (typeof index === 'number' ? cellAtLetter(rows, index).row : was.row)
  })
}

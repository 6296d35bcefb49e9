// What an open dialog means goes along when rows and columns come or go under it, here or on another device.

import { useEffect, useRef, useState } from 'react'
import { useController } from '../../commands'
import { shiftReference } from '../../model/positions'
import type { CellRange } from '../../model/records'
import { type Shift, shiftRange } from '../../model/shift'
import { onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'

/** `isOwn` tells whether it is the sheet on which the dialog was opened. */
export function useShifts(follow: (sheet: Sheet, isOwn: boolean, shift: Shift) => void): void {
  const { book, sheet } = useController()
  const [opened] = useState(sheet.id)
  const latest = useRef(follow)
  latest.current = follow
  useEffect(
    () =>
      onMove(book.ydoc, (sheetId, move) => {
        const moved = book.sheet(sheetId)
        if (moved && move.kind === 'shift') latest.current(moved, sheetId === opened, move)
      }),
    [book, opened],
  )
}

/** A reference, or a formula that is one, after rows or columns came or went. */
export function followedText(text: string, ...shifted: [sheet: Sheet, isOwn: boolean, shift: Shift]): string {
  return text.startsWith('=')
    ? `=${shiftReference(text.slice(1), ...shifted)}`
    : shiftReference(text, ...shifted)
}

/** Where blocks of that sheet stand now; what is left of one when all of it was deleted is where it stood. */
export function useFollowedRanges(ranges: readonly CellRange[]): readonly CellRange[] {
  const [followed, setFollowed] = useState(ranges)
  useShifts((_sheet, isOwn, shift) => {
    if (isOwn) setFollowed(now => now.map(range => shiftRange(range, shift) ?? range))
  })
  return followed
}

export const useFollowedRange = (range: CellRange): CellRange => useFollowedRanges([range])[0]

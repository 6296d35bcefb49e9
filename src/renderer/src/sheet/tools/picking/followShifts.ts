// What an open dialog means goes along when rows and columns come or go under it, here or on another device.

import { useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react'
import type { SheetCell } from '../../auditing'
import { followBlocks, followCell, type PinnedBlocks, useController } from '../../commands'
import { shiftedFormula, shiftReference } from '../../model/positions'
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

type Shifted = Parameters<Parameters<typeof useShifts>[0]>

/**
 * What a dialog is at work on, and as it was when that was opened (`seen`): what it then applies is the difference. `follow` has
 * both name the same cells when rows or columns come or go.
 */
export function useFollowedDraft<Draft>(
  start: () => Draft,
  follow: (draft: Draft, ...shifted: Shifted) => Draft,
) {
  const [draft, setDraft] = useState(start)
  const [seen, setSeen] = useState(draft)
  useShifts((...shifted) => {
    for (const set of [setDraft, setSeen]) set(now => follow(now, ...shifted))
  })
  return { draft, setDraft, seen }
}

/** A reference, or a formula that is one, after rows or columns came or went. */
export function followedText(text: string, ...shifted: [sheet: Sheet, isOwn: boolean, shift: Shift]): string {
  return text.startsWith('=')
    ? `=${shiftReference(text.slice(1), ...shifted)}`
    : shiftReference(text, ...shifted)
}

/** What may be a formula or a value; only a formula names cells. */
export const followedFormula = (text: string, sheet: Sheet, isOwn: boolean, shift: Shift): string =>
  text.startsWith('=') ? shiftedFormula(text, sheet, isOwn, shift) : text

/**
 * Cells of any sheet that are remembered while a dialog is open. They are set as a state is; deleted ones leave the list.
 */
export function useCells(first: () => readonly SheetCell[]) {
  const { book } = useController()
  const [cells, setCells] = useState(first)
  useEffect(
    () =>
      onMove(book.ydoc, (sheetId, move) =>
        setCells(now =>
          now.flatMap(cell => {
            if (cell.sheet.id !== sheetId) return cell
            const at = followCell(move, cell)
            return at ? { ...cell, ...at } : []
          }),
        ),
      ),
    [book],
  )
  return [cells, setCells] as const
}

/** Where blocks of that sheet stand, null for one that is gone: it is told at once, and drawn later. */
export function usePinned(blocks: readonly CellRange[]): { readonly current: PinnedBlocks } {
  const { book, sheet } = useController()
  const [opened] = useState(sheet.id)
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const now = useRef<PinnedBlocks>(blocks)
  useLayoutEffect(
    () =>
      onMove(book.ydoc, (sheetId, move) => {
        if (sheetId !== opened) return
        now.current = followBlocks(now.current, move)
        drawAgain()
      }),
    [book, opened],
  )
  return now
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

// How wide columns that follow their contents are for the results in them. Known to this window alone: what a look at a sheet
// shows is no change of the workbook.

import type { ColProps } from './records'
import { shiftIndex } from './shift'
import type { Move } from './together/moves'
import type { Sheet } from './workbook'

type Widths = ReadonlyMap<number, number>

const NONE: Widths = new Map()

const known = new WeakMap<Sheet, Widths>()

export const resultWidths = (sheet: Sheet): Widths => known.get(sheet) ?? NONE

export const followsContents = ({ w, auto, hidden }: ColProps = {}): boolean =>
  !hidden && (w === undefined || !!auto)

export const setResultWidths = (sheet: Sheet, widths: Widths): void =>
  void known.set(sheet, new Map([...resultWidths(sheet), ...widths]))

export function moveResultWidths(sheet: Sheet, move: Move): void {
  if (move.kind === 'order' || move.axis === 'rows') return
  const places = [...resultWidths(sheet)].map(([c, width]) => [shiftIndex(c, move), width] as const)
  known.set(sheet, new Map(places.filter((place): place is [number, number] => place[0] !== null)))
}

// Placing: where a new floating object goes, and how large it is.

import { useState } from 'react'
import { chartKind } from '../../../drawing/charts'
import { offerOrphan } from '../../../lib/orphans'
import { IS_GONE, WAS_DELETED } from '../../../ui'
import { chartAreas, chartWithChanges, guessChart, rangeAround } from '../../charts'
import {
  listRange,
  rangesOf,
  regionHere,
  type SheetController,
  useController,
  visitSheet,
} from '../../commands'
import { cellCount, rangeName } from '../../model/address'
import { layoutOf } from '../../model/layout'
import { blockAt } from '../../model/lists/lists'
import { shiftObject } from '../../model/positions'
import {
  type CellRange,
  type ChartDef,
  MAX_COLS,
  MAX_ROWS,
  type ObjectAnchor,
  type SheetObject,
} from '../../model/records'
import { seenRegion, spilledRegion } from '../../model/spilled'
import { onMove } from '../../model/together/moves'
import { addObject, changeObjects, objectOf, type StackEntry } from '../../objects'
import type { Placed } from '../../objects/anchors'
import { pivotAt, pivotChart } from '../../pivot'
import { useShifts } from '../picking'
import { selectObjects } from './selection'

export type NewObject = Omit<SheetObject, 'anchor'> & { anchor?: ObjectAnchor }

export const CHART_SIZE = { w: 480, h: 288 }

const spilledHere = ({ sheet, calc, sel: { active } }: SheetController): CellRange | null =>
  spilledRegion(sheet, calc, active.r, active.c)

/**
 * The block that PivotTables are made of. A list's totals would count twice: they belong to it only when the user has
 * selected them.
 */
export const dataRange = (ctl: SheetController): string =>
  rangeName(cellCount(ctl.sel.range) === 1 ? (spilledHere(ctl) ?? listRange(ctl)) : regionHere(ctl))

/** What a new chart draws: the PivotTable that the active cell stands in, or all that is selected. */
export function chartHere(ctl: SheetController): Partial<ChartDef> & Pick<ChartDef, 'range'> {
  const { book, calc, sheet, sel } = ctl
  const isCell = cellCount(sel.range) === 1 && !sel.areas?.length
  const pivot = isCell ? pivotAt(sheet, sel.active) : null
  if (pivot?.def.out) return pivotChart(sheet, pivot.def, pivot.def.out)
  const { r, c } = sel.active
  if (isCell)
    return guessChart(book, calc, sheet, rangeName(spilledHere(ctl) ?? rangeAround(book, sheet, calc, r, c)))
  const areas = chartAreas(book, sheet, rangesOf(sel).map(rangeName).join(',')) ?? []
  return guessChart(book, calc, sheet, areas.map(({ range }) => rangeName(range)).join(','))
}

/** Never larger than it was. */
export function fitSize(width: number, height: number, limit = 520): { w: number; h: number } {
  const scale = Math.min(1, limit / Math.max(width, height))
  return { w: Math.max(1, Math.round(width * scale)), h: Math.max(1, Math.round(height * scale)) }
}

function usualAnchor(ctl: SheetController, kind: SheetObject['kind']): ObjectAnchor {
  if (kind !== 'chart' && kind !== 'map') return { ...ctl.sel.active, dx: 4, dy: 4 }
  const { r, c } = ctl.sel.active
  const seen = seenRegion(ctl.sheet, ctl.calc, r, c)
  const { top, right: last } = cellCount(ctl.sel.range) === 1 ? seen : regionHere(ctl)
  // A part of a table may be selected: beside all of it.
  const right = Math.max(last, seen.right, blockAt(ctl.book, ctl.sheet, ctl.calc, r, c).right)
  const anchors = [...(ctl.sheet.peek('objects')?.values() ?? [])].map(({ anchor }) => anchor)
  const at = { r: top, c: Math.min(MAX_COLS - 1, right + 2), dx: 0, dy: 0 }
  // Right on top of another chart it would look as if nothing had been inserted.
  while (at.r < MAX_ROWS - 1 && anchors.some(({ r, c }) => r === at.r && c === at.c)) {
    at.r++
    at.c = Math.min(MAX_COLS - 1, at.c + 1)
  }
  return at
}

/** Scrolls until all of it can be seen, or as much from its corner on as there is room for. */
export function revealObject(ctl: SheetController, { anchor, w, h }: Placed): void {
  const { cols, rows } = layoutOf(ctl.sheet, ctl.filteredOf())
  const { r, c, dx, dy } = anchor
  ctl.reveal(r, c, { r: rows.at(rows.start(r) + dy + h), c: cols.at(cols.start(c) + dx + w) })
}

/** Stores the object on the sheet shown and selects it. No id when protection refuses. */
export function place(ctl: SheetController, object: NewObject, ownId?: string): string | undefined {
  return ctl.apply('objects', () => {
    const anchor = object.anchor ?? usualAnchor(ctl, object.kind)
    const id = addObject(ctl.book, ctl.sheet, { ...object, anchor }, ownId)
    selectObjects(ctl, [id])
    revealObject(ctl, { ...object, anchor })
    return id
  })
}

/** What a dialog is asked about: how it has shown the object, where that stands by now. */
export interface AskedObject {
  id: string
  sheetId: string
  shown: SheetObject
}

export function useAskedObject(asked?: StackEntry): AskedObject | undefined {
  const { sheet } = useController()
  const [sheetId] = useState(sheet.id)
  const [shown, setShown] = useState(asked?.[1])
  useShifts((...shifted) => setShown(now => now && shiftObject(now, ...shifted)))
  return asked && shown && { id: asked[0], sheetId, shown }
}

/** Gives it the answer. Where others have deleted it meanwhile, it comes back at a press, with the answer, on its sheet. */
export function changeAsked(
  ctl: SheetController,
  asked: AskedObject,
  answer: (now: SheetObject) => Partial<SheetObject>,
): void {
  const { book } = ctl
  const { id, sheetId, shown } = asked
  const sheet = book.sheet(sheetId)
  const now = sheet && objectOf(sheet, id)
  if (now) return void ctl.apply('objects', () => changeObjects(book, sheet, [[id, answer(now)]]), sheet)
  let object = { ...shown, ...answer(shown) }
  const letGo = onMove(book.ydoc, (movedId, move) => {
    const moved = book.sheet(movedId)
    if (moved && move.kind === 'shift') object = shiftObject(object, moved, movedId === sheetId, move)
  })
  const offer = () => offerOrphan(book.ydoc, { message: WAS_DELETED, putBack, letGo })
  const putBack = () => {
    if (!book.sheet(sheetId)) ctl.toast(IS_GONE)
    // Its user was told what is in the way.
    else if (!visitSheet(ctl, sheetId)) return void offer()
    else if (objectOf(ctl.sheet, id)) changeAsked(ctl, asked, answer)
    else if (!place(ctl, object, id)) return void offer()
    letGo()
  }
  if (offer()) return
  letGo()
  ctl.toast(IS_GONE)
}

export const chartFields = (chart: ChartDef) =>
  ({ kind: chartKind(chart.type).isMap ? 'map' : 'chart', chart }) as const

/** What a dialog has made of `seen`: a new chart, or changes to the one it was asked about, which others may have changed since. */
export function putChart(ctl: SheetController, seen: ChartDef, made: ChartDef, asked?: AskedObject): void {
  if (!asked) return void place(ctl, { ...chartFields(made), ...CHART_SIZE })
  changeAsked(ctl, asked, now => chartFields(chartWithChanges(seen, now.chart ?? seen, made)))
}

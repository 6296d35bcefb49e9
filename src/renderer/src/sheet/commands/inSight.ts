// Whatever others hide, by hand, as a group or with a filter: the cell in which the user stands stays in his sight until he
// leaves it. So does each to which his keys lead him on, as he knew the sheet before.

import { keepInSight } from '../model/keptInSight'
import { standIn } from '../model/lists/filteredRows'
import type { Axis } from '../model/shift'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'

interface Line {
  at: number
  /** He saw it when he came, or knew it before, and has not hidden it himself. */
  isSeen: boolean
  isHidden: boolean
}

interface Place extends Record<Axis, Line> {
  sheet: Sheet
}

const isHiddenByHand = (sheet: Sheet, axis: Axis, at: number): boolean =>
  !!sheet[axis].get(String(at))?.hidden

export class InSight {
  #place: Place | null = null

  constructor(private readonly ctl: SheetController) {}

  /** Called after every choice of a cell. */
  enter(): void {
    const { editing, sheet, sel, run, calc } = this.ctl
    if (editing.edit) return
    const before = this.#place
    if (before && before.sheet !== sheet) {
      standIn(before.sheet, calc, null)
      keepInSight(before.sheet, { rows: null, cols: null })
    }
    const { r, c } = sel.active
    const isLed = run.isLedUnseeing
    const lineOf = (axis: Axis, at: number): Line => {
      const isHidden = isHiddenByHand(sheet, axis, at)
      const known = before?.sheet === sheet && before[axis].at === at ? before[axis] : null
      return { at, isHidden, isSeen: isLed || (known?.isSeen ?? !isHidden) }
    }
    standIn(sheet, calc, r, isLed)
    this.#keep({ sheet, rows: lineOf('rows', r), cols: lineOf('cols', c) })
  }

  /** Called when rows and columns have moved, and he with them. */
  follow(): void {
    const place = this.#place
    if (!place) return
    standIn(place.sheet, this.ctl.calc, this.#active(place)?.r ?? place.rows.at, true)
    this.look(false)
  }

  /** Called after every change. What he hides himself is hidden. */
  look(isOwn: boolean): void {
    const place = this.#place
    const active = place && this.#active(place)
    if (!active) return
    const { sheet } = place
    if (this.ctl.book.sheet(sheet.id) !== sheet) return
    const lineOf = (axis: Axis, at: number): Line => {
      const { isSeen, isHidden: wasHidden } = place[axis]
      const isHidden = isHiddenByHand(sheet, axis, at)
      return { at, isHidden, isSeen: !isHidden || (isSeen && (wasHidden || !isOwn)) }
    }
    this.#keep({ sheet, rows: lineOf('rows', active.r), cols: lineOf('cols', active.c) })
  }

  /** He hides what is selected, maybe after somebody else. */
  letGo(axis: Axis): void {
    if (this.#place) this.#keep({ ...this.#place, [axis]: { ...this.#place[axis], isSeen: false } })
  }

  #active({ sheet }: Place) {
    const { editing, sheet: shown, sel } = this.ctl
    const { edit } = editing
    if (edit) return edit.sheetId === sheet.id ? edit.sel.active : null
    return shown === sheet ? sel.active : null
  }

  #keep(place: Place): void {
    this.#place = place
    const keptOf = ({ at, isSeen, isHidden }: Line) => (isHidden && isSeen ? at : null)
    keepInSight(place.sheet, { rows: keptOf(place.rows), cols: keptOf(place.cols) })
  }
}

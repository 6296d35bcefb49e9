// The format painter: it takes the looks of an area and lays them, once, over what is selected next.

import {
  isOnOneArea,
  type OpenListener,
  rangesOf,
  type SheetController,
  selectedSize,
  shownParts,
  span,
  toolState,
} from '../../commands'
import { formatLines } from '../../model/lineFormats'
import type { CellRange, CellStyle, CondRule } from '../../model/records'
import { writtenPart } from '../../model/regions'
import { copyColours } from './colours'

/** By rows. */
type Looks = (CellStyle | undefined)[][]

interface Taken {
  styles: Looks
  from: CellRange
  /** The conditional formats of its sheet. */
  rules?: readonly CondRule[]
}

export const painter = toolState<{ taken: Taken | null }>(() => ({ taken: null }))

export function togglePainter(ctl: SheetController): void {
  if (painter.get(ctl).taken) {
    painter.set(ctl, { taken: null })
    return
  }
  if (!isOnOneArea(ctl)) return
  const from = writtenPart(ctl.sheet, ctl.sel.range)
  const { top, left, bottom, right } = from
  const styles = span(top, bottom).map(r => span(left, right).map(c => ctl.sheet.typedCell(r, c)?.s))
  painter.set(ctl, { taken: { styles, from, rules: ctl.sheet.field('cond') } })
}

export function applyPainter(ctl: SheetController): void {
  const { taken } = painter.get(ctl)
  if (!taken) return
  painter.set(ctl, { taken: null })
  const { refusals } = ctl.protection
  ctl.book.needRoom(selectedSize(ctl))
  ctl.book.transact(() => {
    for (const range of rangesOf(ctl.sel)) {
      paint(ctl, range, taken.styles)
      copyColours(ctl, taken.rules, taken.from, range)
    }
  })
  if (ctl.protection.refusals === refusals) ctl.toast('تم نسخ التنسيق')
}

/** Repeats the looks from the first cell of the range on. */
function paint(ctl: SheetController, range: CellRange, styles: Looks): void {
  const { book, sheet } = ctl
  const { top, left } = range
  for (const part of shownParts(ctl, writtenPart(sheet, range))) {
    book.updateCells(sheet, part, (cell, r, c) => {
      const row = styles[(r - top) % styles.length]
      return { ...cell, s: row[(c - left) % row.length] }
    })
  }
  // The last of them stands below what is used, if whole rows or columns were copied.
  const below = styles.at(-1)!
  formatLines(book, sheet, range, (_s, _r, c) => below[(c - left) % below.length])
}

/** Only a release that ends the choice of cells paints: on the way to them, tabs and scroll bars are pressed too. */
export const watchPainter: OpenListener = ctl => {
  let before = ctl.sel
  const onPress = () => {
    before = ctl.sel
  }
  const onRelease = () => {
    if (ctl.cmd.painter && ctl.sel !== before) ctl.cmd.applyPainter()
  }
  window.addEventListener('pointerdown', onPress, true) // before the grid selects
  window.addEventListener('pointerup', onRelease)
  return () => {
    window.removeEventListener('pointerdown', onPress, true)
    window.removeEventListener('pointerup', onRelease)
  }
}

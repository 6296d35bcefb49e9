// The format painter: it takes the looks of the selection and lays them, once, over the next one.

import { type OpenListener, type SheetController, shownParts, span, toolState } from '../../commands'
import { cellCount } from '../../model/address'
import { formatLines } from '../../model/lineFormats'
import type { CellStyle } from '../../model/records'
import { writtenPart } from '../../model/regions'

export const painter = toolState<{ styles: (CellStyle | undefined)[][] | null }>(() => ({ styles: null }))

export const paintedSize = ({ sheet, sel }: SheetController): number =>
  cellCount(writtenPart(sheet, sel.range))

export function togglePainter(ctl: SheetController): void {
  if (painter.get(ctl).styles) {
    painter.set(ctl, { styles: null })
    return
  }
  const { top, left, bottom, right } = writtenPart(ctl.sheet, ctl.sel.range)
  const styles = span(top, bottom).map(r => span(left, right).map(c => ctl.sheet.typedCell(r, c)?.s))
  painter.set(ctl, { styles })
}

export function applyPainter(ctl: SheetController): void {
  const { styles } = painter.get(ctl)
  if (!styles) return
  painter.set(ctl, { styles: null })
  const range = writtenPart(ctl.sheet, ctl.sel.range)
  const { refusals } = ctl.protection
  ctl.book.needRoom(cellCount(range))
  ctl.book.transact(() => {
    for (const part of shownParts(ctl, range)) {
      ctl.book.updateCells(ctl.sheet, part, (cell, r, c) => {
        const row = styles[(r - range.top) % styles.length]
        return { ...cell, s: row[(c - range.left) % row.length] }
      })
    }
    // The last of them stands below what is used, if whole rows or columns were copied.
    const below = styles.at(-1)!
    formatLines(ctl.book, ctl.sheet, ctl.sel.range, (_s, _r, c) => below[(c - range.left) % below.length])
  })
  if (ctl.protection.refusals === refusals) ctl.toast('تم نسخ التنسيق')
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

// Pointing at cells for a field of a dialog: the dialog steps aside while the grid selects as ever, on any sheet.

import { type FieldPick, type FieldWatch, setFramesAside } from '../../../ui'
import { pinSelection, rangesOf, type SheetController, toolState } from '../../commands'
import { absRef, rangeName } from '../../model/address'
import { sheetPrefix } from '../../model/references'
import { onMove } from '../../model/together/moves'
import { followedText } from './followShifts'

interface Picking {
  /** Called with true for the cells that are selected then, with false to leave the field as it was. */
  done: ((isChosen: boolean) => void) | null
  /** Where the dialog was opened. */
  home: string
  /** Whether cells chosen apart are named together. */
  several: boolean
}

export const picking = toolState<Picking>(() => ({ done: null, home: '', several: false }))

export const isPicking = (ctl: SheetController): boolean => !!picking.get(ctl).done

/** What is selected, as the dialog's sheet names it. */
export function pickedReference(ctl: SheetController): string {
  const { sheet, sel } = ctl
  const { home, several } = picking.get(ctl)
  const prefix = sheet.id === home ? '' : sheetPrefix(sheet.name)
  return (several ? rangesOf(sel) : [sel.range]).map(range => prefix + rangeName(range)).join(',')
}

/** Selects the cells that a text names for the dialog's sheet. False where it names none. */
export function selectTyped(ctl: SheetController, text: string): boolean {
  const { home, several } = picking.get(ctl)
  const sheet = ctl.book.sheet(home)
  const texts = several ? text.split(/[,،;]/) : [text]
  const found = sheet ? texts.map(each => ctl.calc.block(each, sheet)) : []
  const [first, ...others] = found
  if (!first || others.some(other => other?.sheet !== first.sheet)) return false
  const { range } = first
  const at = { r: range.top, c: range.left }
  ctl.visitSheet(first.sheet.id)
  if (ctl.sheet !== first.sheet) return false
  ctl.select({ active: at, anchor: at, range, areas: others.flatMap(other => other?.range ?? []) })
  return true
}

/** The reference to the cells that the user selects, or null. With `fixed` a formula that means them everywhere. */
export async function pickCells(
  ctl: SheetController,
  fixed = false,
  several = false,
): Promise<string | null> {
  const { sheet } = ctl
  const pinned = pinSelection(ctl)
  const bringBack = setFramesAside()
  ctl.focusGrid()
  const isChosen = await new Promise<boolean>(done => picking.set(ctl, { done, home: sheet.id, several }))
  const reference = fixed ? absRef(ctl.sheet.name, ctl.sel.range) : pickedReference(ctl)
  picking.set(ctl, { done: null })
  ctl.visitSheet(sheet.id)
  const sel = pinned()
  if (sel) ctl.select(sel, false)
  bringBack()
  return isChosen ? reference : null
}

/** For the box of a form: what it says goes along with the cells that it names. */
export function cellWatch({ book, sheet }: SheetController, follow = followedText): FieldWatch {
  return change =>
    onMove(book.ydoc, (sheetId, move) => {
      const moved = book.sheet(sheetId)
      if (moved && move.kind === 'shift') change(text => follow(text, moved, moved === sheet, move))
    })
}

/** For a box that takes a reference. */
export const cellPick = (ctl: SheetController, fixed = false): FieldPick => ({
  choose: () => pickCells(ctl, fixed),
  watch: cellWatch(ctl),
})

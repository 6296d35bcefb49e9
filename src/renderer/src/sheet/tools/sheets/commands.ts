// Adding, naming, copying, moving, hiding and deleting sheets.

import { english, isolate, trWith } from '../../../i18n'
import {
  commandGroup,
  type KeyBinding,
  type SheetController,
  type TabCommands,
  toolState,
} from '../../commands'
import { deleteSheet, followNewSheet, moveSheet } from '../../model/lists/sheetRuns'
import { renameSheet } from '../../model/positions'
import { sheetNameOf } from '../../model/resultSheets'
import { addSheetCopy, nameForCopy } from '../../model/sheetCopy'
import type { Sheet, Workbook } from '../../model/workbook'

const ONE_MUST_STAY = 'يجب أن يبقى في المصنف ورقة ظاهرة واحدة على الأقل.'

/** The sheet whose name is being typed in its tab. */
export const renaming = toolState<{ id: string | null }>(() => ({ id: null }))

/**
 * Positions in this list are those of the tabs. They differ from placeOf as soon as a hidden sheet
 * stands before the one in question.
 */
export const visibleSheets = (book: Workbook): Sheet[] =>
  book.sheets().filter(sheet => !sheet.field('hidden'))

/** The next sheet in the strip of tabs, or with -1 the one before. */
export function sheetBeside(
  { book, sheet }: Pick<SheetController, 'book' | 'sheet'>,
  by: 1 | -1,
): Sheet | undefined {
  // There is no wrapping round: from the last of three tabs, 1 asks for index 3, and from the
  // first, -1 asks for index -1. Both give undefined.
  const visible = visibleSheets(book)
  return visible[visible.indexOf(sheet) + by]
}

/**
 * Counts hidden sheets too, as the places for adding and moving do. An unknown id gives -1.
 */
export const placeOf = (book: Workbook, id: string): number =>
  book.sheets().findIndex(sheet => sheet.id === id)

/**
 * Counts up from first until no sheet has the name. In a book of three sheets addSheet starts at
 * 4, and if that name is taken it gets 5.
 */
function freeName(book: Workbook, first: number, nameOf: (n: number) => string): string {
  let n = first
  while (book.sheetByName(nameOf(n))) n++
  return nameOf(n)
}

function addSheet(ctl: SheetController): void {
  const { book } = ctl
  const name = freeName(book, book.sheets().length + 1, n => trWith('ورقة{0}', n))
  // One transaction, so the sheet, what follows from it and its direction reach the document as a
  // single change.
  const id = book.transact(() => {
    const made = book.addSheet(name, placeOf(book, ctl.sheet.id) + 1)
    followNewSheet(book, made)
    if (!english) book.setSheet(made, { rtl: true })
    return made
  })
  ctl.goTo(id, 0, 0)
}

function rename(ctl: SheetController, id: string, typed: string): void {
  const { book } = ctl
  const sheet = book.sheet(id)
  const name = sheetNameOf(typed)
  if (!sheet || !name) return
  // Finding the sheet itself counts as free, so confirming an unchanged name raises no message.
  if ((book.sheetByName(name) ?? sheet) === sheet) renameSheet(book, sheet, name)
  else void ctl.dialogs.info('اسم مستخدم', 'هذا الاسم مستخدم لورقة أخرى في المصنف.')
}

/** Before a sheet goes from the strip: shows the one after it, else the one before. False for the last one. */
function leave(ctl: SheetController, sheet: Sheet, refusal: string): boolean {
  const visible = visibleSheets(ctl.book)
  const at = visible.indexOf(sheet)
  // A sheet that is already hidden has no tab and gives -1, so it may go even when a single sheet
  // is visible.
  if (at >= 0 && visible.length < 2) {
    void ctl.dialogs.info(refusal, ONE_MUST_STAY)
    return false
  }
  // Only the sheet on screen needs a replacement. Of A, B and C, leaving B shows C, and leaving C
  // shows B. If the other sheet can't be shown, the answer is false and the caller stops.
  return sheet !== ctl.sheet || ctl.showSheet((visible[at + 1] ?? visible[at - 1]).id)
}

async function removeSheet(ctl: SheetController, id: string): Promise<void> {
  const { book } = ctl
  const sheet = book.sheet(id)
  if (!sheet) return
  // An empty sheet goes without a question; looking for one first key avoids a walk over all its
  // cells. With a single visible sheet the question is skipped, as leave refuses to let that one
  // go.
  if (visibleSheets(book).length > 1 && !sheet.cells.keys().next().done) {
    const question = trWith('ستُحذف الورقة «{0}» وكل ما فيها.', isolate(sheet.name))
    if (!(await ctl.dialogs.confirm('حذف الورقة', question, { submit: 'حذف', danger: true }))) return
  }
  // leave counts the visible sheets afresh, since they may have changed while the question was
  // open, and the deletion happens only after the screen has moved off the sheet.
  ctl.apply('structure', () => leave(ctl, sheet, 'لا يمكن الحذف') && deleteSheet(book, sheet))
}

function duplicateSheet(ctl: SheetController, id: string): void {
  const { book } = ctl
  const sheet = book.sheet(id)
  if (!sheet) return
  // The copy goes right after its original, from place 2 to place 3, and is then shown.
  ctl.showSheet(addSheetCopy(book, sheet, nameForCopy(book, sheet.name), placeOf(book, id) + 1))
}

function moveTab({ book }: SheetController, id: string, to: number): void {
  const sheet = book.sheet(id)
  if (sheet) moveSheet(book, sheet, to)
}

function hideSheet(ctl: SheetController, id: string, hidden: boolean): void {
  const sheet = ctl.book.sheet(id)
  // Hiding first moves the screen to a neighbour; if leave refuses, the sheet stays visible.
  if (!sheet || (hidden && !leave(ctl, sheet, 'لا يمكن الإخفاء'))) return
  // A visible sheet has null here, not false. The field is cleared before the sheet is shown
  // below.
  ctl.book.setSheet(id, { hidden: hidden || null })
  if (!hidden) ctl.showSheet(id)
}

/**
 * Reads the size of Yjs's inner map, which needs no walk over the cells. Keys of deleted cells
 * stay in that map, so the number can be higher than the count of present cells.
 */
const sizeOf = ({ book }: SheetController, id: string) => book.sheet(id)?.cells._map.size ?? 0

/**
 * Commands with commits end the open cell edit before they run; moving, colouring and mirroring a
 * sheet do without it.
 */
export const SHEETS = commandGroup<TabCommands>({
  addSheet: { needs: 'structure', commits: true, run: addSheet },
  startRenaming: { needs: 'structure', commits: true, run: (ctl, id) => renaming.set(ctl, { id }) },
  renameSheet: { needs: 'structure', commits: true, run: rename },
  deleteSheet: { needs: 'structure', commits: true, run: (ctl, id) => void removeSheet(ctl, id) },
  duplicateSheet: { needs: 'structure', commits: true, size: sizeOf, run: duplicateSheet },
  moveSheet: { needs: 'structure', run: moveTab },
  colorSheet: { needs: 'structure', run: ({ book }, id, color) => book.setSheet(id, { color }) },
  hideSheet: { needs: 'structure', commits: true, run: hideSheet },
  mirrorSheet: {
    needs: 'cells',
    // A toggle between true and null, so a sheet that never had the field becomes true at the
    // first run.
    run: ({ book }, id) => book.setSheet(id, { rtl: book.sheet(id)?.field('rtl') ? null : true }),
  },
})

export const SHEET_KEYS: readonly KeyBinding[] = [
  {
    keys: ['Ctrl+PageDown', 'Ctrl+PageUp'],
    ignores: ['Shift'],
    run: (ctl, { key }) => {
      // The binding lists two keys, so whatever isn't PageDown is PageUp. At either end of the
      // strip there is no next sheet and nothing happens.
      const next = sheetBeside(ctl, key === 'PageDown' ? 1 : -1)
      if (next) ctl.showSheet(next.id)
    },
  },
]

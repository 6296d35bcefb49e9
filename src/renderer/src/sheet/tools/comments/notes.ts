// The commands for notes, and which notes this window keeps shown.

import { trWith } from '../../../i18n'
import { authorOf, commandGroup, type OpenListener, type SheetController, toolState } from '../../commands'
import { byPlace, unkey } from '../../model/address'
import { noteCells } from '../../model/notes'
import type { CellKey } from '../../model/records'
import { addMessage } from '../../model/threads'
import { forward, onMove } from '../../model/together/moves'
import type { Sheet } from '../../model/workbook'
import { openComments } from './commands'
import { activeKey } from './state'
import { stepTo } from './stepping'

/**
 * Runs the note commands and keeps, for this window, which notes stay shown. The pins live in
 * `shownNotes` as lists of cell keys by sheet id; toggling changes them by the active cell, and
 * `followPins` rewrites them when cells move. Converting asks first, then turns the notes of one
 * sheet into thread messages within a single transaction, and opens the comments pane if any were
 * converted.
 */
interface NoteCommands {
  readonly hasNote: boolean
  readonly anyNotes: boolean
  readonly notePinned: boolean
  readonly allNotes: boolean
  newNote(): void
  stepNote(forward: boolean): void
  toggleNote(): void
  showAllNotes(): void
  convertNotes(): void
}
declare module '../../commands/contract' {
  interface ReviewCommands extends NoteCommands {}
}

/** `pinnedNotes` goes by the sheets' ids. */
export const shownNotes = toolState(() => ({
  all: false,
  pinnedNotes: new Map() as ReadonlyMap<string, readonly CellKey[]>,
}))

const pinsOf = (ctl: SheetController, sheetId: string) => shownNotes.get(ctl).pinnedNotes.get(sheetId) ?? []

/**
 * Copies the map instead of changing it, so the pins of the other sheets carry over and the state
 * receives a new object.
 */
function setPins(ctl: SheetController, sheetId: string, cells: readonly CellKey[]): void {
  shownNotes.set(ctl, { pinnedNotes: new Map(shownNotes.get(ctl).pinnedNotes).set(sheetId, cells) })
}

function toggleNote(ctl: SheetController): void {
  const cells = new Set(pinsOf(ctl, ctl.sheet.id))
  // `delete` gives false when the cell was not pinned, and only then is it added.
  if (!cells.delete(activeKey(ctl))) cells.add(activeKey(ctl))
  setPins(ctl, ctl.sheet.id, [...cells])
}

/** A note stays pinned when rows come, go or are sorted. */
export const followPins: OpenListener = ctl =>
  onMove(ctl.book.ydoc, (sheetId, move) => {
    const cells = pinsOf(ctl, sheetId)
    if (!cells.length) return
    // A cell that is gone has no new place; the empty array makes `flatMap` drop its pin.
    const moved = cells.flatMap(cell => forward(move, cell) ?? [])
    setPins(ctl, sheetId, moved)
  })

/** How many became comments: a note that the guard keeps in its cell does not. */
function moveIntoThreads(ctl: SheetController, sheet: Sheet): number {
  const signed = { author: authorOf(ctl), at: Date.now() }
  let count = 0
  for (const cell of byPlace(noteCells(sheet))) {
    // The cell is written back without its note, and then read again: if the note is still there,
    // no message is added, or the same words would stand in both places.
    const { note = '', ...rest } = sheet.cells.get(cell)!
    ctl.book.setCell(sheet, ...unkey(cell), rest)
    if (sheet.cells.get(cell)?.note) continue
    addMessage(sheet, cell, { ...signed, text: note }, 'first')
    count++
  }
  // The caller tests this result, so a count of 0 leaves the pane closed.
  return count
}

async function convertNotes(ctl: SheetController): Promise<void> {
  // Taken before the question is asked, so the sheet whose notes were counted is the one
  // converted, even if another is shown by the time of the answer.
  const { book, sheet } = ctl
  const { size } = noteCells(sheet)
  // The count is tested first, so an empty sheet never reaches the protection check.
  if (!size || !ctl.protection.can('objects')) return
  const question = trWith('سيتم تحويل {0} ملاحظة في هذه الورقة إلى تعليقات.', size)
  const isSure = await ctl.dialogs.confirm('تحويل الملاحظات', question, { submit: 'تحويل' })
  if (isSure && ctl.apply('objects', () => book.transact(() => moveIntoThreads(ctl, sheet)), sheet))
    openComments(ctl)
  ctl.returnFocus()
}

export const NOTES = commandGroup<NoteCommands>(
  {
    hasNote: { read: ctl => !!ctl.sheet.cells.get(activeKey(ctl))?.note },
    anyNotes: { read: ({ sheet }) => noteCells(sheet).size > 0 },
    notePinned: { read: ctl => pinsOf(ctl, ctl.sheet.id).includes(activeKey(ctl)) },
    allNotes: { read: ctl => shownNotes.get(ctl).all },
    newNote: { needs: 'objects', run: ({ cmd }) => cmd.note() },
    stepNote: {
      needs: 'cells',
      commits: true,
      // `noteCells` is sorted here because `stepTo` needs the cells by row and then by column.
      run: (ctl, isForward) => stepTo(ctl, byPlace(noteCells(ctl.sheet)), isForward),
    },
    toggleNote: { needs: 'cells', run: toggleNote },
    showAllNotes: { needs: 'cells', run: ctl => shownNotes.set(ctl, { all: !shownNotes.get(ctl).all }) },
    // It asks for "objects" itself: a sheet without notes gives no notice.
    convertNotes: { needs: 'cells', commits: true, run: ctl => void convertNotes(ctl) },
  },
  'review',
)

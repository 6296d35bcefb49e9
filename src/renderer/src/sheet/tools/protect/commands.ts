// The commands of protection.

import { commandGroup, rangesOf, type SheetController, selectedSize, shownParts } from '../../commands'
import { EDIT_RANGES_DIALOG } from './EditRangesDialog'
import { PROTECT_DIALOG } from './ProtectSheetDialog'
import { protectBook, unprotectBook, unprotectSheet } from './protecting'

interface ProtectCommands {
  readonly sheetProtected: boolean
  readonly bookProtected: boolean
  readonly cellLocked: boolean
  /** These two take the protection off where it is on. */
  protectSheet(): void
  protectBook(): void
  editRanges(): void
  lockCell(): void
}
declare module '../../commands/contract' {
  interface ReviewCommands extends ProtectCommands {}
}

/**
 * Hands the focus back once the question is settled. `void` drops the promise, so the command
 * itself returns at once.
 */
const asking = (ctl: SheetController, question: Promise<void>) => void ctl.returnFocusAfter(question)

/**
 * Putting protection on needs the dialog for its options; taking it off needs at most the
 * password, which unprotectSheet asks for.
 */
function toggleSheet(ctl: SheetController): void {
  if (ctl.cmd.review.sheetProtected) asking(ctl, unprotectSheet(ctl, ctl.sheet))
  else ctl.show(PROTECT_DIALOG, ctl.sheet)
}

function lockCell(ctl: SheetController): void {
  // This is the value to write, not the present state: a locked cell reads cellLocked as true, so
  // `unlocked: true` is set. One reading decides for the whole selection, which therefore ends up
  // uniform even if it was mixed.
  const unlocked = ctl.cmd.review.cellLocked
  const { book, sheet, sel } = ctl
  book.transact(() => {
    for (const part of rangesOf(sel).flatMap(range => shownParts(ctl, range)))
      book.styleCells(sheet, part, { unlocked })
  })
  ctl.toast(unlocked ? 'أُلغي تأمين الخلايا: تبقى قابلة للتعديل بعد حماية الورقة' : 'الخلايا مؤمّنة')
}

/**
 * A protection without a password still stores an object, so the `!!` reads report it as on. The
 * toggles rely on these reads to choose their direction.
 */
export const PROTECT = commandGroup<ProtectCommands>(
  {
    sheetProtected: { read: ({ sheet }) => !!sheet.field('protect') },
    bookProtected: { read: ({ book }) => !!book.prop('protectBook') },
    cellLocked: { read: ({ cmd }) => !cmd.style.unlocked },
    protectSheet: { needs: 'cells', commits: true, run: toggleSheet },
    protectBook: {
      needs: 'cells',
      commits: true,
      run: ctl => asking(ctl, ctl.cmd.review.bookProtected ? unprotectBook(ctl) : protectBook(ctl)),
    },
    editRanges: { needs: 'cells', commits: true, run: ctl => ctl.show(EDIT_RANGES_DIALOG) },
    lockCell: { needs: 'never', commits: true, size: selectedSize, run: lockCell },
  },
  'review',
)

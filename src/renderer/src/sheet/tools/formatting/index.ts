// Formatting the selection: styles, merged areas and the format painter.

import {
  commandGroup,
  type FormatCommands,
  isAllShown,
  type KeyBinding,
  type MergeKind,
  rangesOf,
  type SheetController,
  type StyleChange,
  selectedSize,
  shownParts,
  span,
  tellingLosses,
} from '../../commands'
import { expandMerges } from '../../grid'
import { overlaps } from '../../model/address'
import type { CellRange } from '../../model/records'
import { endCopy } from '../clipboard'
import { applyPainter, painter, togglePainter } from './painter'

export { watchPainter } from './painter'

function setStyle(ctl: SheetController, change: StyleChange): unknown {
  const { book, sheet, sel } = ctl
  // A function is applied without being recorded; a change given as plain keys is recorded as a
  // step as well.
  if (typeof change !== 'function') ctl.recordStep({ kind: 'style', change })
  // Cut down to what is shown, so that cells out of sight keep their style.
  const parts = rangesOf(sel).flatMap(range => shownParts(ctl, range))
  return ctl.applyPlanned(
    'cells',
    () => book.styleSteps(sheet, parts, change),
    write => write(),
  )
}

const IN_TABLE = 'لا تُدمج خلايا داخل جدول. حوّل الجدول إلى نطاق أولًا؛ لم يتغير شيء.'

/**
 * A range that touches a table is refused with a message. Merging across works row by row on the
 * parts shown, so it may go ahead where something is hidden; the other kinds need the whole range
 * shown.
 */
function canMerge(ctl: SheetController, kind: MergeKind, range: CellRange): boolean {
  const { sheet } = ctl
  if ([...(sheet.peek('tables')?.values() ?? [])].some(table => overlaps(table.range, range))) {
    void ctl.dialogs.info('جدول موجود', IN_TABLE)
    return false
  }
  return kind === 'across' || isAllShown(ctl, range)
}

/** What a merged area shows is the first cell's: the others lose their contents. */
function merge(ctl: SheetController, kind: MergeKind): void {
  const { book, sheet } = ctl
  const ranges = rangesOf(ctl.sel)
  // Unmerging covers no contents, so it skips the checks and the notice of losses.
  if (kind === 'unmerge') {
    book.transact(() => {
      for (const range of ranges) book.unmerge(sheet, range)
    })
    return
  }
  // All ranges are checked before anything changes: one refusal stops the whole command, and
  // `every` asks no further after it.
  if (!ranges.every(range => canMerge(ctl, kind, range))) return
  // The cells whose contents survive. For B2:D4 that is B2 alone, or B2:B4 when merging across,
  // since each row then keeps its own first cell.
  const kept = ranges.map(({ top, left, bottom }) => ({
    ...{ top, left, right: left },
    bottom: kind === 'across' ? bottom : top,
  }))
  tellingLosses(ctl, sheet, kept, () =>
    book.transact(() => {
      for (const range of ranges) mergeRange(ctl, kind, range)
    }),
  )
  // The active cell may be covered now.
  const [main, ...areas] = kind === 'across' ? ranges : ranges.map(range => expandMerges(sheet, range))
  ctl.selectRange(main, areas)
}

function mergeRange(ctl: SheetController, kind: MergeKind, range: CellRange): void {
  const { book, sheet } = ctl
  // Each row shown becomes a merged area of its own: a block of rows 2 to 4 gives three.
  if (kind === 'across') {
    for (const block of shownParts(ctl, book.clip(sheet, range)))
      book.mergeEach(
        sheet,
        block,
        span(block.top, block.bottom).map(r => ({ ...block, top: r, bottom: r })),
      )
    return
  }
  const { top, left } = range
  book.merge(sheet, range)
  // The first cell is what the merged area shows, so centring that one is enough.
  if (kind === 'center') book.styleCells(sheet, { top, left, bottom: top, right: left }, { ha: 'center' })
}

export const FORMATTING = commandGroup<FormatCommands>({
  painter: { read: ctl => !!painter.get(ctl).taken },
  setStyle: { needs: 'cells', run: setStyle },
  merge: { needs: 'formatCells', commits: true, size: selectedSize, run: merge },
  togglePainter: { needs: 'cells', run: togglePainter },
  applyPainter: { needs: 'cells', size: selectedSize, run: applyPainter },
})

const TOGGLES = { 'Ctrl+B': 'b', 'Ctrl+I': 'i', 'Ctrl+U': 'u' } as const

export const FORMAT_KEYS: readonly KeyBinding[] = [
  ...Object.entries(TOGGLES).map(
    ([chord, field]): KeyBinding => ({
      keys: [chord],
      ignores: ['Shift'],
      // The reverse of the style that `cmd` reports now goes to the entire selection, so a mixed
      // one ends up all on or all off.
      run: ({ cmd }) => cmd.setStyle({ [field]: !cmd.style[field] }),
    }),
  ),
  {
    keys: ['Escape'],
    ignores: ['Ctrl', 'Alt', 'Shift'],
    // Escape gives up both the copied cells and the looks that the painter holds. `endCopy` is not
    // awaited, so the painter is cleared without waiting for it.
    run: ctl => {
      void endCopy(ctl)
      painter.set(ctl, { taken: null })
    },
  },
]

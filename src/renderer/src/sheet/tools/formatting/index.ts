// Formatting the selection: styles, merged areas and the format painter.

import {
  clippedRange,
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
import { applyPainter, paintedSize, painter, togglePainter } from './painter'

export { watchPainter } from './painter'

function setStyle(ctl: SheetController, change: StyleChange): unknown {
  const { book, sheet, sel } = ctl
  if (typeof change !== 'function') ctl.recordStep({ kind: 'style', change })
  const parts = rangesOf(sel).flatMap(range => shownParts(ctl, range))
  return ctl.applyPlanned(
    'cells',
    () => book.styleSteps(sheet, parts, change),
    write => write(),
  )
}

const IN_TABLE = 'لا تُدمج خلايا داخل جدول. حوّل الجدول إلى نطاق أولًا؛ لم يتغير شيء.'

function canMerge(ctl: SheetController, kind: MergeKind): boolean {
  const { sheet } = ctl
  const { range } = ctl.sel
  if ([...(sheet.peek('tables')?.values() ?? [])].some(table => overlaps(table.range, range))) {
    void ctl.dialogs.info('جدول موجود', IN_TABLE)
    return false
  }
  return kind === 'across' || isAllShown(ctl, range)
}

/** What the merged area shows is the first cell's: the others lose their contents. */
function merge(ctl: SheetController, kind: MergeKind): void {
  if (kind !== 'unmerge' && !canMerge(ctl, kind)) return
  const { top, left, bottom } = ctl.sel.range
  const kept = { top, left, bottom: kind === 'across' ? bottom : top, right: left }
  tellingLosses(ctl, ctl.sheet, kept, () => mergeSelection(ctl, kind))
}

function mergeSelection(ctl: SheetController, kind: MergeKind): void {
  const { book, sheet } = ctl
  const { range } = ctl.sel
  if (kind === 'unmerge') {
    book.unmerge(sheet, range)
    return
  }
  if (kind === 'across') {
    for (const block of shownParts(ctl, clippedRange(ctl)))
      book.mergeEach(
        sheet,
        block,
        span(block.top, block.bottom).map(r => ({ ...block, top: r, bottom: r })),
      )
    ctl.selectRange(range)
    return
  }
  const { top, left } = range
  book.transact(() => {
    book.merge(sheet, range)
    if (kind === 'center') book.styleCells(sheet, { top, left, bottom: top, right: left }, { ha: 'center' })
  })
  // The active cell may be covered now.
  ctl.selectRange(expandMerges(sheet, range))
}

export const FORMATTING = commandGroup<FormatCommands>({
  painter: { read: ctl => !!painter.get(ctl).styles },
  setStyle: { needs: 'cells', run: setStyle },
  merge: { needs: 'formatCells', commits: true, size: selectedSize, run: merge },
  togglePainter: { needs: 'cells', run: togglePainter },
  applyPainter: { needs: 'cells', size: paintedSize, run: applyPainter },
})

const TOGGLES = { 'Ctrl+B': 'b', 'Ctrl+I': 'i', 'Ctrl+U': 'u' } as const

export const FORMAT_KEYS: readonly KeyBinding[] = [
  ...Object.entries(TOGGLES).map(
    ([chord, field]): KeyBinding => ({
      keys: [chord],
      ignores: ['Shift'],
      run: ({ cmd }) => cmd.setStyle({ [field]: !cmd.style[field] }),
    }),
  ),
  {
    keys: ['Escape'],
    ignores: ['Ctrl', 'Alt', 'Shift'],
    run: ctl => {
      ctl.set({ clip: null })
      painter.set(ctl, { styles: null })
    },
  },
]

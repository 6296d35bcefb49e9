// How the sheet is shown: zoom, formulas, the formula bar, frozen panes and the split window.

import {
  clippedRange,
  commandGroup,
  type DisplayCommands,
  type FreezeKind,
  type KeyBinding,
  type SheetController,
} from '../../commands'
import { layoutOf } from '../../model/layout'

export { SPLIT, SPLIT_BAR, type Split, splitState } from './split'
export { ZoomControl } from './ZoomControl'

/**
 * NaN and infinite factors are dropped and leave the zoom as it is. Others are held between 0.1
 * and 4, so 5 becomes 4 and 0 becomes 0.1.
 */
function setZoom(ctl: SheetController, factor: number): void {
  if (Number.isFinite(factor)) ctl.set({ zoom: Math.min(4, Math.max(0.1, factor)) })
}

function zoomToSelection(ctl: SheetController): void {
  const area = ctl.area?.getBoundingClientRect()
  // Without a measured area there is nothing to fit the selection into.
  if (!area?.width || !area.height) return
  const { top, left, bottom, right } = clippedRange(ctl)
  const layout = layoutOf(ctl.sheet, ctl.filtered)
  // The start of the column after the last one is the selection's far edge. The floor of 1 keeps
  // the divisions below from dividing by zero when the selected lines take no space.
  const width = Math.max(1, layout.colX(right + 1) - layout.colX(left))
  const height = Math.max(1, layout.rowY(bottom + 1) - layout.rowY(top))
  // The smaller ratio wins, so that both directions fit. In an area of 1060 by 640, a selection of
  // 500 by 400 gives 2 and 1.5, and the zoom becomes 1.5.
  setZoom(ctl, Math.min((area.width - 60) / width, (area.height - 40) / height))
  // The far corner first, so that the near one ends up at the view's start.
  ctl.reveal(bottom, right)
  requestAnimationFrame(() => ctl.reveal(top, left))
}

/** Whether frozen lines leave room in the window for others to scroll. */
function leavesRoom({ area, sheet, filtered, state: { zoom } }: SheetController, rows: number, cols: number) {
  const window = area?.getBoundingClientRect()
  // A window that cannot be measured does not stand in the way of freezing.
  if (!window?.width || !window.height) return true
  const layout = layoutOf(sheet, filtered)
  // At least 80 px of height and 120 px of width must stay free. Rows of 300 px at zoom 2 take
  // 600, which passes in a window 700 high (620) but not in one of 680 (600).
  return layout.rowY(rows) * zoom < window.height - 80 && layout.colX(cols) * zoom < window.width - 120
}

function freeze(ctl: SheetController, kind: FreezeKind): void {
  const { book, sheet, sel } = ctl
  // For 'panes' the active cell becomes the first one that scrolls: C5 freezes 4 rows and 2
  // columns. At A1 this gives 0 and 0, the same as 'none'.
  const [rows, cols] = { none: [0, 0], row: [1, 0], col: [0, 1], panes: [sel.active.r, sel.active.c] }[kind]
  if (kind === 'panes' && !leavesRoom(ctl, rows, cols)) {
    const words =
      'ما فوق الخلية المحددة وما قبلها يملأ النافذة، فلا يبقى مكان لتمرير غيره. حدّد خلية أقرب إلى بداية الورقة.'
    void ctl.dialogs.info('تجميد الأجزاء', words)
    return
  }
  const { grid, state } = ctl
  const layout = layoutOf(sheet, ctl.filtered)
  const sizeOf = (r = 0, c = 0) => [layout.colX(c) * state.zoom, layout.rowY(r) * state.zoom]
  // The old size has to be read before setSheet overwrites the two fields; the difference between
  // old and new corrects the scroll position at the end.
  const [oldWidth, oldHeight] = sizeOf(sheet.field('freezeRows'), sheet.field('freezeCols'))
  const [width, height] = sizeOf(rows, cols)
  // Zero is stored as null, so an unfrozen sheet holds no count.
  book.setSheet(sheet.id, { freezeRows: rows || null, freezeCols: cols || null })
  // The scroll position counts from the end of the frozen part: what was in sight beyond it stays there.
  const scroll = grid?.scrollPos()
  // With nothing frozen and a scroll of 300, freezing 200 px of columns scrolls to 100: 200 + 100
  // is still 300, so the same column comes first after the frozen part.
  if (scroll) grid?.scrollTo(scroll.x + oldWidth - width, scroll.y + oldHeight - height)
}

/**
 * The group has no name, so its commands sit directly on cmd, as in cmd.setZoom. The read entries
 * look at the state each time they are asked.
 */
export const DISPLAY = commandGroup<DisplayCommands>({
  zoom: { read: ctl => ctl.state.zoom },
  showFormulas: { read: ctl => ctl.state.showFormulas },
  formulaBar: { read: ctl => ctl.state.formulaBar },
  setZoom: { needs: 'cells', run: setZoom },
  zoomToSelection: { needs: 'cells', run: zoomToSelection },
  toggleFormulas: { needs: 'cells', run: ctl => ctl.set({ showFormulas: !ctl.state.showFormulas }) },
  toggleFormulaBar: {
    needs: 'cells',
    commits: true,
    run: ctl => ctl.set({ formulaBar: !ctl.state.formulaBar }),
  },
  freeze: { needs: 'cells', run: freeze },
})

export const DISPLAY_KEYS: readonly KeyBinding[] = [
  { keys: ['Ctrl+`'], ignores: ['Shift'], run: ({ cmd }) => cmd.toggleFormulas() },
]

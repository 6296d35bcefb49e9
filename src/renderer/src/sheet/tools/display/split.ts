// The split window: bands above and beside the main pane that scroll on their own.

import { commandGroup, type SheetController, type SplitCommands, toolState } from '../../commands'
import { HEADER_H, type ScrollPosition } from '../../grid'

/** In px; 0 for no band. */
export interface Split {
  /** The height of the top band. */
  h: number
  /** The width of the band at the sheet's start side. */
  w: number
}

export const SPLIT_BAR = 6

/** `from`: where the panes stand when the split begins, the bands at `bands` and the main pane at `main`. */
export const splitState = toolState<{
  split: Split | null
  from: { bands: ScrollPosition; main: ScrollPosition } | null
}>(() => ({ split: null, from: null }))

/** At the active cell; in the middle where that lies too near an edge. */
function startSplit(ctl: SheetController): void {
  const { grid, area, state } = ctl
  if (!grid || !area || ctl.covered) return
  const { width, height } = area.getBoundingClientRect()
  const { r, c } = ctl.sel.active
  const box = grid.cellBox(r, c)
  const header = HEADER_H * state.zoom
  const within = (at: number, least: number, most: number, whole: number) =>
    Math.round(at < least || at > most || (!r && !c) ? whole / 2 : at)
  const start = ctl.sheet.field('rtl') ? width - box.x - box.w : box.x
  const h = r || !c ? within(box.y, header + 20, height - 60, height) : 0
  const w = c || !r ? within(start, 80, width - 80, width) : 0
  const bands = grid.scrollPos()
  const main = { x: bands.x, y: h ? bands.y + h - header : bands.y }
  splitState.set(ctl, { split: { h, w }, from: { bands, main } })
}

export const SPLIT = commandGroup<SplitCommands>(
  {
    split: { read: ctl => !!splitState.get(ctl).split },
    toggleSplit: {
      needs: 'cells',
      run: ctl => (splitState.get(ctl).split ? splitState.set(ctl, { split: null }) : startSplit(ctl)),
    },
  },
  'view',
)

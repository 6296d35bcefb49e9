// The commands on views, panes and windows.

import { bridge, type WindowArrangement } from '../../../../../bridge'
import {
  type ColorMode,
  type Controller,
  storeGrid,
  storeViewDir,
  VIEW_TAB,
  type ViewId,
} from '../../commands'
import type { Direction } from '../../model'
import type { GridPrefs } from '../../stage/snapping'
import { keptZoom } from '../../stage/zoom'
import { GRID_DIALOG } from './GridGuidesDialog'

/**
 * Reads and changes how the editor is shown: tab, pane, view, zoom, grid, colours and windows. The
 * getters read the controller's state afresh, so callers see the current values, and the setters
 * write through `controller.set`. Changing the view or the colour mode may move the open tab along
 * with it. Grid settings and view direction are also stored beyond the state, while window
 * commands go over the bridge and do nothing without one.
 */
export interface ViewCommands {
  readonly tab: string
  readonly panel: string | null
  readonly view: ViewId
  /** Null: the slide fits the window, at the scale `fitZoom`. */
  readonly zoom: number | null
  readonly fitZoom: number
  readonly grid: GridPrefs
  readonly viewDir: Direction
  readonly colorMode: ColorMode
  readonly notesOpen: boolean
  readonly movingSplit: boolean
  setTab(tab: string): void
  /** Closes the pane when it is the one shown. */
  showPanel(panel: string): void
  setView(view: ViewId): void
  setZoom(zoom: number | null): void
  setGrid(patch: Partial<GridPrefs>): void
  gridDialog(): void
  setViewDir(dir: Direction): void
  setColorMode(mode: ColorMode): void
  toggleNotes(): void
  moveSplit(): void
  newWindow(): void
  arrangeWindows(how: WindowArrangement): void
}

declare module '../../commands/contract' {
  interface PointCommands extends ViewCommands {}
}

/**
 * The names of the tabs that belong to the colour modes; `setColorMode` compares the open tab with
 * them by label.
 */
export const COLOR_TABS = { color: '', gray: 'تدرج الرمادي', bw: 'أبيض وأسود' }

const report = (error: unknown) => console.error('[windows]', error)

function setView(controller: Controller, view: ViewId): void {
  const { lists, state, deck } = controller
  const entry = lists.views.find(({ id }) => id === view)
  // An unknown view, or the one already shown, changes nothing, so the selection survives.
  if (!entry || view === state.view) return
  // The master must exist before the state switches to its view.
  if (view === 'master') deck.ensureMaster()
  const onMasterTab = lists.views.some(({ master, label }) => master && label === state.tab)
  // A master view opens its own tab. Leaving one goes back to the View tab if a master's tab was
  // open; otherwise the tab stays.
  const tab = entry.master ? entry.label : onMasterTab ? VIEW_TAB : state.tab
  // Selection and open box go in the same step, since they belong to the view that is being left.
  controller.set({ view, tab, selected: [], editingId: null })
}

/**
 * A mode with a tab name opens that tab. Without one, an open mode tab gives way to the View tab,
 * and another tab stays open.
 */
function setColorMode(controller: Controller, colorMode: ColorMode): void {
  const { tab } = controller.state
  const onModeTab = Object.values(COLOR_TABS).includes(tab)
  controller.set({ colorMode, tab: COLOR_TABS[colorMode] || (onModeTab ? VIEW_TAB : tab) })
}

export const viewCommands = (controller: Controller): ViewCommands => ({
  get tab() {
    const { tab, tabBefore } = controller.state
    // Only an explicit false from `shown` counts as gone; a tab without that function stays.
    const isGone = controller.lists.tabs.some(
      ({ label, shown }) => label === tab && shown?.(controller.cmd) === false,
    )
    // The state isn't changed, so the tab is back as soon as it is shown again.
    return isGone ? tabBefore : tab
  },
  get panel() {
    return controller.state.panel
  },
  get view() {
    return controller.state.view
  },
  get zoom() {
    return controller.state.zoom
  },
  // With a fitted width of 480 and a stage 960 wide, the scale is 0.5.
  get fitZoom() {
    return controller.state.fitWidth / controller.stage.w
  },
  get grid() {
    return controller.state.grid
  },
  get viewDir() {
    return controller.state.viewDir
  },
  get colorMode() {
    return controller.state.colorMode
  },
  get notesOpen() {
    return controller.state.notesOpen
  },
  get movingSplit() {
    return controller.state.movingSplit
  },
  setTab: tab => controller.set({ tab }),
  showPanel: panel => controller.set({ panel: panel === controller.state.panel ? null : panel }),
  setView: view => setView(controller, view),
  // Both null and 0 mean fitting the window; other values pass through `keptZoom` first.
  setZoom: zoom => controller.set({ zoom: zoom ? keptZoom(zoom) : null }),
  setGrid(patch) {
    controller.set({ grid: { ...controller.state.grid, ...patch } })
    // Stored after `set`, so that what is kept is the merged grid and not only the patch.
    storeGrid(controller.state.grid)
  },
  gridDialog: () => controller.openDialog(GRID_DIALOG),
  setViewDir(viewDir) {
    controller.set({ viewDir })
    storeViewDir(viewDir)
  },
  setColorMode: mode => setColorMode(controller, mode),
  toggleNotes: () => controller.set({ notesOpen: !controller.state.notesOpen }),
  moveSplit() {
    controller.set({ movingSplit: !controller.state.movingSplit })
    // Reads the state after the switch, so the hint comes when moving starts and not when it ends.
    if (controller.state.movingSplit) controller.host.toast('استخدم الأسهم لنقل الفاصل، ثم Enter')
  },
  // Passes the document's id along with the request for a new window, and logs a failure instead
  // of throwing it.
  newWindow: () => void bridge?.openApp('point', controller.host.docId).catch(report),
  arrangeWindows: how => void bridge?.windows.arrange(how).catch(report),
})

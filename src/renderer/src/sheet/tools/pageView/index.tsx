// The views of a workbook: Normal, Page Break Preview and Page Layout.

import { Btn, CheckBox, Group, Icon } from '../../../ui'
import {
  commandGroup,
  type GridAddition,
  type SheetController,
  type SheetViewMode,
  useCommands,
  useWatch,
} from '../../commands'
import { splitState } from '../display'
import { PageLayoutView } from './PageLayoutView'
import { rulerState } from './ruler'

/**
 * Lists the views, defines the commands that switch between them and draws the buttons for them. A
 * button calls `setMode`, which stores `viewMode` in the controller's state; the buttons read it
 * back through the `mode` command to show which is active. The ruler's flag lives in `rulerState`,
 * which the Page Layout view reads as well.
 */
const MODES = [
  { mode: 'normal', label: 'عادي', icon: 'gridlines' },
  { mode: 'breaks', label: 'معاينة فاصل الصفحات', icon: 'page-break' },
  { mode: 'layout', label: 'تخطيط الصفحة', icon: 'print-layout' },
] as const

type Mode = (typeof MODES)[number]['mode']

interface ModeCommands {
  readonly mode: Mode
  readonly ruler: boolean
  setMode(mode: Mode): void
  toggleRuler(): void
}

/**
 * Merges these commands into the shared interface, which is what gives `view.setMode` and the
 * others their types. The path must keep naming the module that declares `ViewCommands`.
 */
declare module '../../commands/contract' {
  interface ViewCommands extends ModeCommands {}
}

/**
 * Page Layout drops a split of the window, and going back does not restore it. The active cell is
 * revealed only after the mode is set, so that the request reaches the new view.
 */
function setMode(ctl: SheetController, viewMode: Mode): void {
  if (viewMode === 'layout') splitState.set(ctl, { split: null })
  ctl.set({ viewMode })
  ctl.reveal(ctl.sel.active.r, ctl.sel.active.c)
  ctl.focusGrid()
}

export const VIEW_MODES = commandGroup<ModeCommands>(
  {
    mode: { read: ({ state }) => state.viewMode as Mode },
    ruler: { read: ctl => rulerState.get(ctl).shown },
    setMode: { needs: 'cells', commits: true, run: setMode },
    toggleRuler: { needs: 'cells', run: ctl => rulerState.set(ctl, { shown: !ctl.cmd.view.ruler }) },
  },
  'view',
)

/**
 * Only `layout` brings a component of its own.
 */
export const PAGE_VIEWS: readonly SheetViewMode[] = [
  { mode: 'breaks' },
  { mode: 'layout', Cover: PageLayoutView },
]

/**
 * The grid knows two modes here: `layout` counts as `normal`, like everything but `breaks`.
 */
export const breakPreview: GridAddition = ({ state }) => ({
  viewMode: state.viewMode === 'breaks' ? 'breaks' : 'normal',
})

export function WorkbookViewsGroup() {
  const { view } = useCommands()
  const current = useWatch(() => view.mode)
  return (
    <Group title="طرق عرض المصنف">
      {MODES.map(({ mode, label, icon }) => (
        <Btn
          key={mode}
          icon={<Icon name={icon} />}
          label={label}
          large
          active={mode === current}
          onClick={() => view.setMode(mode)}
        />
      ))}
      <Btn icon={<Icon name="eye" />} label="طرق عرض مخصصة" large onClick={() => view.customViews()} />
    </Group>
  )
}

export function RulerCheck() {
  const { view } = useCommands()
  // The box keeps showing the stored choice while it is disabled outside Page Layout.
  const { mode, ruler } = useWatch(() => ({ mode: view.mode, ruler: view.ruler }))
  return (
    <CheckBox
      label="المسطرة"
      value={ruler}
      disabled={mode !== 'layout'}
      onChange={() => view.toggleRuler()}
    />
  )
}

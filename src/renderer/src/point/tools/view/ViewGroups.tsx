// The groups of the View tab, and the one of the colour modes' tabs.

import { Btn, Group, Icon, stop } from '../../../ui'
import { type PointProps, Slot } from '../../commands'
import { ZOOMS } from '../../stage/zoom'
import { ChoiceDrop, MenuDrop } from '../pickers'
import { GridCheck } from './GridGuidesDialog'
import { WindowList } from './WindowList'

/**
 * Draws the groups of the View tab from the current command state. The buttons and lists hold no
 * state of their own: they read values such as `cmd.view`, `cmd.zoom` and `cmd.colorMode`, and
 * call the matching setter when picked. The view buttons come from the controller's list of views,
 * and slots leave room for additions by name. `VIEW_GROUPS` gathers the groups in order, and
 * `BackToColorGroup` stands apart from it.
 */
const DIRECTIONS = [
  { value: 'ltr', label: 'من اليسار لليمين' },
  { value: 'rtl', label: 'من اليمين لليسار' },
] as const

/**
 * Fitting the window is kept as null in the state, but stands as 0 in this list; `setZoom` turns 0
 * back into null. The others are scales: 0.5 is labelled 50%.
 */
const ZOOM_CHOICES = [
  { value: 0, label: 'ملاءمة للنافذة' },
  ...ZOOMS.map(value => ({ value, label: `${Math.round(value * 100)}%` })),
]

/**
 * Each `mode` is the value given to `setColorMode`, and is compared with `cmd.colorMode` to mark
 * the button in use.
 */
const COLOR_MODES = [
  { mode: 'color', icon: 'palette', label: 'ألوان' },
  { mode: 'gray', icon: 'contrast', label: 'تدرج الرمادي' },
  { mode: 'bw', icon: 'square-half', label: 'أبيض وأسود' },
] as const

function ViewsGroups({ controller, cmd }: PointProps) {
  // Splits one list of views in two. A view that doesn't say `master` counts as an ordinary one
  // and gets a large button; the master views get small ones in a column.
  const buttons = (masters: boolean) =>
    controller.lists.views
      .filter(({ master = false }) => master === masters)
      .map(({ id, icon, label }) => (
        <Btn
          key={id}
          large={!masters}
          showLabel
          icon={<Icon name={icon} />}
          label={label}
          active={cmd.view === id}
          onClick={() => cmd.setView(id)}
        />
      ))
  return (
    <>
      <Group title="طرق عرض العرض التقديمي">
        {buttons(false)}
        <Slot name="view.views" controller={controller} />
      </Group>
      <Group title="طرق العرض الرئيسية">
        <div className="rb-col">{buttons(true)}</div>
      </Group>
    </>
  )
}

/**
 * The first three checks change the same grid settings as the dialog behind `onMore`. A change in
 * one of them bubbles to the column around them, which gives the focus back to the editor.
 */
function ShowGroup({ controller, cmd }: PointProps) {
  return (
    <Group title="إظهار" onMore={cmd.gridDialog}>
      <div className="rb-col view-checks" onMouseDown={stop} onChange={() => controller.focus()}>
        <GridCheck cmd={cmd} name="ruler" label="المسطرة" />
        <GridCheck cmd={cmd} name="grid" label="خطوط الشبكة" />
        <GridCheck cmd={cmd} name="guides" label="الأدلة" />
      </div>
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="notes" />}
          label="الملاحظات"
          isOpen={cmd.notesOpen}
          onClick={cmd.toggleNotes}
        />
        <Slot name="view.show" controller={controller} />
      </div>
    </Group>
  )
}

/**
 * Sets the direction of the view, `viewDir`, which is kept apart from the direction of the text in
 * the boxes.
 */
const DirectionGroup = ({ cmd }: PointProps) => (
  <Group title="الاتجاه">
    <ChoiceDrop
      large
      icon={<Icon name="both-ways" />}
      label="اتجاه العرض"
      options={DIRECTIONS}
      current={cmd.viewDir}
      onPick={cmd.setViewDir}
    />
  </Group>
)

/**
 * Null means that the slide fits the window, so it is shown as choice 0 in the list and marks the
 * second button active. Picking 0 or pressing that button leads to the same state.
 */
const ZoomGroup = ({ cmd }: PointProps) => (
  <Group title="تكبير/تصغير">
    <ChoiceDrop
      large
      icon={<Icon name="zoom-in" />}
      label="تكبير/تصغير"
      options={ZOOM_CHOICES}
      current={cmd.zoom ?? 0}
      onPick={cmd.setZoom}
    />
    <Btn
      large
      icon={<Icon name="fullscreen" />}
      label="ملاءمة للنافذة"
      active={cmd.zoom === null}
      onClick={() => cmd.setZoom(null)}
    />
  </Group>
)

/**
 * Exactly the button of the current mode is active. Picking a mode may also change the open tab,
 * which `setColorMode` decides.
 */
const ColorGroup = ({ cmd }: PointProps) => (
  <Group title="لون/تدرج الرمادي">
    <div className="rb-col">
      {COLOR_MODES.map(({ mode, icon, label }) => (
        <Btn
          key={mode}
          showLabel
          icon={<Icon name={icon} />}
          label={label}
          active={cmd.colorMode === mode}
          onClick={() => cmd.setColorMode(mode)}
        />
      ))}
    </div>
  </Group>
)

/**
 * The split button is a switch and stays active while the split is being moved. The menu passes
 * its `close` to the list, so that picking a window can shut it.
 */
const WindowGroup = ({ cmd }: PointProps) => (
  <Group title="النافذة">
    <Btn large icon={<Icon name="window-new" />} label="نافذة جديدة" onClick={cmd.newWindow} />
    <div className="rb-col">
      <Btn
        showLabel
        icon={<Icon name="arrange" />}
        label="ترتيب الكل"
        onClick={() => cmd.arrangeWindows('tiled')}
      />
      <Btn
        showLabel
        icon={<Icon name="cascade" />}
        label="تتالي"
        onClick={() => cmd.arrangeWindows('cascade')}
      />
      <Btn
        showLabel
        icon={<Icon name="split-vertical" />}
        label="نقل الفاصل"
        active={cmd.movingSplit}
        onClick={cmd.moveSplit}
      />
    </div>
    <MenuDrop large icon={<Icon name="windows" />} label="تبديل النوافذ">
      {close => <WindowList close={close} />}
    </MenuDrop>
  </Group>
)

/**
 * The order here is the order of the groups.
 */
export const VIEW_GROUPS = [ViewsGroups, ShowGroup, DirectionGroup, ZoomGroup, ColorGroup, WindowGroup]

/**
 * The way out of the gray and black-and-white modes: it sets the mode back to `color`, and
 * `setColorMode` then chooses the tab to show.
 */
export const BackToColorGroup = ({ cmd }: PointProps) => (
  <Group title="إغلاق">
    <Btn
      large
      icon={<Icon name="palette" />}
      label="العودة إلى عرض الألوان"
      onClick={() => cmd.setColorMode('color')}
    />
  </Group>
)

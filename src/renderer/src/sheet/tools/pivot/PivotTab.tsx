// The PivotTable Analyze tab.

import { tr } from '../../../i18n'
import { Btn, Group, Icon, type IconName, stop } from '../../../ui'
import { type RibbonTab, useCommands, useWatch } from '../../commands'
import type { PivotDef } from '../../model/records'
import { lookOf, PIVOT_LOOKS } from '../../pivot'
import { selectedObject } from '../objects'
import { MenuButton } from '../parts'

/** A drop-down whose choices each set some fields of the definition. */
interface PatchMenu {
  icon: IconName
  label: string
  /**
   * A patch names just the fields that its choice changes; the others stay as stored.
   */
  choices: readonly { label: string; patch: Partial<PivotDef> }[]
  /** The place of the choice that holds now. */
  marked?: (def: PivotDef) => number
}

/**
 * Both patches carry a `sort`, so the `change` command sends them to sortPivot and not to
 * updatePivot. There is no `marked` here, so no row gets a check mark.
 */
const BY_VALUE: PatchMenu = {
  icon: 'sum',
  label: 'فرز حسب القيمة',
  choices: [
    { label: 'من الأصغر إلى الأكبر', patch: { sort: { desc: false, by: 0 } } },
    { label: 'من الأكبر إلى الأصغر', patch: { sort: { desc: true, by: 0 } } },
  ],
}

/**
 * LayoutGroup draws one large button for each entry and uses the label as its key, so the labels
 * must differ. What `marked` returns is an index into `choices`: whoever reorders the choices has
 * to change it too.
 */
const LAYOUT_MENUS: readonly PatchMenu[] = [
  {
    icon: 'subtotal',
    label: 'الإجماليات الفرعية',
    choices: [
      { label: 'بلا إجماليات فرعية', patch: { subtotals: false } },
      { label: 'إظهار الإجماليات الفرعية', patch: { subtotals: true } },
    ],
    // Index 1 is the choice that shows subtotals; a flag that is false or missing gives index 0.
    marked: def => (def.subtotals ? 1 : 0),
  },
  {
    icon: 'sum',
    label: 'الإجماليات الكلية',
    choices: [
      { label: 'تشغيل للصفوف والأعمدة', patch: { rowGrand: true, colGrand: true } },
      { label: 'إيقاف للصفوف والأعمدة', patch: { rowGrand: false, colGrand: false } },
      { label: 'تشغيل للصفوف فقط', patch: { rowGrand: true, colGrand: false } },
      { label: 'تشغيل للأعمدة فقط', patch: { rowGrand: false, colGrand: true } },
    ],
  },
  {
    icon: 'table',
    label: 'تخطيط التقرير',
    choices: [
      { label: 'نموذج جدولي', patch: { layout: 'tabular' } },
      { label: 'نموذج مضغوط', patch: { layout: 'compact' } },
    ],
    // Any layout other than 'compact', or none at all, marks the tabular choice at index 0.
    marked: def => (def.layout === 'compact' ? 1 : 0),
  },
  {
    icon: 'format-table',
    label: 'أنماط PivotTable',
    choices: PIVOT_LOOKS.map(({ id, label }) => ({ label, patch: { look: id } })),
    // Compares by identity, so lookOf has to return an element of PIVOT_LOOKS itself; a copy would
    // give -1 and mark nothing. The choices are mapped from the same list, so the index fits them.
    marked: def => PIVOT_LOOKS.indexOf(lookOf(def.look)),
  },
]

/**
 * Takes `choices` and `marked` out of the menu and passes the rest, the icon and the label, on to
 * MenuButton. The rows go there as a function, so they are built from the PivotTable that is
 * current when it is called.
 */
function PatchButton({ menu: { choices, marked, ...button }, large }: { menu: PatchMenu; large?: boolean }) {
  const { pivotTools } = useCommands()
  const rows = () => {
    const def = pivotTools.current?.def
    // With subtotals on, `marked` gives 1 and the second row is checked. Without a `marked` the
    // comparison is undefined with a number, which is false for each row.
    return choices.map(({ label, patch }, i) => ({
      label,
      checked: def && marked?.(def) === i,
      // Acts on the PivotTable under the active cell at the time of the click, not on the `def`
      // read above.
      run: () => pivotTools.change(patch),
    }))
  }
  return <MenuButton {...button} large={large} showLabel rows={rows} />
}

/**
 * The name stands in a button, not in a text field: a click opens the form of askName, which trims
 * and compares the answer before anything is written.
 */
function NameGroup() {
  const { pivotTools } = useCommands()
  // Watched, so that the box follows a rename and a move of the active cell to another PivotTable.
  const name = useWatch(() => pivotTools.current?.def.name)
  return (
    <Group title="PivotTable">
      <div className="rb-col pivot-name">
        <span>{tr('الاسم')}</span>
        <button
          type="button"
          className="pivot-name-box"
          title={tr('اسم PivotTable')}
          data-ar="الاسم"
          dir="auto"
          onMouseDown={stop}
          onClick={() => pivotTools.rename()}
        >
          {name}
        </button>
      </div>
    </Group>
  )
}

/**
 * The first button opens PivotDialog on the current PivotTable. The other two ask through a short
 * form, whose answer is applied to the definition as it is when the form closes.
 */
function FieldsGroup() {
  const { pivotTools } = useCommands()
  return (
    <Group title="الحقول">
      <Btn icon={<Icon name="pivot" />} label="قائمة الحقول" large onClick={() => pivotTools.fields()} />
      <Btn icon={<Icon name="function" />} label="حقل محسوب" large onClick={() => pivotTools.calculated()} />
      <Btn icon={<Icon name="group-rows" />} label="تجميع" large onClick={() => pivotTools.group()} />
    </Group>
  )
}

/**
 * Refreshing writes the output again with an empty patch; deleting asks for confirmation first.
 */
function DataGroup() {
  const { pivotTools } = useCommands()
  return (
    <Group title="البيانات">
      <Btn icon={<Icon name="refresh" />} label="تحديث" large onClick={() => pivotTools.refresh()} />
      <Btn
        icon={<Icon name="table-remove" />}
        label="حذف PivotTable"
        large
        onClick={() => pivotTools.removePivot()}
      />
    </Group>
  )
}

function SortGroup() {
  const { pivotTools } = useCommands()
  // Leaves out `by`, which is what sets these label sorts apart from the choices of BY_VALUE. The
  // outer call fixes the direction while drawing, and the inner function runs on the click.
  const sort = (desc: boolean) => () => pivotTools.change({ sort: { desc } })
  return (
    <Group title="فرز">
      <div className="rb-col">
        <Btn icon={<Icon name="sort-up" />} label="فرز التسميات تصاعديًا" showLabel onClick={sort(false)} />
        <Btn icon={<Icon name="sort-down" />} label="فرز التسميات تنازليًا" showLabel onClick={sort(true)} />
        <PatchButton menu={BY_VALUE} />
      </div>
    </Group>
  )
}

function LayoutGroup() {
  return (
    <Group title="تخطيط">
      {LAYOUT_MENUS.map(menu => (
        <PatchButton key={menu.label} menu={menu} large />
      ))}
    </Group>
  )
}

export const PIVOT_TAB: RibbonTab = {
  label: 'تحليل PivotTable',
  groups: [NameGroup, FieldsGroup, DataGroup, SortGroup, LayoutGroup],
  // Both conditions are needed: a selected object hides the tab even while the active cell stands
  // in a PivotTable.
  when: ctl => !!ctl.cmd.pivotTools.current && !selectedObject(ctl),
}

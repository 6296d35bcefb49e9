// The Table Design tab.

import { tr } from '../../../i18n'
import { Btn, CheckBox, Group, Icon, stop } from '../../../ui'
import { type RibbonTab, useCommands, useWatch } from '../../commands'
import { styleOf, TABLE_STYLES } from '../../model/lists/tables'
import { selectedObject } from '../objects'

/**
 * Lays out the ribbon tab for the active table in four groups: its name, tools, options and style
 * samples. The groups hold no state of their own; they watch the controller for what to show and
 * send clicks to commands, so a change comes back through the watch. The tab's own condition
 * decides when the groups are on show.
 */
function PropertiesGroup() {
  const { ins } = useCommands()
  const name = useWatch(({ cmd }) => cmd.activeTable?.name)
  return (
    <Group title="الخصائص">
      <div className="rb-col">
        <span className="table-name" dir="ltr" translate="no">
          {name}
        </span>
        <Btn
          icon={<Icon name="rename" />}
          label="إعادة تسمية الجدول"
          showLabel
          onClick={() => ins.tableRename()}
        />
      </div>
    </Group>
  )
}

/**
 * The false given to the slicer command asks for a slicer; true would ask for a timeline.
 */
function ToolsGroup() {
  const cmd = useCommands()
  return (
    <Group title="الأدوات">
      <Btn icon={<Icon name="pivot" />} label="تلخيص بـ PivotTable" large onClick={() => cmd.ins.pivot()} />
      <Btn
        icon={<Icon name="remove-duplicates" />}
        label="إزالة التكرارات"
        large
        onClick={() => cmd.removeDuplicates()}
      />
      <Btn
        icon={<Icon name="slicer" />}
        label="أداة تقسيم البيانات"
        large
        onClick={() => cmd.ins.slicer(false)}
      />
      <Btn
        icon={<Icon name="gridlines" />}
        label="تحويل إلى نطاق"
        large
        onClick={() => cmd.ins.tableRemove()}
      />
    </Group>
  )
}

/**
 * The checkboxes ignore the value they are given, since the commands flip the current state
 * themselves.
 */
function OptionsGroup() {
  const cmd = useCommands()
  // The double negation turns a missing table or an unset flag into false. The filter is read from
  // the sheet, not from the table.
  const on = useWatch(({ cmd, sheet }) => ({
    totals: !!cmd.activeTable?.totals,
    banded: !!cmd.activeTable?.banded,
    filter: !!sheet.field('filter'),
  }))
  return (
    <Group title="خيارات نمط الجدول">
      <div className="rb-col rb-checks">
        <CheckBox label="صف الإجمالي" value={on.totals} onChange={() => cmd.ins.tableTotals()} />
        <CheckBox label="صفوف بنطاقات" value={on.banded} onChange={() => cmd.ins.tableBanded()} />
        <CheckBox label="زر التصفية" value={on.filter} onChange={() => cmd.toggleFilter()} />
      </div>
    </Group>
  )
}

function StylesGroup() {
  const { ins } = useCommands()
  // Undefined without an active table, so no sample is marked as pressed then. The name goes
  // through styleOf so that it can be compared with the ids in TABLE_STYLES.
  const current = useWatch(({ cmd }) => cmd.activeTable && styleOf(cmd.activeTable))
  return (
    <Group title="أنماط الجدول" icon="table">
      <div className="table-samples">
        {TABLE_STYLES.map(({ id, label, head, band }) => (
          <button
            key={id}
            type="button"
            title={tr(label)}
            aria-label={tr(label)}
            aria-pressed={id === current}
            data-ar={label}
            onMouseDown={stop}
            onClick={() => ins.tableStyle(id)}
          >
            <i style={{ background: head }} />
            <i style={{ background: band }} />
            <i />
            <i style={{ background: band }} />
          </button>
        ))}
      </div>
    </Group>
  )
}

export const TABLE_TAB: RibbonTab = {
  label: 'تصميم الجدول',
  groups: [PropertiesGroup, ToolsGroup, OptionsGroup, StylesGroup],
  // A selected object hides the tab even while a table is active.
  when: ctl => !!ctl.cmd.activeTable && !selectedObject(ctl),
}

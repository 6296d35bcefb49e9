// The Table tab, and the Insert tab's grid for a new table.

import { english, tr, trWith } from '../../../i18n'
import {
  Btn,
  CheckBox,
  ChoiceMenu,
  Group,
  Icon,
  type IconName,
  Popover,
  Swatch,
  stop,
  TablePicker,
} from '../../../ui'
import type { PointProps, RibbonTab } from '../../commands'
import { closing } from '../pickers'
import { TABLE_TAB, type TableOp } from './commands'
import './table.css'

const MORE = [{ value: 'form', label: 'إدراج جدول...' }]
const COLORS = ['#2e75b6', '#3f7d3a', '#6b4fa0', '#e8590c', '#5e6b78', '#1d2733']
/**
 * `as const` keeps the names as literals, so that each can both be read from the table and be sent
 * as a `TableOp`.
 */
const OPTIONS = [
  ['header', 'صف الرأس'],
  ['banded', 'صفوف مطوّقة'],
] as const

type TableButton = [op: TableOp, label: string, icon: IconName]

/** Arabic says "before" and "after"; English names the sides, and a table from right to left begins at the right. */
function newColumns(rtl: boolean): TableButton[] {
  // In a table from right to left, the column after stands on the left. The two are listed by
  // side, left one first, so the order of the operations is turned as well.
  if (rtl && english) {
    return [
      ['colAfter', 'إدراج يسار', 'column-left'],
      ['colBefore', 'إدراج يمين', 'column-right'],
    ]
  }
  // Here the words hold for both directions and only the icons change sides: 'colBefore' shows the
  // right column when `rtl`, else the left.
  return [
    ['colBefore', 'إدراج عمود قبل', rtl ? 'column-right' : 'column-left'],
    ['colAfter', 'إدراج عمود بعد', rtl ? 'column-left' : 'column-right'],
  ]
}

/**
 * Each inner list becomes one column of buttons in the ribbon. The first operation of a list is
 * its React key there, so no two lists may begin with the same one.
 */
const buttonsOf = (rtl: boolean): TableButton[][] => [
  [
    ['rowAbove', 'إدراج صف أعلى', 'row-above'],
    ['rowBelow', 'إدراج صف أسفل', 'row-below'],
  ],
  newColumns(rtl),
  [
    ['delRow', 'حذف الصف', 'row-remove'],
    ['delCol', 'حذف العمود', 'column-remove'],
    ['delTable', 'حذف الجدول', 'table-remove'],
  ],
]

/**
 * Zero rows means no size is pointed at yet. Columns are named first: 2 rows and 5 columns read as
 * 5×2.
 */
const heading = (rows: number, cols: number) => (rows ? trWith('جدول {0}×{1}', cols, rows) : tr('إدراج جدول'))

/**
 * The grid hands over rows before columns, in the order `insertTable` takes them, though its texts
 * put columns first. The entry below it asks for the numbers in a form instead.
 */
export function TablesGroup({ cmd }: PointProps) {
  return (
    <Group title="جداول">
      <Popover large icon={<Icon name="table" />} label="جدول">
        {close => (
          <>
            <TablePicker
              heading={heading}
              cellName={(row, col) => `${col}×${row}`}
              onPick={closing(close, cmd.insertTable)}
            />
            <ChoiceMenu options={MORE} onPick={closing(close, cmd.tableDialog)} />
          </>
        )}
      </Popover>
    </Group>
  )
}

function StyleOptionsGroup({ cmd }: PointProps) {
  return (
    <Group title="خيارات أنماط الجداول">
      <div className="rb-col" onMouseDown={stop}>
        {OPTIONS.map(([op, label]) => (
          <CheckBox
            key={op}
            label={label}
            value={cmd.selectedEl?.table?.[op] !== false}
            onChange={() => cmd.table(op)}
          />
        ))}
      </div>
    </Group>
  )
}

function StylesGroup({ cmd }: PointProps) {
  const { accent, accent2 } = cmd.theme
  // A table without a colour of its own is marked as having the theme's accent.
  const current = cmd.selectedEl?.table?.color ?? accent
  return (
    <Group title="أنماط الجداول">
      <div className="slide-table-colors" role="group" aria-label={tr('لون الجدول')}>
        {[...new Set([accent, accent2, ...COLORS])].map(color => (
          <Swatch
            key={color}
            worded
            color={color}
            current={current}
            onMouseDown={stop}
            onClick={() => cmd.tableColor(color)}
          />
        ))}
      </div>
    </Group>
  )
}

function RowsAndColumnsGroup({ controller, cmd }: PointProps) {
  // The table's own direction decides which side is "before"; only without one does that of the
  // controller count.
  const dir = cmd.selectedEl?.dir ?? controller.dir
  return (
    <Group title="صفوف وأعمدة">
      {buttonsOf(dir === 'rtl').map(buttons => (
        <div key={buttons[0][0]} className="rb-col">
          {buttons.map(([op, label, icon]) => (
            <Btn key={op} showLabel icon={<Icon name={icon} />} label={label} onClick={() => cmd.table(op)} />
          ))}
        </div>
      ))}
    </Group>
  )
}

export const TABLE_RIBBON_TAB: RibbonTab = {
  label: TABLE_TAB,
  // The tab goes by the selected element, so it is there while a table is typed in too, and goes
  // away once the table is deleted and nothing is selected.
  shown: cmd => cmd.selectedEl?.kind === 'table',
  groups: [StyleOptionsGroup, StylesGroup, RowsAndColumnsGroup],
}

// The Table Design tab: a table's look, the shading of its cells and their borders.

import { isInTable } from '@tiptap/pm/tables'
import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import {
  Btn,
  CheckBox,
  ChoiceInput,
  ColorInput,
  ColorMenu,
  CommandMenu,
  Group,
  Icon,
  type IconName,
  Popover,
  stop,
} from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import {
  applyBorders,
  type BorderKind,
  type BorderPen,
  type LookOptions,
  setCellsAttr,
  setTableOption,
  setTableStyle,
  showsHeaderRow,
  TABLE_LOOKS,
  type TableLook,
  type TableOption,
  tableAttrs,
} from '../../table'
import './table.css'

/** Column by column. */
const OPTIONS: readonly { flag: TableOption; label: string; onUnlessOff?: true }[] = [
  { flag: 'headerRow', label: 'صف العنوان', onUnlessOff: true },
  { flag: 'totalRow', label: 'صف الإجمالي' },
  { flag: 'bandedRows', label: 'صفوف متناوبة', onUnlessOff: true },
  { flag: 'firstColumn', label: 'العمود الأول' },
  { flag: 'lastColumn', label: 'العمود الأخير' },
  { flag: 'bandedColumns', label: 'أعمدة متناوبة' },
]

/**
 * Two rows of eight, to fit `columns: 8` in ShadingMenu: a colour added to one row shifts all
 * those after it. The first entry is also where the picker for more colours starts.
 */
const SHADES = [
  ...['#ffffff', '#f2f2f2', '#d9d9d9', '#fff2cc', '#fbe4d5', '#e2efd9', '#deeaf6', '#e6d9f0'],
  ...['#fde68a', '#bbf7d0', '#bae6fd', '#ddd6fe', '#fecaca', '#1f3a5f', '#0f6e6e', '#262626'],
]

/**
 * Each `kind` goes unchanged to applyBorders, and the menu shows the rows in this order.
 */
const BORDER_MENU: readonly { kind: BorderKind; label: string; icon: IconName }[] = [
  { kind: 'all', label: 'كل الحدود', icon: 'borders' },
  { kind: 'none', label: 'بلا حدود', icon: 'border-none' },
  { kind: 'outside', label: 'حدود خارجية', icon: 'border-outside' },
  { kind: 'inside', label: 'حدود داخلية', icon: 'border-inside' },
  { kind: 'top', label: 'الحد العلوي', icon: 'border-top' },
  { kind: 'bottom', label: 'الحد السفلي', icon: 'border-bottom' },
  { kind: 'left', label: 'الحد الأيسر', icon: 'border-left' },
  { kind: 'right', label: 'الحد الأيمن', icon: 'border-right' },
  { kind: 'insideH', label: 'حدود أفقية داخلية', icon: 'border-inside-horizontal' },
  { kind: 'insideV', label: 'حدود رأسية داخلية', icon: 'border-inside-vertical' },
]

const PEN_STYLES = [
  { value: 'solid', label: 'خط متصل' },
  { value: 'dashed', label: 'متقطع' },
  { value: 'dotted', label: 'منقّط' },
  { value: 'double', label: 'مزدوج' },
]
/**
 * Widths are in points, and each label is put together once, when the module loads: 0.5 gives '0.5
 * نقطة'.
 */
const PEN_WIDTHS = [0.5, 0.75, 1, 1.5, 2.25, 3, 4.5, 6].map(value => ({
  value,
  label: trWith('{0} نقطة', value),
}))
/**
 * `Required` makes all three parts present, so the pen's inputs have a value to show from the
 * start. The style and width must also stand in PEN_STYLES and PEN_WIDTHS, or the choices would
 * begin on something they don't list.
 */
const FIRST_PEN: Required<BorderPen> = { s: 'solid', w: 1, c: '#000000' }

/**
 * Serves as both row and column numbers of the small drawing in Thumb.
 */
const FOUR = [0, 1, 2, 3]

/**
 * Draws a look as a grid of four by four cells without touching a table. The drawing is hidden
 * from screen readers, so the button's own label has to name the look.
 */
function Thumb({ look, active, onPick }: { look: TableLook; active: boolean; onPick: () => void }) {
  const { label, head, band, line } = look
  // One fill for each row, from the top: heading, band, plain, band. The empty string falls
  // through to '#fff' when drawn, as an empty `head` or `band` would. The last cell starts at x =
  // 1 + 3 × 12 = 37 and y = 1 + 3 × 8 = 25 and ends at 49 and 33, which leaves one unit around the
  // grid in the 50 by 34 box for the lines.
  const fills = [head, band, '', band]
  return (
    <button
      type="button"
      className="table-look"
      title={tr(label)}
      aria-label={tr(label)}
      aria-pressed={active}
      data-ar={label}
      onMouseDown={stop}
      onClick={onPick}
    >
      <svg width="50" height="34" viewBox="0 0 50 34" stroke={line} strokeWidth="0.6" aria-hidden="true">
        {FOUR.flatMap(row =>
          FOUR.map(col => (
            <rect
              key={`${row} ${col}`}
              x={1 + col * 12}
              y={1 + row * 8}
              width="12"
              height="8"
              fill={fills[row] || '#fff'}
            />
          )),
        )}
      </svg>
    </button>
  )
}

/**
 * Colours reach `shade` by two ways: a pick closes the menu first, while `onPass` gets `shade`
 * itself and so leaves the menu open.
 */
function ShadingMenu({ shade, close }: { shade: (color: string | null) => void; close: () => void }) {
  return (
    <ColorMenu
      rows={[
        { none: 'بلا لون' },
        { colors: SHADES, columns: 8 },
        { more: 'ألوان أخرى…', start: SHADES[0], onPass: shade },
      ]}
      onPick={color => {
        close()
        // A pick without a colour arrives as undefined and is turned into null, the value that
        // stands for no shading in the cells' attribute.
        shade(color ?? null)
      }}
    />
  )
}

function TableDesignTab({ editor }: EditorContext) {
  // `headerRow` comes after the spread so that the worked-out answer replaces the stored one. For
  // the other flags a missing value counts as on only with `onUnlessOff`: an unset `bandedRows` is
  // ticked, an unset `totalRow` is not.
  const attrs = useFollow(
    editor,
    (): LookOptions => ({ ...tableAttrs(editor), headerRow: showsHeaderRow(editor) }),
  )
  // The pen belongs to the panel, not to the table: changing it leaves existing borders alone
  // until a border command is chosen. Each input copies the old pen and replaces one part, so
  // going from width 1 to 3 keeps the style and colour.
  const [pen, setPen] = useState(FIRST_PEN)
  // Built again on each render because every `run` holds the pen of that render; a list kept from
  // earlier would draw with an old pen.
  const borders = BORDER_MENU.map(({ kind, label, icon }) => ({
    label,
    icon: <Icon name={icon} size={18} />,
    run: () => applyBorders(editor, kind, pen),
  }))
  return (
    <>
      <Group title="خيارات نمط الجدول">
        <div className="table-options" onMouseDown={stop}>
          {OPTIONS.map(({ flag, label, onUnlessOff }) => (
            <CheckBox
              key={flag}
              label={label}
              value={onUnlessOff ? attrs[flag] !== false : attrs[flag] === true}
              onChange={on => setTableOption(editor, flag, on)}
            />
          ))}
        </div>
      </Group>
      <Group title="أنماط الجدول" icon="table">
        <div className="table-looks">
          {TABLE_LOOKS.map(look => (
            <Thumb
              key={look.id}
              look={look}
              active={look.id === attrs.tableStyle}
              onPick={() => setTableStyle(editor, look.id)}
            />
          ))}
        </div>
        <Btn
          large
          icon={<Icon name="erase" />}
          label="مسح النمط"
          onClick={() => setTableStyle(editor, null)}
        />
      </Group>
      <Group title="تظليل">
        <Popover large icon={<Icon name="fill" />} label="تظليل">
          {close => (
            <ShadingMenu close={close} shade={color => setCellsAttr(editor, 'backgroundColor', color)} />
          )}
        </Popover>
      </Group>
      <Group title="حدود">
        <div className="table-pen">
          <ChoiceInput
            label="نمط الحد"
            options={PEN_STYLES}
            value={pen.s}
            onChange={s => setPen({ ...pen, s })}
          />
          <ChoiceInput
            label="سماكة الحد"
            options={PEN_WIDTHS}
            value={pen.w}
            onChange={w => setPen({ ...pen, w })}
          />
          <ColorInput label="لون القلم" value={pen.c} onChange={c => setPen({ ...pen, c })} />
        </div>
        <Popover large icon={<Icon name="borders" />} label="حدود">
          {close => <CommandMenu rows={borders} close={close} />}
        </Popover>
      </Group>
    </>
  )
}

export const tableDesignTab: RibbonTab = {
  label: 'تصميم الجدول',
  Panel: TableDesignTab,
  // isInTable looks at the moving end (head) of the selection, so the tab goes away as soon as
  // that end leaves the table.
  shown: ({ editor }) => isInTable(editor.state),
}

// The Table Layout tab: a table's rows, columns and cells, their sizes, and the tools for its data.

import type { Editor } from '@tiptap/core'
import { isInTable } from '@tiptap/pm/tables'
import { useState } from 'react'
import { trAs } from '../../../i18n'
import { Btn, type BtnProps, CommandMenu, Group, Icon, type IconName, Popover, Spin, stop } from '../../../ui'
import { type EditorContext, type RibbonTab, useFollow } from '../../actions'
import {
  addColumn,
  addRow,
  alignCells,
  autoFit,
  canMerge,
  canRepeatRows,
  canSplit,
  currentSizes,
  cycleTextDirection,
  deleteColumns,
  deleteRows,
  deleteTable,
  distribute,
  mergeCells,
  rowFlag,
  selectWhole,
  setColumnWidth,
  setRowFlag,
  setRowHeight,
  splitTable,
} from '../../table'
import { cm, toPx } from '../formatting/lengths'
import { askCellMargins, askFormula, askProperties, askSort, askSplitCells, askToText } from './forms'
import './table.css'

/** On the page's root: it belongs to the window, not to a document. */
const GRIDLINES = 'show-table-grid'
/**
 * Shared by the height and width inputs, in centimetres. Zero has to stay allowed: for a height it
 * takes the fixed height away, and for a width it is ignored.
 */
const LENGTH = { unit: 'سم', step: 0.1, min: 0, max: 100, empty: 0 }

/**
 * `as const` keeps each `part` a literal, so that selectWhole gets one of these four words and not
 * just any string.
 */
const PARTS = [
  { part: 'cell', label: 'تحديد الخلية' },
  { part: 'column', label: 'تحديد العمود' },
  { part: 'row', label: 'تحديد الصف' },
  { part: 'table', label: 'تحديد الجدول' },
] as const

/**
 * Each row carries its own command, so a new kind of deletion needs only a row here; RowsGroup
 * gives the command the editor.
 */
const DELETIONS = [
  { label: 'حذف الصف', icon: 'row-remove', remove: deleteRows },
  { label: 'حذف العمود', icon: 'column-remove', remove: deleteColumns },
  { label: 'حذف الجدول', icon: 'table-remove', remove: deleteTable },
] as const

const FITS = [
  { fit: 'contents', label: 'احتواء المحتويات' },
  { fit: 'window', label: 'احتواء الإطار' },
  { fit: 'fixed', label: 'عرض عمود ثابت' },
] as const

/**
 * Each entry holds the value for alignCells, the Arabic word and the English word. HORIZONTAL has
 * no English word, because its value is used as one.
 */
const VERTICAL = [
  ['top', 'أعلى', 'Top'],
  ['middle', 'وسط', 'Middle'],
  ['bottom', 'أسفل', 'Bottom'],
] as const
const HORIZONTAL = [
  ['right', 'يمين'],
  ['center', 'توسيط'],
  ['left', 'يسار'],
] as const

/**
 * Nine buttons, row by row: the outer loop goes over the heights, the inner one over the sides,
 * beginning at the right. The English names start 'Top right', 'Top center', 'Top left', 'Middle
 * right'. The labels must stay different from one another, since AlignGroup uses them as React
 * keys.
 */
const ALIGN = VERTICAL.flatMap(([vertical, height, en]) =>
  HORIZONTAL.map(([horizontal, side]) => ({
    vertical,
    horizontal,
    label: `${height} ${side}`,
    en: `${en} ${horizontal}`,
  })),
)

/**
 * Also used without Small, for the Popover buttons and menu rows that want the same icon size.
 */
const small = (name: IconName) => <Icon name={name} size={18} />

/**
 * `icon` is taken out of the props before they are spread, so the name can't overwrite the
 * finished icon. `showLabel` comes before the spread, so a caller may still turn it off.
 */
function Small({ icon, ...props }: Omit<BtnProps, 'icon'> & { icon: IconName }) {
  return <Btn showLabel icon={small(icon)} {...props} />
}

function TableGroup(context: EditorContext) {
  const { classList } = document.documentElement
  // The class on the root element is what counts, and this state only mirrors it so that the
  // button is drawn again. Reading the class at mount keeps the button right when the tab is
  // opened anew. Later, `classList.toggle` answers whether the class is now there, and that answer
  // becomes the state.
  const [gridlines, setGridlines] = useState(() => classList.contains(GRIDLINES))
  const parts = PARTS.map(({ part, label }) => ({ label, run: () => selectWhole(context.editor, part) }))
  return (
    <Group title="جدول">
      <div className="rb-col">
        <Popover showLabel icon={small('select')} label="تحديد">
          {close => <CommandMenu rows={parts} close={close} />}
        </Popover>
        <Small
          icon="gridlines"
          label="عرض خطوط الشبكة"
          active={gridlines}
          onClick={() => setGridlines(classList.toggle(GRIDLINES))}
        />
        <Small icon="properties" label="خصائص" onClick={() => askProperties(context)} />
      </div>
    </Group>
  )
}

/**
 * Takes only the editor, since none of its commands opens a dialog.
 */
function RowsGroup({ editor }: { editor: Editor }) {
  const deletions = DELETIONS.map(({ label, icon, remove }) => ({
    label,
    icon: small(icon),
    run: () => remove(editor),
  }))
  return (
    <Group title="صفوف وأعمدة">
      <Popover large icon={<Icon name="table-remove" />} label="حذف">
        {close => <CommandMenu rows={deletions} close={close} />}
      </Popover>
      <Btn
        large
        icon={<Icon name="row-above" />}
        label="إدراج أعلى"
        onClick={() => addRow(editor, 'above')}
      />
      <div className="rb-col">
        <Small icon="row-below" label="إدراج أسفل" onClick={() => addRow(editor, 'below')} />
        <Small icon="column-right" label="إدراج يمين" onClick={() => addColumn(editor, 'right')} />
        <Small icon="column-left" label="إدراج يسار" onClick={() => addColumn(editor, 'left')} />
      </div>
    </Group>
  )
}

function MergeGroup(context: EditorContext) {
  const { editor } = context
  // Both answers are worked out again from the editor's state, so the buttons turn on and off with
  // the selection. Splitting goes through askSplitCells, which may act at once without showing a
  // dialog.
  const merges = useFollow(editor, ({ state }) => canMerge(state))
  const splits = useFollow(editor, ({ state }) => canSplit(state))
  return (
    <Group title="دمج">
      <div className="rb-col">
        <Small icon="merge-cells" label="دمج الخلايا" disabled={!merges} onClick={() => mergeCells(editor)} />
        <Small
          icon="split-cells"
          label="تقسيم الخلايا"
          disabled={!splits}
          onClick={() => askSplitCells(context)}
        />
        <Small icon="split-table" label="تقسيم الجدول" onClick={() => splitTable(editor)} />
      </div>
    </Group>
  )
}

function SizeGroup({ editor, actions }: EditorContext) {
  // Sizes come in pixels, while the inputs show and answer centimetres. A height is rounded to
  // whole pixels, and 0 becomes null, which removes it. A width of 0 stops at `width &&`, so an
  // emptied input can't shrink a column to nothing; other widths are passed on unrounded.
  const { width, height } = useFollow(editor, currentSizes, [actions.layout])
  // Each menu row holds its `fit` in a closure, because CommandMenu is given only a label and
  // something to run.
  const fits = FITS.map(({ fit, label }) => ({ label, run: () => autoFit(editor, fit) }))
  return (
    <Group title="حجم الخلية">
      <div className="rb-spins">
        <Spin
          label="الارتفاع"
          {...LENGTH}
          value={cm(height)}
          onChange={height => setRowHeight(editor, Math.round(toPx(height)) || null)}
        />
        <Spin
          label="العرض"
          en="Width"
          {...LENGTH}
          value={cm(width)}
          onChange={width => width && setColumnWidth(editor, toPx(width))}
        />
      </div>
      <div className="rb-col">
        <Popover showLabel icon={small('autofit')} label="احتواء تلقائي">
          {close => <CommandMenu rows={fits} close={close} />}
        </Popover>
        <Small icon="distribute-rows" label="توزيع الصفوف" onClick={() => distribute(editor, 'rows')} />
        <Small icon="distribute-columns" label="توزيع الأعمدة" onClick={() => distribute(editor, 'cols')} />
      </div>
    </Group>
  )
}

function AlignGroup(context: EditorContext) {
  // alignCells takes the horizontal side before the vertical one, the reverse of the order in
  // ALIGN's labels. The buttons hold an empty span with two data attributes, which leaves their
  // picture to the stylesheet.
  const { editor } = context
  return (
    <Group title="المحاذاة">
      <div className="cell-aligns">
        {ALIGN.map(({ vertical, horizontal, label, en }) => (
          <button
            key={label}
            type="button"
            className="rb"
            title={trAs(label, en)}
            aria-label={trAs(label, en)}
            data-ar={label}
            onMouseDown={stop}
            onClick={() => alignCells(editor, horizontal, vertical)}
          >
            <span data-vertical={vertical} data-horizontal={horizontal} />
          </button>
        ))}
      </div>
      <Btn
        large
        icon={<Icon name="text-direction" />}
        label="اتجاه النص"
        onClick={() => cycleTextDirection(editor)}
      />
      <Btn
        large
        icon={<Icon name="cell-margins" />}
        label="هوامش الخلية"
        onClick={() => askCellMargins(context)}
      />
    </Group>
  )
}

function DataGroup(context: EditorContext) {
  const { editor } = context
  // The row may carry the flag where repeating isn't possible, so the button looks pressed only
  // when both answers are true. A click reads the flag again instead of using this value, and so
  // reverses what the document holds at that moment.
  const repeats = useFollow(editor, () => rowFlag(editor, 'repeatHeader'))
  const canRepeat = useFollow(editor, canRepeatRows)
  return (
    <Group title="بيانات">
      <Btn large icon={<Icon name="sort" />} label="فرز" onClick={() => askSort(context)} />
      <div className="rb-col">
        <Small
          icon="repeat"
          label="تكرار صفوف العنوان"
          active={repeats && canRepeat}
          disabled={!canRepeat}
          onClick={() => setRowFlag(editor, 'repeatHeader', !rowFlag(editor, 'repeatHeader'))}
        />
        <Small icon="text-lines" label="تحويل إلى نص" onClick={() => askToText(context)} />
        <Small icon="function" label="صيغة" onClick={() => askFormula(context)} />
      </div>
    </Group>
  )
}

/**
 * Each group follows the editor for itself, so a change in one followed value draws that group
 * again and not the whole tab. Groups that open dialogs need the full context.
 */
function TableLayoutTab(context: EditorContext) {
  return (
    <>
      <TableGroup {...context} />
      <RowsGroup editor={context.editor} />
      <MergeGroup {...context} />
      <SizeGroup {...context} />
      <AlignGroup {...context} />
      <DataGroup {...context} />
    </>
  )
}

export const tableLayoutTab: RibbonTab = {
  label: 'تخطيط الجدول',
  Panel: TableLayoutTab,
  // The same test as for the Table Design tab, so the two come and go together.
  shown: ({ editor }) => isInTable(editor.state),
}

// The commands of the outline, its key, and the room that the grid leaves for it.

import { tr } from '../../../i18n'
import {
  arrowDirection,
  clippedRange,
  commandGroup,
  type GridAddition,
  type KeyBinding,
  listHere,
  regionHere,
  type SheetController,
  span,
} from '../../commands'
import { colName } from '../../model/address'
import { columnTitle, wholeList } from '../../model/lists/lists'
import { MAX_ROWS } from '../../model/records'
import type { Axis } from '../../model/shift'
import { autoOutline, clearOutline, groupLines, outlineOf, toggleGroup } from '../../outline'
import { SUBTOTAL_DIALOG } from './SubtotalDialog'

/**
 * Turns the ribbon's and the keyboard's requests into changes of the outline. A command without an
 * axis gets one from `selectedAxis`; grouping and ungrouping then share `regroup`, which differs
 * only in the sign of its step. Folding works on the groups that `outlineOf` finds around the
 * selection, and subtotals are handed on to their dialog. `outlineLevels` reads the same outlines
 * to tell the grid how many levels each axis has.
 */
interface OutlineCommands {
  /** Without an axis, what is selected: columns where whole ones are, else rows. */
  group(what?: Axis): void
  ungroup(what?: Axis | 'clear'): void
  autoOutline(): void
  subtotal(): void
  /**
   * Of the groups that hold selected rows, or whole columns, or end just before them: the outermost are shown, the innermost
   * hidden.
   */
  detail(show: boolean): void
}

declare module '../../commands/contract' {
  interface DataCommands extends OutlineCommands {}
}

/** How far past the first selected line one command reaches. */
const REACH = { rows: 50_000, cols: 2000 }

/**
 * Only a range from the first row to the last possible one counts as whole columns; one row less
 * and the rows are meant.
 */
const selectedAxis = ({ sel: { range } }: SheetController): Axis =>
  range.top === 0 && range.bottom === MAX_ROWS - 1 ? 'cols' : 'rows'

/**
 * The far end is capped, so that a huge selection does not touch every line: rows 10 to 99,999 are
 * cut to 10 to 50,010.
 */
function regroup(ctl: SheetController, what: Axis, step: 1 | -1): void {
  const { top, left, bottom, right } = clippedRange(ctl)
  const [first, last] = what === 'rows' ? [top, bottom] : [left, right]
  groupLines(ctl.book, ctl.sheet, what, first, Math.min(last, first + REACH[what]), step)
}

function ungroup(ctl: SheetController, what: Axis | 'clear'): void {
  const axes = what === 'clear' ? (['rows', 'cols'] as const) : [what]
  // The message appears only when none of the axes concerned has a level, so clearing stays quiet
  // if just the columns are grouped.
  if (axes.every(axis => !outlineOf(ctl.sheet, axis).max)) ctl.toast('لا توجد مجموعات لفكها')
  if (what !== 'clear') regroup(ctl, what, -1)
  else for (const axis of axes) clearOutline(ctl.book, ctl.sheet, axis)
}

/**
 * A falsy result means that no outline was made, and the dialog tells why.
 */
function outlineSums(ctl: SheetController): void {
  if (autoOutline(ctl.book, ctl.sheet, regionHere(ctl))) return
  void ctl.dialogs.info(
    'مخطط تفصيلي تلقائي',
    'لا يمكن إنشاء مخطط تفصيلي: لا توجد صيغ تجمع الصفوف التي فوقها (مثل SUM أو SUBTOTAL).',
  )
}

function askSubtotals(ctl: SheetController): void {
  const { sheet, calc } = ctl
  const list = listHere(ctl)
  const region = wholeList(list)
  // A single row is headings without records, or no list at all, and has nothing to total.
  if (region.bottom <= region.top) {
    void ctl.dialogs.info('الإجمالي الفرعي', 'ضع المؤشر داخل قائمة لها صف عناوين.')
    return
  }
  // A column without a title goes by its letter, so that each choice in the dialog has a label.
  const heads = span(region.left, region.right).map(col => ({
    col,
    label: columnTitle(sheet, calc, list, col) || `${tr('العمود')} ${colName(col)}`,
  }))
  ctl.show(SUBTOTAL_DIALOG, { sheet, region, heads })
}

function detail(ctl: SheetController, show: boolean): void {
  const { book, sheet } = ctl
  const { top, left, bottom, right } = ctl.sel.range
  const what = selectedAxis(ctl)
  const [first, last] = what === 'rows' ? [top, bottom] : [left, right]
  // To show, only folded groups count; to hide, only open ones. The `end + 1` takes in the line
  // after a group, where its button stands: a group of rows 3 to 5 is also reached from row 6.
  const groups = outlineOf(sheet, what).groups.filter(
    ({ start, end, collapsed }) => collapsed === show && start <= last && end + 1 >= first,
  )
  // Relies on `outlineOf` listing outer levels before inner ones. Without a match the level is
  // undefined, and the loop below has nothing to toggle.
  const level = groups.at(show ? 0 : -1)?.level
  if (!level) ctl.toast(show ? 'لا توجد هنا مجموعة مطوية' : 'لا توجد هنا مجموعة مفتوحة')
  for (const group of groups) if (group.level === level) toggleGroup(book, sheet, what, group, !show)
}

const UNPROTECTED = { needs: 'never', commits: true } as const

export const OUTLINE = commandGroup<OutlineCommands>(
  {
    group: { ...UNPROTECTED, onOneArea: true, run: (ctl, what = selectedAxis(ctl)) => regroup(ctl, what, 1) },
    ungroup: {
      ...UNPROTECTED,
      onOneArea: what => what !== 'clear',
      run: (ctl, what = selectedAxis(ctl)) => ungroup(ctl, what),
    },
    autoOutline: { ...UNPROTECTED, run: outlineSums },
    subtotal: { ...UNPROTECTED, run: askSubtotals },
    detail: { needs: 'cells', commits: true, run: detail },
  },
  'data',
)

export const OUTLINE_KEY: KeyBinding = {
  keys: ['Alt+Shift+ArrowRight', 'Alt+Shift+ArrowLeft'],
  // The arrow is read by the sheet's direction, so in a right-to-left sheet the left arrow may
  // group.
  run({ cmd, sheet }, { key }) {
    if (arrowDirection(sheet, key) === 'right') cmd.data.group()
    else cmd.data.ungroup()
  },
}

/** The grid is handed the same record for the same levels. */
const depths = new Map<string, { rows: number; cols: number }>()

export const outlineLevels: GridAddition = ({ sheet }) => {
  const levels = { rows: outlineOf(sheet, 'rows').max, cols: outlineOf(sheet, 'cols').max }
  const name = `${levels.rows} ${levels.cols}`
  if (!depths.has(name)) depths.set(name, levels)
  // Two row levels and no column level give the record named "2 0"; only when both are 0 is there
  // no record.
  return { outline: levels.rows || levels.cols ? depths.get(name) : undefined }
}

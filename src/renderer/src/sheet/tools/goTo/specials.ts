// The kinds of cells that Go To Special selects.

import { dependentsOf, precedentsOf } from '../../auditing'
import type { SheetController } from '../../commands'
import { cellCount } from '../../model/address'
import { goSpecial, type SpecialKind, type ValueTypes } from '../../model/goSpecial'
import type { CellRange } from '../../model/records'
import { blocksOf } from '../../model/regions'
import { shownObjects } from '../../objects'
import { selectObjects } from '../objects'

/**
 * One choice in the dialog together with the code that carries it out. The dialog finds the entry
 * by `value`, so values must be unique.
 */
export interface Special {
  value: string
  label: string
  /** The kinds of value can be chosen. */
  hasTypes?: boolean
  /**
   * Gets the types for every kind, also where `hasTypes` is not set.
   */
  select: (ctl: SheetController, types: ValueTypes) => void
}

/**
 * An entry whose search is done by the model's goSpecial. Its `value` doubles as the kind that
 * goSpecial gets, so it has to be a SpecialKind, while the entries written out below may use any
 * string.
 */
const picked = (value: SpecialKind, label: string, hasTypes = false): Special => ({
  value,
  label,
  hasTypes,
  select: (ctl, types) => selectPicked(ctl, value, types),
})

/**
 * The dialog offers these entries and runs `select` of the chosen one. Those made with `picked` go
 * through selectPicked; the others find their cells or objects in their own way.
 */
export const SPECIALS: readonly Special[] = [
  picked('notes', 'التعليقات والملاحظات'),
  picked('constants', 'الثوابت', true),
  picked('formulas', 'الصيغ', true),
  picked('blanks', 'الفراغات'),
  { value: 'region', label: 'المنطقة الحالية', select: ctl => ctl.cmd.goToText('__region') },
  { value: 'objects', label: 'الكائنات', select: selectAllObjects },
  picked('rowDiff', 'فروقات الصف'),
  picked('colDiff', 'فروقات العمود'),
  { value: 'precedents', label: 'الخلايا السابقة', select: ctl => selectFound(ctl, precedentBlocks(ctl)) },
  { value: 'dependents', label: 'الخلايا التابعة', select: ctl => selectFound(ctl, dependentBlocks(ctl)) },
  {
    value: 'last',
    label: 'آخر خلية',
    // The bottom right corner of the used range. It may itself be empty, when the lowest row and
    // the rightmost column in use belong to different cells.
    select: ctl => ctl.selectCell(usedRange(ctl).bottom, usedRange(ctl).right),
  },
  picked('visible', 'الخلايا المرئية فقط'),
  picked('conditional', 'التنسيقات الشرطية'),
  picked('validation', 'التحقق من صحة البيانات'),
]

/** Not the hidden ones, which Delete would take unseen. */
function selectAllObjects(ctl: SheetController): void {
  const ids = shownObjects(ctl.sheet).map(([id]) => id)
  // With no object shown the selection stays as it was and a message says so.
  if (ids.length) selectObjects(ctl, ids)
  else void ctl.dialogs.info('انتقال خاص', 'لا توجد كائنات في هذه الورقة.')
}

/**
 * From the first cell to the end of what is used, with rows and columns counted from 0. A negative
 * end is raised to 0, so the range holds at least one cell.
 */
function usedRange({ sheet }: SheetController): CellRange {
  const { row, col } = sheet.usedEnd()
  return { top: 0, left: 0, bottom: Math.max(0, row), right: Math.max(0, col) }
}

/** One cell in a far corner makes a used area of billions, which some kinds would have to go through. */
const MOST_CELLS = 20_000_000
/**
 * These kinds are excused from the limit, however large the area is.
 */
const OF_STORED_CELLS: readonly SpecialKind[] = ['notes', 'constants', 'formulas']

/**
 * Chooses the area, refuses one that is too large, then has goSpecial find the blocks and selects
 * them.
 */
function selectPicked(ctl: SheetController, kind: SpecialKind, types: ValueTypes): void {
  const { sheet, calc, sel } = ctl
  const used = usedRange(ctl)
  // A single selected cell means the whole used range; a larger selection limits the search to
  // itself.
  const area = cellCount(sel.range) === 1 ? used : sel.range
  // Only the part up to the used end counts. Three whole columns on a sheet used down to row 500
  // and at least as far as the third of them count as 3 × 500 = 1,500 cells, not as millions.
  const size = cellCount({
    ...area,
    bottom: Math.min(area.bottom, used.bottom),
    right: Math.min(area.right, used.right),
  })
  // Exactly 20,000,000 cells still pass. Above that the user is asked to select less, and nothing
  // is searched.
  if (size > MOST_CELLS && !OF_STORED_CELLS.includes(kind)) {
    void ctl.dialogs.info('انتقال خاص', 'النطاق أكبر من أن يُبحث فيه. حدد نطاقًا أصغر ثم أعد المحاولة.')
    return
  }
  void ctl.applyLarge('cells', size, () => {
    // Fetched once, before the search, because isHidden may be asked about a great many rows.
    const filtered = ctl.filteredOf()
    // A row is out of sight in two ways: a filter took it out, or its height is 0.
    const isHidden = (r: number) => filtered.has(r) || !sheet.rowHeight(r)
    selectFound(ctl, goSpecial(sheet, calc, area, sel.active, kind, types, isHidden))
  })
}

/**
 * Selected ranges lie on one sheet, so what the formula reads on other sheets is left out: the
 * empty array disappears in flatMap.
 */
const precedentBlocks = ({ calc, sheet, sel: { active } }: SheetController): CellRange[] =>
  precedentsOf(calc, sheet, active.r, active.c).flatMap(read => (read.sheet === sheet ? read.range : []))

/**
 * Readers come as single cells, also from other sheets. Those on this sheet are joined into ranges
 * by blocksOf, as selectFound takes ranges and not cells.
 */
function dependentBlocks({ calc, sheet, sel: { active } }: SheetController): CellRange[] {
  const readers = dependentsOf(calc, sheet, active.r, active.c).filter(reader => reader.sheet === sheet)
  return blocksOf(readers.map(({ r, c }) => [r, c]))
}

/**
 * The shared end of the searches for cells: select the blocks, or say that none were found and
 * leave the selection alone.
 */
function selectFound(ctl: SheetController, blocks: readonly CellRange[]): void {
  if (!selectBlocks(ctl, blocks)) void ctl.dialogs.info('انتقال خاص', 'لم يتم العثور على أي خلايا.')
}

/** The last block becomes the main range. False when there is none. */
export function selectBlocks(ctl: SheetController, blocks: readonly CellRange[]): boolean {
  // Undefined for an empty list, which is how the case of nothing found is noticed.
  const range = blocks.at(-1)
  if (!range) return false
  const corner = { r: range.top, c: range.left }
  // Blocks A, B and C give C as the range, with the active cell at its top left corner, and A and
  // B as the further areas. A single block leaves `areas` undefined and not an empty array.
  ctl.select({
    active: corner,
    anchor: corner,
    range,
    areas: blocks.length > 1 ? blocks.slice(0, -1) : undefined,
  })
  return true
}

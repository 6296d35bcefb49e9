// Commands on a list: sorting it, splitting its texts into columns and removing rows that repeat.

import { tr } from '../../../i18n'
import type { DialogField } from '../../../ui'
import { YES_NO } from '../../../ui'
import {
  clippedRange,
  commandGroup,
  type ListCommands,
  listHere,
  type MenuEntry,
  type SheetController,
  span,
} from '../../commands'
import { cellCount, colName } from '../../model/address'
import { textToColumns } from '../../model/clipboard'
import type { CellRange } from '../../model/records'
import { hasHeader } from '../../model/regions'
import { shownText } from '../../model/shown'
import { isMergedAlike, placeRows, planSort, removeDuplicates, type SortKey } from '../../model/sorting'

const ORDERS = [
  { value: 'asc', label: 'من الأصغر إلى الأكبر' },
  { value: 'desc', label: 'من الأكبر إلى الأصغر' },
]
const SEPARATORS = [
  { value: ',', label: 'فاصلة ,' },
  { value: ';', label: 'فاصلة منقوطة ;' },
  { value: '\t', label: 'علامة جدولة' },
  { value: ' ', label: 'مسافة' },
  { value: '-', label: 'شرطة -' },
  { value: '/', label: 'شرطة مائلة /' },
]

/** Finding the list takes as long as the sheet is large. */
const sheetSize = ({ sheet }: SheetController) => sheet.cells._map.size

/** False when merged cells stand in the way; the user is told. */
export function canReorder({ sheet, dialogs }: SheetController, range: CellRange, header: boolean): boolean {
  const isPossible = isMergedAlike(sheet, header ? { ...range, top: range.top + 1 } : range)
  if (!isPossible) {
    void dialogs.info(
      'خلايا مدمجة',
      'في القائمة خلايا مدمجة لا تتشابه في كل الصفوف. ألغِ دمجها أولًا؛ لم يتغير شيء.',
    )
  }
  return isPossible
}

function sortRows(ctl: SheetController, range: CellRange, keys: readonly SortKey[], header: boolean) {
  const { book, sheet, calc } = ctl
  if (!canReorder(ctl, range, header)) return
  return ctl.afterReading(planSort(sheet, calc, range, keys, header), plan =>
    ctl.apply('sort', () => void placeRows(book, plan), sheet),
  )
}

function sort(ctl: SheetController, desc: boolean) {
  const region = listHere(ctl)
  return sortRows(ctl, region, [{ col: ctl.sel.active.c, desc }], hasHeader(ctl.sheet, ctl.calc, region))
}

async function sortDialog(ctl: SheetController): Promise<void> {
  const { sheet, calc, sel } = ctl
  const region = listHere(ctl)
  const header = hasHeader(sheet, calc, region)
  const columns = span(region.left, region.right).map(c => ({
    value: String(c),
    label: header
      ? shownText(sheet, calc, region.top, c).trim() || colName(c)
      : `${tr('العمود')} ${colName(c)}`,
    own: true,
  }))
  const first = columns.find(({ value }) => value === String(sel.active.c)) ?? columns[0]
  const fields: DialogField[] = [
    { name: 'by', label: 'فرز حسب', options: columns, value: first.value },
    { name: 'order', label: 'الترتيب', options: ORDERS, value: 'asc' },
    { name: 'thenBy', label: 'ثم حسب', options: [{ value: '', label: '—' }, ...columns], value: '' },
    { name: 'thenOrder', label: 'الترتيب', options: ORDERS, value: 'asc' },
    { name: 'header', label: 'بياناتي لها عناوين', options: YES_NO, value: header ? 'yes' : 'no' },
  ]
  const answer = await ctl.dialogs.form('فرز', fields, 'فرز')
  if (!answer || ctl.sheet !== sheet) return
  const keys = [{ col: Number(answer.by), desc: answer.order === 'desc' }]
  if (answer.thenBy) keys.push({ col: Number(answer.thenBy), desc: answer.thenOrder === 'desc' })
  // Taken anew: another device may have added rows meanwhile.
  return ctl.cmd.sortRows(listHere(ctl), keys, answer.header === 'yes')
}

async function splitTexts(ctl: SheetController): Promise<void> {
  const { book, sheet } = ctl
  const field = { name: 'separator', label: 'الفاصل', options: SEPARATORS, value: ',' }
  const answer = await ctl.dialogs.form('تحويل النص إلى أعمدة', [field], 'تحويل')
  if (!answer || ctl.sheet !== sheet) return
  const range = clippedRange(ctl)
  await ctl.applyLarge('never', cellCount(range), () => textToColumns(book, sheet, range, answer.separator))
}

function dropRepeats(ctl: SheetController): void {
  const { book, sheet, calc } = ctl
  const region = listHere(ctl)
  const header = hasHeader(sheet, calc, region)
  if (!canReorder(ctl, region, header)) return
  const count = removeDuplicates(book, sheet, calc, region, header)
  if (count < 0) return // the guard has told why
  void ctl.dialogs.info('إزالة التكرارات', count ? `تمت إزالة ${count} صفًا مكررًا.` : 'لا توجد صفوف مكررة.')
}

export const SORTING = commandGroup<ListCommands>({
  sort: { needs: 'sort', commits: true, size: sheetSize, run: sort },
  sortDialog: { needs: 'sort', commits: true, size: sheetSize, run: ctl => void sortDialog(ctl) },
  sortRows: { needs: 'sort', commits: true, size: (_, range) => cellCount(range), run: sortRows },
  textToColumns: { needs: 'never', commits: true, run: ctl => void splitTexts(ctl) },
  removeDuplicates: { needs: 'never', commits: true, size: sheetSize, run: dropRepeats },
})

export const sortMenu: MenuEntry = ({ cmd }, place) =>
  place === 'cell'
    ? [
        { label: 'فرز من الأصغر إلى الأكبر', run: () => cmd.sort(false) },
        { label: 'فرز من الأكبر إلى الأصغر', run: () => cmd.sort(true) },
      ]
    : []

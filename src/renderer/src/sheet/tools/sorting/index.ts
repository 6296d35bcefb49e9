// Commands on a list: sorting it, splitting its texts into columns and removing rows that repeat.

import { highest } from '../../../../../common/longLists'
import { tr, trWith } from '../../../i18n'
import type { DialogField } from '../../../ui'
import { YES_NO } from '../../../ui'
import {
  askAbout,
  clippedRange,
  commandGroup,
  isAllShown,
  type ListCommands,
  type MenuEntry,
  recordsHere,
  recordsOfTable,
  type SheetController,
  span,
  tellGone,
  tellingLosses,
  wholeColumn,
  withRecords,
} from '../../commands'
import { cellCount, colName, holds, key, overlaps, unkey } from '../../model/address'
import { filledBefore } from '../../model/lists/filledBefore'
import { filteredList } from '../../model/lists/filtering'
import { filterRange } from '../../model/lists/filterStart'
import { columnTitle, type List, listAt, wholeList } from '../../model/lists/lists'
import { joinLists, shortenList } from '../../model/lists/newRecords'
import { recordTest } from '../../model/lists/recordTest'
import {
  isMergedAlike,
  placeRows,
  planSort,
  planUnique,
  type SortKey,
  type SortPlan,
} from '../../model/lists/sorting'
import { groupSums } from '../../model/lists/sums'
import { type CellRange, MAX_COLS, type PivotDef } from '../../model/records'
import { filledIn, isFilled } from '../../model/regions'
import { splitSteps } from '../../model/textToCells'
import { readied } from '../../model/together/renewal'
import type { Sheet } from '../../model/workbook'
import { orderBy, pivotAt, pivotsOf } from '../../pivot'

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

/** Whether rows of the range would leave the rest of their table behind, or take others into it. */
function cutsTable(sheet: Sheet, range: CellRange): boolean {
  const isWhole = ({ top, left, bottom, right }: CellRange) =>
    range.left <= left && range.right >= right && range.top >= top && range.bottom <= bottom
  const tables = [...(sheet.peek('tables')?.values() ?? [])]
  return tables.some(table => overlaps(table.range, range) && !isWhole(table.range))
}

const GROUP_SUMS =
  'بين سجلات القائمة مجاميع لمجموعات منها، ولن تصح إذا تغيرت أماكن الصفوف. حدد سجلات مجموعة واحدة وحدها، أو احذف المجاميع أولًا؛ لم يتغير شيء.'

const OWN_ORDER =
  'صفوف PivotTable تأتي من مصدره، وتُفرز بعمود واحد: الأول، أو أحد أعمدة القيم ما لم يعرض فروقًا أو إجماليًا تراكميًا أو نسبة من الصف. لفرز قائمة بجانبه حددها وحدها؛ لم يتغير شيء.'

/** False when merged cells, a table or sums of groups stand in the way; the user is told. */
export function canReorder(ctl: SheetController, range: CellRange, header: boolean): boolean {
  const { book, sheet, calc, dialogs } = ctl
  const records = header ? { ...range, top: range.top + 1 } : range
  if (pivotsOf(sheet).some(({ def: { out } }) => out && overlaps(out, range))) {
    void dialogs.info('PivotTable في النطاق', OWN_ORDER)
    return false
  }
  if (cutsTable(sheet, range)) {
    void dialogs.info('جدول موجود', 'في النطاق جزء من جدول. ضع المؤشر داخل الجدول ليُغيَّر وحده؛ لم يتغير شيء.')
    return false
  }
  if (groupSums(book, sheet, calc, records).size) {
    void dialogs.info('مجاميع بين السجلات', GROUP_SUMS)
    return false
  }
  return canTradePlaces(ctl, records)
}

/** False when merged cells stand in the way; the user is told. */
export function canTradePlaces({ sheet, dialogs }: SheetController, rows: CellRange): boolean {
  const isPossible = isMergedAlike(sheet, rows)
  if (!isPossible) {
    void dialogs.info(
      'خلايا مدمجة',
      'في القائمة خلايا مدمجة لا تتشابه في كل الصفوف. ألغِ دمجها أولًا؛ لم يتغير شيء.',
    )
  }
  return isPossible
}

const COUNTED_ANEW = 'ما يُحسب من صف إلى صف، كالرصيد، حُسب من جديد بهذا الترتيب'

/** What stays where it was beyond an empty row or column, though it looks like more of the records. */
function toldOfRest(ctl: SheetController, range: CellRange, header: boolean): string | null {
  const { book, sheet } = ctl
  const records = header ? { ...range, top: range.top + 1 } : range
  const { bottom } = records
  const isEmpty = !filledIn(sheet, { ...records, top: bottom + 1, bottom: bottom + 1 }).length
  const goesOn = isEmpty && recordTest(book, sheet, records).isRecord(bottom + 2)
  if (goesOn) return trWith('فُرز ما فوق الصف الفارغ {0}، وبقي ما تحته كما هو', bottom + 2)
  return toldOfGap(ctl, range)
}

function toldOfGap(ctl: SheetController, range: CellRange): string | null {
  const gap = [range.left - 1, range.right + 1].find(c => isGapInRecords(ctl, range, c))
  return gap === undefined ? null : trWith('بقي ما بعد العمود الفارغ {0} كما هو', colName(gap))
}

/** Whether what stands beyond the column has the same rows, as after a column was inserted into a list. */
function isGapInRecords(
  { book, sheet, calc }: SheetController,
  { top, left, bottom }: CellRange,
  c: number,
): boolean {
  const beyond = c < left ? c - 1 : c + 1
  if (beyond < 0 || beyond >= MAX_COLS || sheet.tableAt(top, left)) return false
  if (!isFilled(sheet.cell(top, beyond)) || filledIn(sheet, { top, left: c, bottom, right: c }).length)
    return false
  const others = wholeList(listAt(book, sheet, calc, top, beyond))
  return others.top === top && others.bottom === bottom
}

const ONE_FORMULA = 'في القائمة عمود تملأ صيغة واحدة عدة صفوف منه. انسخه والصقه قيمًا أولًا؛ لم يتغير شيء.'

/** Whether a formula with results in several rows would leave its place, and they their records. */
function movesSpill({ sheet, calc }: SheetController, plan: SortPlan): boolean {
  const spills = plan ? calc.spillsOf(sheet).filter(({ range }) => range.top < range.bottom) : []
  if (!plan || !spills.length) return false
  const first = new Set(spills.map(({ range }) => key(range.top, range.left)))
  const { keys, from, records } = plan.writes
  return from.some((k, i) => k !== keys[i] && first.has(k) && !!records[i]?.f)
}

/** The PivotTable whose rows these are, and the order of its own that sorts them alike. */
function pivotOrder(
  sheet: Sheet,
  range: CellRange,
  [{ col, desc = false, color }, second]: readonly SortKey[],
): { id: string; sort: PivotDef['sort'] } | null {
  const pivot = pivotAt(sheet, { r: range.top, c: col })
  const out = pivot?.def.out
  if (!out || !holds(range, { ...out, bottom: out.bottom - 1 }) || color !== undefined || second) return null
  const sort = orderBy(sheet, pivot.def, col, desc)
  return sort ? { id: pivot.id, sort } : null
}

function sortRows(ctl: SheetController, range: CellRange, keys: readonly SortKey[], header: boolean) {
  const { book, sheet, calc } = ctl
  const pivot = pivotOrder(sheet, range, keys)
  if (pivot) return ctl.cmd.pivotTools.sort(pivot.id, pivot.sort, range)
  if (!canReorder(ctl, range, header)) return
  const read = () => readied(book, planSort(sheet, calc, range, keys, header), plan => plan?.writes)
  const write = (plan: SortPlan) => {
    if (movesSpill(ctl, plan)) return void ctl.dialogs.info('فرز', ONE_FORMULA)
    const told = toldOfRest(ctl, range, header) ?? (plan?.running.length ? COUNTED_ANEW : null)
    const filter = sheet.field('filter')
    const filtered = filterRange(sheet, calc)
    const isSorted = book.transact(() => {
      if (!placeRows(book, plan)) return false
      if (filter && filtered && filtered.top < filter.range.top && holds(range, filtered))
        book.setSheet(sheet.id, { filter: { ...filter, range: filtered } })
      return true
    })
    if (!plan) book.undo.idleStep()
    if (isSorted && told) ctl.toast(told)
  }
  return ctl.applyPlanned('sort', read, write, sheet)
}

/** A part of the records is torn from the rest: not in rows that can't be seen. A table's own records stay whole. */
const maySort = (ctl: SheetController, what: 'whole' | 'selected', { records, table }: List) =>
  what === 'whole' || !!table || isAllShown(ctl, records)

const WHAT_TO_SORT = { title: 'فرز', question: 'بجانب التحديد بيانات أخرى. ما الذي يُفرز؟' }

function sort(ctl: SheetController, desc: boolean) {
  return withRecords(ctl, WHAT_TO_SORT, what => {
    const list = recordsHere(ctl)[what]
    if (!maySort(ctl, what, list)) return
    // Whether the first row is a record, only the user knows.
    if (list.isUnsure) return void sortDialog(ctl, what, desc)
    return sortRows(ctl, wholeList(list), [{ col: ctl.sel.active.c, desc }], list.headings > 0)
  })
}

/** From the menu of a filter's column, wherever the active cell stands. */
function sortFiltered(ctl: SheetController, sortKey: SortKey): unknown {
  const { book, sheet } = ctl
  const filter = sheet.field('filter')?.range
  if (!filter) return
  const table = () => sheet.tableAt(filter.top, filter.left)
  const found = table()
  if (!found) return sortRows(ctl, filteredList(book, sheet, filter), [sortKey], true)
  const run = (what: 'whole' | 'selected') => {
    // Taken anew: another device may have added rows meanwhile.
    const now = table()
    if (now) return sortRows(ctl, wholeList(recordsOfTable(ctl, now)[what]), [sortKey], true)
  }
  return withRecords(ctl, WHAT_TO_SORT, run, recordsOfTable(ctl, found))
}

async function sortDialog(ctl: SheetController, what: 'whole' | 'selected', desc = false): Promise<void> {
  const { sheet, calc, sel } = ctl
  const list = recordsHere(ctl)[what]
  if (!maySort(ctl, what, list)) return
  const region = wholeList(list)
  const header = list.headings > 0
  const all = span(region.left, region.right)
  const columns = all.map(c => ({
    value: String(c),
    label: header ? columnTitle(sheet, calc, list, c) || colName(c) : `${tr('العمود')} ${colName(c)}`,
    own: true,
  }))
  const first = columns.find(({ value }) => value === String(sel.active.c)) ?? columns[0]
  const fields: DialogField[] = [
    { name: 'by', label: 'فرز حسب', options: columns, value: first.value },
    { name: 'order', label: 'الترتيب', options: ORDERS, value: desc ? 'desc' : 'asc' },
    { name: 'thenBy', label: 'ثم حسب', options: [{ value: '', label: '—' }, ...columns], value: '' },
    { name: 'thenOrder', label: 'الترتيب', options: ORDERS, value: 'asc' },
    { name: 'header', label: 'بياناتي لها عناوين', options: YES_NO, value: header ? 'yes' : 'no' },
  ]
  const asked = await askAbout(ctl, all.map(wholeColumn), ctl.dialogs.form('فرز', fields, 'فرز'))
  if (!asked) return
  const { answer, now } = asked
  const chosen = [
    { by: answer.by, desc: answer.order === 'desc' },
    ...(answer.thenBy ? [{ by: answer.thenBy, desc: answer.thenOrder === 'desc' }] : []),
  ]
  const keys = chosen.flatMap(({ by, desc }) => {
    const column = now[Number(by) - region.left]
    return column ? { col: column.left, desc } : []
  })
  if (keys.length < chosen.length) return tellGone(ctl)
  // Taken anew: another device may have added rows meanwhile.
  return ctl.cmd.sortRows(wholeList(recordsHere(ctl)[what]), keys, answer.header === 'yes')
}

const askSort = (ctl: SheetController) =>
  void withRecords(ctl, WHAT_TO_SORT, what => void sortDialog(ctl, what))

const NO_SEPARATOR = 'الفاصل غير موجود في الخلايا المحددة، فلم يُقسم أي نص'
const ONLY_FORMULAS = 'الصيغ لا تُقسم: انسخ الخلايا والصقها قيمًا أولًا'

/** Whether only the results of formulas have the text in them. */
const showsInFormula = ({ sheet, calc }: SheetController, range: CellRange, text: string): boolean =>
  filledIn(sheet, range).some(([r, c, { f }]) => !!f && String(calc.value(sheet, r, c)).includes(text))

async function splitTexts(ctl: SheetController): Promise<void> {
  const { book, sheet } = ctl
  const field = { name: 'separator', label: 'الفاصل', options: SEPARATORS, value: ',' }
  const answer = await ctl.dialogs.form('تحويل النص إلى أعمدة', [field], 'تحويل')
  if (!answer || ctl.sheet !== sheet) return
  const range = clippedRange(ctl)
  const named = { ...range, right: range.left }
  await ctl.applyPlanned(
    'never',
    () => splitSteps(book, sheet, range, answer.separator, ctl.filteredOf(sheet)),
    writes => {
      const write = () => tellingLosses(ctl, sheet, named, () => book.setAllowedCells(writes))
      const beside = writes.keys.map(unkey).filter(([, c]) => c > range.left)
      if (!beside.length) {
        ctl.toast(showsInFormula(ctl, named, answer.separator) ? ONLY_FORMULAS : NO_SEPARATOR)
        return write()
      }
      const [top, bottom] = [beside[0][0], beside.at(-1)![0]]
      // The text that a row was until now is no record: what it is split into may be.
      const filled = filledBefore(sheet, { r: top, c: range.left + 1 }, bottom - top + 1)
      write()
      // Names are records before they are split, too. Only amounts under others show that a line was none.
      const isAmount = (r: number, c: number) => typeof sheet.cell(r, c)?.v === 'number'
      if (!beside.some(([r, c]) => isAmount(r, c) && isAmount(top - 1, c))) return
      const right = highest(beside.map(([, c]) => c))
      joinLists(book, sheet, ctl.calc, { top, left: range.left, bottom, right }, filled)
    },
  )
}

/** Records go whole, also where only some columns are compared. */
function dropRepeats(ctl: SheetController): unknown {
  const { book, sheet, calc } = ctl
  const title = 'إزالة التكرارات'
  const question = 'بجانب التحديد بيانات أخرى. ما الذي يُقارَن؟'
  // The rest keeps its order: so an empty row ends the records only where it ends the selection.
  const recordsSelected = () => recordsHere(ctl, clippedRange(ctl))
  const run = (what: 'whole' | 'selected') => {
    const records = recordsSelected()
    const whole = wholeList(records.whole)
    const { headings, table } = records.whole
    const header = headings > 0
    if (!canReorder(ctl, whole, header)) return
    const compared = wholeList(records[what])
    const find = () =>
      readied(
        book,
        planUnique(sheet, calc, whole, header, compared, ctl.filteredOf(sheet)),
        ({ plan }) => plan?.writes,
      )
    return ctl.afterReading(find, ({ removed, plan }) => {
      const told = removed ? toldOfGap(ctl, whole) : null
      const drop = () => {
        if (!placeRows(book, plan)) return false
        shortenList(book, sheet, calc, { ...whole, left: table?.[1].range.left ?? whole.left }, removed)
        return true
      }
      if (!ctl.apply('never', drop, sheet)) return // the user was told why
      if (told) ctl.toast(told)
      void ctl.dialogs.info(
        title,
        removed ? trWith('أُزيل من المكرر {0} صف.', removed) : 'لا توجد صفوف مكررة.',
      )
    })
  }
  return withRecords(ctl, { title, question }, run, recordsSelected())
}

export const SORTING = commandGroup<ListCommands>({
  sort: { needs: 'sort', commits: true, onOneArea: true, size: sheetSize, run: sort },
  sortDialog: { needs: 'sort', commits: true, onOneArea: true, size: sheetSize, run: askSort },
  sortFiltered: { needs: 'sort', commits: true, size: sheetSize, run: sortFiltered },
  sortRows: { needs: 'sort', commits: true, size: (_, range) => cellCount(range), run: sortRows },
  textToColumns: { needs: 'never', commits: true, onOneArea: true, run: ctl => void splitTexts(ctl) },
  removeDuplicates: { needs: 'never', commits: true, onOneArea: true, size: sheetSize, run: dropRepeats },
})

export const sortMenu: MenuEntry = ({ cmd }, place) =>
  place === 'cell'
    ? [
        { label: 'فرز من الأصغر إلى الأكبر', run: () => cmd.sort(false) },
        { label: 'فرز من الأكبر إلى الأصغر', run: () => cmd.sort(true) },
      ]
    : []

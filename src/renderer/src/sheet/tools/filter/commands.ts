// The commands of the AutoFilter, and the ways to them: key, buttons in the grid, context menu, bridge.

import {
  askAbout,
  type BridgeKeys,
  belowActiveCell,
  commandGroup,
  type GridAddition,
  type KeyBinding,
  listSelected,
  type MenuEntry,
  type SheetController,
  wholeColumn,
} from '../../commands'
import { reapplyFilters } from '../../model/lists/filteredRows'
import { filterRange } from '../../model/lists/filterStart'
import { groupTotals } from '../../model/lists/groupTotals'
import { listAt, wholeList } from '../../model/lists/lists'
import type { FilterRule, SheetFilter } from '../../model/records'
import { shownText } from '../../model/text/cellText'
import { typedCount } from '../parts'
import { type Condition, withCondition } from './conditions'
import { FILTER_MENU } from './FilterMenu'
import { keepHiddenSoon } from './keeping'

interface FilterCommands {
  toggleFilter(): void
  clearFilters(): void
  filterByValue(): void
  openFilterMenu(col: number, x: number, y: number): void
  /** Null shows every value. */
  setFilterValues(col: number, texts: string[] | null): void
  setFilterRule(col: number, rule: FilterRule): void
  askTopFilter(col: number): Promise<void>
}

interface DataFilterCommands {
  /** As `clearFilters`, and removes the advanced filter. */
  clearAll(): void
  readonly canReapply: boolean
  reapply(): void
}

declare module '../../commands/contract' {
  interface DataCommands extends DataFilterCommands {}
  interface SheetCommands extends FilterCommands {
    readonly data: DataCommands
  }
}

function write({ book, sheet, calc }: SheetController, filter: SheetFilter | null): void {
  const range = filter && filter.range === sheet.field('filter')?.range && filterRange(sheet, calc)
  reapplyFilters(sheet, calc)
  book.setSheet(sheet.id, { filter: range ? { ...filter, range } : filter })
}

/** Dropped when the filter has gone meanwhile. */
function setCondition(ctl: SheetController, col: number, condition: Condition): void {
  const filter = ctl.sheet.field('filter')
  if (filter) write(ctl, withCondition(filter, col, condition))
}

/** False when no column had a condition. */
function clearConditions(ctl: SheetController): boolean {
  const filter = ctl.sheet.field('filter')
  if (!filter || !Object.keys({ ...filter.criteria, ...filter.rules }).length) return false
  write(ctl, { range: filter.range, criteria: {} })
  return true
}

const sayNothingToClear = (ctl: SheetController) => ctl.toast('لا توجد تصفية لمسحها')

function filterByValue(ctl: SheetController): void {
  const { book, sheet, calc } = ctl
  const { r, c } = ctl.sel.active
  const filter = sheet.field('filter') ?? {
    range: wholeList(listAt(book, sheet, calc, r, c)),
    criteria: {},
  }
  // A condition beside the list would hide rows, and have no button to take it back with.
  if (c < filter.range.left || c > filter.range.right) {
    void ctl.dialogs.info(
      'تصفية',
      'الخلية المحددة خارج أعمدة التصفية الحالية. أوقف التصفية أولًا لتصفية قائمة أخرى.',
    )
    return
  }
  const { range } = filter
  const first = filterRange(sheet, calc)?.top
  const isTitle = first !== undefined && r <= first
  // By the text of a title or a total no record would be left.
  if (isTitle || r > range.bottom || groupTotals(sheet, range).has(r))
    void ctl.dialogs.info('تصفية', 'اختر خلية في أحد سجلات القائمة.')
  else write(ctl, withCondition(filter, c, [shownText(sheet, calc, r, c)]))
}

async function askTopFilter(ctl: SheetController, col: number): Promise<void> {
  const choice = (name: string, label: string, first: string, second: string) => ({
    name,
    label,
    value: 'first',
    options: [
      { value: 'first', label: first },
      { value: 'second', label: second },
    ],
  })
  const question = ctl.dialogs.form('أعلى 10', [
    choice('where', 'إظهار', 'الأعلى', 'الأدنى'),
    { name: 'n', label: 'العدد', en: 'Count', type: 'number', value: '10' },
    choice('unit', 'الوحدة', 'عناصر', 'بالمئة'),
  ])
  const asked = await askAbout(ctl, [wholeColumn(col)], question)
  if (!asked) return
  const { n, unit, where } = asked.answer
  ctl.cmd.setFilterRule(asked.now[0]!.left, {
    kind: 'top',
    n: typedCount(n),
    percent: unit === 'second',
    bottom: where === 'second',
  })
}

const GUARDED = { needs: 'autoFilter', commits: true } as const

export const FILTERS = commandGroup<FilterCommands>({
  toggleFilter: {
    ...GUARDED,
    run: ctl =>
      write(ctl, ctl.sheet.field('filter') ? null : { range: wholeList(listSelected(ctl)), criteria: {} }),
  },
  clearFilters: { ...GUARDED, run: ctl => clearConditions(ctl) || sayNothingToClear(ctl) },
  filterByValue: { ...GUARDED, run: filterByValue },
  openFilterMenu: { ...GUARDED, run: (ctl, col, x, y) => ctl.show(FILTER_MENU, { col, x, y }) },
  setFilterValues: { ...GUARDED, size: (_ctl, _col, texts) => texts?.length ?? 0, run: setCondition },
  setFilterRule: { ...GUARDED, run: setCondition },
  askTopFilter: { ...GUARDED, run: askTopFilter },
})

export const CLEAR_ALL_FILTERS = commandGroup<DataFilterCommands>(
  {
    clearAll: {
      ...GUARDED,
      run(ctl) {
        const { book, sheet } = ctl
        const isAdvanced = !!sheet.field('advFilter')
        if (!clearConditions(ctl) && !isAdvanced) sayNothingToClear(ctl)
        if (isAdvanced) book.setSheet(sheet.id, { advFilter: null })
      },
    },
    canReapply: { read: ({ sheet }) => !!(sheet.field('filter') ?? sheet.field('advFilter')) },
    reapply: {
      needs: 'cells',
      run(ctl) {
        reapplyFilters(ctl.sheet, ctl.calc)
        ctl.calc.clear()
        ctl.refresh()
        keepHiddenSoon(ctl)
        ctl.toast('أُعيد تطبيق التصفية')
      },
    },
  },
  'data',
)

export const FILTER_KEY: KeyBinding = { keys: ['Ctrl+Shift+L'], run: ctl => ctl.cmd.toggleFilter() }

/** On a title with a filter button. */
export const FILTER_MENU_KEY: KeyBinding = {
  keys: ['Alt+ArrowDown'],
  when: ({ sheet, sel: { active } }) => {
    const list = sheet.field('filter')?.range
    return !!list && active.r === list.top && active.c >= list.left && active.c <= list.right
  },
  run: ctl => {
    const corner = belowActiveCell(ctl)
    if (corner) ctl.cmd.openFilterMenu(ctl.sel.active.c, corner.x, corner.y)
  },
}

export const filterButtons: GridAddition = ({ cmd }) => ({ onFilterButton: cmd.openFilterMenu })

export const filterByValueEntry: MenuEntry = ({ cmd }, place) =>
  place === 'cell' ? [{ label: 'تصفية حسب قيمة الخلية', run: cmd.filterByValue }] : []

export const FILTER_BRIDGE: BridgeKeys = {
  filter: (ctl, col: number, texts: string[]) => ctl.cmd.setFilterValues(col, texts),
}

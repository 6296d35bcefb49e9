// The commands of Flash Fill, consolidation and the advanced filter.

import { trWith } from '../../../i18n'
import { commandGroup, type KeyBinding, listSelected, type SheetController, span } from '../../commands'
import { flashFill } from '../../dataTools'
import { rangeName } from '../../model/address'
import { type List, listAt, listIn, wholeList } from '../../model/lists/lists'
import { currentRegion } from '../../model/regions'
import { ADVANCED_FILTER_DIALOG } from './AdvancedFilterDialog'
import { CONSOLIDATE_DIALOG } from './ConsolidateDialog'

interface DataToolCommands {
  flashFill(): void
  consolidate(): void
  /** Opens the advanced filter's dialog. */
  advanced(): void
}

/**
 * Declaration merging adds these commands to the shared contract, so that callers can reach them
 * through cmd.data with their types.
 */
declare module '../../commands/contract' {
  interface DataCommands extends DataToolCommands {}
}

const NO_PATTERN =
  'لم نتعرّف على نمط. اكتب مثالًا أو اثنين في العمود بجانب البيانات (مثل الاسم الأول من الاسم الكامل)، ثم اختر «تعبئة سريعة» أو اضغط Ctrl+E.'

/** The list that the column belongs to, or the table that it stands beside. */
function listBeside({ book, sheet, calc }: SheetController, r: number, c: number): List {
  // A list of one column has nothing beside it to learn from. When left equals right, the region
  // around the cell is searched instead, and it may take in a neighbouring table.
  const own = listAt(book, sheet, calc, r, c)
  if (own.records.left < own.records.right) return own
  return listIn(book, sheet, calc, currentRegion(sheet, r, c, { takesTables: true }))
}

function fillByExample(ctl: SheetController): void {
  const { book, sheet, calc, protection } = ctl
  const { r, c } = ctl.sel.active
  // Noted before the attempt, so that the end can tell a refused change from a missing pattern and
  // not blame the examples for it.
  const { refusals } = protection
  const list = listBeside(ctl, r, c)
  const region = wholeList(list)
  // Both attempts share everything except whether the top row of the region is taken as headings.
  const fill = (header: boolean) => flashFill(book, sheet, calc, region, c, header, ctl.filteredOf())
  const titles = span(region.left, region.right).map(col => calc.value(sheet, region.top, col))
  // Without declared headings, the top row passes as titles only if each of its cells holds text
  // that is not empty; one number or one blank is enough to fail it.
  const isTitled = list.headings > 0 || titles.every(title => title && typeof title === 'string')
  // The attempt with headings comes first. The second runs only if the first was skipped or gave
  // nothing back; a result whose count is 0 is kept and leads to the branch below.
  const filled = (isTitled && fill(true)) || fill(false)
  if (filled?.count) {
    ctl.selectRange(filled.range)
    ctl.toast(trWith('تعبئة سريعة: تم ملء {0} خلية', filled.count))
  } else if (protection.refusals === refusals) void ctl.dialogs.info('تعبئة سريعة', NO_PATTERN)
}

/**
 * A filter already stored on the sheet fills the form with its own range and criteria; otherwise
 * the list at the selection is proposed, with no criteria.
 */
function askAdvanced(ctl: SheetController): void {
  const filter = ctl.sheet.field('advFilter')
  ctl.show(ADVANCED_FILTER_DIALOG, {
    list: rangeName(filter?.range ?? wholeList(listSelected(ctl))),
    criteria: filter?.criteria ?? '',
  })
}

const ON_CELLS = { needs: 'cells', commits: true } as const

export const DATA_TOOLS = commandGroup<DataToolCommands>(
  {
    flashFill: { ...ON_CELLS, size: ({ sheet }) => sheet.cells._map.size, run: fillByExample },
    consolidate: {
      ...ON_CELLS,
      run: ctl => ctl.show(CONSOLIDATE_DIALOG, { selection: rangeName(ctl.sel.range) }),
    },
    advanced: { ...ON_CELLS, run: askAdvanced },
  },
  'data',
)

/**
 * It runs the command and not fillByExample itself, so the key goes by the same conditions as the
 * command.
 */
export const FLASH_FILL_KEY: KeyBinding = { keys: ['Ctrl+E'], run: ({ cmd }) => cmd.data.flashFill() }

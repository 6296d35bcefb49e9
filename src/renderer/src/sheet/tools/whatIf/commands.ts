// The what-if commands of the Data tab.

import {
  askAbout,
  clippedRange,
  commandGroup,
  listRange,
  rangesOf,
  type SheetController,
  span,
} from '../../commands'
import { cellCount } from '../../model/address'
import { dataTableOf, historyOf, makeDataTable } from '../../whatIf'
import { cellPick } from '../picking'
import { FORECAST_DIALOG } from './ForecastDialog'
import { SCENARIO_MANAGER } from './ScenarioManager'
import { seekGoal } from './seekGoal'

/**
 * Offers four commands in the data group: scenarios, Goal Seek, data table and forecast. Those
 * that wait for an answer run through `asking`, while the other two show a dialog at once. The
 * module augmentation adds the same signatures to `DataCommands`, so the interface and the command
 * group have to change together.
 */
interface WhatIfCommands {
  scenarios(): void
  goalSeek(): void
  dataTable(): void
  forecast(): void
}

declare module '../../commands/contract' {
  interface DataCommands extends WhatIfCommands {}
}

const DATA_TABLE = 'جدول البيانات'
const SELECT_TABLE =
  'حدد الجدول كاملًا أولًا: الصيغة في الزاوية (أو في الصف الأول) والقيم التي تريد تجربتها في العمود الأول أو الصف الأول.'
const SELECT_SERIES = 'حدد عمودين: الخط الزمني (تواريخ أو أرقام متباعدة بانتظام) ثم القيم.'

async function askDataTable(ctl: SheetController): Promise<void> {
  const { book, sheet, dialogs } = ctl
  const selected = clippedRange(ctl)
  // A data table needs a formula or values beside its results, so a selection one row high or one
  // column wide, such as B2:B9, ends here before the form opens.
  if (selected.top === selected.bottom || selected.left === selected.right)
    return dialogs.info(DATA_TABLE, SELECT_TABLE)
  const question = dialogs.form(DATA_TABLE, [
    { name: 'row', label: 'خلية إدخال الصف', pick: cellPick(ctl) },
    { name: 'col', label: 'خلية إدخال العمود', pick: cellPick(ctl) },
  ])
  const asked = await askAbout(ctl, [selected], question)
  if (!asked) return
  // From here on the range that came back with the answer counts, not `selected`, which was read
  // before the wait.
  const range = asked.now[0]!
  const def = dataTableOf(range, asked.answer.row, asked.answer.col)
  if (!def) return dialogs.info(DATA_TABLE, 'اكتب خلية إدخال واحدة على الأقل، مثل B2.')
  await ctl.applyLarge('cells', cellCount(range), () => makeDataTable(book, sheet, def))
}

function openForecast(ctl: SheetController): void {
  const region = listRange(ctl)
  const areas = rangesOf(ctl.sel)
  // The leftmost column is the timeline, whichever was picked first: areas that start in columns 3
  // and 0 give 0 and 3. Areas that all start in one column leave `amounts` undefined, and columns
  // after the second are ignored.
  const [times, amounts] =
    areas.length > 1
      ? [...new Set(areas.map(({ left }) => left))].sort((a, b) => a - b) // columns that were chosen apart, with Ctrl
      : span(region.left, region.right)
  if (amounts === undefined) void ctl.dialogs.info('ورقة التوقعات', SELECT_SERIES)
  else ctl.show(FORECAST_DIALOG, historyOf(ctl.calc, ctl.sheet, region, [times, amounts]))
}

const asking = (ask: (ctl: SheetController) => Promise<void>) => (ctl: SheetController) =>
  void ctl.returnFocusAfter(ask(ctl))

export const WHAT_IF = commandGroup<WhatIfCommands>(
  {
    scenarios: { needs: 'cells', commits: true, run: ctl => ctl.show(SCENARIO_MANAGER) },
    goalSeek: { needs: 'cells', commits: true, run: asking(seekGoal) },
    dataTable: { needs: 'cells', commits: true, onOneArea: true, run: asking(askDataTable) },
    forecast: { needs: 'cells', commits: true, run: openForecast },
  },
  'data',
)

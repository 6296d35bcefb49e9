// Series: the command that opens its dialog.

import { commandGroup } from '../../commands'
import { SERIES_DIALOG } from './SeriesDialog'

export { SERIES_DIALOG }

interface SeriesCommands {
  series(): void
}

/**
 * Declaration merging adds series() to the shared EditingCommands contract; the group must be
 * registered under 'editing' to match.
 */
declare module '../../commands/contract' {
  interface EditingCommands extends SeriesCommands {}
}

/**
 * The open edit is committed first, so the fill starts from the typed value.
 */
export const SERIES = commandGroup<SeriesCommands>(
  { series: { needs: 'cells', commits: true, onOneArea: true, run: ctl => ctl.show(SERIES_DIALOG) } },
  'editing',
)

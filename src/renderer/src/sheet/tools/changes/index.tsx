// The change log on screen: it is kept while the workbook is open, and shown in a pane.

import { Group } from '../../../ui'
import { loggedChanges, watchChanges } from '../../changeLog'
import { authorOf, type BridgeKeys, commandGroup, type OpenListener, useCommands } from '../../commands'
import { PaneButton, togglePane } from '../checks'
import { CHANGES_PANE } from './ChangesPane'

/**
 * Ties the change log to the sheet: a listener starts the watching of a workbook, a command and
 * its button toggle the pane, and the bridge hands out the same log that the pane reads.
 */
export { CHANGES_PANE }

interface ChangeCommands {
  showChanges(): void
}

/**
 * Merged into the shared interface, so that review.showChanges is known to the type checker.
 */
declare module '../../commands/contract' {
  interface ReviewCommands extends ChangeCommands {}
}

export const CHANGES = commandGroup<ChangeCommands>(
  { showChanges: { needs: 'cells', run: ctl => togglePane(ctl, CHANGES_PANE) } },
  'review',
)

export const CHANGES_BRIDGE: BridgeKeys = { changes: ({ book }) => loggedChanges(book) }

/**
 * The author is passed as a function, so the name can be looked up later instead of being fixed
 * here.
 */
export const logChanges: OpenListener = ctl => watchChanges(ctl.book, () => authorOf(ctl))

export function ChangesGroup() {
  const { review } = useCommands()
  return (
    <Group title="التغييرات">
      <PaneButton pane={CHANGES_PANE} label="إظهار التغييرات" onClick={() => review.showChanges()} />
    </Group>
  )
}

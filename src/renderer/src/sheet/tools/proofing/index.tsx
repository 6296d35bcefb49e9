// Help with the words in cells: spelling, the thesaurus and the translator.

import { Btn, Group, Icon } from '../../../ui'
import { commandGroup, type KeyBinding, useCommands } from '../../commands'
import { PaneButton, togglePane } from '../checks'
import { SPELLING_DIALOG } from './SpellingDialog'
import { THESAURUS_PANE, TRANSLATE_PANE } from './wordPanes'

export { SPELLING_DIALOG, THESAURUS_PANE, TRANSLATE_PANE }

interface ProofingCommands {
  spelling(): void
  thesaurus(): void
  translate(): void
}

/**
 * Merges these commands into ReviewCommands, which is what lets `cmd.review.spelling()` pass the
 * type check. A command added to ProofingCommands needs its entry in PROOFING too.
 */
declare module '../../commands/contract' {
  interface ReviewCommands extends ProofingCommands {}
}

export const PROOFING = commandGroup<ProofingCommands>(
  {
    spelling: { needs: 'cells', commits: true, run: ctl => ctl.show(SPELLING_DIALOG) },
    thesaurus: { needs: 'cells', commits: true, run: ctl => togglePane(ctl, THESAURUS_PANE) },
    translate: { needs: 'cells', commits: true, run: ctl => togglePane(ctl, TRANSLATE_PANE) },
  },
  'review',
)

/**
 * Runs the same command as the button below, so its `needs` and `commits` hold for the key as
 * well.
 */
export const SPELLING_KEY: KeyBinding = { keys: ['F7'], run: ({ cmd }) => cmd.review.spelling() }

/**
 * `review.statistics` is no member of ProofingCommands: it comes from the merged ReviewCommands,
 * so the button depends on that command being registered under `review` elsewhere. The F7 given
 * here is only the button's label for the shortcut; the binding itself is SPELLING_KEY, and both
 * must change together.
 */
export function ProofingGroup() {
  const { review } = useCommands()
  return (
    <Group title="تدقيق">
      <Btn
        large
        icon={<Icon name="spelling" />}
        label="تدقيق إملائي"
        shortcut="F7"
        onClick={() => review.spelling()}
      />
      <PaneButton pane={THESAURUS_PANE} label="المرادفات" onClick={() => review.thesaurus()} />
      <Btn
        large
        icon={<Icon name="word-count" />}
        label="إحصائيات المصنف"
        onClick={() => review.statistics()}
      />
    </Group>
  )
}

export function LanguageGroup() {
  const { review } = useCommands()
  return (
    <Group title="اللغة">
      <PaneButton pane={TRANSLATE_PANE} label="ترجمة" onClick={() => review.translate()} />
    </Group>
  )
}

// The commands that lead to help.

import { FeedbackDialog } from '../../../help'
import type { Controller, DialogEntry, KeyEntry } from '../../commands'

export interface HelpCommands {
  /** Unlike `showPanel`, it leaves an open help pane open. */
  showHelp(): void
  /**
   * Opens the same pane as `showHelp`, as does `learnRecording`.
   */
  inkHelp(): void
  learnRecording(): void
  openFeedback(): void
}

declare module '../../commands/contract' {
  interface PointCommands extends HelpCommands {}
}

export const APP = 'Slidmere'

export const HELP_KEY: KeyEntry = { chords: ['F1'], run: ({ cmd }) => cmd.showHelp() }

/**
 * One constant serves every editor, since the controller arrives only when the dialog is drawn.
 */
const FEEDBACK_DIALOG: DialogEntry = {
  family: 'question',
  Dialog: ({ controller: { host }, onClose }) => (
    <FeedbackDialog
      session={host.session}
      app={APP}
      onClose={onClose}
      onSent={() => {
        // Closed before the toast, so the thanks appear over the editor and not behind an open
        // dialog.
        onClose()
        host.toast('شكرًا، وصلت ملاحظتك')
      }}
    />
  ),
}

export function helpCommands(controller: Controller): HelpCommands {
  // Sets the panel instead of toggling it, so pressing F1 twice leaves the help pane open.
  const showHelp = () => controller.set({ panel: 'help' })
  return {
    showHelp,
    inkHelp: showHelp,
    learnRecording: showHelp,
    openFeedback: () => controller.openDialog(FEEDBACK_DIALOG),
  }
}

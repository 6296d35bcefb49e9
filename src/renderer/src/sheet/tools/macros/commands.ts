// The commands that record and run macros, and the keys that a workbook's macros take.

import { commandGroup, type KeyBinding, type SheetController } from '../../commands'
import { macrosOf } from '../../model/macros'
import type { SheetMacro } from '../../model/records'
import { MACROS_DIALOG } from './MacrosDialog'
import { runMacro } from './playback'
import { recordActions, recorder, recordMacro, stopRecording } from './recording'

interface MacroCommands {
  readonly recording: boolean
  /** The next macro is recorded with references that count from its first cell. */
  readonly relative: boolean
  macros(): void
  /** Starts recording a macro, or stops whichever recording runs. */
  record(): void
  toggleRelative(): void
  runMacro(name: string): void
}

interface ActionRecording {
  recordActions(): void
}

declare module '../../commands/contract' {
  interface ViewCommands extends MacroCommands {}
  interface AutomateCommands extends ActionRecording {}
}

export const MACROS = commandGroup<MacroCommands>(
  {
    recording: { read: ctl => !!recorder.get(ctl).recording },
    relative: { read: ctl => recorder.get(ctl).relative },
    macros: { needs: 'cells', commits: true, run: ctl => ctl.show(MACROS_DIALOG) },
    record: {
      needs: 'cells',
      commits: true,
      run: ctl => (recorder.get(ctl).recording ? stopRecording(ctl) : void recordMacro(ctl)),
    },
    toggleRelative: {
      needs: 'cells',
      run: ctl => recorder.set(ctl, { relative: !recorder.get(ctl).relative }),
    },
    runMacro: { needs: 'cells', commits: true, run: runMacro },
  },
  'view',
)

export const RECORD_ACTIONS = commandGroup<ActionRecording>(
  { recordActions: { needs: 'cells', commits: true, run: recordActions } },
  'automate',
)

const chordOf = ({ key }: SheetMacro) => `Ctrl+Shift+${key}`
const withKeys = ({ book }: SheetController) => Object.values(macrosOf(book)).filter(({ key }) => key)

/** Of two macros with one letter, the one stored first. */
export const MACRO_KEYS: KeyBinding = {
  keys: ctl => withKeys(ctl).map(chordOf),
  run: (ctl, _, chord) => ctl.cmd.view.runMacro(withKeys(ctl).find(macro => chordOf(macro) === chord)!.name),
}

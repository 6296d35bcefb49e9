// The commands of the Automate tab. They open scripts; only the panes run them.

import { tr } from '../../../i18n'
import { commandGroup } from '../../commands'
import {
  BLANK_SCRIPT,
  GALLERY,
  nextScriptName,
  type SampleScript,
  scriptNamed,
  scriptsOf,
} from '../../scripts'
import { SCRIPT_EDITOR } from './ScriptEditor'
import { SCRIPTS_LIST } from './ScriptsList'

/**
 * Supplies the automate commands by which the tab and the panes reach scripts. Opening a new
 * script, a saved one or a sample ends in the same editor pane, and what is passed to it decides
 * whether it counts as already in the workbook.
 */
interface ScriptCommands {
  /** The names of the saved scripts, sorted. */
  readonly scripts: readonly string[]
  /**
   * The type leaves the code out: callers show a sample by name and description and open it by id.
   */
  readonly gallery: readonly Omit<SampleScript, 'code'>[]
  newScript(): void
  openScript(name: string): void
  viewScripts(): void
  openSample(id: string): void
}

declare module '../../commands/contract' {
  interface AutomateCommands extends ScriptCommands {}
  interface SheetCommands {
    readonly automate: AutomateCommands
  }
}

export const SCRIPTS = commandGroup<ScriptCommands>(
  {
    scripts: { read: ({ book }) => Object.keys(scriptsOf(book)).sort() },
    gallery: { read: () => GALLERY },
    newScript: {
      needs: 'cells',
      // No saved is passed, so the editor treats this as a script not yet in the workbook. The
      // same holds for samples.
      run: ctl => ctl.show(SCRIPT_EDITOR, { name: nextScriptName(ctl.book), code: BLANK_SCRIPT }),
    },
    openScript: {
      needs: 'cells',
      run: (ctl, name) => {
        // Looked up at the click, as the script may have been deleted or renamed since the name
        // was listed; then nothing opens.
        const saved = scriptNamed(ctl.book, name)
        if (saved) ctl.show(SCRIPT_EDITOR, { name, code: saved.code, saved })
      },
    },
    viewScripts: {
      needs: 'cells',
      // A second call hides the list again, so one button both opens and closes it.
      run: ctl => (ctl.isShown(SCRIPTS_LIST) ? ctl.hide(SCRIPTS_LIST) : ctl.show(SCRIPTS_LIST)),
    },
    openSample: {
      needs: 'cells',
      run: (ctl, id) => {
        // An unknown id opens nothing. The sample's name is translated here and becomes the
        // suggested name of the script.
        const sample = GALLERY.find(each => each.id === id)
        if (sample) ctl.show(SCRIPT_EDITOR, { name: tr(sample.name), code: sample.code })
      },
    },
  },
  'automate',
)

// Defined names: the commands that make, list and use them.

import { commandGroup, type KeyBinding } from '../../commands'
import { definedNames } from '../entry'
import { defineName } from './defineName'
import { createFromSelection } from './fromSelection'
import { NAME_MANAGER } from './NameManager'

export { NAME_MANAGER }

interface NameCommands {
  /** Each once, whatever its scopes. */
  readonly names: readonly string[]
  nameManager(): void
  defineName(): void
  useName(name: string): void
  createFromSelection(): void
}

/**
 * Adds these commands to the type of the formulas group, which is what lets
 * `cmd.formulas.nameManager()` below compile. The group's name given to commandGroup has to agree
 * with it.
 */
declare module '../../commands/contract' {
  interface FormulasCommands extends NameCommands {}
}

export const NAMES = commandGroup<NameCommands>(
  {
    names: { read: ({ book }) => definedNames(book) },
    nameManager: { needs: 'cells', commits: true, run: ctl => ctl.show(NAME_MANAGER) },
    defineName: { needs: 'cells', commits: true, run: ctl => void defineName(ctl) },
    useName: { needs: 'cells', run: ({ editing }, name) => editing.insertText(name) },
    createFromSelection: {
      needs: 'cells',
      commits: true,
      onOneArea: true,
      // The promise is dropped on purpose: the command returns at once, while the function goes on
      // waiting for its form.
      run: ctl => void createFromSelection(ctl),
    },
  },
  'formulas',
)

export const NAME_MANAGER_KEY: KeyBinding = {
  keys: ['Ctrl+F3'],
  ignores: ['Alt', 'Shift'],
  // Runs the command instead of showing the dialog itself, so what the command declares stays in
  // one place.
  run: ({ cmd }) => cmd.formulas.nameManager(),
}

// The Formulas tab, and the commands that only it has.

import { commandGroup, type RibbonTab, recentFunctions } from '../../commands'
import { AuditingGroup, CalculationGroup, NamesGroup, WatchGroup } from './groups'
import { LibraryGroup } from './LibraryGroup'
import './formulas.css'

type CalcMode = 'auto' | 'manual'

/**
 * The part of the formulas commands that is defined here; the declaration below merges it with the
 * rest.
 */
interface FormulasTabCommands {
  readonly calcMode: CalcMode
  /** The functions used last, newest first. */
  readonly recent: readonly string[]
  setCalcMode(mode: CalcMode): void
}

/**
 * Merges these members into the shared FormulasCommands, so that `cmd.formulas.calcMode`
 * type-checks wherever the commands are used.
 */
declare module '../../commands/contract' {
  interface FormulasCommands extends FormulasTabCommands {}
}

/**
 * Automatic is the default: whatever the book holds under 'calc', other than 'manual', reads as
 * 'auto'.
 */
export const FORMULAS = commandGroup<FormulasTabCommands>(
  {
    calcMode: { read: ({ book }) => (book.prop('calc') === 'manual' ? 'manual' : 'auto') },
    recent: { read: recentFunctions },
    setCalcMode: {
      needs: 'cells',
      run: ({ book, cmd }, mode) => {
        // Automatic is stored as null, which the reader above turns back into 'auto'.
        book.setProp('calc', mode === 'manual' ? mode : null)
        // Formulas may have gone stale in manual mode, so going back to automatic calculates at
        // once, after the new mode is stored.
        if (mode === 'auto') cmd.formulas.calculateNow()
      },
    },
  },
  'formulas',
)

export const FORMULAS_TAB: RibbonTab = {
  label: 'صيغ',
  groups: [LibraryGroup, NamesGroup, AuditingGroup, WatchGroup, CalculationGroup],
}

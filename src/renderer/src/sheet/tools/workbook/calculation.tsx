// Manual calculation: results stay as they are until they are asked for, and the status bar says that they are old.

import { trAs } from '../../../i18n'
import { stop } from '../../../ui'
import {
  type CalculationCommands,
  commandGroup,
  type KeyBinding,
  type OpenListener,
  toolState,
  useCommands,
  useWatch,
} from '../../commands'

/**
 * Keeps a flag for each controller that says whether results may be out of date. `watchStale` sets
 * it on document updates, `calculateNow` clears it, and `CalculateButton` shows only while it is
 * set.
 */
const calculation = toolState(() => ({ stale: false }))

export const watchStale: OpenListener = ctl => {
  const { book } = ctl
  // This runs on every document update, not just on edits of cells. Outside manual mode it sets
  // the flag to false, so the update that leaves manual mode also hides the button.
  const onUpdate = () => calculation.set(ctl, { stale: book.prop('calc') === 'manual' })
  book.ydoc.on('update', onUpdate)
  return () => book.ydoc.off('update', onUpdate)
}

export const CALCULATION = commandGroup<CalculationCommands>(
  {
    stale: { read: ctl => calculation.get(ctl).stale },
    calculateNow: {
      needs: 'cells',
      run: ctl => {
        ctl.calc.clear()
        calculation.set(ctl, { stale: false })
        ctl.refresh()
      },
    },
    calculateSheet: {
      needs: 'cells',
      // The flag stays as it is, since other sheets may still hold old results.
      run: ctl => {
        ctl.calc.clearSheet(ctl.sheet.id)
        ctl.refresh()
      },
    },
  },
  'formulas',
)

export const CALCULATION_KEYS: readonly KeyBinding[] = [
  { keys: ['F9'], ignores: ['Ctrl', 'Alt'], run: ({ cmd }) => cmd.formulas.calculateNow() },
  { keys: ['Shift+F9'], ignores: ['Ctrl', 'Alt'], run: ({ cmd }) => cmd.formulas.calculateSheet() },
]

export function CalculateButton() {
  const { formulas } = useCommands()
  if (!useWatch(() => formulas.stale)) return null
  return (
    <button type="button" onMouseDown={stop} onClick={() => formulas.calculateNow()}>
      {trAs('حساب', 'Calculate')}
    </button>
  )
}

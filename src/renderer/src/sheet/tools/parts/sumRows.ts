// The functions of the AutoSum menu.

import type { MenuRow } from '../../../ui'
import type { SheetCommands } from '../../commands'

/**
 * Each row holds its call back until it is run, so building the list changes nothing; the
 * function's name, not the label, decides the result.
 */
export const sumRows = (cmd: SheetCommands): MenuRow[] => [
  { label: 'المجموع', en: 'Sum', run: () => cmd.autoSum('SUM') },
  { label: 'المتوسط', run: () => cmd.autoSum('AVERAGE') },
  { label: 'عدد الأرقام', run: () => cmd.autoSum('COUNT') },
  { label: 'الحد الأقصى', run: () => cmd.autoSum('MAX') },
  { label: 'الحد الأدنى', run: () => cmd.autoSum('MIN') },
]

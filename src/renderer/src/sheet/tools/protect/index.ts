// Protecting sheets and the workbook. What protection refuses is decided in `commands/protection.ts`.

import './protect.css'

export { PROTECT } from './commands'
export { EDIT_RANGES_DIALOG } from './EditRangesDialog'
export { PROTECT_DIALOG } from './ProtectSheetDialog'

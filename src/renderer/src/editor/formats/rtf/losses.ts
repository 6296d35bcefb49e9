// What a Rich Text file cannot keep of a document.

import { hasSpecialBorder, type LossTable, NOT_IN_OFFICE } from '../losses'

export const LOST_IN_RTF: LossTable = { ...NOT_IN_OFFICE, 'حدود الصفحة': hasSpecialBorder }

// The tables that analysis tools make, and how a number is written into them.

import { ERR } from '../calc'

/** Labels are in the interface's language already, since the names of variables beside them are the user's own. */
export type ToolCell = number | string | null
export type ToolTable = ToolCell[][]

/** A text, and no error value. */
export const NOT_AVAILABLE = '#N/A'

/** To 12 significant digits. A statistic that has no value, as after a division by zero, is an error's text. */
export function rounded(value: number): number | string {
  return Number.isFinite(value) ? Number(value.toPrecision(12)) : ERR.div0.message
}

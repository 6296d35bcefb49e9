// Tables of many narrow columns, as sheets have them: where the words find no room, the cells get narrow margins.
import type { CellPadding } from '../../schema'

export const NARROW: CellPadding = { t: 3, b: 3, l: 2, r: 2 }
/** px that these leave to the words of each column. */
export const GAIN = 10
/** Of the room: with fewer columns, other margins would only break a long word elsewhere. */
const LEAST_GAIN = 0.2

export const gainsRoom = (columns: number, room: number): boolean => columns * GAIN > room * LEAST_GAIN

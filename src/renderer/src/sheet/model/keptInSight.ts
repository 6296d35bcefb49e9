// A row and a column that others have hidden while the user of this window was at work in them: he sees them until he leaves.

import type { Axis } from './shift'
import type { Sheet } from './workbook'

export type KeptLines = Readonly<Record<Axis, number | null>>

const NONE: KeptLines = { rows: null, cols: null }

const kept = new WeakMap<Sheet, KeptLines>()

export const keptInSight = (sheet: Sheet): KeptLines => kept.get(sheet) ?? NONE

export const keepInSight = (sheet: Sheet, lines: KeptLines): void => void kept.set(sheet, lines)

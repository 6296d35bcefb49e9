// What the comment and note commands share with the pane.

import { type SheetController, toolState } from '../../commands'
import { key } from '../../model/address'
import type { CellKey } from '../../model/records'

export const activeKey = ({ sel: { active } }: SheetController): CellKey => key(active.r, active.c)

/** `wanted`: the pane is to take the keyboard, for a message on the active cell. */
export const writing = toolState(() => ({ wanted: false }))

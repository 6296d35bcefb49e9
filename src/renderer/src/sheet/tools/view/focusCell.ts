// Focus Cell: the tint on the active cell's row and column, in a colour that this computer remembers.

import { readPreference, writePreference } from '../../../lib/preferences'
import { commandGroup, type GridAddition, type SheetController, toolState } from '../../commands'
import { color } from '../../model/checks'

interface FocusCommands {
  readonly focusColor: string | null
  setFocus(color?: string | null): void
}

declare module '../../commands/contract' {
  interface ViewCommands extends FocusCommands {}
}

export const FOCUS_COLORS = ['#2e7d32', '#1565c0', '#f9a825', '#c62828', '#6a1b9a', '#00838f']

const KEY = 'gridmont.focusCell'

const colorOf = (text?: string | null) => color(text) ?? null

const focus = toolState(() => ({ focusColor: colorOf(readPreference(KEY)) }))

function setFocus(ctl: SheetController, color?: string | null): void {
  const focusColor = colorOf(color)
  focus.set(ctl, { focusColor })
  writePreference(KEY, focusColor)
}

export const FOCUS_CELL = commandGroup<FocusCommands>(
  { focusColor: { read: ctl => focus.get(ctl).focusColor }, setFocus: { needs: 'cells', run: setFocus } },
  'view',
)

export const focusBands: GridAddition = focus.get

// The border presets of the Borders menu.

import { clippedRange, commandGroup, type SheetController, shownParts } from '../../commands'
import { restyled, type Sides } from '../formatCells'

const THIN = { style: 'thin' }
const around = (line: Sides['top']): Sides => ({ top: line, bottom: line, left: line, right: line })
const everywhere = (line: Sides['top']): Sides => ({ ...around(line), insideH: line, insideV: line })

/** Left and right as on screen. */
export const BORDER_PRESETS = {
  bottom: { label: 'حد سفلي', sides: { bottom: THIN } },
  top: { label: 'حد علوي', sides: { top: THIN } },
  left: { label: 'حد أيسر', sides: { left: THIN } },
  right: { label: 'حد أيمن', sides: { right: THIN } },
  all: { label: 'كل الحدود', sides: everywhere(THIN) },
  outside: { label: 'حدود خارجية', sides: around(THIN) },
  thick: { label: 'حدود خارجية سميكة', sides: around({ style: 'medium' }) },
  double: { label: 'حد سفلي مزدوج', sides: { bottom: { style: 'double' } } },
  none: { label: 'بلا حدود', sides: everywhere(null) },
} satisfies Record<string, { label: string; sides: Sides }>

export type BorderPreset = keyof typeof BORDER_PRESETS

interface BorderCommands {
  /** On the selection's main range. */
  borders(preset: BorderPreset): void
}

declare module '../../commands/contract' {
  interface SheetCommands extends BorderCommands {}
}

function borders(ctl: SheetController, preset: BorderPreset): unknown {
  const { book, sheet } = ctl
  const block = clippedRange(ctl)
  const onScreen: Sides = BORDER_PRESETS[preset].sides
  const sides = sheet.field('rtl') ? { ...onScreen, left: onScreen.right, right: onScreen.left } : onScreen
  const parts = shownParts(ctl, block)
  const read = () =>
    book.updateSteps(sheet, parts, (cell, r, c) => ({
      ...cell,
      s: restyled(cell.s, {}, sides, block, r, c),
    }))
  return ctl.applyPlanned('cells', read, writes => book.setAllowedCells(writes))
}

export const BORDERS = commandGroup<BorderCommands>({
  borders: { needs: 'cells', run: borders },
})

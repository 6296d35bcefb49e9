// The border presets of the Borders menu.

import { cellRange, commandGroup, rangesOf, type SheetController, shownParts } from '../../commands'
import { holds } from '../../model/address'
import type { CellStyle } from '../../model/records'
import { restyled, type Sides } from '../formatCells'

/**
 * Turns a named border preset into cell styles for the whole selection. A preset says which sides
 * get which line as seen on screen; `borders` mirrors it for right-to-left sheets, then restyles
 * the cells of each selected area in turn. The new cells are worked out in `read` and written by
 * the callback given to `applyPlanned`, so the two stay separate steps.
 */
const THIN = { style: 'thin' }
const around = (line: Sides['top']): Sides => ({ top: line, bottom: line, left: line, right: line })
/**
 * Names all six sides, also when the line is null: that is how the preset without borders differs
 * from one that leaves sides out.
 */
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

/**
 * Taken from the keys above, so a new preset is at once a valid argument of the command.
 */
export type BorderPreset = keyof typeof BORDER_PRESETS

interface BorderCommands {
  /** Each of several selected areas has its own. */
  borders(preset: BorderPreset): void
}

declare module '../../commands/contract' {
  interface SheetCommands extends BorderCommands {}
}

function borders(ctl: SheetController, preset: BorderPreset): unknown {
  const { book, sheet } = ctl
  const areas = rangesOf(ctl.sel).map(area => book.clip(sheet, area))
  const onScreen: Sides = BORDER_PRESETS[preset].sides
  // In a right-to-left sheet the two sides change places: the left preset, `{ left: THIN }`,
  // becomes a line on `right` with `left` undefined.
  const sides = sheet.field('rtl') ? { ...onScreen, left: onScreen.right, right: onScreen.left } : onScreen
  const parts = areas.flatMap(area => shownParts(ctl, area))
  // A cell in several areas is restyled once for each, starting from the result before. With A1:B2
  // and B2:C3 selected, B2 is first the corner of one area and then of the other.
  const read = () =>
    book.updateSteps(sheet, parts, (cell, r, c) => ({
      ...cell,
      s: areas
        .filter(area => holds(area, cellRange({ r, c })))
        .reduce<CellStyle | undefined>((own, area) => restyled(own, {}, sides, area, r, c), cell.s),
    }))
  return ctl.applyPlanned('cells', read, writes => book.setAllowedCells(writes))
}

export const BORDERS = commandGroup<BorderCommands>({
  borders: { needs: 'cells', run: borders },
})

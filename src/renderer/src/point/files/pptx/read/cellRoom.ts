// Where the words stand in the cells of a table: how far from its lines, and at which height.

import { withoutGaps } from '../../../../../../common/cleaning'
import type { XmlElement } from '../../../../office'
import { CELL_MARGINS, type CellLook } from '../../../model'
import { EMU_PER_PX } from '../units'
import { attr, child, lookUp, num } from './nodes'
import type { SlideScope } from './scope'

/** In EMU, where a cell names none; in the order of CSS. */
const MARGINS = { marT: 45_720, marR: 91_440, marB: 45_720, marL: 91_440 }
const ANCHORS: Record<string, CellLook['valign']> = { t: 'top', ctr: 'middle', b: 'bottom' }

/** What most of them are. */
export function usualOf<T>(values: readonly T[]): T | undefined {
  const counts = new Map<T, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts].reduce<[T?, number?]>((most, each) => (each[1] > (most[1] ?? 0) ? each : most), [])[0]
}

function marginsOf(cell: XmlElement, { fit }: SlideScope): string {
  const measures = Object.entries(MARGINS).map(([side, usual]) => num(child(cell, 'tcPr'), side) ?? usual)
  return measures.map(emu => Math.round((Math.max(0, emu) / EMU_PER_PX) * fit.scale * 10) / 10).join(' ')
}

const anchorOf = (cell: XmlElement) => lookUp(ANCHORS, attr(child(cell, 'tcPr'), 'anchor')) ?? 'top'

/** Those of most cells are the table's; `ofCell` tells where one has others. */
export function cellRoom(cells: readonly XmlElement[], scope: SlideScope) {
  const valign = usualOf(cells.map(anchorOf))
  const margins = usualOf(cells.map(cell => marginsOf(cell, scope)))
  const measures = (written = '') => written.split(' ').map(Number)
  return {
    valign: valign === 'middle' ? undefined : valign,
    margins: margins === CELL_MARGINS.join(' ') ? undefined : measures(margins),
    ofCell(cell: XmlElement): Pick<CellLook, 'valign' | 'margins'> {
      const [own, room] = [anchorOf(cell), marginsOf(cell, scope)]
      return withoutGaps({
        valign: own === valign ? undefined : own,
        margins: room === margins ? undefined : measures(room),
      })
    },
  }
}

// Trace arrows: each further press on the same cell goes one level further out.

import { trWith } from '../../../i18n'
import { dependentsOf, type Precedent, placeKey, precedentsOf, type SheetCell } from '../../auditing'
import { isError } from '../../calc'
import { cellRange, type OpenListener, type SheetController, toolState } from '../../commands'
import type { TraceArrow } from '../../grid/props'
import { cellCount } from '../../model/address'
import { onMove } from '../../model/together/moves'
import { cellLabel } from './labels'

/**
 * Finds the cells that a formula reads, or the formulas that read a cell, and keeps arrows for
 * them. `trace` takes one level per call: `precedentLevel` or `dependentLevel` gives the arrows
 * and the cells to go on from, which are stored as a frontier for the next call on the same
 * origin. Arrows belong to one sheet, so they are dropped when another is shown or when cells
 * move.
 */
export type TraceKind = 'prec' | 'dep' | 'err'

interface Arrow extends TraceArrow {
  kind: TraceKind
}

/** The cells that the next press on `origin` goes on from. */
interface Frontier {
  /**
   * A `placeKey`, compared to tell whether a press continues the last trace.
   */
  origin: string
  cells: readonly SheetCell[]
}

interface Traces {
  sheetId: string
  arrows: readonly Arrow[]
  /** Errors are traced along the precedents. */
  prec: Frontier | null
  /**
   * Separate from `prec`, so that a cell can be followed in both directions by turns.
   */
  dep: Frontier | null
}

interface Level {
  arrows: Arrow[]
  next: SheetCell[]
}

const BLUE = '#2563eb'
const RED = '#dc2626'
/** How far into a block formulas are followed, and how many of its cells are looked at for an error. */
const FOLLOWED = { rows: 200, cols: 50 }
const SEARCHED = 500
/** Readers on other sheets that a message names. */
const NAMED = 10

const none = ({ sheet }: SheetController): Traces => ({
  sheetId: sheet.id,
  arrows: [],
  prec: null,
  dep: null,
})

export const traces = toolState(none)

/**
 * For equal keys the first one's place and the last one's item are kept.
 */
const distinct = <T>(list: readonly T[], keyOf: (item: T) => string): T[] => [
  ...new Map(list.map(item => [keyOf(item), item])).values(),
]

export function trace(ctl: SheetController, kind: TraceKind, start?: SheetCell): void {
  const cell = start ?? { sheet: ctl.sheet, ...ctl.sel.active }
  // Only a formula has precedents, whereas any cell may be read by others.
  if (kind !== 'dep' && !cell.sheet.cell(cell.r, cell.c)?.f) {
    void ctl.dialogs.info('تتبع السابقات', 'الخلية النشطة لا تحتوي على صيغة تقرأ خلايا أخرى.')
    return
  }
  const side = kind === 'dep' ? 'dep' : 'prec'
  const origin = placeKey(cell)
  const before = traces.get(ctl)
  // A given `start` ignores the frontier and begins at the first level. An empty frontier does the
  // same, so a press after the last level begins again at the cell itself.
  const frontier = !start && before[side]?.origin === origin ? before[side].cells : []
  // The frontier may name sheets deleted since the last press.
  const from = frontier.length ? frontier.filter(({ sheet }) => ctl.book.sheet(sheet.id)) : [cell]
  const { arrows, next } = kind === 'dep' ? dependentLevel(ctl, from) : precedentLevel(ctl, from, kind)
  const cells = distinct(next, placeKey)
  // Without new arrows nothing is stored, so the earlier arrows and frontier remain and only a
  // message appears.
  if (arrows.length) {
    // The key covers kind and colour as well, so a blue and a red arrow between the same cells are
    // both kept.
    const all = distinct([...before.arrows, ...arrows], arrow => JSON.stringify(arrow))
    traces.set(ctl, { sheetId: ctl.sheet.id, arrows: all, [side]: { origin, cells } })
  } else if (kind === 'dep') void ctl.dialogs.info('تتبع التوابع', readersElsewhere(ctl, cells))
  else void ctl.dialogs.info('تتبع السابقات', 'لا توجد خلايا أخرى تتبعها هذه الصيغة.')
}

function readersElsewhere(ctl: SheetController, readers: readonly SheetCell[]): string {
  if (!readers.length) return 'لا توجد صيغ تقرأ هذه الخلية.'
  // Each address keeps its order, whatever the script of the sheet's name and of the message.
  const lines = readers.slice(0, NAMED).map(cell => `\u2066${cellLabel(ctl, cell)}\u2069`)
  // Of 13 readers, 10 are named and this line gives the remaining 3.
  if (readers.length > NAMED) lines.push(trWith('وخلايا أخرى عددها {0}', readers.length - NAMED))
  return [trWith('تقرأ هذه الخلية صيغ في أوراق أخرى:'), ...lines].join('\n')
}

function dependentLevel({ calc, sheet }: SheetController, from: readonly SheetCell[]): Level {
  const level: Level = { arrows: [], next: [] }
  for (const cell of from) {
    // Null stands for a source outside the sheet shown.
    const source = cell.sheet === sheet ? cellRange(cell) : null
    for (const reader of dependentsOf(calc, cell.sheet, cell.r, cell.c)) {
      const to = { r: reader.r, c: reader.c }
      if (reader.sheet === sheet) level.arrows.push({ kind: 'dep', to, from: source, color: BLUE })
      // Readers on other sheets get no arrow but are still collected: the message names them, and
      // the next level can lead back to this sheet.
      level.next.push(reader)
    }
  }
  return level
}

function precedentLevel(ctl: SheetController, from: readonly SheetCell[], kind: TraceKind): Level {
  const { calc, sheet } = ctl
  const level: Level = { arrows: [], next: [] }
  for (const { sheet: home, r, c } of from) {
    for (const read of precedentsOf(calc, home, r, c)) {
      // An arrow needs its formula on the sheet shown; formulas elsewhere only pass the trace on.
      if (home === sheet) {
        const color = kind === 'err' && holdsError(ctl, read) ? RED : BLUE
        level.arrows.push({ kind, to: { r, c }, from: read.sheet === sheet ? read.range : null, color })
      }
      const { top, left } = read.range
      // Limits the search for further formulas, not the arrow, which keeps the whole range. A read
      // of A1:A1000 has top 0 and bottom 999, and is followed through row index 200.
      const bottom = Math.min(read.range.bottom, top + FOLLOWED.rows)
      const right = Math.min(read.range.right, left + FOLLOWED.cols)
      for (const at of calc.formulas(read.sheet, { top, left, bottom, right }))
        level.next.push({ sheet: read.sheet, ...at })
    }
  }
  return level
}

function holdsError({ calc }: SheetController, { sheet, range }: Precedent): boolean {
  const width = range.right - range.left + 1
  // Goes through the range row by row: with a width of 3, `i` = 4 is the second row and second
  // column. An error after the first 500 cells is not seen, and the arrow stays blue.
  for (let i = 0; i < Math.min(SEARCHED, cellCount(range)); i++) {
    if (isError(calc.value(sheet, range.top + Math.floor(i / width), range.left + (i % width)))) return true
  }
  return false
}

export function removeArrows(ctl: SheetController, which: 'all' | 'prec' | 'dep'): void {
  // 'err' arrows go together with 'prec': removing 'prec' keeps only 'dep', and removing 'dep'
  // keeps the other two kinds. The frontier of the removed side is cleared too, so its next trace
  // begins at the first level.
  const stays = ({ kind }: Arrow) => (kind === 'dep') === (which === 'prec')
  traces.set(
    ctl,
    which === 'all' ? none(ctl) : { arrows: traces.get(ctl).arrows.filter(stays), [which]: null },
  )
}

/**
 * Compares with the sheet for which the arrows were stored, so it has an effect only once the
 * controller shows the new sheet.
 */
export function dropArrowsOfOtherSheet(ctl: SheetController): void {
  if (traces.get(ctl).sheetId !== ctl.sheet.id) removeArrows(ctl, 'all')
}

/** Once cells have moved, the arrows would point at others. */
export const dropArrowsOnMove: OpenListener = ctl =>
  onMove(ctl.book.ydoc, sheetId => {
    if (sheetId === ctl.sheet.id) removeArrows(ctl, 'all')
  })

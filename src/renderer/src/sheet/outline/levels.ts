// The outline: levels of rows and columns, and the groups that they make. Nothing but the levels is stored.

import type * as Y from 'yjs'
import { indexed } from '../model/indexes'
import type { CellRange, RowProps } from '../model/records'
import { storedIn } from '../model/regions'
import type { Axis } from '../model/shift'
import type { Sheet, Workbook } from '../model/workbook'

const DEEPEST = 7

export interface OutlineGroup {
  level: number
  start: number
  end: number
  /** Every line of it is hidden. */
  collapsed: boolean
}

export interface Outline {
  max: number
  /** Level by level, each in the order of its lines. */
  groups: readonly OutlineGroup[]
}

type Line = Pick<RowProps, 'lvl' | 'hidden'>
type Lines = Y.Map<Line>

/** A file may bring deeper levels. */
const levelOf = (line: Line | undefined) => Math.min(DEEPEST, line?.lvl ?? 0)

/** Index and level of the lines that have one, ascending. */
function groupedLines(lines: Lines): [number, number][] {
  const found: [number, number][] = []
  lines.forEach((line, k) => {
    if (line.lvl) found.push([Number(k), levelOf(line)])
  })
  return found.sort((a, b) => a[0] - b[0])
}

function readOutline(lines: Lines): Outline {
  const byLevel: OutlineGroup[][] = []
  for (const [i, deepest] of groupedLines(lines)) {
    const hidden = !!lines.get(String(i))?.hidden
    for (let level = 1; level <= deepest; level++) {
      const groups = (byLevel[level - 1] ??= [])
      const last = groups.at(-1)
      if (last?.end === i - 1) Object.assign(last, { end: i, collapsed: last.collapsed && hidden })
      else groups.push({ level, start: i, end: i, collapsed: hidden })
    }
  }
  return { max: byLevel.length, groups: byLevel.flat() }
}

const cacheOf = indexed((_: Lines) => ({
  outline: null as Outline | null,
  update() {
    this.outline = null
  },
}))

/** The same record until a line changes. */
export function outlineOf(sheet: Sheet, what: Axis): Outline {
  const lines = sheet[what] as Lines
  return (cacheOf(lines).outline ??= readOutline(lines))
}

/** Writes only what differs, and says whether anything did. */
function putLine(lines: Lines, i: number, level: number, hidden: boolean): boolean {
  const k = String(i)
  const { lvl: oldLevel = 0, hidden: wasHidden = false, ...size } = lines.get(k) ?? {}
  if (oldLevel === level && wasHidden === hidden) return false
  const line: Line = { ...size, ...(level && { lvl: level }), ...(hidden && { hidden }) }
  if (Object.keys(line).length) lines.set(k, line)
  else lines.delete(k)
  return true
}

/** One level deeper or shallower; a line that leaves its last group is shown. False when nothing changed. */
export function groupLines(
  book: Workbook,
  sheet: Sheet,
  what: Axis,
  first: number,
  last: number,
  step: 1 | -1,
): boolean {
  const lines = sheet[what] as Lines
  let changed = false
  book.transact(() => {
    for (let i = first; i <= last; i++) {
      const line = lines.get(String(i))
      const level = levelOf(line) + step
      if (level >= 0 && level <= DEEPEST && putLine(lines, i, level, level > 0 && !!line?.hidden))
        changed = true
    }
  })
  return changed
}

/** Expanding leaves the collapsed groups inside it as they are. */
export function toggleGroup(
  book: Workbook,
  sheet: Sheet,
  what: Axis,
  group: OutlineGroup,
  collapse: boolean,
): void {
  const lines = sheet[what] as Lines
  const { level, start, end } = group
  // One of the very same lines does not count: expanding would show nothing.
  const isPart = (other: OutlineGroup) =>
    other.level > level && other.start >= start && other.end <= end && other.end - other.start < end - start
  const stays = new Uint8Array(end - start + 1)
  for (const inner of outlineOf(sheet, what).groups) {
    if (inner.collapsed && isPart(inner)) stays.fill(1, inner.start - start, inner.end - start + 1)
  }
  book.transact(() => {
    for (let i = start; i <= end; i++)
      putLine(lines, i, levelOf(lines.get(String(i))), collapse || !!stays[i - start])
  })
}

/** Hides the lines of that level and deeper, and shows the other grouped ones. */
export function showLevel(book: Workbook, sheet: Sheet, what: Axis, level: number): void {
  const lines = sheet[what] as Lines
  book.transact(() => {
    for (const [i, own] of groupedLines(lines)) putLine(lines, i, own, own >= level)
  })
}

export function clearOutline(book: Workbook, sheet: Sheet, what: Axis): void {
  const lines = sheet[what] as Lines
  book.transact(() => {
    for (const [i] of groupedLines(lines)) putLine(lines, i, 0, false)
  })
}

const SUM_OF_ROWS =
  /(?:SUM\s*|SUBTOTAL\(\s*\d+\s*,\s*)(?:\(\s*)?\$?[A-Z]{1,3}\$?(\d+):\$?[A-Z]{1,3}\$?(\d+)\s*\)/i

/** Groups the rows that a formula just below them adds up. Gives the number of groups made. */
export function autoOutline(book: Workbook, sheet: Sheet, range: CellRange): number {
  const firstRows = new Map<number, number>()
  for (const [r, , { f = '' }] of storedIn(sheet, range)) {
    const [, first, last] = (SUM_OF_ROWS.exec(f) ?? []).map(Number)
    if (last === r && first >= 1 && first < last && !firstRows.has(r)) firstRows.set(r, first - 1)
  }
  return book.transact(
    () => [...firstRows].filter(([r, first]) => groupLines(book, sheet, 'rows', first, r - 1, 1)).length,
  )
}

// File lines: which rows and columns of a sheet came or went since its file was opened, so that saving finds its way back.

import type { FileLines, FileSheet } from './records'
import type { Axis, Shift } from './shift'

/** Ranges of lines in their order: the first line and how many. */
type Spans = readonly (readonly [start: number, count: number])[]

const NONE: FileLines = { gone: [], added: [] }

/** The blocks of a shift, each where it stands while it is there. */
function blocksOf({ at, count, lines }: Shift): [number, number][] {
  if (!lines) return [[at, Math.abs(count)]]
  const blocks: [number, number][] = []
  for (const line of lines) {
    const last = blocks.at(-1)
    if (last && last[0] + last[1] === line) last[1]++
    else blocks.push([line, 1])
  }
  return blocks
}

/** The spans with one more, in order, and those that touch made one. */
function withSpan(spans: Spans, start: number, count: number): [number, number][] {
  const merged: [number, number][] = []
  for (const [from, length] of [...spans, [start, count] as const].sort(([a], [b]) => a - b)) {
    const last = merged.at(-1)
    if (last && from <= last[0] + last[1]) last[1] = Math.max(last[1], from + length - last[0])
    else merged.push([from, length])
  }
  return merged
}

function inserted({ gone, added }: FileLines, at: number, count: number): FileLines {
  const moved = added.flatMap(([start, length]): [number, number][] => {
    if (start >= at) return [[start + count, length]]
    const before = Math.min(length, at - start)
    const rest = length - before
    return rest
      ? [
          [start, before],
          [at + count, rest],
        ]
      : [[start, length]]
  })
  return { gone, added: withSpan(moved, at, count) }
}

/** The line's place in the file, for one that came from there. */
function before({ gone, added }: FileLines, line: number): number {
  let place = line
  for (const [start, count] of added) if (start < line) place -= Math.min(count, line - start)
  for (const [start, count] of gone) if (start <= place) place += count
  return place
}

function deleted(lines: FileLines, at: number, count: number): FileLines {
  const end = at + count
  let { gone } = lines
  const added: [number, number][] = []
  let next = at // of the deleted lines, up to here each is known
  const take = (to: number) => {
    if (to <= next) return
    const start = before(lines, next)
    gone = withSpan(gone, start, before(lines, to - 1) - start + 1)
  }
  for (const [start, length] of lines.added) {
    const stop = start + length
    if (start < end && stop > at) {
      take(Math.max(start, at))
      next = Math.min(stop, end)
    }
    const left = length - Math.max(0, Math.min(stop, end) - Math.max(start, at))
    if (left) added.push([start < at ? start : Math.max(at, start - count), left])
  }
  take(end)
  return { gone, added: added.reduce<Spans>((spans, [start, length]) => withSpan(spans, start, length), []) }
}

/** What the sheet remembers after the shift. */
export function fileSheetAfter(from: FileSheet, shift: Shift): FileSheet {
  const blocks = blocksOf(shift)
  const lines =
    shift.count > 0
      ? blocks.reduce((now, [at, count]) => inserted(now, at, count), from[shift.axis] ?? NONE)
      : blocks.reduceRight((now, [at, count]) => deleted(now, at, count), from[shift.axis] ?? NONE)
  return { ...from, [shift.axis]: lines }
}

const linesIn = (spans: Spans) =>
  spans.flatMap(([start, count]) => Array.from({ length: count }, (_, i) => start + i))

/** The shifts that turn the sheet as the file has it into the one of today. */
export function shiftsSince(from: FileSheet): Shift[] {
  return (['rows', 'cols'] as const).flatMap((axis: Axis) => {
    const { gone, added } = from[axis] ?? NONE
    const shift = (spans: Spans, sign: 1 | -1): Shift[] => {
      const count = spans.reduce((sum, [, length]) => sum + length, 0)
      if (!count) return []
      const [[at]] = spans
      return [{ axis, at, count: sign * count, ...(spans.length > 1 && { lines: linesIn(spans) }) }]
    }
    return [...shift(gone, -1), ...shift(added, 1)]
  })
}

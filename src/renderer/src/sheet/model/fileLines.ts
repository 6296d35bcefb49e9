// File lines: which rows and columns of a sheet came or went since its file was opened, so that saving finds its way back.

import type { FileLines, FileSheet } from './records'
import { type Axis, placeAfter, type Shift } from './shift'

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

/** In order, and those that touch made one. */
function joined(spans: Spans): [number, number][] {
  const all: [number, number][] = []
  for (const [from, length] of [...spans].sort(([a], [b]) => a - b)) {
    const last = all.at(-1)
    if (last && from <= last[0] + last[1]) last[1] = Math.max(last[1], from + length - last[0])
    else all.push([from, length])
  }
  return all
}

/** Tells where lines that came from the file stood there; to be asked from the first line to the last. */
function placesInFile({ gone, added }: FileLines): (line: number) => number {
  let [nextAdded, nextGone, more] = [0, 0, 0]
  return line => {
    for (; added[nextAdded]?.[0] < line; nextAdded++) more -= added[nextAdded][1]
    for (; gone[nextGone]?.[0] <= line + more; nextGone++) more += gone[nextGone][1]
    return line + more
  }
}

/** Of the blocks, the places in the file of all lines that came from there. */
function goneWith(blocks: Spans, lines: FileLines): [number, number][] {
  const { added } = lines
  const placeOf = placesInFile(lines)
  const places: [number, number][] = []
  let i = 0
  for (const [at, count] of blocks) {
    const end = at + count
    for (let line = at; line < end; ) {
      while (i < added.length && added[i][0] + added[i][1] <= line) i++
      const [start, length] = added[i] ?? [end, 0]
      if (start <= line) {
        line = start + length
        continue
      }
      const first = placeOf(line)
      line = Math.min(start, end)
      places.push([first, placeOf(line - 1) - first + 1])
    }
  }
  return places
}

/** What the sheet remembers after the shift. Thousands of lines may go at once. */
export function fileSheetAfter(from: FileSheet, shift: Shift): FileSheet {
  const blocks = blocksOf(shift)
  const lines = from[shift.axis] ?? NONE
  const added = lines.added.flatMap(([start, count]): [number, number][] => {
    const first = placeAfter(start, shift)
    const end = shift.count > 0 ? placeAfter(start + count - 1, shift) + 1 : placeAfter(start + count, shift)
    return end > first ? [[first, end - first]] : []
  })
  const next =
    shift.count > 0
      ? { gone: lines.gone, added: joined([...added, ...blocks]) }
      : { gone: joined([...lines.gone, ...goneWith(blocks, lines)]), added: joined(added) }
  return { ...from, [shift.axis]: next }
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

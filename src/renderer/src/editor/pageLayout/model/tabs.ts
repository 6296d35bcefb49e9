// Where the tabs of a line end: at the stops of its paragraph, and past them at steps that every line has.
import type { TabStop } from '../../schema/tabStops'

const STEP = 48 // px, as the style sheet has it
const LEAST = 3 // px: a tab is always to be seen
const TO_START = 9999 // px: from before the start of the other lines, a step that ends there

export interface TabLine {
  stops: readonly TabStop[]
  indent: number // px, as is all below
  /** Of the first line, counted from the others. */
  textIndent: number
  /** From the start of the unindented line to its end. */
  width: number
}

export interface TabEnd {
  /** The size that takes it there. The browser counts in equal steps from where the other lines start, both ways. */
  size: number
  /** Where no equal steps lead there: how wide it is. */
  width?: number
  leader?: TabStop['leader']
}

/**
 * `pieces` are the widths of what stands before, between and after the tabs; `points` how far into each its decimal
 * point lies.
 */
export function tabEnds(
  pieces: readonly number[],
  line: TabLine,
  points: readonly number[] = pieces,
): TabEnd[] {
  let x = line.indent + line.textIndent
  return pieces.slice(1).map((next, i) => {
    x += pieces[i]
    const stop = stopAfter(x, line)
    const share = { left: 0, center: next / 2, right: next, decimal: points[i + 1] }[stop.align]
    // What reaches to the very end of a line would often begin the next one.
    const end = stop.align === 'left' ? stop.at : Math.min(stop.at - share, line.width - next - 0.5)
    const from = x - line.indent
    x = Math.max(end, x + LEAST)
    const to = Math.round((x - line.indent) * 100) / 100
    const size = Math.abs(to) || TO_START
    const isOnStep = to ? from >= (to > 0 ? 0 : 2 * to) : from < 0
    return {
      size,
      ...(!isOnStep && { width: Math.round((to - from) * 100) / 100 }),
      ...(stop.leader && { leader: stop.leader }),
    }
  })
}

function stopAfter(x: number, { stops, indent, textIndent }: TabLine): TabStop {
  const step = { at: STEP * (Math.floor((x + LEAST) / STEP) + 1), align: 'left' } as const
  // A first line that begins before the others has a stop where they begin.
  const hanging = textIndent < 0 ? [{ at: indent, align: 'left' } as const] : []
  const own = [...stops, ...hanging].filter(({ at }) => at > x + LEAST).sort((a, b) => a.at - b.at)
  return own[0] ?? step
}

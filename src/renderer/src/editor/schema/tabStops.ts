// The tab stops of a paragraph, as its attribute keeps them: "151 left;605 right dot".

export const STOP_SIDES = ['left', 'center', 'right', 'decimal'] as const
export const STOP_LEADERS = ['dot', 'dash', 'line'] as const

export interface TabStop {
  at: number // px, from where the lines of an unindented paragraph start
  align: (typeof STOP_SIDES)[number]
  leader?: (typeof STOP_LEADERS)[number]
}

const NEAR = 4 // px

/**
 * Where one of a line's stops stands in a line of another length: as far from its end, or from its middle, as before. What
 * ended before the former end doesn't pass the new one.
 */
export function stopIn<Stop extends TabStop>(
  stop: Stop,
  stops: readonly TabStop[],
  was: number,
  is: number,
): Stop {
  const { at, align } = stop
  const isAtEnd = (one: TabStop) => one.align === 'right' && one.at > was - NEAR
  // Stops made for other paper have their own end, and their middle between that and the start.
  const ends = [was, ...stops.filter(isAtEnd).map(one => one.at)]
  const isInMiddle = align === 'center' && ends.some(end => Math.abs(at - end / 2) < NEAR)
  if (isAtEnd(stop)) return { ...stop, at: at + is - was }
  if (isInMiddle) return { ...stop, at: at + (is - was) / 2 }
  return align === 'right' ? { ...stop, at: Math.min(at, is) } : stop
}

export const tabStopsText = (stops: readonly TabStop[]): string =>
  stops
    .map(({ at, align, leader }) => [at, align, leader].filter(part => part !== undefined).join(' '))
    .join(';')

/** Drops what is no stop. */
export function tabStopsOf(value: unknown): TabStop[] {
  if (typeof value !== 'string') return []
  return value.split(';').flatMap(stop => {
    const [at, side, line] = stop.split(' ')
    const align = STOP_SIDES.find(name => name === side)
    const leader = STOP_LEADERS.find(name => name === line)
    return align && Number(at) > 0 ? [{ at: Number(at), align, ...(leader && { leader }) }] : []
  })
}

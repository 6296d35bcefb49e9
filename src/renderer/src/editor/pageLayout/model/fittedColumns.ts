// Columns of a table that are too wide together.

export const sum = (widths: readonly number[]): number => widths.reduce((all, width) => all + width, 0)

/** Whole px in proportion, but none less than its words need. Where these find no room, the longest ones break. */
export function fittedColumns(own: readonly number[], least: readonly number[], room: number): number[] {
  const whole = Math.floor(room)
  const needed = leveled(least.map(Math.ceil), whole)
  const held = new Set<number>()
  const shares = () => {
    const free = whole - sum(needed.filter((_width, i) => held.has(i)))
    const scale = free / sum(own.filter((_width, i) => !held.has(i)))
    let edge = 0
    return own.map((width, i) => {
      if (held.has(i)) return needed[i]
      const start = Math.round(edge)
      edge += width * scale
      return Math.round(edge) - start
    })
  }
  for (;;) {
    const widths = shares()
    const narrow = widths.flatMap((width, i) => (width < needed[i] ? i : []))
    if (!narrow.length) return widths
    for (const i of narrow) held.add(i)
  }
}

/** Takes from the widest until all fit. */
function leveled(widths: readonly number[], room: number): number[] {
  if (sum(widths) <= room) return [...widths]
  const narrower = [...widths]
  const byWidth = widths.map((_width, i) => i).sort((a, b) => widths[a] - widths[b])
  let rest = room
  for (const [done, i] of byWidth.entries()) {
    narrower[i] = Math.min(widths[i], Math.floor(rest / (widths.length - done)))
    rest -= narrower[i]
  }
  return narrower
}

// Columns of a table that are too wide together.

export const sum = (widths: readonly number[]): number => widths.reduce((all, width) => all + width, 0)

/** Takes from the widest until all fit. */
export function leveled(widths: readonly number[], room: number): number[] {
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

// Where pages go when others move, come or leave. Indices count from 0.

/** Where each old page stands now, by its index; null for pages that are gone. */
export type PageMap = readonly (number | null)[]

/** Gathers pages at a place among the others. */
export function moveOrder(count: number, moving: readonly number[], to: number): number[] {
  const moved = [...new Set(moving)].sort((a, b) => a - b)
  const others = Array.from({ length: count }, (_none, index) => index).filter(
    index => !moved.includes(index),
  )
  const place = Math.min(Math.max(to, 0), others.length)
  return [...others.slice(0, place), ...moved, ...others.slice(place)]
}

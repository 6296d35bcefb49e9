// A table is never lower than its text needs, so it can be drawn taller than its element is.

/** In stage px; 0 where there is no table. */
export function drawnTableHeight(stage: HTMLElement | null, id?: string): number {
  const element = id === undefined ? '' : `[data-hit="${CSS.escape(id)}"]`
  const table = stage?.querySelector<HTMLElement>(`${element} .slide-table:not(.slide-zoom *)`)
  return table?.offsetHeight ?? 0
}

/** The browser rounds what it measures. */
export const heightFor = (h: number, drawn: number): number => (drawn > h + 1 ? drawn : h)

/** What each row takes with its words, where none is lower than `least`. In stage px. */
export function drawnRows(root: HTMLElement | null, least: readonly number[]): number[] {
  const table = root?.querySelector('table')
  if (!table) return [...least]
  const parts = [table, ...table.rows]
  const before = parts.map(({ style }) => style.height)
  table.style.height = 'auto'
  for (const [i, { style }] of [...table.rows].entries()) style.height = `${least[i]}px`
  const drawn = least.map((height, i) => heightFor(height, table.rows[i]?.offsetHeight ?? 0))
  for (const [i, { style }] of parts.entries()) style.height = before[i]
  return drawn
}

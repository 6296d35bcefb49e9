// A table is never lower than its text needs, so it can be drawn taller than its element is.

/** In stage px; 0 where there is no table. */
export function drawnTableHeight(stage: HTMLElement | null, id?: string): number {
  const element = id === undefined ? '' : `[data-hit="${CSS.escape(id)}"]`
  const table = stage?.querySelector<HTMLElement>(`${element} .slide-table:not(.slide-zoom *)`)
  return table?.offsetHeight ?? 0
}

/** The browser rounds what it measures. */
export const heightFor = (h: number, drawn: number): number => (drawn > h + 1 ? drawn : h)

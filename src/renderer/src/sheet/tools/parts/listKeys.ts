// The keys of open lists of which one entry is marked or chosen.

/** Where a key leads from an entry, -1 for none; null for a key that is none of a list's. `rows` are in sight at once. */
export function entryAfterKey(key: string, from: number, count: number, rows: number): number | null {
  const steps: Record<string, number> = {
    ArrowDown: 1,
    ArrowUp: -1,
    PageDown: rows,
    PageUp: -rows,
    End: count,
    Home: -count,
  }
  return steps[key] && count ? Math.max(0, Math.min(count - 1, from + steps[key])) : null
}

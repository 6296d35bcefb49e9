// The steps that cleaners of records from outside share.

export type Fields = Record<string, unknown>

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function recordOf(value: unknown): Fields | null {
  return isRecord(value) ? value : null
}

/** Without the fields that are undefined. */
export function withoutGaps<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T
}

/** A number outside its range is not trusted at all, so it isn't brought to the bound. */
export function inRange(value: unknown, least: number, most: number, fallback: number): number {
  return typeof value === 'number' && value >= least && value <= most ? value : fallback
}

export function oneOf<Id extends string>(value: unknown, ids: readonly Id[], fallback: Id): Id {
  return ids.includes(value as Id) ? (value as Id) : fallback
}

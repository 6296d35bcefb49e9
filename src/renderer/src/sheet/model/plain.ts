// Plain values: what JSON can hold, compared and copied.

/** Whether two plain values hold the same. */
export function sameValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  const keys = Object.keys(a)
  return (
    Array.isArray(a) === Array.isArray(b) &&
    keys.length === Object.keys(b).length &&
    keys.every(k => Object.hasOwn(b, k) && sameValue((a as any)[k], (b as any)[k]))
  )
}

/** A deep copy. For the many small records of a workbook several times as fast as `structuredClone`. */
export function copyValue<T>(value: T): T {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(copyValue) as T
  const copy: Record<string, unknown> = {}
  for (const k in value) {
    const part = value[k]
    // "__proto__" in a file must stay a key like any other.
    if (k === '__proto__') Object.defineProperty(copy, k, { value: copyValue(part), enumerable: true })
    else copy[k] = typeof part === 'object' && part !== null ? copyValue(part) : part
  }
  return copy as T
}

// Plain values: what JSON can hold, compared and copied.

export { sameValue } from '../../../../common/bothChanges'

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

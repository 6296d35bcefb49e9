// Cleaners of single values, and how they are put together into cleaners of records.

import { isRecord } from '../../../../common/cleaning'

/** Answers undefined for what cannot be used. */
export type Cleaner<T> = (value: unknown) => T | undefined

/** One for every field: a field that is added to a record cannot be forgotten. */
export type Cleaners<T> = { [Field in keyof T]-?: Cleaner<NonNullable<T[Field]>> }

export const text: Cleaner<string> = value => (typeof value === 'string' ? value : undefined)

export const flag: Cleaner<boolean> = value => (typeof value === 'boolean' ? value : undefined)

export const matching =
  (pattern: RegExp): Cleaner<string> =>
  value =>
    typeof value === 'string' && pattern.test(value) ? value : undefined

export const among =
  <const T>(...choices: readonly T[]): Cleaner<T> =>
  value =>
    choices.includes(value as T) ? (value as T) : undefined

/** A number outside the limits is brought to the nearer one. */
export const within =
  (least: number, most: number): Cleaner<number> =>
  value =>
    typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : undefined

export const listOf =
  <T>(clean: Cleaner<T>): Cleaner<T[]> =>
  value =>
    Array.isArray(value) ? value.map(item => clean(item)).filter(item => item !== undefined) : undefined

/** Unknown fields are dropped. Without a `needed` field, or a default for it, there is no record. */
export function recordWith<T>(
  cleaners: Cleaners<T>,
  needed: readonly (keyof T)[] = [],
  defaults: Partial<T> = {},
): Cleaner<T> {
  return value => {
    if (!isRecord(value)) return undefined
    const record = { ...defaults }
    for (const field of Object.keys(value) as (keyof T & string)[]) {
      if (!Object.hasOwn(cleaners, field)) continue
      const cleaned = cleaners[field](value[field])
      if (cleaned !== undefined) record[field] = cleaned
    }
    return needed.every(field => record[field] !== undefined) ? (record as T) : undefined
  }
}

// These go into styles and into the addresses of pictures and players. None of them can name a place on the network.
export const color = matching(/^(#[0-9a-f]{3,8}|[a-z]{3,24}|(rgb|hsl)a?\([\d\s.,%/-]{5,60}\))$/i)
export const fontList = matching(/^[\p{L}\p{M}\p{N} ,'"._+&@-]{1,300}$/u)
export const embedded = matching(/^data:/)

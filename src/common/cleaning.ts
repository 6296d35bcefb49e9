// Cleaning: what comes from storage, a file, the clipboard or another device enters as `unknown` and leaves as whole records.
//
// A cleaner answers undefined for what cannot be used. Cleaners of single values are put together into one of a record, which
// has one for every field, and names what stands in place of every field that a record must have: neither can be forgotten.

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

export type Cleaner<T> = (value: unknown) => T | undefined

/** One for every field. */
export type Cleaners<T> = { [Field in keyof T]-?: Cleaner<Exclude<T[Field], undefined>> }

// Single values

/** What a test lets through, as it is. */
export const that =
  <T>(test: (value: unknown) => unknown): Cleaner<T> =>
  value =>
    test(value) ? (value as T) : undefined

export const text = that<string>(value => typeof value === 'string')

/** A text that is not empty. */
export const word = that<string>(value => typeof value === 'string' && value)

export const flag = that<boolean>(value => typeof value === 'boolean')

export const yes = that<true>(value => value === true)

export const number = that<number>(Number.isFinite)

/** A whole number from 0 on, below `end`. */
export const index = (end: number): Cleaner<number> =>
  that(value => Number.isInteger(value) && (value as number) >= 0 && (value as number) < end)

export const matching = (pattern: RegExp): Cleaner<string> =>
  that(value => typeof value === 'string' && pattern.test(value))

export const among = <const T>(...choices: readonly T[]): Cleaner<T> =>
  that(value => choices.includes(value as T))

/** The name of a row of a table. */
export const keyOf = <Table extends object>(table: Table): Cleaner<keyof Table & string> =>
  that(value => typeof value === 'string' && Object.hasOwn(table, value))

/** A number outside the limits is brought to the nearer one. */
export const within =
  (least: number, most: number): Cleaner<number> =>
  value =>
    typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : undefined

/** The same for a whole number: others are rounded. */
export const rounded =
  (least: number, most: number): Cleaner<number> =>
  value =>
    typeof value === 'number' && Number.isFinite(value)
      ? Math.min(most, Math.max(least, Math.round(value)))
      : undefined

/** A number outside the limits is not trusted at all. */
export const inRange = (least: number, most: number): Cleaner<number> =>
  that(value => typeof value === 'number' && value >= least && value <= most)

// Lists and records

/** Without the entries that cannot be used. */
export const listOf =
  <T>(clean: Cleaner<T>): Cleaner<T[]> =>
  value =>
    Array.isArray(value) ? value.map(item => clean(item)).filter(item => item !== undefined) : undefined

/** Nothing, where one entry cannot be used. */
export const wholeList =
  <T>(clean: Cleaner<T>): Cleaner<T[]> =>
  value => {
    const list = listOf(clean)(value)
    return list?.length === (value as unknown[])?.length ? list : undefined
  }

/** Nothing, where nothing is left of a list or a record. */
export const notEmpty =
  <T extends object>(clean: Cleaner<T>): Cleaner<T> =>
  value => {
    const left = clean(value)
    for (const _ in left) return left
    return undefined
  }

/** A table of records by their names. */
export const byName =
  <T>(clean: (value: unknown, name: string) => T | undefined): Cleaner<Record<string, T>> =>
  value => {
    if (!isRecord(value)) return undefined
    const table: Record<string, T> = {}
    for (const name of Object.keys(value)) {
      // Setting it would change the table's own kind.
      const cleaned = name === '__proto__' ? undefined : clean(value[name], name)
      if (cleaned !== undefined) table[name] = cleaned
    }
    return table
  }

/** In place of a default: without this field there is no record. */
export const NEEDED = Symbol('needed')

type OptionalField<T> = {
  [Field in keyof T]-?: Record<never, never> extends Pick<T, Field> ? Field : never
}[keyof T]

/** What a record has where a field is missing or cannot be used: named for every field that is not optional. */
export type Defaults<T> = { [Field in Exclude<keyof T, OptionalField<T>>]: T[Field] | typeof NEEDED } & {
  [Field in keyof T]?: T[Field] | typeof NEEDED
}

/** Records whose fields are all optional can do without. */
type DefaultsOf<T> = [Exclude<keyof T, OptionalField<T>>] extends [never] ? [Defaults<T>?] : [Defaults<T>]

/** Unknown fields are dropped. */
export function recordWith<T>(cleaners: Cleaners<T>, ...[given]: DefaultsOf<NoInfer<T>>): Cleaner<T> {
  const named = Object.entries(given ?? {}) as [keyof T, unknown][]
  const needed = named.flatMap(([field, value]) => (value === NEEDED ? [field] : []))
  const defaults = Object.fromEntries(named.filter(([, value]) => value !== NEEDED)) as Partial<T>
  const shared = named.flatMap(([field, value]) => (typeof value === 'object' && value ? [field] : []))
  return value => {
    if (!isRecord(value)) return undefined
    const record = { ...defaults }
    // A workbook has millions of such records: this is the fastest way through their fields.
    for (const name in value) {
      if (!Object.hasOwn(cleaners, name)) continue
      const field = name as keyof T & string
      const cleaned = cleaners[field](value[field])
      if (cleaned !== undefined) record[field] = cleaned
    }
    // What is written into one record must not appear in the next.
    for (const field of shared) {
      if (record[field] === defaults[field]) record[field] = structuredClone(defaults[field])
    }
    return needed.every(field => record[field] !== undefined) ? (record as T) : undefined
  }
}

/** A whole record of anything: what is missing or cannot be used is as the defaults have it. */
export function filledWith<T>(cleaners: Cleaners<T>, defaults: T): (value: unknown) => T {
  const clean = recordWith<T>(cleaners, ...([defaults] as unknown as DefaultsOf<T>))
  return value => clean(value) ?? defaults
}

/** For records that are compared or kept as texts: their fields come in the order of the cleaners. */
export function inOrder<T extends object>(
  cleaners: Cleaners<T>,
  ...defaults: DefaultsOf<NoInfer<T>>
): Cleaner<T> {
  const gaps = Object.fromEntries(Object.keys(cleaners).map(name => [name, undefined]))
  const clean = recordWith<T>(cleaners, ...defaults)
  return value => {
    const record = clean(value)
    return record && withoutGaps({ ...gaps, ...record })
  }
}

/** A record of one of several kinds, each with its own cleaner. */
export const ofKind =
  <T extends { kind: string }>(
    kinds: {
      [Kind in T['kind']]: Cleaner<Extract<T, { kind: Kind }>>
    },
  ): Cleaner<T> =>
  value => {
    const kind = keyOf(kinds)(recordOf(value)?.kind)
    return kind && (kinds[kind as T['kind']](value) as T | undefined)
  }

// What the reader made of a file when it was opened. It is kept beside the package that came, and saving compares the
// document of today with it, never with a new reading: whatever the reader learns later is no change by the user.
import { openArchive, signOf, writeArchive } from './archive'
import { readDataUrl } from './base64'

const ENTRY = 'read.json'
const MOST_UNPACKED = 2 ** 28
/** Longer texts are written once, however often they stand in the record. */
const SHORT = 40
/** Before the number of a long text, and before a short one that begins in the same way. */
const [TEXT, ESCAPED] = ['\u0001', '\u0002']

/** With a type, so that no sentence that begins with "data:" is taken for one. */
const EMBEDDED = /^data:[\w.+-]+\/[\w.+-]+[;,]/i

const signs = new Map<string, string>()

/** A picture's or recording's address by its contents: a short sign in place of megabytes. */
export function signedAddress(address: string): string {
  if (!EMBEDDED.test(address)) return address
  let sign = signs.get(address)
  if (!sign) {
    if (signs.size > 500) signs.clear()
    const data = readDataUrl(address)
    sign = data ? `#${signOf(data.bytes)}` : address
    signs.set(address, sign)
  }
  return sign
}

/**
 * The record as it is kept: plain JSON with signs for what it embeds. Bring today's into this form to compare them.
 * `signed` may know the sign of an address without unpacking it.
 */
export function withSigns<T>(record: T, signed = signedAddress): T {
  const visit = (value: unknown): unknown => {
    if (typeof value === 'string') return signed(value)
    if (Array.isArray(value)) return value.map(visit)
    if (!value || typeof value !== 'object') return value
    return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, visit(one)]))
  }
  return visit(record) as T
}

/** `known` are signed addresses of pictures whose signs the reader has already. */
export function packAsRead(record: unknown, known: ReadonlyMap<string, string> = new Map()): Uint8Array {
  const numbers = new Map<string, number>()
  const json = JSON.stringify(record, (_name, value) => {
    if (typeof value !== 'string') return value
    const text = known.get(value) ?? signedAddress(value)
    if (text.length <= SHORT) return text[0] === TEXT || text[0] === ESCAPED ? ESCAPED + text : text
    const number = numbers.get(text) ?? numbers.size
    numbers.set(text, number)
    return TEXT + number
  })
  const content = JSON.stringify([[...numbers.keys()], json ?? 'null'])
  return writeArchive([{ name: ENTRY, content, quick: true }])
}

/** Undefined for a damaged record; plain JSON otherwise, which each app takes as its own reader made it. */
export function openAsRead(packed: Uint8Array): unknown {
  try {
    const [texts, json] = JSON.parse(openArchive(packed, MOST_UNPACKED).text(ENTRY) ?? '')
    return withTexts(JSON.parse(json), texts)
  } catch (error) {
    console.warn('[as read]', error)
    return undefined
  }
}

/** Puts the long texts back in their places. `JSON.parse` would do it too, but takes seconds then for a million cells. */
function withTexts(value: unknown, texts: readonly unknown[]): unknown {
  if (typeof value === 'string') {
    if (value[0] === TEXT) return texts[Number(value.slice(1))]
    return value[0] === ESCAPED ? value.slice(1) : value
  }
  if (Array.isArray(value)) for (let i = 0; i < value.length; i++) value[i] = withTexts(value[i], texts)
  else if (value && typeof value === 'object') {
    const record = value as Record<string, unknown>
    for (const name of Object.keys(record)) record[name] = withTexts(record[name], texts)
  }
  return value
}

/** The same for equal records, whatever the order of their fields; missing and undefined fields are one. */
export function keyOf(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(keyOf).join()}]`
  if (!value || typeof value !== 'object') return JSON.stringify(value) ?? 'null'
  const fields = Object.entries(value).filter(([, one]) => one !== undefined)
  const sorted = fields.sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${sorted.map(([name, one]) => `${JSON.stringify(name)}:${keyOf(one)}`).join()}}`
}

/** Whether two records have the same contents, by the same rule, without writing them out. */
export function isSameRecord(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false
  if (Array.isArray(a) !== Array.isArray(b)) return false
  const [first, second] = [a, b] as Record<string, unknown>[]
  const names = new Set([...Object.keys(first), ...Object.keys(second)])
  for (const name of names) if (!isSameRecord(first[name], second[name])) return false
  return true
}

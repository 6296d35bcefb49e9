// Plain values that are stored whole, such as an element of a slide or the rules of a sheet: compared, and put together where two
// people have changed one at the same time.

import { type Fields, isRecord } from './cleaning'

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

const isList = (value: unknown): value is Fields[] => Array.isArray(value) && value.every(isRecord)

/** What the value is now, with what `changed` has made of `before`. Where both changed the same, it stays as it is now. */
export function withChanges(before: unknown, changed: unknown, now: unknown): unknown {
  if (sameValue(before, changed)) return now
  if (sameValue(before, now)) return changed
  if (isRecord(changed) && isRecord(now)) {
    const from = isRecord(before) ? before : {}
    const names = new Set([...Object.keys(now), ...Object.keys(changed)])
    const fields = [...names].map(name => [name, withChanges(from[name], changed[name], now[name])])
    return Object.fromEntries(fields.filter(([, value]) => value !== undefined))
  }
  return isList(changed) && isList(now) ? listWithChanges(isList(before) ? before : [], changed, now) : now
}

/**
 * What a dialog has made of `seen`, which others may have changed since it was opened: what was left alone in it stays as they
 * have made it. Of what both changed, the dialog's stands, since it came last.
 */
export const dialogResult = <Value>(seen: Value, made: Value, now: Value): Value =>
  withChanges(seen, now, made) as Value

/** Records of a list are known by their id or name, and others by all that they hold. */
const nameOf = (item: Fields): string => String(item.id ?? item.name ?? JSON.stringify(item))

const byName = (list: readonly Fields[]) => new Map(list.map(item => [nameOf(item), item]))

/** The list as `changed` has ordered what stood in `before`, unless it stands in another order by now. */
function ordered(
  before: readonly Fields[],
  changed: readonly Fields[],
  now: readonly Fields[],
  list: readonly Fields[],
) {
  const known = [before, changed, now, list].map(items => new Set(items.map(nameOf)))
  const isCommon = (name: string) => known.every(names => names.has(name))
  const [was, made, stands] = [before, changed, now].map(items => items.map(nameOf).filter(isCommon))
  if (sameValue(was, made) || !sameValue(was, stands)) return list
  const byNames = byName(list)
  let next = 0
  return list.map(item => (isCommon(nameOf(item)) ? byNames.get(made[next++])! : item))
}

function listWithChanges(before: readonly Fields[], changed: readonly Fields[], now: readonly Fields[]) {
  const [old, next, standing] = [before, changed, now].map(byName)
  const list = now.flatMap(item => {
    const [was, made] = [old, next].map(items => items.get(nameOf(item)))
    if (was && !made) return sameValue(was, item) ? [] : [item]
    return [made ? (withChanges(was, made, item) as Fields) : item]
  })
  // What was added comes behind what stands before it, and last where it was added last.
  const end = changed.findLastIndex(item => old.has(nameOf(item)))
  changed.forEach((item, i) => {
    if (old.has(nameOf(item)) || standing.has(nameOf(item))) return
    const last = changed.slice(0, i).findLast(other => list.some(each => nameOf(each) === nameOf(other)))
    const behind = last ? list.findIndex(each => nameOf(each) === nameOf(last)) + 1 : 0
    list.splice(i > end ? list.length : behind, 0, item)
  })
  return ordered(before, changed, now, list)
}

// Property steps: the undo history covers the sheets alone, so a change of the workbook's properties goes along with it.

import { sameValue } from '../plain'
import { movedProp } from '../positions'
import type { BookProps, QueryDef } from '../records'
import type { Workbook } from '../workbook'
import type { SheetMove } from './edits'

type Entries = Record<string, any>

/** Changes a property within a step. Undo puts back those of its entries that are still as the step left them. */
export function changeProp(book: Workbook, name: keyof BookProps, before: Entries, after: Entries): void {
  const write = (value: Entries) =>
    Object.keys(value).length ? book.props.set(name, value) : book.props.delete(name)
  const names = new Set([...Object.keys(before), ...Object.keys(after)])
  const changed = [...names].filter(k => !sameValue(before[k], after[k]))
  const put = (from: Entries, was: Entries, since: readonly SheetMove[] = []) => {
    const to = movedProp(book, name, was, since)
    const now: Entries = book.props.get(name) ?? {}
    if (Array.isArray(now) !== Array.isArray(from)) return
    const next: Entries = Array.isArray(now) ? [...now] : { ...now }
    for (const k of changed) {
      if (!sameValue(next[k], from[k])) {
        if (name === 'queries' && next[k]) next[k] = withPlaces(next[k], from[k], to[k])
      } else if (to[k] === undefined) delete next[k]
      else next[k] = to[k]
    }
    if (!sameValue(next, now)) write(next)
  }
  // Outside a transaction there would be no step for it to go along with.
  book.transact(() => {
    write(after)
    book.undo.along({ undo: since => put(after, before, since), redo: since => put(before, after, since) })
  })
}

/** Every refresh changes a query's time, so its places are put back on their own. */
function withPlaces(now: QueryDef, from: QueryDef, to: QueryDef): QueryDef {
  return {
    ...now,
    source: sameValue(now.source, from.source) ? to.source : now.source,
    target: sameValue(now.target, from.target) ? to.target : now.target,
  }
}

/** Changes a property as a step of its own, or as a part of the one under way. */
export function setPropStep<P extends 'names' | 'theme' | 'queries'>(
  book: Workbook,
  name: P,
  value: BookProps[P],
): void {
  const before = book.prop(name) ?? {}
  if (sameValue(before, value ?? {})) return
  book.transact(() => changeProp(book, name, before, value ?? {}))
}

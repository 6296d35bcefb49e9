// Letters keep the looks that a change leaves as they are.
//
// The editor's binding gives a text all of its looks whenever one changes, and Yjs writes them all anew: then they are this
// user's, and whoever had made the words bold could not take that back any more.
import { equalityDeep } from 'lib0/function'
import * as Y from 'yjs'

type Looks = Record<string, unknown>
interface Stretch {
  retain: number
  attributes?: Looks
}

const isLooksOnly = (delta: readonly object[]): delta is Stretch[] =>
  delta.length > 0 && delta.every(each => 'retain' in each)

/** The same steps, each with those looks alone that its letters do not have. */
function changedLooks(text: Y.Text, delta: readonly Stretch[]): Stretch[] {
  const changes: Stretch[] = []
  const present = text.toDelta() as { insert: unknown; attributes?: Looks }[]
  let [run, left] = [-1, 0]
  for (const { retain, attributes = {} } of delta)
    for (let length = retain; length > 0; ) {
      if (!left && run < present.length) {
        run++
        const insert = present[run]?.insert ?? ''
        left = typeof insert === 'string' ? insert.length : 1
      }
      const size = Math.min(length, left || length)
      const looks = present[run]?.attributes ?? {}
      const changed = Object.entries(attributes).filter(
        ([name, value]) => !equalityDeep(looks[name] ?? null, value ?? null),
      )
      changes.push({ retain: size, ...(changed.length && { attributes: Object.fromEntries(changed) }) })
      length -= size
      left = Math.max(0, left - size)
    }
  while (changes.length && !changes.at(-1)!.attributes) changes.pop()
  return changes
}

const { applyDelta } = Y.Text.prototype

Y.Text.prototype.applyDelta = function (delta, options) {
  const isWritten = this.doc && isLooksOnly(delta)
  applyDelta.call(this, isWritten ? changedLooks(this, delta) : delta, options)
}

// Nodes with equal attributes share one record of them. The editor compares those of thousands of nodes whenever a table
// is sorted or a long text pasted, one attribute after the other, unless both have the same record. So nothing may ever write
// into a node's attributes, nor into those of its JSON.
import { type Attrs, NodeType } from '@tiptap/pm/model'

interface Making {
  defaultAttrs: Attrs | null
  computeAttrs: (attrs: Attrs | null) => Attrs
}

const MOST = 8 // of each type that are looked through: most nodes look like those made just before

const recent = new WeakMap<object, Attrs[]>()

function areSame(one: Attrs, other: Attrs): boolean {
  for (const name in one) if (one[name] !== other[name]) return false
  return true
}

const making = NodeType.prototype as unknown as Making
const { computeAttrs } = making

making.computeAttrs = function (this: Making, given) {
  const attrs = computeAttrs.call(this, given)
  const { defaultAttrs } = this
  if (attrs === defaultAttrs || (defaultAttrs && areSame(defaultAttrs, attrs))) return defaultAttrs!
  const known = recent.get(this) ?? []
  const same = known.find(other => areSame(other, attrs))
  if (same) return same
  recent.set(this, [attrs, ...known.slice(0, MOST - 1)])
  return attrs
}

// Decorations between blocks, by the thousand, that cost nothing where they do not stand.
//
// For each block that is drawn, a set looks through everything between the blocks for text decorations that reach into
// it. With a page's end between every few of thousands of blocks that is most of what drawing a key costs.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Decoration, DecorationSet } from '@tiptap/pm/view'

interface Inside {
  local: readonly (Decoration & { inline: boolean })[]
  children: unknown
}

const sparse = new WeakMap<DecorationSet, DecorationSet>()

/** The same set, drawn faster when no text decoration covers whole blocks. Ask for it in the plugin's `decorations`. */
export function sparseSet(set: DecorationSet): DecorationSet {
  const known = sparse.get(set)
  if (known) return known
  const { local, children } = set as unknown as Inside
  let quick = set
  if (local?.length && !local.some(({ inline }) => inline)) {
    const inner = Object.create(Object.getPrototypeOf(set), {
      local: { value: [] },
      children: { value: children },
    })
    quick = Object.create(set, {
      forChild: { value: (offset: number, node: PmNode) => inner.forChild(offset, node) },
    })
  }
  sparse.set(set, quick)
  return quick
}

// The pages that an editor shows, and what stands for them until they are known.
import type { Node as PmNode } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import type { Decoration, DecorationSet } from '@tiptap/pm/view'
import { nodeLook } from './draw/looks'

/** A long document shows its first blocks as pages before the browser lays out the rest. */
export const FIRST_BLOCKS = 60
export const LONG = 200 // blocks

export interface ShownPages {
  set: DecorationSet
  isOpening: boolean // only the first blocks are on screen
}

export const shownPages = new PluginKey<ShownPages>('pagination')

export function waiting(doc: PmNode): Decoration[] {
  const decorations: Decoration[] = []
  if (doc.childCount <= LONG) return decorations
  doc.forEach((block, pos, i) => {
    if (i >= FIRST_BLOCKS) decorations.push(nodeLook(pos, pos + block.nodeSize, { class: 'pw-waiting' }))
  })
  return decorations
}

const nameOf = ({ from, to, spec }: Decoration) => `${from},${to},${spec.key}`

export function isSame(shown: readonly Decoration[], next: readonly Decoration[]): boolean {
  if (shown.length !== next.length) return false
  const names = new Set(shown.map(nameOf))
  return next.every(decoration => names.has(nameOf(decoration)))
}

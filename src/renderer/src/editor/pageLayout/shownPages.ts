// The pages that an editor shows, and what stands for them until they are known.
import type { Node as PmNode } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'
import { setOfBlocks } from '../positions'
import { nodeLook } from './draw/looks'

/** A long document shows its first blocks as pages before the browser lays out the rest. */
export const FIRST_BLOCKS = 60
export const LONG = 200 // blocks

export interface ShownPages {
  set: DecorationSet
  isOpening: boolean // only the first blocks are on screen
}

export const shownPages = new PluginKey<ShownPages>('pagination')

export function waiting(doc: PmNode): DecorationSet {
  const decorations: Decoration[] = []
  if (doc.childCount <= LONG) return DecorationSet.empty
  doc.forEach((block, pos, i) => {
    if (i >= FIRST_BLOCKS) decorations.push(nodeLook(pos, pos + block.nodeSize, { class: 'pw-waiting' }))
  })
  return setOfBlocks(decorations)
}

/** More changes than these are a new set: to take them out of the old one costs more. */
const MANY = 200

/**
 * The set with other decorations; itself when it has them already. Where nothing is new they are left alone, as most are
 * after a key: to sort all of them into a long document takes a while.
 */
export function withDecorations(
  shown: DecorationSet,
  doc: PmNode,
  next: readonly Decoration[],
): DecorationSet {
  const [before, now] = [byPlace(shown.find()), byPlace(next)]
  const gone = [...before].flatMap(([from, own]) => (areSame(own, now.get(from)) ? [] : own))
  const added = [...now].flatMap(([from, own]) => (areSame(own, before.get(from)) ? [] : own))
  if (!gone.length && !added.length) return shown
  if (gone.length + added.length > MANY) return DecorationSet.create(doc, [...next])
  return shown.remove(gone).add(doc, added)
}

/** Those that begin at one place are one matter: they stand there in the order in which they came. */
function byPlace(decorations: readonly Decoration[]): Map<number, Decoration[]> {
  const places = new Map<number, Decoration[]>()
  for (const decoration of decorations) {
    const own = places.get(decoration.from)
    if (own) own.push(decoration)
    else places.set(decoration.from, [decoration])
  }
  return places
}

const areSame = (own: readonly Decoration[], others: readonly Decoration[] = []): boolean =>
  own.length === others.length &&
  own.every(({ to, spec }) => others.some(other => other.to === to && other.spec.key === spec.key))

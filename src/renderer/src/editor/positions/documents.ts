// Documents that were joined into one text, as the letters of a merge are. All that counts, counts in each by itself.
import type { Node as PmNode } from '@tiptap/pm/model'
import { beginsDocument } from '../schema'
import { type Place, placesOf } from './objectPositions'

const known = new WeakMap<PmNode, readonly number[]>()

/** Where those after the first begin. */
function documentStarts(doc: PmNode): readonly number[] {
  let starts = known.get(doc)
  if (!starts) {
    const breaks = [...placesOf(doc, 'pageBreak'), ...placesOf(doc, 'sectionBreak')]
    starts = breaks
      .filter(({ node, parent }) => node === parent && beginsDocument(node))
      .map(({ pos }) => pos)
      .sort((a, b) => a - b)
    known.set(doc, starts)
  }
  return starts
}

/** In which of them a place stands, counted from 0. */
export function documentAt(doc: PmNode, pos: number): number {
  const next = documentStarts(doc).findIndex(start => start > pos)
  return next < 0 ? documentStarts(doc).length : next
}

interface OwnDocument {
  doc: PmNode
  from: number // where it begins in the text
}

const parts = new WeakMap<PmNode, Map<number, OwnDocument>>()

/** The one that a place stands in, by itself. */
export function documentAround(doc: PmNode, pos: number): OwnDocument {
  const starts = documentStarts(doc)
  if (!starts.length) return { doc, from: 0 }
  const known = parts.get(doc) ?? new Map<number, OwnDocument>()
  parts.set(doc, known)
  const at = documentAt(doc, pos)
  let own = known.get(at)
  if (!own) {
    const from = at ? starts[at - 1] + 1 : 0
    own = { doc: doc.cut(from, starts[at] ?? doc.content.size), from }
    known.set(at, own)
  }
  return own
}

/** The objects of a type in each of them, in order. */
export function placesByDocument(doc: PmNode, type: string): (readonly Place[])[] {
  const places = placesOf(doc, type)
  let from = 0
  return [...documentStarts(doc), Number.POSITIVE_INFINITY].map(end => {
    let to = from
    while (to < places.length && places[to].pos < end) to++
    const own = places.slice(from, to)
    from = to
    return own
  })
}

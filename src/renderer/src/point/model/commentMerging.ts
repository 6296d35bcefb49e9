// A slide's comments are stored as one list, so of two devices that comment at once one would lose its words.
// Whoever sees a list give way puts its comments back. Both may do so: they write the same.

import type * as Y from 'yjs'
import { overruled } from '../../lib/yjs'
import { SLIDE_CLEANERS } from './clean'
import type { SlideMap } from './slideReader'

/** No step of undo. */
const MERGE = 'merge'

const commentsOf = (stored: unknown) => SLIDE_CLEANERS.comments(stored) ?? []

/** Lasts as long as the document; asking twice changes nothing. */
export function watchComments(ydoc: Y.Doc): void {
  ydoc.on('afterTransaction', mergeComments)
}

function mergeComments(change: Y.Transaction): void {
  if (change.local) return
  const slides = change.doc.getMap('slides')
  for (const [type, keys] of change.changed) {
    if (type.parent !== slides || !keys.has('comments')) continue
    const slide = type as Y.AbstractType<any> as SlideMap
    for (const lost of overruled(change, slide, 'comments')) putBack(change.doc, slide, lost)
  }
}

function putBack(ydoc: Y.Doc, slide: SlideMap, lost: unknown): void {
  const standing = commentsOf(slide.get('comments'))
  const missing = commentsOf(lost).filter(({ id }) => !standing.some(comment => comment.id === id))
  if (!missing.length) return
  const comments = [...standing, ...missing].sort((a, b) => a.at - b.at)
  ydoc.transact(() => slide.set('comments', comments), MERGE)
}

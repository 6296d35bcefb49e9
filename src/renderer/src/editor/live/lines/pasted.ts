// Lines that were cut and pasted. They are gone for a while, and then new ones with the same words stand elsewhere: whoever was
// writing in them goes on there.
import type { Schema } from '@tiptap/pm/model'
import * as Y from 'yjs'
import { tellPasted } from '../../undo/copies'
import { linesIn, type SharedLine, sameLines } from './copied'

interface Cut {
  lines: SharedLine[]
  /** A letter of what was pasted first: as long as that stands, the next is a copy. */
  pasted?: Y.ID
}

const cuts = new WeakMap<Y.Doc, Cut>()

/** To be called at the end of the edit, while the letters can still be read. */
export function noteCut(change: Y.Transaction, fragment: Y.XmlFragment, schema: Schema): void {
  const lines = linesIn(change, fragment, schema).olds.map(({ words, items }) => ({
    words,
    items: items.map(({ id, length }) => ({ id, length })), // those that are deleted are soon joined
  }))
  cuts.set(change.doc, { lines })
}

export function notePaste(change: Y.Transaction, fragment: Y.XmlFragment, schema: Schema): void {
  const { doc: ydoc } = change
  const cut = cuts.get(ydoc)
  if (!cut || (cut.pasted && !Y.getItem(ydoc.store, cut.pasted).deleted)) return
  const spans = sameLines(cut.lines, linesIn(change, fragment, schema).news)
  if (!spans.length) return
  cut.pasted = spans[0].to
  tellPasted(ydoc, spans)
}

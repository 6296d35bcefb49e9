// Lines and words that were cut and pasted. They are gone for a while, and then new ones with the same words stand elsewhere: whoever
// was writing in them goes on there.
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

/** The words that a change has taken out of lines which still stand, or put into them: what follows each other is one piece. */
function wordsIn({ beforeState, changed, deleteSet }: Y.Transaction, isMade: boolean): SharedLine[] {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const pieces: { words: string; items: Y.Item[] }[] = []
  for (const type of changed.keys()) {
    if (!(type instanceof Y.XmlText) || type._item?.deleted || isNew(type._item!)) continue
    let piece: { words: string; items: Y.Item[] } | null = null
    for (let item = type._start; item; item = item.right) {
      if (!(item.content instanceof Y.ContentString)) continue
      const isMeant = isMade ? isNew(item) && !item.deleted : !isNew(item) && Y.isDeleted(deleteSet, item.id)
      if (isMeant) {
        if (!piece) pieces.push((piece = { words: '', items: [] }))
        piece.words += item.content.str
        piece.items.push(item)
      } else if (!item.deleted) piece = null
    }
  }
  return pieces
}

/** To be called at the end of the edit, while the letters can still be read. */
export function noteCut(change: Y.Transaction, fragment: Y.XmlFragment, schema: Schema): void {
  const cut = [...linesIn(change, fragment, schema).olds, ...wordsIn(change, false)]
  const lines = cut.map(({ words, items }) => ({
    words,
    items: items.map(({ id, length }) => ({ id, length })), // those that are deleted are soon joined
  }))
  cuts.set(change.doc, { lines })
}

export function notePaste(change: Y.Transaction, fragment: Y.XmlFragment, schema: Schema): void {
  const { doc: ydoc } = change
  const cut = cuts.get(ydoc)
  if (!cut || (cut.pasted && !Y.getItem(ydoc.store, cut.pasted).deleted)) return
  const made = [...linesIn(change, fragment, schema).news, ...wordsIn(change, true)]
  const spans = sameLines(cut.lines, made)
  if (!spans.length) return
  cut.pasted = spans[0].to
  tellPasted(ydoc, spans)
}

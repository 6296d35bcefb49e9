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

/** The texts of lines that still stand. One that is left without words loses its text, and gets a new one with the next. */
function* changedTexts(change: Y.Transaction, isNew: (item: Y.Item) => boolean): Generator<Y.XmlText> {
  for (const type of change.changed.keys()) {
    const { _item: own, _start } = type
    if (!own || own.deleted || isNew(own)) continue
    if (type instanceof Y.XmlText) yield type
    else
      for (let item = _start; item; item = item.right)
        if (item.content instanceof Y.ContentType && item.content.type instanceof Y.XmlText)
          if (isNew(item) || Y.isDeleted(change.deleteSet, item.id)) yield item.content.type
  }
}

/** The words that a change has taken out of lines which still stand, or put into them: what follows each other is one piece. */
function wordsIn(change: Y.Transaction, isMade: boolean): SharedLine[] {
  const { beforeState, deleteSet } = change
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  const pieces: { words: string; items: Y.Item[] }[] = []
  for (const text of changedTexts(change, isNew)) {
    let piece: { words: string; items: Y.Item[] } | null = null
    for (let item = text._start; item; item = item.right) {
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

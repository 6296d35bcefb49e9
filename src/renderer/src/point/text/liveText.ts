// An open box and its shared letters: what others write appears at once, and the caret stays behind its letter.

import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import type * as Y from 'yjs'
import { BEFORE_DELIVERY } from '../../../../common/sync/delivery'
import { takeCaret } from '../../lib/browserCaret'
import { type CaretPlace, caretNow, type Deck, emptyText, endOfChange, selectionPlaces } from '../model'
import { takeOver } from './takeOver'

/** How many letters and line ends stand before a place. */
export function lettersBefore(doc: PmNode, pos: number): number {
  let count = 0
  doc.nodesBetween(0, pos, (node, start) => {
    if (node.isTextblock) count += pos > start + node.nodeSize - 1 ? node.content.size + 1 : pos - start - 1
    return !node.isTextblock
  })
  return count
}

const wordsIn = (doc: PmNode): string => doc.textBetween(0, doc.content.size, '\n', '\n')

function placeBehind(doc: PmNode, count: number): number {
  let left = count
  let place = 0
  doc.descendants((node, start) => {
    if (!node.isTextblock || left < 0) return left >= 0
    place = start + 1 + Math.min(left, node.content.size)
    left -= node.content.size + 1
    return false
  })
  return place
}

/** Behind so many letters and line ends. */
export function putCaret({ state, view }: Editor, count: number): void {
  view.dispatch(
    state.tr.setSelection(TextSelection.near(state.doc.resolve(placeBehind(state.doc, count)), -1)),
  )
}

/** Answers the function that ends it. */
export function followLetters(editor: Editor, deck: Deck, slideId: string, id: string): () => void {
  const { ydoc } = deck
  let ends: CaretPlace[] = []
  // Now the box shows what the letters are, so the places are the same in both.
  let retraces = false
  /** What has changed the letters, and is not shown yet: until then places in the box are no places in them. */
  let pending: Y.Transaction | null = null
  const onBefore = (change: Y.Transaction) => {
    if (pending) return
    pending = change
    retraces = change.origin === deck.undo
    const letters = deck.letters(slideId, id)
    const { anchor, head } = editor.state.selection
    const [from, to] = [anchor, head].map(pos => lettersBefore(editor.state.doc, pos))
    ends = letters ? selectionPlaces(letters, from, to) : []
  }
  const onShow = (change: Y.Transaction) => {
    if (change === pending) pending = null
  }
  let known = editor.state.doc
  // At once: the next key would take away what is not in the box yet.
  const onChange = () => {
    const el = deck.element(slideId, id)
    if (!el || editor.isDestroyed) return
    const text = el.text ?? emptyText()
    const now = editor.schema.nodeFromJSON(text)
    // Something else has changed, maybe while the box has words that the deck is just about to get.
    if (now.eq(known)) return
    known = now
    if (now.eq(editor.state.doc)) return
    const { doc: shown, selection } = editor.state
    const before = wordsIn(shown)
    const counts = [selection.anchor, selection.head].map(pos => lettersBefore(shown, pos))
    takeOver(editor, text)
    const { doc, tr } = editor.state
    const after = wordsIn(doc)
    // Capitals move nothing, though their letters are new.
    if (before.toLowerCase() === after.toLowerCase()) {
      const [anchor, head] = counts.map(count => doc.resolve(placeBehind(doc, count)))
      editor.view.dispatch(tr.setSelection(TextSelection.between(anchor, head)))
      return
    }
    if (retraces) {
      const caret = placeBehind(doc, endOfChange(before, after))
      editor.view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(caret), -1)))
      return
    }
    const letters = deck.letters(slideId, id)
    const [anchor, head] = ends.map(end => {
      const place = letters && caretNow(letters, end)
      return place === null ? null : doc.resolve(placeBehind(doc, place))
    })
    if (anchor && head) editor.view.dispatch(tr.setSelection(TextSelection.between(anchor, head)))
  }
  const take = () => takeCaret(editor.view)
  ydoc.on(BEFORE_DELIVERY, take)
  ydoc.on('beforeTransaction', onBefore)
  ydoc.on('beforeObserverCalls', onShow)
  const stop = deck.observe(onChange)
  return () => {
    ydoc.off(BEFORE_DELIVERY, take)
    ydoc.off('beforeTransaction', onBefore)
    ydoc.off('beforeObserverCalls', onShow)
    stop()
  }
}

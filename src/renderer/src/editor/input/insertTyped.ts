// Typed text as it stands in the document.
import type { Mark, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { FORMAT_MARKS, isHiddenBookmark } from '../schema'

/** Of what is typed over all between: it looks like the first words, which bookmarks that nobody sees may stand before. */
export function marksOver($from: ResolvedPos, $to: ResolvedPos): readonly Mark[] | null {
  const marks = $from.marksAcross($to)
  if (!marks || !isHiddenBookmark($from.nodeAfter)) return marks
  const words = $from.parent.children.slice($from.index()).find(node => !isHiddenBookmark(node))
  const look = words?.marks.filter(({ type }) => FORMAT_MARKS.includes(type.name)) ?? []
  return look.reduce((all, mark) => mark.addToSet(all), marks)
}

/** Of a transaction that has written a typed letter itself, where more than a line's own text was in its way. */
export const TYPED_OVER = 'typedOver'

/** Within struck-out words it looks like them, but is not deleted itself. Without a range, the selection is typed over. */
export function insertTyped(tr: Transaction, text: string, from?: number, to = from): Transaction {
  const { selection, doc, storedMarks } = tr
  const $from = from === undefined ? selection.$from : doc.resolve(from)
  const $to = to === undefined ? selection.$to : doc.resolve(to)
  const marks = storedMarks ?? ($from.pos === $to.pos ? $from.marks() : marksOver($from, $to)) ?? []
  const live = marks.filter(({ type }) => type.name !== 'deletion')
  if (live.length < marks.length || isHiddenBookmark($from.nodeAfter)) tr.setStoredMarks(live)
  return tr.insertText(text, from, to)
}

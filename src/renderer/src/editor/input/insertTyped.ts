// Typed text as it stands in the document.
import type { Transaction } from '@tiptap/pm/state'

/** Within struck-out words it looks like them, but is not deleted itself. Without a range, the selection is typed over. */
export function insertTyped(tr: Transaction, text: string, from?: number, to = from): Transaction {
  const { selection, doc, storedMarks } = tr
  const $from = from === undefined ? selection.$from : doc.resolve(from)
  const $to = to === undefined ? selection.$to : doc.resolve(to)
  const marks = storedMarks ?? ($from.pos === $to.pos ? $from.marks() : $from.marksAcross($to)) ?? []
  const live = marks.filter(({ type }) => type.name !== 'deletion')
  if (live.length < marks.length) tr.setStoredMarks(live)
  return tr.insertText(text, from, to)
}

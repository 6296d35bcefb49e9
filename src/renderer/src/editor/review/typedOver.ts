// Remarks on words that are typed over stay on the new ones, as on the words of a translation.
import { Extension } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isFromSync } from '../positions'

function commentsIn(doc: PmNode, from: number, to: number): Mark[] {
  let found: readonly Mark[] = []
  doc.nodesBetween(from, to, ({ marks }) => {
    for (const mark of marks) if (mark.type.name === 'comment') found = mark.addToSet(found)
  })
  return [...found]
}

export const TypedOverComments = Extension.create({
  name: 'typedOverComments',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, { doc, tr, selection, storedMarks }) {
        if (transactions.some(isFromSync) || !transactions.some(one => one.docChanged)) return null
        const { from, to, empty } = before.selection
        const covered = empty ? [] : commentsIn(before.doc, from, to)
        const left = covered.length ? commentsIn(doc, 0, doc.content.size) : []
        const lost = covered.filter(mark => !mark.isInSet(left))
        const follow = (pos: number, side: -1 | 1) =>
          transactions.reduce((at, { mapping }) => mapping.map(at, side), pos)
        const [start, end] = lost.length ? [follow(from, -1), follow(to, 1)] : [0, 0]
        const hasWords = end > start && doc.textBetween(start, end).trim() !== ''
        if (hasWords) for (const mark of lost) tr.addMark(start, end, mark)

        // A comment ends before what is typed at its end: while its words are being replaced, they go on there.
        const { $from } = selection
        const open = hasWords
          ? lost
          : (before.storedMarks ?? []).filter(
              mark => mark.type.name === 'comment' && mark.isInSet($from.nodeBefore?.marks ?? []),
            )
        if (selection.empty && open.length && !storedMarks)
          tr.setStoredMarks(open.reduce((marks, mark) => mark.addToSet(marks), $from.marks()))
        return tr.docChanged || tr.storedMarksSet ? tr : null
      },
    }),
  ],
})

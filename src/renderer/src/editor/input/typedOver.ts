// Remarks on words of one line that are typed over stay on the new ones, as on those of a translation. So they do where others are
// pasted in their place. Those of several lines go with their words.
import { Extension } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { isFromSync, type TextRange } from '../positions'

interface Covered extends TextRange {
  marks: readonly Mark[]
}

/** The remarks on words that an edit has taken away to make room for what comes next. */
const key = new PluginKey<Covered | null>('typedOverComments')

/** For an edit that only makes room, as for lines that are pasted next. */
export const makingRoom = (tr: Transaction): Transaction => tr.setMeta(key, true)

/** For an edit that writes over several places at once, such as cells, whatever is selected. */
export const typedOverIn = (tr: Transaction, places: readonly TextRange[]): Transaction =>
  tr.setMeta(key, places)

function commentsIn(doc: PmNode, from: number, to: number): Mark[] {
  let found: readonly Mark[] = []
  doc.nodesBetween(from, to, ({ marks }) => {
    for (const mark of marks) if (mark.type.name === 'comment') found = mark.addToSet(found)
  })
  return [...found]
}

/** Of several lines, nobody can tell which of the new words the remarks would be about. */
function isOfOneLine(doc: PmNode, from: number, to: number): boolean {
  let lines = 0
  doc.nodesBetween(from, to, ({ isTextblock, nodeSize }, pos) => {
    if (!isTextblock) return lines < 2
    if (doc.textBetween(Math.max(from, pos + 1), Math.min(to, pos + nodeSize - 1)).trim()) lines++
    return false
  })
  return lines < 2
}

function coveredIn({ doc, selection }: EditorState, { from, to }: TextRange = selection): Covered {
  return { from, to, marks: from < to && isOfOneLine(doc, from, to) ? commentsIn(doc, from, to) : [] }
}

function coveredBy(transactions: readonly Transaction[], before: EditorState): Covered[] {
  const places: unknown = transactions.map(tr => tr.getMeta(key)).find(Array.isArray)
  if (places) return (places as TextRange[]).map(place => coveredIn(before, place))
  return [key.getState(before) ?? coveredIn(before)]
}

function heldAfter(tr: Transaction, held: Covered | null, before: EditorState): Covered | null {
  if (!tr.docChanged) return held
  const covered =
    tr.getMeta(key) === true ? coveredIn(before) : tr.getMeta('appendedTransaction') ? held : null
  return covered && { ...covered, from: tr.mapping.map(covered.from, -1), to: tr.mapping.map(covered.to, 1) }
}

export const TypedOverComments = Extension.create({
  name: 'typedOverComments',
  addProseMirrorPlugins: () => [
    new Plugin<Covered | null>({
      key,
      state: { init: () => null, apply: heldAfter },
      appendTransaction(transactions, before, { doc, tr, selection, storedMarks }) {
        if (transactions.some(isFromSync) || !transactions.some(one => one.docChanged)) return null
        const covered = coveredBy(transactions, before)
        const left = covered.some(({ marks }) => marks.length) ? commentsIn(doc, 0, doc.content.size) : []
        const follow = (pos: number, side: -1 | 1) =>
          transactions.reduce((at, { mapping }) => mapping.map(at, side), pos)
        const kept = covered.flatMap(({ from, to, marks }) => {
          const lost = marks.filter(mark => !mark.isInSet(left))
          const [start, end] = lost.length ? [follow(from, -1), follow(to, 1)] : [0, 0]
          const hasWords = end > start && doc.textBetween(start, end).trim() !== ''
          if (hasWords) for (const mark of lost) tr.addMark(start, end, mark)
          return hasWords ? lost : []
        })

        // A comment ends before what is typed at its end: while its words are being replaced, they go on there.
        const { $from } = selection
        const open = kept.length
          ? kept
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

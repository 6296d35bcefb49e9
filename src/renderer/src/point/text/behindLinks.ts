// Behind a link the words go on as they were: links from files have a colour and a line of their own, which mark them as links.

import { Extension } from '@tiptap/core'
import { Mark, type Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, type Transaction } from '@tiptap/pm/state'

const markOf = (marks: readonly Mark[], name: string) => marks.find(({ type }) => type.name === name)

/** What is typed next looks so. */
const nextLooks = ({ storedMarks, selection }: EditorState) => storedMarks ?? selection.$from.marks()

/** The looks of the words before the caret that are no link, else of those behind it. */
function plainLooks({ doc, selection: { from } }: EditorState): readonly Mark[] {
  let before: Node | undefined
  let after: Node | undefined
  doc.descendants((node, at) => {
    if (!node.isText || markOf(node.marks, 'link')) return
    if (at < from) before = node
    else after ??= node
  })
  return (before ?? after)?.marks ?? []
}

/** In the colour of the plain words. */
function withPlainColor(marks: readonly Mark[], plain: readonly Mark[]) {
  const [style, around] = [marks, plain].map(each => markOf(each, 'textStyle'))
  if (!style?.attrs.color) return marks
  const attrs = { ...style.attrs, color: around?.attrs.color ?? null }
  const others = style.removeFromSet(marks)
  const isPlain = Object.values(attrs).every(value => value === null)
  return isPlain ? others : style.type.create(attrs).addToSet(others)
}

/** Some programs underline the words of links as such. */
function withPlainLine(marks: readonly Mark[], plain: readonly Mark[]) {
  return markOf(plain, 'underline') ? marks : marks.filter(({ type }) => type.name !== 'underline')
}

/** What was just typed from `end` on, such as the blank that ended the link, and what comes next. */
function withLooks(
  { tr, selection: { $from } }: EditorState,
  end: number,
  looks: readonly Mark[],
): Transaction {
  const typed = $from.nodeBefore
  const start = Math.max(end, $from.pos - (typed?.nodeSize ?? 0))
  if (typed && start < $from.pos) {
    for (const mark of typed.marks) if (!mark.isInSet(looks)) tr.removeMark(start, $from.pos, mark)
    for (const mark of looks) tr.addMark(start, $from.pos, mark)
  }
  return tr.setStoredMarks(looks)
}

export const BehindLinks = Extension.create({
  name: 'behindLinks',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, state) {
        const [was, marks] = [before, state].map(nextLooks)
        const link = markOf(was, 'link')
        // What is pasted there has looks of its own.
        const isLeft = link && Mark.sameSet(marks, link.removeFromSet(was))
        if (!isLeft || !transactions.some(({ docChanged }) => docChanged)) return null
        const plain = plainLooks(before)
        const next = withPlainLine(withPlainColor(marks, plain), plain)
        return Mark.sameSet(marks, next) ? null : withLooks(state, before.selection.from, next)
      },
    }),
  ],
})

// Behind a link the words go on as they were: links from files have a colour of their own, which marks them as links.

import { Extension } from '@tiptap/core'
import type { Mark, Node } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'

const markOf = (marks: readonly Mark[], name: string) => marks.find(({ type }) => type.name === name)

/** What is typed next looks so. */
const nextLooks = ({ storedMarks, selection }: EditorState) => storedMarks ?? selection.$from.marks()

/** Of the words before the caret that are no link, else of those behind it. */
function plainColor({ doc, selection: { from } }: EditorState): string | null {
  let before: Node | undefined
  let after: Node | undefined
  doc.descendants((node, at) => {
    if (!node.isText || markOf(node.marks, 'link')) return
    if (at < from) before = node
    else after ??= node
  })
  return markOf((before ?? after)?.marks ?? [], 'textStyle')?.attrs.color ?? null
}

export const BehindLinks = Extension.create({
  name: 'behindLinks',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, state) {
        const [was, marks] = [before, state].map(nextLooks)
        const isLeft = markOf(was, 'link') && !markOf(marks, 'link')
        const style = markOf(marks, 'textStyle')
        if (!isLeft || !style?.attrs.color || !transactions.some(({ docChanged }) => docChanged)) return null
        if (style.attrs.color !== markOf(was, 'textStyle')?.attrs.color) return null
        const attrs = { ...style.attrs, color: plainColor(before) }
        const others = style.removeFromSet(marks)
        const isPlain = Object.values(attrs).every(value => value === null)
        return state.tr.setStoredMarks(isPlain ? others : style.type.create(attrs).addToSet(others))
      },
    }),
  ],
})

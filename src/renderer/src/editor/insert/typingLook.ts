// Text typed after a picture, a bookmark or an index entry looks as it would without it.
import { Extension } from '@tiptap/core'
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { FORMAT_MARKS } from '../schema'

const OBJECTS = ['image', 'bookmark', 'indexEntry', 'authorityEntry']

const isText = (node: PmNode) => !OBJECTS.includes(node.type.name)
const lookOf = (marks: readonly Mark[] = []) => marks.filter(({ type }) => FORMAT_MARKS.includes(type.name))

export const TypingLook = Extension.create({
  name: 'typingLook',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(_transactions, _before, state) {
        const { $from, empty } = state.selection
        const object = $from.nodeBefore
        // An explicit choice of marks wins, and so does an object with a look of its own. The
        // check of storedMarks also ends the loop: ProseMirror asks again after an appended
        // transaction, and by then they are set.
        if (!empty || state.storedMarks || !object || isText(object) || lookOf(object.marks).length)
          return null
        const line = $from.parent.children
        const at = $from.index()
        // The nearest text before the cursor decides, even if it is plain; text after it counts
        // only when none stands before. With bold text, a picture, the cursor and italic text,
        // typing goes on in bold.
        const look = lookOf((line.slice(0, at).findLast(isText) ?? line.slice(at).find(isText))?.marks)
        if (!look.length) return null
        return state.tr.setStoredMarks(look.reduce((marks, mark) => mark.addToSet(marks), $from.marks()))
      },
    }),
  ],
})

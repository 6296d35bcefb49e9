// Addresses become links where they are typed: not in what others write, nor in what an undo brings back. What is typed over
// the words of a link is the link's new words, with the blanks between them.
import { Extension } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { isFromSync } from '../positions'

function isInLink({ doc, selection: { from, to } }: EditorState): boolean {
  let isLinked = from < to
  doc.nodesBetween(from, to, node => {
    if (node.isLeaf) isLinked &&= node.marks.some(({ type }) => type.name === 'link')
    return isLinked
  })
  return isLinked
}

const isBehindLink = ({ selection: { empty, $from } }: EditorState): boolean =>
  empty && !!$from.nodeBefore?.marks.some(({ type }) => type.name === 'link')

interface NewWords {
  end: number | null // of those typed over a link so far, while the caret stays there
}

export const TypedLinks = Extension.create<object, NewWords>({
  name: 'typedLinks',
  addStorage: () => ({ end: null }),
  dispatchTransaction({ transaction, next }) {
    const { editor, storage } = this
    const { state } = editor
    if (isFromSync(transaction)) {
      transaction.setMeta('preventAutolink', true)
      if (storage.end !== null) storage.end = transaction.mapping.map(storage.end)
      return next(transaction)
    }
    if (!transaction.docChanged) {
      next(transaction)
      if (storage.end !== editor.state.selection.from) storage.end = null
      return
    }
    const goesOn = isInLink(state) || (storage.end === state.selection.from && isBehindLink(state))
    if (goesOn) transaction.setMeta('preventAutolink', true)
    next(transaction)
    storage.end = goesOn && isBehindLink(editor.state) ? editor.state.selection.from : null
  },
})

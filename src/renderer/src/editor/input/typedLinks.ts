// Addresses become links where they are typed: not in what others write, nor in what an undo brings back. What is typed over
// the words of a link is the link's new words, with the blanks between them, but for addresses: these lead where they say.
import { Extension } from '@tiptap/core'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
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

const ADDRESS = /\s*[([]?(?:https?:\/\/|www\.|[^\s\ufffc@]+@[^\s\ufffc@]+\.)[^\s\ufffc]+$/i

/** Takes the address that a blank or a new line ends out of the link in which it was typed. */
function freeAddress({ selection: { $from } }: EditorState, tr: Transaction): boolean {
  const [step] = tr.steps
  const added = step instanceof ReplaceStep ? step.slice.content.firstChild : null
  if (!added || (added.isText && !/^\s/.test(added.text!))) return false
  const [address] = ADDRESS.exec($from.parent.textBetween(0, $from.parentOffset, '', '\ufffc')) ?? []
  if (address) tr.removeMark($from.pos - address.length, $from.pos, tr.doc.type.schema.marks.link)
  return !!address
}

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
    const isNext = storage.end === state.selection.from && isBehindLink(state)
    const goesOn = isInLink(state) || (isNext && !freeAddress(state, transaction))
    if (goesOn) transaction.setMeta('preventAutolink', true)
    next(transaction)
    storage.end = goesOn && isBehindLink(editor.state) ? editor.state.selection.from : null
  },
})

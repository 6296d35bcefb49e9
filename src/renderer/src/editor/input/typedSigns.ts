// What typing makes of signs, as a list of "- ", is a step of its own: undo gives back the signs as they were typed.
import { Extension } from '@tiptap/core'
import { splitHistory } from '../undo/steps'

export const TypedSigns = Extension.create({
  name: 'typedSigns',
  dispatchTransaction({ transaction, next }) {
    const isMade = Boolean(transaction.getMeta('inputRule'))
    if (isMade) splitHistory(this.editor)
    next(transaction)
    if (isMade) splitHistory(this.editor)
  },
})

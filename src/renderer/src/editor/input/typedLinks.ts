// Addresses become links where they are typed: not in what others write, nor in what an undo brings back.
import { Extension } from '@tiptap/core'
import { isFromSync } from '../positions'

export const TypedLinks = Extension.create({
  name: 'typedLinks',
  dispatchTransaction({ transaction, next }) {
    if (isFromSync(transaction)) transaction.setMeta('preventAutolink', true)
    next(transaction)
  },
})

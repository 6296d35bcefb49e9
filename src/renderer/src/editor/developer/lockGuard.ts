// The lock guard: a control that may not be deleted stays, whatever deletes the text around it.
import type { Node as PmNode } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { placesOf } from '../positions/objectPositions'

/** Set on the transaction that writes a control's properties. */
export const UNLOCK = 'contentControlUnlock'

// The document after one change is the one before the next.
const counted = new WeakMap<PmNode, number>()

export function countLocked(doc: PmNode): number {
  let count = counted.get(doc)
  if (count === undefined) {
    const controls = [...placesOf(doc, 'contentControl'), ...placesOf(doc, 'controlBlock')]
    count = controls.filter(({ node }) => node.attrs.lockDelete).length
    counted.set(doc, count)
  }
  return count
}

export function lockGuard(): Plugin {
  return new Plugin({
    filterTransaction(tr, state) {
      if (!tr.docChanged || tr.getMeta(ySyncPluginKey) !== undefined || tr.getMeta(UNLOCK)) return true
      const before = countLocked(state.doc)
      return before === 0 || countLocked(tr.doc) >= before
    },
  })
}

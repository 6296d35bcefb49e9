// Following pictures while a job works on them: the text goes on changing, here and on other devices.
import type { Editor } from '@tiptap/core'
import { NodeSelection, type Transaction } from '@tiptap/pm/state'
import type { PictureAttrs } from '../../pictures'
import { mappingOf } from '../positions'

/** What to change on a picture that is still there, or null for nothing. */
export type PictureChange = ((attrs: PictureAttrs, pos: number) => PictureAttrs) | null

export interface FollowedPictures {
  /**
   * Writes one change for each followed picture, all in one step, and tells for each whether it was written. One
   * that is gone, or whose picture or crop is no longer what the job began with, stays as it is.
   */
  write: (changes: readonly PictureChange[]) => boolean[]
  stop: () => void
}

export function followPictures(editor: Editor, positions: readonly number[]): FollowedPictures {
  const begun = positions.map(pos => editor.state.doc.nodeAt(pos)?.attrs)
  let places: (number | null)[] = [...positions]

  const move = (tr: Transaction) => {
    if (!tr.docChanged) return
    const mapping = mappingOf(tr)
    places = places.map(pos => {
      if (pos === null) return null
      // A picture that was replaced by itself with other attributes still stands there.
      const { pos: next, deletedAfter } = mapping.mapResult(pos)
      return deletedAfter && tr.doc.nodeAt(next)?.type.name !== 'image' ? null : next
    })
  }
  const onTransaction = (event: { transaction: Transaction; appendedTransactions?: Transaction[] }) => {
    for (const tr of [event.transaction, ...(event.appendedTransactions ?? [])]) move(tr)
  }
  editor.on('transaction', onTransaction)

  const write = (changes: readonly PictureChange[]) => {
    if (editor.isDestroyed) return changes.map(() => false)
    const { doc, tr, selection } = editor.state
    const written = changes.map((change, i) => {
      const pos = places[i]
      const node = pos === null ? null : doc.nodeAt(pos)
      if (pos === null || !change || node?.type.name !== 'image') return false
      if (node.attrs.src !== begun[i]?.src || node.attrs.crop !== begun[i]?.crop) return false
      tr.setNodeMarkup(pos, undefined, { ...node.attrs, ...change(node.attrs, pos) }, node.marks)
      return true
    })
    if (!written.includes(true)) return written
    // The selected picture was replaced by its changed self, and stays selected.
    if (selection instanceof NodeSelection && tr.doc.nodeAt(selection.from)) {
      tr.setSelection(NodeSelection.create(tr.doc, selection.from))
    }
    editor.view.dispatch(tr)
    return written
  }
  return { write, stop: () => void editor.off('transaction', onTransaction) }
}

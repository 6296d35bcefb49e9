// Which placed picture lies in front of the others.
import type { Editor } from '@tiptap/core'
import { NodeSelection, type Transaction } from '@tiptap/pm/state'
import { placesOf } from '../../positions/objectPositions'
import { isPositioned } from '../../schema/spots'

/**
 * Reads the stacking order afresh from the z of the positioned images, a missing z counting as 0.
 * One part finds a number beyond all of them, the other reorders and renumbers them in one
 * transaction, starting from the selection for the forward and backward commands.
 */
const placedPictures = (editor: Editor) =>
  placesOf(editor.state.doc, 'image').filter(({ node }) => isPositioned(node.attrs))

/**
 * With z of 2 and 5 this gives 6 for the top and -1 for the bottom; the 0 in both makes it 1 or -1
 * when there are no pictures.
 */
export function nextZ(editor: Editor, top: boolean): number {
  const order = placedPictures(editor).map(({ node }) => Number(node.attrs.z) || 0)
  return top ? Math.max(0, ...order) + 1 : Math.min(0, ...order) - 1
}

export function selectPicture(tr: Transaction, pos: number): Transaction {
  return tr.setSelection(NodeSelection.create(tr.doc, pos))
}

/** Moves a placed picture by so many places towards the front; infinity takes it all the way. */
export function stack(editor: Editor, pos: number, by: number): void {
  const order = placedPictures(editor)
    .map(({ node, pos }) => ({ pos, attrs: node.attrs }))
    .sort((a, b) => (Number(a.attrs.z) || 0) - (Number(b.attrs.z) || 0))
  const from = order.findIndex(picture => picture.pos === pos)
  const to = Math.min(order.length - 1, Math.max(0, from + by))
  // A position that holds no placed picture gives -1 here.
  if (from < 0 || to === from) return
  // The inner splice runs first, so `to` counts in the shortened list: A, B, C with A moved by one
  // becomes B, A, C.
  order.splice(to, 0, ...order.splice(from, 1))
  const { tr } = editor.state
  order.forEach(({ pos: at, attrs }, i) => {
    // Of three pictures, those behind the text get -3 to -1 and the others 1 to 3, so the sign
    // keeps telling the two apart.
    const z = attrs.wrapType === 'behind' ? i - order.length : i + 1
    if (attrs.z !== z) tr.setNodeAttribute(at, 'z', z)
  })
  editor.view.dispatch(selectPicture(tr, pos))
}

export function bringForward(editor: Editor, all = false): void {
  stack(editor, editor.state.selection.from, all ? Number.POSITIVE_INFINITY : 1)
}

export function sendBackward(editor: Editor, all = false): void {
  stack(editor, editor.state.selection.from, all ? Number.NEGATIVE_INFINITY : -1)
}

// Text that undo brings back must stand in the same order on every device.
//
// Yjs gives brought-back letters the neighbours that they had. When those were brought back before, both neighbours can
// be one and the same letter, or stand the wrong way round. Other devices then sort the letters in otherwise, for good:
// delete letters, undo, type between them, delete the paragraph, undo. The neighbour on the right is set right here,
// before anyone else hears of the new letters.
import * as Y from 'yjs'

const integrate = Y.Item.prototype.integrate

Y.Item.prototype.integrate = function (transaction, offset) {
  const { left, right } = this
  const isNewHere = offset === 0 && this.id.client === transaction.doc.clientID
  if (isNewHere && left && right && left.right !== right && !standsAfter(left, right)) {
    this.right = left.right
    this.rightOrigin = left.right?.id ?? null
  }
  integrate.call(this, transaction, offset)
}

function standsAfter(left: Y.Item, right: Y.Item): boolean {
  let next = left.right
  while (next && next !== right) next = next.right
  return next === right
}

// Keeps a transaction that writes one key of a map over and over from taking quadratic time at its end.
//
// The undo manager keeps all the replaced values, and Yjs joins them into one list from the last to the first, copying
// the list for each. A script that counts in a cell writes it 100,000 times. Lists that stay apart mean the same.

import { ContentAny } from 'yjs'

const LONGEST_COPIED = 128

const { mergeWith } = ContentAny.prototype

ContentAny.prototype.mergeWith = function (right) {
  return right.arr.length < LONGEST_COPIED && mergeWith.call(this, right)
}

// A limit in bytes on what undo holds. Each step keeps the whole of every element that it replaced, a video included,
// and all of it is encoded when the document is handed to a server that has not seen it.

import * as Y from 'yjs'
import { isRecord } from '../../../../common/cleaning'
import type { Step } from '../../lib/undo'

const UNDO_BYTES = 128 * 1024 * 1024

const weights = new WeakMap<Step, number>()
const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Only data addresses weigh anything. They are fields of an element, a narration or a transition. */
const weightOf = (value: unknown): number =>
  isRecord(value) ? sum(Object.values(value).map(field => (typeof field === 'string' ? field.length : 0))) : 0

/** Values of neighbouring steps can have been merged into one item: only the step's own are taken. */
function replacedBy(step: Step, doc: Y.Doc): unknown[] {
  const values: unknown[] = []
  for (const [client, ranges] of step.deletions.clients) {
    const structs = doc.store.clients.get(client) ?? []
    for (const { clock, len } of ranges) {
      for (let at = Y.findIndexSS(structs, clock); structs[at]?.id.clock < clock + len; at++) {
        const struct = structs[at]
        if (!(struct instanceof Y.Item && struct.content instanceof Y.ContentAny)) continue
        const from = clock - struct.id.clock
        for (const value of struct.content.arr.slice(Math.max(0, from), from + len)) values.push(value)
      }
    }
  }
  return values
}

function weigh(step: Step, doc: Y.Doc): number {
  if (!weights.has(step)) weights.set(step, sum(replacedBy(step, doc).map(weightOf)))
  return weights.get(step)!
}

/** Forgets the oldest steps while all together hold more than the limit. The last one always stays. */
export function limitUndo({ undoStack: steps, doc }: Y.UndoManager, limit = UNDO_BYTES): void {
  let total = sum(steps.map(step => weigh(step, doc)))
  while (total > limit && steps.length > 1) {
    const oldest = steps.shift()!
    total -= weigh(oldest, doc)
    doc.transact(transaction =>
      Y.iterateDeletedStructs(transaction, oldest.deletions, struct => {
        if (struct instanceof Y.Item && struct.content instanceof Y.ContentAny) struct.gc(doc.store, false)
      }),
    )
  }
}

// Letters that were moved or copied stay in the step of undo that wrote them.
import * as Y from 'yjs'
import { claim } from '../../../lib/undo'
import type { Letter } from './letters'

/** Pairs of a letter and what it has become. */
export function followInHistory(manager: Y.UndoManager | undefined, copies: readonly [Y.ID, Y.ID][]): void {
  for (const step of manager?.undoStack ?? []) {
    const own = copies.filter(([old]) => Y.isDeleted(step.insertions, old))
    if (own.length)
      claim(
        step,
        own.map(([, id]) => ({ id, length: 1 })),
      )
  }
}

/** The letters that this device has written since `start`, in order. */
function writtenSince(ydoc: Y.Doc, start: number): { text: string; ids: Y.ID[] } {
  const structs = ydoc.store.clients.get(ydoc.clientID) ?? []
  let text = ''
  const ids: Y.ID[] = []
  for (
    let i = Y.findIndexSS(structs, Math.min(start, Y.getState(ydoc.store, ydoc.clientID) - 1));
    i < structs.length;
    i++
  ) {
    const { id, content } = structs[i] as Y.Item
    if (!(content instanceof Y.ContentString)) continue
    for (let at = Math.max(0, start - id.clock); at < content.str.length; at++) {
      text += content.str[at]
      ids.push(Y.createID(id.client, id.clock + at))
    }
  }
  return { text, ids }
}

/** What the letters of the moves have become, which were carried out since this device had written `start` letters. */
export function copiesMade(
  ydoc: Y.Doc,
  moves: readonly { letters: readonly Letter[] }[],
  start: number,
): [Y.ID, Y.ID][] {
  if (!moves.length) return []
  const { text, ids } = writtenSince(ydoc, start)
  return moves.flatMap(({ letters }) => {
    const at = text.indexOf(letters.map(({ char }) => char).join(''))
    return at < 0 ? [] : letters.map(({ id }, i): [Y.ID, Y.ID] => [id, ids[at + i]])
  })
}

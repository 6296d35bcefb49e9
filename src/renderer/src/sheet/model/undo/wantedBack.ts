// Rows and columns that two have brought back: he who was at work in them, and then he who had deleted them, by undo. They
// stay when the first one takes back his own step, since nobody wants them deleted any more.

import type * as Y from 'yjs'
import type { Edit } from './edits'

/** How many deletions of each window are remembered. */
const MOST = 50

/** The names of the deletions that each window has taken back, by its client. */
const wantedIn = (doc: Y.Doc): Y.Map<string[]> => doc.getMap('wantedBack')

const deletionsIn = ({ moves }: Edit, isBack: boolean): string[] =>
  moves.flatMap(({ move }) =>
    move.kind === 'shift' && move.deletion && move.count > 0 === isBack ? [move.deletion] : [],
  )

/** `edits` are as they were made, before others moved anything. */
export function noteWanted(doc: Y.Doc, edits: readonly Edit[]): void {
  const names = edits.flatMap(edit => deletionsIn(edit, false))
  if (!names.length) return
  const own = String(doc.clientID)
  wantedIn(doc).set(own, [...(wantedIn(doc).get(own) ?? []), ...names].slice(-MOST))
}

/** Whether the edit has brought back what somebody else has brought back too. */
export function isWantedBack(doc: Y.Doc, edit: Edit): boolean {
  const names = new Set(deletionsIn(edit, true))
  if (!names.size) return false
  return [...wantedIn(doc)].some(
    ([client, wanted]) => client !== String(doc.clientID) && wanted.some(name => names.has(name)),
  )
}

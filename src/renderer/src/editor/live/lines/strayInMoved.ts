// Somebody else has moved lines while changes are tracked: the old ones are only struck out. What this user had written in them
// without having heard of it goes to the new ones, with his caret.
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import type * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { keyOf, lineageOf } from '../../undo/copies'
import { struckIn } from '../../undo/halves'
import type { Caret, Move } from './plan'
import { type Standing, standingIn } from './runs'

/** Lines that were moved, and what was done in the old ones by somebody who had not heard of it. */
export interface MovedLines {
  /** By the old letters and lines. */
  copies: ReadonlyMap<string, Y.ID | null>
  isUnseen: (letter: Y.ID) => boolean
}

/** Those for which this device has to care. Ask in `afterTransaction`. */
export function movedLinesIn(change: Y.Transaction): MovedLines | null {
  const { doc, beforeState } = change
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const collect = (isAsked: (entry: Y.ID) => boolean) =>
    new Map(struckIn(doc, isAsked).map(([id, copy]) => [keyOf(id), copy]))
  const arrived = collect(isNew)
  const unconfirmed = unconfirmedOf(doc)
  if ([...arrived.values()].some(Boolean))
    return { copies: arrived, isUnseen: id => id.client === doc.clientID || unconfirmed.has(id) }
  // He has moved them himself, without connection.
  const delivery = deliveryOf(change)
  if (!delivery?.stateVector) return null
  const unsent = collect(unsentTest(delivery))
  return [...unsent.values()].some(Boolean) ? { copies: unsent, isUnseen: isNew } : null
}

export interface Strays {
  before: EditorState
  moves: Move[]
  lineMoves: []
  anchor?: Caret
  head?: Caret
}

export function strayInMoved(
  { copies, isUnseen }: MovedLines,
  binding: ProsemirrorBinding,
  before: EditorState,
  hasKeyboard: boolean,
): Strays | null {
  const rows = standingIn(binding)
  const places = new Map(rows.map(each => [keyOf(each.id), each]))
  const lineage = lineageOf(binding.doc)
  /** Undefined where whoever moved the lines did not know it, and null where its copy is gone. */
  const copyOf = (letter: Y.ID): Standing | null | undefined => {
    for (let id: Y.ID | undefined = letter; id; id = lineage.sourceOf(id)) {
      const copy = copies.get(keyOf(id))
      const heir = copy && lineage.heirOf(copy)
      if (copy !== undefined) return (heir && places.get(keyOf(heir))) ?? null
    }
  }
  const moves: Move[] = []
  /** By each place behind a letter of an old line, the one in the new line. */
  const carets = new Map<number, Caret>()
  let at: number | null = null
  let move: Move | undefined
  for (const { id, pos, char } of rows) {
    const copy = copyOf(id)
    if (char === undefined) at = null
    if (copy) at = copy.pos + 1
    if (at === null) continue
    if (copy === undefined && char !== undefined && isUnseen(id)) {
      if (move?.at !== at) moves.push((move = { at, letters: [] }))
      move.letters.push({ char, id, before: pos, after: pos, follows: true })
      carets.set(pos + 1, { at, move, offset: move.letters.length })
    } else carets.set(pos + 1, { at, offset: 0 })
  }
  const { anchor, head } = before.selection
  const ends = hasKeyboard && carets.has(anchor) && carets.has(head)
  if (!moves.length && !ends) return null
  return {
    before,
    moves,
    lineMoves: [],
    ...(ends && { anchor: carets.get(anchor)!, head: carets.get(head)! }),
  }
}

// Somebody else has moved lines while changes are tracked: the old ones are only struck out. What this user had written in them
// without having heard of it goes to the new ones, with his caret.
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { keyOf, type Lineage, lineageOf } from '../../undo/copies'
import { struckIn } from '../../undo/halves'
import type { LookNote } from '../../undo/looks'
import { isNote, lateLooks } from './looks'
import type { Caret, Move } from './plan'
import { type Standing, standingIn } from './runs'

/** Lines that were moved, and what was done in the old ones by somebody who had not heard of it. */
export interface MovedLines {
  /** The old lines. */
  lines: ReadonlySet<string>
  /** By the old letters and lines, also those of earlier moves. */
  copies: ReadonlyMap<string, Y.ID | null>
  isUnseen: (letter: Y.ID) => boolean
  isGone: (letter: Y.ID) => boolean
  looks: readonly LookNote[]
}

/** Those for which this device has to care. Ask in `afterTransaction`. `deletions` are those of this user. */
export function movedLinesIn(change: Y.Transaction, deletions: Deletions): MovedLines | null {
  const { doc, beforeState, deleteSet } = change
  const isNew = ({ client, clock }: Y.ID) => clock >= (beforeState.get(client) ?? 0)
  const linesIn = (isAsked: (entry: Y.ID) => boolean) =>
    new Set(struckIn(doc, isAsked).flatMap(([id, copy]) => (copy ? [keyOf(id)] : [])))
  const copies = () => {
    const all = struckIn(doc, () => true)
    // Somebody may have struck a letter out while another was moving it.
    const inOrder = [...all.filter(([, copy]) => !copy), ...all.filter(([, copy]) => copy)]
    return new Map(inOrder.map(([id, copy]) => [keyOf(id), copy]))
  }
  const arrived = linesIn(isNew)
  const unconfirmed = unconfirmedOf(doc)
  if (arrived.size)
    return {
      lines: arrived,
      copies: copies(),
      isUnseen: id => id.client === doc.clientID || unconfirmed.has(id),
      isGone: id => deletions.at(id) !== undefined,
      looks: unconfirmed.notes.filter(isNote),
    }
  // He has moved them himself, without connection.
  const delivery = deliveryOf(change)
  const unsent = delivery?.stateVector ? linesIn(unsentTest(delivery)) : arrived
  if (!unsent.size) return null
  return {
    lines: unsent,
    copies: copies(),
    isUnseen: isNew,
    isGone: id => Y.isDeleted(deleteSet, id),
    looks: lateLooks(doc, delivery!),
  }
}

/** What stands in a text, and where the copy of each letter and line is. */
export class Halves {
  readonly rows: readonly Standing[]
  readonly lineage: Lineage
  readonly #indexes: ReadonlyMap<string, number>

  constructor(
    private readonly moved: MovedLines,
    binding: ProsemirrorBinding,
  ) {
    this.rows = standingIn(binding)
    this.lineage = lineageOf(binding.doc)
    this.#indexes = new Map(this.rows.map(({ id }, i) => [keyOf(id), i]))
  }

  indexOf = (id: Y.ID | null): number | undefined => {
    const heir = id && this.lineage.heirOf(id)
    return heir ? this.#indexes.get(keyOf(heir)) : undefined
  }

  /** Undefined where whoever moved the lines did not know it, and null where its copy is gone. */
  copyOf(letter: Standing): Standing | null | undefined {
    for (let id: Y.ID | undefined = letter.id; id; id = this.lineage.sourceOf(id)) {
      const name = keyOf(id)
      const copy = this.moved.copies.get(name)
      if (copy === undefined) continue
      const index = letter.char === undefined && !this.moved.lines.has(name) ? undefined : this.indexOf(copy)
      return index === undefined ? null : this.rows[index]
    }
  }
}

export interface Strays {
  before: EditorState
  moves: Move[]
  lineMoves: []
  anchor?: Caret
  head?: Caret
}

export function strayInMoved(
  moved: MovedLines,
  binding: ProsemirrorBinding,
  before: EditorState,
  hasKeyboard: boolean,
): Strays | null {
  const halves = new Halves(moved, binding)
  const moves: Move[] = []
  /** By each place behind a letter of an old line, the one in the new line. */
  const carets = new Map<number, Caret>()
  let at: number | null = null
  let move: Move | undefined
  for (const row of halves.rows) {
    const { id, pos, char } = row
    const copy = halves.copyOf(row)
    if (char === undefined) at = null
    if (copy) at = copy.pos + 1
    if (at === null) continue
    if (copy === undefined && char !== undefined && moved.isUnseen(id)) {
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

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
import { lateLooks } from './lateLooks'
import { isNote } from './looks'
import type { Caret, Move } from './plan'
import { type Standing, standingIn } from './runs'

export interface Moved {
  /** The old lines. */
  lines: ReadonlySet<string>
  /** By the old letters and lines, also those of earlier moves. */
  copies: ReadonlyMap<string, Y.ID | null>
}

/** Lines that were moved, and what was done in the old ones by somebody who had not heard of it. */
export interface MovedLines extends Moved {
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
  const arrived = linesIn(isNew)
  const unconfirmed = unconfirmedOf(doc)
  if (arrived.size)
    return {
      lines: arrived,
      copies: allMoved(doc).copies,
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
    copies: allMoved(doc).copies,
    isUnseen: isNew,
    isGone: id => Y.isDeleted(deleteSet, id),
    looks: lateLooks(change, delivery!, deletions),
  }
}

/** Of all moves: where the copies of old letters and lines are. */
export function allMoved(ydoc: Y.Doc): Moved {
  const all = struckIn(ydoc, () => true)
  // Somebody may have struck a letter out while another was moving it.
  const inOrder = [...all.filter(([, copy]) => !copy), ...all.filter(([, copy]) => copy)]
  return {
    lines: new Set(all.flatMap(([id, copy]) => (copy ? [keyOf(id)] : []))),
    copies: new Map(inOrder.map(([id, copy]) => [keyOf(id), copy])),
  }
}

/** What stands in a text, and where the copy of each letter and line is. */
export class Halves {
  readonly rows: readonly Standing[]
  readonly lineage: Lineage
  /** By client and clock: names made of both would take most of the time in a long text. */
  readonly #indexes = new Map<number, Map<number, number>>()

  constructor(
    private readonly moved: Moved,
    binding: ProsemirrorBinding,
  ) {
    this.rows = standingIn(binding)
    this.lineage = lineageOf(binding.doc)
    for (const [i, { id }] of this.rows.entries()) {
      if (!this.#indexes.has(id.client)) this.#indexes.set(id.client, new Map())
      this.#indexes.get(id.client)!.set(id.clock, i)
    }
  }

  indexOf = (id: Y.ID | null): number | undefined => {
    const heir = id && this.lineage.heirOf(id)
    return heir ? this.#indexes.get(heir.client)?.get(heir.clock) : undefined
  }

  /** Undefined where whoever moved the lines did not know it, and null where its copy is gone. */
  copyOf(letter: Standing): Standing | null | undefined {
    const copy = this.firstCopyOf(letter)
    const index = copy && this.indexOf(copy)
    return copy === undefined ? undefined : index == null ? null : this.rows[index]
  }

  /** The one that was written when the lines were moved, standing or not. */
  firstCopyOf({ id: letter, char }: Standing): Y.ID | null | undefined {
    let isStruck = false
    for (let id: Y.ID | undefined = letter; id; id = this.lineage.sourceOf(id)) {
      const name = keyOf(id)
      const copy = this.moved.copies.get(name)
      if (copy) return char === undefined && !this.moved.lines.has(name) ? null : copy
      // Where others have written it anew, it was struck out once more.
      isStruck ||= copy === null
    }
    return isStruck ? null : undefined
  }
}

/** None where nobody has moved any lines. */
export function halvesIn(binding: ProsemirrorBinding): Halves | null {
  const moved = allMoved(binding.doc)
  return moved.lines.size ? new Halves(moved, binding) : null
}

/** The moved letters and lines that stand, each with its old place and the new one. */
export function movedPairs(binding: ProsemirrorBinding): [struck: number, inserted: number][] {
  const halves = halvesIn(binding)
  if (!halves) return []
  return halves.rows.flatMap((row): [number, number][] => {
    const copy = halves.copyOf(row)
    return copy ? [[row.pos, copy.pos]] : []
  })
}

/** Letters and lines that several people have moved at once stand more than once: the places of each, last the one that most has gone with. */
export function rivalPlaces(binding: ProsemirrorBinding): number[][] {
  const moved = struckIn(binding.doc, () => true).flatMap(([old, copy]) => (copy ? [{ old, copy }] : []))
  const sizes = new Map<number, number>()
  for (const { copy } of moved) sizes.set(copy.client, (sizes.get(copy.client) ?? 0) + 1)
  if (sizes.size < 2) return []
  const lineage = lineageOf(binding.doc)
  const copies = new Map<string, Y.ID[]>()
  for (const { old, copy } of moved) {
    const root = keyOf(lineage.rootOf(old))
    copies.set(root, [...(copies.get(root) ?? []), copy])
  }
  const places = new Map(standingIn(binding).map(({ id, pos }) => [keyOf(id), pos]))
  const placeOf = (copy: Y.ID) => {
    const heir = lineage.heirOf(copy)
    return heir && places.get(keyOf(heir))
  }
  return [...copies.values()].flatMap(each => {
    const standing = each
      .toSorted((a, b) => sizes.get(a.client)! - sizes.get(b.client)!)
      .map(placeOf)
      .filter(place => place !== undefined)
    return new Set(standing).size > 1 ? [[...new Set(standing)]] : []
  })
}

export interface Strays {
  before: EditorState
  moves: Move[]
  lineMoves: []
  anchor?: Caret
  head?: Caret
}

/** `isStray` tells which letters of the old lines go to the new ones. Those have no copy that stands. */
export function strayInMoved(
  moved: Moved,
  isStray: (letter: Y.ID, isCopied: boolean) => boolean,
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
    if (!copy && char !== undefined && isStray(id, copy === null)) {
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

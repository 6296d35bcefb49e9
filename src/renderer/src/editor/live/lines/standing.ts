// Comments whose words are gone: somebody has accepted or rejected a change, or deleted words, without having heard of the
// comment, or of where it had gone. It stays, on the nearest word.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { mappingBetween } from '../../positions/difference'
import { commentsMap } from '../../review/comments'
import { nearestWord } from '../../review/standingComments'
import { commentPlaces } from '../../review/threads'
import { holderOf, keyOf, type Lineage, lineageOf } from '../../undo/copies'
import { type LookNote, lettersStanding } from '../../undo/looks'
import { typeOf } from '../../undo/othersWords'
import { placesOf, send } from './givingLooks'

/** A letter that stands beside a place in the text. */
export interface Beside {
  id: Y.ID
  isBefore: boolean
}

/** The last letter in an item that stands, or the first one. */
function letterIn(item: Y.Item, lineage: Lineage, isLast: boolean): Y.ID | undefined {
  if (item.content instanceof Y.ContentString) {
    const { client, clock } = item.id
    const id = Y.createID(client, clock + (isLast ? item.length - 1 : 0))
    return lineage.isLive(id) ? id : lineage.heirOf(id)
  }
  let found: Y.ID | undefined
  for (let child = typeOf(item)?._start; child && (isLast || !found); child = child.right)
    found = letterIn(child, lineage, isLast) ?? found
  return found
}

/** What stands beside a letter that is gone: in its line, else in the lines around it. */
export function besideGone(letter: Y.ID, lineage: Lineage, { store }: Y.Doc): Beside | undefined {
  for (let item = Y.getItem(store, letter) as Y.Item | null; item instanceof Y.Item; item = holderOf(item)) {
    for (let left = item.left; left; left = left.left) {
      const id = letterIn(left, lineage, true)
      if (id) return { id, isBefore: true }
    }
    for (let right = item.right; right; right = right.right) {
      const id = letterIn(right, lineage, false)
      if (id) return { id, isBefore: false }
    }
  }
  return undefined
}

const idOf = ({ mark, is }: Pick<LookNote, 'mark' | 'is'>): string | null =>
  mark === 'comment' ? String(is?.id) : null

/** Whether a note tells of a comment that nobody has deleted. */
export function tellsOfComment(note: LookNote, ydoc: Y.Doc): boolean {
  const id = idOf(note)
  return id !== null && commentsMap(ydoc).has(id)
}

/** Puts a comment that stands nowhere on the word beside it. */
export function standBeside(
  tr: Transaction,
  note: LookNote,
  { id: letter, isBefore }: Beside,
  binding: ProsemirrorBinding,
): void {
  const { doc } = tr
  const id = idOf(note)
  const at = placesOf([keyOf(letter)], binding, doc).get(keyOf(letter))
  if (!id || at === undefined || commentPlaces(doc).has(id)) return
  const word = nearestWord(doc, isBefore ? at + 1 : at)
  if (word) tr.addMark(word.from, word.to, doc.type.schema.marks.comment.create({ id }))
}

/**
 * Words that somebody brings back go again where they were deleted here as well, and so would a comment that has come back with
 * them. `seen` is the text before they came, and `brought` the one with them.
 */
export function keepDropped(seen: PmNode, brought: PmNode, ydoc: Y.Doc, view: EditorView): void {
  const { doc, tr, schema } = view.state
  if (doc === brought) return
  const [before, now] = [seen, doc].map(commentPlaces)
  for (const [id, { from }] of commentPlaces(brought)) {
    if (now.has(id) || !before.has(id) || !commentsMap(ydoc).has(id)) continue
    const word = nearestWord(doc, mappingBetween(brought, doc).map(from, -1))
    if (word) tr.addMark(word.from, word.to, schema.marks.comment.create({ id }))
  }
  if (tr.docChanged) send(view, tr, false)
}

/**
 * An undo takes a comment from the words that it had gone to. Where the former ones do not come back, since others have taken them
 * away as well, it stays. `notes` are what the step had changed, as it is taken back now.
 */
export function keepUndone(notes: readonly LookNote[], binding: ProsemirrorBinding, view: EditorView): void {
  const { doc: ydoc } = binding
  const { tr, schema } = view.state
  for (const note of notes) {
    if (!tellsOfComment(note, ydoc) || commentPlaces(view.state.doc).has(idOf(note)!)) continue
    const names = lettersStanding(note.letters, lineageOf(ydoc)).map(keyOf)
    for (const pos of placesOf(names, binding, tr.doc).values())
      tr.addMark(pos, pos + 1, schema.marks.comment.create({ id: idOf(note) }))
  }
  if (tr.docChanged) send(view, tr, true)
}

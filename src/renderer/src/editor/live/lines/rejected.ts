// Tracked deletions that one person accepts while another rejects them, neither having heard of the other. What is rejected stays
// rejected: the words stand. So the text is as it was before the change, on every device, as what was inserted in their place is gone
// by then.
//
// Whoever accepts tells which struck out letters went. Where such a letter was not struck out any more, its device writes it again,
// and several that do so write copies of one letter, of which one stays (`editor/undo/copies.ts`).
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { rangesOf, type Step } from '../../../lib/undo'
import { addEntry, Lineage } from '../../undo/copies'
import { type GoneLetters, lettersGone } from '../../undo/goneLooks'
import { successorsOf } from './following'
import { type Letter, LINE, placeIn, readLetters } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Plan } from './plan'
import { orphansAt } from './planDelivery'
import { findWholes } from './wholes'

/** Stretches of letters, the latest last: client, clock and length of each. */
const LOG = 'accepted'
const STRETCH = 3
const MOST_NUMBERS = 10_000

/** To be asked before anything arrives, like the log of copies. */
export const acceptedDeletions = (ydoc: Y.Doc): Y.Array<number[]> => ydoc.getArray(LOG)

const isStruck = ({ marks }: GoneLetters) => Object.keys(marks).some(key => key.split('--')[0] === 'deletion')

const struckIn = (change: Y.Transaction): number[] =>
  lettersGone(change).flatMap(gone => (isStruck(gone) ? gone.letters : []))

/** To be called at the end of the edit that accepts them. */
export const noteAccepted = (change: Y.Transaction): void => tellAccepted(change.doc, struckIn(change))

export function tellAccepted(ydoc: Y.Doc, entry: number[]): void {
  if (entry.length) addEntry(acceptedDeletions(ydoc), entry, MOST_NUMBERS)
}

/** What a redo has accepted again. Ask in `afterTransaction`. */
export function acceptedAgain(change: Y.Transaction): number[] {
  const struck = acceptedDeletions(change.doc).length ? struckIn(change) : []
  if (!struck.length) return []
  const accepted = acceptedSince(change.doc, new Map())
  const lineage = new Lineage(change)
  const isAgain = (client: number, clock: number) =>
    Y.isDeleted(accepted, lineage.rootOf(Y.createID(client, clock)))
  return struck.flatMap((client, i) =>
    i % STRETCH || !isAgain(client, struck[i + 1]) ? [] : struck.slice(i, i + STRETCH),
  )
}

/** What a change tells of accepted deletions. */
const acceptedIn = ({ doc, beforeState, changed }: Y.Transaction): Step['deletions'] | null =>
  changed.has(acceptedDeletions(doc) as Y.AbstractType<any>) ? acceptedSince(doc, beforeState) : null

function acceptedSince(ydoc: Y.Doc, clocks: Y.Transaction['beforeState']): Step['deletions'] {
  const stretches: { id: Y.ID; length: number }[] = []
  for (let item = acceptedDeletions(ydoc)._start; item; item = item.right) {
    if (item.deleted || item.id.clock < (clocks.get(item.id.client) ?? 0)) continue
    for (const entry of item.content.getContent())
      if (Array.isArray(entry) && entry.every(Number.isSafeInteger))
        for (let i = 0; i + STRETCH <= entry.length; i += STRETCH)
          stretches.push({ id: Y.createID(entry[i], entry[i + 1]), length: entry[i + 2] })
  }
  return rangesOf(stretches)
}

/** The lines with words that were accepted as deleted, and are not: as they stood before. Ask in `afterTransaction`. */
export function rejectedIn(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: EditorState,
  doc: EditorState['doc'],
): Pick<Plan, 'before' | 'letters' | 'orphans'> | null {
  const accepted = acceptedIn(change)
  const standing = accepted ? lettersGone(change).filter(gone => !isStruck(gone)) : []
  const stood = rangesOf(
    standing.map(({ letters: [client, clock, length] }) => ({ id: Y.createID(client, clock), length })),
  )
  const lineage = new Lineage(change)
  const isRejected = ({ id, before, after }: Letter) =>
    before >= 0 && after < 0 && Y.isDeleted(accepted!, id) && Y.isDeleted(stood, id) && !lineage.heirOf(id)
  if (!stood.clients.size) return null
  const letters = readLetters(change, binding.type, before.doc, () => false)
  if (!placeIn(before.doc, letters, 'before')) return null
  placeIn(doc, letters, 'after')
  for (const letter of letters) letter.follows = isRejected(letter)
  const lines: OrphanedLine[] = []
  for (const letter of letters) {
    if (letter.before < 0) continue
    const from = letter.before + 1
    if (letter.char === LINE) lines.push({ from, to: from, letters: [], start: letter })
    else {
      const line = lines.at(-1)!
      lines[lines.length - 1] = { ...line, to: from, letters: [...line.letters, letter] }
    }
  }
  const torn = lines.filter(line => line.letters.some(({ follows }) => follows))
  if (!torn.length) return null
  const { store } = change.doc
  const successors = successorsOf(letters, lineage)
  const heirOf = ({ id }: Y.Item) => {
    const heir = lineage.heirOf(id)
    return heir && (Y.getItem(store, heir) as Y.Item)
  }
  const stands = (letter: Letter) => !!(successors.get(letter) ?? lineage.heirOf(letter.id))
  findWholes(torn, letters, stands, heirOf, before.doc, store)
  const orphans = orphansAt(
    torn,
    letters,
    successors,
    null,
    doc,
    () => true,
    () => false,
  )
  return { before, letters, orphans: orphans && { ...orphans, isUnseen: true, isNoStep: true } }
}

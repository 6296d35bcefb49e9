// Tracked deletions that one person accepts while another rejects them, neither having heard of the other. What is rejected stays
// rejected: the words stand. So the text is as it was before the change, on every device, as what was inserted in their place is gone
// by then.
//
// Whoever accepts tells which struck out letters went. Where such a letter was not struck out any more, its device writes it again,
// and several that do so write copies of one letter, of which one stays (`editor/undo/copies.ts`).
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { Lineage } from '../../undo/copies'
import { Decisions, goingIn } from '../../undo/decisions'
import { successorsOf } from './following'
import { type Letter, LINE, placeIn, readLetters } from './letters'
import type { OrphanedLine } from './orphaned'
import type { Plan } from './plan'
import { orphansAt } from './planDelivery'
import { nodeFinder } from './runs'
import { findWholes } from './wholes'

/** The lines with words that were accepted as deleted, and are not: as they stood before. Ask in `afterTransaction`. */
export function rejectedIn(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: EditorState,
  doc: EditorState['doc'],
): Pick<Plan, 'before' | 'letters' | 'orphans'> | null {
  const lineage = new Lineage(change)
  const isGoing = goingIn(change, lineage)
  if (!isGoing || !change.deleteSet.clients.size) return null
  const nodeAt = nodeFinder(before.doc)
  const stood = ({ char, before }: Letter) =>
    char !== LINE && !nodeAt(before)?.marks.some(({ type }) => type.name === 'deletion')
  const decisions = new Decisions(change.doc, lineage)
  const isRejected = (letter: Letter) => {
    const { id, before, after } = letter
    if (before < 0 || after >= 0 || !isGoing(id) || decisions.goes(id)) return false
    return (!decisions.verdictOn(id) || stood(letter)) && !lineage.heirOf(id)
  }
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

// Looks that letters have by accident: nobody gave them to these.
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { sameValue } from '../../../../../common/bothChanges'
import { type Delivery, deliveryOf, unsentTest } from '../../../../../common/sync'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { keyOf, Lineage } from '../../undo/copies'
import { Decisions, decisionsOf, type Half, isHalf } from '../../undo/decisions'
import { struckTest } from '../../undo/halves'
import { giveMarks, placesOf, send, type Wanted } from './givingLooks'
import { placeIn, readLetters } from './letters'
import { isNote } from './looks'
import { nodeFinder } from './runs'

/** The kinds of looks that a change sets, and whether it takes any away. */
function looksIn({ doc, beforeState, afterState, deleteSet }: Y.Transaction) {
  const brought = new Set<string>()
  let isTaken = false
  Y.iterateDeletedStructs({ doc } as Y.Transaction, deleteSet, item => {
    isTaken ||= item instanceof Y.Item && item.content instanceof Y.ContentFormat
  })
  for (const [client, end] of afterState) {
    const start = beforeState.get(client) ?? 0
    const structs = end > start ? doc.store.clients.get(client)! : []
    for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
      const item = structs[i]
      if (!(item instanceof Y.Item) || !(item.content instanceof Y.ContentFormat)) continue
      const { key } = item.content as { key: string }
      brought.add(key.split('--')[0]) // an end as well: a look that goes on over more letters has its end farther on
    }
  }
  return { brought, isTaken }
}

/** Words of others that come late into what was struck out here without connection: they only take its look. */
function lateInStruck({ doc, beforeState, afterState }: Y.Transaction, delivery: Delivery): Wanted {
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>()
  const isUnsent = unsentTest(delivery)
  const own = unconfirmedOf(doc)
    .notes.filter(isNote)
    .filter(({ mark, is, written: [client, clock] }) => {
      return mark === 'deletion' && is && isUnsent(Y.createID(client, clock))
    })
  if (!own.length) return wanted
  const isStruck = struckTest(doc)
  const isOwn = ({ type, attrs }: Mark) =>
    type.name === 'deletion' && own.some(({ is }) => sameValue(is, attrs))
  for (const [client, end] of afterState) {
    const start = beforeState.get(client) ?? 0
    const structs = end > start ? doc.store.clients.get(client)! : []
    for (let i = structs.length - 1; i >= 0 && structs[i].id.clock >= start; i--) {
      const { id, length, content, deleted } = structs[i] as Y.Item
      for (let at = 0; !deleted && content instanceof Y.ContentString && at < length; at++) {
        const letter = Y.createID(client, id.clock + at)
        if (!isStruck(letter)) wanted.set(keyOf(letter), marks => marks.filter(mark => !isOwn(mark)))
      }
    }
  }
  return wanted
}

/**
 * Whether a letter is struck out, or marked as inserted, only since it stands behind a tracked change on which somebody has decided: two
 * who bring that back may share a mark that ends it, and it goes with one of them.
 */
function besideDecided(decisions: Decisions, { store }: Y.Doc): (letter: Y.ID, mark: Half) => boolean {
  const answers = { deletion: new Map<Y.Item, boolean>(), insertion: new Map<Y.Item, boolean>() }
  const isLetter = ({ id, content }: Y.Item) =>
    content instanceof Y.ContentString || (content instanceof Y.ContentDeleted && decisions.names(id))
  const opensDecided = (letter: Y.Item, mark: Half) => {
    let at: Y.Item | null = letter
    while (at && (at.deleted || (at.content as { key?: string }).key !== mark)) at = at.left
    const first = at?.rightOrigin && Y.getItem(store, at.rightOrigin)
    for (at = first instanceof Y.Item ? first : null; at && !isLetter(at); ) at = at.right
    return !!at && decisions.names(at.id)
  }
  return (letter, mark) => {
    if (decisions.names(letter)) return false
    const item = Y.getItem(store, letter) as Y.Item
    const known = answers[mark]
    if (!known.has(item)) known.set(item, opensDecided(item, mark))
    return known.get(item)!
  }
}

/**
 * Yjs marks where a look begins and where it ends. Where a word was typed in struck letters, and somebody else takes these away with
 * their marks, those around the word are left, and the rest of the line would be struck. And nobody strikes out words that
 * he had not seen. Ask in `afterTransaction`.
 */
export function strayLooks(
  change: Y.Transaction,
  binding: ProsemirrorBinding,
  before: PmNode,
  now: PmNode,
): Wanted | null {
  const { doc } = change
  const delivery = deliveryOf(change)
  if (!delivery) return null
  const late = delivery.stateVector ? lateInStruck(change, delivery) : new Map()
  const { brought, isTaken } = looksIn(change)
  const isStriking = brought.has('deletion')
  if (!isTaken && !isStriking) return late
  const unconfirmed = unconfirmedOf(doc)
  const letters = readLetters(change, binding.type, before, () => false)
  if (!letters.length || !placeIn(before, letters, 'before')) return late
  const isPlaced = placeIn(now, letters, 'after')
  const [nodeBefore, nodeNow] = [before, now].map(nodeFinder)
  const mayStrike = isTaken || [...brought].some(isHalf)
  const decisions = mayStrike && decisionsOf(doc).length ? new Decisions(doc, new Lineage(change)) : undefined
  const isBesideDecided = decisions && besideDecided(decisions, doc)
  const isStruck = struckTest(doc)
  const wanted = new Map<string, (marks: readonly Mark[]) => readonly Mark[]>(late)
  for (const { id, before: pos, after } of letters) {
    const letter = pos >= 0 && after >= 0 ? nodeBefore(pos) : null
    if (!letter?.isText) continue
    const shown = isPlaced ? nodeNow(after) : null
    if (shown?.marks === letter.marks || shown?.marks.length === 0) continue
    // Words that were kept here for a change that was rejected are no new ones.
    const isUnseen = isStriking && unconfirmed.has(id) && !isStruck(id) && !decisions?.halfOf(id)
    // The document tells that somebody has struck it out, and nobody has decided on that since.
    const isMeant = isStruck(id) && (!decisions?.names(id) || decisions.isStruckAgain(id))
    const mayGain = ({ type: { name } }: Mark) =>
      (name === 'deletion' && isMeant) ||
      (brought.has(name) &&
        !(isUnseen && name === 'deletion') &&
        !(isHalf(name) && isBesideDecided?.(id, name)))
    const change = (marks: readonly Mark[]) => {
      const rest = marks.filter(mark => mayGain(mark) || letter.marks.some(({ type }) => type === mark.type))
      return rest.length < marks.length ? rest : marks
    }
    if (!shown || change(shown.marks) !== shown.marks) wanted.set(keyOf(id), change)
  }
  return wanted
}

export function dropStray(wanted: Wanted, binding: ProsemirrorBinding, view: EditorView): void {
  const { tr } = view.state
  giveMarks(tr, wanted, placesOf([...wanted.keys()], binding, tr.doc))
  if (tr.docChanged) send(view, tr, false)
}

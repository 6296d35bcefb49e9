// Looks that this user has given to letters and lines stay with them. Whoever splits, joins or remakes a line copies its letters as
// he sees them: bold words, comments and tracked deletions of which he has not heard would be gone. And of two who set the
// size and the colour of the same words at once, one would win, since both are one mark.
//
// What was done is noted until the others must know it (`lib/unconfirmed.ts`), also by windows that are gone.
import type { Mark, Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { isRecord } from '../../../../../common/cleaning'
import { deletedThere, deliveryOf, unsentTest } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { claim, type Step, UndoManager } from '../../../lib/undo'
import { bringsCopies, holderOf, keyOf, Lineage, lineageOf } from '../../undo/copies'
import { Decisions, decisionsOf, isHalf, keepDecision } from '../../undo/decisions'
import { goneWith, keepGone } from '../../undo/goneLooks'
import { struckTest, tellStruck } from '../../undo/halves'
import { keepListChange } from '../../undo/levels'
import { type IdRange, keepLooks, type LookNote, lettersStanding, looksOf } from '../../undo/looks'
import { keepWanted } from '../../undo/wishes'
import { changed, giveLineLooks, giveMarks, placesAmong, placesOf, send } from './givingLooks'
import { lateLooks } from './lateLooks'
import type { LookChange } from './lookChanges'
import { readRuns } from './runs'
import { unseenIn } from './seen'
import { type Beside, besideGone, standBeside, tellsOfComment } from './standing'

export const isNote = (note: unknown): note is LookNote =>
  isRecord(note) && Array.isArray(note.letters) && Array.isArray(note.written)

/** Such as the bold headings of a whole book. */
const MOST_LETTERS = 100_000

export const areTooMany = (looks: readonly LookChange[]): boolean =>
  looks.reduce((sum, { from, to }) => sum + to - from, 0) > MOST_LETTERS

/** What an edit has done, until there is its step of undo. */
const latest = new WeakMap<Y.Doc, LookNote[]>()

/** To be called when the edit is written; `start` is the clock before it. Answers what is noted. */
export function noteLooks(
  binding: ProsemirrorBinding,
  doc: PmNode,
  looks: readonly LookChange[],
  start: number,
): readonly LookNote[] {
  if (!looks.length || areTooMany(looks)) return []
  const { doc: ydoc } = binding
  const end = Y.getState(ydoc.store, ydoc.clientID)
  const all: IdRange = [ydoc.clientID, start, end - start]
  const marks = new Set(itemsIn(all, ydoc).flatMap(markOf))
  // A mark that only went has written nothing, whatever else the edit did: others hear of it, and cannot know what it was.
  const none: IdRange = [ydoc.clientID, end, 0]
  const notes = looks.map(({ mark, was, is }): LookNote => {
    const written = is || !mark || marks.has(mark) ? all : none
    return { letters: [], written, mark, was, is }
  })
  const [first, last] = [Math.min(...looks.map(({ from }) => from)), Math.max(...looks.map(({ to }) => to))]
  readRuns(
    binding,
    doc,
    (_block, from, to) => from < last && to > first,
    ({ id, length, content }, pos) => {
      if (!(content instanceof Y.ContentString)) return
      for (const [i, { from, to }] of looks.entries()) {
        const [begin, end] = [Math.max(from, pos), Math.min(to, pos + length)]
        if (begin < end) notes[i].letters.push([id.client, id.clock + begin - pos, end - begin])
      }
    },
  )
  const found = notes.filter(({ letters }) => letters.length)
  if (!found.length) return []
  unconfirmedOf(ydoc).add(found)
  latest.set(ydoc, [...(latest.get(ydoc) ?? []), ...found])
  return found
}

function itemsIn([client, clock, length]: IdRange, { store }: Y.Doc): (Y.Item | Y.GC)[] {
  const structs = (length && store.clients.get(client)) || []
  const first = structs.length ? Y.findIndexSS(structs, clock) : 0
  const end = structs.findIndex(({ id }, i) => i >= first && id.clock >= clock + length)
  return structs.slice(first, end < 0 ? undefined : end)
}

/** Those that may lie on each other, such as comments, have more in their keys. */
const markOf = (item: Y.Item | Y.GC): string[] =>
  item instanceof Y.Item && item.content instanceof Y.ContentFormat
    ? [(item.content as { key: string }).key.split('--')[0]]
    : []

/**
 * Of two who strike out words of a line at once, Yjs ends both marks where the first one ends. `isOthers` tells which ends were written by
 * whoever had not heard of the other one: one who knows it ends it for what he writes between the words.
 */
function isStrikeCutShort(letter: Y.Item, { mark, is }: LookNote, isOthers: (end: Y.ID) => boolean): boolean {
  if (mark !== 'deletion' || !is) return false
  const isMark = ({ deleted, content }: Y.Item) => !deleted && (content as { key?: string }).key === mark
  let at = letter.left
  while (at && !isMark(at)) at = at.left
  return !!at && isOthers(at.id) && (at.content as Y.ContentFormat).value === null
}

interface Returning {
  note: LookNote
  /** Its letters, or those in their place. */
  ids: Y.ID[]
  /** What stands beside the words of a comment, which are all gone. */
  beside?: Beside
}

/** Looks that went with the letters, or in the look of somebody else, when neither had heard of the other. Ask in `afterTransaction`. */
export function lostLooks(change: Y.Transaction, deletions: Deletions): Returning[] {
  const { doc } = change
  const delivery = deliveryOf(change)
  if (!delivery) return []
  const isUnsent = delivery.stateVector ? unsentTest(delivery) : () => true
  const own = unconfirmedOf(doc)
    .notes.filter(isNote)
    .filter(({ written: [client, clock] }) => isUnsent(Y.createID(client, clock)))
  const late = delivery.stateVector ? lateLooks(change, delivery, deletions) : []
  const notes = [...own, ...late]
  if (!notes.length) return []
  const isDeletedThere = deletedThere(delivery)
  // With a line all goes that stands in it by then, known or not.
  const isTakenOut = (item: Y.Item | Y.GC) =>
    item instanceof Y.Item && isDeletedThere(item.id) && !holderOf(item)?.deleted
  for (const note of own) note.isPast ||= itemsIn(note.written, doc).some(isTakenOut)
  const hasCopies = bringsCopies(change)
  let lineage: Lineage | undefined
  let decisions: Decisions | undefined
  /** Whether a letter is no part of what was struck out or put in, or somebody has decided on that. */
  const isDecided = (id: Y.ID, { mark, is }: LookNote) => {
    if (!isHalf(mark) || !decisionsOf(doc).length) return false
    decisions ??= new Decisions(doc, new Lineage(change))
    const half = decisions.halfOf(id)
    return !!half && (half !== mark || (!!is && !!decisions.verdictOn(id)))
  }
  /** Whether a letter that stands may have got the look of somebody else instead. */
  const isReplaced = (letter: Y.Item, note: LookNote) =>
    change.changed.has(letter.parent as Y.AbstractType<any>) &&
    (note.mark === 'textStyle' ||
      isStrikeCutShort(
        letter,
        note,
        late.includes(note) ? isUnsent : ({ client }) => client !== note.written[0],
      ))
  const isNew = ({ client, clock }: Y.ID) => clock >= (change.beforeState.get(client) ?? 0)
  const standingOf = (id: Y.ID, note: LookNote) => {
    if (isDecided(id, note)) return undefined
    const item: Y.Item | Y.GC = Y.getItem(doc.store, id)
    if (item instanceof Y.Item && !item.deleted) return isReplaced(item, note) ? id : undefined
    if (!delivery.stateVector && !hasCopies && !Y.isDeleted(change.deleteSet, id)) return undefined
    lineage ??= new Lineage(change)
    const heir = lineage.heirOf(id)
    // Whoever has copied it there knew how it looked, and may have changed that since.
    if (late.includes(note) && isDeletedThere(id) && heir?.client !== doc.clientID) return undefined
    // What came with the delivery into a line that is gone goes to its copy only after this.
    if (late.includes(note)) return heir ?? (isNew(id) ? id : undefined)
    const copy = heir?.client === doc.clientID ? Y.getItem(doc.store, heir) : null
    return copy instanceof Y.Item && !isReplaced(copy, note) ? undefined : heir
  }
  const unseen = delivery.stateVector ? null : unseenIn(change)
  const isHeard = ({ written: [client, clock] }: LookNote) =>
    !!unseen && !unseen.isNew(Y.createID(client, clock))
  /** Whoever has deleted its words had not heard of the comment. */
  const besideComment = (note: LookNote, letters: readonly Y.ID[]): Beside | undefined => {
    if (!tellsOfComment(note, doc) || isHeard(note)) return undefined
    const isLate = late.includes(note)
    const isUnknowing = (id: Y.ID) => (isLate ? !isDeletedThere(id) : Y.isDeleted(change.deleteSet, id))
    if (!letters.some(isUnknowing)) return undefined
    lineage ??= new Lineage(change)
    return lettersStanding(note.letters, lineage).length
      ? undefined
      : besideGone(letters.find(isUnknowing)!, lineage, doc)
  }
  return notes.flatMap((note): Returning[] => {
    if (note.isPast) return []
    const letters = note.letters.flatMap(([client, clock, length]) =>
      Array.from({ length }, (_, i) => Y.createID(client, clock + i)),
    )
    const ids = letters.flatMap(id => standingOf(id, note) ?? [])
    if (ids.length) return [{ note, ids }]
    const beside = besideComment(note, letters)
    return beside ? [{ note, ids, beside }] : []
  })
}

/** Gives letters their looks again. Undo of the steps that had set them takes them away. */
export function returnLooks(
  all: readonly Returning[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { doc: ydoc } = binding
  const { schema } = view.state
  let lineage: Lineage | undefined
  const standing = (id: Y.ID) => {
    if (!Y.getItem(ydoc.store, id).deleted) return id
    lineage ??= lineageOf(ydoc)
    return lineage.heirOf(id) ?? []
  }
  const lost = all.map(each => ({ ...each, ids: each.ids.flatMap(standing) }))
  const places = placesOf([...new Set(lost.flatMap(({ ids }) => ids.map(keyOf)))], binding, view.state.doc)
  const bySteps = new Map<Step | undefined, Returning[]>()
  for (const each of lost) {
    const step = manager?.undoStack.find(step => looksOf(step).includes(each.note))
    if (!bySteps.has(step)) bySteps.set(step, [])
    bySteps.get(step)!.push(each)
  }
  const isTold = struckTest(ydoc)
  const struck = lost.flatMap(({ note: { mark, is }, ids }) => (mark === 'deletion' && is ? ids : []))
  // First: others would take it for an accident.
  tellStruck(
    ydoc,
    struck.filter(id => !isTold(id)).map(id => [id, null]),
  )
  for (const [step, all] of bySteps) {
    const { tr } = view.state
    for (const { note, ids, beside } of all) {
      if (beside) standBeside(tr, note, beside, binding)
      const own = placesAmong(places, ids.map(keyOf))
      const change = (marks: readonly Mark[]) => changed(schema, note, marks)
      if (note.mark) giveMarks(tr, new Map([...own.keys()].map(name => [name, change])), own)
      else giveLineLooks(tr, note, own.values())
    }
    if (!tr.docChanged) continue
    const clock = Y.getState(ydoc.store, ydoc.clientID)
    send(view, tr, false)
    const length = Y.getState(ydoc.store, ydoc.clientID) - clock
    if (step && length) claim(step, [{ id: Y.createID(ydoc.clientID, clock), length }])
  }
}

/** To be called when the edit has its step. */
export function keepInStep(change: Y.Transaction, manager: Y.UndoManager | undefined): void {
  const { doc, origin, meta } = change
  const isStep = origin === ySyncPluginKey && meta.get('addToHistory') !== false
  const isTurning = !!(manager?.undoing || manager?.redoing)
  const step = isTurning && manager instanceof UndoManager ? manager.turned : manager?.undoStack.at(-1)
  // What an undo has put right follows from the step that it takes back: the one before has not changed that.
  const notes = isStep && !manager?.undoing && latest.get(doc)
  latest.delete(doc)
  if (notes && step) keepLooks(step, [...looksOf(step), ...notes])
  if (isStep && step) keepGone(step, goneWith(change))
  keepDecision(doc, isStep ? step : undefined)
  keepWanted(doc, isStep ? step : undefined)
  // The binding also ends a change in which it has nothing to write.
  if (change.changed.size) keepListChange(doc, isStep, step, isTurning)
}

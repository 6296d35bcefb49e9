// Where the text does not say what was decided on a tracked change, since somebody has taken his own decision back without having heard
// of another one, it is decided there once more (`editor/undo/decisions.ts`).
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import type { Deletions } from '../../../lib/deletions'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import type { Step } from '../../../lib/undo'
import { hasRevisions, resolveInto } from '../../review'
import { TRACK_SKIP } from '../../schema/trackSkip'
import { keyOf, lineageOf, RANKS } from '../../undo/copies'
import {
  type Decision,
  Decisions,
  decideAgain,
  decisionsBy,
  decisionsOf,
  GOING,
  isHalf,
  keepDecisions,
  lettersDecided,
  lettersIn,
  reopen,
  sameChangeTest,
  tellFollowed,
  type Verdict,
} from '../../undo/decisions'
import { noteGivenWay } from '../../undo/givenWay'
import { type IdRange, type LookNote, lettersStanding, looksOf } from '../../undo/looks'
import type { Arrival } from './arrival'
import { placesAmong, placesOf, send } from './givingLooks'
import { isNote } from './looks'

const TELLING = 'telling'
const BACK = [RANKS.restored, RANKS.returned, RANKS.kept]

/** Marks that were taken off letters here, by a decision or since the text was to follow one. */
const takenOff = (ydoc: Y.Doc, steps: readonly Step[]): LookNote[] =>
  [...unconfirmedOf(ydoc).notes.filter(isNote), ...steps.flatMap(looksOf)].filter(
    ({ mark, was, is }) => isHalf(mark) && !!was && !is,
  )

/** Has the text say what was decided on the changes that these letters belong to, or that they are open. */
export function settleDecisions(
  letters: readonly IdRange[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { doc: ydoc } = binding
  const steps = manager ? [...manager.undoStack, ...manager.redoStack] : []
  const { doc, tr, schema } = view.state
  if (!letters.length) return
  const lineage = lineageOf(ydoc)
  const isCopied = ([client, clock, length]: IdRange) => lineage.hasKin(Y.createID(client, clock), length)
  const asked = hasRevisions(doc) ? letters : letters.filter(isCopied)
  const places = placesOf(lettersStanding(asked, lineage).map(keyOf), binding, doc)
  if (!places.size) return
  const decisions = new Decisions(ydoc, lineage, asked)
  const open = new Map<string, number>()
  const decided = { accepted: new Set<number>(), rejected: new Set<number>() }
  const going: { id: Y.ID; pos: number; verdict: Verdict; isMarked: boolean }[] = []
  for (const [key, pos] of places) {
    const [client, clock] = key.split('.').map(Number)
    const id = Y.createID(client, clock)
    const verdict = decisions.verdictOn(id)
    const isMarked = !!doc.nodeAt(pos)?.marks.some(({ type }) => isHalf(type.name))
    if (!verdict) open.set(key, pos)
    else if (isMarked) decided[verdict].add(pos)
    // Somebody has kept it, or brought it back, for a decision that was taken back since.
    const goes =
      !!verdict && decisions.halfOf(id) === GOING[verdict] && (isMarked || isCopied([client, clock, 1]))
    if (goes) going.push({ id, pos, verdict, isMarked })
  }
  for (const { mark, was, letters } of open.size ? takenOff(ydoc, steps) : [])
    for (const pos of placesAmong(open, lettersStanding(letters, lineage).map(keyOf)).values())
      if (!tr.doc.nodeAt(pos)!.marks.some(({ type }) => isHalf(type.name)))
        tr.addMark(pos, pos + 1, schema.marks[mark!].create(was))
  for (const verdict of ['accepted', 'rejected'] as const) {
    const own = new Set([...decided[verdict]].map(pos => tr.mapping.map(pos)))
    const { doc: now } = tr
    if (!own.size) continue
    resolveInto(tr, verdict === 'accepted', (_kind, _author, from, to) => {
      const { parent, parentOffset } = now.resolve(from)
      // The end of a line belongs to the last letter before it.
      if (parent.isTextblock && parentOffset === parent.content.size) return own.has(from - 1)
      for (let pos = from; pos < to; pos++) if (own.has(pos)) return true
      return false
    })
  }
  for (const { pos, isMarked } of going.sort((a, b) => b.pos - a.pos))
    if (!isMarked) tr.delete(tr.mapping.map(pos), tr.mapping.map(pos + 1, -1))
  if (!tr.docChanged) return
  // It was deleted by nobody: whoever takes the decision back has it again. And others may have rejected that it goes.
  noteGivenWay(
    ydoc,
    going.map(({ id }) => id),
  )
  const accepted = going.flatMap(({ id, verdict }): IdRange[] =>
    verdict === 'accepted' ? [[id.client, id.clock, 1]] : [],
  )
  ydoc.transact(() => tellFollowed(ydoc, accepted), TELLING)
  send(view, tr.setMeta(TRACK_SKIP, true), !!manager && (manager.undoing || manager.redoing))
}

/** What others have brought back or kept of letters on which somebody may have decided. */
export const broughtAgain = (arrival: Arrival | null, ydoc: Y.Doc): IdRange[] =>
  arrival && decisionsOf(ydoc).length
    ? arrival.lineage.arrived
        .filter(({ rank }) => BACK.includes(rank))
        .map(({ to, length }) => [to.client, to.clock, length])
    : []

/** What this user has deleted by his decisions on changes of which others tell now: what becomes of it does not follow from his wish. */
export function forgetDecided(
  letters: readonly IdRange[],
  manager: Y.UndoManager,
  deletions: Deletions,
): void {
  const made = letters.length ? manager.undoStack.flatMap(decisionsBy) : []
  if (!made.length) return
  const isTold = sameChangeTest(letters, lineageOf(manager.doc))
  for (const letter of lettersIn(made.flatMap(({ going }) => going)))
    if (isTold(letter)) deletions.forget(letter, 1)
}

/** To be called while a step is taken back, or done again. Answers the letters that it had decided on. */
export function replayDecisions(manager: Y.UndoManager, isChanged: boolean): IdRange[] {
  const made = decisionsBy(manager.currStackItem)
  if (!made.length) return []
  const { doc, undoing } = manager
  const lineage = lineageOf(doc)
  const replay = (decision: Decision) => (undoing ? reopen : decideAgain)(doc, decision, lineage)
  const now = made.map(replay)
  const step = (undoing ? manager.redoStack : manager.undoStack).at(-1)
  if (step && isChanged) keepDecisions(step, now)
  return made.flatMap(lettersDecided)
}

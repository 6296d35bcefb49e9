// Where the text does not say what was decided on a tracked change, since somebody has taken his own decision back without having heard
// of another one, it is decided there once more (`editor/undo/decisions.ts`).
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import type { UndoManager } from '../../../lib/undo'
import { keepMarks, resolveInto } from '../../review'
import { SETTLED, TRACK_SKIP } from '../../schema/trackSkip'
import { holderOf, keyOf, lineageOf, RANKS } from '../../undo/copies'
import {
  Decisions,
  decisionsBy,
  decisionsOf,
  GOING,
  isHalf,
  keepDecisions,
  lettersDecided,
  STAYING,
  tellGoing,
  type Verdict,
} from '../../undo/decisions'
import { type IdRange, lettersStanding } from '../../undo/looks'
import { nodeOf } from '../../undo/othersWords'
import type { Arrival } from './arrival'
import { changesText, placesOf, send } from './givingLooks'
import { joinedTo } from './standAgain'

const TELLING = 'telling'
const VERDICTS = ['accepted', 'rejected'] as const
/** In place of an author, on what belongs to a change that is decided. */
const DECIDED = { accepted: '\0accepted', rejected: '\0rejected' }
const BACK = [RANKS.restored, RANKS.returned, RANKS.standing, RANKS.kept]

/** Where something stands in the editor that is no letter: an object in a line, a line, or something around lines. */
function placeOf(item: Y.Item, doc: PmNode): number | null {
  const holder = holderOf(item)
  const start = holder ? placeOf(holder, doc) : -1
  const parent = start === null ? null : start < 0 ? doc : doc.nodeAt(start)
  if (!parent) return null
  let index = 0
  for (let { left } = item; left; { left } = left)
    if (!left.deleted) index += left.content instanceof Y.ContentType ? sizeIn(parent, left.content.type) : 0
  if (parent.isTextblock) return index < parent.content.size ? start! + 1 + index : null
  if (index >= parent.childCount) return null
  return start! + 1 + parent.children.slice(0, index).reduce((size, child) => size + child.nodeSize, 0)
}

/** Letters of a line count by themselves. */
const sizeIn = ({ isTextblock }: PmNode, type: Y.AbstractType<unknown>): number =>
  isTextblock && type instanceof Y.XmlText ? type.length : 1

/** Has the text say what was decided on the changes that these letters belong to, or that they are open. */
export function settleDecisions(
  letters: readonly IdRange[],
  binding: ProsemirrorBinding,
  view: EditorView,
  manager: Y.UndoManager | undefined,
): void {
  const { doc: ydoc } = binding
  const { doc, tr, schema } = view.state
  if (!letters.length) return
  const lineage = lineageOf(ydoc)
  const isCopied = ([client, clock, length]: IdRange) => lineage.hasKin(Y.createID(client, clock), length)
  const standing = lettersStanding(letters, lineage)
  const itemOf = (id: Y.ID) => Y.getItem(ydoc.store, id) as Y.Item
  const isLetter = (id: Y.ID) => itemOf(id).content instanceof Y.ContentString
  const places = placesOf(standing.filter(isLetter).map(keyOf), binding, doc)
  const isObject = (id: Y.ID) => !!nodeOf(itemOf(id))?.isInline
  for (const id of standing.filter(isObject)) {
    const pos = placeOf(itemOf(id), doc)
    if (pos !== null && doc.nodeAt(pos)?.isInline) places.set(keyOf(id), pos)
  }
  const blocks = standing.filter(id => !isLetter(id) && !isObject(id))
  if (!places.size && !blocks.length) return
  const decisions = new Decisions(ydoc, lineage, letters)
  const going: Record<Verdict, Y.ID[]> = { accepted: [], rejected: [] }
  // The marks beside these may be those of other changes, or may have gone astray: so they get an author of their own.
  const stamp = (verdict: Verdict) => ({ author: DECIDED[verdict], date: '' })
  for (const [key, pos] of places) {
    const [client, clock] = key.split('.').map(Number)
    const id = Y.createID(client, clock)
    const verdict = decisions.verdictOn(id)
    const goes = decisions.goes(id)
    const marks = doc.nodeAt(pos)!.marks.filter(({ type }) => isHalf(type.name))
    if (!verdict && !marks.length) {
      for (const { mark, attrs } of decisions.openMarksOf(id))
        tr.addMark(pos, pos + 1, schema.marks[mark].create(attrs))
      keepMarks(tr, pos)
    }
    // Somebody has kept it, or brought it back, for a decision that was taken back since.
    if (!verdict || !(marks.length || (goes && isCopied([client, clock, 1])))) continue
    if (goes) going[verdict].push(id)
    for (const mark of marks) tr.removeMark(pos, pos + 1, mark)
    tr.addMark(pos, pos + 1, schema.marks[(goes ? GOING : STAYING)[verdict]].create(stamp(verdict)))
  }
  for (const id of blocks) {
    const pos = placeOf(itemOf(id), doc)
    const node = pos === null ? null : doc.nodeAt(pos)
    if (!node || !('trackBlock' in node.attrs)) continue
    const verdict = decisions.verdictOn(id)
    const goes = decisions.goes(id)
    const { trackBlock } = node.attrs
    const open = decisions.openBlock(id)
    if (!verdict && !trackBlock && open) tr.setNodeAttribute(pos!, 'trackBlock', open)
    const isEmptied = () =>
      !node.isTextblock ||
      tr.doc
        .nodeAt(pos!)!
        .children.every(({ marks }) => marks.some(({ attrs }) => attrs.author === DECIDED[verdict!]))
    if (!verdict || !(trackBlock || (goes && isCopied([id.client, id.clock, 1]) && isEmptied()))) continue
    if (goes) going[verdict].push(id)
    if (goes && node.isTextblock && joinedTo(itemOf(id), ydoc, lineage)) {
      tr.setNodeAttribute(pos!, 'trackBlock', null) // the next line is another one
      continue
    }
    const kind = goes === (verdict === 'accepted') ? 'del' : 'ins'
    tr.setNodeAttribute(pos!, 'trackBlock', JSON.stringify({ kind, ...stamp(verdict) }))
  }
  if (!tr.docChanged) return
  for (const verdict of VERDICTS)
    resolveInto(tr, verdict === 'accepted', (_kind, author) => author === DECIDED[verdict])
  // A line that can't go, such as the last one somewhere, stays as it was: telling others of it would have them answer the same.
  const isUndo = !!manager && (manager.undoing || manager.redoing)
  if (!changesText(view, tr.setMeta(TRACK_SKIP, SETTLED), isUndo)) return
  // It was deleted by nobody: whoever takes the decision back has it again. And others may have rejected that it goes.
  ydoc.transact(() => {
    for (const verdict of VERDICTS)
      tellGoing(
        ydoc,
        verdict,
        going[verdict].map(({ client, clock }) => [client, clock, 1]),
      )
  }, TELLING)
  send(view, tr, isUndo)
}

/** What others have brought back or kept of letters on which somebody may have decided. */
export const broughtAgain = (arrival: Arrival | null, ydoc: Y.Doc): IdRange[] =>
  arrival && decisionsOf(ydoc).length
    ? arrival.lineage.arrived
        .filter(({ rank }) => BACK.includes(rank))
        .map(({ to, length }) => [to.client, to.clock, length])
    : []

/** To be called while a step is taken back, or done again. Answers the letters that it had decided on. */
export function decidedBy({ currStackItem, turned }: UndoManager): IdRange[] {
  const made = decisionsBy(currStackItem)
  if (made.length && turned) keepDecisions(turned, made)
  return made.flatMap(lettersDecided)
}

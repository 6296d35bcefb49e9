// What a delivery or an undo that moved lines leaves to be done here.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { yXmlFragmentToProsemirror } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf, unsentTest } from '../../../../../common/sync'
import type { Restored } from '../../../lib/restoring'
import { mappingBetween } from '../../positions'
import type { Arrival } from './arrival'
import type { LeftBehind } from './leftBehind'
import { BLOCK, fits, type Letter, placeIn, readLetters } from './letters'
import type { LineMove } from './lineMoves'
import type { MovedBreak } from './movedBreaks'
import type { OrphanedLine } from './orphaned'
import { pastedWhatStands } from './pasted'
import { planDelivery, planRestore } from './planDelivery'
import { begunBehindGone, planUndo } from './planUndo'
import type { Unseen } from './seen'

/** Letters that go to one place. */
export interface Move {
  at: number
  letters: Letter[]
}

export interface Plan {
  doc: PmNode
  letters: readonly Letter[]
  before: EditorState
  moves: Move[]
  lineMoves: LineMove[]
  breaks?: MovedBreak[]
  /** Where the ends of the selection belong: behind so many letters of a move or of a line that moves, or at a place of their own. */
  anchor?: Caret | null
  head?: Caret | null
  copies: [Y.ID, Y.ID][]
  /** Letters that must not stay, such as copies of what was deleted here. */
  returned: Letter[]
  /** Those of them that nobody has deleted: they only go with their line. */
  unasked?: readonly Letter[]
  /** Lines, and tables around them, that must not stay unless something is left in them. */
  lines: Y.ID[]
  orphans?: Orphans | null
  /** What others have made of lines that were moved. */
  leftBehind?: readonly LeftBehind[]
  /** It follows from an undo of this user's own. */
  isUndo?: boolean
}

/** What a plan does, apart from the document that it is for. */
export type Steps = Omit<Plan, 'doc' | 'letters' | 'before'>

/** What someone else deleted under this user's hands. */
export interface Orphans {
  lines: OrphanedLine[]
  /** In the present document, in the line above them or else at the start of the one below. */
  place: number
  /** The letter at that place. */
  beside?: Letter
  isBelow: boolean
  caret: number | null
  /** He stands there, and has written nothing in them lately. */
  isRead: boolean
  /** He goes on in what is left of them. */
  isBeside: boolean
  /** This user has written nothing in them: they are put back without a question. */
  isOthers: boolean
  /** Whoever took them away saw no words there: he has deleted none. */
  isUnseen: boolean
  /** They gave way to an earlier version: nothing of them comes back unless he asks for it. */
  restored?: Restored | null
  /** Whether a letter comes back where its line stands again, though nobody has asked for it. */
  isOwn: (letter: Letter) => boolean
}
/** `isBelow` a line break that comes there. */
export type Caret = { at: number; move?: Move | LineMove; offset: number; isBelow?: true }

/** Where all is known, as with words that come late. */
function allSeen(change: Y.Transaction): Unseen {
  const delivery = deliveryOf(change)
  const isPasted = pastedWhatStands(change)
  // Nobody else puts right what this user has pasted knowing all that stood there.
  const isAlone = !!delivery?.stateVector || !!isPasted
  const isOwn = ({ client }: Y.ID) => isAlone || client === change.doc.clientID
  return { isUnseen: () => false, isNew: isPasted ?? unsentTest(delivery), isOwn }
}

/** Where letters live on that the change has deleted. */
function heirsIn({ change, lineage }: Arrival, isAsked: (item: Y.Item) => boolean = () => true): Y.ID[] {
  const heirs: Y.ID[] = []
  Y.iterateDeletedStructs(change, change.deleteSet, item => {
    const { id, length } = item
    if (!(item instanceof Y.Item) || !lineage.hasKin(id, length) || !isAsked(item)) return
    for (let i = 0; i < length; i++) {
      const heir = lineage.heirOf(Y.createID(id.client, id.clock + i))
      if (heir) heirs.push(heir)
    }
  })
  return heirs
}

/**
 * The editor's document. What the change has emptied it leaves out, and shows that again only after the change, when the shared document
 * has long been filled up. Null where that holds what this version does not know: nothing can be written then.
 */
function shownDoc({ binding, doc }: Arrival): PmNode | null {
  if (!binding.invalidContentError) return doc
  try {
    return yXmlFragmentToProsemirror(doc.type.schema, binding.type)
  } catch {
    return null
  }
}

export function planFor(arrival: Arrival): Plan | null {
  const doc = arrival.hasTorn ? shownDoc(arrival) : null
  if (!doc) return null
  const { change, binding, before, givingWay, late, left } = arrival
  const unseen = arrival.unseen ?? allSeen(change)
  const { anchor, head } = before.selection
  const read = readLetters(change, binding.type, before.doc, unseen.isUnseen, {
    near: [
      ...givingWay.flatMap(({ id, heir }) => (heir ? [id, heir] : [id])),
      ...late.map(({ beside }) => beside),
      ...(left ? begunBehindGone(arrival) : []),
    ],
    heirs: isAsked => [...heirsIn(arrival, isAsked), ...[...(left ?? [])].map(({ id }) => id)],
    carets: [anchor, head],
  })
  // Nothing is written beside what stands between lines, such as a page break.
  const letters = read.filter(({ char }) => char !== BLOCK)
  if (!letters.length || !placeIn(before.doc, letters, 'before')) return null
  placeIn(doc, letters, 'after')
  const steps = () => {
    if (left) return planUndo(arrival, letters, left)
    return (unseen.restored ? planRestore : planDelivery)({ ...arrival, doc }, letters, unseen)
  }
  return { doc, letters, before, ...steps() }
}

/** Other changes that the delivery led to, such as lines for an emptied list, were written before the plan's turn. */
export function followChanges(plan: Plan, doc: PmNode): void {
  const { letters, moves, lineMoves, breaks = [], returned, anchor, head, orphans } = plan
  // They may have been written before the editor showed the delivery.
  if (fits(letters, doc, 'after')) return
  const mapping = mappingBetween(plan.doc, doc)
  const starts = [...lineMoves.map(({ start }) => start), ...breaks.map(({ line }) => line)]
  for (const letter of new Set([...moves.flatMap(({ letters }) => letters), ...returned, ...starts])) {
    const { pos, deleted } = mapping.mapResult(letter.after)
    if (letter.after >= 0) letter.after = deleted ? -1 : pos
  }
  for (const place of new Set([...moves, ...lineMoves, ...breaks, anchor, head]))
    if (place) place.at = mapping.map(place.at)
  if (orphans) orphans.place = mapping.map(orphans.place)
  plan.doc = doc
}

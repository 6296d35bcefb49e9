// What has arrived: a delivery of others that has moved lines, or an undo of this user's own. It is read once, when the change is over
// and what it has deleted can still be read, and handed on to all who put something right.
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import type { ProsemirrorBinding } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import type { Deletions } from '../../../lib/deletions'
import {
  bringsCopies,
  type GivingWay,
  holderOf,
  keyOf,
  Lineage,
  restoredIn,
  type Span,
} from '../../undo/copies'
import { givenWayIn } from '../../undo/givenWay'
import { leftBy, nodeOf, typeOf } from '../../undo/othersWords'
import { Wishes } from '../../undo/wishes'
import { type LateWords, lateDeletions, lateWords } from './late'
import { partedBy } from './parted'
import { type Unseen, unseenIn } from './seen'

/** The device that it comes to. */
export interface Here {
  binding: ProsemirrorBinding
  /** The editor before the change, and its document now. */
  before: EditorState
  doc: PmNode
  /** This user is in the text, and not in a dialog or a pane. */
  hasKeyboard: boolean
  /** Whether he has written a letter of this device lately. */
  isRecent: (clock: number) => boolean
  othersDeletions: Deletions
  /** Letters of which a copy was taken away here because another one stood. */
  keptFor: ReadonlyMap<string, unknown>
  /** Cells that have gone with their row, and come back with it. */
  waiting: ReadonlySet<Y.Item>
}

export interface Arrival extends Here {
  change: Y.Transaction
  /** Who wrote it, and what he had not seen. Null where all was known, as with words that come late. */
  unseen: Unseen | null
  /** What an undo of this user's own has left of its step. */
  left?: ReadonlySet<Y.Item>
  /** What an undo has brought back. */
  restored: readonly Span[]
  /** Where all letters are by now that were copied or brought back. */
  lineage: Lineage
  givingWay: readonly GivingWay[]
  /** Copies of what this user has deleted that have gone for that where they were written: his undo finds its place there. */
  goneAlready: readonly Y.ID[]
  /** Parts of tables that have given way, and go as soon as nobody's words are left in them. */
  leftBehind: readonly Y.ID[]
  late: readonly LateWords[]
  /** Whether any letters may have to be put right. */
  hasTorn: boolean
  /** Whether this device has taken a copy away because another stood: that one is for it to keep. */
  isKeeper: (id: Y.ID) => boolean
  /** Whether a letter went for a copy that is gone as well, and was deleted by nobody. */
  isCutOff: (id: Y.ID) => boolean
}

/** Ask in `afterTransaction`. Null where letters only came and went in their lines. */
export function readArrival(change: Y.Transaction, here: Here): Arrival | null {
  const { origin } = change
  const { othersDeletions, keptFor } = here
  const left = origin instanceof Y.UndoManager ? leftBy(origin.currStackItem) : undefined
  const restored = restoredIn(change, hasCopies, left)
  const unseen = left ? unseenBy(left) : (unseenIn(change) ?? partedBy(change, othersDeletions))
  const gaveWay = left ? null : givenWayIn(change)
  const mayBeCutOff = !!gaveWay && keptFor.size > 0
  if (!unseen && !bringsCopies(change) && !mayBeCutOff && !deliveryOf(change)?.stateVector) return null
  const lineage = new Lineage(change, restored)
  const wishes = new Wishes(change.doc, lineage)
  const givingWay = [...lineage.givingWay(wishes), ...lateDeletions(change, lineage, wishes)]
  const late = lateWords(change, lineage)
  return {
    ...here,
    change,
    unseen,
    left,
    restored,
    lineage,
    goneAlready: lineage.goneAlready(wishes.isUnwanted),
    givingWay,
    leftBehind: lineage.leftBehind(),
    late,
    hasTorn: !!unseen || givingWay.length > 0 || late.length > 0 || mayBeCutOff,
    isKeeper: id => keptFor.has(keyOf(lineage.rootOf(id))),
    isCutOff: id => lineage.isCutOff(id) || !!gaveWay?.(id),
  }
}

/** Whether it is known of an item what it is a copy of. */
const hasCopies = (item: Y.Item): boolean => item.content instanceof Y.ContentString || !!nodeOf(item)

/** What others wrote in lines that an undo had to leave: it is for this device to put it into its place. */
const unseenBy = (left: ReadonlySet<Y.Item>): Unseen => ({
  isUnseen: (_id, item) => {
    const holder = holderOf(item)
    if (item.deleted || !holder) return false
    // The text in a line that was remade meanwhile belongs to no step.
    return left.has(holder) || (typeOf(holder) instanceof Y.XmlText && left.has(holderOf(holder)!))
  },
  isNew: () => true,
  isOwn: () => true,
})

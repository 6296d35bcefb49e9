// Mending: what a delivery of others has torn of what was written here, or what one's own undo has, is put right once the
// editor shows it.
import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { append } from '../../../../../common/longLists'
import { deliveryOf } from '../../../../../common/sync'
import { rangesOf, UndoManager } from '../../../lib/undo'
import {
  bringsCopies,
  holderOf,
  keyOf,
  Lineage,
  logMoves,
  logSpans,
  pastedHere,
  restoredIn,
  rivalsIn,
} from '../../undo/copies'
import { givenWayIn, noteGivenWay } from '../../undo/givenWay'
import { leftBy, nodeOf, typeOf } from '../../undo/othersWords'
import { evenRows } from '../evenRows'
import { lostBreaks, returnBreaks } from './breaks'
import { carryOut } from './carry'
import { OwnDeletions } from './deleted'
import { dropEmptied, dropLetters } from './emptied'
import { followInHistory, followReturn } from './history'
import { lateWords } from './late'
import type { Letter } from './letters'
import { keepInStep, lostLooks, returnLooks } from './looks'
import { followChanges, type Plan, planFor } from './plan'
import { keepLines } from './putBack'
import { seenIn, tellSeen, type Unseen, unseenIn } from './seen'
import { dropStray, strayLooks } from './strayLooks'
import { looksAfter, settleLooks } from './undoneLooks'

/** The origin of what only tells others of an edit. */
const TELLING = 'telling'

/** Only one editor of a document puts its lines right: the one with the keyboard, or the first. */
const editors = new WeakMap<Y.Doc, Set<EditorView>>()

export class Mending {
  private readonly ydoc: Y.Doc
  private readonly manager: Y.UndoManager | undefined
  private readonly deletions = new OwnDeletions()
  /** Letters of which a copy was taken away here because another one stood. */
  private readonly keptFor = new Set<string>()
  /** The editor before the change, and whether its user was in it. */
  private before: EditorState
  private hadKeyboard = false
  private plan: Plan | null = null
  /** Copies that others have made of what this user had deleted. */
  private unwanted = Y.createDeleteSet()
  /** Copies that the plan takes away because another one stands. */
  private givingWay: readonly Y.ID[] = []
  /** What two have cut at once and pasted. */
  private pasted = Y.createDeleteSet()
  /** Parts of tables that have given way, and go as soon as nobody's words are left in them. */
  private leftBehind: readonly Y.ID[] = []
  /** Looks that others have taken from letters unknowingly. */
  private looks: ReturnType<typeof lostLooks> = []
  private breaks: ReturnType<typeof lostBreaks> = []
  /** What letters must not look like, since nobody wanted that. */
  private stray: ReturnType<typeof strayLooks> = null
  /** How letters have to look after an undo. */
  private undoneLooks: ReturnType<typeof looksAfter> = null
  /** What an undo has to tell the others, when it is over. */
  private tell: (() => void) | null = null
  /** Deliveries that the editor shows by now. */
  private readonly arrived: Y.Transaction[] = []
  /** What is deleted meanwhile is not this user's wish. */
  private isMending = false

  constructor(
    private readonly view: EditorView,
    private readonly editor: Editor,
    private readonly binding: ProsemirrorBinding,
  ) {
    const { doc: ydoc } = binding
    this.ydoc = ydoc
    this.manager = yUndoPluginKey.getState(view.state)?.undoManager
    this.before = view.state
    if (!editors.has(ydoc)) editors.set(ydoc, new Set())
    editors.get(ydoc)!.add(view)
    ydoc.on('beforeTransaction', this.onBefore)
    ydoc.on('afterTransaction', this.onAfter)
    ydoc.on('afterAllTransactions', this.onEnd)
  }

  stop(): void {
    const { ydoc } = this
    editors.get(ydoc)!.delete(this.view)
    ydoc.off('beforeTransaction', this.onBefore)
    ydoc.off('afterTransaction', this.onAfter)
    ydoc.off('afterAllTransactions', this.onEnd)
  }

  private get isActing(): boolean {
    const all = [...editors.get(this.ydoc)!]
    return this.view === (all.find(each => each.hasFocus()) ?? all[0])
  }

  private isUndo({ origin }: Y.Transaction): boolean {
    return !!this.manager && origin === this.manager
  }

  private onBefore = (change: Y.Transaction): void => {
    // Not what an observer adds to a delivery, which is not told to be over yet.
    if (change.local && !this.isUndo(change)) return
    this.before = this.view.state
    this.hadKeyboard = this.view.hasFocus()
  }

  private onAfter = (change: Y.Transaction): void => {
    if (change.local && !this.isMending) this.deletions.note(change)
    // What comes back with a step is wanted again, also where others bring it back: a word may have been in a row that they had deleted.
    if (this.isUndo(change) && this.manager instanceof UndoManager)
      for (const { deletions } of this.manager.taken) this.deletions.forgetAll(deletions)
    if (change.local && !this.isUndo(change)) keepInStep(change, this.manager)
    if ((change.local && !this.isUndo(change)) || !this.isActing) return
    if (!change.local) this.arrived.push(change)
    if (!this.isUndo(change)) {
      append(this.looks, lostLooks(change))
      append(this.breaks, lostBreaks(change))
      this.stray = strayLooks(change, this.binding, this.before.doc, this.view.state.doc)
    }
    const left = this.isUndo(change) ? leftBy(this.manager!.currStackItem) : undefined
    const restored = restoredIn(change, hasCopies, left)
    if (left) this.tellLater(change, restored)
    const unseen = left ? unseenBy(left) : unseenIn(change)
    const gaveWay = this.keptFor.size && !left ? givenWayIn(change) : null
    const rivals = left ? pastedHere(this.ydoc) : rivalsIn(change)
    const isTold = bringsCopies(change) || rivals.length > 0
    this.pasted = rangesOf(rivals.map(({ to, length }) => ({ id: to, length })))
    if (!unseen && !isTold && !gaveWay && !deliveryOf(change)?.stateVector) return
    const lineage = new Lineage(change, [...restored, ...rivals])
    if (left)
      this.undoneLooks = looksAfter(
        change,
        this.binding,
        this.before.doc,
        this.view.state.doc,
        this.manager!,
        lineage,
      )
    for (const { from, length, to } of rivals)
      if (to.client === this.ydoc.clientID && lineage.heirOf(from)?.client !== to.client)
        this.deletions.forget(from, length)
    if (!left && this.manager instanceof UndoManager) {
      for (const [old, made] of lineage.remadeLines(isLine)) this.manager.noteRemade(old, made)
      followReturn(this.manager, lineage.broughtBack(), lineage)
    }
    this.planMending(change, lineage, unseen, left, gaveWay)
  }

  private tellLater(change: Y.Transaction, restored: ReturnType<typeof restoredIn>): void {
    const seen = seenIn(change)
    this.tell = () => {
      logSpans(this.ydoc, restored)
      tellSeen(this.ydoc, seen)
    }
  }

  private planMending(
    change: Y.Transaction,
    lineage: Lineage,
    unseen: Unseen | null,
    left: ReadonlySet<Y.Item> | undefined,
    gaveWay: ReturnType<typeof givenWayIn>,
  ): void {
    const givingWay = lineage.givingWay(this.deletions.has)
    const late = lateWords(change, lineage)
    this.leftBehind = lineage.leftBehind()
    if (!unseen && !givingWay.length && !late.length && !gaveWay) return
    const { binding, before, keptFor, hadKeyboard: hasKeyboard } = this
    const { doc } = this.view.state
    const isKeeper = (id: Y.ID) => keptFor.has(keyOf(lineage.rootOf(id)))
    const isCutOff = (id: Y.ID) => lineage.isCutOff(id) || !!gaveWay?.(id)
    const arrival = {
      change,
      binding,
      before,
      doc,
      unseen,
      lineage,
      givingWay,
      late,
      isKeeper,
      isCutOff,
      hasKeyboard,
      left,
    }
    this.plan = planFor(arrival)
    this.givingWay = givingWay.flatMap(({ id, heir }) => (heir ? [id] : []))
    for (const id of this.givingWay) keptFor.add(keyOf(lineage.rootOf(id)))
    const deleted = givingWay.filter(({ heir }) => !heir).map(({ id }) => ({ id, length: 1 }))
    this.unwanted = rangesOf(deleted)
    if (this.manager instanceof UndoManager) this.manager.noteGivingWay(this.unwanted)
  }

  private onEnd = (): void => {
    const { unwanted } = this
    this.unwanted = Y.createDeleteSet()
    const isUnwanted = unwanted.clients.size ? (cell: Y.XmlElement) => isAllIn(unwanted, cell._item!) : null
    for (const change of this.arrived.splice(0)) evenRows(change, this.binding, isUnwanted)
    const { tell, plan, givingWay, leftBehind, looks, breaks, stray, undoneLooks } = this
    this.tell = this.plan = null
    this.givingWay = this.leftBehind = []
    this.looks = []
    this.breaks = []
    this.stray = this.undoneLooks = null
    if (tell) this.ydoc.transact(tell, TELLING)
    if (!plan && !leftBehind.length && !looks.length && !breaks.length && !stray && !undoneLooks) return
    this.isMending = true
    if (plan) noteGivenWay(this.ydoc, givingWay)
    const offer = plan && this.mend(plan)
    this.drop([], leftBehind, plan?.isUndo)
    if (stray) dropStray(stray, this.binding, this.view)
    if (looks.length) returnLooks(looks, this.binding, this.view, this.manager)
    if (breaks.length) returnBreaks(breaks, this.binding, this.view)
    if (undoneLooks) settleLooks(undoneLooks, this.binding, this.view, this.manager!)
    this.isMending = false
    offer?.()
  }

  /** In one transaction: of a long table, each cell would else be drawn anew by itself. */
  private drop(
    letters: readonly Letter[],
    lines: readonly Y.ID[],
    isUndo = false,
    unasked: readonly Letter[] = [],
  ): void {
    if (!letters.length && !lines.length) return
    const drop = (change: Y.Transaction) => {
      change.meta.set('addToHistory', isUndo)
      dropLetters(
        change,
        letters.map(({ id }) => id),
      )
      dropEmptied(this.ydoc, lines, this.view.state.schema)
      // Whoever has just written in them must know that this came from somebody who had not heard of it.
      if (!change.deleteSet.clients.size) return
      const record = seenIn(change)
      for (const { id } of record ? unasked : [])
        record!.seen[id.client] = Math.min(record!.seen[id.client] ?? id.clock, id.clock)
      tellSeen(this.ydoc, record)
    }
    this.ydoc.transact(drop, ySyncPluginKey)
  }

  /** Answers how the user is told of words that have lost their place. */
  private mend(plan: Plan): (() => void) | null {
    const { ydoc, manager, view } = this
    const { copies, lines, moves, returned, unasked, orphans, isUndo = false } = plan
    try {
      // What he had pasted is a step of its own, apart from the cut: undo leaves alone what somebody else has pasted for it.
      followInHistory(
        manager,
        copies.filter(([old]) => !Y.isDeleted(this.pasted, old)),
      )
      followChanges(plan, view.state.doc)
      const offer = orphans ? keepLines(ydoc, this.editor, plan, orphans) : null
      const made = carryOut(plan, view, ydoc, isUndo)
      followInHistory(manager, made)
      logMoves(ydoc, made)
      const gone = [...moves.flatMap(({ letters }) => letters), ...returned]
      this.drop(
        gone.filter(({ after }) => after >= 0),
        lines,
        isUndo,
        unasked,
      )
      return offer
    } catch (error) {
      console.error('[lines]', error)
      return null
    }
  }
}

const isLine = (item: Y.Item): boolean => !!nodeOf(item)?.isTextblock

/** Whether an element is among those items, with all words in it. */
function isAllIn(items: ReturnType<typeof rangesOf>, element: Y.Item): boolean {
  const areWords = (item: Y.Item): boolean => {
    const type = typeOf(item)
    if (item.deleted) return true
    if (type && !nodeOf(item)?.isLeaf) {
      for (let child = type._start; child; child = child.right) if (!areWords(child)) return false
      return true
    }
    if (!item.countable) return true
    for (let i = 0; i < item.length; i++)
      if (!Y.isDeleted(items, Y.createID(item.id.client, item.id.clock + i))) return false
    return true
  }
  return Y.isDeleted(items, element.id) && areWords(element)
}

/** Whether it is known of an item what it is a copy of. */
function hasCopies(item: Y.Item): boolean {
  return item.content instanceof Y.ContentString || !!nodeOf(item)
}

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

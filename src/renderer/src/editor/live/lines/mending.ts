// Mending: what a delivery of others has torn of what was written here, or what one's own undo has, is put right once the
// editor shows it.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { AllSelection, EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { deliveryOf } from '../../../../../common/sync'
import { Deletions } from '../../../lib/deletions'
import { LatelyWritten } from '../../../lib/latelyWritten'
import { isRestoring } from '../../../lib/restoring'
import { unconfirmedOf } from '../../../lib/unconfirmed'
import { isOthersStep, rangesOf, UndoManager } from '../../../lib/undo'
import { GIVING_WAY } from '../../undo/columns'
import { keyOf, type Lineage, logMoves, logRemade, logSpans } from '../../undo/copies'
import { decidedIn, noteStruckAgain, touchedIn } from '../../undo/decisions'
import { notedIn, noteGivenWay, returnsTakenBack } from '../../undo/givenWay'
import { listChangesBy, type Returning, turnListChanges } from '../../undo/levels'
import { type IdRange, looksOf } from '../../undo/looks'
import { asRanges, lettersBut } from '../../undo/told'
import { tellBack, tellWanted, turnWanted, type Wanted, wantedWith } from '../../undo/wishes'
import { fillersBeside } from '../contentGuard'
import { evenRows } from '../evenRows'
import { type Arrival, readArrival } from './arrival'
import { type Levels, levelsWanted, settleLevels } from './bothLevels'
import { lostBreaks, returnBreaks } from './breaks'
import { carryOut } from './carry'
import { dropEmptied, dropLetters } from './emptied'
import { FoundElsewhere, standWhereTheyStood } from './foundElsewhere'
import { goneWithRow } from './goneWithRow'
import {
  followCopies,
  followInHistory,
  followRemade,
  followReturned,
  keepBegun,
  linesGivingWay,
} from './history'
import { doInMoved, undoInMoved } from './inMoved'
import { moveOn } from './leftBehind'
import type { Letter } from './letters'
import { returningWith, takeBackInLists } from './listSteps'
import { keepInStep, lostLooks, returnLooks } from './looks'
import { remakesOldLines, strikeOldLines } from './oldLines'
import { pastedWhatStands } from './pasted'
import { followChanges, type Plan, planFor } from './plan'
import { keepLines } from './putBack'
import { type Corrections, correctedTwice, keepOnce } from './sameWords'
import { seenIn, tellSeen } from './seen'
import { broughtAgain, decidedBy, settleDecisions } from './settled'
import { keepGoing, partAgain, returnWanted, standAgain } from './standAgain'
import { keepDropped } from './standing'
import { type MovedLines, movedLinesIn, strayInMoved } from './strayInMoved'
import { dropStray, strayLooks } from './strayLooks'
import { joinedTexts } from './texts'
import { lastEditIn } from './typed'
import { looksAfter, settleLooks, settleReturned } from './undoneLooks'
import { changedEnds, keepLinesWrittenOn } from './writtenOn'

/** The origin of what only tells others of an edit. */
const TELLING = 'telling'

const PRESSES = ['pointerdown', 'keydown']

/** What fails in one list must not keep the document from being saved, nor all else from being put right. */
function attempt<T>(act: () => T): T | null {
  try {
    return act()
  } catch (error) {
    console.error('[lines]', error)
    return null
  }
}

/** Only one editor of a document puts its lines right: the one with the keyboard, or the first. */
const editors = new WeakMap<Y.Doc, Set<EditorView>>()

/** What a change has left to be put right here, once the editor shows it. */
interface Task {
  change: Y.Transaction
  /** None where letters only came and went in their lines. */
  arrival: Arrival | null
  plan: Plan | null
  /** Looks and tracked line breaks that others have taken away unknowingly. */
  looks?: ReturnType<typeof lostLooks>
  breaks?: ReturnType<typeof lostBreaks>
  /** Letters of tracked changes on which something was decided, or taken back. */
  decided?: readonly IdRange[]
  /** Those that stand in lines from which others have taken something. */
  touched?: readonly IdRange[]
  /** What letters must not look like, since nobody wanted that. */
  stray?: ReturnType<typeof strayLooks>
  /** Lines that others may have struck while this user was writing in them. */
  ends?: ReturnType<typeof changedEnds>
  moved?: MovedLines | null
  /** On which levels lines of lists belong that several people have changed at once. */
  levels?: Levels | null
  /** How letters have to look after an undo, and what this user had seen by then. */
  undoneLooks?: ReturnType<typeof looksAfter>
  seen?: ReturnType<typeof seenIn>
  /** What has given way with it, and what others tell to have done so. */
  givenWay?: readonly Y.ID[]
  noted?: ReturnType<typeof notedIn>
  /** What this user wants gone with it. */
  wanted?: readonly Wanted[]
  /** What he wants to stand, and others have taken back where it stood. */
  lost?: readonly Y.ID[]
  corrections?: Corrections | null
}

export class Mending {
  private readonly ydoc: Y.Doc
  private readonly manager: Y.UndoManager | undefined
  /** What this user has deleted lately: it may have had looks that others take off, or be in lines that they move while changes are tracked. */
  private readonly deletions = new Deletions()
  private readonly othersDeletions = new Deletions()
  private readonly written = new LatelyWritten()
  /** By letter, the copies of it that were taken away here because another one stood. */
  private readonly keptFor = new Map<string, Y.ID[]>()
  private readonly found = new FoundElsewhere()
  /** The editor before the change, and whether its user was in it. */
  private before: EditorState
  private hadKeyboard = false
  /** The lines that the step which is taken back had begun. */
  private returning: readonly Returning[] = []
  /** He has pressed a key or the mouse in the text: before, the caret is where the program has put it. */
  private isPlaced = false
  private readonly tasks: Task[] = []
  /** The binding writes nothing else while it writes an edit: these wait until the editor has shown it. */
  private readonly pasted: Task[] = []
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
    for (const type of PRESSES) view.dom.addEventListener(type, this.onPress, { once: true, capture: true })
    ydoc.on('beforeTransaction', this.onBefore)
    ydoc.on('afterTransaction', this.onAfter)
    ydoc.on('afterAllTransactions', this.onEnd)
  }

  stop(): void {
    const { ydoc } = this
    editors.get(ydoc)!.delete(this.view)
    for (const type of PRESSES) this.view.dom.removeEventListener(type, this.onPress, true)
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

  private onPress = (): void => {
    this.isPlaced = true
  }

  private onBefore = (change: Y.Transaction): void => {
    // Not what an observer adds to a delivery, which is not told to be over yet.
    if (change.local && !this.isUndo(change)) return
    this.before = this.view.state
    this.hadKeyboard = this.view.hasFocus()
    const { manager, binding, before } = this
    const step = change.local && manager?.undoing ? manager.undoStack.at(-1) : undefined
    const isAlone = !step || !(manager instanceof UndoManager) || !manager.hasHeardSince(step)
    const read = () => returningWith(listChangesBy(step), binding, before.doc)
    // Yjs would leave the document in this transaction for ever.
    this.returning = (!isAlone && attempt(read)) || []
  }

  private onAfter = (change: Y.Transaction): void => {
    const isUndo = this.isUndo(change)
    keepGoing(change)
    if (!change.local) {
      this.othersDeletions.note(change)
      const had = deliveryOf(change)?.stateVector
      if (had) unconfirmedOf(this.ydoc).join(Y.decodeStateVector(had), change.beforeState)
    }
    if (change.local && !this.isMending) {
      this.deletions.note(change)
      this.written.note(change)
    }
    if (change.local) this.found.forgetUnwanted(change)
    const joined = this.isActing ? joinedTexts(change) : []
    if (joined.length) {
      logRemade(this.ydoc, joined)
      followInHistory(this.manager, joined)
    }
    // What becomes of that does not follow from this user's wish alone.
    if (change.local) this.deletions.forgetAll(asRanges(decidedIn(change)))
    // What comes back with a step is wanted again, also where others bring it back: a word may have been in a row that they had deleted.
    if (isUndo && this.manager instanceof UndoManager)
      for (const { deletions } of this.manager.taken) this.deletions.forgetAll(deletions)
    if (change.local && !isUndo) {
      keepInStep(change, this.manager)
      const edit = pastedWhatStands(change) && lastEditIn(this.view.state)
      if (edit && this.isActing) this.pasted.push(this.readPaste(change, edit.before))
    } else if (this.isActing) this.tasks.push(isUndo ? this.readUndo(change) : this.readDelivery(change))
    if (isRestoring(change) && this.manager instanceof UndoManager) this.manager.forgetWaiting()
  }

  private arrivalOf(change: Y.Transaction, waiting: Arrival['waiting'] = new Set()): Arrival | null {
    const { binding, before, hadKeyboard: hasKeyboard, othersDeletions, keptFor } = this
    const { doc } = this.view.state
    const isRecent = this.written.has
    const here = { binding, before, doc, hasKeyboard, isRecent, othersDeletions, keptFor, waiting }
    return readArrival(change, here)
  }

  private readDelivery(change: Y.Transaction): Task {
    const decided = decidedIn(change)
    const looks = lostLooks(change, this.deletions)
    const breaks = lostBreaks(change)
    const stray = strayLooks(change, this.binding, this.before.doc, this.view.state.doc)
    const waiting = this.manager instanceof UndoManager ? goneWithRow(change, this.manager) : undefined
    const arrival = this.arrivalOf(change, waiting)
    if (arrival && this.manager instanceof UndoManager) {
      const { lineage } = arrival
      this.found.follow(change, lineage)
      followRemade(this.manager, lineage)
      followCopies(this.manager, lineage.arrived, lineage, this.ydoc)
      this.manager.noteGivingWay(rangesOf(arrival.goneAlready.map(id => ({ id, length: 1 }))))
    }
    return {
      change,
      arrival,
      plan: this.planFor(arrival),
      looks,
      breaks,
      decided: [...decided, ...broughtAgain(arrival, this.ydoc)],
      touched: touchedIn(change),
      noted: notedIn(change),
      lost: this.found.lostWith(change),
      stray,
      ends: changedEnds(change),
      moved: movedLinesIn(change, this.deletions),
      levels: arrival && attempt(() => levelsWanted(arrival, this.binding.type)),
      corrections: attempt(() => correctedTwice(change)),
    }
  }

  /** What was pasted stands elsewhere as well, as others have brought it back or remade it. */
  private readPaste(change: Y.Transaction, doc: PmNode): Task {
    this.before = EditorState.create({ doc, selection: new AllSelection(doc) })
    const arrival = this.arrivalOf(change)
    return { change, arrival, plan: this.planFor(arrival) }
  }

  private readUndo(change: Y.Transaction): Task {
    const seen = seenIn(change)
    const arrival = this.arrivalOf(change)
    const undoneLooks = arrival && looksAfter(arrival, this.manager!)
    const givenWay = arrival ? this.noteTakenBack(change, arrival.lineage) : []
    // What led back to what was there has torn nothing.
    const isExact = this.manager instanceof UndoManager && this.manager.isExact
    const wanted = arrival ? wantedWith(change, arrival.lineage) : []
    const plan = isExact ? null : this.planFor(arrival)
    return { change, arrival, plan, undoneLooks, seen, givenWay, wanted }
  }

  /**
   * What comes back with a step is wanted again, also where others have brought it back: a word may have been in a row that they had
   * deleted.
   */
  private tellReturned({ lineage, restored }: Arrival): void {
    const taken = this.manager instanceof UndoManager ? this.manager.taken : []
    // What a step had written itself, and deleted, stays away.
    const deleted = taken.flatMap(({ deletions, insertions }) => lettersBut(deletions, insertions))
    const brought = restored.map(({ to, length }): IdRange => [to.client, to.clock, length])
    tellBack(this.ydoc, lineage, deleted, brought, taken.some(isOthersStep))
  }

  /** Answers what gives way with that. */
  private noteTakenBack(change: Y.Transaction, lineage: Lineage): Y.ID[] {
    const copiesOf = (id: Y.ID) => this.keptFor.get(keyOf(lineage.rootOf(id))) ?? []
    // What he had cut is gone again with his paste, wherever it had come back meanwhile: he never wanted it gone, and his next undo
    // finds its place there.
    const returns = returnsTakenBack(change, lineage)
    for (const id of returns) this.deletions.forget(id, 1)
    const gone = returns.flatMap(copiesOf)
    if (this.manager instanceof UndoManager)
      this.manager.noteGivingWay(rangesOf(gone.map(id => ({ id, length: 1 }))))
    const taken = this.manager instanceof UndoManager ? this.manager.taken : []
    // Somebody else may have brought it back at a press.
    const standing = this.found.note(change, taken, lineage)
    // What he had written of that goes where it stands, once he takes that back as well.
    const heirOf = lineage.heirs()
    followInHistory(
      this.manager,
      standing.map(letter => [letter, heirOf(letter)!]),
    )
    return standing
  }

  private planFor(arrival: Arrival | null): Plan | null {
    const plan = arrival && planFor(arrival)
    if (plan) keepBegun(this.manager, plan.letters)
    for (const { id, heir } of arrival?.givingWay ?? []) {
      if (!heir) continue
      const root = keyOf(arrival!.lineage.rootOf(id))
      this.keptFor.set(root, [...(this.keptFor.get(root) ?? []), id])
    }
    const unwanted = arrival && unwantedIn(arrival)
    if (!unwanted) return plan
    if (this.manager instanceof UndoManager) this.manager.noteGivingWay(unwanted)
    return plan
  }

  private onEnd = (): void => {
    this.putAllRight(this.tasks)
  }

  /** To be called when the editor shows another state. */
  onUpdate(): void {
    this.putAllRight(this.pasted)
  }

  private putAllRight(tasks: Task[]): void {
    for (const task of tasks.splice(0)) {
      let offer: (() => void) | null
      try {
        offer = this.putRight(task)
      } finally {
        this.isMending = false
      }
      offer?.()
    }
  }

  /** Answers how the user is told of words that have lost their place. */
  private putRight({
    change,
    arrival,
    plan,
    looks,
    breaks,
    decided = [],
    touched = [],
    stray,
    ends,
    moved,
    levels,
    undoneLooks,
    seen,
    givenWay = [],
    noted,
    wanted = [],
    lost = [],
    corrections,
  }: Task): (() => void) | null {
    const { ydoc, binding, view, manager } = this
    const { doc: brought } = view.state
    const isUndo = this.isUndo(change)
    if (manager instanceof UndoManager && this.isActing) manager.bringWaiting()
    this.isMending = true
    // At once, and not when others have heard of it: the editor has filled the rows up already, and writes that with the next edit.
    if (!change.local || isUndo) evenRows(change, manager)
    if (change.local && arrival) {
      const tell = () => {
        noteGivenWay(ydoc, givenWay)
        logSpans(ydoc, arrival.restored)
        if (isUndo) this.tellReturned(arrival)
        tellWanted(ydoc, wanted)
        tellSeen(ydoc, seen ?? null)
      }
      ydoc.transact(tell, TELLING)
      if (isUndo) turnWanted(manager as UndoManager)
    }
    if (arrival && plan)
      noteGivenWay(ydoc, [
        ...arrival.givingWay.flatMap(({ id, heir }) => (heir ? [id] : [])),
        ...(plan.unasked ?? []).map(({ id }) => id),
      ])
    if (noted) followReturned(manager, ydoc, noted)
    const givingWay = arrival ? linesGivingWay(arrival) : []
    const offer = arrival && plan && this.mend(arrival, plan)
    // What steps have deleted beside them comes back beside what stays.
    if (manager instanceof UndoManager)
      for (const [old, heir] of givingWay) if (old.deleted) manager.noteRemade(old, heir)
    if (arrival) {
      this.drop([], arrival.leftBehind, plan?.isUndo)
      this.drop([], fillersBeside(arrival.lineage.broughtBack(), ydoc))
    }
    if (corrections) this.keepOnce(corrections)
    if (levels) attempt(() => settleLevels(levels, binding, view, manager))
    if (stray) dropStray(stray, binding, view)
    if (moved) this.followMoved(moved)
    if (ends?.length) keepLinesWrittenOn(ends, binding, view)
    if (isUndo) this.takeBackInLists()
    if (isUndo && manager instanceof UndoManager && manager.undoing) returnWanted(change, manager)
    if (manager instanceof UndoManager) standWhereTheyStood(lost, ydoc, manager)
    const told = isUndo ? decidedBy(manager as UndoManager) : decided
    if (isUndo && manager!.redoing && !told.length)
      ydoc.transact(() => noteStruckAgain(change, looksOf(manager!.currStackItem)), TELLING)
    // Behind all that keeps words where they are needed: none is to stand twice.
    if (manager instanceof UndoManager) standAgain(told, binding, view, manager)
    partAgain(told, binding, view)
    if (looks?.length) returnLooks(looks, binding, view, manager)
    if (breaks?.length) returnBreaks(breaks, binding, view)
    if (arrival && !change.local && manager instanceof UndoManager)
      settleReturned(arrival, binding, view, manager)
    if (undoneLooks) settleLooks(undoneLooks, binding, view, manager as UndoManager)
    if (isUndo) undoInMoved(arrival?.restored ?? [], binding, view, manager!)
    else if (moved || (arrival && remakesOldLines(arrival))) strikeOldLines(binding, view, false)
    settleDecisions([...told, ...touched], binding, view, manager)
    if (arrival) keepDropped(arrival.before.doc, brought, ydoc, view)
    return offer
  }

  /** In one transaction: of a long table, each cell would else be drawn anew by itself. */
  private drop(
    letters: readonly Pick<Letter, 'id'>[],
    lines: readonly Y.ID[],
    isUndo = false,
    unasked: readonly Letter[] = [],
  ): void {
    if (!letters.length && !lines.length) return
    const drop = (change: Y.Transaction) => {
      change.meta.set('addToHistory', isUndo)
      change.meta.set(GIVING_WAY, true)
      dropLetters(
        change,
        letters.map(({ id }) => id),
      )
      dropEmptied(this.ydoc, lines, this.view.state.schema)
      // Whoever has just written in them must know that this came from somebody who had not heard of it.
      if (!change.deleteSet.clients.size) return
      const record = seenIn(change, letters.length + unasked.length > 0)
      for (const { id } of record ? unasked : [])
        record!.seen[id.client] = Math.min(record!.seen[id.client] ?? id.clock, id.clock)
      tellSeen(this.ydoc, record)
    }
    const dropped = this.ydoc.transact(change => {
      drop(change)
      return change
    }, ySyncPluginKey)
    evenRows(dropped, this.manager)
  }

  private keepOnce(corrections: Corrections): void {
    const going = attempt(() => keepOnce(corrections, this.ydoc, this.manager)) ?? []
    noteGivenWay(this.ydoc, going)
    this.drop(
      going.map(id => ({ id })),
      [],
    )
  }

  private takeBackInLists(): void {
    const manager = this.manager as UndoManager
    const changes = listChangesBy(manager.currStackItem)
    if (changes.length && manager.isFollowing)
      attempt(() => takeBackInLists(changes, this.binding, this.view, manager))
    turnListChanges(manager, changes, this.returning)
  }

  /** Where lines were moved while changes are tracked. */
  private followMoved(moved: MovedLines): void {
    const { ydoc, manager, view, binding } = this
    doInMoved(moved, binding, view, manager)
    const isStray = (letter: Y.ID, isCopied: boolean) => !isCopied && moved.isUnseen(letter)
    const strays = strayInMoved(moved, isStray, binding, view.state, this.hadKeyboard)
    if (!strays) return
    const { made } = carryOut(strays, view, ydoc, false)
    followInHistory(manager, made)
    logMoves(ydoc, made)
    this.drop(
      strays.moves.flatMap(({ letters }) => letters),
      [],
    )
  }

  /** Answers how the user is told of words that have lost their place. */
  private mend({ lineage }: Arrival, plan: Plan): (() => void) | null {
    const { ydoc, manager, view } = this
    const { copies, lines, moves, returned, unasked, orphans, leftBehind = [], isUndo = false } = plan
    try {
      followInHistory(manager, copies)
      followChanges(plan, view.state.doc)
      const offer = orphans ? keepLines(ydoc, this.editor, plan, orphans, this.isPlaced) : null
      for (const { id } of orphans?.lines.flatMap(({ letters }) => letters) ?? []) {
        const root = keyOf(lineage.rootOf(id))
        if (lineage.heirOf(id)) this.keptFor.set(root, this.keptFor.get(root) ?? [])
        else this.keptFor.delete(root) // once: whoever deletes them again has seen them
      }
      const { made, own } = carryOut(plan, view, ydoc, isUndo)
      followInHistory(manager, [...made, ...own])
      logMoves(ydoc, made)
      const gone = [...moves.flatMap(({ letters }) => letters), ...returned].filter(({ after }) => after >= 0)
      const places = new Set(leftBehind.flatMap(({ place }) => place.map(keyOf)))
      const isPlace = (id: Y.ID) => places.has(keyOf(id))
      this.drop(
        gone.filter(({ id }) => !isPlace(id)),
        lines.filter(id => !isPlace(id)),
        isUndo,
        unasked,
      )
      moveOn(leftBehind, this.binding, view, manager)
      this.drop(
        gone.filter(({ id }) => isPlace(id)),
        lines.filter(isPlace),
        isUndo,
      )
      return offer
    } catch (error) {
      console.error('[lines]', error)
      return null
    }
  }
}

/** Copies that others have made of what this user had deleted. */
const unwantedIn = ({ givingWay }: Arrival) =>
  rangesOf(givingWay.flatMap(({ id, heir, isTheirs }) => (heir || isTheirs ? [] : [{ id, length: 1 }])))

// Undo and redo of one workbook: covers its sheets, not its properties, and only what this window did.
//
// `edits.ts` notes what one transaction changed. `timeline.ts` holds these notes step by step, with the moves of others between
// them; `rebasing.ts` brings a step behind such moves, and `takingBack.ts` writes what stood there before.

import type * as Y from 'yjs'
import type { Steps } from '../slices'
import { giveRows, withFreed } from '../together/begunRecords'
import type { Birth } from '../together/births'
import { tellBlocks } from '../together/cutBlocks'
import { inverse, MERGE, type Move, ownClock, seenHere } from '../together/moves'
import type { SharedLines } from '../together/oneDeletion'
import { readied } from '../together/renewal'
import type { MovedCells, Sheet, Workbook } from '../workbook'
import { type Edit, editOf, hasMoved, isEmpty, type SheetMove, type SideChange } from './edits'
import { type LostStep, LostSteps, otherWay, type Way } from './lostSteps'
import { OutOfMemory, SMALL_STEP } from './memory'
import {
  followBack,
  isPlaceTaken,
  type MovedBlock,
  reversed,
  withOthersWork,
  withoutMet,
} from './movedBlocks'
import { OthersWrites } from './othersWrites'
import { amongGone, type Change } from './rebasing'
import { runningOn } from './runningOn'
import { isHeld, planBack, takeBack } from './takingBack'
import { type Step, Timeline } from './timeline'
import { rowsAdded, touchesTables } from './totalsBack'
import { isWantedBack, noteWanted } from './wantedBack'

export type { SideChange, Step }

/** Of the edit that moves cells: where they go back to. Nothing may be written between this and the step. */
export interface ReplayPlan {
  edit: Edit
  moved: MovedCells
}

/** Whoever has to know where cells go, whoever moves them. */
export interface Follower {
  isFollowing(): boolean
  follow(change: Change, isOwn: boolean): void
}

/** Whether it has brought or moved something in which others may have written since: then it stays, but no other step with it. */
const mayBeHeld = ({ moves, maps, blocks }: Edit): boolean =>
  !!blocks?.length ||
  maps.some(({ path }) => !path.length) ||
  moves.some(({ move }) => move.kind === 'order' || move.count > 0)

type EditReader = (edit: Edit, change: Y.Transaction) => void

/** A step that was taken back or repeated, though others have written since it was made. */
export interface Returning {
  /** What that has written. */
  step: Step
  isSince: (write: Birth) => boolean
  isBack: (write: Birth) => boolean
}

/** The origin of what follows from steps and is none: the log of edits, and which rows filters hide. */
export const NOTING = 'changelog'

/** How many writes the steps may hold together; the latest step stays whatever its size. */
const MOST_WRITES = 5_000_000

/** What is typed within this time is one step, in milliseconds. */
const TYPING = 400

export class History {
  mostWrites = MOST_WRITES
  captureTimeout = TYPING
  /** Told when something stays because others have written, sorted or typed over it since. */
  onSkipped: ((isFilled: boolean) => void) | null = null
  private readonly book: Workbook
  private readonly timelines: Record<Way, Timeline>
  /** Of those who ask what this window did since a certain moment. */
  private readonly watching = new Set<Timeline>()
  /** The step that the running transaction has undone whole. */
  private undone: Step | null = null
  /** Those that are without the step which was undone last. */
  private without: ReadonlySet<Timeline> = new Set()
  private readonly lost: LostSteps
  private readonly followers = new Set<Follower>()
  private readonly listeners = new Set<() => void>()
  private readonly readers = new Set<EditReader>()
  private readonly completers = new Set<(returning: Returning) => void>()
  private readonly others = new OthersWrites()
  private side: SideChange[] = []
  private moves: SheetMove[] = []
  private blocks: readonly MovedBlock[] = []
  private lastChange = 0
  /** Which way the running transaction goes. */
  private way: Way | null = null
  /** Which way the latest step went. */
  private latestWay: Way | null = null
  private isCompleting = false

  constructor(book: Workbook) {
    this.book = book
    this.timelines = { undo: new Timeline(book), redo: new Timeline(book) }
    this.lost = new LostSteps(book.ydoc, this.finish)
    book.ydoc.on('afterTransaction', this.note)
  }

  private get heard(): number {
    return this.others.count
  }

  private get all(): Timeline[] {
    return [...Object.values(this.timelines), ...this.watching, ...this.lost.timelines]
  }

  get undoStack(): readonly Step[] {
    return this.timelines.undo.steps
  }

  get redoStack(): readonly Step[] {
    return this.timelines.redo.steps
  }

  /** Whether there is a step that could go along with what others move. */
  get isFollowing(): boolean {
    const isFollowed = [...this.followers].some(each => each.isFollowing())
    return isFollowed || this.canUndo() || this.canRedo() || this.watching.size > 0 || this.lost.size > 0
  }

  /** After which step the workbook stands: an undo leads one back. */
  get depth(): number {
    return this.timelines.undo.depth
  }

  /** Tells of all that moves cells or renames sheets, in its order. Returns how to stop. */
  onMoved(follower: Follower): () => void {
    this.followers.add(follower)
    return () => this.followers.delete(follower)
  }

  private tellMoved(changes: readonly Change[], isOwn: boolean): void {
    for (const change of changes) for (const each of this.followers) each.follow(change, isOwn)
  }

  canUndo = (): boolean => !!this.timelines.undo.last
  canRedo = (): boolean => !!this.timelines.redo.last

  /** Tells of every new step. Returns how to stop. */
  onStep(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** A command that found all as it was to be is a step as well: whoever takes that back means no earlier one. */
  idleStep(): void {
    this.stopCapturing()
    this.record({ moves: [], maps: [], order: null, side: [], heard: this.heard, size: 0 })
    this.stopCapturing()
  }

  /** Hands on what each transaction of this window changed, while the document still knows what it replaced. */
  onEdit(read: EditReader): () => void {
    this.readers.add(read)
    return () => this.readers.delete(read)
  }

  /** Asks to complete what comes back with a step since which others have written. Returns how to stop. */
  onReturn(complete: (returning: Returning) => void): () => void {
    this.completers.add(complete)
    return () => this.completers.delete(complete)
  }

  /** Whether a transaction of this origin is a change by the user of this window. */
  isOwn = (origin: unknown): boolean => origin === null || origin === undefined || origin === this

  /** What follows becomes a step of its own. */
  stopCapturing(): void {
    this.lastChange = 0
  }

  /** Whether the latest step took back or repeated another one: all that followed from that is in it. */
  get isReplay(): boolean {
    return this.latestWay !== null
  }

  /** What the latest step has led to, such as wider columns, belongs to it, also to an undo or redo. */
  completing(write: () => void): void {
    this.way = this.latestWay
    this.isCompleting = true
    try {
      write()
    } finally {
      this.way = null
      this.isCompleting = false
    }
  }

  private note = (change: Y.Transaction): void => {
    const { local, origin } = change
    if (origin === NOTING) return
    if (!local || !this.isOwn(origin)) {
      if (change.changedParentTypes.has(this.book.sheetsMap as never)) this.others.add(change)
      return
    }
    const { side, moves, blocks, heard } = this
    this.side = []
    this.moves = []
    this.blocks = []
    const made = editOf(this.book, change, moves, blocks.length > 0)
    const isTyped = made.size <= SMALL_STEP && !moves.length && !blocks.length
    const edit: Edit = {
      ...made,
      ...(blocks.length && { blocks, known: change.afterState }),
      ...(isTyped && { maps: withFreed(this.book, made.maps) }),
      ...{ side, heard },
    }
    if (isEmpty(edit)) return
    if (!this.isCompleting) this.noteUndone()
    for (const timeline of this.watching) if (!this.without.has(timeline)) timeline.add(edit)
    this.record(edit)
    for (const read of this.readers) read(edit, change)
  }

  /** What was undone whole is no change of this window any more, nor is what that leads to. */
  private noteUndone(): void {
    const { undone } = this
    this.without = new Set(undone ? [...this.watching].filter(timeline => timeline.takeOut(undone)) : [])
  }

  private record(edit: Edit): void {
    const { undo, redo } = this.timelines
    const now = Date.now()
    const isTypedOn = this.lastChange > 0 && now - this.lastChange < this.captureTimeout
    if (!this.way) {
      redo.clear()
      this.lost.wrote([edit])
    }
    const stack = this.way === 'undo' ? redo : undo
    const goesOn = this.way ? this.isCompleting : isTypedOn
    if (goesOn && stack.last) stack.last.edits.push(edit)
    else stack.push({ edits: [edit] })
    this.latestWay = this.way
    this.lastChange = this.way ? 0 : now
    this.trim(stack)
    for (const listener of this.listeners) listener()
  }

  /** Drops the oldest steps, and then those that lie furthest ahead, until the rest is within the bound. */
  private trim(latest: Timeline): void {
    const { undo, redo } = this.timelines
    let size = undo.size + redo.size
    for (const timeline of [undo, redo]) {
      while (size > this.mostWrites && timeline.last && (timeline !== latest || timeline.steps.length > 1)) {
        size -= timeline.size
        timeline.dropFirst()
        size += timeline.size
      }
    }
  }

  clear(): void {
    for (const timeline of Object.values(this.timelines)) timeline.clear()
    this.lost.clear()
    if (!this.watching.size) this.others.forget()
    for (const listener of this.listeners) listener()
  }

  /** Ties a change outside the sheets to the step that the running transaction becomes. */
  along(change: SideChange): void {
    if (this.isRecording) this.side.push(change)
  }

  /** Seeds and reverts are no steps, so nothing would ever pick up what goes along with them. */
  private get isRecording(): boolean {
    const transaction = this.book.ydoc._transaction
    return !!transaction && this.isOwn(transaction.origin)
  }

  moved({ id: sheetId }: Sheet, move: Move): void {
    if (this.isRecording) this.noteMove({ sheetId, move })
    else this.follow(sheetId, [seenHere(this.book.ydoc) ?? move])
  }

  private noteMove(move: SheetMove): void {
    this.moves.push(move)
    this.tellMoved([move], true)
  }

  /** Cells have gone elsewhere without their rows and columns. */
  movedBlocks(blocks: readonly MovedBlock[]): void {
    if (!this.isRecording) return
    this.blocks = [...this.blocks, ...blocks]
    this.tellMoved([{ blocks }], true)
  }

  /** Others have moved rows or columns. */
  follow(sheetId: string, moves: readonly Move[]): void {
    this.followAll(moves.map(move => ({ sheetId, move })))
  }

  /** The same where they have moved cells on their own, or renamed sheets. */
  followAll(changes: readonly Change[]): void {
    for (const timeline of this.all) timeline.followAll(changes)
    this.lost.follow(changes)
    this.tellMoved(changes, false)
    this.stopCapturing()
  }

  /** Rows and columns that this window deleted bear other names from now on. */
  rename(sheetId: string, shared: SharedLines): void {
    for (const timeline of this.all) timeline.rename(sheetId, shared)
  }

  /** The reading half of the next undo or redo, which takes long where a step has moved all cells. */
  *plan(way: Way): Steps<ReplayPlan | null> {
    const edits = this.timelines[way].newest?.edits ?? []
    // What came after it in the same step, such as a column that grew, has written no cells.
    const at = edits.findLastIndex(
      ({ moves, maps }) => moves.length || maps.some(({ path }) => path[1] === 'cells'),
    )
    const edit = edits[at]
    if (!edit?.moves.length || edit.size <= SMALL_STEP) return null
    const isAlone = edit.heard === this.heard
    const told = amongGone(edit)
    // Deleted cells that others may have met since are read as they come back.
    if (!isAlone && told !== edit) return null
    const moved = yield* readied(this.book, planBack(this.book, told, isAlone), cells => cells)
    return moved && { edit, moved }
  }

  undo = (plan?: ReplayPlan | null): boolean => this.replay('undo', plan)
  redo = (plan?: ReplayPlan | null): boolean => this.replay('redo', plan)

  /** False when there was no step. */
  private replay(way: Way, plan?: ReplayPlan | null): boolean {
    const timeline = this.timelines[way]
    const { last } = timeline
    if (!last) return false
    const size = last.edits.reduce((sum, edit) => sum + edit.size, 0)
    // Room for an undo was set aside with its step.
    if (
      !this.book.hasRoom(
        size,
        way === 'undo' ? 1 : 2,
        last.edits.some(({ moves }) => moves.length),
      )
    )
      throw new OutOfMemory()
    const onward = this.timelines[otherWay(way)]
    const next = onward.last
    const heard = Math.min(...last.edits.map(edit => edit.heard))
    const start = ownClock(this.book.ydoc)
    const added = this.addedSince(timeline)
    timeline.follow(added)
    this.makeRoom(timeline)
    const lost = timeline.lostPart()
    this.takeLast(timeline, way, plan)
    timeline.follow(added.map(({ sheetId, move }) => ({ sheetId, move: inverse(move) })))
    // Each press moves one step, also one of which nothing is left: so as many the other way lead back to where it began.
    if (onward.last === next) onward.push(last.edits.every(isEmpty) ? last : { edits: [] })
    else if (heard < this.heard) this.complete(onward.last!, heard, start)
    this.lost.replayed(way, lost, last, onward.last!)
    this.stopCapturing()
    return true
  }

  private complete(step: Step, heard: number, start: number): void {
    const { clientID } = this.book.ydoc
    const isBack = ({ client, clock }: Birth) => client === clientID && clock >= start
    const returning = { step, isSince: this.others.since(heard), isBack }
    this.completing(() => {
      for (const complete of this.completers) complete(returning)
    })
  }

  /** Records above which totals would come back. To the earlier steps they are no rows that were inserted. */
  private addedSince(timeline: Timeline): SheetMove[] {
    const { edits } = timeline.last!
    if (edits.every(({ heard }) => heard === this.heard) || !edits.some(touchesTables)) return []
    const whole = timeline.lastWhole()
    return whole ? rowsAdded(this.book, whole) : []
  }

  /** A record that comes back has a row of its own, though others have begun theirs in its former one. */
  private makeRoom(timeline: Timeline): void {
    const { edits } = timeline.last!
    if (hasMoved(edits) || edits.every(({ heard }) => heard === this.heard)) return
    const hasFreed = ({ maps }: Edit) => maps.some(({ writes }) => writes.some(({ isFreed }) => isFreed))
    if (!edits.some(hasFreed)) return
    for (const { path, writes } of timeline.lastWhole()?.maps ?? []) {
      const sheet = path[1] === 'cells' && this.book.sheet(path[0])
      if (sheet) giveRows(this.book, sheet, writes)
    }
  }

  /** Others have brought back the cells that steps lacked when they were taken back or repeated. */
  private finish = (lost: readonly LostStep[]): void => {
    for (const way of ['undo', 'redo'] as const)
      for (const isBack of [false, true]) {
        const steps = lost.filter(each => each.way === way && each.isBack === isBack)
        if (steps.length) this.finishAlike(steps, way, isBack)
      }
  }

  private finishAlike(lost: readonly LostStep[], way: Way, isBack: boolean): void {
    const [home, onward] = [this.timelines[way], this.timelines[otherWay(way)]]
    const stack = isBack ? onward : home
    let missing = stack.steps.filter(step => lost.some(each => each.step === step)).length
    const taken: { edits: Edit[]; known?: LostStep }[] = []
    while (missing) {
      const step = stack.last!
      const known = lost.find(each => each.step === step)
      if (known) missing--
      const isWhole = !!known && hasMoved(known.part.last?.edits)
      if (isWhole && isBack && !step.edits.every(isEmpty)) {
        // What there was to take back is done once more, and then the whole step taken back.
        const last = home.last
        this.takeQuietly(onward, otherWay(way), this)
        if (home.last !== last) home.takeRebased()
        taken.unshift({ edits: [], known })
      } else {
        const edits = stack.takeRebased()
        taken.unshift({ edits: isWhole ? [] : edits, known })
      }
    }
    for (const { edits, known } of taken) {
      if (known && !isBack) edits.push(...known.part.takeRebased())
      if (known && isBack) {
        const last = onward.last
        this.takeQuietly(known.part, way, this)
        if (onward.last !== last) edits.push(...onward.takeRebased())
      }
      stack.push({ edits })
    }
    // Others were made since.
    const isTaken = (each: LostStep) => taken.some(({ known }) => known === each)
    if (isBack) for (const each of lost) if (!isTaken(each)) this.takeQuietly(each.part, way, MERGE)
  }

  /** Whether others have written in a record that the step began with a row of its own: without the rest it would be torn. */
  private isKeptWhole(timeline: Timeline, { edits }: Step): boolean {
    const hasInserted = edits.some(({ moves }) =>
      moves.some(({ move }) => move.kind === 'shift' && move.count > 0),
    )
    if (edits.length < 2 || !hasInserted || edits.every(({ heard }) => heard === this.heard)) return false
    const whole = timeline.lastWhole()
    return !!whole && isHeld(this.book, whole)
  }

  /** False when something had to stay. */
  private takeLast(timeline: Timeline, way: Way, plan?: ReplayPlan | null): boolean {
    const { edits } = timeline.last!
    const isMoved = hasMoved(edits) && edits.some(({ heard }) => heard < this.heard)
    const goOn = isMoved ? runningOn(this.book, edits) : null
    const onward = this.timelines[otherWay(way)]
    const next = onward.last
    const { isFilled, isDone } = this.takeQuietly(timeline, way, this, plan)
    const taken = onward.last !== next && onward.last?.edits.flatMap(({ moves }) => moves)
    if (goOn && taken) this.completing(() => this.book.transact(() => goOn(taken)))
    if (isFilled || !isDone) this.onSkipped?.(isFilled)
    return !isFilled
  }

  private takeQuietly(timeline: Timeline, way: Way, origin: unknown, plan?: ReplayPlan | null) {
    let isFilled = false
    let isDone = false
    let taken = 0
    const last = timeline.last!
    const isWhole = timeline === this.timelines.undo && !timeline.isLastLost()
    const isKept = this.isKeptWhole(timeline, last)
    this.way = way
    try {
      this.book.ydoc.transact(() => {
        timeline.takeLast((made, untold) => {
          const isAlone = made.heard === this.heard
          const edit = isAlone ? made : withoutMet(this.book, made)
          const isTaken = () => isHeld(this.book, edit) || isPlaceTaken(this.book, edit)
          if (isKept || isWantedBack(this.book.ydoc, edit) || (!isAlone && isTaken())) {
            isFilled = true
            return false
          }
          const whole = isAlone ? edit : withOthersWork(this.book, edit)
          const isPlanned = plan?.edit === untold && (isAlone || made === untold)
          const back = takeBack(this.book, whole, isAlone, isPlanned ? plan.moved : null)
          if (!isAlone) followBack(this.book, edit)
          for (const [sheet, move] of back ?? []) this.noteMove({ sheetId: sheet.id, move })
          if (edit.blocks) tellBlocks(this.book, reversed(edit.blocks))
          for (const { undo, redo } of edit.side.toReversed()) {
            undo()
            this.side.push({ undo: redo, redo: undo })
          }
          isDone ||= !!back || edit.side.length > 0 || isEmpty(edit)
          taken++
          return true
        })
        if (isWhole && taken === last.edits.length) this.undone = last
        const others = last.edits.filter(({ heard }) => heard !== this.heard)
        if (way === 'undo') noteWanted(this.book.ydoc, others)
      }, origin)
    } finally {
      this.way = null
      this.undone = null
    }
    return { isFilled, isDone }
  }

  // What this window did since a certain moment

  watch(): Timeline {
    const timeline = new Timeline(this.book)
    this.stopCapturing()
    this.watching.add(timeline)
    return timeline
  }

  unwatch(timeline: Timeline): void {
    this.watching.delete(timeline)
  }

  /** Takes all of it back. False when some of it had to stay. */
  takeAllBack(timeline: Timeline): boolean {
    this.unwatch(timeline)
    const isAlone = timeline.steps.every(({ edits }) => edits.every(({ heard }) => heard === this.heard))
    const all = isAlone ? timeline.whole() : null
    if (all && !isWantedBack(this.book.ydoc, all)) {
      if (!this.book.hasRoom(all.size, 1, all.moves.length > 0)) return false
      timeline.clear()
      timeline.push({ edits: [{ ...all, side: [] }] })
    }
    let isWhole = true
    while (timeline.last) {
      timeline.joinLast(edit => !mayBeHeld(edit))
      isWhole = this.takeLast(timeline, 'undo') && isWhole
    }
    return isWhole
  }
}

// A timeline: the steps of one window, and between them how others moved rows, columns and cut cells, and what they renamed.
// Nothing that others do changes a step; the last one is brought behind their changes when it is taken out.

import { sameValue } from '../plain'
import type { CellRecord } from '../records'
import { withNames } from '../together/carried'
import { isIdle, type Move } from '../together/moves'
import { renamed, type SharedLines } from '../together/oneDeletion'
import { joined, transpose, withReturned } from '../together/transpose'
import type { Sheet, Workbook } from '../workbook'
import {
  type Edit,
  followKey,
  hasMoved,
  isEmpty,
  MapCopy,
  type MapWrites,
  movesOn,
  type SheetMove,
  type Write,
  weightOf,
} from './edits'
import { blocksBefore, reversed } from './movedBlocks'
import { amongGone, type Change, isMove, join, type Rebased, rebase } from './rebasing'
import { hasStandingEntry } from './standing'

/** The edits of one command, or of what was typed without a pause. */
export interface Step {
  edits: Edit[]
}

type Entry = Step | Change

const isStep = (entry: Entry): entry is Step => 'edits' in entry

const weigh = ({ edits }: Step): number => edits.reduce((sum, edit) => sum + weightOf(edit), 0)

/** An edit without what it wrote: following what it moved takes no time. */
const bare = (edit: Edit): Edit => ({ ...edit, maps: edit.maps.filter(({ path }) => !path.length) })

/** What stood in a map, with formulas that call the deleted rows and columns which they lack as everybody does. */
function withSharedNames(value: unknown, sheet: Sheet, shared: SharedLines): unknown {
  if (value instanceof MapCopy)
    return new MapCopy(value.entries.map(([k, each]) => [k, withSharedNames(each, sheet, shared)]))
  const record = value as CellRecord | null
  return record?.whole ? withNames(record, sheet, shared) : value
}

/** Moves of others that follow each other are one where they can be: each edit before them follows them one by one. */
function followedBy(change: Change, later: readonly Change[]): Change[] {
  const [next, ...rest] = later
  const isSame = next && isMove(change) && isMove(next) && change.sheetId === next.sheetId
  const both = isSame ? joined(change.move, next.move) : null
  if (!both) return [change, ...later]
  return isIdle(both) ? rest : [{ ...change, move: both }, ...rest]
}

/** Beyond this, edits that nobody takes back one by one are made one. */
const MOST_APART = 200_000

export class Timeline {
  private entries: Entry[] = []
  private weight = 0
  /** Whether anything was ever added, even if it has been undone since. */
  isUsed = false
  /** Steps that are forgotten. */
  private dropped = 0

  constructor(private readonly book: Workbook) {}

  get steps(): Step[] {
    return this.entries.filter(isStep)
  }

  /** How many steps were made, but for those that were taken out. */
  get depth(): number {
    return this.dropped + this.steps.length
  }

  /** What has been moved or renamed since the last step. */
  get changes(): readonly Change[] {
    return this.entries.slice(this.entries.findLastIndex(isStep) + 1) as Change[]
  }

  get last(): Step | undefined {
    return this.entries.findLast(isStep)
  }

  /** The last step, if nobody else has moved anything since. */
  get newest(): Step | undefined {
    const last = this.entries.at(-1)
    return last && isStep(last) ? last : undefined
  }

  /** Tells what the last step wrote in cells that others have deleted since; null where they have deleted none. */
  private lostTest(): ((path: readonly string[], write: Write) => boolean) | null {
    const since = this.entries.slice(this.entries.findLastIndex(isStep) + 1) as Change[]
    const moves = since.filter(isMove)
    if (!moves.length) return null
    return ([id, part, ...rest], { to }) => {
      const later = part && !rest.length ? movesOn(moves, id) : []
      return later.length > 0 && to !== null && followKey(part, later, to) === null
    }
  }

  /** Whether others have deleted cells in which the last step wrote. */
  isLastLost(): boolean {
    const isLost = this.lostTest()
    if (!isLost || !this.last) return false
    return this.last.edits.some(({ maps }) =>
      maps.some(({ path, writes }) => writes.some(write => isLost(path, write))),
    )
  }

  /**
   * What the last step wrote in cells that others have deleted, by itself, if it has only written in cells. A step that cut and
   * pasted some stays whole.
   */
  lostPart(): Timeline | null {
    const isPlain = ({ moves, order, side }: Edit) => !moves.length && !order && !side.length
    const isLost = this.lostTest()
    if (!isLost || !this.last?.edits.every(isPlain) || !this.isLastLost()) return null
    const [step, ...since] = this.entries.slice(this.entries.findLastIndex(isStep)) as [Step, ...Change[]]
    const lostOf = ({ path, writes }: MapWrites): MapWrites[] => {
      const lost = writes.filter(write => isLost(path, write))
      return lost.length ? [{ path, writes: lost }] : []
    }
    const part = new Timeline(this.book)
    const edits = hasMoved(step.edits)
      ? step.edits
      : step.edits.map(edit => ({ ...edit, maps: edit.maps.flatMap(lostOf) }))
    part.entries = [{ edits: edits.filter(edit => !isEmpty(edit)) }, ...since]
    return part
  }

  /** The edits of the last step as if they had been made after all that others have changed since. */
  takeRebased(): Edit[] {
    const edits: Edit[] = []
    this.takeLast(edit => {
      edits.unshift(edit)
      return true
    })
    return edits
  }

  get size(): number {
    return this.steps.reduce((sum, step) => sum + weigh(step), 0)
  }

  push(step: Step): void {
    this.entries.push(step)
  }

  /** Others have moved rows or columns. */
  follow(moves: readonly SheetMove[]): void {
    for (const next of moves.flatMap(move => this.withGone(move))) {
      const last = this.entries.at(-1)
      if (!last || this.followReturn(next)) continue
      const isSame = !isStep(last) && isMove(last) && last.sheetId === next.sheetId
      const both = isSame ? joined(last.move, next.move) : null
      if (both) this.entries.pop()
      if (!(both && isIdle(both))) this.entries.push(both ? { ...(last as SheetMove), move: both } : next)
    }
  }

  /** Others have changed something along which the cells of the steps go. */
  followAll(changes: readonly Change[]): void {
    for (const change of changes) {
      const last = this.entries.at(-1)
      if (isMove(change)) this.follow([change])
      else if (
        last &&
        'blocks' in change &&
        'blocks' in last &&
        sameValue(reversed(last.blocks), change.blocks)
      )
        this.entries.pop()
      else if (last) this.entries.push(change)
    }
  }

  /** An order in which rows have a part that others had deleted since the last step: it is made first, with them. */
  private withGone(next: SheetMove): SheetMove[] {
    const { sheetId, move } = next
    if (move.kind === 'shift' || !move.gone) return [next]
    const names = new Set(move.gone.before.map(({ deletion }) => deletion))
    const start = this.entries.findLastIndex(isStep) + 1
    const deletions: Move[] = []
    /** Makes a move before the deletions instead of behind them. */
    const pass = (later: Move): Move | null => {
      for (let i = deletions.length - 1; i >= 0; i--) {
        const turned = transpose(deletions[i], later)
        if (!turned) return null
        deletions[i] = turned.earlier
        later = turned.later
      }
      return later
    }
    const others: Change[] = []
    for (const each of this.entries.slice(start) as Change[]) {
      if (!isMove(each)) {
        others.push(this.without(deletions, sheetId, each))
        continue
      }
      const isGone = each.move.kind === 'shift' && each.move.count < 0 && names.has(each.move.deletion)
      if (each.sheetId === sheetId && isGone) {
        deletions.push(each.move)
        continue
      }
      const passed = each.sheetId === sheetId ? pass(each.move) : each.move
      if (!passed) return [next]
      others.push({ ...each, move: passed })
    }
    const whole = deletions.length ? pass(move) : null
    if (!whole) return [next]
    this.entries.splice(start, this.entries.length, ...others)
    return [whole, ...deletions].flatMap(each => (isIdle(each) ? [] : [{ sheetId, move: each }]))
  }

  /** Where it brings back what others have deleted since the last step, nothing is left of either. */
  private followReturn({ sheetId, move }: SheetMove): boolean {
    const start = this.entries.findLastIndex(isStep) + 1
    const since = this.entries.slice(start) as Change[]
    const name = move.kind === 'shift' && move.deletion
    const isIts = (each: Change): each is SheetMove =>
      isMove(each) && each.sheetId === sheetId && each.move.kind === 'shift' && each.move.deletion === name
    const at = name ? since.findLastIndex(isIts) : -1
    if (at < 0) return false
    let deletion = (since[at] as SheetMove).move
    const later: Change[] = []
    for (const each of since.slice(at + 1)) {
      if (!isMove(each)) {
        later.push(this.without([deletion], sheetId, each))
        continue
      }
      const turned = each.sheetId === sheetId ? transpose(deletion, each.move) : null
      if (!turned && each.sheetId === sheetId) return false
      deletion = turned?.earlier ?? deletion
      later.push(turned ? { ...each, move: turned.later } : each)
    }
    const left = withReturned(deletion, move)
    if (!left) return false
    if (!isIdle(left)) later.push({ sheetId, move: left })
    this.entries.splice(start + at, since.length, ...later)
    return true
  }

  /** A change as it is made before these moves. */
  private without(moves: readonly Move[], sheetId: string, change: Exclude<Change, SheetMove>): Change {
    if (!('blocks' in change)) return change
    return {
      blocks: blocksBefore(
        this.book,
        change.blocks,
        moves.map(move => ({ sheetId, move })),
      ),
    }
  }

  /** Rows and columns that this window deleted bear other names from now on. */
  rename(sheetId: string, shared: SharedLines): void {
    const rename = (each: SheetMove): SheetMove[] =>
      each.sheetId === sheetId ? renamed(each.move, shared).map(move => ({ sheetId, move })) : [each]
    const sheet = this.book.sheet(sheetId)!
    const renameIn = ({ path, writes }: MapWrites): MapWrites => ({
      path,
      writes: writes.map(write => {
        const [before, after] = [write.before, write.after].map(each => withSharedNames(each, sheet, shared))
        return before === write.before && after === write.after ? write : { ...write, before, after }
      }),
    })
    const known = new Map<Move, Move[]>()
    const renameEarlier = (move: Move): Move[] => {
      const next = known.get(move) ?? renamed(move, shared)
      known.set(move, next)
      return next
    }
    const renameEdit = (edit: Edit): Edit => ({
      ...edit,
      moves: edit.moves.flatMap(rename),
      ...(edit.earlier?.[sheetId] && {
        earlier: { ...edit.earlier, [sheetId]: edit.earlier[sheetId].flatMap(renameEarlier) },
      }),
      maps: edit.maps.map(renameIn),
    })
    this.entries = this.entries.flatMap((entry): Entry[] =>
      isStep(entry) ? [{ edits: entry.edits.map(renameEdit) }] : isMove(entry) ? rename(entry) : [entry],
    )
  }

  /** Takes out a step that was undone, if its edits are what was added last. */
  takeOut({ edits }: Step): boolean {
    const last = this.steps.slice(-edits.length)
    if (last.length < edits.length || !last.every((own, i) => own.edits[0] === edits[i])) return false
    for (const own of last) own.edits = own.edits.map(bare)
    for (const _ of edits) this.takeLast(() => true)
    return true
  }

  /** Makes the last steps one where nobody else has written between them. Those that are not `joinable` stay by themselves. */
  joinLast(joinable: (edit: Edit) => boolean): void {
    const end = this.entries.findLastIndex(isStep) + 1
    const heard = this.last?.edits.at(-1)?.heard
    const isAlike = (entry: Entry | undefined) =>
      !!entry && isStep(entry) && entry.edits.every(edit => edit.heard === heard && joinable(edit))
    let start = end
    while (isAlike(this.entries[start - 1])) start--
    if (end - start < 2) return
    const all = this.asOne(this.entries.slice(start, end))
    if (all) this.entries.splice(start, end - start, { edits: [all] })
  }

  dropFirst(): void {
    const next = this.entries.findIndex((entry, i) => i > 0 && isStep(entry))
    this.entries = next < 0 ? [] : this.entries.slice(next)
    this.dropped++
  }

  clear(): void {
    this.dropped = this.depth
    this.entries = []
  }

  /**
   * Takes the last step out. `take` gets its edits, the last one first, each as if it had just been made, also as it is before it
   * tells how its deletions stand among others. It answers false for one that has to stay.
   */
  takeLast(take: (edit: Edit, untold: Edit) => boolean): void {
    const at = this.entries.findLastIndex(isStep)
    if (at < 0) return
    const [step, ...changes] = this.entries.splice(at) as [Step, ...Change[]]
    let later = changes
    for (const edit of step.edits.toReversed()) {
      const rebased = rebase(this.book, edit, later)
      later =
        rebased && take(amongGone(rebased.edit), rebased.edit) ? rebased.later : [...edit.moves, ...later]
    }
    this.followAll(later)
  }

  /** Whether something that was typed in its steps certainly stands; false says nothing. */
  hasStandingEntry(): boolean {
    const changes = this.entries.flatMap((entry): (Edit | SheetMove)[] =>
      isStep(entry) ? entry.edits : isMove(entry) ? [entry] : [],
    )
    return hasStandingEntry(this.book, changes)
  }

  /** Whether they certainly have moved or deleted rows, columns or cells. That is known at once, unlike what they wrote. */
  hasMovedCells(): boolean {
    const moves = this.entries.map(entry => (isStep(entry) ? { edits: entry.edits.map(bare) } : entry))
    return !!this.asOne(moves)?.moves.length
  }

  /** All steps as one edit, as if nobody else had moved anything in between; null where that cannot be said. */
  whole(): Edit | null {
    return this.asOne(this.entries)
  }

  /** The last step as one edit. */
  lastWhole(): Edit | null {
    return this.asOne(this.entries.slice(this.entries.findLastIndex(isStep)))
  }

  private asOne(entries: readonly Entry[]): Edit | null {
    let all: Edit | null = null
    let later: Change[] = []
    for (const entry of entries.toReversed()) {
      if (!isStep(entry)) {
        later = followedBy(entry, later)
        continue
      }
      for (const edit of entry.edits.toReversed()) {
        const rebased: Rebased | null = rebase(this.book, edit, later)
        if (!rebased) return null
        all = all ? join(rebased.edit, all) : rebased.edit
        later = rebased.later
      }
    }
    return all
  }

  /** For steps that are only taken back together: they take no more memory than the cells that they changed. */
  add(edit: Edit): void {
    this.isUsed = true
    this.push({ edits: [edit] })
    this.weight += weightOf(edit)
    if (this.weight < MOST_APART) return
    const all = this.whole()
    if (all) this.entries = [{ edits: [all] }]
    this.weight = 0
  }
}

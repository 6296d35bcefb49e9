// Undo and redo of one workbook: covers its sheets, not its properties, and only what this window did.

import * as Y from 'yjs'
import '../../lib/yjs'
import type { Difference } from './baseline'
import { addWrites, free, freeMap, sizeOf } from './freeing'
import { OutOfMemory } from './memory'
import {
  carried,
  followAll,
  inverse,
  logMove,
  type Move,
  netMoves,
  ownClock,
  touches,
  traceAll,
} from './moves'
import { sameValue } from './plain'
import type { CellKey, CellRecord } from './records'
import { entryBefore, keepBirths, type Origins, sourceOf } from './renewal'
import type { Sheet, Workbook } from './workbook'

/** Something outside the undo scope that a step changed along with the sheets, such as defined names. */
export interface SideChange {
  undo(): void
  redo(): void
}

type Way = 'undo' | 'redo'
type Step = NonNullable<ReturnType<Y.UndoManager['undo']>>

export interface SheetMove {
  sheet: Sheet
  move: Move
}

/** What a step knows beside its changes. */
interface Along {
  side: SideChange[]
  moves: SheetMove[]
  /** Ids of the sheets whose cells it changed. */
  sheets: Set<string>
  /** The maps in which those cells stood. */
  maps: Set<Y.Item>
  /** How many changes of others this window had heard of. */
  heard: number
  /** How many cells it replaced. */
  size: number
  /** The last mark that was set before it. */
  mark: number
  /** The cells of a step whose rows or columns another device has moved: it is taken back by writing them. */
  carried?: CarriedCells
}

/** What the step left in a cell, and what stood there before it. */
type CarriedCells = ReadonlyMap<CellKey, { before: CellRecord | null; after: CellRecord | null }>

/** The origin of what is added to the log of edits, which changes no sheet. */
export const LOGGING = 'changelog'

const ALONG = 'along'
const alongOf = (step: Step | undefined): Along | undefined => step?.meta.get(ALONG)
const cellsOf = (step: Step | undefined): number => alongOf(step)?.size ?? 0

/** How many replaced cells the steps may hold together; the latest step stays whatever its size. */
const MOST_CELLS = 5_000_000
/** A larger step does not go along when others move its cells. */
const MOST_CARRIED = 20_000

export class History extends Y.UndoManager {
  mostCells = MOST_CELLS
  /** Told when a step stays because others typed in the rows or columns that it had inserted. */
  onSkipped: (() => void) | null = null
  /** Whether a map that other devices made, or that stood here from the beginning, has to be kept. */
  isWanted: (map: Y.Item) => boolean = () => true
  private readonly book: Workbook
  /** What the steps wrote. Only that is ever freed: leaving without saving brings back what stood there before. */
  private readonly own = Y.createDeleteSet()
  /** Those of them that are only cells in new places. */
  private readonly copies = Y.createDeleteSet()
  private side: SideChange[] = []
  private moves: SheetMove[] = []
  private heard = 0
  private hasDropped = false
  private mark = 0
  /** Marks from before which a step was undone. */
  private readonly passed = new Set<number>()

  constructor(book: Workbook) {
    super([book.order, book.sheetsMap], { doc: book.ydoc, captureTimeout: 400 })
    this.book = book
    const keep = ({
      stackItem,
      changedParentTypes,
    }: {
      stackItem: Step
      changedParentTypes: Map<any, any>
    }) => {
      const {
        side = [],
        moves = [],
        sheets = new Set<string>(),
        maps = new Set<Y.Item>(),
      } = alongOf(stackItem) ?? {}
      const moved = new Set(this.moves.map(({ sheet }) => sheet))
      for (const sheet of book.sheets()) {
        // Nothing is told of cells that a move has put into a new map.
        if (!changedParentTypes.has(sheet.cells) && !moved.has(sheet)) continue
        sheets.add(sheet.id)
        maps.add(sheet.cells._item!)
      }
      const along: Along = {
        side: [...side, ...this.side],
        moves: [...moves, ...this.moves],
        sheets,
        maps,
        heard: this.heard,
        size: sizeOf(stackItem.deletions),
        mark: this.mark,
      }
      stackItem.meta.set(ALONG, along)
      this.side = []
      this.moves = []
      this.trim()
    }
    this.on('stack-item-added', keep)
    this.on('stack-item-updated', keep)
    this.doc.on('afterTransaction', ({ origin, beforeState, afterState }: Y.Transaction) => {
      const { clientID } = this.doc
      if (origin === LOGGING) return
      if (!this.trackedOrigins.has(origin)) this.heard++
      else addWrites(this.own, clientID, beforeState.get(clientID) ?? 0, afterState.get(clientID) ?? 0)
    })
  }

  /** Drops the oldest steps, and then those that lie furthest ahead, until the rest is within the bound. */
  private trim(): void {
    let size = 0
    for (const stack of [this.undoStack, this.redoStack]) for (const step of stack) size += cellsOf(step)
    const latest = (this.undoing ? this.redoStack : this.undoStack).at(-1)
    for (const stack of [this.undoStack, this.redoStack]) {
      while (size > this.mostCells && stack.length && stack[0] !== latest) {
        size -= cellsOf(stack[0])
        this.hasDropped ||= stack === this.undoStack
        this.release(stack.splice(0, 1))
      }
    }
  }

  /** Drops the oldest step; false when there is none. */
  dropOldest(): boolean {
    const steps = this.undoStack.splice(0, 1)
    this.hasDropped ||= steps.length > 0
    this.release(steps)
    return steps.length > 0
  }

  /** How many cells stand in maps that were replaced and are kept only for the way back, or for undo alone. */
  replacedCells(isForUndo = false): number {
    let count = 0
    for (const { map } of this.book.sheets()) {
      for (let item = map._map.get('cells')?.left ?? null; item; item = item.left) {
        if (!(item.content instanceof Y.ContentType) || (isForUndo && !this.isOnlyForUndo(item))) continue
        count += (item.content.type as Y.Map<unknown>)._map.size
      }
    }
    return count
  }

  private isOnlyForUndo(map: Y.Item): boolean {
    return Y.isDeleted(this.own, map.id) || !this.isWanted(map)
  }

  /** What was typed and then moved stays: a device that moved cells meanwhile finds it only by that first write. */
  private release(steps: readonly Step[]): void {
    // In the midst of a change, the step that needs a map may not be there yet.
    if (this.doc._transactionCleanups.length)
      this.doc.once('afterAllTransactions', () => this.releaseMaps(steps))
    else this.releaseMaps(steps)
    for (const step of steps)
      free(this.doc, step.deletions, alongOf(step)?.moves.length ? this.copies : this.own)
  }

  /** Maps of cells that were replaced go as a whole, once no other step needs them. */
  private releaseMaps(steps: readonly Step[]): void {
    const maps = new Set<Y.Item>()
    for (const step of steps) {
      for (const map of alongOf(step)?.maps ?? []) {
        // The one that the step has replaced stands before it.
        for (let at: Y.Item | null = map; at?.deleted || at === map; at = at.left) maps.add(at)
      }
    }
    const left = [...this.undoStack, ...this.redoStack]
    const isNeeded = (map: Y.Item): boolean => {
      const isOfStep = left.some(step => alongOf(step)?.maps.has(map) || Y.isDeleted(step.deletions, map.id))
      // Steps in a map that was brought back find their cells by way of its copies.
      const source = isOfStep ? null : sourceOf(map, map.left)
      return isOfStep || (!!source && isNeeded(source))
    }
    for (const map of maps) {
      const isReplaced = map.right && !(map.parent as Y.Map<unknown>)._item?.deleted
      if (!isReplaced || !(map.content instanceof Y.ContentType) || isNeeded(map)) continue
      if (this.isOnlyForUndo(map)) freeMap(this.doc, map)
    }
  }

  /** Yjs itself would take the mark off all that the steps kept, and free none of it. */
  override clear(clearUndoStack = true, clearRedoStack = true): void {
    this.hasDropped ||= clearUndoStack && this.canUndo()
    const steps = [
      ...(clearUndoStack ? this.undoStack.splice(0) : []),
      ...(clearRedoStack ? this.redoStack.splice(0) : []),
    ]
    if (!steps.length) return
    this.release(steps)
    this.emit('stack-cleared', [{ undoStackCleared: clearUndoStack, redoStackCleared: clearRedoStack }])
  }

  /** Seeds and reverts are no steps, so nothing would ever pick up what goes along with them. */
  private get recording(): boolean {
    const transaction = this.doc._transaction
    return !!transaction && this.trackedOrigins.has(transaction.origin)
  }

  /** Ties a change to the step that the running transaction becomes. */
  along(change: SideChange): void {
    if (this.recording) this.side.push(change)
  }

  /** `from` is the clock at which the move began to write. */
  moved(sheet: Sheet, move: Move, from: number): void {
    if (!this.recording) return
    this.moves.push({ sheet, move })
    addWrites(this.copies, this.doc.clientID, from, ownClock(this.doc))
  }

  /** Drops the steps that changed cells of a sheet whose rows or columns another device has moved since. */
  forget(sheet: Sheet): void {
    const stays = (step: Step) => !alongOf(step)?.sheets.has(sheet.id)
    const gone = [...this.undoStack, ...this.redoStack].filter(step => !stays(step))
    // Not before the change that arrived is put right, which reads what was replaced here.
    this.doc.once('afterAllTransactions', () => this.release(gone))
    this.undoStack = this.undoStack.filter(stays)
    this.redoStack = this.redoStack.filter(stays)
    this.stopCapturing()
  }

  /** Another device has moved rows or columns: steps that only wrote cells of the sheet go along, others are dropped. */
  carry(sheet: Sheet, moves: readonly Move[], map = sheet.cells, isUndoOnly = false): void {
    const old: Step[] = []
    const follow = (step: Step): Step[] => {
      const along = alongOf(step)
      if (!along?.sheets.has(sheet.id)) return [step]
      old.push(step)
      const isPlain = !along.moves.length && !along.side.length && along.sheets.size === 1
      const cells = along.carried ?? (isPlain ? this.cellsIn(step, map) : null)
      const next = new Map<CellKey, { before: CellRecord | null; after: CellRecord | null }>()
      for (const [k, { before, after }] of cells ?? []) {
        const to = followAll(moves, k)
        const go = (record: CellRecord | null) => carried(record, moves, sheet, sheet, k)
        if (to !== null) next.set(to, { before: go(before), after: go(after) })
      }
      if (!next.size) return []
      const [insertions, deletions] = [Y.createDeleteSet(), Y.createDeleteSet()]
      return [{ insertions, deletions, meta: new Map([[ALONG, { ...along, carried: next }]]) }]
    }
    this.undoStack = this.undoStack.flatMap(follow)
    if (!isUndoOnly) this.redoStack = this.redoStack.flatMap(follow)
    // Not before the change that arrived is put right, which reads what was replaced here.
    this.doc.once('afterAllTransactions', () => this.release(old.filter(step => !alongOf(step)?.carried)))
    this.stopCapturing()
  }

  /** Others typed in the rows or columns that the step would remove. They stay, and the steps before go along. */
  private skip(way: Way, step: Step, sheet: Sheet): void {
    if (way === 'redo') {
      this.forget(sheet)
      return
    }
    this.undoStack.pop()
    const moves = alongOf(step)!.moves.filter(each => each.sheet === sheet)
    this.carry(sheet, netMoves(moves.map(({ move }) => move)), sheet.cells, true)
    this.doc.once('afterAllTransactions', () => this.release([step]))
    this.onSkipped?.()
  }

  /** Null when the step changed anything but cells, or so many that it is not worth the memory. */
  private cellsIn(step: Step, map: Y.Map<CellRecord>): CarriedCells | null {
    if (cellsOf(step) > MOST_CARRIED) return null
    const keys = new Set<CellKey>()
    let isPlain = true
    // Not by Yjs' own way through them, which parts the runs that the change that has just arrived is compared with.
    for (const { clients } of [step.insertions, step.deletions])
      for (const [client, spans] of clients) {
        const structs = this.doc.store.clients.get(client) ?? []
        for (const { clock, len } of spans)
          for (let i = Y.findIndexSS(structs, clock); structs[i]?.id.clock < clock + len; i++) {
            const struct = structs[i]
            if (struct instanceof Y.Item && struct.parent === map) keys.add(struct.parentSub!)
            else isPlain = false
          }
      }
    if (!isPlain || keys.size > MOST_CARRIED) return null
    const cells = new Map<CellKey, { before: CellRecord | null; after: CellRecord | null }>()
    for (const k of keys) {
      const item = map._map.get(k)
      if (item) cells.set(k, { before: takenFrom(step, item)?.record ?? null, after: leftBy(step, item) })
    }
    return cells
  }

  private replayCarried(way: Way, step: Step, cells: CarriedCells): Step {
    const [id] = alongOf(step)!.sheets
    const sheet = this.book.sheet(id)
    ;(way === 'undo' ? this.undoStack : this.redoStack).pop()
    if (way === 'undo') this.pass(step)
    // The step goes onto the other stack when the transaction ends, and these flags say which one.
    this.undoing = way === 'undo'
    this.redoing = way === 'redo'
    try {
      this.doc.transact(() => {
        for (const [k, { before, after }] of cells) {
          if (!sheet || !sameRecord(sheet.cells.get(k), after)) continue // someone else has written there since
          if (before) sheet.cells.set(k, before)
          else sheet.cells.delete(k)
        }
      }, this)
    } finally {
      this.undoing = false
      this.redoing = false
    }
    return step
  }

  /** Whether undoing step by step gets to where the window began: none was dropped, and there is room for all. */
  reachesStart(): boolean {
    const size = this.undoStack.reduce((sum, step) => sum + cellsOf(step), 0)
    return !this.hasDropped && this.book.hasRoom(size, 1)
  }

  /** Sets a mark, from 1 on: what stands in the workbook now is never freed. */
  keepAsItIs(): number {
    this.stopCapturing()
    this.own.clients.clear()
    this.copies.clients.clear()
    this.mark++
    return this.mark
  }

  /** False once a step from before the mark was undone. */
  holds(mark: number): boolean {
    return !this.passed.has(mark)
  }

  private pass(step: Step): void {
    for (let mark = (alongOf(step)?.mark ?? this.mark) + 1; mark <= this.mark; mark++) this.passed.add(mark)
  }

  /** Undoes all since a mark, without the bound: what there is to redo would push out the steps still to go. */
  undoInSteps(mark: number): void {
    const { mostCells } = this
    this.mostCells = Number.POSITIVE_INFINITY
    try {
      while (this.canUndo() && (alongOf(this.undoStack.at(-1))?.mark ?? mark) >= mark) this.undo()
    } finally {
      this.mostCells = mostCells
    }
  }

  /** Undoes all as one step, in which `moves` were made. False, with nothing changed, when there is no room for it. */
  undoAtOnce({ insertions, deletions }: Difference, moves: SheetMove[]): boolean {
    const size = sizeOf(deletions)
    if (!this.book.hasRoom(size, 1)) return false
    // The copies that undo once made of them go with the step, and Yjs makes none of what points to one.
    this.doc.transact(transaction => {
      for (const set of [deletions, insertions])
        Y.iterateDeletedStructs(transaction, set, struct => {
          if (struct instanceof Y.Item) struct.redone = null
        })
    })
    const along: Along = {
      side: [],
      moves,
      sheets: new Set(),
      maps: new Set(),
      heard: this.heard,
      size,
      mark: this.mark,
    }
    this.clear()
    this.undoStack.push({ insertions, deletions, meta: new Map([[ALONG, along]]) })
    this.undo()
    return true
  }

  override undo(): Step | null {
    return this.replay('undo')
  }

  override redo(): Step | null {
    return this.replay('redo')
  }

  private replay(way: Way): Step | null {
    const stack = way === 'undo' ? this.undoStack : this.redoStack
    const along = alongOf(stack.at(-1))
    if (along?.carried) return this.replayCarried(way, stack.at(-1)!, along.carried)
    // Room for an undo was set aside with its step.
    const size = cellsOf(stack.at(-1))
    if (!this.book.hasRoom(size, way === 'undo' ? 1 : 2, !!along?.moves.length)) throw new OutOfMemory()
    let step: Step | null = null
    try {
      this.doc.transact(transaction => {
        const from = ownClock(this.doc)
        const next = stack.at(-1)
        // A sheet that was removed and came back has another map.
        for (const each of alongOf(next)?.moves ?? [])
          each.sheet = this.book.sheet(each.sheet.id) ?? each.sheet
        const others = next ? this.othersCells(next, transaction) : null
        const held = others && heldRows(others, alongOf(next)!.moves)
        if (held) {
          this.skip(way, next!, held)
          return
        }
        const sheets = new Set(alongOf(next)?.moves.map(({ sheet }) => sheet))
        const births = Array.from(sheets, sheet => [sheet, keepBirths(sheet, next!.deletions)] as const)
        step = way === 'undo' ? super.undo() : super.redo()
        // The step goes onto the other stack when this transaction ends, and these flags say which one.
        this.undoing = way === 'undo'
        this.redoing = way === 'redo'
        const { side = [], moves = [] } = alongOf(step ?? undefined) ?? {}
        const moved = step && step === next && others ? this.putOthersRight(step, moves, others, from) : null
        for (const change of way === 'undo' ? side.toReversed() : side) change[way]()
        this.side = side
        this.moves = moves.toReversed().map(({ sheet, move }) => ({ sheet, move: inverse(move) }))
        for (const [sheet, keep] of births) keep(from, moved?.get(sheet))
        for (const { sheet, move } of this.moves) logMove(this.doc, sheet.id, move, from)
        if (moves.length && !moves.some(({ move }) => removes(move)))
          addWrites(this.copies, this.doc.clientID, from, ownClock(this.doc))
      }, this)
    } finally {
      this.undoing = false
      this.redoing = false
      this.side = []
      this.moves = []
    }
    if (step && way === 'undo') this.pass(step)
    // What the step had kept stands in the workbook again, as copies.
    if (step) this.release([step])
    return step
  }

  /**
   * Cells that others wrote or emptied since the step moved cells: they stand where the move had put their neighbours.
   * Null when there was nobody to do so.
   */
  private othersCells(step: Step, transaction: Y.Transaction): Others | null {
    const along = alongOf(step)
    if (!along?.moves.length || along.heard === this.heard) return null
    const own = new Set<Y.Item>()
    Y.iterateDeletedStructs(transaction, step.insertions, struct => {
      let item = struct
      while (item instanceof Y.Item && item.redone) item = Y.getItem(this.doc.store, item.redone)
      if (item instanceof Y.Item) own.add(item)
    })
    const isOthers = (item: Y.Item) =>
      item.deleted ? own.has(item) && !Y.isDeleted(step.deletions, item.id) : !own.has(item)
    const others = new Map<Sheet, Map<CellKey, CellRecord | null>>()
    for (const sheet of new Set(along.moves.map(each => each.sheet))) {
      const moves = along.moves.filter(each => each.sheet === sheet)
      const cells = new Map<CellKey, CellRecord | null>()
      const isRenewed = own.has(sheet.cells._item!)
      for (const [k, item] of sheet.cells._map) {
        if (isOthers(item) && (isRenewed || moves.some(({ move }) => touches(move, k))))
          cells.set(k, sheet.cells.get(k) ?? null)
      }
      others.set(sheet, cells)
    }
    return others
  }

  /**
   * They move back as well, and what the step had taken from their places returns. Answers where they came from, by where
   * they stand now.
   */
  private putOthersRight(
    step: Step,
    moves: readonly SheetMove[],
    others: Others,
    from: number,
  ): Map<Sheet, Origins> {
    const came = new Map<Sheet, Origins>()
    const isRestored = ({ id }: Y.Item) => id.client === this.doc.clientID && id.clock >= from
    for (const [sheet, cells] of others) {
      const own = moves.filter(each => each.sheet === sheet).map(({ move }) => move)
      const back = own.toReversed().map(inverse)
      const next = new Map<CellKey, CellRecord | null>()
      const places: Origins = new Map()
      came.set(sheet, places)
      for (const [k, item] of sheet.cells._map) {
        if (isRestored(item)) continue
        // Cells of others, and ones that they wrote and emptied again, keep a step from restoring its own.
        const taken = item.deleted || cells.has(k) ? takenFrom(step, item) : null
        if (taken || cells.has(k)) next.set(k, taken?.record ?? null)
        if (taken) places.set(k, taken.item)
      }
      for (const [k, record] of cells) {
        const to = traceAll(own, k)
        if (to === null) continue
        next.set(to, carried(record, back, sheet, sheet, k))
        places.set(to, k)
      }
      for (const [k, record] of next) {
        if (record && record !== sheet.cells.get(k)) sheet.cells.set(k, record)
        else if (!record && sheet.cells.has(k)) sheet.cells.delete(k)
      }
    }
    return came
  }
}

/** Whether taking the move back brings cells that stand nowhere now. */
const removes = (move: Move) =>
  move.kind === 'shift' ? move.count < 0 : move.order.length <= move.range.bottom - move.range.top

/** Null for a cell that they emptied. */
type Others = ReadonlyMap<Sheet, ReadonlyMap<CellKey, CellRecord | null>>

/** The sheet where others typed in rows or columns that taking the moves back would remove. */
function heldRows(others: Others, moves: readonly SheetMove[]): Sheet | null {
  for (const [sheet, cells] of others) {
    const own = moves.filter(each => each.sheet === sheet).map(({ move }) => move)
    for (const [k, record] of cells) if (record && traceAll(own, k) === null) return sheet
  }
  return null
}

const sameRecord = (one: CellRecord | null | undefined, other: CellRecord | null) =>
  sameValue(one ?? null, other)

/** What the step wrote last at the item's key; null when it emptied the cell. */
function leftBy({ insertions, deletions }: Step, item: Y.Item): CellRecord | null {
  for (let at: Y.Item | null = item; at; at = at.left) {
    for (let i = at.length - 1; i >= 0; i--) {
      const id = Y.createID(at.id.client, at.id.clock + i)
      if (Y.isDeleted(insertions, id)) return at.content instanceof Y.ContentAny ? at.content.arr[i] : null
      if (Y.isDeleted(deletions, id)) return null
    }
  }
  return null
}

/** What stood at the item's key before the step. */
function takenFrom(
  { deletions, insertions }: Step,
  item: Y.Item,
): { record: CellRecord; item: Y.Item } | null {
  for (let at: Y.Item | null = item; at; at = entryBefore(at)) {
    if (!(at.content instanceof Y.ContentAny)) continue
    // One item may carry several writes of its key, one after the other.
    for (let i = at.length - 1; i >= 0; i--) {
      const id = Y.createID(at.id.client, at.id.clock + i)
      if (Y.isDeleted(deletions, id) && !Y.isDeleted(insertions, id))
        return { record: at.content.arr[i], item: at }
    }
  }
  return null
}

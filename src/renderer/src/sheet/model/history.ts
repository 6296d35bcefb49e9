// Undo and redo of one workbook: covers its sheets, not its properties, and only what this window did.

import * as Y from 'yjs'
import { carried, inverse, logMove, type Move, ownClock, touches, traceAll } from './moves'
import type { CellKey, CellRecord } from './records'
import type { Sheet, Workbook } from './workbook'

/** Something outside the undo scope that a step changed along with the sheets, such as defined names. */
export interface SideChange {
  undo(): void
  redo(): void
}

type Way = 'undo' | 'redo'
type Step = NonNullable<ReturnType<Y.UndoManager['undo']>>

interface SheetMove {
  sheet: Sheet
  move: Move
}

/** What a step knows beside its changes. */
interface Along {
  side: SideChange[]
  moves: SheetMove[]
  /** Ids of the sheets whose cells it changed. */
  sheets: Set<string>
  /** How many changes of others this window had heard of. */
  heard: number
}

const ALONG = 'along'
const alongOf = (step: Step | undefined): Along | undefined => step?.meta.get(ALONG)

export class History extends Y.UndoManager {
  private side: SideChange[] = []
  private moves: SheetMove[] = []
  private heard = 0

  constructor(book: Workbook) {
    super([book.order, book.sheetsMap], { doc: book.ydoc, captureTimeout: 400 })
    const keep = ({
      stackItem,
      changedParentTypes,
    }: {
      stackItem: Step
      changedParentTypes: Map<any, any>
    }) => {
      const { side = [], moves = [], sheets = new Set<string>() } = alongOf(stackItem) ?? {}
      for (const sheet of book.sheets()) if (changedParentTypes.has(sheet.cells)) sheets.add(sheet.id)
      const along: Along = {
        side: [...side, ...this.side],
        moves: [...moves, ...this.moves],
        sheets,
        heard: this.heard,
      }
      stackItem.meta.set(ALONG, along)
      this.side = []
      this.moves = []
    }
    this.on('stack-item-added', keep)
    this.on('stack-item-updated', keep)
    this.doc.on('afterTransaction', ({ origin }: Y.Transaction) => {
      if (!this.trackedOrigins.has(origin)) this.heard++
    })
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

  moved(sheet: Sheet, move: Move): void {
    if (this.recording) this.moves.push({ sheet, move })
  }

  /** Drops the steps that changed cells of a sheet whose rows or columns another device has moved since. */
  forget(sheet: Sheet): void {
    const stays = (step: Step) => !alongOf(step)?.sheets.has(sheet.id)
    this.undoStack = this.undoStack.filter(stays)
    this.redoStack = this.redoStack.filter(stays)
    this.stopCapturing()
  }

  override undo(): Step | null {
    return this.replay('undo')
  }

  override redo(): Step | null {
    return this.replay('redo')
  }

  private replay(way: Way): Step | null {
    const stack = way === 'undo' ? this.undoStack : this.redoStack
    let step: Step | null = null
    try {
      this.doc.transact(transaction => {
        const from = ownClock(this.doc)
        const next = stack.at(-1)
        const others = next ? this.othersCells(next, transaction) : null
        const held = others && heldRows(others, alongOf(next)!.moves)
        if (held) {
          // The rows stay, and what this window did before them no longer knows its places.
          this.forget(held)
          return
        }
        step = way === 'undo' ? super.undo() : super.redo()
        // The step goes onto the other stack when this transaction ends, and these flags say which one.
        this.undoing = way === 'undo'
        this.redoing = way === 'redo'
        const { side = [], moves = [] } = alongOf(step ?? undefined) ?? {}
        if (step && step === next && others) this.putOthersRight(step, moves, others, from)
        for (const change of way === 'undo' ? side.toReversed() : side) change[way]()
        this.side = side
        this.moves = moves.toReversed().map(({ sheet, move }) => ({ sheet, move: inverse(move) }))
        for (const { sheet, move } of this.moves) logMove(this.doc, sheet.id, move, from)
      }, this)
    } finally {
      this.undoing = false
      this.redoing = false
      this.side = []
      this.moves = []
    }
    return step
  }

  /**
   * Cells that others wrote since the step moved cells: they stand where the move had put their neighbours.
   * Null when there was nobody to write any.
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
    const others = new Map<Sheet, Map<CellKey, CellRecord>>()
    for (const sheet of new Set(along.moves.map(each => each.sheet))) {
      const moves = along.moves.filter(each => each.sheet === sheet)
      const cells = new Map<CellKey, CellRecord>()
      for (const [k, item] of sheet.cells._map) {
        if (!item.deleted && !own.has(item) && moves.some(({ move }) => touches(move, k)))
          cells.set(k, sheet.cells.get(k)!)
      }
      others.set(sheet, cells)
    }
    return others
  }

  /** They move back as well, and what the step had taken from their places returns. */
  private putOthersRight(step: Step, moves: readonly SheetMove[], others: Others, from: number): void {
    const isRestored = ({ id }: Y.Item) => id.client === this.doc.clientID && id.clock >= from
    for (const [sheet, cells] of others) {
      const own = moves.filter(each => each.sheet === sheet).map(({ move }) => move)
      const back = own.toReversed().map(inverse)
      const next = new Map<CellKey, CellRecord | null>()
      for (const [k, item] of sheet.cells._map) {
        if (isRestored(item)) continue
        // Cells of others, and ones that they wrote and emptied again, keep a step from restoring its own.
        const taken = item.deleted || cells.has(k) ? takenFrom(step, item) : null
        if (taken || cells.has(k)) next.set(k, taken)
      }
      for (const [k, record] of cells) {
        const to = traceAll(own, k)
        if (to !== null) next.set(to, carried(record, back, sheet, sheet, k))
      }
      for (const [k, record] of next) {
        if (record && record !== sheet.cells.get(k)) sheet.cells.set(k, record)
        else if (!record && sheet.cells.has(k)) sheet.cells.delete(k)
      }
    }
  }
}

type Others = ReadonlyMap<Sheet, ReadonlyMap<CellKey, CellRecord>>

/** The sheet where others typed in rows or columns that taking the moves back would remove. */
function heldRows(others: Others, moves: readonly SheetMove[]): Sheet | null {
  for (const [sheet, cells] of others) {
    const own = moves.filter(each => each.sheet === sheet).map(({ move }) => move)
    for (const k of cells.keys()) if (traceAll(own, k) === null) return sheet
  }
  return null
}

/** What stood at the item's key before the step. */
function takenFrom({ deletions, insertions }: Step, item: Y.Item): CellRecord | null {
  for (let at: Y.Item | null = item; at; at = at.left) {
    if (!(at.content instanceof Y.ContentAny)) continue
    // One item may carry several writes of its key, one after the other.
    for (let i = at.length - 1; i >= 0; i--) {
      const id = Y.createID(at.id.client, at.id.clock + i)
      if (Y.isDeleted(deletions, id) && !Y.isDeleted(insertions, id)) return at.content.arr[i]
    }
  }
  return null
}

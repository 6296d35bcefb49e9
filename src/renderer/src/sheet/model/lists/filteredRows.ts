// Filtered rows: what a sheet's filters have hidden, followed through changes and moves.

import { cellCount, overlaps } from '../address'
import { hasCondFormats } from '../cellLook'
import { ChangeReader } from '../changeLog'
import type { Evaluator } from '../evaluator'
import { sameValue } from '../plain'
import type { CellRange, SheetFields, SheetFilter } from '../records'
import { finish, inSlices, runSlice, type Steps } from '../slices'
import { type LoggedMove, type Move, movesInWork, nameOfMove, seenHere } from '../together/moves'
import { NOTING } from '../undo/history'
import type { Sheet, Workbook } from '../workbook'
import { EarlierFilters } from './earlierFilters'
import {
  type Conditions,
  comparesRows,
  conditionColumns,
  conditionsOf,
  decideAlike,
  hasConditions,
  isAmong,
  moveConditions,
  moveRows,
} from './filterConditions'
import { filterSteps, keepsRow, lastRow } from './filtering'
import { GoneInSight } from './goneInSight'
import { withTotals } from './groupTotals'
import { hidingOf, storedRows } from './storedHiding'

const NONE: ReadonlySet<number> = new Set()

/** With more changed rows than this, the list is read anew, which can be done in slices. */
const MOST_CHANGES = 2000

class FilteredRows {
  /** What the filters hide. */
  rows = NONE
  /** Of these, the ones that fit: a file may hide them, and they stay so until they are written or the filters decide. */
  private fitting = NONE
  /** The row in which the user stands; of a filter that others set he sees it until he leaves it. */
  private standing: number | null = null
  private isSpared = false
  /** Somebody else has set the filter. */
  private isOthers = false
  /** Told when a reading in slices has ended. */
  readonly waiting = new Set<() => void>()
  private readonly sheet: Sheet
  private readonly calc: Evaluator
  private readonly changes = new ChangeReader()
  /** By these the filters decided, or are about to. */
  private conditions: Conditions | null = null
  /** Whether the next reading decides about all rows; any other one only brings rows back into sight. */
  private isDeciding = true
  /** The user of this window has set the filters or applied them again: they decide anew, whatever they decided before. */
  private isAsked = false
  private readonly earlier = new EarlierFilters()
  private readonly gone = new GoneInSight()
  /** Rows that were deleted and are back: hidden, unless they fit. */
  private back = NONE
  /** Whether the filters stood when this window first asked: what they hide is stored. Of later ones it may not be yet. */
  private isOpening = true
  /** Whether that has been asked for these conditions. */
  private isLookedUp = false
  /** Whether the rows are those that the conditions have decided about. */
  private isDecided = false
  /** Whether they are those of an earlier filter, of which some may fit by now. */
  private isBack = false
  /** The rules of conditional formatting by which the rows were read. */
  private cond: unknown
  private last = -1
  /** The test of one row, as the last reading made it: that takes long in a long list. */
  private keeps: ((r: number) => boolean) | null = null
  private reading: { steps: Steps<void>; dropping: AbortController | null } | null = null
  /** What `store` saw last. */
  private storedAs: { rows: ReadonlySet<number>; conditions: Conditions; hiding: unknown } | null = null
  /**
   * This window has decided for itself about a filter that somebody else has set: it keeps nothing of that in the workbook, and
   * takes over what the other window does.
   */
  private isGuess = false
  /** What was kept in the workbook when this window last looked. */
  private heard: unknown
  /** Moves that were followed before their change was complete. */
  private readonly ahead = new Set<string>()

  constructor(sheet: Sheet, calc: Evaluator) {
    this.sheet = sheet
    this.calc = calc
  }

  /** What the user does not see of the list. */
  get unseen(): ReadonlySet<number> {
    const { sheet, rows, standing } = this
    if (!this.isSpared || standing === null) return withTotals(sheet, rows)
    // A total that is hidden with its group may be what he stands in.
    return without(withTotals(sheet, without(rows, standing)), standing)
  }

  stand(r: number | null, goesOn: boolean): void {
    this.isSpared &&= goesOn || r === this.standing
    this.standing = r
  }

  /** Takes up what has changed; a reading of the whole list is only begun. */
  follow(): void {
    const { sheet, calc, conditions: before } = this
    const isChanging = !!sheet.map.doc!._transaction
    if (isChanging) this.followMovesSoFar()
    const now = conditionsOf(sheet, calc)
    const { filter, advanced } = now
    const isNew = this.notice(now)
    // In the midst of a change not all values are known.
    if (isChanging && !this.isDeciding) return
    this.conditions = now
    if (!advanced && !hasConditions(filter)) {
      this.isDeciding = true
      this.isGuess = false
      this.isAsked &&= isChanging
      if (isNew) this.changes.take(sheet, calc)
      this.settle(NONE)
      return
    }
    if (isChanging) {
      const { isAsked } = this
      this.readAnew()
      this.finishNow()
      this.isAsked = isAsked
      this.isDecided = false
      this.isDeciding = true
      return
    }
    this.bringBack(now)
    this.takeBack(now)
    this.adopt(now)
    const changed = this.changes.take(sheet, calc)
    const byColor = Object.values(filter?.rules ?? {}).some(rule => rule.kind === 'color')
    const cond = (byColor || hasCondFormats(sheet)) && sheet.field('cond')
    const isSame = filter === before?.filter && advanced === before?.advanced && cond === this.cond
    this.cond = cond
    if (!changed || !isSame || isNew || this.isBack || (this.isDeciding && !this.reading)) this.readAnew()
    else if (!changed.length) return
    // A conditional colour or number format may depend on any cell.
    else if (cond || (advanced && changed.some(part => overlaps(part, advanced.range)))) this.readAnew()
    else if (filter) this.followList(filter, changed)
  }

  /** Whether the filters have other conditions than before. */
  private notice(now: Conditions): boolean {
    const { conditions: before } = this
    if (before && decideAlike(before, now)) return false
    this.isOpening = !before
    this.isOthers = !!before && isSetElsewhere(this.sheet, before, now)
    if (this.isOthers) this.heard = undefined
    if (before && this.isDecided) this.earlier.keep(before, { rows: this.rows, fitting: this.fitting })
    this.conditions = now
    this.isDecided = false
    this.isDeciding = true
    this.isLookedUp = false
    return true
  }

  /**
   * A filter that an undo brings back hides what it did before. So does one that somebody else brings back, as long as nothing
   * has changed in its columns: it may be a new one.
   */
  private bringBack(now: Conditions): void {
    if (!this.isDeciding || this.isAsked || this.isLookedUp) return
    this.isLookedUp = true
    const hidden = this.earlier.hiddenBy(now)
    if (!hidden || (this.isOthers && this.hasChanged(now))) return
    this.spare()
    Object.assign(this, hidden)
    this.isGuess = false
    this.isDeciding = false
    this.isDecided = true
    this.isBack = true
  }

  private takeBack(now: Conditions): void {
    const back = [...this.back].filter(r => isAmong(now, r))
    this.back = NONE
    if (!back.length || this.isDeciding) return
    this.rows = new Set([...this.rows, ...back])
    this.isBack = true
  }

  /**
   * Another window has kept what these filters hide: so it is here too. Where somebody inserted, deleted or wrote at the moment at
   * which they were set, each window would decide about other rows.
   */
  private adopt(now: Conditions): void {
    const { sheet, heard, isAsked } = this
    const hiding = sheet.field('hiding')
    this.heard = hiding
    if (hiding === heard || this.isOpening || isAsked || !isWrittenElsewhere(sheet, 'hiding')) return
    const rows = storedRows(sheet, now)
    if (!rows || (!this.isDeciding && sameRows(rows, this.rows))) return
    this.spare()
    this.rows = rows
    this.isGuess = false
    this.isDeciding = false
    this.isDecided = true
    this.isBack = true
  }

  private hasChanged({ filter, advanced }: Conditions): boolean {
    const changed = this.changes.take(this.sheet, this.calc)
    const columns = conditionColumns(filter).map(c => ({ ...filter!.range, left: c, right: c }))
    const read = advanced ? [...columns, advanced.range] : columns
    return !changed || changed.some(part => read.some(range => overlaps(part, range)))
  }

  /** The filters decide about all rows again when they are next asked. */
  decideAnew(): void {
    this.isDeciding = true
    this.isAsked = true
    this.isOthers = false
    this.reading?.dropping?.abort()
    this.reading = null
  }

  /** The hidden rows stand elsewhere. */
  followMove(move: Move): void {
    if ('by' in move && this.ahead.delete(nameOfMove(move as LoggedMove))) return
    this.moveAlong(move)
  }

  private moveAlong(move: Move): void {
    this.earlier.follow(move)
    const { conditions } = this
    if (!conditions) return
    if (this.isDecided) this.gone.note(move, this.rows)
    this.rows = moveRows(this.rows, conditions, move)
    this.fitting = moveRows(this.fitting, conditions, move)
    this.conditions = moveConditions(conditions, move)
    // A sort may take a record out of a filter that ends before its list does.
    if (move.kind === 'order') this.rows = new Set([...this.rows].filter(r => isAmong(this.conditions!, r)))
    const back = this.isDecided ? this.gone.hiddenAgain(move) : []
    this.back = new Set([...moveRows(this.back, conditions, move), ...back])
    if (this.reading) this.readAnew()
  }

  /** Those of a change that is not complete: others hear of them at its end. */
  private followMovesSoFar(): void {
    const doc = this.sheet.map.doc!
    for (const logged of movesInWork(doc, this.sheet.id)) {
      const move = { ...logged, ...seenHere(doc) }
      if (this.ahead.has(nameOfMove(move))) continue
      this.ahead.add(nameOfMove(move))
      this.moveAlong(move)
    }
  }

  /** Of the rows that a reading has found, those that the filters hid before. */
  stillHidden(found: ReadonlySet<number>): ReadonlySet<number> {
    const { sheet, calc } = this
    const now = conditionsOf(sheet, calc)
    if (!sheet.map.doc!._transaction) {
      this.notice(now)
      this.bringBack(now)
      this.takeBack(now)
      this.adopt(now)
    }
    const isSame = !!this.conditions && decideAlike(this.conditions, now)
    if (!this.isDeciding && isSame) return this.stillUnfit(found)
    return this.storedRows(now) ?? found
  }

  private storedRows(conditions: Conditions): ReadonlySet<number> | null {
    return this.isOpening && !this.isAsked ? storedRows(this.sheet, conditions) : null
  }

  /** The hidden rows without those that fit by now: the same set where there are none. */
  private stillUnfit(found: ReadonlySet<number>): ReadonlySet<number> {
    const { rows, fitting } = this
    const left = [...rows].filter(r => found.has(r) || fitting.has(r))
    return left.length < rows.size ? new Set(left) : rows
  }

  /**
   * Keeps what the filters hide in the workbook. What others have written there stays, unless something has changed here since.
   * False while a long list is being read.
   */
  store(book: Workbook, isUrgent: boolean): boolean {
    const { sheet } = this
    this.follow()
    if (isUrgent) this.finishNow()
    if (this.reading) {
      this.goOnInSlices()
      if (this.reading) return false
    }
    if (this.isGuess) return true
    const { rows, conditions, storedAs } = this
    const now = sheet.field('hiding')
    const isSame = rows === storedAs?.rows && decideAlike(conditions!, storedAs.conditions)
    if (isSame && (now === storedAs.hiding || (now && isWrittenElsewhere(sheet, 'hiding')))) return true
    const hiding = hidingOf(conditions!, rows)
    if (!sameValue(hiding, now ?? null)) book.ydoc.transact(() => book.setSheet(sheet.id, { hiding }), NOTING)
    this.storedAs = { rows, conditions: conditions!, hiding: sheet.field('hiding') }
    return true
  }

  private followList(filter: SheetFilter, changed: readonly CellRange[]): void {
    const { sheet, calc } = this
    const { range } = filter
    const last = lastRow(sheet, range)
    const rowsOf = (top: number, bottom: number) => ({
      top: Math.max(top, range.top + 1),
      bottom,
      left: 0,
      right: 0,
    })
    const parts = changed
      .filter(part => conditionColumns(filter).some(c => overlaps(part, { ...range, left: c, right: c })))
      .map(part => rowsOf(part.top, Math.min(part.bottom, last)))
    // A filter over whole columns ends where the sheet does.
    if (last !== this.last) parts.push(rowsOf(Math.min(last, this.last) + 1, Math.max(last, this.last)))
    if (!parts.length) return
    const count = parts.reduce((rows, part) => rows + Math.max(0, cellCount(part)), 0)
    if (this.reading || sheet.field('advFilter') || comparesRows(filter) || count > MOST_CHANGES) {
      this.readAnew()
      return
    }
    this.last = last
    const keeps = (this.keeps ??= finish(keepsRow(sheet, calc, filter)))
    let next: Set<number> | undefined
    for (const { top, bottom } of parts) {
      for (let r = top; r <= bottom; r++) {
        if (!(next ?? this.rows).has(r) || (r <= last && !keeps(r))) continue
        next ??= new Set(this.rows)
        next.delete(r)
      }
    }
    this.rows = next ?? this.rows
  }

  private readAnew(): void {
    const { sheet } = this
    const range = sheet.field('filter')?.range
    this.reading?.dropping?.abort()
    this.reading = { steps: this.readRows(), dropping: null }
    this.last = range ? lastRow(sheet, range) : -1
    this.keeps = null
  }

  finishNow(): void {
    if (this.reading) finish(this.reading.steps)
  }

  goOnInSlices(): void {
    const { reading } = this
    if (!reading || reading.dropping || runSlice(reading.steps)) return
    reading.dropping = new AbortController()
    void inSlices(reading.steps, reading.dropping.signal)
  }

  /** What was read holds from its last step on, whoever takes that. */
  private *readRows(): Steps<void> {
    const { hidden: found, keeps } = yield* filterSteps(this.sheet, this.calc)
    this.keeps = keeps
    const stored = this.isDeciding ? this.storedRows(this.conditions!) : null
    if (stored) this.fitting = new Set([...stored].filter(r => !found.has(r)))
    else if (this.isDeciding) this.fitting = NONE
    const rows = stored ?? (this.isDeciding ? found : this.stillUnfit(found))
    if (this.isDeciding) {
      this.isGuess = this.isOthers && !stored
      this.spare()
      this.gone.forget()
    }
    this.isDeciding = false
    this.isAsked = false
    this.isDecided = true
    this.isBack = false
    this.settle(rows)
    if (stored)
      this.storedAs = { rows: this.rows, conditions: this.conditions!, hiding: this.sheet.field('hiding') }
  }

  /** Before others hide it, the row in which the user stands. */
  private spare(): void {
    const { standing } = this
    this.isSpared = this.isOthers && standing !== null && !this.unseen.has(standing)
  }

  private settle(rows: ReadonlySet<number>): void {
    const wasAwaited = !!this.reading?.dropping
    this.reading?.dropping?.abort()
    this.reading = null
    if (!sameRows(rows, this.rows)) this.rows = rows
    if (wasAwaited) for (const tell of this.waiting) queueMicrotask(tell)
  }
}

/** Whether another device wrote what is new in the filters. */
const isSetElsewhere = (sheet: Sheet, before: Conditions, now: Conditions): boolean =>
  (now.filter !== before.filter && isWrittenElsewhere(sheet, 'filter')) ||
  (now.advanced !== before.advanced && isWrittenElsewhere(sheet, 'advFilter'))

const isWrittenElsewhere = ({ map }: Sheet, field: keyof SheetFields): boolean =>
  map._map.get(field)?.id.client !== map.doc!.clientID

const shorter = new WeakMap<ReadonlySet<number>, { row: number; rows: ReadonlySet<number> }>()

/** The same set each time. */
function without(rows: ReadonlySet<number>, row: number): ReadonlySet<number> {
  if (!rows.has(row)) return rows
  const known = shorter.get(rows)
  if (known?.row === row) return known.rows
  const rest = new Set(rows)
  rest.delete(row)
  shorter.set(rows, { row, rows: rest })
  return rest
}

function sameRows(a: ReadonlySet<number>, b: ReadonlySet<number>): boolean {
  if (a.size !== b.size) return false
  for (const r of a) if (!b.has(r)) return false
  return true
}

const cache = new WeakMap<Evaluator, WeakMap<Sheet, FilteredRows>>()

const knownOf = (sheet: Sheet, calc: Evaluator): FilteredRows | undefined => cache.get(calc)?.get(sheet)

function filteredRowsOf(sheet: Sheet, calc: Evaluator): FilteredRows {
  if (!cache.has(calc)) cache.set(calc, new WeakMap())
  const known = knownOf(sheet, calc) ?? new FilteredRows(sheet, calc)
  cache.get(calc)!.set(sheet, known)
  return known
}

function followed(sheet: Sheet, calc: Evaluator): FilteredRows {
  const known = filteredRowsOf(sheet, calc)
  known.follow()
  return known
}

/**
 * Rows under a filter's titles that the advanced filter or the AutoFilter hides: the same set until they change. The filters
 * decide when they are set, changed or applied again. What they leave in sight stays there until then, whatever becomes of it
 * and wherever it is moved, also when the workbook is opened anew; hidden rows appear once they fit.
 */
export function filteredRows(sheet: Sheet, calc: Evaluator): ReadonlySet<number> {
  const known = followed(sheet, calc)
  known.finishNow()
  return known.unseen
}

/** The same for drawing. While a long list is being read it gives the former rows, and calls `onReady` afterwards. */
export function filteredRowsSoon(sheet: Sheet, calc: Evaluator, onReady: () => void): ReadonlySet<number> {
  const known = followed(sheet, calc)
  known.waiting.add(onReady)
  known.goOnInSlices()
  return known.unseen
}

/** The same for formulas, which read the list by themselves: `found` are the rows that do not fit. */
export const stillHidden = (sheet: Sheet, calc: Evaluator, found: ReadonlySet<number>) =>
  withTotals(sheet, filteredRowsOf(sheet, calc).stillHidden(found))

/**
 * Tells in which row the user stands, null when he has left the sheet. `goesOn`: the row itself has moved, or his keys lead him
 * on as he knew the list.
 */
export const standIn = (sheet: Sheet, calc: Evaluator, r: number | null, goesOn = false): void =>
  filteredRowsOf(sheet, calc).stand(r, goesOn)

export const reapplyFilters = (sheet: Sheet, calc: Evaluator): void =>
  filteredRowsOf(sheet, calc).decideAnew()

/**
 * Keeps in the workbook what its filters hide, for whoever opens it next. False when that has to be asked again, as a long
 * list is still being read; with `isUrgent` it is read to its end.
 */
export const storeFilteredRows = (book: Workbook, calc: Evaluator, isUrgent = false): boolean =>
  book.sheets().every(sheet => knownOf(sheet, calc)?.store(book, isUrgent) ?? true)

/** Called for every move, before anybody asks again. */
export const moveFilteredRows = (sheet: Sheet, calc: Evaluator, move: Move): void =>
  knownOf(sheet, calc)?.followMove(move)

// The controller of one workbook on screen: what is shown, and the ways in which tools change it.
// Everything is read live. Components subscribe to what they show, so that a key draws only what it changed.

import type * as Y from 'yjs'
import type { Session } from '../../../../bridge'
import { trWith } from '../../i18n'
import type { DocStore } from '../../lib/docStore'
import type { DocumentSeed } from '../../lib/documentSeed'
import type { Drafts } from '../../lib/drafts'
import { painted } from '../../lib/painted'
import type { Watch } from '../../lib/warmWorker'
import type { Dialogs, ShowToast, ToastAction } from '../../ui'
import type { DocumentFile } from '../../ui/documentFile'
import { Calc } from '../calc'
import type { GridHandle, ScrollPosition, SheetSelection } from '../grid/props'
import { inRange } from '../model/address'
import type { Clip } from '../model/clipboard'
import { asItStands, isSpent } from '../model/copiedCells'
import { newId } from '../model/ids'
import { filteredRows, filteredRowsSoon } from '../model/lists/filteredRows'
import { followTitles, tableTitles } from '../model/lists/titles'
import type { CellPosition, CellRange, SheetMacroStep } from '../model/records'
import { finish, inSlices, runSlice, type Steps } from '../model/slices'
import { moveLog } from '../model/together/moves'
import { OUT_OF_MEMORY, OutOfMemory, ROWS_THAT_FIT } from '../model/undo/memory'
import { type Sheet, sheetInFront, type Workbook } from '../model/workbook'
import { followWidths } from './columnWidths'
import type { SheetCommands } from './contract'
import { type CellEdit, Editing } from './editing'
import type { Hosted, SheetLists, SheetMenuItem } from './entries'
import { EntryRun } from './entryRun'
import { Focus } from './focus'
import { buildCommands, type Need } from './gate'
import { InSight } from './inSight'
import { PendingSteps } from './pendingSteps'
import { Protection } from './protection'
import { RecordInWork } from './recordInWork'
import { cellSelection, isOneCell, nearestInSight, rangeSelection, rangesOf } from './selection'
import { SheetPlaces } from './sheetPlaces'

/** What the screen around the workbook provides. */
export interface ScreenServices {
  session: Session
  store: DocStore
  docId: string
  dialogs: Dialogs
  toast: ShowToast
  title: () => string
  online: () => boolean
  file: DocumentFile
  drafts: Drafts
  /** True once all changes are in the account; false when they cannot get there now. */
  saved: () => Promise<boolean>
  /** Opens another workbook in this window. */
  onOpen: (id: string, seed?: DocumentSeed) => void
  /** Builds the screen anew over the same workbook. */
  onRestored: () => void
}

export interface ScreenState {
  sheetId: string
  sel: SheetSelection
  edit: CellEdit | null
  zoom: number
  showFormulas: boolean
  formulaBar: boolean
  viewMode: string
  /** The cells copied last in this window. */
  clip: Clip | null
  /** Its items are about the selected cells, or about the whole sheet. */
  menu: { x: number; y: number; items: readonly SheetMenuItem[]; about: 'cells' | 'sheet' } | null
  /** Open dialogs and panes; `turn` tells one opening from the next. */
  slots: Readonly<Record<string, { hosted: Hosted<any>; args: unknown; turn: number } | undefined>>
  /** How many pieces of long work are under way. */
  busy: number
  /** How much is done of one that can be given up, in whole per cent. */
  progress: { percent: number; cancel: () => void } | null
}

/** How often long reading begins anew because others write meanwhile, before it leaves them no turn for so many ms. */
const MOST_READINGS = 3
const LAST_READING = 15_000
/** What takes no longer is done at once: others who move rows meanwhile would stop it. In milliseconds. */
const FIRST_READING = 50

/** From this many cells on, a write takes long enough for the waiting sign. */
const LARGE = 30_000

export class SheetController {
  readonly id = newId()
  readonly calc: Calc
  readonly cmd: SheetCommands
  readonly protection = new Protection(this)
  readonly editing = new Editing(this)
  readonly focus = new Focus(this)
  readonly record = new RecordInWork(this)
  readonly run = new EntryRun(this)
  readonly inSight = new InSight(this)
  readonly pendingSteps = new PendingSteps(this)
  /** The main pane, and the element that holds all panes, while they are on screen. */
  grid: GridHandle | null = null
  area: HTMLElement | null = null
  /** Counts the changes of the workbook. */
  version = 0
  /** When this window last changed the workbook; 0 when it has not. */
  changedAt = 0
  /** Counts the changes of anything. */
  revision = 0
  closed = false
  state: Readonly<ScreenState>
  readonly #listeners = new Set<() => void>()
  readonly #cleanups: ((() => void) | undefined)[] = []
  #sheet: Sheet
  #name: string // of the sheet shown, also when it is gone
  readonly #places: SheetPlaces
  #notifying = false
  #depth = 0

  constructor(
    readonly book: Workbook,
    readonly screen: ScreenServices,
    readonly lists: SheetLists,
  ) {
    this.calc = new Calc(book)
    this.#places = new SheetPlaces(book)
    this.#sheet = sheetInFront(book)
    this.#name = this.#sheet.name
    this.state = {
      sheetId: this.#sheet.id,
      sel: cellSelection(this.#sheet, 0, 0),
      edit: null,
      zoom: this.#sheet.field('zoom') ?? 1,
      showFormulas: false,
      formulaBar: true,
      viewMode: 'normal',
      clip: null,
      menu: null,
      slots: {},
      busy: 0,
      progress: null,
    }
    this.cmd = buildCommands(this, lists.commands)
    book.guard = this.protection.guard
    book.ydoc.on('update', this.#onUpdate)
    this.#cleanups = lists.onOpen.map(listener => listener(this))
  }

  close(): void {
    this.closed = true
    for (const cleanup of this.#cleanups) cleanup?.()
    this.book.ydoc.off('update', this.#onUpdate)
    this.book.guard = null
    this.calc.close()
  }

  // Reading

  get sheet(): Sheet {
    return this.#sheet
  }

  get sel(): SheetSelection {
    return this.state.sel
  }

  /** What was copied or cut here, as it stands by now. */
  get clip(): Clip | null {
    const { clip } = this.state
    return clip && !isSpent(clip) ? asItStands(clip) : null
  }

  /** The rows that the filters of the sheet shown hide, for drawing: of a long list they may come a moment late. */
  get filtered(): ReadonlySet<number> {
    return filteredRowsSoon(this.sheet, this.calc, this.#onFiltered)
  }

  /** The same as they are now, for commands. */
  filteredOf(sheet: Sheet = this.sheet): ReadonlySet<number> {
    return filteredRows(sheet, this.calc)
  }

  #onFiltered = (): void => this.notify()

  /** Whether the view in use covers the grid's panes. */
  get covered(): boolean {
    return this.lists.views.some(({ mode, Cover }) => Cover && mode === this.state.viewMode)
  }

  get dialogs(): Dialogs {
    return this.screen.dialogs
  }

  toast(text: string, action?: ToastAction): void {
    this.screen.toast(text, action)
  }

  // Telling

  subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  set(patch: Partial<ScreenState>): void {
    this.state = { ...this.state, ...patch }
    this.notify()
  }

  /** Subscribers hear once of all that one key or one command changed. */
  notify(): void {
    this.revision++
    if (this.#notifying) return
    this.#notifying = true
    queueMicrotask(() => {
      this.#notifying = false
      if (!this.closed) for (const listener of [...this.#listeners]) listener()
    })
  }

  /** Results have changed although the workbook has not, as after a calculation. */
  refresh(): void {
    this.version++
    this.notify()
  }

  #onUpdate = (
    _update?: unknown,
    _origin?: unknown,
    _doc?: unknown,
    transaction?: { local: boolean },
  ): void => {
    if (transaction?.local) this.changedAt = Date.now()
    this.inSight.look(!!transaction?.local)
    const sheet = this.book.sheet(this.state.sheetId)
    const successor = sheet ? null : this.book.sheetByName(this.#name)
    if (!sheet) this.#closeDialogs()
    if (sheet && !sheet.field('hidden')) this.#sheet = sheet
    else if (successor && !successor.field('hidden')) this.#switchTo(successor)
    else if (this.book.sheets().length) this.#switchTo(this.#places.latest() ?? sheetInFront(this.book))
    else return // the screen ends this controller
    this.#name = this.#sheet.name
    this.refresh()
  }

  // Selecting

  select(sel: SheetSelection, reveal = true): void {
    const before = this.sel.active
    this.set({ sel })
    this.run.enter(before)
    this.inSight.enter()
    this.record.enter()
    if (reveal) this.reveal(sel.active.r, sel.active.c)
    for (const listener of this.lists.onSelect) listener(this)
  }

  /** The cell, or the merged area that holds it. */
  selectCell(r: number, c: number): void {
    this.select(cellSelection(this.sheet, r, c))
  }

  /** Of several cells, the first that can be seen is the active one: what is typed next goes there. */
  /** `areas` are others that are selected with it. */
  selectRange(range: CellRange, areas: readonly CellRange[] = []): void {
    const sel = { ...rangeSelection(range), ...(areas.length && { areas: [...areas] }) }
    const first = isOneCell(this.sheet, range) ? sel.active : nearestInSight(this, sel.active)
    this.select(inRange(range, first.r, first.c) ? { ...sel, active: first } : sel)
  }

  /** The cell that the grid scrolls to when it is drawn next: by then it knows the sheet, its sizes and the zoom. */
  revealing: (CellPosition & { end?: CellPosition }) | null = null

  /** `end`: the last cell of what is to be seen with it, as far as there is room. */
  reveal(r: number, c: number, end?: CellPosition): void {
    this.revealing = { r, c, end }
    this.notify()
  }

  /** Commits an open edit first. A hidden sheet is not shown. */
  showSheet(id: string): boolean {
    if (id === this.state.sheetId) return true
    const sheet = this.book.sheet(id)
    if (!sheet || sheet.field('hidden') || !this.editing.commit('none')) return false
    this.#switchTo(sheet)
    this.returnFocus()
    return true
  }

  /** Shows it while the edit goes on: its cells can be pointed at. */
  visitSheet(id: string): void {
    const sheet = this.book.sheet(id)
    if (sheet && sheet !== this.sheet && !sheet.field('hidden')) this.#switchTo(sheet)
  }

  goTo(sheetId: string, r: number, c: number): void {
    if (this.editing.commit('none') && this.showSheet(sheetId)) this.selectCell(r, c)
  }

  /** The scroll position that the grid takes when it draws another sheet next. */
  scrolling: ScrollPosition | null = null

  #switchTo(sheet: Sheet): void {
    const { zoom, sel } = this.state
    const { x, y } = this.scrolling ?? this.grid?.scrollPos() ?? { x: 0, y: 0 }
    this.#places.keep(this.#sheet.id, { name: this.#name, sel, zoom, scroll: { x: x / zoom, y: y / zoom } })
    const place = this.#places.on(sheet, zoom)
    this.#sheet = sheet
    this.#name = sheet.name
    this.scrolling = { x: place.scroll.x * place.zoom, y: place.scroll.y * place.zoom }
    this.set({ sheetId: sheet.id, zoom: place.zoom })
    // Another device may have merged the cell with others meanwhile.
    const { active } = place.sel
    const covered = sheet.mergeAt(active.r, active.c)
    this.select(covered ? cellSelection(sheet, active.r, active.c) : place.sel, false)
  }

  /** Goes on where the controller before it was, in the same workbook. */
  resume(before: SheetController): void {
    this.#places.keepAll(before.#places)
    const { sel, zoom } = before.state
    if (before.sheet.id !== this.#sheet.id) this.#switchTo(before.sheet)
    this.set({ zoom })
    this.select(sel)
  }

  /** Into the workbook, for its file: no step of anyone's. */
  keepLooks(): void {
    this.#places.writeLooks(this.#sheet, this.state.zoom)
  }

  /** Changes the selection of a sheet, also of one that is not shown. */
  moveSelection(sheet: Sheet, change: (sel: SheetSelection) => SheetSelection): void {
    if (sheet === this.sheet) this.set({ sel: change(this.sel) })
    else this.#places.moveSelection(sheet, change)
  }

  // Changing the workbook

  /** One undo step, if protection permits it; otherwise the user is told and nothing is returned. */
  apply<T>(need: Need, change: () => T, sheet: Sheet = this.sheet): T | undefined {
    if (this.closed || !this.protection.permits(need, sheet)) return
    if (this.#depth) return this.#within(change)
    const { undo } = this.book
    const { captureTimeout } = undo
    undo.stopCapturing()
    undo.captureTimeout = Number.POSITIVE_INFINITY
    this.#depth++
    const widths = followWidths(this)
    const titles = tableTitles(this.book)
    try {
      const result = change()
      if (!undo.isReplay) undo.completing(() => followTitles(this.book, titles))
      widths.grow()
      return result
    } catch (error) {
      this.#tellFull(error)
    } finally {
      widths.stop()
      this.#depth--
      undo.captureTimeout = captureTimeout
      undo.stopCapturing()
    }
  }

  /** A command of a larger step, such as a macro, is over before the next one begins. */
  #within<T>(change: () => T): T {
    this.#depth++
    try {
      return change()
    } finally {
      this.#depth--
    }
  }

  #tellFull(error: unknown): void {
    if (!(error instanceof OutOfMemory)) throw error
    const { rows } = error
    void this.dialogs.info('Gridmont', rows ? trWith(ROWS_THAT_FIT, rows) : OUT_OF_MEMORY)
  }

  /**
   * The way of every step that may write many cells: `read` works out what goes where, while a bar tells how far that is and
   * the step can be given up. Then `write` makes one undo step of it.
   */
  applyPlanned<T>(
    need: Need,
    read: () => Steps<T>,
    write: (plan: T) => unknown,
    sheet: Sheet = this.sheet,
  ): unknown {
    try {
      return this.afterReading(read, plan => this.apply(need, () => write(plan), sheet))
    } catch (error) {
      // A step around it gives up as a whole.
      if (this.#depth) throw error
      this.#tellFull(error)
    }
  }

  /** As `apply`; a change of about `size` cells that will hold the page up is made once the waiting sign is seen. */
  applyLarge<T>(need: Need, size: number, change: () => T): T | undefined | Promise<T | undefined> {
    return this.behindSign(size, () => this.apply(need, change))
  }

  behindSign<T>(size: number, work: () => T): T | Promise<T> {
    // A step that is under way, such as a macro, cannot wait.
    if (size < LARGE || this.#depth) return work()
    const end = this.pendingSteps.begin()
    const begin = () => {
      try {
        return work()
      } finally {
        end(true)
      }
    }
    return this.whileBusy(painted().then(begin))
  }

  /**
   * Hands the result of long reading to `then`: at once when it is short, otherwise after slices between which the page
   * goes on. When cells change meanwhile, it is read again. What others move waits for it (`PendingSteps`). Where its user moved
   * something himself, or its sheet is gone, nothing is where it was asked about: he is told that nothing was done.
   */
  afterReading<T>(read: () => Steps<T>, then: (result: T) => unknown): unknown {
    let steps = read()
    const done = this.#depth > 1 ? { value: finish(steps) } : runSlice(steps, undefined, FIRST_READING)
    if (done) return then(done.value)
    let reading = new AbortController()
    let isCancelled = false
    let hasMoved = false
    let isDone = false
    const end = this.pendingSteps.begin()
    const isOver = () => isCancelled || hasMoved
    const cancel = () => {
      isCancelled = true
      reading.abort()
    }
    const tell = (done: number) => this.#tellProgress(done, cancel)
    const { book, sheet } = this
    const { ydoc } = book
    const onUpdate = (_update: Uint8Array, _origin: unknown, _doc: unknown, { changed }: Y.Transaction) => {
      hasMoved ||= changed.has(moveLog(ydoc) as never) || book.sheet(sheet.id) !== sheet
      reading.abort()
    }
    const readOn = async () => {
      try {
        await painted()
        for (let readings = 0; !isOver(); readings++) {
          // Where others write all the time, the last reading leaves them no turn.
          const isLast = readings === MOST_READINGS
          const result = isLast
            ? runSlice(steps, undefined, LAST_READING)?.value
            : await inSlices(steps, reading.signal, tell)
          if (isLast && result === undefined) break
          // What follows is written in one go, and can no longer be given up.
          const wasTold = this.#endProgress(cancel)
          if (wasTold && !reading.signal.aborted) await painted()
          if (!reading.signal.aborted) {
            const answer = then(result as T)
            isDone = true
            return answer
          }
          reading = new AbortController()
          steps = read()
        }
        if (isCancelled) return
        this.toast('تغيّر المصنف في أثناء ذلك، فلم تُنفَّذ الخطوة. حاول مرة أخرى.')
      } finally {
        ydoc.off('update', onUpdate)
        end(isDone)
      }
    }
    ydoc.on('update', onUpdate)
    return this.whileBusy(readOn().catch(error => this.#tellFull(error)))
  }

  /** Of two long pieces of work, the bar is that of the first one. */
  #tellProgress(done: number, cancel: () => void): void {
    const { progress } = this.state
    const percent = Math.floor(100 * done)
    if (!progress || (progress.cancel === cancel && progress.percent !== percent))
      this.set({ progress: { percent, cancel } })
  }

  #endProgress(cancel: () => void): boolean {
    const isOwn = this.state.progress?.cancel === cancel
    if (isOwn) this.set({ progress: null })
    return isOwn
  }

  /** For work outside the page: it has the bar and Cancel as long as it lasts. */
  async whileWatched<T>(work: (watch: Watch) => Promise<T>): Promise<T> {
    const ending = new AbortController()
    const cancel = () => ending.abort()
    const tell = (done: number) => this.#tellProgress(done, cancel)
    tell(0)
    try {
      return await work({ tell, signal: ending.signal })
    } finally {
      this.#endProgress(cancel)
    }
  }

  async whileBusy<T>(work: Promise<T>): Promise<T> {
    this.set({ busy: this.state.busy + 1 })
    try {
      return await work
    } finally {
      this.set({ busy: this.state.busy - 1 })
    }
  }

  /** Tells of something that the user did to the range; without one, to each selected area. */
  recordStep(step: SheetMacroStep, range?: CellRange): void {
    const [main, ...areas] = rangesOf(this.sel)
    // A macro ends where its last step was.
    for (const each of range ? [range] : [...areas, main])
      for (const listener of this.lists.onStep) listener(this, step, each)
  }

  // Dialogs, panes and menus

  show<Args>(hosted: Hosted<Args>, args: Args): void
  show(hosted: Hosted): void
  show(hosted: Hosted<any>, args?: unknown): void {
    this.set({ slots: { ...this.state.slots, [hosted.slot]: { hosted, args, turn: this.revision } } })
  }

  hide({ slot }: Pick<Hosted, 'slot'>): void {
    this.set({ slots: { ...this.state.slots, [slot]: undefined } })
    this.returnFocus()
  }

  /** What they would write would go to another sheet than the one over which they were opened. */
  #closeDialogs(): void {
    for (const open of Object.values(this.state.slots))
      if (open && open.hosted.slot !== 'side') this.hide(open.hosted)
  }

  isShown(hosted: Hosted<any>): boolean {
    return this.state.slots[hosted.slot]?.hosted === hosted
  }

  openMenu(x: number, y: number, items: readonly SheetMenuItem[], about: 'cells' | 'sheet' = 'cells'): void {
    this.set({ menu: { x, y, items, about } })
  }

  /** Gives the keyboard to the grid, or to the open edit. */
  focusGrid(): void {
    this.focus.take()
  }

  /** The same, unless the user is in a dialog, a pane or a menu. */
  returnFocus(): void {
    this.focus.takeBack()
  }

  returnFocusAfter<Result>(work: Promise<Result>): Promise<Result> {
    return this.focus.takeBackAfter(work)
  }
}

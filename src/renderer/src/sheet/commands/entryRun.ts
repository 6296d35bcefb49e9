// Entries made one after another, whether typed, ticked or pasted, and often from paper. Each is meant for the cell that stood next
// when the user began, in whichever direction his keys lead: what others sort, filter, insert, move or delete between two of them
// leads none astray.

import { key, unkey } from '../model/address'
import { type CellPosition, MAX_COLS, MAX_ROWS } from '../model/records'
import { filledIn } from '../model/regions'
import { type Axis, shiftIn, shiftIndex } from '../model/shift'
import type { FollowCut } from '../model/together/cutBlocks'
import { lineNamed, partOf } from '../model/together/lines'
import { forward, type Move, NO_MOVE } from '../model/together/moves'
import type { DeletedLine } from '../model/undo/deletedLine'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { areaAt, type KeyMove, sightOf } from './selection'

/** So long after an entry he is taken to look at the paper, not at the screen, unless he shows that he sees it. In milliseconds. */
const AT_IT = 30_000
/** What has changed on the screen is noticed after this time. In milliseconds. */
const GLANCE = 500
/** Rows and columns that are known ahead, and on the way back, which few people type. */
const REACH = { rows: 500, cols: 100 }
const BACK = 50
/** Of so many that others delete, what stood in them is kept, so that they can come back. */
const MOST_KEPT = 20

/** A row or column as he knows it. */
export interface KnownLine {
  /** Null once it is deleted. */
  at: number | null
  isFilled: boolean
  /** Of one that others have deleted with what was in it; no move where only its cell beside him went. */
  gone?: { move: Move; kept: DeletedLine | null }
}

interface Lines {
  all: KnownLine[]
  /** Where he stands among them. */
  here: number
}

interface Known extends Record<Axis, Lines> {
  sheet: Sheet
  home: KnownLine | null
  /** The last column of the table that he is in. */
  end: KnownLine | null
}

/** A row or column to which he has come, and which others have deleted. */
export interface LostLine {
  axis: Axis
  line: KnownLine
  /** The cell that he meant, as far as it still has a row and a column. */
  at: CellPosition
}

const columnIn = ({ all }: Lines, c: number | null | undefined): KnownLine | null =>
  all.find(({ at }) => at !== null && at === c) ?? null

const lineOf = (axis: Axis, { r, c }: CellPosition): number => (axis === 'rows' ? r : c)

export class EntryRun {
  #latest: { sheet: Sheet; at: number } | null = null
  /** Null while all is as he sees it. */
  #known: Known | null = null
  #home: number | null = null
  /** Among the columns that he knows, the one from which the last key led him. */
  #before = 0
  #isLed = false
  #ledOn: Sheet | null = null
  /** When others last moved something that he knows. */
  #movedAt = 0
  /** Until he has, the cell that is selected first is none that he means. */
  hasChosen = false
  /** Called where the next entry is meant for a record or a column that others have deleted. */
  onGone: (lost: LostLine) => void = () => undefined

  constructor(private readonly ctl: SheetController) {}

  /** Called when an entry is written. */
  type(sheet: Sheet): void {
    this.#latest = { sheet, at: Date.now() }
  }

  isOn({ id }: Pick<Sheet, 'id'>): boolean {
    return this.#latest?.sheet.id === id && Date.now() - this.#latest.at < AT_IT
  }

  /** He points at something or scrolls: from now on, he means the rows and columns that are on the screen. */
  see(): void {
    const known = this.#known
    if (!known || Date.now() - this.#movedAt < GLANCE) return
    this.#home = known.home?.at ?? null
    this.#forget()
  }

  /** Called when a cell is chosen. The run goes on only where Enter or Tab led him, or in the cell `before`, as after a sum. */
  enter(before: CellPosition): void {
    this.hasChosen = true
    const { editing, sheet, sel } = this.ctl
    const isSame = sheet === this.#ledOn && before.r === sel.active.r && before.c === sel.active.c
    if (this.#isLed || editing.edit || isSame) return
    this.#latest = null
    this.#home = null
    this.#forget()
  }

  lead(choose: () => void): void {
    this.#isLed = true
    try {
      choose()
    } finally {
      this.#isLed = false
    }
    this.#ledOn = this.ctl.sheet
    this.#stand()
  }

  /** Keys lead him from cell to cell as he knew them before others changed something, and he may not have looked since. */
  get isLedUnseeing(): boolean {
    return this.#isLed && this.#known?.sheet === this.ctl.sheet
  }

  /** Whether he knew a cell before others changed something: it may be out of sight by now. */
  knows({ r, c }: CellPosition): boolean {
    const { sheet, rows, cols } = this.#known ?? {}
    const isIn = (lines: Lines | undefined, i: number) => !!lines?.all.some(({ at }) => at === i)
    return sheet === this.ctl.sheet && isIn(rows, r) && isIn(cols, c)
  }

  /** The column to which Enter returns: that where the latest run of Tabs began. */
  get home(): number | undefined {
    return (this.#known ? this.#known.home?.at : this.#home) ?? undefined
  }

  set home(c: number | undefined) {
    this.#home = c ?? null
    if (this.#known) this.#known.home = columnIn(this.#known.cols, c)
  }

  /** Tab has led him along a record: Enter returns to its first column, also where others have deleted that. */
  goAlong(from: number, to: number): void {
    if (this.#known?.sheet !== this.ctl.sheet) {
      this.home = Math.min(this.home ?? from, to)
      return
    }
    const { cols, home } = this.#known
    this.#known.home = cols.all[Math.min(home ? cols.all.indexOf(home) : this.#before, cols.here)]
  }

  /**
   * Where a key leads that takes him to the cell `seen` on the screen. `isPastTable` says that he knew no further column of
   * his table; without it that is as he sees it.
   */
  next(move: KeyMove, way: CellPosition, seen: CellPosition): { to: CellPosition; isPastTable?: boolean } {
    const known = this.#known
    if (known?.sheet !== this.ctl.sheet) return { to: seen }
    const { rows, cols, home, end } = known
    const [before, last] = [cols.here, end ? cols.all.indexOf(end) : -1]
    this.#before = before
    const isHome = move === 'enter' && !!home
    if (isHome) cols.here = cols.all.indexOf(home)
    const lost = {
      rows: way.r ? this.#step(rows, way.r) : undefined,
      cols: way.c || isHome ? this.#step(cols, way.c) : undefined,
    }
    const to = {
      r: (way.r ? rows.all[rows.here]?.at : null) ?? seen.r,
      c: (way.c || isHome ? cols.all[cols.here]?.at : null) ?? seen.c,
    }
    const axis = lost.rows ? 'rows' : 'cols'
    const line = lost[axis]
    if (line) this.onGone({ axis, line, at: to })
    return { to, ...(way.c > 0 && before <= last && { isPastTable: cols.here > last }) }
  }

  /** Past those that are deleted. Answers the first of them that was not empty. */
  #step(lines: Lines, by: number): KnownLine | undefined {
    let lost: KnownLine | undefined
    let i = lines.here + by
    for (; lines.all[i]?.at === null; i += by || 1) if (lines.all[i].gone) lost ??= lines.all[i]
    lines.here = i
    return lost
  }

  /** The row or column in which he is, if he knows it from before others changed something. */
  lineHere(axis: Axis): KnownLine | null {
    const lines = this.#known?.[axis]
    return lines?.all[lines.here] ?? null
  }

  /** The same, where others have deleted it. */
  goneHere(axis: Axis): KnownLine | null {
    const line = this.lineHere(axis)
    return line?.at === null ? line : null
  }

  /** Puts him back into a row or column that others have deleted, for his next key. False where he has looked at the screen since. */
  standIn(axis: Axis, line: KnownLine | null): boolean {
    const lines = this.#known?.[axis]
    const here = line?.at === null ? (lines?.all.indexOf(line) ?? -1) : -1
    if (lines && here >= 0) lines.here = here
    return here >= 0
  }

  /** Whether Enter leads from this column to another, where the record was begun. */
  isAlong(line: KnownLine | null): boolean {
    const home = this.#known ? this.#known.home : this.#home
    return home !== null && home !== line
  }

  /** Before changes of others come in. */
  look(): void {
    const { edit } = this.ctl.editing
    const sheet = edit ? this.ctl.book.sheet(edit.sheetId) : this.ctl.sheet
    if (this.#known || !sheet || !(edit || this.isOn(sheet))) return
    const { r, c } = this.#active
    const [rows, cols] = [this.#around(sheet, 'rows'), this.#around(sheet, 'cols')]
    const area = { top: rows.all[0].at!, bottom: rows.all.at(-1)!.at!, left: 0, right: MAX_COLS - 1 }
    const filled = filledIn(sheet, area)
    for (const [i, { all, here }] of [rows, cols].entries()) {
      const full = new Set(filled.map(cell => cell[i]))
      // Where he is at work there will be something.
      for (const line of all) line.isFilled = line === all[here] || full.has(line.at!)
    }
    const end = columnIn(cols, sheet.tableAt(r, c)?.[1].range.right)
    this.#known = { sheet, rows, cols, home: columnIn(cols, this.#home), end }
  }

  /** `keep` answers what stood in the line of a cell that others have just deleted; undefined where this window did it. */
  follow(sheet: Sheet, made: Move, keep: (cell: CellPosition) => DeletedLine | null | undefined): void {
    const known = this.#known
    const { r, c } = this.#active
    const move = made.kind === 'shift' ? shiftIn(made, c, c) : made
    if (known?.sheet !== sheet) {
      const isMoved = sheet === this.ctl.sheet && move.kind === 'shift' && move.axis === 'cols'
      if (isMoved && this.#home !== null) this.#home = shiftIndex(this.#home, move)
      return
    }
    this.#movedAt = Date.now()
    const axis = move.kind === 'shift' ? move.axis : 'rows'
    const placeOf = (at: number) => {
      if (move.kind === 'shift') return shiftIndex(at, move)
      const to = forward(move, key(at, c))
      return to === null ? null : unkey(to)[0]
    }
    for (const line of known[axis].all) {
      const { at, gone } = line
      if (at !== null) {
        line.at = placeOf(at)
        if (line.at !== null || !line.isFilled) continue
        const isMore = this.#kept.length >= MOST_KEPT
        const kept = isMore ? null : keep(axis === 'rows' ? { r: at, c } : { r, c: at })
        const own = move.kind === 'shift' ? partOf(move, each => each === at) : move
        if (kept !== undefined) line.gone = { move: own, kept }
      } else if (gone?.move.kind === 'shift' && move.kind === 'shift') {
        line.at = lineNamed(gone.move, move) ?? null
        if (line.at === null) continue
        gone.kept?.stop()
        line.gone = undefined
      }
    }
  }

  /** Others have cut cells and pasted them elsewhere, or deleted some: a row or column goes with its cell beside him. */
  followCut(place: FollowCut): void {
    const known = this.#known
    if (!known) return
    this.#movedAt = Date.now()
    const { sheet } = known
    const { r, c } = this.#active
    const placeOf = (axis: Axis, at: CellPosition) => {
      const to = place(sheet, at)
      if (to && 'gone' in to) return to.gone === axis ? null : at
      return to?.sheet === sheet ? to.at : at
    }
    for (const axis of ['rows', 'cols'] as const) {
      const active = placeOf(axis, { r, c }) ?? { r, c }
      const isBeside = (to: CellPosition) => (axis === 'rows' ? to.c === active.c : to.r === active.r)
      for (const line of known[axis].all) {
        if (line.at === null) continue
        const to = placeOf(axis, axis === 'rows' ? { r: line.at, c } : { r, c: line.at })
        if (to && isBeside(to)) line.at = lineOf(axis, to)
        if (to) continue
        line.at = null
        if (line.isFilled) line.gone = { move: NO_MOVE, kept: null }
      }
    }
  }

  /** All changes are in. */
  settle(): void {
    const known = this.#known
    // A sheet that others have deleted and brought back is another one by now.
    const sheet = known && this.ctl.book.sheet(known.sheet.id)
    if (!sheet) {
      this.#forget()
      return
    }
    known.sheet = sheet
    const { rows, cols, home } = known
    this.#stand()
    const isSeen = (axis: Axis, lines: Lines) => {
      const seen = this.#around(sheet, axis)
      const isLeft = ({ at, gone }: KnownLine) => at !== null || !!gone
      const sides = ({ all, here }: Lines) => [
        all.slice(here).filter(isLeft),
        all.slice(0, here).filter(isLeft).reverse(),
      ]
      const now = sides(seen)
      return sides(lines).every((side, i) =>
        side.every(({ at }, j) => at !== null && at === (now[i][j]?.at ?? at)),
      )
    }
    if (!isSeen('rows', rows) || !isSeen('cols', cols)) return
    this.#home = home?.at ?? null
    this.#forget()
  }

  get #active(): CellPosition {
    return (this.ctl.editing.edit ?? this.ctl).sel.active
  }

  get #kept(): DeletedLine[] {
    const { rows, cols } = this.#known!
    return [...rows.all, ...cols.all].flatMap(({ gone }) => gone?.kept ?? [])
  }

  #forget(): void {
    if (!this.#known) return
    for (const kept of this.#kept) kept.stop()
    this.#known = null
  }

  /** Finds his place among the lines that he knows. */
  #stand(): void {
    for (const axis of this.#known ? (['rows', 'cols'] as const) : []) {
      const lines = this.#known![axis]
      const here = lines.all.findIndex(({ at }) => at === lineOf(axis, this.#active))
      if (here >= 0) lines.here = here
    }
  }

  /** The rows or columns in sight, with the one that he is in. */
  #around(sheet: Sheet, axis: Axis): Lines {
    const { r, c } = this.#active
    const sight = sightOf(this.ctl, sheet)
    const area = areaAt(sheet, { r, c })
    const isRows = axis === 'rows'
    const isFirst = (at: number) =>
      isRows
        ? sight.r(at) && areaAt(sheet, { r: at, c }).top === at
        : sight.c(at) && areaAt(sheet, { r, c: at }).left === at
    const [first, last, limit] = isRows
      ? [area.top, area.bottom, MAX_ROWS]
      : [area.left, area.right, MAX_COLS]
    const all: KnownLine[] = []
    const add = (from: number, to: number) => {
      for (let at = Math.max(0, from); at < Math.min(to, limit); at++)
        if (isFirst(at)) all.push({ at, isFilled: false })
    }
    const home = isRows ? null : this.#home
    add(Math.min(first - BACK, home ?? first), first)
    const here = all.length
    all.push({ at: first, isFilled: false })
    add(last + 1, last + 1 + REACH[axis])
    return { all, here }
  }
}

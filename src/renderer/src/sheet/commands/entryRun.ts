// Entries typed one after another, often from paper. Each is meant for the cell that stood next when the user began to type:
// what others sort, filter or insert between two of them leads none of them astray.

import { key, unkey } from '../model/address'
import { type CellPosition, MAX_COLS } from '../model/records'
import { filledIn } from '../model/regions'
import { forward, type Move } from '../model/together/moves'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { areaAt, sightOf } from './selection'

/** So long after an entry he is taken to look at the paper, not at the screen. In milliseconds. */
const AT_IT = 30_000
/** Rows that are known ahead. */
const REACH = 500

interface Ahead {
  /** Null once others have deleted it. */
  r: number | null
  isFilled: boolean
}

export class EntryRun {
  #latest: { sheet: Sheet; at: number } | null = null
  /** The rows below the active cell as he knows them; null while they are those that he sees. */
  #ahead: { sheet: Sheet; rows: Ahead[] } | null = null
  /** Called where the next entry is meant for a record that others have deleted. */
  onGone: () => void = () => undefined
  #isLed = false

  constructor(private readonly ctl: SheetController) {}

  /** Called when an entry is written. */
  type(sheet: Sheet): void {
    this.#latest = { sheet, at: Date.now() }
  }

  isOn(sheet: Sheet): boolean {
    return this.#latest?.sheet === sheet && Date.now() - this.#latest.at < AT_IT
  }

  /** Called when a cell is chosen. The run goes on only where Enter or Tab led him. */
  enter(): void {
    if (this.#isLed || this.ctl.editing.edit) return
    this.#latest = null
    this.#ahead = null
  }

  lead(choose: () => void): void {
    this.#isLed = true
    try {
      choose()
    } finally {
      this.#isLed = false
    }
  }

  /** The row of the next cell down, where it is not the one that he sees there. */
  next(): number | undefined {
    const { ctl } = this
    if (this.#ahead?.sheet !== ctl.sheet) return
    const { rows } = this.#ahead
    if (rows[0]?.r === null) this.onGone()
    while (rows[0]?.r === null) rows.shift()
    return rows.shift()?.r ?? undefined
  }

  /** Before changes of others come in. */
  look(): void {
    const { edit } = this.ctl.editing
    const sheet = edit ? this.ctl.book.sheet(edit.sheetId) : this.ctl.sheet
    if (this.#ahead || !sheet || !(edit || this.isOn(sheet))) return
    const below = this.#below(sheet)
    const area = { top: below[0], bottom: below.at(-1)!, left: 0, right: MAX_COLS - 1 }
    const filled = new Set(below.length ? filledIn(sheet, area).map(([r]) => r) : [])
    this.#ahead = { sheet, rows: below.map(r => ({ r, isFilled: filled.has(r) })) }
  }

  follow(sheet: Sheet, move: Move): void {
    if (this.#ahead?.sheet !== sheet) return
    const { c } = this.#active
    this.#ahead.rows = this.#ahead.rows.flatMap(row => {
      const to = row.r === null ? null : forward(move, key(row.r, c))
      const r = to === null ? null : unkey(to)[0]
      return r === null && !row.isFilled ? [] : { ...row, r }
    })
  }

  /** All changes are in. */
  settle(): void {
    if (!this.#ahead) return
    const { sheet, rows } = this.#ahead
    const seen = this.#below(sheet)
    if (rows.every(({ r }, i) => r === (seen[i] ?? r))) this.#ahead = null
  }

  get #active(): CellPosition {
    return (this.ctl.editing.edit ?? this.ctl).sel.active
  }

  #below(sheet: Sheet): number[] {
    const { r, c } = this.#active
    const sight = sightOf(this.ctl, sheet)
    const rows: number[] = []
    const from = areaAt(sheet, { r, c }).bottom + 1
    for (let row = from; row < from + REACH; row++)
      if (sight.r(row) && areaAt(sheet, { r: row, c }).top === row) rows.push(row)
    return rows
  }
}

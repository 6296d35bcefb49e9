// Entries typed one after another, often from paper. Each is meant for the cell that stood next when the user began to type:
// what others sort, filter or insert between two of them leads none of them astray.

import { key, unkey } from '../model/address'
import type { CellPosition } from '../model/records'
import { forward, type Move } from '../model/together/moves'
import type { Sheet } from '../model/workbook'
import type { SheetController } from './controller'
import { areaAt, sightOf } from './selection'

/** So long after an entry he is taken to look at the paper, not at the screen. In milliseconds. */
const AT_IT = 30_000
/** Rows that are known ahead. */
const REACH = 500

export class EntryRun {
  #latest: { sheet: Sheet; at: number } | null = null
  /** The rows below the active cell as he knows them; null while they are those that he sees. */
  #ahead: { sheet: Sheet; rows: number[] } | null = null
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
    return this.#ahead?.sheet === ctl.sheet ? this.#ahead.rows.shift() : undefined
  }

  /** Before changes of others come in. */
  look(): void {
    const { edit } = this.ctl.editing
    const sheet = edit ? this.ctl.book.sheet(edit.sheetId) : this.ctl.sheet
    if (this.#ahead || !sheet || !(edit || this.isOn(sheet))) return
    this.#ahead = { sheet, rows: this.#below(sheet) }
  }

  follow(sheet: Sheet, move: Move): void {
    if (this.#ahead?.sheet !== sheet) return
    const { c } = this.#active
    this.#ahead.rows = this.#ahead.rows.flatMap(r => {
      const to = forward(move, key(r, c))
      return to === null ? [] : unkey(to)[0]
    })
  }

  /** All changes are in. */
  settle(): void {
    if (!this.#ahead) return
    const { sheet, rows } = this.#ahead
    const seen = this.#below(sheet)
    if (rows.every((r, i) => r === (seen[i] ?? r))) this.#ahead = null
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

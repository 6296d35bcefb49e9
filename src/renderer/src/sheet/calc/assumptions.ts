// Assumptions: answers with other values in some cells. What they change is put back afterwards.

import { key, unkey } from '../model/address'
import type { CellValue } from '../model/records'
import type { Sheet } from '../model/workbook'
import { type Entry, FormulaCell, type SheetCells } from './cells'
import type { Engine } from './engine'

/** Values that cells are assumed to hold: by the sheet's id, "!" and the cell's key. */
export type Overrides = ReadonlyMap<string, CellValue>

export const overrideKey = (sheet: Sheet, r: number, c: number): string => `${sheet.id}!${key(r, c)}`

interface Layer {
  overrides: Overrides
  /** What the cells hold without the assumptions. */
  entries: { cells: SheetCells; r: number; c: number; entry: Entry }[]
  /** Results that the assumptions made doubtful. */
  results: Map<FormulaCell, { value: CellValue; block: FormulaCell['block'] }>
}

export class Assumptions {
  private readonly engine: Engine
  private readonly layers: Layer[] = []
  private isRestoring = false

  constructor(engine: Engine) {
    this.engine = engine
  }

  clear(): void {
    this.layers.length = 0
  }

  /** These and no others; they stay until others are set, since one question about them rarely comes alone. */
  set(overrides: Overrides | null): void {
    if (this.layers.length === 1 && this.layers[0].overrides === overrides) return
    while (this.layers.length) this.pop()
    if (overrides) this.push(overrides)
  }

  /** Keeps a result that is about to be forgotten. */
  keep(cell: FormulaCell): void {
    const layer = this.layers.at(-1)
    if (layer && !this.isRestoring && !layer.results.has(cell))
      layer.results.set(cell, { value: cell.value, block: cell.block })
  }

  /** Lays further assumptions over those that hold. */
  push(overrides: Overrides): void {
    const { engine } = this
    const layer: Layer = { overrides, entries: [], results: new Map() }
    this.layers.push(layer)
    for (const [id, value] of overrides) {
      const mark = id.lastIndexOf('!')
      const sheet = engine.book.sheet(id.slice(0, mark))
      if (!sheet) continue
      const cells = engine.cellsOf(sheet)
      const [r, c] = unkey(id.slice(mark + 1))
      const entry = cells.get(r, c)
      layer.entries.push({ cells, r, c, entry })
      if (entry instanceof FormulaCell) {
        engine.forget(entry, [])
        if (entry.block) engine.setBlock(entry, null)
      }
      this.replace(cells, r, c, value ?? undefined)
    }
  }

  pop(): void {
    const { engine } = this
    const { entries, results } = this.layers.at(-1)!
    this.isRestoring = true
    try {
      for (const { cells, r, c, entry } of entries.reverse()) this.replace(cells, r, c, entry)
      for (const [cell, { block }] of results) if (cell.block !== block) engine.setBlock(cell, block)
      for (const [cell, { value }] of results) {
        cell.value = value
        cell.isKnown = true
      }
      for (const { entry } of entries) if (entry instanceof FormulaCell) engine.unsettle(entry)
    } finally {
      this.isRestoring = false
      this.layers.pop()
    }
  }

  private replace(cells: SheetCells, r: number, c: number, entry: Entry): void {
    const lost: FormulaCell[] = []
    cells.set(r, c, entry)
    cells.readers.at(r, c, reader => this.engine.forget(reader, lost))
    this.engine.spread(lost)
  }
}

// Filled formulas: one formula for many cells, whose references count from the first of them.

import { colIndex, colName } from '../model/address'
import { MAX_COLS, MAX_ROWS } from '../model/records'
import { countedFrom, formulaRefs } from '../model/references'

/** One bound of a reference, or the text between two of them. */
type Piece = string | { col: number; row: number; fixedCol: string; fixedRow: string }

const CELLS = /^(.*!)?(\$?)([A-Z]{1,3})(\$?)(\d{1,7})(?::(\$?)([A-Z]{1,3})(\$?)(\d{1,7}))?$/i
const FIXED = /^(?:.*!)?\$\w+:\$\w+$/

/** It is taken apart only once, so that thousands of cells can ask for it. */
export class FilledFormula {
  private readonly pieces: Piece[] | null

  constructor(
    readonly source: string,
    private readonly r: number,
    private readonly c: number,
  ) {
    this.pieces = piecesOf(source)
  }

  at(r: number, c: number): string {
    const down = r - this.r
    const across = c - this.c
    if (!this.pieces) return countedFrom(this.source, down, across)
    let formula = ''
    for (const piece of this.pieces) {
      if (typeof piece === 'string') {
        formula += piece
        continue
      }
      const col = piece.fixedCol ? piece.col : piece.col + across
      const row = piece.fixedRow ? piece.row : piece.row + down
      const isThere = col >= 0 && row >= 0 && col < MAX_COLS && row < MAX_ROWS
      if (!isThere) return countedFrom(this.source, down, across)
      formula += `${piece.fixedCol}${colName(col)}${piece.fixedRow}${row + 1}`
    }
    return formula
  }
}

/** Null when the formula has references of another kind, which only the model can move. */
function piecesOf(formula: string): Piece[] | null {
  const pieces: Piece[] = []
  let from = 0
  for (const { text, start, end } of formulaRefs(formula, false)) {
    const cells = CELLS.exec(text)
    if (!cells) {
      if (FIXED.test(text)) continue
      return null
    }
    const [, prefix = '', ...bounds] = cells
    pieces.push(formula.slice(from, start) + prefix)
    for (let i = 0; i < bounds.length && bounds[i + 1]; i += 4) {
      const [fixedCol, col, fixedRow, row] = bounds.slice(i, i + 4)
      if (i) pieces.push(':')
      pieces.push({ fixedCol, col: colIndex(col), fixedRow, row: Number(row) - 1 })
    }
    from = end
  }
  pieces.push(formula.slice(from))
  return pieces
}

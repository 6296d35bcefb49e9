// Formulas pasted outside their table: there its columns have no names, so they name the cells.

import { inRange, key } from '../address'
import { type Clip, withValue } from '../clipboard'
import { standOf } from '../copiedCells'
import type { CellPosition, CellRange, CellValue } from '../records'
import { formulaRefs, sheetPrefix } from '../references'
import { storedIn } from '../regions'
import { type CellWrites, clean, type Sheet, type Workbook } from '../workbook'
import { fixedRange, THIS_ROW } from './tableRemoval'
import { dataRows, structuredRange } from './tables'

type Columns = Pick<CellRange, 'left' | 'right'>

/**
 * What a reference by titles means where it was copied: columns of its own row, or the same with its table's name. Null once
 * nobody can tell, since the table is gone.
 */
type Meaning = Columns | string | null
type Meanings = ReadonlyMap<string, Meaning>

interface CopiedFormula {
  /** Its place in the clip. */
  row: number
  col: number
  meanings: Meanings
}

type Keeping = (sheet: Sheet, pasted: CellRange, hidden: ReadonlySet<number>, isTransposed: boolean) => void

/**
 * Reads the clip before it is pasted. What it hands out is called after the cells have joined the lists around them, since
 * in a table the titles go on naming its columns.
 */
export function keepingColumns(book: Workbook, clip: Clip): Keeping {
  const from = book.sheet(clip.sheetId)
  const formulas = copiedFormulas(book, clip, from)
  return (sheet, pasted, hidden, isTransposed) => {
    if (!formulas.length) return
    const sizes = [clip.cells.length, clip.cells[0].length]
    const [height, width] = isTransposed ? sizes.reverse() : sizes
    const rows: number[] = []
    for (let r = pasted.top; r <= pasted.bottom; r++) if (clip.isBlock || !hidden.has(r)) rows.push(r)
    const { rename, write } = renaming(book, sheet)
    const prefix = !from || from === sheet ? '' : sheetPrefix(from.name)
    const { range } = clip

    /** The place in the clip of a column that was copied; -1 for any other. */
    const placeOf = (row: number, c: number): number => {
      const stands = clip.stands?.[row]
      // One that was deleted was where the next one is.
      if (stands) return stands.findLastIndex(stand => stand.c === c)
      return c >= range.left && c <= range.right ? c - range.left : -1
    }

    const cellsOf = ({ left, right }: Columns, { row, col }: CopiedFormula, to: CellPosition) => {
      const place = placeOf(row, left)
      const isPastedToo = !isTransposed && place >= 0 && placeOf(row, right) === place + right - left
      if (!isPastedToo && standOf(clip, row, col).isGone) return null
      const shift = isPastedToo ? to.c - col + place - left : 0
      const r = isPastedToo ? to.r : clip.rows[row]
      const cells = fixedRange({ top: r, left: left + shift, bottom: r, right: right + shift }, '')
      return isPastedToo ? cells : prefix + cells
    }

    for (const copied of formulas) {
      const [down, across] = isTransposed ? [copied.col, copied.row] : [copied.row, copied.col]
      for (let i = down; i < rows.length; i += height) {
        for (let c = pasted.left + across; c <= pasted.right; c += width) {
          const to = { r: rows[i], c }
          const value = clip.values[copied.row][copied.col]
          rename(to, copied.meanings, columns => cellsOf(columns, copied, to), value)
        }
      }
    }
    write()
  }
}

/** The same for cells that are filled from others: every row goes on with its own cells. */
export function continuingColumns(
  book: Workbook,
  sheet: Sheet,
  from: CellRange,
): (filled: CellRange) => void {
  const meanings = new Map<string, Meaning>()
  for (const [r, c, { f }] of storedIn(sheet, from)) {
    if (!f?.includes('[')) continue
    const table = sheet.tableAt(r, c)?.[1].name
    for (const [text, meaning] of meaningsOf(book, f, { sheet, r, c }, table)) meanings.set(text, meaning)
  }
  return filled => {
    if (!meanings.size) return
    const { rename, write } = renaming(book, sheet)
    for (const [r, c] of storedIn(sheet, filled)) {
      if (inRange(from, r, c)) continue
      rename({ r, c }, meanings, columns => fixedRange({ top: r, bottom: r, ...columns }, ''))
    }
    write()
  }
}

/** Formulas in which titles that name nothing where they stand give way to what they meant. */
function renaming(book: Workbook, sheet: Sheet) {
  const isNamed = namedAt(book, sheet)
  const writes: CellWrites = { sheet, keys: [], records: [] }
  return {
    /** `cellsOf` names the cells of columns for this formula. Where these are gone, `value` takes its place. */
    rename(
      at: CellPosition,
      meanings: Meanings,
      cellsOf: (columns: Columns) => string | null,
      value: CellValue = null,
    ): void {
      const cell = sheet.cell(at.r, at.c)
      if (!cell?.f?.includes('[')) return
      let isLost = false
      const f = renamed(cell.f, text => {
        const meaning = meanings.get(text)
        if (meaning === undefined || isNamed(text, at)) return text
        const cells = meaning && typeof meaning !== 'string' ? cellsOf(meaning) : meaning
        isLost ||= cells === null
        return cells ?? text
      })
      if (f === cell.f && !isLost) return
      writes.keys.push(key(at.r, at.c))
      writes.records.push(clean(isLost ? withValue(cell, value) : { ...cell, f }))
    },
    write(): void {
      if (writes.keys.length) book.setAllowedCells(writes)
    },
  }
}

function copiedFormulas(book: Workbook, clip: Clip, sheet: Sheet | null): CopiedFormula[] {
  const found: CopiedFormula[] = []
  // A column of a table has one formula.
  const known = new Map<string, Meanings>()
  for (const [row, cells] of clip.cells.entries()) {
    for (const [col, cell] of cells.entries()) {
      if (!cell?.f?.includes('[')) continue
      if (!sheet) {
        found.push({ row, col, meanings: new Map(titlesIn(cell.f).map(text => [text, null])) })
        continue
      }
      const { r, c, isGone } = standOf(clip, row, col)
      // A last record that was deleted was right below those that are left.
      const place = { sheet, r: isGone && !sheet.tableAt(r, c) ? r - 1 : r, c }
      const own = sheet.tableAt(place.r, place.c)
      const id = `${own?.[0]} ${cell.f}`
      const meanings = known.get(id) ?? meaningsOf(book, cell.f, place, own?.[1].name)
      known.set(id, meanings)
      if (meanings.size) found.push({ row, col, meanings })
    }
  }
  return found
}

const titlesIn = (formula: string): string[] =>
  formulaRefs(formula, true).flatMap(({ text, named }) => (named && text.includes('[') ? text : []))

function meaningsOf(
  book: Workbook,
  formula: string,
  place: CellPosition & { sheet: Sheet },
  table: string | undefined,
): Meanings {
  const meanings = new Map<string, Meaning>()
  for (const text of titlesIn(formula)) {
    const range = structuredRange(book, text, place)?.range
    if (!range) continue
    if (THIS_ROW.test(text)) meanings.set(text, { left: range.left, right: range.right })
    else if (table && text.startsWith('[')) meanings.set(text, table + text)
  }
  return meanings
}

/** Whether a reference by titles names cells at a place, which is so for whole stretches of rows. */
function namedAt(book: Workbook, sheet: Sheet): (text: string, at: CellPosition) => boolean {
  const records = [...(sheet.peek('tables')?.values() ?? [])].map(dataRows)
  const known = new Map<string, boolean>()
  return (text, { r, c }) => {
    const around = records.map(({ top, bottom }) => (r >= top && r <= bottom ? 1 : 0)).join('')
    const id = `${sheet.tableAt(r, c)?.[0]} ${around} ${text}`
    const answer = known.get(id) ?? !!structuredRange(book, text, { sheet, r, c })
    known.set(id, answer)
    return answer
  }
}

function renamed(formula: string, written: (text: string) => string): string {
  let result = formula
  for (const { text, start, end, named } of formulaRefs(formula, true).reverse())
    if (named) result = result.slice(0, start) + written(text) + result.slice(end)
  return result
}

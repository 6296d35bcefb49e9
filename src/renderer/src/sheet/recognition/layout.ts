// Layout: recognised words, by their places in the picture, as the rows and columns of a table.

export interface Word {
  text: string
  bbox: { x0: number; y0: number; x1: number; y1: number }
}

interface Cell {
  text: string
  left: number
  right: number
}

/** Both in ems: words nearer than the one share a cell, centres further apart than the other begin a column. */
const WORD_GAP = 1.1
const COLUMN_GAP = 2.5
const USUAL_EM = 12

const centreOf = ({ left, right }: Cell) => (left + right) / 2

function cellsOf(line: readonly Word[], em: number, isArabic: boolean): Cell[] {
  const cells: Cell[] = []
  for (const { text, bbox } of line.toSorted((a, b) => a.bbox.x0 - b.bbox.x0)) {
    const last = cells.at(-1)
    if (last && bbox.x0 - last.right < WORD_GAP * em) {
      last.text = isArabic ? `${text} ${last.text}` : `${last.text} ${text}`
      last.right = Math.max(last.right, bbox.x1)
    } else cells.push({ text, left: bbox.x0, right: bbox.x1 })
  }
  return cells
}

function columnsOf(cells: readonly Cell[], em: number): number[] {
  const columns: number[] = []
  for (const centre of cells.map(centreOf).sort((a, b) => a - b)) {
    const last = columns.length - 1
    if (last < 0 || centre - columns[last] > COLUMN_GAP * em) columns.push(centre)
    else columns[last] = (columns[last] + centre) / 2
  }
  return columns
}

function rowOf(cells: readonly Cell[], columns: readonly number[]): string[] {
  const row = columns.map(() => '')
  for (const cell of cells) {
    const distances = columns.map(column => Math.abs(column - centreOf(cell)))
    const c = distances.indexOf(Math.min(...distances))
    row[c] = row[c] ? `${row[c]} ${cell.text}` : cell.text
  }
  return row
}

/** The engine puts marks of direction around words. */
const bare = (word: Word): Word => ({ ...word, text: word.text.replace(/[\u200e\u200f]/g, '').trim() })

/** Rows of one length. Where most words are Arabic, the picture's rightmost column comes first. */
export function layOut(recognised: readonly (readonly Word[])[]): string[][] {
  const lines = recognised.map(line => line.map(bare).filter(word => word.text)).filter(line => line.length)
  const words = lines.flat()
  const heights = words.map(({ bbox }) => bbox.y1 - bbox.y0).sort((a, b) => a - b)
  const em = heights[Math.floor(heights.length / 2)] || USUAL_EM
  const isArabic = words.filter(({ text }) => /[\u0600-\u06ff]/.test(text)).length > words.length / 2
  const rows = lines.sort((a, b) => a[0].bbox.y0 - b[0].bbox.y0).map(line => cellsOf(line, em, isArabic))
  const columns = columnsOf(rows.flat(), em)
  return rows.map(cells => (isArabic ? rowOf(cells, columns).reverse() : rowOf(cells, columns)))
}

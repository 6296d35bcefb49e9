// Layout: recognised words, by their places in the picture, as the rows and columns of a table.

export interface Word {
  text: string
  bbox: { x0: number; y0: number; x1: number; y1: number }
}

interface Cell {
  /** From left to right, as they stand in the picture. */
  words: string[]
  left: number
  right: number
}

/** Both in ems: words nearer than the one share a cell, centres further apart than the other begin a column. */
const WORD_GAP = 1.1
const COLUMN_GAP = 2.5
const USUAL_EM = 12

const centreOf = ({ left, right }: Cell) => (left + right) / 2

const ofArabic = (text: string) => /[\u0600-\u06ff]/.test(text)
const ofLetters = (text: string) => /\p{L}/u.test(text)

/** From words in the order of the picture: runs of Arabic read from the right, names and numbers from the left. */
function readText(words: readonly string[], isArabic: boolean): string {
  const runs: string[][] = []
  for (const word of words) {
    const run = runs.at(-1)
    if (!run || ofArabic(run[0]) !== ofArabic(word)) runs.push([word])
    else if (ofArabic(word)) run.unshift(word)
    else run.push(word)
  }
  const fromRight = isArabic || words.filter(ofLetters).every(ofArabic)
  return (fromRight ? runs.reverse() : runs).flat().join(' ')
}

function cellsOf(line: readonly Word[], em: number): Cell[] {
  const cells: Cell[] = []
  for (const { text, bbox } of line.toSorted((a, b) => a.bbox.x0 - b.bbox.x0)) {
    const last = cells.at(-1)
    if (last && bbox.x0 - last.right < WORD_GAP * em) {
      last.words.push(text)
      last.right = Math.max(last.right, bbox.x1)
    } else cells.push({ words: [text], left: bbox.x0, right: bbox.x1 })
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

function rowOf(cells: readonly Cell[], columns: readonly number[], isArabic: boolean): string[] {
  const row = columns.map((): string[] => [])
  for (const cell of cells) {
    const distances = columns.map(column => Math.abs(column - centreOf(cell)))
    row[distances.indexOf(Math.min(...distances))].push(...cell.words)
  }
  const texts = row.map(words => readText(words, isArabic))
  return isArabic ? texts.reverse() : texts
}

/** The engine puts marks of direction around words. */
const bare = (word: Word): Word => ({ ...word, text: word.text.replace(/[\u200e\u200f]/g, '').trim() })

/** Rows of one length. Where most words are Arabic, the picture's rightmost column comes first. */
export function layOut(recognised: readonly (readonly Word[])[]): string[][] {
  const lines = recognised.map(line => line.map(bare).filter(word => word.text)).filter(line => line.length)
  const words = lines.flat()
  const heights = words.map(({ bbox }) => bbox.y1 - bbox.y0).sort((a, b) => a - b)
  const em = heights[Math.floor(heights.length / 2)] || USUAL_EM
  // Western digits tell nothing: an Arabic price list has more of them than of words.
  const telling = words.map(({ text }) => text).filter(text => ofLetters(text) || ofArabic(text))
  const isArabic = telling.filter(ofArabic).length > telling.length / 2
  const rows = lines.sort((a, b) => a[0].bbox.y0 - b[0].bbox.y0).map(line => cellsOf(line, em))
  const columns = columnsOf(rows.flat(), em)
  return rows.map(cells => rowOf(cells, columns, isArabic))
}

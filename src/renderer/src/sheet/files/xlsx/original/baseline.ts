// The baseline: what the reader made of a workbook when it was opened. Its cells are kept in columns, each look once.

import { isRecord } from '../../../../../../common/cleaning'
import { openAsRead, packAsRead } from '../../../../office'
import { key, unkey } from '../../../model/address'
import { type BookData, type CellRecord, type CellStyle, MAX_COLS } from '../../../model/records'

type Cells = Record<string, CellRecord>

/** What is long stands as one text of JSON: a list with an entry for each cell takes much longer to write. */
interface PackedCells {
  /** Places side by side: the first one, row by row through the sheet, and how many. */
  runs: number[]
  /** A list with null for none, and the number of a long text in a list of its own. */
  values: string
  texts: string[]
  looks: CellStyle[]
  /** The number of a look, counted from 1, and how many cells in a row have it. */
  styles: number[]
  /** A list of cells' numbers and their formulas. */
  formulas: string
  /** What few cells have, by the cell's number. */
  others: Record<number, Partial<CellRecord>>
}

/** Letters of a text that is written once, however many cells have it. */
const LONG = 200

/** What few cells have; undefined for all others. */
function rarePart(cell: CellRecord): Partial<CellRecord> | undefined {
  for (const name in cell) {
    if (name === 'v' || name === 'f' || name === 's') continue
    const { v, f, s, ...rest } = cell
    return rest
  }
  return undefined
}

/** Opening waits for it: one pass, without a record for each cell. */
function pack(cells: Cells): PackedCells {
  const runs: number[] = []
  const values: unknown[] = []
  const texts: string[] = []
  const looks: CellStyle[] = []
  const styles: number[] = []
  const formulas: unknown[] = []
  const others: PackedCells['others'] = {}
  const lookNumbers = new Map<CellStyle, number>()
  const textNumbers = new Map<string, number>()
  let next = -1
  let lastLook = -1
  let i = 0
  for (const k in cells) {
    const cell = cells[k]
    const { v, f, s } = cell
    const [r, c] = unkey(k)
    const place = r * MAX_COLS + c
    if (place === next) runs[runs.length - 1]++
    else runs.push(place, 1)
    next = place + 1

    if (typeof v === 'string' && v.length > LONG) {
      if (!textNumbers.has(v)) textNumbers.set(v, texts.push(v) - 1)
      values.push([textNumbers.get(v)])
    } else values.push(v ?? null)
    if (f) formulas.push(i, f)
    const rest = rarePart(cell)
    if (rest) others[i] = rest

    let look = s ? lookNumbers.get(s) : 0
    if (look === undefined) {
      look = looks.push(s!)
      lookNumbers.set(s!, look)
    }
    if (look === lastLook) styles[styles.length - 1]++
    else styles.push(look, 1)
    lastLook = look
    i++
  }
  const [all, written] = [JSON.stringify(values), JSON.stringify(formulas)]
  return { runs, values: all, texts, looks, styles, formulas: written, others }
}

function unpack({ runs, looks, styles, others, texts, ...packed }: PackedCells): Cells {
  const cells: Cells = {}
  const values: (CellRecord['v'] | null | [number])[] = JSON.parse(packed.values)
  const formulas: (number | string)[] = JSON.parse(packed.formulas)
  const all = values.map((v): CellRecord => {
    if (v === null || v === undefined) return {}
    return { v: Array.isArray(v) ? texts[v[0]] : v }
  })
  for (let i = 0; i < formulas.length; i += 2) all[formulas[i] as number].f = formulas[i + 1] as string
  let i = 0
  for (let at = 0; at < styles.length; at += 2) {
    const s = looks[styles[at] - 1]
    for (let end = i + styles[at + 1]; i < end; i++) if (s) all[i].s = s
  }
  for (const i in others) Object.assign(all[i], others[i])
  i = 0
  for (let at = 0; at < runs.length; at += 2) {
    const [first, count] = [runs[at], runs[at + 1]]
    for (let n = first; n < first + count; n++) cells[key(Math.floor(n / MAX_COLS), n % MAX_COLS)] = all[i++]
  }
  return cells
}

/** Where the objects of the sheets were found, by their ids: a drawing, and a place in it. */
export type Anchors = Readonly<Record<string, readonly [part: string, place: number]>>

export const packBaseline = ({ sheets, props }: BookData, anchors: Anchors): Uint8Array =>
  packAsRead({
    sheets: sheets.map(({ cells = {}, ...sheet }) => ({ ...sheet, cells: pack(cells) })),
    props,
    anchors,
  })

/** Undefined for a damaged one. */
export function openBaseline(packed: Uint8Array): { read: BookData; anchors: Anchors } | undefined {
  const book = openAsRead(packed)
  if (!isRecord(book) || !Array.isArray(book.sheets)) return undefined
  try {
    const sheets = book.sheets.map(({ cells, ...sheet }) => ({ ...sheet, cells: unpack(cells) }))
    return {
      read: { sheets, props: book.props as BookData['props'] },
      anchors: (book.anchors ?? {}) as Anchors,
    }
  } catch (error) {
    console.warn('[xlsx]', error)
    return undefined
  }
}

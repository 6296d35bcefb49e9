// The baseline: what the reader made of a workbook when it was opened. Its cells are kept in columns, each look once.

import { isRecord } from '../../../../../../common/cleaning'
import { openAsRead, packAsRead } from '../../../../office'
import { key, unkey } from '../../../model/address'
import { type BookData, type CellRecord, type CellStyle, MAX_COLS } from '../../../model/records'

type Cells = Record<string, CellRecord>

interface PackedCells {
  /** Places side by side: the first one, row by row through the sheet, and how many. */
  runs: number[]
  /** Null for none. */
  values: CellRecord['v'][]
  looks: CellStyle[]
  /** The number of a look, counted from 1, and how many cells in a row have it. */
  styles: number[]
  /** A cell's number and its formula. */
  formulas: (number | string)[]
  /** What few cells have, by the cell's number. */
  others: Record<number, Partial<CellRecord>>
}

function pack(cells: Cells): PackedCells {
  const packed: PackedCells = { runs: [], values: [], looks: [], styles: [], formulas: [], others: {} }
  const { runs, values, looks, styles, formulas, others } = packed
  const numbers = new Map<CellStyle | undefined, number>([[undefined, 0]])
  let [next, i] = [-1, 0]
  for (const k in cells) {
    const { v, f, s, ...rest } = cells[k]
    const [r, c] = unkey(k)
    const place = r * MAX_COLS + c
    if (place === next) runs[runs.length - 1]++
    else runs.push(place, 1)
    next = place + 1
    values.push(v ?? (null as never))
    if (f) formulas.push(i, f)
    for (const _ in rest) {
      others[i] = rest
      break
    }
    let look = numbers.get(s)
    if (look === undefined) {
      look = looks.push(s!)
      numbers.set(s, look)
    }
    if (styles.at(-2) === look) styles[styles.length - 1]++
    else styles.push(look, 1)
    i++
  }
  return packed
}

function unpack({ runs, values, looks, styles, formulas, others }: PackedCells): Cells {
  const cells: Cells = {}
  const all: CellRecord[] = values.map(v => (v === null ? {} : { v }))
  for (let i = 0; i < formulas.length; i += 2) all[formulas[i] as number].f = formulas[i + 1] as string
  let i = 0
  for (let at = 0; at < styles.length; at += 2) {
    const s = looks[styles[at] - 1]
    for (let end = i + styles[at + 1]; i < end; i++) if (s) all[i].s = s
  }
  for (const i in others) Object.assign(all[i], others[i])
  i = 0
  for (let at = 0; at < runs.length; at += 2) {
    const place = runs[at]
    for (let n = place; n < place + runs[at + 1]; n++)
      cells[key(Math.floor(n / MAX_COLS), n % MAX_COLS)] = all[i++]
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

// Long sheets in which many cells are others or stand elsewhere: their rows are written anew as a whole. To find what each
// cell was would take many times as long, and more memory than a page has. What stands around the rows stays as it came.

import type { Archive } from '../../../../office'
import { CLOSE, END, OPEN, TEXT, utf8Part, XmlScanner } from '../../../../office/xmlScanner'
import { key } from '../../../model/address'
import type { CellRecord } from '../../../model/records'
import type { BookSnapshot, SheetSnapshot } from '../../snapshot'
import { NO_VALUE } from '../formulas'
import type { KeptFile } from './file'
import { Then } from './then'
import { columnAfter, opensRows, rowAfter, Splice } from './xml'

type Cells = Readonly<Record<string, CellRecord>>

/** What the file had in rows that are written anew. */
export interface OldRows {
  /** Numbers of shared texts. */
  texts: ReadonlySet<number>
  height: number
  width: number
}

/** Cells from which a sheet is long. */
const LONG = 2 ** 17
/** One cell in so many is compared. */
const SAMPLE = 101
/** From this share of cells that are as they were, only the others are written. */
const MOST_STAYED = 0.75

/** Whether something stands beside the cell that a file has elsewhere than in its row. */
export const hasMore = ({ link, note, pic }: CellRecord): boolean => !!(link || note || pic)

/** The archive with other contents of some parts. */
export function overlaid(archive: Archive, parts: ReadonlyMap<string, Uint8Array>): Archive {
  const { names, has, sizeOf, signOf, text } = archive
  const bytes = (name: string) => parts.get(name) ?? archive.bytes(name)
  return {
    names,
    has,
    sizeOf,
    signOf,
    text: name => (parts.has(name) ? new TextDecoder().decode(parts.get(name)) : text(name)),
    bytes,
  }
}

/** The file without the rows that are written anew, as if their cells had never been in it. */
export function withoutOldRows(file: KeptFile, now: BookSnapshot): KeptFile {
  const { hasMoved } = new Then(file.read, now)
  const renewed = new Map<number, OldRows>()
  const frames = new Map<string, Uint8Array>()
  const sheets = [...file.read.sheets]
  for (const sheet of now.sheets) {
    const from = sheet.fromFile?.sheet ?? -1
    const { part } = file.sheets[from] ?? {}
    const { cells = {} } = sheets[from] ?? {}
    if (!part || sheet.keys.length < LONG || !(hasMoved || hasManyOthers(sheet, cells))) continue
    const found = rowsIn(utf8Part(file.archive, part), cells)
    if (!found) continue
    renewed.set(from, found.rows)
    frames.set(part, found.frame)
    const kept = Object.entries(cells).filter(([, record]) => hasMore(record))
    sheets[from] = { ...sheets[from], cells: Object.fromEntries(kept) }
  }
  if (!renewed.size) return file
  return { ...file, renewed, read: { ...file.read, sheets }, archive: overlaid(file.archive, frames) }
}

function hasManyOthers({ keys, records }: SheetSnapshot, before: Cells): boolean {
  let [seen, same] = [0, 0]
  for (let i = 0; i < keys.length; i += SAMPLE) {
    const { v, f } = before[keys[i]] ?? {}
    seen++
    if (f === records[i].f && (f || v === records[i].v)) same++
  }
  return same < MOST_STAYED * seen
}

/** Undefined where the rows hold what is not known here, which only the file's own bytes can keep. */
function rowsIn(bytes: Uint8Array, cells: Cells): { frame: Uint8Array; rows: OldRows } | undefined {
  const scanner = new XmlScanner(bytes)
  for (let token = scanner.next(); !opensRows(token, scanner); token = scanner.next())
    if (token === END) return undefined
  const from = scanner.at
  const texts = new Set<number>()
  let [r, c, width] = [-1, -1, 0]
  let isText = false
  for (let before = from; ; before = scanner.at) {
    const token = scanner.next()
    if (token === END) return undefined
    if (token === CLOSE && scanner.depth < 2) {
      const part = new Splice(bytes)
      if (before > from) part.replace(from, before, '')
      return { frame: part.finish(), rows: { texts, height: r + 1, width } }
    }
    if (token === TEXT) {
      if (isText && scanner.depth === 5) texts.add(scanner.number)
      continue
    }
    if (token !== OPEN) continue
    if (scanner.name === 'row') {
      r = rowAfter(r, scanner)
      c = -1
    } else if (scanner.name === 'c') {
      c = columnAfter(c, scanner)
      width = Math.max(width, c + 1)
      isText = scanner.attribute('t') === 's'
      if (scanner.attribute('vm') !== undefined) return undefined
    } else if (scanner.name === 'f') {
      const { f } = cells[key(r, c)] ?? {}
      if (!f || f === NO_VALUE) return undefined
    }
  }
}

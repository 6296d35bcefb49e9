// The check before a file is written: read again, it holds what the workbook holds, and of what nobody changed the same
// as before.

import { type Archive, isSameRecord } from '../../../../office'
import { cellName, key, unkey } from '../../../model/address'
import type { BookData, CellRecord, CellStyle, CellValue, TableDef } from '../../../model/records'
import type { BookSnapshot, SheetSnapshot } from '../../snapshot'
import { readAgain } from '..'
import { withQuotes } from '../styles'
import { OF_DATA_TABLE } from './cells'
import type { KeptFile } from './file'
import type { Then } from './then'
import { Unpatchable } from './xml'

const NONE: CellRecord = {}

/** What reads otherwise, by the places of the sheets now. */
export async function faultsIn(
  written: Archive,
  file: KeptFile,
  then: Then,
  now: BookSnapshot,
  /** Of long sheets, by their places: the rows that were written. All others are the file's own bytes. */
  rows: ReadonlyMap<number, ReadonlySet<number>>,
): Promise<Unpatchable[]> {
  const book = await readAgain(written)
  const names = (sheets: readonly { name?: string }[]) =>
    sheets.map(({ name }) => name?.toLowerCase()).join('\n')
  if (names(book.sheets) !== names(now.sheets)) return [new Unpatchable('sheets read otherwise')]
  let fresh: Promise<BookData> | undefined
  /** What today's reader makes of the file that came: it may have learned something since that was opened. */
  const readFresh = async () => {
    fresh ??= readAgain(file.archive)
    return fresh
  }
  const faults: Unpatchable[] = []
  for (const [i, sheet] of now.sheets.entries()) {
    const from = sheet.fromFile?.sheet ?? -1
    const before = file.sheets[from] ? then.cells(from) : {}
    const others = differences(
      book.sheets[i].cells ?? {},
      rows.has(i) ? onlyRows(sheet, rows.get(i)!) : sheet,
      before,
      then.hasMoved,
    )
    if (!others.length) continue
    const own = then.hasMoved ? undefined : (await readFresh()).sheets[from]?.cells
    const wrong = others
      .filter(({ k, again }) => !own || !isSameCell(again, own[k] ?? NONE))
      .map(({ k }) => k)
    if (wrong.length)
      faults.push(new Unpatchable(`${sheet.name}!${cellName(...unkey(wrong[0]))} reads otherwise`, i, wrong))
  }
  return faults
}

const isSameCell = (a: CellRecord, b: CellRecord) =>
  a.f === b.f && (!!a.f || a.v === b.v) && isSameRecord(a.s, b.s)

function onlyRows(sheet: SheetSnapshot, rows: ReadonlySet<number>): SheetSnapshot {
  const [keys, records, results]: [string[], CellRecord[], CellValue[]] = [[], [], []]
  let next = 0
  sheet.keys.forEach((k, i) => {
    const record = sheet.records[i]
    const result = record.f ? sheet.results[next++] : null
    if (!rows.has(unkey(k)[0])) return
    keys.push(k)
    records.push(record)
    if (record.f) results.push(result)
  })
  return { ...sheet, keys, records, results }
}

interface Difference {
  k: string
  again: CellRecord
}

function differences(
  again: Readonly<Record<string, CellRecord>>,
  { keys, records, results, tables }: SheetSnapshot,
  before: Readonly<Record<string, CellRecord>>,
  hasMoved: boolean,
): Difference[] {
  const found: Difference[] = []
  const isSameLook = comparedLooks()
  const titles = new Set(titlesOf(tables))
  let [there, next] = [0, 0]
  keys.forEach((k, i) => {
    const record = records[i]
    const result = record.f ? results[next++] : undefined
    const read = again[k] ?? NONE
    if (again[k]) there++
    const was = before[k] ?? NONE
    const isBroken = typeof result === 'object' && !!result // what it names may be gone from the file
    const isTouched =
      (hasMoved && !!record.f) ||
      isBroken ||
      was.f !== record.f ||
      (!record.f && was.v !== record.v) ||
      OF_DATA_TABLE.test(record.f ?? '')
    const isSame = isTouched
      ? saysSame(read, record, result)
      : read.f === record.f && (!!read.f || read.v === record.v)
    const isLike = isSame || (titles.has(k) && typeof read.v === 'string')
    // A new look may have more than a file can hold; one that nobody changed has to stay.
    const isOtherLook = isSameLook(was.s, record.s) && !isSameLook(read.s, record.s)
    // Looks of whole rows and columns are spread over empty cells only as far as the sheet is used.
    const isFilled = !!record.f || record.v !== undefined
    if (!isLike || (isOtherLook && isFilled && was !== NONE)) found.push({ k, again: read })
  })
  if (there === Object.keys(again).length) return found
  const now = new Set([...keys, ...titles])
  for (const k in again)
    if (!now.has(k) && (again[k].f || again[k].v !== undefined)) found.push({ k, again: again[k] })
  return found
}

/** Titles are other texts in a file where several are the same, or none. */
const titlesOf = (tables: readonly TableDef[]) =>
  tables.flatMap(({ header, range: { top, left, right } }) =>
    header ? Array.from({ length: right - left + 1 }, (_, i) => key(top, left + i)) : [],
  )

/** Some formulas go into a file in other words, and some as their results. */
function saysSame(read: CellRecord, { v, f }: CellRecord, result: CellValue | undefined): boolean {
  if (!f) return read.v === v || (typeof v === 'number' && Math.abs(Number(read.v) - v) < 1e-9 * Math.abs(v))
  if (read.f === f) return true
  if (typeof result === 'object') return !!read.f || read.v === undefined
  return !!read.f || read.v === result
}

/**
 * As reading has it now: documents of earlier versions still say "bottom", where all cells have their texts, and have the
 * formats of a file in its own words.
 */
const plain = ({ va, fmt, ...look }: CellStyle = {}): CellStyle => ({
  ...look,
  va: va === 'bottom' ? undefined : va,
  fmt: fmt && withQuotes(fmt),
})

/** Records of the same look are shared, so each pair is compared once. */
function comparedLooks() {
  const known = new Map<CellStyle | undefined, Map<CellStyle | undefined, boolean>>()
  return (a: CellStyle | undefined, b: CellStyle | undefined): boolean => {
    if (a === b) return true
    const others = known.get(a) ?? new Map<CellStyle | undefined, boolean>()
    known.set(a, others)
    let same = others.get(b)
    if (same === undefined) {
      same = isSameRecord(plain(a), plain(b))
      others.set(b, same)
    }
    return same
  }
}

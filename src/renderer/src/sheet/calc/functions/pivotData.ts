// GETPIVOTDATA: the cell of a PivotTable's output that belongs to a value field and some items.
// The output may have been written in either language, so its totals are known by their place, not by their words.

import { inRange, parseRange, splitReference } from '../../model/address'
import type { CellRange, CellValue, PivotDef } from '../../model/records'
import { constantText, formatOf } from '../../model/text/cellText'
import { formattedText } from '../../model/text/formats'
import { textKey } from '../../model/text/sameText'
import type { Sheet } from '../../model/workbook'
import type { Call } from '../call'
import { ERR, Ref, readText, toText } from '../values'

interface Output {
  def: PivotDef
  out: CellRange
  isCompact: boolean
  /** The first column after the labels. */
  first: number
  /** How many columns each column label has. */
  span: number
  /** As `textKey` has it, like all texts here. */
  textAt(r: number, c: number): string
  /** The header of a field; empty when it is not known. */
  nameOf(field: number): string
}

interface Pair {
  field: number | undefined
  item: CellValue
}

const INDENT = '    '
const BLANKS = ['(فارغ)', '(blanks)']
/** Items whose field name is not known are tried in every order. */
const MOST_UNNAMED = 4

const plain = (value: CellValue | undefined) => textKey(toText(value))

function outputOf({ engine }: Call, sheet: Sheet, def: PivotDef, out: CellRange): Output {
  const cells = engine.cellsOf(sheet)
  // Labels that are numbers are asked for as they are shown, too.
  const textAt = (r: number, c: number) =>
    textKey(formattedText(engine.valueAt(cells, r, c), formatOf(sheet, sheet.cell(r, c))))
  const isCompact = def.layout === 'compact' && def.rows.length > 1
  const parts = splitReference(def.source)
  const from = parts.sheet === null ? sheet : engine.book.sheetByName(parts.sheet)
  const source = parseRange(parts.range)
  const nameOf = (field: number) => {
    const level = isCompact ? -1 : def.rows.indexOf(field)
    if (level >= 0) return textAt(out.top, out.left + level).trim()
    return from && source ? plain(constantText(from.cell(source.top, source.left + field))).trim() : ''
  }
  const first = out.left + (isCompact ? 1 : Math.max(1, def.rows.length))
  return { def, out, isCompact, first, span: Math.max(1, def.values.length), textAt, nameOf }
}

/** Which of the value fields the text names: by its whole title, by its header, or by a part of its title. */
function valueIndex({ def, out, first, span, textAt, nameOf }: Output, wanted: string): number {
  const headers = def.values.map(({ col, calc }) => (calc === undefined ? nameOf(col) : plain(calc)))
  // The title of a single value field stands nowhere when there are column labels.
  if (def.cols.length && span === 1) {
    const [header] = headers
    return !header || header.includes(wanted) || wanted.endsWith(` ${header}`) ? 0 : -1
  }
  const titles = Array.from({ length: span }, (_, i) => textAt(out.top, first + i))
  const found = [
    titles.findIndex(title => title === wanted || title.endsWith(` - ${wanted}`)),
    headers.findIndex((header, i) => header === wanted && titles[i].endsWith(header)),
    titles.findIndex(title => (def.cols.length ? title.slice(title.indexOf(' - ')) : title).includes(wanted)),
  ]
  return found.find(index => index >= 0) ?? -1
}

/** Whether a label is that of the items. A date or an amount may be asked for by its number. */
function isLabel(label: string, items: readonly CellValue[]): boolean {
  const parts = items.length > 1 ? label.split(' / ') : [label]
  if (parts.length !== items.length) return label === items.map(plain).join(' / ')
  return items.every((item, i) => {
    const text = plain(item)
    if (parts[i] === text || (!text && BLANKS.includes(parts[i]))) return true
    if (!parts[i]) return BLANKS.includes(text)
    return typeof item === 'number' && readText(parts[i])?.value === item
  })
}

/** `items` are those of all row fields, of the first alone, or none for the grand total. */
function rowOf({ def, out, isCompact, textAt }: Output, items: readonly CellValue[]): number | undefined {
  const hasTotal = !def.rows.length || def.rowGrand !== false
  if (!items.length) return hasTotal ? out.bottom : undefined
  const isWhole = items.length === def.rows.length
  let outer = ''
  for (let r = out.top + 1; r <= out.bottom - (hasTotal ? 1 : 0); r++) {
    const text = textAt(r, out.left)
    if (!text) continue // a row that was inserted later
    // A head line is not indented; a subtotal line has only its first label.
    const isOuter = isCompact ? !text.startsWith(INDENT) : def.rows.length > 1 && !textAt(r, out.left + 1)
    if (isOuter === isCompact) outer = text
    if (isOuter === isWhole || !isLabel(outer, items.slice(0, 1))) continue
    const inner = items.slice(1)
    const fits =
      isCompact && isWhole
        ? isLabel(text.slice(INDENT.length), inner)
        : inner.every((item, i) => isLabel(textAt(r, out.left + 1 + i), [item]))
    if (fits) return r
  }
}

/** `items` are those of all column fields, or none for the total. */
function columnOf(output: Output, items: readonly CellValue[], index: number): number | undefined {
  const { def, out, first, span, textAt, nameOf } = output
  if (!def.cols.length) return first + index
  const end = def.colGrand === false ? out.right : out.right - span
  if (!items.length) return end < out.right ? end + 1 + index : undefined
  // With several value fields a title ends in " - " and the field's name, which may hold such dashes itself.
  const dashes = span > 1 ? (def.values[0].calc ?? nameOf(def.values[0].col)).split(' - ').length : 0
  for (let c = first; c <= end; c++) {
    const pieces = textAt(out.top, c).split(' - ')
    const label = pieces.slice(0, pieces.length - dashes).join(' - ')
    if (pieces.length > dashes && isLabel(label, items)) return c + index
  }
}

/** Every way to give each field one of the items. */
function* arrangements(fields: readonly number[], pairs: readonly Pair[]): Generator<CellValue[]> {
  if (!fields.length) {
    if (!pairs.length) yield []
    return
  }
  const named = pairs.find(({ field }) => field === fields[0])
  for (const pair of named ? [named] : pairs.filter(({ field }) => field === undefined)) {
    const rest = pairs.filter(other => other !== pair)
    for (const items of arrangements(fields.slice(1), rest)) yield [pair.item, ...items]
  }
}

function cellOf(output: Output, pairs: readonly Pair[], index: number): [number, number] | null {
  const { rows, cols } = output.def
  for (const depth of new Set([rows.length, Math.min(1, rows.length), 0])) {
    for (const across of [cols, []]) {
      if (depth + across.length !== pairs.length) continue
      for (const items of arrangements([...rows.slice(0, depth), ...across], pairs)) {
        const c = columnOf(output, items.slice(depth), index)
        const r = c === undefined ? undefined : rowOf(output, items.slice(0, depth))
        if (r !== undefined && inRange(output.out, r, c!)) return [r, c!]
      }
    }
  }
  return null
}

export function pivotData(call: Call): CellValue {
  const wanted = plain(call.single(0)).trim()
  const place = call.evaluated(1)
  if (!(place instanceof Ref)) return ERR.ref
  const { sheet, range } = place
  call.engine.noteTopic('names')
  const def = [...(sheet.peek('pivots')?.values() ?? [])].find(
    ({ out }) => out && inRange(out, range.top, range.left),
  )
  // The output is read by its fields: with one of them gone, another's cell would be taken.
  if (!def?.out || def.stale) return ERR.ref
  const output = outputOf(call, sheet, def, def.out)
  const pairs: Pair[] = []
  for (let i = 3; i < call.args.length; i += 2) {
    const name = plain(call.single(i - 1)).trim()
    const isFree = (field: number) => !pairs.some(pair => pair.field === field)
    const field = [...def.rows, ...def.cols].find(
      field => name && output.nameOf(field) === name && isFree(field),
    )
    pairs.push({ field, item: call.single(i) })
  }
  const index = valueIndex(output, wanted)
  if (index < 0 || pairs.filter(({ field }) => field === undefined).length > MOST_UNNAMED) return ERR.ref
  const cell = cellOf(output, pairs, index)
  return cell ? call.engine.valueAt(call.engine.cellsOf(sheet), ...cell) : ERR.ref
}

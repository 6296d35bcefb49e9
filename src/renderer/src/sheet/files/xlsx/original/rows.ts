// A sheet's rows with what was changed in them; all other bytes stay.

import { type Attributes, attributesXml } from '../../../../office'
import { CLOSE, END, OPEN, TEXT, XmlScanner } from '../../../../office/xmlScanner'
import { FilledFormula } from '../../../conditional/filledFormula'
import { inRange, parseRange } from '../../../model/address'
import { type CellRange, type CellValue, MAX_COLS } from '../../../model/records'
import { columnAfter, filled, opensRows, prefixed, prefixOf, rowAfter, Splice, unprefixed } from './xml'

/** A cell as the file has it. */
export interface OldCell {
  attributes: Record<string, string>
  /** The element of its formula, letter for letter. */
  formula: string
  /** All that it holds. */
  content: string
  /** The number of its shared text. */
  text?: number
}

/** The new element; nothing for a cell that goes. */
export type WriteCell = (old: OldCell | undefined) => string

export interface RowChange {
  /** In place of the attributes that it had of these names. */
  attributes?: Attributes
  /** By column. */
  cells: Map<number, WriteCell>
}

export const patchedRows = (bytes: Uint8Array, changes: ReadonlyMap<number, RowChange>): Uint8Array =>
  new RowPatch(bytes, changes).finish()

class RowPatch {
  private readonly scanner: XmlScanner
  private readonly part: Splice
  /** The changed rows that are still to come, the last one first. */
  private readonly rows: number[]
  private prefix = ''

  constructor(
    private readonly bytes: Uint8Array,
    private readonly changes: ReadonlyMap<number, RowChange>,
  ) {
    this.scanner = new XmlScanner(bytes)
    this.part = new Splice(bytes)
    this.rows = [...changes.keys()].sort((a, b) => b - a)
  }

  finish(): Uint8Array {
    const { scanner, part, rows } = this
    for (let token = scanner.next(); !opensRows(token, scanner); token = scanner.next())
      if (token === END) return this.bytes
    const { tagStart, at } = scanner
    this.prefix = prefixOf(part.text(tagStart, at))
    if (scanner.closesItself) {
      const all = prefixed(this.newRows(Number.POSITIVE_INFINITY), this.prefix)
      part.replace(tagStart, at, filled(part.text(tagStart, at), all))
      return part.finish()
    }
    for (let r = -1; ; ) {
      const before = scanner.at
      const token = scanner.next()
      if (token === CLOSE && scanner.depth < 2) {
        this.insert(before, this.newRows(Number.POSITIVE_INFINITY))
        return part.finish()
      }
      if (token !== OPEN || scanner.name !== 'row') continue
      r = rowAfter(r, scanner)
      this.insert(scanner.tagStart, this.newRows(r))
      if (rows.at(-1) === r) this.patchRow(this.changes.get(rows.pop()!)!)
      else this.skip()
    }
  }

  private insert(at: number, xml: string): void {
    this.part.insert(at, prefixed(xml, this.prefix))
  }

  /** Those that the file has none of, up to a row. */
  private newRows(end: number): string {
    let xml = ''
    while (this.rows.at(-1)! < end) {
      const r = this.rows.pop()!
      const { attributes = {}, cells } = this.changes.get(r)!
      const content = [...cells].sort(([a], [b]) => a - b).map(([, write]) => write(undefined))
      const look = attributesXml(attributes)
      if (look || content.join('')) xml += `<row r="${r + 1}"${look}>${content.join('')}</row>`
    }
    return xml
  }

  /** To the end of the element that was just opened. */
  private skip(): void {
    const { scanner } = this
    const { depth } = scanner
    while (scanner.next() !== CLOSE || scanner.depth >= depth);
  }

  private patchRow({ attributes, cells }: RowChange): void {
    const { scanner, part } = this
    const { depth, tagStart, at, closesItself: isEmpty } = scanner
    const columns = [...cells.keys()].sort((a, b) => a - b)
    const head = rowHead(part.text(tagStart, at), attributes, columns)
    let next = 0 // of the columns
    const newCells = (end: number) => {
      let xml = ''
      for (; columns[next] < end; next++) xml += cells.get(columns[next])!(undefined)
      return xml
    }
    if (isEmpty) {
      const content = prefixed(newCells(Number.POSITIVE_INFINITY), this.prefix)
      part.replace(tagStart, at, content ? filled(head, content) : head)
      this.skip()
      return
    }
    part.replace(tagStart, at, head)
    for (let c = -1; ; ) {
      const before = scanner.at
      const token = scanner.next()
      if (token === CLOSE && scanner.depth < depth) {
        this.insert(before, newCells(Number.POSITIVE_INFINITY))
        return
      }
      if (token !== OPEN || scanner.name !== 'c') continue
      c = columnAfter(c, scanner)
      const { tagStart } = scanner
      this.insert(tagStart, newCells(c))
      if (columns[next] !== c) continue
      next++
      const xml = cells.get(c)!(this.oldCell())
      part.replace(tagStart, scanner.at, prefixed(xml, this.prefix))
    }
  }

  /** Reads the cell that was just opened. */
  private oldCell(): OldCell {
    const { scanner, part, prefix } = this
    const old: OldCell = { attributes: scanner.attributes(), formula: '', content: '' }
    const { depth, at: from, closesItself: isEmpty } = scanner
    let start = -1
    for (let before = from; ; before = scanner.at) {
      const token = scanner.next()
      if (token === CLOSE && scanner.depth < depth) {
        if (!isEmpty) old.content = unprefixed(part.text(from, before), prefix)
        return old
      }
      if (token === OPEN && scanner.name === 'f') start = scanner.tagStart
      else if (token === CLOSE && start >= 0 && scanner.depth === depth) {
        old.formula = unprefixed(part.text(start, scanner.at), prefix)
        start = -1
      } else if (token === TEXT && old.attributes.t === 's' && scanner.depth > depth)
        old.text = scanner.number
    }
  }
}

/** Without the hint how far the row goes, where it would be wrong. */
function rowHead(head: string, attributes: Attributes | undefined, columns: readonly number[]): string {
  let xml = head
  const spans = / spans="(\d+):(\d+)"/.exec(xml)
  if (spans && columns.some(c => c + 1 < Number(spans[1]) || c + 1 > Number(spans[2])))
    xml = xml.replace(spans[0], '')
  if (!attributes) return xml
  for (const name of Object.keys(attributes)) xml = xml.replace(new RegExp(` ${name}="[^"]*"`), '')
  return xml.replace(/\s*(\/?)>$/, (_, slash) => `${attributesXml(attributes)}${slash}>`)
}

/** What the file holds of a formula, or of a cell that an array formula or data table fills. */
export interface StoredResult {
  place: number
  /** Its type in the file, and its text. */
  type: string | undefined
  text: string
  /** Its first cell has the text for all that share it, by this number. */
  shared?: string
  isFirst: boolean
  hasFormula: boolean
  /** As the file writes it, where that was asked for, and for the first cell of those that share one. */
  formula?: string
  /** The cells that its formula fills. */
  block?: CellRange
  /** One formula filled it with others, among which rows or columns came or went since. */
  isPart?: boolean
}

export function storedValue({ type, text }: StoredResult): CellValue {
  if (type === 'b') return /^(1|true)$/.test(text)
  if (type === 'e') return { message: text }
  return type === 'str' || !text ? text : Number(text)
}

/** Some programs write formulas without working them out. */
export const hasResult = ({ type, text }: StoredResult): boolean => !!text || type === 'str'

const [FORMULA, COLON, SLASH, GREATER, LESS] = [102, 58, 47, 62, 60]

/** Whether any cell may have a formula: told much sooner than by reading them. */
function mayHaveFormulas(bytes: Uint8Array): boolean {
  for (let at = bytes.indexOf(FORMULA); at >= 0; at = bytes.indexOf(FORMULA, at + 1)) {
    const [before, after] = [bytes[at - 1], bytes[at + 1]]
    if ((before === LESS || before === COLON) && (after <= 32 || after === GREATER || after === SLASH))
      return true
  }
  return false
}

/**
 * Of each cell with a formula, and those that one of them fills, its place as row times columns plus column. `isAsked` tells
 * whose formula is wanted as well.
 */
export function storedResults(
  bytes: Uint8Array,
  isAsked: (place: number) => boolean = () => false,
): StoredResult[] {
  if (!mayHaveFormulas(bytes)) return []
  const scanner = new XmlScanner(bytes)
  const found: StoredResult[] = []
  const blocks: CellRange[] = []
  let [r, c, type] = [-1, -1, undefined as string | undefined]
  let current: StoredResult | undefined
  let [isValue, isFormula] = [false, false]
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token === TEXT) {
      if (isValue && current) current.text += scanner.text
      if (isFormula && current) current.formula = (current.formula ?? '') + scanner.text
      continue
    }
    isValue = false
    isFormula = false
    if (token !== OPEN) continue
    const { name } = scanner
    if (name === 'row') {
      r = rowAfter(r, scanner)
      c = -1
    } else if (name === 'c') {
      const place = scanner.cell('r')
      if (place < 0) c++
      else [r, c] = [Math.floor(place / MAX_COLS), place % MAX_COLS]
      type = scanner.attribute('t')
      current = undefined
      if (blocks.some(block => inRange(block, r, c)))
        found.push((current = { place: r * MAX_COLS + c, type, text: '', isFirst: false, hasFormula: false }))
    } else if (name === 'f') {
      if (!current)
        found.push((current = { place: r * MAX_COLS + c, type, text: '', isFirst: false, hasFormula: false }))
      current.hasFormula = true
      const kind = scanner.attribute('t')
      const ref = scanner.attribute('ref')
      if (kind === 'shared') {
        current.shared = scanner.attribute('si') ?? ''
        current.isFirst = ref !== undefined
      } else if (ref && (kind === 'array' || kind === 'dataTable')) {
        const block = parseRange(ref)
        if (block) blocks.push((current.block = block))
      } else if (kind === 'array') current.isPart = true
      isFormula = current.isFirst || isAsked(current.place)
    } else if (name === 'v') isValue = true
  }
  return found
}

/** Gives the formula of a result, also where the first of several cells has the text for all. */
export function formulasOf(results: readonly StoredResult[]): (result: StoredResult) => string | undefined {
  let shared: Map<string | undefined, FilledFormula> | undefined
  const placeOf = ({ place }: StoredResult) => [Math.floor(place / MAX_COLS), place % MAX_COLS] as const
  return result => {
    if (result.formula) return `=${result.formula}`
    shared ??= new Map(
      results
        .filter(({ isFirst, formula }) => isFirst && formula)
        .map(first => [first.shared, new FilledFormula(`=${first.formula}`, ...placeOf(first))]),
    )
    return shared.get(result.shared)?.at(...placeOf(result))
  }
}

/** The part with these rows alone. */
export function withRowsOnly(bytes: Uint8Array, rows: ReadonlySet<number>): Uint8Array {
  const scanner = new XmlScanner(bytes)
  const part = new Splice(bytes)
  let r = -1
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'row' || scanner.depth !== 3) continue
    r = rowAfter(r, scanner)
    if (rows.has(r)) continue
    const { tagStart } = scanner
    while (scanner.next() !== CLOSE || scanner.depth > 2);
    part.replace(tagStart, scanner.at, '')
  }
  return part.finish()
}

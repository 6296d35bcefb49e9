// A sheet's rows with what was changed in them; all other bytes stay.

import { type Attributes, attributesXml } from '../../../../office'
import { CLOSE, END, OPEN, TEXT, type Token, XmlScanner } from '../../../../office/xmlScanner'
import { inRange, parseRange } from '../../../model/address'
import { type CellRange, type CellValue, MAX_COLS } from '../../../model/records'
import { joined, prefixed, unprefixed } from './xml'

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

const decoder = new TextDecoder()

export function patchedRows(bytes: Uint8Array, changes: ReadonlyMap<number, RowChange>): Uint8Array {
  const scanner = new XmlScanner(bytes)
  const pieces: (Uint8Array | string)[] = []
  const numbers = [...changes.keys()].sort((a, b) => a - b)
  let [copied, next, prefix] = [0, 0, '']
  const copyTo = (at: number) => {
    pieces.push(bytes.subarray(copied, at))
    copied = at
  }
  const put = (xml: string) => xml && pieces.push(prefixed(xml, prefix))
  const textOf = (from: number, to: number) => decoder.decode(bytes.subarray(from, to))
  const newRows = (before: number) => {
    let xml = ''
    for (; numbers[next] < before; next++) {
      const { attributes = {}, cells } = changes.get(numbers[next])!
      const content = [...cells].sort(([a], [b]) => a - b).map(([, write]) => write(undefined))
      const look = attributesXml(attributes)
      if (look || content.join('')) xml += `<row r="${numbers[next] + 1}"${look}>${content.join('')}</row>`
    }
    return xml
  }

  let token: Token = scanner.next()
  while (!(token === OPEN && scanner.depth === 2 && scanner.name === 'sheetData')) {
    if (token === END) return bytes
    token = scanner.next()
  }
  prefix = /^<([\w.-]+:)?/.exec(textOf(scanner.tagStart, scanner.at))![1] ?? ''
  if (scanner.closesItself) {
    copyTo(scanner.tagStart)
    put(`<sheetData>${newRows(Number.POSITIVE_INFINITY)}</sheetData>`)
    copied = scanner.at
    copyTo(bytes.length)
    return joined(pieces)
  }
  for (let r = -1; ; ) {
    const before = scanner.at
    token = scanner.next()
    if (token === CLOSE && scanner.depth < 2) {
      copyTo(before)
      put(newRows(Number.POSITIVE_INFINITY))
      break
    }
    if (token !== OPEN || (scanner.name as string) !== 'row') continue
    const number = scanner.numberIn('r')
    r = number > 0 ? number - 1 : r + 1
    if (numbers[next] < r) {
      copyTo(scanner.tagStart)
      put(newRows(r))
    }
    const change = numbers[next] === r ? changes.get(r) : undefined
    if (change) next++
    patchRow(change)
  }
  copyTo(bytes.length)
  return joined(pieces)

  function patchRow(change: RowChange | undefined): void {
    const { depth, closesItself: isEmpty } = scanner
    const columns = change ? [...change.cells.keys()].sort((a, b) => a - b) : []
    if (change) {
      copyTo(scanner.tagStart)
      const head = rowHead(textOf(scanner.tagStart, scanner.at), change.attributes, columns)
      pieces.push(isEmpty && columns.length ? head.replace(/\s*\/>$/, '>') : head)
      copied = scanner.at
    }
    let [c, at] = [-1, 0]
    const newCells = (end: number) => {
      for (; columns[at] < end; at++) put(change!.cells.get(columns[at])!(undefined))
    }
    for (;;) {
      const before = scanner.at
      const inside = scanner.next()
      if (inside === CLOSE && scanner.depth < depth) {
        if (at < columns.length) {
          copyTo(before)
          newCells(Number.POSITIVE_INFINITY)
        }
        if (isEmpty && columns.length) put('</row>')
        return
      }
      if (inside !== OPEN || scanner.name !== 'c') continue
      const place = scanner.cell('r')
      c = place < 0 ? c + 1 : place % MAX_COLS
      const start = scanner.tagStart
      if (columns[at] < c) {
        copyTo(start)
        newCells(c)
      }
      if (columns[at] !== c) continue
      at++
      copyTo(start)
      put(change!.cells.get(c)!(oldCell()))
      copied = scanner.at
    }
  }

  function oldCell(): OldCell {
    const old: OldCell = { attributes: scanner.attributes(), formula: '', content: '' }
    const { depth, at: from, closesItself: isEmpty } = scanner
    let start = -1
    for (let before = from; ; before = scanner.at) {
      const token = scanner.next()
      if (token === CLOSE && scanner.depth < depth) {
        if (!isEmpty) old.content = unprefixed(textOf(from, before), prefix)
        return old
      }
      if (token === OPEN && scanner.name === 'f') start = scanner.tagStart
      else if (token === CLOSE && start >= 0 && scanner.depth === depth) {
        old.formula = unprefixed(textOf(start, scanner.at), prefix)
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
  /** The cells that its formula fills. */
  block?: CellRange
}

export function storedValue({ type, text }: StoredResult): CellValue {
  if (type === 'b') return /^(1|true)$/.test(text)
  if (type === 'e') return { message: text }
  return type === 'str' || !text ? text : Number(text)
}

/** Some programs write formulas without working them out. */
export const hasResult = ({ type, text }: StoredResult): boolean => !!text || type === 'str'

/** Of each cell with a formula, and those that one of them fills, its place as row times columns plus column. */
export function storedResults(bytes: Uint8Array): StoredResult[] {
  const scanner = new XmlScanner(bytes)
  const found: StoredResult[] = []
  const blocks: CellRange[] = []
  let [r, c, type] = [-1, -1, undefined as string | undefined]
  let current: StoredResult | undefined
  let isValue = false
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token === TEXT) {
      if (isValue && current) current.text += scanner.text
      continue
    }
    isValue = false
    if (token !== OPEN) continue
    const { name } = scanner
    if (name === 'row') {
      const number = scanner.numberIn('r')
      r = number > 0 ? number - 1 : r + 1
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
      }
    } else if (name === 'v') isValue = true
  }
  return found
}

/** The part with these rows alone. */
export function withRowsOnly(bytes: Uint8Array, rows: ReadonlySet<number>): Uint8Array {
  const scanner = new XmlScanner(bytes)
  const pieces: Uint8Array[] = []
  let [copied, r] = [0, -1]
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'row' || scanner.depth !== 3) continue
    const number = scanner.numberIn('r')
    r = number > 0 ? number - 1 : r + 1
    if (rows.has(r)) continue
    pieces.push(bytes.subarray(copied, scanner.tagStart))
    while (scanner.next() !== CLOSE || scanner.depth > 2);
    copied = scanner.at
  }
  return joined([...pieces, bytes.subarray(copied)])
}

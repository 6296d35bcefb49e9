// A worksheet's part after rows or columns came or went: its cells in their new places, and all formulas.

import { CLOSE, END, OPEN, XmlScanner } from '../../../../office/xmlScanner'
import { cellName, parseRange } from '../../../model/address'
import { type CellRange, MAX_COLS } from '../../../model/records'
import { placeAfter, type Shift, shiftIndex, shiftRange } from '../../../model/shift'
import { areaName } from '../write/context'
import { joined } from './xml'

const decoder = new TextDecoder()

/** `shift` moves the sheet's own cells; `around` rewrites what stands before and after them. */
export function movedRows(
  bytes: Uint8Array,
  shift: Shift | undefined,
  formula: (text: string) => string,
  around: (text: string) => string,
): Uint8Array {
  const scanner = new XmlScanner(bytes)
  const pieces: (Uint8Array | string)[] = []
  let copied = 0
  let isChanged = false
  const textOf = (from: number, to: number) => decoder.decode(bytes.subarray(from, to))
  const replace = (from: number, to: number, text: string) => {
    if (text === textOf(from, to)) return
    pieces.push(bytes.subarray(copied, from), text)
    copied = to
    isChanged = true
  }
  /** To the end of the element that was just opened. */
  const skip = () => {
    const { depth } = scanner
    while (scanner.next() !== CLOSE || scanner.depth >= depth);
  }
  /** The last tag with other attributes; without those that have no value now. */
  const withAttributes = (attributes: Readonly<Record<string, string | undefined>>) => {
    let head = textOf(scanner.tagStart, scanner.at)
    for (const [name, value] of Object.entries(attributes)) {
      const own = new RegExp(` ${name}="[^"]*"`)
      const next = value === undefined ? '' : ` ${name}="${value}"`
      head = own.test(head) ? head.replace(own, next) : head.replace(/^<[^\s/>]+/, tag => tag + next)
    }
    replace(scanner.tagStart, scanner.at, head)
  }

  let token = scanner.next()
  while (token !== END && !(token === OPEN && scanner.depth === 2 && scanner.name === 'sheetData'))
    token = scanner.next()
  if (token === END) {
    const text = textOf(0, bytes.length)
    const moved = around(text)
    return moved === text ? bytes : joined([moved])
  }
  replace(0, scanner.tagStart, around(textOf(0, scanner.tagStart)))
  let [r, c] = [-1, -1]
  for (;;) {
    token = scanner.next()
    if (token === CLOSE && scanner.depth < 2) break
    if (token === END) return bytes
    if (token !== OPEN) continue
    const start = scanner.tagStart
    const { name } = scanner
    if (name === 'row') {
      const number = scanner.numberIn('r')
      r = number > 0 ? number - 1 : r + 1
      c = -1
      if (shift?.axis === 'cols') withAttributes({ spans: undefined })
      if (shift?.axis !== 'rows') continue
      const next = shiftIndex(r, shift)
      if (next === null) {
        skip()
        replace(start, scanner.at, '')
      } else if (next !== r || number <= 0) {
        withAttributes({ r: String(next + 1) })
      }
    } else if (name === 'c') {
      const place = scanner.cell('r')
      c = place < 0 ? c + 1 : place % MAX_COLS
      if (!shift) continue
      const next = shiftIndex(shift.axis === 'rows' ? r : c, shift)
      if (next === null) {
        skip()
        replace(start, scanner.at, '')
      } else if (next !== (shift.axis === 'rows' ? r : c) || place < 0) {
        withAttributes({ r: shift.axis === 'rows' ? cellName(next, c) : cellName(r, next) })
      }
    } else if (name === 'f') {
      const moved = ['ref', 'r1', 'r2'].flatMap(each => {
        const range = shift && parseRange(scanner.attribute(each) ?? '')
        const next =
          range && (scanner.attribute('t') === 'array' ? placed(range, shift!) : shiftRange(range, shift!))
        return next ? [[each, areaName(next)]] : []
      })
      if (moved.length) withAttributes(Object.fromEntries(moved))
      if (scanner.closesItself) continue
      const from = scanner.at
      let to = from
      while (scanner.next() !== CLOSE) to = scanner.at
      replace(from, to, formula(textOf(from, to)))
    }
  }
  const text = textOf(scanner.at, bytes.length)
  const last = around(text)
  if (last !== text) {
    pieces.push(bytes.subarray(copied, scanner.at), last)
    copied = bytes.length
    isChanged = true
  }
  if (!isChanged) return bytes
  return joined([...pieces, bytes.subarray(copied)])
}

/** What an array formula fills stays as large as it is. */
function placed({ top, left, bottom, right }: CellRange, shift: Shift): CellRange {
  const [r, c] = shift.axis === 'rows' ? [placeAfter(top, shift), left] : [top, placeAfter(left, shift)]
  return { top: r, left: c, bottom: r + bottom - top, right: c + right - left }
}

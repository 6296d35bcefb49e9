// A worksheet's part after rows or columns came or went: its cells in their new places, and all formulas.

import { CLOSE, END, OPEN, type Token, XmlScanner } from '../../../../office/xmlScanner'
import { cellName, parseRange } from '../../../model/address'
import { type Shift, shiftIndex, shiftRange } from '../../../model/shift'
import { areaName } from '../write/context'
import { columnAfter, opensRows, rowAfter, Splice } from './xml'

type Rewrite = (text: string) => string

/** `shift` moves the sheet's own cells; `around` rewrites what stands before and after them. */
export const movedRows = (
  bytes: Uint8Array,
  shift: Shift | undefined,
  formula: Rewrite,
  around: Rewrite,
): Uint8Array => new MovedPart(bytes, shift, formula, around).finish()

class MovedPart {
  private readonly scanner: XmlScanner
  private readonly part: Splice
  /** Where the last row and cell stood before. */
  private r = -1
  private c = -1

  constructor(
    private readonly bytes: Uint8Array,
    private readonly shift: Shift | undefined,
    private readonly formula: Rewrite,
    private readonly around: Rewrite,
  ) {
    this.scanner = new XmlScanner(bytes)
    this.part = new Splice(bytes)
  }

  finish(): Uint8Array {
    const { scanner, bytes, part } = this
    let token = scanner.next()
    while (token !== END && !opensRows(token, scanner)) token = scanner.next()
    this.rewrite(0, token === END ? bytes.length : scanner.tagStart, this.around)
    if (token === END) return part.finish()
    for (token = scanner.next(); !(token === CLOSE && scanner.depth < 2); token = scanner.next()) {
      if (token === END) return bytes
      if (token === OPEN) this.move()
    }
    this.rewrite(scanner.at, bytes.length, this.around)
    return part.finish()
  }

  private rewrite(from: number, to: number, change: Rewrite): void {
    const text = this.part.text(from, to)
    const next = change(text)
    if (next !== text) this.part.replace(from, to, next)
  }

  /** The element that was just opened. */
  private move(): void {
    const { name } = this.scanner
    if (name === 'row') this.moveRow()
    else if (name === 'c') this.moveCell()
    else if (name === 'f') this.moveFormula()
  }

  private moveRow(): void {
    const { scanner, shift } = this
    const isNumbered = scanner.numberIn('r') > 0
    this.r = rowAfter(this.r, scanner)
    this.c = -1
    if (shift?.axis === 'cols') this.setAttributes({ spans: undefined })
    if (shift?.axis !== 'rows') return
    const next = shiftIndex(this.r, shift)
    if (next === null) this.drop()
    else if (next !== this.r || !isNumbered) this.setAttributes({ r: String(next + 1) })
  }

  private moveCell(): void {
    const { scanner, shift } = this
    const isPlaced = scanner.cell('r') >= 0
    this.c = columnAfter(this.c, scanner)
    if (!shift) return
    const { r, c } = this
    const isInRows = shift.axis === 'rows'
    const next = shiftIndex(isInRows ? r : c, shift)
    if (next === null) this.drop()
    else if (next !== (isInRows ? r : c) || !isPlaced)
      this.setAttributes({ r: isInRows ? cellName(next, c) : cellName(r, next) })
  }

  private moveFormula(): void {
    const { scanner, shift } = this
    const moved = ['ref', 'r1', 'r2'].flatMap(name => {
      const range = shift && parseRange(scanner.attribute(name) ?? '')
      const next = range && shiftRange(range, shift)
      return next ? [[name, areaName(next)]] : []
    })
    if (moved.length) this.setAttributes(Object.fromEntries(moved))
    if (scanner.closesItself) return
    const from = scanner.at
    let to = from
    while (scanner.next() !== CLOSE) to = scanner.at
    this.rewrite(from, to, this.formula)
  }

  /** Takes the element away. */
  private drop(): void {
    const { scanner } = this
    const { depth, tagStart } = scanner
    let token: Token
    do token = scanner.next()
    while (token !== CLOSE || scanner.depth >= depth)
    this.part.replace(tagStart, scanner.at, '')
  }

  /** In its tag; those without a value go. */
  private setAttributes(attributes: Readonly<Record<string, string | undefined>>): void {
    this.rewrite(this.scanner.tagStart, this.scanner.at, tag => {
      let next = tag
      for (const [name, value] of Object.entries(attributes)) {
        const own = new RegExp(` ${name}="[^"]*"`)
        const xml = value === undefined ? '' : ` ${name}="${value}"`
        next = own.test(next) ? next.replace(own, xml) : next.replace(/^<[^\s/>]+/, start => start + xml)
      }
      return next
    })
  }
}

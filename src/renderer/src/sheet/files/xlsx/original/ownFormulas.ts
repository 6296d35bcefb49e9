// Formulas that a file states once for several cells: each gets its own before the first cell changes or anything moves.

import { escapeXml } from '../../../../office'
import { END, OPEN, XmlScanner } from '../../../../office/xmlScanner'
import { cellCount, inRange } from '../../../model/address'
import { type CellRange, MAX_COLS } from '../../../model/records'
import { type Shift, shiftRange } from '../../../model/shift'
import { formulasOf, type StoredResult, storedResults } from './rows'
import { columnAfter, filled, prefixOf, rowAfter, Splice } from './xml'

/** Whether the cells of a block stay together. */
function staysWhole(block: CellRange, shifts: readonly Shift[]): boolean {
  let range = block
  for (const shift of shifts) {
    const next = shiftRange(range, shift)
    if (!next) return true
    if (cellCount(next) !== cellCount(range)) return false
    range = next
  }
  return true
}

/**
 * Cells that share a formula get its text; `isMeant` takes the number under which they do. Those that one formula fills,
 * and that the shifts part, are marked as `isPart` of `StoredResult` says: what becomes of them is seen afterwards.
 */
export function withOwnFormulas(
  bytes: Uint8Array,
  isMeant: (shared: string) => boolean = () => true,
  shifts: readonly Shift[] = [],
): Uint8Array {
  const stored = storedResults(bytes)
  const parted = stored.flatMap(({ block }) => (block && !staysWhole(block, shifts) ? [block] : []))
  const isParted = ({ place }: StoredResult) =>
    parted.some(block => inRange(block, Math.floor(place / MAX_COLS), place % MAX_COLS))
  const isSharing = ({ shared }: StoredResult) => shared !== undefined && isMeant(shared)
  const own = new Map(
    stored.filter(result => isSharing(result) || isParted(result)).map(result => [result.place, result]),
  )
  if (!own.size) return bytes
  const formulaOf = formulasOf(stored)
  const scanner = new XmlScanner(bytes)
  const part = new Splice(bytes)
  let result: StoredResult | undefined
  let [r, c] = [-1, -1]
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN) continue
    const { name, tagStart, at, closesItself } = scanner
    if (name === 'row') {
      r = rowAfter(r, scanner)
      c = -1
    } else if (name === 'c') {
      c = columnAfter(c, scanner)
      result = own.get(r * MAX_COLS + c)
      if (result && !result.hasFormula && !closesItself)
        part.insert(at, `<${prefixOf(part.text(tagStart, at))}f t="array"/>`)
    } else if (name === 'f' && result) {
      const tag = part.text(tagStart, at)
      if (!isSharing(result)) {
        part.replace(tagStart, at, tag.replace(/^(<[^\s/>]+)[^/>]*/, '$1 t="array"'))
        continue
      }
      const formula = formulaOf(result)
      if (!formula) continue
      const isEmpty = closesItself || part.text(at, at + 2) === '</'
      const text = isEmpty ? escapeXml(formula.slice(1)) : ''
      const plain = tag.replace(/ (?:t|si|ref)="[^"]*"/g, '')
      part.replace(tagStart, at, closesItself ? filled(plain, text) : plain + text)
    }
  }
  return part.finish()
}

// Formulas that a file states once for several cells: each gets its own before the first cell changes or anything moves.

import { escapeXml } from '../../../../office'
import { END, OPEN, XmlScanner } from '../../../../office/xmlScanner'
import { formulasOf, storedResults } from './rows'
import { filled, Splice } from './xml'

/** `isMeant` takes the number under which cells share a formula. */
export function withOwnFormulas(
  bytes: Uint8Array,
  isMeant: (shared: string) => boolean = () => true,
): Uint8Array {
  const sharing = storedResults(bytes).filter(({ shared }) => shared !== undefined && isMeant(shared))
  if (!sharing.length) return bytes
  const formulaOf = formulasOf(sharing)
  const scanner = new XmlScanner(bytes)
  const part = new Splice(bytes)
  let next = 0
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'f' || scanner.attribute('t') !== 'shared') continue
    if (!isMeant(scanner.attribute('si') ?? '')) continue
    const { tagStart, at, closesItself } = scanner
    const formula = formulaOf(sharing[next++])
    if (!formula) continue
    const tag = part.text(tagStart, at).replace(/ (?:t|si|ref)="[^"]*"/g, '')
    const isEmpty = closesItself || part.text(at, at + 2) === '</'
    const text = isEmpty ? escapeXml(formula.slice(1)) : ''
    part.replace(tagStart, at, closesItself ? filled(tag, text) : tag + text)
  }
  return part.finish()
}

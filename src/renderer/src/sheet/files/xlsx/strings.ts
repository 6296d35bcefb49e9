// Shared texts: what cells name by number. Runs are joined, and how letters sound is left out.

import { END, OPEN, readRuns, XmlScanner } from '../../../office/xmlScanner'
import { FileError } from '../records'

/** As many as there may be cells. */
const MOST_STRINGS = 4_000_000

/** `onLooks` hears of texts whose parts look different. */
export function readStrings(bytes: Uint8Array | undefined, onLooks?: (number: number) => void): string[] {
  const strings: string[] = []
  if (!bytes) return strings
  const scanner = new XmlScanner(bytes)
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'si') continue
    strings.push(unescaped(readRuns(scanner, () => onLooks?.(strings.length))))
    if (strings.length > MOST_STRINGS) throw new FileError('too_large')
  }
  return strings
}

/** "_x000D_" stands for a character that XML cannot hold. */
export function unescaped(text: string): string {
  if (!text.includes('_x')) return text
  return text.replace(/_x([\da-f]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
}

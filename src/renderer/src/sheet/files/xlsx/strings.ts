// Shared texts: what cells name by number. Runs are joined, and how letters sound is left out.

import { FileError } from '../records'
import { END, OPEN, readText, XmlScanner } from './scanner'

/** As many as there may be cells. */
const MOST_STRINGS = 4_000_000

/** How letters sound, written above them. */
export const RUBY = 'rPh'

/** `onLooks` hears of texts whose parts look different. */
export function readStrings(bytes: Uint8Array | undefined, onLooks?: () => void): string[] {
  const strings: string[] = []
  if (!bytes) return strings
  const scanner = new XmlScanner(bytes)
  for (let token = scanner.next(); token !== END; token = scanner.next()) {
    if (token !== OPEN || scanner.name !== 'si') continue
    strings.push(unescaped(readRuns(scanner, onLooks)))
    if (strings.length > MOST_STRINGS) throw new FileError('too_large')
  }
  return strings
}

/** The text in an element of texts and runs. Blanks between its elements do not count. */
export function readRuns(scanner: XmlScanner, onLooks?: () => void): string {
  let text = ''
  let runs = 0
  const { depth } = scanner
  for (;;) {
    const token = scanner.next()
    if (token === OPEN && scanner.name === 't') text += readText(scanner)
    else if (token === OPEN && scanner.name === RUBY) readText(scanner)
    else if (token === OPEN && scanner.name === 'r') runs++
    else if (scanner.depth < depth) {
      if (runs > 1) onLooks?.()
      return text
    }
  }
}

/** "_x000D_" stands for a character that XML cannot hold. */
export function unescaped(text: string): string {
  if (!text.includes('_x')) return text
  return text.replace(/_x([\da-f]{4})_/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
}

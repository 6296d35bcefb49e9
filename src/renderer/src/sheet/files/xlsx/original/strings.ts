// Shared texts: those of changed cells come to the end, and those that no cell has any more are emptied.

import { END, OPEN, readText, XmlScanner } from '../../../../office/xmlScanner'
import { textXml } from '../write/notes'
import { filled, prefixed, prefixOf, Splice, Unpatchable } from './xml'

export class FileStrings {
  private readonly added = new Map<string, number>()
  private readonly there = new Map<string, number>()
  /** Numbers of texts that a changed cell had. */
  readonly left = new Set<number>()
  /** And those of them in whose place another one came. */
  readonly replaced = new Set<number>()
  /** Looks of single words went with a text that was replaced. */
  hasLostLooks = false

  constructor(
    private readonly texts: readonly string[],
    /** Numbers of texts in which single words have looks of their own. */
    readonly rich: ReadonlySet<number>,
  ) {
    for (let i = texts.length - 1; i >= 0; i--) this.there.set(texts[i], i)
  }

  /** The file's own where it has the text, so that sorted cells keep the looks of single words. */
  of(text: string): number {
    const own = this.there.get(text) ?? this.added.get(text)
    if (own !== undefined) return own
    const number = this.texts.length + this.added.size
    this.added.set(text, number)
    return number
  }

  /** The part now; the source itself when nothing came or went. `isUsed` tells whether some cell has the text. */
  bytes(source: Uint8Array, isUsed: (texts: ReadonlySet<string>) => ReadonlySet<string>): Uint8Array {
    const { texts, added } = this
    const used = this.left.size ? isUsed(new Set([...this.left].map(i => texts[i]))) : new Set()
    const gone = new Set([...this.left].filter(i => !used.has(texts[i])))
    this.hasLostLooks = [...gone].some(i => this.rich.has(i) && this.replaced.has(i))
    if (!added.size && !gone.size) return source
    const scanner = new XmlScanner(source)
    const part = new Splice(source)
    const newTexts = [...added.keys()].map(text => `<si>${textXml(text)}</si>`).join('')
    let [i, prefix] = [0, '']
    for (let before = 0, token = scanner.next(); token !== END; before = scanner.at, token = scanner.next()) {
      const { tagStart, at } = scanner
      if (token === OPEN && scanner.depth === 1) {
        const head = part.text(tagStart, at)
        prefix = prefixOf(head)
        const unique = texts.length + added.size
        const now = head
          .replace(/ uniqueCount="\d+"/, ` uniqueCount="${unique}"`)
          .replace(/ count="(\d+)"/, (_, count) => ` count="${Math.max(Number(count), unique)}"`)
        if (scanner.closesItself) {
          part.replace(tagStart, at, filled(now, prefixed(newTexts, prefix)))
          break
        }
        part.replace(tagStart, at, now)
      } else if (token === OPEN && scanner.name === 'si') {
        readText(scanner)
        if (gone.has(i++)) part.replace(tagStart, scanner.at, prefixed('<si><t/></si>', prefix))
      } else if (token !== OPEN && scanner.depth === 0) part.insert(before, prefixed(newTexts, prefix))
    }
    // An older dialect has other names for them.
    if (i !== texts.length) throw new Unpatchable('other shared texts')
    return part.finish()
  }
}

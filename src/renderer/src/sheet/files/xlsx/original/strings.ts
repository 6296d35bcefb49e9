// Shared texts: those of changed cells come to the end, and those that no cell has any more are emptied.

import { END, OPEN, readText, XmlScanner } from '../../../../office/xmlScanner'
import { textXml } from '../write/notes'
import { joined, prefixed, Unpatchable } from './xml'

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
    const pieces: (Uint8Array | string)[] = []
    let [copied, i, prefix] = [0, 0, '']
    const copyTo = (at: number) => {
      pieces.push(source.subarray(copied, at))
      copied = at
    }
    const newTexts = () =>
      prefixed([...added.keys()].map(text => `<si>${textXml(text)}</si>`).join(''), prefix)
    for (let before = 0, token = scanner.next(); token !== END; before = scanner.at, token = scanner.next()) {
      if (token === OPEN && scanner.depth === 1) {
        const head = new TextDecoder().decode(source.subarray(scanner.tagStart, scanner.at))
        prefix = /^<([\w.-]+:)?/.exec(head)![1] ?? ''
        copyTo(scanner.tagStart)
        copied = scanner.at
        const now = head.replace(/ uniqueCount="\d+"/, ` uniqueCount="${texts.length + added.size}"`)
        if (scanner.closesItself) {
          pieces.push(now.replace(/\s*\/>$/, '>'), newTexts(), `</${prefix}sst>`)
          break
        }
        pieces.push(now)
      } else if (token === OPEN && scanner.name === 'si') {
        const start = scanner.tagStart
        readText(scanner)
        if (gone.has(i++)) {
          copyTo(start)
          pieces.push(prefixed('<si><t/></si>', prefix))
          copied = scanner.at
        }
      } else if (token !== OPEN && scanner.depth === 0) {
        copyTo(before)
        pieces.push(newTexts())
      }
    }
    // An older dialect has other names for them.
    if (i !== texts.length) throw new Unpatchable('other shared texts')
    copyTo(source.length)
    return joined(pieces)
  }
}

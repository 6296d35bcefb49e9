// Scanner: the large XML parts of a workbook gone through byte by byte, without a text or an object for each element.

import { textOfCodes } from '../../../common/longLists'
import type { Archive } from './archive'

export const END = 0
export const OPEN = 1
export const CLOSE = 2
export const TEXT = 3
export type Token = typeof END | typeof OPEN | typeof CLOSE | typeof TEXT

const [LT, GT, SLASH, AMP, EQUALS, COLON, BANG, QUESTION, DASH, BRACKET] = [
  60, 62, 47, 38, 61, 58, 33, 63, 45, 91,
]
const [DOUBLE, SINGLE, HASH, SEMICOLON] = [34, 39, 35, 59]
const MOST_NUMBERED = 4096 // bytes; its letters go to one call as arguments

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

const decoder = new TextDecoder()

/** Reads UTF-8. Throws on tags that do not fit together; names are those without their prefix. */
export class XmlScanner {
  /** Of the last tag. */
  name = ''
  /** How many elements are open; the one just opened counts. */
  depth = 0
  /** Where the last opening tag begins. */
  tagStart = 0
  /** Where reading goes on: after the last tag or text. */
  at = 0
  private textStart = 0
  private textEnd = 0
  private isPlain = true // the text has no entities
  /** The last opening tag is the whole element. */
  closesItself = false
  private readonly open: number[] = [] // hashes of the full names
  private readonly names = new Map<number, string>()
  /** Four places for each attribute of the last tag: its local name and its value. */
  private readonly places: number[] = []
  private count = 0

  constructor(readonly bytes: Uint8Array) {
    if (bytes[0] === 0xef && bytes[1] === 0xbb) this.at = 3
  }

  next(): Token {
    if (this.closesItself) {
      this.closesItself = false
      return this.close(this.open[this.open.length - 1])
    }
    const { bytes } = this
    const { length } = bytes
    for (;;) {
      const start = this.at
      if (start >= length) {
        if (this.open.length) throw new Error('unclosed element')
        return END
      }
      if (bytes[start] !== LT) {
        this.readText(start)
        if (this.open.length) return TEXT
        continue
      }
      const next = bytes[start + 1]
      if (next === SLASH) {
        this.at = start + 2
        const hash = this.readName()
        this.skipTo(GT)
        return this.close(hash)
      }
      if (next === QUESTION) this.skipPast('?>')
      else if (next === BANG) {
        if (bytes[start + 2] === BRACKET) return this.readCharacters(start)
        if (bytes[start + 2] === DASH) this.skipPast('-->')
        else this.skipDeclaration()
      } else {
        this.readTag(start)
        return OPEN
      }
    }
  }

  private close(hash: number): Token {
    if (this.open.pop() !== hash) throw new Error('unexpected close tag')
    this.depth--
    return CLOSE
  }

  private readText(start: number): void {
    const { bytes } = this
    const { length } = bytes
    let at = start
    let isPlain = true
    while (at < length && bytes[at] !== LT) {
      if (bytes[at] === AMP) isPlain = false
      at++
    }
    this.textStart = start
    this.textEnd = at
    this.isPlain = isPlain
    this.at = at
  }

  private readCharacters(start: number): Token {
    this.skipPast(']]>')
    this.textStart = start + 9 // <![CDATA[
    this.textEnd = this.at - 3
    this.isPlain = true
    return TEXT
  }

  private skipTo(byte: number): void {
    const at = this.bytes.indexOf(byte, this.at)
    if (at < 0) throw new Error('unclosed tag')
    this.at = at + 1
  }

  private skipPast(mark: string): void {
    const last = mark.charCodeAt(mark.length - 1)
    do this.skipTo(last)
    while (![...mark].every((sign, i) => this.bytes[this.at - mark.length + i] === sign.charCodeAt(0)))
  }

  /** A document type, whose own entities are not known afterwards. */
  private skipDeclaration(): void {
    let depth = 0
    for (let { at } = this; at < this.bytes.length; at++) {
      if (this.bytes[at] === LT) depth++
      if (this.bytes[at] === GT && --depth === 0) {
        this.at = at + 1
        return
      }
    }
    throw new Error('unclosed declaration')
  }

  /** Leaves the local name in `name` and gives the hash of the full one. */
  private readName(): number {
    const { bytes } = this
    let { at } = this
    let start = at
    let hash = 0
    for (; ; at++) {
      const byte = bytes[at]
      // Blanks and the ends of a tag.
      if (!(byte > 32) || byte === GT || byte === SLASH) break
      if (byte === COLON) start = at + 1
      hash = (Math.imul(hash, 31) + byte) | 0
    }
    let name = this.names.get(hash)
    if (name === undefined) {
      name = decoder.decode(bytes.subarray(start, at))
      this.names.set(hash, name)
    }
    this.name = name
    this.at = at
    return hash
  }

  private readTag(start: number): void {
    const { bytes, places } = this
    const { length } = bytes
    this.tagStart = start
    this.at = start + 1
    const hash = this.readName()
    this.open.push(hash)
    this.depth++
    let count = 0
    let { at } = this
    for (;;) {
      while (bytes[at] <= 32) at++
      const byte = bytes[at]
      if (at >= length) throw new Error('unclosed tag')
      if (byte === GT) break
      if (byte === SLASH) {
        this.closesItself = true
        at++
        continue
      }
      let name = at
      while (at < length && bytes[at] !== EQUALS && bytes[at] > 32) {
        if (bytes[at] === COLON) name = at + 1
        at++
      }
      const end = at
      while (bytes[at] <= 32) at++
      if (bytes[at] !== EQUALS) throw new Error('attribute without value')
      at++
      while (bytes[at] <= 32) at++
      const quote = bytes[at]
      if (quote !== DOUBLE && quote !== SINGLE) throw new Error('unquoted attribute value')
      const from = ++at
      while (at < length && bytes[at] !== quote) at++
      if (at >= length) throw new Error('unclosed attribute value')
      places[count] = name
      places[count + 1] = end
      places[count + 2] = from
      places[count + 3] = at
      count += 4
      at++
    }
    this.count = count
    this.at = at + 1
  }

  /** Where the value of an attribute begins among `places`; -1 when the last tag has none of that name. */
  private find(name: string): number {
    const { bytes, places, count } = this
    const { length } = name
    next: for (let i = 0; i < count; i += 4) {
      const start = places[i]
      if (places[i + 1] - start !== length) continue
      for (let j = 0; j < length; j++) if (bytes[start + j] !== name.charCodeAt(j)) continue next
      return i + 2
    }
    return -1
  }

  attribute(name: string): string | undefined {
    const i = this.find(name)
    return i < 0 ? undefined : this.decode(this.places[i], this.places[i + 1], false)
  }

  /** An attribute that is a whole number; -1 for anything else. */
  numberIn(name: string): number {
    const i = this.find(name)
    return i < 0 ? -1 : this.whole(this.places[i], this.places[i + 1])
  }

  private whole(from: number, to: number): number {
    if (from === to || to - from > 15) return -1
    let number = 0
    for (let at = from; at < to; at++) {
      const digit = this.bytes[at] - 48
      if (digit < 0 || digit > 9) return -1
      number = number * 10 + digit
    }
    return number
  }

  /** An attribute that is a cell's address, as its row times 2^14 plus its column; -1 for anything else. */
  cell(name: string): number {
    const i = this.find(name)
    if (i < 0) return -1
    let at = this.places[i]
    const to = this.places[i + 1]
    let col = 0
    for (; at < to; at++) {
      const letter = (this.bytes[at] & ~32) - 64
      if (letter < 1 || letter > 26) break
      col = col * 26 + letter
    }
    const row = this.whole(at, to)
    return col > 0 && col <= 16_384 && row > 0 ? (row - 1) * 16_384 + col - 1 : -1
  }

  attributes(): Record<string, string> {
    const all: Record<string, string> = {}
    for (let i = 0; i < this.count; i += 4) {
      const name = decoder.decode(this.bytes.subarray(this.places[i], this.places[i + 1]))
      if (name !== '__proto__') all[name] = this.decode(this.places[i + 2], this.places[i + 3], false)
    }
    return all
  }

  get text(): string {
    return this.decode(this.textStart, this.textEnd, this.isPlain)
  }

  /** The last text as a number; NaN for a text that is none. */
  get number(): number {
    const { bytes, textStart, textEnd } = this
    // Up to 15 digits with a point are exact as one division; everything else takes the long way.
    if (textEnd - textStart > 15) return this.longNumber()
    let at = textStart
    const isNegative = bytes[at] === DASH
    if (isNegative) at++
    let digits = 0
    let scale = 0
    for (; at < textEnd; at++) {
      const digit = bytes[at] - 48
      if (digit >= 0 && digit <= 9) {
        digits = digits * 10 + digit
        scale *= 10
      } else if (bytes[at] === 46 && scale === 0) scale = 1
      else return this.longNumber()
    }
    if (textEnd - textStart === (isNegative ? 1 : 0)) return Number.NaN
    const number = scale > 1 ? digits / scale : digits
    return isNegative ? -number : number
  }

  private longNumber(): number {
    const text = this.text.trim()
    return text ? Number(text) : Number.NaN
  }

  /** Some programs write every Arabic letter by its number, as "&#1575;". Null for a text with anything harder. */
  private numbered(from: number, to: number): string | null {
    const { bytes } = this
    const codes: number[] = []
    for (let at = from; at < to; at++) {
      let code = bytes[at]
      if (code > 127 || code < 32) return null
      if (code === AMP) {
        if (bytes[at + 1] !== HASH) return null
        const start = at + 2
        while (at < to && bytes[at] !== SEMICOLON) at++
        code = at < to ? this.whole(start, at) : -1
        if (code < 0 || code > 0xffff) return null
      }
      codes.push(code)
    }
    return textOfCodes(Uint16Array.from(codes))
  }

  private decode(from: number, to: number, isPlain: boolean): string {
    const { bytes } = this
    const numbered =
      bytes[from] === AMP && !isPlain && to - from < MOST_NUMBERED ? this.numbered(from, to) : null
    if (numbered !== null) return numbered
    let text = ''
    if (to - from < 32) {
      let at = from
      for (; at < to && bytes[at] < 128; at++) text += String.fromCharCode(bytes[at])
      if (at < to) text = decoder.decode(bytes.subarray(from, to))
    } else text = decoder.decode(bytes.subarray(from, to))
    if (text.includes('\r')) text = text.replace(/\r\n?/g, '\n')
    return isPlain || !text.includes('&') ? text : text.replace(/&([^;&]*);?/g, entity)
  }
}

/** All the text in the element that was just opened; what `skips` names is left out with all that it holds. */
export function readText(scanner: XmlScanner, skips = ''): string {
  let text = ''
  const { depth } = scanner
  for (;;) {
    const token = scanner.next()
    if (token === TEXT) text += scanner.text
    else if (token === CLOSE && scanner.depth < depth) return text
    else if (token === OPEN && scanner.name === skips) readText(scanner)
  }
}

/** How letters sound, written above them. */
const RUBY = 'rPh'

interface Run {
  text: string
  font: string
  look: string
}

const FONT = ['rFont', 'family', 'charset', 'scheme']
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

/** Some programs cut every text between Arabic and other letters, which have a font each. */
function lookDifferent(runs: readonly Run[]): boolean {
  const fonts = new Map<boolean, string>()
  return runs.some(({ text, font, look }) => {
    const isRtl = RIGHT_TO_LEFT.test(text)
    const usual = fonts.get(isRtl) ?? font
    fonts.set(isRtl, usual)
    return font !== usual || look !== runs[0].look
  })
}

/** The text in an element of texts and runs. Blanks between its elements do not count. */
export function readRuns(scanner: XmlScanner, onLooks?: () => void): string {
  let text = ''
  const runs: Run[] = []
  const { depth } = scanner
  for (;;) {
    const token = scanner.next()
    const run = runs.at(-1)
    if (token === OPEN && scanner.name === 't') {
      const part = readText(scanner)
      text += part
      if (run) run.text += part
    } else if (token === OPEN && scanner.name === RUBY) readText(scanner)
    else if (token === OPEN && scanner.name === 'r') runs.push({ text: '', font: '', look: '' })
    else if (token === OPEN && run && onLooks && scanner.depth === depth + 3)
      run[FONT.includes(scanner.name) ? 'font' : 'look'] +=
        scanner.name + JSON.stringify(scanner.attributes())
    else if (scanner.depth < depth) {
      if (runs.length > 1 && lookDifferent(runs)) onLooks?.()
      return text
    }
  }
}

function entity(whole: string, name: string): string {
  if (!whole.endsWith(';')) throw new Error('unclosed entity')
  const code = /^#(?:x([\da-f]+)|(\d+))$/i.exec(name)
  if (code) return String.fromCodePoint(code[1] ? Number.parseInt(code[1], 16) : Number(code[2]))
  if (!Object.hasOwn(ENTITIES, name)) throw new Error('undefined entity')
  return ENTITIES[name]
}

/** A part as UTF-8, whatever it was written in; empty for one that is not there. */
export function utf8Part(archive: Archive, part: string): Uint8Array {
  const bytes = archive.bytes(part) ?? new Uint8Array()
  const isWide = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff)
  return isWide ? new TextEncoder().encode(archive.text(part)) : bytes
}

// Reading the drawing commands of a page, held as text with one character for each byte.

export type Value =
  | number
  | boolean
  | null
  | { str: number[] }
  | { name: string }
  | { dict: string } // as written, from << to >>
  | Value[]

export const isSpace = (code: number) =>
  code === 32 || code === 10 || code === 13 || code === 9 || code === 0 || code === 12
const DELIMITERS = new Set([...'()<>[]{}/%'].map(char => char.charCodeAt(0)))
const isDelimiter = (code: number) => DELIMITERS.has(code)

/**
 * Tied to the start alone, so what follows the digits is dropped: 1.2.3 reads as 1.2.
 */
const NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)/
const KEYWORDS: Record<string, boolean | null> = { true: true, false: false, null: null }
const ESCAPES: Record<string, number> = { n: 10, r: 13, t: 9, b: 8, f: 12 }
/**
 * Sticky, so it matches at `lastIndex` or not at all.
 */
const OCTAL = /[0-7]{1,3}/y
const MAX_DEPTH = 200 // nesting that no program writes

/**
 * A cursor over the text: each read starts at `at` and leaves it behind what was read. An
 * undefined value with an empty `word` may be a stray delimiter as well as the end, so a caller
 * that loops has to compare `at` with the length.
 */
export class Scanner {
  at = 0
  /** The operator last met; the caller clears it before each read. */
  word = ''
  /**
   * Shared by arrays and dictionaries, since they nest in each other through value().
   */
  private depth = 0

  constructor(readonly s: string) {}

  /** Moves past white space and comments. */
  skip(): void {
    for (; this.at < this.s.length; this.at++) {
      const code = this.s.charCodeAt(this.at)
      if (code === 37) {
        while (this.at < this.s.length && !/[\r\n]/.test(this.s[this.at]!)) this.at++
        // Back by one, as the loop steps on by itself; it then meets the line break as white
        // space, or stops at the end of the text.
        this.at--
      } else if (!isSpace(code)) return
    }
  }

  /** One operand; nothing at the end, at an operator (then in `word`) and at a stray closing delimiter. */
  value(): Value | undefined {
    this.skip()
    const char = this.s[this.at]
    if (char === undefined) return undefined
    if (char === '(') return { str: this.literal() }
    if (char === '<') return this.s[this.at + 1] === '<' ? { dict: this.dict() } : { str: this.hex() }
    if (char === '/') return { name: this.name() }
    if (char === '[') return this.array()
    if (isDelimiter(char.charCodeAt(0))) {
      // Stepping over the stray sign keeps loops around value() moving.
      this.at++
      return undefined
    }
    const word = this.bare()
    // A doubled minus counts as one: --5 reads as -5.
    const number = NUMBER.exec(word) ?? (word.startsWith('--') ? NUMBER.exec(word.slice(1)) : null)
    if (number) return Number(number[0])
    // An own key is asked for, so that a word such as "constructor" stays an operator.
    if (Object.hasOwn(KEYWORDS, word)) return KEYWORDS[word]
    this.word = word
    return undefined
  }

  /** Moves past the dictionary, the data and the end of an inline picture, from just after its BI. */
  skipInlineImage(): void {
    const start = this.s.indexOf('ID', this.at)
    let end = start < 0 ? -1 : this.s.indexOf('EI', start + 2)
    while (end >= 0) {
      const after = this.s.charCodeAt(end + 2)
      // The letters EI can turn up within the data, so they end it only with white space before
      // them and white space or the end of the text after them.
      if (isSpace(this.s.charCodeAt(end - 1)) && (Number.isNaN(after) || isSpace(after))) {
        this.at = end + 2
        return
      }
      end = this.s.indexOf('EI', end + 2)
    }
    this.at = this.s.length
  }

  private bare(): string {
    const start = this.at
    while (this.at < this.s.length) {
      const code = this.s.charCodeAt(this.at)
      if (isSpace(code) || isDelimiter(code)) break
      this.at++
    }
    return this.s.slice(start, this.at)
  }

  private name(): string {
    this.at++
    // The two digits after # are a character code: A#20B becomes "A B".
    return this.bare().replace(/#([0-9a-f]{2})/gi, (_all, code) => String.fromCharCode(parseInt(code, 16)))
  }

  private array(): Value[] {
    const list: Value[] = []
    this.at++
    if (++this.depth > MAX_DEPTH) return list
    for (;;) {
      this.skip()
      if (this.at >= this.s.length) break
      if (this.s[this.at] === ']') {
        this.at++
        break
      }
      const value = this.value()
      // Operators and strays within the brackets are left out of the list.
      if (value !== undefined) list.push(value)
    }
    this.depth--
    return list
  }

  private dict(): string {
    const start = this.at
    this.at += 2
    if (++this.depth <= MAX_DEPTH)
      for (;;) {
        this.skip()
        if (this.at >= this.s.length) break
        if (this.s.startsWith('>>', this.at)) {
          this.at += 2
          break
        }
        // The value is read just to get past it: a >> within a string, as in <</K(>>)>>, must not
        // end the dictionary.
        this.value()
      }
    this.depth--
    return this.s.slice(start, this.at)
  }

  private hex(): number[] {
    const end = this.s.indexOf('>', this.at)
    let digits = this.s.slice(this.at + 1, end < 0 ? undefined : end).replace(/[\0\t\n\f\r ]/g, '')
    this.at = end < 0 ? this.s.length : end + 1
    // Three digits 414 become 4140, which gives the bytes 65 and 64.
    if (digits.length % 2) digits += '0'
    const bytes: number[] = []
    // A pair that is no hexadecimal number gives 0, so the bytes after it keep their places.
    for (let i = 0; i < digits.length; i += 2) bytes.push(parseInt(digits.slice(i, i + 2), 16) || 0)
    return bytes
  }

  private literal(): number[] {
    const bytes: number[] = []
    let depth = 1
    for (this.at++; this.at < this.s.length; this.at++) {
      const char = this.s[this.at]!
      if (char === '\\') {
        this.escape(bytes)
        continue
      }
      if (char === '(') depth++
      // Inner brackets are kept as text, and only the one that brings the depth to 0 ends the
      // string. Escaped ones never get here, as escape() takes them.
      if (char === ')' && --depth === 0) {
        this.at++
        break
      }
      bytes.push(char.charCodeAt(0))
    }
    return bytes
  }

  /** Leaves `at` on the last character of the escape. */
  private escape(bytes: number[]): void {
    const next = this.s[++this.at]
    // A backslash before a line break adds no byte; a CR with LF after it counts as one break.
    if (next === undefined || next === '\n') return
    if (next === '\r') {
      if (this.s[this.at + 1] === '\n') this.at++
      return
    }
    OCTAL.lastIndex = this.at
    const octal = OCTAL.exec(this.s)?.[0]
    if (octal) {
      // Three digits can exceed a byte, so the high bit is cut: \777 is 511 and gives 255.
      bytes.push(parseInt(octal, 8) & 255)
      this.at += octal.length - 1
    } else bytes.push(ESCAPES[next] ?? next.charCodeAt(0))
  }
}

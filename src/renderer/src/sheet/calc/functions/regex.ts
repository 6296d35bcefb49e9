// Regular expressions: a matcher that counts its steps, since a user's pattern must never hang the page.

import { spend } from '../effort'
import { TooManySteps } from '../values'

/**
 * A pattern is read once into a tree of nodes, and the tree is then walked over the text to find
 * the matches. `Parser` builds the tree by recursive descent, and `Pattern` runs it by
 * backtracking: each node gets the rest of the pattern as a function, and tries another way when
 * that function says no. Pattern and text are both split into code points, so all positions count
 * those and not UTF-16 units. The text, the group spans and the step count belong to the current
 * call of `matches`, which sets them afresh before the walk starts.
 */
type Node =
  | { kind: 'char'; test: (char: string) => boolean }
  | { kind: 'sequence'; parts: Node[] }
  | { kind: 'choice'; ways: Node[] }
  | { kind: 'group'; index: number; body: Node }
  | { kind: 'repeat'; body: Node; least: number; most: number; mode: 'greedy' | 'lazy' | 'possessive' }
  | { kind: 'anchor'; test: (text: readonly string[], at: number) => boolean }
  | { kind: 'look'; body: Node; isBehind: boolean; isNot: boolean }
  | { kind: 'atomic'; body: Node }
  | { kind: 'back'; index: number | string }

/** One match: its groups by number, the whole of it first; a group that took no part is undefined. */
export interface Match {
  /**
   * Counted in code points, with `end` just past the last one: an emoji before the match moves it
   * by 1, not by 2.
   */
  start: number
  end: number
  groups: (string | undefined)[]
}

/**
 * The limit is for one call of `matches` over all its starting places, since the counter is not
 * reset between them.
 */
const MAX_STEPS = 3_000_000
/** What one of them is of a formula's effort, and how many are counted at once. */
const STEPS_EACH = 10
const COUNTED_STEPS = 1000

/**
 * Undefined is what stands before the first and after the last character. It counts as no word
 * character, so \b holds at the edge of a text that begins or ends with a word.
 */
const isWord = (char: string | undefined) => char !== undefined && /[\p{L}\p{N}\p{M}_]/u.test(char)
/**
 * The small letters have their opposites worked out in `escapedChar`, so \D, \W, \S and \H need no
 * entries of their own.
 */
const ESCAPED: Readonly<Record<string, (char: string) => boolean>> = {
  d: char => /\d/.test(char),
  w: isWord,
  s: char => /\s/.test(char),
  h: char => char === ' ' || char === '\t',
  R: char => char === '\n' || char === '\r',
}
const CONTROLS: Readonly<Record<string, string>> = {
  n: '\n',
  r: '\r',
  t: '\t',
  f: '\f',
  v: '\v',
  0: '\0',
  e: '\x1b',
}
const CLASSES: Readonly<Record<string, RegExp>> = {
  alpha: /\p{L}/u,
  digit: /\d/,
  alnum: /[\p{L}\p{N}]/u,
  upper: /\p{Lu}/u,
  lower: /\p{Ll}/u,
  space: /\s/,
  punct: /[\p{P}\p{S}]/u,
  word: /[\p{L}\p{N}_]/u,
}

/**
 * One cursor moves through the pattern: `choice` calls `sequence`, which calls `atom` and
 * `repeated`, and a group calls `choice` again. The case, dot and line flags are those in force at
 * the cursor. Tests copy them when they are made, so a flag that changes later leaves earlier
 * parts alone.
 */
class Parser {
  readonly names = new Map<string, number>()
  /**
   * The last group number given out. After parsing it is the number of capturing groups, without
   * the whole match.
   */
  groups = 0
  private readonly chars: string[]
  private at = 0
  private ignoresCase: boolean
  private isDotAll = false
  private isMultiline = false

  constructor(pattern: string, ignoresCase: boolean) {
    this.chars = [...pattern]
    this.ignoresCase = ignoresCase
  }

  parse(): Node {
    const node = this.choice()
    // `choice` stops at the end or at a ")" that it does not own. At the top level nobody has
    // opened one, so anything left over is an error.
    if (this.at < this.chars.length) throw new SyntaxError('unmatched )')
    return node
  }

  /**
   * Moves the cursor only when the whole text stands there, so callers can try one mark after
   * another.
   */
  private next(text: string): boolean {
    if (!this.chars.slice(this.at, this.at + text.length).every((char, i) => char === text[i])) return false
    // Near the end the slice is shorter than the text, and `every` would pass on a part of it: a
    // last "<" would count as "<=".
    if (this.at + text.length > this.chars.length) return false
    this.at += text.length
    return true
  }

  private choice(): Node {
    const ways = [this.sequence()]
    while (this.next('|')) ways.push(this.sequence())
    // A lone way is given back bare, as is a lone part in `sequence`. So (?:a)* is a repeat
    // directly around a character and takes the quick path of `goChars`.
    return ways.length === 1 ? ways[0] : { kind: 'choice', ways }
  }

  private sequence(): Node {
    const parts: Node[] = []
    while (this.at < this.chars.length && this.chars[this.at] !== '|' && this.chars[this.at] !== ')') {
      const atom = this.atom()
      // A flag group such as (?i) gives null: it changes the parser but leaves nothing to match or
      // to repeat.
      if (atom) parts.push(this.repeated(atom))
    }
    return parts.length === 1 ? parts[0] : { kind: 'sequence', parts }
  }

  private repeated(body: Node): Node {
    let node = body
    // Bounds can follow each other: a{2}{3} becomes three turns of two. A "?" or "+" right after
    // bounds is taken as their mode first, so it does not start another round.
    for (;;) {
      const bounds = this.bounds()
      if (!bounds) return node
      const mode = this.next('?') ? 'lazy' : this.next('+') ? 'possessive' : 'greedy'
      node = { kind: 'repeat', body: node, least: bounds[0], most: bounds[1], mode }
    }
  }

  private bounds(): [number, number] | null {
    if (this.next('*')) return [0, Number.POSITIVE_INFINITY]
    if (this.next('+')) return [1, Number.POSITIVE_INFINITY]
    if (this.next('?')) return [0, 1]
    // {2} gives [2, 2], {2,} gives [2, Infinity] and {2,5} gives [2, 5]. Text like {,5} does not
    // fit; the cursor stays, and `atom` then reads the brace as a plain character.
    if (this.chars[this.at] !== '{') return null
    const text = this.chars.slice(this.at, this.at + 16).join('')
    const [whole, least, comma, most] = /^\{(\d+)(,?)(\d*)\}/.exec(text) ?? []
    if (!whole) return null
    this.at += whole.length
    return [Number(least), most ? Number(most) : comma ? Number.POSITIVE_INFINITY : Number(least)]
  }

  private atom(): Node | null {
    const char = this.chars[this.at++]
    switch (char) {
      case '.': {
        const { isDotAll } = this
        return { kind: 'char', test: each => isDotAll || (each !== '\n' && each !== '\r') }
      }
      case '^': {
        const { isMultiline } = this
        return { kind: 'anchor', test: (text, at) => at === 0 || (isMultiline && text[at - 1] === '\n') }
      }
      case '$': {
        const { isMultiline } = this
        return {
          kind: 'anchor',
          // Without the line flag this holds at the very end alone; \Z also accepts the place
          // before a final line feed.
          test: (text, at) => at === text.length || (isMultiline && text[at] === '\n'),
        }
      }
      case '[':
        return { kind: 'char', test: this.set() }
      case '(':
        return this.group()
      case '\\':
        return this.escaped()
      case '*':
      case '+':
      case '?':
        // `repeated` has already taken every quantifier that follows an atom, so one that arrives
        // here has nothing before it, as in "a|*b".
        throw new SyntaxError('nothing to repeat')
      default:
        return { kind: 'char', test: this.literal(char) }
    }
  }

  private literal(char: string): (each: string) => boolean {
    if (!this.ignoresCase) return each => each === char
    const lower = char.toLowerCase()
    return each => each === char || each.toLowerCase() === lower
  }

  private group(): Node | null {
    if (!this.next('?')) return this.captured()
    if (this.next(':')) return this.closed(this.choice())
    if (this.next('>')) return { kind: 'atomic', body: this.closed(this.choice()) }
    for (const [mark, isBehind, isNot] of [
      ['=', false, false],
      ['!', false, true],
      ['<=', true, false],
      ['<!', true, true],
    ] as const) {
      if (this.next(mark)) return { kind: 'look', body: this.closed(this.choice()), isBehind, isNot }
    }
    const rest = this.chars.slice(this.at, this.at + 80).join('')
    const name = /^P?<([\p{L}_][\p{L}\p{N}_]*)>/u.exec(rest)
    if (name) {
      // Counted in code points like the cursor, since a name may hold letters that take two UTF-16
      // units.
      this.at += [...name[0]].length
      // This is the number that `captured` gives out next. It is noted before the body is read, as
      // groups inside would move the count on.
      this.names.set(name[1], this.groups + 1)
      return this.captured()
    }
    return this.flags(rest)
  }

  private captured(): Node {
    // Taken before the body is read, so groups are numbered by their opening parentheses: in
    // ((a)b) the outer is 1 and the inner 2.
    const index = ++this.groups
    return { kind: 'group', index, body: this.closed(this.choice()) }
  }

  /**
   * The argument has been parsed by the time this runs, so the cursor should stand on the closing
   * parenthesis.
   */
  private closed(node: Node): Node {
    if (!this.next(')')) throw new SyntaxError('missing )')
    return node
  }

  /** (?i) counts to the end of its group, (?i:...) for what it holds. */
  private flags(rest: string): Node | null {
    const found = /^([ims]*)(?:-([ims]*))?([:)])/.exec(rest)
    if (!found) throw new SyntaxError('unknown group')
    const [whole, on, off = '', end] = found
    this.at += whole.length
    // Kept for the form with ":", which puts all three back once its body is closed.
    const before = [this.ignoresCase, this.isMultiline, this.isDotAll] as const
    // A letter after "-" wins over the same letter before it; one that is in neither keeps its old
    // state.
    const flag = (letter: string, old: boolean) => (off.includes(letter) ? false : on.includes(letter) || old)
    this.ignoresCase = flag('i', this.ignoresCase)
    this.isMultiline = flag('m', this.isMultiline)
    this.isDotAll = flag('s', this.isDotAll)
    if (end === ')') return null
    const body = this.closed(this.choice())
    ;[this.ignoresCase, this.isMultiline, this.isDotAll] = before
    return body
  }

  private escaped(): Node {
    const char = this.chars[this.at]
    if (char === undefined) throw new SyntaxError('a pattern cannot end with \\')
    if (/[1-9]/.test(char)) {
      // At most two digits are taken: \123 is group 12 followed by the character 3. \0 does not
      // come here, but becomes a control character.
      const [digits] = /^\d+/.exec(this.chars.slice(this.at, this.at + 2).join(''))!
      this.at += digits.length
      return { kind: 'back', index: Number(digits) }
    }
    if (char === 'k') {
      const [whole, name] = /^k<([^>]+)>/.exec(this.chars.slice(this.at, this.at + 80).join('')) ?? []
      if (!whole) throw new SyntaxError('unknown group')
      this.at += [...whole].length
      // The name is looked up while matching, when all groups are known. One that no group has
      // never matches.
      return { kind: 'back', index: name }
    }
    const anchors: Record<string, (text: readonly string[], at: number) => boolean> = {
      b: (text, at) => isWord(text[at - 1]) !== isWord(text[at]),
      B: (text, at) => isWord(text[at - 1]) === isWord(text[at]),
      A: (_, at) => at === 0,
      z: (text, at) => at === text.length,
      Z: (text, at) => at === text.length || (at === text.length - 1 && text[at] === '\n'),
    }
    if (Object.hasOwn(anchors, char)) {
      this.at++
      return { kind: 'anchor', test: anchors[char] }
    }
    return { kind: 'char', test: this.escapedChar() }
  }

  /** What stands behind "\": a kind of characters, or one that has no key. */
  private escapedChar(): (char: string) => boolean {
    const char = this.chars[this.at++]
    const kind = ESCAPED[char]
    if (kind) return kind
    const opposite = ESCAPED[char?.toLowerCase()]
    if (opposite && char !== 'R') return each => !opposite(each)
    if (char === 'p' || char === 'P') {
      const rest = this.chars.slice(this.at, this.at + 60).join('')
      const [whole, long, letter] = /^(?:\{([\w=]+)\}|(\w))/.exec(rest) ?? []
      if (!whole) throw new SyntaxError('unknown property')
      this.at += whole.length
      // The constructor throws a SyntaxError for a property it does not know, like the errors of
      // this parser. Without the g flag, `test` keeps no position between calls.
      const test = new RegExp(`\\p{${long ?? letter}}`, 'u')
      return each => test.test(each) === (char === 'p')
    }
    const code = /^(?:x([0-9a-f]{2})|x\{([0-9a-f]+)\}|u([0-9a-f]{4})|u\{([0-9a-f]+)\})/i.exec(
      this.chars.slice(this.at - 1, this.at + 10).join(''),
    )
    if (code) {
      // The slice began one place back, at the letter itself, which the cursor has already passed.
      // For \x41 the match is "x41", so the cursor moves by 2.
      this.at += code[0].length - 1
      return this.literal(String.fromCodePoint(Number.parseInt(code[1] ?? code[2] ?? code[3] ?? code[4], 16)))
    }
    // Any other character stands for itself, which is how \. and \( lose their special meaning.
    return this.literal(CONTROLS[char] ?? char)
  }

  private set(): (char: string) => boolean {
    const isNot = this.next('^')
    const tests: ((char: string) => boolean)[] = []
    for (let first = true; ; first = false) {
      const char = this.chars[this.at]
      if (char === undefined) throw new SyntaxError('missing ]')
      // A "]" in first place is a member and does not close the set: []a] holds "]" and "a".
      if (char === ']' && !first) break
      // A name that is not in `CLASSES` is not an error; its characters are read as ordinary
      // members.
      const posix = /^\[:(\w+):\]/.exec(this.chars.slice(this.at, this.at + 12).join(''))
      if (posix && CLASSES[posix[1]]) {
        this.at += posix[0].length
        tests.push(each => CLASSES[posix[1]].test(each))
        continue
      }
      tests.push(this.setItem())
    }
    this.at++
    // For a negated set a hit gives true !== true, which is false, and a miss gives true.
    return char => tests.some(test => test(char)) !== isNot
  }

  private setItem(): (char: string) => boolean {
    const from = this.setChar()
    if (typeof from === 'function') return from
    if (
      this.chars[this.at] !== '-' ||
      this.chars[this.at + 1] === ']' ||
      this.chars[this.at + 1] === undefined
    )
      return this.literal(from)
    this.at++
    const to = this.setChar()
    // A kind cannot end a range, so [a-\d] holds "a", "-" and the digits.
    if (typeof to === 'function') return each => each === from || each === '-' || to(each)
    const [low, high] = [from.codePointAt(0)!, to.codePointAt(0)!]
    if (low > high) throw new SyntaxError('range out of order')
    const inside = (char: string) => char.codePointAt(0)! >= low && char.codePointAt(0)! <= high
    // Both cases are tried, since the range may be written in either: Q fits [a-z] by its small
    // letter, q fits [A-Z] by its capital.
    return this.ignoresCase ? each => inside(each.toLowerCase()) || inside(each.toUpperCase()) : inside
  }

  /**
   * A string may start or end a range; a function stands for a kind of characters and may not.
   */
  private setChar(): string | ((char: string) => boolean) {
    const char = this.chars[this.at++]
    if (char !== '\\') return char
    const escaped = this.chars[this.at]
    if (escaped === undefined) throw new SyntaxError('missing ]')
    // Inside a set this is the backspace, not the edge of a word.
    if (escaped === 'b') {
      this.at++
      return '\b'
    }
    if (CONTROLS[escaped] || !/[a-z]/i.test(escaped)) {
      this.at++
      return CONTROLS[escaped] ?? escaped
    }
    return this.escapedChar()
  }
}

/**
 * May be asked several times for one node, with another end each time, until it says yes.
 */
type Go = (at: number) => boolean

export class Pattern {
  private readonly root: Node
  private readonly names: ReadonlyMap<string, number>
  private readonly size: number
  private text: readonly string[] = []
  /**
   * Start and end by group number. Place 0 is filled by `matches` once the whole has matched.
   */
  private spans: (readonly [number, number] | undefined)[] = []
  private steps = 0

  /** A pattern that cannot be read throws a SyntaxError. */
  constructor(source: string, ignoresCase = false) {
    const parser = new Parser(source, ignoresCase)
    this.root = parser.parse()
    this.names = parser.names
    this.size = parser.groups + 1
  }

  /** All matches from left to right that do not overlap. */
  matches(source: string): Match[] {
    const text = [...source]
    this.text = text
    this.steps = 0
    spend(text.length)
    const found: Match[] = []
    // The place after the last character is tried too, so that "$" or an empty match can be found
    // there.
    for (let start = 0; start <= text.length; ) {
      this.spans = new Array(this.size).fill(undefined)
      let end = -1
      // The last function in the chain accepts any end, so the first way that works decides the
      // match, not the longest.
      const isFound = this.go(this.root, start, at => {
        end = at
        return true
      })
      if (!isFound) {
        start++
        continue
      }
      this.spans[0] = [start, end]
      found.push({
        start,
        end,
        groups: this.spans.map(span => span && text.slice(span[0], span[1]).join('')),
      })
      // An empty match moves on by one, or the same place would be found for ever. In "baa", a*
      // gives [0, 0], [1, 3] and [3, 3].
      start = end > start ? end : start + 1
    }
    return found
  }

  /** `next` says whether the rest of the pattern matches from there on. */
  private go(node: Node, at: number, next: Go): boolean {
    if (++this.steps % COUNTED_STEPS === 0) spend(COUNTED_STEPS * STEPS_EACH)
    if (this.steps > MAX_STEPS) throw new TooManySteps('a pattern took too many steps')
    switch (node.kind) {
      case 'char':
        return at < this.text.length && node.test(this.text[at]) && next(at + 1)
      case 'sequence':
        return this.goThrough(node.parts, 0, at, next)
      case 'choice':
        // A way counts only if the rest matches after it: for (?:a|ab)c on "abc" the first way
        // fails at "b", and the second is taken.
        return node.ways.some(way => this.go(way, at, next))
      case 'group': {
        const before = this.spans[node.index]
        const isMatch = this.go(node.body, at, end => {
          const inner = this.spans[node.index]
          // Set before the rest is tried, so that back references there can see it, and put back
          // when the rest fails.
          this.spans[node.index] = [at, end]
          if (next(end)) return true
          this.spans[node.index] = inner
          return false
        })
        if (!isMatch) this.spans[node.index] = before
        return isMatch
      }
      case 'repeat':
        return node.body.kind === 'char' ? this.goChars(node, at, next) : this.goRepeat(node, 0, at, -1, next)
      case 'anchor':
        return node.test(this.text, at) && next(at)
      case 'look':
        return this.looks(node, at) !== node.isNot && next(at)
      case 'atomic': {
        // The first end is final. (?>a*)a never matches "aa", because the group gives nothing
        // back.
        const end = this.endOf(node.body, at)
        return end >= 0 && next(end)
      }
      case 'back': {
        const index = typeof node.index === 'string' ? (this.names.get(node.index) ?? -1) : node.index
        const span = this.spans[index]
        // A group that took no part makes the reference fail; it does not count as empty.
        if (!span) return false
        const length = span[1] - span[0]
        for (let i = 0; i < length; i++) if (this.text[at + i] !== this.text[span[0] + i]) return false
        return next(at + length)
      }
    }
  }

  private goThrough(parts: readonly Node[], i: number, at: number, next: Go): boolean {
    if (i === parts.length) return next(at)
    // When a later part fails, the call for this part goes on to its next possible end.
    return this.go(parts[i], at, end => this.goThrough(parts, i + 1, end, next))
  }

  /** Runs of single characters, the common case, without a call for each. */
  private goChars(node: Node & { kind: 'repeat' }, at: number, next: Go): boolean {
    const { test } = node.body as Node & { kind: 'char' }
    const { text } = this
    const last = Math.min(text.length, at + node.most)
    let end = at
    const isLazy = node.mode === 'lazy'
    // A lazy run takes just its least number here; the other modes take all they can.
    while (end < last && (!isLazy || end < at + node.least) && test(text[end])) end++
    this.steps += end - at
    if (end < at + node.least) return false
    if (node.mode === 'possessive') return next(end)
    if (!isLazy) {
      // Gives back one character at a time: a{1,3}a on "aaa" first takes 3, fails, and succeeds
      // with 2.
      for (; end >= at + node.least; end--) {
        this.steps++
        if (next(end)) return true
      }
      return false
    }
    for (;;) {
      if (next(end)) return true
      this.steps++
      if (end >= last || !test(text[end])) return false
      end++
    }
  }

  /**
   * `count` is the number of finished turns, and `before` is where the last of them began, -1 when
   * there was none.
   */
  private goRepeat(
    node: Node & { kind: 'repeat' },
    count: number,
    at: number,
    before: number,
    next: Go,
  ): boolean {
    if (node.mode === 'possessive') {
      let [end, done] = [at, 0]
      for (; done < node.most; done++) {
        const to = this.endOf(node.body, end)
        if (to < 0 || to === end) break
        end = to
      }
      return done >= node.least && next(end)
    }
    // A turn that took nothing would go round for ever.
    const isStuck = at === before && count >= node.least
    const more = () =>
      count < node.most &&
      !isStuck &&
      this.go(node.body, at, end => this.goRepeat(node, count + 1, end, at, next))
    // The rest is not asked until the least number of turns is done. Empty turns count towards it,
    // so (?:a?){3} matches an empty text.
    if (count < node.least) return more()
    return node.mode === 'lazy' ? next(at) || more() : more() || next(at)
  }

  /**
   * Gives the first end, or -1 when there is none. Groups set on the way stay set, as the inner
   * function accepts.
   */
  private endOf(node: Node, at: number): number {
    let end = -1
    this.go(node, at, to => {
      end = to
      return true
    })
    return end
  }

  private looks({ body, isBehind }: Node & { kind: 'look' }, at: number): boolean {
    if (!isBehind) return this.go(body, at, () => true)
    // The body must end exactly at this place. Starts are tried from the nearest backwards, so it
    // may have any length.
    for (let start = at; start >= 0; start--) if (this.go(body, start, end => end === at)) return true
    return false
  }
}

// A search with wildcards, in a matcher of its own: a regular expression can take years for a short pattern. This one
// visits each step of the pattern at each place of the text once at most, and counts.

import { WORD_CHAR } from './plain'

type Test = (codePoint: number) => boolean

const TAKE = 0 // one character that passes the test
const FORK = 1 // go on at `next`, or else at `other`
const JUMP = 2 // go on at `next`
const SAVE = 3 // keep the place in the slot `next`
const WORD_START = 4
const WORD_END = 5
const FOUND = 6

/** One step of a compiled pattern. All have one shape, which makes the matcher several times as fast. */
interface Step {
  kind: number
  test: Test
  next: number
  other: number
}

const step = (kind: number, next = 0, other = 0, test: Test = anyCharacter): Step => ({
  kind,
  test,
  next,
  other,
})

export interface WildcardPattern {
  steps: Step[]
  groups: number
}

/** Steps that a search may still take. Below zero it has been stopped. */
export interface Budget {
  left: number
}

export interface TextHit {
  from: number
  to: number
  /** Where each group matched, if it took part. */
  groups: ([number, number] | undefined)[]
}

/** What the pattern is made of before it becomes steps. */
type Item =
  | { kind: 'character'; test: Test }
  | { kind: 'run' } // any run of characters, as short as possible
  | { kind: 'wordStart' | 'wordEnd' }
  | { kind: 'group'; number: number; items: Item[] }
  | { kind: 'repeat'; item: Item; least: number; most: number }

const MOST_STEPS = 5000
/** Places of steps in a text that are remembered as leading nowhere. */
const MOST_PLACES = 1 << 25

const LINE_ENDS = new Set([0x0a, 0x0d, 0x2028, 0x2029])
const anyCharacter: Test = point => !LINE_ENDS.has(point)

/** Null when the pattern makes no sense; "long" when its counts make it too large to try. */
export function compileWildcards(query: string, matchCase: boolean): WildcardPattern | 'long' | null {
  const parsed = parse(query, matchCase)
  if (!parsed) return null
  const steps: Step[] = []
  const write = (item: Item): void => {
    if (steps.length > MOST_STEPS) return
    switch (item.kind) {
      case 'character':
        steps.push(step(TAKE, 0, 0, item.test))
        break
      case 'run': {
        const at = steps.length
        steps.push(step(FORK, at + 3, at + 1), step(TAKE), step(JUMP, at))
        break
      }
      case 'group':
        steps.push(step(SAVE, item.number * 2))
        item.items.forEach(write)
        steps.push(step(SAVE, item.number * 2 + 1))
        break
      case 'repeat':
        writeRepeat(item)
        break
      default:
        steps.push(step(item.kind === 'wordStart' ? WORD_START : WORD_END))
    }
  }
  const writeRepeat = ({ item, least, most }: Extract<Item, { kind: 'repeat' }>) => {
    for (let i = 0; i < least && steps.length <= MOST_STEPS; i++) write(item)
    const forks: Step[] = []
    const fork = () => {
      const made = step(FORK, steps.length + 1)
      steps.push(made)
      forks.push(made)
    }
    if (most === Number.POSITIVE_INFINITY) {
      const again = steps.length
      fork()
      write(item)
      steps.push(step(JUMP, again))
    } else {
      for (let i = least; i < most && steps.length <= MOST_STEPS; i++) {
        fork()
        write(item)
      }
    }
    for (const made of forks) made.other = steps.length
  }
  parsed.items.forEach(write)
  steps.push(step(FOUND))
  return steps.length > MOST_STEPS ? 'long' : { steps, groups: parsed.groups }
}

function parse(query: string, matchCase: boolean): { items: Item[]; groups: number } | null {
  const points = Array.from(query)
  const open: { items: Item[]; number: number }[] = [{ items: [], number: 0 }]
  let groups = 0
  const repeat = (least: number, most: number): boolean => {
    const { items } = open.at(-1)!
    const item = items.pop()
    if (!item || !['character', 'group'].includes(item.kind)) return false
    items.push({ kind: 'repeat', item, least, most })
    return true
  }
  for (let at = 0; at < points.length; at++) {
    const { items } = open.at(-1)!
    const sign = points[at]
    const closing = sign === '{' || sign === '[' ? points.indexOf(sign === '{' ? '}' : ']', at + 1) : -1
    const inside = closing < 0 ? '' : points.slice(at + 1, closing).join('')
    if (sign === '\\' && at + 1 < points.length) items.push(oneCharacter(points[++at], matchCase))
    else if (sign === '?' || sign === '؟') items.push({ kind: 'character', test: anyCharacter })
    else if (sign === '*') items.push({ kind: 'run' })
    else if (sign === '<') items.push({ kind: 'wordStart' })
    else if (sign === '>') items.push({ kind: 'wordEnd' })
    else if (sign === '(') open.push({ items: [], number: ++groups })
    else if (sign === '@') {
      if (!repeat(1, Number.POSITIVE_INFINITY)) return null
    } else if (sign === ')') {
      if (open.length === 1) return null
      open.at(-2)!.items.push({ kind: 'group', ...open.pop()! })
    } else if (closing < 0) items.push(oneCharacter(sign, matchCase))
    else {
      at = closing
      if (sign === '[') {
        const set = characterSet(inside, matchCase)
        if (!set) return null
        items.push({ kind: 'character', test: set })
      } else {
        const count = /^(\d+)(,(\d*))?$/.exec(inside)
        if (!count) return null
        const least = Number(count[1])
        const most = count[2] ? (count[3] ? Number(count[3]) : Number.POSITIVE_INFINITY) : least
        if (most < least || !repeat(least, most)) return null
      }
    }
  }
  return open.length === 1 ? { items: open[0].items, groups } : null
}

function oneCharacter(character: string, matchCase: boolean): Item {
  const wanted = character.codePointAt(0)!
  if (matchCase) return { kind: 'character', test: point => point === wanted }
  const folded = foldCase(character)
  return { kind: 'character', test: remembered(other => foldCase(other) === folded) }
}

/** Asks once for each character. */
function remembered(fits: (character: string) => boolean): Test {
  const known = new Map<number, boolean>()
  return point => {
    let answer = known.get(point)
    if (answer === undefined) {
      answer = fits(String.fromCodePoint(point))
      known.set(point, answer)
    }
    return answer
  }
}

/** One form for all cases of a letter, unless a case takes more letters than one. */
function foldCase(letter: string): string {
  const upper = letter.toUpperCase()
  const lower = (upper.length === letter.length ? upper : letter).toLowerCase()
  return lower.length === letter.length ? lower : letter
}

/** Sets know ranges and classes as a regular expression does; one character takes no time there. */
function characterSet(inside: string, matchCase: boolean): Test | null {
  const body = inside.startsWith('!') ? `^${inside.slice(1)}` : inside
  let set: RegExp
  try {
    set = new RegExp(`^[${body}]$`, matchCase ? 'u' : 'iu')
  } catch {
    return null // such as a range that runs backwards
  }
  return remembered(character => set.test(character))
}

const IN_WORD = new RegExp(WORD_CHAR, 'u')
const isWordCharacter = remembered(character => IN_WORD.test(character))

function isWordBefore(text: string, at: number): boolean {
  const unit = text.charCodeAt(at - 1)
  const isPair = at > 1 && unit >= 0xdc00 && unit <= 0xdfff
  return at > 0 && isWordCharacter(isPair ? text.codePointAt(at - 2)! : unit)
}

const isWordAfter = (text: string, at: number) => at < text.length && isWordCharacter(text.codePointAt(at)!)

/** Every hit from the start of the text to its end. Empty hits count for nothing. */
export function findWildcards({ steps, groups }: WildcardPattern, text: string, budget: Budget): TextHit[] {
  const hits: TextHit[] = []
  if (steps.length * (text.length + 1) > MOST_PLACES) budget.left = -1
  if (budget.left < 0) return hits
  const search: Search = {
    steps,
    text,
    budget,
    tried: new Uint8Array(steps.length * (text.length + 1)),
    round: 1,
    saved: new Int32Array(groups * 2 + 2),
  }
  let start = 0
  while (start < text.length && budget.left >= 0) {
    const end = matchAt(search, start)
    if (end > start) {
      const { saved } = search
      const spans = Array.from({ length: groups }, (_, i) => {
        const [from, to] = saved.subarray(i * 2 + 2)
        return from < 0 || to < 0 ? undefined : ([from, to] satisfies [number, number])
      })
      hits.push({ from: start, to: end, groups: spans })
    }
    if (end >= 0) {
      // What led nowhere leads nowhere from any later start either, but the way of a hit may be gone again.
      search.round = (search.round % 255) + 1
      if (search.round === 1) search.tried.fill(0)
    }
    start = end > start ? end : start + sizeOf(text.codePointAt(start)!)
  }
  return budget.left < 0 ? [] : hits
}

interface Search {
  steps: Step[]
  text: string
  budget: Budget
  /** For each place in the text and each step: the round in which the search has been there. */
  tried: Uint8Array
  round: number
  /** Start and end of each group, -1 where it took no part. */
  saved: Int32Array
}

const sizeOf = (codePoint: number) => (codePoint > 0xffff ? 2 : 1)

/** The end of the hit that starts here, or -1. */
function matchAt({ steps, text, budget, tried, round, saved }: Search, start: number): number {
  saved.fill(-1)
  // Pairs: a step and a place to go on from, or, as a negative number, a slot and what stood in it before.
  const later = [0, start]
  while (later.length) {
    let at = later.pop()!
    let next = later.pop()!
    if (next < 0) {
      saved[-next - 1] = at
      continue
    }
    for (;;) {
      const place = at * steps.length + next
      if (tried[place] === round) break
      tried[place] = round
      if (--budget.left < 0) return -1
      const { kind, test, next: way, other } = steps[next++]
      if (kind === TAKE) {
        const point = at < text.length ? text.codePointAt(at)! : -1
        if (point < 0 || !test(point)) break
        at += sizeOf(point)
      } else if (kind === FORK) {
        later.push(other, at)
        next = way
      } else if (kind === JUMP) next = way
      else if (kind === SAVE) {
        later.push(-way - 1, saved[way])
        saved[way] = at
      } else if (kind === FOUND) return at
      else if (kind === WORD_START ? isWordBefore(text, at) : isWordAfter(text, at)) break
    }
  }
  return -1
}

// Which parts of a text today are the changed form of which parts of an earlier one.
import { matches } from './matches'

/** What is compared: the whole, and without its looks. */
export interface Comparable {
  key: string
  /** Two that differ in it are never the same one changed. */
  form: string
  /** With the same text they are one all the same where this is equal. */
  kind?: string
  text: string
  /** Such as an empty line: there are many alike, so it pairs after what stands around it. */
  isPlain?: boolean
}

const MOST_PAIRS = 50_000
const SENTENCE = 5 // words: between fewer on both sides, none in common says nothing

/**
 * By their places, always rising. Sentences that have less than `least` of their words in common are others, and so is a
 * few words' line of which a sentence has only some.
 */
export function pairing(
  before: readonly Comparable[],
  after: readonly Comparable[],
  least = 0,
): Map<number, number> {
  const pairs = new Map(matches(keysOf(before, '<'), keysOf(after, '>')))
  within(pairs, before, after, (was, is) => matches(textKeys(was, '<'), textKeys(is, '>')))
  within(pairs, before, after, (was, is) => nearest(was, is, least))
  return pairs
}

const keysOf = (list: readonly Comparable[], side: string) =>
  list.map(({ key, isPlain }, i) => (isPlain ? `${side}${i}` : key))
/** Empty ones are like no other. */
const textKeys = (list: readonly Comparable[], side: string) =>
  list.map(({ form, kind = form, text }, i) => (text ? `${kind}>${text}` : `${side}${i}`))

/** Looks for pairs between those that are known. */
function within(
  pairs: Map<number, number>,
  before: readonly Comparable[],
  after: readonly Comparable[],
  find: (was: readonly Comparable[], is: readonly Comparable[]) => readonly (readonly [number, number])[],
): void {
  let [a, b] = [0, 0]
  for (const [endA, endB] of [...known(pairs), [before.length, after.length] as const]) {
    if (endA > a && endB > b) {
      for (const [i, j] of find(before.slice(a, endA), after.slice(b, endB))) pairs.set(a + i, b + j)
    }
    ;[a, b] = [endA + 1, endB + 1]
  }
}

const known = (pairs: ReadonlyMap<number, number>) => [...pairs].sort(([a], [b]) => a - b)

/** Those that share most words, in their order. */
function nearest(
  before: readonly Comparable[],
  after: readonly Comparable[],
  least: number,
): [number, number][] {
  const width = after.length + 1
  if (before.length * width > MOST_PAIRS) return inOrder(before, after)
  const words = (list: readonly Comparable[]) =>
    list.map(({ text }) => new Set(text.match(/[\p{L}\p{N}]+/gu)))
  const [was, is] = [words(before), words(after)]
  const scores = new Float32Array((before.length + 1) * width)
  const likeness = (i: number, j: number) => {
    if (before[i].isPlain && before[i].key === after[j].key) return 0.2
    if (before[i].form !== after[j].form) return -1
    const share = shared(was[i], is[j])
    return share < least && areOthers(was[i], is[j]) ? -1 : 0.1 + share
  }
  const likenesses = new Float32Array(scores.length)
  for (let i = before.length - 1; i >= 0; i--) {
    for (let j = after.length - 1; j >= 0; j--) {
      const at = i * width + j
      likenesses[at] = likeness(i, j)
      const both = likenesses[at] < 0 ? -1 : scores[at + width + 1] + likenesses[at]
      scores[at] = Math.max(both, scores[at + width], scores[at + 1])
    }
  }
  const pairs: [number, number][] = []
  for (let [i, j] = [0, 0]; i < before.length && j < after.length; ) {
    const at = i * width + j
    if (likenesses[at] >= 0 && scores[at] === Math.fround(scores[at + width + 1] + likenesses[at]))
      pairs.push([i++, j++])
    else if (scores[at] === scores[at + width]) i++
    else j++
  }
  return pairs
}

function inOrder(before: readonly Comparable[], after: readonly Comparable[]): [number, number][] {
  const pairs: [number, number][] = []
  let j = 0
  before.forEach(({ form, isPlain }, i) => {
    const isLike = (one: Comparable) => one.form === form && one.isPlain === isPlain
    const at = after.findIndex((one, k) => k >= j && k < j + 10 && isLike(one))
    if (at < 0) return
    pairs.push([i, at])
    j = at + 1
  })
  return pairs
}

function shared(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  let count = 0
  for (const word of one) if (other.has(word)) count++
  return (2 * count) / Math.max(1, one.size + other.size)
}

function areOthers(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  const [fewer, more] = one.size < other.size ? [one, other] : [other, one]
  if (fewer.size >= SENTENCE) return true
  return more.size >= SENTENCE && [...fewer].some(word => !more.has(word))
}

// Patterns: text with "*", "?" and "~", matched without regard to case in time that grows only with the texts.

import { textKey } from './text/sameText'

type Token = { kind: 'run' } | { kind: 'one' } | { kind: 'char'; char: string }

function tokens(pattern: string): Token[] {
  const list: Token[] = []
  const chars = [...textKey(pattern)]
  for (let i = 0; i < chars.length; i++) {
    if (chars[i] === '~' && (chars[i + 1] === '*' || chars[i + 1] === '?'))
      list.push({ kind: 'char', char: chars[++i] })
    else if (chars[i] === '*') list.push({ kind: 'run' })
    else if (chars[i] === '?') list.push({ kind: 'one' })
    else list.push({ kind: 'char', char: chars[i] })
  }
  return list
}

/** The longest plain part of a pattern: a text whose key lacks it does not match. */
export const plainPart = (pattern: string): string => longestPart(tokens(pattern))

function longestPart(list: readonly Token[]): string {
  let longest = ''
  let part = ''
  for (const token of list) {
    part = token.kind === 'char' ? part + token.char : ''
    if (part.length > longest.length) longest = part
  }
  return longest
}

/**
 * A test for whole texts, or for how they start. `tooLong` answers for a text that takes too many steps, and `count` hears of
 * how many each text took.
 */
export function textPattern(
  pattern: string,
  extent: 'whole' | 'start',
  tooLong: () => boolean = () => false,
  count: (steps: number) => void = () => undefined,
): (text: string) => boolean {
  const list = tokens(pattern)
  if (extent === 'start') list.push({ kind: 'run' })
  if (list.every(token => token.kind === 'char')) {
    const plain = list.map(token => (token as { char: string }).char).join('')
    return text => textKey(text) === plain
  }
  const part = longestPart(list)
  return text => {
    const key = textKey(text)
    if (key.includes(part)) return matches(list, [...key], tooLong, count)
    count(0)
    return false
  }
}

/** A cell's longest text against a pattern of some hundred characters takes fewer. */
const MAX_STEPS = 10_000_000

/** Goes back only to the last "*" met, so the time never grows faster than both lengths together. */
function matches(
  list: readonly Token[],
  text: readonly string[],
  tooLong: () => boolean,
  count: (steps: number) => void,
): boolean {
  let t = 0
  let run = -1
  let retry = 0
  let i = 0
  let steps = 0
  while (i < text.length) {
    if (++steps > MAX_STEPS) {
      count(steps)
      return tooLong()
    }
    const token = list[t]
    if (token?.kind === 'run') {
      run = t++
      retry = i
    } else if (token && (token.kind === 'one' || token.char === text[i])) {
      t++
      i++
    } else if (run >= 0) {
      t = run + 1
      i = ++retry
    } else break
  }
  count(steps)
  if (i < text.length) return false
  while (list[t]?.kind === 'run') t++
  return t === list.length
}

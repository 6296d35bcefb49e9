// Searching formulas: what is found in one counts where it is a whole thing of it, and not a piece of an address, a name or
// a number.

import type { TextSearch } from '../../lib/textSearch'
import { formulaTokens } from './references'

/** The same search for the texts of formulas. */
export function inFormulaText(search: TextSearch): TextSearch {
  const placesIn: TextSearch['placesIn'] = formula => {
    const places = search.placesIn(formula)
    if (!places.length) return places
    const tokens = formulaTokens(formula)
    return places.filter(({ from, to }) => isBetween(tokens, from) && isBetween(tokens, to))
  }
  return { placesIn, isIn: formula => search.isIn(formula) && placesIn(formula).length > 0 }
}

/** Of these, a part may be meant. */
const DIVISIBLE = new Set(['string', 'whitespace', 'newline', 'unknown'])

/** Whether one thing may end at that offset, and the next one begin. */
function isBetween(tokens: readonly { type: string; text: string }[], offset: number): boolean {
  let start = 0
  for (const { type, text } of tokens) {
    const at = offset - start
    if (at <= 0) return true
    start += text.length
    if (at >= text.length) continue
    if (type === 'context_quote') return !(isLetter(text[at - 1]) && isLetter(text[at]))
    if (type === 'structured') return isTitleEnd(text, at)
    return DIVISIBLE.has(type)
  }
  return true
}

/** The names of sheets consist of words. */
const isLetter = (letter: string) => /[\p{L}\p{M}\p{N}_]/u.test(letter)

/** "[@Title]", "[[Title]:[Title]]": an apostrophe stands before a bracket that is part of a title. */
const isTitleEnd = (text: string, at: number): boolean => {
  const isSign = (i: number, signs: string) => signs.includes(text[i]) && text[i - 1] !== "'"
  return isSign(at - 1, '[]') || isSign(at, '[]') || text.slice(0, at) === '[@'
}

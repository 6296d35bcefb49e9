// Reach: formulas that need what is not here, such as another workbook or a function of a macro.

import { lookupFunction } from '../../calc/functions'
import type { BookSheetData } from '../../model/records'
import type { FileName } from './names'
import { WARNINGS, type Warning } from './warnings'

/** "[1]Sheet!A1", "'[1]My sheet'!A1" and "[1]!Name" stand in another workbook. */
const OTHER_BOOK = /'[^'[\]]*\[[^'[\]]+\][^'[\]]*'!|\[[^'[\]]+\][\p{L}\p{M}\p{N}_.]*!/u

/** With what they name there: a name, cells or a table. */
const IN_OTHER_BOOK = new RegExp(`(?:${OTHER_BOOK.source})[\\p{L}\\p{M}\\p{N}_.$:\\\\?]*`, 'gu')

/** The formula with a number in place of all that it reads in other workbooks. */
export const withoutOtherBooks = (formula: string): string => formula.replace(IN_OTHER_BOOK, '0')

/** The sheet that such a reference names, in quotes or without, where cells follow and not a name. */
const LINK =
  /(?:'((?:[^']|'')*\[(?:[^']|'')*)'|(\[\d+\][\p{L}\p{M}\p{N}_.]+))!(?=\$?(?:[A-Z]{1,3}(?:\$?\d+(?![\p{L}\d_.])|:)|\d+:))/giu

/** Texts, names of sheets and columns of tables; or a word, with the parenthesis that makes it a call. */
const WORDS = /"[^"]*"|'[^']*'!|\[(?:'.|[^[\]'])*\]|([\p{L}_\\][\p{L}\p{M}\p{N}_.\\?]*)(\()?/gu

/** They are part of the language, and no functions. */
const FORMS = new Set(['let', 'lambda', 'single', 'anchorarray'])

/** Twice as long as other programs allow. */
const LONGEST = 16_384

/** PivotTables are not read. */
const READS_PIVOT = /\bGETPIVOTDATA\s*\(/i

/**
 * Gives for a formula, as the file writes it, what it lacks here; null when it lacks nothing. `links` are the sheets of
 * other workbooks whose values the file holds.
 */
export function lackOf(
  names: readonly FileName[],
  links: readonly BookSheetData[] = [],
): (formula: string) => Warning | null {
  const defined = new Set(names.map(({ name }) => name.toLowerCase()))
  const lacking = new Map<string, Warning>()
  const isKnown = (word: string, formula: string) => {
    const name = word.replace(/^_xlfn\.(?:_xlws\.)?/, '')
    if (lookupFunction(name) || FORMS.has(name) || defined.has(name) || name.startsWith('_xlpm.')) return true
    // A function that LET or LAMBDA brings in stands there without its parenthesis first.
    return [...formula.matchAll(WORDS)].some(([, other, call]) => !call && other?.toLowerCase() === word)
  }
  const held = new Set(links.map(({ name = '' }) => name.toLowerCase()))
  const withoutHeld = (formula: string) =>
    formula.replace(LINK, (text, quoted: string | undefined, plain: string) =>
      held.has((quoted?.replaceAll("''", "'") ?? plain).toLowerCase()) ? '' : text,
    )
  const lack = (formula: string): Warning | null => {
    if (formula.length > LONGEST) return WARNINGS.formulas
    if (formula.includes('[') && OTHER_BOOK.test(withoutHeld(formula))) return WARNINGS.otherBooks
    if (!lacking.size && !formula.includes('(')) return null
    for (const [, text, call] of formula.matchAll(WORDS)) {
      if (!text || (!call && !lacking.size)) continue
      const word = text.toLowerCase()
      if (lacking.has(word)) return lacking.get(word)!
      if (call && !isKnown(word, formula))
        return word.startsWith('_xlfn.') ? WARNINGS.formulas : WARNINGS.ownFunctions
    }
    return READS_PIVOT.test(formula) ? WARNINGS.pivots : null
  }
  // Names may stand for one another, in any order.
  for (let turn = 0, known = -1; turn < 10 && known < lacking.size; turn++) {
    known = lacking.size
    for (const { name, ref } of names) {
      const warning = lack(ref)
      if (warning) lacking.set(name.toLowerCase(), warning)
    }
  }
  return lack
}

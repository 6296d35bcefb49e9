// Calculated fields: formulas that name columns of the source by their headers.

import { literal } from '../../../../common/literal'

const WORD = '[\\p{L}\\p{M}\\p{N}_]'

/** The formula in pieces: its own text, and the numbers of the columns whose sums stand in between. */
export function formulaParts(formula: string, headers: readonly string[]): (string | number)[] {
  const longestFirst = headers.toSorted((a, b) => b.length - a.length)
  const names = longestFirst.map(literal).join('|')
  const header = new RegExp(`'(${names})'|(?<!${WORD})(${names})(?!${WORD})`, 'u')
  // With two groups in the pattern, every third piece lies between two matches.
  return `=${formula.trim().replace(/^=/, '')}`
    .split(header)
    .flatMap((piece, i) => (i % 3 === 0 ? piece : piece === undefined ? [] : headers.indexOf(piece)))
}

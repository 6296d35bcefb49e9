// Where an English word may be broken: for the syllables of the immersive reader and for hyphens at line ends.
import createHyphenator from 'hyphen/hyphen.js'
import patterns from 'hyphen/patterns/en-us.js'

const SOFT_HYPHEN = '\u00ad'
const hyphenate = createHyphenator(patterns, { hyphenChar: SOFT_HYPHEN, minWordLength: 4, html: false })

/** The parts of a word between its break points. */
export function syllablesOf(word: string): string[] {
  return hyphenate(word).split(SOFT_HYPHEN)
}

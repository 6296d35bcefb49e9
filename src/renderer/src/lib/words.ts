// Words, as spelling reads them: runs of letters, marks and apostrophes.

const WORD = /[\p{L}\p{M}'’]+/gu

/** Mail and web addresses, as they stand between words. */
const ADDRESS = /[\w.+-]+@[\w-]+\.[\w.-]+|\b(?:https?:\/\/|www\.)[^\s،؛»"<>]+/gi

/** They belong to the number: "12th", "5kg", "1990s". */
const BEHIND_DIGIT = /(?<=\p{N})[\p{L}\p{M}]+/gu

const blank = (part: string) => ' '.repeat(part.length)

/** The same length, with blanks for what no dictionary knows. */
export const onlyWords = (text: string): string => text.replace(ADDRESS, blank).replace(BEHIND_DIGIT, blank)

export interface Word {
  word: string
  at: number // in UTF-16 code units
}

export const wordsOf = (text: string): Word[] =>
  Array.from(onlyWords(text).matchAll(WORD), ({ 0: word, index: at }) => ({ word, at }))

export const withWord = (text: string, { at, word }: Word, by: string): string =>
  text.slice(0, at) + by + text.slice(at + word.length)

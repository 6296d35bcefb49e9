// Words, as spelling reads them: runs of letters, marks and apostrophes.

const WORD = /[\p{L}\p{M}'’]+/gu

export interface Word {
  word: string
  at: number // in UTF-16 code units
}

export const wordsOf = (text: string): Word[] =>
  Array.from(text.matchAll(WORD), ({ 0: word, index: at }) => ({ word, at }))

export const withWord = (text: string, { at, word }: Word, by: string): string =>
  text.slice(0, at) + by + text.slice(at + word.length)

// Upper and lower case of a stretch of text. Arabic letters have no case and stay as they are.

export type CaseMode = 'upper' | 'lower' | 'title' | 'toggle' | 'sentence'

const upper = (text: string) => text.toLocaleUpperCase()
const lower = (text: string) => text.toLocaleLowerCase()

/**
 * `before` is the text that stands in front of it, so that a word which only changes its formatting is seen whole.
 * Sentences end within the text itself.
 */
export function convert(text: string, mode: CaseMode, startsSentence: boolean, before = ''): string {
  switch (mode) {
    case 'upper':
      return upper(text)
    case 'lower':
      return lower(text)
    case 'toggle':
      return Array.from(text, letter => (letter === upper(letter) ? lower(letter) : upper(letter))).join('')
    case 'title': {
      const all = before + lower(text)
      return lower(text).replace(/\p{L}/gu, (letter, at) =>
        startsWord(all.slice(0, before.length + at)) ? upper(letter) : letter,
      )
    }
    case 'sentence': {
      const sentences = lower(text).replace(/(?<=[.!?؟]\s+)\p{L}/gu, upper)
      return startsSentence ? sentences.replace(/(?<=^\s*)\p{L}/u, upper) : sentences
    }
  }
}

/** An apostrophe opens a word only where it does not stand in one. U+FFFC is a picture, a field or a line break. */
const startsWord = (before: string) => /(^|[\s\-(["\ufffc]|(?<![\p{L}\p{M}\p{N}])')$/u.test(before)

// The forms of words, which formulas take as equal: Yes, yes and YES.

import { textKey } from '../text/sameText'

/** With more words, a column is no list of choices, and its forms are not worth the time. */
const MOST_WORDS = 20_000

export class WordForms {
  /** How often each stands in the column. */
  private readonly words = new Map<string, number>()

  see(word: string): void {
    if (this.words.size <= MOST_WORDS) this.words.set(word, (this.words.get(word) ?? 0) + 1)
  }

  /** The forms of each word that has several, with the most usual one first. */
  several(): string[][] {
    if (this.words.size > MOST_WORDS) return []
    const byKey = new Map<string, string[]>()
    for (const word of this.words.keys()) {
      const key = textKey(word)
      const forms = byKey.get(key)
      if (forms) forms.push(word)
      else byKey.set(key, [word])
    }
    const usualFirst = (a: string, b: string) => this.words.get(b)! - this.words.get(a)!
    return [...byKey.values()].filter(({ length }) => length > 1).map(forms => forms.sort(usualFirst))
  }
}

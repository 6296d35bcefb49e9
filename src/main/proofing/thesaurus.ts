// Thesaurus: meanings and synonyms from a file of the MyThes kind.
import type { ThesaurusResult } from '../../bridge'
import { ARABIC, bare } from './arabic'

const POS_NAMES: Readonly<Record<string, string>> = {
  noun: 'اسم',
  verb: 'فعل',
  adj: 'صفة',
  adv: 'ظرف',
}
const MAX_SYNONYMS = 40
/** The note of what stands in the book beside synonyms, but is none. */
const OPPOSITE = '(antonym)'

/** Each comes off where two letters remain. */
const PREFIXES = [
  /^ال(?=..)/,
  /^وال(?=..)/,
  /^بال(?=..)/,
  /^كال(?=..)/,
  /^فال(?=..)/,
  /^لل(?=..)/,
  /^و(?=..)/,
  /^ب(?=..)/,
  /^ل(?=..)/,
  /^ف(?=..)/,
  /^ك(?=..)/,
]
const ENDINGS: readonly [RegExp, string][] = [
  [/(?<=ss|ch|^wait|^do)e[ds]$/, ''], // "passes" is from "pass", not from "passe"
  [/[ds]$/, ''], // before the longer ones: "rates" is from "rate", not from "rat"
  [/(ing|ed|es)$/, ''],
  [/ies$/, 'y'],
  [/ied$/, 'y'],
  [/ing$/, 'e'],
]

/** Which Arabic words there are, as the word list tells: what is one is no other word with something before it. */
export interface ArabicWords {
  has: (bareWord: string) => boolean
  /** Whether it is read as a noun, an adjective or a particle too, not as a verb alone. */
  isNoun: (bareWord: string) => boolean
}

/** The lines of a word list in which conjugated forms, and only those, bear the number of a description. */
export function arabicWords(list: string): ArabicWords {
  const nouns = new Set<string>()
  const verbs = new Set<string>()
  for (const line of list.split('\n')) {
    const [, word, description] = /^([^/\t\r]+)[^\t]*(\t\d)?/.exec(line) ?? []
    if (word) (description ? verbs : nouns).add(bare(word))
  }
  return { has: word => nouns.has(word) || verbs.has(word), isNoun: word => nouns.has(word) }
}

const NO_WORDS: ArabicWords = { has: () => false, isNoun: () => false }

/** Under which forms a word may stand in the book, the likeliest first. */
export function lookupForms(asked: string, words = NO_WORDS): string[] {
  const word = asked.trim().toLocaleLowerCase()
  if (!ARABIC.test(word)) return [word, ...ENDINGS.map(([ending, other]) => word.replace(ending, other))]
  const whole = bare(word)
  const prefixes = words.has(whole) ? [] : PREFIXES.filter(prefix => prefix.test(whole))
  const forms = [whole, ...prefixes.map(prefix => whole.replace(prefix, ''))]
  const others = forms
    .filter(form => /[ةه]$/.test(form))
    .map(form => [form, form.slice(0, -1) + (form.endsWith('ة') ? 'ه' : 'ة')])
    .filter(spellings => !spellings.every(words.has)) // two words, not two spellings of one
    .map(([, other]) => other!)
  return [...forms, ...others]
}

const NEW_LINE = 10
const BAR = 124

export class Thesaurus {
  /** Where the line of each entry begins, by its word. */
  private readonly entries = new Map<string, number>()
  /** The same by bare words, for entries written with vowel signs. */
  private readonly bareEntries = new Map<string, number>()

  constructor(
    private readonly file: Buffer,
    private readonly words = NO_WORDS,
  ) {
    let at = this.next(0) // the first line names the encoding
    while (at < file.length) {
      const end = this.next(at)
      const entry = this.entryAt(at, end)
      if (entry) {
        const word = entry.word.toLocaleLowerCase()
        this.entries.set(word, at)
        if (ARABIC.test(word)) this.bareEntries.set(bare(word), at)
      }
      at = end
      for (let left = entry?.count ?? 0; left > 0 && at < file.length; left--) at = this.next(at)
    }
  }

  /** Null when no form of the word has an entry. */
  lookUp(word: string): ThesaurusResult | null {
    for (const form of lookupForms(word, this.words)) {
      const at = this.entries.get(form) ?? this.bareEntries.get(form)
      if (at === undefined) continue
      const found = this.read(at, form)
      // Written without vowels, a noun looks like a verb. Where the book knows the verb alone, the noun may be meant.
      const isVerb = found.meanings.every(({ pos }) => pos === POS_NAMES.verb)
      return isVerb && this.words.isNoun(bare(form)) ? null : found
    }
    return null
  }

  private next(at: number): number {
    const end = this.file.indexOf(NEW_LINE, at)
    return end < 0 ? this.file.length : end + 1
  }

  private entryAt(at: number, end: number): { word: string; count: number } | null {
    const bar = this.file.lastIndexOf(BAR, end - 1)
    if (bar < at) return null
    const count = this.file.toString('latin1', bar + 1, end).trimEnd()
    return /^\d+$/.test(count) ? { word: this.file.toString('utf8', at, bar), count: Number(count) } : null
  }

  private read(start: number, form: string): ThesaurusResult {
    let at = this.next(start)
    const { word, count } = this.entryAt(start, at)!
    const meanings = new Map<string, Set<string>>()
    const opposites = new Set<string>()
    for (let left = count; left > 0 && at < this.file.length; left--) {
      const end = this.next(at)
      const [kind = '', ...fields] = this.file.toString('utf8', at, end).trimEnd().split('|')
      at = end
      const name = kind.replace(/[()]/g, '').trim()
      const pos = Object.hasOwn(POS_NAMES, name) ? POS_NAMES[name]! : name
      const synonyms = meanings.get(pos) ?? new Set()
      meanings.set(pos, synonyms)
      for (const field of fields) {
        // Arabic expressions are written with hyphens for blanks.
        const words = ARABIC.test(field) ? field.replaceAll('-', ' ') : field
        const synonym = words.trim().replace(/\s*\([^()]*\)$/, '')
        if (field.endsWith(OPPOSITE)) opposites.add(synonym)
        else if (synonym && synonym.toLocaleLowerCase() !== form) synonyms.add(synonym)
      }
    }
    return {
      entry: word,
      meanings: [...meanings].map(([pos, synonyms]) => ({
        pos,
        synonyms: [...synonyms].filter(word => !opposites.has(word)).slice(0, MAX_SYNONYMS),
      })),
    }
  }
}

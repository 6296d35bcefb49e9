// Searching texts, in the documents and lists of every app: what a search overlooks, and which letters it found.

import { latinNumerals } from '../../../common/digits'
import { splitLamAlef } from './lamAlef'

/** What one search overlooks besides what all do. */
export interface Folding {
  /** Vowel signs and the like. */
  ignoreDiacritics?: boolean
  /** On and under alef. */
  ignoreHamza?: boolean
  /** Tatweel, and how ya and ha are written at a word's end. */
  ignoreForms?: boolean
  /** Numbers in Arabic or Latin digits, with their signs. */
  ignoreDigits?: boolean
}

/** The letters of each, as a class of a regular expression, and what is read in their place. */
const FOLDINGS: { [Name in keyof Folding]-?: readonly [letters: string, read: (letter: string) => string] } =
  {
    ignoreDiacritics: ['\\u064b-\\u065f\\u0670', () => ''],
    ignoreHamza: ['\\u0622\\u0623\\u0625', () => '\u0627'],
    ignoreForms: ['\\u0640\\u0649\\u0629', letter => FORMS[letter]],
    ignoreDigits: ['٠-٩۰-۹٫٬٪−', latinNumerals],
  }
const FORMS: Readonly<Record<string, string>> = { '\u0640': '', '\u0649': '\u064a', '\u0629': '\u0647' }

/** Where a word may be hyphenated, and marks that steer how a line runs or breaks: nothing of them is seen. */
const UNSEEN = '\\u00ad\\u061c\\u200b\\u200e\\u200f\\u202a-\\u202e\\u2060\\u2066-\\u2069\\ufeff'
/** Lam and alef in one presentation form, as older text has them, are their two letters. */
const LAM_ALEF = '\\ufef5-\\ufefc'

const IS_UNSEEN = new RegExp(`[${UNSEEN}]`)
const ONLY_UNSEEN = new RegExp(`^[${UNSEEN}]+$`)

export interface FoldedText {
  text: string
  /** For each offset of `text` the offset in the source, and at the end the source's length; none when equal. */
  map?: number[]
}

export type Reader = (text: string) => FoldedText

/** Reads texts as a search with this folding does. */
export function reader(folding: Folding): Reader {
  const rules = Object.entries(FOLDINGS)
    .filter(([name]) => folding[name as keyof Folding])
    .map(([, [letters, read]]) => ({ letters, isOne: new RegExp(`[${letters}]`), read }))
  const changed = new RegExp(`[${UNSEEN}${LAM_ALEF}${rules.map(({ letters }) => letters).join('')}]`)
  const unitOf = (letter: string): string => {
    if (!changed.test(letter)) return letter
    if (IS_UNSEEN.test(letter)) return ''
    const rule = rules.find(({ isOne }) => isOne.test(letter))
    return rule ? rule.read(letter) : letter
  }
  return source => {
    // Nearly all texts stay as they are.
    if (!changed.test(source)) return { text: source }
    let text = ''
    const map: number[] = []
    for (let at = 0; at < source.length; at++) {
      for (const letter of splitLamAlef(source[at])) {
        const unit = unitOf(letter)
        text += unit
        if (unit) map.push(at)
      }
    }
    map.push(source.length)
    return { text, map }
  }
}

/** The reader for a query: whoever looks for nothing but unseen marks wants to take those out. */
export const readerFor = (query: string, folding: Folding): Reader =>
  ONLY_UNSEEN.test(query) ? text => ({ text }) : reader(folding)

// Signs that keyboards write in one form, and other programs set in several: the typed one finds them all, and any other
// just itself, as to take those out.

const SIGN_FORMS: Readonly<Record<string, string>> = {
  "'": "['‘’‛]",
  '"': '["“”„‟]',
  ' ': '[ \\u00a0\\u202f]',
}
const SIGNS = Object.entries(SIGN_FORMS).map(([sign, forms]) => [sign, new RegExp(forms, 'g')] as const)

/** A typed character in all its forms, for a regular expression. */
export const literal = (character: string): string =>
  SIGN_FORMS[character] ?? character.replace(/[.*+?^${}()|[\]\\/]/, '\\$&')

// In documents

/** Letters that were found in a text, as it is written. */
export interface Place {
  from: number
  to: number
  /** Where it begins or ends inside a lam-alef form: the letters of it that were not asked for. */
  rest?: [before: string, after: string]
}

export function placeOf(written: string, { map }: FoldedText, from: number, to: number): Place {
  if (!map) return { from, to }
  if (from === to) return { from: map[from], to: map[from] }
  const isInForm = (offset: number) => offset > 0 && map[offset] === map[offset - 1]
  const half = (offset: number, i: 0 | 1) => (isInForm(offset) ? splitLamAlef(written[map[offset]])[i] : '')
  let end = map[to] + (isInForm(to) ? 1 : 0)
  // Vowel signs belong to the letter before them, marks of the line to nobody.
  while (end > map[to - 1] + 1 && IS_UNSEEN.test(written[end - 1])) end--
  const place = { from: map[from], to: end }
  return isInForm(from) || isInForm(to) ? { ...place, rest: [half(from, 0), half(to, 1)] } : place
}

/** Two that share a lam-alef form are one. */
export const areApart = <Hit extends Place>({ from }: Hit, i: number, hits: readonly Hit[]): boolean =>
  !i || from >= hits[i - 1].to

export interface TextSearch {
  isIn(text: string): boolean
  placesIn(text: string): Place[]
}

export interface SearchOptions extends Folding {
  matchCase?: boolean
  /** The text holds nothing else. */
  isWhole?: boolean
}

/** Null for a query that asks for nothing. */
export function searchFor(
  query: string,
  { matchCase, isWhole, ...folding }: SearchOptions = {},
): TextSearch | null {
  const read = readerFor(query, folding)
  const { text: wanted } = read(query)
  if (!wanted) return null
  const source = Array.from(wanted, literal).join('')
  const flags = matchCase ? 'u' : 'iu'
  const one = new RegExp(isWhole ? `^(?:${source})$` : source, flags)
  const all = new RegExp(one, `g${flags}`)
  return {
    isIn: text => one.test(read(text).text),
    placesIn(text) {
      const folded = read(text)
      return Array.from(folded.text.matchAll(all), ({ index, 0: found }) =>
        placeOf(text, folded, index, index + found.length),
      ).filter(areApart)
    },
  }
}

/** Whether a place is part of these words. */
export function isWithin(text: string, words: string, { from, to }: Place): boolean {
  const at = text.indexOf(words, Math.max(0, to - words.length))
  return at >= 0 && at <= from
}

/** The text with `by` in the place of what is found and wanted. */
export function replaced(
  text: string,
  search: TextSearch,
  by: string,
  isWanted: (place: Place) => boolean = () => true,
): { text: string; count: number } {
  const places = search.placesIn(text).filter(isWanted)
  let result = ''
  let at = 0
  for (const { from, to, rest: [before, after] = ['', ''] } of places) {
    result += text.slice(at, from) + before + by + after
    at = to
  }
  return { text: result + text.slice(at), count: places.length }
}

// In lists of names, which are found however they are typed: many leave out hamzas and vowel signs

/** What is searched, and what is searched for: one holds the other where a reader would say so. */
export const listReader = (folding: Folding): ((text: string) => string) => {
  const read = reader(folding)
  return text =>
    SIGNS.reduce((typed, [sign, forms]) => typed.replace(forms, sign), read(text).text)
      .toLowerCase()
      .replaceAll('ς', 'σ')
}

export const searchText = listReader({
  ignoreDiacritics: true,
  ignoreHamza: true,
  ignoreForms: true,
  ignoreDigits: true,
})

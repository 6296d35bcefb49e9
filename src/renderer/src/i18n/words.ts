// The words of the interface: Arabic as written in the code, English through the interface table.

import { createTranslator } from '../../../common/interface/translator'
import { withCounts } from './counted'

export type Language = 'ar' | 'en'

/** Local storage: the language of every window. */
export const STORE = 'quorvel.lang'

function readLanguage(): Language {
  try {
    return globalThis.localStorage?.getItem(STORE) === 'en' ? 'en' : 'ar'
  } catch {
    return 'ar' // storage that cannot be read, and code that runs without a page
  }
}

/** Fixed for the life of the page: a switch reloads every window. */
export const lang: Language = readLanguage()
export const english = lang === 'en'
/** The locale of interface dates and numbers. */
export const uiLocale = english ? 'en-GB' : 'ar'

// Thousands of texts that an Arabic window never reads.
const table = english ? (await import('../../../common/interface/table')).INTERFACE_TABLE : {}
const translator = createTranslator(table)

/** Between the items of a list on screen. */
export const COMMA = english ? ', ' : '، '

/**
 * What an Arabic line would turn round: signs at the ends of a Latin word or a number (".doc", "-1", "https://", "Ctrl+["),
 * and numbers that go on behind a sign ("2222.SR", "2027-118"). Not behind a Latin word, whose order they share.
 */
const TURNED =
  /(?<![^\s(«"و])(?<![A-Za-z][^؀-ۿ()«»"\u2066-\u2069]* )(?:=[^\s؀-ۿ]*[A-Za-z0-9)]|[.#$<>+*-][^\s؀-ۿ()]*[A-Za-z0-9]|\d[\d.,]*(?:-|\.(?=[A-Za-z]))[\w.-]*\w|(?:(?:Ctrl|Alt|Shift)\+)+[^\w\s]|[A-Za-z][\w+]*(?::\/\/[^\s؀-ۿ»"]*|\+))(?![\w+])/g

/** An Arabic text in which each of these stands in its own order. */
export const inOwnOrder = (text: string) =>
  /[A-Za-z0-9]/.test(text) ? text.replace(TURNED, '\u2066$&\u2069') : text

/** The text as the interface shows it. The user's own words never go through here. */
export function tr(text: string): string {
  return english ? translator.tr(text) : inOwnOrder(text)
}

/** The Arabic text that an English label came from. */
export function untr(text: string): string {
  return english ? translator.untr(text) : text
}

/** For the few Arabic words with two English meanings: `trAs('العرض', 'Width')`. */
export function trAs(text: string, meaning: string | undefined): string {
  return english && meaning ? meaning : tr(text)
}

/**
 * A template with the user's own words in its slots: they stay as written. Numbers agree with their nouns: in Arabic
 * those that `counted.ts` knows, and in English the table may say it apart for one thing.
 */
export function trWith(template: string, ...values: (string | number)[]): string {
  const ofOne = template.replace(/\{(\d)\}/g, (slot, number) => (values[number] === 1 ? '1' : slot))
  const sentence = english
    ? (table[ofOne] ?? table[template] ?? template)
    : inOwnOrder(withCounts(template, values))
  return sentence.replace(/\{(\d)\}/g, (_slot, number) => String(values[number] ?? ''))
}

/** A user's name for something, as it reads by itself: an Arabic one keeps an end such as "2026.pptx" together. */
export const nameInOrder = (name: string) => (/[؀-ۿ]/.test(name) ? inOwnOrder(name) : name)

/** For a name inside a sentence on screen: it keeps its own direction. */
export const isolate = (name: string) => `\u2068${nameInOrder(name)}\u2069`

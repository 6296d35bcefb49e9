// Plain texts of references: how they are compared and how their blanks are put in order.

import { textOrder } from '../../../../../common/textOrder'

export const ARABIC = /[\u0600-\u06ff\u0750-\u077f\ufb50-\ufdff\ufe70-\ufeff]/

/** A comma in the language of the words before it. */
export const commaAfter = (words: string): string => (ARABIC.test(words) ? '، ' : ', ')
export const semicolonAfter = (words: string): string => (ARABIC.test(words) ? '؛ ' : '; ')

export const compareTexts = textOrder()

/** One blank for every run of white space, none at the ends. */
export function collapsed(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** Cuts a text without leaving half of a letter outside the basic plane. */
export function firstUnits(text: string, units: number): string {
  return text.slice(0, units).replace(/[\ud800-\udbff]$/, '')
}

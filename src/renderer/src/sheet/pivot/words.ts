// The words that a PivotTable writes into cells: in the language in which it was made, whoever refreshes it. Formulas
// find its figures by them.

import { type Language, lang } from '../../i18n'
import { ARABIC_MONTHS, ENGLISH_MONTHS } from '../model/dates'

export interface PivotWords {
  total: string
  grandTotal: string
  blank: string
  months: readonly string[]
}

const WORDS: Readonly<Record<Language, PivotWords>> = {
  ar: { total: 'الإجمالي', grandTotal: 'الإجمالي الكلي', blank: '(فارغ)', months: ARABIC_MONTHS },
  en: { total: 'Total', grandTotal: 'Grand Total', blank: '(Blanks)', months: ENGLISH_MONTHS },
}

export const wordsIn = (language: Language = lang): PivotWords => WORDS[language]

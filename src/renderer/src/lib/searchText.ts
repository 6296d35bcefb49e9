// Searches in lists of names find them however they are typed: many leave out hamzas and vowel marks, and keyboards write
// either kind of digits.

import { latinDigits } from '../../../common/digits'
import { normalize } from './bestMatches'

/** What is searched, and what is searched for: one holds the other where a reader would say so. */
export const searchText = (text: string): string => latinDigits(normalize(text))

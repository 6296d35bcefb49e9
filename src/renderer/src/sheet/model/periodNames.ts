// Names of days and months, which follow each other.

import { ARABIC_MONTHS, ENGLISH_MONTHS, LEVANTINE_MONTHS } from './dates'

/** Lists that a run of texts continues, tried in this order. */
export const LISTS: readonly (readonly string[])[] = [
  ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'],
  ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
  ENGLISH_MONTHS,
  ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  // Arabic data: the days, as they are typed.
  ['الأحد', 'الاثنين', 'الثلاثاء', 'الأربعاء', 'الخميس', 'الجمعة', 'السبت'],
  ARABIC_MONTHS,
  LEVANTINE_MONTHS,
]

/** "الإثنين" is "الاثنين". */
const sameName = (text: string) => text.trim().toLowerCase().replace(/[أإآ]/g, 'ا')

/** Where a list has the name; -1 for none. */
export const placeIn = (list: readonly string[], text: string): number =>
  list.findIndex(entry => sameName(entry) === sameName(text))

export const isPeriodName = (text: string): boolean => LISTS.some(list => placeIn(list, text) >= 0)

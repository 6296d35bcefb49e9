/*
 * Checks which letters a search finds, by putting '[]' in their place, and that lists and
 * documents agree on what they overlook.
 */
import { expect, test } from 'vitest'
import { replaced, type SearchOptions, searchFor, searchText } from './textSearch'

const LISTED = { ignoreDiacritics: true, ignoreHamza: true, ignoreForms: true, ignoreDigits: true }

// Each row holds a name, the text, the query, the options and the text after replacing.
test.each<[string, string, string, SearchOptions, string]>([
  ['words with marks that nobody sees', 'co\u00adope\u200frate\u200f!', 'Cooperate', {}, '[]\u200f!'],
  ['such marks alone, to take them out', 'a\u200fb\u200e', '\u200f', {}, 'a[]b\u200e'],
  ['lam-alef in one form', 'الس\ufefbم', 'السلام', {}, '[]'],
  ['half of such a form, which keeps the other', 'س\ufefbم', 'ام', {}, 'سل[]'],
  ['a typed sign in every form, another just as it is', '“a” "a"', 'a”', {}, '“[] "a"'],
  ['letters and vowel signs as they stand', 'كَتب كتب أمل امل', 'كتب', {}, 'كَتب [] أمل امل'],
  ['them otherwise when asked, with the last sign', 'كَتَبَ إلى', 'كتب الي', LISTED, '[]'],
  ['numbers of both keyboards', 'رقم ١٬٢٥٠٫٥!', '1,250.5', LISTED, 'رقم []!'],
  ['letter case when asked', 'Ab aB', 'aB', { matchCase: true }, 'Ab []'],
  ['whole texts when asked', 'aa', 'a', { isWhole: true }, 'aa'],
  ['signs of patterns as signs', 'a.b a+b (', 'a+b (', {}, 'a.b []'],
])('finds %s', (_name, text, query, options, expected) => {
  const search = searchFor(query, options)!
  // A row without '[]' expects no hit, and `isIn` has to agree. For half a lam-alef form, the
  // offsets map to 0, 1, 1, 2, 3; the hit begins at the second 1, so the lam is written back
  // before '[]'.
  expect([replaced(text, search, '[]').text, search.isIn(text)]).toEqual([expected, expected.includes('[]')])
})

test('lists are searched as documents are that overlook all', () => {
  const [text, query] = ['مدرسة “الأمَل”\u00a0٢', 'مدرسه "الامل" 2']
  expect(searchText(text)).toBe(searchText(query))
  expect(searchFor(query, LISTED)!.placesIn(text)).toEqual([{ from: 0, to: text.length }])
  // A lone vowel sign folds to nothing, and an empty pattern would match everywhere.
  expect([searchFor(''), searchFor('\u064e', LISTED)]).toEqual([null, null])
})

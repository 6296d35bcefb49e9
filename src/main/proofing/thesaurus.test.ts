/*
 * Builds small books in memory and looks words up in them, so that each rule of parsing and of
 * word forms has an entry that would give another result without it. One book is read without a
 * word list, the other with one, which stops forms that the first would try.
 */
import { expect, test } from 'vitest'
import { arabicWords, lookupForms, Thesaurus } from './thesaurus'

/**
 * The count after the bar tells how many meaning lines follow. "light" stands twice, and the later
 * one replaces the earlier; "cut short" promises nine lines and has one.
 */
const book = new Thesaurus(
  Buffer.from(
    [
      'UTF-8',
      'a stray line',
      'light|1',
      '(noun)|old entry',
      'city|0',
      'pass|0',
      'passe|0',
      'rat|0',
      'rate|0',
      'light|5',
      '(adj)|pale (similar term)|Light|not heavy',
      '(noun)|lamp|lamp|a|b (x) (y)',
      '(adj)|pale|bright|heavy (antonym)|dark (antonym)',
      '(adj)|heavy (related term)',
      '(slang)|light',
      'عِلْم|1',
      '(اسم)|مَعْرِفَة',
      'كتب|1',
      '(فعل)|خَطَّ',
      'كتّب|1',
      '(فعل)|أَمْلَى',
      'مدرسه|1',
      '(اسم)|معهد',
      'cut short|9',
      '(verb)|stop',
    ].join('\r\n'),
  ),
)

// In "light", "heavy" is an antonym on one line and a related term on the next; it is left out,
// since opposites are gathered over the whole entry first. "slang" holds only the word itself and
// stays as an empty list.
test.each([
  [
    'the later entry, meanings of one kind together',
    'Lights',
    'light',
    { صفة: ['pale', 'not heavy', 'bright'], اسم: ['lamp', 'a', 'b (x)'], slang: [] },
  ],
  ['an entry without meanings', 'cities', 'city', {}],
  ['the word that takes an e before its s', 'passes', 'pass', {}],
  ['the word that keeps its final e', 'rates', 'rate', {}],
  ['a word with vowel signs by its bare form', 'العلم', 'عِلْم', { اسم: ['مَعْرِفَة'] }],
  ['the entry that is written bare before others', 'وكَتَبَ', 'كتب', { فعل: ['خَطَّ'] }],
  ['another final letter', 'المدرسة', 'مدرسه', { اسم: ['معهد'] }],
  ['a file that ends too early', 'cut short', 'cut short', { فعل: ['stop'] }],
])('finds %s', (_name, word, entry, meanings) => {
  const found = book.lookUp(word)
  expect(found?.entry).toBe(entry)
  expect(Object.fromEntries(found!.meanings.map(({ pos, synonyms }) => [pos, synonyms]))).toEqual(meanings)
})

test('knows no other words', () => {
  // A plain object would answer to "constructor" through its prototype; the Map of entries does
  // not.
  expect(['a stray line', 'UTF-8', '', 'constructor'].map(word => book.lookUp(word))).toEqual(
    Array(4).fill(null),
  )
})

test('a word that the list knows is no other word', () => {
  // A tab and a digit after the word mark a verb form, so "بلد" is both noun and verb, "كتب" a
  // verb alone.
  const words = arabicWords('5\nكتاب/76\nبلد/69\nبلد/264\t2685\nكتب/231\t12\nكرة/76\nكره/67\nشكر/67\n')
  const lines = [
    'تاب|1',
    '(فعل)|رَجَعَ',
    'بلد|1',
    '(فعل)|خَضَعَ',
    'كتب|1',
    '(فعل)|خَطَّ-كِتَابًا-',
    'كره|1',
    '(مصدر)|بُغْض',
  ]
  const arabic = new Thesaurus(Buffer.from(['UTF-8', ...lines].join('\n')), words)
  const found = (word: string) => arabic.lookUp(word)?.meanings[0].synonyms
  // "كتاب" is a word itself, so its first letter is not taken off to reach "تاب". "بلد" has only a
  // verb in the book but may be meant as a noun. "كرة" and "كره" are both in the list, so neither
  // stands for the other.
  expect(['كتاب', 'بلد', 'وبلد', 'كرة'].map(found)).toEqual(Array(4).fill(undefined))
  expect([found('فكتب'), found('كره')]).toEqual([['خَطَّ كِتَابًا'], ['بُغْض']])
})

test('prefixes come off while two letters remain', () => {
  // The whole word comes first, then one form for each prefix that fits, in the order of PREFIXES:
  // "وال" before "و".
  expect(lookupForms('والكتاب')).toEqual(['والكتاب', 'كتاب', 'الكتاب'])
  expect(lookupForms('الأب')).toEqual(['الأب', 'أب'])
  expect(lookupForms('ولد')).toEqual(['ولد', 'لد'])
  expect(lookupForms('بك')).toEqual(['بك'])
})

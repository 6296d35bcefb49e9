/*
 * Checks through trWith that Arabic nouns take the form their number asks for, and that values
 * given as strings are left alone.
 */
import { expect, test } from 'vitest'
import { trWith } from './words'

test.each([
  [
    '{0} صفحة',
    [0, 1, 2, 3, 10, 11, 100, 103],
    '0 صفحة|صفحة واحدة|صفحتان|3 صفحات|10 صفحات|11 صفحة|100 صفحة|103 صفحات',
  ],
  ['تم إنشاء {0} اسمًا', [1, 2, 4, 12, 200], 'اسم واحد|اسمين|4 أسماء|12 اسمًا|200 اسم'],
  ['سُجّلت {0} خطوة في سكربت', [2, 5], 'خطوتان|5 خطوات'],
])('Arabic nouns follow their number: %s', (template, counts, expected) => {
  // Cuts out the slot with its noun, so each expected entry lists only the counted words. The text
  // around them is put back below.
  const [before, after] = template.split(/\{0\} \S+/)
  const sentences = expected.split('|').map(words => before + words + after)
  expect(counts.map(count => trWith(template, count))).toEqual(sentences)
})

test('the words of a user that look like a count stay', () => {
  expect(trWith('تم حفظ {0}', '5 صفحة')).toBe('تم حفظ 5 صفحة')
  expect(trWith('{0} نتيجة', '500+')).toBe('500+ نتيجة')
})

// One and two are written as words and take the joined preposition; 5 stays a figure and keeps the
// space.
test('the preposition "to" joins a word, and stands apart before a figure', () => {
  const sentences = [1, 2, 5].map(count => trWith('حُفظ السرد لـ {0} شريحة', count))
  expect(sentences).toEqual(['حُفظ السرد لشريحة واحدة', 'حُفظ السرد لشريحتين', 'حُفظ السرد لـ 5 شرائح'])
})

/*
 * Runs searchArticles on two small articles and checks which ids come back and in what order,
 * covering spelling variants, question words, ranking and queries without a match.
 */
import { expect, test } from 'vitest'
import { searchArticles } from './search'

/**
 * Both articles share a topic, and the title of the second also stands in the body of the first.
 * That overlap lets the cases tell a title match from a body match.
 */
const ARTICLES = [
  {
    id: 'save',
    topic: 'ملفات',
    title: 'الحفظ',
    body: ['يُحفظ على الجهاز بعد إدراج صورة'],
    keys: [['حفظ', 'Ctrl+S']] as const,
  },
  { id: 'insert', topic: 'ملفات', title: 'إدراج صورة', body: ['ضع المؤشر'] },
]

test.each([
  ['lists all for vowel marks alone', ' َـ ', ['save', 'insert']],
  ['ranks a title first, without hamza or ta marbuta', 'ادراج صوره', ['insert', 'save']],
  ['passes over vowels and alef maqsura', 'يحفظ علي', ['save']],
  ['keeps hamza on waw apart', 'الموشر', []],
  ['puts most of the words first where none has all', 'صورة جدول المؤشر', ['insert', 'save']],
  ['passes over the words of a question', 'كيف أدرج الصور؟', ['insert', 'save']],
  ['joins the forms of a word', 'أحفظ', ['save']],
  ['finds nothing for words that no article has', 'كيف الطقس', []],
  ['finds keys in any case', 'ctrl+s', ['save']],
  ['keeps the order of equals', 'ملفات', ['save', 'insert']],
])('searchArticles %s', (_name, query, ids) => {
  expect(searchArticles(query, ARTICLES).map(({ id }) => id)).toEqual(ids)
})

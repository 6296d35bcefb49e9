/*
 * Checks how a citation of several works is split into works, given new tags and joined into one
 * bracketed text.
 */
import { expect, test } from 'vitest'
import { inOneCitation, withTags, worksOf } from './citedTogether'

/**
 * B has quoted pages and C only a switch; the trailing `\l 1033` must end up in neither tag nor
 * pages.
 */
const ATTRS = {
  tag: 'A',
  pages: '3',
  noAuthor: false,
  noYear: true,
  others: 'B \\p "5-6" \\m C \\n \\l 1033',
}

test('the works of one citation have their own pages, and follow their tags', () => {
  expect(worksOf(ATTRS)).toEqual([
    { tag: 'A', pages: '3', noAuthor: false, noYear: true },
    { tag: 'B', pages: '5-6', noAuthor: false, noYear: false },
    { tag: 'C', pages: '', noAuthor: true, noYear: false },
  ])
  expect(worksOf(withTags(ATTRS, tag => `${tag}2`)).map(({ tag }) => tag)).toEqual(['A2', 'B2', 'C2'])
  // With no further works, `others` stays as given.
  expect(withTags({ tag: 'A', others: '' }, tag => tag)).toEqual({ tag: 'A', others: '' })
})

// Square brackets stay around each number; round ones merge into a single pair.
test.each([
  [['(Smith, 2020)'], '(Smith, 2020)'],
  [['(Smith, 2020)', '(Jones, 2018, p. 5)'], '(Smith, 2020; Jones, 2018, p. 5)'],
  [['(سميث، 2020)', '(جونز، 2018)'], '(سميث، 2020؛ جونز، 2018)'],
  [['[1]', '[3, 5]'], '[1], [3, 5]'],
])('%j are cited as %s', (texts, expected) => {
  expect(inOneCitation(texts)).toBe(expected)
})

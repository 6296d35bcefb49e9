/*
 * Sections are written into the file's custom properties and then put back on slides that have
 * none, as after a program that drops them. Slides are recognised by a hash of their words, so the
 * cases change, add, move and remove slides between the two steps. The later tests check that no
 * property stays behind once the sections are gone.
 */
import { expect, test } from 'vitest'
import { NO_PROPERTIES } from '../../../office/customProperties'
import { textOf } from '../../model'
import { el, slideOf } from '../../testing/decks'
import { withKeptSections, withSections } from './keptSections'

/**
 * The word is both id and only text, so another word means another sign.
 */
const slidesOf = (words: string, sections: Record<string, string> = {}) =>
  words
    .split(' ')
    .map(word => slideOf(word, [el('title', { text: textOf([word]) })], { section: sections[word] }))

const SENT = slidesOf('a b c d e f', { a: 'One', c: 'Two & 2', e: '' })

// In the third case c is gone, so its name waits for the next slide that is found, d. In the
// second, C stands alone between b and d as c did, and takes its place.
test.each([
  ['a b c d e f', { a: 'One', c: 'Two & 2', e: '' }, 'as they were sent'],
  ['a b C d e f', { a: 'One', C: 'Two & 2', e: '' }, 'the first of a section has other words'],
  ['a b d e f', { a: 'One', d: 'Two & 2', e: '' }, 'the first of a section is gone'],
  ['a b new c d e f', { a: 'One', c: 'Two & 2', e: '' }, 'a slide came in'],
  ['c d a b e f', { c: 'Two & 2', a: 'One', e: '' }, 'a section was moved'],
  ['a b e f', { a: 'One', e: '' }, 'a section is gone'],
])('sections of %s', (words, sections, _what) => {
  const properties = new TextEncoder().encode(withSections(NO_PROPERTIES, SENT))
  const { slides } = withKeptSections({ theme: 'plain', slides: slidesOf(words) }, properties)
  const found = slides.flatMap(({ id, section }) => (section === undefined ? [] : [[id, section]]))
  expect(Object.fromEntries(found)).toEqual(sections)
})

test('a presentation without sections says nothing of them', () => {
  expect(withSections(withSections(NO_PROPERTIES, SENT), slidesOf('a b'))).toBe(NO_PROPERTIES)
})

test('those of many slides stand in properties of 255 letters at most, and none of them stays behind', () => {
  const words = Array.from({ length: 60 }, (_, i) => `w${i}`).join(' ')
  const part = withSections(NO_PROPERTIES, slidesOf(words, { w0: 'مقدمة', w40: '📷 "Photos"' }))
  // Pieces have 127 code points, at most 254 UTF-16 units. An escaped quote counts as one letter.
  expect(part.replaceAll('&quot;', '"')).not.toMatch(/<vt:lpwstr>[^<]{256}/)
  const { slides } = withKeptSections(
    { theme: 'plain', slides: slidesOf(words) },
    new TextEncoder().encode(part),
  )
  expect([slides[0].section, slides[40].section]).toEqual(['مقدمة', '📷 "Photos"'])
  expect(withSections(part, slidesOf(words))).toBe(NO_PROPERTIES)
})

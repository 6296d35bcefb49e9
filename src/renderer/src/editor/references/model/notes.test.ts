/*
 * Covers the way from raw settings to printed note labels: numbers are written in a format,
 * settings are cleaned, and notes are collected from small documents and looked up by id.
 */
import { expect, test } from 'vitest'
import { documentSchema } from '../../schema'
import { cleanNotes, collectNotes, DEFAULT_NOTES, formatNumber, notesById } from './notes'

// Letters and symbols repeat once their signs run out: 27 is one past 26 letters, so "aa", and 5
// is one past four symbols, so "**".
test.each([
  [27, 'lowerLetter', 'aa'],
  [5, 'symbol', '**'],
  [4, 'lowerRoman', 'iv'],
  [4000, 'upperRoman', 'MMMM'],
  [12, 'arabic', '١٢'],
  [12, 'unknown', '12'],
])('%i in %s is %s', (n, format, text) => {
  expect(formatNumber(n, format)).toBe(text)
})

// A start of 100,000 is just out of range and falls back to 1, while 2.4 is rounded.
test('note settings from elsewhere are made whole', () => {
  expect(cleanNotes('x')).toEqual(DEFAULT_NOTES)
  expect(
    cleanNotes({ footFormat: 'toString', footStart: 100_000, endStart: 2.4, footRestart: 'page' }),
  ).toEqual({
    ...DEFAULT_NOTES,
    endStart: 2,
    footRestart: 'page',
  })
})

test('footnotes and endnotes count by themselves, footnotes anew on each page', () => {
  // The empty kind counts as a footnote.
  const kinds = ['footnote', 'endnote', '', 'footnote', 'footnote']
  const doc = documentSchema().nodeFromJSON({
    type: 'doc',
    content: kinds.map((kind, i) => ({
      type: 'paragraph',
      content: [{ type: 'noteRef', attrs: { id: String(i), kind } }],
    })),
  })
  // The notes stand at 1, 4, 7, 10 and 13, so the last two fall on page 2.
  const labels = (settings: object) =>
    collectNotes(doc, cleanNotes(settings), pos => (pos < 9 ? 1 : 2)).map(note => note.label)
  expect(labels({})).toEqual(['1', 'i', '2', '3', '4'])
  expect(labels({ footRestart: 'page' })).toEqual(['1', 'i', '2', '1', '2'])
})

test('a note that was moved as a tracked change has its number at its new place', () => {
  const note = (id: string, struck = false) => ({
    type: 'noteRef',
    attrs: { id, kind: 'footnote' },
    ...(struck && { marks: [{ type: 'deletion', attrs: { author: 'A' } }] }),
  })
  // Both copies share an id, and the struck one comes last, so plain document order would let it
  // win the lookup.
  const content = [note('moved'), note('other'), note('moved', true)]
  const doc = documentSchema().nodeFromJSON({ type: 'doc', content: [{ type: 'paragraph', content }] })
  const notes = notesById(collectNotes(doc, cleanNotes({}), () => 1))
  expect([notes.get('moved'), notes.get('other')]).toMatchObject([{ label: '1', pos: 1 }, { label: '2' }])
})

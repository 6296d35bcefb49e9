// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { documentSchema } from '../schema'
import { paragraph } from '../testing/editors'
import { emptySource, noteRow, observeSources, readSources, writeSource } from '.'

// Checks the row drawn for a note whose content is readable, empty or damaged, and what observers
// of the source store see when a source is renamed.
test.each([
  [
    'its words after its number',
    JSON.stringify({ type: 'doc', content: [paragraph('words')] }),
    '<p dir="auto"><sup class="pw-note-mark" dir="ltr">3</sup> words</p>',
  ],
  ['a place to write, at the right', '', '<p dir="rtl"><sup class="pw-note-mark" dir="ltr">3</sup> </p>'],
  ['its number alone when damaged', '{', '<sup class="pw-note-mark" dir="ltr">3</sup>'],
])('a note on the page shows %s', (_name, content, html) => {
  expect(noteRow(documentSchema(), { id: 'n', content, label: '3' }).innerHTML).toBe(html)
})

test('renaming a source is one change, and those who are told of it read the new name', () => {
  const ydoc = new Y.Doc()
  writeSource(ydoc, { ...emptySource(), tag: 'old' })
  const seen: string[][] = []
  const stop = observeSources(ydoc, () => seen.push(readSources(ydoc).map(({ tag }) => tag)))
  // The old tag is deleted and the new one set in one transaction, so the listener runs once for
  // each rename and never sees a list without the source.
  writeSource(ydoc, { ...emptySource(), tag: 'new' }, 'old')
  writeSource(ydoc, { ...emptySource(), tag: 'newer' }, 'new')
  stop()
  // The observer has stopped, so `seen` keeps its two entries; cleaning drops the 5, which leaves
  // one source.
  ydoc.getMap('sources').set('damaged', 5)
  expect(seen).toEqual([['new'], ['newer']])
  expect(readSources(ydoc)).toHaveLength(1)
})

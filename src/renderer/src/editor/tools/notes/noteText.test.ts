/*
 * Checks that joining keeps what both sides did to a note, and that reading and writing a note
 * lose nothing.
 */
import { expect, test } from 'vitest'
import { joinNotes, readNote, writeNote } from './noteText'

/**
 * An empty note is read in the smaller schema, without lists or tables; `note` builds its
 * paragraphs in that one.
 */
const { doc: empty } = readNote('')
const { schema } = empty.type
const note = (text: string) =>
  schema.nodeFromJSON({ type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })

// Where both add at one place the other's letters come first: 'noteA' and 'noteB' give 'noteBA'.
test.each([
  ['at both ends', 'the note', 'In the note', 'the note.', 'In the note.'],
  ['only here', 'the note', 'the long note', 'the note', 'the long note'],
  ['only elsewhere', 'the note', 'the note', 'the short note', 'the short note'],
  ['at one place', 'note', 'noteA', 'noteB', 'noteBA'],
  ['a deletion over an addition', 'one two three', 'one three', 'one two and three', 'one and three'],
  ['letters that repeat', 'aaa', 'aa', 'aaa!', 'aa!'],
])('joinNotes: %s', (_name, before, here, there, joined) => {
  expect(joinNotes(note(before), note(here), note(there)).textContent).toBe(joined)
})

test('a note is read back as it was written, also one with more than paragraphs', () => {
  // The smaller schema has no lists, so this content is read at the second try, with all
  // extensions.
  const item = { type: 'listItem', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'x' }] }] }
  for (const content of [
    writeNote(note('حاشية')),
    JSON.stringify({ type: 'doc', content: [{ type: 'bulletList', content: [item] }] }),
  ]) {
    const { doc } = readNote(content)
    expect(doc.textContent).not.toBe('')
    expect(readNote(writeNote(doc)).doc.toJSON()).toEqual(doc.toJSON())
  }
  // Damaged JSON fails in both schemas and gives an empty note, not an error.
  expect(readNote('{ damaged').doc.textContent).toBe('')
})

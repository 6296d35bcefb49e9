// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { EditorContext } from '../../actions'
import { DEFAULT_LAYOUT } from '../../pageLayout'
import { placesOf } from '../../positions/objectPositions'
import { noteRevisions, withNoteRevisions } from '../../schema'
import { openEditor, paragraph } from '../../testing/editors'
import { resolve } from './resolving'

const NONE_LEFT = 'لا توجد تغييرات أخرى'

test('changes in notes, which show none, are decided with all others alone, and what cannot be rejected is told of', () => {
  const former = [paragraph('by hand')]
  const text = JSON.stringify({ type: 'doc', content: [paragraph('by post')] })
  const note = (content: string) => ({ type: 'noteRef', attrs: { content } })
  const struck = { type: 'text', text: 'old', marks: [{ type: 'deletion', attrs: { author: 'A' } }] }
  // The third argument is the content that rejecting restores. The second note further down is
  // made without it, and so cannot be rejected.
  const known = withNoteRevisions(text, 'open', former)
  const openWith = (...notes: string[]) => {
    const editor = openEditor([paragraph('The ', struck, ' rent', ...notes.map(note))])
    const toast = vi.fn()
    const context = { editor, actions: { toast, layout: DEFAULT_LAYOUT } } as unknown as EditorContext
    // Gives the state of each note in document order, then the messages of this press alone, as
    // the mock is cleared first.
    const press = (...[accept, scope]: [boolean, Parameters<typeof resolve>[2]]) => {
      toast.mockClear()
      resolve(context, accept, scope)
      const notes = placesOf(editor.state.doc, 'noteRef').map(({ node }) => noteRevisions(node.attrs.content))
      return [...notes, ...toast.mock.calls.flat()]
    }
    // Puts the caret inside the deletion: the paragraph's text starts at 1, "The " fills 1 to 5
    // and "old" 5 to 8.
    editor.commands.setTextSelection(6)
    return press
  }
  const told = [expect.stringContaining('الحواشي')]

  const press = openWith(known)
  // The deletion in the text is decided here, which leaves the note alone open. The presses below
  // go on with the same editor, so their order matters.
  expect(press(false, 'next')).toEqual(['open', ...told])
  for (const scope of ['next', 'this'] as const) expect(press(false, scope)).toEqual(['open', ...told])
  expect(press(false, 'all')).toEqual(['rejected', NONE_LEFT])

  const pressOther = openWith(known, withNoteRevisions(text, 'open'))
  // Both notes are tried, but only the one that has its former content changes; the other stays
  // open, and the message says so.
  expect(pressOther(false, 'all')).toEqual(['rejected', 'open', ...told])
  // The note rejected before keeps its state, since just the open one is still to be decided.
  expect(pressOther(true, 'all')).toEqual(['rejected', 'accepted', NONE_LEFT])
  expect(openWith()(true, 'next')).toEqual([NONE_LEFT])
})

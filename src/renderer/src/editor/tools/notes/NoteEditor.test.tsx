// @vitest-environment happy-dom
import { Extension } from '@tiptap/core'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import * as Y from 'yjs'
import { setReferenceContext } from '../../references/context'
import { type } from '../../testing/edits'
import { openEditor } from '../../testing/plainEditor'
import { NoteEditor } from './NoteEditor'
import { lettersEditor, writeOpenNote } from './openNote'

// Checks that text typed over a note takes the file's font but stores no size. It mounts the note
// editor for a footnote mark whose content is JSON, replaces the words by typing, and reads the
// result back from the mark's attribute in the main document.
test('a translated note of an Arabic file has the font that its English text has, in its own size', () => {
  // The component reads this storage as soon as it mounts, to place itself.
  const pagination = Extension.create({ name: 'pagination', addStorage: () => ({ paused: false }) })
  const note = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'انظر' }] }] }
  const mark = { type: 'noteRef', attrs: { id: 'n', kind: 'footnote', content: JSON.stringify(note) } }
  const main = openEditor({ type: 'doc', content: [{ type: 'paragraph', content: [mark] }] }, [pagination])
  const fileLooks = [{ kind: 'text', others: { side: 'ltr', fontFamily: 'Calibri', fontSize: '12pt' } }]
  // Must precede the render, because the component asks for the note's looks once, when it mounts.
  setReferenceContext(main, { ydoc: new Y.Doc(), layout: () => ({ fileLooks }) })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // Flushed so that the layout effect, which creates the inner editor, has run before
  // lettersEditor asks for it.
  flushSync(() => root.render(<NoteEditor editor={main} id="n" onClose={() => undefined} />))
  onTestFinished(() => flushSync(() => root.unmount()))

  const editor = lettersEditor(main)
  editor.commands.selectAll()
  for (const letter of 'See') type(editor, letter)
  // Saves now instead of waiting for the timer that each change starts.
  writeOpenNote(main)
  const { content } = JSON.parse(main.state.doc.firstChild!.firstChild!.attrs.content)
  const marks = [{ type: 'textStyle', attrs: { fontFamily: 'Calibri' } }]
  expect(content[0].content).toMatchObject([{ type: 'text', text: 'See', marks }])
  // toMatchObject passes over extra attributes, so a stored size would go unnoticed without this
  // line.
  expect(content[0].content[0].marks[0].attrs.fontSize ?? null).toBeNull()
})

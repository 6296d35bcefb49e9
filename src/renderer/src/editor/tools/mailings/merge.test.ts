// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { lineWithEnd } from '../../../lib/selectedParagraphs'
import { BesideSelected } from '../../input/besideSelected'
import { openEditor } from '../../testing/clients'
import { paragraph, words } from '../../testing/editors'
import { insertFields } from './merge'

// Both nodes come out bold like the replaced text, and the second paragraph stays separate, so the
// selected line end wasn't consumed.
test('fields take the place and the look of a line that three clicks have selected, but not its end', () => {
  const content = [paragraph(words('Dear parents', 'bold')), paragraph('Welcome')]
  const editor = openEditor({ type: 'doc', content }, [BesideSelected])
  // Position 1 lies inside the first paragraph, so that line is the one selected.
  editor.view.dispatch(editor.state.tr.setSelection(lineWithEnd(editor.state.doc.resolve(1))))
  insertFields(editor, { type: 'mergeRule', attrs: { kind: 'ask' } }, { type: 'mergeField' })
  // Read as text before the editor is destroyed.
  const lines = editor.state.doc.children.map(String)
  editor.destroy()
  expect(lines).toEqual(['paragraph(bold(mergeRule), bold(mergeField))', 'paragraph("Welcome")'])
})

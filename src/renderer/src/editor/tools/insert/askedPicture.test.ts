// @vitest-environment happy-dom

import { expect, test } from 'vitest'
import { defaultShape, drawingOf } from '../../../drawing'
import { merge, openClient } from '../../testing/clients'
import { askedPicture } from './askedPicture'
import { placeDrawing } from './insertion'

// Two clients check that a picture deleted by one and answered by the other ends up once in both
// documents. The deletion is undone either before the answer, so the old picture is selected and
// replaced, or after it, so a new one has been placed and the undo must not add a second.
test.each(['before', 'after'])(
  'a picture that comes back with the answer of its dialog stands once, also where the other undoes his deletion %s that',
  when => {
    const one = openClient('one')
    one.editor.commands.insertContent('so it is')
    one.editor.commands.setTextSelection(4)
    placeDrawing(one.editor, defaultShape('rect'))
    const two = openClient('two')
    const both = [one, two]
    merge(both)
    const drawn = () =>
      both.map(({ editor }) => {
        const kinds: unknown[] = []
        editor.state.doc.descendants(({ attrs }) => {
          const drawing = drawingOf(attrs)
          if (drawing?.kind === 'shape') kinds.push(drawing.shape)
        })
        return kinds
      })
    let place = 0
    one.editor.state.doc.descendants((node, pos) => {
      if (node.type.name === 'image') place = pos
    })
    one.editor.commands.setNodeSelection(place)
    // Replacing the picture while the other client types makes sure that it is followed through an
    // exchange, too.
    placeDrawing(one.editor, defaultShape('line'), true)
    two.editor.commands.insertContentAt(1, 'and ')
    merge(both)
    // "and " puts 4 characters before the picture and "Yes, " another 5, so it moves by 9 in all.
    place += 4
    one.editor.commands.insertContentAt(1, 'Yes, ')
    place += 5
    merge(both)
    one.editor.commands.setNodeSelection(place)
    const asked = askedPicture(one.editor)
    one.editor.commands.setTextSelection(1)
    expect(asked.select() && one.editor.state.selection.from).toBe(place)
    two.editor.commands.deleteRange({ from: place, to: place + 1 })
    merge(both)
    expect([asked.select(), drawn()]).toEqual([false, [[], []]])

    const undo = () => {
      two.undoManager.undo()
      merge(both)
    }
    if (when === 'before') undo()
    const stands = asked.select()
    expect(stands).toBe(when === 'before')
    placeDrawing(one.editor, defaultShape('ellipse'), stands)
    // This must come right after the placing, while the new picture is still before the caret.
    if (!stands) asked.returned()
    merge(both)
    if (when === 'after') undo()
    expect(drawn()).toEqual([['ellipse'], ['ellipse']])
    for (const { close } of both) close()
  },
)

// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test } from 'vitest'
import { defaultShape } from '../../../drawing'
import { orphansOf } from '../../../lib/orphans'
import type { EditorActions } from '../../actions'
import { merge, openClient } from '../../testing/clients'
import { DrawingDialogs } from './DrawingDialogs'
import { placeDrawing, selectedDrawing } from './insertion'

// Two connected clients show that a dialog still reaches its drawing after the other client has
// changed the line around it. The first client opens the dialog on the selected drawing, the
// second turns the line into a heading, and the merge takes the selection away. Submitting the
// form must then edit the drawing and offer nothing as deleted.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

test('a drawing gets the answer of its dialog also when another makes a heading of its line meanwhile', () => {
  const both = [openClient('one'), openClient('two')]
  const [{ editor, ydoc }, two] = both
  editor.commands.insertContent('so it is')
  placeDrawing(editor, defaultShape('rect'))
  merge(both)
  // The eight characters of "so it is" fill positions 1 to 8, so the drawing stands at 9.
  editor.commands.setNodeSelection(9)
  const shown = createRoot(document.createElement('div'))
  onTestFinished(() => {
    act(() => shown.unmount())
    for (const { close } of both) close()
  })
  const orphans = orphansOf(ydoc)
  orphans.subscribe(() => undefined)
  // The spec is read while the drawing is still selected; after the merge there would be none.
  const request = { spec: selectedDrawing(editor)!, purpose: 'edit' } as const
  const actions = { ydoc } as EditorActions
  act(() =>
    shown.render(
      <DrawingDialogs editor={editor} actions={actions} request={request} onClose={() => undefined} />,
    ),
  )
  two.editor.commands.setNode('heading', { level: 2 })
  merge(both)
  expect(selectedDrawing(editor)).toBeUndefined()
  act(
    () =>
      void document
        .querySelector('form')!
        .dispatchEvent(new Event('submit', { bubbles: true, cancelable: true })),
  )
  expect(orphans.get()).toEqual([])
  expect(selectedDrawing(editor)).toMatchObject({ shape: 'rect' })
})

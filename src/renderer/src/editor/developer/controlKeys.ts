// Keys at a control that the arrow keys selected: they answer it, and only deleting or cutting takes it away.

import type { Editor } from '@tiptap/core'
import { NodeSelection, Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { chordsOf } from '../../lib/chords'
import { goToField } from './fieldOrder'

const WRITES = /^(.|Process|Dead)$/u // the last two begin a letter of several keys
const OPENS = ['Enter', 'Space', 'Alt+ArrowDown']

function selectedField(view: EditorView): HTMLElement | null {
  const { selection } = view.state
  const isControl = selection instanceof NodeSelection && selection.node.type.name === 'contentControl'
  if (!isControl || !view.editable) return null
  const control = view.nodeDOM(selection.from) as HTMLElement
  return control.querySelector('input[type="text"], select, button')
}

/** The key goes on in the field, which has the focus then; Tab goes to the next one. */
function answer(editor: Editor, view: EditorView, event: KeyboardEvent): boolean {
  const chords = chordsOf(event)
  const isBack = chords.includes('Shift+Tab')
  if ((isBack || chords.includes('Tab')) && selectedField(view)) {
    event.preventDefault()
    goToField(editor, view.state.selection.from, isBack)
    return true
  }
  const opens = OPENS.some(chord => chords.includes(chord))
  const writes = !event.ctrlKey && !event.metaKey && !event.altKey && WRITES.test(event.key)
  const isItsOwn = opens || writes || chords.includes('Ctrl+V')
  const field = isItsOwn ? selectedField(view) : null
  if (!field) return false
  field.focus()
  const isText = field instanceof HTMLInputElement
  if (isText) field.setSelectionRange(field.value.length, field.value.length) // an answer is gone on with
  if (!opens || (isText && event.key === ' ')) return true
  event.preventDefault()
  if (field instanceof HTMLSelectElement) field.showPicker()
  else if (!isText) field.click()
  return true
}

export const controlKeys = (editor: Editor) =>
  new Plugin({ props: { handleDOMEvents: { keydown: (view, event) => answer(editor, view, event) } } })

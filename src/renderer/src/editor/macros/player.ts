// The player: does a macro's steps as the keyboard and the pointer would.
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { tr, trWith } from '../../i18n'
import type { KeyStep, MacroStep } from '../../macros/records'
import { pressRibbon } from '../../macros/ribbon'
import { deleteAtCaret } from '../input'

/** The browser moves no caret for a key that is only sent. `far` is the unit with Ctrl. */
const NAVIGATION = new Map([
  ['ArrowLeft', { direction: 'left', unit: 'character', far: 'word' }],
  ['ArrowRight', { direction: 'right', unit: 'character', far: 'word' }],
  ['ArrowUp', { direction: 'backward', unit: 'line', far: 'line' }],
  ['ArrowDown', { direction: 'forward', unit: 'line', far: 'line' }],
  ['Home', { direction: 'backward', unit: 'lineboundary', far: 'documentboundary' }],
  ['End', { direction: 'forward', unit: 'lineboundary', far: 'documentboundary' }],
])

/** Nor does it delete a letter. */
const DELETIONS = new Map([
  ['Backspace', 'Backward'],
  ['Delete', 'Forward'],
])

const playing = new WeakSet<Editor>()

/** Answers why it stopped, or null. While one macro plays no other starts: it may hold its own shortcut. */
export async function playMacro(editor: Editor, steps: readonly MacroStep[]): Promise<string | null> {
  if (playing.has(editor)) return null
  playing.add(editor)
  try {
    if (!editor.isDestroyed) editor.view.focus()
    await new Promise(resolve => setTimeout(resolve)) // until the screen's commands act on this editor
    for (const [index, step] of steps.entries()) {
      const problem = await playStep(editor, step, index + 1)
      if (problem) return problem
    }
    return null
  } finally {
    playing.delete(editor)
  }
}

async function playStep(editor: Editor, step: MacroStep, number: number): Promise<string | null> {
  if (editor.isDestroyed) return tr('أُغلق المستند')
  const { view } = editor
  if (step.kind === 'click')
    return (await pressRibbon(step)) ? null : trWith('الخطوة {0}: لم يُعثر على «{1}»', number, step.label)
  if (step.kind === 'key') pressKey(view, step)
  else if (!view.editable) return trWith('الخطوة {0}: المستند للقراءة فقط الآن', number)
  // Typing rules look at the letter that was typed last.
  else for (const letter of step.text) type(view, letter)
  return null
}

function type(view: EditorView, text: string): void {
  const { from, to } = view.state.selection
  const insertion = () => view.state.tr.insertText(text).scrollIntoView()
  if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, insertion)))
    view.dispatch(insertion())
}

function pressKey(view: EditorView, step: KeyStep): void {
  const { key, ctrl, shift, alt } = step
  if (!alt && NAVIGATION.has(key)) {
    moveCaret(view, step)
    return
  }
  // The window's guard tells editing keys from the browser's own by their code.
  const code = key.length > 1 ? key : ''
  const press = { key, code, ctrlKey: ctrl, shiftKey: shift, altKey: alt, bubbles: true, cancelable: true }
  const isUnused = view.dom.dispatchEvent(new KeyboardEvent('keydown', press))
  const side = DELETIONS.get(key)
  if (isUnused && side && view.editable) deleteAtCaret(view, `delete${ctrl ? 'Word' : 'Content'}${side}`)
}

function moveCaret(view: EditorView, { key, ctrl, shift }: KeyStep): void {
  const { direction, unit, far } = NAVIGATION.get(key)!
  const shown = view.dom.ownerDocument.getSelection()
  shown?.modify(shift ? 'extend' : 'move', direction, ctrl ? far : unit)
  if (!shown?.focusNode || !view.dom.contains(shown.focusNode)) return
  const { doc, tr: transaction, selection } = view.state
  const $head = doc.resolve(view.posAtDOM(shown.focusNode, shown.focusOffset))
  view.dispatch(
    transaction
      .setSelection(TextSelection.between(shift ? selection.$anchor : $head, $head))
      .scrollIntoView(),
  )
}

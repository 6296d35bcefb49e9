// The player: does a macro's steps as the keyboard and the pointer would.
import type { Editor } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { tr, trWith } from '../../i18n'
import type { KeyStep, MacroStep } from '../../macros/records'
import { fillRibbon, pressRibbon } from '../../macros/ribbon'
import { moveCaret, sendKey } from '../../macros/sentKeys'
import { deleteAtCaret, goByWord, insertTyped } from '../input'
import { copy, cut, paste, pasteAsText } from '../input/clipboard'

/** The browser deletes no letter for a key that is only sent. */
const DELETIONS = new Map([
  ['Backspace', 'Backward'],
  ['Delete', 'Forward'],
])

/** With Ctrl. Nor does it copy and paste for one. */
const CLIPBOARD = new Map<string, (editor: Editor) => unknown>([
  ['c', copy],
  ['x', cut],
  ['v', paste],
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
  if (step.kind === 'click' || step.kind === 'field')
    return (await (step.kind === 'field' ? fillRibbon(step) : pressRibbon(step)))
      ? null
      : trWith('الخطوة {0}: لم يُعثر على «{1}»', number, step.label)
  if (step.kind === 'key') await pressKey(editor, step)
  else if (!view.editable) return trWith('الخطوة {0}: المستند للقراءة فقط الآن', number)
  // Typing rules look at the letter that was typed last.
  else for (const letter of step.text) type(view, letter)
  return null
}

function type(view: EditorView, text: string): void {
  const { from, to } = view.state.selection
  const insertion = () => insertTyped(view.state.tr, text).scrollIntoView()
  if (!view.someProp('handleTextInput', handle => handle(view, from, to, text, insertion)))
    view.dispatch(insertion())
}

async function pressKey(editor: Editor, step: KeyStep): Promise<void> {
  const { view } = editor
  const { key, ctrl, shift, alt } = step
  if (ctrl && !alt && goByWord(view, key, shift)) return
  if (moveCaret(step)) {
    followCaret(view, shift)
    return
  }
  const clip = ctrl && !alt && (shift && key === 'v' ? pasteAsText : CLIPBOARD.get(key))
  if (clip) {
    await clip(editor)
    return
  }
  const isUnused = sendKey(view.dom, step)
  const side = DELETIONS.get(key)
  if (isUnused && side && view.editable) deleteAtCaret(view, `delete${ctrl ? 'Word' : 'Content'}${side}`)
}

function followCaret(view: EditorView, extend: boolean): void {
  const shown = view.dom.ownerDocument.getSelection()
  if (!shown?.focusNode || !view.dom.contains(shown.focusNode)) return
  const { doc, tr: transaction, selection } = view.state
  const $head = doc.resolve(view.posAtDOM(shown.focusNode, shown.focusOffset))
  view.dispatch(
    transaction
      .setSelection(TextSelection.between(extend ? selection.$anchor : $head, $head))
      .scrollIntoView(),
  )
}

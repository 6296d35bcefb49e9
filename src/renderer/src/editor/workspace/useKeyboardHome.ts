// Keeps the keyboard in the document: a press on a bar or a pane leaves nothing else to type in.

import type { Editor } from '@tiptap/core'
import { useEffect } from 'react'
import { lettersEditor } from '../tools/notes/openNote'

function isFree(editor: Editor): boolean {
  const { activeElement } = document
  if (activeElement && activeElement !== document.body) return false
  if (document.querySelector('.modal-backdrop')) return false
  const selection = getSelection()
  return !selection || selection.isCollapsed || editor.view.dom.contains(selection.anchorNode)
}

export function useKeyboardHome(editor: Editor | null): void {
  useEffect(() => {
    if (!editor) return
    const home = () => {
      const letters = lettersEditor(editor)
      if (!letters.isDestroyed && letters.isEditable && isFree(letters)) letters.view.focus()
    }
    const after = () => setTimeout(home)
    const types = ['click', 'pointerup', 'keyup'] // a disabled button has no click
    for (const type of types) document.addEventListener(type, after)
    document.addEventListener('keydown', home, true) // a letter typed right after the press comes sooner
    return () => {
      for (const type of types) document.removeEventListener(type, after)
      document.removeEventListener('keydown', home, true)
    }
  }, [editor])
}

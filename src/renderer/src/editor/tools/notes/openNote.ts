// The note that is open over the page: while it is, the buttons for letters work on its text.

import type { Editor } from '@tiptap/core'
import { changed } from '../../actions'

interface OpenNote {
  editor: Editor
  /** Puts what was typed into the document at once, not when the typing pauses. */
  write: () => void
}

const open = new WeakMap<Editor, OpenNote>()

/** The editor that holds the letters one is writing: that of the open note, else the document's own. */
export const lettersEditor = (main: Editor): Editor => open.get(main)?.editor ?? main

/** Before the document is written, printed or left. */
export const writeOpenNote = (main: Editor | null): void => (main ? open.get(main)?.write() : undefined)

export function setOpenNote(main: Editor, note: OpenNote | null): void {
  if (note) open.set(main, note)
  else open.delete(main)
  if (!main.isDestroyed) changed(main)
}

/**
 * Set on what may be pressed without leaving the note, menus included; so may the ribbon's tabs, the buttons that open
 * its folded groups, and dialogs, whose answer may be for the note.
 */
export const FOR_LETTERS = 'data-for-letters'

export const isForLetters = (target: EventTarget | null): boolean =>
  target instanceof Element &&
  !!target.closest(`[${FOR_LETTERS}], [role="tablist"], .rb-fold, .modal-backdrop`)

// The commands of the Review tab, apart from those on comments and ink.

import { type Controller, changeAsked, type KeyEntry } from '../../commands'
import { textKind } from '../../model'
import { LANGUAGE_DIALOG, LANGUAGE_PREFS_DIALOG } from './languageDialogs'
import { SPELLING_DIALOG } from './SpellingDialog'
import { toggleWordPane } from './wordPanes'

/**
 * Wires the Review commands to one controller: some open a dialog, two toggle a side pane, and the
 * alternative text is asked for in a host form. The key table calls the same commands through
 * `cmd`. Nothing is kept here between calls.
 */
export interface ReviewCommands {
  spelling(): void
  thesaurus(): void
  translate(): void
  setLanguage(): void
  languagePrefs(): void
  altText(): Promise<void>
}

declare module '../../commands/contract' {
  interface PointCommands extends ReviewCommands {}
}

export const REVIEW_KEYS: readonly KeyEntry[] = [
  { chords: ['F7'], run: ({ cmd }) => cmd.spelling() },
  { chords: ['Shift+F7'], run: ({ cmd }) => cmd.thesaurus() },
]

function setLanguage(controller: Controller): void {
  const { slide, selection } = controller
  // If at least one selected element holds text, only the selected text elements count; otherwise
  // all those of the slide do. So a lone picture opens the dialog for the whole slide. The dialog
  // reads `boxes[0]`, so it must not open with an empty list.
  const boxes = (selection.some(textKind) ? selection : slide?.els)?.filter(textKind)
  if (slide && boxes?.length) controller.openDialog(LANGUAGE_DIALOG, { slideId: slide.id, boxes })
}

async function altText(controller: Controller): Promise<void> {
  const {
    slide,
    slides,
    selection: [el],
    host,
  } = controller
  if (!slide || !el) return
  const value = el.alt ?? ''
  const field = { name: 'alt', label: 'صف هذا العنصر لمن لا يراه', value }
  const answer = await host.dialogs.form('نص بديل', [field], 'حفظ')
  // A cancelled form or an unchanged text changes nothing. A text of spaces only is trimmed to
  // nothing and stored as undefined.
  if (answer && answer.alt !== value)
    changeAsked(controller, { slide, slides, el }, () => ({ alt: answer.alt.trim() || undefined }))
}

export const reviewCommands = (controller: Controller): ReviewCommands => ({
  spelling: () => controller.openDialog(SPELLING_DIALOG),
  thesaurus: () => toggleWordPane(controller, 'thesaurus'),
  translate: () => toggleWordPane(controller, 'translate'),
  setLanguage: () => setLanguage(controller),
  languagePrefs: () => controller.openDialog(LANGUAGE_PREFS_DIALOG),
  altText: () => altText(controller),
})

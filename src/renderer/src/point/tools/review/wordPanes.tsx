// The thesaurus and the translator: the words that they begin with, and where their answers go.

import type { Editor } from '@tiptap/core'
import { tr } from '../../../i18n'
import { wordsOf } from '../../../lib/words'
import { Thesaurus, Translator } from '../../../proofing'
import { PaneHead } from '../../../ui'
import type { Controller, PaneProps } from '../../commands'
import { plainText, textKind, textOf } from '../../model'
import { wordAround } from '../../review'
import { withBoxHeights } from '../../stage/boxHeight'

/**
 * Fills the two word panes and puts their answers into the deck. `toggleWordPane` copies the
 * source text into a slice that both panes read when they render. An answer comes back through
 * `onInsert` to `putText`, which chooses between the open editor, the selected box and a new box.
 */
const NEW_BOX = { kind: 'text', y: 300, w: 400, h: 80, size: 24 } as const

const sourceSlice = () => ({ text: '' })

function selectWordAtCaret(editor: Editor): void {
  const { empty, $from } = editor.state.selection
  // Each inline leaf counts as one character here, as it does in the document, so offsets in
  // `line` match `parentOffset`.
  const line = $from.parent.textBetween(0, $from.parent.content.size, '', '\n')
  const found = empty && wordAround(line, $from.parentOffset)
  if (!found) return
  // `found.at` counts from the start of the paragraph. With a start of 10, a word of five letters
  // at 6 is selected from 16 to 21.
  const from = $from.start() + found.at
  editor.commands.setTextSelection({ from, to: from + found.word.length })
}

/**
 * Without an open editor the first selected element gives its whole text, or its first word for
 * the thesaurus. In an editor the selected text is taken, so a bare caret gives the translator an
 * empty text.
 */
function reviewSource({ typing, selection }: Controller, oneWord: boolean): string {
  if (!typing) {
    const text = plainText(selection[0]?.text).trim()
    return oneWord ? (wordsOf(text)[0]?.word ?? '') : text
  }
  if (oneWord) selectWordAtCaret(typing)
  const { from, to } = typing.state.selection
  return typing.state.doc.textBetween(from, to, '\n', '\n')
}

export function toggleWordPane(controller: Controller, pane: 'thesaurus' | 'translate'): void {
  // The source is read only when the pane is not yet showing, and before `showPanel`, so that the
  // pane finds it on its first render.
  if (controller.state.panel !== pane) {
    controller.slice(sourceSlice).text = reviewSource(controller, pane === 'thesaurus')
  }
  controller.cmd.showPanel(pane)
}

/** As plain text: `insertContent` would read it as HTML. */
function typeLines(editor: Editor, lines: readonly string[]): void {
  lines.forEach((line, i) => {
    // The first line goes in at the caret; each later one starts a new list item or, outside a
    // list, a new block.
    if (i && !editor.commands.splitListItem('listItem')) editor.commands.splitBlock()
    // `editor.state` is read anew for each line, since the split before it has replaced the state.
    editor.view.dispatch(editor.state.tr.insertText(line))
  })
}

/** Into the open box; else, with `overBox`, in place of the text of the selected one; else into a new box. */
function putText(controller: Controller, text: string, overBox: boolean): void {
  const { typing, slide, selection, deck } = controller
  const [el] = selection
  const lines = text.split(/\r?\n/)
  if (typing) controller.textCommand(editor => typeLines(editor, lines))
  else if (overBox && slide && el && textKind(el))
    withBoxHeights(deck, () => deck.updateEl(slide.id, el.id, { text: textOf(lines) }))
  else controller.insert({ ...NEW_BOX, text: textOf(lines) })
}

/**
 * Passes false, so one inserted word does not replace the whole text of a selected box.
 */
export const ThesaurusPane = ({ controller, onClose }: PaneProps) => (
  <aside className="side-pane" aria-label={tr('المرادفات')}>
    <PaneHead title="المرادفات" icon="thesaurus" onClose={onClose} />
    <Thesaurus
      word={controller.slice(sourceSlice).text}
      onInsert={word => putText(controller, word, false)}
    />
  </aside>
)

export const TranslatePane = ({ controller, onClose }: PaneProps) => (
  <aside className="side-pane" aria-label={tr('المترجم')}>
    <PaneHead title="المترجم" icon="translate" onClose={onClose} />
    <Translator
      text={controller.slice(sourceSlice).text}
      onInsert={text => putText(controller, text, true)}
    />
  </aside>
)

// The words of a document one after the other, to hyphenate by hand while it is edited here and elsewhere.

import type { Editor, EditorEvents } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import { Mapping } from '@tiptap/pm/transform'
import { type HyphenCandidate, hyphenCandidates } from '../../pageLayout'
import { mappingOf } from '../../positions'
import { asOneStep } from '../../undo/steps'

const SOFT_HYPHEN = '\u00ad'

/** The text of a range with the letters that touch it: a word that has grown is another word. */
function wordAt(doc: PmNode, from: number, length: number): string {
  const end = from + length
  if (from < 1 || end >= doc.content.size) return ''
  return doc.textBetween(from - 1, end + 1, ' ', ' ').replace(/^\P{L}|\P{L}$/gu, '')
}

export class HyphenWalk {
  readonly candidates: readonly HyphenCandidate[]
  private readonly first: PmNode
  // One mapping for all words: a book has tens of thousands, too many to keep a position for each.
  private readonly edits = new Mapping()

  constructor(
    private readonly editor: Editor,
    caps: boolean,
  ) {
    this.first = editor.state.doc
    this.candidates = hyphenCandidates(this.first, caps)
  }

  /** Follows the document until the answer is called. */
  follow(onChange: () => void): () => void {
    const note = ({ transaction, appendedTransactions }: EditorEvents['transaction']) => {
      const changes = [transaction, ...appendedTransactions].filter(tr => tr.docChanged)
      for (const tr of changes) this.edits.appendMapping(mappingOf(tr))
      if (changes.length) onChange()
    }
    this.editor.on('transaction', note)
    return () => void this.editor.off('transaction', note)
  }

  /** Where a candidate stands now; null when it has been changed or deleted. */
  private placeOf({ from, word }: HyphenCandidate): number | null {
    const { pos, deletedAfter } = this.edits.mapResult(from)
    const isSame = wordAt(this.editor.state.doc, pos, word.length) === wordAt(this.first, from, word.length)
    return isSame && !deletedAfter ? pos : null
  }

  /** The first candidate from `index` on that still stands; past the last when there is none. */
  next(index: number): number {
    while (index < this.candidates.length && this.placeOf(this.candidates[index]) === null) index++
    return index
  }

  hyphenate(candidate: HyphenCandidate, letters: number): void {
    const { editor } = this
    const pos = this.placeOf(candidate)
    if (pos === null) return
    asOneStep(editor, () => editor.view.dispatch(editor.state.tr.insertText(SOFT_HYPHEN, pos + letters)))
  }
}

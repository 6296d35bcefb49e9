// The words that a review tool works on: finding them at the selection, and writing others in their place.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node as PmNode, Slice } from '@tiptap/pm/model'
import { type Selection, TextSelection } from '@tiptap/pm/state'
import { highlighted } from '../../lib/selectedParagraphs'
import { followRange, type TextRange } from '../positions'
import { isDeleted } from '../schema'
import { replaceIssue } from './proofing'

const LETTER = /[\p{L}\p{M}\u00ad'’-]/u
export const LETTER_OR_DIGIT = /[\p{L}\p{M}\p{N}\u00ad'’-]/u

/** What is highlighted, with both ends in a line of text. */
export function selectedRange({ state }: Editor): TextRange {
  const { $from, $to } = highlighted(state.selection)
  const { from, to } = TextSelection.between($from, $to)
  return { from, to }
}

/** One for each selected cell of a table, else the selection itself; in the order of the text. */
export const selectedRanges = ({ ranges }: Selection): TextRange[] =>
  ranges.map(({ $from, $to }) => ({ from: $from.pos, to: $to.pos })).sort((a, b) => a.from - b.from)

/** As it reads without what is deleted: a line for each paragraph, a blank for each object and line break. */
export function textIn(doc: PmNode, { from, to }: TextRange): string {
  const lines: string[] = []
  if (from === to) return ''
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock) lines.push('')
    else if (node.isInline && !isDeleted(node))
      lines[lines.length - 1] += node.text?.slice(Math.max(0, from - pos), to - pos) ?? ' '
  })
  return lines.join('\n')
}

/** The selected words, else the word that the caret touches. */
export function wordAtCursor(editor: Editor, letter = LETTER): (TextRange & { text: string }) | null {
  const { doc, selection } = editor.state
  if (!selection.empty) {
    let { from, to } = selectedRange(editor)
    while (from < to && doc.textBetween(from, from + 1) === ' ') from++
    while (from < to && doc.textBetween(to - 1, to) === ' ') to--
    return { from, to, text: textIn(doc, { from, to }).replaceAll('\n', ' ').trim() }
  }
  const { parent, parentOffset, pos } = selection.$from
  if (!parent.isTextblock) return null
  const line = parent.children
    .map(node => (node.text && !isDeleted(node) ? node.text : '\ufffc'.repeat(node.nodeSize)))
    .join('')
  const runOf = (letters: string[]) => {
    const end = letters.findIndex(one => !letter.test(one))
    return end < 0 ? letters : letters.slice(0, end)
  }
  const before = runOf([...line.slice(0, parentOffset)].reverse())
    .reverse()
    .join('')
  const after = runOf([...line.slice(parentOffset)]).join('')
  return before || after ? { from: pos - before.length, to: pos + after.length, text: before + after } : null
}

/** Answers where the new text stands, which with tracking on is beside the old. Null when it was refused. */
export function overwrite(editor: Editor, range: TextRange, text: string): TextRange | null {
  const { doc, tr, schema } = editor.state
  const whole = followRange(editor, range, 'grows')
  const lines = text.split(/\s*\n\s*/).filter(Boolean)
  if (lines.length < 2) replaceIssue(editor, range, lines[0] ?? '')
  else {
    const { parent } = doc.resolve(range.from)
    const marks = doc.nodeAt(range.from)?.marks
    const blocks = lines.map(line => parent.copy(Fragment.from(schema.text(line, marks))))
    editor.view.dispatch(tr.replace(range.from, range.to, new Slice(Fragment.from(blocks), 1, 1)))
  }
  whole.stop()
  if (editor.state.doc === doc) return null
  const { from, to } = whole.now()
  const edges: number[] = []
  editor.state.doc.nodesBetween(from, to, (node, pos) => {
    if (node.isText && !isDeleted(node)) edges.push(Math.max(from, pos), Math.min(to, pos + node.nodeSize))
  })
  return { from: edges[0] ?? from, to: edges.at(-1) ?? to }
}

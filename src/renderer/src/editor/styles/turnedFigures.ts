// Figures look as the letters do to which they belong. Where these come to be of the other side, as in a line that is
// translated, nobody types the figures anew.
import type { Editor } from '@tiptap/core'
import type { Node as PmNode } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { AttrStep, Mapping } from '@tiptap/pm/transform'
import { changedRange, isFromSync, mappingOf } from '../positions'
import { ownSide, type Side } from '../schema/sides'
import { TRACK_SKIP } from '../schema/trackSkip'
import { marksFor, sideOf } from './letterLooks'

/** With the signs around them, as places in their line. */
interface Figures {
  from: number
  to: number
  /** The first of them. */
  at: number
  side: Side | null
}

const LETTERS_OR_NOT = /(\p{Script=Arabic}+|\p{Script=Latin}+)|[^\p{Script=Arabic}\p{Script=Latin}]+/gu

/** They are of the side of the letters before them, else of that on which their line runs: files have them so. */
function figuresOf(line: PmNode): Figures[] {
  let text = ''
  line.forEach(node => {
    text += node.text ?? '\ufffc'.repeat(node.nodeSize)
  })
  let side = ownSide(line.attrs.dir, text)
  return [...text.matchAll(LETTERS_OR_NOT)].flatMap(({ 0: piece, 1: letters, index }) => {
    if (letters) side = sideOf(letters)
    const first = letters ? -1 : piece.search(/\p{N}/u)
    return first < 0 ? [] : [{ from: index, to: index + piece.length, at: index + first, side }]
  })
}

/** Where lines may have been turned: a new side alone moves nothing. */
function reachOf(transactions: readonly Transaction[]): { from: number; to: number } | null {
  let range = changedRange(transactions)
  for (const step of transactions.flatMap(({ steps }) => steps)) {
    if (!(step instanceof AttrStep) || step.attr !== 'dir') continue
    range = { from: Math.min(step.pos, range?.from ?? step.pos), to: Math.max(step.pos + 1, range?.to ?? 0) }
  }
  return range
}

export function dressTurned(
  editor: Editor,
  transactions: readonly Transaction[],
  before: EditorState,
  { doc, tr, storedMarks }: EditorState,
): Transaction | null {
  const reach = transactions.some(isFromSync) ? null : reachOf(transactions)
  if (!reach) return null
  const { textStyle } = doc.type.schema.marks
  const back = new Mapping(transactions.flatMap(one => mappingOf(one).maps)).invert()
  const known = new Map<PmNode, Figures[]>()
  const sideBefore = (pos: number): Side | null => {
    const { parent, parentOffset } = before.doc.resolve(back.map(pos))
    if (!known.has(parent)) known.set(parent, parent.isTextblock ? figuresOf(parent) : [])
    return known.get(parent)!.find(({ from, to }) => from <= parentOffset && parentOffset < to)?.side ?? null
  }
  doc.nodesBetween(reach.from, Math.min(reach.to, doc.content.size), (line, pos) => {
    if (!line.isTextblock) return true
    for (const { from, to, at: first, side } of figuresOf(line)) {
      const [start, end, figure] = [from, to, first].map(offset => pos + 1 + offset)
      const isNew = back.mapResult(figure).deletedAfter
      if (!side || isNew || sideBefore(figure) === side) continue
      doc.nodesBetween(start, end, (node, at) => {
        const marks = marksFor(editor, line, node.marks, side)
        if (!node.isText || marks === node.marks) return
        const piece = [Math.max(start, at), Math.min(end, at + node.nodeSize)] as const
        const look = marks.find(({ type }) => type === textStyle)
        if (look) tr.addMark(...piece, look)
        else tr.removeMark(...piece, textStyle)
      })
    }
    return false
  })
  return tr.docChanged ? tr.setStoredMarks(storedMarks).setMeta(TRACK_SKIP, true) : null
}
